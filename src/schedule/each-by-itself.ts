import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { numberWords } from '#rules/records/amounts'
import { twoDigits } from '#rules/time/calendar'
import { hourOf, type SpokenTime } from '#rules/time/said-time'
import { othersIn } from '#wishes/kin'
import { withMendedTime } from '#wishes/mended-time'
import { is, type Piece, said, saidWithin, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "Remind me at 3 to call Lea and at 4 to send the form" orders two things with one word, and so does "dentist Tuesday at 9, haircut Wednesday at
 * 4, remind me of both". Each comes with that word of its own. Null where only one thing is told, or nobody could say where the next begins.
 */
export function eachByItself(message: string): string[] | null {
  const meant = withHoursAhead(withMendedTime(message))
  if (meant !== message) return eachByItself(meant) ?? [meant]
  const uncounted = withoutCount(message)
  if (uncounted) return timesIn(uncounted).some(({ said: { clock } }) => clock) ? [uncounted] : null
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

/** "8am: gym, 12: lunch" has two hours, and "1 - milk, 2 - eggs" none. */
function withHoursAhead(message: string): string {
  const numbers = Array.from(message.matchAll(ahead), ([, hour]) => Number(hour))
  const isCount = numbers.every((number, at) => number === at + 1)
  if (numbers.length < 2 || isCount || numbers.some((number) => number > 24)) return message
  const told = message.replace(ahead, (_, hour: string, rest: string) => `${hour}${rest || ':00'}`)
  // "Tomorrow: 8 - gym" names one time.
  return told.replace(/:\s+(?=\d{1,2}(?::\d\d|\s?[ap]m)\s)/iu, ' ')
}
const ahead = /(?<![\d.,:/])(\d{1,2})(:\d\d|\s?(?:[ap]m|h|uhr))?(?::|\s[-–])(?=\s\p{L})/giu

/** "Two alarms for tomorrow, 6 and 6.30": the "two" is neither an hour nor a part of the thing. Null where nothing is counted. */
export function withoutCount(message: string): string | null {
  const { text, pieces } = said(message)
  const count = pieces.find((piece, at) => {
    const next = pieces[at + 1]
    // "In ten wake me" has a time.
    const bells = is(next, 'alarm') && is(next, 'bell') ? next!.text : ''
    const isFigure = /^[2-9]$/.test(piece.text)
    // "A 5 timer" and "6 alarm" have a time.
    return (numberWords.get(piece.text.toLowerCase()) ?? 0) > 1 ? bells !== '' : isFigure && isSeveral.test(bells)
  })
  return count ? `${text.slice(0, count.start)}${text.slice(count.end).trimStart()}` : null
}
const isSeveral = /s$|^wecker$|^sveglie$/i

/** "Tomorrow and Friday 8:00", as a model writes it, are two days, and not the last of them alone. */
export function onEachDay(found: Found): readonly Found[] {
  const { time = '' } = found
  // "Friday, 5 March" is one day.
  const isDated = timesIn(time).some((one) => one.said.date)
  const borders = said(time).pieces.filter((piece) => is(piece, 'and') || (!isDated && isBorder(piece)))
  const parts = [0, ...borders.map(({ end }) => end)].map((start, at) => time.slice(start, borders[at]?.start).trim())
  const days = parts.map((part) => wholeTime(part)?.said)
  const isDay = (one: SpokenTime['said'] | undefined) =>
    Boolean(one && (one.weekdays || (!one.every && (one.date || one.plusDays !== undefined))))
  if (parts.length < 2 || !days.every(isDay)) return [found]
  // "Monday, Tuesday, Thursday 8:00" is one time, too.
  const isRow = days.every((day, at) => day!.weekdays && (at === days.length - 1 || !day!.clock))
  if (isRow) return [{ ...found, time: parts.join(' and ') }]
  const hours = days.map((day) => hourOf(day!))
  const last = hours.findLast(Boolean)
  // "Every Monday 8:00 and Thursday 9:00", while "and tomorrow 9:00" is once.
  const isSeries = days.some((day) => day!.every)
  return parts.map((part, at) => {
    const { every, weekdays } = days[at]!
    const time = hours[at] || !last ? part : `${part} ${last.h}:${twoDigits(last.mi)}`
    return { ...found, time: isSeries && weekdays && !every ? `every ${time}` : time }
  })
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
    return (
      between.findLast(({ end }) => isBlank(end, next.start) || isAgain(things.slice(end, next.start))) ??
      between.find((one) => isBlank(end, one.start))
    )
  })
  if (borders.length === 0 || borders.includes(undefined)) return null
  const starts = [0, ...borders.map((border) => border!.end)]
  const parts = starts.map((start, at) =>
    things.slice(start, borders[at]?.start).replace(/^[\s,;]+|(?<![\s,;])[\s,;]+$/g, ''),
  )
  const each: string[] = []
  for (const part of parts) each.push(asBefore(part, each.at(-1)) ?? part)
  const told = each.map((part, at) => (part === parts[at] ? saidWithin(part, things) : said(part).pieces))
  return told.every(isThing) && !told.some((one, at) => at > 0 && each[at] === parts[at] && isNameAlone(one))
    ? each
    : null
}

/** "And again at 7" is the thing that was named before, at that hour. */
function asBefore(part: string, before = ''): string | null {
  const [time, ...others] = timesIn(part)
  const [former] = timesIn(before)
  if (!time?.said.clock || others.length > 0 || !former || !isAgain(part)) return null
  const thing = `${before.slice(0, former.start)} ${before.slice(former.end)}`.replace(/\s+/g, ' ').trim()
  return `${thing} ${part.slice(time.start, time.end)}`
}

const isAgain = (text: string): boolean =>
  says(text, 'again', 'too') &&
  said(text).pieces.every((piece) => is(piece, 'again', 'too', 'time', 'and', 'little', 'end'))

/** "… to call Tom at 5 and Ann at 6": what is to be done with her was said before. */
const isNameAlone = (part: readonly Piece[]): boolean => {
  const [name, ...others] = part.filter((piece) => !is(piece, 'time', 'when', 'little', 'end'))
  return name !== undefined && others.length === 0 && othersIn(`with ${name.text}`).length > 0
}

const isBorder = (piece: Piece) => is(piece, 'and') || /^[,;，、]$/.test(piece.text)
const isSpan = (piece: Piece) => is(piece, 'amount') && wholeTime(`in ${piece.text}`)?.said.fromNow !== undefined

/** "At 8", of "at 8 and at 9 to call Ann", is none, and "he's free at 9" is told. */
const isThing = (part: readonly Piece[]): boolean =>
  part.some((piece) => !is(piece, 'time', 'when', 'little', 'please', 'end', 'amount', 'and', 'again', 'too')) &&
  !part.some((piece) => is(piece, 'tells', 'asks', 'not', 'remind') && !is(piece, 'article'))
