import { asLines, type Clause, clausesOf, labelledAlike } from '#files/changes/clause-numbers'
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

/**
 * Where two versions of a text differ, for a model that can't be shown both in full: the passages that share a question's
 * words are seldom those that were changed. Empty for two different texts.
 */
export function differencesOf(old: Version, now: Version, room: number): string {
  for (const partsOf of [linesOf, sentencesOf]) {
    const [before, after] = [partsOf(old.text), partsOf(now.text)]
    const ways = [
      () => [clausesOf(before), clausesOf(after)] as const,
      () => [asLines(before), asLines(after)] as const,
      () => labelledAlike(before, after),
    ]
    for (const read of ways) {
      const clauses = read()
      const found = clauses && differing(old.name, now.name, room, ...clauses)
      if (found) return found
    }
  }
  return ''
}

const linesOf = (text: string) =>
  text
    // The number of a clause may have a line of its own.
    .replace(/^(\s*(?:§\s*\d{1,3}|\d{1,3}(?:\.\d{1,3})*[.)]))[^\S\n]*\n[^\S\n]*(?=\p{L})/gmu, '$1 ')
    .split('\n')
    .filter((line) => line.trim())

/** In a new edition with another margin, each line ends elsewhere. */
const sentencesOf = (text: string) =>
  text
    .replace(/^\[(?:PDF|Page) .*\]$/gm, '')
    .replace(/\s+/g, ' ')
    .trim()
    .split(/(?<=\p{L}{2}[.!?;:]) |(?<=[。！？；])/u)
    .filter(Boolean)

function differing(
  old: string,
  now: string,
  room: number,
  before: readonly Clause[],
  after: readonly Clause[],
): string {
  const [was, is] = [before, after].map((clauses) => clauses.map(({ says }) => says)) as [string[], string[]]
  const found = stretchesBetween(was, is)
  const { others, isRenumbered } = referringElsewhere(before, after, found)
  const stretches = [...found, ...others].sort((one, other) => one.now[0] - other.now[0] || one.old[0] - other.old[0])
  const [inOld, inNow] = [new Set(was), new Set(is)]
  const isMoved = ({ says }: Clause) => inOld.has(says) && inNow.has(says)
  const changed = stretches.flatMap(({ old: [from, to] }) => before.slice(from, to))
  const same = before.length - changed.length
  const known = same + changed.filter(isMoved).length
  if (known < Math.max(before.length, after.length) * mostlySame) return ''
  const numbers = isRenumbered ? ', though clauses have other numbers now' : ''
  if (stretches.length === 0) return `All ${same} lines are the same${numbers}.`
  const places = stretches.map(({ old: gone, now: come }): Place => {
    const [one, other] = [before.slice(...gone), after.slice(...come)]
    const behind = (before[gone[0] - 1]?.text ?? '').slice(0, 80)
    const text = [`Behind “${behind}”:`, ...told(old, one, isMoved), ...told(now, other, isMoved)].join('\n')
    return { text, words: wordsChanged(one, other) }
  })
  const shown = thatFit(places, room)
  const missing = places.length - shown.length
  const end =
    missing > 0
      ? `${missing} more places differ, for which there is no room here.`
      : `All ${same} other lines are the same${numbers}.`
  return [...shown, end].join('\n\n')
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

interface Place {
  text: string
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
