import { type Fate, fatesOf, type LineEdit } from '#files/changes/line-edits'
import { Lost, Shift, shiftedFormula } from '#files/office/shift'

/** A cell of a table that is a formula, be it bold or not: what stands before it, and the formula itself. */
const formulaInCell = /(\|\s*[*_]*)=([^|\n]*?)(?=[*_]*\s*\|)/g

/** What a workbook says, too, where a cell is gone that was to be read: nothing can be worked out of it. */
const gone = '#REF!'

const isRow = (line: string | undefined) => line !== undefined && /^\s*\|/.test(line)
const isBorder = (line: string | undefined) => isRow(line) && /^[\s|:]*-[\s|:-]*$/.test(line!)
const cellsOf = (row: string) => row.split('|').slice(1)

/**
 * A changed text whose tables still add up. Formulas name their rows by number: where rows come, go or change places, those
 * that were not written anew go on reading the same cells, and sums take in what was added to their list.
 */
export function editedWithFormulas(lines: readonly string[], edits: readonly LineEdit[]): string[] {
  const [start, ...fates] = fatesOf(lines, edits)
  for (let head = 0; head < lines.length; head += 1) {
    if (!isRow(lines[head]) || !isBorder(lines[head + 1])) continue
    let end = head + 2
    while (isRow(lines[end])) end += 1
    renumber(lines.slice(head, end), fates.slice(head, end))
    head = end - 1
  }
  return [start!, ...fates].flatMap(({ leads, text, added }) => [...leads, ...text, ...added])
}

/** The line below the head is no row, and what is put behind it comes right below the head. */
function renumber(table: readonly string[], fates: readonly Fate[]): void {
  const isHeadless = cellsOf(table[0]!).every((cell) => !cell.trim())
  const rowOf = (at: number) => Math.max(at, 1) - Number(isHeadless)
  const newIn = ({ text, added }: Fate) => [...text.slice(1), ...added].filter(isRow)
  const strips = fates.flatMap((fate, at) => {
    const place = rowOf(at)
    const cut = fate.text.length === 0 ? [{ place, kind: 'cut' as const }] : []
    return [...cut, ...newIn(fate).map((row) => ({ place, kind: 'add' as const, values: cellsOf(row) }))]
  })
  if (strips.length === 0) return
  const shift = new Shift(strips, new Set(isHeadless ? [] : [1]))
  // Those that have only changed their place.
  const moved = new Map<number, number>()
  for (const [at, fate] of fates.entries()) {
    for (const [place, line] of newIn(fate).entries()) {
      const from = table.findIndex(
        (row, old) => row === line && fates[old]!.text.length === 0 && !moved.has(rowOf(old)),
      )
      if (from >= 0) moved.set(rowOf(from), shift.next(rowOf(at)) + place)
    }
  }
  const follow = (line: string, before: string, row: number) => {
    const known = new Set(Array.from(before.matchAll(formulaInCell), ([, , formula]) => formula))
    return line.replace(formulaInCell, (whole, start: string, formula: string) =>
      known.has(formula) ? `${start}=${following(formula, shift, row, moved)}` : whole,
    )
  }
  for (const [at, fate] of fates.entries()) {
    fate.text = fate.text.map((line, place) => (place === 0 ? follow(line, table[at]!, rowOf(at)) : line))
    fate.added = fate.added.map((line) => {
      const from = table.indexOf(line)
      return from >= 0 && moved.has(rowOf(from)) ? follow(line, line, rowOf(from)) : line
    })
  }
}

function following(formula: string, shift: Shift, row: number, instead: ReadonlyMap<number, number>): string {
  try {
    return shiftedFormula(formula, shift, { name: '', row, instead })
  } catch (error) {
    if (error instanceof Lost) return gone
    throw error
  }
}
