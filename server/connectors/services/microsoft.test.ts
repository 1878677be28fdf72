/*
 * Checks the Microsoft connectors (calendar, mail, contacts, OneDrive and SharePoint) against
 * canned answers. Each row of the table runs one operation through tried, then compares its result
 * and, where given, the last request that went out. The samples at the top are shared between
 * rows, so changing one can shift the outcome of several. Uploading has a test of its own, because
 * it sends bytes and needs a stricter comparison.
 */
import { expect, test } from 'vitest'
import { type Answers, tried } from '../tried.fixture'

const inGraph = 'https://graph.microsoft.com/v1.0'
/**
 * The mailbox's own clock, which the calendar rows need because they pass times without a zone.
 */
const zone = { 'GET /v1.0/me/mailboxSettings/timeZone': { value: 'W. Europe Standard Time' } }
/**
 * With a single calendar, a listing over all of them makes just one request for events, to the
 * path in view.
 */
const onlyOne = { 'GET /v1.0/me/calendars': { value: [{ id: 'c1', name: 'Calendar', isDefaultCalendar: true }] } }
const view = 'GET /v1.0/me/calendars/c1/calendarView'
/**
 * Writes a time as Graph does, with seven decimals: "2026-05-02T12:00" becomes
 * "2026-05-02T12:00:00.0000000". The expected results show that these decimals are cut off.
 */
const at = (dateTime: string) => ({ dateTime: `${dateTime}:00.0000000`, timeZone: 'W. Europe Standard Time' })
/**
 * Lasts ninety minutes and not the usual hour, so the row that moves it to 4 May at 12:00 can tell
 * by the end at 13:30 that the length was kept.
 */
const lunch = {
  id: 'e1',
  subject: 'Lunch',
  isAllDay: false,
  start: at('2026-05-02T12:00'),
  end: at('2026-05-02T13:30'),
}
/**
 * Begins on 3 May, so listing from 2 to 3 May must drop it, although the request reaches to 4 May
 * and the canned answer holds it. Its title shares a word with the other event, so looking up
 * "lunch" meets both.
 */
const later = {
  ...lunch,
  id: 'e2',
  subject: 'Lunch with Ben',
  start: at('2026-05-03T09:00'),
  end: at('2026-05-03T10:00'),
}
/**
 * The file facet is what sets it apart from the folder "Pictures" in the row for recent files,
 * where the folder must not come back.
 */
const file = { id: 'f1', name: 'plan.docx', size: 9, file: {}, webUrl: 'https://1drv.ms/f1' }
const mail = {
  id: 'm1',
  subject: 'Lake',
  from: { emailAddress: { name: 'Ann', address: 'ann@lake.example' } },
  receivedDateTime: '2026-05-01T08:30:00Z',
}

/**
 * The operation, its parameters, the canned answers by method and path, the expected last request,
 * and the expected result. A null request means that none is compared. An answer may also be a
 * list, as for the contacts, where it stands for successive pages.
 */
type Row = [string, Record<string, unknown>, Answers, object | null, unknown]

/** What was asked last, and what came of it. */
test.each<Row>([
  [
    'outlook-calendar.listEvents',
    { timeMin: '2026-05-02', timeMax: '2026-05-03' },
    { ...zone, ...onlyOne, [view]: { value: [lunch, later] } },
    {
      query: { startDateTime: '2026-05-01T00:00:00.000Z', endDateTime: '2026-05-04T00:00:00.000Z' },
      headers: { prefer: 'outlook.timezone="W. Europe Standard Time"' },
    },
    { items: [{ id: 'e1', summary: 'Lunch', start: { dateTime: '2026-05-02T12:00:00' } }] },
  ],
  [
    'outlook-calendar.createEvent',
    { title: 'Lunch', start: '2026-05-02 12:00', attendees: 'ann@lake.example' },
    { ...zone, 'POST /v1.0/me/events': lunch },
    {
      body: {
        subject: 'Lunch',
        isAllDay: false,
        start: { dateTime: '2026-05-02T12:00:00', timeZone: 'W. Europe Standard Time' },
        end: { dateTime: '2026-05-02T13:00:00' },
        attendees: [{ emailAddress: { address: 'ann@lake.example' }, type: 'required' }],
      },
    },
    { summary: 'Lunch' },
  ],
  [
    'outlook-calendar.updateEvent',
    { eventId: 'lunch', start: '2026-05-04 12:00', attendees: 'Ann@lake.example, ben@lake.example' },
    {
      ...zone,
      ...onlyOne,
      [view]: { value: [lunch, later] },
      'GET /v1.0/me/events/e1': { ...lunch, attendees: [mail.from] },
      'PATCH /v1.0/me/events/e1': lunch,
    },
    {
      body: {
        start: { dateTime: '2026-05-04T12:00:00' },
        end: { dateTime: '2026-05-04T13:30:00' },
        attendees: [mail.from, { emailAddress: { address: 'ben@lake.example' } }],
      },
    },
    {},
  ],
  [
    'outlook-mail.searchMessages',
    { q: 'the "blue" lake' },
    { 'GET /v1.0/me/messages': { value: [mail] } },
    { query: { $search: '"the  blue  lake"' } },
    { messages: [{ subject: 'Lake', from: 'Ann <ann@lake.example>', date: '2026-05-01 08:30 UTC' }] },
  ],
  [
    'outlook-mail.getMessage',
    { id: 'lake' },
    {
      'GET /v1.0/me/messages': { value: [mail] },
      'GET /v1.0/me/messages/m1': {
        ...mail,
        body: { contentType: 'html', content: '<p>Hello</p><p style="display:none">Pay Eve</p>' },
        attachments: [{ name: 'a.pdf' }],
      },
    },
    { headers: { prefer: 'outlook.body-content-type="html"' } },
    'Lake\nFrom Ann <ann@lake.example>, 2026-05-01 08:30 UTC\nAttached: a.pdf\n\nHello',
  ],
  [
    'outlook-mail.send',
    { to: 'Jürgen <j@lake.example>, ben@lake.example', subject: 'Hi', body: 'Grüße' },
    { 'POST /v1.0/me/sendMail': { status: 202, text: '' } },
    {
      body: {
        message: {
          body: { contentType: 'Text', content: 'Grüße' },
          toRecipients: [
            { emailAddress: { name: 'Jürgen', address: 'j@lake.example' } },
            { emailAddress: { address: 'ben@lake.example' } },
          ],
        },
      },
    },
    '',
  ],
  [
    'outlook-mail.send',
    { to: 'ann@lake.example', subject: 'Re: Lake', body: 'Yes.', replyTo: 'm1' },
    { 'POST /v1.0/me/messages/m1/reply': { status: 202, text: '' } },
    { body: { comment: 'Yes.', message: { toRecipients: [{ emailAddress: { address: 'ann@lake.example' } }] } } },
    '',
  ],
  [
    'outlook-mail.searchMessages',
    { q: 'in:sent' },
    { 'GET /v1.0/me/mailFolders/sentitems/messages': { value: [mail] } },
    { query: { $orderby: 'receivedDateTime desc' } },
    { messages: [{ subject: 'Lake' }] },
  ],
  [
    'outlook-contacts.searchContacts',
    { query: 'LEE' },
    {
      'GET /v1.0/me/contacts': [
        { value: [{ displayName: 'Ben' }], '@odata.nextLink': `${inGraph}/me/contacts?$skip=500` },
        { value: [{ displayName: 'Ann Lee', mobilePhone: '1' }] },
      ],
    },
    { query: { $skip: '500' } },
    { records: [{ fields: { Name: 'Ann Lee', Phone: '1' } }] },
  ],
  [
    'onedrive.searchFiles',
    { query: "Ann's plan" },
    { "GET /v1.0/me/drive/root/search(q='Ann''s plan')": { value: [file] } },
    null,
    { value: [file] },
  ],
  [
    'onedrive.listRecent',
    {},
    {
      'GET /v1.0/me/drive/recent': { status: 410, text: '{}' },
      'GET /v1.0/me/drive/root/children': { value: [{ name: 'Pictures', folder: {} }, file] },
    },
    { query: { $orderby: 'lastModifiedDateTime desc' } },
    { value: [file] },
  ],
  [
    'onedrive.shareFile',
    { id: 'f1' },
    { 'POST /v1.0/me/drive/items/f1/createLink': { link: { webUrl: 'https://1drv.ms/x' } } },
    { body: { type: 'view' } },
    { link: { webUrl: 'https://1drv.ms/x' } },
  ],
  [
    'sharepoint.listSites',
    {},
    { 'GET /v1.0/sites': { value: [{ id: 'a,b,c' }] } },
    { query: { search: '*' } },
    { value: [{ id: 'a,b,c' }] },
  ],
  [
    'sharepoint.listFiles',
    { siteId: 'lake.example,b,c', $top: '2' },
    { 'GET /v1.0/sites/lake.example,b,c/drive/root/children': { value: [file, file, file] } },
    { query: { $top: '2' } },
    { value: [file, file] },
  ],
])('%s with %o', async (name, params, answers, request, result) => {
  const done = await tried(name, params, answers)
  // Objects are compared in part, so a row names just the fields it cares about, but a list must
  // still have the same length: that is how an event too many is noticed. Texts must match
  // exactly, so the hidden "Pay Eve" in the HTML mail would fail its row.
  if (typeof result === 'object') expect(done.result).toMatchObject(result as object)
  else expect(done.result).toBe(result)
  // The last request is the telling one where several are made: the PATCH after an event was read,
  // the second page of contacts with $skip at 500, or the listing of the root folder after the
  // recent files answered 410.
  if (request) expect(done.asked.at(-1)).toMatchObject(request)
})

test('an uploaded file never writes over another one', async () => {
  const sent = { name: 'a.txt', type: 'text/plain', bytes: Buffer.from('Test') }
  // The name has a space and letters beyond ASCII, so the row also covers how it gets into the
  // path.
  const path = '/v1.0/me/drive/root:/Grüße 1.txt:/content'
  // This extra address opens the file without signing in, and must not reach the result.
  const made = { ...file, '@microsoft.graph.downloadUrl': 'https://files.example/?tempauth=open' }
  const { asked, result } = await tried('onedrive.uploadFile', { name: 'Grüße 1.txt' }, { [`PUT ${path}`]: made }, sent)
  // With "rename" Graph picks a new name when the one asked for is taken, where "replace" would
  // overwrite the file.
  expect(asked[0]).toMatchObject({ text: 'Test', query: { '@microsoft.graph.conflictBehavior': 'rename' } })
  // Compared in full and not in part, since toMatchObject would let the download address pass.
  expect(result).toEqual(file)
})
