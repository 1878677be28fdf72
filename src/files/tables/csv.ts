import { lettersOf } from '#files/office/letters'

/**
 * Where numbers have a comma, as in "412,50", tables are written with semicolons; some programs take tabs. The separator gives most
 * lines as many cells as the line above has; the first line tells where that is undecided. So a title above or a sum below misleads nobody.
 */
function separatorOf(text: string): string {
  const unquoted = text.slice(0, 100_000).replace(/"[^"]*"/g, '')
  const lines = unquoted.replace(/[;\t][^;\t\r\n]*/g, withoutDecimalComma).split(/[\r\n]+/)
  const filled = lines.filter((line) => line.trim())
  const fit = (sign: string) => {
    const cells = filled.map((line) => line.split(sign).length)
    return {
      sign,
      lines: cells.filter((count, at) => count > 1 && count === cells[at - 1]).length,
      first: cells[0] ?? 0,
    }
  }
  const [best] = [',', ';', '\t'].map(fit).sort((a, b) => b.lines - a.lines || b.first - a.first)
  return best!.sign
}

function withoutDecimalComma(cell: string): string {
  return /^[^,]*\d(?:,\d+)+[^,]*$/.test(cell) ? cell.replaceAll(',', '') : cell
}

/**
 * Quotes may open anywhere in a field. One row at a time, so that a large table never stands in memory as a million small
 * lists.
 */
export function* csvRows(text: string, separator = ','): Generator<string[]> {
  const special = new RegExp(`["${separator}\\r\\n]`, 'g')
  let row: string[] = []
  let field = ''
  for (let at = 0; at < text.length; at += 1) {
    special.lastIndex = at
    const end = special.exec(text)?.index ?? text.length
    field += text.slice(at, end)
    at = end
    const sign = text[at]
    if (sign === '"') {
      const close = endOfQuotes(text, at + 1)
      field += text.slice(at + 1, close).replaceAll('""', '"')
      at = close
    } else if (sign) {
      row.push(field)
      field = ''
      if (sign === separator) continue
      yield row
      row = []
      if (sign === '\r' && text[at + 1] === '\n') at += 1
    }
  }
  if (field || row.length > 0) row.push(field)
  if (isFilled(row)) yield row
}

/** By their names in a spreadsheet. */
export function cellsOfCsv(text: string): Map<string, string> {
  const rows = [...csvRows(text, separatorOf(text))]
  return new Map(
    rows.flatMap((row, at) => row.map((value, column) => [`${lettersOf(column)}${at + 1}`, value] as const)),
  )
}

/** Two quotes in a row stand for one, and end nothing. */
function endOfQuotes(text: string, start: number): number {
  for (let at = start; ; at += 2) {
    at = text.indexOf('"', at)
    if (at < 0) return text.length
    if (text[at + 1] !== '"') return at
  }
}

function isFilled(row: string[]): boolean {
  return row.length > 1 || Boolean(row[0]?.trim())
}

const errorValue = /^#(?:VALUE!|DIV\/0!|REF!|N\/A|NAME\?|NUM!|NULL!)$/i

export interface TableStats {
  rows: number
  cols: number
  blankCells: number
  errorCells: number
}

/** Whoever has come to the end of a list looks no further for one more row or column than so many empty ones. */
const farthest = { below: 200, beside: 50 }

/** The table as a model reads it, one row a line, with what was counted on the way. */
export function csvToTableText65(
  file: { name?: string },
  text: string,
): { text: string; stats: TableStats; unseenRows?: string } {
  const stats: TableStats = { rows: 0, cols: 0, blankCells: 0, errorCells: 0 }
  const lines = [`## CSV: ${file.name || 'file'}`]
  const unseen: string[] = []
  let [empty, width] = [0, 0]
  for (const row of csvRows(text, separatorOf(text))) {
    if (!isFilled(row)) {
      empty += 1
      continue
    }
    const cells = row.map((cell) =>
      cell
        .replaceAll('|', '/')
        .replace(/\s*[\r\n]+\s*/g, ' ')
        .trim(),
    )
    stats.rows += 1
    stats.cols = Math.max(stats.cols, cells.length)
    for (const cell of cells) {
      if (!cell) stats.blankCells += 1
      else if (errorValue.test(cell)) stats.errorCells += 1
    }
    lines.push(`| ${cells.join(' | ')} |`)
    const filled = cells.filter(Boolean).join(' · ')
    if (!filled) empty += 1
    else if (empty > farthest.below) unseen.push(filled)
    else empty = 0
    for (const [column, cell] of cells.entries()) {
      const [, behind] = cell.split(/ {200,}/)
      if (behind) unseen.push(behind)
      if (cell && column > width + farthest.beside) unseen.push(cell)
      else if (cell) width = Math.max(width, column)
    }
  }
  return { text: lines.join('\n'), stats, ...(unseen.length > 0 && { unseenRows: unseen.join('; ') }) }
}
