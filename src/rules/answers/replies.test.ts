/*
 * Checks how a model's replies and failures are taken in: JSON is dug out of prose, tool calls are
 * joined from streamed pieces, errors are sorted into kinds and cut to a line, and rests and time
 * limits are looked up. Lists of inputs stand beside the expected results. Generated records and
 * replies of about a million characters cover what single examples can't.
 */
import { assert, json, property, string } from 'fast-check'
import { expect, test } from 'vitest'
import {
  accumulateToolCallFragments,
  callTimeoutMs,
  classifyError,
  cooldownPolicy,
  MIN_TIMEOUT_MS,
  parseModelJson,
  probeMessage,
  terseError,
} from '#rules/answers/replies'
import { expectLittleWork } from '../../../tests/support/hostile'

const nested = (depth: number, inside = '') => '['.repeat(depth) + inside + ']'.repeat(depth)

// Text inside think tags is passed over, a fenced block wins over JSON that stands before it, and
// of two bare values the first is taken. A lone 17 gives null, though it is valid JSON.
test.each([
  ['<think>{"a":0}</think> Here:\n```json\n{"a":1}\n```', { a: 1 }],
  ['<THINK>{"a":0}\n<think></Think>[1]', [1]],
  ['Take {"a":1} or {"a":2}.', { a: 1 }],
  ['{"a":2}\n```\n{"a":1}\n```', { a: 1 }],
  ['```\nno\n``` {"a":1}', { a: 1 }],
  ['```json\n{"a":1}', { a: 1 }],
  ['{a} [b] {"c":3}', { c: 3 }],
  ['{x: {"a":1}}', { a: 1 }],
  ['{"a":"}"}', { a: '}' }],
  ['{"a":"\\"}\\\\"} "', { a: '"}\\' }],
  ['an odd " quote {"a":1}', { a: 1 }],
  ['{"a":[1,{"b":"日本 🙂"}]}', { a: [1, { b: '日本 🙂' }] }],
  ['{"a":1', null],
  ['[1}', null],
  ['17', null],
  ['', null],
  [null, null],
])('in %j there is %j', (reply, value) => {
  expect(parseModelJson(reply as string)).toEqual(value)
})

test('of a value with more than 200 brackets the inner part is answered', () => {
  expect(JSON.stringify(parseModelJson(nested(200)))).toBe(nested(200))
  // Of 203 nested pairs the outer three are given up, and the 200 inside are answered.
  expect(JSON.stringify(parseModelJson(nested(203)))).toBe(nested(200))
})

test('any record is found in prose that has no brackets', () => {
  // Brackets in the prose could form a value of their own, and angle brackets or backticks a think
  // tag or a fence, so they are taken out.
  const prose = string({ unit: 'grapheme' }).map((text) => text.replace(/[[\]{}<>`]/g, ''))
  assert(
    property(prose, json(), prose, (before, value, after) => {
      // Wrapped in a record because the generated value may be a bare number, which would give
      // null by itself.
      const record = `{"value":${value}}`
      const found = parseModelJson(`${before}${record}${after}`)
      // A record with too many brackets is only answered in part.
      if ((record.match(/[{[]/g) ?? []).length <= 200) expect(found).toEqual(JSON.parse(record))
    }),
  )
})

test.each([
  ['thoughts without an end', '<think>'.repeat(150_000)],
  ['a fence without an end', `\`\`\`${' '.repeat(1e6)}`],
  ['open brackets', '{'.repeat(1e6)],
  ['brackets without JSON', `${'{'.repeat(199)}${'x'.repeat(1e6)}${'}'.repeat(199)}`],
  ['quotes and backslashes', '{"\\'.repeat(3e5)],
  ['pairs', '{a}'.repeat(3e5)],
])('a million characters of %s take no time', (_, reply) => {
  expectLittleWork(() => expect(parseModelJson(reply)).toBeNull())
})

test('the pieces of streamed tool calls find together', () => {
  // Pieces belong together by index: "sea" and "rch" make "search". Index 11 arrives first but is
  // answered last, so the order follows the index and not the arrival. Arguments that never become
  // valid JSON are kept as text under "value".
  const fragments = [
    { index: 11, id: 'c', name: 'read', arguments: '{"a":' },
    { index: 0, id: 'a', name: 'sea' },
    { index: 1, id: 'b', name: 'go', arguments: '{"q":"unfin' },
    { index: 0, name: 'rch', arguments: '{"q":"x"}' },
    { index: 11, arguments: '1}' },
  ]
  expect(accumulateToolCallFragments(fragments)).toEqual([
    { id: 'a', name: 'search', args: { q: 'x' } },
    { id: 'b', name: 'go', args: { value: '{"q":"unfin' } },
    { id: 'c', name: 'read', args: { a: 1 } },
  ])
})

test.each([
  [undefined, {}],
  ['5', { value: 5 }],
  ['null', { value: null }],
  ['call {"a":1}, then', { a: 1 }],
  ['[1]', [1]],
  ['} {', { value: '} {' }],
])('the arguments %j are %j', (text, args) => {
  expect(accumulateToolCallFragments([{ name: 'go', arguments: text }])).toEqual([{ id: 'call_0', name: 'go', args }])
})

// The message outranks the status: 429 alone means the quota, but with "API key not valid" it
// means the key.
test.each([
  [{ status: 429, message: 'API key not valid' }, 'key'],
  [{ status: 429, message: 'slow down' }, 'quota'],
  [{ status: 401 }, 'key'],
  [new Error('API key not valid'), 'key'],
  ['RESOURCE_EXHAUSTED', 'quota'],
  [{ status: 504 }, 'unavailable'],
  [{ status: 403 }, 'gone'],
  ['model x is not supported', 'gone'],
  [new TypeError('Failed to fetch'), 'network'],
  [{ status: 500, message: 'oops' }, 'other'],
  [null, 'other'],
])('%j is a failure of the kind "%s"', (error, cause) => {
  expect(classifyError(error)).toBe(cause)
})

test.each([
  ['{"error":{"message":"Bad model"}}', undefined, 'Bad model'],
  [{ message: '{"error":{"message":"Bad model"}}' }, 3, 'Bad'],
  ['{"error":"no"}', undefined, '{"error":"no"}'],
  ['x'.repeat(200), undefined, 'x'.repeat(160)],
  [undefined, undefined, ''],
])('%j in at most %s characters', (error, limit, line) => {
  expect(terseError(error, limit)).toBe(line)
})

// The rest of an unavailable model grows from 20 to 60 seconds and stays there, and a count of NaN
// is taken as zero. A bad key brings neither a rest nor a move.
test.each([
  ['unavailable', 0, true, 20_000],
  ['unavailable', 1, true, 40_000],
  ['unavailable', 2, true, 60_000],
  ['unavailable', 5, true, 60_000],
  ['unavailable', Number.NaN, true, 20_000],
  ['quota', 0, true, 60_000],
  ['key', 3, false, 0],
] as const)(
  'after "%s", %d times, the walk moves on: %s, and the model rests %i ms',
  (cause, times, movesLadder, restMs) => {
    expect(cooldownPolicy(cause, times)).toEqual({ movesLadder, restMs })
  },
)

// Plain objects inherit a "constructor", so a careless lookup by kind would find a function there
// instead of falling back to the general sentence.
test.each([
  ['key', 'The server refused the key.'],
  ['noModel', "No model called 'm1' at that address."],
  ['noServer', 'Nothing answered at that address — is the server running?'],
  ['constructor', 'The server did not answer.'],
])('a probe that fails with "%s" says what to do', (kind, message) => {
  expect(probeMessage(kind, 'm1')).toBe(message)
})

test('every kind of call has its own time', () => {
  expect(['doc', 'image', 'code', 'code-reasoning', 'constructor'].map(callTimeoutMs)).toEqual([
    90_000,
    90_000,
    60_000,
    180_000,
    MIN_TIMEOUT_MS,
  ])
})
