import { state } from '#core/state'
import { sameFact } from '#memory/facts/compare-facts'
import { asFact, drop, factSource72, mostFacts, pruneFactMeta72, tagFact72 } from '#memory/facts/facts'
import { isRecord, recordOf } from '#rules/record'
import { cut, safely, textOf } from '#rules/text'

/** What the memory screen shows and changes. Nothing here saves. */

/** One piece of the texts that tell of the user as a whole: a name, a preference, a line that was written by hand. */
export interface Piece {
  id: string
  text: string
}

const about = { identity: '', preferences: 'Preference: ', relationships: '', notes: '' } as const
const between = /(;\s*|\n+)/

export function piecesAboutUser(): Piece[] {
  return Object.entries(about).flatMap(([name, lead]) =>
    state.longTerm[name as keyof typeof about].split(between).flatMap((text, place) => {
      const isPiece = place % 2 === 0 && text.trim()
      return isPiece ? [{ id: `${name} ${place}`, text: lead + text.trim() }] : []
    }),
  )
}

/** Only while it still says so: what is listed may have changed since it was drawn. */
export function forgetPiece({ id, text }: Piece): void {
  if (!piecesAboutUser().some((piece) => piece.id === id && piece.text === text)) return
  const [name, place] = id.split(' ') as [keyof typeof about, string]
  const parts = state.longTerm[name].split(between)
  // It goes with what parts it from the next one, the last one with what stands before it.
  parts.splice(Math.min(Number(place), Math.max(0, parts.length - 2)), 2)
  state.longTerm[name] = parts.join('').trim()
}

/** Why these words can't take the place of a fact; empty when they can. */
export function whyNoFact(words: string, fact: string): string {
  const now = asFact(words)
  if (now === null) return 'A fact has 8 to 200 characters.'
  return state.facts.some((one) => one !== fact && sameFact(one, now)) ? 'That is remembered already.' : ''
}

/** The user's own words take the place of what was noted, where it stood. */
export function correctFact(fact: string, words: string): void {
  const place = state.facts.indexOf(fact)
  const now = asFact(words)
  if (place < 0 || now === null) return
  const chatId = state.factMeta72[fact]?.c ?? null
  state.facts[place] = now
  pruneFactMeta72(fact)
  delete state.factMeta72[now]
  tagFact72(now, 'user', chatId)
  // What was wrong was never true before either.
  state.formerFacts85 = state.formerFacts85.filter(({ t }) => t !== fact)
}

/** For a file that `importFacts` reads, here or in another assistant. */
export function exportedMemory(): string {
  const { identity, preferences, relationships, notes } = state.longTerm
  const facts = state.facts.map((text) => {
    const { s: source, t } = state.factMeta72[text] ?? {}
    return { text, ...(source && { source }), ...(t && { learned: new Date(t).toISOString() }) }
  })
  return JSON.stringify({ facts, about: { identity, preferences, relationships, notes } }, null, 2)
}

export interface Imported {
  added: number
  known: number
  /** There was no room for them: what the user has said never makes way for an import. */
  left: number
}

const longest = 500
const bullets = /^\s*(?:(?:[•*-]|\d{1,3}[.)])\s*)+/

/** Of a file, no more than an import takes, in letters that can be read over. */
export function toReadOver(text: string): string {
  const found = jsonOf(text)
  if (found === null) return text
  const { about } = recordOf(found)
  return JSON.stringify({ facts: linesOf(text).filter(Boolean), ...(isRecord(about) && { about }) }, null, 2)
}

export function importFacts(text: string): Imported {
  const added = new Set<string>()
  const result: Imported = { added: 0, known: 0, left: 0 }
  for (const line of linesOf(text)) {
    const fact = cut(line.replace(bullets, '').trim(), longest)
    if (!fact) continue
    if (state.facts.includes(fact)) result.known += 1
    else if (!makeRoom(added)) result.left += 1
    else {
      state.facts.push(fact)
      tagFact72(fact, 'import', null)
      added.add(fact)
    }
  }
  result.added = added.size + takeAbout(text)
  return result

  function makeRoom(added: Set<string>): boolean {
    if (state.facts.length < mostFacts) return true
    const oldest = state.facts.find((fact) => factSource72(fact) === 'import')
    if (oldest === undefined) return false
    drop(oldest)
    if (added.delete(oldest)) result.left += 1
    return true
  }
}

function linesOf(text: string): string[] {
  const found = jsonOf(text)
  const { facts, memory } = recordOf(found)
  const rows = [facts, found, recordOf(memory).facts].find(Array.isArray)
  return rows?.map((row) => textOf((isRecord(row) ? row.text : row) || '')) ?? text.split(/\r?\n/)
}

/** What stands here already is the user's own. */
function takeAbout(text: string): number {
  const about = recordOf(recordOf(jsonOf(text)).about)
  const names = (['identity', 'preferences', 'relationships', 'notes'] as const).filter(
    (name) => about[name] && !state.longTerm[name].trim(),
  )
  for (const name of names) state.longTerm[name] = cut(textOf(about[name]), longestAbout)
  return names.length
}

const longestAbout = 5000

function jsonOf(text: string): unknown {
  return safely(() => JSON.parse(text), null)
}
