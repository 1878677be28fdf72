import { type Formed, isOwn, shownText } from '#documents/office/cell-forms'
import { cellRef116 } from '#documents/office/cell-names'
import { isMissummed } from '#documents/office/cells-of-text'
import { formulaOf, recalcWorkbook116 } from '#documents/office/formulas'
import { workbookFrom } from '#documents/office/from-markdown'
import { usualNotation } from '#documents/office/usual-notation'
import { lettersOf } from '#files/office/letters'
import { printedNumber } from '#files/office/number-format'
import { stretches } from '#rules/answers/fences'

/** A cell that could not be worked out: "E9", and what its reader calls it, "Total". */
export interface LeftCell {
  at: string
  name: string
}

/** A line to write on, in Word as well as in a PDF. */
const toFillIn = '____'
/** A cell of a table that begins as a formula does, be it bold or code. */
const cellOfFormula = /(\|\s*[*_`]*)=([^|\n]*?)(?=[*_`]*\s*\|)/g
/** "=" and "==" are signs that a text explains, and so is a formula that stands there as code. */
const isSpokenOf = (before: string, formula: string) => before.includes('`') || !/^(?![=>]).*[\d(]|^#REF!/.test(formula)

/**
 * What the tables of a text work out, in place of their formulas: nobody would do that in a letter or an invoice. `left` are
 * the cells without a result. They stay as they are, or become lines to write on. Where the file keeps its formulas, and a stranger may have had
 * something put into one, `areWhole` shows those that say more than comes of them.
 */
export function withResults(
  markdown: string,
  hasGaps: boolean = false,
  areWhole: boolean = false,
): { text: string; left: LeftCell[] } {
  const left: LeftCell[] = []
  if (!/\|\s*[*_]*=/.test(markdown)) return { text: markdown, left }
  const sheets = withoutWrongSums((workbookFrom(markdown, '').sheets ?? []) as Table[])
  const { values } = recalcWorkbook116({ sheets: toTheCent(sheets) }, true)
  const language = usualNotation(markdown.split('|'), markdown) === 'comma' ? 'de' : 'en'
  const results = sheets.flatMap(({ name, rows }) =>
    rows.flatMap((cells, row) =>
      cells.flatMap((cell, column) => {
        if (typeof cell === 'string' || !cell.f) return []
        const value = values[name]?.[row]?.[column] ?? null
        const number = typeof value === 'number' && printedNumber(value, cell.format ?? '#,##0.##', language)
        const at = cellRef116(column, row)
        return {
          cell: { at, name: labelOf(cells) || textOf(rows[0]?.[column]) || at },
          result: value === null ? undefined : number || shownText(value, cell),
        }
      }),
    ),
  )
  const text = stretches(markdown).map((stretch) => {
    if (stretch.fenced) return stretch.text
    const worked = stretch.text.replace(cellOfFormula, (whole, before: string, formula: string) => {
      const found = results.shift()
      if (!found || isSpokenOf(before, formula)) return whole
      if (areWhole && saysMore(formula, `${found.result} ${markdown.replace(cellOfFormula, '')}`)) return whole
      if (found.result === undefined) left.push(found.cell)
      const result = found.result ?? (hasGaps && toFillIn)
      return result === false ? whole : `${before}${result}`
    })
    return withEvenSums(worked, stretch.text)
  })
  return { text: text.join(''), left }
}

const sumOfColumn = /^[\s*_]*=\s*S[UO]M\w*\(\s*\$?([A-Z])\$?(\d+)\s*:\s*\$?\1\$?(\d+)\s*\)/i

/** What is added up is written like its sum: "950" above "1,900.00" as "950.00". `formulas` is the text before they were worked out. */
function withEvenSums(text: string, formulas: string): string {
  const rows = text.split('\n').map((line) => line.split('|'))
  let head = 0
  for (const [at, line] of formulas.split('\n').entries()) {
    if (!/^\s*\|/.test(line)) head = at + 1
    for (const [column, cell] of line.split('|').entries()) {
      const [, letter, top, end] = sumOfColumn.exec(cell) ?? []
      if (letter?.toUpperCase() !== lettersOf(column - 1)) continue
      // Below the names of the columns, which may be missing, stands a line that is no row.
      const start = rows[head]!.some((name) => name.trim()) ? head : head + 1
      const added = rows.slice(Math.max(head + 2, start + Number(top)), start + Number(end) + 1)
      writeAlike([...added, rows[at]!], column)
    }
  }
  return rows.map((cells) => cells.join('|')).join('\n')
}

function writeAlike(rows: readonly string[][], column: number): void {
  const [point] = rows.flatMap((cells) => /\d([.,])\d\d(?!\d)/.exec(cells[column] ?? '')?.[1] ?? [])
  const whole = String.raw`\D*(?:\d{1,3}(?:[^\d${point}]\d{3})+|\d+)`
  const amount = new RegExp(String.raw`^(${whole})(?:[${point}](\d))?([^\d.,%]*)$`)
  for (const cells of point ? rows : []) {
    cells[column] = (cells[column] ?? '').replace(
      amount,
      (_, digits: string, tenth = '', unit: string) => digits + point + tenth.padEnd(2, '0') + unit,
    )
  }
}

/** "Over budget" and 4711 stand in a formula, where nobody looks for them. */
const saysMore = (formula: string, seen: string): boolean =>
  (formula.match(/"(?:[^"]|"")*\p{L}{3}(?:[^"]|"")*"|\d{4,}/gu) ?? []).some(
    (said) => !seen.includes(said.replace(/^"|"$/g, '')),
  )

type Cells = (Formed | string)[]
interface Table {
  name: string
  rows: Cells[]
}

const textOf = (cell: Formed | string | undefined) => (typeof cell === 'string' ? cell.trim() : '')
const labelOf = (cells: Cells) => cells.map(textOf).find((text) => /\p{L}/u.test(text)) ?? ''

/** A sum that would pass over "about 50" comes to nothing. */
const withoutWrongSums = (sheets: readonly Table[]): Table[] =>
  sheets.map(({ name, rows }) => ({
    name,
    rows: rows.map((cells) =>
      cells.map((cell) => (isMissummed(formulaOf(cell), rows) ? { ...(cell as Formed), f: '=#REF!' } : cell)),
    ),
  }))

/** On paper, amounts add up as they are printed: half a cent that nobody sees would make a total look wrong. */
function toTheCent(sheets: readonly Table[]): Table[] {
  const { values } = recalcWorkbook116({ sheets }, true)
  return sheets.map(({ name, rows }) => ({
    name,
    rows: rows.map((cells, row) =>
      cells.map((cell, column) => {
        const isAmount =
          typeof cell === 'object' && cell.f && /0\.00(?!\d)/.test(cell.format ?? '') && !isOwn(cell.format)
        if (!isAmount || typeof values[name]?.[row]?.[column] !== 'number') return cell
        return { ...cell, f: `=ROUND(${cell.f!.replace(/^=/, '')},2)` }
      }),
    ),
  }))
}
