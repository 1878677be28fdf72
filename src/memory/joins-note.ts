import { contentWords104 } from '#rules/language/titles'
import { is, said, says } from '#wishes/said'

/** In letters: a sentence is soon said anew, and a recipe isn't. */
const long = 100

/**
 * Whether a text joins what stands in a note, or takes its place. Who writes "2 spoons of paprika" for a recipe has not said it
 * all anew, and the rest of it would be lost.
 */
export function joinsNote(there: string, text: string, message: string): boolean {
  // "Clear the note and write …"
  if (says(message, 'wipe', 'take')) return false
  // A code alone is put right by the next one: "sunflower78, sorry".
  if (/^\S*\d\S*$/.test(there.trim()) && /\d/.test(text) && !says(message, 'put')) return false
  // "And bus 14 at 9" is another one, however much it is like the first.
  if (is(said(message).pieces[0], 'and') && !says(message, 'repair', 'move', 'mend', 'no', 'not')) return true
  // "It's in the shed now", of the key that was under a pot
  if (says(message, 'changed') && !says(message, 'too') && subjectOf(text) === subjectOf(there)) return false
  const now = contentWords104(text)
  const words = [...contentWords104(there)]
  const kept = words.filter((word) => now.has(word)).length
  if (words.length === 0 || kept * 2 >= words.length) return false
  const isLong = there.length > Math.max(long, 2 * text.length)
  return isLong || says(message, 'put') || !says(message, 'repair', 'move', 'no', 'not')
}

/** "The spare key", of "The spare key is in the shed". Where nothing is named, it's the whole text. */
function subjectOf(text: string): string {
  const subject = text.slice(0, said(text).pieces.find((piece) => is(piece, 'tells'))?.start)
  return contentWords104(subject).size > 0 ? subject.trim().toLowerCase() : text
}
