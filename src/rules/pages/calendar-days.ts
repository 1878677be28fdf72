import { hourWords, months, weekdays, wordsOfDates } from '#rules/pages/calendar-words'
import { inShort, lettersOf, plain } from '#rules/pages/site-words'

/** Days and hours as calendars write them, in whatever language. */

const isOfHour = (word: string) => hourWords().has(word) || /^(?:klo?|[点點分분])$/.test(word)

/** Where a short name ends in a dot, it is one only with it: "Dim" turns down a light. */
export const isWeekday = (label: string): boolean => weekdays().has(label)
/** Of a word whose dot was left out. */
const isOfWeek = (word: string) => isWeekday(word) || isWeekday(`${word}.`)

/** "18 feb", "18 de febrero", "2月18日" */
const isInDate = (word: string) =>
  wordsOfDates().has(word) || (word.length > 2 && [...wordsOfDates()].some((part) => part.startsWith(word)))

/**
 * The number of the day that a label names: 18 for "Thu 18", "18. 2." and "2月18日", and 0 for a mere "Thursday". Null for "18:30",
 * "18 h" or "Seat 18".
 */
export function dayIn(label: string): number | null {
  if (isWeekday(label)) return /\p{L}{3}|\p{Lo}/u.test(label) ? 0 : null
  const text = inShort(label)
  const [, first, second] =
    /^(?:20\d\d )?(?:\d\d? )?(\d\d?)\.?$|^(\d\d?)\. ?\d\d?\.$/.exec(
      text
        .replace(/\p{L}+\.?/gu, ' ')
        .replace(/[\s,()]+/g, ' ')
        .trim(),
    ) ?? []
  const day = Number(first ?? second ?? 0)
  if (day < 1 || day > 31) return null
  // In Hungarian a Monday is an H.
  const isOfDay = (word: string) =>
    !/^[a-z]$/.test(word) && (isOfWeek(word) || /^(?:st|nd|rd|th)$/.test(word) || isInDate(word))
  return (text.match(/\p{L}+/gu) ?? []).every(isOfDay) ? day : null
}

/** How many days a line names: one in "For Wednesday, 30 December, to the office". */
export function datesIn(line: string): number {
  const text = inShort(plain(line))
  // "30 de diciembre"
  const words = text.split(/[^\p{L}\p{N}]+/u).filter((word) => word !== 'de')
  const isDay = (word = '') => /^\d{1,2}$/.test(word)
  // Each has a month of its own. An hour may stand right behind that: "30 December, 18:30".
  const isMonth = (word: string, place: number) => {
    if (word.length < 3) return false
    const steps = [-1, 1].filter((step) => isDay(words[place + step]))
    // "Fri 8 Jan" and "Fri, Jan 8": without its weekday, "8 set" and "12 out" are none.
    const isShort = () => steps.some((step) => isOfWeek(words[place + Math.min(step, 0) - 1] ?? '')) && isInDate(word)
    return steps.length > 0 && (wordsOfDates().has(word) || isShort())
  }
  // "Quinta, 31/12", "Thursday, 12/31" and "Mi 30.12.": without its weekday that may be 31 of 12.
  const dated =
    /(?<!\p{L})(?:(\p{L}{3,})\.?,? (\d{1,2})\/(\d{1,2})|(\p{L}{2,})\.?,? (\d{1,2})\. ?(\d{1,2})\.(?:20\d\d)?)(?!\d)/gu
  const short = Array.from(text.matchAll(dated), ([, ...parts]) => parts.filter((part) => part !== undefined)).filter(
    ([word = '', ...numbers]) => numbers.some((number) => Number(number) <= 12) && isOfWeek(word),
  )
  return words.filter(isMonth).length + short.length
}

/** “February 2027” stands above the days of a calendar, and “9 February” is one of them. */
export function isMonth(line: string): boolean {
  if (/^(?:20\d\d ?[年년] ?)?\d{1,2} ?[月월]$/.test(line.trim())) return true
  const words = plain(line).match(/\d+|\p{L}+/gu) ?? []
  const names = words.filter((word) => /\p{L}{3}/u.test(word))
  return (
    names.length === 1 &&
    words.every((word) => word === names[0] || /^(?:20\d\d|de|del)$/.test(word)) &&
    months().has(names[0]!)
  )
}

/** Whether a text names the day and the month of "2027-01-09", be it as "9 de enero" or as "9.1.". */
export function saysDate(text: string, date: string): boolean {
  const [, month = 0, day = 0] = date.split('-').map(Number)
  const words = plain(text).match(/\d+|\p{L}+/gu) ?? []
  const says = (number: number) => words.some((word) => Number(word) === number)
  return says(day) && (says(month) || words.some((word) => months().get(word)?.has(month)))
}

/** The days that a line names with their months, as "1-17". “05/04/2027” may be two of them. */
export function daysNamed(line: string): string[] {
  const text = plain(line)
  const inFigures = Array.from(text.matchAll(numbered), ([, month, day, one, other]) =>
    month ? [`${+month}-${+day!}`] : [`${+one!}-${+other!}`, `${+other!}-${+one!}`],
  ).flat()
  const words = (text.replace(numbered, ' ').match(/\d+|\p{L}+/gu) ?? []).filter((word) => !ofDates.test(word))
  const inWords = words.flatMap((word, place) => {
    const day = [words[place - 1], words[place + 1]].find((one = '') => /^\d{1,2}$/.test(one))
    return day ? Array.from(months().get(word) ?? [], (month) => `${month}-${+day}`) : []
  })
  return [...inFigures, ...inWords].filter((day) => /^(?:[1-9]|1[0-2])-(?:[1-9]|[12]\d|3[01])$/.test(day))
}
const numbered = /(?<!\d)(?:(?:20\d\d-|(?=\d\d?月))(\d\d?)[-月] ?(\d\d?)日?|(\d\d?)[./](\d\d?)[./](?:20)?\d\d)(?!\d)/g
const ofDates = /^(?:de|of|st|nd|rd|th)$/

/** Also "Fri 8 Jan 18–21" does, and "Give back Fri 8". Shorter names of days are other words elsewhere: "15 h", "di 3". */
export function namesDay(line: string): boolean {
  const text = inShort(plain(line))
  const words = text.split(/[^\p{L}\p{N}]+/u)
  const isBesideNumber = (place: number) =>
    [words[place - 1], words[place + 1]].some((word = '') => /^\d{1,2}$/.test(word))
  return (
    datesIn(line) > 0 ||
    dayIn(text) !== null ||
    words.some((word, place) => word.length > 2 && isWeekday(word) && isBesideNumber(place))
  )
}

/** "15:40", "Thu 9.30 Uhr", "5 pm", "9時〜12時" and "18–19", but neither "Seat 18" nor "2 hours". */
export function isHour(label: string): boolean {
  const text = inShort(plain(label))
  const words = lettersOf(text)
  if (!words.every((word) => isOfHour(word) || isOfWeek(word) || isInDate(word))) return false
  const [, from, to] = /^(\d\d?) ?[-–—〜~] ?(\d\d?)$/.exec(text) ?? []
  const isSpan = Number(to) > Number(from) && Number(to) <= Math.min(24, Number(from) + 3)
  const isClock = /(?<![\d.:])(?:[01]?\d|2[0-4])[:.h][0-5]\d(?![\d.:])/.test(text)
  return isSpan || isClock || (/\d/.test(text) && dayIn(text) === null && words.some(isOfHour))
}
