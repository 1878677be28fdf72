/*
 * Checks which lines of a typed text are added below what a field holds, and when null lets the
 * text replace it all.
 */
import { expect, test } from 'vitest'
import { addedTo } from './add-to-text'

const notes = 'Ann has the key to the boat house, and drives the bus on Saturdays\nBen: nuts\nZoe has the code'

// Copied parts count as known if they equal a whole line or have over 20 letters and digits: `nut`
// is only part of `bennuts`, so it is added.
test.each<[what: string, text: string, added: string | null, own?: string]>([
  ['a new line stands below what is there', 'Tom: 0664 7417', '\nTom: 0664 7417'],
  ['who copies what they have seen adds only what is new', `${notes.replaceAll('\n', ' ')}\nTom`, '\nTom'],
  ['so does who has seen its ends', 'Ann has the key to the boat house, and drives … Ben: nuts\nTom', '\nTom'],
  ['and who has read the numbers of a list', '2. Ben: nuts\n3. Tom', '\n3. Tom'],
  ['what stands there already isn’t written twice', 'Zoe has the code', ''],
  ['a short word may stand in another one', 'nut', '\nnut'],
  ['the assistant may write its own words anew', 'Another text', null, notes],
])('%s', (_, text, added, own) => {
  expect(addedTo(notes, text, own)).toBe(added)
})

test('an empty text takes all', () => {
  // Blank space counts as nothing held.
  expect(addedTo(' \n', 'Tom')).toBe(null)
})
