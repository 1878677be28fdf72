/*
 * Checks the search from end to end: splitting text into words, matching a query against it,
 * choosing which messages are searched, and cutting an excerpt around the hit. Matching and
 * excerpts read the query through the same `searchWords`, but one walks through the text and the
 * other uses a pattern, so the cases cover both ways.
 */
import { expect, test } from 'vitest'
import {
  excerpt103,
  holdsWords,
  isSearchable103,
  messageText103,
  searchForm,
  searchWords,
  wordsOf103,
} from '#rules/language/words'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * The text needs `searchForm` here, whereas `searchWords` applies it to the query itself. Without
 * it, capitals in the text would never match.
 */
const holds = (text: string | undefined, query: string) => holdsWords(searchForm(text ?? ''), searchWords(query))

test.each([
  ["Don't co-op snake_case", ['don', 't', 'co', 'op', 'snake', 'case']],
  ['Ünder 日本語 42, ünder', ['ünder', '日本語', '42', 'ünder']],
  ['पानी का बिल', ['पानी', 'का', 'बिल']],
  ['—', []],
  [null, []],
])('the words of "%s"', (text, words) => {
  expect(wordsOf103(text)).toEqual(words)
})

// Only the last word of a query may be unfinished: "days lisb" finds "days in Lisbon", but in
// "lisb days" the first word has to be whole. Order and repetition don't count, so "Cat SAT cat"
// is found in "the sat cat". A query without words finds nothing.
test.each([
  ['concatenated education', 'cat', false],
  ['Three days in Lisbon', 'lisb', true],
  ['Three days in Lisbon', 'days lisb', true],
  ['Three days in Lisbon', 'lisb days', false],
  ['我喜欢北京的秋天', '北京', true],
  ['我喜欢北京的秋天', '南京', false],
  ['我的iPhone手机', 'iphone', true],
  ['東京でコーヒーを飲む', 'コーヒー 東京', true],
  ['ฉันชอบกรุงเทพมาก', 'กรุงเทพ', true],
  ['हिन्दी सीखो', 'हिन्दी', true],
  ['हद से हद न', 'हिन्दी', false],
  ['A cat sat', 'cat', true],
  ['the sat cat', 'Cat SAT cat', true],
  ['the cat', 'cat sat', false],
  ['café', 'cafe', false],
  ['İstanbul', 'İSTANBUL', true],
  ['İstanbul', 'stanbul', false],
  ['ΟΔΟΣ.Α', 'οδος', true],
  ['anything', '?!', false],
  [undefined, 'a', false],
])('"%s" searched for "%s": %s', (text, query, found) => {
  expect(holds(text, query)).toBe(found)
})

// Empty `content` beside a filled `text` is searchable, yet its text is empty: the first check
// takes either field, the second falls back to `text` only when `content` is null or undefined.
test.each([
  [{ role: 'user', content: 'hi' }, true, 'hi'],
  [{ role: 'assistant', text: 'old' }, true, 'old'],
  [{ role: 'user', content: '', text: 'old' }, true, ''],
  [{ role: 'user', content: 'hi', hidden71: true }, false, 'hi'],
  [{ role: 'system', content: 'hi' }, false, 'hi'],
  [{ role: 'user' }, false, ''],
  [null, false, ''],
])('%j can be searched: %s', (message, searchable, text) => {
  expect(isSearchable103(message)).toBe(searchable)
  expect(messageText103(message)).toBe(text)
})

const a = (count: number) => 'a'.repeat(count)

// In the first case the word is at 301, and the sign before it, at 300, is the anchor. The excerpt
// runs from 260 up to 380: 40 letters, " cat " and 75 letters. In the last case both cuts land
// inside an emoji, and the halves are dropped.
test.each([
  ['a hit far in', `${a(300)} cat ${a(195)}`, 'cat', `…${a(40)} cat ${a(75)}…`],
  ['a hit near the start', `${a(10)} cat ${a(485)}`, 'cat', `${a(10)} cat ${a(75)}…`],
  [
    'a word cut at its front',
    `sourdough starter${' '.repeat(3)}${'b'.repeat(30)} cat`,
    'cat',
    `…starter   ${'b'.repeat(30)} cat`,
  ],
  ['a hit inside a line without blanks', `${'我'.repeat(60)}北京`, '北京', `…${'我'.repeat(41)}北京`],
  ['the earliest of two', `dog ${a(50)} cat`, 'cat dog', `dog ${a(50)} cat`],
  ['none', a(500), 'cat', a(120)],
  ['no word in the query', a(500), '!', a(120)],
  ['a capital that has two small forms', `${a(300)} ΟΔΟΣ.Α`, 'οδος', `…${a(40)} ΟΔΟΣ.Α`],
  ['a table', '| Day | Cat |\n|:--|---|\n| Mo | 2 |', 'cat', 'Day · Cat\n\nMo · 2'],
  ['one inside a tag alone', '<b title="cat">bold</b> ```x```', 'cat', 'bold x'],
  [
    'emoji at both edges',
    `${'😀'.repeat(30)}! cat ${'😀'.repeat(60)}`,
    'cat',
    `…${'😀'.repeat(19)}! cat ${'😀'.repeat(37)}…`,
  ],
])('excerpt with %s', (_, text, query, excerpt) => {
  expect(excerpt103(text, query)).toBe(excerpt)
})

test('hostile text takes no time', () => {
  // The query holds all three kinds of search word: "a" and "é" must be whole, "字" may stand
  // anywhere, and "zebra" may be a beginning.
  expectQuick((text) => [holds(text, 'a é 字 zebra'), excerpt103(text, 'zebra')])
})

test('a word is whole beside letters that take two signs', () => {
  // "𐐨" takes two code units. Before the "a" its second half is met, after the "a" its first, and
  // either must be read as the full letter for "a" not to pass as a whole word.
  expect(['𐐨a c', 'a𐐨 c', '𐐨 a c'].map((text) => holds(text, 'a c'))).toEqual([false, false, true])
})
