/*
 * Checks how a new sentence is weighed against an earlier one, given the message it came from. One
 * table asks whether the new sentence corrects the earlier, the other whether it says the same of
 * another place. Both functions compare words, so the false rows matter as much as the true ones:
 * they sound alike but must leave the first sentence standing.
 */
import { expect, test } from 'vitest'
import { putsRight, saysTheSameOf } from '#memory/puts-right'

// "Portão 7" is at the limit: one new word of two, and no more than half may be new. "Mia wears
// 32" brings two new words of three and fails. The phone number passes by another way: same
// length, one digit changed and all else equal. The garage code differs in its noun as well, so it
// isn't taken for a mistyped one.
test.each([
  ['sorry, level 4', 'Parked on level 4', 'Parked on level 3', true],
  ['nee, Ebene 4', 'Auto auf Ebene 4', 'Auto auf Ebene 3', true],
  ['perdón, planta 4', 'Aparcado en la planta 4', 'Aparcado en la planta 3', true],
  ['anzi, piano 4', 'Parcheggiato al piano 4', 'Parcheggiato al piano 3', true],
  ['mudaram, agora é o 7', 'Portão 7', 'Portão 5', true],
  ['no, Hanna', 'Ring Hanna for the cake', 'Ring Anna for the cake', true],
  [
    'the plumber comes on the 15th, not the 14th',
    'The plumber comes on the 15th',
    'The plumber comes on the 14th',
    true,
  ],
  ['der Klempner kommt am 15., nicht am 14.', 'Der Klempner kommt am 15.', 'Der Klempner kommt am 14.', true],
  ['sorry 19th', "Leo's birthday is May 19", "Leo's birthday is May 9", true],
  ['nee, laatste cijfer is een 9', 'Joosts nummer is 06 12345679', 'Joosts nummer is 06 12345678', true],
  // Each tells something else as well, or nothing of what was wrong.
  ['level 4', 'Parked on level 4', 'Parked on level 3', false],
  ['oh wait, Sam wants 4 tickets', 'Sam wants 4 tickets', 'Parked on level 3', false],
  ['no sorry, I also need 2 keys', 'I need 2 keys', 'The plumber comes on level 3', false],
  ['sorry, the bike is on level 4', 'The bike is on level 4', 'The car is on level 3', false],
  // What sounds like a correction is kept itself, beside the first.
  ['No eggs for Leo', 'No eggs for Leo', 'No nuts for Leo', false],
  ['Leo no come huevos', 'Leo no come huevos', 'Leo no come nueces', false],
  ['Leo isst nicht gern Eier', 'Leo isst nicht gern Eier', 'Leo isst nicht gern Nüsse', false],
  ['change the filter in the hall', 'Change the filter in the hall', 'Change the filter in the bathroom', false],
  ['Mia wears 32 now', 'Mia wears 32', 'Leo wears 32', false],
  ['sorry, Mia is allergic to eggs too', 'Mia is allergic to eggs', 'Leo is allergic to eggs', false],
  ['perdona, Mia también es alérgica al huevo', 'Mia es alérgica al huevo', 'Leo es alérgica al huevo', false],
  ['de garagecode is 4472', 'De garagecode is 4472', 'De kluiscode is 4471', false],
  ['and now Mia: 34', 'Mia’s size is 34', 'Leo’s size is 32', false],
])('“%s”, kept as “%s”, puts “%s” right: %s', (message, now, before, isSo) => {
  expect(putsRight(message, now, before)).toBe(isSo)
})

// The message has to open like a continuation and hold a word for "too", and more than half of the
// new sentence has to be in the earlier one. The milch row has the opening but shares no words;
// the last row shares nearly all of them but lacks the opening.
test.each([
  ['Und im Keller auch', 'Im Keller ist die Lampe kaputt', 'Im Flur ist die Lampe kaputt', true],
  ['and in the cellar too', 'The lamp in the cellar is broken', 'The lamp in the hall is broken', true],
  ['y en el sótano también', 'La lámpara del sótano está rota', 'La lámpara del pasillo está rota', true],
  ['et à la cave aussi', 'La lampe de la cave est cassée', 'La lampe du couloir est cassée', true],
  ['Und Milch brauchen wir auch', 'Milch brauchen wir', 'Im Flur ist die Lampe kaputt', false],
  ['im Keller', 'Im Keller ist die Lampe kaputt', 'Im Flur ist die Lampe kaputt', false],
])('“%s”, kept as “%s”, goes on from “%s”: %s', (message, now, before, isSo) => {
  expect(saysTheSameOf(message, now, before)).toBe(isSo)
})
