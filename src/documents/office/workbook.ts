/*
 * Turns a description of sheets, made of rows, texts and charts, into the bytes of an .xlsx
 * package. compileWorkbook116 checks the spec, has its formulas worked out, and ends where either
 * reports something; only then does one Writer go through the sheets in order. It gathers shared
 * strings, looks, charts and running numbers, so the workbook's common parts are made after the
 * last sheet. Formulas and charts name cells as if the table began in row 1, and are moved down
 * where text stands above it. validateArchive116 looks at a finished archive.
 */
import { CellLooks } from '#documents/office/cell-looks'
import { cellRef116, colToLetter116 } from '#documents/office/cell-names'
import { type Chart, chartXml } from '#documents/office/chart'
import { lettersIn } from '#documents/office/column-widths'
import type { Value } from '#documents/office/formula-values'
import { constantOf, formulaOf, type Recalculation, recalcWorkbook116 } from '#documents/office/formulas'
import {
  noZip,
  ownZip,
  type Part,
  type Relationship,
  relationships,
  theme,
  writePackage,
  type Zip,
} from '#documents/office/office-package'
import { isPlaceholder } from '#documents/office/placeholder-text'
import { isMostlyTurned } from '#documents/office/rich-text'
import { Xml, xml, xmlEscape116 } from '#documents/office/xml'
import { isWellFormed } from '#documents/office/xml-check'
import { isHarmless, shownOf } from '#files/office/harmless-formula'
import { Shift, shiftedFormula } from '#files/office/shift'
import { isTotal } from '#files/tables/totals'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

/** A line of text that belongs to no table. */
export interface SheetText {
  text: string
  isBold?: boolean
}

export interface SheetSpec {
  name?: unknown
  /** Its table. Formulas and charts name its cells as if nothing stood above it. */
  rows?: readonly (readonly unknown[])[]
  /**
   * Stands from row 1 on, with an empty row before the table: two lines here put the table in row
   * 4.
   */
  above?: readonly SheetText[]
  below?: readonly SheetText[]
  /**
   * Only true counts: another value, even 1, leaves the first row a plain one.
   */
  headerRow?: unknown
  charts?: readonly (Chart | null)[]
}

export interface WorkbookSpec {
  title?: unknown
  sheets?: readonly SheetSpec[]
  /**
   * Becomes a sheet of its own, ahead of the others.
   */
  readme?: { legend?: unknown; exampleRow?: readonly unknown[] }
}

interface SpotCheck {
  sheet: string
  /**
   * Where the cell stands in the written sheet, with the text above its table counted in.
   */
  ref: string
  value: Value
  ok: true
}

export type WorkbookResult =
  | {
      ok: true
      bytes: Uint8Array
      base64: string
      /**
       * Counts the README sheet too, when there is one.
       */
      sheets: number
      charts: number
      recalc: Recalculation
      spotChecks: SpotCheck[]
    }
  | { ok: false; error: string; issues?: string[]; errors?: Recalculation['errors'] }

/**
 * Excel's own limit: 31 characters pass, 32 don't.
 */
const longestName = 31

/**
 * Goes on after an issue, so one call reports on all the sheets. They share names, which is how a
 * name used twice is found. Only the exact spelling is compared here; doubleNames folds the case
 * later.
 */
export function validateSpec116(spec: unknown): { ok: boolean; issues: string[] } {
  const judged = (issues: string[]) => ({ ok: issues.length === 0, issues })
  if (!isRecord(spec) && !Array.isArray(spec)) return judged(['The workbook spec is not an object.'])
  const { title, sheets } = spec as WorkbookSpec
  const names = new Set<string>()
  const issues = Array.isArray(sheets) && sheets.length > 0 ? [] : ['The spec has no sheets.']
  for (const [place, sheet] of Array.isArray(sheets) ? sheets.entries() : []) {
    issues.push(...issuesOfSheet(sheet, place + 1, names))
  }
  // null is as good as no title, but a number is refused and not turned into text.
  if (title !== undefined && title !== null && typeof title !== 'string') {
    issues.push('The workbook title must be a string.')
  }
  return judged(issues)
}

/**
 * place counts from 1 and stands in for the name where a sheet has none. An empty name goes into
 * names too, but the test for doubles asks for a name first, so two nameless sheets aren't called
 * doubles.
 */
function issuesOfSheet(sheet: SheetSpec | null, place: number, names: Set<string>): string[] {
  const name = sheet?.name ? String(sheet.name) : ''
  const issues: string[] = []
  if (!name) issues.push(`Sheet ${place} has no name.`)
  if (name.length > longestName) issues.push(`Sheet name "${name}" is over ${longestName} characters.`)
  if (/[[\]:*?/\\]/.test(name)) issues.push(`Sheet name "${name}" carries a forbidden character ([]:*?/\\).`)
  if (name && names.has(name)) issues.push(`Sheet name "${name}" is used twice.`)
  names.add(name)
  const rows = sheet?.rows
  if (!Array.isArray(rows) || rows.length === 0) issues.push(`Sheet "${name || place}" has no rows.`)
  for (const [row, cells] of Array.isArray(rows) ? rows.entries() : []) {
    // Such a row is reported and passed over, as it has no cells to walk through.
    if (!Array.isArray(cells)) {
      issues.push(`Sheet "${name}" row ${row + 1} is not an array.`)
      continue
    }
    for (const [column, cell] of cells.entries()) {
      // A function, so that the reference is written only for a cell with an issue. It counts from
      // the table's first row: column 1 and row 2, both from 0, give B3, whatever text stands
      // above.
      const at = () => `Sheet "${name}" ${cellRef116(column, row)}`
      // With f left out or null the cell is a plain value. With f set, formulaOf has to find a
      // formula in it.
      const hasFormula = isRecord(cell) && cell.f !== undefined && cell.f !== null
      if (hasFormula && !formulaOf(cell)) issues.push(`${at()} has an empty formula.`)
      if (isPlaceholder(isRecord(cell) ? cell.v : cell)) issues.push(`${at()} carries placeholder text.`)
    }
  }
  return issues
}

/** Excel takes "Data" and "data" for one name, and repairs a file that has both. */
function doubleNames(sheets: readonly SheetSpec[]): string[] {
  // The first spelling is kept without a word and each later one reported: "Data", "DATA" and
  // "data" give two issues.
  const seen = new Set<string>()
  return sheets.flatMap(({ name }) => {
    const folded = String(name).toLowerCase()
    if (seen.has(folded)) return [`Sheet name "${String(name)}" is used twice.`]
    seen.add(folded)
    return []
  })
}

/** Makes an Excel workbook of its description, with every formula worked out. None with an error goes out. */
export async function compileWorkbook116(given: WorkbookSpec, zip?: Zip | null): Promise<WorkbookResult> {
  const { ok, issues } = validateSpec116(given)
  // Cells are replaced before the recalculation, so the values worked out belong to the formulas
  // that are written. A spec that failed stays as it is, since its sheets may be no array to map.
  const spec = ok ? { ...given, sheets: given.sheets!.map(asksNobody) } : given
  // README goes first and takes part in the test for double names, so another sheet called
  // "readme" is refused beside it.
  const sheets = ok ? [...readmeOf(spec), ...spec.sheets!] : []
  const wrong = ok ? doubleNames(sheets) : issues
  if (wrong.length > 0) return { ok: false, error: `Workbook spec invalid: ${wrong.join(' ')}`, issues: wrong }
  const recalc = recalcWorkbook116(spec)
  if (recalc.errors.length > 0) {
    const told = recalc.errors.map(({ sheet, ref, error }) => `${sheet}!${ref} ${error}`)
    return { ok: false, error: `Workbook recalc failed: ${told.join('; ')}`, errors: recalc.errors }
  }
  const packer = zip ?? (await ownZip())
  if (!packer) return { ok: false, error: noZip }

  const writer = new Writer(recalc, sheets)
  // Has to follow the order of the sheets, as Writer numbers their files by counting calls. It
  // also has to come before bookParts, which writes out the strings and looks that these calls
  // gather.
  const written = sheets.map((sheet) => writer.sheet(sheet))
  const parts = [...bookParts(sheets, writer), ...written.flat(), ...writer.charts]
  const packed = await writePackage(packer, 'xl/workbook.xml', textOf(spec.title) || 'Workbook', parts)
  return {
    ok: true,
    ...packed,
    sheets: sheets.length,
    charts: writer.charts.length,
    recalc,
    spotChecks: writer.spotChecks,
  }
}

/**
 * What was read for it may have led a model to a cell that hands the others on, by a press or from another workbook. Of functions that
 * aren't known here, none gets this far.
 */
function asksNobody(sheet: SheetSpec): SheetSpec {
  const shown = (cell: unknown) => {
    const formula = formulaOf(cell)
    // The pattern picks out the formulas that need a closer look, isHarmless decides on those, and
    // shownOf gives what takes the place of a refused one. Other cells come back as they are.
    return /HYPERLINK|[[|]/i.test(formula) && !isHarmless(formula) ? shownOf(formula) : cell
  }
  return { ...sheet, rows: sheet.rows?.map((row) => row.map(shown)) }
}

function readmeOf({ readme }: WorkbookSpec): SheetSpec[] {
  const { legend, exampleRow } = readme ?? {}
  // An empty exampleRow still counts, and gives a row with its label alone.
  if (!legend && !exampleRow) return []
  const rows = [
    ...(legend ? [['How to fill in this workbook', textOf(legend)]] : []),
    ...(exampleRow ? [['Example row', ...exampleRow]] : []),
  ]
  // The head is the legend or, without one, the example row.
  return [{ name: 'README', headerRow: true, rows }]
}

/**
 * It is Xml and no string, or its quotes would be escaped when it is put into a tag.
 */
const main = xml`xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"`
const type = (name: string) => `spreadsheetml.${name}`

/**
 * Numbers have to agree here: rId1 in the workbook, rId1 in its relationships, and sheet1.xml,
 * which Writer counts from 1 in the same order. The keys of strings come in the order they were
 * added, so a text's place in the list is the number its cells hold. fullCalcOnLoad has Excel work
 * out the formulas anew on opening.
 */
function bookParts(sheets: readonly SheetSpec[], { strings, looks }: Writer): Part[] {
  const links = sheets.map(
    (_, place): Relationship => [`rId${place + 1}`, 'worksheet', `worksheets/sheet${place + 1}.xml`],
  )
  const named = sheets.map(
    ({ name }, place) => xml`<sheet name="${String(name)}" sheetId="${place + 1}" r:id="rId${place + 1}"/>`,
  )
  return [
    {
      path: 'xl/workbook.xml',
      type: type('sheet.main'),
      content: xml`<workbook ${main}><sheets>${named}</sheets><calcPr fullCalcOnLoad="1"/></workbook>`,
    },
    {
      path: 'xl/_rels/workbook.xml.rels',
      content: relationships([
        ...links,
        ['rIdS', 'sharedStrings', 'sharedStrings.xml'],
        ['rIdT', 'styles', 'styles.xml'],
        ['rIdTheme', 'theme', 'theme/theme1.xml'],
      ]),
    },
    { path: 'xl/sharedStrings.xml', type: type('sharedStrings'), content: stringsXml([...strings.keys()]) },
    { path: 'xl/styles.xml', type: type('styles'), content: looks.xml() },
    { path: 'xl/theme/theme1.xml', type: 'theme', content: theme() },
  ]
}

function stringsXml(strings: readonly string[]): Xml {
  // Escaped here and wrapped in Xml below, so that it isn't escaped twice. Without xml:space,
  // blanks at either end of a text could be lost.
  const written = strings.map((text) => `<si><t xml:space="preserve">${xmlEscape116(text)}</t></si>`).join('')
  return xml`<sst ${main} count="${strings.length}" uniqueCount="${strings.length}">${new Xml(written)}</sst>`
}

/** With an empty one between the text and the table. */
const rowsAbove = ({ above = [] }: SheetSpec) => (above.length > 0 ? above.length + 1 : 0)

class Writer {
  /** Each text once, with its number. */
  readonly strings = new Map<string, number>()
  /**
   * Those of the whole workbook, so its length gives the number of the next one.
   */
  readonly charts: Part[] = []
  readonly spotChecks: SpotCheck[] = []
  readonly looks: CellLooks = new CellLooks()
  /**
   * Goes up with each call of sheet(), and names that sheet's file and its relationships.
   */
  private sheets = 0
  private drawings = 0
  /** By sheet, how far the text above its table moves it down. */
  private readonly shifts: (readonly [name: string, shift: Shift])[]

  constructor(
    private readonly recalc: Recalculation,
    sheets: readonly SheetSpec[],
  ) {
    // Two lines above a table make three added rows at the top. Sheets with nothing above are left
    // out, and if none remains, placed() hands formulas back as they came.
    this.shifts = sheets.flatMap((sheet) => {
      const count = rowsAbove(sheet)
      const added = Array.from({ length: count }, () => ({ place: 0, kind: 'add' as const }))
      return count > 0 ? [[String(sheet.name), new Shift(added)] as const] : []
    })
  }

  /** A formula by the rows where the tables really stand. */
  private placed(formula: string, own?: string): string {
    // One pass for each moved sheet, working on the outcome of the pass before. With two lines
    // above the table, B2 becomes B5. own is the sheet the formula stands on and marks the pass
    // for it; charts give none.
    return this.shifts.reduce(
      (text, [name, shift]) => shiftedFormula(text, shift, { name, ...(name === own && { row: 1 }) }),
      formula,
    )
  }

  private placedChart(chart: Chart | null): Chart | null {
    if (!chart || this.shifts.length === 0) return chart
    // Serves the chart and its series alike: at and nameAt are moved only where they are set, and
    // null stays null.
    const moved = <One extends { at?: string; nameAt?: string } | null>(one: One): One => {
      const { at, nameAt } = one ?? {}
      return one && { ...one, ...(at && { at: this.placed(at) }), ...(nameAt && { nameAt: this.placed(nameAt) }) }
    }
    return { ...moved(chart), series: (chart.series ?? []).map((one) => moved(one)) }
  }

  /** Those that are longer than the table is wide go on in the next line, across all of its columns. */
  private texts(
    lines: readonly SheetText[],
    first: number,
    widths: readonly number[],
  ): { rows: string; long: string[] } {
    // Three columns of width 11 make 33, of which 95% is counted on: 70 letters need 70 / 31.35,
    // rounded up to 3 lines, so the row is 45 points high and A to C are merged. The height ends
    // at 400, as Excel takes no more than 409.
    const width = widths.reduce((sum, one) => sum + one, 0)
    const long: string[] = []
    const rows = lines.map(({ text, isBold }, place) => {
      const row = first + place
      const height = Math.ceil(lettersIn(text) / (width * 0.95))
      // A single column has nothing to merge, though its row still grows.
      if (height > 1 && widths.length > 1) long.push(`A${row + 1}:${cellRef116(widths.length - 1, row)}`)
      const look = this.looks.of({ ...(isBold && { isBold }), ...(height > 1 && { isLong: true }) })
      const tall = height > 1 ? ` ht="${Math.min(height * 15, 400)}" customHeight="1"` : ''
      return `<row r="${row + 1}"${tall}><c r="A${row + 1}"${look > 0 ? ` s="${look}"` : ''}${this.constant(text)}</row>`
    })
    return { rows: rows.join(''), long }
  }

  sheet(spec: SheetSpec): Part[] {
    const { name, rows = [], headerRow, charts = [], above = [], below = [] } = spec
    const start = rowsAbove(spec)
    this.sheets += 1
    // Held by the rows of the table, not of the sheet, so the index below is row and not start +
    // row.
    const values = this.recalc.values[String(name)] ?? []
    const hasHead = headerRow === true
    const written = rows.map((cells, row) => {
      const isHead = row === 0 && hasHead
      // Looked for from the third row on, so neither the head nor the first row of data can be
      // taken for a total. The first three cells decide.
      const isLast = hasHead && row > 1 && isTotal(cells.slice(0, 3).map((cell) => textOf(constantOf(cell))))
      // Array.from visits the holes in a row too, so they get a cell like the others.
      const line = Array.from(cells, (cell, column) => {
        const ref = cellRef116(column, start + row)
        const formula = formulaOf(cell)
        const value = formula ? (values[row]?.[column] ?? null) : constantOf(cell)
        // A heading goes to the right when the cell beneath it, worked out or given, is a number.
        const isRight = isHead && typeof (values[1]?.[column] ?? constantOf(rows[1]?.[column])) === 'number'
        const look = this.looks.of({
          isHead,
          isRight,
          isLast,
          isLong: textOf(value).length > widestText,
          ...formatOf(cell),
        })
        const style = look > 0 ? ` s="${look}"` : ''
        if (!formula) return `<c r="${ref}"${style}${this.constant(value)}`
        // ok can be true without a test, because compileWorkbook116 gets here only when the
        // recalculation had no errors.
        this.spotChecks.push({ sheet: String(name), ref, value, ok: true })
        return `<c r="${ref}"${style}${computed(this.placed(formula, String(name)), value)}`
      })
      return `<row r="${start + row + 1}">${line.join('')}</row>`
    })
    // At least 1, so that there is a column to measure even when the rows are empty.
    const widest = rows.reduce((most, { length }) => Math.max(most, length), 1)
    const widths = widthsOf(rows, values, widest)
    const head = this.texts(above, 0, widths)
    // The row is counted from 0. With two lines above, four rows and one line below, start is 3,
    // the table fills rows 4 to 7, row 8 stays empty, the text stands in row 9, and last is 9.
    const foot = this.texts(below, start + rows.length + 1, widths)
    const merged = [...head.long, ...foot.long]
    const last = start + rows.length + (below.length > 0 ? below.length + 1 : 0)
    // The number that drawing() takes when it counts up. The sheet's content needs it before that
    // call.
    const drawing = charts.length > 0 ? this.drawings + 1 : 0
    const path = `xl/worksheets/sheet${this.sheets}.xml`
    // The order of the elements is set by the schema, and Excel reports a file that breaks it as
    // damaged. The head is frozen only for more than 20 rows and at most three lines above: with
    // three, start is 4, five rows stay put and A6 is the first to scroll. The first 20 rows
    // decide the reading direction. More than 7 columns turn the page, and a fitToHeight of 0
    // leaves the number of pages open.
    const content = xml`
      <worksheet ${main}>
        <sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>
        <dimension ref="A1:${colToLetter116(widest - 1)}${Math.max(last, 1)}"/>
        <sheetViews>
          <sheetView${isMostlyTurned(rows.slice(0, 20).flat().map(textOf).join(' ')) && xml` rightToLeft="1"`} workbookViewId="0">
            ${hasHead && rows.length > 20 && start < 5 && xml`<pane ySplit="${start + 1}" topLeftCell="A${start + 2}" activePane="bottomLeft" state="frozen"/>`}
          </sheetView>
        </sheetViews>
        <sheetFormatPr defaultRowHeight="15"/>
        <cols>${widths.map((width, place) => xml`<col min="${place + 1}" max="${place + 1}" width="${width}" customWidth="1"/>`)}</cols>
        <sheetData>${new Xml([head.rows, ...written, foot.rows].join(''))}</sheetData>
        ${merged.length > 0 && xml`<mergeCells count="${merged.length}">${merged.map((ref) => xml`<mergeCell ref="${ref}"/>`)}</mergeCells>`}
        <pageMargins left="0.6" right="0.6" top="0.75" bottom="0.75" header="0.3" footer="0.3"/>
        <pageSetup${widest > 7 && xml` orientation="landscape"`} fitToWidth="1" fitToHeight="0"/>
        ${drawing > 0 && xml`<drawing r:id="rIdD${drawing}"/>`}
      </worksheet>`
    return [{ path, type: type('worksheet'), content }, ...(drawing > 0 ? this.drawing(charts, last) : [])]
  }

  /**
   * Gives the rest of a cell whose tag is still open, which is why it begins with the tag's end or
   * a type. null, empty text and numbers that aren't finite leave a cell with its look and nothing
   * in it. Setting a known text again keeps its place in the Map, on which its number rests.
   */
  private constant(value: Value): string {
    if (value === null || value === '') return '/>'
    if (typeof value === 'number') return Number.isFinite(value) ? `><v>${value}</v></c>` : '/>'
    if (typeof value === 'boolean') return ` t="b"><v>${Number(value)}</v></c>`
    const text = String(value)
    const place = this.strings.get(text) ?? this.strings.size
    this.strings.set(text, place)
    return ` t="s"><v>${place}</v></c>`
  }

  /**
   * Has to run within sheet(), while this.sheets is still the number of the sheet that the drawing
   * belongs to.
   */
  private drawing(charts: readonly (Chart | null)[], rows: number): Part[] {
    this.drawings += 1
    // Taken before the loop adds its charts. Their numbers run on through the workbook: after a
    // sheet with two, the next one begins at 3 and its drawing asks for rIdC3. A null in the list
    // takes a number too.
    const first = this.charts.length + 1
    for (const chart of charts) {
      const path = `xl/charts/chart${this.charts.length + 1}.xml`
      this.charts.push({ path, type: 'drawingml.chart', content: chartXml(this.placedChart(chart)) })
    }
    const own = `drawing${this.drawings}.xml`
    return [
      {
        path: `xl/worksheets/_rels/sheet${this.sheets}.xml.rels`,
        content: relationships([[`rIdD${this.drawings}`, 'drawing', `../drawings/${own}`]]),
      },
      { path: `xl/drawings/${own}`, type: 'drawing', content: drawingXml(charts.length, first, rows) },
      {
        path: `xl/drawings/_rels/${own}.rels`,
        content: relationships(
          charts.map((_, place) => [`rIdC${first + place}`, 'chart', `../charts/chart${first + place}.xml`]),
        ),
      },
    ]
  }
}

/** Excel reads "%" as a hundredth, not as what is left of a division: such a formula is kept as what it gives. */
function computed(formula: string, value: Value): string {
  // Signs within quotes don't count: =7%3 leaves only its value, while =A1&"%" stays a formula.
  const isOwn = formula.includes('%') && formula.replace(/"[^"]*"/g, '').includes('%')
  const kept = isOwn ? '' : `<f>${xmlEscape116(formula.replace(/^=/, ''))}</f>`
  // Without a plain result there is no v element, and the formula stands alone.
  if (value === null || typeof value === 'object') return `>${kept}</c>`
  if (typeof value === 'number') return `>${kept}<v>${value}</v></c>`
  // A worked-out text is written in the cell itself as "str", not as a number into the shared
  // strings.
  const isText = typeof value === 'string'
  return ` t="${isText ? 'str' : 'b'}">${kept}<v>${isText ? xmlEscape116(value) : Number(value)}</v></c>`
}

/**
 * An empty object where there is no format, so that spreading it adds nothing.
 */
const formatOf = (cell: unknown) => (isRecord(cell) && cell.format ? { format: textOf(cell.format) } : {})

/** Longer texts go on in the next line of their cell. */
const widestText = 58
/**
 * Used for measuring alone: 1234.5678 counts as the eight characters of "1,234.57".
 */
const shownNumber = new Intl.NumberFormat('en-US', { maximumFractionDigits: 2 })

/** Wide enough for what stands there, or numbers become "####" and words are cut. */
function widthsOf(rows: readonly (readonly unknown[])[], values: readonly Value[][], count: number): number[] {
  // Only the first 200 rows are measured, and at most 200 columns get a width.
  const looked = rows.slice(0, 200)
  const widths = Array.from({ length: Math.min(count, 200) }, (_, column) =>
    looked.reduce((most, cells, row) => {
      const shown = formulaOf(cells[column]) ? (values[row]?.[column] ?? null) : constantOf(cells[column])
      const { format = '' } = formatOf(cells[column])
      const length =
        typeof shown === 'number' ? shownNumber.format(shown).length + (format ? 4 : 0) : lettersIn(textOf(shown))
      return Math.max(most, length)
    }, 8),
  )
  // 1234567.891 is measured as 12 characters, or 16 with a format, which gives 19. Widths lie
  // between 11 and 61, since the measure starts at 8, ends at 58 and gets 3 more.
  return widths.map((width) => Math.min(width, widestText) + 3)
}

/** Each chart stands below the one before, and the first below the data. */
function drawingXml(count: number, first: number, rows: number): Xml {
  const schemas = 'http://schemas.openxmlformats.org/drawingml/2006'
  const at = (column: number, row: number) =>
    xml`<xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${row}</xdr:row><xdr:rowOff>0</xdr:rowOff>`
  // rows is the last row in use, while a drawing counts rows from 0: with 9, the first chart
  // reaches from 10 to 24 and the second begins at 26. The rIdC numbers have to match the
  // relationships that Writer writes for the same drawing.
  const anchors = Array.from({ length: count }, (_, place) => {
    const top = rows + 1 + 16 * place
    return xml`
      <xdr:twoCellAnchor>
        <xdr:from>${at(0, top)}</xdr:from>
        <xdr:to>${at(9, top + 14)}</xdr:to>
        <xdr:graphicFrame macro="">
          <xdr:nvGraphicFramePr>
            <xdr:cNvPr id="${place + 2}" name="Chart ${place + 1}"/><xdr:cNvGraphicFramePr/>
          </xdr:nvGraphicFramePr>
          <xdr:xfrm><a:off x="0" y="0"/><a:ext cx="0" cy="0"/></xdr:xfrm>
          <a:graphic>
            <a:graphicData uri="${schemas}/chart">
              <c:chart xmlns:c="${schemas}/chart" r:id="rIdC${first + place}"/>
            </a:graphicData>
          </a:graphic>
        </xdr:graphicFrame>
        <xdr:clientData/>
      </xdr:twoCellAnchor>`
  })
  return xml`
    <xdr:wsDr xmlns:xdr="${schemas}/spreadsheetDrawing" xmlns:a="${schemas}/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships">
      ${anchors}
    </xdr:wsDr>`
}

/**
 * Worksheets aren't in the list, as their number varies: validateArchive116 asks for at least one.
 */
const needed = ['[Content_Types].xml', '_rels/.rels', 'xl/workbook.xml', 'xl/sharedStrings.xml', 'xl/styles.xml']

export interface ArchiveCheck {
  ok: boolean
  issues: string[]
  /**
   * Counts the entries of the archive, whatever their kind.
   */
  parts: number
  /**
   * Counts only the entries ending in .xml or .rels.
   */
  xmlChecked: number
}

/** Whether an archive has all that a workbook needs. */
export async function validateArchive116(bytes: Uint8Array, zip?: Zip | null): Promise<ArchiveCheck> {
  const packer = zip ?? (await ownZip())
  if (!packer) return { ok: false, issues: [noZip], parts: 0, xmlChecked: 0 }
  // A read that fails becomes null and is reported as an issue, so the caller gets an answer and
  // no exception.
  const entries = await packer.read(bytes).catch(() => null)
  if (!entries) return { ok: false, issues: ['The archive is not a readable ZIP.'], parts: 0, xmlChecked: 0 }
  const paths = new Set(entries.map(([path]) => path))
  const issues = needed.filter((path) => !paths.has(path)).map((path) => `Missing required part: ${path}`)
  if (![...paths].some((path) => /^xl\/worksheets\/sheet\d+\.xml$/.test(path))) issues.push('No worksheet part found.')
  const written = entries.filter(([path]) => /\.(?:xml|rels)$/.test(path))
  const broken = written.filter(([, content]) => !xmlWellFormed116(new TextDecoder().decode(content)))
  issues.push(...broken.map(([path]) => `Part ${path} is not well-formed XML.`))
  return { ok: issues.length === 0, issues, parts: entries.length, xmlChecked: written.length }
}

/**
 * Sections of raw text are passed over whole, so tags inside them don't count. The check in
 * compileDocument116 goes without this.
 */
export const xmlWellFormed116 = (text: unknown): boolean => isWellFormed(textOf(text), { hasSections: true })
