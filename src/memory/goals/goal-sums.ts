import type { Goal } from '#core/records'
import { amountText } from '#memory/log/life-sums'
import { withHalves } from '#memory/log/log-words'
import { isOneWord } from '#rules/language/titles'
import { type Amount, amountsIn, convert } from '#rules/records/amounts'
import { metricNamed, rounded } from '#rules/records/measures'
import { saying } from '#wishes/patterns'
import { folded, is, said as spoken } from '#wishes/said'

/** What adds up: of what somebody weighs, two entries make no sum. */
const summed: readonly Amount['of'][] = ['distance', 'time', 'volume', 'money', 'steps']

interface Done {
  /** "10.2 km", where several entries add up to it. Empty where one tells how much it is by now. */
  sum: string
  /** "89.8 km" */
  left: string
}

/** Of a goal to walk 100 km, for which 4.2 and 6 km were walked. Both are empty where the goal counts nothing. */
export function doneInAll({ title, entries }: Pick<Goal, 'title' | 'entries'>, said: string): Done {
  // "Save 600 for a bike" names no currency.
  const isSaving = metricNamed(title) === 'savings'
  const [aim, ...others] = amountsIn(title, true).filter(({ unit, of }) => (unit ? summed.includes(of) : isSaving))
  if (!aim) return thingsInAll(title, entries, said)
  if (others.length > 0) return { sum: '', left: '' }
  const isAlike = ({ unit, of }: Amount) => of === aim.of && (of !== 'money' || unit === aim.unit)
  const done = entries.flatMap(({ text }) => {
    const told = withHalves(text)
    const all = amountsIn(told, aim.of === 'money' || isSaving)
    const [only, ...more] = all
    // "Already done 3 and a half yesterday", of a goal in hours, and not "day 3"
    const isBare =
      only &&
      more.length === 0 &&
      !only.unit &&
      spoken(told.slice(only.end)).pieces.every((piece) => is(piece, 'when', 'time', 'end')) &&
      (only.start === 0 || is(spoken(told.slice(0, only.start)).pieces.at(-1), 'done'))
    const amount = all.find(isAlike) ?? (isBare ? { ...only, unit: aim.unit } : undefined)
    return amount ? { ...amount, isByNow: byNow.test(text) } : []
  })
  const since = done.slice(
    Math.max(
      0,
      done.findLastIndex(({ isByNow }) => isByNow),
    ),
  )
  const sum = since.reduce((before, { value, unit }) => before + convert(value, unit, aim.unit), 0)
  const isOpen = sum > 0 && sum < aim.value
  return {
    sum:
      done.length > 1 && !entries.some(({ text }) => byNow.test(text)) ? amountText(rounded(sum), aim.unit, said) : '',
    left: isOpen ? amountText(rounded(aim.value - sum), aim.unit, said) : '',
  }
}
const byNow = saying('byNow')

/** "1 book" and "2 books", for "Read 12 books". What has no number adds nothing, and of "book number 3" nobody knows what it adds: there is no sum then. */
function thingsInAll(title: string, entries: Goal['entries'], said: string): Done {
  const [aim, ...others] = thingsIn(title)
  const counted = entries.filter(({ text }) => amountsIn(text).length > 0)
  const done = counted.map(({ text }) => thingsIn(text).find(({ name }) => isSameThing(name, aim?.name ?? '')))
  // "1 book: Emma is done now" is no "3 books by now".
  const isByNow = ({ text }: { text: string }, at: number) => (done[at]?.value ?? 0) > 1 && byNow.test(text)
  const isTold = done.every((one) => one !== undefined) && !counted.some(isByNow)
  if (!aim || others.length > 0 || !isTold || isEachTime.test(title)) return { sum: '', left: '' }
  const sum = done.reduce((before, { value }) => before + value, 0)
  return {
    sum: done.length > 1 ? amountText(sum, '', said) : '',
    left: sum > 0 && sum < aim.value ? amountText(aim.value - sum, '', said) : '',
  }
}

/** "1 book", of a goal to read twelve, for which somebody has only said "Emma's done" */
export function isOneOf(title: string, entry: string): boolean {
  const [one, ...others] = thingsIn(entry)
  const isAlone = one?.value === 1 && others.length === 0
  return isAlone && thingsInAll(title, [{ id: '', at: 0, text: entry }], '').left !== ''
}

/** What each number counts, by the word behind it. "In 2027" counts nothing. */
const thingsIn = (text: string): { value: number; name: string }[] =>
  amountsIn(text).flatMap(({ value, unit, end }) => {
    const [, name = ''] = /^\s(\p{L}{3,})/u.exec(text.slice(end)) ?? []
    return name && !unit && !is(spoken(name).pieces[0], 'little', 'time', 'when') ? { value, name: folded(name) } : []
  })

/** "Książka" and "książek", "libro" and "libri" */
const isSameThing = (one: string, other: string): boolean =>
  isOneWord(one, other) || (one.slice(0, 4) === other.slice(0, 4) && Math.abs(one.length - other.length) < 3)

/** "20 push-ups a day" are no 20 in all. */
const isEachTime =
  /(?<!\p{L})(?:an?|per|each|every|pro|am|jede[nrs]?|die|al|a la|por|cada|par|chaque|alla|ogni|ao|na|elke|co) (?:day|week|month|tag|woche|monat|d[ií]a|semana|mes|jour|semaine|mois|giorno|settimana|mese|m[êe]s|dag|maand|dzień|tydzień)(?!\p{L})|dziennie|täglich|daily/iu
