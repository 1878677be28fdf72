import type { Said, SpokenTime } from '#rules/time/said-time'
import { day, eachOfNextWeek, ofToday, weeksLater } from '#rules/time/spoken-dates'
import { clock, moreClocks } from '#rules/time/spoken-hours'
import { again, eachWeek } from '#rules/time/spoken-repeats'
import type { Piece } from '#rules/time/time-pieces'
import { amount, mostLeads, number, onDay, Reader, type Step, until, wholeDays } from '#rules/time/time-reader'

/** The longest time that begins with this piece. `isBare` when only a time is expected, so that "6" is one too. */
export function timeFrom(pieces: readonly Piece[], first: number, isBare = false, starts = 0): SpokenTime | null {
  const reader = new Reader(pieces, first, isBare, starts)
  while (steps.some((step) => step(reader))) reader.accept()
  const { plusDays = 0, clock, part, from, every } = reader.said
  // "From Monday" alone is no time of its own.
  if (from && !every) return null
  // "Yesterday" alone tells when something was: only with an hour may it be taken for a time to come.
  if (reader.accepted === first || (plusDays < 0 && !clock && part === undefined)) return null
  return { said: reader.said, start: pieces[first]!.start, end: pieces[reader.accepted - 1]!.end }
}

/** "in 2 hours and 30 minutes" */
const fromNow: Step = (reader) => {
  reader.begin()
  reader.fullDays = 0
  const isLed = reader.take('in') !== null
  // "2200 hrs" is on the clock.
  if (!isLed && reader.pieces[reader.at]?.withoutColon && reader.look('unit', 1) === 60) return false
  let total = (isLed ? lengthWritten(reader) : null) ?? amount(reader)
  if (total === null) return false
  for (;;) {
    const before = reader.at
    const unit = reader.look('unit', -1) ?? total
    reader.take('and')
    const more = amount(reader)
    if (more === null) {
      reader.at = before
      break
    }
    // "7h et 19h" are two hours of the day.
    if (more >= unit) return false
    total += more
  }
  if (!(reader.take('fromNow') !== null || isLed || reader.isBare)) return false
  // "At eight in three days"
  const before = Object.keys(reader.said)
  if (before.length > 0) {
    const days = before.every((name) => ['clock', 'part'].includes(name)) ? wholeDays(total, reader.fullDays) : null
    return days !== null && onDay(reader.said, days)
  }
  Object.assign(reader.said, { fromNow: total, ...(reader.fullDays > 0 && { fullDays: reader.fullDays }) })
  return true
}

/** "Dans 1h45", "tra 1 h 30" */
function lengthWritten(reader: Reader): number | null {
  const { clock, form = '' } = reader.pieces[reader.at] ?? {}
  if (!clock || !/h/.test(form)) return null
  reader.at += 1
  return clock.h * 60 + clock.mi
}

/** "in a month", "in 2 years" */
const monthsFromNow: Step = (reader) => {
  reader.begin()
  const isAlone = Object.keys(reader.said).every((name) => ['clock', 'part'].includes(name))
  const isLed = reader.take('in') !== null
  const count = isAlone ? (reader.take('article') ?? number(reader)) : null
  const months = count === null ? null : reader.take('months')
  if (months === null || !(reader.take('fromNow') !== null || isLed || reader.isBare)) return false
  reader.said.plusMonths = count! * months
  return true
}

/** "in the morning", "tonight" */
const partOfDay: Step = (reader) => {
  reader.begin()
  while (reader.look('on') !== null && reader.look('part', 1) !== null) reader.at += 1
  const { said } = reader
  // "Tomorrow at 8, tonight is full"
  if (said.plusDays && ofToday.test(reader.pieces[reader.at]?.form ?? '')) return false
  const part = reader.take('part')
  const days = wholeDays(said.fromNow, said.fullDays)
  if (part === null || said.part !== undefined || (said.fromNow && days === null)) return false
  said.part = part
  return days === null || onDay(said, days)
}

/** "Every Monday from January", "ab morgen jeden Tag", "tous les lundis à partir du 4 janvier" */
const beginning: Step = (reader) => {
  reader.begin()
  const { said, pieces } = reader
  const isFirst = Object.keys(said).length === 0
  // A start has none of its own, and a row of them would be read from each to the last.
  if (reader.starts > 1 || said.from || !(said.every || isFirst) || !leadsToStart(reader)) return false
  const isMonth = reader.look('month') !== null && reader.look('number', 1) === null
  const named = isMonth ? { from: { date: { mo: reader.take('month')!, d: 1 } } } : startIn(reader)
  // "From Monday to Friday" is a stretch, and "from July to send it" isn't. "Every day from tomorrow until Friday" begins tomorrow.
  const [link, end] = pieces.slice(reader.at, reader.at + 2)
  const isBegun = said.every !== undefined && named?.from !== undefined && !named.from.weekdays
  const isStretch = !isBegun && until.test(link?.form ?? '') && (end?.words.length || end?.date || end?.clock)
  if (!named || isStretch) return false
  Object.assign(said, named)
  return true
}

/** The day, and what else is said there: "From tomorrow every Monday at nine". */
function startIn(reader: Reader): Pick<Said, 'from'> | null {
  const { pieces, at, said } = reader
  const found = at < pieces.length ? timeFrom(pieces, at, true, reader.starts + 1) : null
  if (!found) return null
  const isOfDay = ([name]: [string, unknown]) =>
    startNames.includes(name) || (!found.said.every && weekdayNames.includes(name))
  const parts = Object.entries(found.said)
  const more = parts.filter((part) => !isOfDay(part))
  const isNew = ([name]: [string, unknown]) => goesOn.includes(name) && !(name in said)
  if (more.length === parts.length || !more.every(isNew)) return null
  while (reader.at < pieces.length && pieces[reader.at]!.start < found.end) reader.at += 1
  const from: Said = Object.fromEntries(parts.filter(isOfDay))
  // "From next week" begins on its Monday, whatever day it is said on.
  return { ...Object.fromEntries(more), from: from.plusDays === 7 ? { weekdays: [1], isNextWeek: true } : from }
}
const startNames = ['plusDays', 'plusMonths', 'date']
const weekdayNames = ['weekdays', 'isNext', 'isComing', 'isNextWeek', 'weeksLater']
const goesOn = ['clock', 'part', 'every', 'weekdays', 'step']

function leadsToStart(reader: Reader): boolean {
  const form = () => reader.pieces[reader.at]?.form ?? ''
  if (/^[aà]$/.test(form()) && /^partire?$/.test(reader.pieces[reader.at + 1]?.form ?? '')) reader.at += 2
  else if (/^(?:from|starting|beginning|ab|desde|dès|dal|从)$/.test(form())) reader.at += 1
  else return false
  for (let count = 0; count < mostLeads && behindStart.test(form()); count += 1) reader.at += 1
  return true
}

const behindStart = /^(?:from|on|in|the|with|dem|de|del|du|da|dal|do|am|el|le|il)$/

const steps: readonly Step[] = [
  ...[
    beginning,
    again,
    eachWeek,
    eachOfNextWeek,
    weeksLater,
    fromNow,
    monthsFromNow,
    day,
    partOfDay,
    clock,
    moreClocks,
  ],
]
