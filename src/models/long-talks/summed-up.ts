import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'

declare module '#core/records' {
  interface Chat {
    /** The last message that the summary covers, by its key. */
    summarizedToId67?: string
  }
}

export const isVisible = ({ hidden71 }: Message): boolean => !hidden71

/** What was said before the newest message, and belongs to the talk. */
export function earlierMessages({ messages }: Chat): Message[] {
  return messages.slice(0, -1).filter(isVisible)
}

/** How many visible messages the summary covers. One of them may have been hidden since. */
export function summedUp(chat: Chat): number {
  const { messages, summarizedUpTo67 = 0, summarizedToId67 } = chat
  if (!summarizedToId67) return summarizedUpTo67
  return messages.slice(0, markOf(chat) + 1).filter(isVisible).length
}

/** Where the summary ends. Once a message has been edited, what came after it is another talk, and so nowhere. */
function markOf({ messages, summarizedToId67 }: Chat): number {
  return messages.findLastIndex((message) => messageKey(message) === summarizedToId67)
}

/** The summary, as long as it tells of what stands in the chat. */
export function summaryOf(chat: Chat): string {
  return !chat.summarizedToId67 || markOf(chat) >= 0 ? (chat.summary67 ?? '') : ''
}

/** Before a message is deleted, or once it holds another answer: the summary may go on telling what it said. */
export function forgetSummaryOf(chat: Chat, told: Message): void {
  const place = chat.messages.filter((message) => isVisible(message) || message === told).indexOf(told)
  if (place < 0 || place >= summedUp(chat)) return
  delete chat.summary67
  delete chat.summary67Clean
  delete chat.summarizedToId67
  chat.summarizedUpTo67 = 0
}
