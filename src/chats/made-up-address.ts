import { isFoundIn, knownAddresses } from '#chats/known-addresses'
import { holdsOthersWords } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { APP_ORIGIN, LV_BASE102, RELAY65 } from '#relay/deployment'
import { actsWhenOpened } from '#rules/pages/acting-links'
import { plainAddress } from '#rules/safety/reach'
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

/** "The second one" of a list below an answer. One that a model has put there itself may be made up, and would be opened unseen. */
export function sourceAt(place: number, { sources = [] }: Partial<Message>, chat: Chat): string | undefined {
  const { url = '', isWritten } = sources.at(place > 0 ? place - 1 : place) ?? {}
  const mayOpen = !isWritten || (!isMadeUp(url, chat) && mayOpenUnseen(url, chat))
  return url && mayOpen ? url : undefined
}

/**
 * Whether "open it" alone may open this address. In a mail it may stand behind other words, or where nobody reads on, and confirm or end
 * something as soon as it is opened: then the user has to see it first, unless they have typed it. `isWanted`: see `actsWhenOpened`.
 */
export function mayOpenUnseen(address: string, chat: Chat, isWanted = false): boolean {
  const isKnown = () => knownAddresses(chat.messages).pages.has(plainAddress(address))
  return !holdsOthersWords(chat) || !actsWhenOpened(address, isWanted) || isKnown()
}

function isOurs(address: string): boolean {
  const { origin } = new URL(address, location.href)
  return [location.origin, APP_ORIGIN, RELAY65, LV_BASE102].some((own) => own && new URL(own).origin === origin)
}
