import { guard } from '#core/guard'
import { isRecord } from '#core/readers'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { whenShown } from '#kit/page'
import { postEventBus132 } from '#relay/events'
import { type EventLog, type EventRecord, mapEventType132, reviveEventLog } from '#rules/records/event-log'

const mostRecords = 200

/**
 * The one way into a chat's log. It never fails its writer, and the next `save` stores the record.
 * Other devices learn the title alone, and of a temporary chat nothing.
 */
export function logChatEvent20(chat: Chat, kind: string, data?: Record<string, unknown>): EventRecord | null {
  return guard(
    'Logging an event of a chat',
    () => {
      const log = reviveEventLog(chat.eventLog20, Date.now)
      dropCopies(log)
      if (kind === 'system') emptyReplaced(log, data?.replacesSeq)
      const record = log.append(mapEventType132(kind), data)
      const tooMany = Math.max(0, log.kept - mostRecords)
      log.records.splice(0, tooMany)
      log.dropped += tooMany
      chat.eventLog20 = log.snapshot()
      if (!isTemporary(chat)) announce(chat, record)
      return record
    },
    null,
  )
}

export interface SideEffect {
  /** The path that will be written. */
  file: string
  kind: string
}

/** A file may be written only when this answers true: what is about to happen is then on record, whatever follows. */
export function checkpointStep20(chat: Chat, job: { id?: string } | null, step: SideEffect): boolean {
  if (!logChatEvent20(chat, 'work', { jobId: job?.id ?? null, outcome: 'started', step })) return false
  return isTemporary(chat) || save()
}

/** Logs of earlier versions hold the words of each message once more. */
function dropCopies({ records }: EventLog): void {
  for (const [index, { data }] of records.entries()) {
    if (!isRecord(data) || !data.id20 || data.content === undefined) continue
    const { content: _, ...rest } = data
    records[index] = { ...records[index]!, data: rest }
  }
}

/** Each turn writes its prompt anew; without this, old prompts would fill the device's store. */
function emptyReplaced(log: EventLog, seq: unknown): void {
  const index = log.records.findIndex((record) => record.type === 'system' && record.seq === seq)
  const replaced = log.records[index]
  if (replaced) log.records[index] = { ...replaced, data: { ...(replaced.data as object), text: '' } }
}

function announce(chat: Chat, { type, data, at }: EventRecord): void {
  const title = (data as { title?: unknown } | null)?.title
  const row = { type, chatId: chat.id, title: typeof title === 'string' ? title.slice(0, 200) : null, at }
  // Nobody waits for it, least of all the message on its way to the screen.
  void whenShown().then(() => guard('Announcing an event of a chat', () => postEventBus132(row), undefined))
}
