import { sayingOnly } from '#wishes/patterns'
import { is, type Piece, said } from '#wishes/said'
import { endsVerb, isRefusedBehind, isToldAsOrder, isWish, negates, partsIn } from '#wishes/told'

/**
 * Whether somebody wants a message kept private, however that is said: "Don't write this down", "Bitte nicht merken",
 * "Confidential: …". Nothing of it goes into any memory. "I don't eat fish, remember that" is to be kept.
 */
export function isPrivate(text: string): boolean {
  const { marks, pieces } = said(text)
  if (marks.has('hush') || said(withoutAsides(text, pieces)).marks.has('hush')) return true
  return partsIn(joined(pieces))
    .flatMap(sentences)
    .some((part) => isConfidence(part) || refusesToKeep(part))
}

/** "Note: confidential, …" is ordered all the same, and "Don't note this, but …" isn't, whatever a model makes of it. */
export const mayNote = (text: string): boolean => !isPrivate(text) || isToldAsOrder(text)

/** "Behalt das *bitte* für dich" */
const withoutAsides = (text: string, pieces: readonly Piece[]): string =>
  pieces
    .filter((piece) => !is(piece, 'begs') && !aside.test(piece.text))
    .map(({ start, end }) => text.slice(start, end))
    .join(' ')
const aside = sayingOnly('aside')

/** "I don't want that you keep it" is one part, with the comma that German puts there. */
const joined = (pieces: readonly Piece[]): Piece[] =>
  pieces.filter((piece, at) => piece.text !== ',' || !/^(?:dass|das|zu|que|che)$/i.test(pieces[at + 1]?.text ?? ''))

/** "This is embarrassing so don't keep it" */
function sentences(part: readonly Piece[]): Piece[][] {
  const at = part.findIndex(({ text }, place) => place > 0 && joins.test(text))
  return at < 0 ? [[...part]] : [part.slice(0, at), ...sentences(part.slice(at))]
}
const joins = sayingOnly('soOrBut')

/** "This is confidential", "Between us, …" and "Secret: …", but not "My private mail" */
function isConfidence(part: readonly Piece[]): boolean {
  if (!part.some((piece) => is(piece, 'secret'))) return false
  const [first] = part.filter((piece) => !is(piece, 'please', 'and'))
  return (
    (is(first, 'secret') && /\s/.test(first!.text)) ||
    (pointing.test(part[0]!.text) &&
      is(
        part.findLast((piece) => !is(piece, 'end', 'please')),
        'secret',
      )) ||
    part.every((piece) => is(piece, 'secret', 'little', 'please', 'begs', 'it', 'end', 'store', 'when', 'keep', 'know'))
  )
}

const pointing = sayingOnly('thisThing')

const speaker = sayingOnly('someone')
const listener = sayingOnly('you')

/** A verb of keeping with a "not" in its part. Who can't remember, or never writes anything down, speaks of himself. */
function refusesToKeep(part: readonly Piece[]): boolean {
  return part.some((verb, at) => {
    if (!is(verb, 'store', 'keep', 'know')) return false
    const [before, behind] = [part.slice(0, at), part.slice(at + 1)]
    // "Write" alone is said of much else.
    if (/^(?:write|schreib\p{L}*|jot)$/iu.test(verb.text) && !behind.some(({ text }) => endsVerb.test(text)))
      return false
    const no = before.findIndex(negates)
    if (no < 0) return !before.some(({ text }) => speaker.test(text)) && isRefusedBehind(behind)
    const isOfListener = before.some(({ text }) => listener.test(text))
    const isAsked = listener.test(part[no + 1]?.text ?? '')
    const subject = before
      .slice(0, no)
      .filter((piece) => !is(piece, 'little', 'please', 'begs', 'and', 'when', 'it', 'tells'))
    // "I don't want this remembered"
    const isUnwanted = before.slice(no + 1, no + 2).some(isWish)
    return (
      !isAsked &&
      (isOfListener || isUnwanted || (subject.length === 0 && !before.some(({ text }) => speaker.test(text))))
    )
  })
}
