import { isFoundIn } from '#chats/known-addresses'
import { holdsOthersWords } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { APP_ORIGIN, LV_BASE102, RELAY65 } from '#relay/deployment'
import { once } from '#rules/worked-out-once'

/** A model has put this address together, in a chat where others may have told it to bring something along. */
export function isMadeUp(address: string, chat: Chat | null | undefined, message?: Message): boolean {
  return madeUpIn(chat, message)(address)
}

/** The same for many addresses: the chat, which may be long, is read once. */
export function madeUpIn(chat: Chat | null | undefined, message?: Message): (address: string) => boolean {
  if (!chat || message?.role === 'user' || !holdsOthersWords(chat)) return () => false
  const isFound = once(() => isFoundIn(chat))
  return (address) => !isOurs(address) && !isFound()(address)
}

export function isOurs(address: string): boolean {
  const { origin } = new URL(address, location.href)
  return [location.origin, APP_ORIGIN, RELAY65, LV_BASE102].some((own) => own && new URL(own).origin === origin)
}
