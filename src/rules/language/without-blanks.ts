/** A letter of a writing that puts no blanks between its words. */
export const unspacedLetter: RegExp =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u

/** So many signs of such a writing are about a word, as the beginning of a pattern for words. Korean has blanks, and packs much into one word. */
export const wordWithoutBlanks: string = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]{2}|[\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]{4}`

/** More than a name or a heading: so much in a row may want something. In Japanese, few signs of a sentence are Chinese ones. */
export const holdsSentence: RegExp =
  /(?:[\p{L}\d]+[^\p{L}\d]+){4}[\p{L}\d]|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー]{8}/u
