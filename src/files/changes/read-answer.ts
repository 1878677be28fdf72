import { isDiff, patched } from '#files/changes/diff-answer'
import { editsBetween, type LineEdit } from '#files/changes/line-edits'
import { codeBlocks } from '#rules/builds/reply-files'
import { escapePattern } from '#rules/phrases'
import { withoutMarks } from '#rules/text'
import { type Stretch, stretchesBetween } from '#rules/text-changes'

/** The text that a model was asked to change. */
export interface Original {
  name: string
  lines: readonly string[]
  request: string
  /** Its lines have places of their own, as in a table: one can't slide into the place of another. */
  hasForm?: boolean
}

/**
 * What an answer changes. Models talk before and behind the file, fence it, or give back a part of it, and none of that may
 * end up in what somebody owns: null for all that isn't recognised as the file or as its lines.
 */
export function readAnswer(reply: string, original: Original): LineEdit[] | null {
  const edits = readEdits(reply, original)
  const isPlain = original.hasForm && original.lines.every((line) => plainly(line) === line)
  return isPlain ? (edits?.map((edit) => ({ ...edit, text: edit.text.map(plainly) })) ?? null) : edits
}

/** A letter has no signs of Markdown, and "~~old~~ new" has the old words in it. */
const plainly = (line: string) => withoutMarks(line.replace(/~~[^~]+~~ ?/g, ''))

function readEdits(reply: string, original: Original): LineEdit[] | null {
  const orders = readOrders(reply, original.lines, original.hasForm)
  if (!orders) return readWhole(reply, original)
  return orders.own && orders.everywhere.length + orders.own.length > 0 ? [...orders.everywhere, ...orders.own] : null
}

const mark = /^\s*(?:[-*>] )?(\d{1,6}) ?([+!<-]?)\|(?: (.*)|(.*))$/

const exchangeSign = /^\W*all ?\| *(.+?) *=> *(.*?)\s*$/i
/** The words that stand where a model wants to look. */
export const search: RegExp = /^\W*find ?\| *(\S.*)$/im

/** The same where a model has seen a part of the lines: it can't change others, but may exchange words or look elsewhere. */
export function readPartAnswer(
  reply: string,
  lines: readonly string[],
  shown: string,
  hasForm: boolean = false,
): LineEdit[] | { lookFor: string } | null {
  const orders = readOrders(reply, lines, hasForm)
  const lookFor = search.exec(reply)?.[1]
  if (!orders) return lookFor ? { lookFor } : null
  const seen = new Set(Array.from(shown.matchAll(/^(\d+)\|/gm), ([, number]) => Number(number)))
  const { everywhere, own } = orders
  const isSeen = own?.every(({ line, kind }) => line === 0 || kind === 'slide' || seen.has(line))
  return own && isSeen && everywhere.length + own.length > 0 ? [...everywhere, ...own] : null
}

interface Orders {
  /** Words that are exchanged wherever they stand. */
  everywhere: LineEdit[]
  /** The lines that came with their numbers; null when they can't be told from the talk around them. */
  own: LineEdit[] | null
}

/** "12-", as a row of a table is taken out */
const bareCut = /^\s*\d{1,6} ?-\s*$/

/** Null for an answer that has none. What has a place of its own can't be moved. */
function readOrders(written: string, lines: readonly string[], hasForm = false): Orders | null {
  const said = written
    .split('\n')
    .map((line) => (bareCut.test(line) && !lines.includes(line) ? `${line.trim()}|` : line))
  const reply = said.join('\n')
  const exchanges = said.flatMap(exchangeIn)
  const pages = hasForm ? said.flatMap(slideIn) : []
  const moves = hasForm ? pages : said.flatMap((line) => moveIn(line, lines))
  const isMove = (line: string) => (hasForm ? slideIn(line).length > 0 : moveSign.test(line))
  const isOther = (line: string) => exchangeIn(line).length === 0 && !isMove(line)
  const rest = exchanges.length + moves.length > 0 ? said.filter(isOther).join('\n') : reply
  const isNumbered = hasNumbers(rest, lines)
  if (!isNumbered && exchanges.length + moves.length === 0) return null
  const own = isNumbered ? readNumbered(rest, lines, hasForm) : []
  return { everywhere: exchange(lines, exchanges), own: own && [...own, ...moves] }
}

/** "slides: 2, 1, 3" */
const slideOrder = /^\W*slides?:\s*(\d{1,4}(?:[\s,]+\d{1,4})+)\W*$/i

/** "slide 3+ = Costs | They grow | We save" and "slide 2-" */
const wholeSlide = /^\W*slide (\d{1,4}) ?(?:-|\+ ?[=|:]? ?(\S.*?))[ |`]*$/i

function slideIn(line: string): LineEdit[] {
  const order = slideOrder.exec(line)?.[1]?.match(/\d+/g)
  if (order) return [{ line: 0, kind: 'order', text: [...order] }]
  const [, number, words] = wholeSlide.exec(line) ?? []
  const text = words?.split('|').flatMap((word) => word.trim() || []) ?? []
  return number ? [{ line: Number(number), kind: 'slide', text }] : []
}

const moveSign =
  /^\W*move (?:lines? )?(\d{1,6})(?: ?(?:-|–|to) ?(\d{1,6}))? (behind|after|before) (?:line )?(\d{1,6})\W*$/i

/** "move 12-15 behind 3" */
function moveIn(line: string, lines: readonly string[]): LineEdit[] {
  const [, start = '', end = start, way = '', beside = ''] = moveSign.exec(line) ?? []
  const [first, last] = [Number(start), Number(end)]
  const target = Number(beside) - Number(way.toLowerCase() === 'before')
  const isThere = first > 0 && last >= first && last <= lines.length && target >= 0 && target <= lines.length
  if (!isThere || (target >= first - 1 && target <= last)) return []
  const moved = lines.slice(first - 1, last)
  const cuts = moved.map((_, place): LineEdit => ({ line: first + place, kind: 'cut', text: [] }))
  // Blanks would part a table.
  const isInTable = [...moved, lines[target - 1] ?? ''].every((row) => row.trimStart().startsWith('|'))
  const text = isInTable ? moved : target === 0 ? [...moved, ''] : ['', ...moved, '']
  return [...cuts, { line: target, kind: 'add', text }]
}

export interface Exchange {
  old: RegExp
  now: string
}

/** Of the scripts that put blanks between their words. */
const letter = String.raw`[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Greek}\p{N}]`

/** "all| East => Ost" */
export function exchangeIn(line: string): Exchange[] {
  const [, old, now = ''] = exchangeSign.exec(line) ?? []
  if (!old) return []
  const isQuoted = /^(["'`]).*\1$/.test(old) && /^(["'`]).*\1$/.test(now)
  const [from, to] = isQuoted ? [old.slice(1, -1), now.slice(1, -1)] : [old, now]
  const start = new RegExp(`^${letter}`, 'u').test(from) ? `(?<!${letter})` : ''
  const end = new RegExp(`${letter}$`, 'u').test(from) ? `(?!${letter})` : ''
  return [{ old: new RegExp(start + escapePattern(from) + end, 'gu'), now: to }]
}

export function exchanged(text: string, exchanges: readonly Exchange[]): string {
  return exchanges.reduce((now, one) => now.replace(one.old, () => one.now), text)
}

function exchange(lines: readonly string[], exchanges: readonly Exchange[]): LineEdit[] {
  if (exchanges.length === 0) return []
  return lines.flatMap((line, place): LineEdit[] => {
    const now = exchanged(line, exchanges)
    return now === line ? [] : [{ line: place + 1, kind: 'set', text: [now] }]
  })
}

function hasNumbers(reply: string, lines: readonly string[]): boolean {
  const said = reply.split('\n').map((line) => line.trimEnd())
  // The lines of some files begin that way themselves.
  const own = new Set(lines.filter((line) => mark.test(line)).map((line) => line.trimEnd()))
  return said.some((line) => mark.test(line)) && !said.some((line) => own.has(line))
}

const kinds: Readonly<Record<string, LineEdit['kind']>> = { '+': 'add', '<': 'lead', '-': 'cut', '!': 'note' }

/** The lines that came back with their numbers. */
function readNumbered(reply: string, lines: readonly string[], mayNote: boolean): LineEdit[] | null {
  const blocks = codeBlocks(reply).filter(({ content }) => content.split('\n').some((line) => mark.test(line)))
  const said = blocks.length > 0 ? blocks.map(({ content }) => content).join('\n') : reply
  const edits: LineEdit[] = []
  let isOpen = false
  for (const line of said.replace(/\r/g, '').split('\n')) {
    const [, number, sign, spaced, close] = mark.exec(line) ?? []
    if (number === undefined) {
      if (!line.trim()) isOpen = false
      // Talk begins at the margin, and has a blank line or the end of a block before it.
      else if (isOpen && (blocks.length > 0 || /^\s/.test(line))) edits.at(-1)!.text.push(line)
      else if (isOpen || blocks.length > 0) return null
      continue
    }
    const place = Number(number)
    if (place > lines.length || (place === 0 && sign !== '+') || (sign === '!' && !mayNote)) return null
    const kind = kinds[sign ?? ''] ?? 'set'
    const text = spaced ?? close ?? ''
    const now = kind === 'set' ? newOf(text, lines[place - 1]!) : text
    if (now === null) return null
    edits.push({ line: place, kind, text: kind === 'cut' ? [] : [now] })
    isOpen = kind !== 'cut'
  }
  return isMiscounted(edits, lines) ? null : edits
}

/** "old line => new line" names both, and so does "old word | new word", which leaves out the rest of the line. */
function newOf(text: string, former: string): string | null {
  const [, old = '', now = ''] = /^(.*?) +(?:=>|->|→) +(.*)$/.exec(text) ?? []
  if (old.trim() && old.trim() === former.trim()) {
    if (isAlmost(old.trim(), now.trim(), 1 / 3)) return blanksOf(former) + now.trim()
    // "(a, b) => a + b" is code.
    if (!/\)$|^\w+$/.test(old.trim())) return null
  }
  const [word = '', ...others] = text.split(' | ')
  const isOfTable = others.length === 1 && !former.includes('|') && word.trim() !== former.trim()
  return isOfTable && former.includes(word.trim()) ? null : text
}

/** A line that hardly has a word of the one in whose place it came, and all of a neighbour's, has the wrong number. */
function isMiscounted(edits: readonly LineEdit[], lines: readonly string[]): boolean {
  const touched = new Set(edits.map(({ line }) => line))
  return edits.some(({ kind, line, text: [text = ''] }) => {
    if (kind !== 'set' || wordsOf(text).size < 3 || likeness(text, lines[line - 1]!) > 0.2) return false
    return [-2, -1, 1, 2].some((step) => {
      const near = lines[line - 1 + step]
      return near !== undefined && !touched.has(line + step) && likeness(text, near) >= 0.6
    })
  })
}

const wordsOf = (text: string): Set<string> => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu))

/** Of the text with fewer words: which share of them stands in the other one too. */
function likeness(one: string, other: string): number {
  const [fewer, more] = [wordsOf(one), wordsOf(other)].sort((a, b) => a.size - b.size) as [Set<string>, Set<string>]
  return fewer.size === 0 ? 0 : [...fewer].filter((word) => more.has(word)).length / fewer.size
}

/** Some models give back the whole file all the same: alone, or in a block with talk around it. */
function readWhole(reply: string, original: Original): LineEdit[] | null {
  const { lines } = original
  const diff = [...codeBlocks(reply).map(({ content }) => content), reply].find(isDiff)
  if (diff !== undefined && !isDiff(lines.join('\n'))) {
    const after = patched(lines, diff)
    return after && asEdits(after, original)
  }
  const blocks = codeBlocks(reply)
    .map(({ content }) => asOriginal(content, original))
    .filter((block) => isWhole(block, original))
  // Some show the old one first.
  const changed = blocks.filter((block) => stretchesBetween(lines, block).length > 0)
  if (changed.length > 1) return null
  const bare = asOriginal(reply, original)
  const found = changed[0] ?? blocks[0] ?? (isWhole(bare, original) && isBordered(bare, lines) ? bare : null)
  return found && asEdits(found, original)
}

/** Without the name that some put above it, and with the empty lines that it began and ended with. */
function asOriginal(text: string, { name, lines, request }: Original): string[] {
  const given = text.replace(/\r/g, '').split('\n')
  const title = given[0]!.replace(/^\W+|\W+$/g, '')
  if (title && name.endsWith(title) && /\.\w+$/.test(title) && given[0] !== lines[0]) given.shift()
  const isFull = (line: string) => line.trim() !== ''
  const [first, last] = [lines.findIndex(isFull), lines.findLastIndex(isFull)]
  const own = given.slice(given.findIndex(isFull), given.findLastIndex(isFull) + 1)
  const whole = [...lines.slice(0, Math.max(0, first)), ...own, ...lines.slice(last + 1)]
  return asksForBlanks.test(request) ? whole : withOwnBlanks(whole, lines)
}

const asksForBlanks = /indent|format|align|\btabs?\b|space|blank|einrück|leerzeichen|sangr|espaci|缩进|縮排|格式|空格/i
const blanksOf = (line: string) => /^\s*/.exec(line)![0]

/** Some models lose the blanks that lines begin with, or put others there. Where most have suffered, they get their own back. */
function withOwnBlanks(after: readonly string[], lines: readonly string[]): string[] {
  const [old, given] = [lines, after].map((all) => all.map((line) => line.trim())) as [string[], string[]]
  const stretches = stretchesBetween(old, given)
  const now = [...after]
  let [place, to, indented, lost] = [0, 0, 0, 0]
  for (const stretch of [...stretches, { old: [old.length, 0], now: [given.length, 0] }]) {
    for (; place < stretch.old[0]!; place += 1, to += 1) {
      if (blanksOf(lines[place]!)) indented += 1
      if (blanksOf(lines[place]!) !== blanksOf(after[to]!)) lost += 1
      now[to] = lines[place]!
    }
    for (; place < stretch.old[1]! && to < stretch.now[1]!; place += 1, to += 1)
      now[to] = blanksOf(lines[place]!) + given[to]!
    ;[place, to] = [Math.max(place, stretch.old[1]!), Math.max(to, stretch.now[1]!)]
  }
  if (stretches.length === 0 || lost * 2 <= indented) return [...after]
  // Where new lines belong, only their blanks would have told.
  return after.length > lines.length ? [] : now
}

function asEdits(after: readonly string[], { lines, hasForm }: Original): LineEdit[] | null {
  const isSure = ({ old, now }: Stretch) => [old[1] - old[0], 0].includes(now[1] - now[0]) || old[0] === old[1]
  return hasForm && !stretchesBetween(lines, after).every(isSure) ? null : editsBetween(lines, after)
}

const placeholder =
  /^\W*(?:\.{3}|…)?\W*(?:the )?(?:rest|remaining|existing|other|previous|unchanged)\b.{0,40}\b(?:unchanged|same|code|file|content|lines|here|as before)\b.{0,20}$/i
const dots = /^\W*(?:\.{3}|…)\W*$/
const wantsLess =
  /\b(?:shorten|shorter|summar|delete|remove|(?:cut|drop|only|trim)\b|kürz|lösch|entfern|acort|elimin|supprim|raccourc)|删|缩|削除|삭제/i

const lengthOf = (lines: readonly string[]) => lines.reduce((sum, line) => sum + line.trim().length, 0)
const fullOf = (lines: readonly string[]) => lines.filter((line) => line.trim())

/** Whether a text is the file with a change in it, from its first line to its last. */
export function isWhole(after: readonly string[], original: Pick<Original, 'lines' | 'request'>): boolean {
  const { lines, request } = original
  // A translation shares no word with it, but has as many lines.
  const hasSameLines = fullOf(lines).length > 2 && fullOf(lines).length === fullOf(after).length
  if (likeness(lines.join('\n'), after.join('\n')) < 0.3 && !hasSameLines) return false
  return !isPieceOf(after, original) && (missingIn(after, lines).length === 0 || wantsLess.test(request))
}

/** What is plainly no whole file: "the rest stays the same" stands in it, or the beginning and the end are missing. */
export function isPieceOf(after: readonly string[], { lines, request }: Pick<Original, 'lines' | 'request'>): boolean {
  if (after.some((line) => (placeholder.test(line) || dots.test(line)) && !lines.includes(line))) return true
  if (lacksPiece(after, { lines, request })) return true
  // Of what is to become shorter, one stretch may be gone.
  const mayMiss = wantsLess.test(request) ? 1 : 0
  return lengthOf(after) < lengthOf(lines) / 2 && isExcerpt(after, lines) && missingIn(after, lines).length > mayMiss
}

/** A large stretch of what was there is gone, with nothing in its place, and nobody wanted less. */
export function lacksPiece(after: readonly string[], { lines, request }: Pick<Original, 'lines' | 'request'>): boolean {
  if (wantsLess.test(request)) return false
  const [old, now] = [lines, after].map((all) => all.flatMap((line) => line.trim() || [])) as [string[], string[]]
  const there = new Set(now)
  const gone = stretchesBetween(old, now).flatMap((one) => (one.now[0] === one.now[1] ? old.slice(...one.old) : []))
  return gone.filter((line) => !there.has(line)).length >= Math.max(3, old.length / 4)
}

/** What only stands in another place now is not missing. */
function missingIn(after: readonly string[], lines: readonly string[]): Stretch[] {
  const there = new Set(after.map((line) => line.trim()))
  return stretchesBetween(lines, after).filter(({ old, now }) => {
    const gone = fullOf(lines.slice(...old)).filter((line) => !there.has(line.trim()))
    const put = fullOf(after.slice(...now))
    return put.length < gone.length && lengthOf(put) < lengthOf(gone) / 2
  })
}

function isExcerpt(after: readonly string[], lines: readonly string[]): boolean {
  const known = new Set(lines.map((line) => line.trim()))
  const said = fullOf(after)
  return said.filter((line) => known.has(line.trim())).length >= said.length / 2
}

/** Nothing stands around it: it begins and ends as the file does, but for a changed word. */
function isBordered(after: readonly string[], lines: readonly string[]): boolean {
  const stretches = stretchesBetween(lines, after)
  const first = lines.findIndex((line) => line.trim())
  const last = lines.findLastIndex((line) => line.trim())
  return stretches
    .filter(({ old }) => old[0] <= first || old[1] > last)
    .every(({ old, now }) => {
      const [gone, put] = [lines.slice(...old), after.slice(...now)]
      return gone.length === put.length && gone.every((line, place) => isAlmost(line, put[place]!))
    })
}

/** They begin and end alike. A sentence about a line has its words too, but stands otherwise. */
function isAlmost(one: string, other: string, share = 1 / 2): boolean {
  const [shorter, longer] = one.length < other.length ? [one, other] : [other, one]
  let same = 0
  while (same < shorter.length && shorter[same] === longer[same]) same += 1
  let end = 0
  while (same + end < shorter.length && shorter.at(-1 - end) === longer.at(-1 - end)) end += 1
  return same + end >= longer.length * share
}
