import { replaceFormulas } from '#render/maths'
import { inWholeLines, Words } from '#render/outside-code'
import { largestOf } from '#rules/largest'

const bar = /(?<!\\)\|/
const everyBar = new RegExp(bar, 'g')

/** Models write `<br>` for a new line. In the row of a table it stays, since a new line would tear the row apart. */
export function normalizeBr63(text: string): string {
  return inWholeLines(text, (all) =>
    all
      .split('\n')
      .map((line) => (bar.test(line) ? line : line.replace(/<br\s*\/?>/gi, '\n')))
      .join('\n'),
  )
}

export function repairTables63(text: string): string {
  return withFormulasHidden(text, repairTableBlock63)
}

/**
 * Lines with bars that are a table in all but the line under its head become one. Other rows lose their bars; a command
 * such as "ls | wc -l" needs them.
 */
export function repairTableBlock63(text: string, words: Words = new Words()): string {
  const lines = text.split('\n')
  for (let start = 0; start < lines.length; start += 1) {
    let end = start
    while (end < lines.length && bar.test(lines[end]!)) end += 1
    if (end - start > 1) lines.splice(start, end - start, ...repairRows(lines.slice(start, end), words))
    start = end
  }
  return lines.join('\n')
}

function repairRows(rows: string[], words: Words): string[] {
  const width = cellsOf(rows[0]!).length
  const under = cellsOf(rows[1]!)
  if (!under.every((cell) => /^:?-+:?$/.test(cell))) {
    if (!rows.every((row) => /^[\s>]*\|.*\|\s*$/.test(row))) return rows
    return rows.map((row) => row.replace(everyBar, ' ').replace(/ {2,}/g, ' ').trim())
  }
  // The parser drops what stands beyond the head, and nobody would see it.
  const widest = largestOf(
    rows.slice(2).map((row) => cellsOf(row).findLastIndex(Boolean) + 1),
    width,
  )
  if (widest > width) {
    rows[0] = quoteMarks(rows[0]!) + tableRow([...cellsOf(rows[0]!), ...Array(widest - width).fill('')])
  }
  if (under.length !== widest) {
    rows[1] = quoteMarks(rows[1]!) + tableRow([...under, ...Array(widest).fill('---')].slice(0, widest))
  }
  return rows.map((row) => showInRow(row, words))
}

/** A table may stand in a quote. */
function quoteMarks(row: string): string {
  return /^(?:\s*>)*/.exec(row)![0]
}

function cellsOf(row: string): string[] {
  const cells = row
    .slice(quoteMarks(row).length)
    .trim()
    .replace(/^\|/, '')
    .replace(/(?<!\\)\|$/, '')
  return cells.split(everyBar).map((cell) => cell.trim())
}

function tableRow(cells: string[]): string {
  return `| ${cells.join(' | ')} |`
}

/** The parser takes every bar in a row for a border, also in code. */
function showInRow(row: string, words: Words): string {
  return words.show(row, (piece) => (piece.startsWith('`') ? piece.replace(everyBar, '\\|') : piece))
}

/** Answers that are nearly all bold lose their longest bold stretches, so that what is left stands out again. */
export function boldGuard63(text: string): string {
  const stretch = /\*\*([^*]+)\*\*/g
  const mostBold = 0.7
  return inWholeLines(text, (all, words) => {
    const found = Array.from(all.matchAll(stretch), ({ 1: inner, index }) => ({
      index,
      length: words.show(inner!).length,
    }))
    const total = text.length - 4 * found.length
    let bold = found.reduce((sum, { length }) => sum + length, 0)
    const unwrapped = new Set<number>()
    for (const { index, length } of found.sort((one, other) => other.length - one.length)) {
      if (bold <= mostBold * total) break
      unwrapped.add(index)
      bold -= length
    }
    return all.replace(stretch, (whole, inner, index) => (unwrapped.has(index) ? inner : whole))
  })
}

export function csvToTable68(text: string): string {
  return withFormulasHidden(text, csvBlockToTable68)
}

const longestField = 80
const isNumber = /^-?\d[\d,]*(?:\.\d+)?$/

/** Comma lines with the same number of fields become a table when they hold numbers; all else is prose. */
export function csvBlockToTable68(text: string, words: Words = new Words()): string {
  const lines = text.split('\n')
  const result: string[] = []
  const holdsNumber = (fields: string[]) => fields.some((field) => isNumber.test(words.show(field)))
  for (let start = 0; start < lines.length; ) {
    const head = lines[start]!
    // In a sentence a blank follows the comma, and "12,000" is one number.
    const isSentence = /,\s|^[^,]*\d,\d/.test(head)
    const fieldsOf = (line: string) => csvRow(isSentence ? withAmountsHidden(line, words) : line)
    const rows: string[][] = []
    let row = fieldsOf(head)
    while (row && row.length === (rows[0] ?? row).length) {
      rows.push(row)
      row = fieldsOf(lines[start + rows.length] ?? '')
    }
    const end = start + Math.max(rows.length, 1)
    // No head: "Flour, 500 g"
    const isRow = isSentence && rows[0]?.some((field) => /^\d/.test(words.show(field)))
    const isTable = rows.slice(1).some(holdsNumber) && !isRow
    if (isTable) {
      const [first, ...body] = rows.map((fields) => showInRow(tableRow(fields.map(withoutBorders)), words))
      result.push(first!, tableRow(rows[0]!.map(() => '---')), ...body)
      // The parser would take the next line for one more row.
      if (lines[end]?.trim()) result.push('')
    } else {
      result.push(...lines.slice(start, end))
    }
    start = end
  }
  return result.join('\n')
}

function withAmountsHidden(line: string, words: Words): string {
  return line.replace(/(?<!\d)\d+(?:,\d+)+/g, (amount) => words.hide(amount))
}

function withoutBorders(field: string): string {
  return field.replace(everyBar, '\\|')
}

function csvRow(line: string): string[] | null {
  if (!line.includes(',') || /^\||^\s*(?:[>\-*#]|\d+[.)]\s)/.test(line)) return null
  const fields = csvParseLine68(line.trim())
  return fields && fields.length > 1 && fields.every((field) => field.length <= longestField) ? fields : null
}

/** Quotes may open anywhere in a field. Null for a line that ends inside them. */
export function csvParseLine68(line: string): string[] | null {
  if (line.split('"').length % 2 === 0) return null
  const fields = ['']
  for (const [sign, quoted] of line.matchAll(/"((?:[^"]|"")*)"|[^",]+|,/g)) {
    if (sign === ',') fields.push('')
    else fields[fields.length - 1] += quoted?.replaceAll('""', '"') ?? sign
  }
  return fields.map((field) => field.trim())
}

function withFormulasHidden(text: string, change: (text: string, words: Words) => string): string {
  return inWholeLines(text, (all, words) =>
    change(
      replaceFormulas(all, ({ source }) => words.hide(source)),
      words,
    ),
  )
}
