import { remembered } from '#rules/worked-out-once'

/** As the reader's own device writes it. */
const usualDay = 'ddddd'

/** What every program knows without being told, by its number. */
const builtIn: Readonly<Record<number, string>> = {
  ...{ 1: '0', 2: '0.00', 3: '#,##0', 4: '#,##0.00', 9: '0%', 10: '0.00%', 14: usualDay },
  ...{ 37: '#,##0;(#,##0)', 38: '#,##0;(#,##0)', 39: '#,##0.00;(#,##0.00)', 40: '#,##0.00;(#,##0.00)' },
}
export const builtInNumber = (id: number): string | null => builtIn[id] ?? null

/** A text in quotes, a sign behind a stroke, a currency or a condition in brackets, room for a sign, or a sign by itself. */
const parts = /"([^"]*)"|\\(.)|\[\$([^\]-]*)[^\]]*\]|\[[^\]]*\]|[_*].|([#0?][#0?.,]*)|([ymd]+)|(.)/gi

/** Fractions, powers, hours, numbers in several parts, and the general format are left to those who read plain numbers. */
const isOther = /general|e[+-]|[hs@/?]|[#0][^#0.,]+[#0]/i
/** "[>=1000]0.0,": the parts of such a format aren't for what is above and below zero. */
const hasConditions = /\[[<>=]/

/** To make one of these takes longer than all that it does for a cell, and a workbook has many cells. */
const numberForm = remembered((given) => new Intl.NumberFormat(...(JSON.parse(given) as [string])))
const dayForm = remembered((given) => new Intl.DateTimeFormat(...(JSON.parse(given) as [string])))

const holds: Readonly<Record<string, (value: number, than: number) => boolean>> = {
  ...{ '<': (value, than) => value < than, '>': (value, than) => value > than, '=': (value, than) => value === than },
  ...{
    '<=': (value, than) => value <= than,
    '>=': (value, than) => value >= than,
    '<>': (value, than) => value !== than,
  },
}

/** The part of a format that is for such a number. `isOwn`: one for those below zero, which writes their sign itself. */
export function sectionFor(value: number, format: string): { section: string; isOwn: boolean } {
  const sections = format.split(/;(?=(?:[^"]*"[^"]*")*[^"]*$)/)
  const isMeant = (section: string) => {
    const [, sign = '', than] = /\[([<>=]+)(-?[\d.]+)\]/.exec(section) ?? []
    return sign ? Boolean(holds[sign]?.(value, Number(than))) : true
  }
  if (hasConditions.test(format)) return { section: sections.find(isMeant) ?? '', isOwn: false }
  const isOwn = value < 0 && sections.length > 1
  return { section: (isOwn ? sections[1] : value === 0 ? (sections[2] ?? sections[0]) : sections[0]) ?? '', isOwn }
}

/** "€" or "kg", which only the format of a cell says. Empty for one that says no such thing. */
export function unitOfFormat(value: number, format: string): string {
  const { section } = sectionFor(value, format)
  const said = Array.from(
    section.matchAll(parts),
    ([, quoted, escaped, currency, , , sign]) =>
      quoted ?? currency ?? escaped ?? (/\p{Sc}/u.test(sign ?? '') ? sign : ''),
  )
  const unit = said.join('').trim()
  return /^[\p{Sc}\p{L}²³/]{1,6}$/u.test(unit) ? unit : ''
}

/**
 * A number as a workbook's own program prints it: 23.8975 in the format of a price as "23.90 €". Null for a format that has
 * no such form.
 */
export function printedNumber(value: number, format: string, language: string): string | null {
  const { section, isOwn } = sectionFor(value, format)
  const signs = section.replace(/"[^"]*"|\\.|\[[^\]]*\]|[_*]./g, ' ')
  if (!/[#0]/.test(signs) || isOther.test(signs) || hasConditions.test(format)) return null
  const printed = section.replace(parts, (_, quoted, escaped, currency, digits, _date, sign) => {
    if (!digits) return quoted ?? escaped ?? currency ?? sign ?? ''
    const [whole = '', cents = ''] = digits.split('.')
    const scale = 1000 ** (/,*$/.exec(digits)?.[0].length ?? 0) / (section.includes('%') ? 100 : 1)
    const options = {
      useGrouping: /,\d|,#/.test(whole),
      minimumIntegerDigits: Math.max(1, whole.match(/0/g)?.length ?? 1),
      minimumFractionDigits: cents.match(/0/g)?.length ?? 0,
      maximumFractionDigits: cents.match(/[0#]/g)?.length ?? 0,
    }
    return numberForm(JSON.stringify([language, options])).format(Math.abs(value) / scale)
  })
  const sign = value < 0 && !isOwn ? '-' : ''
  return (sign + printed).trim()
}

/** A day as its format writes it, such as 20/12/2026. Null where the hour counts too. */
export function printedDay(day: string, format: string, language: string): string | null {
  const date = new Date(`${day}T00:00Z`)
  if (!/^\d{4}-\d\d-\d\d$/.test(day) || Number.isNaN(date.getTime())) return null
  const write = (options: Intl.DateTimeFormatOptions) =>
    dayForm(JSON.stringify([language, { ...options, timeZone: 'UTC' }])).format(date)
  if (format === usualDay) return write({ day: '2-digit', month: '2-digit', year: 'numeric' })
  const [section = ''] = format.split(';')
  if (/[hs]/i.test(section.replace(/"[^"]*"|\\.|\[[^\]]*\]/g, ''))) return null
  const [year, month, dayOfMonth] = day.split('-') as [string, string, string]
  const forms: Readonly<Record<string, string>> = {
    ...{ yy: year.slice(2), yyyy: year, m: String(Number(month)), mm: month },
    ...{ d: String(Number(dayOfMonth)), dd: dayOfMonth },
  }
  const named = {
    mmm: { month: 'short' },
    mmmm: { month: 'long' },
    ddd: { weekday: 'short' },
    dddd: { weekday: 'long' },
  } as const
  return section.replace(parts, (_, quoted, escaped, __, digits, letters: string | undefined, sign) => {
    const form = letters?.toLowerCase() ?? ''
    if (form) return forms[form] ?? (form in named ? write(named[form as keyof typeof named]) : form)
    return quoted ?? escaped ?? digits ?? sign ?? ''
  })
}

/** What a cell shows, `plain` being how it is read otherwise. Also a number without a format has the reader's comma. */
export function printed(value: string, plain: string, format: string | null | undefined, language: string): string {
  const number = Number(value)
  if (!value.trim() || !Number.isFinite(number)) return plain
  const form = format && (printedDay(plain, format, language) ?? printedNumber(number, format, language))
  const bare = { useGrouping: false, maximumFractionDigits: 10 }
  return form || (Number.isNaN(Number(plain)) ? plain : numberForm(JSON.stringify([language, bare])).format(number))
}
