import { plain } from '#rules/pages/site-words'

/** Days as calendars write them, in whatever language. */

const locales =
  `ar bg bn ca cs da de el en es et fa fi fr he hi hr hu id it ja ko lt lv ms nb nl pl pt ro ru sk sl sr sv th tr uk
  vi zh`.split(/\s+/)

/** Each language has to be asked, which takes a while: so only once, and only where it's needed. */
function inAll(write: (locale: string) => string[]): () => ReadonlySet<string> {
  let known: ReadonlySet<string> | undefined
  return () => {
    known ??= new Set(locales.flatMap(write).map(plain))
    return known
  }
}
const written = (locale: string, format: Intl.DateTimeFormatOptions, days: readonly number[]) => {
  const writer = new Intl.DateTimeFormat(locale, { ...format, timeZone: 'UTC' })
  return days.map((day) => writer.format(day * 86_400_000))
}
const week = [0, 1, 2, 3, 4, 5, 6]
const year = Array.from({ length: 12 }, (_, month) => month * 30.4 + 15)
const weekdays = inAll((locale) => [
  ...written(locale, { weekday: 'long' }, week),
  ...written(locale, { weekday: 'short' }, week),
])
const dates = inAll((locale) => written(locale, { day: 'numeric', month: 'long' }, year))
const days = inAll((locale) => [new Intl.DisplayNames(locale, { type: 'dateTimeField' }).of('day') ?? ''])

/** Where a short name ends in a dot, it is one only with it: "Dim" turns down a light. */
export const isWeekday = (label: string): boolean => weekdays().has(label)

/** "dag", "jour" */
export const meansDay = (word: string): boolean => days().has(word)

/** "18 feb", "18 de febrero", "2月18日" */
const isInDate = (word: string) =>
  [...dates()].some((date) => date.split(/[^\p{L}]+/u).some((part) => part === word || isStart(part, word)))
const isStart = (part: string, word: string) => word.length > 2 && part.startsWith(word)

/**
 * The number of the day that a label names: 18 for "Thu 18", "18. 2." and "2月18日", and 0 for a mere "Thursday". Null for "18:30",
 * "18 h" or "Seat 18".
 */
export function dayIn(label: string): number | null {
  if (isWeekday(label)) return /\p{L}{3}|\p{Lo}/u.test(label) ? 0 : null
  const [, first, second] =
    /^(?:20\d\d )?(?:\d\d? )?(\d\d?)\.?$|^(\d\d?)\. ?\d\d?\.$/.exec(
      label
        .replace(/\p{L}+\.?/gu, ' ')
        .replace(/[\s,()]+/g, ' ')
        .trim(),
    ) ?? []
  const day = Number(first ?? second ?? 0)
  if (day < 1 || day > 31) return null
  // In Hungarian a Monday is an H.
  const isOfDay = (word: string) =>
    !/^[a-z]$/.test(word) &&
    (isWeekday(word) || isWeekday(`${word}.`) || /^(?:st|nd|rd|th)$/.test(word) || isInDate(word))
  return (label.match(/\p{L}+/gu) ?? []).every(isOfDay) ? day : null
}
