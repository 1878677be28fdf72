import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { repaint } from '#core/shows'
import { soon } from '#core/soon'
import { fill, type Values, valuesIn } from '#rules/language/fill'
import { shortCode } from '#rules/language/short-code'
import { remembered } from '#rules/worked-out-once'

/** The catalogue of a room in one language: `says/de.json`. */
export type Sentences = Readonly<Record<string, string>>

/** Tells a sentence of a catalogue in one language. */
export interface Say<Key extends string = string> {
  (key: Key, values?: Values): string
  /** For the dates and numbers in it. */
  tongue: string
  /** The sentence for a code, `failure.timeout`, and for what has none `failure.other`. */
  oneOf(group: string, code: string, values?: Values): string
  /**
   * Tells what comes as an English text, such as the error of a server: `retell('failure', text)`, where it is one of the
   * sentences `failure.…`. So are `{who}` and `{why}` in it; what else it is filled with comes from users and pages.
   * Any other text stays as it is.
   */
  retell(group: string, text: string): string
}

/**
 * To whom it is said: what they have written, the chat that they write in, the language that they speak, or an order that knows in which one it was
 * given.
 */
export type Told = string | Pick<Chat, 'messages'> | { tongue?: string; instruction?: string } | null | undefined

/** By their files: `../../packing/says/de.json`. */
type Rooms = Readonly<Record<string, Sentences>>

/** All rooms in one language come together. English comes with each room. */
const loads = import.meta.glob<Rooms>('./tongues/*.ts', { import: 'default' })
const known = new Map<string, Rooms>()
const tongues = soon(() => import('#core/tongues.soon'))

interface Catalogue<Key extends string> {
  /** With a message of the chat, in the language of the place where that stands. */
  (told: Told, message?: Message): Say<Key>
  /**
   * What a text is filled with, if it is one of these sentences in any language: pressing a button sends what stands on
   * it, and a question may be answered in another language.
   */
  heard(text: string | undefined, ...keys: Key[]): Values | null
  /** A sentence in each language that is there by now. */
  inEach(key: Key): string[]
}

/**
 * What a room says, or a folder in one. Each has `says/en.json` and the same for every other language:
 *
 *     export const sayTo = catalogue('packing', english)
 *     sayTo(text)('packed', { what })
 */
export function catalogue<English extends Sentences>(
  room: string,
  english: English,
): Catalogue<keyof English & string> {
  type Key = keyof English & string
  const of = (words: Rooms | undefined, tongue: string) => words?.[`../../${room}/says/${tongue}.json`]

  /** Rows on the screen ask for the same texts again and again. */
  const inEnglish = remembered((group: string) => {
    const keys = Object.keys(english).filter((key) => key.startsWith(`${group}.`))
    return remembered((text) => firstIn(english, keys, text))
  })

  function sayIn(tongue: string): Say<Key> {
    const say = (key: Key, values: Values = {}) => {
      const own = of(wordsIn(tongue), tongue)?.[key]
      return own === undefined ? fill(english[key]!, values, 'en') : fill(own, values, tongue)
    }
    const oneOf = (group: string, code: string, values?: Values) => {
      const key = `${group}.${code}`
      return say((Object.hasOwn(english, key) ? key : `${group}.other`) as Key, values)
    }
    const retold = (group: string, text: string): string | null => {
      const found = inEnglish(group)(text)
      if (!found) return null
      const whole = group.split('.')[0]!
      const parts = Object.entries(found.values).map(([name, part]) => [
        name,
        name === 'who' || name === 'why' ? retell(whole, String(part)) : part,
      ])
      return say(found.key as Key, Object.fromEntries(parts))
    }
    /** Inside of another, a sentence has lost its full stop. */
    const retell = (group: string, text: string): string =>
      tongue === 'en' ? text : (retold(group, text) ?? retold(group, `${text}.`)?.replace(/[.。]$/, '') ?? text)
    return Object.assign(say, { tongue, oneOf, retell })
  }

  const inAll = (): (Sentences | undefined)[] => [english, ...Array.from(known, ([tongue, words]) => of(words, tongue))]
  const inEach = (key: Key) => inAll().flatMap((sentences) => sentences?.[key] ?? [])
  const heard = (text: string | undefined, ...keys: Key[]) => {
    if (!text) return null
    for (const sentences of inAll()) {
      const found = sentences && firstIn(sentences, keys, text)
      if (found) return found.values
    }
    return null
  }
  return Object.assign((told: Told, message?: Message) => sayIn(tongueFor(told, message)), { heard, inEach })
}

/** The one that is that text to the letter comes before one that can be filled so. */
function firstIn(sentences: Sentences, keys: readonly string[], text: string): { key: string; values: Values } | null {
  const same = keys.find((key) => sentences[key] === text)
  if (same) return { key: same, values: {} }
  for (const key of keys) {
    // A language may lack it for now.
    const values = valuesIn(sentences[key] ?? '', text)
    if (values) return { key, values }
  }
  return null
}

/** Whoever writes in a language without a catalogue reads the next that their browser names, or else English. */
export function tongueFor(told: Told, message?: Message): string {
  const tongue = writtenTongue(told, message)
  if (hasWords(tongue)) return tongue
  return navigator.languages.map(shortCode).find(hasWords) ?? 'en'
}

const hasWords = (tongue: string) => tongue === 'en' || known.has(tongue) || `./tongues/${tongue}.ts` in loads

/** Whether or not it has a catalogue. */
export function writtenTongue(told: Told, message?: Message): string {
  if (!told) return 'en'
  // "Pizza, 20 min" tells none: then it is that of the browser.
  const usual = shortCode(navigator.language)
  if (typeof told === 'object' && !('messages' in told)) return told.tongue ?? writtenTongue(told.instruction)
  const isEmpty = typeof told === 'object' && told.messages.length === 0
  if (isEmpty || !tongues.now) return usual
  const { latestTongue, tongueBefore, tongueOf } = tongues.now
  if (typeof told === 'string') return tongueOf(told, usual)
  if (!message) return latestTongue(told.messages, usual) ?? usual
  // What a user has just written tells it too.
  const before = message.role === 'user' ? told.messages.slice(0, told.messages.indexOf(message) + 1) : null
  return (before ? latestTongue(before, usual) : tongueBefore(message, told.messages, usual)) ?? usual
}

/** In which language a text is written; null where nothing tells. */
export const toldTongue = (text: string): string | null => tongues.now?.toldTongue(text) ?? null

/** Else English would stand there until the words of that language have come. */
export function canSay(told: Told): boolean {
  const tongue = tongueFor(told)
  return tongue === 'en' || known.has(tongue)
}

/** Until they have come, English stands on the screen. */
function wordsIn(tongue: string): Rooms | undefined {
  const words = known.get(tongue)
  if (!words) void takeWords(tongue)
  return words
}

const lately = 20

/** Whoever is about to say something that is kept waits for the words of that language, and of what was said lately. */
export async function readyToSay(told: Told): Promise<void> {
  // Until one can tell, it is taken for the language of the browser.
  const isWritten = typeof told === 'string' || (told && ('messages' in told ? told.messages.length > 0 : !told.tongue))
  const bring = async () => (isWritten ? void (await tongues.come()) : undefined)
  await Promise.all([guard('Loading what tells a language', bring, undefined), takeWords(tongueFor(told))])
  const messages = told && typeof told === 'object' && 'messages' in told ? told.messages : []
  const ours = messages.filter(({ role }) => role === 'assistant').slice(-lately)
  const needed = new Set([tongueFor(told), ...ours.map((message) => tongueFor(told, message))])
  await Promise.all(Array.from(needed, takeWords))
}

async function takeWords(tongue: string): Promise<void> {
  const load = loads[`./tongues/${tongue}.ts`]
  if (!load || known.has(tongue)) return
  const words = await guard('Loading a language', load, undefined)
  if (!words || known.has(tongue)) return
  learnTongue(tongue, words)
  repaint()
}

export function learnTongue(tongue: string, words: Rooms): void {
  known.set(tongue, words)
}
