import type { Chat } from '#core/records'
import { connectionAsk } from '#rules/asks/connection-asks'
import type { Understanding } from '#wishes/intents'

/** "Is my calendar connected?" needs no model. While something is built, "disconnect the header" is an order for that. */
export function connectionTurn(text: string, { build }: Chat): Pick<Understanding, 'intent' | 'connection105'> | null {
  const ask = build ? null : connectionAsk(text)
  return ask && { intent: 'connection_action', connection105: ask }
}
