import { parseCellRef116 } from '#documents/office/cell-names'
import { numberOfToday } from '#documents/office/formula-days'
import { excelSigns, overLists, parsed } from '#documents/office/formula-parser'
import type { CellReader, Value } from '#documents/office/formula-values'
import { resultOf } from '#documents/office/formulas'
import {
  attributeOf,
  type Bases,
  type Cell,
  formulaIn,
  formulaPattern,
  isOfLists,
  isSpread,
  type Row,
  rowPattern,
  rowsOf,
  withoutResults,
  writtenRow,
} from '#files/office/cells'
import { type NamedAreas, withAreas } from '#files/office/named-areas'
import { decode, encode } from '#files/office/paragraphs'
import { withSheetsApart } from '#files/office/spans'
import { safely } from '#rules/text'

/**
 * Programs that show a workbook without working it out, such as those of a phone or a mail, need what its formulas came to.
 * After a change, the results that it doesn't touch stay, and the others are worked out as far as that can be done here.
 */
export interface OpenSheet {
  name: string
  xml: string
}

interface Area {
  sheet: number
  columns: readonly [first: number, last: number]
  rows: readonly [first: number, last: number]
}

interface Formula {
  sheet: number
  row: number
  column: number
  text: string
  /** Null for one that may read anything. */
  reads: Area[] | null
  cell: Cell
}

type Rows = Map<number, Row>

/** What has changed of a sheet, by rows and columns that count from 1 and 0; every cell of a row without columns. */
export type Changed = ReadonlyMap<number, ReadonlySet<number> | 'all'>

/** Two values of a chain that reads upwards need a round each. */
const mostRounds = 50
const lastRow = 1_048_576
/** Sums that grow from row to row would take minutes in a long table. */
const mostLooks = 3_000_000
const short = 100

/** What a cell shows. Files that a script has written have an empty one for each formula, which is none; only a text can be. */
function valueText({ attributes, inner }: Cell): string | undefined {
  const written = /<v\b[^<>]*>([^<]*)<\/v>/.exec(inner)?.[1]
  return written || attributeOf(attributes, 't') === 'str' ? written : undefined
}

const hasResult = (cell: Cell) => valueText(cell) !== undefined

class Book {
  private readonly rows: Rows[]
  private readonly formulas: Formula[] = []
  private readonly places: Map<string, number>
  private readonly names: readonly string[]
  private readonly values = new WeakMap<Cell, Value | undefined>()

  constructor(
    private readonly sheets: readonly OpenSheet[],
    private readonly strings: readonly string[],
    private readonly areas: NamedAreas = { names: new Map(), tables: [] },
    private readonly firstDay: number = 0,
  ) {
    this.names = sheets.map(({ name }) => name)
    this.places = new Map(sheets.map(({ name }, place) => [name.toLowerCase(), place]))
    this.rows = sheets.map(({ xml }, sheet) => this.read(xml, sheet))
  }

  private read(xml: string, sheet: number): Rows {
    const rows: Rows = new Map()
    const bases: Bases = new Map()
    for (const one of rowsOf(xml)) {
      const { number: row, cells } = one
      rows.set(row, one)
      for (const [column, cell] of cells) {
        if (!formulaPattern.test(cell.inner)) continue
        const text = this.plainly(formulaIn(cell, row, column, bases), sheet, row)
        this.formulas.push({ sheet, row, column, text, reads: this.areasIn(text, sheet), cell })
      }
    }
    return rows
  }

  /** With cells in the place of names. A total of a list without hidden rows is their sum. */
  private plainly(formula: string, sheet: number, row: number): string {
    const { name, xml } = this.sheets[sheet]!
    const isWhole = formula.includes('SUBTOTAL(') && !/<row\b[^<>]*\shidden="(?:1|true)"/.test(xml)
    const plain = isWhole ? formula.replace(/\bSUBTOTAL\(1?09,(?=[^(),]*\[)/g, 'SUM(') : formula
    const apart = safely(() => withSheetsApart(plain, this.names, () => true), plain)
    return withEnds(withAreas(apart, this.areas, name, row))
  }

  private areasIn(formula: string, own: number): Area[] | null {
    const areas: Area[] = []
    const rest = formula.replace(/"(?:[^"]|"")*"/g, '').replace(area, (_, name, first, last = first) => {
      const sheet = name ? this.places.get(unquoted(name).toLowerCase()) : own
      const [one, other] = [parseCellRef116(first)!, parseCellRef116(last)!]
      if (sheet === undefined) return 'unknown'
      const [columns, rows] = [ordered(one.col, other.col), ordered(one.row + 1, other.row + 1)]
      areas.push({ sheet, columns, rows })
      return ' '
    })
    // A name, a table, whole rows, or what is found out only when it is worked out.
    const isOpen =
      /\b(?:INDIRECT|OFFSET)\(|\[|\d:|(?<![\p{L}\p{N}_.])[\p{L}_][\p{L}\p{N}_.]*(?![\p{L}\p{N}_.(])/iu.test(
        rest.replace(/\b(?:TRUE|FALSE)\b/gi, ''),
      )
    return isOpen ? null : areas
  }

  /** The formulas that come to something else now, and those for which `isOwn` holds. */
  private hangingOn(changed: ReadonlyMap<number, Changed>, isOwn: (formula: Formula) => boolean): Formula[] {
    const touched = this.sheets.map(() => new Map<number, Set<number>>())
    const touch = (sheet: number, row: number, column: number) => {
      const rows = touched[sheet]!.get(column) ?? new Set()
      touched[sheet]!.set(column, rows.add(row))
    }
    for (const [sheet, rows] of changed) {
      for (const [row, columns] of rows) {
        const own = columns === 'all' ? (this.rows[sheet]!.get(row)?.cells.keys() ?? []) : columns
        for (const column of own) touch(sheet, row, column)
      }
    }
    let left = mostLooks
    const isHit = ({ sheet, columns, rows: [top, bottom] }: Area) => {
      for (const [column, rows] of touched[sheet]!) {
        if (column < columns[0] || column > columns[1]) continue
        if (top === bottom && rows.has(top)) return true
        if (top === bottom) continue
        for (const row of rows) {
          left -= 1
          // Whoever looks no further takes it for touched.
          if ((row >= top && row <= bottom) || left < 0) return true
        }
      }
      return false
    }
    const found: Formula[] = []
    let open = this.formulas
    for (let round = 0, before = -1; open.length !== before; round += 1) {
      before = open.length
      open = open.filter((formula) => {
        const { sheet, row, column, reads } = formula
        const isTouched = isOwn(formula) || touched[sheet]!.get(column)?.has(row)
        if (!isTouched && round < mostRounds && reads && !reads.some(isHit)) return true
        touch(sheet, row, column)
        found.push(formula)
        return false
      })
    }
    return found
  }

  /** Takes away the results that no longer hold. False where one formula fills several cells, which can't be told apart. */
  drop(changed: ReadonlyMap<number, Changed>): boolean {
    const stale = this.hangingOn(changed, ({ cell }) => !hasResult(cell))
    for (const formula of stale) this.put(formula, undefined)
    return !stale.some(({ cell }) => isSpread(cell.inner))
  }

  /** The cells whose formulas hang on others, as "sheet row column". */
  readersOf(changed: ReadonlyMap<number, Changed>): Set<string> {
    return new Set(this.hangingOn(changed, () => false).map(({ sheet, row, column }) => `${sheet} ${row} ${column}`))
  }

  /** Works out what has no result, as far as all that it reads is known. */
  fill(): void {
    let open = this.formulas.filter(({ cell, text }) => !hasResult(cell) && isSimple(text))
    let left = mostLooks
    open = open.filter(({ reads }) => {
      const size = (reads ?? []).reduce((sum, one) => sum + this.sizeOf(one), 0)
      const isShort = size <= short
      if (!isShort) left -= size
      return isShort || left >= 0
    })
    const signsFor = ({ cell }: Formula) => (isOfLists(cell.inner) ? overLists(excelSigns) : excelSigns)
    const parts = new Map(open.map((formula) => [formula, parsed(withShares(formula.text), signsFor(formula))]))
    const readers = this.sheets.map((_, sheet) => this.readerOf(sheet))
    for (let round = 0, before = -1; open.length !== before && round < mostRounds; round += 1) {
      before = open.length
      open = open.filter((formula) => {
        const { value, error } = resultOf(parts.get(formula)!, readers[formula.sheet]!)
        if (error || (typeof value === 'object' && value !== null)) return true
        this.put(formula, value ?? 0)
        return false
      })
    }
  }

  /** Works all of them out. What can't be is left as it was. */
  renew(): void {
    const former = this.formulas.map(({ cell }) => cell)
    for (const formula of this.formulas) if (!isSpread(formula.cell.inner)) this.put(formula, undefined)
    this.fill()
    for (const [at, formula] of this.formulas.entries()) {
      if (hasResult(formula.cell)) continue
      formula.cell = former[at]!
      this.rows[formula.sheet]!.get(formula.row)!.cells.set(formula.column, formula.cell)
    }
  }

  /** How many cells may be looked at for it. */
  private sizeOf({ sheet, columns, rows }: Area): number {
    const { size } = this.rows[sheet]!
    return (columns[1] - columns[0] + 1) * Math.min(rows[1] - rows[0] + 1, size)
  }

  private readerOf(own: number): CellReader {
    const placeOf = (sheet: string | null) => (sheet === null ? own : this.places.get(sheet.toLowerCase()))
    const extents = this.rows.map((rows) => ({
      rows: Math.max(0, ...Array.from(rows.keys()).slice(-1)),
      columns: Array.from(rows.values()).reduce((most, { cells }) => Math.max(most, ...cells.keys(), 0), 0) + 1,
    }))
    return Object.assign(
      (sheet: string | null, column: number, row: number) => {
        const place = placeOf(sheet)
        const value = place === undefined ? undefined : this.valueOf(this.rows[place]!.get(row + 1)?.cells.get(column))
        return value === undefined ? { value: null, error: '#REF!' as const } : { value }
      },
      {
        extent: (sheet: string | null) => extents[placeOf(sheet) ?? -1] ?? { columns: 0, rows: 0 },
        has: (sheet: string) => placeOf(sheet) !== undefined,
        firstDay: this.firstDay,
        today: numberOfToday() - this.firstDay,
      },
    )
  }

  private valueOf(cell: Cell | undefined): Value | undefined {
    if (!cell?.inner) return null
    if (!this.values.has(cell)) this.values.set(cell, this.valueIn(cell))
    return this.values.get(cell)
  }

  /** Undefined for what isn't known: an error, or a formula that waits. */
  private valueIn(cell: Cell): Value | undefined {
    const type = attributeOf(cell.attributes, 't')
    const written = valueText(cell)
    if (type === 'e' || (written === undefined && formulaPattern.test(cell.inner))) return undefined
    if (type === 's') return this.strings[Number(written)] ?? ''
    if (type === 'inlineStr')
      return Array.from(cell.inner.matchAll(/<t\b[^<>]*>([^<]*)/g), ([, text]) => decode(text!)).join('')
    if (written === undefined) return null
    return type === 'str' ? decode(written) : type === 'b' ? written === '1' : Number(written)
  }

  private put(formula: Formula, value: string | number | boolean | undefined): void {
    const { sheet, row, column, cell } = formula
    const type = typeof value === 'string' ? ' t="str"' : typeof value === 'boolean' ? ' t="b"' : ''
    const attributes = cell.attributes.replace(/\st="[^"]*"/, '') + type
    const written =
      value === undefined ? '' : `<v>${typeof value === 'boolean' ? Number(value) : encode(String(value))}</v>`
    const inner = cell.inner.replace(/\s*<v\b[^<>]*(?:\/>|>[^<]*<\/v>)/, '') + written
    formula.cell = { attributes, inner, xml: `<c${attributes}>${inner}</c>` }
    this.rows[sheet]!.get(row)!.cells.set(column, formula.cell)
  }

  written(): string[] {
    return this.sheets.map(({ xml }, sheet) => {
      let row = 0
      return xml.replace(rowPattern, (whole, head: string) => {
        row = Number(attributeOf(head, 'r')) || row + 1
        return this.formulas.length > 0 ? writtenRow(this.rows[sheet]!.get(row)!) : whole
      })
    })
  }
}

const ordered = (one: number, other: number) => [Math.min(one, other), Math.max(one, other)] as const
const unquoted = (name: string) => name.replace(/^'|'$/g, '').replaceAll("''", "'")

const corner = /\$?[A-Z]{1,3}\$?\d{1,7}/.source
const area = new RegExp(
  `(?:('(?:[^']|'')+'|[\\p{L}_][\\p{L}\\p{N}_.]*(?::[\\p{L}_][\\p{L}\\p{N}_.]*)?)!)?(?<![\\p{L}\\p{N}_.$])(?:(${corner})(?::(${corner}))?)(?![\\p{L}\\p{N}_.(!])`,
  'giu',
)
const wholeColumns = /(?<![\w.$])(\$?[A-Z]{1,3}):(\$?[A-Z]{1,3})(?![\w.(!$])/g
const wholeRows = /(?<![\w.$:])\$?(\d+):\$?(\d+)(?![\w.(!$])/g
/** "B:B" by its rows, and "2:2" by its columns. */
const withEnds = (formula: string) =>
  formula.replace(wholeColumns, `$1$$1:$2$$${lastRow}`).replace(wholeRows, '$A$$$1:$XFD$$$2')

/** Whether it comes to the same here as in Excel, whose COUNTA counts empty texts too. */
const isSimple = (formula: string) => !/\bCOUNTA\(/i.test(formula.replace(/"(?:[^"]|"")*"|'(?:[^']|'')*'/g, ''))

/** "19%" is a number. */
const withShares = (formula: string) =>
  formula.replace(/"(?:[^"]|"")*"|'(?:[^']|'')*'|(?<![\w.$])(\d+(?:\.\d+)?)%/g, (whole, share?: string) =>
    share === undefined ? whole : `(${share}/100)`,
  )

/** The sheets without the results that hang on what has changed. `changed` is by the places of the sheets. */
export function withoutStale(sheets: readonly OpenSheet[], changed: ReadonlyMap<number, Changed>): string[] {
  const book = new Book(sheets, [])
  return book.drop(changed) ? book.written() : sheets.map(({ xml }) => withoutResults(xml))
}

/** Finds out whether a cell is worked out of those that change. */
export function readersOf(
  sheets: readonly OpenSheet[],
  changed: ReadonlyMap<number, Changed>,
): (sheet: number, row: number, column: number) => boolean {
  const places = new Book(sheets, []).readersOf(changed)
  return (sheet, row, column) => places.has(`${sheet} ${row} ${column}`)
}

/** The same, with new ones instead. Null stands for all. */
export function withNewResults(
  sheets: readonly OpenSheet[],
  changed: ReadonlyMap<number, Changed> | null,
  strings: readonly string[],
  areas?: NamedAreas,
  firstDay?: number,
): string[] {
  const book = new Book(sheets, strings, areas, firstDay)
  if (!changed) book.renew()
  else if (!book.drop(changed)) return sheets.map(({ xml }) => withoutResults(xml))
  else book.fill()
  return book.written()
}
