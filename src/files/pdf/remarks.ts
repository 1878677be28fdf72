import { type Box, boxOf } from '#documents/pdf/field-labels'
import { struckOut } from '#files/as-document'
import type { PdfItem } from '#files/pdf/pages-to-text'
import { cut, inQuotes, oneLine, shorten } from '#rules/text'

/** What somebody has put onto a page in their viewer, as the PDF reader tells of it. */
export interface Remark {
  subtype?: string
  annotationFlags?: number
  /** Left, bottom, right, top. */
  rect?: number[]
  titleObj?: { str?: string }
  contentsObj?: { str?: string }
  /** The words that it lies on. */
  overlaidText?: string
  /** Of each line that it lies on: its four corners. */
  quadPoints?: ArrayLike<number> | null
  file?: { filename?: string }
}

/** Hidden, or out of view: two bits of what a note says of itself. */
export const outOfView = 0b10_0010

/** Off the page, or too small to read, it is there for nobody. */
export const isOn = ([left, bottom, right, top]: Box, page: Box): boolean =>
  Math.min(right, page[2]) - Math.max(left, page[0]) >= smallest &&
  Math.min(top, page[3]) - Math.max(bottom, page[1]) >= smallest
const smallest = 3

const most = { remarks: 100, text: 1000, about: 80 }

/** All but what is typed onto the page, which is read as a part of it. */
const kinds = new Set(
  'Text Highlight Underline Squiggly StrikeOut Caret Ink Square Circle Line Polygon PolyLine Stamp FileAttachment'.split(
    ' ',
  ),
)

export const isSeen = ({ annotationFlags = 0, rect }: Remark, page: Box | undefined): boolean =>
  !(annotationFlags & outOfView) && (!page || isOn(boxOf(rect ?? []), page))

/** In a contract that comes back, people ask about just that: what was struck out, stamped, and noted in the margin. */
export function linesOfRemarks(notes: readonly Remark[], page?: Box): string[] {
  const lines = notes
    .filter((one) => kinds.has(one.subtype ?? '') && isSeen(one, page))
    .flatMap((one) => lineOf(one) || [])
    .slice(0, most.remarks)
  return lines.length > 0 ? ['[Comments and marks on this page]', ...lines] : []
}

function lineOf({ subtype, titleObj, contentsObj, overlaidText = '', file }: Remark): string {
  const [author, text] = [titleObj, contentsObj].map((one) => cut(oneLine(one?.str ?? ''), most.text)) as [
    string,
    string,
  ]
  const about = overlaidText.trim() && inQuotes(shorten(oneLine(overlaidText), most.about))
  const said = text && `${author || 'Somebody'}${about && ` on ${about}`}: ${text}`
  const done =
    (subtype === 'StrikeOut' && about && `${about} is struck out`) ||
    (subtype === 'Stamp' && 'A stamp, whose words are not read here') ||
    (subtype === 'FileAttachment' && `A file is attached, which is not read: ${file?.filename ?? ''}`)
  const parts = [done, said].filter(Boolean)
  return parts.length > 0 ? `• ${parts.join('. ')}` : ''
}

type Item = Pick<PdfItem, 'str' | 'transform' | 'width'>

/** The same words, with signs around those that somebody has struck out: a file that is made of them would have them hold again. */
export function withStrikes<Some extends Item>(items: readonly Some[], notes: readonly Remark[], page?: Box): Some[] {
  const strokes = notes
    .filter((one) => one.subtype === 'StrikeOut' && isSeen(one, page))
    .flatMap(({ quadPoints }) => boxesIn(Array.from(quadPoints ?? [])))
  return items.map((item) => strokes.reduce(strickenBy, item))
}

function boxesIn(corners: readonly number[]): Box[] {
  const boxes: Box[] = []
  for (let at = 0; at + 8 <= corners.length; at += 8) {
    const own = corners.slice(at, at + 8)
    const [across, up] = [own.filter((_, place) => place % 2 === 0), own.filter((_, place) => place % 2 === 1)]
    boxes.push([Math.min(...across), Math.min(...up), Math.max(...across), Math.max(...up)])
  }
  return boxes
}

/** Letters are of different width, so the stroke reaches to the nearest ends of words. */
function strickenBy<Some extends Item>(item: Some, [left, bottom, right, top]: Box): Some {
  const { str = '', transform = [], width = 0 } = item
  const [x = 0, y = 0] = transform.slice(4)
  if (!str.trim() || width <= 0 || y > top || y < bottom - 1 || right <= x || left >= x + width) return item
  const ends = [0, str.length, ...Array.from(str.matchAll(/(?<=\S)(?=\s)|(?<=\s)(?=\S)/g), ({ index }) => index)]
  const nearest = (place: number) => {
    const wanted = ((place - x) / width) * str.length
    return ends.reduce((best, one) => (Math.abs(one - wanted) < Math.abs(best - wanted) ? one : best))
  }
  const [from, to] = [nearest(left), nearest(right)]
  return { ...item, str: str.slice(0, from) + struckOut(str.slice(from, to)) + str.slice(to) }
}
