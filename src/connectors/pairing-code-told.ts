import { connectorsSays } from '#connectors/says'
import type { Chat } from '#core/records'
import { pairSecret150 } from '#core/sync-key'

/** A mail in the name of the app may want the code that opens all chats, and to the user it looks like any other. */
export function warnOfPairingCode(chat: Chat, text: string): string {
  const code = pairSecret150()
  const isTold =
    code !== '' &&
    text
      .toUpperCase()
      .replace(/[^A-Z0-9]/g, '')
      .includes(code)
  return isTold ? connectorsSays(chat)('pairingCode', { code }) : ''
}
