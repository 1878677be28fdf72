/*
 * Checks how a name picks among several things that were found: by “other”, set against what the
 * last answer of the chat has told of, by size, or by age. The things here are plain strings, so
 * each is its own name.
 */
import { expect, test } from 'vitest'
import { thoseToldApart } from '#memory/told-apart'
import { savedChat } from '../../tests/support/saved-state'

const chat = savedChat('c', ['Move the dentist for Ollie', 'Done — “Dentist Ollie” is now on Friday.'])

// “The small guest list” takes the lower of 120 and 8. Where one of the names has no number that
// fits, all stay, as with “Guests of Tom”.
test.each([
  ['Dentist Ollie, Dentist Ruby', 'the other dentist', 'Dentist Ruby'],
  ['Dentist Ollie, Dentist Ruby', 'der andere Termin', 'Dentist Ruby'],
  ['Dentist Ollie', 'the other dentist', 'Dentist Ollie'],
  ['Dentist Ollie, Dentist Ruby', 'the dentist', 'Dentist Ollie, Dentist Ruby'],
  ['Guests (120), Guests (8)', 'the small guest list', 'Guests (8)'],
  ['Gäste (120), Gäste (8)', 'die große Gästeliste', 'Gäste (120)'],
  ['Facture 2019, Facture 2026', 'la vieille facture', 'Facture 2019'],
  ['Factura 2019, Factura 2026', 'la factura nueva', 'Factura 2026'],
  // A year is no size, and a number no age.
  ['Guests 2024, Guests 2025', 'the big guest list', 'Guests 2024, Guests 2025'],
  ['Bill 17 Krause, Bill 9 Meier', 'the old bill', 'Bill 17 Krause, Bill 9 Meier'],
  ['Guests (8), Guests of Tom', 'the small guest list', 'Guests (8), Guests of Tom'],
])('of %s, “%s” means %s', (all, name, wanted) => {
  expect(thoseToldApart(all.split(', '), (one) => one, name, chat).join(', ')).toBe(wanted)
})

test('which one “the other” is, no answer tells that a mail may have worded, but what the app has said itself', () => {
  const after = savedChat('m', ['What does she want?', 'To see you at “Dentist Ollie”.'])
  after.accountsRead = true
  const others = () => thoseToldApart(['Dentist Ollie', 'Dentist Ruby'], (one) => one, 'the other dentist', after)
  // Both stay, since the answer only quotes a name while `accountsRead` is set. With the reminder
  // in `ordered`, Ollie counts as told of and Ruby is left.
  expect(others()).toHaveLength(2)
  after.messages[1]!.ordered = '```reminder\nFriday | Dentist Ollie\n```'
  expect(others()).toEqual(['Dentist Ruby'])
})
