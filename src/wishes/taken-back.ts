import { folded, is, type Mark, said } from '#wishes/said'

/** Which change it was, these don't say: "Undo the last change", "Go back to the version before". */
const idle: readonly Mark[] = [
  'undo',
  'last',
  'initial',
  'little',
  'please',
  'not',
  'again',
  'backward',
  'make',
  'put',
  'move',
  'repair',
  'mend',
  'app',
  'project',
  'stored',
]

/** “I mean the button” and “I didn't mean that” have nothing in common. */
const namedIn = (text: string) =>
  said(text)
    .pieces.filter((piece) => !is(piece, ...idle))
    .flatMap(({ text }) => folded(text).match(/\p{Script=Han}|[\p{L}\p{N}]{4}/gu) ?? [])

/**
 * Which of these changes is to be taken back, with all that came after it: the one that was asked for in these words
 * ("before the phone number"). By default it is the last, and for "Go back to the first version" the first.
 */
export function changeToUndo(message: string, requests: readonly string[]): number {
  const named = namedIn(message)
  const hits = requests.map((request) => {
    const there = new Set(namedIn(request))
    return named.filter((stem) => there.has(stem)).length
  })
  const most = Math.max(...hits)
  return said(message).marks.has('initial') ? hits.indexOf(most) : hits.lastIndexOf(most)
}
