import type { DiffEntry, FileMap } from '#agents/runtime/diffs'
import { lineEndAt, runsOf } from '#agents/runtime/lines'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'

const operations = ['add', 'update', 'delete', 'move'] as const
export type Operation = (typeof operations)[number]

/** What a patch does to one file. */
export interface Hunk {
  path: string
  op: Operation | null
  lines: string[]
  /** The line of the patch that names the file. */
  at: number
  /** Where a file is moved to. */
  target?: string
}

export interface ParsedPatch {
  ok: boolean
  hunks: Hunk[]
  errors: string[]
}

const fileHeader = /^---\s+(\S+)\s*$/
const operationLine = new RegExp(`^@@\\s+(${operations.join('|')})(.*)$`)

/** Reads the whole patch before anything of it is done. */
export function parsePatch(patch: unknown): ParsedPatch {
  const hunks: Hunk[] = []
  const errors: string[] = []
  textOf(patch)
    .split('\n')
    .map((line) => line.replace(/\r$/, ''))
    .forEach((line, place) => {
      const hunk = hunks.at(-1)
      const [, path] = fileHeader.exec(line) ?? []
      const [, operation, target = ''] = operationLine.exec(line) ?? []
      if (path) hunks.push({ path, op: null, lines: [], at: place + 1 })
      else if (operation && !hunk) errors.push(`hunk at line ${place + 1} has no file header`)
      else if (operation) {
        hunk!.op = operation as Operation
        if (target.trim()) hunk!.target = target.trim()
      } else if (hunk) {
        if (line || hunk.lines.length > 0) hunk.lines.push(line)
      } else if (line.trim()) errors.push(`line ${place + 1} outside any hunk`)
    })
  for (const { path, op } of hunks) if (!op) errors.push(`hunk for ${path} has no @@ operation`)
  if (hunks.length === 0) errors.push('empty patch: no hunks')
  return { ok: errors.length === 0, hunks, errors }
}

/** What a hunk says of the file's lines, in their order. */
export interface HunkLine {
  sign: '+' | '-' | ' '
  text: string
}

/** Models leave out the blank of an empty line. At both ends such a line is only air. */
export function hunkLines({ lines }: Pick<Hunk, 'lines'>): HunkLine[] {
  const telling = lines.filter((line) => /^(?:[-+ ]|$)/.test(line))
  const first = telling.findIndex(Boolean)
  const last = telling.findLastIndex(Boolean)
  return telling
    .slice(Math.max(first, 0), last + 1)
    .map((line) => ({ sign: (line[0] ?? ' ') as HunkLine['sign'], text: line.slice(1) }))
}

/** The lines that a hunk finds in the file, or that it leaves there: the old and the new text for `applyEdit`. */
export function sideOf(lines: readonly HunkLine[], gone: '+' | '-'): string[] {
  return lines.filter(({ sign }) => sign !== gone).map(({ text }) => text)
}

type Refused =
  | 'add-exists'
  | 'delete-missing'
  | 'move-missing-target'
  | 'move-missing'
  | 'move-exists'
  | 'update-missing'
  | 'update-context-missing'

export type AppliedPatch =
  | { ok: true; files: FileMap; diffs: DiffEntry[] }
  | { ok: false; reason: 'parse-failed'; errors: string[]; diffs: [] }
  | {
      ok: false
      reason: Refused
      path: string
      /** The first of the lines that don't stand in the file, or stand there more than once. */
      line?: string
      /** What the hunks before would have done. */
      diffs: DiffEntry[]
    }

type Outcome = DiffEntry | { reason: Refused; line?: string }

/** Does all that a patch says, or nothing of it: the files that were given stay as they are. */
export function applyPatch(given: unknown, patch: unknown): AppliedPatch {
  const { ok, hunks, errors } = parsePatch(patch)
  if (!ok) return { ok: false, reason: 'parse-failed', errors, diffs: [] }
  const files = new Map(Object.entries(recordOf(given)).map(([path, text]) => [path, textOf(text)]))
  const diffs: DiffEntry[] = []
  for (const hunk of hunks) {
    const outcome = ways[hunk.op!](files, hunk)
    if ('reason' in outcome) return { ok: false, ...outcome, path: hunk.path, diffs }
    diffs.push(outcome)
  }
  return { ok: true, files: Object.fromEntries(files), diffs }
}

type Files = Map<string, string>

const ways: Record<Operation, (files: Files, hunk: Hunk) => Outcome> = { add, update, delete: remove, move }

function add(files: Files, hunk: Hunk): Outcome {
  const { path } = hunk
  if (files.has(path)) return { reason: 'add-exists' }
  const added = linesWith('+', hunk)
  files.set(path, added.join('\n'))
  return { path, kind: 'added', added, removed: [] }
}

const linesWith = (sign: HunkLine['sign'], hunk: Hunk) =>
  hunkLines(hunk)
    .filter((line) => line.sign === sign)
    .map(({ text }) => text)

function remove(files: Files, { path }: Hunk): Outcome {
  const text = files.get(path)
  if (text === undefined) return { reason: 'delete-missing' }
  files.delete(path)
  return { path, kind: 'deleted', added: [], removed: text.split('\n') }
}

function move(files: Files, { path, target }: Hunk): Outcome {
  const text = files.get(path)
  if (!target) return { reason: 'move-missing-target' }
  if (text === undefined) return { reason: 'move-missing' }
  if (files.has(target)) return { reason: 'move-exists' }
  files.delete(path)
  files.set(target, text)
  return { path, kind: 'moved', added: [], removed: [], moveTo: target }
}

function update(files: Files, hunk: Hunk): Outcome {
  const { path } = hunk
  const text = files.get(path)
  if (text === undefined) return { reason: 'update-missing' }
  const lines = hunkLines(hunk)
  const wanted = sideOf(lines, '+')
  const now = wanted.length > 0 ? replaceRun(text, lines, wanted) : append(text, linesWith('+', hunk))
  if (now === null) return { reason: 'update-context-missing', line: wanted[0]! }
  files.set(path, now)
  return { path, kind: 'changed', added: linesWith('+', hunk), removed: linesWith('-', hunk) }
}

/** Each with its own end, which only the last may lack. */
const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+$/g) ?? []

/** Null unless the lines stand in the text, one behind the other, exactly once. What is kept stays to the letter. */
function replaceRun(text: string, lines: readonly HunkLine[], wanted: readonly string[]): string | null {
  const there = linesOf(text)
  const bare = there.map((line) => line.replace(/\r?\n$/, ''))
  const [start, other] = runsOf(bare, wanted)
  if (start === undefined || other !== undefined) return null
  const before = there.slice(0, start).join('')
  const end = lineEndAt(text, before.length)
  let place = start
  const run = lines
    .flatMap(({ sign, text: line }) => {
      if (sign === '+') return [line]
      place += 1
      return sign === ' ' ? [there[place - 1]!] : []
    })
    .map((line) => (line.endsWith('\n') ? line : line + end))
    .join('')
  const after = there.slice(place).join('')
  // Only the last line of a file may have no end.
  return before + (after || text.endsWith('\n') ? run : run.replace(/\r?\n$/, '')) + after
}

/** Behind the last line. A file that ends with a line break still does. */
function append(text: string, added: readonly string[]): string {
  if (added.length === 0) return text
  const end = lineEndAt(text, 0)
  if (text === '') return added.join(end)
  return text.endsWith('\n') ? text + added.map((line) => line + end).join('') : text + end + added.join(end)
}
