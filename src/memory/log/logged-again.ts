import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat, Message } from '#core/records'
import { userZone } from '#core/zone'
import { without, withoutDay } from '#memory/log/done-once'
import { latestLogged } from '#memory/log/latest-logged'
import { isState } from '#memory/log/life-sums'
import { besideWhat } from '#memory/log/log-as-written'
import { isSum } from '#memory/log/log-questions'
import { today } from '#memory/log/log-words'
import { timesIn } from '#rules/asks/reminder-asks'
import { isInflected } from '#rules/language/titles'
import { amountsIn } from '#rules/records/amounts'
import { partsIn } from '#rules/time/calendar'
import { dayNamedIn, periodIn, withoutPeriods } from '#rules/time/periods'
import { saying } from '#wishes/patterns'
import { is, type Piece, said } from '#wishes/said'

/**
 * "Same again today", "yesterday too", "and another one after lunch": what was logged right before, once more. A small model only says "Enjoy it!"
 * to them. Its day stands in the message.
 */
export function loggedAgain(clause: string, chat?: Chat): string | null {
  const ordered = loggedLast(chat)
  const { h } = partsIn(Date.now(), userZone())
  // "Another 20 tonight", said in the morning, are still to be done.
  const isAhead = timesIn(clause).some(
    ({ said: { plusDays = 0, weekdays, part = 0 } }) => plusDays > 0 || weekdays || (plusDays === 0 && part > h),
  )
  if (!ordered || isSum(ordered) || isAhead || /[?？]/.test(clause)) return null
  const before = withoutDay(ordered)
  return isSameThen(clause) ? before : oneMoreOf(before, clause)
}

/**
 * "And last week?", right after a sum, asks for the same of another time, and right after "ran 5 km" how far that was then: a model at home may
 * make up a number.
 */
export function sumGoingOn(clause: string, chat?: Chat): string | null {
  const ordered = loggedLast(chat)
  if (!ordered || !periodIn(clause, today())) return null
  const isOfSum = isSum(ordered)
  if (!isOfSum && !/[?？]/.test(clause)) return null
  const isIdle = (piece: Piece) => piece.text.length === 1 || is(piece, 'and', 'little', 'end')
  if (!said(withoutPeriods(clause)).pieces.every(isIdle)) return null
  const before = isOfSum ? withoutPeriods(ordered) : withoutAmounts(withoutDay(ordered))
  return `${before.trim()} ${clause}`
}

/** "Another one after lunch" was said of what stands before it. */
function loggedLast(chat?: Chat): string {
  const last = logOf(lastSaid(chat))
  const isFurther = (text: string) => oneMore.test(text) || alike.test(text) || is(said(text).pieces[0], 'and')
  if (!last || !isFurther(last)) return last
  return chat!.messages.map(logOf).findLast((text) => text && !isFurther(text)) ?? last
}
const logOf = (message?: Message | null): string => /^```log\n(.+)\n```/.exec(message?.ordered ?? '')?.[1] ?? ''

const withoutAmounts = (ordered: string): string => without(ordered, amountsIn(ordered))

/** "The same" alone may only agree, and "me too" does. */
function isSameThen(clause: string): boolean {
  const { pieces } = said(clause)
  const isSame = (piece: Piece) => is(piece, 'same') || alike.test(piece.text)
  const isPast = dayNamedIn(clause, today()) !== null
  const isDated = isPast || pieces.some((piece) => is(piece, 'time'))
  const isMeant = isDated && pieces.some((piece) => isSame(piece) || (isPast && is(piece, 'too')))
  return isMeant && !oneMore.test(clause) && pieces.every((piece) => isSame(piece) || isIdle(piece))
}
const alike = saying('alike')

/** "Another one", "noch einen", "and 20 more": nobody weighs one more kilo, and what the next lunch has cost isn't said. */
function oneMoreOf(before: string, clause: string): string | null {
  const latest = latestLogged()
  const text = clause.replace(oneMore, ' ').replace(besideWhat, ' ')
  const [there, ...others] = amountsIn(before)
  const [more, ...rest] = amountsIn(text)
  const isCounted = latest?.kind === 'health' && !isState(latest) && others.length + rest.length === 0
  const { pieces } = said(text)
  const goesOn = is(pieces[0], 'and') && pieces.some((piece) => is(piece, 'more', 'too'))
  if (!isCounted || (!(text.length < clause.length && oneMore.test(clause)) && !(more && goesOn))) return null
  const named = before.toLowerCase().split(' ')
  const isOfIt = (piece: Piece) => named.some((word) => isInflected(word, piece.text.toLowerCase()))
  if (!pieces.every((piece) => isIdle(piece) || isOfIt(piece) || is(piece, 'amount'))) return null
  // Of a run of 5 km, "another one" may be as long or not.
  if (more ? !there || more.unit : there?.unit) return null
  return there
    ? `${before.slice(0, there.start)}${more?.value ?? 1}${there.unit && ` ${there.unit}`}${before.slice(there.end)}`
    : before
}
const oneMore = saying('oneMore')

const isIdle = (piece: Piece): boolean =>
  is(piece, 'same', 'too', 'again', 'time', 'when', 'little', 'and', 'please', 'been', 'did', 'end') &&
  !is(piece, 'no', 'not', 'later', 'urges', 'whom', 'own')
