import { letterToCol116 } from '#documents/office/cell-names'
import type { OfficePackage } from '#files/office/package'
import { themeOf } from '#files/office/theme'
import { localName, readXml } from '#files/xml'
import { colourOf, isUnseen, type Look, mixed, ofSigns, unclear, unseenAmong } from '#rules/pages/unseen'

type Attributes = Readonly<Record<string, string>>
export type ColourBy = (attributes: Attributes) => string | undefined

/** In points. */
const smallestRead = 4

/** In letters. */
const mostIndent = 15

/** What a font may say of letters without hiding them. */
const plain = /^(?:font|r|rPr|b|i|u|family|charset|scheme|vertAlign|outline|shadow|condense|extend)$/

/** What one thing that is said of letters makes of them. Whatever isn't known here may hide them. */
export function fontLook(name: string, attributes: Attributes, colourBy: ColourBy): Look {
  const { val = '' } = attributes
  if (name === 'color') return { colour: colourBy(attributes) ?? 'auto' }
  if (name === 'strike') return { isStruck: !/^(?:0|false)$/.test(val) }
  if (name === 'sz') return { isTiny: Number(val) < smallestRead }
  if (name === 'name' || name === 'rFont') return ofSigns.test(val) ? { isGone: true } : {}
  return plain.test(name) ? {} : { isGone: true }
}

/** By its digits, or by a number that stands for one of the theme or of a list. */
export function coloursOf(office: OfficePackage): ColourBy {
  const theme = themeOf(office, 'xl/theme/theme1.xml')
  const listed: string[] = []
  if (office.has('xl/styles.xml'))
    readXml(office.part('xl/styles.xml'), {
      open: (name, { rgb = '' }) => void (localName(name) === 'rgbColor' && listed.push(colourOf(rgb.slice(-6)))),
      text: () => {},
      close: () => {},
    })
  return ({ rgb, theme: place = '', indexed = '', tint = '0' }) => {
    const ofList = listed[Number(indexed)] ?? ofUsualList[indexed] ?? `/${indexed}`
    const colour = rgb
      ? colourOf(rgb.slice(-6))
      : place
        ? theme.get(themeNames[Number(place)] ?? '')
        : indexed && ofList
    const more = Number(tint)
    return colour ? mixed(colour, more < 0 ? '000000' : 'white', 1 - Math.abs(more)) : undefined
  }
}
const themeNames = 'lt1 dk1 lt2 dk2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink'.split(' ')
const ofUsualList: Readonly<Record<string, string>> = {
  ...{ 0: '000000', 8: '000000', 64: '000000', 1: 'white', 9: 'white', 65: 'white' },
}

/** ";;;" shows no words: the fourth part is for these, and "@" is where they go. */
const showsNoWords = (format: string) => /^(?:[^;]*;){3}[^@]*$/.test(format.replace(/"[^"]*"|\\./g, ''))
/** "[White]0". A format may also name a condition, a currency, a way to count, or hours that go on past a day. */
const hasOtherColour = (format: string) =>
  /\[(?!(?:black|blue|red|green|magenta|cyan|yellow|colou?r ?10|[hms]+|[<>=$].*?|(?:dbnum|natnum).*?)\])/i.test(
    format.replace(/"[^"]*"|\\./g, ''),
  )

/** How the words of a cell look, by the number of its style, and how they look when a rule for some cells holds. */
export function cellLooks(office: OfficePackage, colourBy: ColourBy): { cells: Look[]; byRule: Look[] } {
  const [fonts, fills, cells, byRule]: [Look[], Look[], Look[], Look[]] = [[], [], [], []]
  const formats = new Map<string, string>()
  let list = ''
  if (!office.has('xl/styles.xml')) return { cells, byRule }
  readXml(office.part('xl/styles.xml'), {
    open(fullName, attributes) {
      const name = localName(fullName)
      const { fontId, fillId, numFmtId = '', formatCode = '', patternType = 'solid' } = attributes
      const isGone = showsNoWords(formatCode) || hasOtherColour(formatCode)
      if (/^(?:fonts|fills|borders|cellXfs|cellStyleXfs|dxfs|tableStyles|colors)$/.test(name)) list = name
      else if (name === 'numFmt' && list !== 'dxfs') formats.set(numFmtId, formatCode)
      else if (name === 'numFmt') byRule.at(-1)!.isGone = isGone
      else if (list === 'fonts') {
        if (name === 'font') fonts.push({})
        else Object.assign(fonts.at(-1)!, fontLook(name, attributes, colourBy))
      } else if (list === 'fills') {
        if (name === 'fill') fills.push({})
        else if (
          name === 'gradientFill' ||
          (name === 'patternFill' && !/^none$/.test(attributes.patternType ?? 'none'))
        )
          fills.at(-1)!.ground = unclear
        else if (name === 'fgColor' && fills.at(-1)!.ground) fills.at(-1)!.ground = colourBy(attributes) ?? unclear
      } else if (list === 'dxfs') {
        if (name === 'dxf') byRule.push({})
        else if (name === 'color' && !byRule.at(-1)!.colour) byRule.at(-1)!.colour = colourBy(attributes) ?? 'auto'
        else if (name === 'patternFill' && patternType !== 'none') byRule.at(-1)!.ground = unclear
        else if (name === 'bgColor') byRule.at(-1)!.ground = colourBy(attributes) ?? unclear
      } else if (list === 'cellXfs' && name === 'alignment') {
        if (Number(attributes.indent ?? 0) > mostIndent) cells.at(-1)!.isGone = true
      } else if (list === 'cellXfs' && name === 'xf') {
        const format = formats.get(numFmtId) ?? ''
        const isOdd = showsNoWords(format) || hasOtherColour(format)
        const font = fonts[Number(fontId)]
        cells.push({ ...font, ...fills[Number(fillId)], isGone: isOdd || Boolean(font?.isGone) })
      }
    },
    text: () => {},
    close: () => {},
  })
  return { cells, byRule }
}

/** First column and row, last column and row, from 0. */
type Area = readonly [number, number, number, number]

function areasIn(references = ''): Area[] {
  return references.split(' ').flatMap((reference) => {
    const [, from = '', top = '', to = from, bottom = top] = /^([A-Z]+)(\d+)(?::([A-Z]+)(\d+))?$/.exec(reference) ?? []
    return from ? [[letterToCol116(from), Number(top) - 1, letterToCol116(to), Number(bottom) - 1] as const] : []
  })
}
const isIn = (column: number, row: number) => (area: Area) =>
  column >= area[0] && row >= area[1] && column <= area[2] && row <= area[3]

/** What a sheet says below its rows of how they are shown. */
export function belowRows(part: Iterable<Uint8Array>): string {
  const decoder = new TextDecoder()
  let [text, isBelow] = ['', false]
  for (const piece of part) {
    text += decoder.decode(piece, { stream: true })
    if (isBelow) continue
    const end = /<\/(?:\w+:)?sheetData>/.exec(text)?.index
    isBelow = end !== undefined
    text = text.slice(end ?? -longestTag)
  }
  return isBelow ? text : ''
}
const longestTag = 40

/** Rules for cells by which their words may not be seen. */
function rulesIn(below: string, byRule: readonly Look[]) {
  return below.split(/<(?:\w+:)?conditionalFormatting /).flatMap((block) => {
    const areas = areasIn(/^[^>]*sqref="([^"]*)"/.exec(block)?.[1])
    return areas.length === 0
      ? []
      : block.split(/<(?:\w+:)?cfRule /).flatMap((rule) => {
          // A sign or a bar may stand there in place of the number.
          const look = /showValue="(?:0|false)"/.test(rule)
            ? { isGone: true }
            : byRule[Number(/dxfId="(\d+)"/.exec(rule)?.[1])]
          const formulas = Array.from(rule.matchAll(/<(?:\w+:)?formula>([^<]*)/g), ([, formula = '']) => formula)
          return look ? { areas, look, formulas, operator: /operator="(\w+)"/.exec(rule)?.[1] ?? '' } : []
        })
  })
}

/** Whether a rule may hold for a cell. Most that hide something do so with errors and what is empty. */
function mayHold({ formulas, operator }: { formulas: string[]; operator: string }, value: string): boolean {
  const [one = Number.NaN, other = Number.NaN] = formulas.map(Number)
  const number = Number(value)
  if (Number.isNaN(one)) return !/ISERR|ISNA|ISBLANK|""|&quot;&quot;|= ?0$/i.test(formulas[0] ?? '')
  const isBetween = number >= one && number <= other
  const holds: Readonly<Record<string, boolean>> = {
    ...{ equal: number === one, notEqual: number !== one, between: isBetween, notBetween: !isBetween },
    ...{ greaterThan: number > one, greaterThanOrEqual: number >= one, lessThan: number < one },
    lessThanOrEqual: number <= one,
  }
  return holds[operator] ?? true
}

const isOn = (value: string | undefined) => /^(?:1|true)$/.test(value ?? '')
const smallestShown = 0.5
/** In letters. */
const narrowest = 2
/** In points. */
const lowestLine = 10
/** In empty rows and columns: several screens. */
const farthest = { below: 200, beside: 50 }

/** Which cells of a sheet are in plain view. It hears the sheet while that is read. */
export function followPlaces({ cells, byRule }: ReturnType<typeof cellLooks>, below: string) {
  const merged = Array.from(below.matchAll(/<(?:\w+:)?mergeCell [^>]*ref="([^"]*)"/g)).flatMap(([, area]) =>
    areasIn(area),
  )
  const rules = rulesIn(below, byRule)
  const hidden: { first: number; last: number }[] = []
  const narrow: Area[] = []
  const unseen = cells.map(isUnseen)
  /** What holds for the row at hand. */
  let [mergedHere, rulesHere] = [merged, rules]
  let before = { column: -2, text: '' }
  const filled = { row: -1, column: -1 }
  let row = -1
  let [isRowClosed, isFiltered, isForNow, isFarBelow] = [false, false, false, false]
  let [usualHeight, height]: [string | undefined, string | undefined] = [undefined, undefined]
  /** Where the view of a sheet begins that can't be moved from there. */
  let [view, start]: [Area | undefined, Area | undefined] = [undefined, undefined]
  const isClosed = (column: number) =>
    isRowClosed || hidden.some(({ first, last }) => column >= first && column <= last)
  /** A row or a column that is said to be hidden, or has no room for a letter. */
  const hasNoRoom = (isHidden: string | undefined, size: string | undefined, least: number) =>
    isOn(isHidden) || Number(size) < least
  return {
    isClosed,
    /** Its place among the columns that are shown. */
    shownPlace: (column: number) =>
      hidden.reduce((place, { first, last }) => place - Math.max(0, Math.min(last + 1, column) - first), column),
    open(name: string, attributes: Attributes): void {
      if (name === 'sheetPr') isFiltered = isOn(attributes.filterMode)
      else if (name === 'sheetView') view = areasIn(attributes.topLeftCell)[0]
      else if (name === 'pane' && /frozen/i.test(attributes.state ?? '')) start = view
      else if (name === 'sheetFormatPr') usualHeight = attributes.defaultRowHeight
      else if (name === 'col' && hasNoRoom(attributes.hidden, attributes.width, smallestShown))
        hidden.push({ first: Number(attributes.min) - 1, last: Number(attributes.max) - 1 })
      else if (name === 'col' && Number(attributes.width) < narrowest)
        narrow.push([Number(attributes.min) - 1, 0, Number(attributes.max) - 1, 0])
      else if (name === 'row') {
        before = { column: -2, text: '' }
        row = Number(attributes.r) - 1 || row + 1
        height = attributes.ht
        isRowClosed = hasNoRoom(attributes.hidden, height ?? usualHeight, smallestRead)
        // Whoever has come to the end of a list looks no further for one more row.
        isFarBelow ||= filled.row >= 0 && row - filled.row > farthest.below
        isForNow = isRowClosed && (isFiltered || Number(attributes.outlineLevel) > 0)
        const isHere = (area: Area) => row >= area[1] && row <= area[3]
        if (merged.length > 0) mergedHere = merged.filter(isHere)
        if (rules.length > 0) rulesHere = rules.filter(({ areas }) => areas.some(isHere))
      }
    },
    /** What the cell before this one says, if it has no room of its own and goes on below this one. */
    coveredBy(column: number, text: string): string {
      const { text: covered, column: last } = before
      before = { column, text }
      return last === column - 1 && narrow.some(isIn(last, 0)) ? covered : ''
    },
    /** What a cell says below the edge of its row, or so far behind its first words that the next cell lies on it. */
    cutOff(text: string): string {
      if (text.length < 30 && !text.includes('\n')) return ''
      const lines = text.split(/\r?\n/)
      const [, behind = ''] = text.split(/[^\S\n]{30,}/)
      const room = Math.ceil(Number(height ?? Number.POSITIVE_INFINITY) / lowestLine)
      return lines.length > room ? lines.slice(room).join(' ') : behind
    },
    /** Whether perhaps nobody sees a cell. */
    isOut(column: number, style: number, value: string): boolean {
      const isAt = isIn(column, row)
      const rule = rulesHere.find(
        (one) => one.areas.some(isAt) && isUnseen({ ...cells[style], ...one.look }) && mayHold(one, value),
      )
      const isCovered = mergedHere.some((area) => isAt(area) && (column > area[0] || row > area[1]))
      const isBefore = start !== undefined && (column < start[0] || row < start[1])
      const isFarBeside = filled.column >= 0 && column - filled.column > farthest.beside
      // A filter or a closed group hides rows for the moment, and every reader knows of it.
      const isOut =
        (isClosed(column) && !isForNow) || isFarBelow || isFarBeside || isCovered || isBefore || rule !== undefined
      if (value && !isOut) filled.column = Math.max(column, filled.column)
      return isOut || unseen[style] === true
    },
    close(): void {
      filled.row = row
    },
  }
}

/** Of the text in a cell, the pieces that have a look of their own, such as a white one. */
export interface Run {
  text: string
  look: Look
}

/** Hears the runs of a text. */
export function followRuns(colourBy: ColourBy) {
  let runs: Run[] = []
  let isWithin = false
  return {
    open(name: string, attributes: Attributes): void {
      if (name === 'r') runs.push({ text: '', look: {} })
      if (name === 'rPr') isWithin = true
      else if (isWithin) Object.assign(runs.at(-1)?.look ?? {}, fontLook(name, attributes, colourBy))
    },
    add(piece: string): void {
      if (runs.length > 0 && !isWithin) runs.at(-1)!.text += piece
    },
    close(name: string): void {
      if (name === 'rPr') isWithin = false
    },
    take(): Run[] {
      const found = runs.some(({ look }) => look.colour || isUnseen(look)) ? runs : []
      runs = []
      return found
    },
  }
}

/** What nobody sees of such a text, in a cell that looks like that. */
export const unseenRuns = (runs: readonly Run[], look: Look): string[] =>
  runs.flatMap(({ text, look: own }, at) =>
    text.trim() && isUnseen({ ...look, ...own }) && !isUnseen(look)
      ? unseenAmong(runs[at - 1]?.text ?? '', text, runs[at + 1]?.text ?? '')
      : [],
  )
