/** A change of a text by its lines, which are counted from 1. What no change names stays as it is. */
export interface LineEdit {
  line: number
  /** "set" puts these lines in its place, "add" behind it (behind 0: before the first), "cut" takes it out. */
  kind: 'set' | 'add' | 'cut'
  text: string[]
}

/** How a model is shown the text, and how it answers. */
export function numbered(lines: readonly string[]): string {
  return lines.map((line, place) => `${place + 1}| ${line}`).join('\n')
}

const mark = /^\s*(\d{1,6})([+-]?)\|(?: (.*)|(.*))$/

/**
 * Reads the lines that a model gave back. Null when it answered in another form. A line without a number belongs to the
 * one before it; what comes after a blank is the model's own talk.
 */
export function readEdits(reply: string, count: number): LineEdit[] | null {
  const edits: LineEdit[] = []
  let isOpen = false
  for (const line of reply.split('\n')) {
    const [, number, sign, spaced, close] = mark.exec(line) ?? []
    if (number === undefined) {
      if (!line.trim() || /^\s*`{3,}/.test(line)) isOpen = false
      else if (isOpen) edits.at(-1)!.text.push(line)
      continue
    }
    const place = Number(number)
    if (place > count || (place === 0 && sign !== '+')) return null
    const kind = sign === '+' ? 'add' : sign === '-' ? 'cut' : 'set'
    edits.push({ line: place, kind, text: kind === 'cut' ? [] : [spaced ?? close ?? ''] })
    isOpen = kind !== 'cut'
  }
  return edits.length > 0 ? edits : null
}

/** What leads from one text to the other. Only the stretch between the first and the last difference is touched. */
export function editsBetween(before: readonly string[], after: readonly string[]): LineEdit[] {
  let start = 0
  while (start < before.length && start < after.length && before[start] === after[start]) start += 1
  let same = 0
  const most = Math.min(before.length, after.length) - start
  while (same < most && before[before.length - 1 - same] === after[after.length - 1 - same]) same += 1
  const old = before.slice(start, before.length - same)
  const now = after.slice(start, after.length - same)
  const edits: LineEdit[] = old.flatMap((text, place): LineEdit[] => {
    const line = start + place + 1
    if (place >= now.length) return [{ line, kind: 'cut', text: [] }]
    return text === now[place] ? [] : [{ line, kind: 'set', text: [now[place]!] }]
  })
  const more = now.slice(old.length)
  if (more.length > 0) edits.push({ line: start + old.length, kind: 'add', text: more })
  return edits
}

/** What becomes of each line: what stands before and behind it, and in its place. */
export interface Fate {
  text: string[]
  /** New lines behind it. */
  added: string[]
}

/** One for each line, after one for the place before the first. */
export function fatesOf(lines: readonly string[], edits: readonly LineEdit[]): Fate[] {
  const fates: Fate[] = [[], ...lines.map((line) => [line])].map((text) => ({ text, added: [] }))
  for (const { line, kind, text } of edits) {
    if (kind === 'add') fates[line]!.added.push(...text)
    else fates[line]!.text = text
  }
  return fates
}

export function applyEdits(lines: readonly string[], edits: readonly LineEdit[]): string[] {
  return fatesOf(lines, edits).flatMap(({ text, added }) => [...text, ...added])
}
