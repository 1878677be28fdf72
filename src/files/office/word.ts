import { lineBreak, strike, struckOut } from '#files/as-document'
import { dataUrlOf } from '#files/data-url'
import { fontsOfOthers } from '#files/office/brought-fonts'
import { marginOf } from '#files/office/comments-and-proposals'
import { asShown } from '#files/office/cropped-pictures'
import { drawingsOf } from '#files/office/drawings'
import { type Listed, marksOf } from '#files/office/numbering'
import { type OfficePackage, type OfficeResult, readOffice, Unreadable } from '#files/office/package'
import { unseenIn } from '#files/office/unseen-words'
import { isOff, localName, readXml, type XmlListener } from '#files/xml'
import { endingOf } from '#rules/safety/paths'
import { type Place, placeSaid, smallDigits } from '#rules/small-digits'
import { oneLine } from '#rules/text'

export function readWord(file: File): Promise<OfficeResult> {
  return readOffice('docx', file, extract)
}

/** As it is printed: between what stands above and below each page, and with the numbers of its lists. */
export function readPrintedWord(file: File): Promise<OfficeResult> {
  return readOffice('docx', file, (office) => {
    const [styles, markOf] = [stylesOf(office), marksOf(office)]
    const marks: Marks = { styles: styles.lists, markOf, isPrinted: true }
    const notesAt: NotesAt = new Map()
    const margin = marginOf(office)
    const textOf = (path: string) =>
      docxXmlToText20(office.part(path), styles.levels, marks, notesAt, [margin.hear], styles.struck)
    const edges = (name: string) => {
      const paths = office.paths.filter((path) => new RegExp(`^word/${name}\\d+\\.xml$`).test(path))
      return new Set(paths.map(textOf).filter(Boolean))
    }
    // What stands below is numbered as the text names it.
    const body = textOf(main)
    const notes = ['word/footnotes.xml', 'word/endnotes.xml'].filter((path) => office.has(path)).map(textOf)
    const texts = [...edges('header'), body, ...notes, ...edges('footer')]
    return {
      text: texts.filter(Boolean).join('\n'),
      ...(marks.isPartHidden && { isPartHidden: true }),
      ...(margin.hasChanges() && { hasProposals: true }),
    }
  })
}

const main = 'word/document.xml'

async function extract(office: OfficePackage) {
  const parts = [
    [main, ''],
    ...office.paths.filter((path) => /^word\/(?:header|footer)\d+\.xml$/.test(path)).map((path) => [path, '']),
    ['word/footnotes.xml', '[Footnotes]'],
    ['word/endnotes.xml', '[Endnotes]'],
  ].filter(([path]) => office.has(path!)) as [path: string, label: string][]
  if (parts.length === 0) throw new Unreadable('no-document')
  const { levels, struck, lists } = stylesOf(office)
  const marks: Marks = { styles: lists, markOf: marksOf(office) }
  const notesAt: NotesAt = new Map()
  const margin = marginOf(office)
  const unseen = unseenIn(office, await fontsOfOthers(office))
  const unseenNames: string[] = []
  const texts = parts.flatMap(([path, label]) => {
    unseen.begin(path)
    const drawings = drawingsOf(office, path)
    unseenNames.push(...drawings.flatMap((one) => one.unseen))
    const text = docxXmlToText20(
      office.part(path),
      levels,
      marks,
      notesAt,
      [unseen.hear, ...(path === main ? [margin.hear] : [])],
      struck,
      new Map(drawings.map(({ id, text }) => [id, text])),
    )
    return text ? [label && `${label}\n`, text].join('') : []
  })
  const media65 = office.paths.filter((path) => /^word\/media\/[^/]+$/i.test(path))
  const text = [...texts, margin.told()].filter(Boolean).join('\n')
  const images65 = await asShown(
    office,
    parts.map(([path]) => path),
    picturesOf(office, media65),
  )
  return { text, unseen: [unseen.told(), ...unseenNames].filter(Boolean).join(' '), media65, images65 }
}

/** The numbers of footnotes, by what the file calls them. */
type NotesAt = Map<string, number>

type Levels = ReadonlyMap<string, number>

/** Word names its styles in the user's language, but says in a field of its own which of them are headings. */
export const headingLevels = (office: OfficePackage): Levels => stylesOf(office).levels

interface Styles {
  levels: Map<string, number>
  /** Of those whose paragraphs are items of a list. */
  lists: Map<string, Listed>
  /** Of those whose words are struck out. By no name, all that has none. */
  struck: Set<string>
}

function stylesOf(office: OfficePackage): Styles {
  const styles: Styles = { levels: new Map(), lists: new Map(), struck: new Set() }
  if (!office.has('word/styles.xml')) return styles
  let [id, depth] = ['', 0]
  const likes = new Map<string, string>()
  readXml(office.part('word/styles.xml'), {
    open(name, attributes) {
      const value = attributes['w:val'] ?? ''
      if (name === 'w:style') [id, depth] = [attributes['w:styleId'] ?? '', 0]
      if (name === 'w:style' && attributes['w:default'] === '1' && attributes['w:type'] === 'paragraph')
        likes.set('', id)
      if (name === 'w:basedOn') likes.set(id, value)
      if (strikes.has(name) && !isOff(value)) styles.struck.add(id)
      // What says so itself is no longer like the other.
      if (strikes.has(name) && isOff(value)) likes.delete(id)
      const level = name === 'w:name' && levelOf(value.replace(' ', ''))
      if (level) styles.levels.set(id, level)
      if (name === 'w:ilvl') depth = Number(value)
      if (name === 'w:numId') styles.lists.set(id, { list: value, level: depth })
    },
    text: () => {},
    close: () => {},
  })
  for (const first of likes.keys())
    for (let [one, steps] = [likes.get(first), 0]; one !== undefined && steps < deepest; steps += 1) {
      if (styles.struck.has(one)) styles.struck.add(first)
      one = likes.get(one)
    }
  return styles
}
const strikes = new Set(['w:strike', 'w:dstrike'])
const deepest = 10

/** How the items of lists are marked: “What does clause 4 say?” */
interface Marks {
  styles: ReadonlyMap<string, Listed>
  markOf(place: Listed): string
  /** Then it holds no hidden words. */
  isPrinted?: true
  isPartHidden?: boolean
}

function levelOf(style: string): number {
  return /^title$/i.test(style) ? 1 : Number(/^heading([1-9])$/i.exec(style)?.[1] ?? 0)
}

/** What was there before a change, and what older programs get in place of a drawing, would come twice. */
const passedOver = new Set(['mc:Fallback', 'w:pPrChange', 'w:moveFrom'])

/** Stands for the number of a page, which is worked out and not written, until its "Page 2 of 5" goes. */
const pageSign = '\uE000'
const pageNumber = new RegExp(
  String.raw`[\s·|–—-]*(?:\p{L}{1,6}\.?\s*)?${pageSign}(?:\s*(?:/|\p{L}{1,4})\s*${pageSign})?[\s·|–—-]*`,
  'gu',
)
const ofPages = /^\s*(?:NUM)?PAGES?\b/

const signs: Readonly<Record<string, string>> = { 'w:tab': '\t', 'w:br': '\n', 'w:cr': '\n', 'w:noBreakHyphen': '-' }

/** No table of Word has more columns. */
const mostColumns = 63
const emptyCells = (count: string | number = 0) =>
  Array<string>(Math.min(mostColumns, Math.max(0, Number(count) || 0))).fill('')

/** The text of one part: a line for each paragraph and each row of a table. Those `beside` hear all of it too. */
export function docxXmlToText20(
  part: Iterable<Uint8Array>,
  levels: Levels = new Map(),
  marks?: Marks,
  notesAt?: NotesAt,
  beside: readonly XmlListener[] = [],
  struckStyles: ReadonlySet<string> = new Set(),
  drawings: ReadonlyMap<string, string> = new Map(),
): string {
  const lines: string[] = []
  const isPrinted = marks?.isPrinted === true
  // They no longer hold.
  const struck = isPrinted ? strike : '~~'
  const [table, field, paragraph] = [followTable(lines), followField(), followParagraph(levels, marks, struck)]
  const run = followRun(struckStyles, isPrinted)
  let [hidden, paragraphs, isText] = [0, 0, false]

  const refer = (name: string, attributes: Attributes) => {
    if (!notesAt) return
    notesAt.set(name.slice(2, 6) + attributes['w:id'], notesAt.size + 1)
    paragraph.add(`[${notesAt.size}]`)
  }
  const beginNote = (name: string, attributes: Attributes) =>
    paragraph.beginNote(notesAt?.get(name.slice(2, 6) + attributes['w:id']))
  const beginText = () => {
    isText = true
  }
  const opens: Readonly<Record<string, (name: string, attributes: Attributes) => void>> = {
    'w:p'() {
      paragraphs += 1
      // A text box stands inside the paragraph that it hangs on.
      if (paragraphs > 1) paragraph.part(' ')
      else paragraph.begin()
    },
    ...{ 'w:footnoteReference': refer, 'w:endnoteReference': refer, 'w:footnote': beginNote, 'w:endnote': beginNote },
    ...{ 'w:t': beginText, 'm:t': beginText },
  }

  /** As a part of the text, with all that may hide it there. */
  const show = (words: string) => {
    for (const one of beside) {
      one.open('w:t', {})
      one.text(words)
      one.close('w:t')
    }
    if (hidden === 0) paragraph.add(words)
  }
  const endParagraph = () => {
    const text = paragraph.end()
    if (text && table.isOpen()) table.write(oneLine(text))
    else if (text) lines.push(paragraph.asLine(text))
  }

  readXml(part, {
    open(name, attributes) {
      const drawn = wordsDrawn(name, attributes, drawings)
      if (drawn) show(drawn)
      for (const one of beside) one.open(name, attributes)
      if (name === 'w:altChunk') lines.push(anotherFile)
      if (hidden > 0 || passedOver.has(name)) {
        hidden += 1
        return
      }
      if (field.open(name, attributes)) paragraph.add(pageSign)
      run.open(name, attributes, paragraph.style())
      if (paragraph.open(name, attributes)) return
      if (Object.hasOwn(opens, name)) opens[name]!(name, attributes)
      else if (run.isOpen() && signs[name]) paragraph.add(signs[name])
      else if (paragraphs === 0) table.open(name, attributes)
    },
    text(piece) {
      for (const one of beside) one.text(piece)
      field.text(piece)
      if (!isText || hidden > 0 || field.isPageNumber()) return
      if (run.isVanished()) {
        marks!.isPartHidden = true
        return
      }
      const place = run.place()
      const said = place ? smallDigits(piece, place) : piece
      paragraph.add(run.isStruck() ? struckOut(said, struck) : said)
    },
    close(name) {
      for (const one of beside) one.close(name)
      if (hidden > 0) {
        hidden -= 1
        return
      }
      field.close(name)
      run.close(name)
      if (name === 'w:p') {
        paragraphs -= 1
        if (paragraphs === 0) endParagraph()
        // What stands in a text box is a line of its own.
        else paragraph.part('\n')
      } else if (localName(name) === 't') isText = false
      else if (paragraphs === 0) table.close(name)
    },
  })
  return lines.join('\n')
}

/** The paragraph that is being read: its words, and whether it is a heading, an item of a list or a footnote. */
function followParagraph(levels: Levels, marks: Marks | undefined, struck: string) {
  const isPrinted = marks?.isPrinted === true
  let [text, style, isListed] = ['', '', false]
  let place: Partial<Listed> = {}
  /** Stands before a footnote. */
  let noteMark = ''
  const opens: Readonly<Record<string, (value?: string) => void>> = {
    'w:pStyle'(value = '') {
      style ||= value
    },
    'w:numPr'() {
      isListed = true
    },
    'w:ilvl'(value) {
      place.level = Number(value)
    },
    'w:numId'(value = '') {
      place.list = value
    },
  }
  const markNow = () => {
    const { list, level = 0 } = { ...marks?.styles.get(style), ...place }
    return (list && marks?.markOf({ list, level })) || (isListed && !isPrinted && list !== '0' ? '• ' : '')
  }
  return {
    begin() {
      ;[text, style, isListed, place] = ['', '', false, {}]
    },
    beginNote(number: number | undefined) {
      noteMark = number ? `[${number}] ` : ''
    },
    /** False where that says nothing of the paragraph. */
    open(name: string, attributes: Attributes): boolean {
      if (!Object.hasOwn(opens, name)) return false
      opens[name]!(attributes['w:val'])
      return true
    },
    style: () => style,
    add(words: string) {
      text += words
    },
    /** Sets what follows apart from what stands there. */
    part(sign: string) {
      if (/\S$/.test(text)) text += sign
    },
    /** All of its words. Empty where it has none. */
    end(): string {
      if (text.includes(pageSign)) text = text.replace(pageNumber, ' ')
      text = text.replaceAll(struck + struck, '')
      if (!text.trim()) return ''
      // Page breaks and the tab behind a footnote's number.
      const whole = noteMark + text.replace(/^[\t\n]+|[\t\n]+$/g, '')
      noteMark = ''
      return whole
    },
    asLine(whole: string): string {
      const level = levelOf(style) || levels.get(style) || 0
      const mark = markNow()
      if (level) {
        // A heading ends with its first bracket.
        const bare = oneLine(whole.replace(/\[\d+\]$/, ''))
        return `[${level < 3 ? 'Section' : 'Subsection'}: ${mark === '• ' ? bare : mark + bare}]`
      }
      // On paper, the lines of an address stay together.
      return mark + (isPrinted ? whole.replaceAll('\n', lineBreak) : whole)
    },
  }
}

type Attributes = Readonly<Record<string, string>>

const anotherFile = '[Another file stands here, which is not read]'

/** What is no text for Word, and words for its reader: a chart, “CANCELLED” across the page, a box that is ticked. */
function wordsDrawn(name: string, attributes: Attributes, drawings: ReadonlyMap<string, string>): string {
  if (name === 'w:sym') return signOf(attributes)
  const { 'r:id': chart = '', 'r:dm': diagram = '', string: letters = '' } = attributes
  const words =
    name === 'c:chart'
      ? drawings.get(chart)
      : name === 'dgm:relIds'
        ? drawings.get(diagram)
        : name === 'v:textpath' && letters
  return words ? `\n${words}\n` : ''
}

/** By the names of the fonts that draw signs: which of them are boxes, ticks and crosses. */
const drawnSigns: readonly (readonly [font: RegExp, signs: Readonly<Record<string, string>>])[] = [
  [/^wingdings$/i, { FE: '☑', FD: '☒', FC: '✓', FB: '✗', A8: '☐', '6F': '☐', '71': '☐', '72': '☐', E0: '→' }],
  [/^wingdings 2$/i, { 50: '✓', '4F': '✗', 52: '☑', 51: '☒', 53: '☒', 54: '☒', A3: '☐' }],
]
const ofSigns = /^(?:symbol|webdings|wingdings)/i

function signOf({ 'w:font': font = '', 'w:char': code = '' }: Attributes): string {
  const known = drawnSigns.find(([one]) => one.test(font))?.[1][code.slice(-2).toUpperCase()]
  if (known || ofSigns.test(font)) return known ?? '•'
  return String.fromCharCode(Number.parseInt(code, 16) & (/^f0/i.test(code) ? 0xff : 0xffff) || 0x2022)
}

/** Whether the words at hand are struck out, or hidden. */
function followRun(struckStyles: ReadonlySet<string>, isPrinted: boolean) {
  let runs = 0
  /** By its style, unless it says otherwise itself. */
  let isStruckAnyhow = false
  let [isStruck, isVanished] = [false, false]
  let place: Place | undefined
  return {
    isOpen: () => runs > 0,
    place: () => place,
    isStruck: () => isStruck || isStruckAnyhow,
    isVanished: () => isVanished,
    open(name: string, attributes: Attributes, style: string): void {
      const { 'w:val': value = '' } = attributes
      if (name === 'w:r') {
        runs += 1
        ;[isVanished, isStruck, isStruckAnyhow] = [false, false, struckStyles.has(style)]
        place = undefined
      }
      if (name === 'w:vertAlign') place = placeSaid(value)
      if (name === 'w:vanish') isVanished = isPrinted && runs > 0 && !isOff(value)
      if (name === 'w:rStyle') isStruckAnyhow ||= runs > 0 && struckStyles.has(value)
      if (strikes.has(name) && runs > 0) {
        isStruckAnyhow = false
        isStruck ||= !isOff(value)
      }
    },
    close(name: string): void {
      if (name === 'w:r') runs -= 1
    },
  }
}

/** How the field at hand is worked out, and whether that is over. True where the number of a page begins. */
function followField() {
  let [instruction, isInstruction, isWorkedOut] = ['', false, false]
  const isPageNumber = () => isWorkedOut && ofPages.test(instruction)
  return {
    isPageNumber,
    open(name: string, attributes: Attributes): boolean {
      if (name === 'w:instrText') isInstruction = true
      if (name !== 'w:fldSimple' && name !== 'w:fldChar') return false
      const type = attributes['w:fldCharType']
      if (type === 'begin' || !type) instruction = attributes['w:instr'] ?? ''
      isWorkedOut = type === 'separate' || !type
      return isPageNumber()
    },
    text(piece: string): void {
      if (isInstruction) instruction += piece
    },
    close(name: string): void {
      if (name === 'w:instrText') isInstruction = false
      if (name === 'w:fldSimple') isWorkedOut = false
    },
  }
}

/** Each row becomes a line once the table is over. One inside a cell is part of that. */
function followTable(lines: string[]) {
  let depth = 0
  let [rows, cells, cell] = [[], [], []] as [string[], string[], string[]]
  /** How many columns a merged cell takes. */
  let span = 1
  return {
    isOpen: () => depth > 0,
    write(text: string): void {
      cell.push(text)
    },
    open(name: string, attributes: Attributes): void {
      if (name === 'w:tbl') {
        depth += 1
        if (depth === 1) rows = []
      }
      if (depth !== 1) return
      if (name === 'w:tr') cells = []
      if (name === 'w:gridBefore') cells = emptyCells(attributes['w:val'])
      if (name === 'w:tc') [cell, span] = [[], 1]
      if (name === 'w:gridSpan') span = Number(attributes['w:val']) || 1
    },
    close(name: string): void {
      if (name === 'w:tbl') {
        depth -= 1
        if (depth === 0 && rows.length > 0) lines.push('[Table]', ...rows)
      }
      if (depth !== 1) return
      if (name === 'w:tr' && cells.some(Boolean)) rows.push(cells.join(' | '))
      if (name === 'w:tc') cells.push(cell.join(' '), ...emptyCells(span - 1))
    },
  }
}

const pictureTypes: Readonly<Record<string, string>> = {
  png: 'image/png',
  gif: 'image/gif',
  webp: 'image/webp',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
}
const most = { pictures: 4, bytes: 10_000_000 }

/** Some pictures, for whoever can look at them. One that can't be read is left out. */
function picturesOf(office: OfficePackage, paths: readonly string[]): { name: string; dataUrl: string }[] {
  return paths.slice(0, most.pictures).flatMap((path) => {
    const name = path.slice(path.lastIndexOf('/') + 1)
    const type = pictureTypes[endingOf(name)]
    try {
      const bytes = type && office.bytes(path, most.bytes)
      return bytes ? [{ name, dataUrl: dataUrlOf(bytes, type) }] : []
    } catch {
      return []
    }
  })
}
