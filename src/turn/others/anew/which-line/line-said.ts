import { userZone } from '#core/zone'
import { ordinalIn } from '#rules/asks/follow-ups'
import { beforeWhat, isDayBefore, timesIn, wholeTime, withoutDayBefore } from '#rules/asks/reminder-asks'
import { namesUnit } from '#rules/records/amounts'
import { dayText, instantIn, partsIn, wallTimeOf } from '#rules/time/calendar'
import { isSameOnDial } from '#rules/time/said-time'
import { timeWords } from '#rules/time/time-words'
import { aNumber, asPointed, besideGaps, gaps, holdsShort, isThat } from '#turn/others/anew/gaps'
import type { Line } from '#turn/others/anew/read-here'
import { beforeElsewhere, momentOf, timesTold } from '#turn/others/anew/values/time-read'
import { spansIn } from '#turn/others/anew/values/told-times'
import { numbersIn } from '#turn/others/data-in-texts'
import { foundIn, isAnyIn, namingIn, tellingIn } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { saying } from '#wishes/patterns'
import { isFiller, isWordOf, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

interface Said {
  own: string
  /** Each is an answer, and the last one that of now. */
  areAnswers: boolean
}
type Rule = (named: string, lines: readonly Line[], said: Said) => readonly Line[]

/** By these the user's own words tell which lines they mean. */
const rules: readonly Rule[] = [allButThose, byPlace, allOfThem, byWords, byNumber, byDay, ofUser]

/**
 * The lines that the user's own words mean. Where these name nothing, what they have said before or read last may tell, if whoever has read all means the same: two signs
 * that agree. Null where the user has to choose.
 */
export function linesSaid(
  order: Written,
  lines: readonly Line[],
  first: Found,
  said: Said,
): { meant: readonly Line[]; areNamed: boolean } | null {
  const { what = '' } = order.found
  const by = (named: string) =>
    rules
      .map((rule) => () => rule(named, lines, said))
      .reduce<readonly Line[]>((found, next) => (found.length > 0 ? found : next()), [])
  const named = namedIn(order)
  // "Bring <her> the books" names the books as well.
  const nouns = [things, names].flatMap((those) => besideGaps(what).match(those) ?? [])
  const beside = order.wish.keeps === 'deeds' ? nouns.join(' ') : ''
  const own = [named, beside].map(by).find(({ length }) => length > 0)
  if (own) return { meant: own, areNamed: true }
  // "It" is of the latest letter.
  const isPointing = wordsOf(namedIn(order, false)).length === 0
  const latest = said.areAnswers && isPointing ? lines.slice(-1) : []
  return latest.length > 0 && areLike(latest, lines, order, first) ? { meant: latest, areNamed: false } : null
}

/** “Call Ann”, of "call her": nothing in it speaks for another line. What the user has named has to be there, as in “Ann: 12 Mill Lane”, of "save the address". */
function areLike(likely: readonly Line[], lines: readonly Line[], { found }: Written, { what = '' }: Found): boolean {
  const read = [...tellingIn(what), ...(what.match(/\d+/g) ?? [])].filter((word) => !isAnyIn([word], found.what ?? ''))
  const isIn = (those: readonly Line[]) => (word: string) => those.some((line) => isAnyIn([word], textOf(line, true)))
  const isOfOther = read.some((word) => isIn(lines)(word) && !isIn(likely)(word))
  return !isOfOther
}

/** What the user calls it: "the visit", of "an hour before the visit". Empty for "an hour before". */
export const namedIn = ({ wish, found }: Written, isEach = true): string =>
  // "Rather the quartet" names the time, and the reminder has another name.
  (wish.name === 'planned' ? [found.time] : Object.values(found))
    .flatMap((value = '') => value.match(gaps) ?? [])
    .filter((gap) => isEach || !isThat(gap))
    .map((gap) => withoutSpan(asPointed(gap)))
    .join(' ')

/** “<Lunch>”, “<приём>” and “<会議>” may be an "it" as well, but for whoever has read all: they call it so, too. */
export const isNameOf = (gap: string, { what = '' }: Found): boolean =>
  !isThat(gap) || isAnyIn(wordsOf(asPointed(gap)), what)

/** "Three days before the end" names the end, and no third thing. */
function withoutSpan(text: string): string {
  const elsewhere = beforeWhat(text) ? null : beforeElsewhere(text)
  // The “uur” of "een uur ervoor" stands in many a line.
  if (elsewhere?.event === '') return ''
  const { lead = '', event, thing } = beforeWhat(text) ?? elsewhere ?? { event: '', thing: '' }
  const [article = ''] = (event && articleAtEnd.exec(text.slice(0, text.lastIndexOf(event)))) || []
  if (event || thing || lead) return `${lead} ${article}${event} ${thing}`
  return isDayBefore(text) ? withoutDayBefore(text) : text
}
const articles = "(?:the|der|die|das|den|dem|el|la|los|las|le|les|il|lo|gli|o|os|as)\\s|l['’]"
const articleAtEnd = new RegExp(`(?:${articles})$`, 'iu')

const aDay = 24 * 60
const isOfDays = (minutes: number) => minutes > 0 && minutes % aDay === 0

function minutesBefore(time: string): { minutes: number; told: string } {
  const told = asPointed(time)
  return { minutes: (beforeWhat(told) ?? beforeElsewhere(told))?.minutes ?? (isDayBefore(told) ? aDay : 0), told }
}

/** What is told of one time alone is meant where whoever has read all has reckoned with it as well. */
export function isAtTimeOf({ text, time = text }: Pick<Line, 'text' | 'time'>, order: Written, first: Found): boolean {
  const at = wallTimeOf(momentOf(first.time ?? ''))
  const { minutes } = minutesBefore(order.found.time ?? '')
  const { days = [], clocks = [] } = timesTold(time) ?? {}
  if (days.length + clocks.length === 0) return spansIn(time).includes(wholeTime(first.time ?? '')?.said.fromNow ?? 0)
  const meant = at && partsIn(instantIn(at, userZone()) + minutes * 60_000, userZone())
  const isHour = isOfDays(minutes) || clocks.length === 0 || clocks.some((clock) => isSameOnDial(clock, meant ?? clock))
  return meant !== null && isHour && (days.length === 0 || days.includes(dayText(meant)))
}

/** "All but the lighter" */
function allButThose(named: string, lines: readonly Line[]): readonly Line[] {
  const out = says(named, 'except', 'not') ? holding(named, lines) : []
  return out.length > 0 ? lines.filter((line) => !out.includes(line)) : []
}

/** "The second one", "the first two", "the last" */
function byPlace(named: string, lines: readonly Line[]): readonly Line[] {
  const place = ordinalIn(named)
  if (place === null) return []
  const count = numbersIn(named).numbers.find(({ of, value }) => of === 'count' && value > 1)?.value ?? 1
  // "The first direct one", of three trains of which two are
  const alike = holding(named, lines)
  const those = alike.length > 1 ? alike : lines
  const start = place > 0 ? place - 1 : those.length + place + 1 - count
  return those.slice(start, start + count)
}

/** "Both" are two, and "the ingredients" no “25 minutes in the oven”. */
function allOfThem(named: string, lines: readonly Line[]): readonly Line[] {
  if (says(named, 'contents')) return lines.filter(({ text }) => spansIn(text).length === 0)
  return says(named, 'all') || (says(named, 'several') && lines.length === 2) ? lines : []
}

/** "The bin tax" is the only line that has these words, or else the only one that has any of them. */
function byWords(named: string, lines: readonly Line[]): readonly Line[] {
  // "Before the pool closes", of “the library closes at 18:00, the pool at 21:00”, names the pool.
  const all = [named, ...[things, names].map((those) => (named.match(those) ?? []).join(' '))].map(wordsOf)
  const tries = all.flatMap((some) => [false, true].map((isAsked) => [some, isAsked] as const))
  for (const [some, isAsked] of tries)
    for (const least of [some.length, 1]) {
      const those = lines.filter((line) => some.length > 0 && foundIn(some, textOf(line, isAsked)).length >= least)
      if (those.length === 1) return those
    }
  const those = lines.filter((line) => holdsShort(named, textOf(line, false)))
  return those.length === 1 ? those : []
}

const things = new RegExp(`(?<=(?:^|\\s)(?:${articles}))\\p{L}{3,}`, 'giu')
const names = /\p{Lu}\p{L}+/gu

/** Those that speak of any of it */
export const holding = (named: string, lines: readonly Line[]): readonly Line[] =>
  lines.filter((line) => isAnyIn(wordsOf(named), textOf(line, true)))

const textOf = ({ asked, text, time = text }: Line, isAsked: boolean) => (isAsked ? `${asked}\n${text}` : time)

/** "Anns" is Ann's, and "Mia’s" is “my” to no one. */
export const wordsOf = (named: string): string[] =>
  [...namingIn(named).filter(isName), ...(named.match(/\p{Lu}\p{L}+(?=['’]s(?!\p{L}))/gu) ?? [])].map((word) =>
    word.length > 3 ? word.replace(/s$/, '') : word,
  )
/** "What the doctor says" is not of whoever’s letter has a “says”. */
const isName = (word: string) =>
  !/\d/.test(word) &&
  !isFiller(word) &&
  !timeWords.has(word) &&
  !namesUnit(word) &&
  !isWordOf(word, 'quotes', 'writes') &&
  // "The number" is that of the latest letter, and not of whoever’s the user has asked by that word.
  !aNumber.test(word)

/** "Line 7" */
function byNumber(named: string, lines: readonly Line[]): readonly Line[] {
  const numbers = named.match(/(?<![\d.,:])\d+(?![\d:]|[.,]\d)/g) ?? []
  const those = lines.filter(({ text }) =>
    numbers.some((one) => new RegExp(`(?<![\\d.,:])${one}(?![\\d:]|[.,]\\d)`).test(text)),
  )
  return those.length === 1 ? those : []
}

/** "Every Monday an hour before" */
function byDay(named: string, lines: readonly Line[], { own }: Said): readonly Line[] {
  const daysOf = (text: string) =>
    timesIn(text).flatMap(({ said: { weekdays = [], weekdayOfDate = 0 } }) =>
      [...weekdays, weekdayOfDate].filter(Boolean),
    )
  const days = [named, own].map(daysOf).find(({ length }) => length > 0) ?? []
  const those = lines.filter(({ text, time = text }) => daysOf(time).some((day) => days.includes(day)))
  return those.length === 1 ? those : []
}

/** "What I bring", of “Ben brings the wine, you the bread”, and "I’m Sam, put mine on my list" */
function ofUser(named: string, lines: readonly Line[], { own }: Said): readonly Line[] {
  if (!says(named, 'own')) return []
  const those = lines.filter(({ text }) => text.search(you) >= 0)
  // “Mia the drinks, and you the lights and the chairs”
  const at = lines.indexOf(those[0]!)
  const end = lines.findIndex(({ text }, place) => place > at && /\p{Lu}/u.test(text))
  return those.length === 1
    ? lines.slice(at, end < 0 ? undefined : end)
    : byWords((own.match(/(?<=\s)\p{Lu}\p{L}+/gu) ?? []).join(' '), lines)
}
const you = saying('you')
