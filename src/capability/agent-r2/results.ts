/*
 * Checks a value against a schema written in a few JSON Schema words, and answers with a copy of
 * the value or with the faults found. One function judges a single value and passes records and
 * lists to two helpers, which call it again for each member or item. The path starts at $ and
 * grows on the way down, so each fault tells where it lies.
 */
import { copyR2 } from '#capability/agent-r2/frame'
import { isRecord, listOf, recordOf } from '#rules/record'
import { hideSecrets } from '#tools/guard/secrets'

export type StructuredOutput =
  | { ok: true; value: unknown }
  | { ok: false; code: 'structured_output_invalid'; message: string; details: { errors: string[] } }

/** Whether a result has the form that was asked for. What the schema doesn't name stays in the copy. */
export function validateStructuredOutputR2(value: unknown, schema: unknown): StructuredOutput {
  const errors = faults(value, schema, '$')
  if (errors.length === 0) return { ok: true, value: copyR2(value) }
  const message = 'The result did not match the required format.'
  // Fault texts carry names from the schema, so they are masked as well. Faults past the fiftieth
  // are dropped without a word.
  const details = { errors: errors.slice(0, 50).map((error) => hideSecrets(error)) }
  return { ok: false, code: 'structured_output_invalid', message, details }
}

type Rule = Record<string, unknown>

/**
 * Both ends are included, and a bound that is not a number sets no limit.
 */
const isWithin = (size: number, least: unknown, most: unknown): boolean =>
  !(typeof least === 'number' && size < least) && !(typeof most === 'number' && size > most)

/** What one value has to be, and how a fault is told. Records and lists are looked into further down. */
const kinds: Readonly<Record<string, readonly [fault: string, fits: (value: unknown, rule: Rule) => boolean]>> = {
  object: ['must be an object', isRecord],
  array: ['must be an array', Array.isArray],
  string: [
    'must be a valid string',
    (value, { minLength, maxLength }) => typeof value === 'string' && isWithin(value.length, minLength, maxLength),
  ],
  number: [
    'must be a valid number',
    (value, { minimum, maximum }) => Number.isFinite(value) && isWithin(value as number, minimum, maximum),
  ],
  integer: ['must be an integer', Number.isInteger],
  boolean: ['must be a boolean', (value) => typeof value === 'boolean'],
}

function faults(value: unknown, given: unknown, path: string): string[] {
  const rule = recordOf(given)
  const { type } = rule
  // The own-property test keeps inherited names such as "constructor" from being taken for a kind.
  // A missing or unknown type leaves both undefined, and the value passes this part.
  const [fault, fits] = (typeof type === 'string' && Object.hasOwn(kinds, type) && kinds[type]) || []
  const isOther = Boolean(fits && !fits(value, rule))
  // Stops here, or a text in place of a record would also be blamed for each required member.
  if (isOther && (type === 'object' || type === 'array')) return [`${path} ${fault}`]
  const found = isOther ? [`${path} ${fault}`] : []
  if (type === 'object') found.push(...faultsOfMembers(recordOf(value), rule, path))
  if (type === 'array') found.push(...faultsOfItems(listOf(value), rule, path))
  // This adds to a type fault: 3 against type string and enum ["a", "b"] gives two faults. Records
  // and lists never pass an enum, as includes would compare them by identity; null passes if it is
  // listed.
  if (Array.isArray(rule.enum) && ((typeof value === 'object' && value !== null) || !rule.enum.includes(value))) {
    found.push(`${path} is not an allowed value`)
  }
  return found
}

/**
 * Absent members are told first, and an absent optional one is skipped. For {a: 1} with b required
 * and a to be a string, that gives "$.b is required", then "$.a must be a valid string".
 */
function faultsOfMembers(value: Rule, { required, properties }: Rule, path: string): string[] {
  const absent = listOf(required).filter((name) => !Object.hasOwn(value, String(name)))
  const members = Object.entries(recordOf(properties)).filter(([name]) => Object.hasOwn(value, name))
  return [
    ...absent.map((name) => `${path}.${name} is required`),
    ...members.flatMap(([name, rule]) => faults(value[name], rule, `${path}.${name}`)),
  ]
}

/**
 * A list that is too long still has its items checked, so both sorts of fault can show up
 * together.
 */
function faultsOfItems(list: readonly unknown[], { maxItems, items }: Rule, path: string): string[] {
  const tooMany = typeof maxItems === 'number' && list.length > maxItems ? [`${path} has too many items`] : []
  return [...tooMany, ...(items ? list.flatMap((item, index) => faults(item, items, `${path}[${index}]`)) : [])]
}
