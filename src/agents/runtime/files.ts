import { type FileMap, type TurnDiff, turnDiff } from '#agents/runtime/diffs'
import { type TaggedError, taggedError } from '#agents/runtime/failures'
import { inLines } from '#rules/in-line'
import { isRecord, listOf, recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import { clampInt } from '#rules/whole-number'

/** The most lines of one read. */
export const READ_CAP = 2000
/** In characters. */
const longestLine = 2000

export interface ReadPage {
  text: string
  offset: number
  limit: number
  /** Null at the end of the text. */
  nextOffset: number | null
  truncated: boolean
  totalLines: number
}

/** A part of a file for a model, each line with its number. */
export function readPaged(text: unknown, from?: unknown, most?: unknown): ReadPage {
  const lines = textOf(text).split('\n')
  const offset = clampInt(from, 0, lines.length, 0)
  const limit = clampInt(most, 1, READ_CAP, 200)
  const page = lines.slice(offset, offset + limit).map((line, place) => {
    const isLong = line.length > longestLine
    const shown = isLong ? `${cut(line, longestLine)}... (line truncated to ${longestLine} chars)` : line
    return `${offset + place + 1}: ${shown}`
  })
  const next = offset + page.length
  const truncated = next < lines.length
  if (truncated) page.push(`[…truncated — continue reading with offset: ${next}]`)
  const nextOffset = truncated ? next : null
  return { text: page.join('\n'), offset, limit, nextOffset, truncated, totalLines: lines.length }
}

export interface MutationQueue {
  /** Changes of one file go one after another. What fails is told to its own caller alone. */
  run<Result>(path: string, change: () => Result | Promise<Result>): Promise<Result>
  /** Whether anything has ever been queued for the file. */
  pending(path: string): boolean
}

export function createMutationQueue(): MutationQueue {
  const next = inLines()
  const seen = new Set<string>()
  return {
    run(path, change) {
      seen.add(textOf(path))
      return next(textOf(path), async () => {
        // Never inside the caller's own step.
        await null
        return change()
      })
    },
    pending: (path) => seen.has(textOf(path)),
  }
}

export interface Snapshot {
  at: number
  files: FileMap
}

export function captureSnapshot(files: unknown): Snapshot {
  return { at: Date.now(), files: copyOf(files) }
}

const copyOf = (files: unknown): FileMap =>
  Object.fromEntries(Object.entries(recordOf(files)).map(([path, text]) => [path, textOf(text)]))

export function diffSnapshots(before: unknown, after: unknown): TurnDiff {
  return turnDiff(recordOf(before).files, recordOf(after).files)
}

export interface Restored {
  files: FileMap
  /** Files that were made since, which are gone now. */
  dropped: string[]
}

export function restoreSnapshot(snapshot: unknown, current: unknown): Restored {
  const files = copyOf(recordOf(snapshot).files)
  return { files, dropped: Object.keys(recordOf(current)).filter((path) => !Object.hasOwn(files, path)) }
}

export interface Reverted extends Restored {
  /** From how it was right before to how it is now. */
  revertDiff: TurnDiff
  at: number
}

export function revertWithDiff(snapshot: unknown, current: unknown): Reverted {
  const restored = restoreSnapshot(snapshot, current)
  return { ...restored, revertDiff: turnDiff(copyOf(current), restored.files), at: Date.now() }
}

export function outputLimitMessage(name?: string): string {
  const tool = textOf(name) || 'tool'
  return `The ${tool} call was cut off before its arguments were complete (output limit). Break the payload into smaller ${tool} calls and reissue with complete arguments.`
}

export function failureExcerpt(
  input: unknown,
  length?: unknown,
): { excerpt: string; totalLength: number; truncated: boolean } {
  const text = textOf(input)
  const excerpt = cut(text, clampInt(length, 10, 2000, 200))
  return { excerpt, totalLength: text.length, truncated: excerpt.length < text.length }
}

export function toolFailureMessage(name?: string, input?: unknown, reason?: string): string {
  const { excerpt, totalLength, truncated } = failureExcerpt(input)
  return `The ${textOf(name) || 'tool'} call failed (${textOf(reason) || 'unknown'}). What was attempted (${totalLength} chars): ${excerpt}${truncated ? '…' : ''}`
}

export interface UnfinishedCalls {
  ok: boolean
  unfinished: { id: string; name: string }[]
  /** Names the first of them. */
  error: TaggedError | null
}

/** A call that has begun and never ended fails by name, where it would else be passed over in silence. */
export function checkUnfinishedToolCalls(calls: unknown): UnfinishedCalls {
  const unfinished = listOf(calls)
    .filter(isRecord)
    .filter(({ started, state }) => started === true || state === 'started')
    .filter((call) => call.finished !== true && call.state !== 'finished' && !('result' in call))
    .map(({ id, name }) => ({ id: textOf(id) || textOf(name) || 'unnamed', name: textOf(name) }))
  const [first] = unfinished
  return { ok: !first, unfinished, error: first ? taggedError('tool-call-unfinished', first.id) : null }
}
