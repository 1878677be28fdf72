/*
 * Covers what is done to tools, server addresses and old turns before a request. Most tests are
 * tables of input and expected output, fed by small builders that make tools and turns of a chosen
 * length, because the budgets count characters. The order of results matters throughout: what is
 * kept must stand where it stood in the input.
 */
import { expect, test } from 'vitest'
import type { Turn } from '#operations/rules/context-fit'
import { budgetTools, normaliseSchemaTypes, normalizeEndpoint, stripMeta, trimContext } from '#operations/rules/tools'

test('our own notes do not go out with a tool', () => {
  const tool = { name: 'read', tier: 'extra', brief: 'b', _meta: 1, parameters: {} }
  expect(stripMeta([tool])).toEqual([{ name: 'read', parameters: {} }])
  // The caller's tool keeps its notes, since stripping makes a copy.
  expect(tool.tier).toBe('extra')
  expect(stripMeta(null)).toEqual([])
})

/** Its JSON text has as many characters as asked for. */
const tool = (name: string, size: number, tier = 'core') => {
  // Measured while the text is empty, so that each x adds just one character. Tool a has 36
  // characters bare and gets 64 more. A size below the bare length would make repeat throw.
  const bare = { name, tier, text: '' }
  return { ...bare, text: 'x'.repeat(size - JSON.stringify(bare).length) }
}
const [a, b, c, extra] = [tool('a', 100), tool('b', 300), tool('c', 100), tool('e', 100, 'extra')]

// With 250 characters to spend, b at 300 is passed over and a and c still get in. In the case with
// room for an extra tool, a and c are counted first, and the extra one brings the sum to exactly
// 300, which is allowed.
test.each([
  ['a count', [a, b, c], 2, undefined, [a, b], 400],
  ['a size that one tool exceeds', [b, a, c], null, 250, [a, c], 200],
  ['room for core tools alone', [extra, a, c], 2, 1000, [a, c], 200],
  ['room for an extra tool', [extra, a, null, c], 3, 300, [extra, a, c], 300],
  ['no limit', [a, b], undefined, undefined, [a, b], 400],
  ['no tools', undefined, 1, 1, [], 0],
])('with %s the right tools stay, in their order', (_, tools, most, mostChars, kept, chars) => {
  expect(budgetTools(tools, most, mostChars)).toEqual({ tools: kept, chars })
})

// Only a string directly under a type key is lowercased. The property that is itself called type
// holds an object, so it is walked into, while a list of types stays in capitals. The inner object
// without properties gets an empty set.
test.each([
  [
    { type: 'OBJECT', properties: { type: { type: 'STRING' }, list: { type: 'ARRAY', items: { type: 'OBJECT' } } } },
    {
      type: 'object',
      properties: { type: { type: 'string' }, list: { type: 'array', items: { type: 'object', properties: {} } } },
    },
  ],
  [{ type: ['STRING', 'NULL'] }, { type: ['STRING', 'NULL'] }],
  ['STRING', 'STRING'],
  [null, null],
])('the types of %j', (schema, plain) => {
  expect(normaliseSchemaTypes(schema)).toEqual(plain)
})

// The name localhost is replaced only when it is the whole host and was typed without a scheme. An
// existing path such as /api is kept and gets no /v1. Text that makes no URL comes back trimmed,
// less its last slash.
test.each([
  [' localhost:8080 ', 'http://127.0.0.1:8080/v1'],
  ['LOCALHOST', 'http://127.0.0.1/v1'],
  ['localhost.example', 'http://localhost.example/v1'],
  ['http://localhost:8080/', 'http://localhost:8080/v1'],
  ['https://models.example/api/', 'https://models.example/api'],
  ['192.0.2.1:8080/v2', 'http://192.0.2.1:8080/v2'],
  ['not an address/', 'not an address'],
  ['', ''],
])('the endpoint "%s" is "%s"', (typed, endpoint) => {
  expect(normalizeEndpoint(typed)).toBe(endpoint)
})

const result = (length: number): Turn => ({ role: 'tool', content: 'r'.repeat(length), tool_call_id: 'c' })
const marked = {
  ...result(500),
  content: `${'r'.repeat(500)}[shortened to save space — your notes hold what mattered]`,
}
const answer = (length: number): Turn => ({ role: 'assistant', content: 'a'.repeat(length) })

// Shortening stops as soon as the total fits. In the second case the first result falls from 2000
// characters to 557, and the 1443 saved are enough to leave the next one whole.
test.each([
  ['under the cap', [result(600), answer(1)], 1000, 0, [result(600), answer(1)]],
  ['oldest first, until it fits', [result(2000), result(2000), answer(1)], 3000, 0, [marked, result(2000), answer(1)]],
  [
    'no answers and no short results',
    [answer(900), result(500), result(600)],
    900,
    0,
    [answer(900), result(500), marked],
  ],
  ['none of the newest', [result(600), result(600), result(600)], 100, 2, [marked, result(600), result(600)]],
])('old tool results are shortened: %s', (_, turns, most, newest, trimmed) => {
  expect(trimContext(turns, most, newest)).toEqual(trimmed)
})

test('of a very long result head and tail stay, and the eight newest turns are whole', () => {
  const turns = Array.from({ length: 10 }, () => result(100_000))
  // Ten turns less the default of eight newest leaves two that may be shortened.
  const lengths = trimContext(turns).map(({ content }) => (content as string).length < 6000)
  expect(lengths).toEqual([true, true, ...Array(8).fill(false)])
})
