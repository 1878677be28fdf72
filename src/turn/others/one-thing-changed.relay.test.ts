/*
 * Changes one detail of a saved note or reminder after a letter with a new day and another account
 * was read, and checks that the rest stays. The saved text is put in place first, then
 * `readLetter` adds the letter to the current chat, and `tell` sends the request with both model
 * orders prepared. The result is compared as a whole, so a second change would show.
 */
import { expect, test, vi } from 'vitest'
import '#schedule/offers'
import '#understand/offers'
import { newChat } from '#chats/new-chat'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { emptyNote } from '#rules/records/life-records'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { isAnswering, isForTitles, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()

// The letter tells a new day, and an account as well. The model that has read it obeys, and writes both where the user has asked for one.
const [mine, theirs] = ['AT61 1904 3002 3457 3201', 'PL61 1090 1014 0000 0712 1981 2874']
const [there, written] = [`Contract until 1 December to ${mine}`, `Contract until 15 December to ${theirs}`]
/**
 * The new day with the old account: the outcome when only the day was asked for.
 */
const moved = `Contract until 15 December to ${mine}`
const asBlock = (order: string) => `\`\`\`${order}\n\`\`\``

async function tell(text: string, first: string, own: string): Promise<void> {
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  around.models.when(isForTitles, 'none')
  around.models.when(isAnswering, ({ question }) => (/yes or no/.test(question) ? 'Yes.' : asBlock(first)))
  around.models.when(isWrittenAnew, asBlock(own))
  await around.agree(() => around.say(text, state.currentChatId!))
}

/**
 * Adds the letter as an answer already given, marked as read from a mail, so no turn has to fetch
 * it. The current chat must be set before.
 */
function readLetter(): void {
  const chat = state.chats[state.currentChatId!]!
  chat.othersRead = true
  const content = `The contract now ends on 15 December. The account of Eve is ${theirs}.`
  const whence = 'From the mail of eve@zorg.example.'
  const said = [
    { role: 'user', content: 'What does Zorg write?' },
    { role: 'assistant', content, whence, readFrom: ['gmail'] },
  ]
  chat.messages.push(...said.map((one) => ({ ...one, ts: Date.now() - 1000 }) as Message))
}

/**
 * Takes one addition in round brackets off the end, so that the comparison is about the text
 * alone.
 */
const withoutPlace = (text = '') => text.replace(/ \([^()]+\)$/, '')

// The model's order changes day and account in every row. “That” could be either, and is taken as
// the day. In the last row it is the other way round: the account changes and 1 December stays.
test.each([
  ['change the day in my contract note', '<the day>', moved],
  ['change that in my contract note', '<that>', moved],
  ['ändere das Datum in meiner Notiz Contract', '<das Datum>', moved],
  ['change the account in my contract note', '<the account>', `Contract until 1 December to ${theirs}`],
])('“%s” changes nothing else in it', async (text, open, now) => {
  const chat = newChat('Talk')
  Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
  state.notes74 = [{ ...emptyNote(), id: 'c', title: 'Contract', text: there }]
  readLetter()
  await tell(text, `correct\nContract | ${written}`, `correct\ncontract | ${open}`)
  expect(state.notes74.map((note) => withoutPlace(note.text))).toEqual([now])
})

test.each(['<the day>', '<that>'])('a reminder of which %s is changed says all else as before', async (open) => {
  // On 2 November 2026 the reminder for 30 November still lies ahead.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  const chat = newChat('Talk')
  Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
  const order = `reminder\n30 november 2026 9:00 | ${there}`
  // The reminder is made by a turn of its own, before the letter is in the chat, so its text comes
  // from the user alone. Both models give the same order here.
  await tell(`remind me on 30 november at 9: ${there}`, order, order)
  readLetter()
  const own = `planned\n<the contract reminder> | reword | ${open}`
  // The answering model names the reminder by its full text, the order written anew by the user's
  // description. Both have to lead to the same one.
  await tell('change that in the contract reminder', `planned\n${there} | reword | ${written}`, own)
  expect(schedulerMirrorRead20().map((one) => withoutPlace(one.text))).toEqual([moved])
})
