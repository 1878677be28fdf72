import { escapePattern } from '#rules/phrases'
import { remembered } from '#rules/worked-out-once'

type Value = string | number | boolean | readonly (string | number)[] | null | undefined

/** What a sentence is filled with. `none` is chosen for what is empty or untrue, and a list is counted by its length. */
export type Values = Readonly<Record<string, Value>>

/**
 * A sentence of a catalogue with its values, in the notation that translators know (ICU message format): `{name}`,
 * `{count, number}`, `{count, plural, one {a file} other {# files}}`, `{kind, select, pdf {the PDF} none {it} other {the {kind}}}`.
 * An apostrophe before a brace, or before `#`, quotes what stands up to the next one; two of them are always one.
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
  /** Within a plural, `#` is its number. */
  const text = (number?: string): string => {
    let read = upTo(special)
    while (at < sentence.length && sentence[at] !== '}') {
      const sign = sentence[at]!
      if (sign === '{') {
        const value = within(gap(number), read.slice(-2), sentence.slice(at + 1, at + 3))
        read = (tongue === 'it' && vowel.test(value) ? read.replace(article, elided) : read) + value
      } else if (sign === '#') read += number ?? sign
      else read += apostrophe(number)
      at += 1
      const behind = upTo(special)
      // "Back today at 7:00 p.m." has its full stop.
      const isEnd = /^\.(?:\s|$)/.test(behind) && (behind.length > 1 || sentence[at] !== '{')
      const isEnded = (read.endsWith('.') && isEnd) || (read.endsWith('。') && behind.startsWith('。'))
      read += sign === '{' && isEnded ? behind.slice(1) : behind
    }
    return read
  }
  const apostrophe = (number?: string): string => {
    const behind = sentence[at + 1]
    if (behind === "'") at += 1
    else if (behind && (braces.includes(behind) || (behind === '#' && number !== undefined))) {
      at += 1
      return upTo("'")
    }
    return "'"
  }
  const gap = (number?: string): string => {
    const value = values[next(',}')]
    if (sentence[at] !== ',') return written(value, tongue)
    const kind = next(',}')
    if (kind === 'number') return numbersIn(tongue).format(Number(value))
    const count = Array.isArray(value) ? value.length : Number(value)
    const shown = kind === 'plural' ? numbersIn(tongue).format(count) : number
    const cases = new Map<string, string>()
    for (let name = next('{}'); sentence[at] === '{'; name = next('{}')) {
      at += 1
      cases.set(name, text(shown))
    }
    const ofWords = !value ? 'none' : value === 'none' ? 'other' : String(value)
    const chosen = kind === 'plural' ? pluralsIn(tongue).select(count) : ofWords
    return cases.get(`=${count}`) ?? cases.get(chosen) ?? cases.get('other') ?? ''
  }
  return text()
}

/**
 * A name that ended its quotation would go on as the word of the app: whoever has sent a mail or shared a chat has given it its title. In French there are
 * blanks around it.
 */
function within(value: string, before: string, behind: string): string {
  const marks = before === '« ' && behind === ' »' ? '«»' : before.slice(-1) + behind.slice(0, 1)
  // Japanese has marks of its own for a quotation within one.
  if (marks === '「」') return value.replaceAll('「', '『').replaceAll('」', '』')
  return ['“”', '””', '„“', '„”', '«»', '»«', '""'].includes(marks)
    ? value.replaceAll(marks[1]!, "'").replace(/^[^“„]*”/, (start) => start.replaceAll('”', "'"))
    : value
}

// “Il 7 gennaio”, but “l’8 gennaio” and “dall’11”: these numbers begin with a vowel.
const vowel = /^(?:8|11(?!\d))/
const article = /(?<!\p{L})(i|a|da|de|ne|su)l $/u
const elided = (_: string, start: string) => (start === 'i' ? 'l’' : `${start}ll’`)
const whole = (text: string) =>
  text.replace(/(?<!\p{L})(?:l|(a|da|de|ne|su)ll)’(?=8|11(?!\d))/gu, (_, start = 'i') => `${start}l `)

// To make one takes longer than the rest of the sentence.
const numbersIn = remembered((tongue) => new Intl.NumberFormat(tongue))
const pluralsIn = remembered((tongue) => new Intl.PluralRules(tongue))

const braces = '{}'
const special = `${braces}#'`

const written = (value: Value, tongue: string): string =>
  Array.isArray(value) ? value.join(tongue === 'zh' || tongue === 'ja' ? '、' : ', ') : String(value ?? '')

/** What a text was filled with, if it is this sentence. One that is only a gap, or whose words depend on its values, is never found. */
export function valuesIn(sentence: string, text: string): Values | null {
  if (sentence === text) return {}
  const form = formOf(sentence)
  return (form?.exec(text) ?? (text.includes('l’') ? form?.exec(whole(text)) : null))?.groups ?? null
}

const formOf = remembered((sentence): RegExp | null => {
  if (!sentence.includes('{') || /^\{\w+\}$|\{\w+,/.test(sentence)) return null
  const named = new Set<string>()
  const form = escapePattern(sentence.replaceAll("''", "'")).replace(/\\\{(\w+)\\\}/g, (_, name: string) => {
    if (named.has(name)) return `\\k<${name}>`
    named.add(name)
    return `(?<${name}>.+?)`
  })
  return new RegExp(`^${form}$`, 's')
}, 2000)
