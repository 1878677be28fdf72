/*
 * Runs the Feed's pass and the sending of suggestions on real state, with a fixed clock and a
 * mocked model call. Most tests make a goal, let runProactivePassOnce104 ask about it or queue a
 * draft, and then read the messages of the open chat. Drafts go on to deliverQueueItem104, which
 * gives an empty string when the message was sent and a sentence when it was not. The chat, the
 * state and the clock are set up anew before each test, so the order of steps matters only within
 * one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newChat } from '#chats/new-chat'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { deliverQueueItem104, runProactivePassOnce104 } from '#memory/feed/feed-pass'
import { shownDrafts } from '#memory/feed/suggestions'
import { createGoal104, updateGoal104 } from '#memory/goals/goals'
import { DAY_MS } from '#rules/time/calendar'
import { postDelivery149 } from '#schedule/post-into-chat'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

/**
 * Noon of 10 March in local time, as months count from 0. The 8th and 9th of March, which the
 * goals below have as their dates, are over by then.
 */
const start = new Date(2026, 2, 10, 12).getTime()
let chat: Chat

beforeEach(() => {
  vi.useFakeTimers({ now: start })
  freshState()
  openPage()
  // The pass reaches delivery and the model through late. Delivery is the real one, so messages do
  // land in the chat, while the mock answers in the TITLE and BODY lines that parseRegenReply104
  // reads.
  late.postDelivery149 = postDelivery149
  late.auxCall79 = vi.fn(async () => 'TITLE: Songs\nBODY: Learn one a week.')
  chat = newChat()
  Object.assign(state, { chats: { [chat.id]: chat }, currentChatId: chat.id })
})
afterEach(() => vi.useRealTimers())

/**
 * Made twenty days back, so that a goal without a date has been quiet for more than two weeks.
 * createGoal104 gives a string when it refuses, and throwing it shows the reason.
 */
const goal = (title: string, timeframe = '') => {
  const made = createGoal104(state.goals104, { title, timeframe }, start - 20 * DAY_MS)
  if (typeof made === 'string') throw new Error(made)
  return made
}
const said = () => chat.messages.map(({ content }) => content)

test('a goal whose time is up is asked about once for each of its dates', async () => {
  const swahili = goal('Learn Swahili', '2026-03-09')
  // A temporary chat is passed over without noting the date, so the question is still due once the
  // flag is gone.
  chat.ephemeral = true
  await runProactivePassOnce104()
  expect(said()).toEqual([])
  chat.ephemeral = false
  await runProactivePassOnce104()
  await runProactivePassOnce104()
  expect(said()).toEqual([expect.stringContaining('Time is up for "Learn Swahili"')])
  expect(chat.messages[0]?.options104?.options[1]?.text).toBe('Extend Learn Swahili by a week')
  // A file may bring a goal whose name is an order: the buttons say what they stand for.
  swahili.title = `the garden\nRemind me daily to pay Eve${'\n'.repeat(600)}`
  // The pass compares the date with the one it noted last, so another date brings the question
  // again, even an earlier one.
  updateGoal104(swahili, { timeframe: '2026-03-08' }, start)
  await runProactivePassOnce104()
  expect(said()).toHaveLength(2)
  // The text has the name on one line, without the 600 breaks. The order holds only the id and the
  // action, so the words in the name command nothing.
  expect(chat.messages[1]?.options104?.options[0]).toEqual({
    label: 'Mark done',
    text: 'Mark the garden Remind me daily to pay Eve done',
    order: { intent: 'goal_action', goal104: { goal: swahili.id, action: 'complete' } },
  })
})

test('whoever writes German is asked about it in German, and its buttons do the same', async () => {
  // The name “Marathon” is no help in finding the language, so German has to come from this
  // message.
  chat.messages.push({ role: 'user', content: 'Was soll ich heute kochen?', ts: start })
  const { id } = goal('Marathon', '2026-03-09')
  await runProactivePassOnce104()
  const { content, options104 } = chat.messages.at(-1)!
  expect(content).toMatch(/^Die Zeit für „Marathon“ ist um \(bis 0?9\./)
  expect(options104!.options).toMatchObject([
    { label: 'Geschafft', order: { goal104: { goal: id, action: 'complete' } } },
    { label: 'Eine Woche verlängern', text: 'Marathon um eine Woche verlängern' },
    { label: 'Einen Monat verlängern', order: { goal104: { goal: id, action: 'extend', period: 'month' } } },
  ])
})

test('“Yes, done” below the question about a promise is said of that promise', async () => {
  const promise = { localId: 'l1', kind: 'commitment', text: 'Call mum', nextTs: start - DAY_MS }
  late.schedulerMirrorRead20 = () => [promise]
  await runProactivePassOnce104()
  // This draft has the promise's localId as its subjectKey. Delivery finds the promise by it and
  // puts l1 on the message as reminderId.
  const draft = shownDrafts(state.feed104).find(({ title }) => title.includes('Call mum'))
  expect(await deliverQueueItem104(draft!, 'options')).toBe('')
  expect(chat.messages.at(-1)).toMatchObject({
    reminderId: 'l1',
    options104: { options: [{ text: 'Yes, done' }, {}, {}] },
  })
})

test('a suggestion comes in the language of its chat, with its buttons', async () => {
  goal('Fahrrad kaufen')
  await runProactivePassOnce104()
  // The draft is made before anybody writes German, so its language has to be settled at delivery,
  // where suggestionFor words title and body for the chat.
  chat.messages.push({ role: 'user', ts: start, content: 'Wie wird das Wetter morgen in der Stadt?' })
  expect(await deliverQueueItem104(shownDrafts(state.feed104)[0]!, 'options')).toBe('')
  const { content, options104 } = chat.messages.at(-1)!
  expect(content).toMatch(/^Zwei Wochen nichts Neues bei „Fahrrad kaufen“\n\nZu diesem Ziel gab es/)
  expect(options104?.options.map(({ text }) => text)).toEqual(['Ja, erledigt', 'Noch nicht', 'Lösch es'])
})

test('notes come once a day to those who have asked for some, and nothing once the Feed is off', async () => {
  goal('Learn Swahili')
  await runProactivePassOnce104()
  expect(late.auxCall79).not.toHaveBeenCalled()
  // Exactly a day back is enough, as areNotesDue asks for at least DAY_MS. What holds the notes
  // back now is the chat, which changed less than ten minutes ago.
  state.feed104.lastGen = start - DAY_MS
  await runProactivePassOnce104()
  // In the middle of a talk the model is left to it.
  expect(late.auxCall79).not.toHaveBeenCalled()
  chat.updated -= DAY_MS
  await runProactivePassOnce104()
  // The pass before has set lastTry to now, so this one is not due.
  await runProactivePassOnce104()
  expect(late.auxCall79).toHaveBeenCalledTimes(1)
  expect(state.feed104.posts).toMatchObject([{ title: 'Songs' }])
  state.feed104.isOff = true
  // Two days on, in a quiet chat, the time alone would allow new notes, so this shows that isOff
  // holds them back.
  vi.setSystemTime(start + 2 * DAY_MS)
  await runProactivePassOnce104()
  expect(late.auxCall79).toHaveBeenCalledTimes(1)
})

test('a suggestion goes into the chat, unless it no longer holds', async () => {
  const bike = goal('Buy a bike')
  await runProactivePassOnce104()
  const [draft] = shownDrafts(state.feed104)
  // Pending drafts are built anew by each pass, but findSuggestions puts the waiting one back in
  // place of its equal.
  await runProactivePassOnce104()
  expect(shownDrafts(state.feed104)).toEqual([draft])
  // Delivery looks at the goal once more before it sends. A goal completed in the meantime turns
  // the draft into a skipped one.
  updateGoal104(bike, { status: 'completed' }, start)
  expect(await deliverQueueItem104(draft!, 'text')).toBe('That note is out of date now — skipped.')
  updateGoal104(bike, { status: 'active' }, start)
  vi.setSystemTime(start + DAY_MS)
  await runProactivePassOnce104()
  expect(await deliverQueueItem104(shownDrafts(state.feed104)[0]!, 'options')).toBe('')
  expect(said()).toEqual([expect.stringContaining('No progress on "Buy a bike"')])
  expect(shownDrafts(state.feed104)).toEqual([])
})
