import type { Chat, Message } from '#core/records'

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

/** With those of earlier versions, which can be paged back to. */
function* allIn(messages: readonly Message[]): Generator<Message> {
  for (const message of messages) {
    yield message
    for (const { tail } of message.variants58 ?? []) yield* allIn(tail ?? [])
  }
}
