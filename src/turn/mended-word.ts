import { distance } from 'fastest-levenshtein'
import { isInflected } from '#rules/language/titles'
import { folded, is, type Piece, said } from '#wishes/said'

/**
 * "Leroux, pardon", of "The piano teacher is M. Leroy": a name that is nearly one of those there was misheard or mistyped, and no small model need
 * know what it is to the sentence before. Null where more is said, or the word isn't like just one. Beside coffee, toffee may be another thing, so
 * there it takes a “sorry”.
 */
export function withWordMended(line: string, text: string, isOfThings: boolean): string | null {
  const { pieces } = said(text)
  const isAside = (piece: Piece) => is(piece, 'mend', 'no', 'not', 'little', 'please', 'end')
  // "Fabris, con la s"
  const isLetter = (piece: Piece) => piece.text.length === 1
  const there = Array.from(line.matchAll(/[\p{L}\p{N}]{4,}/gu))
  const isThere = (word: string) => there.some(([one]) => folded(one) === folded(word))
  const [word, ...others] = pieces.flatMap((piece) =>
    isAside(piece) || isLetter(piece) || isThere(piece.text) ? [] : piece.text,
  )
  const isWrong = pieces.some((piece) => is(piece, 'mend', 'no'))
  if (!word || others.length > 0 || (isOfThings && !isWrong) || isThere(word)) return null
  const isLike = (one: string) => {
    const slips = distance(folded(one), folded(word))
    // "Tomatoes" are the tomato, and Mr Hendriks is no Hendrik.
    return slips <= (word.length < longName ? 1 : 2) && !(isOfThings && isInflected(folded(one), folded(word)))
  }
  const [meant, ...more] = there.filter(([one]) => isLike(one))
  return meant && more.length === 0
    ? line.slice(0, meant.index) + word + line.slice(meant.index + meant[0].length)
    : null
}
const longName = 6
