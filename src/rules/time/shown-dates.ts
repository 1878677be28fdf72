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

const han = '一二三四五六七八九'
const number = `\\d{1,2}|[${han}]?十?[${han}]|[${han}]?十`
const ofSigns = new RegExp(`^(?:(\\d{4})年\\s?)?(${number})月\\s?(${number})[日号號]`, 'u')

/** "12", "十二", "二十四" */
function numberOf(text: string): number {
  if (/^\d/.test(text)) return Number(text)
  const [tens = '', ones] = text.includes('十') ? text.split('十') : ['', text]
  const signOf = (sign = '') => han.indexOf(sign || '无') + 1
  return (text.includes('十') ? (signOf(tens) || 1) * 10 : 0) + signOf(ones)
}

/**
 * "Mar, 12 ene", as calendars write a Tuesday. Alone, “mar” is a month, and “set”, “mag” and “out” are other words: so these names count only where a
 * day stands between them. "4月3号" is one day, and neither the 3rd nor three in the morning.
 */
export function shownDateAt(rest: string): { length: number; date: { d: number; mo: number; y: number } } | null {
  const [whole = '', ofYear = 0, mo = '', day = ''] = ofSigns.exec(rest) ?? []
  if (whole && numberOf(mo) <= 12)
    return { length: whole.length, date: { d: numberOf(day), mo: numberOf(mo), y: Number(ofYear) } }
  const { date, months } = forms()
  const [all = '', d, month = '', y = 0] = date.exec(rest) ?? []
  return all ? { length: all.length, date: { d: Number(d), mo: months.get(month)! + 1, y: Number(y) } } : null
}
