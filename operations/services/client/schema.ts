/*
 * Walks a value and its schema side by side and yields an issue for each mismatch. The generators
 * call each other for items and members, passing on the path and a growing depth. Since they are
 * lazy, the caller's limit on issues also ends the walk itself. A broken schema is reported as an
 * issue too, not thrown.
 */
import { isRecord } from '#core/readers'

export interface Issue {
  /** From the root on: "$.people[2].name". */
  path: string
  message: string
}

const mostIssues = 50
/**
 * Bounds the recursion, so that a schema that contains itself comes to an end.
 */
const deepest = 32

/** Checks data against the common part of JSON Schema. The shared rules have a stricter one with other words. */
export function validateSchema(value: unknown, schema: unknown): { valid: boolean; issues: Issue[] } {
  const issues: Issue[] = []
  for (const issue of issuesOf(value, schema, '$', 0)) {
    issues.push(issue)
    if (issues.length === mostIssues) break
  }
  return { valid: issues.length === 0, issues }
}

/**
 * NaN and the infinities are no numbers here, and 2.0 counts as an integer.
 */
const kinds: Readonly<Record<string, (value: unknown) => boolean>> = {
  null: (value) => value === null,
  array: Array.isArray,
  object: isRecord,
  integer: Number.isInteger,
  number: Number.isFinite,
  string: (value) => typeof value === 'string',
  boolean: (value) => typeof value === 'boolean',
}

function* issuesOf(value: unknown, schema: unknown, path: string, depth: number): Generator<Issue> {
  if (!isRecord(schema) || depth > deepest) {
    yield { path, message: 'Unsupported or excessively deep schema.' }
    return
  }
  const types = [schema.type ?? []].flat().map(String)
  // One fitting type is enough. A name missing from the table fits every value, so an unknown type
  // is not held against the data.
  if (types.length > 0 && !types.some((type) => !Object.hasOwn(kinds, type) || kinds[type]!(value))) {
    yield { path, message: `Expected ${types.join(' or ')}.` }
    // The other rules would only repeat that the value is of the wrong kind.
    return
  }
  if (Object.hasOwn(schema, 'const') && value !== schema.const) {
    yield { path, message: 'Value does not match const.' }
  }
  if (Array.isArray(schema.enum) && !schema.enum.includes(value)) yield { path, message: 'Value is not in enum.' }
  for (const message of outOfBounds(value, schema)) yield { path, message }
  if (Array.isArray(value) && schema.items !== undefined) {
    for (const [index, item] of value.entries()) yield* issuesOf(item, schema.items, `${path}[${index}]`, depth + 1)
  }
  if (isRecord(value)) yield* memberIssues(value, schema, path, depth + 1)
}

/**
 * Bounds apply only to their own kind of value: minLength says nothing about a number. Both ends
 * are included, so a text of 3 characters meets a minLength of 3.
 */
function* outOfBounds(value: unknown, schema: Record<string, unknown>): Generator<string> {
  if (typeof value === 'string') {
    if (value.length < limit(schema.minLength, 0)) yield 'String is too short.'
    if (value.length > limit(schema.maxLength)) yield 'String is too long.'
    if (typeof schema.pattern === 'string') yield* patternIssues(value, schema.pattern)
  }
  if (typeof value === 'number' && Number.isFinite(value)) {
    if (value < limit(schema.minimum, -Infinity)) yield 'Number is below minimum.'
    if (value > limit(schema.maximum)) yield 'Number is above maximum.'
  }
  if (Array.isArray(value)) {
    if (value.length < limit(schema.minItems, 0)) yield 'Array has too few items.'
    if (value.length > limit(schema.maxItems)) yield 'Array has too many items.'
  }
}

/**
 * A bound that is absent or not a number gives way to one that no value can break.
 */
function limit(value: unknown, otherwise = Infinity): number {
  return typeof value === 'number' ? value : otherwise
}

function* patternIssues(value: string, pattern: string): Generator<string> {
  try {
    // The pattern may match anywhere unless it has anchors: "b" fits "ab", "^b" doesn't.
    if (!new RegExp(pattern).test(value)) yield 'String does not match pattern.'
  } catch {
    // An invalid pattern makes the constructor throw, which is told as an issue so that the check
    // goes on.
    yield 'Schema pattern is invalid.'
  }
}

/**
 * The depth that comes in is already that of the members. For { a: 1, b: 0 } with a required "c",
 * a known "a" and no others allowed, it yields "$.c" as missing and then "$.b" as additional.
 */
function* memberIssues(
  value: Record<string, unknown>,
  schema: Record<string, unknown>,
  path: string,
  depth: number,
): Generator<Issue> {
  const { required, additionalProperties: others } = schema
  const properties = isRecord(schema.properties) ? schema.properties : {}
  for (const name of Array.isArray(required) ? required : []) {
    if (!Object.hasOwn(value, name)) yield { path: `${path}.${name}`, message: 'Required field is missing.' }
  }
  for (const [name, member] of Object.entries(properties)) {
    // An absent member is passed over here; only the required list can complain about it.
    if (Object.hasOwn(value, name)) yield* issuesOf(value[name], member, `${path}.${name}`, depth)
  }
  // When additionalProperties is absent or true, further fields are free. False forbids them, and
  // a schema is applied to each.
  if (others !== false && !isRecord(others)) return
  for (const name of Object.keys(value)) {
    if (Object.hasOwn(properties, name)) continue
    if (others) yield* issuesOf(value[name], others, `${path}.${name}`, depth)
    else yield { path: `${path}.${name}`, message: 'Additional field is not allowed.' }
  }
}
