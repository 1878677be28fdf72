import { userZone } from '#core/zone'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { numberWords } from '#rules/records/amounts'
import { partsIn, weekdayOf } from '#rules/time/calendar'
import { timesInEnglish } from '#rules/time/days-elsewhere'
import { withHoursInFigures } from '#rules/time/hours-in-words'
import type { SpokenTime } from '#rules/time/said-time'
import { dateOf } from '#rules/time/said-to-rule'
import { once } from '#rules/worked-out-once'
import { germanMonth } from '#turn/orders/as-read'
import { beforeAnd } from '#turn/others/data-in-texts'
import { sayingOf } from '#wishes/patterns'

// When something is, letters and pages tell more briefly than anybody orders it: “Sundays 9 to 18”, “half elf”, “Anna’s on 12 November, Marco’s on the 19th”.

/** The same text with whole hours and days. */
export function withWholeTimes(text: string): string {
  const hours = withHoursInFigures(withoutDayOfDate(timesInEnglish(text).text))
    .replace(ofList, '')
    .replace(hourOfDate, 'at ')
    .replace(between, '$1–$2')
    .replace(stretch, (whole, from: string, to: string, until: string, at: number, all: string) =>
      // “Dimanche 15 à 10 h” is the 15th.
      !isDateBefore(from, to, until, all.slice(0, at)) &&
      Number(from) < 24 &&
      Number.parseFloat(until) <= 24 &&
      from !== until
        ? `${from}:00${to}${/^\d+$/.test(until) ? `${until}:00` : until}`
        : whole,
    )
    .replace(untilAlone, '$1:00')
  const plain = withoutStretchOfDays(hours).replace(
    stretchOfDates,
    (whole: string, from: string, to: string, until: string, month: string) =>
      timesIn(`${until} ${month}`).some(({ said }) => said.date?.mo) ? `${from} ${month}${to}${until} ${month}` : whole,
  )
  const [dated] = timesIn(plain).filter(({ said }) => said.date?.mo)
  const [, behind = '', before = ''] = (dated && monthOfDay.exec(plain.slice(dated.start, dated.end))) || []
  if (!(behind || before)) return plain
  const rest = plain.slice(dated!.end).replace(dayAlone, (day) => `${Number.parseInt(day, 10)} ${behind || before}`)
  return plain.slice(0, dated!.end) + rest
}

/** “On 6 November, a Friday, at 9:30”, “6 Kasım Cuma günü saat 9:30”: behind a date, its day of the week is no second one. */
function withoutDayOfDate(text: string): string {
  const today = partsIn(Date.now(), userZone())
  const times = timesIn(text)
  return times.reduceRight((left, { said, start }, at) => {
    const { said: before, end } = times[at - 1] ?? { said: {}, end: 0 }
    const date = before.date && !before.clock && dateOf(before, today)
    const [only, ...others] = said.date ? [] : (said.weekdays ?? [])
    const isOfIt = date && others.length === 0 && only === weekdayOf(date) && isBeside.test(text.slice(end, start))
    return isOfIt ? left.slice(0, end) + left.slice(start).replace(/^\p{L}+,?/u, '') : left
  }, text)
}
/** Chinese puts no blank between them. */
const isBeside = /^$|^(?:-\p{L}+)?[\s,(]+(?:\p{L}{1,2}\s+)?$/u

const isDateBefore = (from: string, to: string, until: string, before: string): boolean =>
  to.includes('à') && Number(from) > Number.parseFloat(until) && !/(?:^|\s)de\s$/iu.test(before)

/** “From Monday to Friday 9 to 18” is so today as well. */
function withoutStretchOfDays(text: string): string {
  // “Weekdays 7:00 to 21:00, Sundays” are apart.
  const days = timesIn(text).filter(({ said, start }) => said.weekdays && !/\d/.test(text[start]!))
  const at = days.findIndex(({ start }, place) => place > 0 && isUntil.test(text.slice(days[place - 1]!.end, start)))
  return at < 0 ? text : text.slice(0, days[at - 1]!.start) + text.slice(days[at]!.start).replace(/^\S+\s?/, '')
}

/** “5.11. klo 16”, “5/11 kl. 16” */
const hourOfDate = /(?<=\d[.,]?\s)(?:kl\.?|klo|klockan|klokken|saat|pukul|godz\.?)\s?(?=\d)/giu
/** “2. Ben moves the deadline” is no second of the month. */
const ofList = new RegExp(`(?<=^|\\n|[.!?:]\\s+)\\d{1,2}[.)]\\s+(?=\\p{L})(?!${germanMonth})`, 'gu')
/** “12 de noviembre”, “November 12” */
const monthOfDay = /\d{1,2}(?:st|nd|rd|th|\.|º)?\s+(?:d[ei] |of )?(\p{L}{3,})|(\p{L}{3,})\s+\d{1,2}/iu
/** “7 to 21”, and no “7 to 9 people” */
const stretch =
  /(?<![\d:.,/-]|\p{L})(\d{1,2})(\s?(?:[–-]|to|till?|until|bis|al?|alle|às|tot|do|à)\s?)(\d{1,2}(?:[:.]\d\d)?)(?=\s*(?:$|[.,;)!?\n]|(?:uhr|h|uur|and|und|e|y|et|en|i)(?!\p{L})))/giu
/** “Monday to Friday 9 to 19, Saturdays until 14” */
const untilAlone = new RegExp(
  `(?<=\\d:\\d\\d[^.!?\\n]*\\s(?:to|till?|until|bis|hasta las|alle|às|tot|do|à)\\s)([1-9]|1\\d|2[0-4])(?=\\s*(?:$|[,;)!?\\n]|\\.(?!\\d|\\s${germanMonth})))`,
  'giu',
)
/** “From 9 to 20 November” */
const stretchOfDates =
  /(?<![\d:.,])(\d{1,2}\.?)( (?:to|till?|until|bis(?: zum)?|al?|au|até|ao|tot|do) )(\d{1,2}\.?) ((?:de )?\p{L}{3,})(?= |[.,;]|$)/giu
/** “Between 9 and 12” */
const between =
  /(?<=(?<!\p{L})(?:between|zwischen|entre|tra|fra|tussen|między)(?: (?:las|les|le|as))? )(\d{1,2}) (?:and|und|y|et|e|en|a|i)(?: (?:las|les|le|as))? (\d{1,2})(?!\d)/giu
/** “… and on the 19th”, of the month that was told before */
const dayAlone = new RegExp(
  String.raw`(?<=\s(?:on the|am|den|il|le|el|o|dia|día|op|op de) |l['’])\d{1,2}(?!\d|\.\s${germanMonth})(?:st|nd|rd|th|\.(?=\s\p{Ll}|$)|º)?(?=\s*(?:[.,;)!?\n]|$|(?:at|um|a|à|alle|às|om|and|und|e|y|et|en)(?!\p{L})))`,
  'giu',
)

/** “At 12 Mill Lane” is no noon, and “at 12:00 instead of 10:00” only the one. */
export const timesToldIn = (text: string): SpokenTime[] =>
  timesIn(text).filter(({ start, end }) => {
    const isStreet = /(?<![\d:.])\d{1,2}$/.test(text.slice(start, end)) && /^\s\p{Lu}\p{Ll}{2}/u.test(text.slice(end))
    return !isStreet && !/(?:^|\s)(\S+(?: \S+){0,2})\s*$/.exec(text.slice(0, start))?.[1]?.match(notThat)
  })
const notThat = new RegExp(`(?:^|\\s)(?:${sayingOf('notThat')})(?: \\p{L}{1,3})?$`, 'iu')

/** In minutes: “Soft 5 minutes, hard 9”, “after two hours” */
export function spansIn(text: string): number[] {
  const inWords = Array.from(text.matchAll(/(?<!\p{L})(?=(\p{L}{2,12}) (\p{L}{3,9})(?!\p{L}))/gu)).flatMap(
    ([, count = '', unit = '']) => (numberWords.has(count.toLowerCase()) ? `${count} ${unit}` : []),
  )
  const spans = [...(text.match(/(?<![\d.,:])\d{1,3}\s?\p{L}{1,9}(?!\p{L})/gu) ?? []), ...inWords]
  const listed = spans.flatMap((span) => wholeTime(`in ${span}`)?.said.fromNow ?? [])
  return listed.length > 0 ? listed : spansElsewhere(text)
}

/** “40 λεπτά”, “40 percig”, “40分焼きます”, and neither “в 2 часа” nor “3時30分”, which are hours */
const spansElsewhere = (text: string): number[] => [
  ...Array.from(text.matchAll(eachCounted)).flatMap(([, count = '', unit = '']) => {
    const word = unit.toLowerCase()
    const known = unitsElsewhere().find(([name]) => word.startsWith(name) && word.length <= name.length + 2)
    return known ? Number(count) * known[1] : []
  }),
  ...Array.from(text.matchAll(ofEast), ([, count, hours]) => Number(count) * (hours ? 60 : 1)),
]
const ofEast = /(?<![\d.,:]|[時시点] ?)(\d{1,3}) ?(?:(時間|시간)|分|분)(?! ?[前전])/g
const eachCounted =
  /(?<![\d.,:]|(?<!\p{L})(?:во?|об?|ve?|om|kl\.?|klo|la) )(\d{1,3})\s?(?:de )?([\p{L}\p{M}]{2,12})(?![\p{L}\p{M}])/giu

/** The platform knows what each language calls its minutes and hours. */
const unitsElsewhere = once(() =>
  'da nb fi cs sk hu ro ca tr ru uk bg hr sr sl lt lv et el id vi th hi bn fa ar he'.split(' ').flatMap((tongue) =>
    (['minute', 'hour'] as const).flatMap((unit) => {
      const form = new Intl.NumberFormat(tongue, { style: 'unit', unit, unitDisplay: 'long' })
      const names = [1, 2, 5, 40].flatMap((count) =>
        form.formatToParts(count).flatMap(({ type, value }) => (type === 'unit' ? value.replace(/^de /, '') : [])),
      )
      return names.map((name) => [name.toLowerCase(), unit === 'hour' ? 60 : 1] as const)
    }),
  ),
)

/** One that can be chosen, with the words that tell of what it is */
export interface TimeTold {
  /** What is kept of it */
  text: string
  time: string
  /** Of “9 to 18”, whether it is the second */
  isEnd?: boolean
}

/** “Friday at 14:15, back at 18:30” are two, and so is “9 to 18”, of which "before it closes" means the second. */
export function eachTimeOf(sentence: string): TimeTold[] {
  const plain = withWholeTimes(sentence)
  const { asWritten } = timesInEnglish(sentence)
  const days = timesByDay(plain).filter((part) => !isRefused(part))
  const ofHours = plain.split(eachPart).filter((part) => timesToldIn(part).some(hasClock))
  const ofSpans = plain.split(eachPart).filter((part) => spansIn(part).length > 0)
  const parts = days.length > 1 ? days : ofHours.length > 1 ? ofHours : days.length > 0 ? days : ofSpans
  // “At 15:00 the visit, at 19:00 the choir”: by the sentence, the reminder of the visit would be one of the choir as well.
  const areApart = days.length > 1 || (ofHours.length > 1 && ofHours.every(namesThing))
  return parts.flatMap((part, place) => {
    const hours = eachHour(part)
    const text = areApart ? asWritten(part.trim()) : sentence
    // “From 9 to 20 November”
    const isLast = isUntil.test(parts[place - 1]?.split(/\s/).at(-1) ?? '-x')
    const isStretch = isLast || (parts.length > place + 1 && isUntil.test(part.trim().split(/\s/).at(-1) ?? '-x'))
    if (isStretch && hours.length === 1) return { time: hours[0]!, text: sentence, isEnd: isLast }
    return hours.map((time, at) => ({ time, text, ...(hours.length === 2 && { isEnd: at === 1 }) }))
  })
}

/** “On Thursday, not on Friday” */
const isRefused = (part: string): boolean => timesIn(part).some(hasDay) && timesToldIn(part).length === 0

/** “On Thursday at 9” names none. */
export const namesThing = (part: string): boolean => {
  const [{ start = 0, end = 0 } = {}] = timesIn(part)
  return /\p{L}{4}/u.test(part.slice(0, start).replace(/^\s*\p{L}{1,3}\s/u, '') + part.slice(end))
}

/** “Sundays 9:00” and “Sundays to 18:00” */
function eachHour(part: string): string[] {
  const clocks = timesToldIn(part).filter(hasClock)
  if (clocks.length < 2) return [part]
  const head = part.slice(0, clocks[0]!.end)
  const day = head.replace(/\S+$/, '')
  return clocks.map((one, at) => (at === 0 ? head : `${day}${part.slice(clocks[at - 1]!.end, one.end).trim()}`))
}
const hasClock = ({ said }: SpokenTime): boolean => said.clock !== undefined

/** “Thursday, 5 November, at 9 or Friday at 14:30” are two: each goes on until another day is told. */
export function timesByDay(answer: string): string[] {
  const all: string[] = []
  // “140 euros for water, by 15 November”
  let lead = ''
  for (const part of answer.split(eachPart).flatMap(eachDay)) {
    if (timesIn(part).length === 0) {
      lead += `${part.trim()}, `
      continue
    }
    const longer = `${all.at(-1)}, ${part.trim()}`
    if (all.length > 0 && !lead && timesIn(longer).filter(hasDay).length < 2) all.splice(-1, 1, longer)
    else all.push(`${lead}${part.trim()}`)
    lead = ''
  }
  return all
}

/** “On Thursday at 9 or on Friday” */
function eachDay(text: string): string[] {
  const days = timesIn(text).filter(hasDay)
  // “From Monday to Friday” is one.
  const isOfStretch = (start: number, at: number) =>
    !days[at]!.said.date && isUntil.test(text.slice(days[at - 1]?.end ?? 0, start))
  const starts = days.flatMap(({ start }, at) => (isOfStretch(start, at) ? [] : start))
  return [0, ...starts.slice(1)].map((start, at) => text.slice(start, starts[at + 1]))
}

const isUntil = /^\s*(?:[–-]|to|till?|until|bis|al?|au|à|até|tot|do)\s*$/iu

/** “À dix heures et demie” is one time. */
const minutesBehind = '(?!\\s\\p{L}+ (?:medi[ao]|demie|mezz[ao]|meia|cuarto|quart|u[nm] quarto)(?!\\p{L}))'
export const eachPart: RegExp = new RegExp(
  `,(?!\\d{3}(?!\\d))|(?<=[\\p{Script=Hiragana}\\p{Script=Katakana}\\s])、|[;，；\\n]|${minutesBehind}${beforeAnd.source}`,
  'u',
)
export const hasDay = ({ said: { clock: _, moreClocks, part, ...day } }: SpokenTime): boolean =>
  Object.keys(day).length > 0
