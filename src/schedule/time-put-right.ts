import { userZone } from '#core/zone'
import { timeIn, wholeTime } from '#rules/asks/reminder-asks'
import { clockText } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isSlip } from '#wishes/mended-time'
import { is, said } from '#wishes/said'
import { isToldAsOrder, partsIn } from '#wishes/told'

/** "Not Saturday, Sunday", "the 13th, not the 12th", "7 pm I meant": the time that is left of those, where nothing else is said. */
export function timeInstead(clause: string): string | null {
  const { text, pieces } = said(clause)
  const isRefused = (at: number) => is(pieces[at - 1], 'not', 'no')
  const isPlain = pieces.every((piece) => isSlip(piece) || is(piece, 'not', 'time', 'end', 'please'))
  const [time, ...others] = pieces.filter((piece, at) => is(piece, 'time') && !isRefused(at))
  // "And to change it in a year" is said of the filter.
  const mends = (at: number) => is(pieces[at], 'mend') && pieces[at - 1]?.text.toLowerCase() !== 'to'
  const isMended = pieces.some((piece, at) => mends(at) || (is(piece, 'time') && isRefused(at)))
  if (!isPlain || !isMended || !time || others.length > 0 || /[?？]\s*$/.test(text)) return null
  // "Every month I mean" leaves open on which day.
  const wanted = wholeTime(time.text)
  return wanted && ruleArgumentsOf(wanted, Date.now(), userZone()) ? time.text : null
}

/** "At 8, not 9" */
export function hourRefused(clause: string): SpokenTime['said']['clock'] {
  const { pieces } = said(clause)
  const refused = pieces.find((piece, at) => is(piece, 'time') && is(pieces[at - 1], 'not', 'no'))
  return wholeTime(refused?.text ?? '')?.said.clock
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
