import { folded } from '#rules/asks/order-words'
import { numberWords } from '#rules/records/amounts'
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

/** "Mon", "sun" and "may" are days and months only beside a number. */
const isShort = /^[a-z]{1,3}$/
const isNoun = /^[\p{Ll}\p{M}]{4,}$/u

function namedIn(text: string): Named {
  const pieces = piecesOf(inPlainDigits(text))
  const named = new Map<string, number[]>()
  const add = (what: string, value: number) => void named.set(what, [...(named.get(what) ?? []), value])
  const meaning = (place: number, ...senses: Sense[]) =>
    pieces[place]?.words.find(({ sense }) => senses.includes(sense))?.value
  const numberAt = (place: number) => meaning(place, 'number')

  /** Of "two weeks and three days", and of "two to three weeks", which are both. */
  let last: { what: string; end: number } | undefined
  const count = (value: number, place: number): void => {
    const [minutes, months] = [meaning(place, 'unit'), meaning(place, 'months')]
    const what = minutes ? 'minutes' : months ? 'months' : ''
    const { form = '', words = [] } = pieces[place] ?? {}
    if (what) {
      const amount = value * (minutes ?? months!)
      const between = last?.what === what ? place - 1 - last.end : -1
      if (between === 0 || (between === 1 && meaning(place - 2, 'and') !== undefined))
        named.get(what)!.push(named.get(what)!.pop()! + amount)
      else add(what, amount)
      last = { what, end: place + 1 }
    } else if (words.length === 0 && isNoun.test(form) && value !== 1 && value < 10)
      add(folded(form).slice(0, 5), value)
  }

  for (const [place, { form, words, clock, date }] of pieces.entries()) {
    // Bills that are "due" have nothing to do with the Italian two.
    const isCounting = meaning(place + 1, 'unit', 'months') !== undefined
    const number = numberAt(place) ?? (isCounting ? numberWords.get(form) : undefined)
    const day = numberAt(place - 1) ?? (meaning(place - 1, 'on') === undefined ? undefined : numberAt(place - 2))
    const beside = day ?? numberAt(place + 1)
    const isSure = !isShort.test(form) || beside !== undefined
    const weekday = meaning(place, 'weekday', 'eachWeekday')
    const isChinese = form === '月' && day !== undefined
    const month = isChinese ? day : meaning(place, 'month')
    if (weekday && isSure) add('weekday', weekday)
    if (month && isSure) {
      add('month', month)
      const inMonth = isChinese ? numberAt(place + 1) : beside
      if (inMonth && inMonth <= 31) add(`day of month ${month}`, inMonth)
    }
    if (date) {
      add('month', date.mo)
      add(`day of month ${date.mo}`, date.d)
    }
    const hour = clock ?? (words.some(({ sense }) => sense === 'at') ? timeFrom(pieces, place)?.said.clock : undefined)
    if (hour) add('clock', (hour.h * 60 + hour.mi) % 720)
    if (number === undefined || pieces[place + 1]?.form === '月') continue
    const isRange = numberAt(place + 2) !== undefined && pieces[place + 1]!.words.every(({ sense }) => sense !== 'unit')
    count(number, isRange ? place + 3 : place + 1)
  }
  return named
}
