import { test } from 'vitest'
import { placeKept } from '#understand/place-read'
import { expectLittleWork } from '../../tests/support/hostile'
import { savedChat } from '../../tests/support/saved-state'

test('a long note is held against each message of a long chat at once', () => {
  const chat = savedChat('a', Array(600).fill('Ann comes at nine.'))
  const note = 'On 1 May Ann Ray pays 40 euros and calls +49 30 1234567 before Friday. '.repeat(100)
  expectLittleWork(() => chat.messages.map((message) => placeKept(message, chat, note)), 'one note', 300)
})
