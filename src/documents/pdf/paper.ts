import { lettersIn, mostUpright } from '#documents/office/column-widths'
import type { Block } from '#documents/pdf/blocks'
import { largestOf } from '#rules/largest'

export interface Paper {
  format: 'a4' | [width: number, height: number]
  orientation: 'portrait' | 'landscape'
}

const a4 = { short: 595, long: 842 }
/** What is left at both sides of a page, and of a cell. */
const margins = 80
const gap = 14
/** The smallest letters of a table, and how wide one is at most. */
const letter = 7.5 * 0.62
/** A longer word, such as an address, may be broken. */
const longestWord = 24
const widest = 4 * a4.long

/**
 * Tables of many columns are read across the longer side, and a very wide one has a page as wide as it needs: whoever prints
 * it gets it smaller, and no name is broken.
 */
export function paperFor(blocks: readonly Block[]): Paper {
  const tables = blocks.flatMap((block) => (block.kind === 'table' ? [block.rows] : []))
  const columns = largestOf(tables.flatMap((rows) => rows.map(({ length }) => length)))
  if (columns <= mostUpright) return { format: 'a4', orientation: 'portrait' }
  const needed = margins + largestOf(tables.map(widthOf))
  if (needed <= a4.long) return { format: 'a4', orientation: 'landscape' }
  const width = Math.min(needed, widest)
  return { format: [width, (width * a4.short) / a4.long], orientation: 'landscape' }
}

function widthOf(rows: Extract<Block, { kind: 'table' }>['rows']): number {
  const longest: number[] = []
  for (const row of rows.slice(0, 200)) {
    for (const [column, spans] of row.entries()) {
      const words = spans.flatMap(({ text }) => text.split(/\s+|(?<=[-/])/))
      longest[column] = Math.max(longest[column] ?? 0, Math.min(longestWord, largestOf(words.map(lettersIn))))
    }
  }
  return longest.reduce((sum, letters) => sum + gap + letters * letter, 0)
}
