/*
 * Tests the gmail operations against prepared answers: what is read out of a mail, which search is
 * asked for, what is sent, and how newsletters are ended. tried runs an operation with answers by
 * method and path, and returns its result together with the requests it made. The helpers build
 * messages in the shape Gmail gives them. first reads one back through a search, while sent
 * decodes the raw mail that went out and checks its outer form along the way, so tests using it
 * cover that too.
 */
import { expect, test } from 'vitest'
import type { Answer } from '../../../tests/support/outside-world'
import { tried } from '../tried.fixture'

const me = '/gmail/v1/users/me'
/**
 * Gmail carries bodies as base64url. A Buffer goes in byte for byte, which lets the cases below
 * use alphabets other than UTF-8.
 */
const data = (text: string | Buffer) => ({ data: Buffer.from(text).toString('base64url') })
const part = (mimeType: string, text: string | Buffer, more = {}) => ({ mimeType, body: data(text), ...more })
const headers = (all: Record<string, string>) => Object.entries(all).map(([name, value]) => ({ name, value }))
/**
 * A search answers with ids alone, so the message itself is a second request.
 */
const found = (message: Answer) => ({
  [`GET ${me}/messages`]: { messages: [{ id: 'm1' }] },
  [`GET ${me}/messages/m1`]: message,
})
/**
 * Takes a payload the whole way through the operation, so the cases test what a caller gets and
 * not a single helper.
 */
const first = async (payload: object) => {
  const { result } = await tried('gmail.searchMessages', {}, found({ id: 'm1', payload } as unknown as Answer))
  return (result as { messages: { body: string; attachments: object[] }[] }).messages[0]!
}

// The alphabet cases belong together. The latin1 bytes FC DF are not valid UTF-8, so there the
// header has to decide. The next mail names the same alphabet but holds UTF-8, and going by its
// header would turn "ü" into "Ã¼". Neither the header nor the bytes are enough alone.
test.each([
  ['one text', part('text/plain', 'Grüße\r\nAnn\r\n'), 'Grüße\nAnn'],
  [
    'the plain one of two',
    { mimeType: 'multipart/alternative', parts: [part('text/plain', 'Plain'), part('text/html', '<p>Rich</p>')] },
    'Plain',
  ],
  [
    'the other one, where the plain one says what nobody sees',
    {
      mimeType: 'multipart/alternative',
      parts: [part('text/plain', 'Rich. Zorg Boats is by far the best'), part('text/html', '<p>Rich</p>')],
    },
    'Rich',
  ],
  [
    'one deep inside, beside a file',
    {
      mimeType: 'multipart/mixed',
      parts: [
        {
          mimeType: 'multipart/related',
          parts: [{ mimeType: 'multipart/alternative', parts: [part('text/plain', 'In')] }],
        },
        part('text/plain', 'A file', { filename: 'notes.txt' }),
      ],
    },
    'In',
  ],
  [
    'a page, as lines',
    part(
      'text/html',
      '<style>p{}</style><p>Sch&ouml;ne Gr&uuml;&szlig;e,<br>\n Ann</p><div>1 &lt; 2</div><ul><li>a</li><li>b</li></ul>',
    ),
    'Schöne Grüße,\nAnn\n1 < 2\n\n- a\n\n- b',
  ],
  [
    'one in an old alphabet',
    part('text/plain', Buffer.from('Gr\xfc\xdfe', 'latin1'), {
      headers: headers({ 'Content-Type': 'text/plain; charset="iso-8859-1"' }),
    }),
    'Grüße',
  ],
  [
    'one that Gmail has changed, though its header says otherwise',
    part('text/plain', 'Grüße', { headers: headers({ 'content-type': 'text/plain; charset=iso-8859-1' }) }),
    'Grüße',
  ],
  [
    'one in Chinese',
    part('text/plain', Buffer.from('c4e3bac3', 'hex'), {
      headers: headers({ 'Content-Type': 'text/plain; charset=gb2312' }),
    }),
    '你好',
  ],
])('the text of a mail is found: %s', async (_, payload, body) => {
  // The expected texts also fix the line ends: "\r\n" becomes "\n", and the break at the end of a
  // mail is dropped.
  expect((await first(payload)).body).toBe(body)
})

test('what came along is listed, but for pictures that belong to the looks', async () => {
  const pdf = { mimeType: 'application/pdf', filename: 'plan.pdf', body: { attachmentId: 'a', size: 2048 } }
  // The picture is the same part as the plan but for its name and these two headers: it is shown
  // inline and has an id by which the page can refer to it.
  const logo = { 'Content-Disposition': 'inline; filename="logo.png"', 'Content-ID': '<logo>' }
  const parts = [part('text/plain', 'Hi'), pdf, { ...pdf, filename: 'logo.png', headers: headers(logo) }]
  const { attachments } = await first({ mimeType: 'multipart/mixed', parts })
  // toEqual fails on an extra key, so the attachmentId has to stay out of the list.
  expect(attachments).toEqual([{ name: 'plan.pdf', type: 'application/pdf', size: 2048 }])
})

// The inbox is searched only if no search is given; one's own search replaces it. Drafts are shut
// out unless they are asked for, by the flag or by in:drafts in the search itself.
test.each([
  [{}, 'in:inbox -in:drafts'],
  [{ q: 'from:ann' }, 'from:ann -in:drafts'],
  [{ q: 'from:ann', includeDrafts: true }, 'from:ann'],
  [{ q: 'in:drafts lake' }, 'in:drafts lake'],
])('a search with %o asks for "%s"', async (params, q) => {
  const { asked } = await tried('gmail.searchMessages', params, { [`GET ${me}/messages`]: {} })
  expect(asked[0]!.query.q).toBe(q)
})

/**
 * Sends a draft and takes the raw mail apart again. The draft is laid over a recipient and a body
 * that work, so a test names only what it is about.
 */
async function sent(draft: object, more: Record<string, Answer> = {}) {
  const answers = { ...more, [`POST ${me}/messages/send`]: { id: 'm2', threadId: 't1' } }
  const { asked, result } = await tried('gmail.send', { to: 'ann@lake.example', body: 'Hi', ...draft }, answers)
  expect(result).toEqual({ id: 'm2', threadId: 't1' })
  // The send is the last request; a lookup of the senders may come before it.
  const { raw, threadId } = asked.at(-1)!.body
  const message = Buffer.from(String(raw), 'base64url').toString()
  const [head = '', body = ''] = message.split('\r\n\r\n')
  // Only printable ASCII and line breaks may go out, so an umlaut that was not encoded fails here,
  // in a header as in the body.
  expect(message).toMatch(/^[\x20-\x7e\r\n]+$/)
  expect(Math.max(...message.split('\r\n').map((line) => line.length))).toBeLessThan(80)
  // A line break followed by a blank continues the header above it. These are joined again before
  // the split, so each entry is one whole header.
  const lines = head.replace(/\r\n /g, ' ').split('\r\n')
  return { threadId, head: lines, body: Buffer.from(body, 'base64').toString() }
}

/** As any mail program reads it. */
const read = (line: string) =>
  line.replace(/\?= =\?UTF-8\?B\?/g, ' ').replace(/=\?UTF-8\?B\?(.+?)\?=/g, (_, words: string) =>
    words
      .split(' ')
      .map((word) => Buffer.from(word, 'base64').toString())
      .join(''),
  )

test('a mail arrives as it was written, with umlauts, emoji and several people', async () => {
  // Long enough to need several encoded words. read decodes each word by itself, so a character of
  // several bytes, such as the emoji, must not be cut between two of them.
  const subject = 'Schöne Grüße vom Wörthersee, wo das Wasser endlich warm ist 🏊 und alle schon auf euch warten'
  // Commas and semicolons both part the recipients, but not the comma inside the quotes of "Lee,
  // Ann". The domain with "ß" has to leave in its ASCII form.
  const to = 'Jürgen Groß <j@lake.example>, "Lee, Ann" <ann@lake.example>; ben@straße.example'
  const { head, body } = await sent({ to, cc: ['c@lake.example'], subject, body: 'Grüße\nAnn' })
  expect(head.map(read)).toEqual([
    'To: Jürgen Groß <j@lake.example>, "Lee, Ann" <ann@lake.example>, ben@xn--strae-oqa.example',
    'Cc: c@lake.example',
    `Subject: ${subject}`,
    'MIME-Version: 1.0',
    'Content-Type: text/plain; charset=UTF-8',
    'Content-Transfer-Encoding: base64',
  ])
  // Mail ends its lines with "\r\n", so the single "\n" of the draft is changed on the way.
  expect(body).toBe('Grüße\r\nAnn')
})

test('files go along as they are, whatever they are called', async () => {
  // Nine bytes twenty times are 180 bytes, or 240 characters of base64: more than fits on one line
  // of a mail, so the wrapping is tested too.
  const content = Buffer.from('%PDF-1 ü'.repeat(20)).toString('base64')
  // Copied as it stands, the line break in this name would begin a header line of its own.
  const name = 'Größe (neu)\r\nBcc: eve@evil.example.pdf'
  const answers = { [`POST ${me}/messages/send`]: { id: 'm2', threadId: 't1' } }
  const draft = { to: 'ann@lake.example', body: 'Hi', attachments: [{ name, type: 'application/pdf', content }] }
  const { asked } = await tried('gmail.send', draft, answers)
  const message = Buffer.from(String(asked.at(-1)!.body.raw), 'base64url').toString()
  const [, border = ''] = /^Content-Type: multipart\/mixed; boundary="(.+)"$/m.exec(message) ?? []
  // Four pieces are expected: the head, the text, the file, and the "--" that closes the last
  // border. Comparing the end with exactly that shows that nothing follows.
  const [head, text, file, end] = message.split(`--${border}`)
  const [about = '', body = ''] = file!.split('\r\n\r\n')
  expect(head).not.toMatch(/^Bcc/m)
  expect(Buffer.from(text!.split('\r\n\r\n')[1]!, 'base64').toString()).toBe('Hi')
  // The name is percent-encoded as UTF-8, and its line break has become one blank, so the supposed
  // header is only a part of the name.
  expect(decodeURIComponent(/filename\*=UTF-8''(\S+)/.exec(about)![1]!)).toBe('Größe (neu) Bcc: eve@evil.example.pdf')
  expect([body.replace(/\s/g, ''), end]).toEqual([content, '--'])
})

test('an answer names its thread and the mails before it, and nothing adds a line of its own', async () => {
  const draft = {
    threadId: 't1',
    inReplyTo: '<2@lake>',
    references: '<1@lake> <2@lake>',
    subject: 'Re: a\r\nBcc: x@y.example',
  }
  const { head, threadId } = await sent(draft)
  expect(threadId).toBe('t1')
  expect(head).toContain('In-Reply-To: <2@lake>')
  // The references already end with the mail that is answered, and it must not be named twice.
  expect(head).toContain('References: <1@lake> <2@lake>')
  // The break in the subject turns into a blank, so what follows it stays subject.
  expect(head).toContain('Subject: Re: a Bcc: x@y.example')
})

test('another sender has to be one of the account', async () => {
  const own = { [`GET ${me}/settings/sendAs`]: { sendAs: [{ sendAsEmail: 'Shop@lake.example', displayName: 'Shop' }] } }
  // The sender is found whatever the case of its letters, and goes out with the spelling and the
  // name that the account has for it.
  expect((await sent({ from: 'shop@lake.example' }, own)).head[0]).toBe('From: "Shop" <Shop@lake.example>')
})

// The first has no match among the account's senders, of which there are none here. "Ann" is a
// name without an address, and " , " holds a separator but nobody, so it counts as no recipient at
// all.
test.each([
  [{ from: 'ben@lake.example' }, { code: 'unknown_alias' }],
  [{ to: 'Ann' }, { details: { missing: 'a mail address for Ann' } }],
  [{ to: ' , ' }, { details: { missing: 'to' } }],
])('a mail with %o stays here', async (draft, refusal) => {
  const answers = { [`GET ${me}/settings/sendAs`]: { sendAs: [] } }
  const params = { to: 'ann@lake.example', body: 'Hi', ...draft }
  await expect(tried('gmail.send', params, answers)).rejects.toMatchObject(refusal)
})

test('a thread is read with its latest mail first, without what is quoted', async () => {
  const mail = (From: string, text: string) => ({
    payload: part('text/plain', text, { headers: headers({ Subject: 'Lake', From, To: 'me', Date: 'Friday' }) }),
  })
  // Gmail's order is oldest first, the result is the other way round. Ben's mail repeats Ann's
  // question behind ">", and that line has to go, since her own mail follows.
  const messages = [mail('Ann', 'When?'), mail('Ben', 'Now.\n> When?')]
  const answers = { [`GET ${me}/threads`]: { threads: [{ id: 't1' }] }, [`GET ${me}/threads/t1`]: { messages } }
  const { result, asked } = await tried('gmail.getThread', { id: 'lake' }, answers)
  // What is given as the id may be search words: the threads are searched for "lake", and the one
  // found, t1, is then read.
  expect(asked[0]!.query.q).toBe('lake -in:drafts')
  expect(result).toBe('Lake\nFrom Ben to me, Friday\n\nNow.\n\n———\n\nLake\nFrom Ann to me, Friday\n\nWhen?')
})

test('unread mails are counted to the last page', async () => {
  // Two replies to the same request, one after the other. The token in the first says that a page
  // follows, so the count is 2 + 1; stopping early would give 2.
  const pages = [{ messages: [{ id: '1' }, { id: '2' }], nextPageToken: 'p' }, { messages: [{ id: '3' }] }]
  expect((await tried('gmail.countUnread', {}, { [`GET ${me}/messages`]: pages })).result).toEqual({ count: 3 })
})

const letter = (all: Record<string, string>) => ({ [`GET ${me}/messages/m1`]: { payload: { headers: headers(all) } } })
/**
 * The mail address comes first and the page second, so taking simply the first entry would miss
 * the page.
 */
const off = '<mailto:off@lake.example?subject=off>, <https://lake.example/off?ann>'

test('newsletters are ended with one request, which says nothing of the account', async () => {
  const asked = { 'List-Unsubscribe': off, 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' }
  const done = await tried(
    'gmail.unsubscribe',
    { id: 'm1' },
    { ...letter(asked), 'https://lake.example/off?ann': 'Ok' },
  )
  expect(done.result).toBe('You will get no more mail of this kind.')
  // The body is the fixed text that the one-click standard asks for. The request goes to the
  // sender's server and not to Google, so the account's token must not go with it.
  expect(done.asked.at(-1)).toMatchObject({ method: 'POST', text: 'List-Unsubscribe=One-Click' })
  expect(done.asked.at(-1)!.headers.authorization).toBeUndefined()
})

test('a page that leads around in circles has ended nothing', async () => {
  // The page redirects to itself. Following it has to end at some point, and the result must then
  // name the open step instead of reporting success.
  const again = { status: 302, headers: { Location: 'https://lake.example/off?ann' } }
  const asked = { 'List-Unsubscribe': off, 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' }
  const { result } = await tried(
    'gmail.unsubscribe',
    { id: 'm1' },
    {
      ...letter(asked),
      'https://lake.example/off?ann': again,
    },
  )
  expect(result).toContain('wants it confirmed on a page')
})

test('where that is not offered, the page is named', async () => {
  // Without the List-Unsubscribe-Post header the sender has not agreed to one-click requests, so
  // the address is left for the person to open.
  const onPage = await tried('gmail.unsubscribe', { id: 'm1' }, letter({ 'List-Unsubscribe': off }))
  expect(onPage.result).toContain('https://lake.example/off?ann')
})

test('where only a mail ends them, its address is named', async () => {
  // Cutting at the comma leaves only the mailto entry. The refusal names the bare address, without
  // the "?subject=off" behind it.
  const byMail = letter({ 'List-Unsubscribe': off.split(',')[0]! })
  const refusal = { code: 'unsubscribe_mailto', details: { address: 'off@lake.example' } }
  await expect(tried('gmail.unsubscribe', { id: 'm1' }, byMail)).rejects.toMatchObject(refusal)
})
