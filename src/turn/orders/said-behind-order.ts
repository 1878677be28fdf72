import { oneMore } from '#memory/goals/goal-progress'
import { sharesWord } from '#turn/orders/asked-first'
import { saying } from '#wishes/patterns'
import { is, type Piece, said, says } from '#wishes/said'
import { negates, partsIn } from '#wishes/told'

/** “No eggs for Leo”, where “the cereals without gluten” are the ones that were meant */
export const refusesThing = (text: string): boolean =>
  said(text).pieces.some((piece) => is(piece, 'not') && negates(piece))

/** “No wait 7, I forgot the nap” puts a number right, where “no eggs for Leo” names another thing. */
export function beginsAnew(text: string): boolean {
  const [first, next, ...rest] = said(text).pieces
  return is(first, 'no') && is(next, 'mend', 'end', 'amount', 'time') && !rest.some((piece) => is(piece, 'not'))
}

const putsOff = ['mend', 'take', 'quit', 'drop', 'undo'] as const
const refusals = ['no', 'not', ...putsOff] as const

/** "Devolvi, apertava", of a coat that was bought */
export const gaveBack: RegExp = saying('gaveBack')

export const pointsToIt = (text: string): boolean =>
  said(text).pieces.some((piece, at, all) => {
    // "Not easy in this town"
    const isLeading = is(piece, 'article') || (is(piece, 'these') && all[at + 1] && !is(all[at + 1], 'little', 'end'))
    return is(piece, 'it') && !isLeading
  })

/**
 * "Nah", "better not", "I don't need any" and "no wine" refuse what was kept. "No rush", "kein Problem" and "no eggs for Leo" only hold such
 * a word.
 */
export const refuses = (text: string, line: string): boolean =>
  partsIn(said(text).pieces).some((part) =>
    part.some((piece, at) => {
      // "Nada mal", and "the other one"
      if (is(piece, ...putsOff)) return !is(part[at - 1], 'not') && !is(piece, 'other')
      if (!is(piece, 'no', 'not')) return false
      const isAlone = part.every((one) => is(one, 'no', 'not', 'little'))
      // "Nah, I have some", "the bread doch nicht", and neither "nicht so schlimm" nor "ist nicht so mein Ding"
      const isFirst = at === 0 && is(part[1], 'no', 'not', 'little')
      const isPlain = !is(piece, 'not') && (isFirst || at === part.length - 1)
      if (isAlone || isPlain || part.some((one) => is(one, 'urges') && is(one, 'little'))) return true
      const isThing = (one: Piece) => isUnknown(one) || is(one, 'amount', 'time')
      const { text: thing = '' } = part.slice(at + 1).find(isThing) ?? part.slice(0, at).findLast(isThing) ?? {}
      return thing !== '' && (sharesWord(line, thing) || line.toLowerCase().includes(thing.toLowerCase()))
    }),
  )

const isUnknown = ({ marks }: Piece): boolean => marks.size === 0
const isNamed = (piece: Piece): boolean => isUnknown(piece) && /^\p{Lu}\p{Ll}/u.test(piece.text)

/** "Peter schafft 12", "the shed is 2204": it may be another one that has this number. */
export const speaksOfMore = (text: string, line: string): boolean =>
  said(text).pieces.some((piece, at, all) => {
    const before = all[at - 1]
    const isLed = is(before, 'article', 'own') && !is(before, 'tells')
    const isThing = isNamed(piece) || (isUnknown(piece) && isLed)
    return isThing && !sharesWord(line, piece.text)
  })

/** "And 4 for coffee", "the same for the dog", "another one" */
export const isMore = (text: string): boolean =>
  !says(text, 'not', 'no') && (is(said(text).pieces[0], 'and') || says(text, 'too', 'same') || oneMore.test(text))

/** "No wine", "just the crisps", "got everything except the crisps" */
export const leavesOut = (text: string): boolean => says(text, ...refusals, 'except') || only.test(text)
const only = saying('only')
