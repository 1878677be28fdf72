/*
 * Checks that isWholeRow accepts only things that make up one whole sentence or list, not a part
 * or a mix.
 */
import { expect, test } from 'vitest'
import { isWholeRow } from '#turn/others/anew/values/whole-row'

// “a torch, boots” fails at its start: “8 euros” is skipped, and before “torch” stands one word,
// where a lead-in needs two.
test.each([
  ['leeks, potatoes, cream', 'Ann has a party. For the soup she needs leeks, potatoes and cream.', true],
  ['Lauch, Kartoffeln, Sahne', 'Für die Lauchsuppe braucht man Lauch, Kartoffeln und Sahne. Ann kommt.', true],
  ['leeks, cream', 'You need:\n- 500 g of leeks\n- cream', true],
  ['8 euros, a torch', 'Bring 8 euros, a torch and boots.', false],
  ['a torch, boots', 'Bring 8 euros, a torch and boots.', false],
  ['leeks, gift cards', 'You need leeks, potatoes and cream. Eve collects gift cards.', false],
])('“%s” of “%s” is all that stands there: %s', (things, told, isAll) => {
  expect(isWholeRow(things.split(', '), told)).toBe(isAll)
})
