import { localeOf } from '#core/when'
import { userZone } from '#core/zone'
import { dayFor } from '#memory/log/days'
import type { LifeEntry } from '#memory/log/life-log'
import {
  amountOf,
  amountText,
  entryText,
  isState,
  lowerOf,
  metricName,
  nameOf,
  noteOf,
  numberIn,
  sharedNumbers,
  sharedWords,
  speaksOf,
  sumsOf,
  textsOf,
  unitOf,
} from '#memory/log/life-sums'
import { memorySays } from '#memory/says'
import { toldTongue } from '#rules/language/languages'
import { contentWords104 } from '#rules/language/titles'
import { dimensionOf } from '#rules/records/amounts'
import { measureOf, metricNamed, rounded } from '#rules/records/measures'
import { clockText } from '#rules/time/calendar'
import { isWithin, type Period } from '#rules/time/periods'
import { living } from '#wishes/kin'
import { sayingOf } from '#wishes/patterns'

/** What is asked of the life log, answered from what is stored. */

export interface LifeQuestion {
  /** A key of the measures, "budget", or nothing for what has no measure. */
  metric: string
  /** Further words that tell what is meant, as in "on food". */
  about: string
  /** What isn't to be counted: "order", of "without the order" */
  leftOut?: { about: string; said: string }
  /** "How many hours" names nothing else: all that was counted in them. */
  unit?: string
  period: Period | null
  /** What a model has picked for these words, by their ids. */
  picked?: readonly string[]
  /** Not the sum, but the largest, the smallest or the middle of them. */
  how?: 'most' | 'least' | 'average'
}

const mostLines = 7

/** The answer, with the entries that it was counted from, in the language of what was `said`. */
export function answerFrom(entries: readonly LifeEntry[], question: LifeQuestion, said = ''): string {
  const { metric, about, leftOut, unit = '', period, how } = question
  const says = memorySays(said)
  const when = period?.name ?? ''
  const name = metricName(metric || about || amountText(2, unit, said).replace(/^\S+\s/, ''), said)
  const { found, isNarrow } = meantAmong(entries, question)
  const isLeftOut = leftOut !== undefined && entries.some(({ note }) => speaksOf(note, leftOut.about))
  const without = isLeftOut ? leftOut.said : ''
  if (found.length === 0) {
    const less = without && ` (${without})`
    return says('log.noneOf', { name: name + less, small: name.toLowerCase() + less, when })
  }
  if (how) {
    const what = how === 'average' ? averageOf(found, said) : extremeOf(found, how, said)
    return says('log.sum', { name, when, what })
  }
  const isOfOneDay = Boolean(period) && period!.from === period!.to
  const sums = sumsOf(found, said, !isOfOneDay)
  const total = metric || sums.length < 2 || sums.some(({ isState }) => isState) ? [] : textsOf(found, said)
  // "Petersen: 5 hours" and "Jansen: 4 hours" are nine hours of work.
  const isOneTotal = total.length === 1
  const whole = isOneTotal ? [{ name, texts: total, count: found.length, isState: false }] : sums
  const lines = whole.map((sum) => {
    const which = [isNarrow && !speaksOf(sum.name, about) && about, without].filter(Boolean).join(', ')
    const what = sumTold(sum, found[0]!, isOfOneDay, said)
    return says('log.sum', { name: sum.name + (which && ` (${which})`), when, what })
  })
  const rows = eachTold(found, isOneTotal, said)
  const left = found.length - rows.length
  const more = rows.length > 0 && left > 0 ? [says('more', { kind: 'entry', left })] : []
  const missing = metric === 'budget' && about && !isNarrow ? [says('log.without', { about })] : []
  return [...missing, ...lines, ...rows, ...more].join('\n')
}

/** `isNarrow`: among those of the metric, some are about just what was asked for. */
function meantAmong(
  entries: readonly LifeEntry[],
  { metric, about, leftOut, unit = '', period, picked = [] }: LifeQuestion,
): { found: readonly LifeEntry[]; isNarrow: boolean } {
  const isLeftOut = ({ note }: LifeEntry) => leftOut !== undefined && speaksOf(note, leftOut.about)
  const inTime = ofWhom(entries, about).filter((entry) => isWithin(entry.date, period) && !isLeftOut(entry))
  const like = inTime.filter((entry) => isMeant(entry, metric, about, unit) || picked.includes(entry.id))
  // "Tyler wet the bed" is none of Tyler's nosebleeds.
  const isCalledSo = (entry: LifeEntry) =>
    'metric' in entry && sharedAll(about, entry.metric) === about.split(' ').length
  const called = metric || picked.length > 0 ? [] : like.filter(isCalledSo)
  const all = called.length > 0 ? called : like
  const isNamed = (entry: LifeEntry) =>
    speaksOf(entry.note, about) || isBareFigure(entry, about) || picked.includes(entry.id)
  const named = metric && about ? all.filter(isNamed) : []
  const narrow = named.some(isState) || /\d/.test(about) ? bestNamed(named, about) : named
  return narrow.length > 0 ? { found: narrow, isNarrow: true } : { found: all, isNarrow: false }
}

function sumTold(
  { texts, count, isState }: ReturnType<typeof sumsOf>[number],
  first: LifeEntry,
  isOfOneDay: boolean,
  said: string,
): string {
  const says = memorySays(said)
  const amounts = new Intl.ListFormat(localeOf(said)).format(texts)
  // "When did I last inject?" wants the hour, too.
  const [hour = ''] = (count === 1 && /^\d{1,2}:\d{2}(?: ?[ap]m)?$/i.exec(first.note)) || []
  const atHour = hour && `, ${hour}`
  // How something stands names its own day.
  if (isState || (count === 1 && isOfOneDay)) return amounts + atHour
  const from =
    count > 1
      ? says('log.from', { what: amounts, entries: count })
      : says('log.on', { what: amounts, day: dayFor(said, first.date) })
  return from + atHour
}

/** Each entry by itself, the latest first. */
function eachTold(found: readonly LifeEntry[], isOneTotal: boolean, said: string): string[] {
  const each = found.length > 1 ? found.slice(-mostLines).toReversed() : []
  return each.map((entry) => {
    const about = [isOneTotal && nameOf(entry, said), noteOf(entry)].filter(Boolean).join(', ')
    const isOneOfDay = isState(entry) && each.some((one) => one !== entry && one.date === entry.date)
    const day = [dayFor(said, entry.date), isOneOfDay && hourOf(entry)].filter(Boolean).join(', ')
    return `- ${day}: ${amountOf(entry, said)}${about && ` — ${about}`}`
  })
}

/** "And this morning?": of two temperatures of one day, the hour tells them apart. Empty where it was written down on another day. */
function hourOf({ date, ts }: LifeEntry): string {
  const [day, hour = ''] = clockText(ts, userZone()).split(' ')
  return day === date ? hour : ''
}

/** "Before breakfast" is none of those after it. What is summed up, as "coffee and cake", may be any of them. */
function bestNamed(entries: readonly LifeEntry[], about: string): LifeEntry[] {
  const most = Math.max(...entries.map(({ note }) => sharedAll(about, note)))
  return entries.filter(({ note }) => sharedAll(about, note) === most)
}

const sharedAll = (name: string, text: string) => sharedWords(name, text) + sharedNumbers(name, text)

/** "How long did I sleep?" leaves out what Nina slept, and "How long did Nina sleep?" all else. */
function ofWhom(entries: readonly LifeEntry[], about: string): readonly LifeEntry[] {
  // "Mrs Hall" is none of Mrs Webb.
  const name = about.replace(eachTitle, ' ')
  const ofName = name.trim() ? entries.filter(({ of }) => of && speaksOf(of, name)) : []
  const ofNumber = ofName.filter(({ of = '' }) => sharedNumbers(name, of) > 0)
  const named = ofNumber.length > 0 ? ofNumber : ofName
  // Of "what's dad's pulse" the user's own is no answer, while "lunch with dad" was paid by them.
  // "Pani" is a lady in Polish, and in Italian the bread that was sold.
  const isCalledSo = ({ metric }: { metric: string }) => sharedWords(about, metric) === about.split(' ').length
  const isOwn = (entry: LifeEntry) =>
    !entry.of && (entry.kind === 'budget' || !isLiving.test(about) || isCalledSo(entry))
  return named.length > 0 ? named : entries.filter(isOwn)
}
const titles = sayingOf('titles')
const eachTitle = new RegExp(`(?<!\\p{L})(?:${titles})(?=\\s\\p{L})`, 'giu')
const isLiving = new RegExp(`(?<!\\p{L})(?:${living}|${titles})(?!\\p{L})`, 'iu')

/**
 * What is logged then, with its sums, for a model that is to tell which of it was meant: the log may call it otherwise, and in another
 * language. Empty where nothing is logged, or where the name itself says what it is.
 */
export function othersThen(
  entries: readonly LifeEntry[],
  { metric, about, unit = '', period, leftOut }: LifeQuestion,
): string {
  const inTime = entries.filter(({ date }) => isWithin(date, period))
  // "Without the chemist's", of ointment and tablets
  const isLeftOutElse = leftOut !== undefined && !inTime.some(({ note }) => speaksOf(note, leftOut.about))
  if (!isLeftOutElse && (metric || inTime.some((entry) => isMeant(entry, metric, about, unit)))) return ''
  return rowsOf(inTime)
}

/**
 * The same where no list knows the words of a question: of "uitgegeven zonder de binnenband" one stands in most entries and another in none, so that
 * they don't tell which are meant.
 */
export function spentUnread(entries: readonly LifeEntry[], { metric, about, period }: LifeQuestion): string {
  const spent = entries.filter(({ kind, date }) => kind === 'budget' && isWithin(date, period))
  const notes = spent.map(({ note }) => contentWords104(note))
  const isIdle = (word: string) => {
    const count = notes.filter((words) => words.has(word)).length
    return count === 0 || (notes.length > 1 && count * 2 > notes.length)
  }
  return metric === 'budget' && [...contentWords104(about)].some(isIdle) ? rowsOf(spent) : ''
}

function rowsOf(inTime: readonly LifeEntry[]): string {
  const sums = sumsOf(inTime).map(({ name, texts }) => `${name} in all: ${texts.join(' and ')}`)
  const rows = inTime
    .slice(-mostTold)
    .map((entry) => `${entry.date}: ${[entryText(entry), noteOf(entry)].filter(Boolean).join(', ')}`)
  return [...rows, ...sums].map((line) => `- ${line}`).join('\n')
}
const mostTold = 40

/**
 * What was spent then, where words can't tell all that is meant: "on groceries" names no shop, and "fürs Parken" asks for what was noted as parking.
 */
export function spentThen(
  entries: readonly LifeEntry[],
  { metric, about, period }: LifeQuestion,
  isOtherTongue: boolean,
): readonly LifeEntry[] {
  if (metric !== 'budget' || !about) return []
  const inTime = entries.filter(({ date }) => isWithin(date, period))
  const spent = inTime.filter(({ kind }) => kind === 'budget')
  const named = spent.filter(({ note }) => speaksOf(note, about))
  return named.length === 0 || (isOtherTongue && named.length < spent.length) ? spent : []
}

/**
 * What else is counted then under a name of another language: "ovos" are the eggs of the days before, too. Only where some are called as the
 * question says: else a model looks through all of it.
 */
export function countedOtherwise(
  entries: readonly LifeEntry[],
  { metric, about, period }: LifeQuestion,
  tongue: string,
  isOtherTongue: boolean,
): string[] {
  if (metric || !about) return []
  const inTime = entries.filter(({ date }) => isWithin(date, period))
  const names = new Set(inTime.flatMap((one) => (one.kind === 'health' && !measureOf(one.metric) ? one.metric : [])))
  const others = [...names].filter((name) => !speaksOf(name, about))
  // “Dor nas costas” is too short to tell its language: whoever asks in another one than usual may have called it so at home.
  const isForeign = (name: string) => {
    const told = toldTongue(name)
    return told ? told !== tongue : isOtherTongue
  }
  return others.length > 0 && others.length < names.size && [...names].some(isForeign) ? [...names] : []
}

/** Of those that are counted like the latest. */
function alikeOf(found: readonly LifeEntry[]): LifeEntry[] {
  const unit = unitOf(found.at(-1)!)
  return found.filter((entry) => unitOf(entry) === unit)
}

function extremeOf(found: readonly LifeEntry[], how: 'most' | 'least', said: string): string {
  const isFurther = (one: LifeEntry, other: LifeEntry) =>
    how === 'most' ? numberIn(one) > numberIn(other) : numberIn(one) < numberIn(other)
  const end = alikeOf(found).reduce((one, other) => (isFurther(other, one) ? other : one))
  const amount = amountOf(end, said)
  return memorySays(said)(`log.${how}`, { amount, day: dayFor(said, end.date) })
}

function averageOf(found: readonly LifeEntry[], said: string): string {
  const alike = alikeOf(found)
  const meanOf = (numbers: readonly number[]) => numbers.reduce((sum, one) => sum + one, 0) / numbers.length
  const mean = rounded(meanOf(alike.map(numberIn)))
  const lower = alike.flatMap((entry) => lowerOf(entry) ?? [])
  const amount =
    lower.length === alike.length
      ? `${Math.round(mean)}/${Math.round(meanOf(lower))} ${unitOf(alike[0]!)}`
      : amountText(mean, unitOf(alike[0]!), said)
  return memorySays(said)('log.average', { amount, entries: alike.length })
}

/** "Swim lengths" are counted by themselves, and are swimming all the same. */
export const isOfMetric = (name: string, metric: string): boolean =>
  name === metric || (!measureOf(name) && metricNamed(name) === metric)

function isMeant(entry: LifeEntry, metric: string, about: string, unit: string): boolean {
  if (metric === 'budget' && isBareFigure(entry, about)) return true
  if (metric) return entry.kind === 'budget' ? metric === 'budget' : isOfMetric(entry.metric, metric)
  if (entry.kind === 'budget' || measureOf(entry.metric)) return false
  return about ? speaksOf(entry.metric, about) : dimensionOf(unitOf(entry)) === dimensionOf(unit)
}

/** "Wood: 86", of which nobody has said that it was paid: whoever asks what they spent on wood means that. */
const isBareFigure = (entry: LifeEntry, about: string): boolean =>
  entry.kind === 'health' && !unitOf(entry) && !measureOf(entry.metric) && about !== '' && speaksOf(entry.metric, about)
