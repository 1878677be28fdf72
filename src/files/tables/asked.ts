/*
 * Finds the columns and rows of a table that a question speaks of, by comparing words and
 * patterns. Three searches run over the same question: by the values in word columns, by time in
 * day columns and by amount in the measures the caller gives. Each yields selections with row
 * places and a readable name. They are listed one after another, not intersected, and those that
 * hold no row or every row are dropped.
 */
import { notationOf, numberIn } from '#files/tables/cells'
import type { Table } from '#files/tables/table'
import { withoutAccents } from '#rules/text'
import type { Day } from '#rules/time/calendar'
import { isWithin, monthNames, periodIn } from '#rules/time/periods'

/** Some of the rows of a table, by their places, and what they have in common. */
export interface Selection {
  name: string
  column: number
  rows: readonly number[]
}

export const wordsOf = (text: string): string[] =>
  withoutAccents(text)
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu) ?? []

/** "Offices" means the column "Office". */
function isSame(one: string, other: string): boolean {
  // At most two letters may follow, and the shorter needs four: "office" and "offices" are the
  // same, "car" and "cars" are not.
  const [shorter, longer] = one.length < other.length ? [one, other] : [other, one]
  return shorter === longer || (shorter.length > 3 && longer.length - shorter.length < 3 && longer.startsWith(shorter))
}

/**
 * The lookarounds keep "mes" and "mois" to whole words, so that "James" does not speak of months.
 */
const speaksOfMonths = /months?|monat|(?<!\p{L})mes(?:es)?(?!\p{L})|(?<!\p{L})mois|mese|месяц|月/iu

/** The columns that a question names. */
export function columnsAsked({ columns }: Table, question: string): Set<number> {
  const asked = wordsOf(question)
  const places = columns.flatMap(({ name, kind }, place) => {
    if (kind === 'day' && speaksOfMonths.test(question)) return place
    const own = wordsOf(name).filter((word) => word.length > 2)
    return own.some((word) => asked.some((one) => isSame(one, word))) ? place : []
  })
  return new Set(places)
}

/** The rows that a question is about: "in the East", "of Acme", "in March", "above 500". */
export function selectionsAsked(table: Table, question: string, today: Day, measures: readonly number[]): Selection[] {
  const asked = columnsAsked(table, question)
  const named = measures.filter((column) => asked.has(column))
  // Without a measure named in the question, an amount is held against all of them.
  const counted = named.length > 0 ? named : measures
  return [...byValue(table, question), ...byTime(table, question, today), ...byAmount(table, question, counted)].filter(
    ({ rows }) => rows.length > 0 && rows.length < table.rows.length,
  )
}

const mostValues = 50_000
/** Longer texts are remarks, in which any word may stand. */
const mostWords = 6

function byValue({ columns, rows }: Table, question: string): Selection[] {
  const asked = new Set(wordsOf(question))
  const names = new Set(columns.flatMap(({ name }) => wordsOf(name)))
  const said = question.toLowerCase()
  const found: Selection[] = []
  for (const [column, { kind, name }] of columns.entries()) {
    if (kind !== 'words') continue
    const places = placesOf(rows, column)
    if (places.size > mostValues) continue
    const values = [...places.keys()].map((value) => ({ value, words: wordsOf(value) }))
    // Every word of the value must be in the question, in whatever order. Scripts written without
    // spaces give one long run as a word, so there the value is looked for inside the question.
    const isWhole = ({ value, words }: { value: string; words: string[] }) => {
      if (value.length < 2 || names.has(words[0] ?? '') || words.length === 0) return false
      const isUnspaced = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}]/u.test(value)
      return isUnspaced ? said.includes(value.toLowerCase()) : words.every((word) => asked.has(word))
    }
    const whole = values.filter(isWhole)
    for (const { value } of whole) {
      found.push({ name: `${name} is "${value}"`, column, rows: places.get(value)! })
    }
    // A value found whole ends the search in this column; single words are tried only without one.
    if (whole.length > 0) continue
    for (const word of asked) {
      if (word.length < 4 || names.has(word)) continue
      // With 20 values a word may occur in 3 of them, with 100 in 10; beyond that it is passed
      // over.
      const holding = values.filter(({ words }) => words.length <= mostWords && words.some((one) => isSame(one, word)))
      // A word of every second name tells nothing.
      if (holding.length === 0 || holding.length > Math.max(3, values.length * 0.1)) continue
      // Rows of several values are joined value by value, so they are sorted back into table
      // order.
      const own = holding.flatMap(({ value }) => places.get(value)!).sort((one, other) => one - other)
      const which = holding.length === 1 ? `is "${holding[0]!.value}"` : `has the word "${word}"`
      found.push({ name: `${name} ${which}`, column, rows: own })
    }
  }
  return found
}

/** The rows of each value, in their order. */
export function placesOf(rows: Table['rows'], column: number, among?: readonly number[]): Map<string, number[]> {
  const places = grouped(among ?? rows.keys(), (row) => rows[row]![column] ?? '')
  // Empty and missing cells share the empty name and are no value.
  places.delete('')
  return places
}

export function grouped<Item>(items: Iterable<Item>, nameOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>()
  for (const item of items) {
    const name = nameOf(item)
    const own = groups.get(name)
    if (own) own.push(item)
    else groups.set(name, [item])
  }
  return groups
}

/**
 * "Q3" fills the first group, "3rd quarter" the second.
 */
const quarters = /(?<![\p{L}\d])(?:q([1-4])|([1-4])\.? ?(?:st|nd|rd|th)? ?(?:quarter|quartal|trimestre))(?![\p{L}\d])/iu

const wholeDay = /(?<!\d)(?:\d{4}-\d{2}-\d{2}|\d{1,2}\.\s?\d{1,2}\.\s?\d{4})(?!\d)/

function byTime({ columns }: Table, question: string, today: Day): Selection[] {
  // A full date such as 2024-03-05 must not select all of 2024, so its year is left out here.
  const years: string[] = wholeDay.test(question) ? [] : (question.match(/(?<!\d)(?:19|20)\d\d(?!\d)/g) ?? [])
  const said = ` ${wordsOf(question).join(' ')} `
  const months = [
    ...new Set(
      monthNames()
        .filter(({ text }) => {
          // The two spaces count too: " march " has 7 characters and is searched plainly, " june "
          // has 6 and needs a word such as "in" before it or a year after it.
          const name = ` ${wordsOf(text).join(' ')} `
          // "May" is another word too, so it needs a year or one of these before it.
          return name.length > 6
            ? said.includes(name)
            : new RegExp(` (?:in|im|en|of|for|since|and|to)${name}|${name}\\d{4} `).test(said)
        })
        .map(({ mo }) => mo),
    ),
  ]
  const [, short, long] = quarters.exec(question) ?? []
  const quarter = Number(short ?? long ?? 0)
  const period = years.length + months.length + quarter === 0 ? periodIn(question, today) : null
  if (!period && years.length + months.length + quarter === 0) return []
  const fits = (day: string) => {
    if (!day) return false
    if (period) return isWithin(day, period)
    // From "2024-05-17" this takes 5, and 5 / 3 rounded up is quarter 2.
    const month = Number(day.slice(5, 7))
    return (
      (years.length === 0 || years.includes(day.slice(0, 4))) &&
      (months.length === 0 || months.includes(month)) &&
      (!quarter || Math.ceil(month / 3) === quarter)
    )
  }
  // Quarter 2 and the year 2024 give "is in quarter 2 of 2024"; parts that were not asked for fall
  // away.
  const name = period
    ? `is from ${period.from} to ${period.to}`
    : `is in ${[quarter && `quarter ${quarter}`, months.length > 0 && `month ${months.join(' or ')}`, years.join(' or ')].filter(Boolean).join(' of ')}`
  return columns.flatMap((one, column) =>
    one.kind === 'day'
      ? { name: `${one.name} ${name}`, column, rows: one.days.flatMap((day, row) => (fits(day) ? row : [])) }
      : [],
  )
}

/**
 * ">= 500" does not count as "above", since the equals sign stands between > and the number.
 */
const limits: [words: RegExp, name: string, fits: (value: number, limit: number) => boolean][] = [
  [
    /(?:over|above|more than|greater than|higher than|exceed\w*|über|mehr als|höher als|größer als|más de|superior\w* a|plus de|supérieur\w* à|>)\s*[$€£]?\s*(\d[\d.,]*)/i,
    'above',
    (value, limit) => value > limit,
  ],
  [
    /(?:under|below|less than|lower than|cheaper than|unter|weniger als|kleiner als|menos de|inferior\w* a|moins de|inférieur\w* à|<)\s*[$€£]?\s*(\d[\d.,]*)/i,
    'below',
    (value, limit) => value < limit,
  ],
  [
    /(?:at least|mindestens|al menos|au moins|≥|>=)\s*[$€£]?\s*(\d[\d.,]*)/i,
    'at least',
    (value, limit) => value >= limit,
  ],
]

function byAmount({ columns }: Table, question: string, counted: readonly number[]): Selection[] {
  // Each pattern is tried on its own: "above 100 and below 500" gives two selections for each
  // measure, not one range.
  return limits.flatMap(([words, name, fits]) => {
    // The stop at the end of a sentence is caught with the number: "500." becomes "500".
    const written = words.exec(question)?.[1]?.replace(/[.,]$/, '')
    if (!written) return []
    // "1.500" alone means a thousand and more here: nobody asks for so exact a part of one.
    const limit = numberIn(written, notationOf([written]) ?? (/\.\d{3}$/.test(written) ? 'comma' : 'point'))
    return counted.map((column) => ({
      name: `${columns[column]!.name} is ${name} ${written}`,
      column,
      rows: Array.from(columns[column]!.numbers.entries()).flatMap(([row, value]) => (fits(value, limit) ? row : [])),
    }))
  })
}
