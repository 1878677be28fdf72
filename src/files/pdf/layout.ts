import { readingOrder } from '#files/pdf/columns'
import { linesOf, type PdfItem, type Placed, placedItems, tableAt, textOfLine } from '#files/pdf/pages-to-text'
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
  | { kind: 'table'; rows: string[][] }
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
  const parts = columns.flatMap((own, page) => {
    const { width, height } = pages[page]!
    const isAtEdge = ([item]: readonly Placed[]) => item!.y < height * 0.08 || item!.y > height * 0.92
    // What stands on each page is kept once, and the new pages have numbers of their own.
    const isKept = (line: Placed[]) => {
      const text = textOfLine(line).trim()
      if (!isAtEdge(line)) return true
      if (isNumberOf(page + 1, text) || shown.has(text)) return false
      shown.add(text)
      return true
    }
    const lowest = Math.min(...own.flat().flatMap((line) => (isAtEdge(line) ? [] : line[0]!.y)))
    const endsEarly = page < columns.length - 1 && lowest > height * 0.35
    const found = own.flatMap((lines) => partsOf(lines.filter(isKept), usual, own.length > 1 ? 0 : width))
    return endsEarly ? [...found, { kind: 'page' } as const] : found
  })
  return written(parts)
}

/** "Tiles 12" at the foot of the first page is none. */
const isNumberOf = (page: number, text: string) => pageNumber.test(text) && Number(/\d+/.exec(text)![0]) === page
const pageNumber = /^(?:\p{L}{1,6}\.? )?\d{1,4}(?: ?(?:\/|\p{L}{1,4}) ?\d{1,4})?$|^[-–] ?\d{1,4} ?[-–]$/u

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
    const { end, rows } = tableAt(lines, at)
    if (rows) parts.push({ kind: 'table', rows })
    else for (const line of lines.slice(at, end)) before = addLine(parts, lineOf(line), before, { usual, width })
    if (rows) before = undefined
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
  const width = largestOf(part.rows.map(({ length }) => length))
  // Markdown knows no table without a head, so one whose first row has figures gets an empty one.
  const all = part.rows[0]!.some(isFigure) ? [[], ...part.rows] : part.rows
  const [head, ...rows] = all.map((row) => {
    const cells = Array.from({ length: width }, (_, column) => literal(row[column] ?? '').replaceAll('|', '\\|'))
    return `| ${cells.join(' | ')} |`
  })
  return [head, `|${' --- |'.repeat(width)}`, ...rows].join('\n')
}

/** What would mean something in Markdown stays as it is. */
const literal = (text: string) =>
  text.replace(/[*`\\]|<(?=[a-z/!])|\[(?=[^\]]*\]\()/gi, '\\$&').replace(/^(?=#{1,6} |>)/, '\\')
