import { state } from '#core/state'
import { findMeant } from '#memory/find-record'
import { isList } from '#memory/lists/lines-of-list'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { contentWords104, wordsShared } from '#rules/language/titles'

export interface Place {
  note: { id: string; text: string }
  line: string
}

/** The line of a note that speaks of a thing, where no other does. */
export function lineAbout(what: string): Place | null {
  const words = [...contentWords104(what)]
  const lines = liveNotes(state.notes74).flatMap((note) => {
    // A model is told the line, and what it is to say would stand in what is noted of the message.
    if (isSecretNote(note)) return []
    const all = note.text.split('\n').filter((line) => line.trim())
    // The title of a single line may name it: "Boiler code", with 4471 below.
    return all.map((line) => ({ note, line, said: contentWords104(all.length === 1 ? `${note.title} ${line}` : line) }))
  })
  const name = what.trim()
  // "牛奶" is shorter than what counts as a word elsewhere.
  const isShort = words.length === 0 && /^\p{Script=Han}{2,}$/u.test(name)
  const isMeant = ({ line, said }: (typeof lines)[number]) =>
    isShort ? line.includes(name) : words.length > 0 && words.every((word) => said.has(word))
  const [place, ...others] = lines.filter(isMeant)
  return place && others.length === 0 ? place : null
}

/** "Mum's leek tart" names the note, and no line of it has all these words: then the one that speaks of what is put right. */
export function lineOfNoteCalled(name: string, text: string): Place | null {
  const notes = liveNotes(state.notes74).filter((note) => !isSecretNote(note) && !isList(note))
  const [note, ...others] = findMeant(notes, name)
  if (!note || others.length > 0) return null
  const lines = note.text.split('\n').filter((line) => line.trim())
  const [line, ...more] = lines.length > 1 ? lines.filter((one) => wordsShared(one, text) > 0) : lines
  return line !== undefined && more.length === 0 ? { note, line } : null
}

/** The only line of a note that shares a telling word with a message. */
export function lineNear(message: string): Place | null {
  const places = [...contentWords104(message)].flatMap((word) => (word.length > 3 ? (lineAbout(word) ?? []) : []))
  const [first, ...others] = places
  return first && others.every(({ line }) => line === first.line) ? first : null
}

/** "Lilo 3, green, ref 88214", of "Lilo 3, grey, ref 88214": whatever a model calls it, most of what it writes stands in one line. */
export function lineSaidAnew(text: string): Place | null {
  const words = wordsIn(text)
  // “Garage: at Zoe’s”, of “Garage: at Ben’s”: the cellar is in another line, and stays.
  const [head] = /^[^:：\n]{2,40}[:：]/.exec(text.toLowerCase()) ?? []
  if (words.length < leastAlike && !head) return null
  const alike = liveNotes(state.notes74).flatMap((note) => {
    const lines = isSecretNote(note) ? [] : note.text.split('\n')
    const isAlike = (line: string) =>
      (head !== undefined && line.toLowerCase().startsWith(head)) ||
      (words.length >= leastAlike && words.filter((word) => wordsIn(line).includes(word)).length > words.length / 2)
    return lines.filter(isAlike).map((line) => ({ note, line }))
  })
  return alike.length === 1 ? alike[0]! : null
}
const leastAlike = 3
const wordsIn = (text: string): string[] => text.toLowerCase().match(/\p{L}{3,}|\d+(?:[.,:]\d+)*/gu) ?? []

/** "The pool box at Hughes's is changed, mend his note": what the user calls it by stands there, or the line of somebody else would be lost. */
export function lineMeant(what: string, clause: string): Place | null {
  const place = lineNear(clause)
  const heard = contentWords104(clause)
  const named = [...contentWords104(what)].filter((word) => heard.has(word)).join(' ')
  const title = liveNotes(state.notes74).find(({ id }) => id === place?.note.id)?.title ?? ''
  return place && (!named || wordsShared(named, `${title} ${place.line}`) > 0) ? place : null
}

export interface Part extends Place {
  /** Where it stands in that line. */
  start: number
  end: number
}

/**
 * The part of a note that an order names word for word, to have `text` stand there: "pitch 4 until Friday", of "Bookings: pitch 4 until Friday, pitch 7 free".
 * Null where it names only the thing, as "the boiler code" does, or a value without its words.
 */
export function partNamed(what: string, text: string): Part | null {
  const [named, now] = [tokensIn(what), tokensIn(text)]
  // “Oat milk, 3 l” says all of “Oat milk, 2 l” once more.
  const isSaidFirst = named.every((token, at) => token === now[at])
  const isName = (named.length === leastNamed || isSaidFirst) && !/\d/.test(what) && partsOf(text).length > 1
  const isSaidAnew = named.length >= leastNamed && named.some((token) => now.includes(token))
  if (isName || !/\p{L}/u.test(text)) return null
  const parts = liveNotes(state.notes74).flatMap((note) =>
    isSecretNote(note) || isList(note)
      ? []
      : note.text.split('\n').flatMap((line) => partsOf(line).map((part) => ({ note, line, ...part }))),
  )
  const isNamed = ({ line, start, end }: Part) => {
    const own = tokensIn(line.slice(start, end))
    // "She went off eucalyptus, wants olive", and not “Mrs Haddad”, of whom more is told.
    const isThing = /^[\p{Ll}\d]/u.test(line.slice(start)) && now.length <= own.length + 1
    const isExact = isThing && end - start < line.length && own.join() === named.join()
    return isExact || (isSaidAnew && own.length >= leastNamed && own.every((token) => named.includes(token)))
  }
  const [part, ...others] = parts.filter(isNamed)
  return part && others.length === 0 && !saysRest(text, part) ? part : null
}
const leastNamed = 2

/** "Invoice 120, bakery, 59 euros", of "Invoice 120, bakery, 95 euros", says all of the line, whatever part of it was named. */
function saysRest(text: string, { line, start, end }: Part): boolean {
  const now = tokensIn(text)
  const rest = tokensIn(line.slice(0, start) + line.slice(end))
  return partsOf(text).length > 1 && rest.filter((token) => now.includes(token)).length > rest.length / 2
}

const tokensIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** The name before a colon, with it: “Bookings: ” */
export const headOf = (line: string): string => /^[^:：,;]{2,60}[:：]\s+/.exec(line)?.[0] ?? ''

/** What stands between commas, without that name. */
function partsOf(line: string): { start: number; end: number }[] {
  const head = headOf(line).length
  return Array.from(line.slice(head).matchAll(/[^\s,;](?:[^,;]|(?<=\d),(?=\d))*/g), ({ 0: part, index }) => {
    const bare = part.replace(/[\s.!]+$/, '')
    return { start: head + index, end: head + index + bare.length }
  })
}
