import { grouped } from '#files/tables/asked'
import { monthNames } from '#rules/time/periods'
import { once } from '#rules/worked-out-once'

/** A line or a sentence of a contract. Without the number of its own clause, it is the same in an edition with one clause more. */
export interface Clause {
  /** As it stands there. */
  text: string
  /** “12”, “3.1” */
  number: string
  /** What it says, with a gap for each clause that it refers to. */
  says: string
  refersTo: readonly string[]
}

/** “Clause”, “§”, “Ziffer”, “art.”, and not “no.”, which a garage has as well */
const named = String.raw`(?:§+|第|(?<!\p{L})(?:(?:art|sec|cl|abs|ziff|para)\.|(?:claus|cláus|artic|artik|artíc|artig|secti|secci|sezio|seção|parag|pará|párr|absat|absä|ziffe|punkt|punto|apartad|alinea|comma)\p{L}*))\s*`
const count = String.raw`\d{1,3}(?:\.\d{1,3}){0,4}`
const heading = String.raw`(?:\[(?:sub)?section: )?`
const numbered = new RegExp(String.raw`^\s*${heading}(${named}|\(|)(${count})([-–.):ºª条]*)\s+(?=(\S+))`, 'iu')
/** “See clause 12”, “nach § 3 Abs. 2” */
const reference = new RegExp(String.raw`(${named})(${count})(?!\d)`, 'giu')

/** As they stand there, where nothing tells how they are numbered. */
export const asLines = (lines: readonly string[]): Clause[] =>
  lines.map((text) => ({ text, number: '', says: text, refersTo: [] }))

/**
 * “3 rooms” and “3. April” begin with a number too, and so may any line: “due on the / 3. day of each month”. Those of clauses count on, from the one before
 * or to the next one that is written alike.
 */
export function clausesOf(lines: readonly string[]): Clause[] {
  const marks = lines.map((text) => {
    const [mark = '', before = '', number = '', behind = '', next = ''] = numbered.exec(text) ?? []
    const isMark = (before.trim() || behind || number.includes('.')) && !isMonth(next)
    return isMark ? { length: mark.length, number, way: `${before.trim()}#${behind}` } : null
  })
  const counted = new Set(
    [
      ...grouped(
        marks.filter((mark) => mark !== null),
        ({ way }) => way,
      ).values(),
    ].flatMap(countingOn),
  )
  return lines.map((text, place) => {
    const mark = marks[place]
    const { length = 0, number = '' } = mark && counted.has(mark) ? mark : {}
    const refersTo: string[] = []
    const says = text.slice(length).replace(reference, (_, word: string, found: string) => {
      refersTo.push(found)
      return `${word}…`
    })
    return { text, number, says, refersTo }
  })
}

const months = once(() => new Set(monthNames().map(({ text }) => text.trim())))
const isMonth = (word: string) => months().has(word.toLowerCase().replace(/\P{L}+$/u, ''))

/** Those that follow another one or are followed. What stands between two that do belongs to neither. */
function countingOn<Mark extends { number: string }>(marks: readonly Mark[]): Mark[] {
  const found: Mark[] = []
  for (const [place, mark] of marks.entries()) {
    const [last, next] = [found.at(-1), marks[place + 1]]
    if ((last && follows(last.number, mark.number)) || (next && follows(mark.number, next.number))) found.push(mark)
  }
  return found
}

/** “3.2” is followed by “3.3”, “3.2.1” or “4”. */
function follows(number: string, next: string): boolean {
  const [before, after] = [number, next].map((one) => one.split('.').map(Number)) as [number[], number[]]
  const same = after.slice(0, -1).every((part, at) => part === before[at])
  return same && after.at(-1) === (before[after.length - 1] ?? 0) + 1
}

/**
 * “PRIMERA.- …”, “IV. …”, “b) …”: what clauses begin with in both versions, in the same order, whatever they say. Null where it tells of what follows, as
 * in “Rent: 900”.
 */
export function labelledAlike(before: readonly string[], after: readonly string[]): [Clause[], Clause[]] | null {
  const labelsOf = (lines: readonly string[]) => [...new Set(lines.flatMap((line) => label.exec(line)?.[1] ?? []))]
  const [short, long] = [labelsOf(before), labelsOf(after)].sort((one, other) => one.length - other.length) as [
    string[],
    string[],
  ]
  if (short.length < 3 || short.some((one, place) => one !== long[place])) return null
  const read = (lines: readonly string[]) =>
    lines.map((text): Clause => {
      const [mark = '', number = ''] = label.exec(text) ?? []
      return { text, number, says: text.slice(mark.length), refersTo: [] }
    })
  return [read(before), read(after)]
}
const label = /^\s*(\p{L}{1,16}(?: \p{L}{1,16})?[.):][-–.]*)\s+(?=\S)/u
