import type { Authorization } from '#builder/job-record'
import type { BuildSpec } from '#builder/requirements'

/** A file that a plan names, with the requirements that it serves. */
export interface ShownFile {
  path: string
  desc: string
  req: string[]
}

/** The plan that was shown to the user, and of what description it was drawn. */
export interface StagedPlan {
  files: ShownFile[]
  /** What people would call it. */
  project?: string
  specHash?: string
  /** Stays the same when the user says the same again. */
  specCanonical34?: string
  specRevision20?: number
  /** What was left out, and why. Old records hold bare paths. */
  dropped32?: (DroppedFile | string)[]
}

export interface DroppedFile {
  path: string
  reason: string
}

/** What a step of the talk about a build has made of the turn. */
export interface Settled {
  handled: boolean
  /** The build waits for another one. */
  queued?: true
}

declare module '#builder/conversation' {
  interface Conversation {
    /** What is to be built, as it was shown to the user last. */
    stagedSpec20?: BuildSpec | null
    /** The plan that was shown last; the stage tells whether it waits for a yes. */
    stagedPlan20?: StagedPlan | null
    /** What was found in the browser for the next build. The user says what it is for. */
    seedSpec20?: BuildSpec | null
    /** Of the chat's current build. */
    lastAuthorization20?: Authorization | null
    /** The description has moved while a plan waits for its yes. */
    pendingReconciliation35?: { at: number; revision20: number } | null
    /** The one question about an empty description has been asked. */
    clarificationAsked114?: true
  }
}
