import { tellsAhead } from '#memory/facts/learn-by-model'
import { today } from '#memory/log/log-words'
import { isRelative, timesIn } from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { type Amount, amountsIn } from '#rules/records/amounts'
import { periodIn } from '#rules/time/periods'
import { dayOfList } from '#schedule/day-asked-for'
import { statesMore } from '#wishes/answers'
import { isShort, toldBeside } from '#wishes/clauses'
import { saying, sayingOf } from '#wishes/patterns'
import type { Ordered } from '#wishes/read'
import { firstOf, is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/**
 * "Ordered, 64 together, pick-up on Sunday at 10": no order has taken the pick-up. "An hour before the dentist, that's Friday at 2" is a reminder for
 * one, and nobody would know the hour of the dentist.
 */
export function tellsDayBeside(text: string, done: readonly string[]): boolean {
  const taken = contentWords104(done.join(' '))
  const isNew = (part: string) => (part.match(/\d+/g) ?? []).some((figure) => !done.some((one) => one.includes(figure)))
  const isOfEvent = (part: string) =>
    isRelative(text) && isNew(part) && !isToldAsOrder(part) && timesIn(part).some(({ said }) => said.clock)
  const isLeft = (part: string) => {
    const words = [...contentWords104(part)].filter((word) => !/\d/.test(word))
    // "Done, I'm in on the 21st" has only its date to itself.
    return (words.length > 0 || isNew(part)) && !words.some((word) => taken.has(word))
  }
  return text
    .split(/[,;\n]|(?<=\p{L})[.!]\s/u)
    .some((part) => isOfEvent(part) || (tellsAhead(part) && (isLeft(part) || isAfter(part, done))))
}

/** "Ring mum tomorrow, her eye op is on Wednesday": the reminder says so as well, and is gone by then. */
function isAfter(part: string, done: readonly string[]): boolean {
  const day = dayOfList(part)
  const timed = done.flatMap((one) => dayOfList(one.replace(/^```\w+\n/, '').split(' | ')[0]!) ?? [])
  return day !== null && timed.length > 0 && timed.every(({ from }) => from < day.from)
}

/**
 * "Rang them, it's 45 euro, due Friday", to a reminder: that is done, and whoever tells what has come of it wants to hear more than that. So does who
 * "took them. They burn a bit". What is to be answered, or nothing.
 */
export function toldWhenDone(text: string, wanted: readonly Ordered[]): string {
  const ordered = wanted.flatMap(({ found }) => Object.values(found).flatMap((value) => value ?? []))
  const tells = isAllDone(wanted) && statesMore(text) && (tellsDayBeside(text, ordered) || toldBeside(text, ordered))
  return tells ? `${text.replace(/[\s.!]+$/, '')}.` : askedWhenDone(text, wanted)
}

/** "Took it at a quarter past, is that all right?", "138/88 today, normal?": the sign alone tells where the question is, as nobody asks what they have done. */
export function askedWhenDone(text: string, wanted: readonly Ordered[]): string {
  const [, asked = ''] = /[,;.!]\s+([^,;.!?？]+[?？])\s*$/u.exec(text) ?? []
  if (asked && !isShort(asked) && (isAllDone(wanted) || (isAllLogged(wanted) && !/\d/.test(asked)))) return asked
  if (judgesSum(text, wanted)) return text
  return asksInOneBreath(text, wanted) || (!isAllDone(wanted) && leavesLetter(text, wanted))
    ? `${text.replace(/[\s.!]+$/, '')}.`
    : ''
}

/**
 * "Is that better than at the start?": the sum from the log tells both weights, and the question wants a yes or a no. "How many km left to 100" has a
 * figure that no sum knows.
 */
export function judgesSum(text: string, wanted: readonly Ordered[]): boolean {
  const [only, ...others] = wanted
  if (only?.wish.name !== 'log' || others.length > 0 || !only.wish.reads?.(only.found)) return false
  const first = firstOf(said(text).pieces, 'and')
  const isWhether = is(first, 'tells') && !is(first, 'own') && !sums.test(text)
  const isNew = ({ value }: Amount) => !only.found.what?.includes(`${value}`)
  return isWhether || (!periodIn(text, today()) && amountsIn(text).some(isNew))
}
const sums = saying('asksOfLog')

/**
 * "Put eggs on the list how many do I need for four": whoever dictates makes no comma. A reminder "to ask the doctor what can I eat" has taken those
 * words.
 */
function asksInOneBreath(text: string, wanted: readonly Ordered[]): boolean {
  const own = text.replace(quoted, ' ')
  const [asked = ''] = inOneBreath.exec(own) ?? []
  // "Remember what the chemist says": nothing stands before it but the order, so that is what is to be kept.
  if (said(own.slice(0, own.length - asked.length)).pieces.every(({ marks }) => marks.size > 0)) return false
  const words = [...contentWords104(asked)]
  const taken = contentWords104(wanted.flatMap(({ found }) => Object.values(found)).join(' '))
  return (
    words.length > 0 &&
    words.filter((word) => taken.has(word)).length * 2 < words.length &&
    wanted.length > 0 &&
    wanted.every(({ wish, found }) => answersNothing.includes(wish.name) && !wish.reads?.(found))
  )
}
/** "Kevin wrote "can you bring it back on Sunday?", remind me": he asks the user, and not the app. */
const quoted = /["“„«][^"“”»]*["“”»]/gu
const inOneBreath = new RegExp(`(?<=\\p{L}\\s+\\S+\\s+)(?:${sayingOf('turnsToAsk')})(?!\\p{L}).*$`, 'iu')

/** "Just write them a yes, and I don't need that reminder then": many a model only orders, and the letter would never be written. */
function leavesLetter(text: string, wanted: readonly Ordered[]): boolean {
  const taken = contentWords104(wanted.flatMap(({ found }) => Object.values(found)).join(' '))
  const isLetter = (part: string) => {
    const first = said(part).pieces.find((piece) => !is(piece, 'and', 'please') && !onlyLittle(piece))
    if (!is(first, 'compose', 'write') || says(part, 'list', 'task', 'calendar')) return false
    const words = [...contentWords104(part.slice(first!.end))]
    return words.length > 0 && words.filter((word) => taken.has(word)).length * 2 < words.length
  }
  return (
    wanted.length > 0 &&
    wanted.every(({ wish }) => holdsNoLetter.includes(wish.name)) &&
    text.split(/[,;.!]\s/).some(isLetter)
  )
}
/** "So just" */
const onlyLittle = ({ marks }: Piece) => marks.size === 1 && marks.has('little')
const holdsNoLetter: readonly string[] = ['reminder', 'planned', 'list', 'log', 'finish', 'track', 'goal', 'progress']
/** "Write it in my notes" is a note itself. */
const answersNothing: readonly string[] = [...holdsNoLetter, 'entry', 'note', 'remember']

const isAllLogged = (wanted: readonly Ordered[]) =>
  wanted.length > 0 && wanted.every(({ wish, found }) => wish.keeps === 'figures' && !wish.reads?.(found))
const isAllDone = (wanted: readonly Ordered[]) => wanted.length > 0 && wanted.every(({ found }) => found.way === 'done')
