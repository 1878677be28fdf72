/** A change of a text by its lines, which are counted from 1. What no change names stays as it is. */
export interface LineEdit {
  line: number
  /**
   * "set" puts these lines in its place, "add" behind it (behind 0: before the first), "cut" takes it out. "note" is a
   * comment in its margin, as Word has them, and "order" names the slides of a deck as they are to follow each other. For
   * "slide", the line is the number of a slide: behind it comes a new one with that title and these points, or it goes when
   * there is no text.
   */
  kind: 'set' | 'add' | 'cut' | 'note' | 'order' | 'slide'
  text: string[]
}

/** How a model is shown the text, and how it answers. */
export function numbered(lines: readonly string[]): string {
  return lines.map((line, place) => `${place + 1}| ${line}`).join('\n')
}

/** A stretch in which two texts differ: from which line to which, in each of them. */
export interface Stretch {
  old: readonly [from: number, to: number]
  now: readonly [from: number, to: number]
}

/** Beyond it, two texts count as different from the first difference to the last one. */
const mostComparisons = 4_000_000

/** Where two texts differ. Blanks at the end of a line, which nobody sees, are no difference. */
export function stretchesBetween(before: readonly string[], after: readonly string[]): Stretch[] {
  const [one, other] = [before, after].map((lines) => lines.map((line) => line.trimEnd())) as [string[], string[]]
  let start = 0
  while (start < one.length && start < other.length && one[start] === other[start]) start += 1
  let [end, ending] = [one.length, other.length]
  while (end > start && ending > start && one[end - 1] === other[ending - 1]) [end, ending] = [end - 1, ending - 1]
  const [height, width] = [end - start, ending - start]
  if (height === 0 && width === 0) return []
  if (height * width > mostComparisons) return [{ old: [start, end], now: [start, ending] }]
  const common = commonLines(one.slice(start, end), other.slice(start, ending))
  const found: Stretch[] = []
  let [from, begin] = [0, 0]
  for (const [place, partner] of [...common, [height, width] as const]) {
    if (place > from || partner > begin) {
      found.push({ old: [start + from, start + place], now: [start + begin, start + partner] })
    }
    ;[from, begin] = [place + 1, partner + 1]
  }
  return found
}

/** The longest row of lines that stand in both in the same order, by their places. */
function commonLines(one: readonly string[], other: readonly string[]): [number, number][] {
  const width = other.length + 1
  const lengths = new Uint32Array((one.length + 1) * width)
  for (let row = one.length - 1; row >= 0; row -= 1) {
    for (let column = other.length - 1; column >= 0; column -= 1) {
      const at = row * width + column
      lengths[at] =
        one[row] === other[column] ? lengths[at + width + 1]! + 1 : Math.max(lengths[at + width]!, lengths[at + 1]!)
    }
  }
  const found: [number, number][] = []
  let [row, column] = [0, 0]
  while (row < one.length && column < other.length) {
    const at = row * width + column
    if (one[row] === other[column]) found.push([row++, column++])
    else if (lengths[at + width]! >= lengths[at + 1]!) row += 1
    else column += 1
  }
  return found
}

/** What leads from one text to the other. */
export function editsBetween(before: readonly string[], after: readonly string[]): LineEdit[] {
  return stretchesBetween(before, after).flatMap(({ old, now }) => {
    const fresh = after.slice(...now)
    const edits = before.slice(...old).map((_, place): LineEdit => {
      const line = old[0] + place + 1
      return place < fresh.length ? { line, kind: 'set', text: [fresh[place]!] } : { line, kind: 'cut', text: [] }
    })
    const more = fresh.slice(edits.length)
    return more.length > 0 ? [...edits, { line: old[1], kind: 'add', text: more }] : edits
  })
}

/** What becomes of each line: what stands before and behind it, and in its place. */
export interface Fate {
  text: string[]
  /** New lines behind it. */
  added: string[]
  notes: string[]
}

/** One for each line, after one for the place before the first. */
export function fatesOf(lines: readonly string[], edits: readonly LineEdit[]): Fate[] {
  const fates: Fate[] = [[], ...lines.map((line) => [line])].map((text) => ({ text, added: [], notes: [] }))
  for (const { line, kind, text } of edits) {
    if (kind === 'add') fates[line]!.added.push(...text)
    else if (kind === 'note') fates[line]!.notes.push(...text)
    else if (kind !== 'order' && kind !== 'slide') fates[line]!.text = text
  }
  return fates
}

export function applyEdits(lines: readonly string[], edits: readonly LineEdit[]): string[] {
  return fatesOf(lines, edits).flatMap(({ text, added }) => [...text, ...added])
}
