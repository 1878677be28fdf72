import { closestBlock } from '#agents/runtime/closest-block'
import { closestLine } from '#agents/runtime/closest-line'
import { type LineEnd, lineEndAt, runsOf, withLineEnds } from '#agents/runtime/lines'
import { textOf } from '#rules/text'

export type Stage = 'exact' | 'normalised' | 'escape' | 'dedent' | 'line-based' | 'fuzzy'

export type Edit =
  | { ok: true; stage: Stage; content: string; replaced?: number }
  | { ok: false; reason: 'empty-old-text' | 'new-must-differ' }
  | { ok: false; reason: 'not-unique'; stage: Stage; matches: number; hint: string }
  | { ok: false; reason: 'no-match' | 'oversized-span'; stage: Stage; hint: string }

const sameSigns: readonly [RegExp, string][] = [
  [/\r\n?/g, '\n'],
  [/[\u2018-\u201B]/g, "'"],
  [/[\u201C-\u201E«»]/g, '"'],
  [/[\u2013-\u2015]/g, '-'],
  [/[\u00A0\u202F\u3000]/g, ' '],
]

/** With the plain signs that models write for others, and the other way round. */
export function normaliseForMatch(text: unknown): string {
  return sameSigns.reduce((plain, [signs, sign]) => plain.replace(signs, sign), textOf(text))
}

/** How most lines of a text end. */
export function detectEol(text: unknown): LineEnd {
  const lines = textOf(text).split('\n')
  const marked = lines.slice(0, -1).filter((line) => line.endsWith('\r')).length
  return marked > lines.length - 1 - marked ? '\r\n' : '\n'
}

/** It stands before the first line of some files and belongs to none. */
const byteOrderMark = '\uFEFF'

/**
 * Puts a new text in the place that the old one means. Models seldom quote a file to the letter: the stages go from strict
 * to loose, and the first that finds exactly one place takes it. Where there may be another place, nothing is changed, and
 * the hint tells the model what it takes.
 */
export function applyEdit(
  content: string,
  oldText: string,
  newText: string,
  options?: { replaceAll?: boolean } | null,
): Edit {
  const [file, old, now] = [content, oldText, newText].map(textOf) as [string, string, string]
  if (file.startsWith(byteOrderMark) && !old.startsWith(byteOrderMark)) {
    const edit = applyEdit(file.slice(1), old, now, options)
    return edit.ok ? { ...edit, content: byteOrderMark + edit.content } : edit
  }
  if (old === '') return { ok: false, reason: 'empty-old-text' }
  const plainOld = normaliseForMatch(old)
  if (plainOld === normaliseForMatch(now)) return { ok: false, reason: 'new-must-differ' }
  const found = placesOf(file, old)
  if (found.length > 1 && !options?.replaceAll) return notUnique('exact', found.length, file, old, now)
  if (found.length > 0) return { ok: true, stage: 'exact', ...exchanged(file, old, now, found[0]!) }
  return (
    asNormalised(file, plainOld, now) ??
    asEscaped(file, old, now) ??
    asLines(file, old, plainOld, now) ?? {
      ok: false,
      reason: 'no-match',
      stage: 'fuzzy',
      hint: editMissHint(file, old, now),
    }
  )
}

function notUnique(stage: Stage, matches: number, file: string, old: string, now: string): Edit {
  return { ok: false, reason: 'not-unique', stage, matches, hint: editMissHint(file, old, now) }
}

/** Also those that overlap: either may be meant. */
function placesOf(text: string, piece: string): number[] {
  const places: number[] = []
  for (let at = text.indexOf(piece); at >= 0; at = text.indexOf(piece, at + 1)) places.push(at)
  return places
}

/** Each time that the old text stands there. Where it begins with a line feed, the whole end of that line goes with it. */
function exchanged(file: string, old: string, now: string, first: number): { content: string; replaced: number } {
  const pieces = file.split(old)
  const last = pieces.pop()!
  const isEnd = old.startsWith('\n')
  const before = pieces.map((piece) => (isEnd && piece.endsWith('\r') ? piece.slice(0, -1) : piece))
  const content = [...before, last].join(withLineEnds(now, lineEndAt(file, first)))
  return { content, replaced: pieces.length }
}

function spliced(file: string, start: number, length: number, now: string, end: LineEnd): string {
  return file.slice(0, start) + withLineEnds(now, end) + file.slice(start + length)
}

function asNormalised(file: string, plainOld: string, now: string): Edit | null {
  const [place, other] = placesOf(normaliseForMatch(file), plainOld)
  if (place === undefined || other !== undefined) return null
  const start = placeBefore(file, place)
  const length = placeBefore(file, place + plainOld.length) - start
  const end = file.slice(start, start + length).includes('\r\n') ? '\r\n' : lineEndAt(file, start)
  return { ok: true, stage: 'normalised', content: spliced(file, start, length, now, end) }
}

/** Normalising makes one sign of two at the end of a line, and nowhere else. */
function placeBefore(file: string, plainPlace: number): number {
  let place = plainPlace
  for (let at = file.indexOf('\r\n'); at >= 0 && at < place; at = file.indexOf('\r\n', at + 2)) place += 1
  return place
}

const escapes: Readonly<Record<string, string>> = { n: '\n', t: '\t', r: '\r' }

/** For a model that has written "\n" where the file has a new line. */
function asEscaped(file: string, old: string, now: string): Edit | null {
  const decoded = old.replace(/\\([ntr'"\\`])/g, (_, sign: string) => escapes[sign] ?? sign)
  const [place, other] = decoded === old ? [] : placesOf(file, decoded)
  if (place === undefined || other !== undefined) return null
  return { ok: true, stage: 'escape', content: exchanged(file, decoded, now, place).content }
}

/** Looks for whole lines, whatever stands around them. */
function asLines(file: string, old: string, plainOld: string, now: string): Edit | null {
  const raw = file.split('\n')
  const plain = plainLines(file)
  const wanted = plainOld.split('\n')
  const put = (stage: Stage, start: number, count: number, text: string): Edit => {
    const from = raw.slice(0, start).join('\n').length + (start > 0 ? 1 : 0)
    const lines = raw
      .slice(start, start + count)
      .join('\n')
      .replace(/\r$/, '')
    return { ok: true, stage, content: spliced(file, from, lines.length, text, lineEndAt(file, from)) }
  }
  const shifted = () => {
    const start = shiftedRun(plain, wanted)
    if (start === null) return null
    const there = plain.slice(start, start + wanted.length)
    return put('dedent', start, wanted.length, reindented(there, wanted, now))
  }
  const alike = () => {
    const [start, other] = runsOf(plain, wanted)
    return start === undefined || other !== undefined ? null : put('line-based', start, wanted.length, now)
  }
  const closest = () => {
    const block = closestBlock(plain, wanted)
    if (!block) return null
    const { start, count, places } = block
    if (places > 1) return notUnique('fuzzy', places, file, old, now)
    if (!spanOk130(raw.slice(start, start + count).join('\n').length, old.length)) return oversized
    const text = withoutAir(now, wanted)
    const there = plain.slice(start, start + count)
    const isShifted = indentOf(there[0]!) !== indentOf(wanted.find(isFull)!)
    return put('fuzzy', start, count, isShifted ? reindented(there, wanted, text) : text)
  }
  // Some models leave out the indentation altogether: that is tried once nothing else stands there.
  const ways = commonIndent(wanted) > 0 ? [shifted, alike, closest] : [alike, shifted, closest]
  for (const way of ways) {
    const edit = way()
    if (edit) return edit
  }
  return null
}

/** As many as the file has: a carriage return alone ends none of them. */
function plainLines(file: string): string[] {
  return normaliseForMatch(file.replace(/\r(?!\n)/g, ' ')).split('\n')
}

const isFull = (line: string) => line.trim() !== ''

/** A block begins and ends with lines that hold something. So many empty ones around them stay where they are. */
function withoutAir(now: string, wanted: readonly string[]): string {
  const lines = now.split('\n')
  const before = Math.min(wanted.findIndex(isFull), Math.max(0, lines.findIndex(isFull)))
  const behind = Math.min(
    wanted.length - 1 - wanted.findLastIndex(isFull),
    lines.length - 1 - lines.findLastIndex(isFull),
  )
  return lines.slice(before, lines.length - behind).join('\n')
}

/** The largest stretch that may stand for an old text of that length. */
export function spanOk130(length: number, oldLength: number): boolean {
  const [more, times] = oldLength > 500 ? [500, 4] : [3, 2]
  return length <= Math.max(oldLength + more, oldLength * times)
}

const oversized: Edit = {
  ok: false,
  reason: 'oversized-span',
  stage: 'fuzzy',
  hint: 'Refusing replacement because the matched span is much larger than oldString. Re-read the file and provide the full exact oldString for the intended replacement.',
}

const indentOf = (line: string) => line.length - line.trimStart().length

/** How far all lines are indented that hold anything. */
function commonIndent(lines: readonly string[]): number {
  const indents = lines.filter(isFull).map(indentOf)
  return indents.length > 0 ? Math.min(...indents) : 0
}

const dedented = (lines: readonly string[], by = commonIndent(lines)) => lines.map((line) => line.slice(by))

/** The one place where the same lines stand, only further in or out. */
function shiftedRun(plain: readonly string[], wanted: readonly string[]): number | null {
  const lines = dedented(wanted)
  const fits = (start: number) => {
    return dedented(plain.slice(start, start + lines.length)).every((line, place) => line === lines[place])
  }
  const without = (indented: readonly string[]) => indented.map((line) => line.trimStart())
  const runs = runsOf(without(plain), without(lines))
  const found = runs.findIndex(fits)
  return found < 0 || runs.slice(found + 1).some(fits) ? null : runs[found]!
}

/**
 * The new lines as far in as the old ones stand in the file. Where the old ones begin with a line that is further in than
 * the others, the new ones move by as much as those.
 */
function reindented(there: readonly string[], wanted: readonly string[], now: string): string {
  const lines = now.split(/\r?\n/)
  const isFirstDeeper = indentOf(wanted.find(isFull)!) > commonIndent(wanted)
  const cut = isFirstDeeper ? Math.min(commonIndent(wanted), commonIndent(lines)) : commonIndent(lines)
  const indent = there.find(isFull)!.slice(0, commonIndent(there))
  return dedented(lines, cut)
    .map((line) => line && indent + line)
    .join('\n')
}

/** Tells a model why its old text is nowhere, and shows what comes closest to it. */
export function editMissHint(content: unknown, oldText: unknown, newText?: unknown): string {
  const [file, now] = [textOf(content), textOf(newText)]
  if (now && file.includes(now)) return 'already applied — the new text is already in the file.'
  const wanted = normaliseForMatch(oldText).split('\n').filter(isFull)
  if (wanted.length === 0) return 'no match found.'
  const lines = file.split('\n')
  const closest = closestLine(plainLines(file), wanted)
  const first = Math.max(0, closest - 1)
  const shown = lines.slice(first, closest + 2).map((line, place) => `${first + place + 1}: ${line}`)
  return ['closest lines:', ...shown].join('\n')
}
