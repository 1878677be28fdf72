import type { ModelMessage, Payload, TurnContext } from '#models/types'

export interface LastSent {
  system: string
  /** What went along with it, the question at its end. */
  messages: readonly ModelMessage[]
}

/** For as long as the page lives, and never saved. Secrets are hidden when it is shown, since mostly nobody looks. */
export const lastSent: Map<string, LastSent> = new Map()

export function recordLastSent132(
  chatId: string,
  { systemFull, messagesFull }: Pick<TurnContext, 'systemFull' | 'messagesFull'>,
): void {
  lastSent.set(chatId, { system: systemFull, messages: messagesFull.slice(1) })
}

/** As it goes out: each way tells its model as much as it takes. */
export function noteSent(chatId: string, payload: Payload): void {
  if (typeof payload === 'string')
    return void lastSent.set(chatId, { system: '', messages: [{ role: 'user', content: payload }] })
  const [first, ...others] = payload
  const isSystem = first?.role === 'system'
  lastSent.set(chatId, { system: isSystem ? first.content : '', messages: isSystem ? others : payload })
}
