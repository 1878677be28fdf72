/*
 * Checks what differencesOf tells of two versions: first the text for a model, then the changes
 * for a user. Most cases build numbered clauses, alter one sentence and bury it under harmless
 * differences such as new numbers, margins or moved pages. The sentence must still be told, and
 * the closing line must count the rest correctly. A small room makes the places compete, so the
 * order in which they are chosen is tested too.
 */
import { expect, test } from 'vitest'
import { differencesOf } from '#files/changes/differences'

const clause = (number: number) =>
  `${number}. The tenant pays the rent on the first day of each month, and keeps room ${number} in good order.`
const old = Array.from({ length: 40 }, (_, number) => clause(number))
/**
 * Only the first “rent” of clause 20 is replaced, which leaves 40 - 1 = 39 lines the same.
 */
const now = old.with(20, old[20]!.replace('rent', 'rent and 900 euros'))

/** As a page of that width breaks them. */
const broken = (lines: readonly string[], width: number) =>
  lines.join(' ').replace(new RegExp(`(.{1,${width}})(?: |$)`, 'g'), '$1\n')

// With margins of 90 and 77 the lines break at different words, so the comparison has to fall back
// on sentences. These don't end after “20.”, as two letters must stand before the full stop.
test.each([
  ['the same lines', old.join('\n'), now.join('\n')],
  ['another margin', broken(old, 90), `[Page 1]\n${broken(now, 77)}`],
  ['other blanks', old.join('\n'), now.join('\n').replaceAll(' ', '\u00A0')],
])('what a new edition changes is found: %s', (_, one, other) => {
  const told = differencesOf({ name: 'old.pdf', text: one }, { name: 'new.pdf', text: other }, 4000)?.text
  expect(told).toMatch(/new\.pdf says:\n20\. The tenant pays the rent and 900 euros/)
  expect(told).toMatch(/All 39 other lines are the same\.$/)
})

test('two different texts are not held against each other', () => {
  // As many lines as the old text has, so the second pass does compare them word by word. They
  // share little more than “and”, far from the 24 of 40 lines that mostlySame asks for.
  const other = old.map((_, place) => `Bread number ${place} needs flour and water.`).join('\n')
  expect(differencesOf({ name: 'a', text: old.join('\n') }, { name: 'b', text: other }, 4000)).toBeNull()
})

const rooms = 'cellar attic garden kitchen stairs hall yard bath roof gate'.split(' ')
const lease = Array.from({ length: 60 }, (_, at) => `The tenant cleans the ${rooms[at % 10]} of house ${at * 7 + 30}.`)
const counted = (lines: readonly string[], mark = (place: number) => `${place}.`) =>
  lines.map((line, at) => `${mark(at + 1)} ${line}`)
/**
 * The number gets a line of its own, which linesOf must join to its clause again.
 */
const at = (place: number) => `${place}.\n`
const tens = 'PRIMERA SEGUNDA TERCERA CUARTA QUINTA SEXTA'.split(' ')
/**
 * Six words for ten lines each label 60 lines at most. That is why the case with a new first
 * clause drops the last one, and 59 others remain.
 */
const ordinals = (lines: readonly string[]) =>
  lines.map((line, place) => `${tens[Math.floor(place / 10)]} ${tens[0]!.slice(0, (place % 10) + 1)}.- ${line}`)
const flowers = Array.from({ length: 13 }, (_, at) => `The landlord waters flower ${at}.`)
const bad = 'The deposit is lost.'

// In the last case 20 of 60 lines swap “cleans” for “looks after”, too many for the room. Only the
// first of these equal swaps keeps its rank of 2, the others get 3, so “safe” to “lost”, also 2,
// comes before them.
test.each<[string, readonly string[], readonly string[], RegExp]>([
  ['each clause has another number', counted(lease), counted([bad, ...lease]), /All 60 other .* other numbers now\.$/],
  ['clauses have words for numbers', ordinals(lease), ordinals([bad, ...lease.slice(0, -1)]), /All 59 other lines/],
  ['a clause before it is gone', counted(lease), counted(lease).toSpliced(9, 1).concat(`61. ${bad}`), /All 59 other/],
  [
    'two others have changed places',
    counted(lease),
    [...counted(lease).with(3, '5. x').with(4, '4. y'), bad],
    /All 58/,
  ],
  ['each number has a line of its own', counted(lease, at), counted([bad, ...lease], at), /All 60 other lines/],
  ['numbers are written otherwise', counted(lease), counted([...lease, bad], (at) => `§ ${at}`), /All 60 other lines/],
  [
    'clauses refer to others',
    counted(lease.map((line, at) => `${line} See clause ${(at % 50) + 1}.`)),
    counted([bad, ...lease.map((line, at) => `${line} See clause ${(at % 50) + 2}.`)]),
    /All 60 other lines/,
  ],
  ['it comes behind much else', lease, [...lease, ...flowers, bad], /All 60 other lines/],
  ['whole pages have moved', lease, [...lease.slice(30), bad, ...lease.slice(0, 30)], /30 lines that stand in another/],
  [
    'most lines say the same in other words',
    [...lease, 'The deposit is safe.'],
    [...lease.map((line, at) => (at % 3 === 0 ? line.replace('cleans', 'looks after') : line)), bad],
    /more places differ/,
  ],
])('one sentence that matters is told, though %s', (_, one, other, end) => {
  const told = differencesOf({ name: 'old', text: one.join('\n') }, { name: 'new', text: other.join('\n') }, 1500)?.text
  expect(told).toContain(bad)
  expect(told).toMatch(end)
})

test('a line that begins with the number of the next clause is none', () => {
  // Read as a clause, this line moves on by 1 while its neighbours move by 0, and movesAlone has
  // to catch that.
  const [one, other] = [3, 4].map((day) => counted(lease).toSpliced(3, 0, `${day}. day of each month`).join('\n'))
  const told = differencesOf({ name: 'old', text: one! }, { name: 'new', text: other! }, 1500)?.text
  expect(told).toContain('new says:\n4. day of each month')
})

test('a garage has another number, though all clauses have moved on as well', () => {
  const garage = (number: number) => `The tenant gets garage no. ${number}.`
  // The new first clause moves each number on by one, just as the garage goes from 9 to 10. Taken
  // for a reference to clause 9, the new garage would go untold.
  const [one, other] = [
    [...lease, garage(9)],
    [bad, ...lease, garage(10)],
  ].map((lines) => counted(lines).join('\n'))
  const told = differencesOf({ name: 'old', text: one! }, { name: 'new', text: other! }, 1500)?.text
  expect(told).toContain('62. The tenant gets garage no. 10.')
})

// No clause is renumbered here, so a reference to clause 9 is still expected to say 9, and 12 is a
// difference.
test.each([
  ['See clause 9', 'See clause 12'],
  ['3. April: the keys', '5. April: the keys'],
  ['Rent: 900 euros', 'Deposit: 900 euros'],
  ['2 rooms are heated', '3 rooms are heated'],
  ['1.5 % each year', '2.5 % each year'],
  ['3. day of each month', '1. day of each month'],
])('“%s” and “%s” are not the same by their numbers', (was, is) => {
  // Each version is named after its own line, so the name in the expected text shows which side
  // said it.
  const [one, other] = [was, is].map((line) => ({ name: line, text: counted(lease).with(20, line).join('\n') }))
  expect(differencesOf(one!, other!, 1500)?.text).toContain(`${is} says:\n${is}`)
})

// An empty list means that differences are found but no change is told: the comma leaves the words
// equal, a bill is no edition, and the recipes have different titles.
test.each<[string, string[], string[], string[]]>([
  ['a sum', ['Lease', 'The rent is 900.', 'Pets.'], ['Lease', 'The rent is 950.', 'Pets.'], ['The rent is 950.']],
  [
    'one word',
    ['Club', 'Dogs may come.', 'We open at 9.'],
    ['Club', 'Dogs may not come.', 'We open at 9.'],
    ['not come'],
  ],
  [
    'a page that is read in columns',
    ['[PDF a.pdf — pages 1-1 of 1]', '[Page 1]', 'Lease', '1. The rent is 900.', '2. Pets are allowed.'],
    ['[PDF b.pdf — pages 1-1 of 1]', '[Page 1]', 'Lease', '[Table]', '1. The rent | is 950.', '2. Pets | are allowed.'],
    ['1. The rent is 950.'],
  ],
  ['only a comma', ['Lease', 'The rent, is 900.', 'Pets.'], ['Lease', 'The rent is 900.', 'Pets.'], []],
  ['the bill of another month', ['Gas', 'Gas 20.00', 'Total 20.00'], ['Gas', 'Gas 25.00', 'Total 25.00'], []],
  ['another recipe', ['Omelette', '4 eggs', 'Salt', 'Oil'], ['Pancakes', '4 eggs', 'Salt', 'Flour'], []],
])('what a user is told of two versions: %s', (_, one, other, told) => {
  // Names this short hold no word of four letters, so only equal first lines can make the two
  // editions of one text.
  const found = differencesOf({ name: 'a', text: one.join('\n') }, { name: 'b', text: other.join('\n') }, 1500)
  expect(found!.changes.map(({ is }) => is)).toEqual(told.map((line) => expect.stringContaining(line)))
})
