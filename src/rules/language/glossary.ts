import { recordOf } from '#rules/record'
import { cut } from '#rules/text'
/** A name or a word that is to be translated the same way each time. */
export interface Term {
  source: string
  translated: string
}

const mostTerms = 20
const longestTerm = 100

/** What can be used of a list that a user is still editing, or that a model has written. */
export function cleanTerms(list: unknown): Term[] {
  const entries: unknown[] = Array.isArray(list) ? list : []
  const terms = entries.flatMap((entry) => {
    const { source, translated } = recordOf(entry)
    const term = { source: clean(source), translated: clean(translated) }
    return term.source && term.translated ? term : []
  })
  return terms.slice(0, mostTerms)
}

function clean(side: unknown): string {
  return typeof side === 'string' ? cut(side.trim(), longestTerm) : ''
}

/** The terms that a list still has room for. What it holds already stays as it is. */
export function newTerms(held: readonly Partial<Term>[], found: unknown): Term[] {
  const known = new Set(held.map(({ source }) => keyOf(source)))
  const fresh = cleanTerms(found).filter(({ source }) => {
    const isNew = !known.has(keyOf(source))
    known.add(keyOf(source))
    return isNew
  })
  return fresh.slice(0, Math.max(0, mostTerms - held.length))
}

function keyOf(source: unknown): string {
  return clean(source).toLowerCase()
}
