import type { en } from '#wishes/patterns/en'

type PatternName = keyof typeof en
export type Patterns = Partial<Record<PatternName, RegExp>>

/** Each further language is one file. */
const files = import.meta.glob<Record<string, Patterns>>('./patterns/*.ts', { eager: true })
const languages = Object.values(files).flatMap((file) => Object.entries(file))

/** Between their words stand no blanks, so a border would never be found. */
const unspaced = ['zh', 'ja']

const waysIn = (name: PatternName, isUnspaced: boolean) =>
  languages
    .flatMap(([language, patterns]) => (unspaced.includes(language) === isUnspaced && patterns[name]?.source) || [])
    .join('|')

/** How people say it in the languages with blanks between the words, as a part of a larger pattern. */
export const sayingOf = (...names: readonly PatternName[]): string => names.map((name) => waysIn(name, false)).join('|')

/** Finds it where it stands by itself, in any language. */
export function saying(name: PatternName, flags: string = 'iu'): RegExp {
  const signs = waysIn(name, true)
  return new RegExp(`(?<!\\p{L})(?:${waysIn(name, false)})(?!\\p{L})${signs && `|${signs}`}`, flags)
}
