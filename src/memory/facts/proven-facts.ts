import { isRecord } from '#core/readers'
import { asSaid, isAboutUser, ownerIn, userFirst } from '#memory/facts/about-whom'
import type { Known } from '#memory/facts/all-known'
import { folded, holdsSecret, isVital, ownWords, sameFact, seemsEnglish, words } from '#memory/facts/compare-facts'
import { endsFact, ordersToForget } from '#memory/facts/ends-fact'
import { saysName } from '#memory/facts/name-of-user'
import { isCapable } from '#models/is-set-up'
import { parseModelJson } from '#rules/answers/replies'
import { timesIn } from '#rules/asks/reminder-asks'
import { toldTongue } from '#rules/language/languages'
import { oneLine, textOf } from '#rules/text'
import { isKin, othersIn } from '#wishes/kin'
import { eachSayingOf, type PatternName, saying, sayingOf, sayingOnly } from '#wishes/patterns'
import { is, type Piece, said } from '#wishes/said'

/** What a model has found in a message, as far as the message bears it out. */
export interface Learnt {
  /** Empty when something is only to be forgotten. */
  fact: string
  /** The words of the message that say so. */
  quote: string
  /** No longer true because of it. */
  replaced: Known[]
}

const most = 5
/** Small models like to repeat the example that they were given. */
export const exampleFact = 'The user lives in Porto'

/**
 * Reads a model's answer. Small models invent, repeat their examples and answer in other forms than asked; what the
 * message doesn't say is left out, and null means that there is no list at all.
 */
export function provenIn(
  answer: string,
  message: string,
  known: readonly Known[],
  isAnswer: boolean = false,
  before: string = '',
): Learnt[] | null {
  const found = parseModelJson(answer)
  const list = isRecord(found) ? (Object.values(found).find(Array.isArray) ?? (found.fact ? [found] : null)) : found
  if (!Array.isArray(list)) return null
  const own = ownWords(message)
  const learnt = list.slice(0, most).flatMap((item: unknown): Learnt[] => {
    const given = isRecord(item) ? item : { fact: item }
    const found = oneLine(textOf(given.fact)).replace(/\.+$/, '')
    const quote = textOf(given.quote)
    const isProven = quote ? says(own, quote) : mayFollow(own, found)
    if (!isProven || holdsSecret(found) || holdsSecret(quote) || (saysName.test(found) && isTitle.test(own))) return []
    const named = quote ? [given.replaces].flat().map(Number) : []
    // "Sorry, not Leeds, Bradford" says nothing of a home, but names the one that was known.
    const isCorrection = known.some(
      ({ text }, place) =>
        named.includes(place + 1) && isAboutUser(text) && (meet(text, own, usualVerbs) || isMended(text, found, own)),
    )
    // "Ah no, only from January, still in Halle", right after "I live in Leipzig now"
    const isOfHomeTold = is(said(own).pieces[0], 'mend', 'no') && ofHomes.test(toldIn(before)) && livesIn.test(found)
    if (livesIn.test(found) && !isCorrection && !isOfHomeTold && !ofHomes.test(own)) return []
    const isMoved = known.some(({ text }, place) => named.includes(place + 1) && isSameOtherwise(text, found, own))
    // A capable model takes nobody else for the user.
    const isOwn = isCorrection || isOfHomeTold || isMoved || isAnswer || isCapable()
    const fact = found && asSaid(own, quote, found, isOwn || saysWho(found, own, before))
    if (found && !fact) return []
    const numbers = fact === found ? named : []
    const isWish = fact === '' && ordersToForget(own)
    const isAll = isWish && changesAll.test(own)
    // "She gave it back", of what she owes: who and what was said before.
    const heard = gaveBack.test(own) ? `${own} ${toldIn(before)}` : own
    const replaced = known.filter(({ text }, place) => {
      if (sameFact(text, fact)) return false
      if (fact && (hasOneValue(text, fact, given.replaces !== undefined) || isRefused(text, fact, own))) return true
      if (!numbers.includes(place + 1) || (fact ? holdsBeside(text, fact, own) : !endsFact(text, own, quote)))
        return false
      return (
        isAll ||
        (isWish && numbers.length <= 2) ||
        ((isWish || mayGo(text, `${fact} ${quote}`)) && (isCapable() || isRelated(text, fact, heard)))
      )
    })
    return fact || replaced.length > 0 ? [{ fact, quote, replaced }] : []
  })
  // Of one sentence in two lengths the longer one says it all.
  const isPart = ({ fact, replaced }: Learnt) =>
    fact !== '' && replaced.length === 0 && learnt.some((one) => one.fact !== fact && one.fact.includes(fact))
  return learnt.filter((one) => !isPart(one))
}

/** "He's called Birba, not Barba": the same was known, but for what is refused there. */
function isRefused(old: string, fact: string, message: string): boolean {
  const now = words(fact)
  const gone = words(old).filter((word) => !now.includes(word))
  const { pieces } = said(message)
  const refused = pieces.flatMap((piece, at) => (is(piece, 'not', 'no') ? words(pieces[at + 1]?.text ?? '') : []))
  return gone.length > 0 && gone.every((word) => refused.includes(word))
}

/** "Sorry, 21", of the house number: all that is new in the fact is all that was said. */
function isMended(old: string, fact: string, message: string): boolean {
  const now = words(fact).filter((word) => !words(old).includes(word))
  const { pieces } = said(message)
  const isAside = (piece: Piece) => is(piece, 'mend', 'no', 'not', 'please', 'end')
  return (
    now.length > 0 &&
    pieces.some((piece) => is(piece, 'mend', 'no')) &&
    pieces.every((piece) => isAside(piece) || words(piece.text).every((word) => now.includes(word)))
  )
}

/** What the user had said before, without the answer to it. */
const toldIn = (before: string): string => /^USER: (.*)/m.exec(before)?.[1] ?? ''

/** "She wants to come again on 14 January": of the user that is kept with her name, which was said before. */
function saysWho(fact: string, message: string, before: string): boolean {
  const name = withWhom.exec(fact)?.[1]?.toLowerCase()
  return name !== undefined && before.toLowerCase().includes(name) && !message.toLowerCase().includes(name)
}
const withWhom = new RegExp(
  `(?<!\\p{L})(?:${sayingOf('withSomebody')})\\s(?:\\p{Lu}[\\p{L}.]*\\s)?(\\p{Lu}[\\p{L}'-]+)`,
  'u',
)

/** "They rang, it's on the 8th now" names nothing, but only the figures of what was known are others, and those were said. */
function isSameOtherwise(old: string, now: string, message: string): boolean {
  const figures = (text: string): string[] => text.match(/\d+/g) ?? []
  const others = figures(now).filter((figure, at) => figure !== figures(old)[at])
  const [before, after] = [`${old} ${message}`, now].map((text) => new Set(words(text.replace(/\d+/g, ' '))))
  const same = [...after!].filter((word) => before!.has(word)).length
  // "Make it half 7" is 19:30.
  const hours = timesIn(message.replace(/^make (?:it|that) /i, 'at ')).flatMap(({ said: { clock } }) =>
    clock ? [clock.h, clock.h + 12, clock.mi] : [],
  )
  const heard = [...figures(message).map(Number), ...hours]
  const isSaid = others.every((figure) => heard.includes(Number(figure)))
  return others.length > 0 && isSaid && same * 4 >= after!.size * 3
}

/** "Have you seen My Name Is Earl?" */
const isTitle = /(?<=\S\s+)My Name Is\b/

/** "Forget it" takes back a request, and not all that is known. */
const changesAll = saying('allOfMe')

function says(message: string, quote: string): boolean {
  const wanted = folded(quote)
  return wanted.length > 1 && folded(message).includes(wanted)
}

/**
 * For a model that gives no proof. The beginnings of words are enough: "allergisch" and "allergic" meet. From another
 * language a fact may have no word in common with its message.
 */
function mayFollow(message: string, fact: string): boolean {
  return meet(fact, message) || (!seemsEnglish(message) && !sameFact(fact, exampleFact))
}

const ofUser = (name: PatternName) => new RegExp(`${userFirst}\\s*(?:${eachSayingOf(name)})`, 'iu')

const gaveBack = saying('gaveBack')
const livesIn = ofUser('livesIn')
/** Small models take each town that is named for the user's home: "Book a train to Vigo". */
export const ofHomes: RegExp = new RegExp(eachSayingOf('ofHomes'), 'i')

/** What everybody has one of. */
const single = [livesIn, ofUser('hasBirthday'), ofUser('isAged'), ofUser('isMarried'), ofUser('likes')]
/** Somebody may have two of these, which a model that names what is replaced can tell. */
const mostlySingle = ofUser('worksAs')

/** Some models say what is new and not what it replaces. */
function hasOneValue(one: string, other: string, namesReplaced: boolean): boolean {
  return [...single, ...(namesReplaced ? [] : [mostlySingle])].some((pattern) => {
    const [found, again] = [pattern.exec(one), pattern.exec(other)]
    const value = (match: RegExpExecArray) => folded(match.slice(1).join(''))
    return found !== null && again !== null && value(found) === value(again)
  })
}

/**
 * "Jonas can't have strawberries" leaves that Mila can't have milk, and "no lactose for Hugo" that he can't have gluten, whatever number a
 * model writes. Who puts something right says so, or names it.
 */
function holdsBeside(old: string, fact: string, message: string): boolean {
  const { pieces } = said(message)
  const isNo = is(pieces[0], 'no') && is(pieces[1], 'end')
  if (isNo || pieces.some((piece) => is(piece, 'mend', 'changed') && !is(piece, 'other'))) return false
  const [now, heard] = [words(fact), words(message)]
  const whom = words(whomIn(old)).filter((word) => !is(said(word).pieces[0], 'little'))
  const isNamed = (name: string) =>
    [...now, ...heard].some((word) => word.startsWith(name) || (word.length > 2 && name.startsWith(word)))
  const aboutThem = (text: string) => words(text).filter((word) => !whom.includes(word))
  // What was told in another language shares its words with the message alone.
  const isSameThing = meet(aboutThem(old).join(' '), aboutThem(`${fact} ${message}`).join(' '), usualVerbs)
  // "Die Mutter" may be "the user's mother" of what was told in English.
  const isSameKin =
    toldTongue(old) !== toldTongue(fact) && [...whom, ...words(whomIn(fact))].every(isKin) && isSameThing
  if (whom.length > 0 && !whom.some(isNamed) && !isSameKin && !tellsAnew(old, fact)) return true
  // One short sentence may not tell its language: the "não" of one is that of the other.
  const refusals = [old, fact].flatMap((text) => said(text).pieces.filter((piece) => is(piece, 'not', 'no')))
  const denies = (text: string) =>
    isVital(text) || refusals.some((piece) => text.toLowerCase().split(/\s+/).includes(piece.text.toLowerCase()))
  // "Matteo can't have mushrooms" leaves that he is a vegetarian.
  if (denies(fact) && !isSameThing) return true
  // "Likes coriander after all, and eats no pork" tells all of what was known, and "isn't allergic to nuts" takes that back.
  const isTold = (word: string) => word.length < 3 || [usualVerbs, besideUser].some((one) => one.test(word))
  if (aboutThem(old).every((word) => now.includes(word) || isTold(word))) return false
  const isHeard = (word: string) =>
    heard.some((one) => one === word || (word.length > 5 && one.startsWith(word.slice(0, 5))))
  return denies(old) && denies(fact) && !words(old).some((word) => !now.includes(word) && isHeard(word))
}

/** "Lena ist 8", of the daughter who "heißt Lena und ist 7" */
function tellsAnew(old: string, fact: string): boolean {
  const there = words(old)
  const same = words(fact).filter((word) => there.includes(word))
  return same.length > 1 && words(whomIn(fact)).some((name) => same.includes(name))
}

/** "Karl", of "Opa Karl hat am 3. Juni Geburtstag", and "Nico", of "La profe de Nico se llama Marisa" */
const whomIn = (fact: string): string => {
  // "The user's mom's birthday" is hers.
  const told = fact.replace(/^the user['’]s /i, 'my ')
  return isAboutUser(fact) ? '' : ownerIn(told) || (othersIn(told)[0] ?? named.exec(told)?.slice(1).find(Boolean) ?? '')
}
const named = new RegExp(
  `^(?:\\p{L}+\\s){1,3}?(?:${sayingOf('ofSomeone')})\\s(\\p{Lu}\\p{Ll}+)|^(\\p{Lu}\\p{Ll}+(?:\\s\\p{Lu}\\p{Ll}+)?)\\s\\p{Ll}`,
  'u',
)

/** Small models also write any number. What goes has to do with what was said, and nobody moves because a sister does. */
function isRelated(old: string, fact: string, message: string): boolean {
  const isOfOther = fact !== '' && !isAboutUser(fact) && isAboutUser(old)
  if (saysName.test(old)) return saysName.test(fact) || (fact === '' && meet(old, message))
  if (isOfOther) return meet(old, fact, usualVerbs)
  if (fact && isState.test(old) && isState.test(fact)) return true
  // From another language hardly a word is the same, so the model is trusted where the message says anything at all.
  const isForeign =
    toldTongue(old) !== toldTongue(message) && (words(message).length > 2 || withoutBlanks.test(message))
  return isForeign || meet(old, `${fact} ${message}`)
}

const withoutBlanks = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]{4}/u

/** Whoever has retired is no plumber any more, though the words don't show it. */
const isState = new RegExp(`${userFirst}\\s*(?:${sayingOf('isOrWorks')})(?!\\p{L})`, 'iu')

const usualVerbs = sayingOnly('usualVerbs')
const besideUser = sayingOnly('besideUser')

/** The beginnings of words are enough: "allergisch" and "allergic" meet. Chinese is written without blanks. */
function meet(one: string, other: string, without?: RegExp): boolean {
  const telling = (text: string) =>
    words(text).flatMap((word) => {
      if (/\p{Script=Han}/u.test(word)) return word.replace('用户', '').match(/../gu) ?? []
      return word.length < 3 || besideUser.test(word) || without?.test(word) ? [] : word
    })
  const others = telling(other)
  return telling(one).some((word) =>
    others.some((also) => word.startsWith(also.slice(0, 4)) || also.startsWith(word.slice(0, 4))),
  )
}

/** An allergy doesn't end because a recipe takes oat milk. */
function mayGo(text: string, reason: string): boolean {
  return !isVital(text) || isVital(reason)
}
