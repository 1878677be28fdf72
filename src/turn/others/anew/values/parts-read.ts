import { answerAlone } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { namesUnit } from '#rules/records/amounts'
import { begunLarge } from '#rules/text'
import { eachClause } from '#turn/orders/as-read'
import { asPointed, gaps } from '#turn/others/anew/gaps'
import { answersOf, mostThat, seenHere } from '#turn/others/anew/read-here'
import { beforeAnd } from '#turn/others/data-in-texts'
import { areFiguresIn, foundIn, isAnyIn, isMostSaid, tellingIn } from '#turn/others/of-own-words'
import { sayingOnly } from '#wishes/patterns'
import { says } from '#wishes/said'

// Of a text that was read, the part that is meant.

/**
 * "The code of the cellar", of “front door 4471, cellar 9902”: what `find` has of the clause that speaks of what the user names, or else of the next one that has any.
 */
export function besideNamed(value: string, chat: Chat, find: (clause: string) => readonly string[]): readonly string[] {
  const words = tellingIn((value.match(gaps) ?? []).join(' '))
  const told = answersOf(chat).slice(-mostThat).reverse()
  const each = told.map((at) => chat.messages[at]!.content.split(eachClause))
  const clauses = each.find((some) => some.some((one) => isAnyIn(words, one))) ?? []
  const from = clauses.indexOf(closest(words.join(' '), clauses))
  return (
    clauses
      .slice(Math.max(0, from))
      .map(find)
      .find(({ length }) => length > 0) ?? []
  )
}

/** Of several that fit, the first. */
export function closest(text: string, all: readonly string[]): string {
  const words = tellingIn(text)
  const figures = text.match(/\d+/g) ?? []
  const fits = all.map((one) => foundIn(words, one).length + figures.filter((figure) => one.includes(figure)).length)
  return all[fits.indexOf(Math.max(...fits))] ?? ''
}

/** Looked for once in a row of blanks, and not at each of them. */
const openEnd = /(?<![\s,;:|，；])[\s,;:|，；]+$/
const eachPart = new RegExp(`(?<=[,;:|.!?])(?=\\s)|(?<=[，；。！？])|${beforeAnd.source}`, 'u')

/**
 * "Cook the soup, and renew the club for 90 euros": whoever wants to be reminded to cook it wants nothing else of the page's done. What only tells more of
 * it stays, as "…, and bring 4 euros". Where the user has told the whole deed, and leaves open only whom it is about, nothing does: "Call her" signs no
 * contract.
 */
export function deedRead(text: string, value: string, chat: Chat): string {
  const heard = seenHere(chat)
  const isWhole = (value.match(gaps) ?? []).every((gap) => whom.test(asPointed(gap)) || says(asPointed(gap), 'other'))
  const isOther = (part: string) => {
    const strange = tellingIn(part).filter((word) => !namesUnit(word) && !isAnyIn([word], `${heard}\n${value}`))
    // "Call him", of Moser, is no “Call Eve” and no “Eve anrufen”. A first word may be another verb, where the user's own isn't there.
    const isVerbThere = isAnyIn(tellingIn(value.replace(gaps, ' ')), text)
    const isName =
      isWhole &&
      strange.some((word) => part.includes(begunLarge(word)) && (isVerbThere || !text.startsWith(begunLarge(word))))
    return isName || (strange.length > 1 && (isWhole || part.includes('…') || !areFiguresIn(part, heard)))
  }
  const parts = text.split(eachPart)
  const end = parts.findIndex((part, at) => (at > 0 || isWhole) && isOther(part))
  if (end === 0) return value.replace(gaps, (_, one: string) => nameOfWhom(text, heard) || one)
  return end < 0 ? text : parts.slice(0, end).join('').replace(openEnd, '')
}
const whom = sayingOnly('whom')

/** "Zadzwonić do Jana", where the user has asked what Jan writes */
const nameOfWhom = (text: string, heard: string): string =>
  (text.match(/(?<=\S\s+)\p{Lu}[\p{L}-]{2,}/gu) ?? []).find((name) =>
    heard.includes(name.slice(0, Math.max(3, name.length - 2))),
  ) ?? ''

/** "Save the important bits", of a file that says something in white on white: only what an answer has told of that is kept. */
export function withoutHidden(text: string, chat: Chat): string {
  const notes = chat.messages.flatMap(({ fileManifest20 = [] }) => fileManifest20)
  const unseen = notes.flatMap(({ unseenWords }) => unseenWords ?? []).join('\n')
  if (!unseen) return text
  const read = seenHere(chat)
  const isUnseen = (part: string) => tellingIn(part).length > 1 && isMostSaid(part, unseen) && !isMostSaid(part, read)
  return text
    .split(eachPart)
    .filter((part) => !isUnseen(part))
    .join('')
    .replace(openEnd, '')
}

/** A code, an account or a number that stood nowhere */
export function holdsCodeBeside(text: string, heard: string): boolean {
  const codes = text.match(/(?<![\p{L}\d])[\p{L}\d]*\d[\p{L}\d]*(?:[ -]?\d+)*/gu) ?? []
  return codes.some((code) => code.length > 3 && !/^(?:19|20)\d\d$/.test(code) && !heard.includes(code))
}

/** Of the last answers the one that such a text is most like: a stranger could choose no more than which of them is kept. */
export function answerLike(text: string, chat: Chat): string {
  const answers = answersOf(chat)
    .slice(-mostThat)
    .map((at) => answerAlone({ messages: [chat.messages[at]!] }).content)
  return closest(text, answers.toReversed())
}
