/*
 * Turns the tables of a text into lines of figures chosen for a question. The question decides
 * which columns are measured and which rows are selected; each selection is then described,
 * followed by groups and extreme rows. Rows are passed around as indexes, since the numbers, days
 * and units of a column are lists read by the same index. The lines come from generators in order
 * of importance and are drawn until the room of their table is used up, so the order of the yields
 * decides what is dropped.
 */
import { columnsAsked, grouped, placesOf, type Selection, selectionsAsked } from '#files/tables/asked'
import { type Column, type Table, tablesIn } from '#files/tables/table'
import { leftOutAsSums } from '#files/tables/totals'
import { cut, inQuotes } from '#rules/text'
import type { Day } from '#rules/time/calendar'

/**
 * What a question about a table needs and no model can work out: sums, counts and extremes over all rows, and over those
 * that the question is about. The most important comes first, as far as there is room. Empty for a text without tables.
 */
export function figuresFor(text: string, question: string, room: number, today: Day): string {
  // Many a table in a letter only holds its words in place.
  const tables = tablesIn(text, question).filter(
    ({ title, columns }) => title || columns.some(({ kind, isOpen }) => kind === 'number' || isOpen),
  )
  // The room is shared evenly among the tables told: 6000 for three of them gives 2000 each. The
  // inner 1 keeps a text without tables from dividing by zero.
  const each = Math.floor(room / Math.max(1, Math.min(tables.length, mostTables)))
  return tables
    .slice(0, mostTables)
    .map((table) => linesThatFit(linesOf(table, question, today), each))
    .join('\n\n')
}

const mostTables = 6

function linesThatFit(lines: Iterable<string>, room: number): string {
  const told: string[] = []
  let left = room
  for (const line of lines) {
    // A line that is too long is left out whole, since half a line could show a wrong number.
    // Shorter ones after it may still fit.
    if (line.length + 1 > left) continue
    left -= line.length + 1
    told.push(line)
    // Leaving the loop also ends the generator, so figures that would find no room aren't worked
    // out.
    if (left < 40) break
  }
  return told.join('\n')
}

/**
 * The limit "few" holds for columns that the question doesn't name, while "groups" cuts the list
 * of any column. "rows" serves the extremes as well as the names of sums left out.
 */
const most = { measures: 4, groups: 40, few: 12, months: 36, rows: 5 }

function* linesOf(table: Table, question: string, today: Day): Generator<string> {
  const { title, hasNames, columns, rows } = table
  const asked = columnsAsked(table, question)
  const measures = measuresOf(table, asked)
  const all = rows.map((_, row) => row)
  const name = title ? `"${title}": ` : ''
  const first = columns.length === 1 ? ', unless the first one is a heading' : ''
  yield `${name}${counted(rows.length)}${hasNames ? ' below the names of the columns' : first}. Columns: ${columns.map((one, place) => columnLine(table, one, place)).join('; ')}.`
  if (table.sums.length > 0)
    yield `${leftOutAsSums} ${table.sums
      .slice(0, most.rows)
      .map((one) => inQuotes(cut(one, 40)))
      .join(', ')}.`
  const selections = selectionsAsked(table, question, today, measures)
  // Rows that meet several conditions are the likeliest answer, so they are told before those that
  // meet one.
  const common = inAll(selections)
  for (const { name, rows } of [...common, ...selections]) {
    yield* describe(table, `Where ${name}`, rows, measures)
  }
  yield* describe(table, 'All rows', all, measures)
  // With East and West both selected there is no single closest choice, and groups and extremes
  // are taken over all rows.
  const closest = common[0] ?? (selections.length === 1 ? selections[0] : undefined)
  if (closest) yield* groups(table, closest.rows, measures, asked, `Where ${closest.name}, by`)
  yield* groups(table, all, measures, asked, 'By')
  for (const measure of measures.slice(0, 2)) yield* extremes(table, closest?.rows ?? all, measure, closest?.name)
}

const counted = (count: number) => `${count.toLocaleString('en-US')} row${count === 1 ? '' : 's'}`

function columnLine({ rows }: Table, { name, kind, isOpen, days }: Column, place: number): string {
  if (isOpen)
    return `${name} (numbers that can be read in two ways, with parts of one or in thousands: no sum is certain)`
  if (kind === 'number') return `${name} (numbers)`
  if (kind === 'day') {
    // Days are written as year, month and day, so sorting them as text puts them in order of time.
    const filled = days.filter(Boolean).sort()
    return `${name} (days from ${filled[0]} to ${filled.at(-1)})`
  }
  const places = placesOf(rows, place)
  let empty = rows.length
  for (const own of places.values()) empty -= own.length
  return `${name} (${places.size.toLocaleString('en-US')} different${empty > 0 ? `, ${empty.toLocaleString('en-US')} empty` : ''})`
}

/**
 * The columns worth a sum, and not such as only count up or hold years. Those that the question names come first, then
 * money, which most questions are about.
 */
function measuresOf({ columns, rows }: Table, asked: ReadonlySet<number>): number[] {
  const isMoney = ({ unit, digits }: Column) => unit !== '%' && (unit !== '' || digits > 0)
  const rank = (place: number) => (asked.has(place) ? 2 : 0) + (isMoney(columns[place]!) ? 1 : 0)
  return columns
    .flatMap(({ kind, numbers }, place) => {
      if (kind !== 'number') return []
      // Numbers like 1, 2, 3, 4 only count the rows. Up to three rows could do so by chance and
      // are kept; a gap also ends the suspicion, as NaN equals nothing. A counter stays out even
      // when the question names it.
      const isCounter = rows.length > 3 && numbers.every((one, row) => row === 0 || one === numbers[row - 1]! + 1)
      // Empty cells don't keep a column from being years. Unlike a counter, it is measured if the
      // question names it.
      const isYear = numbers.every((one) => Number.isNaN(one) || (one >= 1900 && one <= 2100 && one % 1 === 0))
      return isCounter || (isYear && !asked.has(place)) ? [] : place
    })
    .sort((one, other) => rank(other) - rank(one))
    .slice(0, most.measures)
}

/** "East in March" means the rows that are both. Two values of one column are told side by side. */
function inAll(selections: readonly Selection[]): Selection[] {
  // One group for each column that has selections. With a single column there is nothing to
  // intersect.
  const [first = [], ...others] = grouped(selections, ({ column }) => String(column)).values()
  if (others.length === 0) return []
  const both = (one: Selection, other: Selection): Selection => {
    const own = new Set(other.rows)
    // No real column has the place -1: this selection belongs to several.
    return { name: `${one.name} and ${other.name}`, column: -1, rows: one.rows.filter((row) => own.has(row)) }
  }
  // Two regions and two months give four pairs. The limits keep the pairs from multiplying with
  // each further column.
  const met = (found: readonly Selection[], own: readonly Selection[]) =>
    found.flatMap((one) => own.slice(0, 4).map((other) => both(one, other))).slice(0, 8)
  return others.reduce(met, first)
}

interface Sums {
  count: number
  sum: number
  lowest: number
  highest: number
}

function sumsOf({ numbers }: Column, rows: readonly number[]): Sums {
  // Without numbers the extremes stay infinite, so the count must be looked at before they are
  // shown.
  const sums: Sums = {
    count: 0,
    sum: 0,
    lowest: Number.POSITIVE_INFINITY,
    highest: Number.NEGATIVE_INFINITY,
  }
  // Small parts of a long sum would be lost: they are kept apart.
  let lost = 0
  for (const row of rows) {
    const value = numbers[row]!
    if (Number.isNaN(value)) continue
    sums.count += 1
    const next = value - lost
    const sum = sums.sum + next
    // Must be worked out before the sum is overwritten. Adding 1 to 1e16 changes nothing and
    // leaves -1 here; the next 1 is then added as 2, and the sum becomes 1e16 + 2.
    lost = sum - sums.sum - next
    sums.sum = sum
    if (value < sums.lowest) sums.lowest = value
    if (value > sums.highest) sums.highest = value
  }
  return sums
}

/** As the table writes its numbers, so that nobody has to write them anew. */
function shown(value: number, { notation, unit }: Column, digits: number): string {
  // Whole numbers get no decimals, but a fraction among them still shows up to two. With three
  // digits, 1 is written as 1.00 and 1.085 in full.
  const text = value.toLocaleString(notation === 'comma' ? 'de-DE' : 'en-US', {
    minimumFractionDigits: Math.min(2, digits),
    maximumFractionDigits: Math.max(2, digits),
  })
  return unit ? `${text} ${unit}` : text
}

function measured(column: Column, rows: readonly number[], isShort = false): string {
  const { units } = column
  const name = column.name + leftOut(column, rows)
  // Rows without a unit form a group of their own, "?", rather than join a currency. Where the
  // chosen rows share one unit, the usual figures follow.
  const inEach = units ? grouped(rows, (row) => units[row] || '?') : new Map<string, number[]>()
  if (inEach.size > 1) {
    const sums = [...inEach].map(([unit, own]) => `${shown(sumsOf(column, own).sum, column, column.digits)} in ${unit}`)
    return `${name}: sum ${sums.join(' and ')}, which make no sum together`
  }
  const { count, sum, lowest, highest } = sumsOf(column, rows)
  // Keeps the average below from dividing by zero.
  if (count === 0) return `${name}: no numbers`
  const as = (value: number) => shown(value, column, column.digits)
  const average = `average ${shown(sum / count, column, Math.max(2, column.digits))}`
  // Shares of different things make no whole.
  const start = `${name}: ${column.unit === '%' ? '' : `sum ${as(sum)}, `}${average}`
  return isShort ? start : `${start}, lowest ${as(lowest)}, highest ${as(highest)}`
}

const mostLeftOut = 3

/** The largest amount of an offer may be “9,000 per week”. */
function leftOut({ others }: Column, rows: readonly number[]): string {
  const cells = [...new Set(others ? rows.flatMap((row) => others.get(row) ?? []) : [])]
  // Colons and semicolons part the figures in a line, so a quoted cell must not bring its own.
  const told = cells.slice(0, mostLeftOut).map((cell) => inQuotes(cut(cell.replace(/[:;]/g, ' '), 40)))
  const more = cells.length > told.length ? ` and ${cells.length - told.length} more` : ''
  return told.length > 0 ? ` without ${told.join(', ')}${more}` : ''
}

function* describe({ columns }: Table, name: string, rows: readonly number[], measures: readonly number[]) {
  const told = measures.map((place) => measured(columns[place]!, rows))
  yield `${name}: ${[counted(rows.length), ...told].join('; ')}.`
}

/** By the values of each column that has few of them, or that the question names, and by month. */
function* groups(
  table: Table,
  among: readonly number[],
  measures: readonly number[],
  asked: ReadonlySet<number>,
  start: string,
): Generator<string> {
  const { columns, rows } = table
  // Grouping by an amount says little, so measured columns are left out unless the question names
  // them.
  const places = [...columns.keys()].filter((place) => !measures.includes(place) || asked.has(place))
  for (const place of [...places.filter((one) => asked.has(one)), ...places.filter((one) => !asked.has(one))]) {
    const { name, kind, days } = columns[place]!
    const isDay = kind === 'day'
    const found = isDay ? byMonth(days, among) : grouped(among, (row) => rows[row]![place] || '(empty)')
    // One group repeats what was told of all, and too many are hardly groups: among 30 rows, more
    // than 20 are dropped, even for a column that was asked for.
    if (found.size < 2 || found.size > among.length / 1.5) continue
    if (!asked.has(place) && found.size > (isDay ? most.months : most.few)) continue
    const counts = measures.filter((one) => one !== place)
    const [main] = counts
    // The largest sum of the first other measure comes first, or the most rows where there is no
    // such measure.
    const weight = (own: readonly number[]) => (main === undefined ? own.length : sumsOf(columns[main]!, own).sum)
    // Each entry is compared as text that begins with its month or year, which puts the periods in
    // order of time.
    const sorted = isDay ? [...found].sort() : [...found].sort(([, one], [, other]) => weight(other) - weight(one))
    const told = sorted.slice(0, most.groups).map(([value, own]) => {
      const sums = counts.slice(0, 2).map((one) => measured(columns[one]!, own, true))
      return `  ${value}: ${[counted(own.length), ...sums].join('; ')}`
    })
    const more = found.size > told.length ? `, the first ${told.length} of ${found.size}` : ''
    yield [`${start} ${isDay ? `time of ${name}` : name}${more}:`, ...told].join('\n')
  }
}

/** Or by year, where there are too many months. */
function byMonth(days: readonly string[], among: readonly number[]): Map<string, number[]> {
  // "2025-03-05" is cut to "2025-03", or to "2025" below. Rows without a day gather under the
  // empty key, which is removed at the end, so the periods may hold fewer rows than the whole.
  const months = grouped(among, (row) => days[row]!.slice(0, 7))
  const found = months.size > most.months ? grouped(among, (row) => days[row]!.slice(0, 4)) : months
  found.delete('')
  return found
}

/** Who sold most is a question for a whole row. */
function* extremes({ columns, rows }: Table, among: readonly number[], place: number, where = ''): Generator<string> {
  const { numbers, units } = columns[place]!
  // Amounts in different currencies can't be ranked against each other.
  if (units) return
  const sorted = among
    .filter((row) => !Number.isNaN(numbers[row]))
    .sort((one, other) => numbers[other]! - numbers[one]!)
  // Up to ten rows, the two lists of five would together repeat the whole table.
  if (sorted.length <= 2 * most.rows) return
  const told = (some: readonly number[]) => some.map((row) => `  ${rows[row]!.join(' | ')}`)
  const which = where ? ` where ${where}` : ''
  const name = columns[place]!.name + leftOut(columns[place]!, among)
  yield [`Rows with the highest ${name}${which}:`, ...told(sorted.slice(0, most.rows))].join('\n')
  // The end of the sorted rows is turned round, so that the very lowest comes first.
  yield [`Rows with the lowest ${name}${which}:`, ...told(sorted.slice(-most.rows).reverse())].join('\n')
}
