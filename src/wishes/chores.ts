import { eachSayingOf } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { is, type Mark, type Piece, says } from '#wishes/said'
import type { Found } from '#wishes/wish'

/**
 * "Call Ben", "die Katze füttern", "给本打电话": what people do themselves. Said with an hour, it can only mean that they want
 * to be reminded.
 */
export function isChore(pieces: readonly Piece[]): boolean {
  const words = pieces.filter((piece) => !is(piece, 'end', 'please', 'time'))
  const [first, ...behind] = words[0] && isInfinitive(words[0]) ? words.slice(1) : words
  if (!first || words.some((piece) => is(piece, ...saysMore))) return false
  if (is(first, 'chore')) return !is(behind[0], 'toMe') && !pointsBack(behind.map(({ text }) => text).join(' '))
  // German and Chinese end with the verb. "Um 8 geht Tom einkaufen" has another one before.
  return is(words.at(-1), 'chore') && (!/^\p{Ll}/u.test(first.text) || is(first, 'article', 'own'))
}

export const isInfinitive = ({ text }: Piece): boolean => infinitive.test(text)
const infinitive = /^(?:to|zu|de|d'|di)$/i

/**
 * Then somebody tells or asks something, or it is done to what the app keeps. "Fetch the news every morning" is for the app
 * itself to do, and "Call the function every night" for a program.
 */
const saysMore: readonly Mark[] = [
  ...(['fresh', 'sky', 'price', 'share', 'read', 'page', 'code', 'reply'] as const),
  ...(['tells', 'asks', 'not', 'no', 'past', 'remind', 'alarm', 'planned', 'list', 'notes', 'mail', 'site'] as const),
]

/** "…, and at six feed the cat": an hour and a chore of its own. "Don't forget: at six …" only names it. */
export function beginsChore(pieces: readonly Piece[]): boolean {
  if (/[:：]/.test(pieces[0]?.text ?? '')) return false
  const [first, ...rest] = pieces.slice(pieces.findIndex((piece) => !is(piece, 'and', 'end')))
  const borders = rest.flatMap((piece, at) => (is(piece, 'and', 'end') ? at : []))
  return is(first, 'ahead') && [...borders, rest.length].some((end) => isChore(rest.slice(0, end)))
}

/** "Don't forget the parcel tomorrow at 5" is to be done then. "Remember: I get up at 6" is to be known. */
export function isNotToBeForgotten({ know = '', what = '' }: Found): boolean {
  return forgets.test(know) && says(what, 'ahead') && !says(what, 'past', 'been') && !tellsOfMe(what)
}
const forgets = new RegExp(`(?:${eachSayingOf('dontForget')})$`, 'iu')

/** "I get up at 6", "i'm off to bed", "ill text him", "estoy en casa", "just got in from nights" */
export const tellsOfMe = (text: string): boolean => ofMe.test(text)
const ofMe = new RegExp(`^(?:${eachSayingOf('tellsOfMe')})`, 'iu')
