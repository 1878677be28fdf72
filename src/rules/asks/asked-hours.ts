import { argumentsFor, wholeTime } from '#rules/asks/reminder-asks'
import { oneLine, textOf } from '#rules/text'
import { addDays, type Day, dayOf, dayText, twoDigits } from '#rules/time/calendar'

const clock = String.raw`(?:las? |les )?(\d{1,2})(?:(?:[:.]|h(?=\d))([0-5]\d))?(?![\d:])\s?(a\.?m\b\.?|p\.?m\b\.?|uhr|h\b|o'?clock|点)?`
const range = `${clock}\\s?(?:and|to|until|till|und|bis|y|a|hasta|et|à|-|–|到|至)\\s?(?:早上)?${clock}`
const between = '(?:(?:between|from|zwischen|von|entre|desde|de|从)\\s?)?(?:晚上)?'
const but = '(?:,? (?:but|just|aber|nur|pero|mais))?,?'
const only = '(?:(?:only|nur|solo|sólo|seulement) )?'
const not = `${but} (?:not|never|except|nicht|nie|außer|ausser|no|nunca|salvo|excepto|pas|jamais|sauf)(?: during)?`
const night =
  '(?:at night|by night|overnight|the night|nachts|in der nacht|über nacht|de noche|por la noche|por las noches|la nuit|pendant la nuit)'
const silent = '(?:之间)?(?:不要|别|不用)(?:提醒|打扰|通知)?我?'

const span = '(?:stunden?|hours?|horas?|heures?|ore|minutes?|minuten?|minutos?|minuti)'

/** Each with whether it names the hours of silence, and whether bare numbers can be nothing but hours there. */
const ranges: readonly [pattern: RegExp, isQuiet: boolean, isOfHours?: true][] = [
  [new RegExp(`${not} ${between}${range}`, 'iu'), true],
  [new RegExp(`[,，]?\\s?但?是?${between}${range}${silent}`, 'iu'), true],
  [new RegExp(`${but} ${only}(?:between|from|zwischen|von|entre|de|从)\\s?${range}`, 'iu'), false],
  // "Every 2 hours between 9 and 18", and not "every hour do between 10 and 20 push-ups"
  [
    new RegExp(`(?<=${span}),? ${only}(?:between|from|zwischen|von|entre|desde|de|tra le|dalle) ${range}`, 'iu'),
    false,
    true,
  ],
]
const day = '(?:during the day|by day|tagsüber|während des tages|durante el día|de día|pendant la journée|la journée)'
const daytime = new RegExp(
  `${not} ${night}(?!\\p{L})|,? (?:aber )?nachts (?:bitte )?nicht(?!\\p{L})|${but} ${only}${day}(?!\\p{L})|[,，]?\\s?但?是?(?:晚上|夜里|夜间|半夜)${silent}`,
  'iu',
)
const evening = new RegExp(
  `${not} (?:after|later than|nach|später als|después de|más tarde de|après)\\s?${clock}`,
  'iu',
)

const longest = 400

/**
 * The hours of the day in which something may come that comes again and again, and the message without them: "every
 * hour, but not at night". Ordinary ranges are left alone, as in "do 10 to 20 push-ups".
 */
export function askedHours(message: string): { rest: string; between: [string, string] } | null {
  const text = message.length > longest ? '' : oneLine(message)
  const without = (part: string) => oneLine(text.replace(part, ' ')).replace(/ (?=[.!?,。])/g, '')
  for (const [pattern, isQuiet, isOfHours] of ranges) {
    const found = pattern.exec(text)
    const hours = found && hoursOf(found.slice(1), isQuiet, isOfHours)
    if (hours) return { rest: without(found[0]), between: isQuiet ? [hours[1], hours[0]] : hours }
  }
  const late = evening.exec(text)
  const silence = late && hoursOf([...late.slice(1), '7', '00'], true)
  if (silence && silence[0] > '16') return { rest: without(late[0]), between: ['07:00', silence[0]] }
  const found = daytime.exec(text)
  return found && { rest: without(found[0]), between: ['07:00', '22:00'] }
}

const untilThen = new RegExp(
  `(?:^|\\s)${only}(?:until|till|bis|hasta|jusqu['’]à|fino alle?|até(?: [àa]s?)?) ${clock}\\s*$`,
  'iu',
)

/** The same of what comes every few hours: "until 18:00" is the end of each of its days there. */
export function hoursOfRhythm(said: string): { rest: string; between: [string, string] } | null {
  const end = untilThen.exec(said)
  const between = end && hoursOf(['7', '00', 'am', ...end.slice(1)], false, true)
  // "Not at night" stands behind what comes, elsewhere.
  const asked = askedHours(said) ?? askedHours(`then ${said}`)
  return asked ?? (between && { rest: said.slice(0, end.index).trim(), between })
}

/** "Every day but Sunday", and in the order of a model the hour behind it: "every day except Sunday 7:00" */
const others = '(?:tranne|eccetto|non|exceto|menos|não|behalve|niet)'
const exception = new RegExp(
  `(?:${not}|,? ${others}|(?<=day) but(?= \\p{L}+(?: [\\d:]+)?$)) (?<days>\\D{3,40}?)(?<hour>(?: (?:at|um|à|a las?|alle|às|om))? \\d{1,2}[:.h]\\d{2})?[.!]?$`,
  'iu',
)
const weekend =
  /^(?:(?:on|at|am|an|los|el|le|les) )?(?:the )?(?:weekends?|wochenenden?|fin(?:es)? de semana|week-ends?)$/iu

/** The days on which something daily is not to come, 1 for Monday, and the message without them: "but not on Sundays". */
export function exceptedDays(message: string): { rest: string; days: number[] } | null {
  const text = message.length > longest ? '' : ` ${oneLine(message)}`
  const found = exception.exec(text)
  const { days: named = '', hour = '' } = found?.groups ?? {}
  const days = weekend.test(named) ? [6, 7] : thisOne.test(named) ? undefined : wholeTime(named)?.said.weekdays
  const before = text.slice(0, found?.index).trim()
  // "Every day at 7:00, but not on Sunday 9:00" names that day's own hour.
  return days && !(hour && /\d/.test(before)) ? { rest: `${before}${hour}`.trim(), days } : null
}

/** "But not this Thursday" leaves all others. */
const thisOne =
  /^(?:(?:on|am|an|el|la|le|il) )?(?:this|next|coming|diese[nrsm]?|nächste[nrsm]?|kommende[nrsm]?|est[ea]|próxim[oa]|prochaine?|ce(?:tte)?|quest[oa]|prossim[oa]|n?est[ea]|deze|volgende)(?!\p{L})|\s(?:que viene|prochaine?|prossim[oa]|que vem)$/iu

/** The single days on which something doesn't come that comes again and again, and the message without them: "every Thursday 18:30 except 11 November" */
export function exceptedDates(message: string, now: number, zone: string): { rest: string; skips: string[] } | null {
  const text = message.length > longest ? '' : ` ${oneLine(message).replace(/[()]/g, '')}`
  const found = onThoseDays.exec(text)
  const { days: told = '' } = found?.groups ?? {}
  const named = told.split(/,? (?:and|und|y|e|et|en) |, /)
  const dayIn = (said: string): Day | null => {
    const time = wholeTime(said)
    const { every, clock, weekdays, date, plusDays } = time?.said ?? {}
    const isDay = date !== undefined || plusDays !== undefined || (weekdays !== undefined && thisOne.test(said))
    return time && isDay && !every && !clock ? dayOf(textOf(argumentsFor(time, '', now, zone)?.at).slice(0, 10)) : null
  }
  // "11 and 18 November"
  const [month = ''] = /\p{L}{3,}$/u.exec(named.at(-1) ?? '') ?? []
  const days = named.map((said) => {
    const [first, last = first, ...others] = said
      .split(toLast)
      .map((end) => dayIn(isBare(end) ? `${end} ${month}` : end))
    return first && last && others.length === 0 ? daysFrom(first, last) : []
  })
  const isRead = days.every(({ length }) => length > 0)
  return isRead ? { rest: text.slice(0, found!.index).trim(), skips: days.flat() } : null
}
const onThoseDays = new RegExp(`(?:${not}|,? ${others}) (?<days>.{3,80}?)[.!]?$`, 'iu')
const toLast = / (?:to|until|till|through|bis(?: zum)?|al?|hasta(?: el)?|au|até|tot) | ?– ?/iu
const isBare = (said: string) => /^(?:\p{L}{2,3} )?\d{1,2}\.?$/u.test(said)

function daysFrom(first: Day, last: Day): string[] {
  const days = Array.from({ length: mostDays }, (_, at) => dayText(addDays(first, at)))
  return days.slice(0, days.indexOf(dayText(last)) + 1)
}
/** Longer than the holidays of any school. */
const mostDays = 100

interface Hour {
  h: number
  minutes: string | undefined
  half: string
  /** It may be of the morning or of the evening. */
  isOpen: boolean
}

function hoursOf(
  said: readonly (string | undefined)[],
  isQuiet: boolean,
  isOfHours = isQuiet,
): [string, string] | null {
  const [first, firstMinutes, firstMark = '', last, lastMinutes, lastMark = ''] = said
  if (!isOfHours && !firstMinutes && !lastMinutes && !firstMark && !lastMark) return null
  const [start, end] = [hourOf(first, firstMinutes, firstMark), hourOf(last, lastMinutes, lastMark)]
  if (start.isOpen && end.isOpen && end.h < start.h) {
    // Silence "between 10 and 7" is for the night, "from 9 to 5" is a day at work.
    const open = isQuiet && start.h >= 9 && end.h >= 6 ? start : end
    open.h += 12
  } else if (start.isOpen && end.half && lasts(start.h + 12, end.h) < lasts(start.h, end.h)) start.h += 12
  else if (end.isOpen && start.half && lasts(start.h, end.h + 12) < lasts(start.h, end.h)) end.h += 12
  const [from, to] = [start, end].map(({ h, minutes = '00' }) => `${twoDigits(h % 24)}:${minutes}`) as [string, string]
  return start.h <= 24 && end.h <= 24 && from !== to ? [from, to] : null
}

const lasts = (start: number, end: number) => (end - start + 48) % 24

function hourOf(text: string | undefined, minutes: string | undefined, mark: string): Hour {
  const half = /^[ap]/i.exec(mark)?.[0].toLowerCase() ?? ''
  const h = half ? (Number(text) % 12) + (half === 'p' ? 12 : 0) : Number(text)
  return { h, minutes, half, isOpen: !half && !minutes && h <= 12 }
}
