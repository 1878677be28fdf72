import { lettersOf } from '#files/office/letters'
import { Shift } from '#files/office/shift'
import type { SheetEdit, Strip, TableChange } from '#files/office/table-change'
import type { FilesSays } from '#files/says'
import { largestOf } from '#rules/largest'
import { stretchesBetween } from '#rules/text-changes'

/** So many lines are shown as they were and as they are. */
const mostShown = 12
const widest = 160

/** What has become of a file, seen in what it says before and after: nobody has to take a model's word for it. */
export interface Report {
  /** Most of it is new. */
  isRewritten: boolean
  /** The lines that differ, for the message. */
  text: string
}

export function reportOf(
  before: readonly string[],
  after: readonly string[],
  words: FilesSays,
  /** What of a line makes it another one. */
  seen: (line: string) => string = (line) => line,
): Report {
  const said: string[] = []
  for (const { old, now } of stretchesBetween(before.map(seen), after.map(seen))) {
    const [was, is] = [before.slice(...old), after.slice(...now)]
    for (let place = 0; place < Math.max(was.length, is.length); place += 1) {
      const [one, other] = [was[place], is[place]]
      if (one === other || !(one?.trim() || other?.trim())) continue
      const from = one !== undefined && other !== undefined ? differenceOf(one, other) : 0
      if (one?.trim()) said.push(`- ${around(one, from)}`)
      if (other?.trim()) said.push(`+ ${around(other, from)}`)
    }
  }
  const full = before.filter((line) => line.trim()).length
  const gone = said.filter((line) => line.startsWith('-')).length
  const made = said.length - gone
  const isRewritten = full > 2 && gone > full / 2
  if (said.length <= mostShown) return { isRewritten, text: block(said) }
  return { isRewritten, text: words(gone === made ? 'edit.changed' : 'edit.replaced', { gone, all: full, made }) }
}

/** The same for a workbook. Colours are not seen in what it says, nor which cells were `left` to their formulas. */
export function reportOfTable(
  before: string,
  after: string,
  { strips, looks, left = [] }: Pick<TableChange, 'strips' | 'looks'> & { left?: readonly SheetEdit[] },
  words: FilesSays,
): Report {
  const report = strips.length > 0 ? reportOfStrips(before, after, strips, words) : reportOfCells(before, after, words)
  const cells = looks.map(({ sheet, cell }) => (sheet ? `${sheet}!${cell}` : cell))
  const hasSheets = sheetsIn(after).length > 1
  const kept = left.slice(0, mostShown).map(({ sheet, cell }) => (hasSheets ? `${sheet}!${cell}` : cell))
  const text = [
    report.text,
    isEmptied(before, after, strips) && words('edit.emptied'),
    cells.length > 0 && words('edit.looks', { cells }),
    report.text && kept.length > 0 && words('edit.formulas', { cells: kept, isMore: left.length > kept.length }),
  ]
  return { ...report, text: text.filter(Boolean).join('\n\n') }
}

/** Whether something that was to go has kept its place: all that stands behind it would have moved. */
function isEmptied(before: string, after: string, strips: readonly Strip[]): boolean {
  return (['rows', 'columns'] as const).some((along) => {
    const own = strips.filter((strip) => strip.along === along)
    const gone = own.filter(({ kind }) => kind === 'cut').length
    return gone > 0 && sizeOf(after, along) > sizeOf(before, along) + own.length - 2 * gone
  })
}

/** How far the sheets reach, taken together. */
const sizeOf = (shown: string, along: Strip['along']) =>
  sheetsIn(shown).reduce((sum, { rows }) => sum + (along === 'rows' ? (rows.at(-1)?.number ?? 0) : widthOf(rows)), 0)

/** Cell by cell: another value changes no row. */
function reportOfCells(before: string, after: string, words: FilesSays): Report {
  const [old, now] = [cellsOf(before), cellsOf(after)]
  const changed = [...new Set([...old.keys(), ...now.keys()])].filter((cell) => old.get(cell) !== now.get(cell))
  const isRewritten = changed.filter((cell) => old.has(cell)).length > old.size / 2
  const said = changed.flatMap((cell) => {
    const line = (sign: string, value?: string) => (value ? `${sign} ${cell}: ${around(value, 0)}` : [])
    return [line('-', old.get(cell)), line('+', now.get(cell))].flat()
  })
  if (said.length <= mostShown) return { isRewritten, text: block(said) }
  return {
    isRewritten,
    text: words('edit.cells', { count: changed.length, first: changed[0]!, last: changed.at(-1)! }),
  }
}

/** Where rows or columns have come or gone, all cells behind them have other names, also in formulas. */
function reportOfStrips(before: string, after: string, strips: readonly Strip[], words: FilesSays): Report {
  const ways = (['columns', 'rows'] as const).filter((way) => strips.some(({ along }) => along === way))
  // A new column stands in every row: each of the two is told without the other.
  const reports = ways.map((way) => {
    const others = strips.filter(({ along }) => along !== way)
    const old = linesOf(before, way, others, (shift, place) => shift.isGone(place))
    const now = linesOf(after, way, others, (shift, place) => shift.isNew(place))
    return reportOf(old, now, words, withoutPlaces)
  })
  const told = reports.flatMap((one) => one.text || []).join('\n\n')
  // An empty row says nothing, so it is told by its number.
  const nameOf = ({ along, place }: Strip) => (along === 'rows' ? place : lettersOf(place - 1))
  const empty = before === after ? [] : strips.map((strip) => `${strip.kind === 'cut' ? '-' : '+'} ${nameOf(strip)}`)
  const text = told || block(empty)
  return { isRewritten: reports.every(({ isRewritten }) => isRewritten), text }
}

const withoutPlaces = (line: string) =>
  line.replace(/=[^|]*/g, (formula) =>
    formula
      .replace(/\$?[A-Z]{1,3}\$?\d+|\$?\b[A-Z]{1,3}:\$?[A-Z]{1,3}\b/g, '#')
      .replace(/(?<=\bVLOOKUP\([^()]*?,\s*)\d+/g, '#'),
  )

/** What stands in each row, or in each column, without those across it that have come or gone with the `others`. */
function linesOf(
  shown: string,
  along: Strip['along'],
  others: readonly Strip[],
  isOther: (shift: Shift, place: number) => boolean,
): string[] {
  return sheetsIn(shown).flatMap(({ title, rows }, at) => {
    const shift = new Shift(
      others.filter(({ sheet }) => (sheet ? sheet.toLowerCase() === title.toLowerCase() : at === 0)),
    )
    if (along === 'rows') {
      return rows.map(({ cells }) => lineOf(cells.filter((_, column) => !isOther(shift, column + 1))))
    }
    const kept = rows.filter(({ number }) => !isOther(shift, number))
    return Array.from({ length: widthOf(kept) }, (_, column) => lineOf(kept.map(({ cells }) => cells[column] ?? '')))
  })
}

/** Up to the last cell that says something. */
const lineOf = (cells: readonly string[]) => cells.slice(0, cells.findLastIndex(Boolean) + 1).join(' | ')

interface ShownRow {
  number: number
  cells: string[]
}

/** A workbook as it is shown, taken apart. */
const sheetsIn = (shown: string): { title: string; rows: ShownRow[] }[] =>
  shown.split(/^(?=\[Sheet )/m).map((sheet) => {
    const [title = '', , ...rows] = sheet.trimEnd().split('\n')
    return {
      title: title.slice('[Sheet '.length, -1),
      rows: rows.map((row) => {
        const [number, ...cells] = row.split(' | ')
        return { number: Number(number), cells }
      }),
    }
  })

const widthOf = (rows: readonly ShownRow[]) => largestOf(rows.map(({ cells }) => cells.length))

/** The filled ones by their names, with that of their sheet where there are several. */
function cellsOf(shown: string): Map<string, string> {
  const cells = new Map<string, string>()
  const sheets = sheetsIn(shown)
  for (const { title, rows } of sheets) {
    const place = sheets.length > 1 ? `${title}!` : ''
    for (const { number, cells: values } of rows) {
      for (const [column, value] of values.entries()) {
        if (value.trim()) cells.set(`${place}${lettersOf(column)}${number}`, value)
      }
    }
  }
  return cells
}

function differenceOf(one: string, other: string): number {
  let same = 0
  while (same < one.length && one[same] === other[same]) same += 1
  return same
}

/** Of a long paragraph the words where it differs. */
function around(line: string, at: number): string {
  if (line.length <= widest) return line
  const start = at < widest / 2 ? 0 : line.lastIndexOf(' ', at - widest / 4) + 1
  const shown = line.slice(start, start + widest)
  return `${start > 0 ? '…' : ''}${shown}${start + widest < line.length ? '…' : ''}`
}

/** With a fence that is longer than any in it. */
function block(lines: readonly string[]): string {
  const longest = Math.max(2, ...lines.flatMap((line) => line.match(/`+/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  return lines.length > 0 ? `${fence}diff\n${lines.join('\n')}\n${fence}` : ''
}
