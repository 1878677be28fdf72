/*
 * Checks the Google connectors for calendar, Drive, contacts, Docs, Sheets, Slides, Tasks and
 * Forms against canned answers. Each case hands tried an operation, its parameters and a map from
 * "METHOD /path" to an answer, and then looks at the result, the requests made or the refusal. The
 * tables go from what works, through files and inputs that must be refused and creations that
 * break off halfway, to time zones and form answers. The fixtures at the top are shared, so a
 * change to one of them reaches many rows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type Answers, tried } from '../tried.fixture'

// Months count from 0, so this is 1 May 2026, 08:00 UTC. Only Date is faked: real timers go on
// running, and code that waits for one doesn't hang.
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.UTC(2026, 4, 1, 8) })
})
// Puts the real clock back, so that the fixed date can't leak from one test into the next.
afterEach(() => {
  vi.useRealTimers()
})

/**
 * Serves as a key for the collection of events, and with "/e1" behind it for a single one.
 */
const cal = '/calendar/v3/calendars/primary/events'
/**
 * For rows that name no calendar: listing events and finding one by its title then look up the
 * user's calendars first. The row with calendarId "primary" does without it.
 */
const onlyOne = { 'GET /calendar/v3/users/me/calendarList': { items: [{ id: 'ann@lake.example', primary: true }] } }
/**
 * The zone comes with the list of events. That is how "2026-05-02 12:30" turns into 12:30 in
 * Europe/Berlin, with an end at 13:30 because no end was given.
 */
const inBerlin = { [`GET ${cal}`]: { timeZone: 'Europe/Berlin' } }
/**
 * Both ends carry their own offset, so what these events mean doesn't depend on the zone of the
 * machine that runs the tests.
 */
const times = (from: string, to: string) => ({ start: { dateTime: from }, end: { dateTime: to } })
/**
 * Lasts two and a half hours, which the update row relies on: only the start moves, to 19:00+02:00
 * or 17:00 UTC, and the end has to follow to 19:30 UTC. It falls on 2 May, inside the range from 2
 * to 3 May, while its copy on the morning of the 3rd must be left out, as the last day is
 * exclusive there.
 */
const dinner = { id: 'e1', summary: 'Dinner', ...times('2026-05-02T19:00:00+02:00', '2026-05-02T21:30:00+02:00') }
/**
 * Each cell holds a paragraph with its own line break, as in Google Docs. The expected text "Tag |
 * Ort" shows that this break must not survive inside a row. paragraph is declared further down,
 * which works because table is first called after it.
 */
const table = (...rows: string[][]) => ({
  table: {
    tableRows: rows.map((row) => ({ tableCells: row.map((text) => ({ content: [paragraph(`${text}\n`)] })) })),
  },
})
const paragraph = (content: string) => ({ paragraph: { elements: [{ textRun: { content } }] } })
/**
 * A body starts at index 1, so the 8 characters of "Kärnten" and its line break end at 9. Revising
 * deletes from 1 to 8 and spares that last break, which Docs doesn't allow to be deleted. The
 * section break has no text and must not get in the way of reading.
 */
const doc = { title: 'Trip', body: { content: [{ sectionBreak: {} }, { ...paragraph('Kärnten\n'), endIndex: 9 }] } }
/**
 * The id is used as it stands or cut out of a link, whereas "plan.pdf" has to be searched for by
 * name. With ownedByMe absent, the file counts as the user's own: it is listed before the copy of
 * somebody else, and it is the one that gets trashed. The size of 3, a string as in Drive's
 * answers, fits the text "PDF" of the download.
 */
const file = { id: 'file_1_of_the_tests', name: 'plan.pdf', mimeType: 'application/pdf', size: '3' }
/**
 * The apostrophe in the first title has to be doubled and the title quoted, as in 'Ann''s', when
 * no range is given and the first sheet is read. "Plans!B2:C" must lead to sheetId 7, with columns
 * from 1 up to but not including 3, rows from 1, and no last row because C names none.
 */
const tabs = {
  sheets: [{ properties: { title: "Ann's", sheetId: 5 } }, { properties: { title: 'Plans', sheetId: 7 } }],
}

/**
 * In order: the operation, its parameters, the canned answers, the last request expected (null
 * where it isn't checked) and the result. A list as an answer is used up request by request, as
 * for pages: the first gives the token "p2", and the last request has to carry it.
 */
type Row = [string, Record<string, unknown>, Answers, object | null, unknown]

/** What was asked last, and what came of it. */
test.each<Row>([
  [
    'gcal.listEvents',
    { timeMin: '2026-05-02', timeMax: '2026-05-03' },
    {
      ...onlyOne,
      [`GET ${cal}`]: {
        items: [dinner, { ...dinner, id: 'e2', ...times('2026-05-03T09:00:00+02:00', '2026-05-03T10:00:00+02:00') }],
      },
    },
    { query: { singleEvents: 'true', timeMin: '2026-05-01T00:00:00.000Z', timeMax: '2026-05-04T00:00:00.000Z' } },
    { items: [dinner] },
  ],
  [
    'gcal.listEvents',
    {
      timeMin: '2026-05-01T08:00:00.000Z',
      timeMax: '2026-05-08T08:00:00.000Z',
      maxResults: 100,
      calendarId: 'primary',
    },
    { [`GET ${cal}`]: [{ items: [dinner], nextPageToken: 'p2' }, { items: [{ ...dinner, id: 'e2' }] }] },
    { query: { timeMin: '2026-05-01T08:00:00.000Z', maxResults: '100', pageToken: 'p2' } },
    { items: [dinner, { ...dinner, id: 'e2' }] },
  ],
  [
    'gcal.createEvent',
    { title: 'Lunch', start: '2026-05-02 12:30', attendees: 'ann@lake.example, ben@lake.example' },
    { ...inBerlin, [`POST ${cal}`]: { id: 'e3' } },
    {
      query: { sendUpdates: 'all' },
      body: {
        summary: 'Lunch',
        start: { dateTime: '2026-05-02T12:30:00', timeZone: 'Europe/Berlin' },
        end: { dateTime: '2026-05-02T13:30:00', timeZone: 'Europe/Berlin' },
        attendees: [{ email: 'ann@lake.example' }, { email: 'ben@lake.example' }],
      },
    },
    { id: 'e3' },
  ],
  [
    'gcal.createEvent',
    { title: 'Holidays', start: '2026-05-30', end: '2026-05-31' },
    { [`POST ${cal}`]: {} },
    { body: { start: { date: '2026-05-30' }, end: { date: '2026-06-01' } } },
    {},
  ],
  [
    'gcal.updateEvent',
    { eventId: 'dinner', start: '2026-05-03T19:00:00+02:00' },
    {
      ...onlyOne,
      [`GET ${cal}`]: { items: [dinner, { ...dinner, id: 'e2', summary: 'Dinner with Ben' }] },
      [`GET ${cal}/e1`]: dinner,
      [`PATCH ${cal}/e1`]: {},
    },
    { body: { start: { dateTime: '2026-05-03T19:00:00+02:00' }, end: { dateTime: '2026-05-03T19:30:00.000Z' } } },
    {},
  ],
  [
    'gdrive.searchFiles',
    { q: "Ann's plan" },
    { 'GET /drive/v3/files': { files: [{ ...file, ownedByMe: false }, file] } },
    { query: { q: "(name contains 'Ann\\'s plan' or fullText contains 'Ann\\'s plan') and trashed = false" } },
    { files: [file, { ...file, ownedByMe: false }] },
  ],
  [
    'gdrive.searchFiles',
    { q: "name = 'trashed' and mimeType = 'application/vnd.google-apps.folder'" },
    { 'GET /drive/v3/files': {} },
    { query: { q: "(name = 'trashed' and mimeType = 'application/vnd.google-apps.folder') and trashed = false" } },
    { files: [] },
  ],
  [
    'gdrive.listFiles',
    { folderId: 'https://drive.google.com/drive/folders/fold_1?usp=sharing' },
    { 'GET /drive/v3/files': [{ files: [file], nextPageToken: '2' }, { files: [file] }] },
    { query: { q: "'fold_1' in parents and trashed = false" } },
    { files: [file, file] },
  ],
  [
    'gdrive.createFolder',
    { name: 'Vexora Self Chat', parents: ['f0'] },
    { 'POST /drive/v3/files': { id: 'f2' } },
    { body: { name: 'Vexora Self Chat', mimeType: 'application/vnd.google-apps.folder', parents: ['f0'] } },
    { id: 'f2' },
  ],
  [
    'gdrive.downloadFile',
    { id: 'https://drive.google.com/file/d/file_1_of_the_tests/view' },
    { 'GET /drive/v3/files/file_1_of_the_tests': [file, { text: 'PDF' }] },
    { query: { alt: 'media' } },
    { name: 'plan.pdf', mime: 'application/pdf', bytes: 3, base64: 'UERG' },
  ],
  [
    'gdrive.replaceFile',
    { id: 'file_1_of_the_tests', content: 'Grüße', mimeType: 'text/markdown' },
    { 'GET /drive/v3/files/file_1_of_the_tests': file, 'PATCH /upload/drive/v3/files/file_1_of_the_tests': {} },
    null,
    file,
  ],
  [
    'gdrive.trashFile',
    { id: 'plan.pdf' },
    {
      'GET /drive/v3/files': { files: [{ ...file, id: 'file_of_somebody_else', ownedByMe: false }, file] },
      'PATCH /drive/v3/files/file_1_of_the_tests': file,
    },
    { body: { trashed: true } },
    file,
  ],
  [
    'gcontacts.listConnections',
    {},
    {
      'GET /v1/people/me/connections': {
        connections: [{ names: [{ displayName: 'Ann' }], phoneNumbers: [{ value: '1' }] }],
      },
    },
    { query: { personFields: 'names,emailAddresses,phoneNumbers' } },
    { connections: [{ names: [{ displayName: 'Ann' }] }], records: [{ fields: { Name: 'Ann', Phone: '1' } }] },
  ],
  [
    'gcontacts.searchContacts',
    { query: 'ann' },
    { 'GET /v1/people:searchContacts': [{}, { results: [{ person: { names: [{ displayName: 'Ann' }] } }] }] },
    { query: { query: 'ann' } },
    { records: [{ fields: { Name: 'Ann' } }] },
  ],
  [
    'gdocs.getDoc',
    { id: 'https://docs.google.com/document/d/d1/edit' },
    {
      'GET /v1/documents/d1': {
        ...doc,
        body: { content: [...doc.body.content, table(['Tag', 'Ort'], ['1', 'Villach']), paragraph('Ende\n')] },
      },
    },
    null,
    { title: 'Trip', text: 'Kärnten\nTag | Ort\n1 | Villach\nEnde\n' },
  ],
  [
    'gdocs.createDoc',
    { title: 'Trip', text: 'Hello' },
    { 'POST /v1/documents': { documentId: 'd1', title: 'Trip' }, 'POST /v1/documents/d1:batchUpdate': {} },
    { body: { requests: [{ insertText: { location: { index: 1 }, text: 'Hello' } }] } },
    { documentId: 'd1', title: 'Trip' },
  ],
  [
    'gdocs.appendText',
    { id: 'd1', text: 'Graz' },
    { 'GET /v1/documents/d1': doc, 'POST /v1/documents/d1:batchUpdate': { documentId: 'd1' } },
    { body: { requests: [{ insertText: { endOfSegmentLocation: {}, text: '\nGraz' } }] } },
    { documentId: 'd1' },
  ],
  [
    'gdocs.reviseDoc',
    { id: 'd1', text: 'Graz' },
    { 'GET /v1/documents/d1': doc, 'POST /v1/documents/d1:batchUpdate': {} },
    {
      body: {
        requests: [
          { deleteContentRange: { range: { startIndex: 1, endIndex: 8 } } },
          { insertText: { location: { index: 1 }, text: 'Graz' } },
        ],
      },
    },
    {},
  ],
  [
    'gsheets.getValues',
    { id: 's1' },
    { 'GET /v4/spreadsheets/s1': tabs, "GET /v4/spreadsheets/s1/values/'Ann''s'": { range: "'Ann''s'!A1:Z1000" } },
    null,
    { values: [] },
  ],
  [
    'gsheets.appendValues',
    { id: 's1', range: 'Plans!A1:C3', values: [['a', '1']], valueInputOption: 'USER_ENTERED' },
    { 'POST /v4/spreadsheets/s1/values/Plans!A1:C3:append': { updates: {} } },
    { query: { valueInputOption: 'USER_ENTERED' }, body: { values: [['a', '1']] } },
    { updates: {} },
  ],
  [
    'gsheets.createSheet',
    { title: 'Costs', values: '[["a",1],"b"]' },
    { 'POST /v4/spreadsheets': { spreadsheetId: 's2' }, 'PUT /v4/spreadsheets/s2/values/A1': {} },
    { body: { values: [['a', 1], ['b']] } },
    { spreadsheetId: 's2' },
  ],
  [
    'gsheets.styleSheet',
    { id: 's1', range: 'Plans!B2:C', bold: 'yes', background: '#ff0000' },
    { 'GET /v4/spreadsheets/s1': tabs, 'POST /v4/spreadsheets/s1:batchUpdate': {} },
    {
      body: {
        requests: [
          {
            repeatCell: {
              range: { sheetId: 7, startColumnIndex: 1, endColumnIndex: 3, startRowIndex: 1 },
              cell: {
                userEnteredFormat: {
                  backgroundColorStyle: { rgbColor: { red: 1, green: 0, blue: 0 } },
                  textFormat: { bold: true },
                },
              },
              fields: 'userEnteredFormat.textFormat.bold,userEnteredFormat.backgroundColorStyle',
            },
          },
        ],
      },
    },
    {},
  ],
  [
    'gslides.createDeck',
    { title: 'Lakes', slides: [{ title: 'Wörthersee', bullets: ['warm', 'large'] }] },
    {
      'POST /v1/presentations': {
        presentationId: 'p1',
        title: 'Lakes',
        slides: [{ pageElements: [{ objectId: 'i0', shape: { placeholder: { type: 'CENTERED_TITLE' } } }] }],
      },
      'POST /v1/presentations/p1:batchUpdate': {},
    },
    {
      body: {
        requests: [
          { insertText: { objectId: 'i0', text: 'Lakes' } },
          { createSlide: { slideLayoutReference: { predefinedLayout: 'TITLE_AND_BODY' } } },
          { insertText: { text: 'Wörthersee' } },
          { insertText: { text: 'warm\nlarge' } },
        ],
      },
    },
    { presentationId: 'p1', title: 'Lakes' },
  ],
  [
    'gtasks.listTasks',
    {},
    {
      'GET /tasks/v1/users/@me/lists': {
        items: [
          { id: 'l1', title: 'My tasks' },
          { id: 'l2', title: 'Errands' },
        ],
      },
      'GET /tasks/v1/lists/l1/tasks': {
        items: [
          { id: 't1', title: 'Pay', status: 'completed' },
          { id: 't2', title: 'Call', due: '2026-05-02T00:00:00.000Z' },
        ],
      },
      'GET /tasks/v1/lists/l2/tasks': { items: [{ id: 't3', title: 'Stamps', due: '2026-05-03T00:00:00.000Z' }] },
    },
    null,
    {
      items: [
        { id: 't2', summary: 'Call', due: '2026-05-02', start: { date: '2026-05-02' } },
        { id: 't3', summary: 'Stamps', within: { name: 'Errands' } },
        { summary: 'Pay ✓' },
      ],
    },
  ],
  [
    'gtasks.updateTask',
    { listId: 'Errands', taskId: 'Pay', due: '2026-05-09', status: 'done' },
    {
      'GET /tasks/v1/users/@me/lists': { items: [{ id: 'l1', title: 'Errands' }] },
      'GET /tasks/v1/lists/l1/tasks': { items: [{ id: 't1', title: 'Pay' }] },
      'PATCH /tasks/v1/lists/l1/tasks/t1': { id: 't1', due: '2026-05-09T00:00:00.000Z' },
    },
    { body: { due: '2026-05-09T00:00:00.000Z', status: 'completed' } },
    { id: 't1', due: '2026-05-09' },
  ],
])('%s with %o', async (name, params, answers, request, result) => {
  const done = await tried(name, params, answers)
  // Extra properties are let through, but arrays must agree in length and order. So an event too
  // many fails, and so does a finished task such as "Pay ✓" that comes before the open ones. An
  // expected {} asks for little more than an object.
  expect(done.result).toMatchObject(result as object)
  // Only the last request is compared. In operations of several steps that is the one that writes,
  // or the one for the last page; the earlier ones show only through the answers they need.
  if (request) expect(done.asked.at(-1)).toMatchObject(request)
})

// The folder is given once as a list and once as a bare string, and both have to arrive as the
// list ["f0"].
test.each([
  ['text unless it says otherwise', { content: 'Test', parents: ['f0'] }, 'Test'],
  ['bytes where it says so', { content: 'VGVzdCE=', parents: 'f0', encoding: 'base64' }, 'Test!'],
])('a file travels with its name and folder, as %s', async (_, sent, arrives) => {
  const { asked } = await tried('gdrive.uploadFile', { name: 'ä.md', ...sent }, { 'POST /upload/drive/v3/files': file })
  // Splits the multipart body at its boundary, two dashes and 36 characters, the length of a UUID.
  // The piece before the first boundary is skipped; then come the part with the metadata and the
  // part with the content.
  const [, about, content] = asked[0]!.text.split(/--[\w-]{36}/)
  expect(about).toContain('{"name":"ä.md","mimeType":"text/plain","parents":["f0"]}')
  // Compared exactly, since the format depends on it: a blank line divides the header from the
  // content, and the line break before the next boundary doesn't belong to the file. With no type
  // given, text/plain is expected even for a name in .md.
  expect(content).toBe(`\r\nContent-Type: text/plain\r\n\r\n${arrives}\r\n`)
})

// Documents, spreadsheets and presentations of Google have no bytes of their own to download or
// overwrite. A spreadsheet gets a code of its own when somebody tries to replace it.
test.each([
  [
    'gdrive.downloadFile',
    'document',
    { code: 'google_native', details: { detail: 'Trip is in Google Docs: https://d' } },
  ],
  ['gdrive.replaceFile', 'spreadsheet', { code: 'sheet_guard' }],
  ['gdrive.replaceFile', 'presentation', { code: 'google_native' }],
])('%s takes no %s of Google for a file', async (name, kind, refusal) => {
  // The type in the metadata is what gives such a file away, so only that request has an answer
  // here. The refusal has to come before any content is asked for or sent; the link is there to be
  // passed on in its detail.
  const native = { name: 'Trip', mimeType: `application/vnd.google-apps.${kind}`, webViewLink: 'https://d' }
  await expect(
    tried(name, { id: 'file_1_of_the_tests', content: 'x' }, { 'GET /drive/v3/files/file_1_of_the_tests': native }),
  ).rejects.toMatchObject(refusal)
})

// A file in the bin counts as not found, even when an upload has just returned it. An empty reply
// to a replacement means that the text occurred nowhere, and two events called "Dinner" leave open
// which one to delete. "tomorrow" is no date and "x" no rows, so both are refused with no answers
// prepared at all.
test.each<[string, Record<string, unknown>, Answers, object]>([
  [
    'gdrive.replaceFile',
    { id: 'file_1_of_the_tests', content: '' },
    { 'GET /drive/v3/files/file_1_of_the_tests': { ...file, trashed: true } },
    { code: 'not_found' },
  ],
  [
    'gdrive.uploadFile',
    { name: 'a', content: 'b' },
    { 'POST /upload/drive/v3/files': { ...file, trashed: true } },
    { code: 'not_found' },
  ],
  [
    'gdocs.replaceText',
    { id: 'd1', text: 'a', replaceText: 'b' },
    { 'POST /v1/documents/d1:batchUpdate': { replies: [{}] } },
    { code: 'not_found' },
  ],
  ['gcal.deleteEvent', { eventId: 'Dinner' }, { [`GET ${cal}`]: { items: [dinner, dinner] } }, { code: 'not_found' }],
  ['gcal.createEvent', { title: 'a', start: 'tomorrow' }, {}, { code: 'invalid_request' }],
  ['gsheets.updateValues', { id: 's1', range: 'A1', values: 'x' }, {}, { details: { missing: 'the rows' } }],
])('%s with %o refuses rather than doing something else', async (name, params, answers, refusal) => {
  await expect(tried(name, params, answers)).rejects.toMatchObject(refusal)
})

// Only the creation has an answer, and the step that fills the new file has none. By then the file
// exists, so the code must be no_answer: whoever took it for a plain failure and tried again would
// end up with two.
test.each([
  ['gdocs.createDoc', { title: 'Trip', text: 'Hello' }, { 'POST /v1/documents': { documentId: 'd1' } }],
  ['gsheets.createSheet', { title: 'Trip', values: [['a']] }, { 'POST /v4/spreadsheets': { spreadsheetId: 's1' } }],
  ['gslides.createDeck', { title: 'Trip', slides: ['Lakes'] }, { 'POST /v1/presentations': { presentationId: 'p1' } }],
])('%s never says that nothing was done once there is something', async (name, params, answers) => {
  await expect(tried(name, params, answers)).rejects.toMatchObject({ code: 'no_answer' })
})

// No row offers a calendar zone here, unlike the one for Berlin above: the traveller's zone has to
// be enough by itself. 14:00 stays 14:00 and is labelled Asia/Tokyo, not converted.
test.each<Row>([
  [
    'gcal.createEvent',
    { title: 'Haircut', start: '2026-05-06 14:00' },
    { [`POST ${cal}`]: {} },
    { body: { start: { dateTime: '2026-05-06T14:00:00', timeZone: 'Asia/Tokyo' } } },
    {},
  ],
  ['gcal.listEvents', {}, { ...onlyOne, [`GET ${cal}`]: { items: [] } }, { query: { timeZone: 'Asia/Tokyo' } }, {}],
])('%s goes by the clocks where a traveller is, and not by those at home', async (name, params, answers, request) => {
  // The last argument is the zone where the user is now; the two before it are left at nothing.
  const { asked } = await tried(name, params, answers, undefined, {}, 'Asia/Tokyo')
  expect(asked.at(-1)).toMatchObject(request!)
})

test('answers to a form are counted where many are alike, and quoted where they are not', async () => {
  // Without options there is no choiceQuestion at all, as with a question for free text. That
  // difference decides between counting and quoting.
  const question = (title: string, questionId: string, options?: string[]) => ({
    title,
    questionItem: {
      question: { questionId, ...(options && { choiceQuestion: { options: options.map((value) => ({ value })) } }) },
    },
  })
  // Turns the two values into answers keyed by question id, the way Forms sends them: "Yes" and
  // "Cake" become one entry under q1 and one under q2.
  const given = (coming: string, wish: string) => ({
    lastSubmittedTime: '2026-06-10T09:12:00Z',
    answers: Object.fromEntries(
      Object.entries({ q1: coming, q2: wish }).map(([id, value]) => [id, { textAnswers: { answers: [{ value }] } }]),
    ),
  })
  const id = '1FAIpQLSd_a_form_of_this_length'
  // The form is asked for by its name, so Drive has to find its id before the questions and then
  // the responses can be fetched.
  const { result, asked } = await tried(
    'gforms.listResponses',
    { id: 'summer party' },
    {
      'GET /drive/v3/files': { files: [{ id, name: 'Summer party' }] },
      [`GET /v1/forms/${id}`]: {
        info: { title: 'Summer party' },
        items: [question('Are you coming?', 'q1', ['Yes', 'No']), question('Any wishes?', 'q2')],
      },
      [`GET /v1/forms/${id}/responses`]: { responses: [given('Yes', 'Cake'), given('Yes', 'A band'), given('No', '')] },
    },
  )
  // Two of three say yes, hence "2 × Yes" before "1 × No". The third wish is empty and gets no
  // line, though its sender still counts among the 3 answers.
  expect(result).toBe('Summer party: 3 answers\n\nAre you coming?\n2 × Yes\n1 × No\n\nAny wishes?\n- Cake\n- A band')
  // The search by name must be limited to forms, or a document of the same name could be taken for
  // one.
  expect(asked[0]!.query.q).toContain("mimeType = 'application/vnd.google-apps.form'")
})
