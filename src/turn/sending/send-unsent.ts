/*
 * Sends messages from the offline queue, one turn at a time, when the main tab has a proven
 * connection. Each flush catches up with the other tabs and loads the chat before it picks an
 * entry. Entries whose message is answered or has no tries left are dropped, and the flush goes on
 * to the next.
 */
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import { isMainTab } from '#core/main-tab'
import { missingParts } from '#core/missing-parts'
import type { Chat, Message } from '#core/records'
import { isAnswering } from '#core/running'
import { openChat, state } from '#core/state'
import { followOtherTabs, save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { isProven } from '#relay/connection'
import { _readQueue, type QueueEntry } from '#relay/offline-queue'
import { holdFlush, isFlushHeld } from '#talk/flush-lock'
import { leaveQueue, markSendState20, noteResumeExhausted81, resumeTries81 } from '#talk/send-label'
import { start } from '#turn/sending/send'
import { filesOf } from '#turn/sending/send-again'
import { writeMessage } from '#turn/sending/write-message'

/** Sends the oldest message that waits, in its own chat. The entry stays until its turn has really ended. */
export async function flushQueue(): Promise<boolean> {
  if (!maySend()) return false
  // The message may have been written in another tab.
  if (!(await followOtherTabs())) return false
  const { chatId } = next() ?? {}
  if (chatId) await wholeChat(chatId)
  // Things may have changed during the waits, so the conditions are checked and the entry is
  // picked anew.
  return maySend() && sendNext()
}

function maySend(): boolean {
  return !isFlushHeld() && isMainTab() && isProven() && missingParts.size === 0 && _readQueue().length > 0
}

/**
 * An entry whose chat isn't in the state is passed over and stays queued. A null chatId means the
 * open chat.
 */
function next(): QueueEntry | undefined {
  return _readQueue().find(({ chatId }) => chatId === null || Object.hasOwn(state.chats, chatId))
}

function sendNext(): boolean | Promise<boolean> {
  const entry = next()
  const chat = entry && (entry.chatId === null ? openChat() : state.chats[entry.chatId])
  // A busy chat ends the flush; later entries don't overtake it.
  if (!entry || !chat || isAnswering(chat.id)) return false
  // The queue id ties message and entry together, so another try finds the message instead of
  // writing it twice.
  const message = chat.messages.find((one) => one.queueId20 === entry.id) ?? write(chat, entry)
  if (turnAlreadyReplied81(chat, message.id20)) {
    leaveQueue(message)
    delete chat.pendingGen57
    markSendState20(chat, message, message.sendState20 === 'sending' ? undefined : message.sendState20)
    return flushQueue()
  }
  if (!resumeTries81(chat, message.id20)) {
    leaveQueue(message)
    noteResumeExhausted81(chat, message.id20)
    return flushQueue()
  }
  // Held before the start, so that no second flush begins meanwhile. If no turn is registered
  // right after the call, the hold is released and the result is false.
  holdFlush(true)
  const order = {
    chatId: chat.id,
    text: entry.text,
    whose: 'unknown' as const,
    files: filesOf(message),
    messageId: message.id20,
    writtenAt: entry.ts,
  }
  void start({ ...order, fresh: false, fromQueue: true, background: chat.id !== state.currentChatId })
  holdFlush(isAnswering(chat.id))
  return isFlushHeld()
}

function write(chat: Chat, { text, id }: QueueEntry): Message {
  const message = writeMessage(chat, text, 'unknown', { queueId20: id, sendState20: 'sending' })
  chat.updated = Date.now()
  save(chat)
  return message
}
