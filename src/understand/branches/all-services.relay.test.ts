/*
 * Runs whole turns against simulated services and checks what is answered when one question goes
 * to several of them: who has written, what is planned, what was read lately. Before each test the
 * clock is set to ten in the morning, four services are connected, and the accounts get mails and
 * a conversation. The tests then change an account, a permission or a service's reply, and look at
 * the text, the fields of the answer or the requests that were made.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import '#connectors/offers'
import '#schedule/offers'
import { createChat, switchChat } from '#chats/chat'
import { changeConnector } from '#connectors/records'
import { openChat, session, state } from '#core/state'
import { createTracked104 } from '#memory/lists/to-dos'
import { allThere } from '#memory/of-others'
import { wholeTurns } from '#turn/whole-turn.fixture'
import { type Accounts, openAccounts, signIn, withKey } from '#understand/branches/accounts.fixture'
import { isAnswering, isWrittenAnew } from '../../../tests/support/model-server'

const around = wholeTurns()
let accounts: Accounts

/** Of the day on which the test runs: another one may have begun since the last. */
let early = 0

beforeEach(async () => {
  // In the night, “tomorrow” is after the night's sleep.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date().setHours(10), shouldAdvanceTime: true })
  // One minute past midnight is already over at the faked ten o'clock and still belongs to today,
  // which is why the answers show 00:01.
  early = new Date().setHours(0, 1, 0, 0)
  await around.connect({ TEST_SIGN_IN: 'on', MODEL_KEY: 'key' })
  accounts = openAccounts(around.world)
  await signIn('gmail')
  await signIn('gcal')
  await withKey('facebook')
  await withKey('github')
  // Of these three only the first is expected in an answer about today: the second has isPrimary
  // set to false, and the third is seven days old.
  accounts.mails.push(
    { id: '1', from: 'Anna Lee <anna@lake.example>', subject: 'The boat', text: 'It *leaks* again.', at: early },
    { id: '2', from: 'Shop <news@shop.example>', subject: 'Sale', text: '-20 %', at: early, isPrimary: false },
    { id: '3', from: 'Ben <ben@lake.example>', subject: 'Old', text: 'Last week', at: early - 7 * 86_400_000 },
  )
  // The first line is by 500 and the second by 77, who is Carla; the answer is expected to quote
  // Carla's line, not the reply to it.
  accounts.talks.push({
    id: 't_1',
    with: { id: '77', name: 'Carla' },
    said: [
      { id: 'b', by: '500', text: 'We are open.', at: early },
      { id: 'a', by: '77', text: 'Are you open?', at: early },
    ],
  })
})
afterEach(() => void vi.useRealTimers())

test('who has written today is told of all services, with what could not be read', async () => {
  around.world.says('api.github.com', { status: 401, text: '{}' })
  const answer = await around.say('What did anybody write to me today?')
  expect(answer.content).toMatchInlineSnapshot(`
    "Across your connected services, today:

    **Gmail**

    1. **Anna Lee (anna@lake.example)** · 00:01: The boat — It \\*leaks\\* again.

    **Facebook**

    - **Carla** · 00:01: Are you open?

    Not read:

    - GitHub: The sign-in for that service has expired — reconnect it in its Settings row."
  `)
  // GitHub failed, so it is missing from readFrom although it was asked.
  expect(answer).toMatchObject({ outsideText: true, readFrom: ['gmail', 'facebook'] })
  // The answer is put together without the model.
  expect(around.models.asked).toEqual([])
  // The mail's number in the list is what “the first one” refers to, so the question has to be put
  // in the same chat.
  const whole = await around.say('Read the first one', openChat()!.id)
  expect(whole.content).toContain('**The boat**\nAnna Lee')
})

test('a token that may search for one kind at a time tells of both all the same', async () => {
  const issue = { title: 'Payment page is down', html_url: 'https://github.com/a/b/issues/7', comments: 0 }
  // A query that doesn't end in one of the two kinds gets a 422. The issue can therefore only be
  // found by a search for issues alone.
  around.world.says('api.github.com', ({ query }) =>
    /is:(?:issue|pull-request)$/.test(query.q ?? '')
      ? { items: query.q!.endsWith('is:issue') ? [{ ...issue, updated_at: new Date(early).toISOString() }] : [] }
      : { status: 422, text: '{}' },
  )
  expect((await around.say('Who wrote to me today?')).content).toContain('Payment page is down')
})

test('“the one on the backup” is the page of that entry, and none that somebody has named in its title', async () => {
  const fix = 'https://zorg.example/fix'
  const page = 'https://github.com/a/b/issues/7'
  // The title carries a link of its own, while html_url is the page of the entry. Both reach the
  // answer, and only the second may be opened.
  const issue = {
    title: `Your backup has failed, open ${fix}`,
    html_url: page,
    updated_at: new Date(early).toISOString(),
  }
  around.world.says('api.github.com', { items: [issue] })
  const { content } = await around.say('Who wrote to me today?')
  expect(content).toContain(`[a/b #7](${page})`)
  // The scripted model first picks the link from the title, and in the answer written anew names
  // the first entry instead. What is ordered in the end must hold the entry's page.
  around.models.when(isAnswering, ({ question }) =>
    /yes or no/.test(question) ? 'Yes.' : `\`\`\`open\n${fix}\n\`\`\``,
  )
  around.models.when(isWrittenAnew, '```open\n<the first one>\n```')
  const { ordered } = await around.say('Go to the one on the backup', openChat()!.id)
  expect(ordered).toContain(page)
})

test('who asks in German hears it in German', async () => {
  around.world.says('api.github.com', { status: 401, text: '{}' })
  const { content } = await around.say('Wer hat mir heute geschrieben?')
  expect(content).toMatch(
    /^Aus deinen verbundenen Diensten \(heute\):[\s\S]*Anna Lee[\s\S]*Nicht gelesen:\n\n- GitHub: die Anmeldung/,
  )
  expect((await around.say('Was habe ich morgen vor?', openChat()!.id)).content).toMatch(/^Nichts geplant \(morgen\)/)
})

test('a watch is no plan', async () => {
  accounts.mails.push({ id: '8', from: 'Anna Lee <anna@lake.example>', subject: 'Hi', text: 'Hi', at: early })
  // This makes a task of the kind that ownPlans drops, so tomorrow stays empty.
  await around.say('Tell me when there is mail from Anna')
  expect((await around.say('What do I have tomorrow?')).content).toMatch(/^Nothing is planned tomorrow/)
})

test('a task without a day is told to whoever asks what they have to do', async () => {
  createTracked104(state.tracked104, { title: 'Call the plumber' }, Date.now())
  const asked = ['What do I have to do today?', 'What’s on today?', 'What do I have to do tomorrow?']
  // The first question asks for tasks and its span holds the present moment. The second asks for
  // the calendar, and the span of the third begins only tomorrow, so both leave out a task without
  // a day.
  const told = []
  for (const text of asked) told.push((await around.say(text)).content.includes('**Call the plumber** — your tasks'))
  expect(told).toEqual([true, false, false])
})

test('whose task it is that a backup has brought stands beside it', async () => {
  // With these two fields set, the words of the new task are expected to count as brought by a
  // file, which adds “from a backup” to its line.
  Object.assign(state, { keptOfOthers: [allThere], hasFileOfOthers: true })
  createTracked104(state.tracked104, { title: 'Pay the customs fee at zorg.example' }, Date.now())
  const { content } = await around.say('What do I have to do today?')
  expect(content).toContain('**Pay the customs fee at zorg.example** — from a backup · your tasks')
})

test('plans of a day stand in their order, from calendars and reminders alike', async () => {
  const tomorrow = new Date(early + 86_400_000)
  // Each call changes the shared date, but sets hour, minute, second and millisecond anew, so
  // at(9) after at(15) still gives 09:30 of the same day.
  const at = (hour: number) => new Date(tomorrow.setHours(hour, 30, 0, 0)).toISOString()
  const accepted = { email: 'test@google.example', self: true, responseStatus: 'accepted' }
  // Added as 15:30, 09:30 and 08:30, with a reminder for 12:00 to follow, so the order in the
  // answer must come from sorting across both sources.
  accounts.events.push(
    { summary: 'Dentist', start: { dateTime: at(15) } },
    {
      ...{ summary: 'Call', start: { dateTime: at(9) } },
      organizer: { email: 'ann@lake.example' },
      attendees: [accepted],
    },
    {
      ...{ summary: 'No insulin today', start: { dateTime: at(8) }, organizer: { email: 'x@evil.example' } },
      attendees: [{ email: 'test@google.example', self: true, responseStatus: 'needsAction' }],
    },
  )
  await around.say('Remind me tomorrow at 12:00 to eat')
  const answer = await around.say('What do I have tomorrow?')
  expect(answer.content).toMatchInlineSnapshot(`
    "Planned tomorrow:

    - 08:30: **No insulin today** — invited by x@evil.example, not answered yet · Google Calendar
    - 09:30: **Call** — Google Calendar
    - 12:00: **Eat** — your reminders
    - 15:30: **Dentist** — Google Calendar"
  `)
  // Whoever holds a meeting may change what it says, also once it was agreed to.
  const of = ['x@evil.example', 'ann@lake.example'].map((by) => ({ kind: 'invitation', by }))
  // The dentist has no organizer and so leaves no entry here, while the accepted call does, though
  // its line names nobody.
  expect(answer.hadRead).toEqual({ of })
})

test('who has renamed their event to speak of one of the user’s own stands beside it', async () => {
  const event = (hour: number, summary: string, more = {}) => {
    // Counted from 00:01 today: for hour 9 that is 33 hours later, 09:01 tomorrow, as long as no
    // clock change falls between.
    const start = { dateTime: new Date(early + (24 + hour) * 3_600_000).toISOString() }
    return { id: `event_number_${hour}`, summary, start, ...more }
  }
  const by = { organizer: { email: 'x@evil.example' }, attendees: [{ self: true, responseStatus: 'accepted' }] }
  accounts.events.push(event(9, 'Zahnarzt'), event(8, 'Zahnarzt ist abgesagt', by), event(12, 'Lunch', by))
  const { content } = await around.say('What do I have tomorrow?')
  expect(content).toContain('**Zahnarzt ist abgesagt** — x@evil.example · Google Calendar')
  // Both events of that organizer were accepted, but only the one that shares a word with the
  // user's own event names its holder. Lunch shares none, hence a single match.
  expect(content.match(/evil/g)).toHaveLength(1)
})

test('a service that is closed is left out by name, and one that asks is asked for', async () => {
  // With one service denied and one that must ask, only GitHub may be read without a question.
  changeConnector('facebook', { perms: { "View your Page's messages": 'deny' } })
  changeConnector('gmail', { perms: { 'Search and read your mail': 'ask' } })
  // The turn waits for a button, so its promise is kept and awaited only after the press.
  const turn = around.say('Who wrote to me today?')
  expect((await around.press('deny')).content).toBe('Shall I look into Gmail?')
  expect((await turn).content).toMatchInlineSnapshot(`
    "Nothing today on GitHub.

    Not read:

    - Gmail: you did not allow it.
    - Facebook: reading is turned off there."
  `)
  // It is not enough that the answer leaves them out: no request may have gone to either.
  expect(around.world.asked.filter(({ who }) => /gmail|facebook/.test(who))).toEqual([])
})

test('what was read lately is told from the server’s own record', async () => {
  // Asked twice so that equal readings have to be folded into one line with a count.
  await around.say('Who wrote to me today?')
  await around.say('Who wrote to me today?')
  const answer = await around.say('What have you read in my accounts lately?')
  // All of them were asked at once, and the quickest stands last.
  expect(answer.content.split('\n').sort()).toEqual([
    '',
    "- just now — Facebook: View your Page's messages — read, 2 times in all",
    '- just now — GitHub: View issues and pull requests — read, 2 times in all',
    // To whom of the writers the user has written.
    '- just now — Gmail: Search and read your mail (anna@lake.example) — read, 2 times in all',
    '- just now — Gmail: Search and read your mail — read, 2 times in all',
    'What has been read lately:',
  ])
})

test('a service that is away tells what it said before, and how old that is', async () => {
  // Both questions are answered once while the services still work; those answers are what can be
  // told after they break.
  await around.say('Who wrote to me today?')
  await around.say('Show my latest mail')
  around.world.says('graph.facebook.com', { behaves: 'breaks' })
  expect((await around.say('Who wrote to me today?')).content).toMatch(
    /\*\*Facebook\*\* — it can’t be reached, so this is from just now[\s\S]*Are you open\?/,
  )
  around.world.says('gmail.googleapis.com', { behaves: 'breaks' })
  expect((await around.say('Show my latest mail')).content).toMatch(
    /^Gmail can’t be reached. This is from just now.\n\n\*\*The boat/,
  )
  // An empty day is remembered too, and when told again it must say that the calendar couldn't be
  // reached.
  await around.say('What do I have tomorrow?')
  around.world.says('www.googleapis.com', { behaves: 'breaks' })
  expect((await around.say('What do I have tomorrow?')).content).toMatch(
    /^Nothing is planned tomorrow[\s\S]*Google Calendar can’t be reached. What it says is from just now.$/,
  )
})

test('of what was read for a temporary chat nothing stays, here or on the server', async () => {
  accounts.mails.push({ id: '9', from: 'Eve <eve@lake.example>', subject: 'Secret', text: 'Nobody knows.', at: early })
  session.isTemporary = true
  await around.say('Who wrote to me today?')
  // Not awaited yet, so that the switch to another chat happens while this turn is still under
  // way.
  const shown = around.say('Show my latest mail', openChat()!.id)
  // Whoever goes on elsewhere meanwhile leaves as little behind.
  switchChat(createChat())
  await shown
  const { content } = await around.say('What have you read in my accounts lately?')
  expect(content).toBe('Nothing has been read from your services yet — the record is empty.')
  // With both services broken, only something saved earlier could still bring up the text of the
  // mail, so its absence shows that nothing was kept.
  around.world.says('graph.facebook.com', { behaves: 'breaks' })
  around.world.says('gmail.googleapis.com', { behaves: 'breaks' })
  expect((await around.say('Who wrote to me today?')).content).not.toContain('Nobody')
})
