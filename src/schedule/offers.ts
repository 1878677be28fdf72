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

declare module '#core/late' {
  interface Wishes {
    VexoJobs20: { _readPending(): PendingJob[] }
    activeGoals(): number
    /** A node works for the message, and its answer is still to come. */
    isAtNode86(chatId: string, messageId: string): boolean
    /** Shows one goal with all that belongs to it. */
    openGoal104(id: string): void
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
