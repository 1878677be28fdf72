import { addDays, type Day, daysInMonth, dayText, isRealDay, weekdayOf } from '#rules/time/calendar'
import type { Said } from '#rules/time/said-time'
import { timeFrom } from '#rules/time/spoken-time'
import { piecesOf } from '#rules/time/time-pieces'

interface Stretch {
  from: Day
  to: Day
  /** Where it ends in the text, and where it begins there. */
  end: number
  start: number
}

/** Days that have been, from one to another: "since the 3rd", "from 27 December to 3 January", "2028-01-01 to 2028-01-15". */
export function daysBetween(text: string, today: Day): Stretch | null {
  const said = text.slice(0, longest)
  const slashed = withSlashes(said)
  if (slashed) return slashed
  for (const { 0: lead, 1: date, index: start } of [...said.matchAll(leads), ...said.matchAll(dates)]) {
    const isLead = date === undefined
    const first = start + (isLead ? lead.length : 0)
    const found = stretchAt(said.slice(first), today, isLead && sinceThen.test(lead))
    if (found) return { ...found, start, end: first + found.end }
  }
  return null
}
const longest = 300

/** "12/1/2027 to 12/9/2027" are the first days of December, and not the months from January to September. */
function withSlashes(said: string): Stretch | null {
  const found = bothSlashed.exec(said)
  if (!found) return null
  const [a, b, y, c, d, last] = found.slice(1).map(Number) as [number, number, number, number, number, number]
  const ways = [
    { from: { y, mo: a, d: b }, to: { y: last, mo: c, d } },
    { from: { y, mo: b, d: a }, to: { y: last, mo: d, d: c } },
  ]
  const lengthOf = ({ from, to }: (typeof ways)[number]) => Date.parse(dayText(to)) - Date.parse(dayText(from))
  const [shorter] = ways
    .filter((way) => isRealDay(way.from) && isRealDay(way.to) && lengthOf(way) >= 0)
    .toSorted((one, other) => lengthOf(one) - lengthOf(other))
  return shorter ? { ...shorter, start: found.index, end: found.index + found[0].length } : null
}
const bothSlashed =
  /(?<!\d)(\d{1,2})\/(\d{1,2})\/(\d{4})\s?(?:\p{L}{1,5}|[-–—]|\.\.)\s?(\d{1,2})\/(\d{1,2})\/(\d{4})(?!\d)/u

/** What is left says what it is about. */
export function withoutDaysBetween(text: string): string {
  const found = daysBetween(text, lastOfAll)
  return found ? `${text.slice(0, found.start)} ${text.slice(found.end)}` : text
}
/** By then all days have been. */
const lastOfAll = { y: 2999, mo: 12, d: 31 }

/** "Since Monday, and I paid on Friday" goes on until today. */
function stretchAt(said: string, today: Day, isSince: boolean): Omit<Stretch, 'start'> | null {
  const first = (/^\d{1,2}[-–]\d/.test(said) ? null : dayAt(said)) ?? numberAlone(said)
  if (!first) return null
  const [link = ''] = until.exec(said.slice(first.end)) ?? []
  const behind = first.end + link.length
  const last = link ? (dayAt(said.slice(behind)) ?? dayOfSameMonth(said.slice(behind), first)) : null
  // "From 1 to 5 January": the month is said once.
  const { date } = first.said
  const isShared = date !== undefined && !date.mo && last?.said.date?.mo !== undefined
  if (first.isNumber && !isShared) return null
  const from = dayHad(isShared ? { date: { ...last!.said.date, d: date.d! } } : first.said, today)
  const to = from && last && dayBehind(last, from, today)
  if (from && to) return { from, to, end: behind + last.end }
  return from && isSince ? { from, to: today, end: first.end } : null
}

const leads =
  /(?<!\p{L})(?:since|seit|desde|depuis|dall['’]|dal?|from|between|vom?n?|ab|zwischen|entre|tra|fra|del?|du)\s*(?:(?:the|de[mnr]|el|la|le|il|l['’]|o)\s+)?(?=[\p{L}\d])/giu
const sinceThen = /^(?:since|seit|desde|depuis|dal)/i
const until =
  /^\s*(?:[-–—/]|\.\.|(?:to|till?|until|through|and|bis|und|al?|hasta|y|au|et|e|até|às?)(?!\p{L})(?:\s+(?:the|zum|de[mn]|el|le|il|o)(?!\p{L}))?)\s*/iu
/** "2028-01-01", "27 Dec", "December 27th" */
const dates =
  /(?<![\p{L}\d.,:-])(?=(\d{4}-\d\d-\d\d|\d{1,2}(?:st|nd|rd|th|\.)?\s\p{L}{3}|\d{1,2}[-–]\d{1,2}\s\p{L}{3}|\p{L}{3,9}\s\d{1,2}(?!\d)))/giu

interface SaidDay {
  said: Pick<Said, 'date' | 'weekdays' | 'plusDays'>
  end: number
  /** Of "December" the last day is meant as well. */
  isMonth?: true
  isNumber?: true
}

/** Right here, and nowhere behind it. */
function dayAt(said: string): SaidDay | null {
  const pieces = piecesOf(said.slice(0, longestDay))
  const mo = pieces[0]?.words.find(({ sense }) => sense === 'month')?.value
  // Only a day is expected, so that "Christmas" is one.
  const time = timeFrom(pieces, 0) ?? timeFrom(pieces, 0, true)
  if (time?.said.date || time?.said.weekdays || time?.said.plusDays !== undefined) return time
  return mo ? { said: { date: { mo, d: 1 } }, end: pieces[0]!.end, isMonth: true } : null
}
const longestDay = 40

function numberAlone(said: string): SaidDay | null {
  const [number = ''] = /^\d{1,2}(?=\s|[-–]\d)/.exec(said) ?? []
  return number ? { said: { date: { d: Number(number) } }, end: number.length, isNumber: true } : null
}

/** "December 1 to 9", and not "1 December to 9 people" */
function dayOfSameMonth(said: string, { said: { date } }: SaidDay): SaidDay | null {
  const [number = ''] = /^\d{1,2}(?![\d:.,]*\d|\s*\p{L}|\s?[%€$£])/u.exec(said) ?? []
  return date?.mo && number ? { said: { date: { ...date, d: Number(number) } }, end: number.length } : null
}

/** The latest such day: nobody tells what they have done tomorrow. */
function dayHad({ date, weekdays, plusDays }: SaidDay['said'], today: Day): Day | null {
  if (plusDays !== undefined) return plusDays > 0 ? null : addDays(today, plusDays)
  if (weekdays) return weekdays.length > 1 ? null : addDays(today, -((weekdayOf(today) - weekdays[0]! + 7) % 7))
  return daysCalled(date, today, -1).find((day) => dayText(day) <= dayText(today)) ?? null
}

/** The next such day from then on, which may be still to come: "from 10 to 20 January". */
function dayBehind({ said: { date, weekdays, plusDays }, isMonth }: SaidDay, from: Day, today: Day): Day | null {
  if (plusDays !== undefined) return addDays(today, plusDays)
  if (weekdays) return weekdays.length > 1 ? null : addDays(from, (weekdays[0]! - weekdayOf(from) + 7) % 7)
  const found = daysCalled(date, from, 1).find((day) => dayText(day) >= dayText(from))
  return (isMonth && found ? { ...found, d: daysInMonth(found.y, found.mo) } : found) ?? null
}

/** "The 3rd" is one of each month, and "3 January" one of each year. */
function daysCalled({ d, mo, y }: Partial<Day> = {}, near: Day, step: 1 | -1): Day[] {
  if (d === undefined) return []
  const years = y === undefined ? [near.y, near.y + step] : [y]
  const all = mo
    ? years.map((year) => ({ y: year, mo, d }))
    : [0, 1, 2].map((count) => ({ ...addDays({ y: near.y, mo: near.mo + step * count, d: 1 }, 0), d }))
  return all.filter(isRealDay)
}
