import {
  type CellReader,
  faults,
  numberOf,
  type Part,
  raise,
  type TableFunction,
} from '#documents/office/formula-values'

const dayMs = 86_400_000
/** Excel believes that 1900 had a 29 February. */
const firstSure = 61
const firstOfUnix = 25_569

/** A day that is written as a text is left to the spreadsheet. */
function dayOf(part: Part | undefined, read: CellReader): Date {
  const value = part!(read)
  const day = typeof value === 'number' && read.firstDay !== undefined ? Math.floor(value) + read.firstDay : 0
  return day < firstSure ? raise(faults.later) : new Date((day - firstOfUnix) * dayMs)
}

function numberOfDay(year: number, month: number, day: number, read: CellReader): number {
  const number = Date.UTC(year, month, day) / dayMs + firstOfUnix
  return read.firstDay === undefined || number < firstSure ? raise(faults.later) : number - read.firstDay
}

export function numberOfToday(): number {
  const now = new Date()
  return Date.UTC(now.getFullYear(), now.getMonth(), now.getDate()) / dayMs + firstOfUnix
}

const whole = (part: Part | undefined, read: CellReader) => Math.trunc(numberOf(part!(read)))

/** Days are numbers, counted from the beginning of the calendar that a workbook goes by. */
export const dayFunctions: Readonly<Record<string, TableFunction>> = {
  YEAR: { takes: [1, 1], work: ([day], read) => dayOf(day, read).getUTCFullYear() },
  MONTH: { takes: [1, 1], work: ([day], read) => dayOf(day, read).getUTCMonth() + 1 },
  DAY: { takes: [1, 1], work: ([day], read) => dayOf(day, read).getUTCDate() },
  TODAY: { takes: [0, 0], work: (_, read) => read.today ?? raise(faults.later) },
  DATE: {
    takes: [3, 3],
    work([year, month, day], read) {
      const years = whole(year, read)
      return numberOfDay(years < 1900 ? years + 1900 : years, whole(month, read) - 1, whole(day, read), read)
    },
  },
  EDATE: {
    takes: [2, 2],
    work([start, months], read) {
      const from = dayOf(start, read)
      const [year, month] = [from.getUTCFullYear(), from.getUTCMonth() + whole(months, read)]
      // A month later than 31 January is the last of February.
      const last = new Date(Date.UTC(year, month + 1, 0)).getUTCDate()
      return numberOfDay(year, month, Math.min(from.getUTCDate(), last), read)
    },
  },
  EOMONTH: {
    takes: [2, 2],
    work([start, months], read) {
      const from = dayOf(start, read)
      return numberOfDay(from.getUTCFullYear(), from.getUTCMonth() + whole(months, read) + 1, 0, read)
    },
  },
  DAYS: {
    takes: [2, 2],
    work: ([end, start], read) => (dayOf(end, read).getTime() - dayOf(start, read).getTime()) / dayMs,
  },
  WEEKDAY: {
    takes: [1, 2],
    work([day, way], read) {
      const place = dayOf(day, read).getUTCDay()
      const first = { 1: place + 1, 2: place || 7, 3: (place + 6) % 7 }[way ? whole(way, read) : 1]
      return first ?? raise(faults.later)
    },
  },
}

/** What gives a day wherever it stands in a formula. */
export const dayCalls: RegExp = /\b(?:TODAY|E?DATE|EOMONTH)\(/gi

/** What such a formula gives: a day, or how many. Null for all others. */
export function givesDay(formula: string): boolean | null {
  const name = /^=\s*(?:_xlfn\.)?([A-Z.\d]+)\(/i.exec(formula)?.[1]?.toUpperCase() ?? ''
  if (/^(?:DATE|EDATE|EOMONTH|TODAY|WORKDAY(?:\.INTL)?|DATEVALUE)$/.test(name)) return true
  return /^(?:YEAR|MONTH|DAY|DAYS(?:360)?|DATEDIF|NETWORKDAYS(?:\.INTL)?|(?:ISO)?WEEKNUM|WEEKDAY)$/.test(name)
    ? false
    : null
}
