import { detectSourceLang76, toldTongue } from '#rules/language/languages'

/** 05/04/2027 is the 4th of May in America, and the 5th of April elsewhere. “either”: its site writes both. */
export type DateOrder = 'day' | 'month' | 'either'

/** And no part of an address. */
const dates = /(?<![\w/.=&?-])(\d{1,2})([/.-])(\d{1,2})\2(20\d\d|(?<=\/)\d\d)(?![\d/])/g
/** “MM/DD/YYYY” or “jj.mm.aaaa”: how a field wants its date. */
const forms = /(?<![\p{L}/.-])(\p{L})\1?([/.-])(\p{L})\3?\2(\p{L})\4{3}(?![\p{L}/-])/giu

/**
 * How a site writes its dates: one like 05/18 tells, or what stands at a field, or else what is `known` of it, or its language, also where it only asks for a date. A shop
 * may write the day first, and its calendar the month. Undefined where nobody can know.
 */
export function dateOrderOn(text: string, known?: DateOrder): DateOrder | undefined {
  const written = Array.from(text.matchAll(dates), ([, first, , second]) =>
    Number(first) > 12 ? 'day' : Number(second) > 12 ? 'month' : undefined,
  )
  const told = new Set([known, ...written, ...wantedIn(text)].filter((one) => one !== undefined))
  if (told.size > 0) return told.size > 1 ? 'either' : [...told][0]
  const start = text.slice(0, sample)
  return ['en', 'latin'].includes(toldTongue(start) ?? detectSourceLang76(start)) ? undefined : 'day'
}
/** In letters. */
const sample = 2000

const wantedIn = (text: string): DateOrder[] =>
  Array.from(text.matchAll(forms), ([, first, , second]) =>
    /m/i.test(first!) && !/m/i.test(second!) ? 'month' : 'day',
  )

/**
 * “05/04/2027 (4 May)”, or with both days. Only who speaks English may read the day first or last, all others know it to come first. So it does in 05.04.2027, unless
 * the site says otherwise.
 */
export function withMonths(text: string, order: DateOrder | undefined, tongue: string): string {
  const asWords = (month: string, day: string) =>
    new Intl.DateTimeFormat(tongue === 'en' ? 'en-GB' : tongue, {
      day: 'numeric',
      month: 'long',
      timeZone: 'UTC',
    }).format(Date.UTC(2024, Number(month) - 1, Number(day)))
  return text.replace(dates, (date, first: string, sign: string, second: string, _year, at: number) => {
    if (Number(first) > 12 || Number(second) > 12 || Number(first) === Number(second)) return date
    // “Date (MM/DD/YYYY): 05/04/2027”
    const atField = wantedIn(text.slice(Math.max(0, at - beside), at)).at(-1)
    const own = atField ?? order ?? (sign === '/' ? undefined : 'day')
    if (own === 'day' && tongue !== 'en') return date
    const said = [
      ...(own === 'day' ? [] : [asWords(first, second)]),
      ...(own === 'month' ? [] : [asWords(second, first)]),
    ]
    return `${date} (${new Intl.ListFormat(tongue, { type: 'disjunction' }).format(said)})`
  })
}
/** In letters. */
const beside = 20
