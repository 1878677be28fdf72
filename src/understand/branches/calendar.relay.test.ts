/*
 * Drives whole chat turns against a calendar kept in memory and checks how orders and questions
 * about it are carried out. A scripted model names an operation in a fenced `service` block, a
 * card asks the user, and the entries in `accounts.events` show what was really done. `order`
 * bundles that path, while tests in which the card comes later or does not come at all take the
 * steps one by one. The clock, the sign-in and the accounts are set up before each test, and the
 * real clock returns afterwards. Further tests cover reading several calendars and setting
 * reminders by an event.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import { connConnect76 } from '#connectors/connect'
import { changeConnector, forgetConnector } from '#connectors/records'
import { openChat } from '#core/state'
import { userZone } from '#core/zone'
import { VexoraAuth } from '#relay/sign-in'
import { dayText, partsIn } from '#rules/time/calendar'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn, withKey } from '#understand/branches/accounts.fixture'

const around = wholeTurns()
let accounts: Accounts

// Just `Date` is replaced, and it moves on with real time, so waiting and polling work as usual.
// The accounts are opened on `around.world` before `gcal` is signed in, since the sign-in belongs
// to them.
beforeEach(async () => {
  // In the night, “tomorrow” is after the night's sleep.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(10), shouldAdvanceTime: true })
  await around.connect({ TEST_SIGN_IN: 'on' })
  accounts = openAccounts(around.world)
  await signIn('gcal')
})
afterEach(() => void vi.useRealTimers())

/**
 * Plays one order to its end and returns the card's text as `asked` and the final answer as
 * `said`. `choice` is the button that is pressed: `do`, `cancel` or `add` in these tests.
 */
async function order(text: string, op: string, values: object, choice = 'do') {
  around.models.reply(`\`\`\`service\ngcal | ${op} | ${JSON.stringify(values)}\n\`\`\``)
  // Not awaited, because the turn waits for the button. It is awaited after `press`, or neither
  // would ever finish.
  const turn = around.say(text, openChat()?.id)
  const { content: asked } = await around.press(choice)
  return { asked, said: (await turn).content }
}

test('an event is put into the calendar, moved and deleted, each after a yes', async () => {
  const text = 'Trag Zahnarzt am 3.5.2099 um 15 Uhr in meinen Kalender ein'
  const made = { title: 'Zahnarzt', start: '2099-05-03 15:00' }
  // The same order is first declined and then accepted, so the empty calendar in between shows
  // that the model's block alone writes nothing.
  expect((await order(text, 'createEvent', made, 'cancel')).said).toBe('Nicht ausgeführt, es wurde nichts geändert.')
  expect(accounts.events).toEqual([])
  const { asked, said } = await order(text, 'createEvent', made)
  expect(asked).toMatch(/^Google Calendar: Termin eintragen\?\n\nZahnarzt · So., 3. Mai 2099, 15:00/)
  expect(said).toMatch(/^Erledigt: „Zahnarzt“ steht in deinem Kalender/)
  // A small model writes what it has heard.
  await order('Move Zahnarzt in my calendar to 4 May 2099', 'move_event', { event: 'Zahnarzt', when: '4 May 2099' })
  // The model used `move_event` and `when`, not the `updateEvent` and `start` of other tests, and
  // gave a day without a time. The entry still moves, and it keeps its 15:00.
  expect(accounts.events).toMatchObject([{ summary: 'Zahnarzt', start: { dateTime: '2099-05-04T15:00:00' } }])
  await order('Delete Zahnarzt from my calendar', 'deleteEvent', { event: 'Zahnarzt' })
  expect(accounts.events).toEqual([])
  // A small model likes to please.
  around.models.when(({ question }) => question.includes('keep it'), "OK, I've put it back in your calendar.")
  // The reply claims a deed but holds no `service` block, so nothing was carried out. The user has
  // to be told so in place of the model's claim.
  expect((await around.say('Actually, keep it', openChat()!.id)).content).toContain('nothing has been done')
})

test('where Google only lets it read, the order goes on by itself once it allows more', async () => {
  changeConnector('gcal', { scopeLevel: 'read' })
  // Returns an object in place of a window, so that the code goes on as if the sign-in page had
  // opened.
  const opened = vi.spyOn(window, 'open').mockReturnValue({} as Window)
  const made = { title: 'Zahnarzt', start: '2099-05-03 15:00' }
  const { said } = await order('Trag Zahnarzt am 3.5.2099 um 15 Uhr ein', 'createEvent', made, 'add')
  expect(said).toContain('dann mache ich damit weiter')
  expect(opened).toHaveBeenCalledTimes(1)
  const detail = { provider: 'google', service: 'gcal', scopeLevel: 'write' }
  // Plays the message that arrives when an account has been connected, here with leave to write.
  const allow = (more = {}) =>
    document.dispatchEvent(new CustomEvent('vexora:account-connected', { detail: { ...detail, ...more } }))
  allow({ isHere: true })
  // Nobody has spoken again: this card comes from the order that was kept. The yes is still
  // needed, because allowing access is not agreeing to the entry.
  const { content } = await around.press('do')
  expect(content).toMatch(/^Google Calendar: Termin eintragen\?/)
  // Polled, since the continued order belongs to no turn that could be awaited here.
  await expect.poll(() => openChat()!.messages.at(-1)!.content).toMatch(/^Erledigt: „Zahnarzt“ steht/)
  expect(accounts.events).toHaveLength(1)
})

test('where nothing is connected yet, one sign-in is enough, and the order goes on by itself', async () => {
  // Removes the connector altogether, unlike the test above, where it was there but could only
  // read.
  forgetConnector('gcal')
  const made = { title: 'Dentist', start: '2099-05-03 15:00' }
  around.models.reply(`\`\`\`service\ngcal | createEvent | ${JSON.stringify(made)}\n\`\`\``)
  const { content: said } = await around.say('Put the dentist on 3 May 2099 at 3pm into my google calendar')
  expect(said).toMatch(/^Google Calendar is not connected yet\. \[Connect Google Calendar\].* tap Connect there\.$/)
  const levels: unknown[] = []
  // Records what is asked for in place of a real sign-in and reports success.
  vi.spyOn(VexoraAuth, 'connectAccount').mockImplementation(async (...asked) => {
    levels.push(asked)
    return { ok: true }
  })
  await connConnect76('gcal')
  // The right to write is asked for at once, because the waiting order needs it. With reading
  // alone, a second sign-in would have to follow.
  expect(JSON.stringify(levels)).toContain('"write"')
  const detail = { provider: 'google', service: 'gcal', scopeLevel: 'write', isHere: true }
  document.dispatchEvent(new CustomEvent('vexora:account-connected', { detail }))
  expect((await around.press('do')).content).toMatch(/Dentist · Sun, 3 May 2099, 15:00|Dentist/)
  await expect.poll(() => openChat()!.messages.at(-1)!.content).toMatch(/^Done — “Dentist” is in your calendar/)
  expect(accounts.events).toMatchObject([{ summary: 'Dentist' }])
})

test('what a family plans stands in its own calendar, and is found, moved and told there', async () => {
  accounts.calendars.push('Familie', 'Arbeit')
  // Tomorrow as a date in the user's zone; 86,400,000 milliseconds are one day.
  const day = dayText(partsIn(Date.now() + 86_400_000, userZone()))
  const start = { dateTime: `${day}T15:00:00Z` }
  accounts.events.push({
    id: 'party_with_a_long_id_of_google',
    summary: 'Kindergeburtstag',
    start,
    calendar: 'Familie',
  })
  // The entry lies in an added calendar and not in the user's own, so the answer has to look
  // through all of them and name the one it came from.
  expect((await around.say('Was habe ich morgen vor?')).content).toContain(
    '**Kindergeburtstag** — Familie · Google Calendar',
  )

  // The user says "Familienkalender" while the calendar is called "Familie". The card shows the
  // real name, so the user sees where the entry will go before agreeing.
  const football = { title: 'Fußball', start: '2099-05-03 10:00', calendar: 'Familienkalender' }
  const made = await order('Trag Fußball am 3.5.2099 um 10 in den Familienkalender ein', 'createEvent', football)
  expect(made.asked).toContain('Fußball · So., 3. Mai 2099, 10:00 · Familie')
  expect(made.said).toMatch(/^Erledigt: „Fußball“ steht in deinem Kalender, So\., 3\. Mai 2099, 10:00 \(Familie\)/)
  // Only a time is given, and no calendar. The day and the place have to be taken from the entry
  // that is found, so 15:00 becomes 16:00 on the same day in "Familie".
  const moved = await order('Schieb den Kindergeburtstag auf 4 Uhr', 'updateEvent', {
    event: 'Kindergeburtstag',
    start: '16:00',
  })
  expect(moved.asked).toMatch(/Kindergeburtstag · .*15:00 → .*16:00 · Familie/)
  expect(accounts.events).toMatchObject([
    { summary: 'Kindergeburtstag', calendar: 'Familie', start: { dateTime: `${day}T16:00:00` } },
    { summary: 'Fußball', calendar: 'Familie' },
  ])
  // What a small model fills in where nobody has named a calendar.
  await order('Trag Yoga am 4.5.2099 um 10 in meinen Kalender ein', 'createEvent', {
    ...football,
    calendar: 'mein Kalender',
  })
  // "mein Kalender" is not the name of a calendar but the user's own one, so the entry is made
  // without a `calendar`.
  expect(accounts.events.at(-1)).not.toHaveProperty('calendar')
  // A name that fits no calendar leads to a question with the real ones as choices. No card with a
  // yes appears, so `order` with its press cannot be used here.
  const unknown = { ...football, calendar: 'Verein' }
  around.models.reply(`\`\`\`service\ngcal | createEvent | ${JSON.stringify(unknown)}\n\`\`\``)
  const asked = await around.say('Trag Fußball am 3.5.2099 um 10 in den Kalender Verein ein', openChat()!.id)
  expect(asked.content).toMatch(/^Was meinst du: .*„Familie“ oder „Arbeit“/)
})

test('any month can be asked for, and says its name', async () => {
  around.models.reply('```everywhere\nplans | March\n```')
  const { content } = await around.say('What do I have in March?')
  // The year is left open, since which March is meant depends on the day the test runs.
  expect(content).toMatch(/^Nothing is planned in March 20\d\d, by Google Calendar/)
})

test('a calendar that can’t be read is named, and nobody hears that nothing is planned', async () => {
  accounts.calendars.push('Family')
  // The calendar is listed but does not answer. An empty result is then no proof of an empty day,
  // and the answer has to say which part is missing.
  accounts.silent.push('Family')
  expect((await around.say('What do I have tomorrow?')).content).toMatchInlineSnapshot(`
    "I can’t tell whether anything is planned tomorrow: not everything could be read. I found nothing in Google Calendar and your reminders.

    Not read:

    - Google Calendar, Family: The service did not answer that just now."
  `)
})

test('“Move the dentist to 3pm” finds the dentist’s day, and “the standup on …” one day of many', async () => {
  // The date that lies `apart` days from now in the user's zone.
  const day = (apart: number) => dayText(partsIn(Date.now() + apart * 86_400_000, userZone()))
  // The ids are long, so the `dentist` or `standup` that a model writes below is never the id
  // itself and has to be matched to an event.
  const event = (id: string, summary: string, apart: number, more = {}) => ({
    ...{ id: `${id}_with_a_long_id_of_google`, summary, start: { dateTime: `${day(apart)}T10:00:00Z` } },
    ...{ end: { dateTime: `${day(apart)}T10:30:00Z` }, ...more },
  })
  // The dentist is nine days off and has a guest. The three standups share one `recurringEventId`,
  // so they are days of one series and look alike but for the date.
  accounts.events.push(
    event('dentist', 'Dentist Dr. Frank', 9, { attendees: [{ email: 'ben@lake.example', displayName: 'Ben' }] }),
    ...[3, 4, 5].map((apart) => event(`standup${apart}`, 'Standup', apart, { recurringEventId: 'standup' })),
  )
  const moved = await order('Move the dentist to 3pm', 'updateEvent', { eventId: 'dentist', start: '15:00' })
  // The model must be told of the fields it can use, `dayNow` among them, which says on what day
  // the event stands at present.
  expect(around.models.asked.some(({ body }) => JSON.stringify(body).includes('updateEvent(eventId*, dayNow'))).toBe(
    true,
  )
  expect(moved.asked).toMatch(/^Change an event on Google Calendar\?\n\nDentist Dr\. Frank · .*10:00.* → .*3:00/)
  // A guest gets mail about the change, so the card names him before the user agrees.
  expect(moved.asked).toContain('Hears of it by mail: Ben')
  // "3pm" says nothing of a day, so the entry stays on its ninth day and does not jump to today.
  expect(accounts.events[0]!.start).toMatchObject({ dateTime: `${day(9)}T15:00:00` })

  // The weekday four days from now fits one of the three standups, on days 3, 4 and 5, and no
  // other.
  const weekday = new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: userZone() })
  const text = `Cancel the standup on ${weekday.format(Date.now() + 4 * 86_400_000)}`
  expect((await order(text, 'deleteEvent', { eventId: 'standup' })).asked).toContain('Only this day is changed')
  // `split('_')[0]` cuts each id to its short beginning. `standup4` is gone and its neighbours are
  // still there, so the series as a whole was not deleted.
  expect(accounts.events.map(({ id }) => id!.split('_')[0])).toEqual(['dentist', 'standup3', 'standup5'])
})

test('a model hears of the calendar with every message, whatever words speak of it', async () => {
  const day = dayText(partsIn(Date.now() + 4 * 86_400_000, userZone()))
  const start = { dateTime: `${day}T10:00:00Z` }
  accounts.events.push({ id: 'standup_with_a_long_id_of_google', summary: 'Standup', start })
  // The block uses the service's full name instead of `gcal` and gives a bare date as `start`. For
  // a deletion this tells which event is meant and is no new time, which is why the card must show
  // no arrow.
  around.models.reply(`\`\`\`service\nGoogle Calendar | deleteEvent | {"event": "standup", "start": "${day}"}\n\`\`\``)
  const turn = around.say('Call off the standup')
  const { content } = await around.press('do')
  expect(content).toMatch(/^Delete an event on Google Calendar\?\n\nStandup · [^→]*10:00[^→]*$/)
  await turn
  expect(accounts.events).toEqual([])
  // The message holds no word for a calendar, so the model can name the right service only because
  // its instructions mention it anyway.
  expect(around.models.asked[0]!.system).toContain("gcal to change the user's own calendar")
})

test('which day is meant may be said in words, too', async () => {
  const at = (apart: number) => `${dayText(partsIn(Date.now() + apart * 86_400_000, userZone()))}T10:00:00Z`
  for (const apart of [3, 4, 5])
    accounts.events.push({
      ...{ id: `standup${apart}_with_a_long_id_of_google`, summary: 'Standup', start: { dateTime: at(apart) } },
      ...{ end: { dateTime: at(apart) }, recurringEventId: 'standup' },
    } as Accounts['events'][number])
  // The first answer gives no day, and three standups fit, so the user has to be asked which one.
  around.models.when(
    ({ question }) => /standup/.test(question),
    '```service\ngcal | deleteEvent | {"eventId": "standup"}\n```',
  )
  const day = new Intl.DateTimeFormat('en', { weekday: 'long', timeZone: userZone() }).format(
    Date.now() + 4 * 86_400_000,
  )
  // Once the weekday is named, the model adds `dayNow`. The first ten characters of the timestamp
  // are its date.
  around.models.when(
    ({ question }) => question.includes(day),
    `\`\`\`service\ngcal | deleteEvent | {"eventId": "standup", "dayNow": "${at(4).slice(0, 10)}"}\n\`\`\``,
  )
  const first = around.say('Cancel the standup')
  // Waits for the question before answering it in words; sent earlier, the sentence would have
  // nothing to refer to.
  await expect.poll(() => openChat()?.messages.at(-1)?.confirm74?.kind).toBe('which-event')
  const turn = around.say(`The one on ${day}`, openChat()!.id)
  // The first turn has to end by the user's second message, without any button of its question
  // being pressed.
  await first
  await around.press('do')
  await turn
  await expect.poll(() => accounts.events.length).toBe(2)
  // The open question was answered and not declined, so the chat must not say in between that
  // nothing was done.
  expect(openChat()!.messages.map(({ content }) => content)).not.toContain('Not done — nothing was changed.')
})

test('no model hears that a connected calendar can’t be written to', async () => {
  around.models.reply('Sure.')
  await around.say('My calendar is a mess')
  // These words belong to what a model is told it cannot do. With a calendar connected they would
  // make it refuse an order it could pass on, so they appear only after the disconnection below.
  expect(around.models.asked[0]!.system).not.toContain('enter anything into a calendar')
  changeConnector('gcal', { state: 'disconnected' })
  around.models.reply('Sure.')
  await around.say('My calendar is a mess, really')
  expect(around.models.asked.at(-1)!.system).toContain('enter anything into a calendar')
})

test.each([
  'Does the Lisbon flight clash with anything in my calendar?',
  'How much did I spend by card last week?',
  'How much does lakes.com cost on Vercel?',
  'What would the domain lakes.dev cost?',
])('“%s” is for the user’s own services, and asks neither the web nor a list that is empty', async (text) => {
  await signIn('gmail')
  await withKey('vercel')
  // Signing in may have left requests behind. Emptying the list makes the last check speak about
  // this one message.
  around.world.asked.length = 0
  around.models.reply('I look into it.')
  expect((await around.say(text)).content).toBe('I look into it.')
  expect(around.world.asked).toEqual([])
})

test('a calendar that is being signed in anew is still there', async () => {
  const start = { dateTime: `${dayText(partsIn(Date.now() + 86_400_000, userZone()))}T10:00:00Z` }
  accounts.events.push({ summary: 'Dentist', start })
  // During a new sign-in the connector is `pending` and not gone, so its events must still be
  // read; treating it as disconnected would hide the dentist.
  changeConnector('gcal', { state: 'pending' })
  around.models.reply('```everywhere\nplans | tomorrow\n```')
  expect((await around.say('What do I have tomorrow?')).content).toContain('Dentist')
})

test.each([
  ['Remind me 10 minutes before the budget meeting', 'tomorrow at 11:50 AM: Budget meeting, 12:00'],
  ['Remind me 10 minutes before the yoga class', 'I need a time for that reminder'],
  // Two are called so, and one is a stranger's invitation that nobody has answered.
  ['Remind me an hour before the dentist', 'I need a time for that reminder'],
  ['Remind me an hour before the audit', 'I need a time for that reminder'],
])('“%s” looks into the calendar: %s', async (text, said) => {
  // `setHours` carries hours beyond 23 over into the following days: for `noon(1)` it gets 36,
  // which is noon tomorrow in local time.
  const noon = (days: number) => ({ dateTime: new Date(new Date().setHours(12 + 24 * days, 0, 0, 0)).toISOString() })
  // An invitation from somebody else that the user has not answered. It must not set the time of a
  // reminder.
  const guest = { attendees: [{ self: true, responseStatus: 'needsAction' }], organizer: { email: 'eve@zorg.example' } }
  accounts.events.push(
    { summary: 'Budget meeting', start: noon(1) },
    { summary: 'Dentist', start: noon(2) },
    { summary: 'Dentist', start: noon(4) },
    { summary: 'Audit', start: noon(3), ...guest },
  )
  // Takes what stands after "before the ", here "budget meeting", as the title the model gives the
  // reminder.
  const [what] = /(?<=before the ).*/.exec(text)!
  // `slice(10)` cuts off "Remind me " and leaves "10 minutes before the budget meeting". The time
  // of the meeting is missing on purpose, since it has to come from the calendar.
  around.models.reply(`\`\`\`reminder\n${text.slice(10)} | ${what}\n\`\`\``)
  expect((await around.say(text)).content).toContain(said)
  // The other rows end here, as no reminder was made that a second one could be confused with.
  if (!said.startsWith('tomorrow')) return
  // The reminder that is there now is called like the meeting, and is none.
  around.models.reply(`\`\`\`reminder\nhalf an hour before the ${what} | ${what}\n\`\`\``)
  // Half an hour before the meeting at 12:00 is 11:30. Counting from the first reminder at 11:50,
  // which has the same name, would give 11:20.
  expect((await around.say(`Remind me half an hour before the ${what} too`)).content).toContain('tomorrow at 11:30 AM')
})
