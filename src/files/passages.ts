import { cellsOf, headOf as headOfTable } from '#files/tables/table'
import { unspacedLetter } from '#rules/language/without-blanks'
import { cut, safely } from '#rules/text'

const pieceLength = 1800
const overlap = 200
/** In characters: about what fifteen thousand tokens hold. */
export const usualBudget = 60_000
/** The line between two passages. */
const between = '\n---\n'

export interface Passages {
  /** The whole text where it fits, else what answers the question, each piece with the place it stands in. */
  passages: string
  totalChars: number
  chunks: number
  selected: number
  full: boolean
}

/** For everything that may hold only so much of a file: the whole text, or the passages that matter. */
export function filePassagesForQuestion20(body: string, question: string, budget: number = usualBudget): string {
  const most = budget || usualBudget
  return safely(() => retrieveFilePassages20(body, question, most).passages, cut(body, most))
}

/**
 * Finds what answers a question by the words of both, without a model: first the pages or chapters that it names, then
 * the pieces that share its rarer words, then some from all over the text, so that "sum it up" sees the end as well.
 */
export function retrieveFilePassages20(text: string, question: string, budget: number = usualBudget): Passages {
  const most = Math.max(0, budget || usualBudget)
  const totalChars = text.length
  if (totalChars <= most) {
    const count = totalChars > 0 ? 1 : 0
    return { passages: text, totalChars, chunks: count, selected: count, full: count === 1 }
  }
  const { pieces, chosen } = choosePieces(text, question, most)
  const passages = chosen.map((piece) => headOf(piece) + text.slice(piece.start, piece.end))
  return { passages: passages.join(between), totalChars, chunks: pieces.length, selected: chosen.length, full: false }
}

/** In the order of the text. One at a place that is asked for comes along whatever its words are. */
function choosePieces(text: string, question: string, most: number, at = -1): { pieces: Piece[]; chosen: Piece[] } {
  const pieces = cutIntoPieces(text)
  const chosen = new Set<number>()
  let cost = 0
  /** Whatever is too long is passed over, for a shorter one may still fit. */
  const choose = (order: Iterable<number>, limit = most) => {
    for (const place of order) {
      if (cost >= limit) return
      if (chosen.has(place)) continue
      const piece = pieces[place]!
      const more = headOf(piece).length + (piece.end - piece.start) + between.length
      if (cost + more > most && chosen.size > 0) continue
      chosen.add(place)
      cost += more
    }
  }
  choose(placesWhere(pieces, ({ start, end }) => start <= at && at < end))
  choose(namedIn(question, pieces))
  // Who asks in another language than a paper is written in shares no word with it.
  choose(beginnings(pieces, most / 4), most / 4)
  choose(byWords(text, pieces, termsOf(question, text.length)))
  choose(spread(pieces.length))
  return { pieces, chosen: pieces.filter((_, place) => chosen.has(place)) }
}

/** Stands for the lines that are left out. */
export const gapSign = '…'

const namedLine = /(?<!\p{L})(?:line|row|zeile|l[ií]nea|fila|ligne|rangée)\s+(\d{1,7})|第\s*(\d{1,7})\s*行/iu

/**
 * The same for a text that is to be changed, whose lines have numbers: whole lines, and each of them once. How the sheets
 * of a workbook begin goes along, since nobody could tell the columns apart without it.
 */
export function linesForQuestion(text: string, question: string, budget: number): string {
  const [, number, counted] = namedLine.exec(question) ?? []
  const named = number || counted ? text.search(new RegExp(`^${number ?? counted} ?\\|`, 'm')) : -1
  const ranges: [from: number, to: number][] = []
  let cost = 0
  const add = (start: number, end: number, most: number) => {
    const [from, to] = [text.lastIndexOf('\n', start - 1) + 1, lineEnd(text, end)]
    if (cost + to - from > most) return
    cost += to - from
    ranges.push([from, to])
  }
  for (const { 0: head, index } of text.matchAll(/^\[Sheet .*\]\n(?:.*\n){0,6}/gm)) {
    add(index, index + head.length - 1, budget / 3)
  }
  // One Petra Schmidt from Ulm among thousands of members, many of them a Petra, a Schmidt or from Ulm.
  for (const place of linesWithMost(text, question)) add(place, place, budget / 2)
  for (const { start, end } of choosePieces(text, question, (budget - cost) * 0.8, named).chosen)
    add(start, end, budget)
  const merged: typeof ranges = []
  for (const [from, to] of ranges.sort(([one], [other]) => one - other)) {
    const last = merged.at(-1)
    if (last && from <= last[1] + 1) last[1] = Math.max(last[1], to)
    else merged.push([from, to])
  }
  return merged.map(([from, to]) => text.slice(from, to)).join(`\n${gapSign}\n`)
}

const mostLines = 60
/** Words that stand in more of the lines tell none of them apart. */
const mostShare = 2 / 3

/** Where the lines begin that hold several words of a question: those with the rarest and most. */
function linesWithMost(text: string, question: string): number[] {
  const count = text.split('\n').length
  const found = new Map<number, { score: number; words: number }>()
  for (const term of termsOf(question, text.length)) {
    const lines = new Set<number>()
    const pattern = new RegExp(term, 'gi')
    while (pattern.test(text)) {
      const start = pattern.lastIndex - term.length
      const isWord = !/[\p{L}\p{N}]/u.test((text[start - 1] ?? '') + (text[pattern.lastIndex] ?? ''))
      if (isWord || unspacedLetter.test(term)) lines.add(text.lastIndexOf('\n', start) + 1)
    }
    if (lines.size === 0 || lines.size > Math.max(mostLines, count * mostShare)) continue
    const weight = Math.log(1 + count / lines.size)
    for (const line of lines) {
      const { score, words } = found.get(line) ?? { score: 0, words: 0 }
      found.set(line, { score: score + weight, words: words + 1 })
    }
  }
  const several = [...found].filter(([, { words }]) => words > 1)
  return several
    .sort(([, one], [, other]) => other.score - one.score)
    .slice(0, mostLines)
    .map(([line]) => line)
}

const headOf = ({ file, reference, names }: Piece) => `[Passage — ${file}${reference}]\n${names && `${names}\n`}`

interface Piece {
  start: number
  end: number
  /** What the columns are called, where it begins in the middle of a table. */
  names: string
  /** Of an archive, the mark of the file that it stands in, where that isn't the last one. */
  file: string
  /** The last mark before it, such as "[Page 3]", or the number of its first line. */
  reference: string
  /** Marks that stand in it: a slide may be shorter than a piece. */
  marks: string[]
}

interface Mark {
  at: number
  name: string
}

const markOrStart = /\[(?:(?:Page|Slide) \d+\]|(?:Section|Subsection|Project File): )/g
const longestName = 200

/** As the readers write them. The next bracket is looked for once: a text full of beginnings would take minutes. */
function* marksIn(text: string): Generator<Mark, undefined> {
  let close = -1
  for (const { 0: found, index: at } of text.matchAll(markOrStart)) {
    const inside = at + found.length
    if (found.endsWith(']')) yield { at, name: found }
    else {
      if (close < inside) close = text.indexOf(']', inside)
      if (close < 0) close = text.length
      const name = text.slice(at, close + 1)
      if (close > inside && close - inside <= longestName && !name.includes('\n')) yield { at, name }
    }
  }
}

function cutIntoPieces(text: string): Piece[] {
  const tables = tablesIn(text)
  const marks = marksIn(text)
  let next = marks.next().value
  let [last, file] = ['', '']
  const pass = ({ name }: Mark) => {
    if (name.startsWith('[Project File: ')) file = `${name} `
    last = name
  }
  let line = 1
  let feed = lineEnd(text, 0)
  const pieces: Piece[] = []
  for (let start = 0; ; ) {
    const end = wholeSign(text, Math.min(start + pieceLength, text.length))
    for (; feed < start; feed = lineEnd(text, feed + 1)) line += 1
    while (next && next.at <= start) {
      pass(next)
      next = marks.next().value
    }
    while (tables[0] && tables[0].end <= start) tables.shift()
    const names = tables[0] && tables[0].start <= start ? tables[0].names : ''
    const within = file.trim() === last ? '' : file
    const piece: Piece = { start, end, names, file: within, reference: last || `Line ${line}`, marks: [] }
    while (next && next.at < end - overlap) {
      piece.marks.push(next.name)
      pass(next)
      next = marks.next().value
    }
    pieces.push(piece)
    if (end >= text.length) return pieces
    const following = wholeSign(text, end - overlap)
    start = following > start ? following : end
  }
}

interface TableRange {
  /** Behind the row of the names. */
  start: number
  end: number
  names: string
}

/** Of a title and a few lines, nobody needs more to tell the names of the columns. */
const tableStart = /^## (?:CSV|Sheet): .*\n((?:.*\n){2,10})/gm
const longestNames = 600

function tablesIn(text: string): TableRange[] {
  return Array.from(text.matchAll(tableStart), ({ 0: whole, 1: first = '', index }) => {
    const lines = first.split('\n')
    const place = headOfTable(lines.filter(Boolean).map(cellsOf))
    const names = lines[place] ?? ''
    const start = index + whole.length - first.length + lines.slice(0, place + 1).join('\n').length
    const close = text.indexOf('\n\n', start)
    return { start, end: close < 0 ? text.length : close, names: names.length > longestNames ? '' : names }
  })
}

/** Where there is none, the end of the text, so that nobody looks for it again. */
function lineEnd(text: string, from: number): number {
  const found = text.indexOf('\n', from)
  return found < 0 ? text.length : found
}

/** Never between the two halves of an emoji. */
function wholeSign(text: string, at: number): number {
  const code = text.charCodeAt(at)
  return code >= 0xdc00 && code <= 0xdfff ? at - 1 : at
}

/** By which words a question names a part of a document, and whether its mark holds a number alone. The first wins. */
const parts: [words: RegExp, exact?: 'Slide' | 'Page'][] = [
  [/(?<!\p{L})(chapter|kapitel|cap[ií]tulo|chapitre)\s+(\d+(?:\.\d+)?)/iu],
  [/(?<!\p{L})(section|abschnitt|secci[oó]n)\s+(\d+(?:\.\d+)?)/iu],
  [/(?<!\p{L})(slide|folie|diapositiva)\s+(\d+)/iu, 'Slide'],
  [/(?<!\p{L})(page|seite|p[aá]gina)\s+(\d+)/iu, 'Page'],
  [/(第)\s*(\d+)\s*[页頁]/u, 'Page'],
]

function* namedIn(question: string, pieces: readonly Piece[]): Generator<number> {
  for (const [words, exact] of parts) {
    const [found, word = '', number] = words.exec(question) ?? []
    if (!found) continue
    const wanted = exact ? `[${exact} ${number}]` : `${word} ${number}`.toLowerCase()
    const isMeant = (name: string) => (exact ? name === wanted : name.toLowerCase().includes(wanted))
    yield* placesWhere(pieces, ({ reference }) => isMeant(reference))
    yield* placesWhere(pieces, ({ marks }) => marks.some(isMeant))
    return
  }
}

const fewFiles = 12

/** The title and the first lines say what all the rest is about. Of an archive, those of each file, if it has few. */
function beginnings(pieces: readonly Piece[], room: number): number[] {
  const isFile = (mark: string) => mark.startsWith('[Project File: ')
  const found = placesWhere(pieces, ({ marks }) => marks.some(isFile))
  const first = room >= pieceLength ? [0] : []
  return [...first, ...(found.length > fewFiles ? [] : found)]
}

function placesWhere(pieces: readonly Piece[], holds: (piece: Piece) => boolean): number[] {
  return pieces.flatMap((piece, place) => (holds(piece) ? place : []))
}

/** A pasted page would make thousands, each of which has to be looked for in the whole text. */
const mostWork = 600_000_000
const fewest = 12

/** The words of a question, also of one that is written without blanks. */
export function termsOf(question: string, textLength: number): string[] {
  const runs = question.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  const terms = new Set(
    runs.flatMap((run) => (unspacedLetter.test(run) ? wordsIn(run) : run)).filter((term) => term.length > 1),
  )
  const most = Math.max(fewest, Math.floor(mostWork / textLength))
  if (terms.size <= most) return [...terms]
  // Long words are rare, and say more.
  return [...terms].sort((one, other) => other.length - one.length).slice(0, most)
}

function wordsIn(run: string): string[] {
  return Array.from(new Intl.Segmenter(undefined, { granularity: 'word' }).segment(run), ({ segment }) => segment)
}

/** The best first; where no word of the question occurs, nothing. */
function byWords(text: string, pieces: readonly Piece[], terms: readonly string[]): number[] {
  const scores = new Float64Array(pieces.length)
  for (const term of terms) {
    if (isEverywhere(text, pieces, term)) continue
    const counts = occurrences(text, pieces, term)
    const holding = counts.reduce((sum, count) => sum + (count > 0 ? 1 : 0), 0)
    if (holding === 0) continue
    const weight = Math.log((pieces.length - holding + 0.5) / (holding + 0.5) + 1)
    for (const [place, count] of counts.entries()) scores[place]! += (count / (count + 1)) * weight
  }
  if (!scores.some((score) => score > 0)) return []
  return [...pieces.keys()].sort((one, other) => scores[other]! - scores[one]! || one - other)
}

const samples = 64

/** Words such as "the" tell nothing, and to count them in a long text takes longer than all others together. */
function isEverywhere(text: string, pieces: readonly Piece[], term: string): boolean {
  const step = Math.floor(pieces.length / samples)
  if (step < 10) return false
  const pattern = new RegExp(term, 'i')
  for (let place = 0; place < pieces.length; place += step) {
    const { start, end } = pieces[place]!
    if (!pattern.test(text.slice(start, end))) return false
  }
  return true
}

/** In each piece. Neighbours overlap, so one may count for both. A term has letters and digits alone. */
function occurrences(text: string, pieces: readonly Piece[], term: string): Uint32Array {
  const counts = new Uint32Array(pieces.length)
  // In place, since a second text in small letters would take longer than the search.
  const pattern = new RegExp(term, 'gi')
  let first = 0
  while (pattern.test(text)) {
    const end = pattern.lastIndex
    while (pieces[first]!.end < end) first += 1
    for (let place = first; place < pieces.length && pieces[place]!.start <= end - term.length; place += 1) {
      counts[place]! += 1
    }
  }
  return counts
}

function* spread(count: number): Generator<number> {
  const step = Math.max(1, Math.floor(count / 8))
  for (let first = 0; first < count; first += step) yield Math.min(first + Math.floor(step / 2), count - 1)
}
