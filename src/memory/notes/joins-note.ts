import { contentWords104 } from '#rules/language/titles'
import { sayingOnly } from '#wishes/patterns'
import { folded, is, isWordOf, said, says } from '#wishes/said'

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
  // "And an ice cream", for which a model has written down once more what was eaten before
  if (holdsAll(text, there)) return false
  if (isExchanged(there, text, message)) return false
  // "And bus 14 at 9" is another one, however much it is like the first.
  if (is(said(message).pieces[0], 'and') && !says(message, 'repair', 'move', 'mend', 'no', 'not')) return true
  if (isHeadedAnew(there, text) && !says(message, 'put', 'too')) return false
  // "It's in the shed now", of the key that was under a pot
  if (says(message, 'changed') && !says(message, 'too') && (tellsWhere(text, there) || tellsWhen(text, there)))
    return false
  const now = contentWords104(text)
  const words = [...contentWords104(there)]
  const kept = words.filter((word) => now.has(word)).length
  if (words.length === 0 || kept * 2 >= words.length) return false
  const isLong = there.length > Math.max(long, 2 * text.length)
  return isLong || says(message, 'put') || !says(message, 'repair', 'move', 'no', 'not')
}

/** "And it's Thursdays, not Wednesdays" names the word that goes, and the rest of the line is said once more. */
function isExchanged(there: string, text: string, message: string): boolean {
  const [before, now, heard] = [there, text, message].map(
    (one) => folded(one).match(/[\p{L}\p{N}]+/gu) ?? [],
  ) as string[][]
  const gone = before!.filter((word) => !now!.includes(word))
  const fresh = now!.filter((word) => !before!.includes(word))
  const isSaid = (word: string) => heard!.includes(word)
  return gone.length === 1 && fresh.length === 1 && before!.length > 2 && [...gone, ...fresh].every(isSaid)
}

/** Whether each word of what is there stands in a text, as in a note that a model has written once more with what is new in it. */
export function holdsAll(text: string, there: string): boolean {
  const wordsIn = (one: string): string[] => folded(one).match(/[\p{L}\p{N}]+/gu) ?? []
  const [all, own] = [wordsIn(text), wordsIn(there)]
  return own.length > 0 && own.every((word) => all.includes(word))
}

/** "First dance: Perfect, Ed Sheeran", of “First dance: At Last, Etta James”, while "Soup: nutmeg" tells a part of what goes into it. */
function isHeadedAnew(there: string, text: string): boolean {
  const [[before, old], [name, now]] = [there, text].map((one) => {
    const [start = ''] = head.exec(one.trim()) ?? []
    return [
      folded(start),
      one
        .trim()
        .slice(start.length)
        .split(/[,;\n]/).length,
    ] as const
  }) as [readonly [string, number], readonly [string, number]]
  return name !== '' && name === before && now * 2 >= old
}

/** Both tell where the same thing is. "The heating is making a noise" says nothing of the 21 degrees that it is set to. */
function tellsWhere(text: string, there: string): boolean {
  const [now, before] = [text, there].map((one) => {
    const verb = said(one).pieces.find((piece) => is(piece, 'tells'))
    const subject = one.slice(0, verb?.start)
    const isPlace = isOfPlace(/\p{L}+/u.exec(one.slice(verb?.end))?.[0] ?? '')
    return verb && isPlace && contentWords104(subject).size > 0 ? subject.trim().toLowerCase() : null
  })
  return now !== null && now === before
}

/** Both hold nothing but times, as the shifts of a week do. A name before them stays, or is said anew. */
const tellsWhen = (text: string, there: string): boolean =>
  [text, there].every((one) => {
    const { pieces } = said(one.replace(head, ''))
    return (
      pieces.some((piece) => is(piece, 'time')) && pieces.every((piece) => is(piece, 'time', 'amount', 'little', 'end'))
    )
  })
const head = /^[^:：\d]{2,40}[:：]\s+/

const isOfPlace = (word: string) => isWordOf(word, 'onto', 'within') || beforeThing.test(word)
const beforeThing = sayingOnly('beforeThing')
