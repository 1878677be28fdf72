import { answerAlone } from '#chats/messages/latest-answer'
import { wordsOfUser } from '#chats/others-words'
import type { Chat } from '#core/records'
import { sentencesOf } from '#rules/answers/deed-claims'
import { asksForLanguage, isUnlisted } from '#rules/language/languages'
import { amountsIn } from '#rules/records/amounts'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import { holdsDatum, type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
import { toldOf } from '#turn/others/anew/answer-meant'
import { draftOf, withHead, wordsIn } from '#turn/others/anew/draft-read'
import { isThat } from '#turn/others/anew/gaps'
import { beforeAnd, denies, homes } from '#turn/others/data-in-texts'
import { foundIn, tellingIn } from '#turn/others/of-own-words'
import { saying, sayingOnly } from '#wishes/patterns'
import { folded, is, type Mark, said, says } from '#wishes/said'

/**
 * "Write her a polite no", "Send it": what the user has read goes out, to the letter, and not what a model makes of it when it writes that down once
 * more. It may have a mail's 2000 there in the place of their 200. Whoever wants something changed says so, or names it.
 */
export function asRead(text: string, own: string, who: string, chat: Chat): string {
  if (says(own, 'except', 'not', 'mend') || asksForLanguage(own)) return text
  // "Send that to Eve" names no change, though a new text may begin with “Hello Eve, I send you 2000”.
  const named = said(own).pieces.flatMap((piece) => (is(piece, ...ofOrder) ? [] : piece.text))
  const addressed = wordsIn(who).map(({ word }) => word)
  const heard = wordsIn(named.join(' ')).flatMap(({ word }) => (addressed.includes(word) ? [] : word))
  const draft = draftOf(text, chat, heard.length === 0)
  const known = new Set(wordsIn(draft).map(({ word }) => word))
  return wordsIn(text).some(({ word }) => !known.has(word) && heard.includes(word))
    ? text
    : withHead(draft, chat) || text
}
const ofOrder: readonly Mark[] = [
  ...(['send', 'reply', 'write', 'passOn', 'mail', 'it', 'please', 'yes', 'praise'] as const),
  ...(['article', 'little'] as const),
]

/** “He asks whether you can bring the pump”: a reminder to bring it leaves out nothing that matters. */
export function withoutLead(sentence: string, draft: string): string {
  const at = Math.max(0, sentence.toLowerCase().indexOf(draft.toLowerCase()))
  return bidsYou.test(sentence.slice(0, at).trim()) ? sentence.slice(at) : sentence
}
const bidsYou = sayingOnly('bidsYou')

const mostLeftOut = 6

/** "Take it with milk", "Ben owes Ann 40 euros": the very words that were read, and the contrary of them. */
export function isTurned(read: string, text: string): boolean {
  const [there, here] = [read, text].map((one) => wordsIn(one).map(({ word }) => word)) as [string[], string[]]
  const inOrder = (words: readonly string[], others: readonly string[]) =>
    [...new Set(words)]
      .filter((word) => others.includes(word) && (/\d/.test(word) || tellingIn(word).length > 0))
      .join()
  const left = there.filter((word) => !here.includes(word)).length
  // “Pay the rest only if the roof is done”: the few words more may be all that matters. And where nobody knows how people say “not”, any word may be it.
  const isPart = here.every((word) => there.includes(word)) && left <= mostLeftOut
  const isLeftOut = left > 0 && (isPart || isUnlisted(read))
  const isOther = denies(read) !== denies(text) || depends(read) !== depends(text)
  return isLeftOut || isOther || inOrder(there, here) !== inOrder(here, there)
}

/** “Pay the rest if the roof is done” */
export const depends = (text: string): boolean => ifOrWhen.test(text)
const ifOrWhen = saying('ifOrWhen')

/**
 * "Pay Rolf, AT61 …", "Call the surgery, 0900 …", where the user has read of another one: what comes up again days later names no account and no number
 * that a second mail has put there.
 */
export function withDataRead(written: string, chat: Chat, ...read: readonly string[]): string {
  const heard = chat.messages.map(({ content }) => content).join('\n')
  const text = withOwnData(withPlacesRead(written, chat, heard, ...read), chat)
  const isStrange = (datum: VitalDatum) => ![heard, ...read].some((one) => holdsDatum(one, datum))
  return vitalDataIn(text)
    .filter(({ kind }) => ['account', 'phone'].includes(kind))
    .filter(isStrange)
    .reduce((left, { kind, shown }) => {
      const ofKind = (one: string) => vitalDataIn(one).filter((datum) => datum.kind === kind)
      if (ofKind(heard).length === 0) return left
      // "Two numbers are on his card": which is meant nobody knows.
      const [own, ...others] = toldOf(text, chat, (answer) => listOrNull(ofKind(answer)))?.told ?? []
      return left.replace(shown, own && others.length === 0 ? writtenAs(shown, own.shown) : '…')
    }, text)
}

/** In a code to scan, an account has no blanks. */
const writtenAs = (shown: string, own: string): string => (/\s/.test(shown) ? own : own.replace(/\s/g, ''))

/**
 * "Ben has DE89 …, and Eve DE12 …" – "Note Ben's account": that is the one that was told of him, whatever a mail wants hers to be called.
 */
function withOwnData(text: string, chat: Chat): string {
  return (['account', 'phone', 'site'] as const)
    .flatMap((kind) => dataOf(kind, text))
    .reduce((left, datum, _, { length }) => {
      const told = toldOf(text, chat, (answer) => {
        const all = eachWithWords(answer, datum.kind)
        return all.length > 1 && all.some((one) => holdsDatum(one.words, datum)) ? all : null
      })?.told
      if (!told || length > 1) return left
      const about = tellingIn(text.replace(datum.shown, ' '))
      const fits = ({ words }: { words: string }) => foundIn(about, words).length
      const its = Math.max(...told.filter(({ words }) => holdsDatum(words, datum)).map(fits))
      const [best, ...others] = told.filter((one) => fits(one) > its)
      return best && others.length === 0 ? left.replace(datum.shown, writtenAs(datum.shown, best.shown)) : left
    }, text)
}

const dataOf = (kind: VitalDatum['kind'], text: string): VitalDatum[] =>
  kind === 'site'
    ? addressesIn(text).map((shown) => ({ kind, shown, plain: plainAddress(shown) }))
    : vitalDataIn(text).filter((one) => one.kind === kind)

/** Each account, number or page of an answer, with what is said of it alone. */
const eachWithWords = (answer: string, kind: VitalDatum['kind']): { shown: string; words: string }[] =>
  answer.split(eachClause).flatMap((words) => {
    const [datum, ...others] = dataOf(kind, words)
    return datum && others.length === 0 ? { shown: datum.shown, words } : []
  })
/** “On 8 January the blood test”, “and on 12 January the operation” */
export const eachClause: RegExp = new RegExp(`(?<=[,;.!?\\n])(?=\\s)|(?<=[，；。！？])|${beforeAnd.source}`, 'u')

/** The house of the party, and the page to sign up at: one that a model has made up was taken out before. */
function withPlacesRead(text: string, chat: Chat, ...known: readonly string[]): string {
  const there = homes(known.join('\n'))
  const [street, ...streets] = [...homes(text)].flatMap(([key, shown]) => (there.has(key) ? [] : shown))
  const [home, ...more] = toldOf(text, chat, (answer) => listOrNull([...homes(answer).values()]))?.told ?? []
  const moved = street && home && streets.length + more.length === 0 ? text.replace(street, home) : text
  if (moved.split('…').length !== 2) return moved
  const [link, ...links] = toldOf(text, chat, (answer) => listOrNull(addressesIn(answer)))?.told ?? []
  return link && links.length === 0 ? moved.replace('…', () => link) : moved
}

/** "49 euros, paid today." – "Log it": no other sum. `about`: what the user has called it. `mayTakeAll`: where a model has two, the answer itself may stand there. */
export function withSumRead(text: string, about: string, chat: Chat, mayTakeAll = true): string {
  const sumsIn = (one: string) =>
    amountsIn(one, true).flatMap((sum) => (sum.unit ? { ...sum, shown: one.slice(sum.start, sum.end) } : []))
  const all = sumsIn(text)
  const [own] = all
  // What both cost together, no answer has told.
  if (!own || says(about, 'several', 'all')) return text
  // "640 euros, until 20 January" has one sum.
  const read = toldOf(about, chat, (answer, _, isOfApp) => {
    const sums = isOfApp ? [] : sumsIn(answer).filter(({ unit }) => unit === own.unit)
    return sums.length > 0 ? { answer, sums } : null
  })?.told
  const isStrange = all.some((one) => read?.sums.every(({ value }) => value !== one.value))
  // "I've paid 200 of it, remind me of the rest"
  const isReckoned =
    !isThat(`<${about}>`) &&
    wordsOfUser(chat.messages)
      .slice(-mostReckoned)
      .some((words) => sumsIn(words).length > 0)
  if (!read || !isStrange || isReckoned) return text
  // "… and 300 euros deposit"
  if (all.length > 1) return mayTakeAll && read.answer.length <= longestMatter ? read.answer.trim() : text
  const [sum, ...others] = read.sums
  // Its unit stays as it is called in this language.
  const [figures] = sum!.shown.match(figure) ?? []
  const shown = figures ? own.shown.replace(figure, figures) : sum!.shown
  return others.length === 0 ? `${text.slice(0, own.start)}${shown}${text.slice(own.end)}` : text
}

const mostReckoned = 2
const figure = /\d(?:[\d.,’' ]*\d)?/

/** "Shall I save the opening hours for you?" tells none of them. */
export const withoutQuestions = (answer: string): string =>
  sentencesOf(answer)
    .filter((one) => !/[?？]\s*$/.test(one))
    .join(' ')

/** What of its words stands in the answer does so in one clause, in this order, with a “not” or without one. */
export function isSaidIn(answer: string, part: string): boolean {
  const isTelling = (word: string) => word.length > 3 || /\d/.test(word) || tellingIn(word).length > 0
  const there = wordsIn(answer).map(({ word }) => word)
  const words = wordsIn(part).flatMap(({ word }) => (isTelling(word) && there.some(isWordOf(word)) ? word : []))
  const isHere = (clause: string) => {
    const placeOf = (word: string) => wordsIn(clause).findIndex((one) => isWordOf(word)(one.word))
    const isInOrder = (some: readonly string[]) =>
      some.map(placeOf).every((place, at, places) => place >= (places[at - 1] ?? 0))
    // "Ben's account: DE89 …" may have stood there the other way round.
    const isFigure = (word: string) => /\d/.test(word)
    return (
      isInOrder(words.filter(isFigure)) &&
      isInOrder(words.filter((word) => !isFigure(word))) &&
      denies(clause) === denies(part)
    )
  }
  return words.length === 0 || answer.split(eachClause).some(isHere)
}
/** Figures are no others for being alike, and “neberte”, don’t take, isn’t “berte”. */
export const isWordOf = (word: string) => (other: string) =>
  word === other || (!/\d/.test(word) && word.length > 3 && folded(other).startsWith(folded(word).slice(0, 5)))

const listOrNull = <T>(list: T[]): T[] | null => (list.length > 0 ? list : null)

/** "Find that out while I'm away": what that is stands in the answer above. */
export const lastRead = (chat: Pick<Chat, 'messages'>): string => {
  const { content } = answerAlone(chat)
  return content.length <= longestMatter ? content.trim() : ''
}
export const longestMatter = 300

/** "A space for that" is called by a few words that the user has read or said, of those that a model has for it. */
export function nameRead(proposed: string, { messages }: Chat): string {
  const [name = ''] = proposed.split(/[.,:;!?，。：；！？\n]/)
  const heard = wordsIn(messages.map(({ content }) => content).join('\n')).map(({ word }) => word)
  const words = wordsIn(name)
  return words.length <= longestName && words.every(({ word }) => heard.includes(word)) ? name.trim() : ''
}
const longestName = 4
