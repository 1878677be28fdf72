import type { Chat } from '#core/records'
import { save } from '#core/storage'

declare module '#core/records' {
  interface Chat {
    /** Old messages should have been summed up, and were not: how often, when last, and why. */
    compactionSkipped67?: { count: number; last: number; why: string }
  }
}

export function noteCompactionSkip72(chat: Chat, why: 'failed' | 'no-shrink' | 'empty' = 'failed'): void {
  const { count = 0 } = chat.compactionSkipped67 ?? {}
  chat.compactionSkipped67 = { count: count + 1, last: Date.now(), why }
  save()
}
