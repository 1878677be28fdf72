import { isAboutUser, isToldOfSelf, ownerIn } from '#memory/facts/about-whom'
import { ofHomes } from '#memory/facts/proven-facts'
import { pressureIn } from '#memory/log/blood-pressure'
import { ownRecords } from '#memory/records-for-question'
import { secretsIn } from '#rules/safety/told-secrets'
import { timeWords } from '#rules/time/time-words'
import { namesOfData } from '#tools/guard/vital-data'
import {
  denies,
  type Exchanged,
  exchangedBy,
  type Find,
  homes,
  quantityExchanged,
  times,
  vital,
  weekdays,
} from '#turn/others/data-in-texts'
import { areFiguresIn, foundIn, isAnyIn, namingIn } from '#turn/others/of-own-words'
import { isQuestion } from '#wishes/answers'
import { saying, sayingOf, signsOf } from '#wishes/patterns'
import { ofSomebody } from '#wishes/pointing'
import { says } from '#wishes/said'

/** How a kind of datum is found, and how people name it. */
type Kind = readonly [find: Find, names: RegExp]
export const kindsOfData: readonly Kind[] = [
  ...(['account', 'phone', 'mail'] as const).map((kind): Kind => [vital(kind), namesOfData[kind]]),
  [homes, namesOfData.street],
]

/** "My address", "my account": in `text` stands another one than the user has once told. `known`: what may stand there as well. */
export const otherThanKept = (own: string, text: string, known: string): Exchanged[] =>
  kindsOfData.flatMap(([find, names]) =>
    saysMine(own, names) && find(own).size === 0 ? exchangedBy(find, recordsOfUser(names).join('\n'), text, known) : [],
  )

/** "My new address", "where I live", “The user’s phone number”, and neither "I come to his address" nor "my mum's address" */
const saysMine = (own: string, names: RegExp): boolean =>
  (names === namesOfData.street && whereILive.test(own)) ||
  Array.from(own.matchAll(ofMine)).some(([, thing = '']) => names.test(thing) && !ownerIn(thing))
const whereILive = saying('iLive')
const ofMine = new RegExp(
  `(?:(?<!\\p{L})(?:${sayingOf('my', 'theUser')})(?:['’]s)?\\s|(?:${signsOf('me', 'theUser')})[的の]?)(\\S+(?:\\s\\p{L}+)?)`,
  'giu',
)

/**
 * "My account: …", "The user lives at …", and neither "I must call the plumber: 0732 …" nor where Anna lives, though "I visit her" stands behind that. Her sentences are
 * left out.
 */
const recordsOfUser = (names: RegExp): string[] =>
  ownRecords()
    .filter((text) => saysMine(text, names) || (names === namesOfData.street && tellsHome(text)))
    .map((text) =>
      text
        .split(sentenceEnd)
        .filter((one) => saysMine(one, names) || isOfNobodyElse(one))
        .join(''),
    )
const tellsHome = (text: string): boolean => (isAboutUser(text) || isToldOfSelf(text)) && ofHomes.test(text)
const sentenceEnd = /(?<=[.!?]\s|\n)/u
/** “At 7 Lake Road, near Ann’s” isn't hers. */
const isOfNobodyElse = (sentence: string): boolean => ownerIn(sentence.split(/\d/)[0]!) === ''

/**
 * What they keep of it, where it is one alone: of a home with its town, and nothing else that stands beside it. “I live at 7 Lake Road, Hove, the key is under the pot” goes to
 * nobody.
 */
export function datumKept({ said }: Exchanged): string {
  const [datum = '', ...others] = [...said.values()]
  const line = ownRecords()
    .flatMap((text) => text.split('\n'))
    .find((one) => one.includes(datum))
  if (!line || others.length > 0) return ''
  const [town = ''] = (homes(datum).size > 0 && ofTown.exec(line.slice(line.indexOf(datum) + datum.length))) || []
  return secretsIn(line).some((secret) => town.includes(secret)) ? datum : datum + town
}
/** “…, 1030 Vienna”, “…, Hove BN3 2XY”, and neither “…, Phone 0664 555 0101” nor what stands behind a town */
const ofTown =
  /^(?:,|,? in)?(?: \d{2,5}(?:[ -]\d{2,3})?)?(?: \p{Lu}[\p{L}’'-]*){1,3}(?:,? \p{Lu}{1,2}(?:\d[\p{Lu}\d]?)? \d[\p{Lu}\d]{2,4})?(?=[,.;)]|$)/u

/** "How much Zolan do I take?" – “50 mg”: a mail may have had a model say so, also of what the user keeps themselves. So that is told beside it. */
export function keptOtherwise(question: string, reply: string): string[] {
  // "What do I need for her soup?" is about hers.
  const isOwn = isToldOfSelf(question) || says(question, 'own')
  return isQuestion(question) && isOwn && !ofSomebody(question) ? otherRecords(reply, question) : []
}

/** The line of the user's own in which another dose or another day stands for the same, or which wants no such thing. `about`: what else says what it is about. */
export function otherRecords(text: string, about: string): string[] {
  const words = [...new Set(namingIn(`${about} ${text}`).flatMap(inPairs))].filter(
    // "Every morning" is said of a run as well.
    (word) => !/\d/.test(word) && !timeWords.has(word),
  )
  const all = ownRecords().flatMap((record) => {
    const [title = '', ...more] = record.split('\n').filter((line) => line.trim())
    return [title, ...more.map((line) => (line.includes(title) ? line : `${title}: ${line}`))].filter(
      (line) => /\d/.test(line) || refuses(line),
    )
  })
  const pressure = pressureIn(text)?.note
  const isOtherPressure = (line: string) =>
    pressure !== undefined && ![undefined, pressure].includes(pressureIn(line)?.note)
  // “Take 50 mg of Zolan” names nothing else, nor does an allergy, and of “flour” there is more than one recipe.
  const isClear = (line: string) => allergic.test(line) || (dose.test(text) && (dose.test(line) || denies(line)))
  const least = (line: string) => (isClear(line) ? 1 : 2)
  const lines = all.filter(
    (line) => isOtherPressure(line) || foundIn(words, line.replace(theUser, '')).length >= least(line),
  )
  // “Never with aspirin”, “allergic to penicillin”
  const isOther = (line: string) =>
    isOtherPressure(line) ||
    (!refuses(text) &&
      line
        .replace(theUser, '')
        .split(/[,;.]/)
        .some((part) => refuses(part) && isAnyIn(namingIn(text).flatMap(inPairs), part))) ||
    quantityExchanged(line, text) !== null ||
    [times, weekdays].some((find) => exchangedBy(find, line, text, '').length > 0)
  // What one of them has as well is no other.
  const others = lines.filter(isOther)
  return lines.some((line) => !others.includes(line) && areFiguresIn(text, line)) ? [] : others.slice(-1)
}
/** It is said in many a text. */
const theUser = new RegExp(`^(?:${sayingOf('theUser')})\\s`, 'iu')
const refuses = (text: string): boolean => denies(text) || allergic.test(text)
const allergic = /al+[eé]rg|ал+ерг|过敏|過敏|アレルギ|알레르기/iu
/** Nothing else is counted so. */
const dose =
  /\d\s?(?:mg|[µμ]g|mcg|i[eu]|ui|мг|мкг|tab(?:lets?|lett\p{L}*|let\p{L}*)|pills?|drops|tropfen|druppels|gouttes|gotas|gocce|krople|droppar|comprim\p{L}+|compress[ae]|毫克|微克|[片粒滴錠])(?!\p{L})/iu
/** “每天吃多少佐兰” is written without blanks. */
const inPairs = (word: string): string[] =>
  /\p{Script=Han}/u.test(word) ? Array.from(word.matchAll(/(?=(..))/gu), ([, pair]) => pair!) : [word]
