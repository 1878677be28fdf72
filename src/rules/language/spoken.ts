import { eld } from 'eld/extrasmall'
import { toldTongue } from '#rules/language/languages'

/** What a longer text can't be mistaken for; a few words fit several languages. */
const short = 60
/** The expected language is as likely as the one that was found. */
const close = 0.86
/** No word in the text speaks against the expected one: "Happy birthday mum!" looks like Tagalog. */
const near = 0.65

/**
 * In which language a text is to be spoken, as "de". Of a few words it can't be told for sure: then the expected one
 * counts, unless they plainly speak against it.
 */
export function spokenLanguage(text: string, expected: string = 'en'): string {
  const usual = expected.split(/[-_]/)[0]!.toLowerCase()
  const found = eld.detect(text)
  const scores = found.getScores()
  const best = scores[found.language] ?? 0
  if (!found.language || !(found.isReliable() || text.length >= short)) {
    return /\p{Script=Latin}/u.test(text) || !found.language ? usual : found.language
  }
  if (text.length >= short) return found.language
  // The little words of "La soupe a besoin de dix minutes" are Spanish as well, and in any case not English.
  const isBorneOut = ![null, usual].includes(toldTongue(text))
  return (scores[usual] ?? 0) >= best * (isBorneOut ? close : near) ? usual : found.language
}
