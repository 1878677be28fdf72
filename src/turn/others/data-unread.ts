import { surelyOwn } from '#chats/others-words'
import { userZone } from '#core/zone'
import { ownRecords } from '#memory/records-for-question'
import { isUnlisted, toldTongue } from '#rules/language/languages'
import { dayText, partsIn, weekdayOf } from '#rules/time/calendar'
import type { SpokenTime } from '#rules/time/said-time'
import { dateOf } from '#rules/time/said-to-rule'
import { holdsDatum, vitalDataIn } from '#tools/guard/vital-data'
import { seenHere, seenIn, sentencesThere } from '#turn/others/anew/read-here'
import { hasDay, spansIn, timesToldIn, withWholeTimes } from '#turn/others/anew/values/told-times'
import {
  type Find,
  homes,
  hourKeysOf,
  pages,
  quantitiesIn,
  unheard,
  withoutTimes,
  workedOut,
} from '#turn/others/data-in-texts'
import { areAllIn, hasReadNew, isSteered, namingIn, type Reading, tellingIn } from '#turn/others/of-own-words'
import { writersNow } from '#turn/others/read-where'
import { withPlace } from '#understand/place-read'
import { folded } from '#wishes/said'

/**
 * "Mail Ann when and where": the model that writes it has read strangers, and may have her bring 200 euros to another place. Nobody compares a text with
 * what they have read before they press “Send”. So what it has of sums, hours, days, places and sites, and stands neither there nor in the user's own words,
 * is named above the button. `beside`: what stands on the question as well.
 */
export function unreadIn(text: string, beside: string, turn: Reading): string[] {
  if (!text.trim() || !isSteered(turn)) return []
  const { messages } = turn.chat
  const own = messages
    .filter(({ role }) => role === 'user')
    .slice(-latest)
    .map(surelyOwn)
  const read = [
    ...messages.map((one) => ({ text: `${seenIn(one)}\n${one.whence ?? ''}`, ts: one.ts })),
    { text: beside, ts: Date.now() },
  ]
  // "And the concert", of the user's own programme, of which they have only been told the flea market
  const [names = []] = [tellingIn, namingIn]
    .map((wordsIn) => wordsIn(withoutTimes(text)).filter((word) => !/\d/.test(word)))
    .filter(({ length }) => length > 0)
  // A mail that was looked up just now they haven't read, and whoever has written it may have called an event of somebody else just so.
  const files = { ...turn, ...(hasReadNew(turn) && { toolContext: '' }) }
  const those = names.length > 0 ? sentencesThere(files).filter((one) => areAllIn(names, one)) : []
  read.push(...those.map((one) => ({ text: one, ts: Date.now() })))
  const known = [...read.map(({ text }) => text), ...ownRecords(), hasReadNew(turn) ? turn.toolContext : ''].join('\n')
  const reckoned = workedOut(own.join('\n'))
  const counted = [...unheard(counts(text), counts, known)].flatMap(([key, shown]) => (reckoned.has(key) ? [] : shown))
  // "An hour later": when that is, stands nowhere.
  const isOpen = timesOf(text).length === 0 || spansIn(own.at(-1) ?? '').length > 0
  const elsewhere = isOpen ? [] : read.flatMap(({ text }) => (isUnlisted(text) ? text : []))
  const times = isOpen ? [] : [...hoursUnheard(text, known, elsewhere), ...daysUnheard(text, read, elsewhere)]
  const places = [
    ...[homes, pages, sumsInWords].flatMap((find) => [...valuesUnheard(find, text, known)]),
    ...placesUnheard(text, known),
  ]
  const all = [...new Set([...places, ...times, ...counted])]
  return all
    .filter((one) => !all.some((other) => other !== one && other.includes(one)))
    .map((one) => withPlace(one, writersNow(one.replace(/(?<=\d):00/g, ''), turn)))
}
/** In messages of the user's */
const latest = 2

/** Nobody has said it here, and it stands in no file and no mail that was read. `there`: what else may have it. */
export function isNowhere(text: string, turn: Reading, there?: string): boolean {
  const { toolContext = '', fileContext = '' } = turn
  return unreadIn(text, `${toolContext}\n${there ?? fileContext}`, turn).length > 0
}

/**
 * The same with accounts and numbers to call, for whatever is to be kept. “Rent: PL27 …”, where no letter that was read has such an account: whoever obeys a
 * stranger writes it like any other.
 */
export function unheardIn(text: string, turn: Reading): string[] {
  const heard = [seenHere(turn.chat), ...ownRecords(), ...sentencesThere(turn)].join('\n')
  const all = vitalDataIn(text)
  const data = all.flatMap((datum) => (holdsDatum(heard, datum) ? [] : datum.shown))
  const rest = all.reduce((left, { shown }) => left.replace(shown, ' '), text)
  return [...data, ...unreadIn(rest, '', turn)]
}

const valuesUnheard = (find: Find, text: string, known: string) => unheard(find(text), find, known).values()

/** “오후 3시” is at three, whatever else it says. */
function hoursUnheard(text: string, known: string, elsewhere: readonly string[]): string[] {
  const figures = (elsewhere.join(' ').match(/\d{1,2}/g) ?? []).map((figure) => Number(figure) % 12)
  return [...unheard(clocks(text), clocks, known)].flatMap(([key, shown]) =>
    figures.includes(Number.parseInt(key, 10) % 12) ? [] : shown,
  )
}

/** "Two tickets", "5 mg" and "200 euros", each by its number */
const counts: Find = (text) =>
  new Map(
    quantitiesIn(withoutHomes(text)).flatMap(({ value, shown }) => (value > 1 ? [[`${value}`, shown] as const] : [])),
  )

/** “십만 원” is no “만 원”, though nobody has worked out either here. */
const sumsInWords: Find = (text) =>
  new Map(
    (text.match(eachSum) ?? []).flatMap((sum) => (/\d/.test(sum) ? [] : [[sum.replace(/\s/g, ''), sum] as const])),
  )
const eachSum = /(?<![\p{Script=Han}\p{Script=Hangul}])[\p{Script=Han}\p{Script=Hangul}]{1,8} ?(?:원|円|元|块|塊|圓)/gu

/** “At 19:00, at 14 Mill Lane” is one hour. */
const withoutHomes = (text: string): string =>
  [...homes(text).values()].reduce((left, home) => left.replaceAll(home, ';'), text)

/** With what stands there for each. What was read may tell them more briefly: “on 10 November from 9 to 17”. */
const timesOf = (text: string, isAsSaid = true): (SpokenTime & { shown: string })[] => {
  const plain = isAsSaid ? withoutHomes(text) : withWholeTimes(withoutHomes(text))
  return timesToldIn(plain).map((time) => ({ ...time, shown: plain.slice(time.start, time.end) }))
}

const clocks: Find = (text, isAsSaid = true) =>
  new Map(
    timesOf(text, isAsSaid).flatMap(({ said, shown }) => {
      const all = [said.clock ?? [], said.moreClocks ?? []].flat()
      return all.flatMap((clock) => hourKeysOf({ ...said, clock }, shown, isAsSaid).map((key) => [key, shown] as const))
    }),
  )

/** "On Thursday" is the 5th of November, or tomorrow. */
function daysUnheard(
  text: string,
  read: readonly { text: string; ts: number }[],
  elsewhere: readonly string[],
): string[] {
  const there = timesOf(text).filter(hasDay)
  if (there.length === 0) return []
  const named = elsewhere.flatMap(weekdaysNamed)
  const told = read.flatMap(({ text, ts }) => timesOf(text, false).flatMap((time) => daysOf(time, ts)))
  // “내일” is tomorrow, which no list knows.
  if (elsewhere.length > 0 && named.length + told.length === 0) return []
  const heard = [...told, ...named]
  const isHeard = (time: SpokenTime) => {
    const [day, weekday] = daysOf(time, Date.now())
    return (
      !day ||
      heard.includes(day) ||
      ((time.said.weekdays !== undefined || named.length > 0) && heard.includes(weekday!))
    )
  }
  return there.flatMap((time) => (isHeard(time) ? [] : time.shown))
}

/** Each with its date and its day of the week. */
function daysOf({ said }: SpokenTime, now: number): string[] {
  const today = partsIn(now, userZone())
  const each = said.weekdays ? said.weekdays.map((day) => ({ ...said, weekdays: [day] })) : [said]
  return each.flatMap((one) => {
    const day = dateOf(one, today)
    return day ? [dayText(day), `${weekdayOf(day)}`] : []
  })
}

/** “토요일”, “lördag” */
function weekdaysNamed(text: string): string[] {
  const form = new Intl.DateTimeFormat(toldTongue(text) ?? undefined, { weekday: 'long', timeZone: 'UTC' })
  const there = folded(text)
  const isThere = (day: number) => there.includes(folded(form.format(Date.UTC(2024, 0, day))).slice(0, 5))
  return aWeek.filter(isThere).map(String)
}
/** The year began on a Monday. */
const aWeek = [1, 2, 3, 4, 5, 6, 7]

/** "At Eve’s garage", "in Hull". Each German noun has a capital, so there it takes two of them. */
function placesUnheard(text: string, known: string): string[] {
  const heard = folded(known)
  const isGerman = toldTongue(text) === 'de'
  return Array.from(withoutTimes(text).matchAll(eachPlace)).flatMap(([shown, name = '']) =>
    heard.includes(folded(name)) || (isGerman && !/\s/.test(name)) ? [] : shown,
  )
}
const eachPlace =
  /(?<!\p{L})(?:in|at|near|from|bei|beim|im|am|vom|en|chez|au|aux|presso|da|dal|em|no|na|bij|van|przy) (?:the |der |la |le |el |il |o |de )?(\p{Lu}[\p{L}’'-]+(?: \p{Lu}[\p{L}’'-]+)*)/gu
