import { userZone } from '#core/zone'
import { withoutMeasures } from '#rules/records/amounts'
import { begunLarge, safely, textOf } from '#rules/text'
import { addDays, type Day, daysInMonth, dayText, isRealDay, partsIn, weekdayOf } from '#rules/time/calendar'
import { withoutCounts } from '#rules/time/periods'
import { MONTH_WORDS, WEEKDAY_WORDS } from '#rules/time/times-of-models'

export interface DuePhrase {
  /** "2026-06-30", or nothing. */
  date: string
  /** A month names no day: its last one is proposed, and only the user's yes sets it. */
  ambiguous: { candidate: string; label: string; month: string } | null
}

/** The first form of each name; "sat" and "mar" are words of their own in a title. */
const fullNames = (words: ReadonlyMap<string, number>) =>
  [...words].filter(([, number], index, all) => all[index - 1]?.[1] !== number).map(([name]) => name)

const months = fullNames(MONTH_WORDS)
const month = `(?<month>${months.join('|')})`
const day = String.raw`(?<day>\d{1,2})(?:st|nd|rd|th)?`
const year = String.raw`(?: (?<year>\d{4}))?`
const weekday = fullNames(WEEKDAY_WORDS).join('|')
const find = (pattern: string) => new RegExp(` ${pattern}(?= )`)

type Groups = Record<string, string | undefined>

/** The date is a day, a month that names none, or false for a phrase that means no day at all. */
type Found = Day | { month: Day; name: string } | false | null

/** Read in this order, in lower case and with single spaces. */
const phrases: { pattern: RegExp; read(groups: Groups, today: Day): Found }[] = [
  { pattern: find(`${day} (?:of )?${month}${year}`), read: dayOfMonth },
  { pattern: find(`${month} (?:the )?${day}${year}`), read: dayOfMonth },
  { pattern: find(`end of ${month}`), read: ({ month }, today) => comingEnd(MONTH_WORDS.get(month!)!, today) },
  {
    pattern: find(`before ${month}${year}`),
    read: ({ month, year }, today) => endBefore(MONTH_WORDS.get(month!)!, today, Number(year)),
  },
  { pattern: find('end of next month'), read: (_, today) => endOfNextMonth(today) },
  { pattern: find('today'), read: (_, today) => today },
  { pattern: find('tomorrow'), read: (_, today) => addDays(today, 1) },
  // “Friday week” is a week after the coming Friday.
  {
    pattern: find(`(?<weekday>${weekday}) week`),
    read: (groups, today) => addDays(comingWeekday(groups, today), 7),
  },
  { pattern: find(`(?<next>next )?(?<weekday>${weekday})`), read: comingWeekday },
  { pattern: find('next week'), read: (_, today) => addDays(today, 8 - weekdayOf(today)) },
  {
    // Alone, these two are verbs more often than months.
    pattern: find(`(?<month>${months.filter((name) => name !== 'march' && name !== 'may').join('|')})`),
    read({ month }, today) {
      const mo = MONTH_WORDS.get(month!)!
      return { month: endOf(today.y + (mo < today.mo ? 1 : 0), mo), name: begunLarge(month!) }
    },
  },
  { pattern: find('next month'), read: (_, today) => ({ month: endOfNextMonth(today), name: 'next month' }) },
]

/** Reads a due date out of the title of a goal or task, as in "Learn Spanish by 30 June". */
export function parseDuePhrase191(title: string, now: number = Date.now(), zone: string = userZone()): DuePhrase {
  const text = textOf(title)
  const written = writtenDate(text)
  if (written) return { date: dayText(written), ambiguous: null }
  const { y, mo, d } = partsIn(now, zone)
  const words = ` ${withoutMeasures(withoutCounts(text))
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')} `.replace(/ +/g, ' ')
  for (const { pattern, read } of phrases) {
    const match = pattern.exec(words)
    const found = match && read(match.groups ?? {}, { y, mo, d })
    if (found === false) break
    if (!found) continue
    if (!('month' in found)) return { date: dayText(found), ambiguous: null }
    return {
      date: '',
      ambiguous: { candidate: dayText(found.month), label: spokenDay(found.month), month: found.name },
    }
  }
  return { date: '', ambiguous: null }
}

/** "2026-06-30", else "30/6/2026": the day comes first. */
function writtenDate(text: string): Day | undefined {
  const forms = [
    /(?<y>\d{4})-(?<mo>\d{2})-(?<d>\d{2})/,
    /(?<![\d/])(?<d>\d{1,2})\/(?<mo>\d{1,2})\/(?<y>\d{4})(?![\d/])/,
  ]
  return forms
    .map((form) => form.exec(text)?.groups)
    .map((parts) => ({ y: Number(parts?.y), mo: Number(parts?.mo), d: Number(parts?.d) }))
    .find(isRealDay)
}

/** Without a year it is the next one that has the day: 29 February may be years away, and 31 February never comes. */
function dayOfMonth({ day, month, year }: Groups, today: Day): Found {
  const inYear = (y: number) => ({ y, mo: MONTH_WORDS.get(month!)!, d: Number(day) })
  const days = year ? [inYear(Number(year))] : [0, 1, 2, 3, 4].map((more) => inYear(today.y + more))
  return days.find((day) => isRealDay(day) && (year || dayText(day) >= dayText(today))) ?? false
}

function comingEnd(mo: number, today: Day): Day {
  const end = endOf(today.y, mo)
  return dayText(end) < dayText(today) ? endOf(today.y + 1, mo) : end
}

/** "Before October" ends with September. Said in October, it may as well mean this one. */
export function endBefore(mo: number, today: Day, year?: number): Day | null {
  if (mo === today.mo && !year) return null
  return addDays({ y: year || today.y + (mo < today.mo ? 1 : 0), mo, d: 1 }, -1)
}

function endOfNextMonth({ y, mo }: Day): Day {
  return mo === 12 ? endOf(y + 1, 1) : endOf(y, mo + 1)
}

function comingWeekday({ next, weekday }: Groups, today: Day): Day {
  const ahead = (WEEKDAY_WORDS.get(weekday!)! - weekdayOf(today) + 7) % 7
  return addDays(today, next && ahead === 0 ? 7 : ahead)
}

const endOf = (y: number, mo: number): Day => ({ y, mo, d: daysInMonth(y, mo) })

export function spokenDay({ y, mo, d }: Day): string {
  const options = { day: 'numeric', month: 'long', year: 'numeric', timeZone: 'UTC' } as const
  return safely(
    () => new Intl.DateTimeFormat('en-GB', options).format(Date.UTC(y, mo - 1, d)),
    `${d} ${begunLarge(months[mo - 1]!)} ${y}`,
  )
}
