import { type Exchange, exchangeIn } from '#files/edit-answer'
import { lettersOf } from '#files/office/letters'

interface NamedCell {
  /** The first sheet when it is empty. */
  sheet: string
  /** Such as "B2", or "B2:B40" for all of them. */
  cell: string
  value: string
}

/** A new row behind one, or one that goes. */
interface NamedRow {
  sheet: string
  row: number
  kind: 'add' | 'cut'
  values: string[]
}

/** What is to change in a workbook. All of it goes by the numbers that its rows had when they were shown. */
export interface TableChange {
  cells: NamedCell[]
  rows: NamedRow[]
  /** Words that give way to others in every cell. */
  exchanges: Exchange[]
}

const setting =
  /^(?:(?:'([^']+)'|([^!=|]+))!)?\$?([A-Z]{1,3})\$?(\d{1,7})(?::\$?([A-Z]{1,3})\$?(\d{1,7}))? *=(?!=)(.*)$/i
/** "412.5 (was 400)" */
const withRemark = /^[-+]?\d[\d.,]*\s*(?:\(|#|\/\/|←|<-)/

/** "row 5+ = Internet | 40" and "row 7-" */
const wholeRow = /^(?:(?:'([^']+)'|([^!=|]+))!)?row *(\d{1,7}) *(?:(-)|\+ *[=|:]? *(.*?)[ |]*)$/i

function rowIn(line: string): NamedRow[] {
  const [, quoted, plain, row, gone, values = ''] = wholeRow.exec(line) ?? []
  if (!row) return []
  const cells = values.split('|').map((value) => value.trim())
  const sheet = (quoted ?? plain ?? '').trim()
  return [{ sheet, row: Number(row), kind: gone ? 'cut' : 'add', values: gone ? [] : cells }]
}

/** What an answer changes, or null for one in which a part is not recognised. `shown` is what the model has seen. */
export function readCells(reply: string, whole: string, shown: string = whole): TableChange | null {
  const said = reply.split('\n').map((line) => line.replace(/^(?:[\s>•*`-]+)(?=[\w'$])|[\s`]+$|\*\*/g, ''))
  const exchanges = said.flatMap(exchangeIn)
  const cells = said.flatMap((line): NamedCell[] => {
    const [, quoted, plain, column = '', row = '', lastColumn, lastRow, value = ''] = setting.exec(line) ?? []
    const last = lastColumn && lastRow ? `:${lastColumn}${lastRow}` : ''
    return column
      ? [{ sheet: (quoted ?? plain ?? '').trim(), cell: (column + row + last).toUpperCase(), value: value.trim() }]
      : []
  })
  const before = rowsOf(shown)
  const rows = said.flatMap(rowIn)
  const found = (cells.length + rows.length > 0 ? cells : changedRows(before, reply)).map((one) => ({
    ...one,
    value: newOf(one, before),
  }))
  const isSure = found.every((cell) => !withRemark.test(cell.value) && isSeen(cell, whole, shown))
  const isKnown = rows.every(({ sheet, row }) => row === 0 || hasRow(shown, sheet, row))
  const isAny = found.length + exchanges.length + rows.length > 0
  return isSure && isKnown && isAny ? { cells: found, rows, exchanges } : null
}

/** "412.5 => 500" names the old value too, and quotation marks only show where a text begins and ends. */
function newOf({ sheet, cell, value }: NamedCell, before: ReadonlyMap<string, string[]>): string {
  const [, column = '', row = ''] = /^([A-Z]+)(\d+)$/.exec(cell) ?? []
  // The first sheet may go by its name as well.
  const cells = before.get(JSON.stringify([sheet, row])) ?? before.get(JSON.stringify(['', row]))
  const old = cells?.find((_, place) => lettersOf(place) === column) ?? ''
  const [, former, now = value] = /^(.*?) *(?:=>|->|→) *(.*)$/.exec(value) ?? []
  const text = former !== undefined && former === old ? now : value
  return /^"[^"]*"$/.test(text) && !old.startsWith('"') ? text.slice(1, -1) : text
}

/** Whoever hasn't seen a row can't know what would be lost in it. */
function isSeen({ sheet, cell }: NamedCell, whole: string, shown: string): boolean {
  const rows = sheetIn(whole, sheet)
  if (rows === null) return false
  const row = `\n${/\d+/.exec(cell)![0]} |`
  return cell.includes(':') || !rows.includes(row) || (sheetIn(shown, sheet) ?? '').includes(row)
}

const hasRow = (text: string, sheet: string, row: number) => (sheetIn(text, sheet) ?? '').includes(`\n${row} |`)

function sheetIn(text: string, name: string): string | null {
  const sheets = text.split(/^(?=\[Sheet )/m)
  const wanted = `[sheet ${name}]`.toLowerCase()
  return (name ? sheets.find((one) => one.split('\n', 1)[0]!.toLowerCase() === wanted) : sheets[0]) ?? null
}

/** Small models give back whole rows, in the form in which they were shown. */
function changedRows(before: ReadonlyMap<string, string[]>, reply: string): NamedCell[] {
  return [...rowsOf(reply)].flatMap(([place, cells]) => {
    const old = before.get(place)
    // Another number of cells is another table, or a text that looks like two.
    if (!old || cells.length !== old.length) return []
    const [sheet, row] = JSON.parse(place) as [string, string]
    return cells.flatMap((value, column) =>
      value === old[column] ? [] : [{ sheet, cell: `${lettersOf(column)}${row}`, value }],
    )
  })
}

/** By sheet and number. Rows before any name of a sheet belong to the first. */
function rowsOf(text: string): Map<string, string[]> {
  const rows = new Map<string, string[]>()
  let sheet = ''
  let count = 0
  for (const line of text.split('\n')) {
    const title = /^\[Sheet (.*)\]$/.exec(line.trim())?.[1]
    if (title !== undefined) {
      count += 1
      sheet = count === 1 ? '' : title
    }
    const [, row, cells] = /^\s*\|?\s*(\d{1,7}) \|(.*)$/.exec(line) ?? []
    if (!row || cells === undefined) continue
    const values = cells
      .replace(/\|\s*$/, '')
      .split('|')
      .map((cell) => cell.trim())
    rows.set(JSON.stringify([sheet, row]), values)
  }
  return rows
}
