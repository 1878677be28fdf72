import { folded } from '#rules/asks/order-words'
import { namesUnit, numberWords } from '#rules/records/amounts'
import { inPlainDigits } from '#rules/text'
import { piecesOf, timeFrom } from '#rules/time/spoken-time'
import type { Sense } from '#rules/time/time-words'

/** By what they name or count: days of the week, months, hours, and how many there are of something. */
type Named = ReadonlyMap<string, readonly number[]>

/**
 * Whether an answer names other days, times or amounts than the line that it is taken from: "three months" for "zwei Monate".
 * What the user has asked about is no news in it, and some of it may stand in other lines.
 */
export function isAtOdds(answer: string, proof: string, asked: string, others: () => string): boolean {
  const [said, shown, wanted] = [answer, proof, asked].map(namedIn) as [Named, Named, Named]
  let known: Named | undefined
  return [...said].some(([what, values]) => {
    const range = shown.get(what)
    if (!range) return false
    const told = values.filter((value) => !wanted.get(what)?.includes(value))
    const outside = told.filter((value) => value < Math.min(...range) || value > Math.max(...range))
    if (outside.length < told.length && outside.length > 0) known ??= namedIn(others())
    return outside.length === told.length
      ? told.length > 0
      : outside.some((value) => !known!.get(what)?.includes(value))
  })
}

function namedIn(text: string): Named {
  const reader = new Reader(text)
  for (const place of reader.pieces.keys()) for (const read of [readDay, readHour, readAmount]) read(reader, place)
  return reader.named
}

class Reader {
  readonly pieces: ReturnType<typeof piecesOf>
  readonly named = new Map<string, number[]>()
  /** The latest amount, which may go on: "two weeks and three days". */
  last = { what: '', end: -1 }

  constructor(text: string) {
    this.pieces = piecesOf(inPlainDigits(text))
  }

  add(what: string, value: number): void {
    this.named.set(what, [...(this.named.get(what) ?? []), value])
  }

  /** What the word at that place says about a time, if it says any of this. */
  at(place: number, ...senses: Sense[]): number | undefined {
    return this.pieces[place]?.words.find(({ sense }) => senses.includes(sense))?.value
  }
}

/** "Mon", "sun" and "may" are days and months only beside a number. */
const isShort = /^[a-z]{1,3}$/

function readDay(reader: Reader, place: number): void {
  const { form, date } = reader.pieces[place]!
  const before =
    reader.at(place - 1, 'number') ??
    (reader.at(place - 1, 'on') === undefined ? undefined : reader.at(place - 2, 'number'))
  const after = reader.at(place + 1, 'number')
  const weekday = reader.at(place, 'weekday', 'eachWeekday')
  // "3月5日"
  const isChinese = form === '月'
  const month = date?.mo ?? (isChinese ? before : reader.at(place, 'month'))
  const day = date?.d ?? (isChinese ? after : (before ?? after))
  if (isShort.test(form) && day === undefined) return
  if (weekday) reader.add('weekday', weekday)
  if (month) reader.add('month', month)
  if (month && day && day <= 31) reader.add(`day of month ${month}`, day)
}

/** By the clock on the wall: pages count to 24, and people to 12. */
function readHour(reader: Reader, place: number): void {
  const { clock } = reader.pieces[place]!
  const isHour =
    reader.at(place, 'at', 'part') !== undefined ||
    (reader.at(place, 'number') !== undefined && reader.at(place + 1, 'oclock') !== undefined)
  const hour = clock ?? (isHour ? timeFrom(reader.pieces, place)?.said.clock : undefined)
  if (hour) reader.add('clock', (hour.h * 60 + hour.mi) % 720)
}

const isNoun = /^[\p{Ll}\p{M}]{4,}$/u
const day = 1440

function readAmount(reader: Reader, place: number): void {
  const { pieces, last } = reader
  const isCounting = reader.at(place + 1, 'unit', 'months') !== undefined
  // Bills that are "due" have nothing to do with the Italian two.
  const value = reader.at(place, 'number') ?? (isCounting ? numberWords.get(pieces[place]!.form) : undefined)
  if (value === undefined || pieces[place + 1]?.form === '月') return
  // Of "two to three weeks" both are weeks.
  const isRange = !isCounting && reader.at(place + 2, 'number') !== undefined
  const end = isRange ? place + 3 : place + 1
  const [minutes, months] = [reader.at(end, 'unit'), reader.at(end, 'months')]
  const { form = '', words = [] } = pieces[end] ?? {}
  if (minutes || months) {
    const what = months ? 'months' : minutes! < day ? 'minutes' : 'days'
    const half = minutes === 60 ? (reader.at(end + 1, 'afterHour') ?? 0) : 0
    const amount = value * (minutes ?? months!) + half
    const isMore = last.end === place || (last.end === place - 1 && reader.at(place - 1, 'and') !== undefined)
    if (isMore && last.what === what) reader.named.get(what)!.push(reader.named.get(what)!.pop()! + amount)
    else reader.add(what, amount)
    reader.last = { what, end: end + 1 }
    // Sums may have been worked out.
  } else if (words.length === 0 && isNoun.test(form) && value !== 1 && (value < 10 || !namesUnit(form)))
    reader.add(folded(form).slice(0, 5), value)
}
