import { type Formed, isOwn } from '#documents/office/cell-forms'
import { parseCellRef116 } from '#documents/office/cell-names'
import { endingAbove, formulaInFile } from '#files/office/formula-names'

/** A formula as the file has it, whatever the language of Excel that its writer had in mind. */
export function formulaAt(text: string, column: string, row: number): string {
  const pieces = formulaInFile(text).split(/("(?:[^"]|"")*")/)
  const known = pieces.map((piece, place) =>
    place % 2 === 1
      ? piece
      : piece.replace(/(?<![\d.])(\d+(?:\.\d+)?)\s?%(?=\s*(?:$|[-+*/),<>=]))/g, (_, share) =>
          String(Number((share / 100).toPrecision(12))),
        ),
  )
  return endingAbove(known.join(''), column, row)
}

/** Lies on the letter before it, in cells and other places that know no struck out words. */
export const stroke = '\u0336'

/** An amount that is only a text. */
const roughly = /^(?:about|approx\.?|around|ca\.?|circa|etwa|rund|unos|unas|environ|约|大约)?[^\p{L}\d]{0,3}\d/iu

const summedRange = /\b(?:SUM|AVERAGE|MIN|MAX)\(\s*\$?([A-Z]{1,2})\$?(\d+):\$?([A-Z]{1,2})\$?(\d+)\s*\)/gi

/**
 * Whether a formula would pass over an amount, since a text such as "about 50" is none, or would add kilos to grams: its
 * sum would be wrong, and nobody would see it.
 */
export function isMissummed(formula: string, rows: readonly (readonly (Formed | string)[])[]): boolean {
  return Array.from(formula.replace(/"[^"]*"/g, '""').matchAll(summedRange)).some(([, left, top, right, bottom]) => {
    const [from, to] = [parseCellRef116(`${left}${top}`), parseCellRef116(`${right}${bottom}`)]
    if (!from || !to) return false
    const cells = rows.slice(Math.max(from.row, 1), to.row + 1).flatMap((row) => row.slice(from.col, to.col + 1))
    const units = new Set(
      cells.flatMap((cell) => {
        const format = typeof cell === 'object' && !cell.f ? cell.format : undefined
        return isOwn(format) ? (/"[^"]*"/.exec(format!)?.[0] ?? []) : []
      }),
    )
    const isPassedOver = (cell: Formed | string) =>
      typeof cell === 'string' && !cell.includes(stroke) && roughly.test(cell)
    return units.size > 1 || cells.some(isPassedOver)
  })
}

const sheetName = /'((?:[^']|''){1,60})'!|(?<![\p{L}\p{N}_.$'])([\p{L}_][\p{L}\p{N}_.]*)!/gu

/** The formula with the names that its sheets really have: models call them otherwise, or by their places. */
export function withSheets(formula: string, sheets: readonly string[]): string {
  return formula.replace(sheetName, (whole, quoted?: string, bare = '') => {
    const name = (quoted?.replaceAll("''", "'") ?? bare).toLowerCase()
    const place = Number(/^(?:sheet|tabelle|hoja|feuil|工作表)\s?(\d)$/.exec(name)?.[1]) - 1
    const own = sheets.find((one) => one.toLowerCase() === name) ?? sheets[place]
    if (!own) return whole
    return /^[A-Za-z_]\w*$/.test(own) && !/^[a-z]{1,3}\d+$/i.test(own) ? `${own}!` : `'${own.replaceAll("'", "''")}'!`
  })
}

/** A sheet that a formula reads and nobody has written: Excel would ask for its file. */
export function missingSheet(formula: string, sheets: readonly string[]): string | undefined {
  const named = Array.from(
    formula.replace(/"[^"]*"/g, '').matchAll(sheetName),
    ([, quoted, bare]) => quoted ?? bare ?? '',
  )
  return named.find((name) => !sheets.includes(name.replaceAll("''", "'")))
}
