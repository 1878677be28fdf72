/*
 * Checks that materializeJson copies only what JSON text can carry, and that validateSchema lists
 * what does not fit a schema. Fixed tables pin the exact paths and wording, while generated values
 * test the rules that must hold for every input. Both functions have to report trouble as
 * violations and not throw, even when the value is too deep to walk or fails on being read.
 */
import { anything, assert, jsonValue, property } from 'fast-check'
import { expect, test } from 'vitest'
import { materializeJson, type Schema, validateSchema } from '#operations/rules/json'

/**
 * Stands twice in one record below, which is repetition and not a cycle.
 */
const shared = { name: 'one' }
const looped: Record<string, unknown> = { a: 1 }
// The walk meets the record again while still inside it, so the cycle is reported at "$.self" and
// not at the root.
looped.self = looped
class Special {}
/**
 * Array.isArray accepts its instances, so only the check of the prototype tells them from plain
 * lists.
 */
class SpecialList extends Array {}

test.each([
  ['a non-finite number', { a: Number.NaN }, ['$.a: non-finite number']],
  ['negative zero', { b: [-0] }, ['$.b[0]: -0 is not lossless JSON']],
  ['a cycle', looped, ['$.self: cycle']],
  [
    'a hole',
    Object.assign([], { 0: 1, 2: Number.POSITIVE_INFINITY }),
    ['$[1]: sparse array hole', '$[2]: non-finite number'],
  ],
  ['absent values', { a: undefined, b: [undefined] }, ['$.a: undefined value', '$.b[0]: undefined has no JSON form']],
  [
    'what has no JSON form',
    [() => 1, Symbol('s'), 1n],
    ['$[0]: function has no JSON form', '$[1]: symbol has no JSON form', '$[2]: bigint has no JSON form'],
  ],
  [
    'other kinds of objects',
    { at: new Date(0), map: new Map(), own: new Special(), list: new SpecialList() },
    ['$.at: exotic prototype', '$.map: exotic prototype', '$.own: exotic prototype', '$.list: exotic array prototype'],
  ],
  ['nothing at all', undefined, ['$: undefined has no JSON form']],
])('%s would be lost', (_, value, violations) => {
  // The walk goes on after a refusal: the list with a hole at 1 also reports the Infinity at 2.
  // One violation is enough to withhold the copy.
  expect(materializeJson(value)).toEqual({ ok: false, violations })
})

test('a record without a kind and one that stands twice are copied', () => {
  // A null prototype is accepted like that of a plain object; the prototype of a class is not.
  const value = Object.assign(Object.create(null), { first: shared, second: shared })
  const result = materializeJson(value) as { value: Record<string, unknown> }
  expect(result).toEqual({ ok: true, value: { first: { name: 'one' }, second: { name: 'one' } } })
  // The copy must share nothing with its source, or a later change to one would show in the other.
  expect(result.value.first).not.toBe(shared)
})

test('the key "__proto__" is a key like any other', () => {
  // JSON.parse makes "__proto__" an own key, which an object literal would take as the prototype.
  const text = '{"__proto__":{"admin":true},"constructor":1}'
  const result = materializeJson(JSON.parse(text)) as { value: unknown }
  // Compared as text because a key that had been set as the prototype would be missing from it.
  expect(JSON.stringify(result.value)).toBe(text)
})

test('JSON comes back as it was', () => {
  assert(
    property(jsonValue(), (value) => {
      // Goes through text first, which turns -0 into 0; the copy would refuse -0 itself.
      const text = JSON.stringify(value)
      expect(materializeJson(JSON.parse(text))).toEqual({ ok: true, value: JSON.parse(text) })
    }),
  )
})

/**
 * Adds kinds that JSON cannot carry to the generated values, so that both outcomes below are
 * reached.
 */
const wild = anything({
  withBigInt: true,
  withDate: true,
  withMap: true,
  withNullPrototype: true,
  withObjectString: true,
  withSparseArray: true,
  withTypedArray: true,
})

test('whatever the value, it never throws, and what it accepts survives as text', () => {
  assert(
    property(wild, (value) => {
      const result = materializeJson(value)
      // Writes the original value, not the copy, to show that nothing was lost when it was
      // accepted.
      if (result.ok) expect(JSON.parse(JSON.stringify(value))).toEqual(result.value)
      else expect(result.violations).not.toHaveLength(0)
    }),
  )
})

test('a value nested a million deep and a member that throws are reported', () => {
  let deep: unknown = 1
  // Built in a loop from the inside out, so only the functions under test have to go down through
  // the levels.
  for (let depth = 0; depth < 1e6; depth += 1) deep = [deep]
  const trap = {
    get a() {
      throw new Error('no')
    },
  }
  // The recursive copy runs out of stack, and the error is caught at the top, which is why the
  // path is the root.
  expect(materializeJson(deep)).toMatchObject({ ok: false, violations: [expect.stringMatching(/^\$: unreadable/)] })
  // The getter throws while the members are being listed, before there is a path for "a".
  expect(materializeJson(trap)).toEqual({ ok: false, violations: ['$: unreadable (no)'] })
  const endless: Schema = { items: {} }
  // A schema that is its own items goes as deep as the value does, so validation reaches the same
  // limit.
  endless.items = endless
  expect(validateSchema(deep, endless).ok).toBe(false)
})

/**
 * Shared by the rows in which each member has to be declared.
 */
const closed = { type: 'object', additionalProperties: false }

test.each<[string, unknown, unknown, string[]]>([
  ['an extra member', { a: 1, b: 2 }, { ...closed, properties: { a: {} } }, ['$.b: additional property not allowed']],
  [
    'an inherited name',
    { constructor: 1 },
    { ...closed, properties: {} },
    ['$.constructor: additional property not allowed'],
  ],
  ['an undeclared rest', { a: 1 }, { type: 'object' }, ['$: object schema must declare additionalProperties']],
  [
    'a missing member',
    { b: undefined },
    { required: ['a', 'b', 'toString'] },
    ['$.a', '$.b', '$.toString'].map((path) => `${path}: required property missing`),
  ],
  [
    'two branches that fit',
    'a',
    { oneOf: [{}, { type: 'string' }, false] },
    ['$: must match exactly one of 3 branches (matched 2)'],
  ],
  ['one branch that fits', 'a', { type: 'number', oneOf: [{ type: 'string' }, { type: 'null' }] }, []],
  ['another order', { y: 1, x: 2 }, { const: { x: 2, y: 1 } }, ['$: must equal {"x":2,"y":1}']],
  ['a value outside the list', 3, { enum: [1, '3'] }, ['$: not one of [1,"3"]']],
  ['a whole number', 3, { type: 'integer' }, ['$: expected integer, got number']],
  ['null', null, { type: 'object', additionalProperties: true }, ['$: expected object, got null']],
  ['no schema', 1, null, ['$: schema is not an object']],
  [
    'everything that is wrong',
    { list: [1, 'a', null], more: { deep: 'no' } },
    {
      properties: { list: { items: { type: 'number' } } },
      additionalProperties: { additionalProperties: { type: 'null' } },
    },
    [
      '$.list[1]: expected number, got string',
      '$.list[2]: expected number, got null',
      '$.more.deep: expected null, got string',
    ],
  ],
])('a schema finds %s', (_, value, schema, violations) => {
  // The lists must match in order as well. Of the three branches, {} and the string type fit "a",
  // while false is no schema and fits nothing, hence "matched 2". A oneOf also settles the matter
  // before type is read, so "a" passes beside the type "number".
  expect(validateSchema(value, schema as Schema)).toEqual({ ok: violations.length === 0, violations })
})
