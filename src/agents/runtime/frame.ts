import { guard } from '#core/guard'
import { filled, firstChoice } from '#models/read-reply'
import { linesOf } from '#models/read-stream'
import { isRecord, listOf } from '#rules/record'
import { safely, textOf } from '#rules/text'
import { clampInt } from '#rules/whole-number'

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

export const WIND_DOWN_INSTRUCTION =
  'You have reached the step limit for this turn. Do not call any more tools. Reply with text only, and in it: say the step limit was reached, summarise what was accomplished, list what is still left to do, and recommend the next steps.'

export interface WindDown {
  instruction: string
  toolsOff: true
  summary: { done: string[]; left: string[]; next: string[]; text: string }
}

/** The last call of a turn that has used up its steps, and what the user reads when that call brings nothing. */
export function windDownInstruction(done?: unknown, left?: unknown, next?: unknown): WindDown {
  const [wasDone, isLeft, comesNext] = [done, left, next].map((list) => listOf(list).map(textOf).filter(Boolean))
  const told = (list: string[], otherwise: string) => list.join('; ') || otherwise
  const text = `Reached the step limit. Done: ${told(wasDone!, 'nothing yet')}. Still left: ${told(isLeft!, 'nothing known')}. Next: ${told(comesNext!, 'ask me what to do next')}.`
  return {
    instruction: WIND_DOWN_INSTRUCTION,
    toolsOff: true,
    summary: { done: wasDone!, left: isLeft!, next: comesNext!, text },
  }
}

export interface StepBudget {
  cap: number
  used: number
  remaining: number
  hit: boolean
}

export function stepBudget(stepsUsed?: unknown, limit?: unknown): StepBudget {
  const cap = clampInt(limit, 1, 100, 12)
  const used = clampInt(stepsUsed, 0, 100_000, 0)
  return { cap, used, remaining: Math.max(0, cap - used), hit: used >= cap }
}

export interface DrainedReply {
  text: string
  sawDone: boolean
  /** The relay has said that the service broke off, or there was nothing to read. */
  sawError: boolean
  /** How many pieces could be read. */
  lines: number
  error?: 'no-reader'
}

/** Reads a streamed answer to its very end, whatever it says in between, and hands on the whole text so far. */
export async function readSseToEnd(
  reader?: Pick<ReadableStreamDefaultReader<Uint8Array>, 'read'> | null,
  onText?: (text: string) => void,
): Promise<DrainedReply> {
  const reply: DrainedReply = { text: '', sawDone: false, sawError: false, lines: 0 }
  if (typeof reader?.read !== 'function') return { ...reply, sawError: true, error: 'no-reader' }
  for await (const { lines } of linesOf(reader)) {
    for (const line of lines) {
      if (takeLine(reply, line) && onText) guard('Showing a reply so far', () => onText(reply.text), undefined)
    }
  }
  return reply
}

/** True when the line brought text. */
function takeLine(reply: DrainedReply, line: string): boolean {
  const [, data = ''] = line.trim().split(/^data:\s*/)
  if (data === '[DONE]') reply.sawDone = true
  const event: unknown = data && safely(() => JSON.parse(data), undefined)
  if (data === '' || event === undefined) return false
  reply.lines += 1
  if (!isRecord(event)) return false
  if (event.vexora_stream_error === true) {
    reply.sawError = true
    return false
  }
  const text = filled(firstChoice(event).delta.content) ?? ''
  reply.text += text
  return text !== ''
}

export interface StepContext {
  step: number
  model: unknown
  teamFiles: unknown[]
  at: number
}

interface Resolvers {
  model?(step: number): unknown
  teamFiles?(step: number): unknown
}

/** What a step works with, read as it stands now: the user may have picked another model since the turn began. */
export function resolveStepContext(resolvers: Resolvers | null | undefined, step: number): StepContext {
  const model = guard<unknown>('Asking for the model of a step', () => resolvers?.model?.(step) ?? null, null)
  const files = guard<unknown>('Asking for the team files of a step', () => resolvers?.teamFiles?.(step), null)
  return { step, model, teamFiles: listOf(files), at: Date.now() }
}
