import { logChatEvent20 } from '#chats/event-log'
import { messageKey } from '#chats/message'
import { isPrivateTalk } from '#chats/private-talk'
import type { Chat, Message } from '#core/records'
import { save } from '#core/storage'
import { histText85, shortened } from '#models/earlier-messages'
import { compactionNote131, noteCompactionSkip72 } from '#models/long-talks/note-of-summary'
import { spaceOf } from '#models/long-talks/room-for-talk'
import { SUMMARY_PROMPT } from '#models/long-talks/summary-prompt'
import { earlierMessages, summaryOf, summedUp } from '#models/long-talks/summed-up'
import { isProviderNotice66 } from '#models/provider-notices'
import { askAboutChat } from '#models/small-calls'
import { lvObs29, recentMessages } from '#models/told-of-browser-tasks'
import { cut, messageOf } from '#rules/text'
import { TOOL_MARKER48 } from '#tools/marker'

export interface Folded {
  ok: boolean
  /** How many messages were summed up. */
  n?: number
  reason?: 'no-chat' | 'running' | 'not-due' | 'no-summary' | 'failed'
}

export interface FoldOptions {
  /** So many of the earlier messages stay as they were said. */
  staying?: number
  /** How many letters of the talk the model takes. */
  room?: number
}

/** In characters. */
const longestPart = 14_000
const longestSummary = 2400
/** A summary that is no longer than this helps, however little was said. */
const shortSummary = 1500
const leastOfMessage = 120
/** From here on the end of a message is told too, where often a question stands. */
const leastForBothEnds = 300

/** From this many letters on, services that take little would no longer get the whole talk. */
const longTalk = 9600

export function compactionDue131({ messages, summary67 = '' }: Chat): boolean {
  const said = messages.filter(({ hidden71 }) => !hidden71).map(({ content }) => content?.length ?? 0)
  return said.reduce((sum, length) => sum + length, summary67.length) >= longTalk
}

/** By the chat's id. A page that is closed meanwhile leaves nothing behind that would hold up the next one. */
const running = new Set<string>()

/** Sums up the older messages of a chat for the models. The chat itself keeps all of them. It never throws. */
export async function runCompactionFold132(
  chat: Chat | null | undefined,
  stop?: AbortSignal,
  { staying = recentMessages, room = longestPart }: FoldOptions = {},
): Promise<Folded> {
  if (!chat) return { ok: false, reason: 'no-chat' }
  if (running.has(chat.id)) return { ok: false, reason: 'running' }
  const earlier = earlierMessages(chat)
  const done = summedUp(chat)
  const older = earlier.slice(done, Math.max(done, earlier.length - staying))
  if (older.length === 0) return { ok: false, reason: 'not-due' }
  running.add(chat.id)
  try {
    return await fold(chat, older, done, room, stop)
  } catch (error) {
    // Whoever has stopped it, for the user's next question, has it done again.
    if (!stop?.aborted) noteCompactionSkip72(chat)
    console.info('[summary]', messageOf(error))
    return { ok: false, reason: 'failed' }
  } finally {
    running.delete(chat.id)
  }
}

async function fold(
  chat: Chat,
  older: readonly Message[],
  done: number,
  room: number,
  stop?: AbortSignal,
): Promise<Folded> {
  const { summary67, summary67Clean } = chat
  const before = summaryOf(chat)
  const clean = !isPrivateTalk(chat) && (!before || summary67Clean === true)
  const { text, count } = partOf(older, Math.min(longestPart, Math.max(room / 2, room * 1.1 - before.length)))
  const last = older[count - 1]!
  const reply = (await askAboutChat(chat, promptFor(before, text), system, 'compaction', stop)).trim()
  if (stop?.aborted) return { ok: false, reason: 'failed' }
  // The user may have corrected it meanwhile, or deleted a message that it tells of.
  const isThere = (message: Message) => chat.messages.includes(message)
  if (chat.summary67 !== summary67 || !older.slice(0, count).every(isThere)) return { ok: false, reason: 'not-due' }
  const summary = cut(reply, longestSummary)
  const isSummary = reply !== TOOL_MARKER48 && !isProviderNotice66(reply) && summary.length > 10
  if (!isSummary || summary.length >= Math.max(shortSummary, text.length + before.length)) {
    noteCompactionSkip72(chat, reply.length > 10 ? 'no-shrink' : 'empty')
    return { ok: false, reason: 'no-summary' }
  }
  chat.summary67 = summary
  chat.summary67Clean = clean
  chat.summarizedToId67 = messageKey(last)
  chat.summarizedUpTo67 = done + count
  delete chat.compactionSkipped67
  logChatEvent20(chat, 'summary', { text: summary, upToSeq: chat.summarizedUpTo67, agent: 'compaction' })
  compactionNote131(chat, (chat.compactionRan131?.n ?? 0) + count)
  save(chat)
  return { ok: true, n: count }
}

const system = 'You summarize conversations faithfully. Output only the summary.'

function promptFor(before: string, text: string): string {
  const previous = before && `Previous summary:\n${before}\n\nNew part:\n`
  return `Summarize the earlier part of this conversation as a STRUCTURED STATE, at most 220 words. ${SUMMARY_PROMPT}\n\n${previous}${text}`
}

/** Long messages give way to short ones, in which most is settled. What doesn't fit even so waits for the next time. */
function partOf(messages: readonly Message[], room: number): { text: string; count: number } {
  const entries = messages.map(entryFor)
  const all = entries.join('\n')
  const most = Math.floor((room * (all.length + 1)) / (spaceOf(all) + 1))
  const lengthWith = (share: number, count: number) =>
    entries.slice(0, count).reduce((sum, { length }) => sum + Math.min(length, share) + 1, 0)
  let count = entries.length
  while (count > 1 && lengthWith(leastOfMessage, count) > most) count -= 1
  let share = leastOfMessage
  for (let step = most; step >= 1; step = Math.floor(step / 2)) {
    if (lengthWith(share + step, count) <= most) share += step
  }
  const text = entries
    .slice(0, count)
    .map((entry) => (share < leastForBothEnds ? cut(entry, share) : shortened(entry, share)))
  return { text: text.filter(Boolean).join('\n'), count }
}

function entryFor(message: Message): string {
  if ('sys78' in message && message.sys78) return ''
  const said = histText85({ ...message, lvTask: undefined })
  const seen = cut(lvObs29(message), 900)
  const words = [said, seen].filter(Boolean).join('\n')
  return words && `${message.role === 'user' ? 'User' : 'Vexora'}: ${words}`
}
