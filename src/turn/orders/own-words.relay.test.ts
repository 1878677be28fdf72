/*
 * Types whole messages into a chat and checks what the app has done with them: its name, goals,
 * meetings, reminders, amounts and a changed file. Replies of a model are registered on `around`
 * with a condition, then messages are said, and the outcome is read from `state`, from the stored
 * lists or from the last message of the open chat. A message that carries the id of the open chat
 * continues it, so the order of the messages within a test is part of what is tested.
 */
import { expect, test } from 'vitest'
import '#builder/offers'
import '#schedule/offers'
import type { Message } from '#core/records'
import { openChat, state } from '#core/state'
import { storeAttachmentText20 } from '#files/keep-text'
import { lifeLog98List } from '#memory/log/life-log'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { start } from '#turn/sending/send'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isUnderstanding, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()

/** Says one after the other, and gives what was answered to the last. No model understands any of it. */
async function talk(...texts: readonly string[]): Promise<string> {
  // Fits whatever is asked, so a result that differs from "Plain words." was not taken from this
  // reply. Tests that need a particular reply register it after calling `talk`.
  around.models.when(() => true, 'Plain words.')
  // The id is read anew before each message: the first may open the chat that the second has to
  // land in.
  for (const text of texts) await around.say(text, openChat()?.id)
  return openChat()!.messages.at(-1)!.content
}

// The last two rows expect no name: "something nicer" gives none, and a question about the name
// orders nothing.
test.each([
  ['Change your name to Max', 'Max'],
  ['Dein neuer Name ist Otto', 'Otto'],
  ['你的新名字是小明', '小明'],
  ['Change your name to something nicer', ''],
  ['Why do people call you that?', ''],
])('"%s" calls the assistant "%s"', async (text, name) => {
  await talk(text)
  expect(state.assistantName76).toBe(name)
})

test('a button whose words are typed does what it would have done, and so does a yes to its question', async () => {
  const goals = () => state.goals104.list.map(({ title }) => title).sort()
  await talk('Add learn piano to my goals', 'Add learn the piano to my goals')
  expect(goals()).toEqual(['Learn piano'])
  // "Thanks" comes between the question about the similar goal and the "yes", so this yes no
  // longer answers it and the list stays as it was.
  await talk('Thanks', 'yes')
  expect(goals()).toEqual(['Learn piano'])
  // Typed in full, the words of the button still work although other messages have come since.
  await talk('Create it anyway!')
  expect(goals()).toEqual(['Learn piano', 'Learn the piano'])
})

test('an idea is built after a yes', async () => {
  await around.connect({ MODEL_KEY: 'key' })
  await talk('Idea: an app that waters plants')
  const orders = [{ wish: 'edit', what: 'an app that waters plants', way: 'build' }]
  // Registered after `talk`, whose reply for everything would otherwise be the latest one.
  around.models.when(isUnderstanding, { json: { orders } })
  around.models.when(isWrittenAnew, '```edit\nwaters plants | build | \n```')
  await around.say('Build that idea of mine', openChat()!.id)
  await around.say('ok', openChat()!.id)
  // Looks at the understanding that is kept with the chat after the "ok", not at a finished app.
  expect(openChat()!.conv20?.lastUnderstanding20).toMatchObject({ intent: 'build_request' })
})

test('a meeting is recorded, completed and looked up in plain words', async () => {
  const minutes = 'Record the meeting Project sync: we ship on Friday. Anna writes the notes.'
  // The attendees come in a message of their own and still join the meeting. "Friday" can't be the
  // model's, which says nothing but "Plain words."
  expect(await talk(minutes, 'Attendees: Anna, Ben', 'What did we decide in the project sync?')).toContain('Friday')
  expect(state.meetings105.list).toMatchObject([{ title: 'Project sync', attendees: ['Anna', 'Ben'] }])
  // No meeting was about dinner, so the question goes on to the model and its words come back.
  expect(await talk('What did we decide about dinner?')).toBe('Plain words.')
})

test('the name of a file, after the question which one is meant, changes that file', async () => {
  around.models.when(() => true, '1| Price 5')
  const files = ['a.txt', 'b.txt'].map((name) => ({ name, type: 'text/plain', size: 7, text: `Price ${name}` }))
  for (const file of files) await storeAttachmentText20(file)
  await start({ text: 'Here are my lists', whose: 'typed', files, fresh: true, chatId: null })
  // Both files hold a price, so "the file" could be either, and the app has to ask before it
  // changes one.
  await around.say('Change the price in the file to 5', openChat()!.id)
  expect(openChat()!.messages.at(-1)!.content).toMatch(/^Which file should I change — a\.txt, b\.txt\?/)
  expect(await around.say('b.txt', openChat()!.id)).toMatchObject({ fileName: 'b.txt' })
})

test('what is tracked is called without its day, which stands beside it', async () => {
  expect(await talk('Track my parcel from DHL, due tomorrow')).toContain('Tracking "My parcel from DHL" (delivery, due')
})

test('a message that was cut off after it had set a reminder sets none when it is sent again', async () => {
  const times = () => schedulerMirrorRead20().map(({ rule }) => rule!.at)
  await talk('remind me tomorrow at 14:06 to water the plants')
  // `messages` is the chat's own array: cutting it below shortens the chat itself, and its length
  // later counts the new answer too.
  const { messages, id } = openChat()!
  const [{ id20, content }] = messages as [Message]
  // The page has ended before the answer was saved.
  messages.length = 1
  // The same text under the same `messageId`, and not `fresh`: this is the first message once
  // more, not a second wish with equal words.
  await start({ whose: 'typed', text: content, files: [], fresh: false, messageId: id20, chatId: id })
  // Two messages are the question and its new answer, while the one reminder at 14:06 has no twin.
  expect([messages.length, times()]).toMatchObject([2, [{ h: 14, mi: 6 }]])
  // A new message in the same chat still sets its own reminder, so what was done before blocks
  // just the repeated one.
  await talk('remind me tomorrow at 15:06 to water the plants')
  expect(times()).toHaveLength(2)
})

test('two amounts that a model orders one by one are both counted', async () => {
  const orders = '```log\n12.50 lunch\n```\n```log\n3.20 coffee\n```'
  around.models.when(({ question }) => question.includes('on lunch'), orders)
  await around.say('spent 12.50 on lunch and 3.20 on coffee')
  // `toMatchObject` also compares the length of an array, so a third entry or a missing one fails
  // here.
  expect(lifeLog98List()).toMatchObject([{ amount: 12.5 }, { amount: 3.2 }])
})

test.each(['doch 500 ml', 'ach nein, 500 ml', 'doch nur 500 ml'])(
  '“%s” corrects what was just counted',
  async (text) => {
    around.models.when(({ question }) => question.includes('300'), '```log\n300 ml Wasser\n```')
    around.models.when(({ question }) => question.includes('500'), '```log\n500 ml Wasser\n```')
    await around.say('Hab 300 ml Wasser getrunken')
    await around.say(text, openChat()!.id)
    // One entry is left: 500 has taken the place of 300. Were the correction counted as another
    // drink, there would be two.
    expect(lifeLog98List()).toMatchObject([{ value: 500 }])
  },
)
