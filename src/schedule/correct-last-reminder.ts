import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat, Message } from '#core/records'
import { userZone } from '#core/zone'
import { corrected } from '#rules/asks/corrections'
import {
  beforeWhat,
  isDayBefore,
  isRelative,
  tellsDuty,
  tellsMove,
  timeIn,
  timesIn,
  wholeTime,
  withoutRelative,
} from '#rules/asks/reminder-asks'
import { numberWords } from '#rules/records/amounts'
import { textOf } from '#rules/text'
import { dayText, partsIn, wallTimeOf, weekdayOf } from '#rules/time/calendar'
import { isSameOnDial } from '#rules/time/said-time'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isOnce, nextFire, type StoredRule } from '#rules/time/schedule'
import { parts, timeWords } from '#rules/time/time-words'
import {
  type Reminder,
  reminderNamed,
  reminderTold,
  schedulerMirrorRead20,
  waitingAbove,
} from '#schedule/reminders-here'
import { hourRefused, timeInstead } from '#schedule/time-put-right'
import { saysOnly } from '#wishes/answers'
import { endsWhatFollows } from '#wishes/mended-time'
import { saying, sayingOf } from '#wishes/patterns'
import { folded, is, isWordOf, type Mark, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Found, Order } from '#wishes/wish'

declare module '#core/generation' {
  interface Generation {
    /** What this message has set, by the ids on this device: it can't be what the same message cancels. */
    remindersSet?: string[]
  }
}

/** What is said right after a reminder was set may only put it right: "actually no, 10", "no, I meant Hanna". */

/** The reminder that "it" means: the one that was set or told last. */
export const spokenOf = (chat?: Chat): Reminder | undefined => cameAbove(chat) ?? spokenOfHere(chat)

function spokenOfHere(chat?: Chat): Reminder | undefined {
  const { reminderId, id20 } = beforeThanks(chat) ?? {}
  return reminderId ? reminderNamed(reminderId) : reminderTold(id20)
}

/** "Gracias guapa", and then "ah, y mañana igual": whoever has thanked for a reminder still speaks of it. */
function beforeThanks(chat?: Chat): Message | undefined {
  const last = lastSaid(chat)
  if (!chat || !last || last.reminderId || reminderTold(last.id20)) return last
  const before = chat.messages.slice(0, chat.messages.indexOf(last))
  const at = before.findLastIndex(({ role }) => role === 'user')
  const { pieces } = said(before[at]?.content ?? '')
  const isThanks = is(pieces[0], 'thanks') && pieces.length <= mostOfThanks
  return isThanks ? lastSaid({ messages: before.slice(0, at) }) : last
}
const mostOfThanks = 3

/** It belongs to another chat, and stands above this one since the last thing that was said here. */
export function cameAbove(chat?: Chat): Reminder | undefined {
  const last = chat && waitingAbove(chat.id).at(-1)
  return last && last.nextTs! > (lastSaid(chat)?.ts ?? 0) ? last : undefined
}

/** It came while the latest answer was being written, and so stands above that. What is asked there is answered first. */
export function cameMeanwhile(chat?: Chat): Reminder | undefined {
  const answer = lastSaid(chat)
  if (!chat || !answer || /[?？]\s*$/.test(answer.content)) return undefined
  const before = chat.messages.slice(0, chat.messages.indexOf(answer))
  const since = before.slice(before.findLastIndex(({ role }) => role === 'user') + 1)
  return reminderTold(since.findLast(({ id20 }) => reminderTold(id20))?.id20)
}

/** "Again", where something else was said since: what came last, if that was within the hour. */
export const cameJustNow = (): Reminder | undefined => cameLately()[0]

/** What came within the hour, the latest first */
export function cameLately(): Reminder[] {
  const now = Date.now()
  // What stays open until it is done is only nudged.
  const cameAt = ({ deliveredAt = 0, nudgedAt = 0, nextTs, delivered }: Reminder) =>
    !delivered && nextTs && nextTs <= now ? nextTs : Math.max(deliveredAt, nudgedAt)
  return schedulerMirrorRead20()
    .filter((one) => cameAt(one) > now - 3_600_000)
    .toSorted((one, other) => cameAt(other) - cameAt(one))
}

/** What it says, where it is the only one. */
export function onlyOneCome(): string | undefined {
  const [one, ...others] = cameLately()
  return others.length === 0 ? one?.text : undefined
}

/** "Snooze" and "later" name no time: so it comes again soon, and the answer tells when. */
export const inAWhile = 'in 10 min'

/** It was set or changed by the last line, and not only listed there. */
export function justSet(chat?: Chat): Reminder | undefined {
  const { reminderId, isListed } = beforeThanks(chat) ?? {}
  return reminderId && !isListed ? spokenOfHere(chat) : undefined
}

/** What was set a moment ago, the latest first: new ones, and none that were only changed there. */
export function madeLately({ messages }: Chat): Reminder[] {
  const [before] = messages.filter(({ role }) => role === 'user').slice(-lately)
  const ids = new Set(messages.flatMap(({ reminderId, isListed }) => (reminderId && !isListed ? reminderId : [])))
  const those = [...ids].toReversed().flatMap((id) => reminderNamed(id) ?? [])
  return those.filter((one) => isOnce(one.rule) && (one.createdAt ?? 0) >= (before?.ts ?? Date.now()))
}
/** In messages of the user, with the one that is being answered. */
const lately = 4

/**
 * "Can't right now, I'm in a meeting. Half an hour", "mais 10 min", "mach ich in zehn Minuten", right after it came: a time that is nothing but a
 * span. What else is said tells why.
 */
function putOff(clause: string, chat?: Chat): Order['reminderOrder'] | null {
  const last = lastSaid(chat)?.id20?.startsWith('due-') ? spokenOfHere(chat) : undefined
  if (!last || /[?？]/.test(clause) || clause.length > longestWhy) return null
  const parts = clause
    .replace(moreOf, '')
    .split(/[,;.!…–-]+(?:\s+|$)/)
    .filter(Boolean)
  const again = parts.find(asksAgain)
  if (again && parts.every((part) => part === again || isOnlyTold(part))) {
    const { start, end } = timeIn(again)!
    return { wants: 'change', task: last.localId, when: again.slice(start, end) }
  }
  const spans = parts.flatMap((part) => wholeTime(part.replace(doneThen, ''))?.said.fromNow ?? [])
  const others = parts.filter((part) => !wholeTime(part.replace(doneThen, '')))
  // "Ran, 30 min" and "not my best, 30 min" tell how long it took.
  const isAhead = parts.some((part) => !others.includes(part) && fromNow.test(part))
  // "Up. 4 hours", right after the alarm, may tell how long the night was: a model knows.
  if (!isAhead && spans.some((minutes) => minutes > longestPutOff)) return null
  const isWhy =
    (others.length === 0 || isAhead || others.some((part) => says(part, 'not', 'no') && now.test(part))) &&
    others.every((part) => !isToldAsOrder(part) && timesIn(part).every(({ said: { clock } }) => !clock))
  return spans.length === 1 && others.length < parts.length && isWhy
    ? { wants: 'change', task: last.localId, when: `in ${spans[0]} minutes` }
    : null
}
/** "In 10 minutes again", right after two came at once, names neither: both come again. */
export function withThoseAlong(order: Order['reminderOrder'] | null, chat?: Chat): typeof order {
  const last = lastSaid(chat)
  if (!chat || !last?.id20?.startsWith('due-') || order?.task !== reminderTold(last.id20)?.localId) return order
  const before = chat.messages.slice(0, chat.messages.indexOf(last))
  const isOfThen = ({ id20, ts = 0 }: Message) => id20?.startsWith('due-') === true && (last.ts ?? 0) - ts < aMinute
  const those = before.slice(before.findLastIndex((one) => !isOfThen(one)) + 1)
  const along = those.flatMap(({ id20 }) => reminderTold(id20)?.localId ?? []).filter((id) => id !== order?.task)
  return order && along.length > 0 ? { ...order, along } : order
}
const aMinute = 60_000

/** "I'm knackered" neither orders nor asks, and names no time. "38.2" may be something to keep. */
export const isOnlyTold = (part: string): boolean =>
  !isToldAsOrder(part) && timesIn(part).length === 0 && !/[?？\d]/.test(part)

/** "Ask me again at 2" */
const asksAgain = (part: string): boolean =>
  says(part, 'again') &&
  timeIn(part) !== null &&
  saysOnly(part, 'words', 'tell', 'remind', 'again', 'time', 'little', 'please', 'end')
const longestWhy = 100
/** In minutes, by a span alone */
const longestPutOff = 120
/** "10 more minutes", "10 minutos más" */
const moreOf =
  /(?<=^(?:\d+|\p{L}+) )(?:more|weitere) |(?<=^(?:\d+|\p{L}+) \p{L}+) (?:more|longer|länger|mehr|más|de plus|in più|mais|a mais)(?=\W*$)/iu
const now = saying('now')
const fromNow = /^(?:in|en|dans|tra|fra|em|daqui a|noch|another|give|mais|más|otros|encore|ancora|altri|me|dame)\s/iu
const doneThen =
  /^(?:(?:and|ok(?:ay)?|noch|nochmal|another|give me|mais|más|otros|encore|ancora|altri|me dá|dame|i['’]?ll do (?:it|that)|will do(?: it)?|mache? ich(?: das| es)?|je le fais|lo hago|lo faccio|faço(?: isso)?) )+/iu

/**
 * "Not today", "heute nicht": what comes again and again is left out that once, and comes the next time. "…, I'm knackered", right after it came,
 * only tells why.
 */
function leftOut(whole: string, chat?: Chat): Order['reminderOrder'] | null {
  const last = spokenOf(chat)
  if (!last || isOnce(last.rule) !== false) return null
  const [refusal = '', ...why] = whole.split(/[,;.!…–—]+\s+/)
  const clause = lastSaid(chat)?.id20?.startsWith('due-') && why.every(isOnlyTold) ? refusal : whole
  const pieces = said(clause).pieces.filter((piece) => !is(piece, 'end', 'please'))
  const [day, ...others] = timesIn(clause)
  const when = day ? clause.slice(day.start, day.end) : ''
  const { plusDays, part = 0, clock } = day?.said ?? {}
  // "Not tonight", where "not in the evening" wants another hour.
  const isTonight = part >= parts.evening && !eachEvening.test(when)
  // At nine, "tonight" by itself would be the next one: what comes next, or has just come, is meant.
  const isOfDay = (plusDays !== undefined || isTonight) && !clock && others.length === 0
  // "No, today" wants it today.
  const isRefused =
    pieces.length === 2 && pieces.some((piece, at) => is(piece, 'not') && (at === 1 || !is(piece, 'move', 'yes')))
  return isOfDay && isRefused ? { wants: 'skip', task: last.localId, ...((!part || plusDays) && { when }) } : null
}

const eachEvening = /^(?:in|at|am|por|de|di|la|le|à|na)\s|s$/iu

/** What the words alone put right. */
export function putRight(clause: string, chat?: Chat): Order['reminderOrder'] | null {
  const later = withThoseAlong(putOff(clause, chat), chat) ?? leftOut(clause, chat)
  if (later) return later
  const last = setAtHourRefused(clause, chat)
  if (!last) return null
  const text = last.text ? corrected(last.text, clause) : null
  if (text !== null) return { wants: 'reword', task: last.localId, text }
  const ahead = otherwiseAhead(clause, chat)
  if (ahead) return { wants: 'change', task: last.localId, when: ahead }
  const instead = timeInstead(clause)
  if (instead) return { wants: 'change', task: last.localId, when: instead }
  const when = behindNo(clause)
  const { putOffBy = 0 } = lastSaid(chat) ?? {}
  const minutes = when && putOffBy !== 0 ? minutesMeant(when, putOffBy) : null
  if (minutes === putOffBy) return null
  if (minutes !== null) {
    const more = minutes - putOffBy
    const shift = `${Math.abs(more)} minutes ${more > 0 ? 'later' : 'earlier'}`
    return { wants: 'change', task: last.localId, when: shift, putOffBy: minutes }
  }
  const inAll = when && minutesAsBefore(when, chat)
  if (inAll) return { wants: 'change', task: last.localId, when: `in ${inAll} minutes` }
  // "The meeting is at 3, remind me 10 minutes before" – "no, at 4": whoever has understood the one knows when to remind now.
  const before = askedFor(chat)
  return when && wholeTime(when) && !isRelative(before) && !isDayBefore(before)
    ? { wants: 'change', task: last.localId, when }
    : null
}

/** "Rather Wednesday at 8, not 9", right after two were set at once: the one for 9. Where none is, a model knows which. */
function setAtHourRefused(clause: string, chat?: Chat): Reminder | undefined {
  const last = justSet(chat)
  const refused = hourRefused(clause)
  if (!chat || !last || !refused) return last
  const before = chat.messages.slice(0, chat.messages.indexOf(lastSaid(chat)!) + 1)
  const since = before.slice(before.findLastIndex(({ role }) => role === 'user') + 1)
  const those = since.flatMap(({ reminderId, isListed }) => (!isListed && reminderNamed(reminderId)) || [])
  if (those.length < 2) return last
  const [one, ...others] = those.filter(({ nextTs }) => isSameOnDial(partsIn(nextTs ?? 0, userZone()), refused))
  return others.length === 0 ? one : undefined
}

/** "A bench, 1.40 long, call her at 5" – "1.20, sorry": that is how long the bench is, and no hour. A model knows. */
export function isOtherNumber(clause: string, chat?: Chat): boolean {
  const last = justSet(chat)
  const { h, mi } = partsIn(last?.nextTs ?? 0, userZone())
  const isHour = (number: string) => isSameOnDial({ h, mi }, wholeTime(`at ${number}`)?.said.clock)
  const before = askedFor(chat).match(withPoint) ?? []
  return last !== undefined && clause.search(withPoint) >= 0 && before.length > 0 && !before.some(isHour)
}
const withPoint = /(?<![\d.,])\d+[.,]\d\d(?![\d.,]\d|\d)/g

/** "Rather two hours before", where it comes an hour before the exam: the exam is meant, and not its reminder. "Earlier" is said of that. */
function otherwiseAhead(clause: string, chat?: Chat): string | null {
  const before = aheadAsked(chat)
  const count = before ? countAhead(clause, before, chat) : null
  const now = count ?? aheadIn(clause)
  // “Two” and “days” are in no list of words.
  const isKnown = ({ marks, text }: Piece) => marks.size > 0 || /^\d+$/.test(text) || timeWords.has(folded(text))
  const isAlone = count ?? (now && !now.event && !now.thing && said(clause).pieces.every(isKnown))
  if (!before || !now || !isAlone || before === now.minutes || isEarlier.test(clause)) return null
  // "And an hour before", after "the day before": that one is to come as well.
  if (is(said(clause).pieces[0], 'and') && !says(clause, 'mend')) return null
  const more = now.minutes - before
  return `${Math.abs(more)} minutes ${more > 0 ? 'earlier' : 'later'}`
}

/** "Make it two hours": “in two hours” is from now. */
const aheadIn = (clause: string): ReturnType<typeof beforeWhat> =>
  beforeWhat(clause) ?? (isFromNow.test(clause) ? null : beforeWhat(`${clause} before`))

/** "No, three", of two hours before, are hours as well, and "no, 30" is half an hour. After "the day before", "no, 7" may be the time of day. */
function countAhead(clause: string, before: number, chat?: Chat): ReturnType<typeof beforeWhat> {
  const count = behindNo(clause) ?? ''
  const isCount = /^\d+$/.test(count) || numberWords.has(count.toLowerCase())
  const minutes = before !== aDay && isCount && !isBesideEvent(chat) ? minutesMeant(count, before) : null
  const isLong = before < aDay && minutes !== null && minutes > longestAhead
  return minutes ? { minutes: isLong ? minutes / 60 : minutes, event: '', thing: '' } : null
}
const longestAhead = 12 * 60

/** "Dentist at 9, remind me an hour before" – "no, 10": that may be the dentist's hour, and whoever has read both knows. */
export function isBesideEvent(chat?: Chat): boolean {
  const asked = askedFor(chat)
  const { minutes = 0 } = beforeWhat(asked) ?? {}
  return (
    minutes > 0 &&
    minutes < aDay &&
    justSet(chat) !== undefined &&
    timesIn(withoutRelative(asked)).some(({ said: { clock } }) => clock)
  )
}

/** How long before something it comes by now, also after "remind me the day before" and "make it two". */
function aheadAsked(chat?: Chat): number | undefined {
  const { messages = [] } = chat ?? {}
  const asked = messages.slice(0, messages.indexOf(lastSaid(chat)!)).filter(({ role }) => role === 'user')
  const [last = '', ...others] = asked
    .slice(-mostPutRight)
    .reverse()
    .map(({ content }) => content)
  const aheadOf = (one: string) => beforeWhat(one)?.minutes ?? (isDayBefore(one) ? aDay : undefined)
  return aheadOf(last) ?? (others.some(aheadOf) ? aheadIn(last)?.minutes : undefined)
}
const mostPutRight = 3
const aDay = 24 * 60

const isFromNow = /(?<!\p{L})(?:in|en|dans|tra|fra|em|daqui a)\s/iu
const isEarlier = /(?<!\p{L})(?:earlier|früher|plus tôt|più presto|mais cedo|más temprano)(?!\p{L})/iu

/** What the user had said before the last line. */
function askedFor(chat?: Chat): string {
  const { messages = [] } = chat ?? {}
  return messages.slice(0, messages.indexOf(lastSaid(chat)!)).findLast(({ role }) => role === 'user')?.content ?? ''
}

/** "No, 30", and "again 12", after "in 20 minutes": no hour is meant. */
export function minutesAsBefore(said: string, chat?: Chat): number | null {
  const span = spanBefore(chat)
  return span ? minutesMeant(said, span) : null
}

/** In how many minutes the user wanted it, if they have put it so. */
function spanBefore(chat?: Chat): number | undefined {
  const asked = askedFor(chat)
  return timesIn(asked).length > 0 ? timeIn(asked)?.said.fromNow : timerIn(asked)
}

/** "A 10 min timer for the pasta" needs no "in", "a 10-minute timer" no blank, and "定一个10分钟的计时器" none at all. */
function timerIn(asked: string): number | undefined {
  const words = asked.split(betweenWords)
  const spans = words.flatMap((word, at) => [word, `${word} ${words[at + 1] ?? ''}`])
  return spans.map((span) => wholeTime(span.trim())?.said.fromNow).find((span) => span)
}
const number = '[\\d一二两三四五六七八九十半]'
const betweenWords = new RegExp(`[\\s-]+|的|(?<=\\p{Script=Han})(?<!${number})(?=${number})`, 'u')

/** "Make it 12", of a timer for ten minutes, names no hour, and neither does "make it 30". */
export function minutesOfTimer(said: string, chat?: Chat): number | null {
  // "In 10 minutes" names no hour, and "in an hour" may lead to five o'clock.
  const isTimer = timesIn(askedFor(chat)).every(({ said: { fromNow = 0 } }) => fromNow % 60 !== 0)
  const isSpan = isTimer || Number(said) > 24 || isSoonerThanHour(Number(said))
  return /^(?:\d+|\p{L}+)[.!]*$/u.test(said) && isSpan ? minutesAsBefore(said, chat) : null
}

/** "Make it 2", said at ten past two of what comes in an hour: two o'clock is over. */
function isSoonerThanHour(count: number): boolean {
  const { h, mi } = partsIn(Date.now(), userZone())
  return (count + 24 - h - mi / 60) % 12 > count
}

const slips: readonly Mark[] = ['no', 'mend']

/** "By three", where it was put off by two hours, and not by three minutes. */
function minutesMeant(said: string, before: number): number | null {
  const [, amount = ''] = /^(?:(?:by|um|de|di|da|por|per)\s+)?(.+?)\s*[.!]*$/iu.exec(said) ?? []
  const unit = [1440, 60, 1].find((minutes) => before % minutes === 0)!
  const count = numberWords.get(amount.toLowerCase()) ?? (/^\d+$/.test(amount) ? Number(amount) : null)
  const minutes = count === null ? wholeTime(amount)?.said.fromNow : count * unit
  return minutes ? Math.sign(before) * minutes : null
}

/** "Ach nee, doch um 10" */
function behindNo(clause: string): string | null {
  const { text, pieces } = said(clause)
  const isBefore = (at: number) =>
    !endsWhatFollows(pieces, at) && (is(pieces[at], ...slips, 'little', 'please', 'end') || sigh.test(pieces[at]!.text))
  let at = 0
  while (at < pieces.length - 1 && isBefore(at)) at += 1
  const before = pieces.slice(0, at)
  // "I don't need the one at nine" and "no necesito el de las nueve" say which.
  const isRefused = before.some(
    (piece, place) => is(piece, 'urges') && [before[place - 1], before[place + 1]].some((one) => is(one, 'not')),
  )
  // "No Thursday" is "on Thursday", typed in haste, and is kept in one piece.
  const [no = ''] = (is(pieces[at], 'time') && /^no\s+/i.exec(pieces[at]!.text)) || []
  // "Oh non, encore lundi" only sighs.
  const isSigh = before.some((piece) => is(piece, 'again')) && is(pieces[at], 'time')
  const isSlip = !isRefused && !isSigh && (no !== '' || before.some((piece) => is(piece, ...slips)))
  const end = isPraised(pieces.slice(at)) ? pieces[at]!.end : undefined
  const start = pieces[at]?.start ?? 0
  const [lead = ''] = (/^\d/.test(text.slice(start)) && leadsToDay.exec(text.slice(0, start))) || []
  return isSlip ? text.slice(start - lead.length + no.length, end) : null
}

/** "Mejor el 13" names a day, and "mejor 13" an hour. */
const leadsToDay = new RegExp(`(?<!\\p{L})(?:${sayingOf('leadsToDay')}) $`, 'iu')

/** "Thursday was fine" is that day, and "Thursday is no good" is none. */
const isPraised = ([day, ...rest]: readonly Piece[]): boolean => {
  const behind = rest.filter((piece) => !is(piece, 'end'))
  const isShort = behind.length > 0 && behind.length <= 3
  return is(day, 'time') && isShort && is(behind.at(-1), 'praise') && !behind.some((piece) => is(piece, 'no', 'not'))
}
const sigh = /^(?:a[ch]+|oh|uh|eh|h?mm?)$/i

/**
 * The reminder in whose place a model's order belongs. Many a model writes a second one for "actually no, 10", "it's Hanna I
 * need to ring" or "cancel the 8 o'clock one and make it half past", and the wrong one would come as well. "And again at 10"
 * wants another.
 */
export function replacedBy(thing: string, message: string, chat?: Chat): Reminder | undefined {
  const wanted = wordsOf(thing)
  // “30 min antes” tells when it comes beside the other, and “antes às 9” is “rather at 9”.
  const around = said(withoutRelative(message)).pieces.filter(
    ({ text }) => !wordsOf(text).some((word) => wanted.includes(word)),
  )
  // "No, Mondays at 7" is all one time, since "no sábado" is Portuguese.
  const isRefusal = (piece: Piece) => is(piece, 'time') && /^no,/i.test(piece.text)
  const isSaid = (...marks: readonly Mark[]) =>
    around.some((piece) => is(piece, ...marks) || (marks.includes('no') && isRefusal(piece)))
  const shared = ({ text }: Reminder) => wordsOf(text).filter((word) => wanted.includes(word)).length
  const isSame = (one: Reminder) => shared(one) > 0 && [wanted.length, wordsOf(one.text).length].includes(shared(one))
  // "Remind me to call Ann, and cancel the dentist" has two wishes.
  const isCancelled = isSaid('take') && !around.some((piece) => is(piece, 'remind') && !is(piece, 'planned'))
  if (isCancelled || tellsMove(message)) {
    const ofNow = setByThisMessage(chat)
    const isOpen = ({ done, delivered, localId }: Reminder) => !done && !delivered && !ofNow.includes(localId)
    const [same, ...others] = schedulerMirrorRead20().filter((one) => isOpen(one) && isSame(one))
    return others.length === 0 ? same : undefined
  }
  const last = setByThisMessage(chat).length > 0 ? undefined : justSet(chat)
  // "No, eleven then"
  // "Lieber am Abend vorher auch noch" and "the day before as well, in the evening", and not "that's too early"
  const isTooBehind = (piece: Piece, at: number) =>
    is(piece, 'too') && (!around[at + 1] || is(around[at + 1], 'end', 'please') || is(around[at - 1], 'remind'))
  // "No, Mondays and Thursdays" names its days.
  const isOfDays = (at: number) => is(around[at - 1], 'time') && is(around[at + 1], 'time')
  const isAndMore = (piece: Piece, at: number) => is(piece, 'again') || (is(piece, 'and') && !isOfDays(at))
  const isMore = around.slice(0, -1).some(isAndMore) || around.some(isTooBehind)
  if (!last || last.done || isMore || !isSaid(...slips, 'not', 'move') || comesToMind(message)) return undefined
  if (wantsNewOne(message) && !isSaid(...slips)) return undefined
  const isAnother = isSaid('remind', 'alarm', 'time', 'put') || !isSaid(...slips, 'not')
  return isSame(last) || (shared(last) > 0 && !isAnother) ? last : undefined
}

/**
 * "Every evening at 7" – "Not on Sundays, we're closed", for which many a model orders the same once more, from Monday to Saturday: beside the first it
 * would come twice on each of these days.
 */
export function comesAnew(thing: string, rules: readonly StoredRule[], chat?: Chat): Reminder | undefined {
  const last = sameJustSet(thing, chat)
  const comesThen = (at: number) => rules.some((rule) => nextFire(rule, at - 1, userZone()) === at)
  return timesOfWeek(last?.rule).some(comesThen) ? last : undefined
}

/** "10 on Sundays though", of what comes every day at 8: on that day it comes then instead, while "and at 10 on Sundays, too" wants both. */
export function otherHourFor(thing: string, rules: readonly StoredRule[], chat?: Chat): Reminder | undefined {
  // The clause may have lost its "and".
  const { content = '' } = chat?.messages.findLast(({ role }) => role === 'user') ?? {}
  const last = says(content, 'and', 'too', 'again', 'remind', 'alarm') ? undefined : sameJustSet(thing, chat)
  const daysOf = (rule?: StoredRule | null) => timesOfWeek(rule).map((at) => dayText(partsIn(at, userZone())))
  const [there, wanted] = [daysOf(last?.rule), rules.flatMap(daysOf)]
  const isOfSome = wanted.length > 0 && wanted.length < there.length && wanted.every((day) => there.includes(day))
  return isOfSome ? last : undefined
}

/**
 * "At the weekend 9 is enough", of what comes each day at 7: many a model orders it for the next Saturday and Sunday, where it would come at both hours, and
 * from the week after at 7 again.
 */
export function eachWeekend(
  { what = '', time = '' }: Found,
  clause: string,
  chat?: Chat,
): { task: string; when: string } | null {
  // What a capable model has ordered comes without its clause.
  const heard = clause || (chat?.messages.findLast(({ role }) => role === 'user')?.content ?? '')
  const [hour] = /\d{1,2}:\d\d/.exec(time) ?? []
  const spoken = hour && weekends.test(heard) ? wholeTime(time) : null
  const day = wallTimeOf(textOf(spoken && ruleArgumentsOf(spoken, Date.now(), userZone())?.at))
  if (!day || weekdayOf(day) < saturday) return null
  const thing = wordsOf(what).join()
  // "Weck mich" has no other name than "Alarm", and a model calls it "getting up".
  const isIt = ({ text = '' }: Reminder) =>
    wordsOf(text).join() === thing || (says(text, 'bell') && !wordsOf(heard).some((word) => thing.includes(word)))
  const [series, ...others] = schedulerMirrorRead20().filter((one) => !one.done && !isOnce(one.rule) && isIt(one))
  return series && others.length === 0 ? { task: series.localId, when: `weekends ${hour}` } : null
}
/** The Saturday stands for the Sunday. */
export const isForWeekendsToo = (found: Found, others: readonly Found[], clause: string): boolean =>
  eachWeekend(found, clause) !== null &&
  others.some((one) => (one.time ?? '') < (found.time ?? '') && eachWeekend(one, clause) !== null)
const weekends = saying('weekend')
const saturday = 6

function sameJustSet(thing: string, chat?: Chat): Reminder | undefined {
  const last = setByThisMessage(chat).length > 0 ? undefined : justSet(chat)
  return last && !last.done && wordsOf(thing).join() === wordsOf(last.text).join() ? last : undefined
}

function timesOfWeek(rule: StoredRule | null | undefined): number[] {
  const times: number[] = []
  const now = Date.now()
  // What comes only next month has its first time all the same.
  const isOfThese = (at: number) => (at < now + aWeek || times.length === 0) && times.length < mostTimes
  for (let at = nextFire(rule, now, userZone()); at && isOfThese(at); ) {
    times.push(at)
    at = nextFire(rule, at, userZone())
  }
  return times
}
const aWeek = 7 * 86_400_000
/** What comes every five minutes needs no week. */
const mostTimes = 50

/** "Put the concert in, and tell me the day before to look for the tie": the second is no other thought about the first. */
function setByThisMessage({ messages }: Pick<Chat, 'messages'> = { messages: [] }): string[] {
  const asked = messages.findLast(({ role }) => role === 'user')?.id20
  const answers = asked ? messages.filter(({ turnId177 }) => turnId177 === asked) : []
  return answers.flatMap(({ reminderId }) => reminderNamed(reminderId)?.localId ?? [])
}

/** "Put a reminder 30 minutes before" wants one beside the meeting, and moves none. */
export const wantsNewOne = (message: string): boolean =>
  said(message).pieces.some((piece, at, pieces) => is(piece, 'planned') && is(pieces[at - 1], 'some'))

/** "Oh wait, I have to call mum at 5 today", right after Sunday's call: that is another one, and "no, I have to …" puts the first right. */
function comesToMind(message: string): boolean {
  const { text, pieces } = said(message)
  const slip = pieces.findLastIndex((piece, at) => at < mostBeforeDuty && is(piece, 'holds'))
  const isPutRight = pieces.some((piece) => is(piece, 'no', 'not') || (is(piece, 'mend') && !is(piece, 'holds')))
  const duty = text.slice(pieces[slip]?.end ?? text.length).replace(/^[\s,.!…–-]+/u, '')
  return !isPutRight && tellsDuty(duty) && timesIn(duty).some(({ said: { clock } }) => clock)
}
const mostBeforeDuty = 3

/**
 * "And make the bins 7 instead", where something else was said since. A model that orders another reminder for it names no day: the one that
 * is there moves, and keeps its own.
 */
export function movedInstead(thing: string, message: string, chat?: Chat): Reminder | undefined {
  const wanted = wordsOf(thing).filter((word) => !isWordOf(word, 'little'))
  const isInstead = says(message, 'mend') || movesAlone(message, wanted)
  if (!isInstead || says(message, 'remind', 'alarm', 'too', 'again') || justSet(chat)) return undefined
  const isSame = ({ text, done, delivered }: Reminder) =>
    !done && !delivered && wanted.length > 0 && wanted.every((word) => wordsOf(text).includes(word))
  const [same, ...others] = schedulerMirrorRead20().filter(isSame)
  return others.length === 0 ? same : undefined
}

/** "Better nine then", which names nothing that is to be done */
function movesAlone(message: string, wanted: readonly string[]): boolean {
  const { pieces } = said(message)
  const isKnown = ({ marks, text }: Piece) => marks.size > 0 || wholeTime(text) !== null
  const isNamed = wordsOf(message).some((word) => wanted.includes(word))
  return says(message, 'move') && !is(pieces[0], 'and') && !isNamed && pieces.every(isKnown)
}

/** "El partido es a las 11" isn't "entreno a las 18". */
const wordsOf = (text = ''): string[] =>
  (folded(text).match(/\p{Script=Han}|[\p{L}\p{N}]{3,}/gu) ?? []).filter((word) => !isWordOf(word, 'article'))
