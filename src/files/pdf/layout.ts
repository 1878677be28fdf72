import { inColumns, readingOrder } from '#files/pdf/columns'
import {
  type Cells,
  linesOf,
  type PdfItem,
  type Placed,
  placedItems,
  rowsOf,
  tableAt,
  textOfLine,
} from '#files/pdf/pages-to-text'
import { isFigure } from '#files/tables/table'
import { largestOf } from '#rules/largest'

/** A page as the PDF reader gives it back. Heights count from its foot. */
export interface LaidPage {
  items: readonly PdfItem[]
  width: number
  height: number
}

interface Line {
  text: string
  size: number
  font: string
  y: number
  left: number
  right: number
}

type Part =
  | { kind: 'text' | 'item'; lines: string[] }
  | { kind: 'heading'; lines: string[]; look: string }
  | { kind: 'table'; cells: Cells }
  | { kind: 'page' }

/** Stands where a page ended long before its foot. */
export const pageBreak = '<!-- new page -->'

/**
 * A PDF as Markdown, with its headings, lists and tables, so that it can be made anew of its changed text. Null when a page
 * has no text: it would be lost.
 */
export function markdownOfPages(pages: readonly LaidPage[]): string | null {
  const laid = pages.map(({ items }) => placedItems(items))
  if (!laid.every((items) => items?.some(({ str }) => str.trim()))) return null
  const columns = laid.map((items) => readingOrder(items!.filter(({ str }) => str.trim())).map(linesOf))
  const usual = usualLook(columns.flat(2).map(lineOf))
  const shown = new Set<string>()
  const feet: Part[] = []
  const edges = columns.map((own, page) => own.flat().filter((line) => isAtEdge(line, pages[page]!.height)))
  const bare = new Map(edges.flatMap((lines, page) => lines.map((line) => [line, withoutNumber(line, page + 1)])))
  const parts = columns.flatMap((own, page) => {
    const { width, height } = pages[page]!
    const beside = [page - 1, page + 1].flatMap((other) => edges[other] ?? []).flatMap((line) => bare.get(line)!)
    const others = new Set(beside.map(saidBy).filter(Boolean))
    // What stands on each page is kept once, and the new pages have numbers of their own.
    const kept = (line: Placed[]): Placed[][] => {
      const forms = bare.get(line)
      if (!forms) return [line]
      if (forms[0]!.length === 0 || forms.some((one) => shown.has(saidBy(one)))) return []
      const alone = forms.find((one) => others.has(saidBy(one)))
      if (!alone) return [line]
      shown.add(saidBy(alone))
      if (!isAtFoot(line, height)) return [alone]
      // In the middle of the text, it would part a table or a sentence that goes on at the next page.
      feet.push({ kind: 'text', lines: [saidBy(alone)] })
      return []
    }
    const lowest = Math.min(...own.flat().flatMap((line) => (isAtEdge(line, height) ? [] : line[0]!.y)))
    const endsEarly = page < columns.length - 1 && lowest > height * 0.35
    const found = own.flatMap((lines) => partsOf(lines.flatMap(kept), usual, own.length > 1 ? 0 : width))
    return endsEarly ? [...found, { kind: 'page' } as const] : found
  })
  return written([...joinedTables(parts), ...feet])
}

/** A table that goes on at the next page is one, with its head once. */
function joinedTables(parts: readonly Part[]): Part[] {
  const all: Part[] = []
  /** What the page before has of it. */
  let before: Cells = []
  let head = ''
  for (const part of parts) {
    const last = all.at(-1)
    const rest = last?.kind === 'table' && part.kind === 'table' && restOf(part.cells, before, head)
    if (rest) last.cells.push(...rest)
    else if (part.kind === 'table') {
      all.push({ ...part, cells: [...part.cells] })
      head = saidIn(rowsOf(part.cells)[0]!)
    } else all.push(part)
    if (part.kind === 'table') before = part.cells
  }
  return all
}

const saidIn = (row: readonly string[]) => row.filter(Boolean).join(' | ')

/** Null where it has other columns than the table before it, or a head of its own. */
function restOf(cells: Cells, before: Cells, head: string): Cells | null {
  const [first, ...below] = rowsOf(cells) as [string[], ...string[][]]
  const isRepeated = saidIn(first) === head
  const hasHead = !isRepeated && !first.some(isFigure) && below.some((row) => row.some(isFigure))
  const columnsIn = (some: Cells) => inColumns(some)[0]!.length
  if (hasHead || columnsIn([...before, ...cells]) !== Math.max(first.length, columnsIn(before))) return null
  return isRepeated ? cells.slice(1) : cells
}

const isAtFoot = ([item]: readonly Placed[], height: number) => item!.y < height * 0.08
const isAtEdge = (line: readonly Placed[], height: number) => isAtFoot(line, height) || line[0]!.y > height * 0.92
const saidBy = (line: Placed[]) => textOfLine(line).trim()

/** "Page 2 of 5", alone or behind a name. "Tiles 12" at the foot of the first page is none. */
const pageNumber =
  /(?:^|\s[\s·|–—-]*)(?:\p{L}{1,6}\.? )?(\d{1,4})(?: ?(?:\/|\p{L}{1,4}) ?\d{1,4})?$|^[-–] ?(\d{1,4}) ?[-–]$/u

/** The line without the number of its page, where that stands apart, and where it may also end a piece, as "Road 3" does. */
function withoutNumber(line: Placed[], page: number): Placed[][] {
  const rest = (text: string) =>
    text.replace(pageNumber, (whole, one, other) => (Number(one ?? other) === page ? '' : whole))
  const alone = line.filter(({ str }) => rest(str.trim()))
  return [alone, alone.map((item) => ({ ...item, str: rest(item.str) }))]
}

function lineOf(line: Placed[]): Line {
  const longest = line.reduce((most, item) => (item.str.length > most.str.length ? item : most))
  return {
    text: textOfLine(line).trim(),
    size: Math.round((longest.height || 10) * 2) / 2,
    font: longest.fontName ?? '',
    y: line[0]!.y,
    left: Math.min(...line.map(({ x }) => x)),
    right: Math.max(...line.map(({ x, width = 0 }) => x + width)),
  }
}

interface Look {
  size: number
  font: string
  /** From one line to the next. */
  step: number
}

/** That in which most letters are set. */
function usualLook(lines: readonly Line[]): Look {
  const letters = new Map<string, number>()
  for (const { size, font, text } of lines) {
    const look = JSON.stringify({ size, font })
    letters.set(look, (letters.get(look) ?? 0) + text.length)
  }
  const { size, font } = JSON.parse(mostOf(letters) ?? '{"size":10,"font":""}') as Pick<Line, 'size' | 'font'>
  const steps = new Map<number, number>()
  for (const [at, line] of lines.entries()) {
    const step = Math.round((lines[at - 1]?.y ?? 0) - line.y)
    if (line.size === size && step > size * 0.9 && step < size * 2.5) steps.set(step, (steps.get(step) ?? 0) + 1)
  }
  return { size, font, step: mostOf(steps) ?? size * 1.2 }
}

function mostOf<Key>(counts: ReadonlyMap<Key, number>): Key | undefined {
  return [...counts].sort(([, one], [, other]) => other - one)[0]?.[0]
}

const bullet = /^[•▪◦●‣·∙■□\uF0B7\uF0A7]\s*/u
const numbered = /^\d{1,3}[.)]\s/

/** `page` is how wide the page is, where its lines go from one margin to the other. */
function partsOf(lines: readonly Placed[][], usual: Look, page: number): Part[] {
  const parts: Part[] = []
  const all = lines.map(lineOf)
  const width = Math.max(page - Math.min(...all.map(({ left }) => left)), largestOf(all.map(({ right }) => right)))
  let before: Line | undefined
  for (let at = 0; at < lines.length; ) {
    const { end, cells } = tableAt(lines, at)
    if (cells) parts.push({ kind: 'table', cells })
    else for (const line of all.slice(at, end)) before = addLine(parts, line, before, { usual, width })
    if (cells) before = undefined
    at = end
  }
  return parts
}

/** Joins the part before it, or begins another one. */
function addLine(
  parts: Part[],
  line: Line,
  before: Line | undefined,
  { usual, width }: { usual: Look; width: number },
): Line {
  const last = parts.at(-1)
  const isNear = before !== undefined && Math.abs(before.y - line.y) < (usual.step * 1.2 * line.size) / usual.size
  const look = headingLook(line, usual)
  const isItem = bullet.test(line.text) || numbered.test(line.text)
  const text = line.text.replace(bullet, '- ')
  if (look) {
    if (last?.kind === 'heading' && last.look === look && isNear) last.lines.push(text)
    else parts.push({ kind: 'heading', lines: [text], look })
  } else if (isNear && !isItem && (last?.kind === 'text' || last?.kind === 'item')) {
    const [word = ''] = line.text.split(' ', 1)
    const letter = (line.right - line.left) / Math.max(1, line.text.length)
    // The next word had no room behind the line before.
    const goesOn = before!.right + letter * (word.length + 1) > width - letter
    if (goesOn || last.kind === 'item') last.lines.push(joined(last.lines.pop()!, text))
    else last.lines.push(text)
  } else parts.push({ kind: isItem ? 'item' : 'text', lines: [text] })
  return line
}

/** A word that was parted at the end of its line is one again. */
const joined = (one: string, other: string) =>
  /\p{L}-$/u.test(one) && /^(?!(?:und|oder|and|or|et|ou|y|o|e)\s)\p{Ll}/u.test(other)
    ? one.slice(0, -1) + other
    : `${one} ${other}`

/** Larger letters, or a short line of its own in another font, which is bold most of the time. */
function headingLook({ text, size, font }: Line, usual: Look): string {
  if (text.length > 120 || !/\p{L}/u.test(text)) return ''
  if (size > usual.size * 1.12) return String(size)
  const isApart = size >= usual.size && font !== usual.font && text.length < 80 && !/[.,;:!?…]$/.test(text)
  return isApart ? 'bold' : ''
}

function written(parts: readonly Part[]): string {
  const sizes = new Set(parts.flatMap((part) => (part.kind === 'heading' && part.look !== 'bold' ? [part.look] : [])))
  const order = [...sizes].sort((one, other) => Number(other) - Number(one))
  let text = ''
  let before: Part | undefined
  for (const part of parts) {
    const [first = ''] = part.kind === 'text' ? part.lines : []
    if (before?.kind === 'text' && /[^\n]{60}[\p{L},]$/u.test(text) && /^\p{Ll}/u.test(first)) {
      // A sentence goes on at the next page.
      text += ` ${textOf(part, order)}`
      continue
    }
    if (before) text += part.kind === 'item' && before.kind === 'item' ? '\n' : '\n\n'
    text += textOf(part, order)
    before = part
  }
  return text
}

function textOf(part: Part, sizes: readonly string[]): string {
  if (part.kind === 'page') return pageBreak
  if (part.kind === 'heading') {
    const level = part.look === 'bold' ? 4 : Math.min(3, sizes.indexOf(part.look) + 1)
    return `${'#'.repeat(level)} ${literal(part.lines.join(' '))}`
  }
  if (part.kind !== 'table') return part.lines.map(literal).join('\n')
  const lines = rowsOf(part.cells)
  const width = largestOf(lines.map(({ length }) => length))
  // Markdown knows no table without a head, so one whose first row has figures gets an empty one.
  const all = lines[0]!.some(isFigure) ? [[], ...lines] : lines
  const [head, ...rows] = all.map((row) => {
    const cells = Array.from({ length: width }, (_, column) => literal(row[column] ?? '').replaceAll('|', '\\|'))
    return `| ${cells.join(' | ')} |`
  })
  return [head, `|${' --- |'.repeat(width)}`, ...rows].join('\n')
}

/** What would mean something in Markdown stays as it is. */
const literal = (text: string) =>
  text.replace(/[*`\\]|<(?=[a-z/!])|\[(?=[^\]]*\]\()/gi, '\\$&').replace(/^(?=#{1,6} |>)/, '\\')
