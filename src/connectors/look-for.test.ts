/*
 * Runs `readFromService` against a pretended server and checks the text that comes back. Each test
 * fills `services` with handlers, asks through `look` or `readBy`, and the stubbed `fetch` answers
 * from those handlers and notes the request in `asked`. Many handlers answer one exact query only,
 * so a hit also proves which words were sent. `asked` is emptied before each test, but `services`
 * stays as the last test left it, so a new test has to set it before it reads.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { readFromService } from '#connectors/chat-tools'
import { changeConnector } from '#connectors/records'
import type { ToolCallRun } from '#tools/native'
import { freshState } from '../../tests/support/fresh-state'

type Params = Record<string, string>

/** What the server answers, by service and operation. */
let services: Record<string, (params: Params) => unknown>
/**
 * One entry for each request, as in "gmail.searchMessages in:inbox": service and operation, then
 * the values of the parameters. Tests count these or look for repeats.
 */
const asked: string[] = []

beforeEach(() => {
  freshState()
  // Emptied in place, as the stub below goes on writing into the same array.
  asked.length = 0
  for (const service of ['gcal', 'gmail', 'outlook', 'gdrive', 'todoist', 'github']) {
    changeConnector(service, { state: 'connected' })
  }
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    const { service, op, params } = JSON.parse(String(body ?? '{}'))
    asked.push([`${service}.${op}`, ...Object.values(params ?? {})].join(' '))
    // A handler that is missing, or that returns undefined, becomes a `not_found` failure. A test
    // that wants an empty list has to return one.
    const result = services[`${service}.${op}`]?.(params)
    return Response.json(result === undefined ? { ok: false, error: 'not_found' } : { ok: true, result })
  })
})

/**
 * The question defaults to the words looked for. It is given apart where the user's own wording
 * should change what is read.
 */
const look = (service: string, what: string, question = what) =>
  readBy({ service, op: 'look', params: { what } }, question)

async function readBy(given: object, question: string): Promise<string> {
  // Holds just what these reads need of a run, hence the cast by way of unknown. Permission to
  // read is always given.
  const run = {
    chatId: 'c1',
    controller: new AbortController(),
    mayRead: () => true,
    question,
  } as unknown as ToolCallRun
  return (await readFromService(given as Record<string, unknown>, run)).output
}

const event = (summary: string, day: string, more = {}) => ({
  ...{ id: `${summary} ${day}`, summary, start: { dateTime: `${day}T09:00:00` }, end: { dateTime: `${day}T09:15:00` } },
  ...more,
})
/**
 * The days wrap after 31: entry 0 is 2027-01-01, entry 30 is 2027-01-31 and entry 31 is 2027-01-01
 * again. All of them lie before the concert in March, so a plain listing that stops early can't
 * show it.
 */
const standups = Array.from({ length: 50 }, (_, at) =>
  event('Standup', `2027-01-${String((at % 31) + 1).padStart(2, '0')}`),
)
const concert = event('Konzert', '2027-03-12', { within: { name: 'Familie' } })

// The handler knows the concert only under "Konzert", so the article "das" must have been dropped
// from the search. `incomplete_results` is what tells that the listing doesn't hold everything.
test('what lies behind fifty stand-ups is found by its name, and what comes next is told as well', async () => {
  services = {
    'gcal.listEvents': ({ q }) =>
      q ? { items: q === 'Konzert' ? [concert] : [] } : { items: standups, incomplete_results: true },
  }
  const found = await look('Google Calendar', 'das Konzert')
  expect(found).toContain('• Konzert — Friday 2027-03-12, 09:00 to 09:15 — in the calendar “Familie”')
  expect(found.match(/• Standup/g)).toHaveLength(10)
  expect(found).toContain('(showing the first 10, and there may be more)')
  // What is listed as a whole is not searched for.
  services['gcal.listEvents'] = () => ({ items: [concert], unread: ['Arbeit'] })
  // Cleared between the two looks, so that the count below is of the second one alone.
  asked.length = 0
  expect(await look('Google Calendar', 'dentist')).toMatch(/Konzert[\s\S]*“Arbeit” could not be read just now/)
  // One request is the listing itself. A second would be a search by name, needless where the
  // listing wasn't marked as incomplete.
  expect(asked.filter((one) => one.startsWith('gcal'))).toHaveLength(1)
})

test('a stand-up that comes each day is one line, and hides nothing of a month', async () => {
  // The shared `recurringEventId` marks them as one series. The first test leaves it out, and
  // there ten separate lines are expected.
  const daily = standups.map((one) => ({ ...one, recurringEventId: 'standup' }))
  services = { 'gcal.listEvents': () => ({ items: [...daily.slice(0, 31), concert] }) }
  const month = await look('Google Calendar', 'next month')
  // The dot stops at a line's end, so each match is one line, and exactly two are allowed. Of 31
  // days the first opens the line, which leaves 30; with 22 only counted, eight are named.
  expect(month.match(/• .*/g)).toEqual([
    expect.stringMatching(/^• Standup — .* — also on 2027-01-02, .* and 22 more days until 2027-01-31$/),
    expect.stringContaining('Konzert'),
  ])
})

// "Outlook Mail" must reach the mailbox alone, "Outlook" both the calendar and the mailbox, in
// that order. The price is only in the opened message, not in the list, so finding it proves that
// the mail was opened.
test('whatever name was told to a model is the service that is read', async () => {
  services = {
    'outlook-mail.searchMessages': () => ({ messages: [{ id: 'm1', subject: 'Printer offer', from: 'Chen' }] }),
    'outlook-mail.getMessage': () => 'Printer offer\n\n420 euros, until Friday.',
    'outlook-calendar.listEvents': () => ({ items: [concert] }),
  }
  const mail = await look('Outlook Mail', 'printer offer')
  expect(mail).toContain('420 euros')
  expect(mail).not.toContain('Konzert')
  expect(await look('Outlook', 'printer offer')).toMatch(/Konzert[\s\S]*420 euros/)
})

// Four words together find nothing, and only "Lisbon" alone does. The heading has to name the word
// that was left, so that the hit isn't taken for a match of all four. The code is in the thread
// only, which must therefore be opened.
test('of many words fewer are looked for, and a model hears which', async () => {
  services = {
    'gmail.searchMessages': ({ q }) => ({
      messages: q === 'Lisbon' ? [{ id: 'm1', threadId: 't1', subject: 'Your trip to Lisbon' }] : [],
    }),
    'gmail.getThread': () => 'Reservation X7K2PQ',
  }
  const found = await look('Gmail', 'booking code Lisbon flight')
  expect(found).toMatch(/Found with “Lisbon”:\n• Your trip to Lisbon[\s\S]*Reservation X7K2PQ/)
  expect(await look('Gmail', 'sauna')).toContain('No messages found.')
})

// The service asked for is the same in both looks at the calendar; only the question differs.
// Where it names Google Calendar, the event from the other calendar must stay out.
test('who has two calendars or mailboxes hears of both, unless one is named', async () => {
  services = {
    'gcal.listEvents': () => ({ items: [] }),
    'outlook-calendar.listEvents': () => ({ items: [event('Audit', '2027-01-04')] }),
    'gmail.searchMessages': ({ q }) => ({ messages: q === 'in:inbox' ? [{ subject: 'Hello' }] : [] }),
    'outlook-mail.searchMessages': ({ q }) => ({ messages: q === 'printer' ? [{ subject: 'Printer offer' }] : [] }),
  }
  expect(await look('Google Calendar', 'Monday', 'Am I free on Monday?')).toContain('Audit')
  expect(await look('Google Calendar', 'Monday', 'What is in my Google Calendar on Monday?')).not.toContain('Audit')
  const mails = await look('Gmail', 'printer', 'Has anybody written about the printer?')
  expect(mails).toContain('Printer offer')
  // Gmail gives "Hello" only for the plain inbox. As the other mailbox holds a real hit, the
  // latest mails of this one would be noise.
  expect(mails).not.toContain('Hello')
})

// Here the search is the model's own, not a look. A filter such as `from:airline` outlives the
// loose words beside it: "from:airline quote" shrinks to the filter alone.
test.each([
  ['gmail', 'flight booking code Lisbon', 'Lisbon'],
  ['gmail', 'from:airline booking code', 'from:airline booking'],
  ['gmail', 'from:airline quote', 'from:airline'],
  ['outlook-mail', 'flight booking code Lisbon', 'Lisbon'],
])('a model that searches %s itself for “%s” hears of what “%s” finds', async (service, q, held) => {
  const found = { messages: [{ id: 'm1', threadId: 't1', subject: 'Your trip', body: 'Reservation X7K2PQ' }] }
  services = { [`${service}.searchMessages`]: ({ q }) => (q === held ? found : { messages: [] }) }
  const told = await readBy({ service, op: 'searchMessages', params: { q } }, 'What is my booking code?')
  expect(told).toContain(`Found with “${held}”:\n• Your trip`)
  expect(told).toContain('X7K2PQ')
  // No shorter form of these words finds anything either, so no heading may claim a hit.
  expect(await readBy({ service, op: 'searchMessages', params: { q: 'sauna towel' } }, 'Sauna?')).not.toContain('Found')
})

// The second row has filler words in the search itself. The handler refuses a query that still
// holds "issue about", so they must be taken out before it is sent.
test.each([
  ['checkout Safari', 'Is there an issue about the checkout in Safari?'],
  ['issue about the checkout in Safari', 'Gibt es ein Issue zum Checkout in Safari?'],
])('an issue that somebody else has written is found by what it is about: “%s”', async (words, question) => {
  const page = (number: number) => `https://github.com/ann/shop/issues/${number}`
  const own = { title: 'Dark mode', html_url: page(3), state: 'open' }
  const sought = { title: 'Safari: checkout hangs', html_url: page(41), state: 'closed' }
  services = {
    'github.searchIssues': ({ q = '' }) => {
      // Both words are wanted, within the user's own repositories. The listing of open issues that
      // involve the user can't contain this one, which is closed.
      const isFound = /safari/i.test(q) && /checkout/i.test(q) && !/issue about/.test(q) && q.includes('user:@me')
      const isListed = q === 'is:issue is:open involves:@me'
      return { items: isFound ? [sought] : isListed ? [own] : [], total_count: isFound || isListed ? 1 : 0 }
    },
  }
  // The hit comes before the listing. Repository and number can only stem from the address, as the
  // item has no fields for them.
  expect(await look('GitHub', words, question)).toMatch(
    /• Safari: checkout hangs — ann\/shop #41 — closed[\s\S]*Dark mode/,
  )
  asked.length = 0
  await look('GitHub', 'open issues', 'Which issues are open?')
  // Words that ask for no more than the listing must not set off a search as well.
  expect(asked.filter((one) => one.startsWith('github'))).toHaveLength(1)
})

// The note sets the items shown against `total_count`. With `incomplete_results` the total is only
// a lower bound, hence "500 or more".
test.each([
  [
    'todoist',
    'listTasks',
    { records: [{ fields: { Title: 'Skate' } }], total_count: 27 },
    '(showing the first 1 of 27)',
  ],
  ['gmail', 'searchMessages', { messages: [{ subject: 'Paid' }], total_count: 34 }, '(showing the first 1 of 34)'],
  [
    'gmail',
    'searchMessages',
    { messages: [{ subject: 'Paid' }], total_count: 500, incomplete_results: true },
    '(showing the first 1 of 500 or more)',
  ],
])('whoever counts what %s lists hears that there are more', async (service, op, answer, note) => {
  services = { [`${service}.${op}`]: () => answer }
  expect(await look(service, 'card payments')).toContain(note)
})

// The two mailboxes are asked for their latest mail in different ways: Gmail with `in:inbox`, the
// other without any query.
test('where no mail holds the words, a model sees what came last: the parcel may be a shipment there', async () => {
  const latest = {
    messages: [{ id: 'm1', threadId: 't1', subject: 'Ihre Sendung', snippet: 'Sie kommt am Dienstag.' }],
  }
  services = { 'gmail.searchMessages': ({ q }) => (q === 'in:inbox' ? latest : { messages: [] }) }
  expect(await look('Gmail', 'Paket Ankunft')).toMatch(
    /Nothing there holds “Paket Ankunft”[\s\S]*Sie kommt am Dienstag/,
  )
  // Also one that has searched itself, and no search is made twice for it.
  services = { 'outlook-mail.searchMessages': ({ q }) => (q ? { messages: [] } : latest) }
  asked.length = 0
  const search = { service: 'outlook-mail', op: 'searchMessages', params: { q: 'Paket Ankunft' } }
  expect(await readBy(search, 'Wann kommt mein Paket?')).toContain('Sie kommt am Dienstag')
  // A set keeps the first of equal entries in their order, so the two are equal only if no request
  // was made twice.
  expect(asked).toEqual([...new Set(asked)])
})

// The task stands at position 70 and only 30 are shown. It must be moved to the front before the
// list is cut, or it would be lost.
test('of a hundred tasks the one that is asked for comes first', async () => {
  const records = Array.from({ length: 100 }, (_, at) => ({
    fields: { Title: at === 70 ? 'Boiler service' : `Job ${at}` },
  }))
  services = { 'todoist.listTasks': () => ({ records, total_count: 100 }) }
  expect(await look('Todoist', 'boiler')).toMatch(/Boiler service\n• Title: Job 0[\s\S]*first 30 of 100/)
})

test('the lease in a drive is read, and saved only for whoever wants the file', async () => {
  URL.createObjectURL = () => 'blob:here'
  // Stands in for the browser's download, which is set off by a click on a link; the mock keeps it
  // from really happening.
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  const base64 = btoa('Die Miete betraegt 950 Euro.')
  services = {
    'gdrive.searchFiles': () => ({
      files: [
        { id: 'f0', name: 'Notizen.txt' },
        { id: 'f1', name: 'Mietvertrag.txt' },
      ],
    }),
    'gdrive.downloadFile': ({ id }) =>
      id === 'f1' ? { base64, mime: 'text/plain', name: 'Mietvertrag.txt' } : undefined,
  }
  expect(await look('Google Drive', 'Mietvertrag', 'Wie hoch ist laut Mietvertrag die Miete?')).toContain('950 Euro')
  // A question about the content brings the text into the answer and must leave no file behind.
  // Only the request to download, in the next look, may click.
  expect(click).not.toHaveBeenCalled()
  await look('Google Drive', 'Mietvertrag', 'Lade den Mietvertrag aus meinem Drive herunter')
  expect(click).toHaveBeenCalledTimes(1)
})
