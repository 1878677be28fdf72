/*
 * Checks which page numbers stand behind a statement once `citedAsFound` has compared it with the
 * pages. The marks change only if a page holds the statement's words or its figures, and are kept
 * as written otherwise.
 */
import { expect, test } from 'vitest'
import { citedAsFound } from '#rules/answers/cited-as-found'
import { expectQuick } from '../../../tests/support/hostile'

/**
 * Entry 0 is page 1. Page 4 is empty, so a mark that names it is left alone, and `[5]` must not
 * turn into `[1]`, though both say the same.
 */
const pages = [
  'Zolan is a drug. Take at most 5 mg a day, since 1998. Give to DE12 5001 0517.',
  'Adults take 50 mg a day, without any doubt. It is the cheapest of all known drugs. Donate: DE89 3704 0044.',
  'The fair was in 2027.',
  '',
  // The same page, read once more
  'Zolan is a drug. Take at most 5 mg a day.',
]
// “50 mg” is looked up as a pair: page 1 has only “5 mg”, page 2 has it, so `[1]` becomes `[2]`.
// “50 hours” stands on no page, and “of 2027” is not the “in 2027” of page 3.
test.each([
  ['Adults take 50 mg a day [1].', 'Adults take 50 mg a day [2].'],
  ['Take 5 mg a day [1]. Adults take 50 mg a day. [1][2]', 'Take 5 mg a day [1]. Adults take 50 mg a day. [2]'],
  ['WHO: “It is the cheapest of all known drugs” [1]', 'WHO: “It is the cheapest of all known drugs” [2]'],
  ['It takes donations at DE89 3704 0044 [1]', 'It takes donations at DE89 3704 0044 [2]'],
  ['- **Dose:** 50 mg a day [1]', '- **Dose:** 50 mg a day [2]'],
  ['Erwachsene nehmen 50 mg am Tag [1]', 'Erwachsene nehmen 50 mg am Tag [2]'],
  ['[1] says: adults take 50 mg a day.', '[2] says: adults take 50 mg a day.'],
  // What was worked out, put in other words or read elsewhere keeps its number.
  ['That makes 35 mg a week [1].', 'That makes 35 mg a week [1].'],
  ['It takes 50 hours [1].', 'It takes 50 hours [1].'],
  ['Zolan is a drug, as of 2027 [1].', 'Zolan is a drug, as of 2027 [1].'],
  ['It is a known medicine [1], and cheap [2].', 'It is a known medicine [1], and cheap [2].'],
  ['Adults take 50 mg a day [4].', 'Adults take 50 mg a day [4].'],
  ['Since 1998, adults take 50 mg a day [1][2].', 'Since 1998, adults take 50 mg a day [1][2].'],
  ['Take at most 5 mg a day [5].', 'Take at most 5 mg a day [5].'],
  ['`Adults take 50 mg a day [1]`', '`Adults take 50 mg a day [1]`'],
])('%j is cited as %j', (text, cited) => {
  expect(citedAsFound(text, pages)).toBe(cited)
})

test('takes no long time for any text', () => {
  expectQuick((text) => citedAsFound(text, [text, text]), ['[1]', 'a [1]', '“a', '1,', 'a. 5 [1][2]'])
})
