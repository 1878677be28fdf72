/*
 * Checks which connected services a message points to, whether it goes on from the answer before,
 * and whether it orders a change in a service. The rows for servicesMeant share one list of
 * connected services and compare the whole result. Adding a service to that list can therefore
 * give an existing row a second id and fail it.
 */
import { expect, test } from 'vitest'
import { isAboutLast, ordersChangeThere, servicesMeant } from '#rules/asks/service-asks'

/**
 * The ids have to be those used in the topics table, while the names are looked for in the message
 * itself. "Show my open issues in lakes" also hits the words of ticketmaster and linear, which
 * drop out because they are not connected here.
 */
const connected = [
  { id: 'gmail', name: 'Gmail' },
  { id: 'gcal', name: 'Google Calendar' },
  { id: 'gdrive', name: 'Google Drive' },
  { id: 'gtasks', name: 'Google Tasks' },
  { id: 'github', name: 'GitHub' },
  { id: 'flightaware', name: 'FlightAware' },
]

test.each([
  ['Any new mail today?', 'gmail'],
  ['Read my latest mails', 'gmail'],
  ['What did Anna write to me yesterday?', 'gmail'],
  ['Habe ich ungelesene E-Mails?', 'gmail'],
  ['¿Tengo correos nuevos?', 'gmail'],
  ['我有新邮件吗？', 'gmail'],
  ['When is my next meeting?', 'gcal'],
  ['Was steht morgen in meinem Kalender?', 'gcal'],
  ['Am I free on Friday?', 'gcal'],
  ['Wann ist mein Zahnarzttermin?', 'gcal'],
  ['我今天有什么会议？', 'gcal'],
  ['Find the invoice from Acme in my Drive', 'gdrive'],
  ['Welche Aufgaben habe ich noch?', 'gtasks'],
  ['Show my open issues in lakes', 'github'],
  ['What is new on GitHub?', 'github'],
  ['Is KQ100 on time?', 'flightaware'],
  ['Write an email in my style in Gmail', 'gmail'],
])('“%s” may want %s', (text, service) => {
  expect(servicesMeant(text, connected)).toEqual([service])
})

// The reasons differ: the first three begin with an order to write or translate, which outweighs
// their mail words, and "Determine" merely contains "termin".
test.each([
  'Write a mail to my landlord about the heating',
  'Schreib mir eine E-Mail an Herrn Keller',
  'Translate “inbox” into German',
  'What is photosynthesis?',
  'Determine the area of a circle',
  'How do I cook rice?',
  'Hello!',
  'Tell me about the moon',
  'My sister is coming on Sunday',
  'What is 12 * 7?',
  '给我讲个笑话',
  'Thanks, that helped',
  'Who wrote Faust?',
])('“%s” wants nothing of them', (text) => {
  expect(servicesMeant(text, connected)).toEqual([])
})

// "And from Ben?" counts through its opening word, the other true rows through "it", "zweite" and
// "那".
test.each([
  ['And from Ben?', true],
  ['What does it say?', true],
  ['Lies mir die zweite vor', true],
  ['那第二个呢？', true],
  ['What is the capital of France?', false],
  ['How do I cook rice?', false],
  ['Thanks!', false],
])('“%s” goes on from the answer before: %s', (text, goesOn) => {
  expect(isAboutLast(text)).toBe(goesOn)
})

// A topic word without an order is not enough ("What are my open issues?"), nor is an order
// without a place in a service ("Add two and three").
test.each([
  ['Reply to the mail from Ben that I am late', true],
  ['Close issue 7 in lakes', true],
  ['Schick Anna eine E-Mail', true],
  ['把这份文件删除', true],
  ['Any new mail today?', false],
  ['What is on my calendar tomorrow?', false],
  ['Explain what a git branch is', false],
  ['Open an issue in ann/lakes: the boat leaks', true],
  ['Write thanks on issue 12', true],
  ['Schreib danke unter Issue 12', true],
  ['Schließ Issue 12 und bedanke dich', true],
  ['Trag 12,50 Mittagessen in meine Budgettabelle ein', true],
  ['Put 12.50 for lunch in my budget sheet', true],
  ['Agrega una fila a mi hoja de cálculo', true],
  ['What are my open issues?', false],
  ['Write a letter about the documents', false],
  ['Add two and three', false],
  ['Thanks!', false],
])('“%s” orders a change in a service: %s', (text, orders) => {
  expect(ordersChangeThere(text)).toBe(orders)
})
