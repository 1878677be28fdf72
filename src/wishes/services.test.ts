/*
 * Holds sample messages in several languages against the word matching that links a message to
 * services. The first two tables run with one shared list of connected services, one expecting a
 * single id and the other none. The later tables expect a plain yes or no, and the last one needs
 * the connectors in the shared state set before it asks.
 */
import { expect, test } from 'vitest'
import { state } from '#core/state'
import { asksService, isAboutLast, namesOutside, servicesMeant } from '#wishes/services'

/**
 * Only ids from this list can come out: "KQ100" points to both flightaware and duffel, and duffel
 * drops out as it is not connected here.
 */
const connected = [
  { id: 'gmail', name: 'Gmail' },
  { id: 'gcal', name: 'Google Calendar' },
  { id: 'gdrive', name: 'Google Drive' },
  { id: 'gtasks', name: 'Google Tasks' },
  { id: 'github', name: 'GitHub' },
  { id: 'flightaware', name: 'FlightAware' },
]

// A full name wins before anything else is looked at, so the last row gives gmail although it
// starts like an order to write. "Drive" alone is not the name "Google Drive" and has to be found
// by its signs.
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
  // Compares the whole array, so a second service beside the right one fails too.
  expect(servicesMeant(text, connected)).toEqual([service])
})

// "12 * 7" has digits but no two or three capitals before them, as a flight number needs.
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

// Each row is far below the limit of 80 characters, so the words decide, not the length.
test.each([
  ['And from Ben?', true],
  ['What does it say?', true],
  ['Lies mir die zweite vor', true],
  ['Lies mir die nächste vor', true],
  ['And the next one?', true],
  ['Can you read it aloud?', true],
  ['Show me more', true],
  ['那第二个呢？', true],
  ['What is the capital of France?', false],
  ['How do I cook rice?', false],
  ['Thanks!', false],
])('“%s” goes on from the answer before: %s', (text, goesOn) => {
  expect(isAboutLast(text)).toBe(goesOn)
})

// In small letters, "linear" counts only through the word behind it: "tasks" makes it a service,
// "function" does not.
test.each([
  ['Add fix the login page to my Linear tasks', true],
  ['add fix the login page to my linear tasks', true],
  ['Show my HubSpot list', true],
  ['Zeig mir meine Linear-Tickets', true],
  ['Put it on my Trello board', true],
  ['Add milk to my Walmart list', false],
  ['Draw a linear function', false],
  ['Put the box on my list', false],
  ['Add granola to my shopping list', false],
  ['Show my tasks', false],
])('“%s” is about what is kept elsewhere: %s', (text, isElsewhere) => expect(namesOutside(text)).toBe(isElsewhere))

// "Box" needs its capital, being also a thing, and "What is Google Drive?" lacks a word like "on"
// or "in" before the name.
test.each([
  ['How much is the lamp in my shop on Shopify?', true],
  ['Steht das auf Google Drive?', true],
  ['Was steht in meinem Google Drive?', true],
  ['What is new in our Box?', true],
  ['What is in the box?', false],
  ['Is the gdrive of a car expensive?', false],
  ['What is Google Drive?', false],
  ['Is it on Notion?', false],
])('“%s” is for a connected service: %s', (text, isAsked) => {
  // Replaces all connectors, which leaves Notion unconnected for the last row. The cast lets
  // records carry just the state, all that is read of them here.
  state.connectors76 = Object.fromEntries(
    ['gdrive', 'shopify', 'box'].map((id) => [id, { state: 'connected' }]),
  ) as never
  expect(asksService(text)).toBe(isAsked)
})
