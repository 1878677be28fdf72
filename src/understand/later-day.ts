import { daysAfter, todayKey104, validDay } from '#memory/log/days'
import { listed } from '#rules/phrases'
import { numberWords } from '#rules/records/amounts'
import { dayOf, dayText } from '#rules/time/calendar'
import { monthsLater } from '#rules/time/said-to-rule'
import { dayAheadIn, namesDay } from '#understand/days-ahead'

const units = {
  day: 'day, days, tag, tage, tagen, día, días, jour, jours, giorno, giorni, dia, dias',
  week: 'week, weeks, woche, wochen, semana, semanas, semaine, semaines, settimana, settimane',
  month: 'month, months, monat, monate, monaten, mes, meses, mois, mese, mesi, mês',
  year: 'year, years, jahr, jahre, jahren, año, años, an, ans, année, anno, anni, ano, anos',
} as const
type Unit = keyof typeof units

const one = listed(
  "another, one more, noch ein, noch eine, noch einen, otro, otra, encore un, encore une, un altro, un'altra, mais um, mais uma",
)
const counts = [...one, ...numberWords.keys()].sort((one, other) => other.length - one.length).join('|')
const names = Object.values(units)
  .flatMap((words) => listed(words))
  .sort((one, other) => other.length - one.length)
/** "In two weeks" is counted from today, and names a day of its own. "10,000 steps a day" and "three times a week" are no time at all. */
const span = new RegExp(
  `(?<!(?:^|\\P{L})(?:in|en|dans|tra|fra|em)\\s)(?<!\\d\\s?\\p{L}{1,20}\\s|(?:once|twice|times|mal|veces|fois|volte|vezes)\\s)(?<!\\p{L})(?<count>\\d{1,3}|${counts})\\s(?:more\\s|weitere[nr]?\\s)?(?<unit>${names.join('|')})(?!\\p{L})|(?<han>[一二两三四五六\\d]+)\\s?个?(?<sign>[天周月年])`,
  'iu',
)
const signs: Readonly<Record<string, Unit>> = { 天: 'day', 周: 'week', 月: 'month', 年: 'year' }

function spanIn(text: string): { count: number; unit: Unit } | null {
  const { count, unit, han, sign } = span.exec(text)?.groups ?? {}
  const written = (count ?? han ?? '').toLowerCase()
  const number = one.includes(written) ? 1 : (numberWords.get(written) ?? Number(written))
  if (!written || !number) return null
  const found = (Object.keys(units) as Unit[]).find((key) => listed(units[key]).includes(unit?.toLowerCase() ?? ''))
  return { count: number, unit: found ?? signs[sign ?? ''] ?? 'day' }
}

function addSpan(day: string, { count, unit }: { count: number; unit: Unit }): string {
  if (unit === 'day' || unit === 'week') return daysAfter(day, Math.round(count * (unit === 'week' ? 7 : 1)))
  return dayText(monthsLater(dayOf(day)!, Math.round(count * (unit === 'year' ? 12 : 1))))
}

const toMonth = /(?<!\p{L})(?:to|until|auf|a|à|al|au|até)\s+(?=\p{L})/giu

/**
 * The day to which something is moved: "to Friday", "to August 2027", or by a span, as in "another month". That counts from today where the
 * day before is over. Empty where neither the message nor a model's words name one.
 */
export function laterDay(message: string, proposed: string, before: string): string {
  const today = todayKey104()
  const from = [before, today].sort().at(-1)!
  const exact = validDay(proposed)
  if (exact && namesDay(message.replace(toMonth, 'by '), exact)) return exact
  // "Extension til Wednesday", of what is due on Monday: that is the one after.
  const named = dayAheadIn(message.replace(toMonth, 'by ')).date
  const isSameWeekday = named !== '' && [1, 2, 3, 4].some((weeks) => daysAfter(named, weeks * 7) === exact)
  if (isSameWeekday && named < before && before < exact) return exact
  for (const text of [message, proposed]) {
    const by = text && spanIn(text)
    if (by) return addSpan(from, by)
    const { date, ambiguous } = dayAheadIn(text.replace(toMonth, 'by '))
    const day = date || ambiguous?.candidate || validDay(text) || dayAheadIn(`by ${text}`).ambiguous?.candidate
    // Nothing is moved to the day that it has.
    if (day && (day !== before || !exact)) return day
  }
  return ''
}
