import { daysNamed, isHour, namesDay } from '#rules/pages/calendar-days'
import { isIn } from '#rules/pages/question-before-sending'
import { plain } from '#rules/pages/site-words'

/**
 * Nobody reads fifteen lines before a yes. “Piraeus”, “Time: 09:15” and “Date: 2027-01-17” say nothing that “Piraeus – Aegina, 17/01/2027, 09:15” doesn't, and
 * go. Other lines tell less surely what is set: “Monthly” stands in “once, monthly”, and 10:00 in “Open 10:00–18:00”. What a reader has `named` stays: “Renewed each
 * year on: 17 January” is no other way to write the day of the trip.
 */
export function toldOnce(lines: readonly string[], named: readonly string[] = []): string[] {
  const all = lines.map(read)
  // “Return: 2027-01-17” beside “Departure: 17 January” is a second thing.
  const isAlone = ({ name, value }: Line) =>
    all.filter((one) => one.value === value || (name && one.name && hasSameTime(value, one.value))).length === 1
  const isToldBy = (one: Line, other: Line) => {
    // “◉ Each month” says what “Each month” does, and so does “○ Once ◉ Each month”.
    if (other.set.includes(one.line)) return true
    if (one === other || one.mark !== other.mark) return false
    // “09:15” says nothing beside “Time: 09:15”.
    if (isHour(one.line) && hasSameTime(one.line, other.value) && isHour(other.value)) return one.name === ''
    const isPart = one.parts.every((part) => other.parts.includes(part))
    if (isPart && (one.mark || one.name || one.parts.length > 1 || other.isMeeting)) return true
    return (
      other.isMeeting && !one.mark && !named.includes(one.line) && isAlone(one) && hasSameTime(one.value, other.line)
    )
  }
  const isLeft = (one: Line, at: number) =>
    !all.some((other, place) => isToldBy(one, other) && (place < at || !isToldBy(other, one)))
  return all.filter(isLeft).map(({ line }) => line)
}

type Line = ReturnType<typeof read>

function read(line: string) {
  const [, name = '', value = line] = /^([^:·]{1,60}): (.+)$/.exec(line) ?? []
  const mark = /(?:^|· )([☑☐◉○]) /.exec(line)?.[1] ?? ''
  const set = line.split(/(?=[☑☐◉○] )/).flatMap((part) => (/^[☑◉] /.test(part) ? part.slice(2).trim() : []))
  const parts = line.split(/\s*[·;|]\s*|,\s+|\s+[–—-]\s+/).flatMap((part) => plain(part) || [])
  return { line, name, value, mark, set, parts, isMeeting: name === '' && isMeeting(line) }
}

/** It names one hour of one day. */
const isMeeting = (line: string) =>
  plain(line).match(/(?<![\d.:])\d\d?[:.h]\d\d(?![\d.:]|\s?€)/g)?.length === 1 &&
  (namesDay(line) || daysNamed(line).length > 0)

/** The day or the hour, however the line writes it. */
function hasSameTime(value: string, line: string): boolean {
  if (isHour(value)) return isIn(hoursIn(line), hoursIn(value)) && inEvening.test(line) === inEvening.test(value)
  const there = daysNamed(line)
  // What ends on that day a year later is another thing.
  const [years, yearsThere] = [yearsIn(value), yearsIn(line)]
  if (years.length > 0 && yearsThere.length > 0 && !years.some((year) => yearsThere.includes(year))) return false
  const isDay = namesDay(value) || /^20\d\d-\d\d-\d\d$/.test(value)
  return isDay && value.length < 40 && daysNamed(value).some((day) => there.includes(day))
}
/** “09:15” and “9:15” are one hour. */
const hoursIn = (text: string): string => plain(text).replace(/(?<![\d.:])0(?=\d[:.h]\d\d)/g, '')
const inEvening = /\d\s?p\.?m(?!\p{L})/iu
const yearsIn = (text: string): string[] => text.match(/(?<!\d)20\d\d(?!\d)/g) ?? []
