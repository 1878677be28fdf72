/*
 * Gives the server its sentences in the language asked for, out of JSON files loaded together with
 * the module.
 */
import { fill, type Values } from '#rules/language/fill'
import type news from '../src/rules/says/en.json'
import type english from './says/en.json'

type Sentences = Readonly<Record<string, string>>
type Key = keyof typeof english | keyof typeof news

const own = import.meta.glob<Sentences>('./says/*.json', { eager: true, import: 'default' })
const shared = import.meta.glob<Sentences>('../src/rules/says/*.json', { eager: true, import: 'default' })
/**
 * The server's own sentence wins over a shared one with the same key. An unknown language gives an
 * empty object.
 */
const sentencesIn = (tongue: string): Sentences => ({
  ...shared[`../src/rules/says/${tongue}.json`],
  ...own[`./says/${tongue}.json`],
})
const inEnglish = sentencesIn('en')

export interface ServerSays {
  (key: Key, values?: Values): string
  tongue: string
}

/** What the server says by itself, in a language such as "de-AT". What that one lacks is said in English. */
export function serverSays(language = 'en'): ServerSays {
  const tongue = language.toLowerCase().split('-')[0]!
  const sentences = sentencesIn(tongue)
  // The fallback goes key by key, and `fill` gets the language of the sentence it really fills.
  const say = (key: Key, values: Values = {}) =>
    sentences[key] === undefined ? fill(inEnglish[key]!, values, 'en') : fill(sentences[key], values, tongue)
  return Object.assign(say, { tongue })
}
