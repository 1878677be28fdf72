import type { EventSnapshot } from '#rules/records/event-log'

/** What a chat carries beside its messages. Records that one feature makes and reads by itself are declared there. */
declare module '#core/records' {
  interface Chat {
    /** A reply that nobody has seen yet: since when, and how it ended. */
    hasNew76?: true
    unreadAt76?: number
    newOutcome149?: ReplyOutcome
    /** The chat was opened after its build or browser task failed; the next failure takes this away. */
    attentionSeen172?: true

    eventLog20?: EventSnapshot
    /** A line that restates the next message of the user, posted right after it, and the thread it belongs to. */
    pendingRestate105?: string
    pendingThread105?: string
    /** Turns that wait for the one before them. */
    queuedTurns70?: { msgId20: string; text?: string }[]
    r6PendingQuestion20?: PendingQuestion
    summary67?: string
    /** Nothing that files said has gone into it. */
    summary67Clean?: boolean
    /** How many of its visible messages the summary covers. */
    summarizedUpTo67?: number
    /** By a message's key. */
    votes176?: Record<string, 'up' | 'down'>
    selfChat160?: {
      backend?: 'gdrive' | 'dropbox' | 'local'
      folderName?: string
      driveFolderId?: string
      artifactsFolderId?: string
      /** The ids of its files on Drive, by their names. */
      files?: Record<string, string>
    }
    parentChatId?: string
    showThinking129?: boolean
    /** The system's own chat, which no list shows among the user's. */
    mainChat78?: boolean
  }
}

export type ReplyOutcome = 'success' | 'empty' | 'failure'

export interface PendingQuestion {
  question: string
  options: { label: string; value: string; recommended?: boolean }[]
  multiple?: boolean
  freeText?: boolean
  dismissible?: boolean
}
