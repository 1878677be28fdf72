import { detectSourceLang76, toldTongue } from '#rules/language/languages'

/** 05/04/2027 is the 4th of May in America, and the 5th of April elsewhere. */
export type DateOrder = 'day' | 'month'

/** And no part of an address. */
const dates = /(?<![\w/.=&?-])(\d{1,2})\/(\d{1,2})\/(20\d\d|\d\d)(?![\d/])/g

/**
 * How a page writes its dates: one like 05/18 tells, or else what is `known` of its site, or its language, also where it only asks for a date. Undefined where nobody can
 * know.
 */
export function dateOrderOn(text: string, known?: DateOrder): DateOrder | undefined {
  const found = [...text.matchAll(dates)]
  if (known && found.length === 0) return known
  const [isDayFirst, isMonthFirst] = [1, 2].map((place) => found.some((date) => Number(date[place]) > 12))
  if (isDayFirst !== isMonthFirst) return isDayFirst ? 'day' : 'month'
  const start = text.slice(0, sample)
  return ['en', 'latin'].includes(toldTongue(start) ?? detectSourceLang76(start)) ? known : 'day'
}
/** In letters. */
const sample = 2000

/** “05/04/2027 (4 May)”, or with both days. Only who speaks English may read the day first or last, all others know it to come first. */
export function withMonths(text: string, order: DateOrder | undefined, tongue: string): string {
  if (order === 'day' && tongue !== 'en') return text
  const asWords = (month: string, day: string) =>
    new Intl.DateTimeFormat(tongue === 'en' ? 'en-GB' : tongue, {
      day: 'numeric',
      month: 'long',
      timeZone: 'UTC',
    }).format(Date.UTC(2024, Number(month) - 1, Number(day)))
  return text.replace(dates, (date, first: string, second: string) => {
    if (Number(first) > 12 || Number(second) > 12 || Number(first) === Number(second)) return date
    const said = [
      ...(order === 'day' ? [] : [asWords(first, second)]),
      ...(order === 'month' ? [] : [asWords(second, first)]),
    ]
    return `${date} (${new Intl.ListFormat(tongue, { type: 'disjunction' }).format(said)})`
  })
}
