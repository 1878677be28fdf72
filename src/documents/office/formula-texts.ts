/*
 * Each function here declares how many parts it takes and works on parts that are not yet worked
 * out. `wordsOf` and `sizeOf` read them through the `CellReader`, as a text or as a count.
 * Whatever can't be used is thrown as a fault, which ends the whole formula, so no function
 * returns an error as its value.
 */
import type { CellReader } from '#documents/office/formula-values'
import { faults, joinable, numberOf, type Part, raise, type TableFunction } from '#documents/office/formula-values'

const wordsOf = (part: Part, read: CellReader) => joinable(part(read))

/**
 * A part left out counts as 1, so `LEFT("abc")` gives "a". Fractions are cut off: 2.9 is 2.
 */
function sizeOf(part: Part | undefined, read: CellReader): number {
  const size = part ? Math.trunc(numberOf(part(read))) : 1
  return size < 0 ? raise(faults.value) : size
}

const joined: TableFunction['work'] = (parts, read) => parts.map((part) => wordsOf(part, read)).join('')
const changing = (change: (text: string) => string | number): TableFunction => ({
  takes: [1, 1],
  work: ([text], read) => change(wordsOf(text!, read)),
})

/** What makes one text of others. */
export const textFunctions: Readonly<Record<string, TableFunction>> = {
  CONCATENATE: { takes: [1, 255], work: joined },
  CONCAT: {
    takes: [1, 253],
    // Ranges are looked for before any part is read, so one among them gives `later` even where
    // another part would fail.
    work: (parts, read) => (parts.some(({ range }) => range) ? raise(faults.later) : joined(parts, read)),
  },
  LEFT: { takes: [1, 2], work: ([text, size], read) => wordsOf(text!, read).slice(0, sizeOf(size, read)) },
  RIGHT: {
    takes: [1, 2],
    work([text, size], read) {
      const words = wordsOf(text!, read)
      // Without the floor at 0, 5 letters of "abc" would be `slice(-2)`, which loses the "a".
      return words.slice(Math.max(0, words.length - sizeOf(size, read)))
    },
  },
  MID: {
    takes: [3, 3],
    work([text, start, size], read) {
      // Places count from 1: start 2 and size 3 slice from 1 to 4, and start 0 becomes -1 and
      // fails.
      const from = sizeOf(start, read) - 1
      return from < 0 ? raise(faults.value) : wordsOf(text!, read).slice(from, from + sizeOf(size, read))
    },
  },
  LEN: changing(({ length }) => length),
  UPPER: changing((text) => text.toUpperCase()),
  LOWER: changing((text) => text.toLowerCase()),
  TRIM: changing((text) => text.replace(/ +/g, ' ').replace(/^ | $/g, '')),
}
