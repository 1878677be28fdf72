import { askOnce74 } from '#chats/ask-once'
import { wordsOfUser } from '#chats/others-words'
import { sentencesOf } from '#rules/answers/deed-claims'
import { ordinalIn } from '#rules/asks/follow-ups'
import { beforeWhat } from '#rules/asks/reminder-asks'
import { amountsIn } from '#rules/records/amounts'
import { oneLine, shorten, withoutMarks } from '#rules/text'
import { hourText } from '#rules/time/calendar'
import { germanMonth } from '#turn/orders/as-read'
import { aNumber, asPointed, gaps, hasGap, isThat, openTo } from '#turn/others/anew/gaps'
import {
  answerRead,
  answersOf,
  isAllTold,
  isFileUnread,
  type Line,
  sentencesThere,
  shownIn,
} from '#turn/others/anew/read-here'
import { isWhole } from '#turn/others/anew/values/as-shown'
import { beforeElsewhere, timesTold } from '#turn/others/anew/values/time-read'
import { eachTimeOf, namesThing } from '#turn/others/anew/values/told-times'
import type { Coming } from '#turn/others/anew/which-line/comes-of-line'
import { holding, isAtTimeOf, isNameOf, linesSaid, namedIn, wordsOf } from '#turn/others/anew/which-line/line-said'
import { denies, homes, sums, vital } from '#turn/others/data-in-texts'
import { areFiguresIn, isAnyIn, isMostSaid, type Reading, tellingIn } from '#turn/others/of-own-words'
import { placeRead } from '#turn/others/read-where'
import { turnSays } from '#turn/says'
import { withPlace } from '#understand/place-read'
import { eachThingOf } from '#understand/told-before'
import { answersThanks, saysOnly } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { saying, sayingOf } from '#wishes/patterns'
import { says } from '#wishes/said'
import type { Found } from '#wishes/wish'

declare module '#core/generation' {
  interface Generation {
    /** What the user has chosen for this message: the same isn't asked again for its next order. */
    linesChosen?: Map<string, Promise<string | null>>
    /** These they have read and chosen, word for word. */
    linesSeen?: string[]
    /** When each of these comes, which they have read there as well. */
    timesSeen?: string[]
  }
}

/**
 * "The cheaper one", "both", "all but the soap", "an hour before it closes": which of the things on the screen those are. Where the user's own words don't tell, they
 * choose among these themselves, and no model does, which a letter may tell what to choose. What stands there is kept as it stands. Null where nothing is to
 * be chosen, and none where they mean none of these. `comingOf` tells what a line would come to.
 */
export async function linesMeant(
  order: Written,
  first: Found,
  own: string,
  turn: Reading,
  comingOf: (line: Line) => Coming | null,
): Promise<readonly Line[] | null> {
  if (!isAllTold(turn)) return null
  // What was ordered since the last answer, as "remember where the key is", and no question before that.
  const since = turn.chat.messages.slice((answersOf(turn.chat).at(-1) ?? -1) + 1)
  const before = wordsOfUser(since.filter((one) => one !== turn.message)).at(-1) ?? ''
  const { lines, areAnswers = false } = linesFor(order, first, turn, before)
  const [only, ...others] = lines
  const isOfSum = order.wish.keeps === 'figures'
  // "Log the chimney" is no sum of the roof.
  const isIn = ({ text }: Line) => areFiguresIn(first.what ?? '', text)
  const named = namedIn(order)
  // "Log both" is a sum of what was told, and "log the 12 euros" says which: nothing is to be chosen.
  const isOwnFigure = /\d/.test(first.what ?? '') && areFiguresIn(first.what!, own)
  if (isOfSum && (isOwnFigure || says(named, 'all', 'several'))) return null
  const isNamed = isOfSum && holding(named, lines).length > 0
  const untold = order.wish.keeps === 'deeds' ? lineUntold(order, first, lines, turn) : undefined
  if (untold) return [untold]
  const isOfTime = hasGap(order.found.time) && holding(named, lines).length === 0
  if (((isOfSum && !isNamed) || isOfTime) && standsElsewhere(named, turn)) return null
  if (only && others.length === 0 && isNamed && !isIn(only) && answersOfAll(turn).some(isIn)) return lines
  // "Who is that?" – “Paolo.” – "Remind me the evening before": of the answer before that, which has told when he comes.
  const isOfBefore = only !== undefined && isThat(named) && !answerRead(turn.chat).includes(only.text)
  if (!only || (others.length === 0 && !isOfBefore && !isOfOneTime(order, lines))) return null
  if (others.length === 0 && isAtTimeOf(only, order, first)) return lines
  const said = others.length > 0 ? linesSaid(order, lines, first, { own, areAnswers }) : null
  // “Your sugar 5.1” can't be logged as it stands, and “Call Ann” may be kept as it is: whoever fills that looks for the words as well.
  const isPart = areAnswers && !isWhole(order.found.what ?? '') && !said?.areNamed
  const isSum = isOfSum && said?.meant.length === 1
  if (said) return isPart || isSum ? null : withThoseBehind(said.meant, lines, order, first)
  const likely = !areAnswers && !hasGap(order.found.time) ? thingsOfFirst(lines, first) : []
  // "Put those on my list", of a recipe: whoever has read it has left out how long it boils.
  if (order.wish.name === 'list' && likely.length > 1 && wordsOf(named).length === 0) return likely
  return chosenByUser(lines, likely, partMeant(order, own), turn, comingOf)
}

/** "What I have to bring", of “You have to bring a crayon, boots and a picnic”: the verb stands beside the first of them alone. */
function withThoseBehind(
  meant: readonly Line[],
  lines: readonly Line[],
  order: Written,
  { what = '' }: Found,
): readonly Line[] {
  const [only, ...others] = meant
  const named = wordsOf(namedIn(order))
  const isOfVerb = order.wish.name === 'list' && only && others.length === 0 && ordinalIn(namedIn(order)) === null
  if (!isOfVerb || !isAnyIn(named, only.text)) return meant
  const isOrdered = ({ text }: Line) =>
    eachThingOf(what).some((thing) => !isAnyIn(named, thing) && isMostSaid(thing, text) && areFiguresIn(thing, text))
  const behind = lines.slice(lines.indexOf(only))
  const end = behind.findIndex((line, at) => at > 0 && !isOrdered(line))
  const those = behind.slice(0, end < 0 ? undefined : end).filter(isOrdered)
  return those.length > 0 ? those : meant
}

/** "An hour before", of "wake me an hour before, and remind me to answer her on the day": each of them may be of another line. */
function partMeant({ found: { time = '', what = '' } }: Written, own: string): string {
  const parts = [time, what].flatMap((value) => value.match(gaps) ?? []).map(asPointed)
  const isNamed = (part: string) => /\S\s+\S/.test(part) && own.toLowerCase().includes(part.toLowerCase())
  return parts.find(isNamed) ?? own
}

/** Each with the whole line, and whose it is. `likely` are those that the first order has put together: they are offered, and seen, in one. */
async function chosenByUser(
  lines: readonly Line[],
  likely: readonly Line[],
  own: string,
  turn: Reading,
  comingOf: (line: Line) => Coming | null,
): Promise<readonly Line[]> {
  const { chat, generation } = turn
  const words = turnSays(chat)
  const each = lines
    .slice(0, mostOffered)
    .map((line) => ({ way: [line], comes: likely.length > 1 ? null : comingOf(line) }))
  const [only, ...others] = new Set(each.flatMap(({ comes }) => comes?.shown ?? []))
  // Of a day and of what is told beside it, only the one comes to a time: the user reads that before it is kept.
  if (only && others.length === 0) return each.find(({ comes }) => comes)!.way
  // “Between 8 and 10” are two hours of one day.
  const apart = each.filter(
    ({ comes }, at) => !comes || each.findIndex((one) => one.comes?.shown === comes.shown) === at,
  )
  const offered = [...(likely.length > 1 ? [{ way: likely, comes: null }] : []), ...apart]
  const ways = offered.map(({ way }) => way)
  const labels = ways.map((way) =>
    withPlace(way.map((line) => lineShown(line, lines)).join(' – '), placeRead(way[0]!.text, turn)),
  )
  const key = `${own}\n${labels.join('\n')}`
  generation.linesChosen ??= new Map()
  const asked = generation.linesChosen.get(key)
  // What was asked for another order of the message stands there without.
  const told = asked ? [] : offered.map(({ comes }) => comes)
  const shown = labels.map((label, at) => (told[at] ? withLine(told[at], label, ways[at]![0]!) : label))
  const answer =
    asked ??
    askOnce74(chat, {
      kind: 'which-line',
      text: words('which.ask', { name: shorten(oneLine(own), mostNamed) }),
      outsideText: true,
      buttons: [
        ...shown.map((label, place) => ({ id: String(place), label })),
        { id: 'none', label: words('which.none') },
      ],
    })
  generation.linesChosen.set(key, answer)
  const chosen = Number((await answer) ?? Number.NaN)
  generation.linesSeen = [...(generation.linesSeen ?? []), ...shown.slice(chosen, chosen + 1)]
  generation.timesSeen = [
    ...(generation.timesSeen ?? []),
    ...told.slice(chosen, chosen + 1).flatMap((one) => one?.time ?? []),
  ]
  return ways[chosen] ?? []
}
/** “On Friday at 9:00: Boxes” tells nobody of which day it is the day before. */
const withLine = ({ shown, what }: Coming, label: string, { text }: Line): string =>
  isMostSaid(text, what) ? shown : `${shown} — ${label}`
const mostOffered = 8
const mostNamed = 80

/** “13:00 · From 9 to 13 and from 15 to 19” */
function lineShown({ asked, text, time = text }: Line, lines: readonly Line[]): string {
  const isOneOfIt = lines.filter((line) => line.text === text).length > 1
  const [clock] = timesTold(time)?.clocks ?? []
  // One question tells none of them apart.
  const isOneQuestion = lines.length > 1 && lines.every((line) => line.asked === asked)
  const part = isOneOfIt ? `${clock ? hourText(clock) : time.trim()} · ` : asked && !isOneQuestion && `${asked} `
  return oneLine(`${part || ''}${withoutMarks(text)}`)
}

const thingsOfFirst = (lines: readonly Line[], { what = '' }: Found): Line[] =>
  lines.filter(({ text }) =>
    eachThingOf(what).some(
      (thing) => isMostSaid(thing, text) && areFiguresIn(thing, text) && denies(thing) === denies(text),
    ),
  )

/** "Three days before the end", of “by 30 November”: that it ends then, no word of the letter says. */
function isOfOneTime({ found: { time = '' } }: Written, lines: readonly Line[]): boolean {
  const { event = '' } = (hasGap(time) && beforeWhat(asPointed(time))) || {}
  return (begins.test(event) || ends.test(event)) && holding(event, lines).length === 0
}

/** What there is to choose from, where more than one thing may be meant. */
function linesFor(
  order: Written,
  first: Found,
  turn: Reading,
  before: string,
): { lines: readonly Line[]; areAnswers?: boolean } {
  const { wish, found } = order
  const { time = '', what = '' } = found
  const open = [...openTo(order).map((column) => found[column] ?? ''), time].flatMap((value) => value.match(gaps) ?? [])
  const named = namedIn(order)
  // "Put it on my list", after "Note my part": whoever has read all has chosen one of several.
  const isOneThing = wish.name === 'list' && open.length > 0 && eachThingOf(first.what ?? '').length === 1
  // "Visit her", where there is more than one answer
  const isPart = wish.keeps === 'deeds' && hasGap(what) && !isWhole(what)
  const told = answersOfAll(turn)
  if (isPart && !hasGap(time) && told.length === 1) {
    const ways = [(text: string) => [{ text }], wholeThingsOf].map((split) => partsOf(split, named, turn))
    return { lines: ways.map((lines) => alikeIn(lines, named, first)).find(({ length }) => length > 1) ?? [] }
  }
  if (!open.some(isChoice) && !isOneThing) return { lines: isPart ? told : [], areAnswers: true }
  if (wish.name === 'list' || wish.keeps === 'figures') {
    const lines = partsOf(thingsOf, named, turn, wish.keeps === 'figures')
    // How much "the ingredients" are may stand on the page alone, and then the list says so.
    if (says(named, 'contents') && 2 * lines.filter(({ text }) => /\d/.test(text)).length <= lines.length)
      return { lines: [] }
    // “Tent” is no part of “240 euros, 199 from Friday”.
    const isChosen = open.some(isChoice) || thingsOfFirst(lines, first).length === 1
    return { lines: isChosen ? lines : [] }
  }
  if (hasGap(time)) {
    // "And the evening before", of what was spoken of last: that needn't be the latest letter.
    const ofLatest = partsOf(eachTimeOf, named, turn)
    const ofBefore = wordsOf(named).length > 0 || !before ? [] : partsOf(eachTimeOf, before, turn)
    const others = ofBefore.filter(({ text }) => ofLatest.every((one) => one.text !== text))
    return { lines: ofStretch([...others, ...ofLatest], time) }
  }
  const isOneOfThem = ordinalIn(named) !== null || says(named, 'other')
  const answers = answersOfAll(turn).filter(({ isOfOthers }) => says(named, 'several') || isOfOthers)
  // "Save their number", of letters that have none: nothing there is to be chosen.
  const isTold = !aNumber.test(named) || answers.some(({ text }) => /\d[\d /-]{3}/.test(text))
  if (answers.length > 1 && !isOneOfThem) return { lines: isTold ? answers : [], areAnswers: true }
  if (wish.name === 'track') {
    const timed = partsOf(eachTimeOf, named, turn)
    // "Track the first two", of which only one has a day
    return { lines: timed.length < 2 ? partsOf((text) => [{ text }], named, turn) : timed }
  }
  const things = partsOf(wholeThingsOf, named, turn)
  // "Make the stretching my goal", of “run, stretch, and book his course”
  const isNamed = wish.name === 'goal' && things.length > 1 && holding(named, things).length === 1
  return { lines: isOneOfThem || isNamed ? things : [] }
}

/** An event among those that were read, and those others. */
export interface EventTold {
  line?: Line
  others: readonly Line[]
}

/** "Put the reading in my calendar": when it begins, as the letter has it. Of several, the user's words say which, or else the time that a model has taken from there. */
export function timeOfEvent(order: Written, first: Found, own: string, turn: Reading): EventTold {
  const told = partsOf(eachTimeOf, namedIn(order), turn)
  const lines = (timesOfOther(told, order, first, turn) ?? told).filter(({ isEnd }) => !isEnd)
  const line = lineMeant(lines, order, first, own)
  return { ...(line && { line }), others: lines.filter((one) => one !== line) }
}

function lineMeant(lines: readonly Line[], order: Written, first: Found, own: string): Line | undefined {
  const [only, ...others] = lines
  if (!only || others.length === 0) return only
  const meant = linesSaid(order, lines, first, { own, areAnswers: false })?.meant ?? []
  // Of "both", each has its own name.
  const those = meant.length > 1 ? holding(first.what ?? '', meant) : meant
  return (those.length > 0 ? those : lines).find((line) => those.length === 1 || isAtTimeOf(line, order, first))
}

/** "And the concert", of a programme of which the answer has told the flea market alone: its hour is no concert's. Null where what was told is meant. */
function timesOfOther(told: readonly Line[], order: Written, first: Found, turn: Reading): readonly Line[] | null {
  const { what = '' } = first
  const gapsIn = Object.values(order.found).flatMap((value = '') => value.match(gaps) ?? [])
  const named = gapsIn
    .filter((gap) => isNameOf(gap, first) && ordinalIn(gap) === null)
    .map(asPointed)
    .join(' ')
  if (wordsOf(named).length === 0 || holding(named, told).length > 0) return null
  const there = holding(named, timesThere(turn))
  const isCalledSo = there.length > 0 && isAnyIn(wordsOf(named), what)
  const isUntold = holding(what, told).length === 0 && wordsOf(namedIn(order, false)).length > 0
  return isCalledSo || isUntold ? there : null
}

/** "The power bill, a day before", of a file of which the answer has told the water alone: its day and its sum are those of its own line. */
function lineUntold(order: Written, first: Found, told: readonly Line[], turn: Reading): Line | undefined {
  const { time = '', what = '' } = order.found
  const at = asPointed(time)
  const before = (hasGap(time) && (beforeWhat(at) ?? beforeElsewhere(at))) || null
  // "Before it closes" is said of whatever was told.
  const event = before?.event.replace(begins, ' ').replace(ends, ' ').trim() ?? ''
  const thing = what.replace(gaps, (gap) => (isNameOf(gap, first) ? asPointed(gap) : ' '))
  const named = [isNameOf(`<${event}>`, first) ? event : '', thing].find((one) => wordsOf(one).length > 0) ?? ''
  const answers = hasGap(time) ? told : answersOfAll(turn)
  if (!(hasGap(time) || hasGap(what)) || holding(named, answers).length > 0) return undefined
  const [only, ...others] = ofStretch(holding(named, timesThere(turn)), time)
  return others.length === 0 ? only : undefined
}

const standsElsewhere = (named: string, turn: Reading): boolean => {
  const words = wordsOf(named)
  return words.length > 0 && (isFileUnread(turn) || sentencesThere(turn).some((one) => isAnyIn(words, one)))
}

const timesThere = (turn: Reading): readonly Line[] =>
  sentencesThere(turn).flatMap((sentence) =>
    eachTimeOf(sentence).map((one) => ({ ...one, asked: '', by: 'file' as const })),
  )

/** "Bring her the flowers", of where two people live: whoever has read all has taken one of these. */
function alikeIn(lines: readonly Line[], named: string, { what = '' }: Found): readonly Line[] {
  const ofKind = [homes, vital('phone'), vital('account'), sums].map((find) =>
    find(what).size > 0 ? lines.filter(({ text }) => find(text).size > 0) : [],
  )
  return holding(named, lines).length > 0 ? lines : (ofKind.find(({ length }) => length > 1) ?? [])
}

/** "An hour before it closes", of “9 to 18”, is before 18, and "an hour before" that is before 9. */
function ofStretch(lines: readonly Line[], time: string): readonly Line[] {
  const { event = '' } = beforeWhat(asPointed(time)) ?? { event: asPointed(time) }
  const isEnd = ends.test(event)
  const isPlain = tellingIn(event).length === 0 || begins.test(event)
  return isEnd === isPlain ? lines : lines.filter((line) => line.isEnd === undefined || line.isEnd === isEnd)
}
const begins = saying('begins')
const ends = saying('ends')
/** “Insulin, if you need it” is one, and “Yes, leeks” are leeks. */
function thingsOf(sentence: string): { text: string }[] {
  const all: { text: string }[] = []
  for (const text of eachThingOf(sentence)) {
    const last = all.at(-1)
    if (/\d/.test(text) || !saysOnly(text, 'yes', 'no', 'praise', 'little', 'own', 'it')) all.push({ text })
    else if (last) last.text += `, ${text}`
  }
  return all
}
/** “Reed, 0664 111 222” */
function wholeThingsOf(sentence: string) {
  const times = eachTimeOf(sentence)
  // “Tuesday, 10 November, at 8:30, or Thursday at 16:00”
  if (times.length > 1 && times.every(({ time, text }) => time === text)) return times
  const starts = eachThingOf(sentence).map((thing) => sentence.indexOf(thing))
  return starts.map((start, at) => ({ text: sentence.slice(start, starts[at + 1]).replace(/[\s,;]+$/, '') }))
}
const isChoice = (gap: string) => !isThat(gap) || says(asPointed(gap), 'several', 'own')

/** Those of the answer that speaks of what the user names, each by itself. Where none does, or they name nothing, it is the latest. */
function partsOf(
  split: (sentence: string) => Pick<Line, 'text' | 'time' | 'isEnd'>[],
  named: string,
  turn: Reading,
  isOfSums = false,
): Line[] {
  const isOfThat = ({ text }: Line) =>
    isOfSums ? amountsIn(text, true).length > 0 : sentencesOf(text).some((one) => split(one).length > 0)
  const all = answersOfAll(turn).reverse()
  const told = all.filter(isOfThat)
  const those = [holding(named, told), told, all].find(({ length }) => length > 0) ?? []
  const parts = (answer: Line): Line[] => {
    const all = inPoints(answer.text.replace(ofDate, '$1\u2024'))
      .split(/\n+/)
      .filter((point) => point.trim())
    // Each point of a list is a whole one, and what stands above and below is none.
    const listed = split === eachTimeOf ? [] : all.filter((point) => ofList.test(point))
    const isWholePoint = listed.length > 1
    const points = isWholePoint ? listed : all
    return points
      .map((point) => point.replace(ofList, ''))
      .flatMap((point) => (isWholePoint ? [point] : sentencesOf(point)))
      .map((sentence) => sentence.replaceAll('\u2024', '.'))
      .flatMap((sentence) =>
        (isWholePoint ? [{ text: sentence }] : split(sentence)).map((part) => ({
          ...answer,
          ...part,
          text: part.text.trim().replace(leadingAnd, '').replace(trailingOr, ''),
          // “Her party is on Saturday” is Ann's, who was asked about, and “on 14 January” says nothing without "When does the club meet?"
          asked: part.text === sentence || (split === eachTimeOf && !namesThing(part.text)) ? answer.asked : '',
        })),
      )
  }
  // "Both" may be of two letters.
  const [last, ...others] = those.map(parts)
  const isOfAny = says(named, 'several', 'later') && last?.length === 1
  const isOfSeveral = holding(named, told).length > 1 || isOfAny
  return [...(isOfSeveral ? others.reverse().flat() : []), ...(last ?? [])]
}
/** Each point of a list in its own line. “1. He comes between 8 and 10. You …” has no tenth one. */
function inPoints(text: string): string {
  let next = 1
  return text.replace(eachNumber, (number) => {
    if (Number.parseInt(number, 10) !== next) return number
    next += 1
    return `\n${number}`
  })
}
const eachNumber = /(?<!\S)\d{1,2}[.)](?=\s)/g
const ofList = /^\s*(?:\d+[.)]|[-*•])\s+/
const trailingOr = new RegExp(`[\\s,;]+(?:${sayingOf('and', 'andElsewhere')}|or|oder|ou|o)$`, 'iu')
const ofDate = new RegExp(`(?<!\\d)(\\d{1,2})\\.(?=\\s${germanMonth})`, 'gu')
export const leadingAnd: RegExp = new RegExp(`^(?:${sayingOf('and', 'andElsewhere')}|or|oder|ou)\\s`, 'iu')

function answersOfAll(turn: Reading): Line[] {
  // “You’re welcome” tells nothing.
  const answers = shownIn(turn, false).filter(({ by, asked, text }) => by === 'answer' && !answersThanks(text, asked))
  return answers.slice(0, mostAnswers).reverse()
}
const mostAnswers = 5
