/*
 * Plays whole turns against a model that replies as told, and checks that taking back a message's
 * work leaves the work of the other messages alone. The first test fills a list, the log and the
 * reminders by six messages and takes back three of them. The second takes back the work of one
 * order and sends that order again. Messages go in through the fixture, and the outcome is read
 * from the page's state.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#schedule/offers'
import { armRegen177 } from '#chats/messages/answer-anew'
import { takeBackWork } from '#chats/messages/take-back'
import { late } from '#core/late'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { noteUndo } from '#kit/undo'
import { lifeLog98List } from '#memory/log/life-log'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering as asksForAnswer } from '../../../tests/support/model-server'

// Whoever edits a message has meant one thing, also after a reload and after other orders.

const around = wholeTurns()
// The log is read anew.
beforeEach(() => void window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true })))

/** The page holds its latest ways back alone, and none after a reload. */
function forgetUndos(): void {
  // The fillers undo nothing; they only push the real entries out, so takeBackWork has to manage
  // without them.
  for (let count = 0; count < 12; count += 1) noteUndo('Another thing', () => undefined)
}

const there = () => ({
  log: lifeLog98List().map((entry) => (entry.kind === 'budget' ? entry.amount : entry.value)),
  lists: state.notes74.map(({ title, text }) => `${title}: ${text.replaceAll('\n', ' ')}`),
  reminders: schedulerMirrorRead20().filter(({ done }) => !done).length,
})

test.each([
  ['at once', () => undefined],
  ['when the page knows no way back any more', forgetUndos],
])('what came of an edited message is taken back %s, and nothing else', async (_, reload) => {
  // The replies are reset for each message, so a block serves just the message it was written for.
  // Questions that contain "Done:" get "No." and not the block.
  const say = async (text: string, block: string) => {
    around.models.reset()
    around.models.when(asksForAnswer, ({ question }) => (question.includes('Done:') ? 'No.' : block))
    await around.say(text, openChat()?.id)
    return openChat()!.messages.findLast(({ role }) => role === 'user')!
  }
  await say('put tea on the shopping list', '```list\nshopping | add | tea\n```')
  const list = await say('bread and butter on it too', '```list\nshopping | add | bread, butter\n```')
  const tea = await say('spent 5 on tea', '```log\ntea 5 €\n```')
  const call = await say('remind me tomorrow at 9 to call Ann', '```reminder\ntomorrow 9:00 | call Ann\n```')
  await say('jam on the shopping list', '```list\nshopping | add | jam\n```')
  await say('spent 12 on petrol', '```log\npetrol 12 €\n```')
  const before = there()
  reload()
  for (const message of [list, tea, call]) await takeBackWork(openChat()!, message)
  // Jam and petrol came after the messages taken back and must survive: the list goes from tea,
  // bread, butter, jam to tea, jam, and the log from 5 and 12 to 12.
  expect(there()).toEqual({ log: [12], lists: [before.lists[0]!.replace('- bread - butter ', '')], reminders: 0 })
})

test('an order that is done once more is answered in the same place', async () => {
  await around.say('Add milk to my shopping list')
  const chat = openChat()!
  const [asked, answer] = chat.messages
  armRegen177(chat, answer, asked)
  await takeBackWork(chat, asked!)
  late.retrySend20?.(asked!)
  // The retry isn't awaited, so the test waits until the target is cleared and the answer has
  // ended.
  await vi.waitUntil(() => !chat.regenTarget177 && !isAnswering(chat.id))
  // Still two messages: the new answer took the old one's place and wasn't added below it.
  expect(chat.messages.map(({ content }) => content)).toEqual([asked!.content, answer!.content])
  expect(there().lists).toEqual(['Shopping list: - milk'])
})
