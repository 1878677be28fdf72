import { builds, type Named } from '#builder/plan/apps-named'
import { findMeant } from '#memory/find-record'
import { folded, isFiller, type Piece, said, says } from '#wishes/said'
import { nameIn } from '#wishes/things'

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

/** Several where the name fits several. "That recipe app" may be called "Recipe box". */
export function meant(what: string): string[] {
  const names = [nameIn(what), nameIn(withoutKind(what))]
  const ways = [() => called(what, true), ...names.map((name) => () => (name ? findMeant(builds(), name) : []))]
  for (const find of ways) {
    const found = find()
    if (found.length > 0) return found.map(({ id }) => id)
  }
  return []
}

const withoutKind = (what: string): string =>
  said(what)
    .pieces.flatMap(({ text, marks }) => (marks.has('app') ? [] : text))
    .join(' ')

export const wordsSought = (what: string): string =>
  soughtIn(what)
    .map(({ text }) => text)
    .join(' ')
export const soughtIn = (what: string) => said(what).pieces.filter(({ marks }) => !lead.some((mark) => marks.has(mark)))
/** "The photo of the lake" may be called by anything but the lake. */
const lead = ['little', 'own', 'some', 'end', 'please', 'stored', 'onto', 'off', 'all', 'whatever'] as const

/** Of several that fit a name. The user picks one. */
export const mostOffered = 5
