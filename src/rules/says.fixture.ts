import { fill, type Values } from '#rules/language/fill'
import { type SayTime, sayInEnglish } from '#rules/says'

const files = import.meta.glob<Record<string, string>>('./says/*.json', { eager: true, import: 'default' })

/** As a page says it that has the words of this language. */
export function sayTimeIn(tongue: string): SayTime {
  const words = files[`./says/${tongue}.json`]
  if (!words) return sayInEnglish
  return Object.assign((key: string, values: Values = {}) => fill(words[key]!, values, tongue), { tongue })
}
