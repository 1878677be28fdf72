import { asksForLanguage } from '#rules/language/languages'
import { numbersIn } from '#turn/others/data-in-texts'
import { isAnyIn, tellingIn } from '#turn/others/of-own-words'
import type { Written } from '#wishes/blocks'
import { sayingOnly } from '#wishes/patterns'
import { meansTold, pointsBack } from '#wishes/pointing'
import { says } from '#wishes/said'

/** What the user's own words leave open stands in brackets: “call Ann about <it>”. */

export const gaps = /<([^<>\n]{1,80})>/g
export const hasGap = (value = ''): boolean => value.search(gaps) >= 0
export const asPointed = (value: string): string => value.replace(gaps, '$1')
export const besideGaps = (value: string): string => value.replace(gaps, ' ')

export const isOpen = ({ found }: Written): boolean => Object.values(found).some(hasGap)

/** The columns whose text may come from a mail or a page. Whom an answer goes to has written, and is shown. */
export const openTo = ({ wish, found }: Written): readonly string[] => [
  ...(wish.quotes?.(found) ?? []),
  ...(says(found.way ?? '', 'reply') ? ['who'] : []),
]

/** “<It>”, “<so>” and “<dann>” say nothing themselves. */
export const isPointing = (value: string): boolean => {
  const told = asPointed(value)
  return meansTold(told) || isThen(told) || isThat(value)
}
/** It names nothing at all. "The second recipe" may be one of which an answer has only told the name. */
export const isThat = (value: string): boolean =>
  (tellingIn(asPointed(value)).length === 0 && !ofName.test(value)) ||
  oneWord.test(value) ||
  pointsBack(asPointed(value))
/** “Mia’s” is “my” to no one, and “das Öl” is no “das”. */
const ofName = /\p{Lu}\p{L}+['’]s(?!\p{L})|(?<=\p{L} )\p{Lu}\p{Ll}(?!\p{L})/u
/** “Öl” and “Ei”: in longer words, such short ones mean nothing. */
export const holdsShort = (named: string, text: string): boolean =>
  text.split(/[^\p{L}]+/u).includes(shortName.exec(named)?.[0] ?? '\n')
export const shortName: RegExp = /(?<=\p{L} )\p{Lu}\p{Ll}(?!\p{L})/u

/** “<Het>”, “<henne>”: in most languages no list knows how “it” is said. */
const oneWord = /^\s*<(?:[\p{Ll}\p{M}]|(?![\p{Script=Han}\p{Script=Hangul}])\p{Lo}){1,5}>\s*$/u
/** And no "number 2" */
export const aNumber =
  /(?<!\p{L})(?:number|nummer|nr|n[uúù]m[eé]ro|telefon|číslo|телефон|номер)(?!\p{L}|\.?\s*\d)|番号|번호|号码|電話|电话|전화/iu
const atThatTime = sayingOnly('atThatTime')
export const isThen = (told: string): boolean => atThatTime.test(told)

/**
 * "Call Ann about <it>" becomes no other text than one about a call to Ann. "<These rules> for our project" and "my note: <that>" say nothing
 * without it.
 */
export function filledWith(first: string, value: string): string {
  const beside = besideGaps(value)
  // “<That> in German” is the same in other words.
  const own = asksForLanguage(beside) ? [] : tellingIn(beside)
  // "Que la llame" is told as “Llamar a Clara”: a short verb differs in its last letter.
  const isThere = (word: string) => isAnyIn([word.length === 5 ? word.slice(0, 4) : word], first)
  const isAbout = own.every(isThere)
  // "Recuérdame no firmarlo" is no “Firmar el contrato”.
  const isContrary = says(beside, 'not') && !says(first, 'not')
  return isAbout && !isContrary && !isOtherNumber(beside, first) ? first : asPointed(value)
}

/** "Give her 20 euros for <it>": that many the user has said, and no 2000 of a mail stands in their place. */
function isOtherNumber(own: string, first: string): boolean {
  const [said, there] = [own, first].map((text) => numbersIn(text).numbers.map(({ value }) => value)) as [
    number[],
    number[],
  ]
  return said.some((one) => !there.includes(one)) && there.some((one) => !said.includes(one))
}
