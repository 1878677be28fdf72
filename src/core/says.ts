import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { repaint } from '#core/shows'
import { fill, type Values } from '#rules/language/fill'
import { latestTongue, tongueOf } from '#rules/language/languages'

/** The catalogue of a room in one language: `says/de.json`. */
export type Sentences = Readonly<Record<string, string>>

/** Tells a sentence of a catalogue in one language. */
export type Say<Key extends string = string> = (key: Key, values?: Values) => string

/** To whom it is said: what they have written, or the chat that they write in. */
export type Told = string | Pick<Chat, 'messages'> | null | undefined

/** By their files: `../../packing/says/de.json`. */
type Rooms = Readonly<Record<string, Sentences>>

/** All rooms in one language come together. English comes with each room. */
const loads = import.meta.glob<Rooms>('./tongues/*.ts', { import: 'default' })
const known = new Map<string, Rooms>()

/**
 * What a room says. Each has `says/en.json` and the same for every other language:
 *
 *     export const sayTo = catalogue('packing', english)
 *     sayTo(text)('packed', { what })
 */
export function catalogue<English extends Sentences>(room: string, english: English) {
  return (told: Told): Say<keyof English & string> => {
    const tongue = tongueFor(told)
    return (key, values = {}) => {
      const own = wordsIn(tongue)?.[`../../${room}/says/${tongue}.json`]?.[key]
      return own === undefined ? fill(english[key]!, values, 'en') : fill(own, values, tongue)
    }
  }
}

function tongueFor(told: Told): string {
  if (!told) return 'en'
  return typeof told === 'string' ? tongueOf(told) : (latestTongue(told.messages) ?? 'en')
}

/** Until they have come, English stands on the screen. */
function wordsIn(tongue: string): Rooms | undefined {
  const words = known.get(tongue)
  if (!words) void takeWords(tongue)
  return words
}

/** Whoever is about to say something that is kept waits for the words of that language. */
export async function readyToSay(told: Told): Promise<void> {
  await takeWords(tongueFor(told))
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
