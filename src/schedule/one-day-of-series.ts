import { userZone } from '#core/zone'
import { isHour, timeIn } from '#rules/asks/reminder-asks'
import { hourText, partsIn } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { isOnce, parseDays } from '#rules/time/schedule'
import { comesOn, dayOfList } from '#schedule/day-asked-for'
import { type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { saysOnly } from '#wishes/answers'
import { saying, sayingOf } from '#wishes/patterns'
import { says } from '#wishes/said'
import type { Order } from '#wishes/wish'

/**
 * "Drop the Friday one", of what comes on Tuesdays and Fridays, leaves out that Friday, and "no more Fridays" keeps the Tuesdays. Null where the
 * whole of it is meant.
 */
export function leftOutOf(one: Reminder | undefined, clause: string): Order['reminderOrder'] | null {
  const time = timeIn(clause)
  const { said } = time ?? {}
  if (!one?.nextTs || !time || !said || isOnce(one.rule) !== false || isNoLongerWanted(clause)) return null
  const days = parseDays(one.rule?.days)
  const left = days.filter((day) => !said.weekdays?.includes(day))
  const isSeveral = days.length !== 1 && !one.rule?.monthly_day
  if (said.every) {
    const isPart = said.every === 'week' && left.length > 0 && left.length < days.length
    const when = `every ${left.map((day) => names[day - 1]).join(' and ')} ${hoursOf(one).join(' and ')}`
    return isPart ? { wants: 'change', task: one.localId, when } : null
  }
  // "The 8 o'clock one" names no day.
  const when = isHour(time) || isOfEachDay(time, clause) ? '' : clause.slice(time.start, time.end)
  const day = when ? dayOfList(when) : null
  return isSeveral && day && comesOn(day, one.rule) !== null ? { wants: 'skip', task: one.localId, when } : null
}

/** Of "drops at 9 and 21" both, whichever of them is meant. */
function hoursOf(one: Reminder): string[] {
  const isOfIt = ({ localId, extra, rule, nextTs }: Reminder) =>
    localId === one.localId || Boolean(nextTs && extra?.set && extra.set === one.extra?.set && !isOnce(rule))
  const all = schedulerMirrorRead20().filter(isOfIt)
  return all.map(({ nextTs }) => hourText(partsIn(nextTs!, userZone()))).toSorted()
}

/**
 * "She's back tomorrow, so I don't need it any more" and "I go home tomorrow, stop my pills here" tell why it is over, while "heute nicht mehr" and "tomorrow,
 * stop the pills" are said of that day.
 */
function isNoLongerWanted(clause: string): boolean {
  const parts = clause.split(behindReason)
  const tellsWhy = parts.some((part) => timeIn(part) && !saysOnly(part, 'time', 'when', 'little', 'and', 'end'))
  const over = parts.find((part) => noLonger.test(part) || (tellsWhy && says(part, 'stop') && !behindIt.test(part)))
  return over !== undefined && timeIn(over) === null
}
/** “Stop it after that” goes on until then. */
const behindIt = saying('behindIt')
const noLonger = saying('noLonger')
const behindReason = new RegExp(`[,;.!–—]\\s+|\\s(?=(?:${sayingOf('soOrBut')})\\s)`, 'iu')
const names = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday']

/** "In the evening" is said of all that come then, and "tonight" and "this evening" of one. */
export const isOfEachDay = ({ said }: SpokenTime, clause: string): boolean =>
  said.part !== undefined && Object.keys(said).length === 1 && !ofToday.test(clause)
const ofToday =
  /(?<!\p{L})(?:to(?:night|day)|this|heute?|hoy|est[ae]|ce(?:t|tte)?|aujourd['’]hui|sta(?:sera|mattina|notte)|quest[ao]|oggi|hoje)(?!\p{L})|今/iu

/** The part of the day that an order names: "drop the one in the mornings, nights will do" speaks of the morning first. */
export function partSaid(clause: string): SpokenTime | null {
  const parts = clause.replace(eachPart, '$1').split(/[,;.]\s/)
  return parts.map((part) => timeIn(part)).find((time) => time !== null) ?? null
}
const eachPart = /(?<!\p{L})(morning|afternoon|evening|night|mañana|tarde|noche|matin|soir|manhã|noite)s(?!\p{L})/giu
