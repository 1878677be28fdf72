import { listed } from '#rules/phrases'
import { cut, oneLine, safely, textOf } from '#rules/text'
import { addDays, type Day, dayText, hourText, partsIn, type WallTime, weekdayOf } from '#rules/time/calendar'

/** English names and their short forms, each with its number. */
const numbered = (names: string): ReadonlyMap<string, number> =>
  new Map(listed(names).flatMap((forms, index) => forms.split(' ').map((form) => [form, index + 1] as const)))

export const MONTH_WORDS: ReadonlyMap<string, number> = numbered(
  'january jan, february feb, march mar, april apr, may, june jun, july jul, august aug, september sep sept, october oct, november nov, december dec',
)
/** Monday is 1. */
export const WEEKDAY_WORDS: ReadonlyMap<string, number> = numbered(
  'monday mon, tuesday tue tues, wednesday wed, thursday thu thur thurs, friday fri, saturday sat, sunday sun',
)

// Words are whole words in any script: the Turkish "satış" holds no "sat".
const letter = String.raw`[\p{L}\p{M}\p{N}_]`
const begin = `(?<!${letter})`
const end = `(?!${letter})`
const find = (pattern: string) => new RegExp(pattern, 'u')

const month = `(?<month>${[...MONTH_WORDS.keys()].join('|')})`
const weekday = `(?<weekday>${[...WEEKDAY_WORDS.keys()].join('|')})`
const days = {
  tomorrow: find(`${begin}tomorrow${end}`),
  tonight: find(`${begin}tonight${end}`),
  today: find(`${begin}(?:today|tonight)${end}`),
  nextWeekday: find(String.raw`${begin}next\s+${weekday}${end}`),
  dayAndMonth: find(String.raw`${begin}(?<day>\d{1,2})(?:st|nd|rd|th)?\s+${month}${end}`),
  weekday: find(begin + weekday + end),
}

const at = String.raw`${begin}at\s+`
const hour = String.raw`(?<hour>\d{1,2})`
const minute = String.raw`:(?<minute>\d{2})`
const half = String.raw`\s*(?<half>am|pm)`
/** The first form that occurs anywhere gives the time, also when another one stands before it. */
const times = [
  `${at}${hour}${minute}(?:${half})?`,
  `${hour}${minute}(?:${half})?`,
  at + hour + half,
  hour + half,
  at + hour + end,
].map(find)

type Time = Pick<WallTime, 'h' | 'mi'>

const USUAL_TIME: Time = { h: 9, mi: 0 }

/** "tomorrow at 8am" as "2026-06-11 08:00", or null when no day is named in a form that is known here. */
export function parseDateExpression(phrase: unknown, now: number, zone: string): string | null {
  const text = plain(phrase)
  const time = timeIn(text)
  const day = dayIn(text, partsIn(now, zone), time)
  return day && `${dayText(day)} ${hourText(time)}`
}

const plain = (phrase: unknown) => textOf(phrase).trim().toLowerCase()

function firstOf(patterns: readonly RegExp[], text: string): RegExpExecArray | null {
  for (const pattern of patterns) {
    const found = pattern.exec(text)
    if (found) return found
  }
  return null
}

function timeIn(text: string): Time {
  const { hour, minute, half } = firstOf(times, text)?.groups ?? {}
  if (!hour) return USUAL_TIME
  let h = Number(hour)
  if (half === 'pm' && h < 12) h += 12
  if (half === 'am' && h === 12) h = 0
  const mi = Number(minute ?? 0)
  return h <= 23 && mi <= 59 ? { h, mi } : USUAL_TIME
}

function dayIn(text: string, now: WallTime, time: Time): Day | null {
  if (days.tomorrow.test(text)) return addDays(now, 1)
  if (days.today.test(text)) return addDays(now, hourText(time) > hourText(now) ? 0 : 1)
  const next = days.nextWeekday.exec(text)
  const pair = next ? null : days.dayAndMonth.exec(text)
  if (pair) {
    const { day, month } = pair.groups!
    // Counted on from the first of the month, so that 31 June is 1 July.
    const inYear = (y: number) => addDays({ y, mo: MONTH_WORDS.get(month!)!, d: 0 }, Number(day))
    const thisYear = inYear(now.y)
    return dayText(thisYear) < dayText(now) ? inYear(now.y + 1) : thisYear
  }
  const named = (next ?? days.weekday.exec(text))?.groups?.weekday
  return named ? addDays(now, ((WEEKDAY_WORDS.get(named)! - weekdayOf(now) + 6) % 7) + 1) : null
}

const dottedTime = /(?<![\d.])([01]?\d|2[0-3])\.([0-5]\d)(?!\.?\d)/g
const namedTime = find(at + hour)
const nightHours = [
  ...times,
  find(String.raw`${begin}tonight\s+${hour}${end}`),
  // "Chapter 4 tonight" names no hour.
  find(
    String.raw`(?:^|[,;:]\s?|${begin}(?:about|after|around|before|by|from|till|until)\s)${hour}(?=\s+tonight${end})`,
  ),
]
const dottedHalf = /(\d\s?[ap])\.\s?m(?:\.|(?![\p{L}\p{M}]))/gu

/**
 * What people mean by a time, in the words that `parseDateExpression` reads: "7.30 p.m." is 7:30 pm, and "tonight at 9" is
 * not nine in the morning.
 */
export function clarifyTime(phrase: unknown): string {
  const said = plain(phrase).replace(dottedHalf, '$1m')
  // Where a time is named with "at", any other such number is a price or a date.
  const named = namedTime.exec(said)?.index ?? 0
  const text = said.slice(0, named) + said.slice(named).replace(dottedTime, '$1:$2')
  if (!days.tonight.test(text)) return text
  const found = firstOf(nightHours, text)
  if (!found) return `${text} at 8pm`
  const { hour, half } = found.groups!
  if (half || Number(hour) < 1 || Number(hour) > 12) return text
  const after = found.index + found[0].length
  return `${text.slice(0, after)}${Number(hour) === 12 ? 'am' : 'pm'}${text.slice(after)}`
}

const REMINDER_LENGTH = 500

export interface ReminderText {
  text: string
  truncated: boolean
}

/** One line without control characters, as a reminder will say it. */
export function sanitiseReminderText(text: unknown): ReminderText {
  return safely(
    () => {
      const line = oneLine(textOf(text).replace(/[\0-\x08\x0B\x0C\x0E-\x1F\x7F]/g, ''))
      const truncated = line.length > REMINDER_LENGTH
      // Whose words it has stands at its end, and is needed most of all.
      const [place = ''] = (truncated && / \([^()]{1,100}\)$/.exec(line.slice(-103))) || []
      return { text: `${cut(line, REMINDER_LENGTH - place.length).trimEnd()}${place}`, truncated }
    },
    { text: '', truncated: false },
  )
}
