import { stretchesBetween } from '#rules/text-changes'

/** A change of a text by its lines, which are counted from 1. What no change names stays as it is. */
export interface LineEdit {
  line: number
  /**
   * "set" puts these lines in its place, "add" behind it (behind 0: before the first), and "cut" takes it out. "lead" puts
   * them before it: where a table ends above the line, "add" behind the line before would put them into the table. "note"
   * is a comment in its margin, as Word has them, and "order" names the slides of a deck as they are to follow each other.
   * For "slide", the line is the number of a slide: behind it comes a new one with that title and these points, or it goes
   * when there is no text.
   */
  kind: 'set' | 'add' | 'lead' | 'cut' | 'note' | 'order' | 'slide'
  text: string[]
}

/** How a model is shown the text, and how it answers. */
export function numbered(lines: readonly string[]): string {
  return lines.map((line, place) => `${place + 1}| ${line}`).join('\n')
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
  /** New lines before it. */
  leads: string[]
  text: string[]
  /** New lines behind it. */
  added: string[]
  notes: string[]
}

/** One for each line, after one for the place before the first. */
export function fatesOf(lines: readonly string[], edits: readonly LineEdit[]): Fate[] {
  const fates: Fate[] = [[], ...lines.map((line) => [line])].map((text) => ({ leads: [], text, added: [], notes: [] }))
  for (const { line, kind, text } of edits) {
    if (kind === 'add') fates[line]!.added.push(...text)
    else if (kind === 'lead') fates[line]!.leads.push(...text)
    else if (kind === 'note') fates[line]!.notes.push(...text)
    else if (kind !== 'order' && kind !== 'slide') fates[line]!.text = text
  }
  return fates
}

export function applyEdits(lines: readonly string[], edits: readonly LineEdit[]): string[] {
  return fatesOf(lines, edits).flatMap(({ leads, text, added }) => [...leads, ...text, ...added])
}
