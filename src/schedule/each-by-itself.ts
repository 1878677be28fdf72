import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { twoDigits } from '#rules/time/calendar'
import { hourOf, type SpokenTime } from '#rules/time/spoken-time'
import { withDayOrHourMended } from '#schedule/time-put-right'
import { othersIn } from '#wishes/kin'
import { is, type Piece, said, saidWithin } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "Remind me at 3 to call Lea and at 4 to send the form" orders two things with one word, and so does "dentist Tuesday at 9, haircut Wednesday at
 * 4, remind me of both". Each comes with that word of its own. Null where only one thing is told, or nobody could say where the next begins.
 */
export function eachByItself(message: string): string[] | null {
  const meant = withDayOrHourMended(message)
  if (meant) return eachByItself(meant) ?? [meant]
  const { text, pieces } = said(message)
  const wish = pieces.findIndex((piece) => is(piece, 'remind', 'alarm'))
  const order = pieces[wish]
  if (!order) return null
  const behind = pieces.slice(wish + 1)
  const isLast = behind.every((piece) => is(piece, 'little', 'it', 'all', 'several', 'please', 'end', 'remind'))
  const things = (isLast ? text.slice(0, order.start) : text.slice(order.end)).trim()
  // "Could you remind me …" orders each of them, and "did you remind me …" none.
  const wanted = isLast ? order.text : text.slice(0, order.end)
  return (apart(things) ?? atTwoTimes(things))?.map((part) => `${wanted} ${part}`.trim()) ?? null
}

/** "Tomorrow and Friday 8:00", as a model writes it, are two days, and not the last of them alone. */
export function onEachDay(found: Found): readonly Found[] {
  const { time = '' } = found
  // "Friday, 5 March" is one day.
  const isDated = timesIn(time).some((one) => one.said.date)
  const borders = said(time).pieces.filter((piece) => is(piece, 'and') || (!isDated && isBorder(piece)))
  const parts = [0, ...borders.map(({ end }) => end)].map((start, at) => time.slice(start, borders[at]?.start).trim())
  const days = parts.map((part) => wholeTime(part)?.said)
  const isDay = (one: SpokenTime['said'] | undefined) =>
    Boolean(one && !one.every && (one.date || one.weekdays || one.plusDays !== undefined))
  if (parts.length < 2 || !days.every(isDay)) return [found]
  const hours = days.map((day) => hourOf(day!))
  const last = hours.findLast(Boolean)
  return parts.map((part, at) => ({
    ...found,
    time: hours[at] || !last ? part : `${part} ${last.h}:${twoDigits(last.mi)}`,
  }))
}

/** "To feed the fish at 7 on weekdays and 10 on weekends": the same thing, on other days at another hour. */
function atTwoTimes(things: string): string[] | null {
  const [link, ...others] = said(things).pieces.filter((piece) => is(piece, 'and'))
  if (!link || others.length > 0) return null
  const [before, behind] = [things.slice(0, link.start).trim().split(' '), things.slice(link.end).trim().split(' ')]
  const start = before.findIndex((_, at) => before.length - at <= mostWords && isOnDays(before.slice(at).join(' ')))
  const end = behind.findLastIndex((_, at) => at < mostWords && isOnDays(behind.slice(0, at + 1).join(' '))) + 1
  if (start < 0 || end === 0 || (start > 0 && end < behind.length)) return null
  const [first, next] = [before.slice(start).join(' '), behind.slice(0, end).join(' ')]
  const led = /^\d/.test(next) ? `${/^\D*/.exec(first)![0]}${next}` : next
  const thing = [...before.slice(0, start), ...behind.slice(end)].join(' ')
  return [first, led].map((time) => (start > 0 ? `${thing} ${time}` : `${time} ${thing}`))
}

/** Of a time. In a pasted letter, to look from each word to its end would hold up the page. */
const mostWords = 20

const isOnDays = (text: string): boolean => {
  const { clock, every, weekdays } = wholeTime(text)?.said ?? {}
  return clock !== undefined && Boolean(every || weekdays)
}

/** A thing with its own time begins right before that time, or ends right behind it. */
function apart(things: string): string[] | null {
  const { pieces } = said(things)
  const times = timesIn(things)
  // "A timer 5 min for tea and 12 min for pasta"
  const named = times.length > 0 ? times : pieces.filter(isSpan)
  const isBlank = (from: number, to: number) => from <= to && !/[\p{L}\p{N}]/u.test(things.slice(from, to))
  const borders = named.slice(1).map((next, at) => {
    const { end } = named[at]!
    const between = pieces.filter((piece) => piece.start >= end && piece.end <= next.start && isBorder(piece))
    return between.findLast((piece) => isBlank(piece.end, next.start)) ?? between.find((one) => isBlank(end, one.start))
  })
  if (borders.length === 0 || borders.includes(undefined)) return null
  const starts = [0, ...borders.map((border) => border!.end)]
  const parts = starts.map((start, at) =>
    things.slice(start, borders[at]?.start).replace(/^[\s,;]+|(?<![\s,;])[\s,;]+$/g, ''),
  )
  const told = parts.map((part) => saidWithin(part, things))
  return told.every(isThing) && !told.slice(1).some(isNameAlone) ? parts : null
}

/** "… to call Tom at 5 and Ann at 6": what is to be done with her was said before. */
const isNameAlone = (part: readonly Piece[]): boolean => {
  const [name, ...others] = part.filter((piece) => !is(piece, 'time', 'when', 'little', 'end'))
  return name !== undefined && others.length === 0 && othersIn(`with ${name.text}`).length > 0
}

const isBorder = (piece: Piece) => is(piece, 'and') || /^[,;，、]$/.test(piece.text)
const isSpan = (piece: Piece) => is(piece, 'amount') && wholeTime(`in ${piece.text}`)?.said.fromNow !== undefined

/** "At 8", of "at 8 and at 9 to call Ann", is none, and "he's free at 9" is told. */
const isThing = (part: readonly Piece[]): boolean =>
  part.some((piece) => !is(piece, 'time', 'when', 'little', 'please', 'end', 'amount')) &&
  !part.some((piece) => is(piece, 'tells', 'asks', 'not', 'remind') && !is(piece, 'article'))
