import { eld } from 'eld/extrasmall'

/** What a longer text can't be mistaken for; a few words fit several languages. */
const short = 60
const close = 0.86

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
  return text.length < short && (scores[usual] ?? 0) >= best * close ? usual : found.language
}
