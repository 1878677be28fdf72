import { distance } from 'fastest-levenshtein'
import { isInflected } from '#rules/language/titles'
import { folded, is, type Piece, said } from '#wishes/said'

/**
 * "Leroux, pardon", of "The piano teacher is M. Leroy": a name that is nearly one of those there was misheard or mistyped, and no small model need
 * know what it is to the sentence before. Null where more is said, or the word isn't like just one. Beside coffee, toffee may be another thing, so
 * there it takes a “sorry”, and a bare “good” is no food: only what begins like it can be a name put right.
 */
export function withWordMended(line: string, text: string, isOfThings: boolean): string | null {
  const { pieces } = said(text)
  const isAside = (piece: Piece) => is(piece, 'mend', 'no', 'not', 'little', 'please', 'end')
  // "Fabris, con la s"
  const isLetter = (piece: Piece) => piece.text.length === 1
  const there = Array.from(line.matchAll(/[\p{L}\p{N}]{4,}/gu))
  const isThere = (word: string) => there.some(([one]) => folded(one) === folded(word))
  const left = pieces.filter((piece) => !isAside(piece) && !isLetter(piece) && !isThere(piece.text))
  const isWrong = pieces.some((piece) => is(piece, 'mend', 'no'))
  const [{ text: word, marks } = { text: '', marks: new Set() }, ...others] = left
  const isSure = isWrong || (!isOfThings && marks.size === 0)
  // "Sorry, 5 June", of "the 4th of June", has more in it than that month.
  const isOneWord = word !== '' && !/\s/.test(word)
  if (!isOneWord || others.length > 0 || !isSure || isThere(word)) return null
  const isLike = (one: string) => {
    const slips = distance(folded(one), folded(word))
    // "Tomatoes" are the tomato, and Mr Hendriks is no Hendrik.
    const isAnother = isOfThings && isInflected(folded(one), folded(word))
    const begins = isWrong || folded(one)[0] === folded(word)[0]
    return begins && slips <= (word.length < longName ? 1 : 2) && !isAnother
  }
  const [meant, ...more] = there.filter(([one]) => isLike(one))
  return meant && more.length === 0
    ? line.slice(0, meant.index) + word + line.slice(meant.index + meant[0].length)
    : null
}
const longName = 6
