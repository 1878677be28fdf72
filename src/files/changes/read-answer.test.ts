/*
 * Feeds model replies to the two readers and checks what they would change in a text. Most replies
 * go through "after", which reads one against the original, applies the edits and passes a refusal
 * on as null. So a test shows either the full resulting text or that nothing is touched. Replies
 * to a long text, of which a part was shown, go to readPartAnswer, and there the edits themselves
 * are compared.
 */
import { expect, test } from 'vitest'
import { applyEdits } from '#files/changes/line-edits'
import { readAnswer, readPartAnswer } from '#files/changes/read-answer'

const shop = `# What the shop sells
price = 10
vat = 0.19

def total(count):
    return count * price * (1 + vat)

print(total(3))
`
const changed = shop.replace('price = 10', 'price = 15')
// A bare "2-" gets its bar before it is read. Within a block a line without a number continues the
// entry above it; outside, a blank line ends the entry, so "That is all." is dropped.
test.each([
  ['0+| zero\n4+| five\n4+| six', ['zero', 'one', 'two', 'three', 'four', 'five', 'six']],
  ['2-|\n3-|', ['one', 'four']],
  ['2-\n3 -', ['one', 'four']],
  ['3<| new', ['one', 'two', 'new', 'three', 'four']],
  [
    '```\n2|   indented\n    more of it\n```\nI changed line 2.',
    ['one', '  indented', '    more of it', 'three', 'four'],
  ],
  ['3| \n\nThat is all.', ['one', 'two', '', 'four']],
])('%j', (reply, expected) => {
  expect(after('one\ntwo\nthree\nfour', reply)?.split('\n')).toEqual(expected)
})

const letter = 'Dear Ms Okafor,\n\nyour first day is 3 March.\nPlease bring your passport.\n\nKind regards\nJo'
const moved = letter.replace('3 March', '1 April')
const readme = '# Shop\n\nRun it:\n\n```sh\nnpm start\n```\n\nThat is all.\n'

/** What the text is after the answer. Null when the answer isn't taken for it. */
function after(text: string, reply: string, more: { request?: string; hasForm?: boolean } = {}): string | null {
  const lines = text.split('\n')
  // "Change it" asks neither for less text nor for other blanks, so missing stretches count
  // against a reply and lost indentation is put back. A test that needs another rule passes its
  // own request.
  const edits = readAnswer(reply, { name: 'shop.py', lines, request: 'Change it', ...more })
  return edits && applyEdits(lines, edits).join('\n')
}

/**
 * The end of the text is trimmed, so a result equal to the original's ending shows that its empty
 * last line was restored.
 */
const fenced = (text: string, tag = '') => `\`\`\`${tag}\n${text.trimEnd()}\n\`\`\``
const before = 'Here is the updated file:\n'
const behind = '\nI changed the price of each item from 10 to 15. Let me know if you need more!'

// Without its blanks, the one indented line has lost them: 1 of 1 is more than half, so the old
// ones return. Of two whole blocks, the one that differs from the original counts.
test.each([
  ['lines', '2| price = 15'],
  ['lines in a block', fenced('2| price = 15')],
  ['lines behind talk', `${before}2| price = 15`],
  ['lines before talk', `2| price = 15\n${behind}`],
  ['the file', changed],
  ['the file in a block', fenced(changed, 'python')],
  ['the file in a block between talk', `${before}\n${fenced(changed, 'python')}\n${behind}`],
  ['the file below its name', fenced(`# shop.py\n${changed}`, 'python')],
  ['the old line beside the new one', '2| price = 10 => price = 15'],
  ['the file without the blanks before its lines', fenced(changed.replace(/^ +/gm, ''))],
  ['a diff', fenced('--- a/shop.py\n+++ b/shop.py\n@@ -1,3 +1,3 @@\n # What the shop sells\n-price = 10\n+price = 15')],
  ['the old file and the new one', `Before:\n${fenced(shop)}\nAfter:\n${fenced(changed)}`],
])('%s: a program gets its change and nothing else', (_, reply) => {
  expect(after(shop, reply)).toBe(changed)
})

test.each([
  ['only talk', 'I changed the price from 10 to 15. The total is now higher.'],
  ['talk right above the file', `${before}${changed}`],
  ['talk below the file', `${changed}${behind}`],
  ['talk right below a line', '2| price = 15\nI changed the price.'],
  ['one function', fenced('def total(count):\n    return count * 15 * (1 + vat)')],
  ['a command', fenced('python3 shop.py', 'sh')],
  ['a file with a gap', fenced('price = 15\n\n# ... rest of the code stays the same')],
  ['a number that is wrong', '3| # What our shop sells'],
  ['a line that isn’t there', '30| price = 15'],
  ['a row about the change', '2 | 10 | 15'],
  ['a diff of another file', fenced('@@ -1 +1 @@\n-cost = 10\n+cost = 15')],
])('%s is not put into a program', (_, reply) => {
  expect(after(shop, reply)).toBeNull()
})

test('what is to become shorter may lack something, but is no piece', () => {
  const request = 'Remove the tax'
  const shorter = shop.replace('vat = 0.19\n', '').replace(' * (1 + vat)', '')
  expect(after(shop, fenced(shorter), { request })).toBe(shorter)
  // Even where less is wanted, this is a piece: 37 of 105 characters, under half, with more than
  // one stretch gone.
  expect(after(shop, fenced('def total(count):\n    return count * price'), { request })).toBeNull()
})

// The German letter shares 3 of 15 words, 0.2 where 0.3 is asked. It still passes, because both
// have five lines with text.
test.each([
  ['the text', moved, moved],
  ['the text in a block', fenced(moved), moved],
  ['the text between talk', `Sure!\n\n${fenced(moved)}\n\nGood luck, Ms Okafor!`, moved],
  ['a sentence about it', 'Your first day is now 1 April.', null],
  [
    'another tone',
    fenced(letter.replace('Please bring your passport.', 'Bring it.')),
    letter.replace('Please bring your passport.', 'Bring it.'),
  ],
  [
    'another language',
    fenced('Liebe Frau Okafor,\n\nIhr erster Tag ist der 3. März.\nBringen Sie den Ausweis mit.\n\nViele Grüße\nJo'),
    'Liebe Frau Okafor,\n\nIhr erster Tag ist der 3. März.\nBringen Sie den Ausweis mit.\n\nViele Grüße\nJo',
  ],
])('a letter: %s', (_, reply, expected) => {
  expect(after(letter, reply)).toBe(expected)
})

test('a file with blocks of its own is not taken for one of them', () => {
  const now = readme.replace('npm start', 'npm run shop')
  expect(after(readme, now)).toBe(now)
  expect(after(readme, `Done:\n\n${fenced(now, 'markdown')}`)).toBe(now)
  expect(after(readme, `Done:\n\n${fenced('npm run shop', 'sh')}`)).toBeNull()
})

test('a file whose lines begin with numbers and bars keeps them', () => {
  const list = '1|Milk|2\n2|Bread|3'
  // One returned line equals a line of the file that looks numbered, so the reply is read as the
  // whole file.
  expect(after(list, '1|Milk|2\n2|Bread|4')).toBe('1|Milk|2\n2|Bread|4')
  // No line of the file reads like this, so the first "2|" is a line number and the rest is text.
  expect(after(list, '2| 2|Bread|4')).toBe('1|Milk|2\n2|Bread|4')
})

test('what has a place of its own never slides into another', () => {
  const form = 'Employment letter\nStart\n3 March\nPay\n3,000 €'
  const filled = form.replace('3 March', '1 April')
  expect(after(form, fenced(filled), { hasForm: true })).toBe(filled)
  // Two lines came back as one, so it can't be told which place the new text belongs to.
  expect(
    after(form, fenced(form.replace('3 March\nPay', '1 April | Pay | monthly | gross')), { hasForm: true }),
  ).toBeNull()
})

const lines = Array.from({ length: 900 }, (_, place) => `§ ${place + 1} The tenant pays ${place} euros to Acme GmbH.`)
const shown = ['…', ...lines.slice(99, 120).map((line, place) => `${place + 100}| ${line}`), '…'].join('\n')

test('of a long file only the lines that were shown can change', () => {
  const read = (reply: string) => readPartAnswer(reply, lines, shown)
  expect(read('105| § 105 The tenant pays nothing.')).toEqual([
    { line: 105, kind: 'set', text: ['§ 105 The tenant pays nothing.'] },
  ])
  expect(read('500| § 500 The tenant pays nothing.')).toBeNull()
  expect(read(`Here is the file:\n${fenced(lines.slice(99, 120).join('\n'))}`)).toBeNull()
  expect(read('find| deposit of the tenant')).toEqual({ lookFor: 'deposit of the tenant' })
})

test('words are exchanged wherever they stand', () => {
  expect(after(shop, 'all| vat => tax\n2| price = 15')).toBe(changed.replaceAll('vat', 'tax'))
  expect(after(shop, 'Sure:\n\nall| apples => pears')).toBeNull()
  const renamed = readPartAnswer('all| Acme GmbH => Acme AG', lines, shown)
  // Exchanges aren't held to the shown lines, so all 900 change.
  expect(renamed).toHaveLength(900)
  // The quotes are taken off, and a digit beside the 5 prevents a match: 15, 50 and 105 stay.
  expect(readPartAnswer('all| "5" => "five"', lines, shown)).toEqual([
    { line: 5, kind: 'set', text: ['§ five The tenant pays 4 euros to Acme GmbH.'] },
    { line: 6, kind: 'set', text: ['§ 6 The tenant pays five euros to Acme GmbH.'] },
  ])
  // Chinese puts no blanks between words, so a match inside a run of characters counts.
  expect(readPartAnswer('all| 合同 => 协议', ['租赁合同于五月到期'], '')).toMatchObject([
    { text: ['租赁协议于五月到期'] },
  ])
})
