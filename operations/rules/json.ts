import { messageOf, safely } from '#rules/text'

export type Materialised = { ok: true; value: unknown } | { ok: false; violations: string[] }

/** A plain copy of a value that survives as JSON text, or else every place where something of it would be lost. */
export function materializeJson(value: unknown): Materialised {
  const violations: string[] = []
  try {
    const copy = copyOf(value, '$', new Set(), violations)
    if (!violations.length) return { ok: true, value: copy }
  } catch (error) {
    violations.push(unreadable(error))
  }
  return { ok: false, violations }
}

/** For what is nested deeper than it could be written, and for members that throw when they are read. */
function unreadable(error: unknown): string {
  return `$: unreadable (${messageOf(error)})`
}

/** `around` holds the records and lists that the walk is inside of. What is refused is missing in the copy. */
function copyOf(value: unknown, path: string, around: Set<object>, violations: string[]): unknown {
  const refuse = (reason: string, place = path) => {
    violations.push(`${place}: ${reason}`)
  }
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value
  if (typeof value === 'number') {
    if (!Number.isFinite(value)) return refuse('non-finite number')
    return Object.is(value, -0) ? refuse('-0 is not lossless JSON') : value
  }
  if (typeof value !== 'object') return refuse(`${typeof value} has no JSON form`)
  if (around.has(value)) return refuse('cycle')

  const prototype = Object.getPrototypeOf(value)
  const isList = Array.isArray(value)
  if (isList && prototype !== Array.prototype) return refuse('exotic array prototype')
  if (!isList && prototype !== Object.prototype && prototype !== null) return refuse('exotic prototype')

  around.add(value)
  const copy = isList
    ? Array.from(value, (item, index) => {
        const place = `${path}[${index}]`
        return Object.hasOwn(value, index)
          ? copyOf(item, place, around, violations)
          : refuse('sparse array hole', place)
      })
    : // Not by assignment, which would take the key "__proto__" for something else.
      Object.fromEntries(
        Object.entries(value).map(([key, member]) => {
          const place = `${path}.${key}`
          return [
            key,
            member === undefined ? refuse('undefined value', place) : copyOf(member, place, around, violations),
          ]
        }),
      )
  around.delete(value)
  return copy
}

/** The keywords that are read. One with `type` "object" has to say what it thinks of additional properties. */
export interface Schema {
  type?: string
  const?: unknown
  enum?: readonly unknown[]
  oneOf?: readonly Schema[]
  properties?: Readonly<Record<string, Schema>>
  required?: readonly string[]
  additionalProperties?: boolean | Schema
  items?: Schema
}

export interface SchemaCheck {
  ok: boolean
  violations: string[]
}

/** Lists everything in a value that does not fit, not only the first thing. */
export function validateSchema(value: unknown, schema: Schema): SchemaCheck {
  const violations: string[] = []
  try {
    for (const violation of misfits(value, schema, '$')) violations.push(violation)
  } catch (error) {
    violations.push(unreadable(error))
  }
  return { ok: violations.length === 0, violations }
}

function* misfits(value: unknown, schema: Schema | undefined, path: string): Generator<string> {
  if (!schema || typeof schema !== 'object') {
    yield `${path}: schema is not an object`
    return
  }
  if (schema.const !== undefined && !sameJson(value, schema.const)) {
    yield `${path}: must equal ${JSON.stringify(schema.const)}`
    return
  }
  if (Array.isArray(schema.enum) && !schema.enum.some((allowed) => sameJson(value, allowed))) {
    yield `${path}: not one of ${JSON.stringify(schema.enum)}`
    return
  }
  if (Array.isArray(schema.oneOf)) {
    const matched = schema.oneOf.filter((branch) => validateSchema(value, branch).ok).length
    if (matched !== 1) yield `${path}: must match exactly one of ${schema.oneOf.length} branches (matched ${matched})`
    return
  }
  const type = typeOf(value)
  if (typeof schema.type === 'string' && schema.type !== type) {
    yield `${path}: expected ${schema.type}, got ${type}`
    return
  }
  if (Array.isArray(value) && schema.items) {
    for (const [index, item] of value.entries()) yield* misfits(item, schema.items, `${path}[${index}]`)
  }
  if (type === 'object') yield* memberMisfits(value as Record<string, unknown>, schema, path)
}

function* memberMisfits(record: Record<string, unknown>, schema: Schema, path: string): Generator<string> {
  const { type, required, properties = {}, additionalProperties: others } = schema
  if (type === 'object' && others === undefined) yield `${path}: object schema must declare additionalProperties`
  for (const name of Array.isArray(required) ? required : []) {
    if (!Object.hasOwn(record, name) || record[name] === undefined) yield `${path}.${name}: required property missing`
  }
  for (const [key, member] of Object.entries(record)) {
    const place = `${path}.${key}`
    if (Object.hasOwn(properties, key)) yield* misfits(member, properties[key], place)
    else if (others === false) yield `${place}: additional property not allowed`
    else if (others && typeof others === 'object') yield* misfits(member, others, place)
  }
}

function typeOf(value: unknown): string {
  if (value === null) return 'null'
  return Array.isArray(value) ? 'array' : typeof value
}

/** As texts, so that the order of members counts. What has no text equals nothing. */
function sameJson(value: unknown, other: unknown): boolean {
  return safely(() => JSON.stringify(value) === JSON.stringify(other), false)
}
