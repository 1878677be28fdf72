import { isAboutUser } from '#memory/facts/about-whom'
import { folded } from '#memory/facts/compare-facts'
import { isQuestion } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { saying, sayingOf } from '#wishes/patterns'
import { is, type Piece, said } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

const forgets = saying('forgets')

/** "Please forget where I live", "so forget that one", and neither "I always forget the milk" nor "don't forget the milk". */
export const ordersToForget = (message: string): boolean =>
  clausesOf(message).some((clause) => {
    const { pieces } = said(clause)
    const at = pieces.findIndex((piece) => is(piece, 'drop') || forgets.test(piece.text))
    if (at < 0 || pieces.some(isReminder)) return false
    return isToldAsOrder(clause) || !(isQuestion(clause) || pieces.slice(0, at).some((piece) => is(piece, 'own')))
  })

const isReminder = (piece: Piece) => is(piece, 'know') && forgets.test(piece.text)

/**
 * Whether the user's own words end something that is known of them, whatever a weak model makes of these: "I don't live there" and "no longer"
 * do. "Kein Stress" and "no peanuts for me either" only hold such a word. `quote` is the part that is meant.
 */
export function endsFact(known: string, message: string, quote = ''): boolean {
  if (ordersToForget(message)) return true
  if (forgets.test(message)) return false
  const { pieces } = said(message)
  if (!refuses(message) || noLonger.test(message) || pieces.some((piece) => is(piece, 'mend', 'changed'))) return true
  // "You needn't remember that"
  if (pieces.some((piece) => is(piece, 'know'))) return true
  const isMeant = (part: string) => folded(part).includes(folded(quote))
  // "I'd never live in Leeds" says nothing of a sister who does.
  return isAboutUser(known) && saysI.test(message.split(/[.!?,;:\n–—]+/).find(isMeant) ?? message) && !refuses(known)
}

const refuses = (text: string) => said(text).pieces.some((piece) => is(piece, 'not', 'no'))
const noLonger = saying('noLonger')
const saysI = new RegExp(`(?<![\\p{L}'])(?:${sayingOf('i', 'iDo')})(?!\\p{L})|我`, 'iu')
