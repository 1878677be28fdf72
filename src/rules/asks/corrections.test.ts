/*
 * Tests how a second message corrects an earlier text, and how a message is recognised as putting
 * one thing in the place of another. corrected returns the rewritten text, or null if the message
 * is no clear correction. takesPlaceOf changes nothing: it is given both names and answers whether
 * the message swaps them in that direction.
 */
import { expect, test } from 'vitest'
import { corrected, takesPlaceOf } from '#rules/asks/corrections'

test.each([
  ['Ring Anna', 'sorry not Anna, Hanna', 'Ring Hanna'],
  ['Ring Anna', 'no, I meant Hanna', 'Ring Hanna'],
  ['Ring Anna', 'Hanna, not Anna', 'Ring Hanna'],
  ['Ring Anna', 'No! Not Anna but Hanna please', 'Ring Hanna'],
  ['Anna anrufen', 'nein, nicht Anna, Hanna', 'Hanna anrufen'],
  ['Die Miete an Anna zahlen', 'nicht Anna, sondern Hanna', 'Die Miete an Hanna zahlen'],
  ['Llamar a Ana', 'no Ana, Eva', 'Llamar a Eva'],
  ['Llamar a Ana', 'perdón, no a Ana, a Eva', 'Llamar a Eva'],
  ['Buy oat milk', 'not oat milk, soy milk', 'Buy soy milk'],
])('“%s”, then “%s”', (text, message, wanted) => expect(corrected(text, message)).toBe(wanted))

test.each([
  ['Ring Anna', 'no, at 9'],
  ['Ring Anna', 'oh wait it is Hanna I need to ring, not Anna'],
  ['Ring Anna', 'I meant Friday'],
  ['Ring Anna', 'not today, tomorrow'],
  ['Ring Anna', 'No, thanks'],
  ['Ring Anna', 'Hanna is my sister'],
  ['Ring Anna about Bob', 'I meant Hanna'],
  ['Feed the cat', 'I am not sure, maybe'],
])('“%s” is not changed by “%s”', (text, message) => expect(corrected(text, message)).toBe(null))

// "buttermilk" fails because no letter may follow the old name. In the bread case "instead of
// butter" belongs to the margarine before it: to count for what follows, it may have at most one
// word before it in its clause.
test.each([
  ['margarine', 'butter', 'put margarine on it instead of the butter', true],
  ['Margarine', 'Butter', 'statt Butter lieber Margarine', true],
  ['margarina', 'mantequilla', 'en vez de mantequilla, margarina', true],
  ['margarine', 'beurre', 'de la margarine au lieu du beurre', true],
  ['bread', 'butter', 'we have margarine instead of butter, add bread', false],
  ['margarine', 'butter', 'margarine and butter', false],
  ['margarine', 'butter', 'margarine instead of buttermilk', false],
])('“%s” takes the place of “%s” in “%s”: %s', (wanted, old, message, takes) =>
  expect(takesPlaceOf(wanted, old, message)).toBe(takes),
)
