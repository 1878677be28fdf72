import type { ModelMessage, TurnContext } from '#models/types'

export interface LastSent {
  system: string
  /** What went along with it, the question at its end. */
  messages: readonly ModelMessage[]
}

/** For as long as the page lives, and never saved. Secrets are hidden when it is shown, since mostly nobody looks. */
export const lastSent: Map<string, LastSent> = new Map()

export function recordLastSent132(chatId: string, { systemFull, messagesFull }: TurnContext): void {
  lastSent.set(chatId, { system: systemFull, messages: messagesFull.slice(1) })
}
