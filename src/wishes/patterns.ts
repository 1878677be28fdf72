import { folded } from '#rules/asks/order-words'
import type { de } from '#wishes/patterns/de'
import type { en } from '#wishes/patterns/en'
import type { zh } from '#wishes/patterns/zh'

/** What languages write that have no file of names here: "de l'ouvrir", "que lo compre". */
type OfOthers = 'objectBefore' | 'andElsewhere'
/** A new one is a line in `patterns/en.ts`, and one of the same name in each of the others. `saying` finds it in all languages. */
export type PatternName = keyof typeof en | keyof typeof de | keyof typeof zh | OfOthers
export type Patterns = Partial<Record<PatternName, RegExp>>

/** Each further language is one file. */
const files = import.meta.glob<Record<string, Patterns>>('./patterns/*.ts', { eager: true })
const languages = Object.values(files).flatMap((file) => Object.entries(file))

/** Between their words stand no blanks, so a border would never be found. */
const unspaced = ['zh', 'ja']

const waysIn = (names: readonly PatternName[], isUnspaced: boolean) =>
  names
    .flatMap((name) => languages.map(([language, ways]) => unspaced.includes(language) === isUnspaced && ways[name]))
    .flatMap((way) => (way ? way.source : []))
    .join('|')

/** How people say it in the languages with blanks between the words, as a part of a larger pattern. */
export const sayingOf = (...names: readonly PatternName[]): string => waysIn(names, false)

/** The same in those without. */
export const signsOf = (...names: readonly PatternName[]): string => waysIn(names, true)

/** Both, for a pattern that sets no border there. */
export const eachSayingOf = (...names: readonly PatternName[]): string =>
  [sayingOf(...names), signsOf(...names)].filter(Boolean).join('|')

/** Finds it where it stands by itself, in any language. */
export function saying(name: PatternName, flags: string = 'iu'): RegExp {
  const signs = signsOf(name)
  return new RegExp(`(?<!\\p{L})(?:${sayingOf(name)})(?!\\p{L})${signs && `|${signs}`}`, flags)
}

/** Finds it where a text says nothing else. */
export const sayingOnly = (name: PatternName): RegExp => new RegExp(`^(?:${eachSayingOf(name)})[\\s.!。！]*$`, 'iu')

/** Finds it where a text begins with it, or with what may stand before it. */
export const sayingFirst = (name: PatternName, before: string = ''): RegExp =>
  new RegExp(`^[\\s¿¡]*${before}(?:${sayingOf(name)})(?!\\p{L})`, 'iu')

/** Whether a word is one of these, in any language. Its accents may be left out. */
export function isOneOf(...names: readonly PatternName[]): (word: string) => boolean {
  const words = new RegExp(`^(?:${folded(eachSayingOf(...names))})$`)
  return (word) => words.test(word)
}
