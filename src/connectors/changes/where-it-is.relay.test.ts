/*
 * Plays whole turns against pretended accounts and looks at where a change has landed. `order`
 * queues a model's reply that names Google's calendar, says the user's sentence and presses the
 * buttons. `graph` serves Outlook from the array `outlook`, while Google's events lie in
 * `accounts.events`, so a test can compare both stores after a turn. Both are filled anew before
 * each test, and within a test one order builds on what the last has left.
 */
import { beforeEach, expect, test } from 'vitest'
import '#connectors/offers'
import { openChat } from '#core/state'
import { userZone } from '#core/zone'
import { addDays, dayText, partsIn, weekdayOf } from '#rules/time/calendar'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn, withKey } from '#understand/branches/accounts.fixture'
import type { AskedOutside } from '../../../tests/support/outside-world'

const around = wholeTurns()
let accounts: Accounts
type InOutlook = {
  id: string
  subject: string
  start: { dateTime: string }
  end: { dateTime: string }
}
/**
 * Deleting puts a new array here, so read this variable again after an order instead of keeping a
 * reference.
 */
let outlook: InOutlook[]

const day = (ahead: number) => dayText(addDays(partsIn(Date.now(), userZone()), ahead))
/**
 * The time has no zone in it, unlike the one of `inGoogle`, which ends in Z.
 */
const inOutlook = (subject: string, ahead: number): InOutlook => ({
  ...{ id: `${subject.replaceAll(' ', '')}${'0'.repeat(40)}`, subject },
  ...{ start: { dateTime: `${day(ahead)}T10:00:00.0000000` }, end: { dateTime: `${day(ahead)}T10:30:00.0000000` } },
})
const inGoogle = (summary: string, ahead: number) => ({
  ...{ id: `${summary}_with_a_long_id_of_google`, summary },
  ...{ start: { dateTime: `${day(ahead)}T10:00:00Z` }, end: { dateTime: `${day(ahead)}T10:30:00Z` } },
})

function graph({ method, path, query, body }: AskedOutside) {
  // Of "/v1.0/me/events/abc" the first three parts are "", "v1.0" and "me", which leaves "events"
  // as the place and "abc" as the id.
  const [, , , place, id] = path.split('/')
  if (path === '/v1.0/me/calendars') return { value: [{ id: 'c1', name: 'Calendar', isDefaultCalendar: true }] }
  if (path.endsWith('/calendarView')) {
    // These times sort as text. The beginning is cut to its day, so an event earlier on that day
    // is found too; the end itself is excluded.
    const isWithin = ({ start }: InOutlook) =>
      start.dateTime >= query.startDateTime!.slice(0, 10) && start.dateTime < query.endDateTime!
    return { value: outlook.filter(isWithin) }
  }
  if (method === 'POST' && place === 'events') {
    outlook.push({ ...inOutlook(String(body.subject), 0), ...body })
    return outlook.at(-1)!
  }
  const event = outlook.find((one) => place === 'events' && one.id === id)
  if (!event) return { status: 404 }
  if (method === 'DELETE') outlook = outlook.filter((one) => one !== event)
  // The merge is shallow: a new `start` replaces the old one whole, which is why a moved event
  // shows "T15:00:00" without the fraction.
  return method === 'DELETE' ? { status: 204 } : Object.assign(event, body)
}

// Two calendars must be signed in, since `whereItIs` hands a wish back unchanged when there are
// fewer than two places. The supplier call lies in Outlook alone, the dentist in Google alone.
beforeEach(async () => {
  await around.connect({ TEST_SIGN_IN: 'on' })
  accounts = openAccounts(around.world)
  outlook = [inOutlook('Supplier call', 1)]
  around.world.says('graph.microsoft.com', graph)
  await signIn('gcal')
  await signIn('outlook', 'microsoft')
  accounts.events.push(inGoogle('Dentist', 2))
})

/** What the model orders at Google's calendar, as that is the first that it is told of. */
async function order(text: string, op: string, values: object, ...choices: string[]) {
  around.models.reply(`\`\`\`service\ngcal | ${op} | ${JSON.stringify(values)}\n\`\`\``)
  // Not awaited yet: the turn waits for the buttons pressed below, so awaiting it here would never
  // get to them.
  const turn = around.say(text, openChat()?.id)
  const asked: string[] = []
  for (const choice of choices) asked.push((await around.press(choice)).content)
  return { asked, said: (await turn).content }
}

test('what lies in Outlook’s calendar is moved and cancelled there, whatever calendar a model names', async () => {
  const moved = await order(
    'Move the supplier call to 3pm',
    'updateEvent',
    { event: 'supplier call', start: '15:00' },
    'do',
  )
  expect(moved.asked[0]).toMatch(/^Change an event on Outlook Calendar\?\n\nSupplier call · .*10:00.* → .*3:00/)
  expect(outlook[0]!.start.dateTime).toBe(`${day(1)}T15:00:00`)
  const gone = await order('Sag den Supplier call ab', 'deleteEvent', { event: 'Supplier call' }, 'do')
  expect(gone.asked[0]).toMatch(/^Outlook Calendar: Termin löschen\?/)
  expect([outlook, accounts.events.length]).toEqual([[], 1])
  // Found in neither calendar, so the wish stays with Google, which then asks. "none" must leave
  // the dentist as it was.
  const ball = await order('Move the ball to 3pm', 'updateEvent', { event: 'ball', start: '15:00' }, 'none')
  expect(ball.asked[0]).toContain('I found no event called “ball”')
  expect([accounts.events.length, accounts.events[0]!.start]).toEqual([1, inGoogle('Dentist', 2).start])
})

test('one in each calendar is asked about, unless the calendar is named; a new one goes where it is wanted', async () => {
  outlook.push(inOutlook('Dentist', 5))
  const values = { event: 'dentist', start: '16:00' }
  // "in my Outlook" decides by itself, so there is no question about the place, though both
  // calendars now have a dentist.
  await order('Move the dentist in my Outlook calendar to 4pm', 'updateEvent', values, 'do')
  expect(outlook[1]!.start.dateTime).toBe(`${day(5)}T16:00:00`)
  // With no place named the user chooses: "0" is the position of the first hit, here Google's, and
  // "do" confirms the change.
  const { asked } = await order('Move the dentist to 4pm', 'updateEvent', values, '0', 'do')
  expect(asked).toEqual([
    'Which one do you mean by “dentist”?',
    expect.stringMatching(/^Change an event on Google Calendar\?\n\nDentist/),
  ])
  const made = { title: 'Review', start: 'tomorrow 3pm' }
  await order('Put the review into my Outlook calendar tomorrow at 3pm', 'createEvent', made, 'do')
  // "Outlook" belongs to the title here and doesn't stand behind "in my", so this one goes to
  // Google. Outlook ends with 2 + 1 events, Google with 1 + 1.
  await order('Put the Outlook review into my calendar tomorrow at 3pm', 'createEvent', made, 'do')
  expect([outlook.length, accounts.events.length]).toEqual([3, 2])
})

test('of two with one name, the one to which somebody has invited the user says so', async () => {
  accounts.events.push({ ...inGoogle('Dentist', 6), organizer: { email: 'eve@zorg.example' } })
  await order('Delete the dentist that she has put in', 'deleteEvent', { event: 'dentist' }, 'none')
  // The first two parts of a label are cut off, so what remains is the organizer, if there is one.
  // The last button is the one for none of them.
  const { buttons = [] } = openChat()!.messages.findLast(({ confirm74 }) => confirm74)!.confirm74!
  expect(buttons.map(({ label }) => label.split(' · ').slice(2))).toEqual([[], ['eve@zorg.example'], []])
})

test('“Skip yoga next week” looks at all of that week, in each calendar', async () => {
  const today = weekdayOf(partsIn(Date.now(), userZone()))
  // Counts from Monday as 1: on a Monday it is 7 - 1 + 4 = 10 days ahead, on a Sunday 7 - 7 + 4 =
  // 4.
  const nextThursday = 7 - today + 4
  // This week's Thursday is left out once it is today or past. The three share one name, so only
  // the day can tell them apart, and the number in the id shows which is gone.
  for (const ahead of [nextThursday - 7, nextThursday, nextThursday + 7].filter((ahead) => ahead > 0))
    accounts.events.push({ ...inGoogle(`Yoga${ahead}`, ahead), summary: 'Yoga' })
  await order('Skip yoga next week', 'deleteEvent', { event: 'yoga', dayNow: 'next week' }, 'do')
  // Some models name the first day of it.
  const ids = () => accounts.events.map(({ id }) => id!.split('_')[0])
  expect(ids()).not.toContain(`Yoga${nextThursday}`)
  // Put back, as the first order has deleted it.
  accounts.events.push({ ...inGoogle(`Yoga${nextThursday}`, nextThursday), summary: 'Yoga' })
  // Yoga is on Thursday, so a Monday has to be taken as the week that it begins.
  const monday = day(8 - today)
  await order('Yoga fällt nächste Woche aus', 'deleteEvent', { event: 'Yoga', dayNow: monday }, 'do')
  expect(ids()).not.toContain(`Yoga${nextThursday}`)
  expect(ids()).toContain(`Yoga${nextThursday + 7}`)
})

test('a task is ticked off at the service that has it', async () => {
  await withKey('todoist')
  await signIn('gtasks')
  const sent: string[] = []
  around.world.says('tasks.googleapis.com', ({ path }) =>
    path.endsWith('/lists') ? { items: [{ id: 'l1', title: 'My tasks' }] } : { items: [] },
  )
  around.world.says('api.todoist.com', ({ method, path }) => {
    if (method === 'POST') sent.push(path)
    return path.endsWith('/filter') ? { results: [{ id: 't1', content: 'Buy stamps' }] } : { id: 't1' }
  })
  around.models.reply('```service\ngtasks | updateTask | {"task": "stamps", "status": "completed"}\n```')
  const turn = around.say('Tick off the stamps on my tasks')
  expect((await around.press('do')).content).toMatch(/^Complete a task on Todoist\?\n\nBuy stamps/)
  await turn
  expect(sent).toEqual([expect.stringContaining('/tasks/t1/close')])
})
