import type { Chat, FactSource } from '#core/records'
import { state } from '#core/state'
import { cut } from '#rules/text'

/** Why a fact is known: who said it, when and where, and what it took the place of. */
export interface Explained {
  source: string
  firstLearned: number | null
  lastReinforced: number | null
  confidence: 'High' | 'Medium' | 'Low'
  /** The chat in which it was learnt, as long as there is one. */
  chat: Chat | null
  /** Newest first. */
  replaced: { text: string; at: number }[]
  /** It had ceased to be true once, and was told again. */
  replacedBy: string | null
}

const words: Record<string, string> = {
  user: 'You told me',
  file: 'From a file',
  import: 'Imported',
  background: 'Noted in the background',
}

/** Empty when nobody knows. */
export function memorySourceWord76(source: string): string {
  return words[source] ?? ''
}

const levels = ['Low', 'Medium', 'High'] as const
const trust: Record<string, number> = { user: 2, file: 1, background: 1 }
const soon = 60_000

/** What somebody says twice on different occasions is surer than what was read once. */
export function confidence103(tag: FactSource | undefined): Explained['confidence'] {
  const isStatedAgain = Boolean(tag?.t && tag.last && tag.last - tag.t > soon)
  return levels[Math.min(2, (trust[tag?.s ?? ''] ?? 0) + Number(isStatedAgain))]!
}

export function explainFact103(fact: string): Explained {
  const tag = state.factMeta72[fact]
  const replaced = state.formerFacts85.filter(({ by }) => by === fact)
  const former = state.formerFacts85.findLast(({ t }) => t === fact)
  return {
    source: tag?.s ?? 'unknown',
    firstLearned: tag?.t || null,
    lastReinforced: tag?.last || null,
    confidence: confidence103(tag),
    chat: (tag?.c && state.chats[tag.c]) || null,
    replaced: replaced.map(({ t, at }) => ({ text: cut(t, 200), at })).sort((one, other) => other.at - one.at),
    replacedBy: former ? (former.by ?? '') : null,
  }
}
