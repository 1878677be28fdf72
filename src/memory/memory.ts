import type { LongTerm } from '#core/records'
import { openChat, state } from '#core/state'
import { factSource72 } from '#memory/facts/facts'
import { summaryOf } from '#models/long-talks/summed-up'
import { begunLarge, cut } from '#rules/text'

/**
 * What the assistant remembers, for whoever only reads it: the memory screen and the answer to "what do you know about
 * me" show the same. Lists and maps are copies, the records in them are not.
 */

export interface KnownFact {
  text: string
  source: string
  /** When it was learnt. */
  date: number | null
}

const sources = ['user', 'file', 'import', 'background']

export function listFacts76(): KnownFact[] {
  return state.facts.map((text) => {
    const source = factSource72(text)
    return { text, source: sources.includes(source) ? source : 'unknown', date: state.factMeta72[text]?.t ?? null }
  })
}

/** The open chat's summary; `clean` when it may go to every service. */
export function getSummary67(): { text: string; clean: boolean } {
  const chat = openChat()
  const text = chat ? summaryOf(chat) : ''
  return { text, clean: !text || chat?.summary67Clean === true }
}

/** Of the texts that tell of the user as a whole. */
export const categories = ['identity', 'preferences', 'relationships', 'notes'] as const

/** The long-term memory as prompts carry it. Each category has its share, so that a long one leaves room for the rest. */
export function coreMemory(): string {
  const lines = categories
    .filter((name) => state.longTerm[name])
    .map((name) => `${begunLarge(name)}: ${cut(state.longTerm[name], 190)}`)
  if (lines.length === 0) return ''
  const block = ['[MEMORY — use naturally]', ...lines].join('\n')
  if (block.length <= 800) return block
  const start = cut(block, 800)
  return start.slice(0, start.lastIndexOf(' '))
}

export function readLongTerm(): Pick<LongTerm, (typeof categories)[number]> {
  const { identity, preferences, relationships, notes } = state.longTerm
  return { identity, preferences, relationships, notes }
}
