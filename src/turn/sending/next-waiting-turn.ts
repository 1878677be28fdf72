/*
 * Takes up the turns that wait in a chat, one for each call. drainQueuedTurns70 walks the rows in
 * order, drops those with nothing left to do, and then either starts a turn or hands the message
 * to the offline queue. The start is put off by a timer, and the set of starting chats bridges
 * that gap, so a second call can't start the same turn twice.
 */
import { isBuilding } from '#builder/job/lock'
import { turnAlreadyReplied81 } from '#chats/messages/is-answered'
import type { Chat, Message } from '#core/records'
import { isAnswering } from '#core/running'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { shouldQueue } from '#relay/connection'
import { queueMessage } from '#relay/offline-queue'
import { findMessage, noteResumeExhausted81, resumesSpent, resumeTries81, setLabel } from '#talk/send-label'
import { start } from '#turn/sending/send'
import { filesOf } from '#turn/sending/send-again'

/** Chats whose next turn starts in a moment. */
const starting = new Set<string>()

/** Starts the next turn that waits in the open chat. True when one starts, or has moved into the offline queue. */
export function drainQueuedTurns70(chatId: string): boolean {
  const chat = state.chats[chatId]
  if (!chat || !isFree(chat) || starting.has(chatId)) return false
  // Rows without a user's message, already answered or out of tries are dropped and the loop goes
  // on. A failed message ends it and keeps its row, so nothing behind it overtakes it.
  for (const row of [...(chat.queuedTurns70 ?? [])]) {
    const message = findMessage(chat, row.msgId20)
    if (message?.role !== 'user') drop(chat, row.msgId20)
    else if (message.sendState20 === 'failed') return false
    else if (turnAlreadyReplied81(chat, message.id20)) {
      drop(chat, row.msgId20)
      delete chat.pendingGen57
      if (message.sendState20 === 'sending') setLabel(message)
      save(chat)
    } else if (resumesSpent(chat, message.id20)) {
      drop(chat, row.msgId20)
      noteResumeExhausted81(chat, message.id20)
    } else if (shouldQueue()) return queue(chat, message, row.text || message.content)
    else {
      starting.add(chatId)
      setTimeout(() => run(chat, message, row.text || message.content))
      return true
    }
  }
  return false
}

function isFree(chat: Chat): boolean {
  return state.currentChatId === chat.id && !isTemporary(chat) && !isAnswering(chat.id) && !isBuilding(chat)
}

function drop(chat: Chat, messageId: string): void {
  chat.queuedTurns70 = chat.queuedTurns70?.filter(({ msgId20 }) => msgId20 !== messageId)
  delete findMessage(chat, messageId)?.queuedTurn70
  save()
}

function queue(chat: Chat, message: Message, text: string): boolean {
  // When no entry comes back, the row stays where it is. Otherwise the message gets the entry's id
  // before its row is dropped, so it is held in one of the two places throughout.
  const entry = queueMessage(text, chat.id)
  if (!entry) return false
  message.queueId20 = entry.id
  drop(chat, message.id20!)
  return true
}

/** The row stays until its turn is confirmed. */
function run(chat: Chat, message: Message, text: string): void {
  // The mark goes before the check. If the chat is no longer free, the row is still there and a
  // later call can take it up.
  starting.delete(chat.id)
  if (!isFree(chat)) return
  if (!resumeTries81(chat, message.id20)) {
    drop(chat, message.id20!)
    noteResumeExhausted81(chat, message.id20)
    return
  }
  const said = { text, whose: 'unknown', files: filesOf(message), messageId: message.id20 } as const
  void start({ ...said, chatId: chat.id, fresh: false })
}
