import type { Chat } from '#core/records'
import { save } from '#core/storage'

declare module '#core/records' {
  interface Chat {
    /** So many messages were summed up since the last answer, which tells of it. */
    compactionRan131?: { at: number; n: number }
    /** Old messages should have been summed up, and were not: how often, when last, and why. */
    compactionSkipped67?: { count: number; last: number; why: string }
  }
}

export function compactionNote131(chat: Chat, n: number): void {
  chat.compactionRan131 = { at: Date.now(), n: Math.max(0, Math.trunc(n) || 0) }
}

/** What the next answer tells of it, once. */
export function compactionThinking131(chat: Chat): string {
  const { compactionRan131: ran } = chat
  delete chat.compactionRan131
  return ran ? `Compaction agent summarised ${ran.n} older messages.` : ''
}

export function noteCompactionSkip72(chat: Chat, why: 'failed' | 'no-shrink' | 'empty' = 'failed'): void {
  const { count = 0 } = chat.compactionSkipped67 ?? {}
  chat.compactionSkipped67 = { count: count + 1, last: Date.now(), why }
  save()
}
