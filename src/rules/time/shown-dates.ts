import { once } from '#rules/worked-out-once'

const locales = ['de', 'es', 'fr', 'it', 'pt']
const week = Array.from({ length: 7 }, (_, day) => Date.UTC(2027, 0, 4 + day))
const year = Array.from({ length: 12 }, (_, month) => Date.UTC(2027, month, 15))

/** In lower case and without its dot, each name with its place. */
const namesOf = (form: Intl.DateTimeFormatOptions, days: readonly number[]): ReadonlyMap<string, number> =>
  new Map(
    locales.flatMap((locale) => {
      const writer = new Intl.DateTimeFormat(locale, { ...form, timeZone: 'UTC' })
      const type = form.month ? 'month' : 'weekday'
      return days.map((day, place) => {
        const { value = '' } = writer.formatToParts(day).find((part) => part.type === type) ?? {}
        return [value.toLowerCase().replace(/\.$/, ''), place] as const
      })
    }),
  )

const forms = once(() => {
  const months = namesOf({ day: 'numeric', month: 'short' }, year)
  const [weekday, month] = [namesOf({ weekday: 'short' }, week), months].map((names) => [...names.keys()].join('|'))
  const date = new RegExp(
    `^(?:${weekday})[.,]*\\s+(\\d{1,2})\\.?\\s+(?:de\\s+)?(${month})(?!\\p{L})\\.?(?:\\s+(?:de\\s+)?(\\d{4})(?!\\d))?`,
    'u',
  )
  return { date, months }
})

/**
 * "Mar, 12 ene", as calendars write a Tuesday. Alone, “mar” is a month, and “set”, “mag” and “out” are other words: so these names count only where a
 * day stands between them.
 */
export function shownDateAt(rest: string): { length: number; date: { d: number; mo: number; y: number } } | null {
  const { date, months } = forms()
  const [all = '', d, month = '', y = 0] = date.exec(rest) ?? []
  return all ? { length: all.length, date: { d: Number(d), mo: months.get(month)! + 1, y: Number(y) } } : null
}
