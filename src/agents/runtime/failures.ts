import { textOf } from '#rules/text'

/** What the user reads of each failure, before and after the name of what it is about. */
const sentences = {
  'chat-not-found': ['That chat (', ') is no longer here — it may have been deleted.'],
  'build-not-found': ['That build (', ') is no longer here — start it again from the chat.'],
  'file-not-found': ['The file ', ' is not in this build.'],
  'job-not-found': ['That job (', ') is no longer here.'],
  'step-failed': ['Step ', ' could not finish — nothing was half-written.'],
  'tool-call-unfinished': [
    'A tool call (',
    ') started but never finished, so the step was stopped instead of guessing.',
  ],
  'model-empty': ['The answer from ', ' came back empty — nothing was sent as a reply.'],
  'permission-denied': ['That action (', ') is not allowed by your rules.'],
  'edit-no-match': ['That edit did not match anything in ', ' — nothing was changed.'],
  'stream-closed': ['The reply from ', ' stopped halfway — it was not sent as complete.'],
} as const

export type FailureType = keyof typeof sentences

export const taggedErrorTypes: readonly FailureType[] = Object.keys(sentences) as FailureType[]

/** A failure that callers tell apart by its type, never by its words. */
export class TaggedError extends Error {
  override name = 'TaggedError'
  readonly type: FailureType
  readonly code: string
  /** What it is about; null when nobody said. */
  readonly refId: string | null

  constructor(type: FailureType, id: string) {
    const [before, after] = sentences[type]
    const isService = type === 'model-empty' || type === 'stream-closed'
    super(before + (id || (isService ? 'the service' : '')) + after)
    this.type = type
    this.code = `VEXORA_${type.toUpperCase().replaceAll('-', '_')}`
    this.refId = id || null
  }
}

/** Made, but not thrown. */
export function taggedError(type: string, id?: unknown): TaggedError {
  const isKnown = taggedErrorTypes.includes(type as FailureType)
  return new TaggedError(isKnown ? (type as FailureType) : 'step-failed', textOf(id))
}
