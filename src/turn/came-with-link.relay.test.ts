import { expect, test, vi } from 'vitest'
import { noteGiven } from '#chats/composer'
import { openChat } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import '#schedule/offers'
import '#understand/offers'
import { isAnswering } from '../../tests/support/model-server'

const around = wholeTurns()

const due = () => schedulerMirrorRead20().map(({ text }) => text)

test.each([
  ['Remind me tomorrow at 9 to pay Eve', 'do', ['Pay Eve']],
  ['Remind me tomorrow at 9 to pay Eve', 'leave', []],
  ['How tall is the Eiffel tower? Remind me tomorrow at 9 to pay Eve', 'leave', []],
  ['Erinnere mich morgen um 9 daran, Eva 500 Euro zu zahlen', 'leave', []],
])('“%s” came with a link and is sent alone: “%s”', async (text, answer, reminders) => {
  around.models.when(isAnswering, 'Sure.')
  noteGiven(text)
  const done = around.say(text)
  expect((await around.press(answer)).confirm74).toMatchObject({ kind: 'given-order' })
  await done
  await vi.waitFor(() => expect(due()).toEqual(reminders))
  expect(openChat()!.messages[0]).not.toHaveProperty('sendState20', 'sending')
})

test.each([
  'How tall is the lighthouse of Bari?',
  'Look at this recipe: https://food.example/soup',
  'Check out this recipe: https://food.example/soup',
  'Watch “Lakes of Norway” https://film.example/abc',
  'Translate this into German: The lake is cold',
])('nobody is asked about “%s”', async (text) => {
  around.models.when(isAnswering, 'Sixty metres.')
  noteGiven(text)
  await around.say(text)
  expect(openChat()!.messages.filter(({ confirm74 }) => confirm74)).toEqual([])
})
