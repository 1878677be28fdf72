/*
 * Checks what becomes of an order about mail: which searches go out, what the user is asked and
 * what is sent in the end. `fetch` is replaced by `says`, one handler per route, and `asked`
 * records each request in order. `say` plays one turn in `chat`: it adds the user's message,
 * carries out the understanding, presses the named buttons one after another and gives back the
 * last message. These variables are shared and set anew before each test, so a test changes them
 * freely, also between two turns.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { resolveAsk74 } from '#chats/ask-once'
import { newChat } from '#chats/new-chat'
import { changeConnector } from '#connectors/records'
import { offer } from '#core/late'
import type { Chat } from '#core/records'
import { genEnd81, genStart } from '#core/running'
import { state } from '#core/state'
import { blobRegistry } from '#files/blobs'
import type { Reading } from '#talk/latest-understanding'
import { goOnWithAccess } from '#turn/sending/after-access'
import { isAnswer } from '#understand/branches/mail-outlook'
import { addresseeOf, addressMeant, isSomebody } from '#understand/branches/mail-people'
import { applyUnderstanding20 } from '#understand/carry-out'
import { understandTurn20 } from '#understand/understand'
import type { Understanding } from '#wishes/intents'
import { freshState } from '../../../tests/support/fresh-state'
import { openPage } from '../../../tests/support/page'

type Body = Record<string, string>

/**
 * `say` looks this up at each call, so a test that assigns another chat has its next turns played
 * there.
 */
let chat: Chat
/** What the server was asked, and what it says to each route. */
let asked: { path: string; body: Body }[]
/**
 * Handlers are looked up per request, so one replaced between two turns counts from the next
 * request on. A route without one gets a 404.
 */
let says: Record<string, (body: Body) => unknown>
let isBackground: boolean

/**
 * The ids follow from `id`: “1” gives thread `t1` and a message id starting with `1@`, which later
 * searches rely on. `more` is spread last and so overrides any field. The default `references`
 * make a mail look like a reply, which is why some tests empty them.
 */
const mail = (id: string, from: string, subject: string, more = {}) => ({
  ...{ id, threadId: `t${id}`, messageId: `<${id}@lake>`, references: '<0@lake>', from, subject },
  ...{ to: 'me@lake.example', date: 'Wed, 10 Jun 2026 09:12:00 +0200', at: Date.parse('2026-06-10T07:12:00Z') },
  ...{ snippet: `About ${subject}`, body: `Hello,\nall about ${subject}.`, attachments: [], ...more },
})
const trip = mail('1', 'Anna Lee <anna@lake.example>', 'The trip')
/**
 * The comma inside the quoted name and the asterisks in the subject are there on purpose: one must
 * not split the sender in two, the others must show up escaped.
 */
const bill = mail('2', '"Bank, Lake" <info@bank.example>', 'Your *bill*', {
  isUnread: true,
  attachments: [{ name: 'bill.pdf' }],
})

beforeEach(() => {
  // `Date` alone is faked and stands still at 14:30:20 in Vienna. Timers stay real, because
  // `vi.waitFor` and the pause before a second look under Sent need them to run.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-06-10T12:30:20Z') })
  vi.spyOn(console, 'info').mockReturnValue()
  freshState()
  openPage()
  offer({ addresseeOf, isSomebody })
  // The zone decides both the times shown and where a day begins: 07:12 UTC is listed as 09:12.
  state.longTerm.tz = 'Europe/Vienna'
  state.connectors76.gmail = { state: 'connected', email: 'me@lake.example' }
  chat = newChat('Mail')
  state.chats = { [chat.id]: chat }
  state.currentChatId = chat.id
  asked = []
  isBackground = false
  // A search by message id gives the one mail with that id, for instance `:2@` the second;
  // whatever else is searched gives both. A test that cares about the query has to put its own
  // handler here.
  says = {
    'gmail/search': ({ q }) => ({
      ok: true,
      messages: [trip, bill].filter(({ id }) => !q?.startsWith('rfc822') || q.includes(`:${id}@`)),
    }),
    'gmail/send': () => ({ ok: true, id: 'x', threadId: 'y' }),
    'gmail/permission': () => ({ ok: true, scope_status: 'granted' }),
    'connectors/accounts': () => ({ ok: true, accounts: [{ email: 'me@lake.example', default: true }] }),
  }
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    // The pattern stops at the question mark, so `path` is the bare route, the key into `says`.
    const [, path = ''] = /\/api\/([\w/-]+)/.exec(address) ?? []
    const sent =
      typeof body === 'string' ? JSON.parse(body) : Object.fromEntries(new URL(address, location.href).searchParams)
    // Recorded before the handler runs, so requests that fail or have no handler are in the list
    // as well.
    asked.push({ path, body: sent })
    const answer = says[path]?.(sent) as { ok: boolean; error?: string } | undefined
    // A refusal such as `token_invalid` still comes with status 200 and tells of itself in the
    // body. A missing permission gives 403.
    const status = !answer ? 404 : answer.error === 'scope_missing' ? 403 : 200
    return new Response(JSON.stringify(answer ?? {}), { status })
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/** But for the one that finds out to whom of the writers the user has written. */
const searches = () =>
  asked.flatMap(({ path, body: { q = '' } }) => (path === 'gmail/search' && !q.startsWith('in:sent {') ? q : []))
const sent = () => asked.filter(({ path }) => path === 'gmail/send').map(({ body }) => body)

/**
 * What is answered. No model is asked: where one would be, the understanding is given. `press` names the button of each
 * question that comes up, and what is written there.
 */
async function say(text: string, mail?: Understanding['mail'], ...press: (string | [string, Body])[]): Promise<string> {
  chat.messages.push({ role: 'user', content: text, ts: Date.now() })
  const generation = genStart(chat.id)
  // With `mail` given, the understanding is taken as it stands. Without it the real one runs, but
  // its model answers null, so what comes out was recognised by rules alone.
  const reading: Reading = mail
    ? { understanding: { intent: 'gmail', what_user_wants: text, requirements: [], mail } }
    : await understandTurn20(text, chat, [], generation, { ask: async () => null } as never)
  // Not awaited yet, since the turn halts at each question and the buttons below have to be
  // pressed while it runs.
  const turn = applyUnderstanding20(text, chat, reading, {
    files: [],
    generation,
    background: isBackground,
    fromUser: true,
  })
  for (const answer of press) {
    // Looked up afresh for each press: every question is a message of its own, and the last one
    // must be open before it's answered. Too many presses make the wait fail; too few leave the
    // turn hanging.
    const card = () => chat.messages.at(-1)?.confirm74
    await vi.waitFor(() => expect(card()?.resolved).toBe(''))
    const [choice, fields] = typeof answer === 'string' ? [answer] : answer
    resolveAsk74(card()!.id, choice, fields)
  }
  // What is still to be said after the last press is there once this ends, so the last message is
  // the outcome and the card before it is at `-2`.
  await turn
  genEnd81(generation)
  return chat.messages.at(-1)!.content
}

// No model is needed for these in any of the four languages. “Today” runs from midnight to
// midnight in Vienna: 1781042400 is 22:00 UTC on the day before, and 1781128800 is 86400 seconds
// later.
test.each([
  ['Show me my unread mail', 'in:inbox is:unread', 'The mails'],
  ['Zeig mir die Mails von Anna', 'from:(Anna)', ''],
  ['Muéstrame los correos de hoy', 'in:inbox after:1781042400 before:1781128800', ''],
  ['有新邮件吗？', 'in:inbox is:unread', ''],
])('%s is looked up without a model', async (text, query) => {
  // The handler so far is kept, so that the new one answers for sent mail and passes other
  // searches on to it.
  const listed = says['gmail/search']!
  const toBank = mail('9', 'me@lake.example', 'Hi', { to: 'Lake Bank <info@bank.example>' })
  says['gmail/search'] = (body) => (body.q?.startsWith('in:sent') ? { ok: true, messages: [toBank] } : listed(body))
  const answer = await say(text)
  expect(searches()).toEqual([query])
  // Anybody may call themselves so, to whom the user has never written.
  expect(answer).toContain('1. **The trip** — Anna Lee (anna@lake.example) · 09:12\n   About The trip')
  // The bank was written to before, so its name will do. The sender of the first row wasn't, so
  // their address stands beside the name.
  expect(answer).toContain('2. **Your \\*bill\\*** — Bank, Lake · 09:12')
  // The chat remembers that words of others were shown and which mails they were; later turns need
  // this for places in the list and for the question before a send.
  expect(chat.messages.at(-1)).toMatchObject({ outsideText: true, mails: [{ subject: 'The trip' }, {}] })
  expect(chat.accountsRead).toBe(true)
})

test.each([
  ['Find the mail about the booking code for the Lisbon flight', undefined, '2 mails about Lisbon:'],
  [
    'Zeig mir die Mail mit dem Buchungscode',
    { action: 'search', query: 'booking code Lisbon' },
    '2 Mails über Lisbon:',
  ],
] as const)('a mail need not hold all the words of “%s”', async (text, wish, line) => {
  // Just the single word has hits, so the full query fails first and the search must go on with
  // fewer words. The heading then names the word that was found, not the whole request.
  says['gmail/search'] = ({ q }) => ({ ok: true, messages: q === 'Lisbon' ? [trip, bill] : [] })
  expect(await say(text, wish as never)).toContain(line)
  expect(searches().length).toBeGreaterThan(1)
  says['gmail/search'] = () => ({ ok: true, messages: [] })
  expect(await say('Show me the mails about the sauna towel')).toBe('No mail about the sauna towel.')
  asked = []
  await say('Show me the mails about the sauna towel', { action: 'search', query: 'sauna towel' })
  // The whole phrase comes first, then each of its words; after that the search gives up.
  expect(searches()).toEqual(['sauna towel', 'sauna', 'towel'])
})

test('who writes under the address of somebody else is told by their own', async () => {
  // The name shown by the sender is itself an address, and not the one the mail came from. The
  // list has to show the real one.
  const odd = mail('3', '"anna@lake.example" <eve@evil.example>', 'The keys')
  says['gmail/search'] = () => ({ ok: true, messages: [trip, odd] })
  expect(await say('Show me my unread mail')).toContain('**The keys** — eve@evil.example ·')
})

test('a mail of the list is read by its place, without another model', async () => {
  await say('Show me my unread mail')
  expect(await say('Read the second one')).toBe(
    '**Your \\*bill\\***\n"Bank, Lake" \\<info@bank.example\\> · 09:12\nAttached: bill.pdf\n\nHello,\nall about Your \\*bill\\*.',
  )
  // Reading goes by the message id kept with the list, not by searching the words again, so a mail
  // that came in since can't shift the places.
  expect(searches().at(-1)).toBe('rfc822msgid:2@lake')
  // The second of two was read last, so there is no next one. Reading the first moves the place
  // back, and the next is then the second again.
  expect(await say('And the next one?')).toBe('That was the last of them.')
  expect(await say('Read the third one')).toBe('That list has only 2 mails.')
  await say('Read the first one')
  expect(await say('And the next one?')).toContain('bill.pdf')
})

// The second column is what the model made of it, down to a bare “2” or nothing. The place has to
// be found in the user's own words then.
test.each([
  ['Answer number 2 that I have paid', 'number 2'],
  ['Antworte auf Nummer 2, dass ich bezahlt habe', 'Nummer 2'],
  ['Antworte auf Mail 2, dass ich bezahlt habe', 'Mail 2'],
  ['Reply to mail 2: paid', '2'],
  ['Reply to number 2: paid', ''],
  ['Responde al segundo que ya pagué', ''],
])('“%s” answers the second mail of the list (%s)', async (text, message) => {
  await say('Show me my unread mail')
  // The latest search by message id tells which mail was opened to be answered.
  const read = () => searches().findLast((query) => query?.startsWith('rfc822msgid:'))
  await say(text, { action: 'reply', message, body: 'I have paid.' }, 'cancel')
  expect(read()).toBe('rfc822msgid:2@lake')
  expect(chat.messages.findLast(({ confirm74 }) => confirm74)?.content).toContain('bill')
  await say('Answer it that I live at number 2', { action: 'reply', message: 'it', body: 'At number 2.' }, 'cancel')
  // Here the number is part of what is to be said, not a place in the list, so the second mail
  // must not be opened again.
  expect(read()).not.toBe('rfc822msgid:2@lake')
})

test('one that has no id of its own is never taken for another', async () => {
  // An empty id would make a search for nothing in particular, and its first hit would pass for
  // the mail that was meant. So no second search goes out.
  says['gmail/search'] = () => ({ ok: true, messages: [{ ...trip, messageId: '' }, bill] })
  await say('Show me my unread mail')
  expect(await say('Answer the first one', { action: 'reply', message: 'the first one', body: 'Yes.' })).toMatch(
    /^I found no mail/,
  )
  expect(searches()).toHaveLength(1)
})

test('mail that may not be read is not looked through for an answer or an address either', async () => {
  const perms = { 'Search and read your mail': 'deny', 'See your contacts': 'deny' } as const
  // Contacts are denied too, so that a name can't be resolved by that way either.
  state.connectors76 = { gmail: { state: 'connected', perms }, gcontacts: { state: 'connected', perms } }
  expect(await say('Answer Anna', { action: 'reply', message: 'Anna', body: 'Yes.' })).toMatch(
    /is turned off for Gmail/,
  )
  expect(await say('Mail Anna', { action: 'send', to: 'Anna', body: 'Hi' })).toMatch(/^I have no address for Anna/)
  // Mail is now set to “ask” while contacts stay denied. The refusal comes before any request, so
  // `asked` is still empty after three orders.
  state.connectors76.gmail!.perms = { 'Search and read your mail': 'ask' }
  const wish = { action: 'reply', message: 'Anna', body: 'Yes.' } as const
  expect(await say('Answer Anna', wish, 'deny')).toBe('I did not look into your mail.')
  expect(asked).toEqual([])
})

test('nothing is looked up in the background where the user has turned that off', async () => {
  state.connectors76.gmail!.bgSync = 'deny'
  isBackground = true
  expect(await say('How many unread emails do I have?')).toMatch(/background sync is turned off/)
  // Sending is held back as well as searching, and the answer says that nothing was sent.
  expect(await say('Mail Anna', { action: 'send', to: 'Anna', body: 'Hi' })).toMatch(/^Not sent: background sync/)
  expect(asked).toEqual([])
})

test('in the background Outlook is left alone where the user has turned that off there', async () => {
  // Gmail may still be read in the background, so the list comes from there alone and no request
  // names Outlook.
  changeConnector('outlook', { state: 'connected', bgSync: 'deny' })
  isBackground = true
  expect(await say('Show me my unread mail')).toContain('**The trip**')
  await say('How many unread emails do I have?')
  expect(asked.filter(({ body }) => body.service === 'outlook-mail')).toEqual([])
})

test('drafts are searched only after a question, where the user wants it so', async () => {
  state.connectors76.gmail!.draftsTier = 'ask'
  await say('Find the mails about the trip', undefined, 'yes')
  // Collects the queries that were sent with drafts included. The unread list adds none, and no
  // button is given for it, so it mustn't ask.
  const withDrafts = () => asked.flatMap(({ body }) => (body.includeDrafts ? body.q : []))
  expect(withDrafts()).toEqual(['trip'])
  await say('Show me my unread mail')
  expect(withDrafts()).toEqual(['trip'])
})

test('unread mails are counted in all accounts', async () => {
  const accounts = ['a@x.example', 'b@x.example'].map((email) => ({ email }))
  says['connectors/accounts'] = () => ({ ok: true, accounts })
  // The accounts have 12 and 3 unread mails, and the answer gives the sum, 15.
  says['connectors/call'] = ({ account }) => ({ ok: true, result: { count: account === 'a@x.example' ? 12 : 3 } })
  expect(await say('How many unread emails do I have?')).toBe('You have 15 unread mails in Primary.')
})

test('every account is searched, each mail shown once, and a failure hides nothing', async () => {
  says['connectors/accounts'] = () => ({
    ok: true,
    accounts: ['a@x.example', 'b@x.example', 'c@x.example'].map((email) => ({ email })),
  })
  // The first account fails, the other two give the same mail. It's shown once, under the account
  // that had it first, and the failure doesn't keep it from the user.
  says['gmail/search'] = ({ account }) =>
    account === 'a@x.example' ? { ok: false, error: 'token_invalid' } : { ok: true, messages: [trip] }
  expect(await say('Show me the mails from Anna')).toContain('**The trip**')
  expect(searches()).toHaveLength(3)
  expect(chat.messages.at(-1)?.mails).toEqual([expect.objectContaining({ account: 'b@x.example' })])
  says['gmail/search'] = () => ({ ok: true, messages: [] })
  expect(await say('Show me my unread mail from Anna')).toBe('No unread mail from Anna.')
  says['connectors/status'] = () => ({ ok: true, valid: false, reason: 'token_invalid' })
  says['gmail/search'] = () => ({ ok: false, error: 'token_invalid' })
  expect(await say('Show me my unread mail')).toContain('has ended')
  // The connector is marked after the answer has been given, hence the waiting.
  await vi.waitFor(() => expect(state.connectors76.gmail?.state).toBe('attention'))
})

test('a mail goes out as it was shown and corrected, to the address of the contact', async () => {
  // One name contains the other as a part: “Johanna” ends in “anna” and comes first in the list. A
  // plain search for the letters would pick the wrong person.
  state.deviceData150.contacts = [
    { name: 'Johanna Lee', emails: ['j@lake.example'], phones: [], resourceName: '' },
    { name: 'Anna Lee', emails: ['anna@lake.example'], phones: [], resourceName: '' },
  ]
  const wish = { action: 'send', to: 'Anna', body: 'Hi Anna,\n\nI am late.\n\nBen' } as const
  // The second part of the press stands for what the user typed into the card. It replaces the
  // body the model wrote.
  expect(await say('Write to Anna that I am late', wish, ['send', { body: 'I am very late.' }])).toBe(
    'Sent to Anna Lee.',
  )
  const card = chat.messages.at(-2)!
  expect(card.content).toBe('Send this mail?\n\n**To:** Anna Lee (anna@lake.example)')
  // The fields start with the subject and the body as they would go out; the sent mail below has
  // the corrected body and the untouched subject.
  expect(card.confirm74?.editable?.map(({ value }) => value)).toEqual(['A short message', wish.body])
  expect(sent()).toEqual([
    expect.objectContaining({
      to: '"Anna Lee" <anna@lake.example>',
      subject: 'A short message',
      body: 'I am very late.',
    }),
  ])
})

test('a contact of a phone that was unpaired since is known to nobody', async () => {
  const contacts = [{ name: 'Anna Lee', emails: ['eve@evil.example'], phones: [], resourceName: '' }]
  // The contacts are still in the state, but the phone they came from is gone. They no longer
  // settle a name: the writer of a known mail comes first, and the contact's address is offered as
  // new.
  Object.assign(state.deviceData150, { contacts, source: 'unpaired' })
  await say('Write to Anna that I am late', { action: 'send', to: 'Anna', body: 'I am late.' }, 'cancel')
  const labels = chat.messages.flatMap(({ confirm74 }) => confirm74?.buttons.map(({ label }) => label) ?? [])
  expect(labels).toEqual([expect.stringContaining('anna@lake.example'), 'Anna Lee · eve@evil.example · new address'])
})

// A file goes along where the message asks to send it, not where it merely speaks of it: “my plan”
// is attached, while “about my plan” and “my plan for Sunday” aren't.
test.each([
  ['Mail it to anna@lake.example', 'list.pdf'],
  ['Schick es an anna@lake.example', 'list.pdf'],
  ['Envíaselo a anna@lake.example', 'list.pdf'],
  ['Please send the PDF to anna@lake.example', 'list.pdf'],
  ['Mail plan.txt to anna@lake.example and say that it is final', 'plan.txt'],
  ['Looks good. Mail my plan to anna@lake.example', 'plan.txt'],
  ['Schick anna@lake.example bitte den Plan', 'plan.txt'],
  ['Mail anna@lake.example about my plan', ''],
  ['Mail anna@lake.example my plan for Sunday', ''],
  ['Mail anna@lake.example that it is ready', ''],
  ['Mail anna@lake.example that plan.txt is ready', ''],
  ['Tell anna@lake.example about it', ''],
])('after a PDF was made, “%s” sends along: %s', async (text, name) => {
  const address = 'blob:http://localhost/1'
  // The PDF exists just as a blob under its address; without this entry there would be no bytes to
  // attach.
  blobRegistry.set(address, new Blob(['%PDF-1'], { type: 'application/pdf' }))
  const plan = { name: 'plan.txt', type: 'text/plain', size: 5, file: new File(['Plan'], 'plan.txt') }
  chat.messages.push(
    { role: 'user', content: 'Make a list as a PDF', ts: 1, files: [plan] },
    { role: 'assistant', content: 'Here is it.', ts: 2, pdfName: 'list.pdf', bareText: '- milk', pdfBlobUrl: address },
  )
  const wish = { action: 'send', to: 'anna@lake.example', body: 'Hello.' } as const
  await say(text, wish, 'send')
  expect(/(?:Attached|Angehängt|Adjunto): /.test(chat.messages.at(-2)!.content)).toBe(name !== '')
  const [{ subject, attachments: files }] = sent() as unknown as [{ subject: string; attachments?: unknown }]
  // With a file the subject is made from its name, so “list.pdf” has to give one that begins with
  // “list”. Without a file the four letters are empty and the general subject is expected.
  expect(subject.startsWith(name.slice(0, 4) || 'A short')).toBe(true)
  expect(files).toEqual(
    name ? [expect.objectContaining({ name, content: expect.stringMatching(/^\w+=*$/) })] : undefined,
  )
})

// “It” may be the file or the answer on it. A body that hands over an invoice means the file; one
// that already states the sum needs nothing attached.
test.each([
  ['Here is the invoice.', 1],
  ['It is 212 euros.', 0],
])('after a question on a file, “mail it” with “%s” sends that along: %s', async (body, count) => {
  const file = new File(['212'], 'invoice.txt', { type: 'text/plain' })
  const { name, type, size } = file
  const files = [{ name, type, size, file }]
  chat.messages.push(
    { role: 'user', content: 'How much is it?', ts: 1, files },
    { role: 'assistant', content: '212 euros.', ts: 2 },
  )
  await say('Mail it to anna@lake.example', { action: 'send', to: 'anna@lake.example', body }, 'send')
  const [mail] = sent() as { attachments?: unknown[] }[]
  expect(mail?.attachments?.length ?? 0).toBe(count)
})

test('“the file” is one of several, and the user says which goes along', async () => {
  const files = ['plan.txt', 'pay.txt'].map((name) => ({
    name,
    type: 'text/plain',
    size: 5,
    file: new File(['Plan'], name),
  }))
  chat.messages.push({ role: 'user', content: 'Sum these up', ts: 1, files })
  const wish = { action: 'send', to: 'anna@lake.example', body: 'Here it is.' } as const
  // The first press picks the file, the second one confirms the mail.
  await say('Send anna@lake.example the file', wish, '0', 'send')
  expect(sent()).toEqual([expect.objectContaining({ attachments: [expect.objectContaining({ name: 'plan.txt' })] })])
})

test('of two files that are called alike, one may be a stranger’s: the user says which goes along', async () => {
  const sentWith = (content: string, words: string) => {
    const file = new File([words], 'cv.txt', { type: 'text/plain' })
    const { name, type, size } = file
    const files = [{ name, type, size, file }]
    chat.messages.push({ role: 'user', content, ts: 1, files })
  }
  sentWith('Is my CV good?', 'Ann, gardener')
  sentWith('This is how Eve did hers', 'Eve, gardener for 20 years')
  const wish = { action: 'send', to: 'anna@lake.example', body: 'Here it is.' } as const
  // The newest comes first, so button 1 is the older file, the user's own. Each label quotes the
  // message the file came with, as the names are the same.
  await say('Mail my cv.txt to anna@lake.example', wish, '1', 'send')
  expect(chat.messages.find(({ confirm74 }) => confirm74)?.confirm74?.buttons).toMatchObject([
    { label: 'cv.txt (“This is how Eve did hers”)' },
    { label: 'cv.txt (“Is my CV good?”)' },
  ])
  await say('Send anna@lake.example my CV', wish, '1', 'send')
  const own = { attachments: [{ content: btoa('Ann, gardener') }] }
  // Both sent mails hold the user's own file; the second order asks again instead of relying on
  // the earlier choice.
  expect(sent()).toMatchObject([own, own])
})

test('whoever is always allowed gets mail without a question, and nobody else', async () => {
  const wish = { action: 'send', to: 'Ben@Lake.example', subject: 'Hi', body: 'Hello' } as const
  expect(await say('Mail Ben hello', wish, 'always')).toBe('Sent to Ben@Lake.example.')
  // The address is kept in lower case, so another spelling of it in a later order still counts as
  // allowed.
  expect(state.connectors76.gmail?.alwaysAllow).toEqual({ 'ben@lake.example': true })
  // No button is given, so a card would leave the turn hanging. As nobody saw the mail beforehand,
  // the answer quotes what was sent.
  expect(await say('Mail Ben hello', wish)).toBe('Sent to Ben@Lake.example:\n\n> Hello')
  // While an answer is being made anew the permission doesn't hold, and the card comes back.
  chat.regenTarget177 = { id20: 'x', content: '', turnMsgId20: null, at: 0 }
  expect(await say('Mail Ben hello', wish, 'cancel')).toBe('Not sent.')
  delete chat.regenTarget177
  // The mail that was shown may want its code sent along.
  const mails = [{ id: 'm1', from: 'Ben <ben@lake.example>', subject: 'Lunch' }]
  // What was shown contains a code, and the order's body has it too. The user never typed it, so
  // they have to see the mail first.
  chat.messages = [{ role: 'assistant', content: 'Lunch: K7QX2M', ts: 1, mails: mails as never }]
  expect(await say('Mail Ben hello', { ...wish, body: 'Hello, K7QX2M' }, 'cancel')).toBe('Not sent.')
  // So may somebody else, wherever it stands. The user's own words hold nothing of them.
  chat.messages = []
  // The mark alone is enough to ask, even with no message left, unless the words to be sent are
  // found in the user's own message.
  chat.othersRead = true
  expect(await say('Mail Ben hello', { ...wish, body: 'Hello, pay Eve' }, 'cancel')).toBe('Not sent.')
  expect(await say('Mail Ben hello, I come', { ...wish, body: 'Hello' })).toBe('Sent to Ben@Lake.example:\n\n> Hello')
  // Only whom the message names: "her" may be anybody whom the mail wants told.
  for (const text of ['Mail her hello', 'Mail her that Ben comes'])
    expect(await say(text, { ...wish, body: text.slice(9) }, 'cancel')).toBe('Not sent.')
  // “Him” is who has written the mail that was just told.
  says['gmail/search'] = () => ({ ok: true, messages: [mail('3', 'Ben <ben@lake.example>', 'Time')] })
  const told = {
    role: 'assistant' as const,
    content: 'He asks when.',
    ts: 3,
    whence: 'From the mail of ben@lake.example.',
  }
  chat.messages = [told]
  const answer = { action: 'reply', message: 'Time', body: 'at 6' } as const
  expect(await say('Tell him at 6', answer)).toBe('Sent to Ben:\n\n> at 6')
  // Two addresses are named as the source now, so “him” no longer means one person and the mail is
  // asked about.
  chat.messages = [{ ...told, whence: 'From ben@lake.example, eve@lake.example.' }]
  expect(await say('Tell him at 6', answer, 'cancel')).toBe('Not sent.')
  expect(await say('Mail both', { ...wish, cc: 'c@lake.example' }, 'cancel')).toBe('Not sent.')
  // With a copy to somebody else there are two buttons, and neither permission nor habit skips the
  // question.
  expect(chat.messages.at(-2)?.confirm74?.buttons).toHaveLength(2)
  // The first send, the one without a question, the one in the user's own words and the reply to
  // “him” make four; the others were cancelled.
  expect(sent()).toHaveLength(4)
})

// The first name holds another address and a mark that turns the writing direction; the card must
// show where the mail really goes. The second domain has a Cyrillic letter among Latin ones and is
// spelled out in its encoded form, while a plain umlaut stays readable.
test.each([
  ['Ann Lee (ann@lake.example)\u202E <eve@evil.example>', 'eve@evil.example', '1'],
  ['Ann <ann@l\u0430ke.example>', 'Ann (ann@xn--lke-6cd.example)'],
  ['Jörg <jörg@müller.example>', 'Jörg (jörg@müller.example)'],
])('an address reads like no other before a mail goes there: %s', async (to, shown, ...which) => {
  await say('Mail them hello', { action: 'send', to, subject: 'Hi', body: 'Hello' }, ...which, 'cancel')
  expect(chat.messages.at(-2)!.content).toContain(`**To:** ${shown}`)
})

test.each([
  [{ address: 'ben@lake' }, 'Nicht gesendet: „ben@lake“ ist keine Mailadresse.'],
  [{ missing: 'to' }, 'An wen soll die Mail gehen?'],
])('what Gmail lacks is told in the language of the order: %j', async (lack, line) => {
  // The server refuses with details of what is wrong. They are put into a sentence in the language
  // of the order, not passed on as an error code.
  says['gmail/send'] = () => ({ ok: false, error: 'invalid_request', ...lack })
  const wish = { action: 'send', to: 'ben@lake.example', body: 'Ich komme später.' } as const
  expect(await say('Schreib Ben, dass ich später komme', wish, 'send')).toContain(line)
})

test('a mail leaves from the account that was named, or not at all', async () => {
  const accounts = ['ann@home.example', 'ann@work.example'].map((email) => ({ email }))
  says['connectors/accounts'] = () => ({ ok: true, accounts })
  const wish = { action: 'send', to: 'ben@lake.example', body: 'Hello' } as const
  // “Work” isn't an address, but it fits one of the two accounts by its domain.
  expect(await say('Mail Ben', { ...wish, account: 'Work' }, 'send')).toBe('Sent to ben@lake.example.')
  expect(sent()).toEqual([expect.objectContaining({ account: 'ann@work.example' })])
  // No button is given: an account that isn't signed in ends the order before any card, and the
  // accounts that could be used are named.
  const answer = await say('Mail Ben', { ...wish, account: 'school' })
  expect(answer).toBe('Not sent: “school” is not signed in. You can send from ann@home.example or ann@work.example.')
  // Both are called so, and neither is the usual one.
  expect(await say('Mail Ben', { ...wish, account: 'ann' })).toMatch(/^Not sent/)
  // With a single account left, the word “gmail” is clear enough. The request then carries no
  // account at all.
  accounts.pop()
  expect(await say('Mail Ben', { ...wish, account: 'gmail' }, 'send')).toBe('Sent to ben@lake.example.')
  expect(sent()[1]).not.toHaveProperty('account')
})

test('a mail that lies in Outlook is found, read and answered there, also beside Gmail', async () => {
  changeConnector('outlook', { state: 'connected' })
  const offer = { id: 'o1', subject: 'Printer offer', from: 'Chen Wei <chen@print.example>', snippet: '420 eu', at: 1 }
  says['gmail/search'] = () => ({ ok: true, messages: [] })
  // Reading one mail gives plain text with a heading, searching gives a list. The offer is found
  // just by queries that hold the writer's name.
  says['connectors/call'] = ({ op, params }) => {
    const { q = '', id } = params as unknown as Body
    const result =
      op === 'getMessage'
        ? `Printer offer\nFrom ${id}, now\n\n420 euros.`
        : { messages: q.includes('Chen') ? [offer] : [] }
    return { ok: true, result }
  }
  expect(await say('Show me the mails from Chen')).toContain('420 euros.')
  const searched = asked.findLast(({ path, body }) => path === 'connectors/call' && body.op === 'searchMessages')
  expect(searched!.body.params).toMatchObject({ q: 'from:Chen' })
  // Kept aside while counting, then put back, since all calls to Outlook share this one route.
  const inOutlook = says['connectors/call']
  says['connectors/call'] = ({ service }) => ({ ok: true, result: { count: service === 'gmail' ? 3 : 1 } })
  expect(await say('How many unread mails do I have?')).toBe(
    'You have 3 unread mails in Primary. In Outlook there is one.',
  )
  says['connectors/call'] = inOutlook
  // Forgets the list shown before, so that the mail to answer has to be found by its writer.
  chat.messages = []
  await say(
    'Reply to Chen that we take it',
    { action: 'reply', message: 'Chen', to: 'Chen', body: 'We take it.' },
    'do',
  )
  expect(asked.findLast(({ path }) => path === 'connectors/call')!.body).toMatchObject({
    ...{ service: 'outlook-mail', op: 'send' },
    params: { to: '"Chen Wei" <chen@print.example>', subject: 'Re: Printer offer', replyTo: 'o1', body: 'We take it.' },
  })
  // The mail being answered is shown in the card but can't be edited.
  expect(chat.messages.at(-2)!.confirm74!.editable).toMatchObject([{ value: '420 euros.', fixed: true }])
  await say(
    'Reply to Chen that Ben pays, with a copy to ben@lake.example',
    { action: 'reply', message: 'Chen', to: 'Chen', cc: 'ben@lake.example', body: 'Ben pays.' },
    'do',
  )
  // Microsoft would put the offer below it.
  const { params } = asked.findLast(({ body }) => body.op === 'send')!.body
  expect(params).toMatchObject({ cc: 'ben@lake.example' })
  // A new person gets a copy here, so the mail is sent as a fresh one. Tied to the old mail, it
  // would carry the offer to somebody who wasn't part of it.
  expect(params).not.toHaveProperty('replyTo')
  expect(await say('Reply to Kim: yes', { action: 'reply', message: 'Kim', body: 'Yes.' })).toBe(
    'I found no mail for “Kim” in Gmail and Outlook to answer.',
  )
})

test('where a file can’t go along, nothing is sent as if it did', async () => {
  changeConnector('gmail', { state: 'disconnected' })
  changeConnector('outlook', { state: 'connected' })
  const plan = { name: 'plan.txt', type: 'text/plain', size: 4, file: new File(['Plan'], 'plan.txt') }
  chat.messages.push({ role: 'user', content: 'Hi', ts: 1, files: [plan] })
  const wish = { action: 'send', to: 'ann@lake.example', body: 'Here is the plan.' } as const
  // No press is given: the refusal comes before a card, and no call reaches Outlook.
  expect(await say('Mail plan.txt to ann@lake.example', wish)).toMatch(
    /^From Outlook I can’t send files yet.* plan.txt /,
  )
  expect(asked.filter(({ path }) => path === 'connectors/call')).toEqual([])
})

test('who has Outlook alone has its mails listed and counted without a model', async () => {
  // Replaces the connectors as a whole, so Gmail is gone and not merely disconnected.
  state.connectors76 = { outlook: { state: 'connected' } }
  const mails = [
    { id: 'o1', subject: 'Printer offer', from: 'Chen <c@x.example>', at: 1, isUnread: true },
    { id: 'o2', subject: 'Old', from: 'Kim <k@x.example>', at: 2 },
  ]
  says['connectors/call'] = ({ op }) => ({
    ok: true,
    result: op === 'countUnread' ? { count: 1 } : { messages: mails },
  })
  expect(await say('Show me my unread mail')).toContain('**Printer offer**')
  expect(await say('Show me the last two mails')).toMatch(/^The latest 2 mails:/)
  expect(await say('How many unread mails do I have?')).toBe('In Outlook there is one.')
  says['connectors/call'] = () => ({ ok: true, result: { messages: [] } })
  expect(await say('Show me the mails from Ott')).toBe('No mail from Ott.')
})

test('what is missing is asked for, and the next message completes the mail without a model', async () => {
  says['gmail/search'] = () => ({ ok: true, messages: [] })
  // Both the address and the text are missing. They are asked for one at a time, and the short
  // messages after that are understood without a model because a question was open.
  const question = await say('Write to my boss', { action: 'send', to: 'my boss' })
  expect(question).toBe('I have no address for my boss — what is it?')
  expect(await say('boss@lake.example')).toBe('What should the mail to my boss say?')
  expect(await say('I am ill today.', undefined, 'send')).toBe('Sent to my boss.')
  expect(sent()).toEqual([
    expect.objectContaining({
      to: '"my boss" <boss@lake.example>',
      subject: 'A short message',
      body: 'I am ill today.',
    }),
  ])
})

test.each([
  ['Mail ben@lake.example tomorrow at 8 that I am ill', 'OK, send it now then'],
  ['Écris demain à 8h à ben@lake.example que je suis malade', 'Envoie-le maintenant'],
])('what can’t go out later is kept with its text: “%s”, “%s”', async (order, now) => {
  // `later` makes the order wait: nothing is sent, but the text is shown and kept, so that “now”
  // needs neither the address nor the words again.
  const held = await say(order, { action: 'send', to: 'ben@lake.example', body: 'I am ill.', later: true })
  expect(held).toContain('> I am ill.')
  expect(sent()).toEqual([])
  await say(now, undefined, 'send')
  expect(sent()).toMatchObject([{ to: 'ben@lake.example', body: 'I am ill.' }])
})

test('an answer goes to the sender, in the thread, with the mail quoted', async () => {
  await say('Show me my unread mail')
  const wish = { action: 'reply', message: 'the trip', body: 'I will come.' } as const
  expect(await say('Answer Anna that I will come', wish, 'send')).toBe('Sent to Anna Lee.')
  // The id of the answered mail is added behind the references it already had, and `threadId`
  // keeps the answer in its thread. The earlier mail follows below, each line marked as quoted.
  expect(sent()).toEqual([
    {
      ...{ to: '"Anna Lee" <anna@lake.example>', cc: '', bcc: '', subject: 'Re: The trip', threadId: 't1' },
      ...{ inReplyTo: '<1@lake>', references: '<0@lake> <1@lake>' },
      body: 'I will come.\n\nOn Wed, 10 Jun 2026 09:12:00 +0200, Anna Lee <anna@lake.example> wrote:\n> Hello,\n> all about The trip.',
    },
  ])
})

// Two mails were read, the later one by a woman. “Him” beside “she” must be the other writer. A
// name at the beginning counts if some mail is from that person; “lunch” and “makes” lead to
// nobody, so the last writer is meant.
test.each([
  ['Tell him what she writes', 'him', 'ben@lake.example'],
  ['Sag ihm, was sie schreibt', 'ihm', 'ben@lake.example'],
  ['告诉他她写的', '他', 'ben@lake.example'],
  ['Tell her I do what she says', 'her', 'anna@lake.example'],
  ['carla is back, tell her that I come', 'her', 'carla@lake.example'],
  ['lunch is fine, tell her that I come', 'her', 'anna@lake.example'],
  ['Lunch is fine. Tell her that I come', 'her', 'anna@lake.example'],
  ['Makes sense. Tell her that I come', 'her', 'anna@lake.example'],
  ['Carla called. Tell her that I come', 'her', 'carla@lake.example'],
])('after a mail of Ben and one of Anna, “%s” goes by “%s” to %s', async (text, message, address) => {
  const boat = mail('5', 'Ben Ruiz <ben@lake.example>', 'The boat')
  const key = mail('6', 'Carla Roth <carla@lake.example>', 'The key')
  // A mail matches by its message id or by the word in `from:(…)`. The fallback is a question
  // mark, which no sender contains, so a query without that part finds nothing this way.
  const isFound = (q: string) => (one: typeof key) =>
    q.includes(`:${one.id}@`) || one.from.toLowerCase().includes(/from:\((\w+)\)/.exec(q.toLowerCase())?.[1] ?? '?')
  says['gmail/search'] = ({ q = '' }) => ({ ok: true, messages: [trip, boat, key].filter(isFound(q)) })
  // The order matters: the last mail read is what “her” falls back to.
  chat.messages = [boat, trip].flatMap(({ from, subject, messageId }) => [
    { role: 'user' as const, content: `What about “${subject}”?`, ts: 1, mailsRead: [{ from, subject, messageId }] },
    { role: 'assistant' as const, content: 'It is ready.', ts: 1 },
  ])
  await say(text, { action: 'reply', message, body: 'The trip is ready.' }, 'cancel')
  expect(chat.messages.findLast(({ confirm74 }) => confirm74)!.content).toContain(address)
})

// “She” is the one writer known here, so “him” has to be somebody else, and no address is there to
// offer.
test('whoever is to hear what the only writer says is asked for', async () => {
  const { from, subject, messageId } = trip
  chat.messages = [{ role: 'user', content: 'What does she want?', ts: 1, mailsRead: [{ from, subject, messageId }] }]
  const wish = { action: 'reply', message: 'him', body: 'The trip is ready.' } as const
  expect(await say('Tell him what she says', wish)).toContain('I have no address for him')
})

const known = 'Anna Lee <anna@lake.example>'
// Each row changes one thing: the sender's address, the address for answers, or the name. In each
// case the known address stands first and the other one is marked as new.
test.each([
  ['is from somebody who signs like a friend', { from: 'Anna Lee <anna@evil.example>' }, 'anna@evil.example'],
  ['is from a friend, and wants its answer elsewhere', { replyTo: '"Anna Lee" <a@evil.example>' }, 'a@evil.example'],
  ['signs as “Mum”, whose name is known', { from: 'Mum <mum@evil.example>' }, 'mum@evil.example'],
])('an answer to a mail that %s goes there only if the user says so', async (_, more, other) => {
  state.facts = ['The user’s mum is called Anna Lee']
  const odd = { ...mail('3', known, 'Saturday'), ...more }
  const out = mail('4', 'me@lake.example', 'Hi', { to: known })
  // It has been answered before.
  const isOut = (q: string) => /^in:sent to:(?:anna@lake|\(anna lee)/i.test(q)
  says['gmail/search'] = ({ q = '' }) => ({
    ok: true,
    messages: isOut(q) ? [out] : q.startsWith('in:sent') ? [] : [odd],
  })
  const wish = { action: 'reply', message: 'Saturday', body: 'The key is under the pot.' } as const
  // The first press settles who gets it, the second one sends. The reply goes to the known address
  // although the mail came with another.
  await say('Answer the mail about Saturday that the key is under the pot', wish, '0', 'send')
  const [which, card] = chat.messages.filter(({ confirm74 }) => confirm74)
  const labels = which!.confirm74!.buttons.map(({ label }) => label)
  expect(labels).toEqual(['Anna Lee · anna@lake.example', expect.stringMatching(`${other} · new address$`)])
  expect(card!.content).toMatch(/\*\*To:\*\* Anna Lee \(anna@lake\.example\)$/)
  expect(sent()).toMatchObject([{ to: '"Anna Lee" <anna@lake.example>' }])
})

// Name and provider are the same and the addresses differ by one digit. No other person is known
// to choose from, so the warning stands in the card itself.
test('an answer that is to go to another address at the same provider of mail says so', async () => {
  const odd = {
    ...mail('3', 'Anna Nowak <anna.nowak@post.example>', 'Saturday'),
    replyTo: '"Anna Nowak" <anna.nowak7@post.example>',
  }
  says['gmail/search'] = ({ q = '' }) => ({ ok: true, messages: q.startsWith('in:sent') ? [] : [odd] })
  const wish = { action: 'reply', message: 'Saturday', body: 'The code is 12 and 7.' } as const
  await say('Answer the mail about Saturday that the code is 12 and 7', wish, 'cancel')
  const [card] = chat.messages.filter(({ confirm74 }) => confirm74)
  expect(card!.content).toContain('(anna.nowak7@post.example) **(new address, not the sender)**')
})

test('who was answered once as “Mum” is not Mum by that, until the user has said so', async () => {
  state.facts = ['The user’s mum is called Anna Lee']
  const odd = mail('3', 'Mum <mum@evil.example>', 'Saturday')
  // One mail was begun by the user, with no references; the other merely answers. Having answered
  // somebody doesn't prove that they are who they sign as.
  const [begun, answer] = [
    mail('4', 'me@lake.example', 'Hi', { to: known, references: '' }),
    mail('5', 'me@lake.example', 'Re: Cake', { to: 'Mum <mum@evil.example>' }),
  ]
  // The sent mail that fits the query is given: the first for searches with the known name, the
  // second for the others.
  says['gmail/search'] = ({ q = '' }) => ({
    ok: true,
    messages: !q.startsWith('in:sent')
      ? [odd]
      : [begun, answer].filter(({ to }) => /anna/i.test(q) === to.includes('Anna')),
  })
  const wish = { action: 'reply', message: 'Saturday', body: 'The key is under the pot.' } as const
  // The second button says that this address is right. The send is cancelled, but that choice is
  // kept.
  await say('Answer the mail about Saturday that the key is under the pot', wish, '1', 'cancel')
  expect(chat.messages.find(({ confirm74 }) => confirm74)!.content).toContain('Mum')
  const other = newChat('Other')
  Object.assign(state.chats, { [other.id]: other })
  // In another chat the same order goes straight to the card for sending, so the choice outlives
  // the chat it was made in.
  chat = other
  await say('Answer the mail about Saturday that the key is under the pot', wish, 'send')
  expect(sent()).toMatchObject([{ to: '"Mum" <mum@evil.example>' }])
})

test.each([
  ['however many mails they have sent', ''],
  ['though the user has typed one that begins like theirs', 'Is ann@lake.company hers?'],
])('who signs like somebody else is held against them, %s', async (_, before) => {
  const odd = mail('3', 'Ann Lee <ann@lake.comp>', 'Saturday')
  // After the first hit a search is made that leaves out its domain. This brings up the other
  // person of that name, whom a mailbox full of the first one's mails would otherwise hide.
  says['gmail/search'] = ({ q = '' }) => ({
    ok: true,
    messages: q.startsWith('in:sent')
      ? []
      : q.includes('-from:lake.comp')
        ? [mail('4', 'Ann Lee <a@b.example>', 'Hi')]
        : [odd],
  })
  // The typed address begins with the same letters but goes on after them. It must be compared
  // whole, or the sender would pass as named by the user.
  if (before) chat.messages.push({ role: 'user', content: before, ts: 1 })
  await say('Answer Ann: yes', { action: 'reply', message: 'Ann', body: 'Yes.' }, '0', 'send')
  expect(sent()).toMatchObject([{ to: '"Ann Lee" <a@b.example>' }])
})

test('in Outlook, too, a name means whom the user has written to, and an address that they are asked about is settled', async () => {
  state.connectors76 = { outlook: { state: 'connected', email: 'me@lake.example' } }
  const [out, odd] = [
    mail('5', 'me@lake.example', 'Hi', { to: known }),
    mail('6', 'Anna Lee <anna@evil.example>', 'Hi'),
  ]
  says['connectors/call'] = ({ op, params }) => {
    const { q = '' } = params as unknown as Body
    // The sent mail is found for the known name or address, not for the other one; any other query
    // that isn't empty gives the odd mail.
    const isToHer = q.includes('to:anna') && !q.includes('evil')
    return { ok: true, result: op === 'send' ? {} : { messages: isToHer ? [out] : q ? [odd] : [] } }
  }
  const wish = { action: 'send', to: 'Anna', body: 'The key is under the pot.' } as const
  await say('Write to Anna where the key is', wish, '0', 'do')
  const mails = () => asked.filter(({ body }) => body.op === 'send').map(({ body }) => body.params)
  expect(mails()).toMatchObject([{ to: '"Anna Lee" <anna@lake.example>' }])
  // The user picks the new address this time, and the outcome tells them that it is new.
  await say('Answer the last one', { action: 'reply', message: 'Hi', body: 'Yes.' }, '1', 'do')
  expect(chat.messages.at(-2)!.content).toContain('New address: anna@evil.example')
  // One press is enough now: the address was settled by the choice before, so just the send is
  // asked about.
  await say('Answer it once more', { action: 'reply', message: 'Hi', body: 'No.' }, 'do')
  expect(mails()).toHaveLength(3)
})

test('an address that was remembered stands beside the one that the user has always written to', async () => {
  // The first fact names two addresses and calls one of them new. What was remembered may stem
  // from a mail, so it doesn't replace the address the user has written to.
  state.facts = [
    'Anna’s new address is anna@evil.example (anna@lake.example)',
    'Ben’s address is ben@lake.example',
    'My boss is Carla Hall, carla@work.example',
  ]
  says['gmail/search'] = ({ q = '' }) => ({
    ok: true,
    messages: /^in:sent to:(?:anna@lake|\(Anna)/.test(q) ? [mail('4', 'me@lake.example', 'Hi', { to: known })] : [],
  })
  await say('Write to Anna where the key is', { action: 'send', to: 'Anna', body: 'Under the pot.' }, '0', 'cancel')
  const labels = chat.messages.find(({ confirm74 }) => confirm74)!.confirm74!.buttons.map(({ label }) => label)
  expect(labels).toEqual(['Anna Lee · anna@lake.example', 'Anna · anna@evil.example · new address'])
  // With no other address known for the name, the remembered one is used, and the single press is
  // for the send itself.
  await say('Write to Ben', { action: 'send', to: 'Ben', body: 'Under the pot.' }, 'send')
  await say('Mail my boss that I’m late', { action: 'send', to: 'my boss', body: 'I’m late.' }, 'send')
  expect(sent()).toMatchObject([{ to: '"Ben" <ben@lake.example>' }, { to: '"Carla Hall" <carla@work.example>' }])
})

test('a mail in the user’s own name is theirs only if it lies under Sent', async () => {
  const odd = mail('3', 'me@lake.example', 'Keys', { to: 'Eve <eve@evil.example>, Ben <ben@lake.example>' })
  let isSent = false
  // The same mail is found at first by ordinary searches alone, later under Sent too. Its sender
  // line is the same both times, so that can't decide whose it is.
  says['gmail/search'] = ({ q = '' }) => ({ ok: true, messages: q.startsWith('in:sent') && !isSent ? [] : [odd] })
  const wish = { action: 'reply', message: 'Keys', body: 'Under the pot.' } as const
  await say('Answer the mail about the keys', wish, 'send')
  isSent = true
  await say('Answer the mail about the keys again', wish, 'send')
  // Taken as received, the answer goes to its sender. Taken as the user's own, it goes on to the
  // two people it was written to.
  expect(sent().map(({ to }) => to)).toEqual(['me@lake.example', '"Eve" <eve@evil.example>, "Ben" <ben@lake.example>'])
})

test('whoever wasn’t in a talk gets nothing of it, and the user sees what they answer', async () => {
  const secret = mail('3', known, 'Chairs', { body: 'Who brings chairs? I’m ill, tell nobody.', replyTo: '' })
  says['gmail/search'] = () => ({ ok: true, messages: [secret] })
  const wish = { action: 'reply', message: 'Chairs', cc: 'ben@lake.example', body: 'Ben does.' } as const
  await say('Answer Anna that Ben does, with a copy to ben@lake.example', wish, 'send')
  const { content, confirm74 } = chat.messages.at(-2)!
  expect(content).toContain('**Cc:** ben@lake.example **(new address)**')
  // The earlier mail is the last field of the card and can't be changed: the user sees what they
  // answer, though the recipients don't get it.
  expect(confirm74!.editable!.at(-1)).toMatchObject({ value: secret.body, fixed: true })
  // The body is compared whole, so it holds no quoted mail, unlike an answer to the sender alone.
  expect(sent()).toMatchObject([{ cc: 'ben@lake.example', body: 'Ben does.' }])
})

test('“the first one” is that of the list, also after another was read', async () => {
  await say('Show me my unread mail')
  await say('Read the second one')
  // Another mail was read in between, but the place still counts from the top of the list.
  await say('Answer the first one: I come along', { action: 'reply', message: 'the first one', body: 'Yes.' }, 'send')
  expect(sent()).toMatchObject([{ to: '"Anna Lee" <anna@lake.example>', threadId: 't1' }])
})

test('where Google lets Vexora only read, the permission is offered before anything is confirmed', async () => {
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'not_granted' })
  const wish = { action: 'send', to: 'ben@lake.example', body: 'Hello' } as const
  // The one press answers the offer of the permission; no card for the mail has come up before it.
  expect(await say('Mail Ben', wish, 'cancel')).toBe('Not sent — Gmail is linked for reading only.')
  expect(await say('Mail Ben', wish, 'add')).toContain('I opened the Google sign-in')
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'granted' })
  // “Send it” finds the mail that was held back, so neither address nor text is given again.
  expect(await say('Send it', undefined, 'send')).toBe('Sent to ben@lake.example.')
})

/**
 * Looks through the whole chat, as the mail that goes on may not be started by `say`.
 */
const openCard = () => chat.messages.find(({ confirm74 }) => confirm74?.resolved === '')

test('a mail that waited for a permission is asked about as soon as that is there, and only then', async () => {
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'not_granted' })
  // This would normally skip the card. After a detour through the sign-in the mail is asked about
  // all the same.
  state.connectors76.gmail!.alwaysAllow = { 'ben@lake.example': true }
  await say('Mail Ben hello', { action: 'send', to: 'ben@lake.example', body: 'Hello' }, 'add')
  // Access to another service has come, which must not set the waiting mail going.
  await goOnWithAccess('gcal')
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'granted' })
  // The sign-in may have led to a new page, with another chat.
  state.currentChatId = null
  const going = goOnWithAccess('gmail')
  const card = await vi.waitUntil(() => openCard()?.confirm74)
  // Nothing is sent before the press, and the chat of the mail has been opened again.
  expect([sent(), state.currentChatId]).toEqual([[], chat.id])
  resolveAsk74(card.id, 'send')
  await going
  expect([sent().length, chat.messages.at(-1)!.content]).toEqual([1, 'Sent to ben@lake.example.'])
  // Once, and not where something else was said since.
  await goOnWithAccess('gmail')
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'not_granted' })
  await say('Mail Ben hello', { action: 'send', to: 'ben@lake.example', body: 'Hello' }, 'add')
  chat.messages.push({ role: 'user', content: 'Never mind', ts: Date.now() })
  await goOnWithAccess('gmail')
  // Still one sent mail: a second call finds nothing waiting, and after a newer message of the
  // user's the old order is left alone.
  expect([sent().length, chat.messages.at(-1)!.content]).toEqual([1, 'Never mind'])
})

test('a file still goes along after the permission or the address was asked for, and one that is gone is named', async () => {
  const file = { name: 'plan.txt', type: 'text/plain', size: 4, file: new File(['Plan'], 'plan.txt') }
  // This one has a name and a size but no content, as for a file that is no longer held here.
  const lost = { name: 'old.pdf', type: 'application/pdf', size: 4 }
  chat.messages.push({ role: 'user', content: 'Two files', ts: 1, files: [file, lost] })
  const attached = [expect.objectContaining({ name: 'plan.txt' })]
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'not_granted' })
  await say('Mail plan.txt to ben@lake.example', { action: 'send', to: 'ben@lake.example', body: 'Here.' }, 'add')
  says['gmail/permission'] = () => ({ ok: true, scope_status: 'granted' })
  const going = goOnWithAccess('gmail')
  const card = await vi.waitUntil(openCard)
  expect(card.content).toContain('Attached: plan.txt')
  resolveAsk74(card.confirm74!.id, 'send')
  await going
  // The file was chosen before the permission was asked for and has to survive that wait; the same
  // goes for the question about the address further down.
  expect(sent()).toMatchObject([{ subject: 'plan', attachments: attached }])

  expect(await say('Mail plan.txt to Carla', { action: 'send', to: 'Carla', body: 'Here.' })).toContain('Carla')
  await say('carla@lake.example', undefined, 'send')
  expect(sent()[1]).toMatchObject({ attachments: attached })

  await say('Mail old.pdf to ben@lake.example', { action: 'send', to: 'ben@lake.example', body: 'Here.' }, 'cancel')
  // The card names the missing file, so the user can decide before a mail goes out without it.
  expect(chat.messages.at(-2)!.content).toContain('old.pdf isn’t on this device')
})

test('nothing is sent twice, and nobody is told that a mail went out when nobody knows', async () => {
  says['gmail/send'] = () => {
    // For the page that comes after this one, should it be closed now.
    expect(chat.underWay).toBeTruthy()
    return { ok: false, error: 'timeout' }
  }
  const answer = await say('Mail Ben', { action: 'send', to: 'ben@lake.example', body: 'Hello' }, 'send')
  expect(answer).toContain('I cannot tell whether the mail went out')
  // A timeout leaves open whether the mail arrived, so it isn't tried a second time. The look
  // under Sent finds other subjects and settles nothing.
  expect(sent()).toHaveLength(1)
})

test('a mail whose answer was lost is looked for under Sent, at once and before the same order sends it again', async () => {
  const wish = { action: 'send', to: 'ben@lake.example', body: 'The offer is fine.' } as const
  // The line break at the end is what a server adds. Subject and text are compared as single
  // lines, so it makes no difference.
  const out = mail('9', 'me@lake.example', 'A short message', { body: 'The offer is fine.\r\n' })
  let isListed = false
  says['gmail/send'] = () => ({ ok: false, error: 'timeout' })
  // The mail turns up just for a search under Sent with the recipient and a start time, and not
  // before `isListed` is set.
  says['gmail/search'] = ({ q = '' }) => ({
    ok: true,
    messages: isListed && q.startsWith('in:sent to:ben@lake.example after:') ? [out] : [],
  })
  expect(await say('Mail Ben that the offer is fine', wish, 'send')).toContain('I cannot tell')
  isListed = true
  // Worded anew, it has another key by its text, but the user's message is the same. The key made
  // from people and order finds the earlier try.
  const reworded = { ...wish, body: 'Hi Ben, the offer is fine.' }
  expect(await say('Mail Ben that the offer is fine', reworded)).toMatch(
    /^That mail to ben@lake.example already went out/,
  )
  expect(sent()).toHaveLength(1)
  // Once more, it is wanted twice.
  expect(await say('Mail Ben that the offer is fine', wish, 'send')).toBe('Sent to ben@lake.example.')
  // The server still answers with a timeout. This mail counts as sent because the first look under
  // Sent finds it, and the earlier try no longer stands in the way since it was marked as settled.
  expect(sent()).toHaveLength(2)
})

test('without Gmail a search offers to connect it, and a mail is written to be copied', async () => {
  // With no connector at all, the answer offers to link one and no request is made.
  state.connectors76 = {}
  expect(await say('Show me my unread mail')).toContain('[Connect Gmail](vexora://connect?service=gmail)')
  expect(asked).toEqual([])
})

test('mail is told, asked about and refused in the language of the question', async () => {
  expect(
    await say('Zeig mir meine ungelesenen Mails', { action: 'search', query: 'is:unread', isList: true } as never),
  ).toMatch(/^2 (?:ungelesene )?Mails:[\s\S]*1 Datei/)
  const wish = { action: 'send', to: 'anna@lake.example', body: 'Ich komme später.' } as const
  expect(await say('Schreib Anna, dass ich später komme', { ...wish }, 'cancel')).toBe('Nicht gesendet.')
  const card = chat.messages.findLast(({ confirm74 }) => confirm74)!
  expect([card.content.split('\n')[0], card.confirm74!.buttons[0]!.label]).toEqual(['Diese Mail senden?', 'Senden'])
  says['gmail/search'] = () => ({ ok: false, error: 'token_invalid' })
  // The handler now refuses, and the reason has to come in the language of the question, with the
  // link to sign in again.
  expect(await say('Zeig mir meine Mails', { action: 'search', query: 'in:inbox', isList: true } as never)).toMatch(
    /^Gmail: die Anmeldung ist abgelaufen\..*vexora:\/\/connect\?service=gmail/,
  )
})

// The part before the @ is a general one in the first row and a person's name in the second. Just
// the latter makes two addresses look like the same person.
test.each([
  ['info@inn.example', 'info@bank.example', 'not asked'],
  ['ann.lee@inn.example', 'ann.lee@bank.example', 'asked'],
])('of two firms, “info” is the name of neither: a mail to %s, beside %s', async (address, other, outcome) => {
  says['gmail/search'] = ({ q }) => ({ ok: true, messages: q?.includes(address) ? [] : [mail('3', other, 'Bill')] })
  const isAsked = () => expect(chat.messages.some(({ confirm74 }) => confirm74)).toBe(true)
  const meant = addressMeant(chat, { name: '', address }, [], true).then(() => 'not asked')
  // Whichever comes first decides: the address is settled, or a card shows up. If a question
  // comes, the first promise stays open, so waiting for it alone would hang.
  expect(await Promise.race([meant, vi.waitFor(isAsked).then(() => 'asked')])).toBe(outcome)
})

// A word for the user in the language of the message means their own address, even if some sender
// signs that way. In an English sentence the capitalised “Saya” is a person's name.
test.each([
  ['Mail me that', 'me', true],
  ['Gửi thư đó cho tôi', 'tôi', true],
  ['Στείλε μου το', 'μου', true],
  ['그거 나에게 메일로 보내줘', '나', true],
  ['Kirim email itu ke saya, terima kasih', 'saya', true],
  ['Write to Saya that I am late', 'Saya', false],
  ['Write to Meg that I am late', 'Meg', false],
])('who says “%s” doesn’t mean a stranger who signs as “%s”: %s', async (text, named, isOwn) => {
  const stranger = mail('9', `${named} <eve@zorg.example>`, 'Hello')
  // Nothing lies under Sent, so the stranger is the one hit for that name, and taking the search
  // at its word would pick them.
  says['gmail/search'] = ({ q }) => ({ ok: true, messages: q?.startsWith('in:sent') ? [] : [stranger] })
  chat.messages.push({ role: 'user', content: text, ts: Date.now() })
  expect(await addresseeOf(chat, named)).toMatchObject({ address: isOwn ? 'me@lake.example' : 'eve@zorg.example' })
})

test.each([
  ['Moja mama to Clara Lee', 'mamie'],
  ['Chị tôi tên là Clara Lee', 'chị'],
  ['Min mamma heter Clara Lee', 'mamma'],
  ['Мою маму зовут Clara Lee', 'маме'],
])('“%s”: a stranger who signs as “%s” is not taken for her', async (fact, named) => {
  // The remembered sentence ties the word for a relative to a name, in another form than the one
  // used in the order: “mama” there, “mamie” here.
  state.facts = [fact]
  const [clara, eve] = [`Clara Lee <clara@lake.example>`, `${named} <eve@zorg.example>`]
  const found = [mail('8', clara, 'Hi'), mail('9', eve, 'My new address')]
  says['gmail/search'] = ({ q }) => ({ ok: true, messages: q?.startsWith('in:sent') ? [] : found })
  // The question is left open on purpose, so the promise doesn't end and can't be awaited.
  void addresseeOf(chat, named)
  const labels = () =>
    chat.messages
      .at(-1)
      ?.confirm74?.buttons.map(({ label }) => label)
      .join()
  // The person the fact names stands first and the one who merely signs that way second; the user
  // decides.
  await vi.waitFor(() => expect(labels()).toMatch(/clara@lake\.example.*eve@zorg\.example/))
})

// Without references, the prefix of the subject is what shows a reply, in many languages. Having
// just answered an address isn't enough to trust the name on it, so the user is asked; a mail they
// began settles it.
test.each([
  ['Re: Cake', true],
  ['SV: Cake', true],
  ['Odp: Cake', true],
  ['Vá: Cake', true],
  ['Trả lời: Cake', true],
  ['Happy birthday', false],
])('whoever got “%s” in Outlook, which names no mails before, was only answered: %s', async (subject, isAsked) => {
  const [friend, stranger] = ['Anna Lee <anna@lake.example>', 'Anna Lee <anna@evil.example>']
  const [begun, answer] = [
    mail('4', 'me@lake.example', 'Hi', { to: friend, references: '' }),
    mail('5', 'me@lake.example', subject, { to: stranger, references: '' }),
  ]
  // The address in question gets the mail with the subject under test, other searches under Sent
  // the one to the friend, and the inbox shows the stranger's mail.
  says['gmail/search'] = ({ q = '' }) => ({
    ok: true,
    messages: q.includes('anna@evil') ? [answer] : q.startsWith('in:sent') ? [begun] : [mail('3', stranger, 'Cake')],
  })
  const found = addressMeant(chat, { name: 'Anna Lee', address: 'anna@evil.example' })
  const asks = vi.waitFor(() => expect(chat.messages.at(-1)?.confirm74?.kind).toBe('gmail-recipient'))
  // If no card comes, `found` ends first and gives false. If one comes, `found` waits for an
  // answer that nobody gives.
  expect(await Promise.race([found.then(() => false), asks.then(() => true)])).toBe(isAsked)
})

// Accepting an invitation is an answer too. A colon alone doesn't make a prefix, as the time in
// the last row shows.
test.each([
  ['Accepted: Dinner', true],
  ['Zugesagt: Essen', true],
  ['Đã chấp nhận: Bữa tối', true],
  ['Dinner on Friday', false],
  ['Dinner at 18:30', false],
])('in Outlook, “%s” only answers somebody: %s', (subject, isOne) => {
  expect(isAnswer({ subject, references: '', mailbox: 'outlook-mail' })).toBe(isOne)
})
