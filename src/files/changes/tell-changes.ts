import type { EditOrder } from '#files/changes/ask-model'
import { passesOn } from '#files/office/harmless-formula'
import { lettersOf } from '#files/office/letters'
import { Shift } from '#files/office/shift'
import type { SheetEdit, Strip, TableChange } from '#files/office/table-edits'
import type { FilesSays } from '#files/says'
import { literal } from '#rules/language/literal'
import { dlDist100 } from '#rules/language/spelling'
import { holdsSentence } from '#rules/language/without-blanks'
import { largestOf } from '#rules/largest'
import { sitesIn } from '#rules/safety/reach'
import { shorten } from '#rules/text'
import { stretchesBetween } from '#rules/text-changes'
import { says } from '#wishes/said'

/** So many lines are shown as they were and as they are. Of more, those that somebody relies on. */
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
  const pairs: Pair[] = []
  for (const { old, now } of stretchesBetween(before.map(seen), after.map(seen))) {
    const [was, is] = [before.slice(...old), after.slice(...now)]
    for (let place = 0; place < Math.max(was.length, is.length); place += 1) {
      const [one, other] = [was[place], is[place]]
      if (one === other || !(one?.trim() || other?.trim())) continue
      pairs.push([one?.trim() ? one : '', other?.trim() ? other : ''])
    }
  }
  const full = before.filter((line) => line.trim()).length
  const gone = pairs.filter(([one]) => one).length
  const made = pairs.filter(([, other]) => other).length
  const isRewritten = full > 2 && gone > full / 2
  const count = () => words(gone === made ? 'edit.changed' : 'edit.replaced', { gone, all: full, made })
  return { isRewritten, text: told(pairs, isRewritten, count) }
}

/** A line as it was and as it is. Empty where there is none. */
type Pair = readonly [one: string, other: string]

function told(pairs: readonly Pair[], isRewritten: boolean, count: () => string): string {
  if (pairs.flat().filter(Boolean).length <= mostShown) return block(pairs.flatMap(linesFor))
  return [count(), block(reliedOn(pairs, isRewritten).flatMap(linesFor))].filter(Boolean).join('\n\n')
}

const linesFor = ([one, other]: Pair) => [
  ...(one ? [`- ${around(one, other)}`] : []),
  ...(other ? [`+ ${around(other, one)}`] : []),
]

const wordSigns = String.raw`\p{L}\p{M}\p{N}@`
const word = new RegExp(String.raw`\p{Sc}|[-−]?[${wordSigns}]+(?:[^\s${wordSigns}\p{Sc}]+[${wordSigns}]+)*`, 'gu')
/** A sum, a date, an account, the address of a page or of somebody. */
const figure = /[\p{N}\p{Sc}@]|\p{L}\.\p{L}/u
/** Where money or a message goes to. */
const place = /\p{N}{4}|@|\p{L}\.\p{L}/u
/** "The tenant may not" */
const denies = (word: string) => says(word, 'not')
/** Where letters have no capitals, any may begin a name. */
const name = /[\p{Lu}\p{Lo}]/u
const mostReliedOn = 200

/**
 * Whoever has the spelling corrected doesn't look for another account among forty lines. So figures, addresses, a “not” and names come first, each
 * change once. Of what is written anew, only the figures can be held against each other.
 */
function reliedOn(pairs: readonly Pair[], isRewritten: boolean): Pair[] {
  const known = new Set<string>()
  const ranked = pairs.flatMap((pair) => {
    const [gone, come] = wordsChanged(pair)
    const changed = [...gone, ...come]
    const isAnother = saysAnother(pair, gone, come)
    const key = JSON.stringify([gone, come, isAnother && pair])
    if (known.has(key)) return []
    known.add(key)
    const all = pair.join(' ').match(word)?.length ?? 0
    const isMended = !isRewritten || (pair.every(Boolean) && (all <= 8 || changed.length <= all / 2))
    const [isPlace, isFigure, isName] = [place, figure, name].map((sign) => (one: string) => sign.test(one))
    const signs = isMended ? [isPlace!, isFigure!, denies, isName!] : [isPlace!, isFigure!]
    const rank = signs.findIndex((isOne) => changed.some(isOne))
    if (rank < 0) return isMended && isAnother ? { pair, rank: signs.length } : []
    return { pair, rank }
  })
  return ranked
    .sort((one, other) => one.rank - other.rank)
    .slice(0, mostReliedOn)
    .map(({ pair }) => pair)
}

/** "Nine months" in place of "three months" corrects no spelling, nor does "the owner pays the tenant" the other way round. */
function saysAnother(pair: Pair, gone: readonly string[], come: readonly string[]): boolean {
  const [was, now] = [pair[0].match(word) ?? [], pair[1].match(word) ?? []]
  if (was.length === now.length) return was.some((one, place) => one.length > 2 && !isSpeltAnew(one, now[place]!))
  const isNew = (others: readonly string[]) => (one: string) =>
    one.length > 3 && !others.some((other) => isSpeltAnew(one, other))
  return gone.some(isNew(come)) || come.some(isNew(gone))
}

/** "Illegal" is no other spelling of "legal". */
function isSpeltAnew(one: string, other: string): boolean {
  const [short, long] = one.length < other.length ? [one, other] : [other, one]
  const isTurned = long.length > short.length + 1 && long.endsWith(short)
  return !isTurned && dlDist100(one, other, long.length) <= long.length / 2
}

/** Those that only the old line has, and those that only the new one has. */
function wordsChanged([one, other]: Pair): [gone: string[], come: string[]] {
  const counts = new Map<string, number>()
  for (const each of one.match(word) ?? []) counts.set(each, (counts.get(each) ?? 0) + 1)
  const come = (other.match(word) ?? []).filter((each) => {
    const left = counts.get(each) ?? 0
    counts.set(each, left - 1)
    return left <= 0
  })
  return [[...counts].flatMap(([each, left]) => (left > 0 ? each : [])), come]
}

/** The same for a workbook. Colours are not seen in what it says, nor which cells were `left` to their formulas. */
export function reportOfTable(
  before: string,
  after: string,
  { cells: edits, strips, looks, left = [] }: Omit<TableChange, 'exchanges'> & { left?: readonly SheetEdit[] },
  words: FilesSays,
): Report {
  // What a model has written of the kind stands there as a text.
  const isThere = ([, value]: [string, string]) => before.includes(value) || !edits.some((edit) => edit.value === value)
  const report = strips.length > 0 ? reportOfStrips(before, after, strips, words) : reportOfCells(before, after, words)
  const cells = looks.map(({ sheet, cell }) => (sheet ? `${sheet}!${cell}` : cell))
  const hasSheets = sheetsIn(after).length > 1
  const kept = left.slice(0, mostShown).map(({ sheet, cell }) => (hasSheets ? `${sheet}!${cell}` : cell))
  const text = [
    report.text,
    isEmptied(before, after, strips) && words('edit.emptied'),
    cells.length > 0 && words('edit.looks', { cells }),
    report.text && passedOn(new Map(Array.from(cellsOf(after)).filter(isThere)), words),
    report.text && kept.length > 0 && words('edit.formulas', { cells: kept, isMore: left.length > kept.length }),
  ]
  return { ...report, text: text.filter(Boolean).join('\n\n') }
}

const ofOneCell = /^=(?:_xlfn\.)?IMAGE\(\s*\$?([A-Z]+)\$?(\d+)\s*\)$/i

/** What is written into somebody else's workbook may leave it as soon as it is opened. */
export function passedOn(cells: ReadonlyMap<string, string>, words: FilesSays): string {
  // A catalogue has the addresses of its pictures in a column, and they say no more than stands there.
  const isPlain = (cell: string, formula: string) => {
    const [, column = '', row = ''] = ofOneCell.exec(formula) ?? []
    const address = cells.get(cell.replace(/[A-Z]+\d+$/, column + row))
    return column !== '' && address !== undefined && !address.startsWith('=')
  }
  const found = Array.from(cells).filter(([cell, value]) => passesOn(value) && !isPlain(cell, value))
  const sites = [...new Set(found.flatMap(([, formula]) => sitesIn(formula.replace(/_xl\w+\./gi, ''))))].join(', ')
  return found.length > 0
    ? words('edit.passesOn', { cells: found.map(([name]) => name).slice(0, mostShown), sites })
    : ''
}

/** Whoever fills in a form and puts their name below it agrees to that as well. Once is enough. */
export function unseenToo({ chat, name }: Pick<EditOrder, 'chat' | 'name'>, unseen: string, words: FilesSays): string {
  const told = literal(shorten(unseen, mostUnseen))
  const isTold = chat.messages.some(({ content, byRecord = '' }) => `${content}\n${byRecord}`.includes(told))
  return holdsSentence.test(unseen) && !isTold ? words('edit.unseenWords', { name: literal(name), words: told }) : ''
}
const mostUnseen = 200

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
  const line = (cell: string, value?: string) => (value ? `${cell}: ${value}` : '')
  const pairs = changed.map((cell): Pair => [line(cell, old.get(cell)), line(cell, now.get(cell))])
  const count = () => words('edit.cells', { count: changed.length, first: changed[0]!, last: changed.at(-1)! })
  return { isRewritten, text: told(pairs, isRewritten, count) }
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
  const lines = reports.flatMap((one) => one.text || []).join('\n\n')
  // An empty row says nothing, so it is told by its number.
  const nameOf = ({ along, place }: Strip) => (along === 'rows' ? place : lettersOf(place - 1))
  const empty = before === after ? [] : strips.map((strip) => `${strip.kind === 'cut' ? '-' : '+'} ${nameOf(strip)}`)
  const text = lines || block(empty)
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

/** Words beside a change, by which its place is known. */
const beside = 10
/** A whole page may stand in a single line, with its pictures, and all that is told here is kept in the chat. */
const longestLine = 10_000

/** Words, and where none are parted by blanks for long, as in data or in Chinese, what stands between two marks. */
const piecesOf = (line: string) =>
  line.split(/(?<= )/).flatMap((word) => (word.length <= widest ? word : word.split(/(?<=[\p{P}\p{S}])/u)))

/** Of a long paragraph all the places where it differs from the other: nothing of a change is cut off. */
function around(line: string, other: string): string {
  if (line.length <= widest || !other) return shorten(line, longestLine)
  const pieces = piecesOf(line)
  const places: [from: number, to: number][] = []
  for (const { old } of stretchesBetween(pieces, piecesOf(other))) {
    const [from, to] = [Math.max(0, old[0] - beside), Math.min(pieces.length, old[1] + beside)]
    const last = places.at(-1)
    if (last && from <= last[1]) last[1] = to
    else places.push([from, to])
  }
  const shown = places.map(([from, to]) => pieces.slice(from, to).join('').trimEnd()).join(' … ')
  const isCut = (places.at(-1)?.[1] ?? 0) < pieces.length
  return shorten(`${places[0]?.[0] ? '…' : ''}${shown}${isCut ? '…' : ''}`, longestLine)
}

/** With a fence that is longer than any in it. */
function block(lines: readonly string[]): string {
  const longest = Math.max(2, ...lines.flatMap((line) => line.match(/`+/g) ?? []).map(({ length }) => length))
  const fence = '`'.repeat(longest + 1)
  return lines.length > 0 ? `${fence}diff\n${lines.join('\n')}\n${fence}` : ''
}
