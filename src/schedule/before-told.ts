import type { Chat } from '#core/records'
import { timeOfAsking } from '#core/running'
import { userZone } from '#core/zone'
import { beforeWhat, isRelative, timeIn, timesIn, wholeTime, withoutRelative } from '#rules/asks/reminder-asks'
import { textOf } from '#rules/text'
import { clockText, instantIn } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { saysOnly } from '#wishes/answers'
import { is, said } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "Dentist on Thursday at 15:00, remind me 20 minutes before" is one reminder at 14:40 that tells the hour of the dentist. Many a model sets one for
 * each of the two times, or takes that of the dentist.
 */
export function beforeTold(found: Found, clause: string, chat?: Chat): Found {
  const { time = '', what = '' } = found
  const now = timeOfAsking(chat)
  const event = time && what ? eventIn(clause, now) : null
  if (!event) return found
  const written = isRelative(time) ? event.before : momentOf(time, now)
  if (written !== event.at && written !== event.before) return found
  // "The wedding of 11" tells it, too.
  const [hour, minutes] = event.at.slice(11).split(':').map(Number)
  const isTold =
    timesIn(what).some(({ said }) => said.clock) || (minutes === 0 && what.split(/\D+/).includes(`${hour}`))
  return { ...found, time: event.before, what: isTold ? what : `${what}, ${event.at.slice(11)}` }
}

/** When it is, and when it is to be told. "At three and 20 minutes before" wants both. */
function eventIn(clause: string, now: number): { at: string; before: string } | null {
  const { minutes, event = '' } = beforeWhat(clause) ?? {}
  const isOfTold = event === '' || saysOnly(event, 'remind')
  const time = minutes && isOfTold ? timeIn(withoutRelative(clause)) : null
  if (!time?.said.clock || time.said.every || joinsBoth(clause)) return null
  const at = textOf(ruleArgumentsOf(time, now, userZone())?.at)
  const [y, mo, d, h, mi] = at.split(/\D/).map(Number)
  if (mi === undefined) return null
  const before = instantIn({ y: y!, mo: mo!, d: d!, h: h!, mi }, userZone()) - minutes! * 60_000
  return before > now ? { at, before: clockText(before, userZone()) } : null
}

const joinsBoth = (clause: string): boolean => {
  const { pieces } = said(withoutRelative(clause))
  const last = pieces.findLast((piece) => !is(piece, 'end'))
  return is(last, 'and', 'too')
}

function momentOf(time: string, now: number): string {
  const spoken = wholeTime(time)
  return spoken ? textOf(ruleArgumentsOf(spoken, now, userZone())?.at).slice(0, 16) : time
}
