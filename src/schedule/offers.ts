import { offer, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import type { ModelMessage } from '#models/types'

/** A job on its way to a node or at work there, as this device keeps it. It has no id yet while it waits here. */
export interface PendingJob {
  chatId: string
  jobId?: string | null
  status: string
  /** "turn" for the answer to a message. */
  type?: string
}

/** Something that is to be done at its time, as this device keeps it. */
export interface ScheduledTask {
  localId: string
  /** Its id on the relay; none when the relay has never heard of it. */
  workerId?: string | null
  text?: string
  name?: string
  kind?: string
  /** "system" for what the app does by itself. */
  origin?: string
  rule?: { kind?: string; at?: string; every?: string } | null
  /** Its next run, in milliseconds since 1970. */
  nextTs?: number | null
  done?: boolean
  delivered?: boolean
  /** What the relay says of it. */
  serverStatus147?: { status?: string; lastResult?: string; failCount?: number } | null
}

interface Asked {
  ok: boolean
  /** A sentence for the user, when it failed. */
  error?: string
}

const schedule = onFirstCall(() => import('#schedule/format'), 'postDelivery149')
type Schedule = typeof schedule

declare module '#core/late' {
  interface Offers extends Schedule {}

  interface Wishes {
    /** In the order in which they were added. With this, the Status screen shows what is coming up. */
    schedulerMirrorRead20(): ScheduledTask[]
    schedulerMirrorWrite20(tasks: readonly ScheduledTask[]): void
    schedulerRunNow20(id: string): Promise<Asked>
    /** Pauses a task of the relay or lets it run again. */
    schedulerPatch20(id: string, patch: { enabled: boolean }): Promise<Asked>
    /** True as well when the relay has it no more. */
    schedulerWorkerConfirm20(base: string, id: string, method: 'DELETE'): Promise<boolean>
    VexoJobs20: { _readPending(): PendingJob[] }
    /** A node works for the message, and its answer is still to come. */
    isAtNode86(chatId: string, messageId: string): boolean
    runProactivePassOnce104(): Promise<void>
    cancelNodeTurn86(chatId: string, messageId: string): Promise<void>
    pendingAckDrain20(chat: Chat): Promise<void>
    announceResult150(chatId: string, outcome: 'success' | 'empty' | 'failure'): void
    /** Delivers the reminders of a chat that have come due. */
    schedulerPoll20(chat: Chat): Promise<void>
    startJobs(): void
    noteBackgroundJobs(live: boolean): void
    submitNodeTurn86(
      turn: { messages: ModelMessage[]; model: string; pin: boolean },
      chatId: string,
      userMsgId20: string,
      node: string,
      signal: AbortSignal,
    ): Promise<{ ok?: true; error?: true }>
  }
}

offer(schedule)
