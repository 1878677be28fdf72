import { messageKey } from '#chats/message'
import type { Chat, Message } from '#core/records'
import { recentMessages } from '#models/observations'
import { spaceOf } from '#models/talk-room'

declare module '#core/records' {
  interface Chat {
    /** The last message that the summary covers, by its key. */
    summarizedToId67?: string
  }
}

/** So many old messages are summed up together, since each time the whole summary is written anew. */
export const foldedTogether = 8

const isVisible = ({ hidden71 }: Message) => !hidden71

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

/** What a question is sent with: the time, and what of the user's belongs to it. */
const lengthOfNotes = 50
/** Of the room for the talk: from where on old messages are summed up, before any has to be left out, and what then stays. */
const full = 0.85
const kept = 0.4

/**
 * How many of the earlier messages stay as they were said. Those that a model with little room would soon no longer get
 * are summed up as well, and some more, or the summary would have to be written anew with each reply.
 */
export function staying(chat: Chat, room: number): number {
  const open = chat.messages.filter(isVisible).slice(summedUp(chat))
  const lengths = open.map(({ content }) => Math.min(spaceOf(content ?? ''), room / 2) + lengthOfNotes)
  if (lengths.reduce((sum, length) => sum + length, 0) <= room * full) return recentMessages
  let left = room * kept
  const first = lengths.findLastIndex((length) => {
    left -= length
    return left < 0
  })
  // The newest one is no earlier message yet. It stays with the question that it answers.
  return Math.min(recentMessages, Math.max(1, open.length - first - 2))
}

/** Messages that the summary doesn't hold yet, and that are to go into it. */
export function waitingForSummary(chat: Chat, staying: number = recentMessages): number {
  return Math.max(0, earlierMessages(chat).length - staying - summedUp(chat))
}

export function isSummaryDue(chat: Chat, room: number): boolean {
  const kept = staying(chat, room)
  return waitingForSummary(chat, kept) >= (kept < recentMessages ? 1 : foldedTogether)
}

/** How much of the talk goes as it was said. What waits for the summary does, or it would be missing until then. */
export function recentCount(chat: Chat | null, prior: readonly Message[], summary: string): number {
  const open = chat ? prior.length - summedUp(chat) : 0
  // A part that is summed up would come twice, and move with each question, so that a model at home reads all anew.
  return Math.min(recentMessages + foldedTogether, Math.max(summary ? 2 : recentMessages, open))
}

/** Once an answer has been put in the place of another, the summary may tell of the old one. */
export function forgetSummaryOf(chat: Chat, answer: Message): void {
  const place = chat.messages.filter((message) => isVisible(message) || message === answer).indexOf(answer)
  if (place < 0 || place >= summedUp(chat)) return
  delete chat.summary67
  delete chat.summary67Clean
  delete chat.summarizedToId67
  chat.summarizedUpTo67 = 0
}
