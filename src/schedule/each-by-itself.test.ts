import { expect, test } from 'vitest'
import { eachByItself } from '#schedule/each-by-itself'
import { expectLittleWork } from '../../tests/support/hostile'

test('a reminder with a pasted letter is read at once', () => {
  const letter = 'The weather was fine, we walked along the river for a while. '.repeat(150)
  const message = `Remind me to write to Ann and tell her this: ${letter}`
  expect(eachByItself(message)).toBeNull()
  expectLittleWork(() => eachByItself(message))
})
