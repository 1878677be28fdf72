/*
 * Runs whole looks through `readFromService` with only the network replaced, so that routing,
 * searching, opening and wording are tested together. A test fills `services` with answers keyed
 * by service and operation; the stubbed `fetch` picks one by the request body and notes the call
 * in `asked`. `look` then returns the text a model would read, which the expectations check. Both
 * `services` and `asked` are shared by the tests, so a test sets its answers before it looks.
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
 * One entry for each request: service and operation, then the parameter values, joined by spaces.
 * It is emptied in place, since the `fetch` stub writes to this same array.
 */
const asked: string[] = []

beforeEach(() => {
  freshState()
  asked.length = 0
  for (const service of ['gcal', 'gmail', 'outlook', 'gdrive', 'todoist']) {
    changeConnector(service, { state: 'connected' })
  }
  // An operation without a stub, or one whose stub returns undefined, is answered as `not_found`.
  // An empty list is still a result, so "nothing found" and "could not be read" stay apart.
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    const { service, op, params } = JSON.parse(String(body ?? '{}'))
    asked.push([`${service}.${op}`, ...Object.values(params ?? {})].join(' '))
    const result = services[`${service}.${op}`]?.(params)
    return Response.json(result === undefined ? { ok: false, error: 'not_found' } : { ok: true, result })
  })
})

/**
 * `what` holds the words to look for and `question` the whole message. They differ only where the
 * wording of the message matters, as in the drive test.
 */
async function look(service: string, what: string, question = what): Promise<string> {
  const run = {
    chatId: 'c1',
    controller: new AbortController(),
    mayRead: () => true,
    question,
  } as unknown as ToolCallRun
  return (await readFromService({ service, op: 'look', params: { what } }, run)).output
}

const event = (summary: string, day: string, more = {}) => ({
  ...{ id: `${summary} ${day}`, summary, start: { dateTime: `${day}T09:00:00` }, end: { dateTime: `${day}T09:15:00` } },
  ...more,
})
/**
 * The days wrap after 31: entries 0 to 30 fall on 1 to 31 January, and 31 to 49 on 1 to 19 January
 * again. Without a `recurringEventId` each of them stays a line of its own.
 */
const standups = Array.from({ length: 50 }, (_, at) =>
  event('Standup', `2027-01-${String((at % 31) + 1).padStart(2, '0')}`),
)
const concert = event('Konzert', '2027-03-12', { within: { name: 'Familie' } })

test('what lies behind fifty stand-ups is found by its name, and what comes next is told as well', async () => {
  // The concert comes only for exactly “Konzert”, so a search that still holds “das” finds
  // nothing. Without `q` the list is marked incomplete, which is what makes a search necessary at
  // all.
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
  // Forgets the requests of the first look, so that the count below is of the second alone.
  asked.length = 0
  expect(await look('Google Calendar', 'dentist')).toMatch(/Konzert[\s\S]*“Arbeit” could not be read just now/)
  // One request means the list was enough, although one calendar in it could not be read.
  expect(asked.filter((one) => one.startsWith('gcal'))).toHaveLength(1)
})

test('a stand-up that comes each day is one line, and hides nothing of a month', async () => {
  const daily = standups.map((one) => ({ ...one, recurringEventId: 'standup' }))
  // The first 31 stand-ups are 1 to 31 January, one each day. Folded into a line, the first day
  // leads and 30 remain, of which 22 are only counted.
  services = { 'gcal.listEvents': () => ({ items: [...daily.slice(0, 31), concert] }) }
  const month = await look('Google Calendar', 'next month')
  expect(month.match(/• .*/g)).toEqual([
    expect.stringMatching(/^• Standup — .* — also on 2027-01-02, .* and 22 more days until 2027-01-31$/),
    expect.stringContaining('Konzert'),
  ])
})

test('whatever name was told to a model is the service that is read', async () => {
  services = {
    'outlook-mail.searchMessages': () => ({ messages: [{ id: 'm1', subject: 'Printer offer', from: 'Chen' }] }),
    'outlook-mail.getMessage': () => 'Printer offer\n\n420 euros, until Friday.',
    'outlook-calendar.listEvents': () => ({ items: [concert] }),
  }
  const mail = await look('Outlook Mail', 'printer offer')
  expect(mail).toContain('420 euros')
  expect(mail).not.toContain('Konzert')
  // Plain “Outlook” stands for both calendar and mail, with the calendar's part first. The concert
  // shows up though no word fits it, because its list is whole.
  expect(await look('Outlook', 'printer offer')).toMatch(/Konzert[\s\S]*420 euros/)
})

test('of many words fewer are looked for, and a model hears which', async () => {
  // Only the single word “Lisbon” gets a hit; any longer query comes back empty, and the search
  // goes on with fewer words.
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
  // Only this one operation is answered. Whatever else the look asks for fails, and the note on
  // the total must appear all the same.
  services = { [`${service}.${op}`]: () => answer }
  expect(await look(service, 'card payments')).toContain(note)
})

test('the lease in a drive is read, and saved only for whoever wants the file', async () => {
  URL.createObjectURL = () => 'blob:here'
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  // `btoa` writes one byte for each character, so plain ASCII here reads the same when it is
  // decoded as UTF-8.
  const base64 = btoa('Die Miete betraegt 950 Euro.')
  // The lease stands second on purpose of the test: with so few files the first would be opened if
  // no name fitted. Only `f1` can be downloaded, so opening `f0` would never yield the rent.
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
  expect(click).not.toHaveBeenCalled()
  // The same file and the same words as before; only the question now asks for a download. The spy
  // counts over both looks, so one click in all belongs to this one.
  await look('Google Drive', 'Mietvertrag', 'Lade den Mietvertrag aus meinem Drive herunter')
  expect(click).toHaveBeenCalledTimes(1)
})
