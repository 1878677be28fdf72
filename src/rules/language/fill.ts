import { escapePattern } from '#rules/phrases'
import { remembered } from '#rules/remembered'

type Value = string | number | boolean | readonly (string | number)[] | null | undefined

/** What a sentence is filled with. `none` is chosen for what is empty or untrue, and a list is counted by its length. */
export type Values = Readonly<Record<string, Value>>

/**
 * A sentence of a catalogue with its values, in the notation that translators know (ICU message format): `{name}`,
 * `{count, number}`, `{count, plural, one {a file} other {{count} files}}`, `{kind, select, pdf {the PDF} none {it} other {the {kind}}}`.
 */
export function fill(sentence: string, values: Values, tongue: string): string {
  let at = 0
  const upTo = (ends: string) => {
    const start = at
    while (at < sentence.length && !ends.includes(sentence[at]!)) at += 1
    return sentence.slice(start, at)
  }
  /** Steps over the character that ended the last one. */
  const next = (ends: string) => {
    at += 1
    return upTo(ends).trim()
  }
  const text = (): string => {
    let read = upTo('{}')
    while (sentence[at] === '{') {
      read += gap()
      at += 1
      read += upTo('{}')
    }
    return read
  }
  const gap = (): string => {
    const value = values[next(',}')]
    if (sentence[at] !== ',') return written(value, tongue)
    const kind = next(',}')
    if (kind === 'number') return new Intl.NumberFormat(tongue).format(Number(value))
    const cases = new Map<string, string>()
    for (let name = next('{}'); sentence[at] === '{'; name = next('{}')) {
      at += 1
      cases.set(name, text())
    }
    const ofWords = !value ? 'none' : value === 'none' ? 'other' : String(value)
    const count = Array.isArray(value) ? value.length : Number(value)
    const chosen = kind === 'plural' ? new Intl.PluralRules(tongue).select(count) : ofWords
    return cases.get(`=${count}`) ?? cases.get(chosen) ?? cases.get('other') ?? ''
  }
  return text()
}

const written = (value: Value, tongue: string): string =>
  Array.isArray(value) ? value.join(tongue === 'zh' ? '、' : ', ') : String(value ?? '')

/** What a text was filled with, if it is this sentence. One that is only a gap, or whose words depend on its values, is never found. */
export const valuesIn = (sentence: string, text: string): Values | null =>
  sentence === text ? {} : (formOf(sentence)?.exec(text)?.groups ?? null)

const formOf = remembered((sentence): RegExp | null => {
  if (!sentence.includes('{') || /^\{\w+\}$|\{\w+,/.test(sentence)) return null
  const named = new Set<string>()
  const form = escapePattern(sentence).replace(/\\\{(\w+)\\\}/g, (_, name: string) => {
    if (named.has(name)) return `\\k<${name}>`
    named.add(name)
    return `(?<${name}>.+?)`
  })
  return new RegExp(`^${form}$`, 's')
}, 2000)
