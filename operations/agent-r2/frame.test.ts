/*
 * Checks the shared helpers for copying, masking, trimming, bounding numbers and refusing, mostly
 * through one table whose rows call a helper and compare its result.
 */
import { expect, test } from 'vitest'
import {
  clean,
  copy,
  failing,
  longestText,
  modelId,
  redact,
  refuse,
  safeId,
  wholeNumber,
} from '#operations/agent-r2/frame'

/**
 * `JSON.parse` makes `__proto__` an ordinary own key; in an object literal it would set the
 * prototype and the copy would have nothing to drop.
 */
const odd = JSON.parse('{"__proto__": {"a": 1}, "apiKey": null, "token": 7, "text": "a Bearer abcd1234efgh5678== b"}')
class Held {
  apiKey = 'k'
  isSecret = true
}
const noMessage = 'The operation could not be completed.'

// Each row holds a function, so the work runs inside its own test and a throw fails that row
// alone. Trimming before cutting turns '  ab c' into 'ab c' and then 'ab ', whose last blank
// stays. With bounds 1 and 10, '7.9' is floored to 7, 0 rises to 1, 99 falls to 10, and `null` and
// 'x' take the default 5.
test.each<[what: string, got: () => unknown, wanted: unknown]>([
  ['a copy drops what could change a prototype', () => Object.keys(copy(odd)), ['apiKey', 'token', 'text']],
  [
    'masking drops nothing',
    () => JSON.stringify(redact(odd)),
    '{"__proto__":{"a":1},"apiKey":"[redacted]","token":7,"text":"a [redacted] b"}',
  ],
  ['an error keeps its message', () => redact(new TypeError('no')), { name: 'TypeError', message: 'no' }],
  [
    'an instance holds secrets too',
    () => redact({ held: new Held() }),
    { held: { apiKey: '[redacted]', isSecret: true } },
  ],
  ['a long list stays whole', () => copy(Array(6000).fill(1)).length, 6000],
  ['text is trimmed before it is cut', () => clean('  ab c', 3), 'ab'.padEnd(3)],
  ['no text is longer', () => clean('a'.repeat(longestText + 1)).length, longestText],
  ['a long id is cut', () => safeId('a'.repeat(200), 'job').length, 180],
  ['a model has any name without blanks', () => [modelId('a/b:c@1'), modelId('a b')], ['a/b:c@1', '']],
  [
    'whole numbers stay between their bounds',
    () => ['7.9', 0, 99, null, 'x'].map((value) => wholeNumber(value, 5, 1, 10)),
    [7, 1, 10, 5, 5],
  ],
  [
    'a refusal always says something',
    () => refuse('a', ''),
    { ok: false, code: 'a', message: noMessage, details: null },
  ],
  ['but never for long', () => failing('a')(new Error('b'.repeat(600))).message.length, 500],
])('%s', (_, got, wanted) => {
  expect(got()).toEqual(wanted)
})

test.each(['.a', '-a', 'a b', '', null])('%j is no id', (value) => {
  expect(() => safeId(value, 'tool name')).toThrow('A valid tool name is required.')
})
