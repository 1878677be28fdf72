import { ordinalIn } from '#rules/asks/follow-ups'
import { unspacedLetter } from '#rules/language/without-blanks'
import { escapePattern, listed } from '#rules/phrases'
import { numberWords } from '#rules/records/amounts'
import { type SayTime, sayInEnglish } from '#rules/says'
import { addDays, type Day, dayOf, daysInMonth, dayText, isRealDay, weekdayOf } from '#rules/time/calendar'
import { dayOfMonth } from '#rules/time/day-of-month'
import { daysBetween, withoutDaysBetween } from '#rules/time/days-between'
import { dateOf } from '#rules/time/said-to-rule'
import { latestDays, pastDayIn } from '#rules/time/spoken-days'
import { timeFrom } from '#rules/time/spoken-time'
import { piecesOf } from '#rules/time/time-pieces'
import { beforeMonthAlone } from '#rules/time/time-words'
import { once } from '#rules/worked-out-once'

/** A stretch of days that have been, both ends included, as texts. */
export interface Period {
  from: string
  to: string
  /** "this week", to say it back in the language that was asked for. */
  name: string
}

/** Of a day as text. Without a period, all days are meant. */
export const isWithin = (day: string, period?: Pick<Period, 'from' | 'to'> | null): boolean =>
  !period || (day >= period.from && day <= period.to)

const languages = 'en de es fr it pt nl da sv nb fi pl cs ro hu tr ru uk el ar he hi id vi th zh ja ko'.split(' ')

/** What the platform doesn't know, since people say it otherwise than the books. */
const spoken: Readonly<Record<string, string>> = {
  'week 0': `这周, 这个星期, 这星期, 這週, in dieser woche, in this week, rest of the week, rest der woche, resto de la semana, reste de la semaine,
    resto della settimana, sta settimana, resto da semana, essa semana, nessa semana`,
  'week -1':
    'past week, letzten woche, vorige woche, vergangene woche, vergangenen woche, 上周, 上个星期, 上星期, 上週, semana passada',
  'month 0':
    'diesem monat, 这个月, 這個月, rest of the month, rest des monats, resto del mes, reste du mois, resto del mese, sto mese, resto do mês, esse mês, nesse mês, beginning of the month, start of the month, monatsanfang, anfang des monats, principio de mes, principios de mes, début du mois, inizio del mese, início do mês',
  'month -1':
    'vorigen monat, vergangenen monat, letzten monats, zeszłego miesiąca, ubiegłego miesiąca, 上个月, 上個月, le mois dernier',
  'week 1':
    'coming week, kommende woche, kommenden woche, nächster woche, semana que viene, próxima semana, la semaine qui vient, semana que vem, settimana prossima, 下周, 下个星期, 下星期, 下週',
  'month 1': 'nächsten monat, kommenden monat, mes que viene, mês que vem, 下个月, 下個月',
  'year 0':
    'diesem jahr, 今年, esse ano, nesse ano, beginning of the year, start of the year, jahresbeginn, jahresanfang, anfang des jahres, principio de año, principios de año, début de l année, inizio dell anno, inizio anno, início do ano, 年初',
  'year -1': 'vorigen jahr, voriges jahr, letzten jahr, vergangenen jahr, 去年',
}

type Span = 'week' | 'month' | 'year'

interface Named {
  text: string
  span: Span
  /** Less than 0 for one that is to come. */
  back: number
}

const names = once(allNames)
let days: { text: string }[] | undefined
let months: { text: string; mo: number }[] | undefined

function allNames(): Named[] {
  const found = languages.flatMap((language) => {
    const form = new Intl.RelativeTimeFormat(language, { numeric: 'auto' })
    return (['week', 'month', 'year'] as const).flatMap((span) =>
      [0, -1, 1].map((step) => ({ text: plain(form.format(step, span)), span, back: -step })),
    )
  })
  const others = Object.entries(spoken).flatMap(([key, words]) => {
    const [span, step] = key.split(' ') as [Span, string]
    return listed(words).map((text) => ({ text: plain(text), span, back: -Number(step) }))
  })
  // Some languages know no word for it, and count: "1 week ago".
  return [...others, ...found].filter(({ text }) => text.trim() && !/\d/.test(text))
}

/** With a blank on both sides, in lower case. */
export function monthNames(): readonly { text: string; mo: number }[] {
  months ??= allMonths()
  return months
}

/** "By June", in whatever language. */
export function namesMonth(text: string): boolean {
  const said = plain(text)
  return monthNames().some((month) => said.includes(month.text))
}

function allMonths(): { text: string; mo: number }[] {
  const inBooks = languages.flatMap((language) => {
    const form = new Intl.DateTimeFormat(language, { month: 'long', timeZone: 'UTC' })
    const names = Array.from({ length: 12 }, (_, place) => ({
      text: plain(form.format(Date.UTC(2024, place, 1))),
      mo: place + 1,
    }))
    return names.filter(({ text }) => !/\d/.test(text))
  })
  return [...inBooks, ...alsoSaid]
}

/** As Austria and South Tyrol have them. */
const alsoSaid = [
  { text: ' jänner ', mo: 1 },
  { text: ' feber ', mo: 2 },
]

/** Single blanks between words and at both ends, so that a phrase is found as a whole. */
const plain = (text: string) =>
  ` ${text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .replace(/(?<=(?:^| )(?:this|last|next|past) )(?:wk|mth|yr)(?= |$)/g, (short) => inFull[short]!)
    .trim()} `
const inFull: Readonly<Record<string, string>> = { wk: 'week', mth: 'month', yr: 'year' }
const holds = (text: string, phrase: string) => text.includes(unspacedLetter.test(phrase) ? phrase.trim() : phrase)

/** "The last 7 days", "these three days" */
const ago =
  / (?:last|past|these|letzten?|vergangenen|diese[nr]?|últimos|estos|derniers|ces|ultimi|questi) (\p{L}+|\d{1,3}) (?:days|tage|tagen|días|jours|giorni|dias) | (\p{L}+|\d{1,3}) (?:derniers jours|últimos días) |(?:最近|过去|過去) ?(\d{1,3}) ?[天日]/u
/** "The last two weeks", "las últimas 3 semanas", "les deux dernières semaines" */
const weeksAgo =
  / (?:last|past|letzten?|vergangenen|últimas|ultime) (\p{L}+|\d{1,2}) (?:weeks|wochen|semanas|settimane) | (\p{L}+|\d{1,2}) (?:dernières semaines|últimas semanas) | (?:last|past) (fortnight) /u

function daysBack(said: string): number {
  const [days = '', weeks = ''] = [ago, weeksAgo].map((form) => form.exec(said)?.slice(1).find(Boolean) ?? '')
  const counted = (count: string) => numberWords.get(count) ?? Number(count)
  return counted(days) || 7 * (weeks === 'fortnight' ? 2 : counted(weeks)) || 0
}

const withoutDaysBack = (said: string): string =>
  daysBack(said) ? said.replace(ago, ' ').replace(weeksAgo, ' ') : said

/** Null where a text names none. Whoever tells it gives the words to name it. */
export function periodIn(text: string, today: Day, say = sayInEnglish): Period | null {
  const periodOf = (part: string) => oneIn(part, today, say)
  return bothIn(text, periodOf) ?? periodOf(text)
}

/** "Yesterday and today", "the rest of the week and next week": one right behind the other. */
function bothIn(text: string, periodOf: (part: string) => Period | null): Period | null {
  const [, before = '', link = '', behind = ''] = /^(.*\S)(\s(?:and|und|y|et|e)\s)(\S.*)$/iu.exec(text) ?? []
  const [one, other] = link ? [before, behind].map(periodOf) : []
  if (!one || !other) return null
  const [first, last] = one.from <= other.from ? [one, other] : [other, one]
  const isNext = dayText(addDays(dayOf(first.to)!, 1)) === last.from
  return isNext ? { from: first.from, to: last.to, name: `${one.name}${link}${other.name}` } : null
}

function oneIn(text: string, today: Day, say: SayTime): Period | null {
  const said = plain(text)
  const count = daysBack(said)
  if (count)
    return { from: dayText(addDays(today, 1 - count)), to: dayText(today), name: say('period.lastDays', { count }) }
  const both = daysBetween(text, today)
  if (both) return { from: dayText(both.from), to: dayText(both.to), name: stretchName(both.from, both.to, say) }
  const week = weekOfMonth(said, today, say)
  if (week) return week
  const begun = begunIn(text, today)
  if (begun) return { from: dayText(begun), to: dayText(today), name: stretchName(begun, today, say) }
  const found = spanNamed(said)
  if (found && found.back >= 0) return spanOf(found.span, found.back, today, say)
  const saturday = saturdayIn(text, today)
  if (saturday) {
    const sunday = addDays(saturday, 1)
    return { from: dayText(saturday), to: dayText(sunday), name: stretchName(saturday, sunday, say) }
  }
  const day = dayNamedIn(text, today)
  if (day) return { from: dayText(day), to: dayText(day), name: dayName(day, today, say) }
  // "May" and "march" are other words too, so they need one before them.
  const month = monthNames().find(({ text }) =>
    text.length > 7
      ? holds(said, text)
      : holds(said, ` in${text}`) || holds(said, ` im${text}`) || holds(said, ` en${text}`),
  )
  return month ? monthOf(month.mo, today, say) : null
}

/** With which the weekend began that is meant: "last weekend", and on a Sunday "this weekend" is today's. */
function saturdayIn(text: string, today: Day): Day | null {
  if (!weekend.test(text) || (notTheComing.test(text) && !isLast.test(text))) return null
  const isNow = weekdayOf(today) > 5 && !isLast.test(text)
  return addDays(today, (isNow ? 6 : -1) - weekdayOf(today))
}

/** "The first week of January" has its first seven days, and "the last" the last ones. */
function weekOfMonth(said: string, today: Day, say: SayTime): Period | null {
  const [, which = '', named = ''] = ofMonth.exec(said) ?? []
  const { mo, place } = weekIn(which, named) ?? {}
  if (!mo || !place) return null
  const { from } = monthOf(mo, today, say)
  const first = dayOf(from)!
  const d = place < 0 ? daysInMonth(first.y, mo) - 6 : 7 * place - 6
  const [begin, end] = [
    { ...first, d },
    { ...first, d: Math.min(d + 6, daysInMonth(first.y, mo)) },
  ]
  return isRealDay(begin) ? { from: dayText(begin), to: dayText(end), name: stretchName(begin, end, say) } : null
}
const weekIn = (which: string, named: string) => {
  const [mo, place] = [monthNames().find(({ text }) => text === ` ${named} `)?.mo, ordinalIn(which)]
  return mo && place ? { mo, place } : null
}
const ofMonth = / (\S+) (?:week|woche|semana|semaine|settimana) (?:(?:of|in|im|de|d|di|do|des|del) )?(\p{L}+) /u

/** "Since Monday", "depuis hier", "seit dem 1. Juni", and not "since I paid on Monday": the day stands right behind it. */
function begunIn(text: string, today: Day): Day | null {
  const [, behind = ''] = since.exec(text) ?? []
  const span = behind ? spanNamed(plain(text)) : undefined
  const isPast = span !== undefined && span.back > 0
  // "Quanto pesava a mãe da Ana ontem?", "what came from Ann yesterday"
  const [first = '', ...others] = behind.replace(ofDay, '').split(/\s+/)
  const isApart = !dayNamedIn(first, today) && dayNamedIn(others.join(' '), today) !== null
  const named = isApart ? null : dayNamedIn(behind, today)
  const day = isPast ? dayOf(spanOf(span.span, span.back, today, sayInEnglish).from) : named
  return day && dayText(day) < dayText(today) ? day : null
}
const leadsToDay = 'the|de[mnr]|el|la|le|last|letzte[nmr]?|this|diese[mr]|este|ce|questo'
const ofDay = new RegExp(`^(?:${leadsToDay})\\s+`, 'iu')
const since = new RegExp(
  `(?<!\\p{L})(?:since|seit|desde|depuis|da|dal|dall['’]|from|ab)\\s*((?:(?:${leadsToDay})\\s+)?[\\p{L}\\d.]+(?:\\s+(?:de\\s+)?[\\p{L}\\d]+)?)`,
  'iu',
)

/** "Since then", "since I got paid": where nothing else names these days, only who has read the talk knows them. */
export const saysSince = (text: string): boolean =>
  /(?<!\p{L})(?:since|seit|seitdem|seither|desde|depuis|dal|da quando|da allora)(?!\p{L})/iu.test(text)

/** "Hurts since Friday" speaks of the one that has been. "From Friday on" may be still to come. */
export const withoutSince = (text: string): string => text.replace(sinceDay, ' ')
const sinceDay = /(?<!\p{L})(?:since|seit|depuis)\s+(?:(?:last|letzte[nmr]?|the|de[mnr]|le)\s+)?[\p{L}\d]+/giu

const stretchName = (from: Day, to: Day, { tongue }: SayTime): string =>
  new Intl.DateTimeFormat(tongue, { day: 'numeric', month: 'long', timeZone: 'UTC' }).formatRange(
    Date.UTC(from.y, from.mo - 1, from.d),
    Date.UTC(to.y, to.mo - 1, to.d),
  )

function spanNamed(said: string): Named | undefined {
  return names().find((one) => holds(said, one.text))
}

const weekend =
  /(?<!\p{L})(?:week-?end|wochenende|(?:el|este) finde|fin de semana|fine settimana|fim de semana)(?!\p{L})/iu
/** "Next weekend" is that one for some, and the one after it for others. */
const notTheComing =
  /(?<!\p{L})(?:next|last|past|every|each|nächste[sn]?|letzte[sn]?|jede[sn]?|próximo|pasado|cada|prochain|dernier|chaque|prossimo|scorso|ogni|passado|todo)(?!\p{L})|übernächste|after next/iu

const isLast = /(?<!\p{L})(?:last|past|letzte[sn]?|vergangene[sn]?|pasado|dernier|scorso|passado)(?!\p{L})/iu

/** The stretch that is still to come, from today on: "this week", "next month". */
export function aheadIn(text: string, today: Day, say = sayInEnglish): Period | null {
  const periodOf = (part: string) => oneAheadIn(part, today, say)
  return bothIn(text, periodOf) ?? periodOf(text)
}

function oneAheadIn(text: string, today: Day, say: SayTime): Period | null {
  if (weekend.test(text) && !notTheComing.test(text)) {
    const sunday = addDays(today, 7 - weekdayOf(today))
    const from = weekdayOf(today) === 7 ? today : addDays(sunday, -1)
    return { from: dayText(from), to: dayText(sunday), name: stretchName(from, sunday, say) }
  }
  const found = spanNamed(plain(text))
  if (!found || found.back > 0) return null
  const period = spanOf(found.span, found.back, today, say)
  return found.back === 0 ? { ...period, from: dayText(today) } : period
}

/**
 * The same for whoever wants to see what comes. From Friday on next to nothing is left of "this week", so that it is seven
 * days then. What ends, changes or deletes something takes `aheadIn`: the days after Sunday were not meant for sure.
 */
export function comingIn(text: string, today: Day, say = sayInEnglish): Period | null {
  const last = dayUntil(text, today)
  if (last) return { from: dayText(today), to: dayText(last), name: stretchName(today, last, say) }
  const period = aheadIn(text, today, say)
  const sunday = dayText(addDays(today, 7 - weekdayOf(today)))
  const isThisWeek = period?.from === dayText(today) && period.to === sunday && spanNamed(plain(text))?.span === 'week'
  if (!isThisWeek || weekdayOf(today) < 5 || /[周週]末/.test(text)) return period
  const sixMore = addDays(today, 6)
  return { from: period.from, to: dayText(sixMore), name: stretchName(today, sixMore, say) }
}

/** "What's on until Tuesday?", "qu'est-ce qui s'en vient d'ici mardi ?": all days until then, and not that one alone. */
export function dayUntil(text: string, today: Day): Day | null {
  const [, behind = ''] = untilThen.exec(text) ?? []
  const { said } = (behind && timeFrom(piecesOf(behind), 0)) || {}
  const day = said && !said.every && (said.weekdays?.length ?? 0) < 2 ? dateOf(said, today) : null
  return day && dayText(day) > dayText(today) ? day : null
}
const untilThen =
  /(?<!\p{L})(?:until|till?|by|between now and|bis(?: zum)?|hasta(?: el)?|de aquí al?|d['’]ici(?: [àa]| au)?|jusqu['’]? ?(?:[àa]u?)|entro|da qui a|fino (?:al?|alla)|at[ée](?: [oa])?)\s+([\p{L}\d].{0,40})/iu

/** "In March", "what's left for March", "March": the next one. */
export function monthAheadIn(text: string, today: Day, say = sayInEnglish): Period | null {
  const said = plain(text)
  const month = monthNames().find(({ text }) => said === text || leadsToMonth.some((lead) => holds(said, lead + text)))
  if (!month) return null
  const { mo } = month
  const y = today.y + (mo < today.mo ? 1 : 0)
  return wholeMonth(y, mo, say)
}

const leadsToMonth = [' in', ' im', ' en', ' em', ' a', ' for', ' für', ' para', ' pour', ' per']

const relative = (step: number, span: Span | 'day', language: string) =>
  new Intl.RelativeTimeFormat(language, { numeric: 'auto' }).format(step, span)

function spanOf(span: Span, back: number, today: Day, { tongue }: SayTime): Period {
  const name = relative(-back, span, tongue)
  const as = (from: Day, to: Day) => ({ from: dayText(from), to: dayText(to), name })
  if (span === 'week') {
    const monday = addDays(today, 1 - weekdayOf(today) - 7 * back)
    return as(monday, addDays(monday, 6))
  }
  if (span === 'year') return as({ y: today.y - back, mo: 1, d: 1 }, { y: today.y - back, mo: 12, d: 31 })
  const { y, mo } = addDays({ ...today, mo: today.mo - back, d: 1 }, 0)
  return as({ y, mo, d: 1 }, { y, mo, d: daysInMonth(y, mo) })
}

/** The latest month of that name. */
const monthOf = (mo: number, today: Day, say: SayTime): Period => wholeMonth(today.y - (mo > today.mo ? 1 : 0), mo, say)

function wholeMonth(y: number, mo: number, say: SayTime): Period {
  const name = new Intl.DateTimeFormat(say.tongue, { month: 'long', year: 'numeric', timeZone: 'UTC' })
  return {
    from: dayText({ y, mo, d: 1 }),
    to: dayText({ y, mo, d: daysInMonth(y, mo) }),
    name: say('period.month', { month: name.format(Date.UTC(y, mo - 1, 1)) }),
  }
}

const before =
  /(?<!\p{L})(?:day before yesterday|vorgestern|anteayer|antier|avant-hier|avantieri|anteontem)(?!\p{L})|前天|一昨日/iu
const lastNight =
  /(?<!\p{L})(?:last night|letzte nacht|gestern abend|anoche|hier soir|ieri sera|ontem à noite)(?!\p{L})|昨晚/iu
/** “Slept 6, and 7 the night before”: that is the one before last night. */
export const nightBefore: RegExp =
  /(?<!\p{L})(?:(?:the )?night before|(?:die |in der )?nacht davor|vorletzte nacht|la noche (?:anterior|antes|de antes)|(?:la nuit|le soir) (?:d['’]avant|précédente?)|la (?:notte|sera) (?:prima|precedente)|(?:a |na )?noite (?:anterior|passada antes))(?!\p{L})/iu
/** The year may be left out, and the day comes first where the language has it so. */
const written =
  /(?<!\d)(?:(?<y>\d{4})-(?<m>\d{2})-(?<d>\d{2})|(?<day>\d{1,2})\.\s?(?<month>\d{1,2})\.(?<year>\d{4})?)(?!\d)/

/** "55 euros for the lesson, same as Monday" was paid today, and "138/85, better than yesterday" measured. */
const besideDay = String.raw`(?:\s(?:on|last|am|letzten?|el|le|la|au|na))*`
const likeThen = new RegExp(
  String.raw`(?<!\p{L})(?:(?:(?:same|just) (?:as|like)|like|than|wie|als|comme|como|igual que|come)${besideDay}\s|(?:${[
    String.raw`(?:más|mas|menos|mejor|peor|mayor|menor|mais|melhor|pior|maior)(?:\s\p{L}+)?\s(?:do\s)?que${besideDay}\s`,
    String.raw`(?:plus|moins|mieux|pire|meilleure?)(?:\s\p{L}+)?\squ(?:e${besideDay}\s|['’]\s?)`,
    String.raw`(?:più|piu|meno|meglio|peggio|migliore|peggiore)(?:\s\p{L}+)?\s(?:di|che)${besideDay}\s`,
    String.raw`(?:beter|meer|minder|slechter|hoger|lager)(?:\s\p{L}+)?\sdan${besideDay}\s`,
  ].join('|')}))\p{L}+(?!\p{L})`,
  'giu',
)

/** The latest such day that has been: nobody tells what they did tomorrow. */
export function dayNamedIn(said: string, today: Day): Day | null {
  const text = said.replace(likeThen, ' ')
  const { y, m, d, day, month, year } = written.exec(text)?.groups ?? {}
  if (y) return dayOf(`${y}-${m}-${d}`)
  if (day) {
    const inYear = (y: number) => ({ y, mo: Number(month), d: Number(day) })
    const found = year ? [inYear(Number(year))] : [inYear(today.y), inYear(today.y - 1)]
    return found.find((one) => isRealDay(one) && dayText(one) <= dayText(today)) ?? null
  }
  if (before.test(text)) return addDays(today, -2)
  if (lastNight.test(text) || nightBefore.test(text)) return addDays(today, -1)
  const ofLast = dayOfLastMonth().exec(text)?.slice(1).find(Boolean)
  if (ofLast) {
    const last = { ...addDays({ ...today, d: 1 }, -1), d: Number(ofLast) }
    return isRealDay(last) ? last : null
  }
  return dayAndMonth(text, today) ?? pastDayIn(text, today) ?? dayBack(text, today)
}

const dayOfLastMonth = once(() =>
  dayOfMonth(names().flatMap(({ text, span, back }) => (span === 'month' && back === 1 ? text.trim() : []))),
)

const backs = once(allBacks)

/** "Last week", "two days ago", "vor einer Woche", as the platform knows to say it. */
function allBacks() {
  const count = `(\\d{1,2}|einer|${[...numberWords.keys()].join('|')})`
  // Most languages begin with the number: its many words are tried once for all of them, and not once for each.
  const counted = (span: Span | 'day') => {
    const behind = new Map<string, Set<string>>()
    for (const language of languages) {
      const form = new Intl.RelativeTimeFormat(language)
      for (const back of [1, 2]) {
        const parts = form.formatToParts(-back, span)
        const at = parts.findIndex(({ type }) => type === 'integer')
        const textOf = (those: typeof parts) => escapePattern(those.map(({ value }) => value).join(''))
        const lead = textOf(parts.slice(0, at))
        if (at >= 0) behind.set(lead, (behind.get(lead) ?? new Set()).add(textOf(parts.slice(at + 1))))
      }
    }
    return Array.from(behind, ([lead, ends]) => `${lead}${count}(?:${[...ends].join('|')})`)
  }
  return (['day', 'week', 'month', 'year'] as const).map((span) => {
    const named = names().flatMap((one) => (one.span === span && one.back === 1 ? one.text.trim() : []))
    const [unspaced, spaced] = [true, false].map((is) => named.filter((text) => unspacedLetter.test(text) === is))
    const apart = [...new Set([...spaced!, ...counted(span)])].join('|')
    return { span, pattern: new RegExp([`${ofThen}(?:${apart})(?!['’]?\\p{L})`, ...unspaced!].join('|'), 'giu') }
  })
}

/** "Last month's rent" and "80 for last week" are paid today, and "more than last week" tells of another run. */
const ofThen = String.raw`(?<!\p{L})(?<!(?<!\p{L})(?:from|for|of|than|as|like|since|until|vom|von|für|als|wie|seit|bis|del?|du|di|da|dalla|do|pour|per|para|por|que|che|comme|como|desde|depuis|van|voor|dan|sinds)\s(?:(?:the|der|dem|den|el|la|le|il|de)\s)?)`

/** What was counted last week counts for the day a week ago. */
function dayBack(text: string, today: Day): Day | null {
  for (const { pattern, span } of backs()) {
    const [found] = text.matchAll(pattern)
    if (!found) continue
    const said = found.slice(1).find(Boolean)?.toLowerCase() ?? ''
    const count = numberWords.get(said) ?? (Number(said) || 1)
    if (span === 'day' || span === 'week') return addDays(today, -Math.round(count * (span === 'week' ? 7 : 1)))
    const { y, mo } = addDays({ ...today, mo: today.mo - count * (span === 'year' ? 12 : 1), d: 1 }, 0)
    return { y, mo, d: Math.min(today.d, daysInMonth(y, mo)) }
  }
  return null
}

/** "on 12 December", "am 12. Dezember", "December 12th", "el 3 de marzo". */
let monthDays: RegExp | undefined

function monthDay(): RegExp {
  const names = allMonthNames()
  monthDays ??= new RegExp(
    `(?<![\\p{L}\\d])(?:(?<first>\\d{1,2})(?:st|nd|rd|th|\\.|º)?\\s?(?:of |de )?(?<month>${names})|(?<named>${names})\\s?(?<last>\\d{1,2})(?:st|nd|rd|th|日)?)(?![\\p{L}\\d])`,
    'iu',
  )
  return monthDays
}

const allMonthNames = () => [...new Set(monthNames().map(({ text }) => text.trim()))].join('|')

let counts: RegExp | undefined

/** Of "bis April 10 Bücher" the month is left, with what is counted. */
export function withoutCounts(text: string): string {
  counts ??= new RegExp(`(?<=(?<!\\p{L})(?:${beforeMonthAlone}) (?:${allMonthNames()}) )\\d{1,3}(?= \\p{L})`, 'giu')
  return text.replace(counts, '…')
}

function dayAndMonth(text: string, today: Day): Day | null {
  const { first, last, month, named } = monthDay().exec(text)?.groups ?? {}
  const d = Number(first ?? last)
  const name = ` ${(month ?? named ?? '').toLowerCase()} `
  const mo = monthNames().find((one) => one.text === name)?.mo
  const found = mo ? [today.y, today.y - 1].map((y) => ({ y, mo, d })) : []
  return found.find((one) => isRealDay(one) && dayText(one) <= dayText(today)) ?? null
}

const clock =
  /(?<![\d.,])\d{1,2}(?::\d{2})?\s?(?:[ap]m|uhr|o'?clock|点|時)(?![\p{L}])|(?<!\p{L})(?:at|um|gegen|a las|from|von)\s\d{1,2}(?::\d{2})?(?:\s(?:to|bis|a)\s\d{1,2}(?::\d{2})?)?(?=\s*(?:[.,!](?!\d)|$))|(?<!\p{L}|\dh\s)(?:(?:d?alle|à|às)\s\d{1,2}(?::\d{2}|\s?h(?:\d{2})?)|(?:a|as|de|vers)\s\d{1,2}\s?h(?:\d{2})?)(?:\s(?:alle|às|as|à|a)\s\d{1,2}(?::\d{2}|\s?h(?:\d{2})?)?)?(?=\s*(?:[.,!](?!\d)|$))/giu

let eachDate: RegExp[] | undefined
/** “Lieber am 12.”, and neither “8 am 12.” nor “I am 42.” */
const germanDay = /(?<![\p{L}\d]|\d |(?<!\p{L})i )(?:am|vom|zum|de[mn]) \d{1,2}\.(?!\d)/u

/** The numbers of a date or a time count nothing, nor do those of the second one in "2027-12-01 to 2027-12-09". What is left stays where it was. */
export function withoutDates(text: string): string {
  const blank = (found: string) => ' '.repeat(found.length)
  eachDate ??= [written, dayOfLastMonth(), monthDay(), germanDay, clock, nightBefore].map(
    ({ source }) => new RegExp(source, 'giu'),
  )
  const rest = eachDate.reduce((left, pattern) => left.replace(pattern, blank), text)
  return backs().reduce((left, { pattern }) => left.replace(pattern, blank), rest)
}

const ofWeekend = new RegExp(`(?:${isLast.source}\\s)?${weekend.source}(?:\\s${isLast.source})?`, 'giu')

/** In lower case, without the words that name a day or a stretch of time. */
export function withoutPeriods(text: string): string {
  // "Aujourd'hui" is no single word here.
  days ??= latestDays().map(([name]) => ({ text: plain(name) }))
  return [...names().filter(({ back }) => back >= 0), ...days, ...monthNames()].reduce(
    (said, one) =>
      holds(said, one.text) ? said.replace(unspacedLetter.test(one.text) ? one.text.trim() : one.text, ' ') : said,
    withoutDaysBack(plain(withoutDaysBetween(text).replace(ofWeekend, ' '))).replace(ofMonth, (found, which, named) =>
      weekIn(which, named) ? ' ' : found,
    ),
  )
}

function dayName(day: Day, today: Day, say: SayTime): string {
  const { tongue } = say
  const text = dayText(day)
  if (text === dayText(today)) return relative(0, 'day', tongue)
  if (text === dayText(addDays(today, -1))) return relative(-1, 'day', tongue)
  const isEnglish = tongue === 'en'
  const form = new Intl.DateTimeFormat(isEnglish ? 'en-GB' : tongue, {
    ...{ weekday: 'long', day: 'numeric', month: 'long', timeZone: 'UTC' },
  })
  const name = form.format(Date.UTC(day.y, day.mo - 1, day.d))
  return say('period.day', { day: isEnglish ? name.replace(',', '') : name })
}
