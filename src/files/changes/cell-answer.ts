import { letterToCol116 } from '#documents/office/cell-names'
import { exchangeIn } from '#files/changes/read-answer'
import { lettersOf } from '#files/office/letters'
import type { LookEdit, SheetEdit, Strip, TableChange } from '#files/office/table-edits'
import { dayIn, dayOrderOf } from '#files/tables/cells'

/** The sheet that a cell may have before it. */
const place = /(?:(?:'([^']+)'|([^!=|]+?))!)?/.source
const sheetOf = (quoted?: string, plain?: string) => (quoted ?? plain ?? '').trim()

const setting = new RegExp(
  `^${place}\\$?([A-Z]{1,3})\\$?(\\d{1,7})(?::\\$?([A-Z]{1,3})\\$?(\\d{1,7}))? *=(?!=)(.*)$`,
  'i',
)
/** "412.5 (was 400)" */
const withRemark = /^[-+]?\d[\d.,]*\s*(?:\(|#|\/\/|←|<-)/

/** "Cell B2 = 5", "B2: 5" and "| B2 | 5 |". Behind a colon only what is surely a value: "B2: changed to 5" is talk. */
const withCell = /^\|? *(?:cell|zelle|celda|célula|cellule|cella|单元格) +(?=\S+ *[=:|])/i
const listed =
  /^\|? *((?:'[^']+'!|[^!|:=]+!)?\$?[A-Z]{1,3}\$?\d{1,7}) *[:|] *([-+]?\d[\d.,]*(?: ?[%€$£])?|=[^|]+|"[^"|]*")[ |]*$/

const asSetting = (line: string) => line.replace(withCell, '').replace(listed, '$1 = $2')

/** "row 5+ = Internet | 40", "column C+ = Tax | =B2*0.19", "row 7-" and "column D-" */
const wholeStrip = new RegExp(
  `^${place}(?:row *(\\d{1,7})|col(?:umn)? *(0|[A-Z]{1,3})) *(?:(-)|\\+ *[=|:]? *(.*?)[ |]*)$`,
  'i',
)

function stripIn(line: string): Strip[] {
  const [, quoted, plain, row, column, gone, values = ''] = wholeStrip.exec(line) ?? []
  if (!row && !column) return []
  const cells = values.split('|').map((value) => value.trim())
  return [
    {
      sheet: sheetOf(quoted, plain),
      along: row ? 'rows' : 'columns',
      place: row ? Number(row) : column === '0' ? 0 : letterToCol116(column!.toUpperCase()) + 1,
      kind: gone ? 'cut' : 'add',
      values: gone ? [] : cells,
    },
  ]
}

/** "look A1:D1, A9 = fill #FFEE00, text red, bold" */
const looking = new RegExp(`^look +${place}(\\$?[A-Z]{1,3}\\$?\\d[A-Z\\d$:, ]*?) *= *(.+)$`, 'i')

/** Small models call colours by their names. */
const colours: Readonly<Record<string, string>> = {
  ...{ black: '000000', white: 'FFFFFF', gray: 'BFBFBF', grey: 'BFBFBF', red: 'FF0000', orange: 'FFC000' },
  ...{ lightgray: 'EDEDED', lightgrey: 'EDEDED', lightred: 'F8CBAD', lightorange: 'FCE4D6', lightyellow: 'FFF2CC' },
  ...{ lightgreen: 'E2EFDA', lightblue: 'DDEBF7', darkred: 'C00000', darkgreen: '375623', darkblue: '1F4E79' },
  ...{ yellow: 'FFFF00', green: '00B050', blue: '0070C0', purple: '7030A0', pink: 'FF99CC', brown: '964B00' },
  none: '',
}

function colourIn(words: string): string | undefined {
  const name = words.toLowerCase().replace(/[\s-]/g, '')
  return Object.hasOwn(colours, name) ? colours[name] : /^#?([\da-f]{6})$/.exec(name)?.[1]?.toUpperCase()
}

/** Null for one with a part that is not known. */
function looksIn(line: string): LookEdit[] | null {
  const [, quoted, plain, cells = '', said = ''] = looking.exec(line) ?? []
  if (!cells) return []
  const look: Partial<LookEdit> = {}
  for (const part of said.split(',').map((one) => one.trim())) {
    const [, what, word = ''] = /^(fill|text) +(.+)$/i.exec(part) ?? []
    const colour = colourIn(word)
    if (/^(?:not )?bold$/i.test(part)) look.isBold = !/^not/i.test(part)
    else if (!what || colour === undefined) return null
    else look[/^f/i.test(what) ? 'fill' : 'ink'] = colour
  }
  const sheet = sheetOf(quoted, plain)
  const named = cells
    .replaceAll('$', '')
    .toUpperCase()
    .split(/[\s,]+/)
    .filter(Boolean)
  return named.every((cell) => /^[A-Z]{1,3}\d{1,7}(?::[A-Z]{1,3}\d{1,7})?$/.test(cell))
    ? named.map((cell) => ({ sheet, cell, ...look }))
    : null
}

/** What an answer changes, or null for one in which a part is not recognised. `shown` is what the model has seen. */
export function readCells(reply: string, whole: string, shown: string = whole): TableChange | null {
  const said = reply
    .split('\n')
    .map((line) => line.replace(/^(?:[\s>•*`-]+)(?=[\w'$])|[\s`]+$|\*\*/g, ''))
    .map(asSetting)
  const exchanges = said.flatMap(exchangeIn)
  const looks = said.flatMap((line) => looksIn(line) ?? [null])
  if (!looks.every((look) => look !== null)) return null
  const cells = said.flatMap((line): SheetEdit[] => {
    if (looking.test(line)) return []
    const [, quoted, plain, column = '', row = '', lastColumn, lastRow, value = ''] = setting.exec(line) ?? []
    const last = lastColumn && lastRow ? `:${lastColumn}${lastRow}` : ''
    return column
      ? [{ sheet: sheetOf(quoted, plain), cell: (column + row + last).toUpperCase(), value: value.trim() }]
      : []
  })
  const first = /^\[Sheet (.*)\]$/m.exec(whole)?.[1] ?? ''
  const before = rowsOf(shown, first)
  const strips = said.flatMap(stripIn)
  const found = (
    cells.length + strips.length + looks.length > 0 ? cells : changedRows(before, rowsOf(reply, first))
  ).map((one) => ({
    ...one,
    value: newOf(one, before),
  }))
  const isSure = found.every(
    (cell) => !withRemark.test(cell.value) && !isOpenDay(cell, before) && isSeen(cell, whole, shown),
  )
  const isKnown =
    strips.every((strip) => isThere(strip, whole, shown)) && looks.every(({ sheet }) => sheetIn(whole, sheet) !== null)
  const isAny = found.length + exchanges.length + strips.length + looks.length > 0
  return isSure && isKnown && isAny ? { cells: found, strips, exchanges, looks } : null
}

type Rows = ReadonlyMap<string, string[]>

function oldOf({ sheet, cell }: SheetEdit, before: Rows): string {
  const [, column = '', row = ''] = /^([A-Z]+)(\d+)$/.exec(cell) ?? []
  // The first sheet may go by its name as well.
  const cells = before.get(JSON.stringify([sheet, row])) ?? before.get(JSON.stringify(['', row]))
  return cells?.find((_, place) => lettersOf(place) === column) ?? ''
}

const dayInWords = /^(?:\d{1,2}[^\p{L}\d]+(?:\p{L}+|\d{1,2})|\p{L}+[^\p{L}\d]+\d{1,2})[^\p{L}\d]+\d{4}$/u

/** "4/5/2026" could be two days, and "5 May 2026" would be a text: a model that is asked again writes it as it was told. */
function isOpenDay(edit: SheetEdit, before: Rows): boolean {
  const { value } = edit
  if (!dayInWords.test(value) || !/^\d{4}-\d\d-\d\d/.test(oldOf(edit, before))) return false
  const order = /\p{L}/u.test(value) ? null : dayOrderOf([value])
  return order === null || !dayIn(value, order)
}

/** "412.5 => 500" names the old value too, and quotation marks only show where a text begins and ends. */
function newOf(edit: SheetEdit, before: Rows): string {
  const { value } = edit
  const old = oldOf(edit, before)
  const [, former, now = value] = /^(.*?) *(?:=>|->|→) *(.*)$/.exec(value) ?? []
  const text = former !== undefined && former === old ? now : value
  return /^"[^"]*"$/.test(text) && !old.startsWith('"') ? text.slice(1, -1) : text
}

/** Whoever hasn't seen a row can't know what would be lost in it. */
function isSeen({ sheet, cell }: SheetEdit, whole: string, shown: string): boolean {
  const rows = sheetIn(whole, sheet)
  if (rows === null) return false
  const row = `\n${/\d+/.exec(cell)![0]} |`
  return cell.includes(':') || !rows.includes(row) || (sheetIn(shown, sheet) ?? '').includes(row)
}

/** A row must have been seen, and of a column its head is. */
function isThere({ sheet, along, place }: Strip, whole: string, shown: string): boolean {
  const text = sheetIn(along === 'rows' ? shown : whole, sheet)
  if (text === null || place === 0) return text !== null
  // An empty one isn't shown.
  if (along === 'rows') return text.includes(`\n${place} |`) || isEmptyRow(sheetIn(whole, sheet)!, place)
  return text.split('\n', 2)[1]!.split('|').length > place
}

const isEmptyRow = (text: string, place: number) =>
  !text.includes(`\n${place} |`) && place < Number.parseInt(text.trimEnd().split('\n').at(-1)!, 10)

function sheetIn(text: string, name: string): string | null {
  const sheets = text.split(/^(?=\[Sheet )/m)
  const wanted = `[sheet ${name}]`.toLowerCase()
  return (name ? sheets.find((one) => one.split('\n', 1)[0]!.toLowerCase() === wanted) : sheets[0]) ?? null
}

/** Small models give back whole rows, in the form in which they were shown. */
function changedRows(before: Rows, given: Rows): SheetEdit[] {
  return [...given].flatMap(([place, cells]) => {
    const old = before.get(place)
    // Another number of cells is another table, or a text that looks like two.
    if (!old || cells.length !== old.length) return []
    const [sheet, row] = JSON.parse(place) as [string, string]
    return cells.flatMap((value, column) =>
      value === old[column] ? [] : [{ sheet, cell: `${lettersOf(column)}${row}`, value }],
    )
  })
}

/** By sheet and number. The first sheet goes without its name, and so do rows before any. */
function rowsOf(text: string, first: string): Map<string, string[]> {
  const rows = new Map<string, string[]>()
  let sheet = ''
  for (const line of text.split('\n')) {
    const title = /^\[Sheet (.*)\]$/.exec(line.trim())?.[1]
    if (title !== undefined) sheet = title === first ? '' : title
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
