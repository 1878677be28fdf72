import { asLines, type Clause, clausesOf, labelledAlike } from '#files/changes/clause-numbers'
import { isBill } from '#files/tables/bill-in-text'
import { cut } from '#rules/text'
import { type Stretch, stretchesBetween } from '#rules/text-changes'

/** Two versions of one text have at least so much in common. */
const mostlySame = 0.6
/** Of lines that stand in another place of the other version. */
const mostMoved = 12

export interface Version {
  name: string
  text: string
}

/** A place where they say something else. */
export interface Change {
  was: string
  is: string
  /** What only one of them says there: whoever tells of the change names it. */
  words: string[]
}

interface Differences {
  /** For a model. */
  text: string
  changes: Change[]
}

/**
 * Where two versions of a text differ, for a model that can't be shown both in full: the passages that share a question's
 * words are seldom those that were changed. Null for two different texts.
 */
export function differencesOf(old: Version, now: Version, room: number): Differences | null {
  const found = held(old, now, room, false) ?? held(old, now, room, true)
  return found && !areEditions(old, now) ? { ...found, changes: [] } : found
}

/** Two recipes may share half of their lines, and of each month's bill everybody knows that its sums are others. */
function areEditions(old: Version, now: Version): boolean {
  const [title, other] = [old, now].map(({ text }) => linesOf(text)[0]?.trim())
  const words = now.name.toLowerCase().match(/\p{L}{4,}/gu) ?? []
  const areAlike = title === other || words.some((word) => old.name.toLowerCase().includes(word))
  return areAlike && ![old, now].some(({ text }) => isBill(text))
}

/** `areAlike`: where hardly a line is the same, it may still say the same but for its sum. */
function held(old: Version, now: Version, room: number, areAlike: boolean): Differences | null {
  for (const partsOf of [linesOf, sentencesOf]) {
    const [before, after] = [partsOf(old.text), partsOf(now.text)]
    const ways = [
      () => [clausesOf(before), clausesOf(after)] as const,
      () => [asLines(before), asLines(after)] as const,
      () => labelledAlike(before, after),
    ]
    for (const read of ways) {
      const clauses = read()
      const found = clauses && differing([old.name, now.name], room, areAlike, ...clauses)
      if (found) return found
    }
  }
  return null
}

/** Without what the reader has put in: of another edition of a PDF, it may take the same words for columns. */
function bareText(text: string): string {
  const bare = text.replace(/^\[(?:PDF .*|Page \d+|Table)\]$/gm, '')
  return text.startsWith('[PDF ') ? bare.replaceAll(' | ', ' ') : bare
}

const linesOf = (text: string) =>
  bareText(text)
    // The number of a clause may have a line of its own.
    .replace(/^(\s*(?:§\s*\d{1,3}|\d{1,3}(?:\.\d{1,3})*[.)]))[^\S\n]*\n[^\S\n]*(?=\p{L})/gmu, '$1 ')
    .split('\n')
    .filter((line) => line.trim())

/** In a new edition with another margin, each line ends elsewhere. */
const sentencesOf = (text: string) =>
  bareText(text)
    .replace(/\s+/g, ' ')
    .trim()
    .split(/(?<=\p{L}{2}[.!?;:]) |(?<=[。！？；])/u)
    .filter(Boolean)

function differing(
  [old, now]: readonly [string, string],
  room: number,
  areAlike: boolean,
  before: readonly Clause[],
  after: readonly Clause[],
): Differences | null {
  const [was, is] = [before, after].map((clauses) => clauses.map(({ says }) => says)) as [string[], string[]]
  const found = stretchesBetween(was, is)
  const { others, isRenumbered } = referringElsewhere(before, after, found)
  const stretches = [...found, ...others].sort((one, other) => one.now[0] - other.now[0] || one.old[0] - other.old[0])
  const [inOld, inNow] = [new Set(was), new Set(is)]
  const isMoved = ({ says }: Clause) => inOld.has(says) && inNow.has(says)
  const changed = stretches.flatMap(({ old: [from, to] }) => before.slice(from, to))
  const same = before.length - changed.length
  const alike = areAlike ? stretches.map((one) => alikeIn(before.slice(...one.old), after.slice(...one.now))) : []
  const known = same + alike.reduce((sum, count) => sum + count, changed.filter(isMoved).length)
  if (known < Math.max(before.length, after.length) * mostlySame) return null
  const numbers = isRenumbered ? ', though clauses have other numbers now' : ''
  if (stretches.length === 0) return { text: `All ${same} lines are the same${numbers}.`, changes: [] }
  const places = stretches.map(({ old: gone, now: come }): Place => {
    const [one, other] = [before.slice(...gone), after.slice(...come)]
    const behind = (before[gone[0] - 1]?.text ?? '').slice(0, 80)
    const text = [`Behind “${behind}”:`, ...told(old, one, isMoved), ...told(now, other, isMoved)].join('\n')
    return { text, words: wordsChanged(one, other), ...saidIn(one, other, isMoved) }
  })
  const shown = thatFit(places, room)
  const missing = places.length - shown.length
  const end =
    missing > 0
      ? `${missing} more places differ, for which there is no room here.`
      : `All ${same} other lines are the same${numbers}.`
  // Of many, those with a sum, a date or a “not”.
  const changes = places.filter((place) => places.length <= few || tellingOf(place) < 2)
  return { text: [...shown, end].join('\n\n'), changes: changes.flatMap(changeOf) }
}

const few = 6

/** Without what only stands elsewhere, unless that is all of it: two have changed places, or one comes once more. */
function saidIn(one: readonly Clause[], other: readonly Clause[], isMoved: (line: Clause) => boolean) {
  const own = [one, other].map((lines) => lines.filter((line) => !isMoved(line)))
  const isAll = own.every(({ length }) => length === 0) && one.length + other.length <= few
  const [was = '', is = ''] = (isAll ? [one, other] : own).map((lines) =>
    lines.map(({ text }) => text.trim()).join(' '),
  )
  return { was, is }
}

/** None where only a blank or a comma is another one. */
function changeOf({ was, is, words: [gone, come] }: Place): Change[] {
  if (shortWordsOf(was).join() === shortWordsOf(is).join()) return []
  return [{ was, is, words: tellingIn(is, was) ?? tellingIn(was, is) ?? (come.length > 0 ? come : gone) }]
}

/** Numbers of this text alone. Null where it has none. */
function tellingIn(text: string, other: string): string[] | null {
  const others = numbersOf(other)
  const found = numbersOf(text).filter((each) => !others.includes(each))
  return found.length > 0 ? found : null
}

/** Nobody tells that it is clause 12 that is new. */
const numbersOf = (text: string): string[] => text.replace(/^\W*\d[\d.]*\W*\s/, '').match(/\d+(?:[.,:]\d+)*/g) ?? []

/** How many say mostly the same. */
function alikeIn(one: readonly Clause[], other: readonly Clause[]): number {
  if (one.length !== other.length) return 0
  return one.filter(({ says }, at) => {
    const [was, is] = [shortWordsOf(says), shortWordsOf(other[at]!.says)]
    return was.filter((each) => is.includes(each)).length * 2 > Math.max(was.length, is.length)
  }).length
}

/** Clauses that say the same, but refer to another one than before. Where one has come in, those behind it have new numbers, and so have all that refer to them. */
function referringElsewhere(before: readonly Clause[], after: readonly Clause[], stretches: readonly Stretch[]) {
  const pairs: [number, number][] = []
  let [from, begin] = [0, 0]
  for (const { old, now } of [...stretches, { old: [before.length, 0], now: [0, 0] }]) {
    for (let step = 0; from + step < old[0]; step += 1) pairs.push([from + step, begin + step])
    ;[from, begin] = [old[1], now[1]]
  }
  const numbers = new Map(pairs.map(([one, other]) => [before[one]!.number, after[other]!.number]))
  numbers.delete('')
  const movedBy = pairs.map(([one, other]) => lastOf(after[other]!) - lastOf(before[one]!))
  // A clause moves on with those around it. What moves alone is “due on the / 3. day of each month”.
  const movesAlone = (at: number) =>
    movedBy[at - 1] === movedBy[at + 1] && Math.abs(movedBy[at]! - movedBy[at - 1]!) > 0
  const others = pairs.flatMap(([one, other], at): Stretch[] => {
    const expected = before[one]!.refersTo.map((number) => numbers.get(number) ?? number)
    const isSame = expected.join() === after[other]!.refersTo.join() && !movesAlone(at)
    return isSame ? [] : [{ old: [one, one + 1], now: [other, other + 1] }]
  })
  return { others, isRenumbered: [...numbers].some(([was, is]) => was !== is) }
}

/** NaN for what has no number. */
const lastOf = ({ number }: Clause) => Number(number.split('.').at(-1) || Number.NaN)

/** What only this version says comes first, and whole. */
function told(name: string, lines: readonly Clause[], isMoved: (line: Clause) => boolean): string[] {
  if (lines.length === 0) return [`${name} has nothing there.`]
  const moved = lines.filter(isMoved)
  const isShort = moved.length <= mostMoved
  const more = isShort ? [] : [`(${moved.length} lines that stand in another place of the other version)`]
  return [`${name} says:`, ...lines.filter((line) => isShort || !isMoved(line)).map(({ text }) => text), ...more]
}

const shortWordsOf = (text: string): string[] => text.match(/\p{Script=Han}|[\p{L}\p{M}\p{N}]+/gu) ?? []

interface Place {
  text: string
  was: string
  is: string
  /** Those that only one of the versions has there. */
  words: readonly [gone: string[], come: string[]]
}

function wordsChanged(one: readonly Clause[], other: readonly Clause[]): Place['words'] {
  const [gone, come] = [one, other].map((lines) => lines.flatMap(({ says }) => says.match(word) ?? [])) as [
    string[],
    string[],
  ]
  const [before, after] = [new Set(gone), new Set(come)]
  return [gone.filter((each) => !after.has(each)), come.filter((each) => !before.has(each))]
}
const word = /\p{Sc}|[\p{L}\p{M}\p{N}]+(?:[.,:/@-][\p{L}\p{N}]+)*/gu

/**
 * Where there is no room for all, a hundred lines in other words would push out the new rent. So sums and dates come first, then what has only come or
 * gone, such as a “not”, and last the words that are exchanged once more.
 */
function thatFit(places: readonly Place[], room: number): string[] {
  if (places.reduce((sum, { text }) => sum + text.length + 2, 0) <= room) return places.map(({ text }) => text)
  const first = new Map(places.toReversed().map((place) => [JSON.stringify(place.words), place]))
  const rankOf = (place: Place) => (first.get(JSON.stringify(place.words)) === place ? tellingOf(place) : 3)
  const shown = new Map<Place, string>()
  let left = room
  for (const { place } of places.map((place) => ({ place, rank: rankOf(place) })).sort((a, b) => a.rank - b.rank)) {
    const isLong = place.text.length > room / 2
    const text = isLong ? `${cut(place.text, Math.floor(room / 2))}\n(and more)` : place.text
    if (text.length + 2 > left) continue
    left -= text.length + 2
    shown.set(place, text)
  }
  return places.flatMap((place) => shown.get(place) ?? [])
}

function tellingOf({ words: [gone, come] }: Place): number {
  if ([...gone, ...come].some((each) => /[\p{N}\p{Sc}]/u.test(each))) return 0
  return gone.length === 0 || come.length === 0 ? 1 : 2
}
