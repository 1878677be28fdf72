import { inShort, lettersOf, plain } from '#rules/pages/site-words'
import { once } from '#rules/worked-out-once'

/**
 * What days, months and hours are called, in whatever language. Each language has to be asked, which takes a while: so only once, and only where
 * it's needed. The extension for the user's own Chrome comes with the answers, since each page would have to ask anew.
 */
const locales =
  `ar bg bn ca cs da de de-AT el en es et fa fi fr he hi hr hu id it ja ko lt lv ms nb nl pl pt ro ru sk sl sr sv th tr uk
  vi zh`.split(/\s+/)

type Names = () => ReadonlySet<string>
const inAll = (write: (locale: string) => string[]): Names => once(() => new Set(locales.flatMap(write).map(plain)))
const written = (locale: string, format: Intl.DateTimeFormatOptions, days: readonly number[]) => {
  const writer = new Intl.DateTimeFormat(locale, { ...format, timeZone: 'UTC' })
  return days.map((day) => writer.format(day * 86_400_000))
}
const week = [0, 1, 2, 3, 4, 5, 6]
const year = Array.from({ length: 12 }, (_, month) => month * 30.4 + 15)
export const weekdays: Names = inAll((locale) => [
  ...written(locale, { weekday: 'long' }, week).flatMap((day) => [day, inShort(day)]),
  ...written(locale, { weekday: 'short' }, week),
])
export const wordsOfDates: Names = inAll((locale) =>
  written(locale, { day: 'numeric', month: 'long' }, year).flatMap((date) => plain(date).split(/[^\p{L}]+/u)),
)

/** "uhr", "pm", "evening", "時". The "A" of a seat is none. */
export const hourWords: Names = inAll((locale) =>
  ([{}, { hour12: true }, { dayPeriod: 'long' }] as const)
    .flatMap((format) => written(locale, { hour: 'numeric', ...format }, [0.3, 0.4, 0.5, 0.55, 0.7, 0.9]))
    .flatMap(lettersOf)
    .filter((word) => !/^[a-gi-z]$/i.test(word)),
)

/** By its name, also as that is written beside a day, which months it means: "listopad" is October here, and November there. */
export const months: () => ReadonlyMap<string, ReadonlySet<number>> = once(() => {
  const called = new Map<string, Set<number>>()
  const formats = (['long', 'short'] as const).flatMap((month) => [{ month }, { month, day: 'numeric' } as const])
  for (const dates of locales.flatMap((locale) => formats.map((format) => written(locale, format, year))))
    for (const [place, date] of dates.entries())
      for (const name of plain(date).match(/\p{L}{3,}/gu) ?? [])
        called.set(name, (called.get(name) ?? new Set()).add(place + 1))
  return called
})
