import { userZone } from '#core/zone'
import { timeIn } from '#rules/asks/reminder-asks'
import { withoutMeasures } from '#rules/records/amounts'
import { textOf } from '#rules/text'
import { type Day, daysInMonth, dayText, partsIn } from '#rules/time/calendar'
import { monthNames, withoutCounts } from '#rules/time/periods'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { type DuePhrase, endBefore, parseDuePhrase191, spokenDay } from '#understand/due-dates'
import { saying } from '#wishes/patterns'

/** The day by which something is to be done, in whatever language a message names it: "am Freitag", "bis Ende Juni". */
export function dayAheadIn(message: string, now: number = Date.now(), zone: string = userZone()): DuePhrase {
  const { date } = parseDuePhrase191(message, now, zone)
  const exact = date || spokenIn(message, now, zone)
  return exact ? { date: exact, ambiguous: null } : endIn(withoutMeasures(withoutCounts(message)), partsIn(now, zone))
}

/**
 * Whether a message names this day, beside others: "End of July is a joke, make it end of August". Whoever has understood which of them is
 * meant is right.
 */
export const namesDay = (message: string, day: string): boolean =>
  Array.from(message.matchAll(/(?<![\p{L}\p{N}])[\p{L}\p{N}]/gu)).some(({ index }) => {
    const { date, ambiguous } = dayAheadIn(message.slice(index, index + longestDay))
    return (date || ambiguous?.candidate) === day
  })

/** In letters: "by the end of the second week of September 2027". */
const longestDay = 80

/** "At seven" alone is an hour, and "every Monday" is no single day. */
function spokenIn(message: string, now: number, zone: string): string {
  const time = timeIn(message)
  if (!time) return ''
  const { clock: _, part: __, ...day } = time.said
  return Object.keys(day).length > 0 ? textOf(ruleArgumentsOf(time, now, zone)?.at).slice(0, 10) : ''
}

const ofMonth = saying('endOfMonth')
const ofYear = saying('endOfYear')

let pattern: RegExp | undefined

/** A month with "end of" or "by" before it, or with 底 or 前 behind it. */
function monthPattern(): RegExp {
  const names = [...new Set(monthNames().map(({ text }) => text.trim()))].sort((one, two) => two.length - one.length)
  const isHan = (name: string) => /\p{Script=Han}/u.test(name)
  const latin = names.filter((name) => !isHan(name)).join('|')
  const end = 'end of|ende|fin de|finales de|fines de|fin|fine di|fine|fim de'
  const before = 'before|vor(?: dem)?|antes de|avant|prima di'
  // "A ottobre", and neither "a march" nor "a mars bar"
  const lead = "by|until|till|in|bis|im|para|en|hasta|pour|d'ici|entro|per|ad?(?! ma(?:rch|y|rs)(?!\\p{L}))|até|em"
  return new RegExp(
    `(?<!\\p{L})(?:(?<end>${end})|(?<before>${before})|${lead}) (?<name>${latin})(?: (?<year>\\d{4}))?(?!\\p{L}| ?\\d)|(?<han>${names.filter(isHan).join('|')}|1?\\d月)(?:(?<bottom>[底末])|(?<ahead>之?前|以前))`,
    'iu',
  )
}

function endIn(message: string, today: Day): DuePhrase {
  if (ofYear.test(message)) return { date: dayText({ y: today.y, mo: 12, d: 31 }), ambiguous: null }
  if (ofMonth.test(message)) return { date: dayText(lastOf(today.mo, today)), ambiguous: null }
  pattern ??= monthPattern()
  const { end, before, name, year, han, bottom, ahead } = pattern.exec(message.replaceAll('’', "'"))?.groups ?? {}
  const month = name ?? han
  const mo =
    month &&
    (Number(/^\d+/.exec(month)?.[0]) || monthNames().find(({ text }) => text.trim() === month.toLowerCase())?.mo)
  if (!month || !mo || mo > 12) return { date: '', ambiguous: null }
  const eve = before || ahead ? endBefore(mo, today, Number(year)) : null
  if (eve) return { date: dayText(eve), ambiguous: null }
  const day = lastOf(mo, today, Number(year))
  if (end || bottom) return { date: dayText(day), ambiguous: null }
  return { date: '', ambiguous: { candidate: dayText(day), label: spokenDay(day), month } }
}

/** Without a year it's the month that comes next. */
function lastOf(mo: number, today: Day, year?: number): Day {
  const y = year || today.y + (mo < today.mo ? 1 : 0)
  return { y, mo, d: daysInMonth(y, mo) }
}
