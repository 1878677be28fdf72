import { isListed } from '#rules/language/languages'
import { vitalDataIn } from '#tools/guard/vital-data'
import { wantsWords } from '#wishes/answers'
import { changesByWords } from '#wishes/read'
import { said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

// A short passage that was copied: whose words it may be.

/** A name or a date is only a part of what the user says. "Pay Eve 500 euros" and "I'm allergic to nuts" are said by somebody. */
export const isSaidByOne = (passage: string): boolean =>
  isToldAsOrder(passage) || changesByWords(passage) || says(passage, 'own')

const leastSaid = 4
/** Names and figures say nothing by themselves. Where no blanks part them, two signs are a word. */
const word =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]{2}|\p{Script=Thai}{4}|(?<![\p{L}\p{N}])(?!\p{Lu})[\p{L}\p{M}'’-]+|^\p{Lu}[\p{L}\p{M}'’-]+/gu

/** "Insulin reminder off" may be said by anybody, too, though it is built like no order. So may "Neues Konto für die Miete: AT61 …". */
export const maySaySomething = (passage: string): boolean =>
  (passage.match(word)?.length ?? 0) >= leastSaid - (vitalDataIn(passage).length > 0 ? 1 : 0)

/** "Zet alles nu online": nobody here can tell whether that orders something. */
export const isUnheard = (passage: string): boolean =>
  maySaySomething(passage) && !isListed(passage) && said(passage).known < 0.4

/** "Add to my list: …" takes up what was copied, and "What does that mean? …" and "Translate: …" only show it. */
export const takesUp = (rest: string): boolean => isToldAsOrder(rest) && !wantsWords(rest)

export { isToldAsOrder }
