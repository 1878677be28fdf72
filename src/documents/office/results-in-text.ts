import { type Formed, shownText } from '#documents/office/cell-forms'
import { cellRef116 } from '#documents/office/cell-names'
import { recalcWorkbook116 } from '#documents/office/formulas'
import { workbookFrom } from '#documents/office/from-markdown'
import { usualNotation } from '#documents/office/usual-notation'
import { printedNumber } from '#files/office/number-format'
import { outsideCode } from '#render/outside-code'

/** A cell of a table that is a formula, be it bold or not. */
const formula = /(\|\s*[*_]*)=([^|\n]*?)(?=[*_]*\s*\|)/g

/**
 * What the tables of a text work out, in place of their formulas: nobody would do that in a letter or an invoice. `left` are
 * the cells without a result.
 */
export function withResults(markdown: string): { text: string; left: string[] } {
  const left: string[] = []
  if (!/\|\s*[*_]*=/.test(markdown)) return { text: markdown, left }
  const { sheets = [] } = workbookFrom(markdown, '')
  const { values } = recalcWorkbook116({ sheets })
  const language = usualNotation(markdown.split('|'), markdown) === 'comma' ? 'de' : 'en'
  const results = sheets.flatMap(({ name, rows = [] }) =>
    (rows as (Formed | string)[][]).flatMap((cells, row) =>
      cells.flatMap((cell, column) => {
        if (typeof cell === 'string' || !cell.f) return []
        const value = values[String(name)]?.[row]?.[column]
        if (value === undefined || value === null) left.push(cellRef116(column, row))
        const number = typeof value === 'number' && printedNumber(value, cell.format ?? '#,##0.##', language)
        return number || shownText(value, cell)
      }),
    ),
  )
  const text = outsideCode(markdown, (prose) =>
    prose.replace(formula, (whole, before: string) => {
      const result = results.shift()
      return result === undefined ? whole : `${before}${result}`
    }),
  )
  return { text, left }
}
