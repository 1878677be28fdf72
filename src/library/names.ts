import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import { escapePattern } from '#rules/phrases'
import { folded, isFiller, type Piece, said, says } from '#wishes/said'
import { nameIn } from '#wishes/things'

interface Named {
  id: string
  title: string
}

/** What was built here and is called something, be it finished or not. */
export function builds(): Named[] {
  const finished = state.jobShelf20.map(({ id, name }) => ({ id: id ?? '', title: name }))
  const known = new Set(finished.map(({ id }) => id))
  const others = Object.values(state.chats).flatMap(({ buildJob: job }) => {
    const { jobId20: id = '', projectName: title = '', hiddenFromChat20 } = job ?? {}
    return id && title && !hiddenFromChat20 && !known.has(id) ? [{ id, title }] : []
  })
  return [...finished, ...others]
}

const leads = ['little', 'own', 'some', 'end', 'please', 'again', 'fetch'] as const
// An English name may stand in a German sentence.
const isLead = ({ text, marks }: Piece) => leads.some((mark) => marks.has(mark)) || isFiller(text)

/** "My weather app" and "Weather" are the same name: what only one of them has says little, or that it is an app. */
function isSame(one: string, other: string, mayBeApp: boolean): boolean {
  const [here, there] = [said(one).pieces, said(other).pieces]
  const among = (pieces: readonly Piece[]) => new Set(pieces.map(({ text }) => folded(text)))
  const [words, others] = [among(here), among(there)]
  const alone = [
    ...here.filter(({ text }) => !others.has(folded(text))),
    ...there.filter(({ text }) => !words.has(folded(text))),
  ]
  const shared = here.filter(({ text }) => others.has(folded(text)))
  const names = (piece: Piece) => !isLead(piece)
  return (
    (shared.some(names) || (shared.length > 0 && !there.some(names))) &&
    alone.every((piece) => isLead(piece) || (mayBeApp && piece.marks.has('app')))
  )
}

/** `mayBeApp` where it can only be an app that is meant. */
export function called(what: string, mayBeApp: boolean = says(what, 'app')): Named[] {
  const fitting = (isLoose: boolean) => builds().filter(({ title }) => isSame(title, what, isLoose))
  const exactly = fitting(false)
  return exactly.length === 0 && mayBeApp ? fitting(true) : exactly
}

/** Several where the name fits several. */
export function meant(what: string): string[] {
  const exact = called(what, true)
  return (exact.length > 0 ? exact : findRecords(builds(), nameIn(what))).map(({ id }) => id)
}

/** Those of which a message says the most: "the cups thing from yesterday" is "cups to grams". */
export function namedIn(text: string): Named[] {
  const heard = folded(text)
  const weightOf = ({ title }: Named) =>
    said(title).pieces.filter(
      (piece) => !isLead(piece) && !piece.marks.has('app') && heard.includes(folded(piece.text)),
    ).length
  const known = builds().map((build) => ({ build, weight: weightOf(build) }))
  const most = Math.max(...known.map(({ weight }) => weight), 1)
  return known.flatMap(({ build, weight }) => (weight === most ? build : []))
}

/**
 * The app that a message names by its whole name, where that is another than the one at hand: "In the egg timer, soft must be 5
 * minutes". A single word may be a part of any app, unless the change is to be "in" it.
 */
export function isOther(text: string, atHand: string): boolean {
  const heard = new Set(said(text).pieces.flatMap(({ text: words }) => folded(words).split(/\s+/)))
  const telling = ({ title }: Named) =>
    said(title).pieces.flatMap((piece) =>
      isLead(piece) || piece.marks.has('app') ? [] : folded(piece.text).split(/\s+/),
    )
  const isNamed = (build: Named) => {
    const words = telling(build)
    const isWithin =
      words.length === 1 && new RegExp(`${place.source}${escapePattern(words[0]!)}(?!\\p{L})`, 'iu').test(folded(text))
    return words.length > 0 && words.every((word) => heard.has(word)) && (words.length > 1 || isWithin)
  }
  const named = builds().filter(isNamed)
  return named.length > 0 && named.every(({ id }) => id !== atHand)
}
const place =
  /(?<!\p{L})(?:in|im|en|dans|nell?[oa]?|n[oa]|在)\s*(?:(?:the|my|der|dem|meine[rm]|el|la|mi|le|l'|ma?o?n|il|mio|meu|minha)\s+)?/u
