import type { Chat, Message } from '#core/records'
import { spaceOf } from '#models/long-talks/room-for-talk'
import { earlierMessages, isVisible, summedUp } from '#models/long-talks/summed-up'
import { recentMessages } from '#models/told-of-browser-tasks'

/** So many old messages are summed up together, since each time the whole summary is written anew. */
const foldedTogether = 8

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
