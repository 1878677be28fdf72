import { isFoundIn } from '#chats/known-addresses'
import { holdsOthersWords } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { APP_ORIGIN, LV_BASE102, RELAY65 } from '#relay/deployment'

/** A model has put this address together, in a chat where others may have told it to bring something along. */
export function isMadeUp(address: string, chat: Chat | null | undefined, message?: Message): boolean {
  const { origin } = new URL(address, location.href)
  const isOurs = [location.origin, APP_ORIGIN, RELAY65, LV_BASE102].some((own) => own && new URL(own).origin === origin)
  if (!chat || isOurs || message?.role === 'user' || !holdsOthersWords(chat)) return false
  return !isFoundIn(chat)(address)
}
