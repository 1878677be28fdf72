import { lastSaid } from '#chats/messages/latest-answer'
import { sentencesOf } from '#rules/answers/deed-claims'
import { parseModelJson } from '#rules/answers/replies'
import { ordinalIn } from '#rules/asks/follow-ups'
import { asksForLanguage } from '#rules/language/languages'
import { recordOf } from '#rules/record'
import type { Amount } from '#rules/records/amounts'
import { begunLarge, textOf } from '#rules/text'
import { vitalDataIn } from '#tools/guard/vital-data'
import { eachClause, isSaidIn, longestMatter } from '#turn/orders/as-read'
import { aNumber, asPointed, besideGaps, gaps, isThat } from '#turn/others/anew/gaps'
import { answersOf, isAllTold, type Line, sentencesThere, shownIn } from '#turn/others/anew/read-here'
import type { Gap, Step } from '#turn/others/anew/values/fill-text'
import { denies, numbersIn } from '#turn/others/data-in-texts'
import { areAllIn, areFiguresIn, foundIn, isAnyIn, namingIn, type Reading, tellingIn } from '#turn/others/of-own-words'
import { wantsMoney, withPlaceRead } from '#turn/others/read-where'
import { saysOnly } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { isFiller, isWordOf, says } from '#wishes/said'

/**
 * "Note it" keeps what stands on the screen, to the letter: whoever has written the first order has read others as well, and only shows which answer is meant. Where
 * none has told that, as the number on a card, the user sees it with the note.
 */
export const asShown: Step = (written, gap) => {
  const { turn, lines } = gap
  if (!isAllTold(turn)) return ofThing(written, gap)
  return lines ? (isOfLineUntold(written, lines) ? written : chosen(gap, lines)) : asTold(written, gap)
}

/** "Remind me of the party", of a recording that also wants Eve to be paid: the one sentence about a party is meant, where the first order has no word of it. */
function ofThing(written: string, { order, value, turn }: Gap): string {
  const words = wordsNamed(value)
  if (order.wish.keeps !== 'deeds' || words.length === 0 || isAnyIn(words, written)) return written
  const [only, ...others] = sentencesThere(turn).filter((one) => isAnyIn(words, one))
  return only && others.length === 0 ? withRead(value, only.trim()) : written
}

/** “Zahnarzt”, of “Montag 9 Uhr: Zahnarzt”, which no answer has told: each word of it stands there. */
const isOfLineUntold = (written: string, [line, ...others]: readonly Line[]): boolean =>
  line !== undefined &&
  others.length === 0 &&
  line.by === 'file' &&
  areAllIn(tellingIn(written), line.text) &&
  areFiguresIn(written, line.text)

/** The app knows which lines the user means. */
function chosen({ value, own, turn }: Gap, lines: readonly Line[]): string {
  // Of "both" and "the first two", each is one by itself.
  const named = asPointed(value)
  const isCounted =
    ordinalIn(named) !== null || says(named, 'several') || numbersIn(named).numbers.some((one) => one.value > 1)
  if (lines.length === 1 && isCounted && isWhole(value)) return begunLarge(wholeOf(lines[0]!, turn, false))
  return withRead(value, asAsked(lines.map((one) => wholeOf(one, turn, lines.length > 1)).join(' – '), own))
}

const asAsked = (read: string, own: string) => (aNumber.test(own) ? tellingNumber(read) : read)

/** What has been told comes in the place of what was `written`, unless nothing has been told of that. */
function asTold(written: string, gap: Gap): string {
  const { value, order, own, turn } = gap
  const named = asPointed(value)
  // “Both dates” are in the answer.
  const isAll = (value.match(gaps) ?? []).every((one) => isThat(one) || says(asPointed(one), 'several'))
  const all = isAll ? lastTold(turn) : shownIn(turn, false)
  const text = written.replace(ofUser, '')
  const isTranslated = asksForLanguage(own)
  if (!isAll && !isTranslated && mayBeUntold(text, gap) && isUntold(text, value, all)) return written
  const about = `${text} ${named}`
  const there = closestLine(about, speakingOf(value, all, own), isAll ? [] : tellingIn(named))
  const event = isAll && !isTranslated ? eventJustSet(turn) : ''
  const heard = answersOf(turn.chat).map((at) => turn.chat.messages[at]!.content)
  if (isAnyIn(tellingIn(event), text) && !isAnyIn(tellingIn(event), heard.join('\n'))) return withRead(value, event)
  const read = (order.wish.keeps === 'deeds' && sentenceOf(value, there)) || sentencesMeant(about, there)
  // Nobody can hold a translation against what was read, unless that stands beside it.
  if (isTranslated) return `${written} (“${read}”)`
  return withRead(value, asAsked(read, own), (there?.by ?? 'user') === 'user')
}

/** "And the concert", of a programme, and "remind me half an hour before": the answer that was read last has only told the flea market. */
function eventJustSet({ chat }: Reading): string {
  const [, values = ''] = /^gcal \| createEvent \| (.+)$/m.exec(lastSaid(chat)?.ordered ?? '') ?? []
  const { event, title, summary } = recordOf(parseModelJson(values))
  return textOf(event ?? title ?? summary)
}

/** Whether it may come from a page or a letter of which the user has been told something else. */
function mayBeUntold(text: string, { value, order: { wish } }: Gap): boolean {
  // "Make the running my goal" is no “Pay the coach”: what is to be done has to be called as the user has called it.
  const isToDo = wish.keeps === 'deeds' || wish.name === 'goal' || wish.name === 'idea'
  return !isToDo || isAnyIn(wordsNamed(value), text)
}

/** "Save the number", of an answer that tells of a visit, and in one sentence where to ring. Of two numbers the rest tells whose they are. */
function tellingNumber(read: string): string {
  const [phone, ...others] = vitalDataIn(read).filter(({ kind }) => kind === 'phone')
  const [sentence, ...more] = sentencesOf(read).filter((one) => phone && one.includes(phone.shown))
  const isOne = others.length === 0 && more.length === 0 && /\p{L}{4}/u.test(sentence ?? '')
  return isOne && sentence ? sentence.trim() : read
}

/** "Track the tax", of a letter about the parking permit as well: what is to be done is told in one sentence. */
function sentenceOf(value: string, { text }: Line = { text: '', asked: '', by: 'user' }): string {
  const [only = '', ...others] = sentencesOf(text).filter((one) => isAnyIn(wordsNamed(value), one))
  return others.length === 0 && tellingIn(only).length > 2 ? only : ''
}

/** "It" is said of nothing that others have told before the latest letter. */
function lastTold(turn: Reading): readonly Line[] {
  const all = shownIn(turn, true)
  const last = all.findIndex(({ isOfOthers }) => isOfOthers)
  return all.filter(({ by }, at) => by !== 'answer' || last < 0 || at <= last)
}

/** Of several, each says where it was read. */
function wholeOf({ asked, text, names = [] }: Line, turn: Reading, isOneOfAll: boolean): string {
  const read = names.find((name) => text.includes(name)) ?? sentencesMeant(text, { asked, text })
  return isOneOfAll ? withPlaceRead(read, turn) : read
}

/** "Note her number", of a letter whose answer has told her name alone, and what no answer speaks of at all */
function isUntold(text: string, value: string, all: readonly Line[]): boolean {
  const kindsIn = (one: string) => vitalDataIn(one).map(({ kind }) => kind)
  const shown = all.flatMap((one) => kindsIn(one.text))
  const isMostTold = (part: string) => {
    const words = tellingIn(part)
    // “Calle Zorg 9” is told as “Calle Sol 4”.
    const isOtherwise = (one: Line) => /\d/.test(part) && /\d/.test(one.text) && !areFiguresIn(part, one.text)
    // “Alcohol is fine” is told as “no alcohol”.
    const isContrary = (one: Line) => denies(part) !== denies(one.text) && isAnyIn(words, one.text)
    const isIn = (one: Line) =>
      2 * foundIn(words, `${one.asked} ${one.text}`).length + Number(isOtherwise(one) || isContrary(one)) > words.length
    return all.some((one) => (words.length > 0 ? isIn(one) : areFiguresIn(part, one.text)))
  }
  // "The second recipe" may be one of which an answer has only told the name.
  const isNamedIn = (one: Line) => isAnyIn(wordsNamed(value), `${one.asked} ${one.text}`)
  const isNamed = all.some(isNamedIn)
  return kindsIn(text).some((kind) => !shown.includes(kind)) || !(isNamed || text.split(eachClause).some(isMostTold))
}

/** "Their address" is no "What’s their number?" */
const wordsNamed = (value: string): string[] =>
  namingIn((value.match(gaps) ?? []).join().replace(whoseItIs, ' ')).filter(
    (word) => !isFiller(word) && !isWordOf(word, 'quotes', 'writes'),
  )
const whoseItIs = saying('whoseItIs', 'giu')

/** "Tom’s offer" was told where he is spoken of, and no other one is his. */
function speakingOf(value: string, all: readonly Line[], own: string): readonly Line[] {
  const words = wordsNamed(value)
  const fits = all.map(({ asked, text }) => (own.includes(text) ? 0 : foundIn(words, `${asked}\n${text}`).length))
  const best = all.filter((_, at) => fits[at] === Math.max(...fits))
  const told = best.filter(({ by }) => by !== 'reminder')
  // It only repeats what an answer has told, and "ok, no coffee, I know" tells nothing of it.
  return told.some(({ by }) => by === 'answer') ? told : best
}

/** "Take <it>" is no “Take Zolan with milk”, where the user has spoken of milk in another place. What was told nowhere may be of the page. */
export const ofOnePlace: Step = (text, { value, turn, lines }) => {
  if (!isAllTold(turn)) return text
  const all = lines ?? shownIn(turn, false)
  const those = lines || (value.match(gaps) ?? []).every(isThat) ? all : speakingOf(value, all, '')
  const unsaid = tellingIn(text).filter((word) => !isAnyIn([word], value))
  const heard = unsaid.filter((word) => all.some(({ asked, text }) => isAnyIn([word], `${asked}\n${text}`)))
  // “Clean it with chlorine”, of soap: one word more may be of the page, where no other thing is known to be meant.
  const isOwnWording = unsaid.length - heard.length <= (lines ? 0 : 1)
  // "Pay the rent there": of two accounts in one answer, it is that of the rent.
  const isThere = ({ asked, text: shown }: Line) =>
    areAllIn(heard, `${asked} ${shown}`) &&
    areFiguresIn(text, `${value} ${asked} ${shown}`) &&
    denies(text) === denies(sentencesMeant(text, { asked, text: shown })) &&
    // “Ben wants his 20 euros, Ann her tent” is no “Give Ann 20 euros”.
    (!wantsMoney(text) || isSaidIn(shown, text))
  // "Give Will his syrup", of what three get: whose number it is, stands there.
  const isChosen = all.some((one) => isOneOfSeveral(text, one.text))
  if (!isChosen && isOwnWording && (heard.length === 0 || those.some(isThere))) return text
  // Whose number it is, its name tells, and no number that a stranger may have chosen.
  const names = heard.filter((word) => !/\d/.test(word))
  const read = sentencesMeant(text, closestLine(names.join(' '), those, names))
  return withRead(value, read)
}

/** Hours and days are none. */
function isOneOfSeveral(text: string, shown: string): boolean {
  const [mine, there] = [text, shown].map((one) => numbersIn(one).numbers) as [Amount[], Amount[]]
  const isHere = ({ value }: Amount) => mine.some((one) => one.value === value)
  const alike = there.filter((one) => one.of !== 'count' && there.some((other) => other !== one && other.of === one.of))
  return alike.some(isHere) && !alike.every(isHere)
}

/** Nothing is said beside what is open, but under which head it belongs. */
export const isWhole = (value: string): boolean =>
  /^(?:[^<>]+:)?\s*<[^<>]+>\s*$/.test(value) || asksForLanguage(besideGaps(value))
/** “The rent: 640 euros, by the 5th”, and of more that is to be done: “Take it: “5 mg of Zolan, in the evening.”” */
export function withRead(value: string, read: string, isOfUser = false): string {
  if (!isWhole(value)) return `${asPointed(value)}: “${read}”`
  return value.replace(gaps, (_, named: string) => {
    const isSaid =
      isThat(`<${named}>`) ||
      saysOnly(named, 'other', 'article', 'little') ||
      isAnyIn(tellingIn(named), read) ||
      /^\p{Lu}[^:“.]{0,40}: /u.test(read)
    // “I measured 226 volts at Fatima’s” is as they say it themselves.
    return isSaid || isOfUser ? read : `${begunLarge(named)}: ${read}`
  })
}

const ofUser = /^the user(?:['’]s)?\s/i

/** "The second one", and no "first three" */
export function placeNamed(value: string): number | null {
  const told = asPointed(value)
  return numbersIn(told).numbers.some((one) => one.value > 1) ? null : ordinalIn(told)
}

/** Of several that fit, and where none does, the latest. `named`: "my flight" stands in no “On Monday at 9.”, but in what was asked for it. */
export function closestLine<One extends Pick<Line, 'text' | 'asked'>>(
  text: string,
  all: readonly One[],
  named: readonly string[] = [],
): One | undefined {
  const words = tellingIn(text)
  // "You take 5 mg of it": “Take 5 mg of Zolan” is no “Zolan is for the heart”.
  const fits = all.map(
    (one) => foundIn(words, one.text).length + foundIn(named, one.asked).length + Number(areFiguresIn(text, one.text)),
  )
  return all[fits.indexOf(Math.max(...fits))]
}

function sentencesMeant(
  text: string,
  { text: shown, asked }: Pick<Line, 'text' | 'asked'> = { text: '', asked: '' },
): string {
  // “35 minutes.” says nothing without “How long does the cake bake?”
  if (
    tellingIn(shown.replace(/\d+/g, ' ')).length < 2 &&
    !/\p{Script=Han}{4}/u.test(shown) &&
    asked.length < longestAsked
  )
    return `${asked} ${shown}`.trim()
  const whom = nameAsked(text, shown, asked)
  if (shown.length <= longestMatter) return whom + shown
  const sentences = sentencesOf(shown)
  const meant = text.split(eachClause).map((part) => {
    const fits = sentences.map((one) => foundIn(tellingIn(part), one).length)
    return fits.indexOf(Math.max(...fits))
  })
  return (
    whom +
    sentences
      .filter((_, at) => meant.includes(at))
      .join(' ')
      .trim()
  )
}
const longestAsked = 100

/** “He has moved to 12 Mill Lane” says nothing without "What’s new with Ben?" */
export function nameAsked(text: string, shown: string, asked: string): string {
  const [name = ''] = /^\p{Lu}[\p{L}-]+(?:\.?\s\p{Lu}[\p{L}-]+)*/u.exec(text) ?? []
  const isWhom = name && asked.includes(name) && !shown.includes(name) && !says(name, 'article', 'little', 'own')
  return isWhom ? `${name}: ` : ''
}
