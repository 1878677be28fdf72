import { plainOf } from '#documents/office/rich-text'
import { largestOf } from '#rules/largest'

const mostLetters = 34

/** A table with more columns is read across the longer side of the page. */
export const mostUpright = 6

/** Each column gets room by what stands in it, and none so little that its words are broken. */
export function columnWidths(rows: readonly (readonly string[])[], room: number): number[] {
  const count = rows.reduce((most, { length }) => Math.max(most, length), 1)
  const looked = rows.slice(0, 200)
  const wanted = Array.from({ length: count }, (_, column) => {
    const texts = looked.flatMap((cells) => plainOf(cells[column] ?? '').split('\n'))
    const longest = Math.min(mostLetters, largestOf(texts.map(lettersIn), 3))
    const word = largestOf(
      texts.flatMap((text) => text.split(/[\s/-]+/).map(lettersIn)),
      3,
    )
    return Math.max(longest, Math.min(word, mostLetters)) + 2.5
  })
  // Columns of one kind, such as the days of a week, look best when they are equal.
  let first = 0
  let [least, most] = [wanted[0]!, wanted[0]!]
  for (let next = 1; next <= count; next += 1) {
    const width = wanted[next] ?? Number.POSITIVE_INFINITY
    if (Math.max(most, width) <= 1.7 * Math.min(least, width)) {
      ;[least, most] = [Math.min(least, width), Math.max(most, width)]
      continue
    }
    wanted.fill(most, first, next)
    first = next
    least = most = width
  }
  const sum = wanted.reduce((total, width) => total + width, 0)
  return wanted.map((width) => Math.floor((width * room) / sum))
}

/** Chinese letters are twice as wide. */
export const lettersIn = (text: string): number =>
  text.length + (text.match(/[\u1100-\u11FF\u2E80-\uFFEF]/g)?.length ?? 0)
