import { shortenTitle } from '#rules/text'
import { is, type Piece, said } from '#wishes/said'

export const longestName = 60

/**
 * What a note is called that nobody has named. A long first line is called by what stands before its colon, "Lemon tart", or by its first clauses:
 * "Ferrer wants the stairs on the north side", and not "… and the sec".
 */
export function nameByText(text: string): string {
  const line = text.split('\n')[0]!.trim()
  if (line.length <= longestName) return line
  const [subject] = /^[^:：.!?]{12,60}?(?=\s?:\s|：)/u.exec(line) ?? []
  if (subject) return subject
  // "The meter says 412,7" has no border.
  const isInNumber = ({ start, end }: Piece) => /\d$/.test(line.slice(0, start)) && /^\d/.test(line.slice(end))
  const borders = said(line).pieces.filter(
    (piece) => is(piece, 'and', 'end') && !is(piece, 'too') && !isInNumber(piece),
  )
  const title = line
    .slice(0, borders.findLast(({ start }) => start <= longestName)?.start ?? 0)
    .replace(/[\s,;:，；]+$/u, '')
  return title.length >= leastTitle ? title : shortenTitle(line, longestName)
}
const leastTitle = 12
