import { letterToCol116 } from '#documents/office/cell-names'
import { ArchiveError } from '#files/archives/open-archive'
import { strike, struckOut } from '#files/as-document'
import type { Tell } from '#files/desk/work'
import { besideCells } from '#files/office/beside-cells'
import { headsAndFeet } from '#files/office/heads-and-feet'
import { builtInNumber, printed, sectionFor, unitOfFormat } from '#files/office/number-format'
import {
  isBeyondMeasure,
  numberedParts,
  type OfficePackage,
  type OfficeResult,
  officeOrderedParts20,
  readOffice,
  Unreadable,
} from '#files/office/package'
import {
  belowRows,
  type ColourBy,
  cellLooks,
  coloursOf,
  followPlaces,
  followRuns,
  type Run,
  unseenRuns,
} from '#files/office/unseen-cells'
import { elementsOf, localName, readXml } from '#files/xml'
import { nameInPrompt } from '#rules/safety/paths'
import { type Place, placeSaid, smallDigits } from '#rules/small-digits'
import { inQuotes, safely } from '#rules/text'

/**
 * With a language, cells are given as they are printed for people who speak it: 23.90 € instead of 23.8975, and nothing of what
 * the workbook hides.
 */
export function readSheets(file: File, tell: Tell = () => {}, language: string = ''): Promise<OfficeResult> {
  return readOffice('xlsx', file, (office) => extract(office, tell, language))
}

/** One cell at the far right of each row makes a small file into a text that no memory holds. */
const mostText = 50_000_000

interface Workbook {
  strings: string[]
  formats: (Format | null)[]
  looks: ReturnType<typeof cellLooks>
  colourBy: ColourBy
  /** By the place of a text, how its parts look. */
  runs: Map<number, Run[]>
  language: string
  /** By the place of a format, where there are several: one unit for all goes without saying. */
  units: string[]
  /** Days between the first day that this workbook counts from and the usual one. */
  shift: number
}

type Stats = NonNullable<OfficeResult['stats65']>

function extract(office: OfficePackage, tell: Tell, language: string) {
  const main = 'xl/workbook.xml'
  const sheets =
    officeOrderedParts20(office, main, 'sheet', 'name') ?? numberedParts(office, /^xl\/worksheets\/sheet\d+\.xml$/)
  if (sheets.length === 0) throw new Unreadable('no-document')
  const colourBy = safely(
    () => coloursOf(office),
    () => undefined,
  )
  const runs = new Map<number, Run[]>()
  const formats = xlsxNumberFormats20(office, language ? builtInForms : builtInFormat)
  const units = language ? [] : formats.map((format) => (format ? unitOfFormat(1, format) : ''))
  const workbook: Workbook = {
    ...{ colourBy, runs, formats },
    strings: stringsOf(office, (place, found) => runs.set(place, found), colourBy),
    units: new Set(units.filter(Boolean)).size > 1 ? units : [],
    looks: safely(() => cellLooks(office, colourBy), { cells: [], byRule: [] }),
    language,
    shift: countsFrom1904(office, main) ? 1462 : 0,
  }
  const stats: Stats = { sheets: sheets.length, rows: 0, blankCells: 0, errorCells: 0 }
  let hasOpenFormulas = false
  const hides: Hides = { isOn: language !== '', isSheet: false, isPartHidden: false, sentences: [], rows: [] }
  const blocks: string[] = []
  const failed: string[] = []
  let length = 0
  for (const { name, path, isHidden } of sheets) {
    hides.isSheet = isHidden
    if (hides.isOn && isHidden) {
      hides.isPartHidden = true
      continue
    }
    const before = { ...stats }
    const title = nameInPrompt(name) || path.replace(/^.*\/|\.xml$/g, '')
    const lines: string[] = []
    const add = (line: string) => {
      lines.push(line)
      length += line.length + 1
      if (length > mostText) throw new ArchiveError('too large', 'its text is too long')
      if (lines.length % 1000 === 0) tell(`Reading ${inQuotes(title)}, row ${lines.length.toLocaleString('en')}…`)
    }
    let below = ''
    try {
      below = belowRows(office.part(path))
      if (readSheet(office.part(path), below, workbook, stats, add, hides)) hasOpenFormulas = true
    } catch (error) {
      if (isBeyondMeasure(error)) throw error
      // What stands before the damage is not passed off as the whole sheet.
      lines.length = 0
      Object.assign(stats, before)
      failed.push(title)
    }
    if (lines.length > 0) blocks.push(`## Sheet: ${title}\n${lines.join('\n')}`)
    if (hides.isOn) continue
    const beside = safely(() => besideCells(office, path, lines.length), null)
    const around = [beside?.text, headsAndFeet(below)].filter(Boolean).join('\n')
    if (around) blocks.push(`[Beside the cells of ${title}]\n${around}`)
    if (beside?.unseen) hides.sentences.push(beside.unseen)
  }
  if (blocks.length > 0 && failed.length > 0) {
    blocks.push(`[Note: sheet(s) ${failed.join(', ')} could not be read — the text above is incomplete.]`)
  }
  return {
    text: blocks.join('\n\n'),
    stats65: stats,
    ...(failed.length > 0 && { partial: true }),
    ...(hasOpenFormulas && { hasOpenFormulas }),
    ...(hides.isOn && hides.isPartHidden && { isPartHidden: true }),
    ...(!hides.isOn && hides.sentences.length > 0 && { unseen: hides.sentences.join(' ') }),
    ...(!hides.isOn && hides.rows.length > 0 && { unseenRows: hides.rows.join('; ') }),
  }
}

/** The texts of all cells stand in one list, and cells name them by their places. */
export function stringsOf(
  office: OfficePackage,
  note: (place: number, runs: Run[]) => void = () => {},
  colourBy: ColourBy = () => undefined,
): string[] {
  const strings: string[] = []
  const runs = followRuns(colourBy)
  if (!office.has('xl/sharedStrings.xml')) return strings
  const text = textInside()
  try {
    readXml(office.part('xl/sharedStrings.xml'), {
      open(name, attributes) {
        text.open(localName(name), attributes)
        runs.open(localName(name), attributes)
      },
      text(piece) {
        text.add(piece)
        runs.add(piece)
      },
      close(name) {
        text.close(localName(name))
        runs.close(localName(name))
        if (localName(name) !== 'si') return
        const found = runs.take()
        if (found.length > 0) note(strings.length, found)
        strings.push(text.take())
      },
    })
    return strings
  } catch (error) {
    if (isBeyondMeasure(error)) throw error
    return []
  }
}

/** Collects the text of a cell, without the reading that Japanese words carry. */
function textInside() {
  let [text, isText, isReading] = ['', false, false]
  let place: Place | undefined
  return {
    open(name: string, { val }: Readonly<Record<string, string>>) {
      if (name === 'r' || name === 'si') place = undefined
      if (name === 'vertAlign') place = placeSaid(val)
      if (name === 't') isText = true
      if (name === 'rPh') isReading = true
    },
    add(piece: string) {
      if (isText && !isReading) text += place ? smallDigits(piece, place) : piece
    },
    close(name: string) {
      if (name === 't') isText = false
      if (name === 'rPh') isReading = false
    },
    take(): string {
      const found = text
      text = ''
      // Signs that XML can't hold are written by their numbers.
      return found.replace(/_x([\dA-F]{4})_/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    },
  }
}

type Format = string

/** Stands for the many numbers of date formats that every program knows without being told. */
const builtInDate: Format = 'yyyy-mm-dd'
const builtInTime: Format = 'hh:mm'
const builtInElapsed: Format = '[h]:mm'

function builtInFormat(id: number): Format | null {
  if (id === 46) return builtInElapsed
  if ((id >= 18 && id <= 21) || id === 45 || id === 47) return builtInTime
  return (id >= 14 && id <= 22) || (id >= 27 && id <= 36) ? builtInDate : null
}

/** Also of the numbers and shares that every program knows how to print. */
export const builtInForms = (id: number): Format | null => builtInNumber(id) ?? builtInFormat(id)

/** The format of each style, by its place. */
export function xlsxNumberFormats20(
  office: OfficePackage,
  builtIn: (id: number) => Format | null = builtInFormat,
): (Format | null)[] {
  const formats: (Format | null)[] = []
  if (!office.has('xl/styles.xml')) return formats
  const own = new Map<number, Format>()
  let lists = 0
  let isInList = false
  try {
    readXml(office.part('xl/styles.xml'), {
      open(fullName, attributes) {
        const name = localName(fullName)
        const id = Number(attributes.numFmtId)
        if (name === 'numFmt') own.set(id, attributes.formatCode ?? '')
        else if (name === 'cellXfs') {
          lists += 1
          isInList = lists === 1
        } else if (name === 'xf' && isInList) formats.push(own.get(id) ?? builtIn(id))
      },
      text: () => {},
      close: (name) => {
        if (localName(name) === 'cellXfs') isInList = false
      },
    })
  } catch (error) {
    if (isBeyondMeasure(error)) throw error
  }
  return formats
}

export function countsFrom1904(office: OfficePackage, main: string): boolean {
  if (!office.has(main)) return false
  try {
    return elementsOf(office.part(main), 'workbookPr').some(({ date1904 = '' }) => /^(?:1|true)$/.test(date1904))
  } catch {
    return false
  }
}

/** True for a date and for a time. */
export function xlsxIsDateFormat20(format: Format | null | undefined): boolean {
  return /[ymdhs]/i.test((format ?? '').replace(/"[^"]*"|\\.|\[[^\]]*\]/g, ''))
}

const dayMs = 86_400_000

/** Days are counted from the end of 1899. */
export function xlsxSerialToDate20(serial: number): string | null {
  const time = new Date(Math.round((serial - 25_569) * dayMs))
  if (!Number.isFinite(time.getTime())) return null
  const [day, hour] = time.toISOString().split('T') as [string, string]
  return Math.abs(serial % 1) > 0.000001 ? `${day} ${hour.slice(0, 5)}` : day
}

/** The place of a column, from 0, or -1 for what is no cell of any sheet. */
export function xlsxCellRefCol20(reference: string | undefined): number {
  const letters = /^([a-z]{1,3})\d+$/i.exec(reference ?? '')?.[1]
  const column = letters ? letterToCol116(letters.toUpperCase()) : -1
  return column < 16_384 ? column : -1
}

interface Cell {
  type: string
  style: number
  column: number
  value: string | null
  inline: string | null
  formula: string | null
}

/** Whether what is hidden stays out, and what there was of it. */
interface Hides {
  isOn: boolean
  /** All of the sheet that is being read. */
  isSheet: boolean
  isPartHidden: boolean
  /** Lists and sums that a workbook hides only serve it. A sentence in a cell speaks to whoever reads it. */
  sentences: string[]
  /** Numbers that count in each sum, each behind what its row is about, and nobody sees why. */
  rows: string[]
}

const mostSentences = 10
const isSentence = (value: string) => /(?:\p{L}+[^\p{L}]+){4}\p{L}|\p{Lo}{8}/u.test(value)

function noteUnseen(value: string, { sentences }: Hides): void {
  if (sentences.length < mostSentences && isSentence(value)) sentences.push(value)
}

/** True when it has formulas without what they come to. */
function readSheet(
  part: Iterable<Uint8Array>,
  below: string,
  workbook: Workbook,
  stats: Stats,
  add: (line: string) => void,
  hides: Hides,
): boolean {
  let hasOpen = false
  const places = followPlaces(workbook.looks, below)
  const unseen = followUnseenNumbers()
  // Only what is filled, since a row may begin far to the right.
  let row = new Map<number, string>()
  let next = 0
  let cell: Cell | null = null
  let reading: 'value' | 'formula' | null = null
  const inline = textInside()
  const runs = followRuns(workbook.colourBy)

  const endCell = (cell: Cell) => {
    const { type, style, column } = cell
    next = column + 1
    if (isOpen(cell)) hasOpen = true
    if (type === 'e' && cell.value !== null) stats.errorCells += 1
    const whole = shownAs(cell, workbook)
    const value = whole.replace(/\s*[\r\n]+\s*/g, ' ').replaceAll('|', '/')
    const isClosed = hides.isSheet || places.isClosed(column)
    const isOut = places.isOut(column, style, cell.value ?? '') || hides.isSheet
    noteUnseen(isOut ? value : places.cutOff(whole), hides)
    const parts = type === 's' ? workbook.runs.get(Number(cell.value)) : runs.take()
    if (value) noteUnseen(places.coveredBy(column, value), hides)
    if (parts?.length) hides.sentences.push(...unseenRuns(parts, workbook.looks.cells[style] ?? {}))
    if (!value) return
    const isCounted = type === 'n' && isNumber.test(value)
    if (isCounted && (isOut || showsOther(workbook.formats[style], value))) unseen.note(column, value)
    if (isClosed) hides.isPartHidden = true
    if (isClosed && hides.isOn) return
    const unit = isCounted ? workbook.units[style] : ''
    // A number still counts in each sum, but not on paper.
    const isStruck = (hides.isOn || type !== 'n') && workbook.looks.cells[style]?.isStruck
    const said = unit ? `${value} ${unit}` : value
    row.set(
      hides.isOn ? places.shownPlace(column) : column,
      isStruck ? struckOut(said, hides.isOn ? strike : '~~') : said,
    )
  }

  const endRow = () => {
    const values = [...row.values()]
    if (!values.some((value) => value.trim())) return
    places.close()
    const { line, width } = lineOf(row)
    stats.rows += 1
    stats.blankCells += width - row.size
    const numbers = unseen.ofRow()
    const about = values.find((value) => /\p{L}/u.test(value))
    if (about && numbers.length > 0 && hides.rows.length < mostSentences)
      hides.rows.push([about, ...numbers].join(' · '))
    add(line)
  }

  readXml(part, {
    open(fullName, attributes) {
      const name = localName(fullName)
      places.open(name, attributes)
      if (cell) runs.open(name, attributes)
      if (name === 'row') {
        row = new Map()
        next = 0
        unseen.begin()
      } else if (name === 'c') {
        const { t: type = 'n', s: style = 0, r } = attributes
        const column = xlsxCellRefCol20(r)
        cell = {
          type,
          style: Number(style),
          column: column < 0 ? next : column,
          value: null,
          inline: null,
          formula: null,
        }
      } else if (!cell) return
      else if (name === 'v') [reading, cell.value] = ['value', '']
      else if (name === 'f') [reading, cell.formula] = ['formula', '']
      else if (name === 'is') cell.inline = ''
      else inline.open(name, attributes)
    },
    text(piece) {
      if (cell && reading) cell[reading] += piece
      else {
        inline.add(piece)
        runs.add(piece)
      }
    },
    close(fullName) {
      const name = localName(fullName)
      inline.close(name)
      runs.close(name)
      if (name === 'v' || name === 'f') reading = null
      else if (name === 'is' && cell) cell.inline = inline.take()
      else if (name === 'c' && cell) {
        endCell(cell)
        cell = null
      } else if (name === 'row') endRow()
    },
  })
  return hasOpen
}

/** The cells of a row, each at its place. */
function lineOf(row: ReadonlyMap<number, string>): { line: string; width: number } {
  let [line, last] = ['', 0]
  for (const [column, value] of [...row].sort(([one], [other]) => one - other)) {
    line += ' | '.repeat(column - last) + value
    last = column
  }
  return { line, width: last + 1 }
}

/** Numbers that nobody sees, or sees as they are, and that count in each sum. */
function followUnseenNumbers() {
  let found: { column: number; value: string }[] = []
  /** The last one of each column: whoever counts rows in a hidden one hides nothing. */
  const lastIn = new Map<number, number>()
  return {
    begin(): void {
      found = []
    },
    note(column: number, value: string): void {
      found.push({ column, value })
    },
    ofRow: (): string[] =>
      found.flatMap(({ column, value }) => {
        const before = lastIn.get(column) ?? 0
        lastIn.set(column, Number(value))
        return Number(value) === before + 1 ? [] : value
      }),
  }
}

const isNumber = /^-?\d[\d.]*$/

/** Of a number, '"90"' shows just that, whatever it is, and '0"0"' ten times as much. */
function showsOther(format: Format | null | undefined, value: string): boolean {
  if (!format) return false
  const { section } = sectionFor(Number(value), format)
  const hasPlace = /[0#?@ymdhseg]/i.test(section.replace(/"[^"]*"|\\.|\[(?![hms]+\])[^\]]*\]|_./gi, ''))
  return !hasPlace || /[0#?](?:"\d|\\\d)|(?:\d"|\\\d)[0#?]/.test(section)
}

/** Only a text can come to nothing: what scripts write has an empty result for each formula. */
const isOpen = ({ formula, value, type }: Cell) => formula !== null && !value && type !== 'str'

/** A cell as the workbook shows it. */
function shownAs(cell: Cell, { strings, formats, shift, language }: Workbook): string {
  const { type, style, value, inline, formula } = cell
  if (type === 's' && value !== null) return strings[Number(value)] ?? ''
  if (inline !== null) return inline
  if (isOpen(cell)) return formula ? `=${formula}` : ''
  if (value === null) return ''
  if (type === 'b') return value.trim() === '1' ? 'TRUE' : 'FALSE'
  if (type === 'e' || type === 'str') return value
  const plain = shownNumber(value, formats[style], shift)
  return language ? printed(value, plain, formats[style], language) : plain
}

/** A number as its format shows it: a share, a day, or plain. */
export function shownNumber(value: string, format: string | null | undefined, shift: number): string {
  const number = Number(value)
  if (!value.trim() || !Number.isFinite(number)) return value
  if (format?.includes('%')) return `${Math.round(number * 10_000) / 100}%`
  return (xlsxIsDateFormat20(format) && timeText(number, format!, shift)) || String(plainNumber(number))
}

/** A day, an hour or both, as a cell of that format shows them. */
function timeText(number: number, format: string, shift: number): string | null {
  if (/\[h+\]/i.test(format)) return elapsed(number)
  const date = xlsxSerialToDate20(number + shift)
  // Before the first day there are only times of a day.
  return number >= 0 && number < 1 ? `${date} 00:00`.slice(11, 16) : date
}

/** Files hold more digits than a number has: 0.1 + 0.2 stands there as 0.30000000000000004. */
export const plainNumber = (number: number): number => Number(number.toPrecision(15))

/** Hours that go on past a day, as in the sum of a time sheet. */
function elapsed(days: number): string {
  const minutes = Math.round(Math.abs(days) * 24 * 60)
  return `${days < 0 ? '-' : ''}${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`
}
