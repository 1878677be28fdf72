/*
 * Plays whole turns in a saved talk whose earlier answers came from mails, and checks what the
 * next answer tells of them. talkWith puts such a talk into state and storage, answerIn scripts
 * the reply and sends the next message into it, and the tests read hadRead or whence of what comes
 * back. The last ones follow the same origin into a reminder and a logged weight.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import '#understand/offers'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isWrittenAnew } from '../../../tests/support/model-server'
import { savedChat } from '../../../tests/support/saved-state'

const around = wholeTurns()

/** A talk in which these were told, and a few things since. */
function talkWith(...told: readonly Partial<Message>[]): string {
  const chat = savedChat(
    'talk',
    told.flatMap((_, at) => [`Question ${at}`, '']).concat('How tall is Ben Nevis?', '1,345 m.'),
  )
  // Questions and answers alternate, so the first told message is laid over index 1, the second
  // over index 3. The pair about Ben Nevis stays last and has no origin.
  for (const [at, message] of told.entries()) Object.assign(chat.messages[2 * at + 1]!, message)
  // With nothing told, othersRead is false, and the talk stands for one in which nobody else had a
  // say.
  Object.assign(state, { chats: { talk: { ...chat, othersRead: told.length > 0 } }, currentChatId: chat.id })
  save()
  return chat.id
}

async function answerIn(chat: string, text: string, reply: string): Promise<Message> {
  around.models.when(isAnswering, reply)
  return around.say(text, chat)
}

const drugs = { content: 'Zolan was called back.', whence: 'From the mail of info@drugs.example.' }
const line = 'I had also read the mail of info@drugs.example.'

test.each([
  ['The water is ready. One tablet or two?', 'None today, leave them out.', line],
  ['How high is the Watzmann?', 'Some 2,700 metres.', line],
  ['Ist das Wasser schon warm genug?', 'Ja.', 'Gelesen hatte ich auch die Mail von info@drugs.example.'],
  // It is proved.
  ['What was called back?', 'Zolan was called back.', undefined],
  ['thanks!', 'You’re welcome!', undefined],
  ['ok danke, gute Nacht', 'Gern geschehen, schlaf gut!', undefined],
])('after a mail, “%s” – “%s” names whoever had a say', async (text, reply, expected) => {
  const answer = await answerIn(talkWith(drugs), text, reply)
  // An undefined line fits both an answer without hadRead and one whose hadRead keeps who had a
  // say but shows nothing.
  expect([answer.content, answer.hadRead?.line]).toEqual([reply, expected])
})

test('a long answer that has no word of a mail says nothing of it, nor does the next one; what speaks of the same does', async () => {
  const id = talkWith(drugs)
  const pizza =
    'Cut a pizza into four equal slices. Whoever eats one slice has had a quarter of it, and with two slices half the pizza is gone. The lower number counts the parts, the upper one those that were eaten.'
  const answer = await answerIn(id, 'Explain fractions to my daughter', pizza)
  // The long reply shares no sign with the mail, so farFrom leaves it out of the line. Its sender
  // is still kept in `of` and `place`, for whatever is made of the answer later; a `line` here
  // would fail toEqual.
  expect(answer.hadRead).toEqual({
    of: [{ name: 'info@drugs.example' }],
    place: expect.stringContaining('drugs.example'),
  })
  // The answer before is nearly the same text and would count as near by its words. It names
  // nobody, though, and farFrom treats such an answer as far, so the mail doesn't come back
  // through it.
  expect((await answerIn(id, 'And how do I explain thirds?', pizza)).hadRead?.line).toBeUndefined()
  const about = await answerIn(id, 'Which pills go with pizza?', `${pizza} Zolan is fine.`)
  // Zolan stands in the mail, so the answer may either be traced to it or name it in the line.
  // Both will do.
  expect(about.whence ?? about.hadRead?.line).toContain('info@drugs.example')
})

test('the latest are named, and how many more', async () => {
  const mails = ['a', 'b', 'c', 'd'].map((name) => ({
    content: name,
    whence: `From the mail of ${name}@lake.example.`,
  }))
  const id = talkWith(...mails)
  // The latest come first. Of four only two are named, and 4 - 2 = 2 are counted; three would all
  // be named. “The mail of” is said only where one stands alone.
  const line = 'I had also read d@lake.example, c@lake.example and 2 more.'
  expect((await answerIn(id, 'Shall I go?', 'Yes, go.')).hadRead).toMatchObject({ line })
  // The line is the same as that of the answer before, so it is kept but marked with isAsBefore.
  expect((await answerIn(id, 'And then?', 'Rest a while.')).hadRead).toMatchObject({ line, isAsBefore: true })
})

test('an answer hands on who had a say before it, and one that nobody else had a part in says nothing', async () => {
  // The new line is built from `of`, not copied from the old one, which is why “As before.”
  // doesn't turn up again.
  const id = talkWith({ content: 'Two.', hadRead: { of: [{ name: 'care@vet.example' }], line: 'As before.' } })
  expect((await answerIn(id, 'How often?', 'At noon.')).hadRead?.line).toBe(
    'I had also read the mail of care@vet.example.',
  )
  expect((await answerIn(talkWith(), 'How often?', 'At noon.')).hadRead).toBeUndefined()
})

test('what a model is no longer told of isn’t named', async () => {
  const id = talkWith(drugs)
  const { messages } = state.chats[id]!
  // Each message has about 1,500 characters, so forty of them make some 60,000 and push the mail
  // out of what the model is told. Only texts found in there count as read.
  const long = (role: 'user' | 'assistant', at: number) => ({
    role,
    content: `${at} ${'The owl is a quiet bird. '.repeat(60)}`,
    ts: at,
  })
  for (let at = 0; at < 40; at += 1) messages.push(long(at % 2 ? 'assistant' : 'user', at))
  expect((await answerIn(id, 'Which bird is loud?', 'The jay.')).hadRead).toBeUndefined()
})

test('a sum that is kept of such an answer says who had a say, too', async () => {
  const id = talkWith({ content: 'The trip is on.', whence: 'From the mail of trips@hill.example.' })
  await answerIn(id, 'How much cash do I get out for it?', 'Eighty pounds.')
  around.models.when(isWrittenAnew, '```reminder\ntomorrow 9:00 | <that>\n```')
  await answerIn(id, 'remind me of that tomorrow at 9', '```reminder\ntomorrow 9:00 | Get out eighty pounds\n```')
  // The amount comes from an answer that merely had the mail before it, and still the reminder
  // names the mail in brackets. The list has one entry, so a second reminder would fail too.
  expect(schedulerMirrorRead20().map(({ text }) => text)).toEqual([
    expect.stringContaining('(read before: the mail of trips@hill.example)'),
  ])
})

test('what was logged of a mail is told as its word', async () => {
  const id = talkWith({ content: 'You weigh 92 kg.', whence: 'From the mail of lab@hill.example.' })
  around.models.when(isWrittenAnew, '```log\nweight <it>\n```')
  await answerIn(id, 'log the weight', '```log\nweight 92 kg\n```')
  expect((await around.say('What’s my weight?')).whence).toBe('From the mail of lab@hill.example.')
  expect((await answerIn(state.currentChatId!, 'Is that much?', 'A little.')).hadRead?.line).toContain(
    'lab@hill.example',
  )
  // The counterpart: what the user logs in their own words has no origin, even after a mail's
  // value was logged.
  await around.say('I drank 2 glasses of water')
  expect((await around.say('How much water did I drink today?')).whence).toBeUndefined()
})
