/*
 * Checks how an order in the user's own words, in several languages, becomes a structured wish.
 * Some tables call ordersMail and subjectFor directly; most others look up an entry of wishes by
 * its name and call its hooks, first with the columns that a model would fill in, then with the
 * user's message. For a mail, order takes what the message itself says before it turns to those
 * columns, so an empty message tests the columns alone. The table about what a model is told goes
 * through read instead, with a new chat.
 */
import { expect, test } from 'vitest'
import '#schedule/offers'
import { newChat } from '#chats/new-chat'
import { ordersMail, subjectFor } from '#connectors/mail-wish'
import { wishes } from '#connectors/wishes'
import { read } from '#wishes/read'

test.each([
  ...["Write to Anna that I'm late", "Tell Anna that I'm late", 'Let my boss know I am ill', 'Reply that I will come'],
  ...['Kannst du Anna schreiben, dass ich krank bin?', 'Schick Ben die Adresse', 'Responde al correo de Ana'],
  ...['Email Anna the address', '给张伟发邮件说我迟到了', 'Antworte ihr, dass ich komme', '告诉张伟我迟到了'],
])('“%s” orders a mail', (text) => {
  expect(ordersMail(text)).toBe(true)
})

// Words for mail, writing or telling aren't enough: these are looks into the mail, questions, or
// texts and answers that the user wants for themselves, so nobody else is to get a message.
test.each([
  ...['Show me my unread mail', 'Did Anna write to me?', 'How do I write to a CSV?', 'What does "reply" mean?'],
  ...[
    'Write a poem about Anna',
    'Tell me about the moon',
    'Schreib ein Gedicht über den Herbst',
    'Dime la hora',
    '写一首诗',
  ],
])('“%s” orders none', (text) => {
  expect(ordersMail(text)).toBe(false)
})

test.each([
  ['Install the GitHub App renovate', true],
  ['Installier die GitHub-App renovate', true],
  ['What is a GitHub App?', false],
  ['How do I install a GitHub App?', false],
  ['Install the app on my phone', false],
  ['Don’t install the GitHub App renovate', false],
  ['I installed the GitHub App renovate yesterday', false],
])('“%s” wants a GitHub App installed: %s', (text, wants) => {
  const install = wishes.find(({ name }) => name === 'install')!
  expect(install.isSure!({}, text) && install.needsNoOrder!({}, text)).toBe(wants)
})

// An owned service that isn't connected points to the connection. A name of four letters or fewer
// has to match in case too, so that a box stays a thing, and Zoom without a “my” before it asks
// for nothing.
test.each([
  ['hook up my github account', 'connection'],
  ['Häng mein Todoist an', 'connection'],
  ['vincula mi cuenta de Notion', 'connection'],
  ['Put the scarf in my box', null],
  ['I use Zoom every day, any tips?', null],
  ['let me know if LH1172 on monday is late', 'watch'],
  ['Tell me if LH1172 gets delayed', 'watch'],
  ['Remind me to buy 2 AA batteries', null],
])('with “%s” a model is told of: %s', (text, name) => {
  const told = read(text, newChat('Talk')).likely.map(({ name }) => name)
  // Other wishes may be likely as well and don't matter here, but of these two no more than the
  // expected one may be told.
  expect(told.filter((one) => ['connection', 'watch'].includes(one))).toEqual(name ? [name] : [])
})

test.each([
  ['', undefined],
  ['now', undefined],
  ['morgen früh', true],
  ['tomorrow at 8', true],
])('a mail that is to go out “%s” waits: %s', (later, waits) => {
  const { order } = wishes.find(({ name }) => name === 'mail')!
  const { mail } = order!({ way: 'send', who: 'Anna', text: 'Hello', later }, '', undefined)!
  expect(mail).toMatchObject({ action: 'send', to: 'Anna' })
  // The key is set when a time is found in the column and left out otherwise, so a mail for now
  // has undefined here and not false.
  expect(mail!.later).toBe(waits)
})

// “email” alone is an order to send, while “find mail” has a word beside it and falls through to
// the search, which is also what remains for a way that is neither a reply nor a sending.
test.each([
  ['find mail', 'search'],
  ['Mail suchen', 'search'],
  ['email', 'send'],
  ['senden', 'send'],
  ['antworten', 'reply'],
])('a model that writes “%s” wants to %s, and only a search is a mere look', (way, action) => {
  const { order, reads } = wishes.find(({ name }) => name === 'mail')!
  const found = { way, who: 'Anna', text: 'Hello' }
  expect(order!(found, '', undefined)!.mail!.action).toBe(action)
  // What reads calls a mere look changes nothing, so a sending or a reply must never pass for one.
  expect(reads!(found)).toBe(action === 'search')
})

// A body that is one short sentence, even between greeting and name, gets the general title, since
// its subject would repeat the whole mail. With more to say, the first sentence is taken. Long
// ones end at a whole word with an ellipsis, the dot in 18.000 ends no sentence, and links and
// tables stay out.
test.each([
  ['We take it.', 'A short message'],
  ['- The roof is mended in May.\n- The rent stays.', 'The roof is mended in May'],
  ['| Name | Sum |\n|---|---|\n| Ida | 110 |', 'A short message'],
  ['Hello Ben,\nI am ill today.\nAnn', 'A short message'],
  ['El ascensor cuesta 18.000 euros, 900 por piso, en abril.', 'El ascensor cuesta 18.000 euros, 900…'],
  ['Hier sind die Fotos vom Ausflug: https://fotos.example/ausflug', 'Hier sind die Fotos vom Ausflug'],
  ['I am ill today. Can we meet on Friday?', 'I am ill today'],
  ['Hi Ben,\nI am ill today.\nCan we meet on Friday?\nAnn', 'I am ill today'],
  ['Das Angebot für den Drucker ist gut, und wir nehmen ihn gerne.', 'Das Angebot für den Drucker ist gut…'],
])('a mail without a subject that says “%s” is called “%s”', (body, subject) => {
  expect(subjectFor(body, 'Write Ben')).toBe(subject)
})

// A given subject that merely repeats the body counts as none, so the general title takes its
// place, in the language of the order or in the tongue that is handed over.
test.each([
  ["I'm late.", "I'm late", 'A short message'],
  ["I'm late.", 'Our meeting', 'Our meeting'],
  ['Komme später!', 'Komme später', 'Kurze Nachricht'],
])('the subject of “%s” that was called “%s” is “%s”', (body, given, subject) => {
  expect(subjectFor(body, body.includes('Komme') ? { tongue: 'de' } : 'Write Ben', given)).toBe(subject)
})

// A small model may skip the empty time column, which moves the subject into later. “Printer
// offer” has a space in it and names no time, so it becomes the subject; “morgen früh” is a time
// and leaves the mail without one.
test.each([
  [{ later: '', subject: 'Printer offer' }, 'Printer offer'],
  [{ later: 'Printer offer' }, 'Printer offer'],
  [{ later: 'right now' }, undefined],
  [{ later: 'morgen früh' }, undefined],
])('the subject that a model at home has written is taken, in whichever column: %j', (found, subject) => {
  const { order } = wishes.find(({ name }) => name === 'mail')!
  expect(order!({ way: 'send', who: 'Anna', text: 'We take it.', ...found }, '', undefined)!.mail!.subject).toBe(
    subject,
  )
})

test.each([
  ['diz à Ana que sim', 'que sim', 'Sim'],
  ['dile a Ana que no puedo ir', 'que no puedo ir', 'No puedo ir'],
  ['tell Ana that yes', 'that yes', 'Yes'],
  ['tell Ana that is fine', 'that is fine', 'that is fine'],
  ['diz à Ana que pena tenho dela', 'Que pena!', 'Que pena!'],
])('“%s”, written down as “%s”, sends “%s”', (message, text, body) => {
  const { order } = wishes.find(({ name }) => name === 'mail')!
  // For “que sim” the joining word goes and “sim” becomes “Sim”. English “that” goes just before a
  // bare yes or no, so “that is fine” stays whole. “Que pena!” isn't in the message in these
  // letters, so it is the model's own wording and is left alone.
  expect(order!({ way: 'answer', who: 'Ana', text }, message, undefined)!.mail!.body).toBe(body)
})

test.each([
  ['Mail ann@lake.example, cc ben@lake.example: the boat leaves at noon', { cc: 'ben@lake.example' }],
  ['Email Ann that the boat leaves at noon and cc Ben and Carl', { cc: 'Ben and Carl' }],
  ['Write Ann with a copy to Ben Carter: the boat leaves', { cc: 'Ben Carter' }],
  ['Write Ann, bcc ben@lake.example, that the boat leaves', { bcc: 'ben@lake.example' }],
  ['Schreib Ann mit Kopie an Ben, dass das Boot ablegt', { cc: 'Ben' }],
  ['Schreib Ann, mit Ben in CC, dass das Boot ablegt', { cc: 'Ben' }],
  ['Escribe a Ana con copia a Ben que el barco sale', { cc: 'Ben' }],
  ['Écris à Anne avec Ben en copie que le bateau part', { cc: 'Ben' }],
  ['Mail Ann a copy of the contract', {}],
  ['Write Ann that I have a copy in Berlin', {}],
  ['Write Ann that I sent a copy to Ben', {}],
  ['Write Ann that the boat leaves', {}],
])('“%s” sends copies: %j', (text, copies) => {
  const { order } = wishes.find(({ name }) => name === 'mail')!
  const { cc, bcc } = order!({ way: 'send', who: 'Ann', text: 'The boat leaves' }, text, undefined)!.mail!
  // The columns hold no copies here, so these come from the message alone. A missing or empty
  // value is dropped, and {} stands for no copies.
  expect({ ...(cc && { cc }), ...(bcc && { bcc }) }).toEqual(copies)
})

test.each([
  ['When Anna emails me, answer that I am away until Monday', true],
  ['If Anna emails me this week, tell her I am away', true],
  ['If Ben messages me on Facebook, say that I am away', true],
  ['Answer all mails from Anna with: I am away', true],
  ["While I'm on holiday, answer Anna's mails that I am away", true],
  ['Wenn Anna mir schreibt, antworte, dass ich weg bin', true],
  ['Cuando Ana me escriba, responde que no estoy', true],
  ['Quand Anne m’écrit, réponds que je suis absent', true],
  ['Answer Anna that I am away until Monday', false],
  ['If Anna emails me, let me know', false],
  ['Tell me when Anna emails me', false],
  ['Write Anna: when you email me, add the bill', false],
  ['Tell Anna that I come when she writes me', false],
  ['Reply that I will call while I am in town', false],
])('“%s” is for all mails to come: %s', (text, isStanding) => {
  const { order } = wishes.find(({ name }) => name === 'mail')!
  const { action } = order!({ way: 'answer', who: 'Anna', text: 'I am away' }, text, undefined)!.mail!
  // The columns are the same in each row, so the message alone decides. Rows with false accept any
  // other action, as some of them order no mail at all.
  expect(action === 'auto_reply').toBe(isStanding)
})

test.each([
  [{ service: 'github', op: 'createIssue', values: '{"title": "It leaks"}' }, 'createIssue'],
  [{ service: 'GitHub', op: 'create issue', values: '{"title": "It leaks"}' }, 'createissue'],
  [{ service: 'github createIssue {"title": "It leaks"}' }, 'createIssue'],
])('what %j changes at a service is known, with its values', (found, op) => {
  const { order } = wishes.find(({ name }) => name === 'service')!
  // The columns are joined to one line and taken apart again, which is why a model may put
  // everything into the first. “create issue” loses its space but gets no capital, hence
  // createissue.
  expect(order!(found, '').write).toEqual({ service: 'github', op, args: { title: 'It leaks' } })
})
