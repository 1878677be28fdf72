import { type Fate, fatesOf, type LineEdit } from '#files/changes/line-edits'
import { withFilledControls } from '#files/office/form-controls'
import { likeOf } from '#files/office/new-lines'
import { asOwnChange, insertionAround } from '#files/office/tracked-changes'

/**
 * Changes what a Word document or a presentation says and leaves its form alone: only the letters that differ are
 * touched, so a bold word stays bold, also beside the change.
 */

/** How one program names its elements. */
interface Names {
  paragraph: string
  /** The text inside a run. */
  text: string
  run: string
  /** How a paragraph and a run look. */
  look: string
  runLook: string
  signs: Readonly<Record<string, string>>
  written: Readonly<Record<string, string>>
}

const lineSign = '⏎'

export const word: Names = {
  paragraph: 'w:p',
  text: 'w:t',
  run: 'w:r',
  look: 'w:pPr',
  runLook: 'w:rPr',
  signs: { 'w:tab': '\t', 'w:br': lineSign, 'w:cr': lineSign },
  written: { '\t': '<w:tab/>', [lineSign]: '<w:br/>' },
}

export const slides: Names = {
  paragraph: 'a:p',
  text: 'a:t',
  run: 'a:r',
  look: 'a:pPr',
  runLook: 'a:rPr',
  signs: { 'a:br': lineSign },
  written: {},
}

/** A piece of a paragraph that stands for letters, by its place in the XML. */
interface Piece {
  text: string
  start: number
  end: number
  /** A sign such as a tab is an element of its own. */
  isSign: boolean
}

export interface Paragraph {
  start: number
  end: number
  pieces: Piece[]
  text: string
  /** It holds more than words, or is the only one of its cell, and must not go. */
  mustStay: boolean
  /** It holds a picture, a break or the like. */
  holdsMore: boolean
  /** Where a row of a table begins with it, or a table has ended before it. */
  place?: string
  row?: Row
}

/** A row of a table, by its place in the XML. */
interface Row {
  start: number
  end: number
  table: { start: number; end: number; rows: Row[] }
}

const tag = /<(\/?)([\w:.-]+)((?:[^"'<>]|"[^"]*"|'[^']*')*)>/g
/** Also deleted text, which is still there for whoever takes the deletion back. */
const passedOver = new Set(['mc:Fallback', 'w:del', 'w:moveFrom', 'w:instrText', 'w:pPr', 'a:pPr'])

const numbered = /\bw:instr="\s*(?:NUM)?PAGE|\btype="slidenum"/

/** An opening or closing tag, or a whole element without content. */
interface Tag {
  name: string
  attributes: string
  isClosing: boolean
  isWhole: boolean
  start: number
  end: number
}

/** The paragraphs with words in them, as they stand there. One that holds others, as around a text box, is none. */
export function paragraphsIn(xml: string, names: Names): Paragraph[] {
  const found: Paragraph[] = []
  const open: (Paragraph & { isOuter: boolean })[] = []
  const [tables, hidden] = [followTables(), followHidden()]
  let textStart = -1
  for (const { 0: whole, 1: slash, 2: name = '', 3: attributes = '', index: start } of xml.matchAll(tag)) {
    const [isClosing, isWhole, end] = [slash === '/', attributes.endsWith('/'), start + whole.length]
    const one: Tag = { name, attributes, isClosing, isWhole, start, end }
    tables.pass(one)
    hidden.pass(one)
    const current = open.at(-1)
    if (name === names.paragraph && !isWhole) {
      if (!isClosing) {
        if (current) current.isOuter = true
        const state = { text: '', holdsMore: false, mustStay: false, isOuter: false }
        open.push({ start, end: 0, pieces: [], ...state, row: tables.row() })
      } else if (current) {
        open.pop()
        current.end = end
        current.text = current.pieces.map(({ text }) => text).join('')
        if (!current.isOuter && current.text.trim()) found.push({ ...current, place: tables.place() })
      }
      continue
    }
    if (!current) continue
    if (besideWords.test(name)) current.holdsMore = true
    if (hidden.isOpen()) continue
    if (name === names.text && !isWhole) {
      if (!isClosing) textStart = end
      else
        current.pieces.push({ text: decode(xml.slice(textStart, start)), start: textStart, end: start, isSign: false })
    } else if (!isClosing && names.signs[name] !== undefined && (isWhole || name === 'a:br')) {
      const behind = isWhole ? end : xml.indexOf(`</${name}>`, start) + name.length + 3
      current.pieces.push({ text: names.signs[name], start, end: behind, isSign: true })
    }
  }
  return found
    .sort((one, other) => one.start - other.start)
    .map((paragraph) => ({ ...paragraph, mustStay: paragraph.holdsMore || isAlone(xml, paragraph) }))
}

const besideWords =
  /^(?:w:drawing|w:pict|w:object|w:sectPr|w:fldChar|w:footnoteReference|w:endnoteReference|w:footnoteRef|w:endnoteRef|a:fld)$/

/** Whether it is inside of what isn't read. */
function followHidden(): { pass(tag: Tag): void; isOpen(): boolean } {
  let depth = 0
  let isNumber = false
  return {
    pass({ name, attributes, isClosing, isWhole }) {
      if (isWhole) return
      if (passedOver.has(name)) depth += isClosing ? -1 : 1
      // The number of a page is worked out, not written.
      if (/^(?:w:fldSimple|a:fld)$/.test(name) && (isClosing ? isNumber : numbered.test(attributes))) {
        isNumber = !isClosing
        depth += isClosing ? -1 : 1
      }
    },
    isOpen: () => depth > 0,
  }
}

/** In which row it is, and what the next paragraph has to be told of the table. */
function followTables(): { pass(tag: Tag): void; row(): Row | undefined; place(): string } {
  const tables: Row['table'][] = []
  const rows: Row[] = []
  let place = ''
  return {
    pass({ name, isClosing, isWhole, start, end }) {
      if (/^[wa]:tbl$/.test(name)) {
        if (!isClosing) tables.push({ start, end: 0, rows: [] })
        else {
          place = '[End of the table]'
          Object.assign(tables.pop() ?? {}, { end })
        }
      } else if (/^[wa]:tr$/.test(name) && !isWhole && tables.length > 0) {
        if (isClosing) Object.assign(rows.pop() ?? {}, { end })
        else {
          place = '[Row of a table]'
          const row: Row = { start, end: 0, table: tables.at(-1)! }
          row.table.rows.push(row)
          rows.push(row)
        }
      }
    },
    row: () => rows.at(-1),
    place() {
      const told = place
      place = ''
      return told
    },
  }
}

/** A cell of a table or a text box without a paragraph is damaged. */
function isAlone(xml: string, { start, end }: Paragraph): boolean {
  const before = /<\/?([\w:.-]+)[^<>]*>\s*$/.exec(xml.slice(Math.max(0, start - 2000), start))
  const isFirst = before !== null && !before[0].startsWith('</w:p>') && !before[0].startsWith('</a:p>')
  return (
    isFirst &&
    /^\s*<\/(?:w:tc|w:txbxContent|[pa]:txBody|w:body|w:sdtContent|w:hdr|w:ftr|w:footnote|w:endnote)>/.test(
      xml.slice(end, end + 200),
    )
  )
}

/** `headings` are the names of the styles that headings have, and `author` whose name a change of tracked words gets. */
export function changeParagraphs(
  xml: string,
  edits: readonly LineEdit[],
  names: Names,
  headings: ReadonlySet<string> = new Set(),
  author: string = '',
): string {
  const paragraphs = paragraphsIn(xml, names)
  const xmlOf = ({ start, end }: Paragraph) => xml.slice(start, end)
  const isHeading = (one: Paragraph) => headings.has(/<w:pStyle w:val="([^"]*)"/.exec(xmlOf(one))?.[1] ?? '')
  const copies = (lines: readonly string[], beside: Paragraph) => {
    let like = beside
    return lines.map((line) => {
      if (names === word && !beside.row) like = likeOf(line, like, paragraphs, xmlOf, isHeading)
      return copyOf(xmlOf(like), line, names)
    })
  }
  const fates = fatesOf(
    paragraphs.map(({ text }) => text),
    edits,
  )
  // Before the first paragraph, new ones look like it.
  const first = fates.shift()!
  const rows = rowsOf(paragraphs)
  const gone = goneRows(xml, rows, fates)
  let changed = ''
  let at = 0
  for (const [place, paragraph] of paragraphs.entries()) {
    const { leads, text, added, notes }: Fate = fates[place]!
    const { row } = paragraph
    const own = row ? rows.get(row)! : []
    const more = row && own.at(-1) === place ? newRows(added, xml.slice(row.start, row.end), names) : []
    if (row && gone.has(row)) {
      // A table without any row is none.
      const part = row.table.rows.every((one) => gone.has(one)) && names === word ? row.table : row
      if (paragraph.start >= at) {
        changed += xml.slice(at, part.start) + (part === row ? '' : '<w:p/>')
        at = part.end
      }
    } else {
      const before = place === 0 ? [...first.added, ...leads] : leads
      const [now, ...others] = text
      const behind = more.length > 0 ? others : [...others, ...added]
      changed += xml.slice(at, paragraph.start)
      changed += copies(before, paragraph).join('')
      if (now !== undefined || paragraph.mustStay)
        changed += noted(rewritten(xml, paragraph, now ?? '', names, author), notes)
      changed += copies(behind, paragraph).join('')
      at = paragraph.end
    }
    if (row && more.length > 0) {
      changed += xml.slice(at, row.end)
      changed += more.join('')
      at = Math.max(at, row.end)
    }
  }
  const now = changed + xml.slice(at)
  return names === word ? withFilledControls(xml, now) : now
}

/** The paragraphs of each row, by their places. */
function rowsOf(paragraphs: readonly Paragraph[]): Map<Row, number[]> {
  const rows = new Map<Row, number[]>()
  for (const [place, { row }] of paragraphs.entries()) {
    if (row) rows.set(row, [...(rows.get(row) ?? []), place])
  }
  return rows
}

/** Rows of which nothing stays: an empty one is no deleted one. */
function goneRows(xml: string, rows: ReadonlyMap<Row, readonly number[]>, fates: readonly Fate[]): Set<Row> {
  const isGone = ([{ start, end }, own]: [Row, readonly number[]]) =>
    own.every((place) =>
      [fates[place]!.leads, fates[place]!.text, fates[place]!.added].every(({ length }) => length === 0),
    ) && !/<(?:w:drawing|w:pict|w:object|w:vMerge|w:tbl)\b|\s(?:rowSpan|vMerge)=/.test(xml.slice(start, end))
  return new Set([...rows].filter(isGone).map(([row]) => row))
}

const cellPattern = /<([wa]):tc\b[^<>]*>[\s\S]*?<\/\1:tc>/g
/** It belongs to the cell above it or before it, and shows nothing of its own. */
const isMerged = /<w:vMerge(?:\s+w:val="continue")?\s*\/>|^<a:tc\b[^<>]*\s[hv]Merge="(?:1|true)"/

/**
 * Lines behind the last one of a row that are rows of their own: one for each cell, or for each in which something stands
 * here. None behind a row with another table in it: they may be meant for that one.
 */
function newRows(added: readonly string[], row: string, names: Names): string[] {
  if (added.length === 0 || /<w:tbl\b/.test(row)) return []
  const lines = added.every((line) => line.includes(' | ')) ? added.flatMap((line) => line.split(' | ')) : added
  const cells = row.match(cellPattern) ?? []
  const all = [...cells.keys()]
  const written = all.flatMap((place) => paragraphsOf(cells[place]!, names).written.map(() => place))
  // In a cell with a list, as in many a CV, new lines go on with that.
  const isPlain = new Set(written).size === written.length
  const ways = isPlain ? [all.filter((place) => !isMerged.test(cells[place]!)), all, written] : [written]
  const places = ways.find(({ length }) => length > 1 && lines.length % length === 0)
  if (!places) return []
  return Array.from({ length: lines.length / places.length }, (_, at) => {
    const own = lines.slice(at * places.length, (at + 1) * places.length)
    const texts = all.map((cell) => own.filter((_, next) => places[next] === cell))
    return copyOfRow(row, texts, names)
  })
}

function copyOfRow(row: string, texts: readonly string[][], names: Names): string {
  let place = 0
  // It is no head that stands on each page, and has no number that another row has.
  return row
    .replace(tracked, '')
    .replace(cellPattern, (cell) => copyOfCell(cell, texts[place++]!, names))
    .replace(/<w:tblHeader\b[^<>]*\/>|<a:extLst>(?:(?!<\/a:extLst>)[\s\S])*a16:rowId[\s\S]*?<\/a:extLst>/g, '')
    .replace(/\sw14:(?:paraId|textId)="[^"]*"/g, '')
}

function copyOfCell(cell: string, texts: readonly string[], names: Names): string {
  const { written, empty } = paragraphsOf(cell, names)
  const like = written[0] ?? empty ?? `<${names.paragraph}/>`
  const copies = (texts.length > 0 ? texts : ['']).map((text, place) => copyOf(written[place] ?? like, text, names))
  const inner =
    names === word
      ? /^(<w:tc\b[^<>]*>\s*(?:<w:tcPr\b[^<>]*\/>|<w:tcPr\b[\s\S]*?<\/w:tcPr>)?)[\s\S]*(?=<\/w:tc>)/
      : /()<a:p(?:\s[^<>]*)?\/?>(?:[\s\S]*<\/a:p>)?/
  return cell.replace(inner, (_, head: string) => head + copies.join(''))
}

/** Those of a cell with words, and the first one without. */
function paragraphsOf(cell: string, { paragraph, text }: Names): { written: string[]; empty?: string } {
  const all = cell.match(new RegExp(`<${paragraph}(?:\\s[^<>]*?)?(?:/>|>[\\s\\S]*?</${paragraph}>)`, 'g')) ?? []
  const hasWords = new RegExp(`<${text}(?:\\s[^<>]*)?>[^<]*[^<\\s]`)
  return { written: all.filter((one) => hasWords.test(one)), empty: all.find((one) => !hasWords.test(one)) }
}

/** Comments by their numbers, each around the whole paragraph. */
function noted(paragraph: string, notes: readonly string[]): string {
  if (notes.length === 0) return paragraph
  const [head = ''] = /^<w:p\b[^<>]*>(?:<w:pPr\b[^<>]*\/>|<w:pPr\b[\s\S]*?<\/w:pPr>)?/.exec(paragraph) ?? []
  const inner = paragraph.slice(head.length, -'</w:p>'.length)
  const starts = notes.map((id) => `<w:commentRangeStart w:id="${id}"/>`)
  const ends = notes.map((id) => `<w:commentRangeEnd w:id="${id}"/><w:r><w:commentReference w:id="${id}"/></w:r>`)
  return `${head}${starts.join('')}${inner}${ends.join('')}</w:p>`
}

/** The paragraph with other words. What both texts begin and end with keeps its place, and so its form. */
function rewritten(
  xml: string,
  { start, end, pieces, text: old }: Paragraph,
  text: string,
  names: Names,
  author: string,
): string {
  if (old === text) return xml.slice(start, end)
  let from = 0
  while (from < old.length && from < text.length && old[from] === text[from]) from += 1
  let same = 0
  const most = Math.min(old.length, text.length) - from
  while (same < most && old[old.length - 1 - same] === text[text.length - 1 - same]) same += 1
  // Half a letter is none.
  if (/[\uDC00-\uDFFF]/.test(old[from] ?? text[from] ?? '')) from = Math.max(0, from - 1)
  if (same > 0 && /[\uDC00-\uDFFF]/.test(old[old.length - same] ?? '')) same -= 1
  const until = old.length - same
  let added = text.slice(from, text.length - same)
  let changed = ''
  let at = start
  let place = 0
  const holders = pieces.filter(({ isSign }) => !isSign)
  const holder = holderOf(pieces, from, until) ?? holders[0]
  for (const piece of pieces) {
    const [begins, ends] = [place, place + piece.text.length]
    place = ends
    const isTouched = begins < until && ends > from
    changed += xml.slice(at, piece.start)
    at = piece.end
    if (piece.isSign) {
      if (!isTouched) changed += xml.slice(piece.start, piece.end)
      continue
    }
    const kept = [piece.text.slice(0, Math.max(0, from - begins)), piece.text.slice(Math.max(0, until - begins))]
    const isChanged = piece === holder || isTouched
    const insertion = isChanged && names === word ? insertionAround(xml, start, piece.start) : null
    if (insertion && insertion.author !== encode(author)) {
      const now = piece === holder ? added : ''
      if (piece === holder) added = ''
      // Whole words, as people read them: "drei" becomes "zwei", and not "dr" "zw".
      const [, first = '', head = ''] = /^([\s\S]*?)([\p{L}\p{N}]*)$/u.exec(kept[0]!)!
      const [, tail = '', last = ''] = /^([\p{L}\p{N}]*)([\s\S]*)$/u.exec(kept[1]!)!
      const gone = piece.text.slice(first.length, piece.text.length - last.length)
      const own = asOwnChange(
        insertion,
        written(gone, names),
        written(head + now + tail, names),
        encode(author),
        piece.start,
      )
      changed += written(first, names) + own + written(last, names)
    } else if (piece === holder) {
      changed += written(kept[0]! + added + kept[1]!, names)
      added = ''
    } else changed += isTouched ? written(kept.join(''), names) : xml.slice(piece.start, piece.end)
  }
  return keepBlanks(changed + xml.slice(at, end), names)
}

/** New letters look like those in whose place they stand, or like those before them. */
function holderOf(pieces: readonly Piece[], from: number, until: number): Piece | undefined {
  let place = 0
  let before: Piece | undefined
  for (const piece of pieces) {
    const end = place + piece.text.length
    if (!piece.isSign) {
      if (place <= from && from < end && until > from) return piece
      if (place >= from && place < until) return piece
      if (end <= from || (place < from && from <= end)) before = piece
    }
    place = end
  }
  return before
}

/** How something looked before a change that can still be refused, and that somebody has put it in. */
const tracked = /<w:(\w+PrChange)\b[\s\S]*?<\/w:\1>|<w:(?:ins|del|moveFrom|moveTo|cellIns)\b[^<>]*\/>/g

/** One more paragraph that looks like this one, and holds nothing but these words. */
export function copyOf(given: string, text: string, names: Names): string {
  const paragraph = given.replace(tracked, '')
  const head = /^<[\w:.-]+/.exec(paragraph)![0]
  const look = elementIn(paragraph, names.look).replace(/<w:sectPr\b[\s\S]*?<\/w:sectPr>/g, '')
  const runs = paragraph.match(new RegExp(`<${names.run}(?:\\s[^<>]*)?>[\\s\\S]*?</${names.run}>`, 'g')) ?? []
  // One that begins with a word in bold is not all in bold.
  const words = new RegExp(`(?<=<${names.text}(?:\\s[^<>]*)?>)[^<]*`, 'g')
  const lettersIn = (run: string) => run.match(words)?.join('').trim().length ?? 0
  const [main] = runs.toSorted((one, other) => lettersIn(other) - lettersIn(one))
  const runLook = main ? elementIn(main, names.runLook) : lookOfEmpty(paragraph, look)
  const inner = `<${names.run}>${runLook}<${names.text}>${written(text, names)}</${names.text}></${names.run}>`
  return keepBlanks(`${head}>${look}${text ? inner : ''}</${names.paragraph}>`, names)
}

/** How words would look that are typed into an empty paragraph. */
function lookOfEmpty(paragraph: string, look: string): string {
  const mark = elementIn(look, 'w:rPr').replace(/<w:(?:ins|del|moveFrom|moveTo)\b[^<>]*\/>/g, '')
  return mark || elementIn(paragraph, 'a:endParaRPr').replaceAll('a:endParaRPr', 'a:rPr')
}

function elementIn(xml: string, name: string): string {
  return new RegExp(`<${name}(?:\\s[^<>]*)?/>|<${name}(?:\\s[^<>]*)?>[\\s\\S]*?</${name}>`).exec(xml)?.[0] ?? ''
}

/** Word drops blanks at either end of a text unless it is told to keep them. */
function keepBlanks(paragraph: string, names: Names): string {
  return names === word ? paragraph.replace(/<w:t>(?=\s|[^<]*\s<)/g, '<w:t xml:space="preserve">') : paragraph
}

function written(text: string, { text: element, written: signs }: Names): string {
  return Array.from(text, (sign) => {
    const own = signs[sign]
    return own ? `</${element}>${own}<${element}>` : encode(sign)
  }).join('')
}

const entities: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

export function decode(text: string): string {
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hex?: string, number?: string, name?: string) => {
    if (name) return entities[name] ?? whole
    const code = hex ? Number.parseInt(hex, 16) : Number(number)
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })
}

/** XML has no place for control characters, not even as numbers. */
export function encode(text: string): string {
  return text
    .replace(/[^\P{Cc}\t\n\r]|[\uFFFE\uFFFF]/gu, '')
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;')
}
