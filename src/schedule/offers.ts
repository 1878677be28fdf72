import { offer, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { nowDoes } from '#models/abilities'
import type { ModelMessage } from '#models/types'
import { watchTheClock } from '#schedule/clock'
import type { Firing } from '#schedule/firing'
import { type Reminder, schedulerMirrorRead20, schedulerMirrorWrite20 } from '#schedule/mirror'

/** A job on its way to a node or at work there, as this device keeps it. It has no id yet while it waits here. */
export interface PendingJob {
  chatId: string
  jobId?: string | null
  status: string
  /** "turn" for the answer to a message. */
  type?: string
}

export type { Reminder as ScheduledTask } from '#schedule/mirror'

const schedule = {
  watchTheClock,
  schedulerMirrorRead20,
  schedulerMirrorWrite20,
  /** Whoever writes in a chat has seen what was told there. Mostly nothing was, so nothing is loaded. */
  async pendingAckDrain20(chat: Chat): Promise<void> {
    if (chat.pendingAcks20 || chat.pendingAck20) await (await import('#schedule/acks')).pendingAckDrain20(chat)
  },
  ...onFirstCall(() => import('#schedule/poll'), 'schedulerPoll20'),
  ...onFirstCall(() => import('#schedule/format'), 'postDelivery149'),
  ...onFirstCall(() => import('#schedule/run-now'), 'schedulerRunNow20'),
  ...onFirstCall(() => import('#schedule/hooks'), 'runHooks147'),
  ...onFirstCall(() => import('#schedule/client'), 'schedulerPatch20', 'schedulerWorkerConfirm20'),
}
type Schedule = typeof schedule

declare module '#core/late' {
  interface Offers extends Schedule {}

  interface Wishes {
    VexoJobs20: { _readPending(): PendingJob[] }
    /** A node works for the message, and its answer is still to come. */
    isAtNode86(chatId: string, messageId: string): boolean
    cancelNodeTurn86(chatId: string, messageId: string): Promise<void>
    announceResult150(chatId: string, outcome: 'success' | 'empty' | 'failure'): void
    startJobs(): void
    noteBackgroundJobs(live: boolean): void
    submitNodeTurn86(
      turn: { messages: ModelMessage[]; model: string; pin: boolean },
      chatId: string,
      userMsgId20: string,
      node: string,
      signal: AbortSignal,
    ): Promise<{ ok?: true; error?: true }>

    /** Says of what a connected service does by itself that it did; empty for everything else. */
    schedulerBgNote74(task: Firing | Reminder): string
    /** `speak` says that this very text was to be read aloud; otherwise the user's setting decides. */
    speakDeliveryText117(text: string, options: { speak: boolean }): Promise<unknown>
    processTtsRetries117(): Promise<void>
    renderNextEpisode117(seriesId: unknown): Promise<{ ok: boolean; title?: string; error?: string } | null>
  }
}

offer(schedule)
nowDoes('reminders')
