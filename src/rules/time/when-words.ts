import { addDays, type Day, dayText, instantIn, partsIn, type WallTime } from '#rules/time/calendar'
import { readStep, type Step } from '#rules/time/every-other'
import { isOnce, nextFire, parseDays, parseHhmm, type StoredRule } from '#rules/time/schedule'

/** For whom a time is put into words. */
export interface Listener {
  now: number
  zone: string
  /** Such as "de-AT". Where its language isn't among those below, it's English. */
  locale: string
}

/** How a language joins days and hours. The names of both are known to the platform. */
interface Tongue {
  /** Before an hour, a day of the week and a date. */
  at: string
  on: string
  onDate: string
  everyDay: string
  workdays: string
  /** Before days of the week that come again. */
  every: string
  monthly: (days: string, isMany: boolean) => string
  /** A day of the month within such a list. */
  dated?: (day: number) => string
  lastDay: string
  /** Of the month: the first, second, third, fourth and last, and how it is said with the day of the week. */
  places: readonly string[]
  placed: (which: string, day: string) => string
  yearly: string
  /** For what comes every few days, weeks or months; then the day of the week or month, and when it comes next. */
  stepped: (span: string, of: Step['of']) => string
  onWeekday: string
  onDay: (day: number) => string
  next: string
  hourly: string
  /** Before an amount of hours or minutes. */
  each: string
  between: (from: string, to: string) => string
  start: string
  quiet: (span: string) => string
}

const english: Tongue = {
  ...{ at: ' at ', on: 'on ', onDate: 'on ' },
  ...{ everyDay: 'every day', workdays: 'every weekday', every: 'every ' },
  monthly: (days, isMany) => `on day${isMany ? 's' : ''} ${days} of every month`,
  lastDay: 'on the last day of every month',
  places: ['first', 'second', 'third', 'fourth', 'last'],
  placed: (which, day) => `every ${which} ${day} of the month`,
  yearly: 'every year',
  stepped: (span) => `every ${span}`,
  onWeekday: ' on ',
  onDay: (day) => ` on day ${day}`,
  next: 'next',
  ...{ hourly: 'every hour', each: 'every ' },
  between: (from, to) => ` from ${from} to ${to}`,
  start: 'each time you open the app',
  quiet: (span) => `when you have been quiet for ${span}`,
}

const tongues: Readonly<Record<string, Tongue>> = {
  en: english,
  de: {
    ...{ at: ' um ', on: 'am ', onDate: 'am ' },
    ...{ everyDay: 'jeden Tag', workdays: 'jeden Werktag', every: 'jeden ' },
    monthly: (days) => `jeden Monat am ${days}`,
    dated: (day) => `${day}.`,
    lastDay: 'am letzten Tag jedes Monats',
    places: ['ersten', 'zweiten', 'dritten', 'vierten', 'letzten'],
    placed: (which, day) => `jeden ${which} ${day} im Monat`,
    yearly: 'jedes Jahr',
    stepped: (span) => `alle ${span}`,
    onWeekday: ' am ',
    onDay: (day) => ` am ${day}.`,
    next: 'nächstes Mal',
    ...{ hourly: 'jede Stunde', each: 'alle ' },
    between: (from, to) => ` von ${from} bis ${to}`,
    start: 'jedes Mal, wenn du die App öffnest',
    quiet: (span) => `nach ${span} Ruhe`,
  },
  es: {
    ...{ at: ' a las ', on: 'el ', onDate: 'el ' },
    ...{ everyDay: 'todos los días', workdays: 'de lunes a viernes', every: 'cada ' },
    monthly: (days, isMany) => `${isMany ? 'los días' : 'el día'} ${days} de cada mes`,
    lastDay: 'el último día de cada mes',
    places: ['primer', 'segundo', 'tercer', 'cuarto', 'último'],
    placed: (which, day) => `el ${which} ${day} de cada mes`,
    yearly: 'cada año',
    stepped: (span) => `cada ${span}`,
    onWeekday: ' el ',
    onDay: (day) => ` el día ${day}`,
    next: 'próxima vez',
    ...{ hourly: 'cada hora', each: 'cada ' },
    between: (from, to) => ` de ${from} a ${to}`,
    start: 'cada vez que abras la aplicación',
    quiet: (span) => `tras ${span} de silencio`,
  },
  fr: {
    ...{ at: ' à ', on: '', onDate: 'le ' },
    ...{ everyDay: 'tous les jours', workdays: 'du lundi au vendredi', every: 'chaque ' },
    monthly: (days) => `le ${days} de chaque mois`,
    lastDay: 'le dernier jour de chaque mois',
    places: ['premier', 'deuxième', 'troisième', 'quatrième', 'dernier'],
    placed: (which, day) => `le ${which} ${day} de chaque mois`,
    yearly: 'tous les ans',
    stepped: (span, of) => `${of === 'week' ? 'toutes' : 'tous'} les ${span}`,
    onWeekday: ' le ',
    onDay: (day) => ` le ${day}`,
    next: 'prochaine fois',
    ...{ hourly: 'toutes les heures', each: 'toutes les ' },
    between: (from, to) => ` de ${from} à ${to}`,
    start: "chaque fois que tu ouvres l'application",
    quiet: (span) => `après ${span} de silence`,
  },
  it: {
    ...{ at: ' alle ', on: '', onDate: 'il ' },
    ...{ everyDay: 'ogni giorno', workdays: 'dal lunedì al venerdì', every: 'ogni ' },
    monthly: (days) => `il ${days} di ogni mese`,
    lastDay: "l'ultimo giorno di ogni mese",
    places: ['1º', '2º', '3º', '4º', 'ultimo'],
    placed: (which, day) => `ogni ${which} ${day} del mese`,
    yearly: 'ogni anno',
    stepped: (span) => `ogni ${span}`,
    onWeekday: ' di ',
    onDay: (day) => ` il ${day}`,
    next: 'prossima volta',
    ...{ hourly: 'ogni ora', each: 'ogni ' },
    between: (from, to) => ` dalle ${from} alle ${to}`,
    start: "ogni volta che apri l'app",
    quiet: (span) => `dopo ${span} di silenzio`,
  },
  pt: {
    ...{ at: ' às ', on: '', onDate: 'em ' },
    ...{ everyDay: 'todos os dias', workdays: 'de segunda a sexta-feira', every: 'cada ' },
    monthly: (days, isMany) => `${isMany ? 'nos dias' : 'no dia'} ${days} de cada mês`,
    lastDay: 'no último dia de cada mês',
    places: ['1.º', '2.º', '3.º', '4.º', 'último'],
    placed: (which, day) => `${day} (${which} do mês)`,
    yearly: 'todos os anos',
    stepped: (span) => `a cada ${span}`,
    onWeekday: ', ',
    onDay: (day) => `, dia ${day}`,
    next: 'próxima vez',
    ...{ hourly: 'a cada hora', each: 'a cada ' },
    between: (from, to) => ` das ${from} às ${to}`,
    start: 'cada vez que abres a aplicação',
    quiet: (span) => `depois de ${span} de silêncio`,
  },
  zh: {
    ...{ at: '', on: '', onDate: '' },
    ...{ everyDay: '每天', workdays: '每个工作日', every: '每个' },
    monthly: (days) => `每月${days}`,
    dated: (day) => `${day}日`,
    lastDay: '每月最后一天',
    places: ['第一个', '第二个', '第三个', '第四个', '最后一个'],
    placed: (which, day) => `每月${which}${day}`,
    yearly: '每年',
    stepped: (span) => `每${span}`,
    onWeekday: '的',
    onDay: (day) => `的${day}日`,
    next: '下次',
    ...{ hourly: '每小时', each: '每隔' },
    between: (from, to) => `（${from}至${to}）`,
    start: '每次打开应用时',
    quiet: (span) => `安静${span}后`,
  },
}

const of = (locale: string) => tongues[locale.slice(0, 2).toLowerCase()] ?? english
/** Whose names of days and months go with the words around them. */
const namesOf = (locale: string) => (of(locale) === english && !/^en/i.test(locale) ? 'en-GB' : locale)

/**
 * When something comes, as people say it: "tomorrow at 9:00", "every day at 8:00 and 20:00", "jeden Montag um 18:30". One
 * thing may have several rules. Empty where there is no time.
 */
export function whenInWords(given: readonly (StoredRule | null | undefined)[], listener: Listener): string {
  const days = new Map<string, { times: string[]; next: string }>()
  const add = (day: string, time?: string, next = '') => {
    const { times, next: first } = days.get(day) ?? { times: [], next }
    days.set(day, { times: [...times, ...(time ? [time] : [])], next: first })
  }
  const rules = given.filter((rule) => rule !== null && rule !== undefined)
  const moments = rules.filter(isOnce).map((rule) => instantIn(rule.at ?? (rule as WallTime), listener.zone))
  for (const at of moments.sort((one, other) => one - other)) add(dayInWords(at, listener), hourOf(at, listener))
  const series = rules.filter((rule) => !isOnce(rule))
  const together = new Map<string, StoredRule[]>()
  const inOrder = series.sort((one, other) => minuteOf(one) - minuteOf(other) || placeOf(one) - placeOf(other))
  for (const rule of inOrder) {
    const { monthly_day: day, place, skips: _, ...same } = rule
    const key = JSON.stringify([Boolean(day), Boolean(place), same])
    together.set(key, [...(together.get(key) ?? []), rule])
  }
  for (const rules of together.values()) {
    const [day, time, next] = repeated(rules, listener)
    if (day) add(day, time, next)
  }
  const { at } = of(listener.locale)
  const list = new Intl.ListFormat(namesOf(listener.locale))
  const each = Array.from(
    days,
    ([day, { times, next }]) => `${day}${times.length > 0 ? `${at}${list.format(times)}` : ''}${next}`,
  )
  return list.format(each)
}

/** "yesterday at 17:00", "on Friday at 9:00", "on 3 May 2027 at 9:00" */
export function momentInWords(at: number, listener: Listener): string {
  return `${dayInWords(at, listener)}${of(listener.locale).at}${hourOf(at, listener)}`
}

/** "tomorrow", "on Friday", "on 3 May 2027" */
export function dayInWords(at: number, { now, zone, locale }: Listener): string {
  const [day, today] = [partsIn(at, zone), partsIn(now, zone)]
  const apart = [-1, 0, 1].find((days) => dayText(addDays(today, days)) === dayText(day))
  const name = namesOf(locale)
  if (apart !== undefined) return new Intl.RelativeTimeFormat(name, { numeric: 'auto' }).format(apart, 'day')
  // Of a day that is over, "on Tuesday" would be read as the coming one.
  const isNear = utcOf(day) > utcOf(today) && utcOf(day) - utcOf(today) < 7 * 86_400_000
  const form: Intl.DateTimeFormatOptions = isNear
    ? { weekday: 'long' }
    : {
        day: 'numeric',
        month: 'long',
        ...(day.y !== today.y && Math.abs(utcOf(day) - utcOf(today)) > halfAYear && { year: 'numeric' }),
      }
  const { on, onDate } = of(locale)
  return `${isNear ? on : onDate}${new Intl.DateTimeFormat(name, { ...form, timeZone: zone }).format(at)}`
}

const halfAYear = 182 * 86_400_000
const utcOf = ({ y, mo, d }: Day) => Date.UTC(y, mo - 1, d)

const hourForm = { hour: 'numeric', minute: '2-digit' } as const

function hourOf(at: number, { zone, locale }: Listener): string {
  return new Intl.DateTimeFormat(namesOf(locale), { ...hourForm, timeZone: zone }).format(at)
}

/** What the clock on the wall shows, whatever the day. */
function clockTime(text: string | null | undefined, { locale }: Listener): string {
  const { h, m } = parseHhmm(text || '09:00')
  return new Intl.DateTimeFormat(namesOf(locale), { ...hourForm, timeZone: 'UTC' }).format(Date.UTC(2024, 0, 1, h, m))
}

function minuteOf({ time }: StoredRule): number {
  const { h, m } = parseHhmm(time || '00:00')
  return h * 60 + m
}

/** Within its month. The last of its weekdays comes behind the fourth. */
const placeOf = ({ monthly_day: day, place }: StoredRule) => Number(day) || (place === -1 ? 5 : (place ?? 0))

/** Rules that differ in nothing but their day of the month: "on the 1st and 15th", "every first and third Tuesday". */
function repeated(rules: readonly StoredRule[], listener: Listener): [days: string, time?: string, next?: string] {
  const rule = rules[0]!
  const list = (names: readonly string[]) => new Intl.ListFormat(namesOf(listener.locale)).format(names)
  const tongue = of(listener.locale)
  const { kind, every_minutes: minutes, between, monthly_day: day, time } = rule
  if (kind === 'startup') return [tongue.start]
  if (kind === 'idle') return [tongue.quiet(lasting(rule.after_minutes ?? 0, listener))]
  if (minutes) {
    const every = Number(minutes) === 60 ? tongue.hourly : `${tongue.each}${lasting(Number(minutes), listener)}`
    const [from, to] = between ?? []
    return [every + (from && to ? tongue.between(clockTime(from, listener), clockTime(to, listener)) : '')]
  }
  const at = clockTime(time, listener)
  const step = readStep(rule.step)
  if (step) return [everyFew(rule, step, listener), at, step.count === 12 ? '' : nextIn(rule, listener)]
  if (day) {
    const each = rules.map(({ monthly_day }) => Number(monthly_day))
    const isLast = each.every((one) => one === 31)
    return [isLast ? tongue.lastDay : tongue.monthly(list(each.map(tongue.dated ?? String)), each.length > 1), at]
  }
  if (!time) return ['']
  const days = parseDays(rule.days)
  if (rule.place) {
    const places = rules.map(({ place }) => tongue.places.at(place! > 0 ? place! - 1 : -1)!)
    return [tongue.placed(list(places), weekdayNames(days, listener)), at]
  }
  if (days.length === 7) return [tongue.everyDay, at]
  if (days.join() === '1,2,3,4,5') return [tongue.workdays, at]
  return [`${tongue.every}${weekdayNames(days, listener)}`, at]
}

function weekdayNames(days: readonly number[], { locale }: Listener): string {
  const name = new Intl.DateTimeFormat(namesOf(locale), { weekday: 'long', timeZone: 'UTC' })
  // The first of January 2024 was a Monday.
  return new Intl.ListFormat(namesOf(locale)).format(days.map((one) => name.format(Date.UTC(2024, 0, one))))
}

/** "Every 2 weeks on Tuesday", "every 3 days", "every year on 5 May" */
function everyFew({ days, monthly_day: day }: StoredRule, { count, of: unit, from }: Step, listener: Listener): string {
  const tongue = of(listener.locale)
  if (unit === 'month' && count % 12 === 0) {
    const years = count === 12 ? tongue.yearly : tongue.stepped(amountOf(count / 12, 'year', listener), unit)
    const date = new Intl.DateTimeFormat(namesOf(listener.locale), { day: 'numeric', month: 'long', timeZone: 'UTC' })
    return `${years} ${tongue.onDate}${date.format(Date.parse(from))}`
  }
  const on = {
    day: '',
    week: tongue.onWeekday + weekdayNames(parseDays(days), listener),
    month: tongue.onDay(Number(day)),
  }
  return `${tongue.stepped(amountOf(count, unit, listener), unit)}${on[unit]}`
}

/** Nobody can tell which Tuesday it is. */
function nextIn(rule: StoredRule, listener: Listener): string {
  const at = nextFire(rule, listener.now, listener.zone)
  return at ? ` (${of(listener.locale).next} ${dayInWords(at, listener)})` : ''
}

function lasting(minutes: number, listener: Listener): string {
  const isHours = minutes >= 60 && minutes % 60 === 0
  return isHours ? amountOf(minutes / 60, 'hour', listener) : amountOf(minutes, 'minute', listener)
}

const amountOf = (count: number, unit: string, { locale }: Listener) =>
  new Intl.NumberFormat(namesOf(locale), { style: 'unit', unit, unitDisplay: 'long' }).format(count)
