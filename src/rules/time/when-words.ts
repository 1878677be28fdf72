import { addDays, type Day, dayText, instantIn, partsIn, type WallTime } from '#rules/time/calendar'
import { isOnce, parseDays, parseHhmm, type StoredRule } from '#rules/time/schedule'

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
  monthly: (day: number) => string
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
  monthly: (day) => `on day ${day} of every month`,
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
    monthly: (day) => `jeden Monat am ${day}.`,
    ...{ hourly: 'jede Stunde', each: 'alle ' },
    between: (from, to) => ` von ${from} bis ${to}`,
    start: 'jedes Mal, wenn du die App öffnest',
    quiet: (span) => `nach ${span} Ruhe`,
  },
  es: {
    ...{ at: ' a las ', on: 'el ', onDate: 'el ' },
    ...{ everyDay: 'todos los días', workdays: 'de lunes a viernes', every: 'cada ' },
    monthly: (day) => `el día ${day} de cada mes`,
    ...{ hourly: 'cada hora', each: 'cada ' },
    between: (from, to) => ` de ${from} a ${to}`,
    start: 'cada vez que abras la aplicación',
    quiet: (span) => `tras ${span} de silencio`,
  },
  fr: {
    ...{ at: ' à ', on: '', onDate: 'le ' },
    ...{ everyDay: 'tous les jours', workdays: 'du lundi au vendredi', every: 'chaque ' },
    monthly: (day) => `le ${day} de chaque mois`,
    ...{ hourly: 'toutes les heures', each: 'toutes les ' },
    between: (from, to) => ` de ${from} à ${to}`,
    start: "chaque fois que tu ouvres l'application",
    quiet: (span) => `après ${span} de silence`,
  },
  it: {
    ...{ at: ' alle ', on: '', onDate: 'il ' },
    ...{ everyDay: 'ogni giorno', workdays: 'dal lunedì al venerdì', every: 'ogni ' },
    monthly: (day) => `il ${day} di ogni mese`,
    ...{ hourly: 'ogni ora', each: 'ogni ' },
    between: (from, to) => ` dalle ${from} alle ${to}`,
    start: "ogni volta che apri l'app",
    quiet: (span) => `dopo ${span} di silenzio`,
  },
  pt: {
    ...{ at: ' às ', on: '', onDate: 'em ' },
    ...{ everyDay: 'todos os dias', workdays: 'de segunda a sexta-feira', every: 'cada ' },
    monthly: (day) => `no dia ${day} de cada mês`,
    ...{ hourly: 'a cada hora', each: 'a cada ' },
    between: (from, to) => ` das ${from} às ${to}`,
    start: 'cada vez que abres a aplicação',
    quiet: (span) => `depois de ${span} de silêncio`,
  },
  zh: {
    ...{ at: '', on: '', onDate: '' },
    ...{ everyDay: '每天', workdays: '每个工作日', every: '每个' },
    monthly: (day) => `每月${day}日`,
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
  const days = new Map<string, string[]>()
  const add = (day: string, time?: string) => days.set(day, [...(days.get(day) ?? []), ...(time ? [time] : [])])
  const rules = given.filter((rule) => rule !== null && rule !== undefined)
  const moments = rules.filter(isOnce).map((rule) => instantIn(rule.at ?? (rule as WallTime), listener.zone))
  for (const at of moments.sort((one, other) => one - other)) add(dayInWords(at, listener), hourOf(at, listener))
  const series = rules.filter((rule) => !isOnce(rule))
  for (const rule of series.sort((one, other) => minuteOf(one) - minuteOf(other))) {
    const [day, time] = repeated(rule, listener)
    if (day) add(day, time)
  }
  const { at } = of(listener.locale)
  const list = new Intl.ListFormat(namesOf(listener.locale))
  return list.format(Array.from(days, ([day, times]) => (times.length > 0 ? `${day}${at}${list.format(times)}` : day)))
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
  const isNear = Math.abs(utcOf(day) - utcOf(today)) < 7 * 86_400_000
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

function repeated(rule: StoredRule, listener: Listener): [days: string, time?: string] {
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
  if (day) return [tongue.monthly(Number(day)), at]
  if (!time) return ['']
  const days = parseDays(rule.days)
  if (days.length === 7) return [tongue.everyDay, at]
  if (days.join() === '1,2,3,4,5') return [tongue.workdays, at]
  const name = new Intl.DateTimeFormat(namesOf(listener.locale), { weekday: 'long', timeZone: 'UTC' })
  // The first of January 2024 was a Monday.
  const names = days.map((one) => name.format(Date.UTC(2024, 0, one)))
  return [`${tongue.every}${new Intl.ListFormat(namesOf(listener.locale)).format(names)}`, at]
}

function lasting(minutes: number, { locale }: Listener): string {
  const [count, unit] = minutes >= 60 && minutes % 60 === 0 ? [minutes / 60, 'hour'] : [minutes, 'minute']
  return new Intl.NumberFormat(namesOf(locale), { style: 'unit', unit, unitDisplay: 'long' }).format(count)
}
