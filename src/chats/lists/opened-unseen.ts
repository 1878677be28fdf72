import { isFoundIn, knownAddresses } from '#chats/known-addresses'
import { latestAnswer } from '#chats/messages/latest-answer'
import { holdsOthersWords } from '#chats/others-words'
import { isPrivateTalk } from '#chats/private-talk'
import { isMadeUp } from '#chats/writing/made-up-address'
import type { Chat, Message } from '#core/records'
import { actsWhenOpened, isSaidToAct, mayBeOfOne } from '#rules/pages/acting-links'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import { type Marked, markedIn } from '#rules/wire/model-calls'

/**
 * "The second one" of a list below an answer. One that a model has put there itself may be made up, and would be opened unseen. Out of a file, the
 * whole list may be.
 */
export function sourceAt(place: number, { sources = [], brought }: Partial<Message>, chat: Chat): string | undefined {
  const { url = '', isWritten = brought } = sources.at(place > 0 ? place - 1 : place) ?? {}
  const mayOpen = !isWritten || (!isMadeUp(url, chat) && mayOpenUnseen(url, chat))
  return url && mayOpen ? url : undefined
}

/**
 * Whether "open it" alone may open this address. In a mail it may stand behind other words, or where nobody reads on, and confirm or end
 * something as soon as it is opened: then the user has to see it first, unless they have typed it. `isWanted`: see `actsWhenOpened`.
 */
export function mayOpenUnseen(address: string, chat: Chat, isWanted = false): boolean {
  if (!holdsOthersWords(chat)) return true
  const { texts, pages } = knownAddresses(chat.messages)
  const isAnswer = !isWanted && mayBeAnswer(address, chat)
  return !(isAnswer || mayAct(address, texts, isWanted)) || pages.has(plainAddress(address))
}

/**
 * What was written to the user, or is open before them alone, may hold a link that was made for them: with it, whoever opens it says yes to something, and nothing
 * around it need tell that. So unless they speak of the link, they are asked first. `read` is what was looked up just now: on a page that everybody
 * is shown, or in the results of a search, no link is anybody's own.
 */
export function mayBeAnswer(address: string, chat: Chat, read: readonly string[] = []): boolean {
  if (!mayBeOfOne(address)) return false
  const pieces = read.flatMap(markedIn)
  const isToUser =
    isPrivateTalk(chat) ||
    chat.messages.some(isLetter) ||
    pieces.some(({ source }) => source && !['web', 'page'].includes(source))
  const isForAll = ({ source, text }: Marked) =>
    ['web', 'page'].includes(source) && addressesIn(text).map(plainAddress).includes(plainAddress(address))
  return isToUser && !pieces.some(isForAll)
}
const isLetter = ({ pasted, given, brought, sources = [] }: Message) =>
  Boolean(pasted?.length || given?.length || brought) || sources.some(({ isOpen }) => isOpen)

/** An answer has it, and nobody else: the model may have put it together of what was said here. */
export function isOnlyAnswered(address: string, chat: Chat): boolean {
  const plain = plainAddress(address)
  return (
    addressesIn(latestAnswer(chat)?.content ?? '')
      .map(plainAddress)
      .includes(plain) && !isFoundIn(chat)(address)
  )
}

/** By its address, or by what these texts say around it. */
export const mayAct = (address: string, texts: readonly string[], isWanted = false): boolean =>
  actsWhenOpened(address, isWanted) ||
  texts.some((text) => text.includes(plainAddress(address)) && isSaidToAct(address, text))
