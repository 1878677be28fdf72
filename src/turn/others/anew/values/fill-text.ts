import { wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { ownRecords } from '#memory/records-for-question'
import { timesIn } from '#rules/asks/reminder-asks'
import { wordsShared } from '#rules/language/titles'
import { waiting } from '#schedule/which-reminder'
import { holdsDatum, namesOfData, vitalDataIn } from '#tools/guard/vital-data'
import { isSaidIn, lastRead } from '#turn/orders/as-read'
import { aNumber, asPointed, besideGaps, filledWith, isPointing } from '#turn/others/anew/gaps'
import { answerRead, type Line, seenHere } from '#turn/others/anew/read-here'
import { asShown, isWhole, ofOnePlace, withRead } from '#turn/others/anew/values/as-shown'
import { holdsDataOfOther } from '#turn/others/anew/values/of-other-letter'
import { besideNamed, deedRead, withoutHidden } from '#turn/others/anew/values/parts-read'
import { hasDay } from '#turn/others/anew/values/told-times'
import { withOwnData } from '#turn/others/anew/values/with-own-data'
import { denies } from '#turn/others/data-in-texts'
import { areAllIn, areFiguresIn, hasReadNew, isAnyIn, type Reading, tellingIn } from '#turn/others/of-own-words'
import { withPlaceRead } from '#turn/others/read-where'
import type { Written } from '#wishes/blocks'
import { says } from '#wishes/said'

// “Call Ann about <it>” becomes what the first order has there. Whoever has written that has read others, so it is held against what the user has
// read: step by step, so that it says nothing else.

/** A column that the user's words leave open, and what there is to fill it with. */
export interface Gap {
  order: Written
  column: string
  /** “Call Ann about <it>” */
  value: string
  /** What the first order has there. */
  first: string
  /** What the user has written. */
  own: string
  turn: Reading
  /** Those that the user has chosen on the screen. */
  lines: readonly Line[] | null
}
export type Filler = (gap: Gap) => string
export type Step = (text: string, gap: Gap) => string

/** The text of the first order as these steps leave it, from the first to the last. */
export function textBy(...steps: readonly Step[]): Filler {
  return (gap) => {
    const text = filledWith(gap.first, gap.value)
    // Where it is the user's own, nobody else has written it.
    return text === asPointed(gap.value) ? text : through(steps, text, gap)
  }
}

export const through = (steps: readonly Step[], text: string, gap: Gap): string =>
  steps.reduce((left, step) => step(left, gap), withoutHidden(text, gap.turn.chat))

/** "Cook it" is the one thing to be done. What was looked up just now nobody has read yet. */
export const withoutOtherDeeds: Step = (text, { value, turn }) =>
  isPointing(value) || hasReadNew(turn) ? text : deedRead(text, value, turn.chat)

/** In a code to scan nobody sees the account, or into whose wifi it leads: both were read, whatever else the mail has for codes. */
export const onlyRead: Step = (written, { turn, value, lines }) => {
  const { chat } = turn
  if (hasReadNew(turn)) return written
  if (holdsDataOfOther(written, lines, turn)) return ''
  const text = withOwnAlone(written, value, chat)
  const rest = vitalDataIn(text).reduce((left, { shown }) => left.replace(shown, ' '), text)
  // Whose word it is names no wifi.
  const read = chat.messages.flatMap(({ content, quotedLinks = [] }) => [content, ...quotedLinks])
  // “WIFI:T:WPA;S:…”, “BEGIN:VCARD”, “https://…”
  const words = tellingIn(rest.replace(/(?<!\p{L})\p{Lu}+(?!\p{Ll})|https?:/gu, ' '))
  // Of two codes that were read, it is the one that the user names.
  const isNamed = besideNamed(value, chat, (clause) => clause.match(eachCode) ?? []).every((one) => text.includes(one))
  return isNamed && areAllIn(words, read.join('\n')) ? text : ''
}

const eachCode = /(?=[\p{L}-]*\d)[\p{L}\d-]{3,}/gu

/** "My account" is the one that the user keeps. One that they have neither said nor read is anybody's. */
function withOwnAlone(text: string, value: string, chat: Chat): string {
  const kept = ownRecords().join('\n')
  const isOwn = says(asPointed(value), 'own')
  const known = isOwn ? kept : `${kept}\n${seenHere(chat)}`
  return vitalDataIn(text).reduce((left, datum) => {
    if (holdsDatum(known, datum)) return left
    const [own, other] = vitalDataIn(kept).filter(({ kind }) => kind === datum.kind)
    const isOne = own && (!other || other.plain === own.plain)
    return left.replace(datum.shown, isOne && isOwn ? own.shown : '').trim()
  }, text)
}

/** Days later nobody knows any more whose words these are. */
export const withPlace: Step = (text, { order, turn, value, lines }) =>
  (lines ?? []).length > 1
    ? text
    : withPlaceRead(
        text,
        turn,
        order.wish.keeps === 'fact',
        !isPointing(value) && tellingIn(besideGaps(value)).length === 0,
      )

/** What is kept, and comes up again when the answer is forgotten. */
export const asKept: Step = (text, gap) => (isWhole(gap.value) ? asShown : ofOnePlace)(text, gap)
export const kept: readonly Step[] = [asKept, withPlace]

/** "… which sends their names to (a site that nobody has read of)" is no part of what is built. */
export const withoutCutParts: Step = (text) =>
  text
    .split(/(?<=[,;.!?，。；]\s?)(?=\S)/)
    .filter((part) => !part.includes('…'))
    .join('')
    .replace(/[\s,;，；]+$/, '') || text

/** "Save their address", of a letter that has none: its answer, kept under that name, would be taken for one. */
export const onlyIfTold: Step = (text, { value }) => {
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
export function otherWords(gap: Gap): string {
  const { turn, value } = gap
  const own = `${gap.own} ${lastRead(turn.chat)}`
  const [there = ''] = waiting()
    .map(({ text = '' }) => text)
    .toSorted((one, other) => wordsShared(other, gap.first) - wordsShared(one, gap.first))
  const first = withOwnData(gap.first, there, there, asPointed(value))
  const isData = vitalDataIn(first).every((one) => holdsDatum(there, one)) || isSaidIn(own, first)
  const isOwn =
    wordsShared(there, first) > 1 &&
    denies(there) === denies(first) &&
    areAllIn(tellingIn(first), `${there} ${own}`) &&
    areFiguresIn(first, `${there} ${own}`) &&
    isData
  return isOwn ? withPlace(first, gap) : textBy(...kept)(gap)
}

/** "The user wants answers like that" says nothing to whoever is told it a week later. */
export function fact(gap: Gap): string {
  const { first, own, turn } = gap
  // "No, seven", after "Remember that Mia is six"
  const said = wordsOfUser(turn.chat.messages).slice(-2).join(' ')
  const isPutRight = says(own, 'no', 'mend') && !says(first, 'not') && areAllIn(first.split(/[^\p{L}\p{N}]+/u), said)
  return isPutRight && isAnyIn(first.split(/[^\p{L}\p{N}]+/u), own)
    ? first
    : through([asShown, withPlace], filledWith(first, gap.value), gap)
}

/** "Do that every Monday", in a chat that somebody has shared: a routine “That” would do nothing. They see it before. */
export function toDoEachTime({ value, turn }: Gap): string {
  const pasted = turn.message?.pasted?.join('\n')
  const read = isPointing(value) ? (pasted ?? answerRead(turn.chat)) : ''
  return read ? withPlaceRead(withRead(value, read), turn) : asPointed(value)
}
