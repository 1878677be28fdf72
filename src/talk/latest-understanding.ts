import type { Written } from '#wishes/blocks'
import type { Understanding } from '#wishes/intents'
import type { Deed } from '#wishes/wish'

declare module '#builder/conversation' {
  interface Conversation {
    /** What the chat's latest understood message asked for. */
    lastUnderstanding20?: Understanding | null
    lastUnderstandDiag20?: UnderstandDiagnostics
    /** A build may start only in a turn that was understood. */
    buildAuthTurn34?: { status: 'OK' } | null
  }
}

/** A requirement that was left out, and why. */
export interface Dropped {
  claim_id: string
  code: string
}

/** One call that was made to understand a message. It never holds words of the message or of an answer. */
export interface UnderstandAttempt {
  /** A leg's name, with "-correction" for a second try at valid JSON. */
  provider: string
  attempt: number
  startedMs: number
  elapsedMs: number
  outcome:
    | 'ROUTER_OK'
    | 'ROUTER_REJECTED'
    | 'ROUTER_UNSURE'
    | 'ROUTER_ERROR'
    | 'RECEIVED'
    | 'EMPTY_RESPONSE'
    | 'PROVIDER_TIMEOUT'
    | 'PROVIDER_ERROR'
  responseLen: number
  code?: string
  /** No host was reached. */
  net20?: boolean
  /** What came of the answer that was received. */
  parse?: string
}

/** How a message came to be understood: codes, counts and times alone. */
export interface UnderstandDiagnostics {
  /** Why no model's understanding holds, where that is so. */
  reason: string
  intent: string | null
  want: boolean
  requirements: number
  dropped: string[]
  droppedCodes: string[]
  elapsedMs: number
  stage: string
  attempts32?: UnderstandAttempt[]
}

/** What a message was understood to want. */
export interface Reading {
  understanding: Understanding
  /** The message orders several things, or its words alone have told what. The first has the understanding above. */
  deeds?: Deed[]
  /** What a quick model has ordered. Whether the user wants it is judged before it is done. */
  orders?: Written[]
  /** No model has sorted the message: the one that answers decides whether something is to be done. */
  isOpen?: true
  /** What a quick model could not make out, and how it would read it. The one that answers sees the whole talk. */
  unclear?: string
  /** Absent where code read the message by itself. */
  diag?: UnderstandDiagnostics
  dropped?: Dropped[]
}
