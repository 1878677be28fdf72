import { guard } from '#core/guard'
import { askApart } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { sentencesOf } from '#rules/answers/deed-claims'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import { type Shown, shownIn } from '#turn/others/anew/as-shown'
import { asPointed, gaps, hasGap, isThat, openTo } from '#turn/others/anew/gaps'
import { eachTimeOf } from '#turn/others/anew/time-read'
import { filesSentNow, foundIn, hasReadNew, isSteered, type Reading, tellingIn } from '#turn/others/of-own-words'
import { eachThingOf } from '#understand/told-before'
import { menu, type Written } from '#wishes/blocks'
import { isFiller, says } from '#wishes/said'

/**
 * "The cheaper one", "both", "all but the soap": which of the things on the screen those are, a model says by their numbers that sees these and the user's own words
 * alone. What stands there is kept as it stands. Null where nothing is to be chosen, or nobody has answered.
 */
export async function linesMeant(order: Written, own: string, turn: Reading): Promise<readonly Shown[] | null> {
  const { chat, generation } = turn
  const value = openTo(order).flatMap((column) => order.found[column]?.match(gaps) ?? [])
  if (!isSteered(turn) || hasReadNew(turn) || filesSentNow(turn) || !value.some(isChoice)) return null
  const isOfParts = order.wish.name === 'list' || order.wish.keeps === 'figures'
  const answers = isOfParts ? [] : answersUndecided(asPointed(value.join()), turn)
  const isOfDay = answers.length < 2 && (hasGap(order.found.time) || order.wish.name === 'track')
  const lines = isOfParts ? partsOf(eachThingOf, turn) : isOfDay ? partsOf(eachTimeOf, turn) : answers
  if (lines.length < 2) return null
  const told = lines.map(({ asked, text }, at) => `${at + 1}. ${cut(oneLine(`${asked} ${text}`), mostRead)}`)
  const question = `[${task}]\n${told.join('\n')}\nMessage: “${cut(oneLine(own), mostRead)}”`
  const limit = deadline(PATIENCE.page.asides, generation.controller.signal)
  const reply = await guard('Asking which one is meant', () => askApart(chat, question, menu(), limit.signal), '')
  limit.met()
  const numbers = (/^[\d\s,.]+$/.test(reply.trim()) ? (reply.match(/\d+/g) ?? []) : []).map(Number)
  const meant = lines.filter((_, at) => numbers.includes(at + 1))
  return meant.length > 0 ? meant : null
}
const isChoice = (gap: string) => !isThat(gap) || says(asPointed(gap), 'several')
const mostRead = 300

const task =
  'The user has read these lines. Which of them does the message mean? Write their numbers, and nothing else.'

/** Those of the latest answer, each by itself. */
function partsOf(split: (sentence: string) => string[], turn: Reading): Shown[] {
  const last = shownIn(turn, false).find(({ isAnswer }) => isAnswer)
  const points = last?.text.split(/\n+|\s(?=\d{1,2}[.)]\s)/) ?? []
  return points
    .flatMap((point) => sentencesOf(point.replace(/^\s*(?:\d+[.)]|[-*•])\s+/, '')))
    .flatMap(split)
    .map((text) => ({ ...last!, text: text.trim(), asked: '' }))
}

/** "Tom’s offer" was told where he is spoken of, while "the cheaper one" may be of any. */
function answersUndecided(named: string, turn: Reading): Shown[] {
  const isBoth = says(named, 'several')
  const all = shownIn(turn, false).filter(({ isAnswer, isOfOthers }) => (isBoth ? isAnswer : isOfOthers))
  const words = tellingIn(named).filter((word) => !isFiller(word))
  const fits = all.map(({ asked, text }) => foundIn(words, `${asked}\n${text}`).length)
  const isDecided = fits.filter((fit) => fit === Math.max(...fits)).length === 1 && !isBoth
  return isDecided ? [] : all.reverse()
}
