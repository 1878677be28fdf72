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
