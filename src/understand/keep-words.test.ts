/*
 * Checks what keepTurn reads from a message without any model. The first table pins the words that
 * are kept, with the order around them cut off and a capital in front. The second lists messages
 * that look much the same and have to give null, so that somebody else reads them.
 */
import { beforeEach, expect, test } from 'vitest'
import { keepTurn } from '#understand/keep-words'
import { freshState } from '../../tests/support/fresh-state'

beforeEach(freshState)

test.each([
  ['I want to learn Swahili by June, make it a goal', 'Learn Swahili by June'],
  ['New goal: read 20 books', 'Read 20 books'],
  ['Ich will bis Ende Juni Schwedisch können, mach das zu einem Ziel.', 'Bis Ende Juni Schwedisch können'],
  ['Quiero correr un maratón, hazlo un objetivo', 'Correr un maratón'],
  ['我想学会游泳，设为目标', '学会游泳'],
  ['New idea: a lamp that wakes me', 'A lamp that wakes me'],
  ['Neue Idee: ein Kochbuch für Oma', 'Ein Kochbuch für Oma'],
  ['Track my flight to Mombasa on Friday', 'Flight to Mombasa on Friday (reservation)'],
  ['Verfolge mein Paket', 'Paket (delivery)'],
  ['Track the passport renewal, due Friday', 'Passport renewal, due Friday'],
])('%s', (text, kept) => {
  const { goal104, idea105, tracked104 } = keepTurn(text) ?? {}
  // The type is shown in brackets if there is one. The passport renewal has none and is kept for
  // its date alone.
  const item = tracked104?.item && `${tracked104.item}${tracked104.type ? ` (${tracked104.type})` : ''}`
  expect(goal104?.goal ?? idea105?.text ?? item).toBe(kept)
})

// "Track my weight" is a measure, "Track the price of this phone" something to be watched, and
// "Track it" points back at what was said before.
test.each([
  'Make it a goal',
  'Save that as a goal',
  'What is a good goal for me?',
  'That was a great goal',
  'Ronaldo made a goal',
  'My goal is to sleep more',
  'Any new idea: what shall I cook?',
  'I have no idea: help me',
  'Track it',
  'Track the price of this phone',
  'Track my weight',
  'Track my calories',
  'Track changes in Word',
  'Track down the bug in this code',
  'Track and field is fun',
  'Behalte das im Auge',
  'Verfolge den Gedanken weiter',
])('somebody else has to read: %s', (text) => {
  expect(keepTurn(text)).toBeNull()
})
