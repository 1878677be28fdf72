import { words as wordsOf } from '#memory/facts/compare-facts'
import { is, type Piece, said } from '#wishes/said'

/** "19th" and "19" are one day. */
const words = (text: string): string[] =>
  wordsOf(text).map((word) => word.replace(/^(\d+)(?:st|nd|rd|th|er|º|ª)$/u, '$1'))

const isAside = (piece: Piece) => is(piece, 'mend', 'changed', 'no', 'not', 'little', 'been', 'please', 'end')

/**
 * "Sorry, level 4", of "Parked on level 3": a model has written the whole sentence anew, with little else in it, and that was said. "No,
 * and buy milk" puts nothing right.
 */
export function putsRight(message: string, now: string, before: string): boolean {
  const { pieces } = said(message)
  const isOld = (behind: readonly Piece[]) =>
    behind.some((piece) => !isAside(piece) && words(piece.text).every((word) => words(before).includes(word)))
  // "No eggs for Leo" and "Change the filter in the hall" are to be kept with these words, beside "No nuts for Leo".
  const aside = pieces.filter((piece) => !words(piece.text).every((word) => words(now).includes(word)))
  // "On the 15th, not the 14th"
  const isDenied = aside.some((piece, at) => is(piece, 'not') && isOld(aside.slice(at + 1)))
  const isWrong = isDenied || aside.some((piece) => is(piece, 'mend', 'no'))
  // "Mia wears 32 now" leaves what Leo wears, and "they changed it, 2295 now" is of the same door.
  const isNew = aside.some((piece) => is(piece, 'changed'))
  // "Sorry, Mia is allergic to eggs too" tells of both.
  if (pieces.some((piece) => is(piece, 'too'))) return false
  if (isMistyped(before, now)) return true
  if (!isWrong && !isNew) return false
  const heard = pieces.flatMap((piece) => (isAside(piece) ? [] : words(piece.text)))
  const [there, next] = [words(before), words(now)]
  const fresh = next.filter((word) => !there.includes(word))
  return (
    // "Sorry, the bike is on level 4" may be said of another thing.
    (fresh.length === 1 || (fresh.length === 2 && heard.length === 2)) &&
    fresh.length * 2 <= next.length &&
    (isWrong || fresh.every((word) => /\d/.test(word))) &&
    fresh.every((word) => heard.includes(word)) &&
    heard.every((word) => next.includes(word) || there.includes(word))
  )
}

/** "Nee, laatste cijfer is een 9", of a number that is the same but for that: nobody has two such numbers, in whatever language. */
function isMistyped(before: string, now: string): boolean {
  const [there, next] = [words(before), words(now)]
  const [old = '', ...others] = there.filter((word, at) => word !== next[at])
  const fresh = next[there.indexOf(old)] ?? ''
  const isLong = /^\d{4,}$/.test(old) && /^\d+$/.test(fresh) && old.length === fresh.length
  const isOneWord = others.length === 0 && there.length === next.length
  const isTurned = Array.from(old).sort().join() === Array.from(fresh).sort().join()
  const wrong = Array.from(old).filter((digit, at) => digit !== fresh[at]).length
  return isLong && isOneWord && (wrong === 1 || (wrong === 2 && isTurned))
}

/** "And in the cellar too", right after "The lamp in the hall is broken": the same of another place. */
export function saysTheSameOf(message: string, now: string, before: string): boolean {
  const { pieces } = said(message)
  const [there, next] = [words(before), words(now)]
  const isShort =
    pieces.length <= mostPieces && is(pieces[0], 'and', 'goes', 'too') && pieces.some((piece) => is(piece, 'too'))
  return isShort && next.filter((word) => there.includes(word)).length * 2 > next.length
}
const mostPieces = 7
