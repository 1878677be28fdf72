/*
 * Tests the reading of short messages about connected services in several languages, and the
 * matching of a spoken name to service ids. The first two tables give connectionAsk messages with
 * a clear ask, then look-alikes that must come back as null. The third gives servicesCalled a name
 * and a small list of services. The two functions are tested apart: the service found in a message
 * is still only a name, which may fit several services or none.
 */
import { expect, test } from 'vitest'
import { connectionAsk, servicesCalled } from '#rules/asks/connection-asks'

// A name after "connect" comes back in lower case because it is compared with the known service
// names that way. Names after "status" and "disconnect" keep the user's spelling, so "Kalender"
// and "agenda Google" pass through unresolved.
test.each([
  ['What is connected?', 'list'],
  ['which accounts are connected', 'list'],
  ['Welche Dienste sind verbunden?', 'list'],
  ['¿Qué está conectado?', 'list'],
  ['哪些服务已经连接了？', 'list'],
  ['What can I connect?', 'connect'],
  ['Which services can you connect to?', 'connect'],
  ['Welche Dienste kann ich verbinden?', 'connect'],
  ['Was kann ich alles verbinden?', 'connect'],
  ['¿Qué servicios puedo conectar?', 'connect'],
  ['Quels services puis-je connecter ?', 'connect'],
  ['Cosa posso collegare?', 'connect'],
  ['O que posso conectar?', 'connect'],
  ['我可以连接哪些服务？', 'connect'],
  ['Connect my Gmail', 'connect gmail'],
  ['verbinde bitte mein gmail', 'connect gmail'],
  ['Verbinde dich mit Dropbox', 'connect dropbox'],
  ['collega la mia gmail', 'connect gmail'],
  ['Conecta mi Google Calendar', 'connect google calendar'],
  ['Connecte mon Gmail s’il te plaît', 'connect gmail'],
  ['连接我的Gmail', 'connect gmail'],
  ['Is my calendar connected?', 'status calendar'],
  ['is GitHub still connected', 'status GitHub'],
  ['Ist mein Kalender verbunden?', 'status Kalender'],
  ['¿Está conectado mi calendario?', 'status calendario'],
  ['我的日历连接了吗？', 'status 日历'],
  ['Disconnect Dropbox', 'disconnect Dropbox'],
  ['Sign me out of Gmail', 'disconnect Gmail'],
  ['Melde GitHub ab', 'disconnect GitHub'],
  ['Please disconnect my Google Drive.', 'disconnect Google Drive'],
  ['Disconnect Gmail, please!', 'disconnect Gmail'],
  ["Déconnecte mon agenda Google s'il te plaît", 'disconnect agenda Google'],
  ['Trenne die Verbindung zu Dropbox', 'disconnect Dropbox'],
  ['Desconecta Dropbox', 'disconnect Dropbox'],
  ['断开Dropbox的连接', 'disconnect Dropbox'],
])('“%s” asks for %s', (text, ask) => {
  // Joins the values in the order the object was written: { action: 'status', service: 'Kalender'
  // } reads "status Kalender". A null result would give an empty string and fail.
  expect(Object.values(connectionAsk(text) ?? {}).join(' ')).toBe(ask)
})

// "Connect my printer" does fit a pattern for connecting, and is turned down only because no known
// service has that name. The battery question fails earlier, since the patterns for disconnecting
// must match from the first word.
test.each([
  'What is connected to the red wire?',
  'How are the two World Wars connected?',
  'Is anxiety connected to sleep?',
  'Connect the dots',
  'Connect the two rooms',
  'Connect my printer',
  'Verbinde die zwei Sätze',
  'Verbinde Gmail und Slack mit einem Pfeil',
  'Il mio collega usa Gmail',
  'What can I connect to my TV?',
  'What can I connect to the red wire?',
  'Was kann ich an den Fernseher anschließen?',
  'Why does the mail to ann@mail.example always stop there?',
  'How do I disconnect a battery safely?',
  'I feel disconnected lately',
  'Write to ann@mail.example that I stop by tomorrow',
  'Wie trenne ich Müll richtig?',
  'Is my calendar full tomorrow?',
])('“%s” asks for nothing of the kind', (text) => {
  expect(connectionAsk(text)).toBe(null)
})

// "Kalender" alone names a kind, so its ids come from the table of services and may include
// outlook, which the list below lacks. In "agenda Google" the leftover word "google" must occur in
// a listed name, which leaves gcal. "kitchen calendar of Google" leaves three words over, and more
// than one gives an empty list.
test.each([
  ['DROPBOX', ['dropbox']],
  ['Kalender', ['gcal', 'outlook']],
  ['agenda Google', ['gcal']],
  ['Google Kalender', ['gcal']],
  ['printer', []],
  ['mail server', []],
  ['kitchen calendar of Google', []],
])('%s may be %j', (name, services) => {
  const all = [
    { id: 'dropbox', name: 'Dropbox' },
    { id: 'gcal', name: 'Google Calendar' },
    { id: 'gmail', name: 'Gmail' },
  ]
  // Order counts in this comparison, as the likeliest service has to come first.
  expect(servicesCalled(name, all)).toEqual(services)
})
