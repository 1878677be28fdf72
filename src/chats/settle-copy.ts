import type { Chat, Message } from '#core/records'
import { listOf, recordOf } from '#rules/record'

/** Work that belongs to the chat it was begun in. */
const unfinished = [
  'pendingGen57',
  'underWay',
  'queuedTurns70',
  'pendingAcks20',
  'pendingAck20',
  'conv20',
  'queueId20',
  'tabBeside',
]

/**
 * A copy of a chat shows what was done in the first one, and goes on with none of it: otherwise the next start would
 * drive a browser, send a message or build something a second time.
 */
export function settleCopy(chat: Chat): Chat {
  const messages = [...allIn(chat.messages)]
  const records: Record<string, unknown>[] = [chat, ...messages] as never
  for (const record of records) for (const name of unfinished) delete record[name]
  for (const message of messages) {
    if (message.sendState20 === 'sending') delete message.sendState20
    delete message.lvCard2?.sessionId
    const task = message.lvTask as Record<string, unknown> | undefined
    if (!task) continue
    delete task.sessionId
    task.ended = true
    if (task.status === 'working' || task.status === 'needs-you') task.status = 'cancelled'
  }
  // Two chats would write over each other's copies.
  delete chat.selfChat160
  const job = chat.buildJob as Record<string, unknown> | undefined
  if (job && ['planning', 'building', 'verifying'].includes(String(job.status))) {
    job.status = 'paused'
    delete job.authorization20
  }
  return chat
}

/**
 * Out of a backup, which may be old or somebody else's: what was on its way then goes out when the user presses "Try
 * again".
 */
export function settleRestored(chat: Chat): Chat {
  const waiting = new Set(listOf(chat.queuedTurns70).map((row) => recordOf(row).msgId20))
  const last = chat.messages.at(-1)
  const isUnsent = (message: Message) =>
    message.sendState20 === 'sending' ||
    (message.id20 !== undefined && waiting.has(message.id20)) ||
    (message === last && chat.pendingGen57 !== undefined)
  const unsent = chat.messages.filter((message) => message.role === 'user' && isUnsent(message))
  settleCopy(chat)
  for (const message of unsent) message.sendState20 = 'failed'
  return chat
}

/** With those of earlier versions, which can be paged back to. */
function* allIn(messages: readonly Message[]): Generator<Message> {
  for (const message of messages) {
    yield message
    for (const { tail } of message.variants58 ?? []) yield* allIn(tail ?? [])
  }
}
