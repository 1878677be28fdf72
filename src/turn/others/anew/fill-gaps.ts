import { isOfApp, latestAnswer } from '#chats/messages/latest-answer'
import { state } from '#core/state'
import { ownRecords } from '#memory/records-for-question'
import { listed } from '#rules/phrases'
import { withoutMarks } from '#rules/text'
import { longestMatter } from '#turn/orders/as-read'
import { asPointed, gaps, hasGap, isOpen, isPointing, isThat, openTo } from '#turn/others/anew/gaps'
import { valueFor } from '#turn/others/anew/may-come-from'
import { answerRead, seenHere } from '#turn/others/anew/read-here'
import { isWhole, nameAsked, withRead } from '#turn/others/anew/values/as-shown'
import type { Gap } from '#turn/others/anew/values/fill-text'
import { lineChanged } from '#turn/others/anew/values/line-changed'
import { ofFileMeant } from '#turn/others/anew/values/of-file-meant'
import { wordsForOther } from '#turn/others/anew/values/other-day'
import { holdsCodeBeside } from '#turn/others/anew/values/parts-read'
import { asPart, isSumThere } from '#turn/others/anew/values/sum-told'
import { timesTold } from '#turn/others/anew/values/time-read'
import { toldOf } from '#turn/others/anew/which-line/answer-meant'
import { isAtTimeOf, wordsOf } from '#turn/others/anew/which-line/line-said'
import { allExchanged } from '#turn/others/data-in-texts'
import { allTellers, withAllTellers } from '#turn/others/had-read'
import { areAllIn, areFiguresIn, hasReadNew, isAnyIn, isSteered, type Reading } from '#turn/others/of-own-words'
import { placeRead, withPlaceRead } from '#turn/others/read-where'
import { withoutPlaces } from '#understand/place-read'
import type { Written } from '#wishes/blocks'
import { folded } from '#wishes/said'
import type { Found } from '#wishes/wish'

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
    const text = hasGap(value) ? ofFileMeant(asHeard(valueFor(gap), gap), value, turn) : value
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
  !isAtTimeOf({ text: answer }, order, first)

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
  const known = [seenHere(chat), ...ownRecords(), fileContext].join('\n')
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
  if (!told || !isOfThat) return text
  if (told.answer.length <= longestMatter)
    return withPlaceAgain(withRead(value, told.whom + told.answer.trim()), order, turn)
  return told.others.flatMap(({ here }) => [...here.values()]).reduce((left, one) => left.replace(one, '…'), text)
}
/** They are filled and held against the answer by themselves. */
const ofOrder = ['time', 'until', 'who']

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
