/**
 * What is known of letters other than Western ones, by what that is called, and how they are recognised. Other languages are read by the same: Russian and
 * Ukrainian as Bulgarian, Marathi as Hindi.
 */
const known = {
  // Most of a Japanese text may be Chinese signs.
  jpn: /[\p{Script=Hiragana}\p{Script=Katakana}]/gu,
  chi_sim: /\p{Script=Han}/gu,
  kor: /\p{Script=Hangul}/gu,
  bul: /\p{Script=Cyrillic}/gu,
  ell: /\p{Script=Greek}/gu,
  heb: /\p{Script=Hebrew}/gu,
  ara: /\p{Script=Arabic}/gu,
  hin: /\p{Script=Devanagari}/gu,
  tha: /\p{Script=Thai}/gu,
  kat: /\p{Script=Georgian}/gu,
  hye: /\p{Script=Armenian}/gu,
  ben: /\p{Script=Bengali}/gu,
  tam: /\p{Script=Tamil}/gu,
}
export type Letters = keyof typeof known
const names = Object.keys(known) as Letters[]

/** In characters: so much shows in which letters all else is written. */
const most = 50_000
/** Of all letters. Each page may name other languages, to choose one. */
const leastShare = 0.1

/** In which letters a page is written, by what stands there, since what it says of its language is often wrong. None for Western ones, and for those that nobody here knows. */
export function lettersOn(texts: readonly string[]): Letters | undefined {
  const text = texts.join(' ').slice(0, most)
  const count = (letter: RegExp) => text.match(letter)?.length ?? 0
  const least = count(/\p{L}/gu) * leastShare
  return names.find((name) => count(known[name]) > least)
}
