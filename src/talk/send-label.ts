import { appendChatMessage20, messageKey } from '#chats/message'
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { late } from '#core/late'
import type { Chat, Message } from '#core/records'
import { isAnswering, runningGenerations } from '#core/running'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { isWhole } from '#core/state-as-records'
import { followOtherTabs, save } from '#core/storage'
import { isAnsweredElsewhere, onceFree } from '#core/tabs'
import { isTemporary } from '#core/temporary'
import { isQueued, removeQueued20 } from '#relay/offline-queue'
import { pendingTurn177 } from '#render/failure-answers'
import { isAtNode86 } from '#schedule/pending-jobs'
import { holdFlush } from '#talk/flush-lock'
import { talkSays } from '#talk/says'
import { setStatus } from '#talk/status'
import type { Turn } from '#talk/turn-record'

declare module '#core/records' {
  interface Chat {
    /** By message: how often an interrupted turn has been taken up, in all ways together. */
    resumeCount81?: Record<string, number>
  }
  interface Message {
    queuedTurn70?: true
  }
}

const mostResumes = 3

/** No label means that the message went through. */
export function markSendState20(chat: Chat, message: Message | null, label?: Message['sendState20']): void {
  if (!message) return
  setLabel(message, label)
  save(chat)
}

export function setLabel(message: Message | null, label?: Message['sendState20']): void {
  if (!message) return
  if (label) message.sendState20 = label
  else {
    delete message.sendState20
    delete message.readSoFar
  }
}

export function lastUserMessage20(chat: Chat): Message | null {
  return chat.messages.findLast((message) => message.role === 'user') ?? null
}

export function findMessage(chat: Chat, id: string | null | undefined): Message | null {
  return (id && chat.messages.findLast((message) => messageKey(message) === id)) || null
}

/** The same message has been sent again since, so its label and its answer are the other turn's. */
export function isSentAnew({ generation, message }: Turn): boolean {
  return runningGenerations().some(
    (other) => other !== generation && message?.id20 && other.messageId20 === message.id20,
  )
}

/** Counts one more resume of the message; false when there have been enough. */
export function resumeTries81(chat: Chat, messageId: string | undefined): boolean {
  if (!messageId) return true
  const counts = chat.resumeCount81 ?? {}
  const count = Object.hasOwn(counts, messageId) ? counts[messageId]! : 0
  if (count >= mostResumes) return false
  chat.resumeCount81 = { ...counts, [messageId]: count + 1 }
  save(chat)
  return true
}

export function resumesSpent(chat: Chat, messageId: string | undefined): boolean {
  const counted = messageId && Object.hasOwn(chat.resumeCount81 ?? {}, messageId) ? chat.resumeCount81![messageId]! : 0
  return counted >= mostResumes || (chat.pendingGen57?.tries ?? 0) >= mostResumes
}

export function noteResumeExhausted81(chat: Chat, messageId: string | undefined): void {
  setLabel(findMessage(chat, messageId), 'failed')
  delete chat.pendingGen57
  appendChatMessage20(chat, {
    role: 'assistant',
    content: talkSays(chat)('failure.interrupted'),
    failure: { kind: 'interrupted' },
    ts: Date.now(),
  })
  chat.updated = Date.now()
  // Nothing is finished later any more.
  if (chat.id === state.currentChatId) setStatus('')
  save(chat)
  // What was written meanwhile has waited for this answer.
  late.sendWaiting?.(chat.id)
}

/** A message leaves the offline queue by its entry, never by its text: two equal messages are two entries. */
export function leaveQueue(message: Message | null): void {
  if (!message?.queueId20) return
  removeQueued20(message.queueId20)
  delete message.queueId20
}

/**
 * What was stopped is neither sent later nor taken up again. Others that were written without a connection still wait for
 * their own answers.
 */
export function stopTurnCleanup81(chatId: string, messageId?: string): void {
  const chat = state.chats[chatId]
  if (!chat) return
  const message = messageId ? findMessage(chat, messageId) : lastUserMessage20(chat)
  if (!messageId && isQueued(message?.queueId20)) return
  delete chat.pendingGen57
  leaveQueue(message)
  if (message?.sendState20 === 'sending') delete message.sendState20
  save(chat)
  holdFlush(false)
}

/** At the start: "sending" stays only where something will still send the message. Chats that are read later follow then. */
export function settleSendLabels20(chats: readonly Chat[] = Object.values(state.chats)): void {
  const settled = chats.filter(
    (chat) => isWhole(chat.id) && !isTemporary(chat) && !isAnswering(chat.id) && settle(chat),
  )
  if (settled.length > 0) save()
}

/** Whoever stops giving signs of life for a message has stored its answer, which may still have to come in here. */
export async function settleInStep(chat: Chat): Promise<void> {
  const sending = chat.messages.filter(({ sendState20 }) => sendState20 === 'sending')
  if (sending.length === 0) return
  const silent = sending.filter(({ id20 }) => !isAnsweredElsewhere(id20))
  if (silent.length > 0) await followOtherTabs()
  if (!isAnswering(chat.id) && settle(chat, silent)) save(chat)
}

/** True when a label of the chat had to change. */
function settle(chat: Chat, silent: readonly Message[] = chat.messages): boolean {
  if (isResumable(chat)) return false
  const unsent = chat.messages.filter((message) => message.sendState20 === 'sending' && !willBeSent(chat, message))
  const lost = unsent.filter((message) => silent.includes(message) && !isAnsweredElsewhere(message.id20))
  // Should the other tab close before it has the answer, nobody else would tell.
  for (const message of unsent) if (!lost.includes(message)) onceFree(message.id20!, settleAgain)
  for (const message of lost) message.sendState20 = 'failed'
  return lost.length > 0
}

async function settleAgain(): Promise<void> {
  await followOtherTabs()
  settleSendLabels20()
  repaint()
}

export function willBeSent(chat: Chat, message: Message): boolean {
  if (message.queueId20 && isQueued(message.queueId20)) return true
  if (message.id20 && isAtNode86(chat.id, message.id20)) return true
  return Boolean(message.queuedTurn70 && chat.queuedTurns70?.some((row) => row.msgId20 === message.id20))
}

function isResumable(chat: Chat): boolean {
  const message = pendingTurn177(chat)
  return message !== null && !turnAlreadyReplied81(chat, message.id20) && !resumesSpent(chat, message.id20)
}
