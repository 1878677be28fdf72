/*
 * Checks which passages of a long text are picked for a question when only so many characters may
 * come back. Each test builds its own text, mostly dull filler with a known answer at a known
 * place, and shares no state with the others. `pages` makes that filler, and `heads` reads the
 * places back out of the result, so a test can tell what was taken and in which order.
 */
import { expect, test } from 'vitest'
import { filePassagesForQuestion20, retrieveFilePassages20 } from '#files/passages'
import { expectLittleWork } from '../../tests/support/hostile'

/** Pages of dull text, of which one says something. */
function pages(count: number, special: Record<number, string> = {}, length = 1900): string {
  return Array.from({ length: count }, (_, place) => {
    // Pages count from 1, so the key 150 in `special` lands on "[Page 150]".
    const said = special[place + 1] ?? ''
    return `[Page ${place + 1}]\n${said}${' dull'.repeat(length / 5)}`
  }).join('\n')
}

const heads = (text: string) => [...text.matchAll(/^\[Passage — (.+)\]$/gm)].map(([, place]) => place)

test('a text that fits comes whole, one that is a letter longer in passages', () => {
  const text = 'a'.repeat(60_000)
  expect(retrieveFilePassages20(text, 'x')).toMatchObject({ passages: text, full: true, chunks: 1, selected: 1 })
  // With no limit given, 60,000 characters are the most that come back whole.
  expect(retrieveFilePassages20(`${text}a`, 'x')).toMatchObject({ totalChars: 60_001, full: false, chunks: 38 })
  expect(retrieveFilePassages20('', 'x')).toMatchObject({ passages: '', chunks: 0, selected: 0, full: false })
})

test.each([
  ['a word', 'When does the lease end?', 'The lease ends in May.'],
  ['Chinese without blanks', '合同什么时候到期？', '租赁合同于五月到期。'],
  ['Japanese', '契約はいつ終わりますか', '契約は五月に終了します。'],
  ['Russian, in capitals', 'ДОГОВОР аренды?', 'договор до мая'],
])('finds what the question is about by %s', (_, question, answer) => {
  const found = filePassagesForQuestion20(pages(200, { 150: answer }), question, 4000)
  expect(found).toContain(answer)
  // The limit covers the headings of the passages too, not just their words.
  expect(found.length).toBeLessThanOrEqual(4000)
})

test.each([
  ['What is on page 7?', '[Page 7]'],
  ['Was steht auf Seite 70?', '[Page 70]'],
  ['第 9 页写了什么', '[Page 9]'],
])('"%s" gets that page first', (question, place) => {
  // A page has some 1,900 characters, so a limit of 2,000 leaves room for one passage: the page
  // asked for must win outright.
  const found = heads(retrieveFilePassages20(pages(100), question, 2000).passages)
  expect(found).toEqual([place])
})

test('a slide that is shorter than a passage is found too', () => {
  const slides = Array.from({ length: 2000 }, (_, place) => `[Slide ${place + 1}]\nWords of ${place + 1}`).join('\n')
  expect(filePassagesForQuestion20(slides, 'What does slide 777 say?', 6000)).toContain('[Slide 777]\nWords of 777')
})

test('a broad wish gets something from all over the text, in its order', () => {
  const places = heads(retrieveFilePassages20(pages(80), 'Sum it up', 20_000).passages).map((head) =>
    Number(head?.match(/\d+/)?.[0]),
  )
  expect(places.length).toBeGreaterThan(7)
  // Sorts a copy, since `sort` works in place and would otherwise compare the list with itself.
  expect(places).toEqual([...places].sort((one, other) => one - other))
  expect(places.at(-1)).toBeGreaterThan(70)
})

test('how a document begins comes along, also where other pages hold more words of the question', () => {
  const other = 'What is this document about? '.repeat(5)
  // Pages 5 to 94 repeat the question five times each, while page 1 shares no word with it and
  // can't win by its words.
  const special = Object.fromEntries(Array.from({ length: 90 }, (_, place) => [place + 5, other]))
  const text = pages(100, { ...special, 1: 'Yearly report of Villeneuve' })
  expect(filePassagesForQuestion20(text, 'What is this document about?', 12_000)).toContain('Villeneuve')
})

test('lines are counted where the text has no marks', () => {
  const text = Array.from({ length: 5000 }, (_, line) => `line number ${line + 1}`).join('\n')
  const { passages } = retrieveFilePassages20(text, 'zebra', 8000)
  const [first = ''] = heads(passages)
  const number = Number(first.replace('Line ', ''))
  expect(passages.split('\n')[1]).toMatch(new RegExp(`${number}$`))
})

test('no emoji is cut in half', () => {
  // Each emoji takes two UTF-16 units. The single "a" shifts them all to odd offsets, so a cut at
  // any even offset would split one.
  const { passages } = retrieveFilePassages20(`a${'😀'.repeat(50_000)}`, 'x', 10_000)
  // With the `u` flag, whole pairs count as one character, so this matches only a half left alone.
  expect(passages).not.toMatch(/\p{Surrogate}/u)
})

test('the first passage is taken even when it alone is too long', () => {
  expect(retrieveFilePassages20('word '.repeat(1000), 'word', 100).selected).toBe(1)
})

test.each([
  [
    'a large text',
    pages(10_000, { 9000: 'The lease ends in May.' }, 2000),
    'When does the lease end for the tenant of the house?',
  ],
  ['a pasted page as question', pages(10_000, {}, 2000), Array.from({ length: 8000 }, (_, n) => `word${n}`).join(' ')],
  ['marks that never end', '[Section: '.repeat(2_000_000), 'lease'],
])('%s takes no time that anybody would notice', (_, text, question) => {
  expectLittleWork(() => retrieveFilePassages20(text, question))
})

test('a passage from the middle of a table says what its columns are', () => {
  const rows = Array.from({ length: 9000 }, (_, place) => `| ${place} | Name ${place} | 5 |`)
  const text = `## CSV: people.csv\n| No | Who | Points |\n${rows.join('\n')}`
  const { passages } = retrieveFilePassages20(text, 'How many points has Name 7777?', 5000)
  // The row of column names must follow the heading directly, though row 7777 stands far below it.
  // `[^[]*` can't cross the next heading, so both are found in the same passage.
  expect(passages).toMatch(/^\[Passage — Line \d+\]\n\| No \| Who \| Points \|\n[^[]*\| Name 7777 \| 5/m)
  expect(passages.length).toBeLessThanOrEqual(5000)
})

test('a passage of an archive names its file and its page', () => {
  const text = `[ZIP a.zip]\n[Project File: lease.pdf]\n${pages(60, { 50: 'signed by Okafor' })}\n\n[Project File: b.txt]\nEnd`
  const { passages } = retrieveFilePassages20(text, 'Who has signed?', 9000)
  expect(passages).toMatch(/\[Passage — \[Project File: lease.pdf\] \[Page \d+\]\]/)
})
