import { plainOf } from '#files/office-writer/rich-text'

const mostLetters = 34

/** Each column gets room by what stands in it, and none so little that its words are broken. */
export function columnWidths(rows: readonly (readonly string[])[], room: number): number[] {
  const count = rows.reduce((most, { length }) => Math.max(most, length), 1)
  const looked = rows.slice(0, 200)
  const wanted = Array.from({ length: count }, (_, column) => {
    const texts = looked.flatMap((cells) => plainOf(cells[column] ?? '').split('\n'))
    const longest = Math.min(mostLetters, Math.max(3, ...texts.map(lettersIn)))
    const word = Math.max(3, ...texts.flatMap((text) => text.split(/[\s/-]+/).map(lettersIn)))
    return Math.max(longest, Math.min(word, mostLetters)) + 2.5
  })
  // Columns of one kind, such as the days of a week, look best when they are equal.
  for (let first = 0, next = 1; next <= count; next += 1) {
    const group = wanted.slice(first, next + 1)
    if (next < count && Math.max(...group) <= 1.7 * Math.min(...group)) continue
    wanted.fill(Math.max(...wanted.slice(first, next)), first, next)
    first = next
  }
  const sum = wanted.reduce((total, width) => total + width, 0)
  return wanted.map((width) => Math.floor((width * room) / sum))
}

/** Chinese letters are twice as wide. */
export const lettersIn = (text: string): number =>
  text.length + (text.match(/[\u1100-\u11FF\u2E80-\uFFEF]/g)?.length ?? 0)
