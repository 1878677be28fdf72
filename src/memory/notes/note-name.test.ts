/*
 * Checks which name `nameByText` gives a note from its first line, in several languages, for short
 * lines, lines with a colon and lines cut at a clause.
 */
import { expect, test } from 'vitest'
import { nameByText } from '#memory/notes/note-name'

// The surgeon's line has a colon too, but 26 characters are within the 60, so it stays whole.
// “Recipe” has 6 characters, under the 12 that a subject needs, so that line is cut at its last
// border within 60.
test.each([
  ['Surgeon: Dr Osei, ext 4417', 'Surgeon: Dr Osei, ext 4417'],
  ['Odile’s lemon tart: 4 lemons, 150 g of sugar, 3 eggs, 100 g of butter', 'Odile’s lemon tart'],
  ["Tarte au citron d'Odile : 4 citrons, 150 g de sucre, 3 œufs, 100 g de beurre", "Tarte au citron d'Odile"],
  [
    'Ferrer wants the stairs on the north side, and the second door has to go to the garden',
    'Ferrer wants the stairs on the north side',
  ],
  ['Wasserzähler steht bei 412,7, Ende des Monats der Hausverwaltung melden', 'Wasserzähler steht bei 412,7'],
  // Each recipe would be put under the same name.
  [
    'Recipe: 4 lemons, 150 g of sugar, 3 eggs, 100 g of butter and a little salt',
    'Recipe: 4 lemons, 150 g of sugar, 3 eggs, 100 g of butter',
  ],
])('“%s” is called “%s”', (text, name) => expect(nameByText(text)).toBe(name))
