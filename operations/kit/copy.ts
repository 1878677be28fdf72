import { isPlainRecord } from '#rules/record'
import { safely } from '#rules/text'
import { isSecretName } from '#tools/guard/secrets'

/** Stands for a value that doesn't come along at all. */
export const leftOut = Symbol('left out')

/** What can be wrong with a value. A library that refuses has its sentence for each; the others cut. */
export type Fault = 'tooDeep' | 'tooManyItems' | 'tooManyFields' | 'notFinite' | 'notPlain' | 'unsafeName'

export interface CopyRules {
  /** The deepest level that is copied; the value itself is level 0. */
  levels: number
  /** Of a list. */
  items: number
  /** Of a record, in its own order. Those that are dropped count as well. */
  fields: number
  text: (text: string) => string
  /** Stands in the place of a secret. Without it, the field is left out whole. */
  secret?: string
  isSecret?: (name: string, value: unknown) => boolean
  /** What is copied field by field: whatever has fields, and only plain records in a library that refuses all else. */
  isData?: typeof isPlainRecord
  /** Stands in the place of what is too deep. */
  below?: unknown
  /** What becomes of a function, a date or an element. */
  other?: (value: unknown) => unknown
  number?: (value: number) => unknown
  /** Names that no record keeps. */
  unsafe?: readonly string[]
  refusals?: Readonly<Partial<Record<Fault, string>>>
}

export interface Copy {
  value: unknown
  /** Nothing was cut, dropped or masked. */
  isWhole: boolean
}

/** Its message is the sentence for whoever handed the value in. */
export class Refused extends Error {}

const unsafeNames = ['__proto__', 'prototype', 'constructor']

/** "hasPassword: false" says that there is none. */
const isSecretField = (name: string, value: unknown): boolean => isSecretName(name) && typeof value !== 'boolean'

/** A small value whose members are the same list again and again grows into millions. */
const mostValues = 1_000_000

/** Bounds for what is stored, run or sent to its end. */
export const endless = { levels: 100, items: Number.POSITIVE_INFINITY, fields: Number.POSITIVE_INFINITY }

/** Also an instance of a class, whose fields may hold secrets. A date, a file or an element is none. */
export function hasFields<T>(value: T): value is T & Record<string, unknown> {
  return safely(() => Object.prototype.toString.call(value), '') === '[object Object]'
}

/** Whether some text in it is longer than that. What can't be read to its end may be. */
export function holdsLongText(value: unknown, most: number): boolean {
  const seen = new Set<unknown>()
  const isLong = (node: unknown): boolean => {
    if (typeof node === 'string') return node.length > most
    if (typeof node !== 'object' || node === null || seen.has(node)) return false
    seen.add(node)
    return Object.values(node).some(isLong)
  }
  return safely(() => isLong(value), true)
}

/** How one library takes in what it is given. The value itself is never changed. */
export function copier(rules: CopyRules): (value: unknown) => Copy {
  const {
    isSecret = isSecretField,
    // What a program hands over is often an instance of its own classes.
    isData = rules.refusals?.notPlain ? isPlainRecord : hasFields,
    unsafe = unsafeNames,
    below = null,
    other = () => null,
  } = rules
  return (given) => {
    let isWhole = true
    let left = mostValues
    const above = new Set<unknown>()
    const refuse = (fault: Fault): void => {
      isWhole = false
      const sentence = rules.refusals?.[fault]
      if (sentence) throw new Refused(sentence)
    }
    const lose = (value: unknown): unknown => {
      isWhole = false
      return value
    }
    const copy = (value: unknown, level: number): unknown => {
      left -= 1
      // What holds itself has no end.
      if (level > rules.levels || left < 0 || above.has(value)) {
        refuse('tooDeep')
        return below
      }
      if (typeof value === 'string') {
        const text = rules.text(value)
        return text === value ? text : lose(text)
      }
      if (typeof value === 'number') {
        if (!Number.isFinite(value)) refuse('notFinite')
        return rules.number ? rules.number(value) : value
      }
      if (value === null || value === undefined || typeof value === 'boolean') return value
      if (!Array.isArray(value) && !isData(value)) {
        refuse('notPlain')
        return other(value)
      }
      above.add(value)
      const made = Array.isArray(value) ? items(value, level) : fields(value, level)
      above.delete(value)
      return made
    }
    const items = (list: unknown[], level: number): unknown[] => {
      if (list.length > rules.items) refuse('tooManyItems')
      const copies = Array.from(list.slice(0, rules.items), (item) => copy(item, level + 1))
      return copies.filter((item) => item !== leftOut)
    }
    const fields = (record: Record<string, unknown>, level: number): Record<string, unknown> => {
      const names = Object.keys(record)
      if (names.length > rules.fields) refuse('tooManyFields')
      const kept = names.slice(0, rules.fields).flatMap((name): [string, unknown][] => {
        if (unsafe.includes(name)) {
          refuse('unsafeName')
          return []
        }
        const member = isSecret(name, record[name]) ? lose(rules.secret ?? leftOut) : copy(record[name], level + 1)
        return member === leftOut ? [] : [[name, member]]
      })
      // Made of entries, "__proto__" is a name like any other.
      return Object.fromEntries(kept)
    }
    const value = copy(given, 0)
    return { value: value === leftOut ? null : value, isWhole }
  }
}
