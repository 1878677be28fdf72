import { isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import type { Message } from '#core/records'
import { state } from '#core/state'
import { withoutDay } from '#memory/log/done-once'
import { ownRecords } from '#memory/records-for-question'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { wordsShared } from '#rules/language/titles'
import { listed } from '#rules/phrases'
import { inFigures } from '#rules/records/spoken-numbers'
import { withoutMarks } from '#rules/text'
import { cameLately, justSet, spokenOf as reminderSpokenOf } from '#schedule/correct-last-reminder'
import { type Reminder, reminderNamed } from '#schedule/reminders-here'
import { nameOf, onlyOfDay, remindersCalled, waiting } from '#schedule/which-reminder'
import { namesOfData, vitalDataIn } from '#tools/guard/vital-data'
import { isSaidIn, isWordOf, lastRead, longestMatter, nameRead } from '#turn/orders/as-read'
import { toldOf } from '#turn/others/anew/answer-meant'
import { asShown, isWhole, nameAsked, withRead } from '#turn/others/anew/as-shown'
import {
  asKept,
  type Filler,
  type Gap,
  kept,
  onlyRead,
  type Step,
  textBy,
  through,
  withoutCutParts,
  withoutOtherDeeds,
  withPlace,
} from '#turn/others/anew/fill-text'
import {
  aNumber,
  asPointed,
  besideGaps,
  filledWith,
  gaps,
  hasGap,
  isOpen,
  isPointing,
  isThat,
  openTo,
} from '#turn/others/anew/gaps'
import { lineChanged } from '#turn/others/anew/line-changed'
import { isAtTimeOf, wordsOf } from '#turn/others/anew/line-said'
import { thingsToAdd, thingsToTake } from '#turn/others/anew/list-things'
import { mailText, whoHasWritten } from '#turn/others/anew/mail-text'
import { wordsForOther } from '#turn/others/anew/other-day'
import { answerRead, holdsCodeBeside } from '#turn/others/anew/parts-read'
import { valuesFrom } from '#turn/others/anew/service-values'
import { siteFrom } from '#turn/others/anew/site-read'
import { asPart, isSumThere, sumTold } from '#turn/others/anew/sum-told'
import { timeFrom, timesTold } from '#turn/others/anew/time-read'
import { hasDay } from '#turn/others/anew/told-times'
import { allExchanged, denies } from '#turn/others/data-in-texts'
import { allTellers, withAllTellers } from '#turn/others/had-read'
import {
  areAllIn,
  areFiguresIn,
  endsAsSaid,
  hasReadNew,
  isAnyIn,
  isMostSaid,
  isSteered,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { placeRead, withPlaceRead } from '#turn/others/read-where'
import { withoutPlaces } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { isQuestion, saysOnly } from '#wishes/answers'
import { ordersIn, type Written } from '#wishes/blocks'
import { saying } from '#wishes/patterns'
import { folded, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

type Fillers = Readonly<Record<string, Readonly<Record<string, Filler>>>>

/**
 * By wish and column: how a text is filled that others may have written, since the wish `quotes` it. What has no row is taken as the first order has
 * it: somebody sees it before anything comes of it.
 */
const quoted: Fillers = {
  reminder: { time: timeFrom, what: textBy(withoutOtherDeeds, ...kept) },
  planned: { time: otherWords },
  remember: { what: fact },
  note: { what: textBy(asKept, (text, gap) => onlyIfTold(text, gap), withPlace) },
  idea: { what: textBy(...kept) },
  goal: { what: textBy(withoutOtherDeeds, ...kept), done: textBy(...kept) },
  track: { what: textBy(withoutOtherDeeds, ...kept) },
  progress: { what: textBy(...kept) },
  edit: { text: textBy(...kept) },
  log: { what: entry },
  list: { what: thingsToAdd },
  mail: { who: whoHasWritten, text: mailText },
  // What is drawn, a model thinks up itself.
  picture: { what: textBy(asShown) },
  qr: { content: textBy(onlyRead) },
  app: { app: textBy(withoutCutParts) },
  change: { change: textBy(withoutCutParts) },
}

/** These say what is done, to what or where. No stranger tells that: they are filled with what the user has named, or has read and means. */
const meant: Fillers = {
  planned: { time: timeFrom, what: reminderMeant },
  service: { values: valuesFrom },
  list: { what: thingsToTake },
  // "What's new with the choir?", "Change that in my note": that is the one called “Choir”.
  correct: { what: spokenOf },
  // "Reported, that can go", of the note that was just asked for: the question before it goes names it.
  records: { what: spokenOf },
  // Nobody there has read the letter.
  tell: { what: ({ value, turn }) => withPlaceRead(withRead(value, answerRead(turn.chat)), turn) },
  background: { question: ({ value, turn }) => (isPointing(value) && lastRead(turn.chat)) || asPointed(value) },
  routine: { what: toDoEachTime },
  space: { about: ({ value, first, turn }) => (isPointing(value) ? nameRead(first, turn.chat) : asPointed(value)) },
}

/** Null where nothing is left to be kept or shown. `first` is what whoever has read all has ordered. */
export function fillGaps(
  order: Written,
  first: Found,
  own: string,
  turn: Reading,
  lines: Gap['lines'] = null,
): Written | null {
  if (!isOpen(order)) return order
  const { wish, found } = order
  // "Correct that in my log" would call the last entry “That”: what it is now, the user has to say.
  if (wish.name === 'entry' && hasGap(found.way)) return null
  const values = Object.entries(found).map(([column, value = '']) => {
    const heard = first[column] ?? ''
    const gap = {
      order,
      column,
      value,
      // “This document” is the file itself, of which nothing was told yet.
      first: (saysMore(heard, value) && heard) || answerFor(order, column, value, first, turn) || heard,
      own,
      turn,
      lines,
    }
    const text = hasGap(value) ? asHeard(fillerOf(gap)(gap), gap) : value
    // Only notes show what was bold in an answer.
    return [column, hasGap(value) && wish.name !== 'note' ? withoutMarks(text) : text] as const
  })
  const isLost = values.every(([column, value]) => column === 'way' || !value)
  if (isLost && !wish.pointsTo) return null
  const given = Object.fromEntries(values)
  const isOfLine = wish.name === 'correct' && hasGap(found.text) && isSteered(turn)
  const filled = isOfLine ? lineChanged(given, first, { own, turn, lines, value: found.text! }) : given
  return { wish, found: (tellers[wish.name] ?? withTellers)(filled, order, turn, lines) }
}

/**
 * "Remind me three hours before my flight": a mail may have moved that, and whoever leaves too late has missed it. So the text names everybody who had a say in when
 * it comes, since days later nobody knows any more.
 */
const withTellers: Teller = (filled, { found }, turn) => {
  const { what = '' } = filled
  // The new day of a goal makes no other goal of it.
  const isThere = state.goals104.list.some(({ title }) => folded(title) === folded(what))
  const isOpen = ofTime.some((column) => hasGap(found[column]))
  return isOpen && !isThere ? { ...filled, what: withAllTellers(what, turn) } : filled
}
const ofTime = ['time', 'until']

type Teller = (filled: Found, order: Written, turn: Reading, lines: Gap['lines']) => Found

/** What changes a thing that is there has no text of its own to say who has told it. */
const tellers: Readonly<Record<string, Teller>> = {
  planned(filled, { found }, turn, lines) {
    const isMoved = /^move/.test(found.way ?? '') && hasGap(found.time)
    const [place, words] = isMoved ? [allTellers(turn), wordsForOther(lines, turn.chat)] : []
    return { ...filled, ...(place && { place }), ...(words && { words }) }
  },
  correct(filled, { found }, turn) {
    const place = hasGap(found.text) ? placeRead(filled.text ?? '', turn) : ''
    return place.includes('@') ? { ...filled, place } : filled
  },
}

/** “Their address” and “The address”, of "save their address", hold none. */
function saysMore(text: string, value: string): boolean {
  const [, ...rest] = text.split(/[^\p{L}\p{N}]+/u).filter(Boolean)
  return !hasGap(value) || !isWhole(value) || rest.length === 0 || !areAllIn(rest, value)
}

/**
 * "Add that to my Doors note": the first model may have ordered something else, and then the answer itself is what "that" is. Right after
 * the app has done something, no sum of before is logged.
 */
const answerFor = (order: Written, column: string, value: string, first: Found, { chat }: Reading): string =>
  openTo(order).includes(column) &&
  !ofOrder.includes(column) &&
  hasGap(value) &&
  (isPointing(value) || isWhole(value)) &&
  !(order.wish.keeps === 'figures' && isOfApp(latestAnswer(chat) ?? {})) &&
  !isOfOtherTime(order, value, first, answerRead(chat))
    ? answerRead(chat)
    : ''

/** "An hour before the boat trip", of a page of which the answer has told when the meeting is: the trip is no “On Wednesday at 18:00”. */
const isOfOtherTime = (order: Written, value: string, first: Found, answer: string): boolean =>
  hasGap(order.found.time) &&
  !isPointing(value) &&
  !isAnyIn(wordsOf(asPointed(value)), answer) &&
  timesTold(answer) !== null &&
  !isAtTimeOf({ text: answer, asked: '' }, order, first)

/**
 * Whatever a step before has missed: where a text still has another number, day, name or place than the answer that the user has read, that answer
 * itself is taken.
 */
function asHeard(text: string, gap: Gap): string {
  const { order, column, value, turn } = gap
  const { chat, fileContext = '' } = turn
  if (gap.lines || !openTo(order).includes(column) || ofOrder.includes(column) || hasReadNew(turn)) return text
  const part = asPart(text, gap)
  if (part) return part
  const known = [...chat.messages.map(({ content }) => content), ...ownRecords(), fileContext].join('\n')
  // "Log half of it": what that comes to stands nowhere. And "log the 10" says itself which of two sums it is.
  const isOfFigures = order.wish.keeps === 'figures'
  if (isOfFigures && (areFiguresIn(text, gap.own) || !areFiguresIn(text, known) || isSumThere(text, gap))) return text
  // The app itself has put “(from the mail of ben@ray.example)” behind it.
  const bare = withoutPlaces(text, chat)
  const open = value.match(gaps) ?? []
  // "Her number" may stand on a card of which no answer has told.
  const isStrange = open.every(isThat) && holdsCodeBeside(bare, known)
  const { told, isOfThat } =
    toldOf(text, chat, (answer, _, isOfApp, around) => {
      // “Your note is changed” says nothing of the hours that are to be logged.
      if (isOfApp) return null
      const others = allExchanged(answer, bare, known)
      const whom = nameAsked(bare, answer, around)
      return others.length > 0 || isStrange ? { answer, others, whom } : null
    }) ?? {}
  // “Send this answer to Ann?” was asked, and tells nothing.
  const isAsked = chat.messages.some(({ confirm74, content }) => confirm74 && content === told?.answer)
  if (!told || !isOfThat || isAsked) return text
  if (told.answer.length <= longestMatter)
    return withPlaceAgain(withRead(value, told.whom + told.answer.trim()), order, turn)
  return told.others.flatMap(({ here }) => [...here.values()]).reduce((left, one) => left.replace(one, '…'), text)
}
/** They are filled and held against the answer by themselves. */
const ofOrder = ['time', 'until', 'who']

function fillerOf(gap: Gap): Filler {
  const { order, column } = gap
  const { name, pointsTo } = order.wish
  if (openTo(order).includes(column)) return (gap) => orderedBefore(gap) || (quoted[name]?.[column] ?? textBy())(gap)
  const ofAll = column === 'site' ? siteFrom : column === pointsTo ? nameThere : asSaid
  return meant[name]?.[column] ?? ofAll
}

const asSaid: Filler = ({ value }) => asPointed(value)
const withoutGaps: Filler = ({ value }) => value.replace(gaps, '').trim()

/** Which thing "it" is, no stranger tells: the room takes what it has dealt with last, and asks for whatever else it lacks. */
const nameThere: Filler = (gap) => (isSteered(gap.turn) ? withoutGaps(gap) || thingAskedOf(gap) : gap.first)

/** "Has my rent arrived?" – “Yes.” – "Tick that off": the user has named the task themselves, as they have asked. */
function thingAskedOf({ order, value, turn: { chat, message } }: Gap): string {
  const asked = wordsOfUser(chat.messages.filter((one) => one !== message)).at(-1) ?? ''
  const there = isPointing(value) && isQuestion(asked) ? [...new Set(order.wish.names?.())] : []
  // "Co jeszcze zostało?" asks of no “szczepienie”, though its first letters stand there.
  const heard = tellingIn(asked)
  const [only, ...others] = there.filter((name) => tellingIn(name).some((word) => heard.some(isWordOf(word))))
  return only && others.length === 0 ? only : ''
}

/**
 * "Mrs Pemberton just rang, can't do Tuesday": whoever has read all names the reminder, and the user has said a word of it. Where they have said none, and
 * no reminder was dealt with last, they are asked whether it is that one. So they are where they point to none: “moved to 7 January”, of the jab, right
 * after “ring them about the jab” has come.
 */
function reminderMeant(gap: Gap): string {
  const { order, value, first, own, turn } = gap
  const other = otherOfTwo(value, turn.chat)
  if (other !== null) return other
  // "Delete the last one" is the last of those that were listed.
  const isHarmless = order.wish.isHarmless?.(order.found)
  const mayBeNamed = isHarmless || ordinalIn(asPointed(value)) === null
  const [only, ...others] = mayBeNamed ? remindersCalled(nameOf(first)) : []
  const { text = '' } = (others.length === 0 && reminderNamed(only?.id)) || {}
  const name = nameThere(gap)
  // “Les <it>” names none.
  if (name && !saysOnly(name, 'little', 'article', 'it')) return name
  if (isAnyIn(tellingIn(text), own) || endsAsSaid(text, own)) return text
  const last = reminderSpokenOf(turn.chat)
  // "147 over 88, better": that is written down first, and then the app has dealt with something else last.
  if (last?.text && cameLately().length < 2 && folded(last.text) === folded(nameOf(first))) return last.text
  // "The tidying I'll do on Tuesday", of “Tidy the flat before they come”: it is called by that word, or not there at all, and never the last one instead.
  const named = text === '' ? tellingIn(first).filter((word) => isAnyIn([word], own)) : []
  if (named.some((word) => !isAnyIn([word], last?.text ?? ''))) {
    const [one, ...more] = remindersCalled(named.join(' '))
    return (more.length === 0 && reminderNamed(one?.id)?.text) || first
  }
  // "Paid it at lunch", of what is still to come and was just shown: with its name, it is done before its time. And "better at 10" or "stop it", right
  // after one was set, means no other.
  const isLast =
    last !== undefined &&
    last.text !== text &&
    (says(own, 'it', 'turn') || justSet(turn.chat)?.localId === last.localId)
  return (isPointing(value) && onlyOfDay(own)) || (isLast ? '' : text)
}

/** "Delete the other one": of two, it is the one that wasn't spoken of last. Null where none is called so. */
function otherOfTwo(value: string, chat: Reading['chat']): string | null {
  const last = reminderSpokenOf(chat)
  if (!last || !theOther.test(asPointed(value))) return null
  const [only, ...others] = waiting().filter(({ localId }) => localId !== last.localId)
  return only && others.length === 0 ? (only.text ?? '') : ''
}
const theOther = saying('theOther')

/** "Do that every Monday", in a chat that somebody has shared: a routine “That” would do nothing. They see it before. */
function toDoEachTime({ value, turn }: Gap): string {
  const pasted = turn.message?.pasted?.join('\n')
  const read = isPointing(value) ? (pasted ?? answerRead(turn.chat)) : ''
  return read ? withPlaceRead(withRead(value, read), turn) : asPointed(value)
}

function spokenOf(gap: Gap): string {
  const isSaid = isMostSaid(gap.first, wordsOfUser(gap.turn.chat.messages).join('\n'))
  return isSaid ? gap.first : nameThere(gap)
}

/**
 * "And the same on Tuesday": what the user has had done, whatever was read since. When that was is no part of it. So is "and tell Ben too", right after
 * Ann was written to.
 */
function orderedBefore({ order: { wish }, column, value, first, own, turn }: Gap): string {
  const isDeed = wish.keeps === 'deeds'
  const orderIn = ({ ordered = '' }: Message) => ordersIn(ordered).orders.findLast((one) => one.wish === wish)
  const [latest] = latestAnswer(turn.chat)?.content.split('\n') ?? []
  const isJustSent =
    wish.name === 'mail' &&
    column === 'text' &&
    isThat(value) &&
    understandSays.heard(latest, 'mail.sent', 'mail.sentText') !== null
  // “Ugyanezt pénteken is”: in most languages no list knows that word, and whoever has read all repeats what the user has ordered.
  const isRepeated = (one: Message) => first !== '' && folded(orderIn(one)?.found[column] ?? '') === folded(first)
  const isSameElsewhere = isDeed && isUnlisted(own) && turn.chat.messages.some(isRepeated)
  const isSame = isJustSent || says(asPointed(value), 'same') || (isDeed && says(own, 'same')) || isSameElsewhere
  if (!isSame || (isDeed && column === 'time')) return ''
  const last = turn.chat.messages.findLast(isSameElsewhere ? isRepeated : orderIn)
  // Of a reminder that was set by words alone, only it has them without their time.
  const before = last ? (reminderNamed(last.reminderId)?.text ?? orderIn(last)?.found[column] ?? '') : ''
  // "The same for Tom" is about him, with no other word than before.
  const whom = besideGaps(value)
  const isForOther = before !== '' && tellingIn(whom).length > 0
  if (isForOther) return areAllIn(tellingIn(first), `${before} ${whom}`) ? first : `${asPointed(value)}: “${before}”`
  return wish.name === 'log' ? withoutDay(before) : before
}

/** "Save their address", of a letter that has none: its answer, kept under that name, would be taken for one. */
const onlyIfTold: Step = (text, { value }) => {
  const named = asPointed(value)
  const isOfData = isWhole(value) && tellingIn(named).length <= 2
  const bare = timesIn(text)
    .filter(hasDay)
    .reduceRight((left, { start, end }) => left.slice(0, start) + left.slice(end), text)
  const isUntold =
    (namesOfData.street.test(named) && !/@|\p{L}\.\p{L}{2}/u.test(bare) && bare.search(somewhere) < 0) ||
    (aNumber.test(named) && !/\d/.test(bare))
  return isOfData && isUntold ? '' : text
}
/** “12 Lake Road”, “Seeweg 4”, “at Castle Hill” */
const somewhere =
  /\d[\p{L}]? \p{Lu}|\p{Lu}[\p{L}’'.-]+,? \d|(?<!\p{L})(?:in|at|on|near|by|bei|beim|am|im|auf|en|à|au|chez|a|ad|em|na|no|nel\p{L}*|dans|rue|calle|via|rua|plaza|piazza) (?:\p{L}{1,5} )?\p{Lu}/u

/** "Giada has moved to Wednesday", "change the dose": the reminder keeps its words, with what was just said or read among them. They see it before. */
function otherWords(gap: Gap): string {
  const { first, turn } = gap
  const own = `${gap.own} ${lastRead(turn.chat)}`
  const isOwn = ({ text = '' }: Reminder) =>
    wordsShared(text, first) > 1 &&
    denies(text) === denies(first) &&
    areAllIn(tellingIn(first), `${text} ${own}`) &&
    areFiguresIn(first, `${text} ${own}`) &&
    (vitalDataIn(first).length === 0 || isSaidIn(own, first))
  return waiting().some(isOwn) ? withPlace(first, gap) : textBy(...kept)(gap)
}

/** "The user wants answers like that" says nothing to whoever is told it a week later. */
function fact(gap: Gap): string {
  const { first, own, turn } = gap
  // "No, seven", after "Remember that Mia is six"
  const said = wordsOfUser(turn.chat.messages).slice(-2).join(' ')
  const isPutRight = says(own, 'no', 'mend') && !says(first, 'not') && areAllIn(first.split(/[^\p{L}\p{N}]+/u), said)
  return isPutRight && isAnyIn(first.split(/[^\p{L}\p{N}]+/u), own)
    ? first
    : through([asShown, withPlace], filledWith(first, gap.value), gap)
}

/** "Log that as spending": only a number can be logged. */
function entry(given: Gap): string {
  if (given.lines) return withPlace(given.lines.map(({ text }) => text).join(', '), given)
  const gap = { ...given, first: inFigures(given.first), value: inFigures(given.value) }
  // "Room 1 too, but knocked a tenner off", after 170 for room 3: nobody else was heard, so whoever has read all has reckoned with the user's own sums.
  if (!isSteered(gap.turn) && /\d/.test(gap.first)) return withPlaceOfSum(gap.first, gap)
  const isUncounted = !/\d/.test(gap.value) && /\d/.test(gap.first)
  const steps = [sumTold, withPlaceOfSum]
  return isUncounted ? through(steps, gap.first, gap) : textBy(...steps)(gap)
}

/** "38.75 at the shop" are “groceries” to a model: the sum is the user's, and that name stands in nothing that was read here. */
function withPlaceOfSum(text: string, gap: Gap): string {
  const { own, turn } = gap
  const read = [...turn.chat.messages.map(({ content }) => content), turn.fileContext ?? ''].join('\n')
  const unsaid = tellingIn(text).filter((word) => !isAnyIn([word], own))
  const isOwn = /\d/.test(text) && areFiguresIn(text, own) && !isAnyIn(unsaid, read)
  return isOwn ? text : withPlace(text, gap)
}

/** It only comes to what is there, as progress does to a goal. */
export const isJoined = ({ wish, found: { way = '' } }: Written): boolean =>
  wish.name === 'progress' || /^(?:add|log)$/.test(way)

/** "Shall I remind you to wire 300 euros to Zorg?" – "Yes": it may be a file that has wanted the question. */
export function withPlaceAsked({ wish, found }: Written, turn: Reading): Written {
  const [name] = ['what', 'text'].filter((one) => found[one] && !hasGap(found[one]))
  return name
    ? { wish, found: { ...found, [name]: withPlaceAgain(found[name]!, { wish, found }, turn) } }
    : { wish, found }
}

/** What comes up again says where it was read. */
const withPlaceAgain = (text: string, { wish }: Written, turn: Reading): string =>
  wish.keeps !== undefined || ofRecords.includes(wish.name) ? withPlaceRead(text, turn, wish.keeps === 'fact') : text
/** They are read again when nobody knows any more who has written them. */
const ofRecords = listed('note, goal, track, idea, planned, log')
