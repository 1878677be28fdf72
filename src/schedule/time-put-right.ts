import { userZone } from '#core/zone'
import { isHour, timeIn, timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { clockText } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { is, type Piece, said } from '#wishes/said'
import { isToldAsOrder, partsIn } from '#wishes/told'

/**
 * "Remind me Wednesday at 8 to call the school, no wait Thursday" and "at 4, sorry 5, to fetch the kids" as they were meant, with all
 * else in its place. Null where no time was taken back: "…, no rush".
 */
export function withDayOrHourMended(message: string): string | null {
  const { text, pieces } = said(message)
  const slip = pieces.findIndex((piece, at) => isSlip(piece) && is(pieces[at - 1], 'end', 'time'))
  const first = slip > 0 ? timesIn(text.slice(0, pieces[slip]!.start)).at(-1) : undefined
  const next = pieces.findIndex((piece, at) => at > slip && !is(piece, 'no', 'mend', 'move', 'end'))
  const wanted = pieces[next]
  const isAtEnd = !pieces[next + 1] || is(pieces[next + 1], 'end')
  // "At 4 no 5 to fetch the kids"
  const isBeside = is(pieces[slip - 1], 'time')
  if (!first || !wanted || !is(wanted, 'time', 'amount') || !(isAtEnd || isBeside)) return null
  // "Every day at 8, no weekends" leaves those out.
  const isExcept = first.said.every !== undefined && next === slip + 1 && is(pieces[slip], 'no')
  if (isExcept) return null
  const time = inPlaceOf(text.slice(first.start, first.end), wanted.text)
  const between = text.slice(first.end, pieces[slip]!.start).replace(/(?<![\s,;.–-])[\s,;.–-]+$/, '')
  const rest = text.slice(wanted.end).replace(/^[\s,;]+/, ' ')
  return time && `${text.slice(0, first.start)}${time}${between}${rest}`
}

/** "Stop at six" ends something, and "change Monday" may mean anything. */
const isSlip = (piece: Piece | undefined): boolean => is(piece, 'no', 'mend') && !is(piece, 'stop', 'repair')

/** "Thursday" in the place of "Wednesday at 8" keeps the hour, and "10" in that of "tomorrow at 9" the day. */
function inPlaceOf(former: string, wanted: string): string | null {
  const words = former.split(' ')
  const halves = words
    .slice(1)
    .map((_, at) => [words.slice(0, at + 1).join(' '), words.slice(at + 1).join(' ')] as const)
  const isAnHour = (part: string) => {
    const time = wholeTime(part)
    return time !== null && isHour(time)
  }
  const split = halves.find((parts) => parts.every((part) => wholeTime(part)) && parts.some(isAnHour))
  const hour = split?.find(isAnHour) ?? former
  // "At 4, sorry 5"
  const now = /^\d/.test(wanted) ? `${/^\D*/.exec(hour)![0]}${wanted}` : wanted
  const time = wholeTime(now)
  if (!time) return null
  return split ? split.map((part) => (isAnHour(part) === isHour(time) ? now : part)).join(' ') : now
}

/** "Not Saturday, Sunday", "the 13th, not the 12th", "7 pm I meant": the time that is left of those, where nothing else is said. */
export function timeInstead(clause: string): string | null {
  const { text, pieces } = said(clause)
  const isRefused = (at: number) => is(pieces[at - 1], 'not', 'no')
  const isPlain = pieces.every((piece) => isSlip(piece) || is(piece, 'not', 'time', 'end', 'please'))
  const [time, ...others] = pieces.filter((piece, at) => is(piece, 'time') && !isRefused(at))
  const isMended = pieces.some((piece, at) => is(piece, 'mend') || (is(piece, 'time') && isRefused(at)))
  if (!isPlain || !isMended || !time || others.length > 0 || /[?？]\s*$/.test(text)) return null
  // "Every month I mean" leaves open on which day.
  const wanted = wholeTime(time.text)
  return wanted && ruleArgumentsOf(wanted, Date.now(), userZone()) ? time.text : null
}

/**
 * "Physio's off, they gave me Monday at 11" tells the day and the hour of what a weak model would delete. Null where it is the time at which it
 * comes anyway.
 */
export function newTimeTold(clause: string, comesAt: number | null = null): string | null {
  const time = timeIn(clause)
  const { clock, every, weekdays, date, plusDays } = time?.said ?? {}
  if (!time || !clock || every || !(weekdays || date || plusDays !== undefined) || isToldAsOrder(clause)) return null
  if (isOfOtherThing(clause, time.start)) return null
  const { at } = ruleArgumentsOf(time, Date.now(), userZone()) ?? {}
  return at && at !== clockText(comesAt ?? 0, userZone()) ? clause.slice(time.start, time.end) : null
}

/** "They gave me Monday" and "the new one is Monday" name nothing, and "I've got an interview on Monday" does. */
function isOfOtherThing(clause: string, at: number): boolean {
  const part = partsIn(said(clause).pieces).find((one) => one.at(-1)!.end > at) ?? []
  return part.some((piece, place) => piece.marks.size === 0 && !is(part[place - 1], 'person'))
}
