import type { Span } from '#documents/pdf/blocks'
import { type Letters, rightToLeft, type Setter } from '#documents/pdf/letters'

/** A piece of a line, set in one way. */
export interface Piece extends Span {
  by: Setter
  width: number
  /** A new line may begin with it. */
  canBegin: boolean
}

const words = new Intl.Segmenter(undefined, { granularity: 'word' })
const graphemes = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
/** Full stops, closing brackets and the like never begin a line. */
const clings = /^[\p{Pe}\p{Pf}\p{Po}々ーゝゞぁぃぅぇぉっゃゅょァィゥェォッャュョ]/u

/** Parts text into lines that are no wider than they may be. There is always one, be it empty. */
export function linesOf(spans: readonly Span[], size: number, room: number, letters: Letters): Piece[][] {
  const lines: Piece[][] = [[]]
  let used = 0
  const begin = () => {
    lines.push([])
    used = 0
  }
  for (const group of groupsOf(spans, size, letters)) {
    if (group[0]!.text === '\n') {
      begin()
      continue
    }
    const width = widthOf(group)
    const isBlank = group.every(({ text }) => !text.trim())
    if (used + width > room && used > 0 && !isBlank) begin()
    // Blanks at a break belong to neither line; at the beginning of a text they are meant.
    if (isBlank && used === 0 && lines.length > 1 && lines.at(-2)!.length > 0) continue
    for (const piece of width > room ? split(group, size, letters) : group) {
      if (used + piece.width > room && used > 0 && width > room) begin()
      lines.at(-1)!.push(piece)
      used += piece.width
    }
  }
  return lines.map(joined(size, letters))
}

export function widthOf(pieces: readonly Piece[]): number {
  return pieces.reduce((sum, { width }) => sum + width, 0)
}

/** What can't be parted between two lines, such as a bold word with the comma behind it. */
function* groupsOf(spans: readonly Span[], size: number, letters: Letters): Generator<Piece[]> {
  let group: Piece[] = []
  for (const piece of piecesOf(spans, size, letters)) {
    if (piece.canBegin && group.length > 0) {
      yield group
      group = []
    }
    group.push(piece)
  }
  if (group.length > 0) yield group
}

function* piecesOf(spans: readonly Span[], size: number, letters: Letters): Generator<Piece> {
  let afterBlank = true
  for (const span of spans) {
    const { bold, italic, code, href, struck } = span
    for (const { text, by } of letters.pieces(span.text)) {
      for (const word of by === 'device' ? deviceWords(text) : text.split(/(\n|[^\S\n]+)/)) {
        if (!word) continue
        const isBlank = !word.trim()
        const canBegin = isBlank || afterBlank || (by === 'device' && !clings.test(word))
        const width = word === '\n' ? 0 : letters.width(word, by, size, span)
        // A text has hundreds of thousands of these: all with the same members, they are made at once.
        yield { text: word, bold, italic, code, href, struck, by, canBegin, width }
        afterBlank = isBlank
      }
    }
  }
}

/** Words of languages that write none apart, or the words between blanks. */
function deviceWords(text: string): string[] {
  if (rightToLeft.test(text)) return text.split(/(\n|[^\S\n]+)/)
  return Array.from(words.segment(text), ({ segment }) => segment)
}

/** A word that no line has room for, such as a long address, sign by sign. */
function split(group: readonly Piece[], size: number, letters: Letters): Piece[] {
  return group.flatMap((piece) =>
    Array.from(graphemes.segment(piece.text), ({ segment }) => ({
      ...piece,
      text: segment,
      width: letters.width(segment, piece.by, size, piece),
    })),
  )
}

/** What is set in the same way is written at once, so that words can be found and copied whole. */
const joined =
  (size: number, letters: Letters) =>
  (line: readonly Piece[]): Piece[] => {
    const pieces: Piece[] = []
    for (const piece of line) {
      const last = pieces.at(-1)
      const isSame =
        last &&
        last.by === piece.by &&
        last.bold === piece.bold &&
        last.italic === piece.italic &&
        last.code === piece.code &&
        last.href === piece.href &&
        last.struck === piece.struck
      if (isSame) {
        last.text += piece.text
        last.width += piece.width
      } else pieces.push({ ...piece })
    }
    // What the device draws, such as Arabic, is shaped as a whole.
    for (const piece of pieces)
      if (piece.by === 'device') piece.width = letters.width(piece.text, 'device', size, piece)
    return pieces
  }
