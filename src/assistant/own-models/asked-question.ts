import type { OwnModel } from '#assistant/own-models/own-models'
import { askedLast } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import type { Understanding } from '#wishes/intents'

/** What a chat has asked and waits to hear of. A yes adds the model, or offers the one that was named as an example. */
export interface Pending extends Partial<Pick<OwnModel, 'ref' | 'displayName' | 'modelId' | 'baseUrl'>> {
  chatId: string
  kind: 'offer' | 'clarify'
  question: string
  /** How the chat asks it, where that is shorter. */
  posted?: string
  model: string
  service: string
  yesMeans?: { modelId: string; displayName: string }
}

/** There is one for the whole page, and a newer question takes its place. */
let pendingVaultOffer87: Pending | null = null

export function waitFor(pending: Pending): void {
  pendingVaultOffer87 = pending
}

export const vaultModelWaitForChat87 = (chatId: string): Pending | null =>
  pendingVaultOffer87?.chatId === chatId ? pendingVaultOffer87 : null

/** Only the last thing that was said is answered: a later "yes" may mean anything else. */
export function isStillAsked({ question, posted = question }: Pending, chat: Pick<Chat, 'messages'>): boolean {
  return askedLast(chat)?.content === posted
}

export function vaultModelClearOffer87(chatId?: string): void {
  if (!chatId || vaultModelWaitForChat87(chatId)) pendingVaultOffer87 = null
}

/** These asks have just been met, so that no answer to them has to offer anything. */
export const met = new WeakSet<Understanding>()
