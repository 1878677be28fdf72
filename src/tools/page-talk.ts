import { tongueOf } from '#rules/language/languages'
import { cut } from '#rules/text'
import { wantsWords } from '#wishes/answers'
import { folded, is, type Piece, said } from '#wishes/said'
import { isToldAsOrder, verbs } from '#wishes/told'

/** What a message has to do with a page that was just read. */
export interface Bearing {
  /** It has a word of the page. Otherwise it may be about something else as well: the model sees which. */
  isNamed: boolean
  /** It names something that the web may know better. */
  isNews: boolean
}

/**
 * Few people type a question mark, and "how long does it last" has no word of the page: so a message is about it unless it
 * orders something else, or plainly speaks of something else, as "who invented the umbrella". Then it is null.
 */
export function bearingOf(question: string, known: string): Bearing | null {
  const { pieces } = said(question)
  const [first] = pieces
  const telling = pieces.filter(isTelling)
  const text = folded(known)
  if (telling.some((piece) => text.includes(stemOf(piece)))) return { isNamed: true, isNews: false }
  // The words of another language than the page's tell nothing.
  const isOther = tongueOf(question) !== tongueOf(cut(known, 2000))
  const open = { isNamed: false, isNews: !isOther && !is(first, 'goes') && telling.some((piece) => is(piece, 'fresh')) }
  if (telling.length === 0 || pieces.some(isPointing)) return open
  const isOfNew = pieces.some((piece) => is(piece, 'some') || / an?$/i.test(piece.text))
  const isOrder = is(first, ...verbs) && isToldAsOrder(question)
  const isOfSelf = is(first, 'own') && !is(first, 'asks', 'toMe')
  if ((isOrder && (isOfNew || !wantsWords(question))) || isOfSelf) return null
  const isOwn = !isOfNew && pieces.some((piece) => is(piece, 'own'))
  // "Wheelchair access"
  const isBare = pieces.length <= 3 && !isOrder && !open.isNews && !pieces.some((piece) => is(piece, 'asks'))
  return telling.length === 1 || isOther || isOwn || isBare ? open : null
}

/** "Is that far", but neither "a function that sorts" nor, in German, "der Mond". */
function isPointing(piece: Piece, at: number, pieces: readonly Piece[]): boolean {
  const [before, next] = [pieces[at - 1], pieces[at + 1]]
  const leadsOn = next !== undefined && isTelling(next)
  const isWithin = leadsOn && (is(piece, 'article') || (before !== undefined && isTelling(before)))
  return is(piece, 'it', 'there', 'goes', 'page') && !isWithin
}

/** The name of a thing. Who asks for the phone number or the opening hours means those of the page. */
const isTelling = (piece: Piece) =>
  (piece.marks.size === 0 || is(piece, 'fresh', 'wear', 'joke', 'curio', 'bye')) &&
  !is(piece, 'contact', 'venue') &&
  (piece.text.length > 2 || /\p{Script=Han}/u.test(piece.text))

/** "Flights" stands in the page as "flight". */
const stemOf = ({ text }: Piece) => folded(text).slice(0, Math.max(4, text.length - 2))
