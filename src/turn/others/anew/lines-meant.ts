import { wordsOfUser } from '#chats/others-words'
import { guard } from '#core/guard'
import { askApart } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { sentencesOf } from '#rules/answers/deed-claims'
import { ordinalIn } from '#rules/asks/follow-ups'
import { beforeWhat, isDayBefore, timesIn } from '#rules/asks/reminder-asks'
import { amountsIn, namesUnit } from '#rules/records/amounts'
import { cut, oneLine } from '#rules/text'
import { timeWords } from '#rules/time/time-words'
import { PATIENCE } from '#rules/wire/patience'
import { germanMonth } from '#turn/orders/as-read'
import { isWhole, type Shown, shownIn } from '#turn/others/anew/as-shown'
import { asPointed, gaps, hasGap, isThat, openTo } from '#turn/others/anew/gaps'
import { eachTimeOf } from '#turn/others/anew/told-times'
import { numbersIn } from '#turn/others/data-in-texts'
import {
  filesSentNow,
  foundIn,
  hasReadNew,
  isAnyIn,
  isSteered,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { eachThingOf } from '#understand/told-before'
import { menu, type Written } from '#wishes/blocks'
import { sayingOf } from '#wishes/patterns'
import { isFiller, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "The cheaper one", "both", "all but the soap": which of the things on the screen those are, a model says by their numbers that sees these and the user's own words
 * alone. What stands there is kept as it stands. Null where nothing is to be chosen, or nobody has answered.
 */
export async function linesMeant(
  order: Written,
  first: Found,
  own: string,
  turn: Reading,
): Promise<readonly Shown[] | null> {
  const { chat, generation } = turn
  if (!isSteered(turn) || hasReadNew(turn) || filesSentNow(turn)) return null
  const { lines, isOne = false } = linesFor(order, first, turn)
  if (lines.length < (isOfOneTime(order, lines) ? 1 : 2)) return null
  const named = lineNamed(order, lines)
  // “Your sugar 5.1” can't be logged as it stands: whoever finds the figure looks for the words as well.
  if (named) return order.wish.keeps === 'figures' ? null : [named]
  const told = lines.map(
    ({ asked, text, time }, at) => `${at + 1}. ${cut(oneLine(time ?? `${asked} ${text}`), mostRead)}`,
  )
  // "Fetch it", after "Remember where the key is"
  const before = wordsOfUser(chat.messages.filter((one) => one !== turn.message)).at(-1) ?? ''
  const question = `[${task}]\n${told.join('\n')}\nBefore: “${cut(oneLine(before), mostRead)}”\nMessage: “${cut(oneLine(own), mostRead)}”`
  const limit = deadline(PATIENCE.page.asides, generation.controller.signal)
  const reply = await guard('Asking which one is meant', () => askApart(chat, question, menu(), limit.signal), '')
  limit.met()
  const numbers = (/^[\d\s,.]+$/.test(reply.trim()) ? (reply.match(/\d+/g) ?? []) : []).map(Number)
  const meant = lines.filter((_, at) => numbers.includes(at + 1))
  return meant.length === 0 || (isOne && meant.length > 1) ? null : meant
}

/**
 * "Track the bin tax", of that and a loan: where one line alone has what the user names, no model is asked, which a letter might tell what to choose. "All but the tax" and
 * "the first two" name no line so.
 */
function lineNamed(order: Written, lines: readonly Shown[]): Shown | null {
  const open = Object.values(order.found).flatMap((value = '') => value.match(gaps) ?? [])
  const named = open.flatMap((gap) => (isThat(gap) ? [] : asPointed(gap))).join(' ')
  const isCounted = numbersIn(named).numbers.some(({ of, value }) => of === 'count' && value > 1)
  if (isCounted || ordinalIn(named) !== null || says(named, 'except', 'not', 'other', 'several', 'all')) return null
  const words = tellingIn(named).filter((word) => !isFiller(word) && !timeWords.has(word) && !namesUnit(word))
  const daysOf = (text: string) => timesIn(text).flatMap(({ said: { weekdays = [] } }) => weekdays)
  const days = daysOf(named)
  const ofWords = lines.filter(({ text, time = text }) => isAnyIn(words, time))
  const ofDays = lines.filter(({ text, time = text }) => daysOf(time).some((day) => days.includes(day)))
  const [line, ...others] = ofWords.length > 0 ? ofWords : ofDays
  return line && others.length === 0 && lines.length > 1 ? line : null
}

/** "Three days before the end", of “by 30 November”: that it ends then, no word of the letter says. */
function isOfOneTime({ found: { time = '' } }: Written, lines: readonly Shown[]): boolean {
  const { event = '' } = (hasGap(time) && beforeWhat(asPointed(time))) || {}
  const words = tellingIn(event)
  return words.length > 0 && foundIn(words, lines.map(({ asked, text }) => `${asked}\n${text}`).join('\n')).length === 0
}

function linesFor(order: Written, first: Found, turn: Reading): { lines: readonly Shown[]; isOne?: boolean } {
  const { wish, found } = order
  const { time = '', what = '' } = found
  const open = [...openTo(order).map((column) => found[column] ?? ''), time].flatMap((value) => value.match(gaps) ?? [])
  // "Put it on my list", after "Note my part": a model has chosen one of several.
  const isOneThing = wish.name === 'list' && open.length > 0 && eachThingOf(first.what ?? '').length === 1
  // "Visit her", where there is more than one answer
  if (!open.some(isChoice) && !isOneThing)
    return { lines: wish.keeps === 'deeds' && hasGap(what) && !isWhole(what) ? answersOfAll(turn) : [], isOne: true }
  if (wish.name === 'list' || wish.keeps === 'figures')
    return { lines: partsOf(thingsOf, turn, wish.keeps === 'figures') }
  const undecided = answersUndecided(asPointed(open.join()), turn)
  // “You’re welcome” tells no time.
  const answers = hasGap(time) ? undecided.filter(({ text }) => eachTimeOf(text).length > 0) : undecided
  if (answers.length > 1) return { lines: answers }
  if (!hasGap(time) && wish.name !== 'track') {
    const isOneOfThem = open.some((gap) => ordinalIn(asPointed(gap)) !== null || says(asPointed(gap), 'other'))
    return { lines: isOneOfThem ? partsOf(wholeThingsOf, turn) : [], isOne: true }
  }
  const timed = partsOf(eachTimeOf, turn)
  // "Track the first two", of which only one has a day
  const lines = timed.length < 2 && wish.name === 'track' ? partsOf((text) => [{ text }], turn) : timed
  // "The day before" is so of each hour of it.
  const isOfDay = (beforeWhat(time)?.minutes ?? (isDayBefore(time) ? aDay : 1)) % aDay === 0
  return { lines: isOfDay ? lines.filter(({ text }, at) => lines.findIndex((one) => one.text === text) === at) : lines }
}
const aDay = 24 * 60
const thingsOf = (sentence: string) => eachThingOf(sentence).map((text) => ({ text }))
/** “Reed, 0664 111 222” */
function wholeThingsOf(sentence: string) {
  const times = eachTimeOf(sentence)
  // “Tuesday, 10 November, at 8:30, or Thursday at 16:00”
  if (times.length > 1 && times.every(({ time, text }) => time === text)) return times
  const starts = eachThingOf(sentence).map((thing) => sentence.indexOf(thing))
  return starts.map((start, at) => ({ text: sentence.slice(start, starts[at + 1]).replace(/[\s,;]+$/, '') }))
}
const isChoice = (gap: string) => !isThat(gap) || says(asPointed(gap), 'several')
const mostRead = 300

const task =
  'The user has read these lines. Which of them does the message mean? Write their numbers, and nothing else.'

/** Those of the latest answer, each by itself. */
function partsOf(
  split: (sentence: string) => Pick<Shown, 'text' | 'time'>[],
  turn: Reading,
  isOfSums = false,
): Shown[] {
  const answers = shownIn(turn, false).filter(({ isAnswer }) => isAnswer)
  const isOfThat = ({ text }: Shown) =>
    isOfSums ? amountsIn(text, true).length > 0 : sentencesOf(text).some((one) => split(one).length > 0)
  const last = answers.find(isOfThat) ?? answers[0]
  return (last?.text ?? '')
    .replace(ofDate, '$1\u2024')
    .split(/\n+|\s(?=\d{1,2}[.)]\s)/)
    .flatMap((point) => sentencesOf(point.replace(/^\s*(?:\d+[.)]|[-*•])\s+/, '')))
    .map((sentence) => sentence.replaceAll('\u2024', '.'))
    .flatMap((sentence) =>
      split(sentence).map((part) => ({
        ...last!,
        ...part,
        text: part.text.trim().replace(leadingAnd, ''),
        // “Her party is on Saturday” is Ann's, who was asked about.
        asked: part.text === sentence ? last!.asked : '',
      })),
    )
}
const ofDate = new RegExp(`(?<!\\d)(\\d{1,2})\\.(?=\\s${germanMonth})`, 'gu')
export const leadingAnd: RegExp = new RegExp(`^(?:${sayingOf('and', 'andElsewhere')}|or|oder|ou)\\s`, 'iu')

function answersOfAll(turn: Reading): Shown[] {
  const answers = shownIn(turn, false).filter(({ isAnswer }) => isAnswer)
  return answers.slice(0, mostAnswers).reverse()
}
const mostAnswers = 5

/** "Tom’s offer" was told where he is spoken of, while "the cheaper one" may be of any. */
function answersUndecided(named: string, turn: Reading): Shown[] {
  const isBoth = says(named, 'several')
  const all = shownIn(turn, false).filter(({ isAnswer, isOfOthers }) => (isBoth ? isAnswer : isOfOthers))
  const words = tellingIn(named).filter((word) => !isFiller(word))
  const fits = all.map(({ asked, text }) => foundIn(words, `${asked}\n${text}`).length)
  const isDecided = fits.filter((fit) => fit === Math.max(...fits)).length === 1 && !isBoth
  return isDecided ? [] : all.reverse()
}
