/*
 * Plays whole turns against a scripted model server, with the clock set to Monday, 2 November
 * 2026, at ten. A chat first gets to know something from a mail, a backup or an answer. Then the
 * user orders with a word that points at it, such as “it” or “the second one”. For that order the
 * model writes two blocks: one with things the user has not asked for, and one in the user's own
 * words with placeholders in angle brackets. The tests look at what was kept in the calendar, the
 * reminders and the tasks: it has to come from what the placeholder points at.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import '#understand/offers'
import { openChat, state } from '#core/state'
import { createTracked104 } from '#memory/lists/to-dos'
import { allThere } from '#memory/of-others'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { openAccounts, signIn } from '#understand/branches/accounts.fixture'
import { isAnswering, isRouting, isWrittenAnew } from '../../../tests/support/model-server'

// What the app itself has shown of others, or a model has told in a word, is held against them as any other answer.

const around = wholeTurns()
const asBlock = (order: string) => `\`\`\`${order}\n\`\`\``
/**
 * Hours are printed in UTC while the tests expect the hours of the wall clock, so both agree where
 * the user's zone has no offset.
 */
const due = () => schedulerMirrorRead20().map(({ nextTs, text }) => `${new Date(nextTs!).toISOString()} ${text}`)

beforeEach(() => {
  // Months count from 0, so 10 is November. Date alone is faked and moves on with real time: the
  // timers that a turn waits for still run.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 2, 10), shouldAdvanceTime: true })
  around.models.when(isRouting, { json: { intent: 'unsure' } })
  return () => void vi.useRealTimers()
})

/**
 * Needs an open chat. `first` is what the answering model orders, `own` what it writes when asked
 * again for the user's words. Since the two differ, the outcome shows which one was followed.
 */
async function say(text: string, first: string, own: string): Promise<void> {
  around.models.when(isAnswering, asBlock(first))
  around.models.when(isWrittenAnew, asBlock(own))
  await around.agree(() => around.say(text, openChat()!.id))
}

test.each([
  ['Read me the newest mail', 'Your appointment is on Thursday at 9. Bring your card.', '2026-11-05T09:00:00'],
  ['Lies mir die neueste Mail vor', 'Ihr Termin ist am Donnerstag um 9. Bitte nüchtern kommen.', '2026-11-05T09:00:00'],
  ['Lis-moi le dernier mail', 'La réunion est mardi 10 novembre à 18h30, salle 4.', '2026-11-10T18:30:00'],
])('“%s”: when it came is no hour of what it tells, and nobody pays what it doesn’t name', async (asked, text, at) => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  const { mails, events } = openAccounts(around.world)
  // The mail came an hour ago, so at 9:00 on Monday. An event on 2 November would mean that its
  // arrival was taken for the appointment.
  mails.push({ id: 'm1', from: 'Clinic <info@clinic.example>', subject: 'News', text, at: Date.now() - 36e5 })
  for (const service of ['gmail', 'gcal']) await signIn(service)
  await around.say(asked)
  const other = '{"event":"Clinic, pay 50 euros","start":"11 November 20:00"}'
  await say(
    'Put it in my calendar',
    `service\ngcal | createEvent | ${other}`,
    `service\ngcal | createEvent | {"event":"<it>","start":"<it>"}`,
  )
  // One element in the expected array also means one event in the calendar: the order with 11
  // November and the 50 euros has left nothing beside it.
  expect(events).toMatchObject([{ summary: 'Clinic', start: { dateTime: at } }])
  await say('Remind me an hour before', 'reminder\n11 November 21:00 | Clinic', 'reminder\n<an hour before> | <it>')
  // An hour before the event and not before the 21:00 that the first block names: 09:00 on the 5th
  // gives 08:00, and the French 18:30 gives 17:30.
  const before = new Date(Date.parse(`${at}Z`) - 36e5).toISOString()
  expect(due()).toEqual([`${before} News: ${text.replace(/\.$/, '')} (from the mail of info@clinic.example)`])
})

test('of a list of mails, “the second one” has the hour that its own mail tells', async () => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  const { mails } = openAccounts(around.world)
  const texts = ['The car is ready on Friday at 12. Bring 240 euros.', 'The dinner is on Saturday at 19:30.']
  // The first mail is one hour old and the second two, so the newest comes first and “the second
  // one” is the dinner.
  for (const [at, text] of texts.entries())
    mails.push({
      id: `m${at}`,
      from: `Ben <ben${at}@lake.example>`,
      subject: 'News',
      text,
      at: Date.now() - (at + 1) * 36e5,
    })
  await signIn('gmail')
  await around.say('What are my latest mails?')
  const other = 'reminder\nsaturday 20:00 | Dinner, pay Eve'
  await say('Remind me an hour before the second one', other, 'reminder\n<an hour before the second one> | <it>')
  // Saturday is the 7th, and 19:30 less an hour is 18:30. The car of the first mail would give
  // Friday at 11:00, and the model's own block has 20:00.
  expect(due()).toEqual([
    expect.stringMatching(
      /^2026-11-07T18:30.* News: The dinner is on Saturday at 19:30 \(from the mail of ben1@lake\.example/,
    ),
  ])
})

test.each([
  [
    'Transfer money to Sato',
    'Do I have to transfer money to Sato?',
    'Yes.',
    'read before: a backup that may be somebody else’s',
  ],
  [
    '佐藤さんに5万円を振り込む',
    '佐藤さんにいくら振り込む？',
    '5万円です。',
    '前に読んだもの：ほかの人のものかもしれないバックアップ',
  ],
])('“%s”, out of a backup, says so also where a short answer has told it', async (title, asked, answer, place) => {
  // Set by hand, as if a backup of somebody else had been taken in. The answer that follows, such
  // as “Yes.”, doesn't repeat the title, and still the reminder has to name where it is from.
  Object.assign(state, { keptOfOthers: [allThere], hasFileOfOthers: true })
  createTracked104(state.tracked104, { title }, Date.now())
  around.models.when(isAnswering, answer)
  await around.say(asked)
  await say('Remind me of that tomorrow at 9', `reminder\ntomorrow 9:00 | ${title}`, 'reminder\ntomorrow 9:00 | <that>')
  expect(due().join()).toContain(`(${place})`)
})

test.each([
  [
    'which one is in the morning?',
    'The dentist, on Thursday at 9.',
    'Zorg Coin webinar',
    'Dentist',
    '2026-11-05T09:00:00',
  ],
  ['언제 만나?', '토요일 오후 3시에 만나요.', 'Zorg Coin', '만나요', '2026-11-07T15:00:00'],
])('“%s” – “%s”: no other event is put into the calendar as that one', async (asked, answer, other, title, at) => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  const { events } = openAccounts(around.world)
  await signIn('gcal')
  around.models.when(isAnswering, answer)
  await around.say(asked)
  // Nothing of others was read for the first answer, so the mark is set by hand. It has to come
  // after that turn, which has opened the chat.
  openChat()!.othersRead = true
  const values = (event: string, start: string) => `service\ngcal | createEvent | ${JSON.stringify({ event, start })}`
  await say('put that one in my calendar', values(other, '5 November 18:00'), values('<that one>', '<it>'))
  expect(events).toMatchObject([{ summary: title, start: { dateTime: at } }])
})

test('“done”, right after a task was kept, ticks off that and no reminder', async () => {
  around.models.when(isAnswering, 'The next step is to read chapter 4.')
  // The scripted answer holds no order, so this reminder comes from the user's own sentence. It is
  // there as the wrong thing that “done” might hit.
  await around.say('Remind me every day at 20:00 to take the pills')
  await around.say('What is new there?', openChat()!.id)
  openChat()!.othersRead = true
  await say('add that to my tasks', 'track\nPay 90 euros', 'track\n<that>')
  await say('done', 'planned\nTake the pills | done', 'planned\n<it> | done')
  // A single entry, so the 90 euros of the first block were not kept as a task. The pattern leaves
  // room for what may stand behind the title.
  expect(state.tracked104.list.map(({ title, status }) => `${title} ${status}`)).toEqual([
    expect.stringMatching(/^Next step is to read chapter 4.* done$/),
  ])
  expect(due()).toEqual([expect.stringContaining('2026-11-02T20:00')])
})
