import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/** What has become of one file. */
export interface DiffEntry {
  path: string
  kind: 'added' | 'deleted' | 'changed' | 'moved'
  /** Lines, without the ends. */
  added: string[]
  removed: string[]
  /** Where a moved one lies now. */
  moveTo?: string
}

/** The files of a build: their texts by their paths. */
export type FileMap = Record<string, string>

export interface LineDiff {
  added: string[]
  removed: string[]
  changed: number
}

/** Which lines are new and which are gone. Those that only stand elsewhere are neither. */
export function diffLines(before: unknown, after: unknown): LineDiff {
  const [old, now] = [before, after].map((text) => textOf(text).split('\n')) as [string[], string[]]
  const added = without(now, old)
  const removed = without(old, now)
  return { added, removed, changed: added.length + removed.length }
}

/** Each line of the others takes away one that is the same. */
function without(lines: readonly string[], others: readonly string[]): string[] {
  const left = new Map<string, number>()
  for (const line of others) left.set(line, (left.get(line) ?? 0) + 1)
  return lines.filter((line) => {
    const count = left.get(line) ?? 0
    if (count > 0) left.set(line, count - 1)
    return count === 0
  })
}

export interface TurnDiff {
  files: DiffEntry[]
  changedFiles: number
  /** A line for each file. */
  text: string
}

/** What has changed from one state of a build's files to another. */
export function turnDiff(start: unknown, end: unknown): TurnDiff {
  const [old, now] = [recordOf(start), recordOf(end)]
  const paths = [...new Set([...Object.keys(old), ...Object.keys(now)])].sort()
  const files = paths.flatMap((path): DiffEntry[] => {
    const [before, after] = [old, now].map((files) => (Object.hasOwn(files, path) ? textOf(files[path]) : null))
    if (before === after) return []
    if (before === null) return [{ path, kind: 'added', added: after!.split('\n'), removed: [] }]
    if (after === null) return [{ path, kind: 'deleted', added: [], removed: before!.split('\n') }]
    const { added, removed } = diffLines(before, after)
    return [{ path, kind: 'changed', added, removed }]
  })
  const lines = files.map(
    ({ path, kind, added, removed }) => `${path} (${kind}, +${added.length} / -${removed.length} lines)`,
  )
  return { files, changedFiles: files.length, text: lines.join('\n') || 'No files changed.' }
}
