import type { Box } from '#documents/pdf/field-labels'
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
  !(annotationFlags & outOfView) && (!page || isOn((rect ?? [0, 0, 0, 0]) as unknown as Box, page))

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
