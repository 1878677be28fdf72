/*
 * Pins down which sentences count as a wish to see mail, and what is read out of them, in several
 * languages. Sentences go through `mailAsk`, which gives the filters it found or null; `mailQuery`
 * turns such filters into Gmail's search syntax. The last two tables cover follow-ups that name a
 * place in a shown list, and questions for the number of unread mails. The parsing gets a fixed
 * day and the queries a named zone, so no result hangs on the clock or on where the tests run.
 */
import { expect, test } from 'vitest'
import { countsUnread, mailAsk, mailPlace, mailQuery } from '#connectors/mail-asks'

/**
 * A Wednesday, with months counted from 1. The week around it runs from Monday the 8th to Sunday
 * the 14th, so “last week” is the 1st to the 7th.
 */
const today = { y: 2026, mo: 6, d: 10 }
const day = (text: string) => ({ from: text, to: text })
const week = { from: '2026-06-08', to: '2026-06-14' }

test.each([
  ['Show me my unread mail', { isUnread: true }],
  ['show me my unread emails please', { isUnread: true }],
  ['Do I have any new mail?', { isUnread: true }],
  ["What's in my inbox?", {}],
  ['Check my email', {}],
  ['Any new emails from Anna Lee today?', { isUnread: true, from: 'Anna Lee', period: day('2026-06-10') }],
  ['read the latest email from Anna', { most: 1, from: 'Anna' }],
  ['Read the mail from Anna', { most: 1, from: 'Anna' }],
  ['Do I have an email from Anna?', { from: 'Anna' }],
  ['Show me the last three mails', { most: 3 }],
  ['find emails about the trip to Graz', { about: 'the trip to Graz' }],
  [
    'find the mails from my bank about the invoice from last week',
    { from: 'my bank', about: 'the invoice', period: { from: '2026-06-01', to: '2026-06-07' } },
  ],
  ['Show me emails from yesterday', { period: day('2026-06-09') }],
  ['Show me mails with attachments from Ben this week', { hasFiles: true, from: 'Ben', period: week }],
  ["Show me the emails I haven't read yet", { isUnread: true }],
  ['Zeig mir meine ungelesenen Mails', { isUnread: true }],
  ['Habe ich neue E-Mails?', { isUnread: true }],
  ['Lies mir bitte die letzte Mail von Jürgen vor', { most: 1, from: 'Jürgen' }],
  ['Zeige mir die Mails von gestern', { period: day('2026-06-09') }],
  ['Zeig mir Mails vom Finanzamt', { from: 'Finanzamt' }],
  ['Was steht in der Mail von Anna?', { from: 'Anna', most: 1 }],
  ['Such die Mails von Anna über den Urlaub', { from: 'Anna', about: 'den Urlaub' }],
  ['Was ist in meinem Posteingang?', {}],
  ['Muéstrame mis correos sin leer', { isUnread: true }],
  ['¿Tengo correos nuevos?', { isUnread: true }],
  ['Lee el último correo de José', { most: 1, from: 'José' }],
  ['Busca correos del Banco de España', { from: 'Banco de España' }],
  ['Muéstrame los correos de hoy', { period: day('2026-06-10') }],
  ['What emails did I get today?', { period: day('2026-06-10') }],
  ["What's new in my inbox?", { isUnread: true }],
  ['Search my email for the invoice from Acme', { about: 'the invoice', from: 'Acme' }],
  ['find the invoice in my mail', { about: 'the invoice' }],
  ['Show me the emails about the rent from Mr. Keller', { about: 'the rent', from: 'Mr. Keller' }],
  ['Kannst du meine Mails checken?', {}],
  ['Welche Mails habe ich heute bekommen?', { period: day('2026-06-10') }],
  ['Suche in meinen Mails nach der Rechnung', { about: 'der Rechnung' }],
  ['Finde die Mail mit der Rechnung', { about: 'der Rechnung' }],
  ['今天收到了什么邮件？', { period: day('2026-06-10') }],
  ['我有没有新邮件', { isUnread: true }],
  ['搜索邮件里的发票', { about: '发票' }],
  ['看看我的未读邮件', { isUnread: true }],
  ['有新邮件吗？', { isUnread: true }],
  ['显示张伟发来的邮件', { from: '张伟' }],
  ['帮我找关于会议的邮件', { about: '会议' }],
  ['看看今天的邮件', { period: day('2026-06-10') }],
  ['最新的三封邮件', { most: 3 }],
  ['busca en mi correo la factura de la luz', { about: 'la factura de la luz' }],
  ['fammi vedere le ultime mail', {}],
  ['montre-moi mes mails non lus', { isUnread: true }],
  ['such mir die Mail mit den Zugtickets raus', { about: 'den Zugtickets' }],
])('%s', (text, wanted) => {
  const found = mailAsk(text, today)
  // A null passes through `&&` as it is, so a sentence that was wrongly refused fails against the
  // wanted object instead of throwing.
  expect(
    found && { ...found, ...(found.period && { period: { from: found.period.from, to: found.period.to } }) },
  ).toEqual(wanted)
})

// Near misses, which have to give null for different reasons. “the email” orders nothing, “What is
// an email?” yields no filter and neither “show” nor “my”, “Open my inbox” wants the page, and “…
// and tell me when to be there” asks for more than a list. A new word in the vocabulary can easily
// turn one of these into a match.
test.each([
  'Write an email to Anna',
  'Give me an email about the delay',
  'Give me an email for a job application',
  'Show me how to write an email',
  'Open my inbox',
  'open gmail',
  'Read me a story',
  'What is an email?',
  'What email should I write?',
  'Which email provider do I have?',
  'Search for the best email client',
  'What is a good email address?',
  'List email providers',
  'Find emails in this text',
  'find the email address of the town hall',
  'Is mail delivered on Sundays?',
  'Show me mail merge in Word',
  'Check my email for mistakes',
  'Check my email to Ben: Dear Ben, see you soon.',
  'How do I unsubscribe from emails?',
  'Schreib eine Mail an Anna',
  'Wie schreibe ich eine gute E-Mail?',
  'Was ist eine E-Mail?',
  'Korrigiere meine Mail',
  'Escribe un correo a Ana',
  '¿Qué es un correo electrónico?',
  'Traduce este correo',
  '写一封邮件给张伟',
  '什么是邮件',
  '回复张伟的邮件',
  '删除张伟的邮件',
  '翻译这封邮件',
  'New York mail',
  'the email',
  'my email is ann@lake.example',
  'Remind me to check my mail',
  'that email from the agent, did they say when the deposit comes back',
  'Read my emails about the trip and tell me when to be there',
  'Lies meine neuen Mails und fasse sie zusammen',
])('%s is no wish to see mail', (text) => {
  // `toBeNull` is strict here: an empty object would mean “show any mail”.
  expect(mailAsk(text, today)).toBeNull()
})

test('Gmail is told the moments at which the days begin here', () => {
  const ask = { from: 'Anna (work)', isUnread: true, period: day('2026-06-10') } as const
  // Midnight in Vienna is 22:00 UTC of the day before in summer, hence 1781042400. The last day is
  // included, so `before` is the midnight that follows it, 86400 seconds later. The brackets in
  // the name are dropped, since they would break up `from:(…)`.
  expect(mailQuery(ask, 'Europe/Vienna')).toBe('from:(Anna work) is:unread after:1781042400 before:1781128800')
  // Only without a sender and a subject is the search kept to the inbox.
  expect(mailQuery({}, 'UTC')).toBe('in:inbox')
  // “the” and “to” are left out, since Gmail would otherwise demand them of each mail.
  expect(mailQuery({ about: 'the trip to Graz', hasFiles: true }, 'UTC')).toBe('trip Graz has:attachment')
})

// Places count from 1, and -1 is the last. Null comes where a word fits no list of mails, such as
// “chapter” or “recipes”, and where no number is named, as in “Read it”.
test.each([
  ['Read the second one', 2],
  ['open the first mail', 1],
  ['show me the last', -1],
  ['Open number 3', 3],
  ['Lies die zweite vor', 2],
  ['Zeig mir die dritte Mail', 3],
  ['Lee el segundo correo', 2],
  ['读第二封', 2],
  ['Read the first chapter of my book', null],
  ['Read it', null],
  ['Show me 10 recipes', null],
])('%s names the place %s', (text, place) => {
  expect(mailPlace(text)).toBe(place)
})

// Besides “how many”, mail and unread or new, only words of asking may occur. “How many new emails
// does a manager get?” has all three, but “manager” is none of the words allowed, so it is a
// question about the world and not about this mailbox.
test.each([
  ['How many unread emails do I have?', true],
  ['Wie viele neue Mails habe ich?', true],
  ['¿Cuántos correos sin leer tengo?', true],
  ['我有多少未读邮件？', true],
  ['How many emails can Gmail hold?', false],
  ['How many new emails does a manager get?', false],
])('“%s” asks for a number of mails: %s', (text, isSo) => {
  expect(countsUnread(text)).toBe(isSo)
})
