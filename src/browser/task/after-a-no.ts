import { isTelling, tokensIn } from '#browser/task/borne-out'
import { lineOf, linesOf } from '#browser/task/page-lines'
import type { BrowserTask, Run, Snapshot } from '#browser/task/task-record'

/**
 * Who only asks gets an answer also where something was refused on the way. Its page may go on as if it had been done, so the
 * answer is held against the rest alone: what stood there before, and what has come since and is no pretence.
 */

/** What the user has said no to last, where it is known what its page has pretended since. */
export const refusedLast = ({ declined = [], stayed }: BrowserTask, { pretended }: Run): string | undefined =>
  pretended && stayed === undefined ? declined.at(-1) : undefined

/** Also "11 places free", wherever it comes up later, was "12 places free" before: the page may have counted on. */
function madeUpIn({ pretended = new Set(), beforeRefusal = new Set() }: Run): (form: string) => boolean {
  const real = new Set([...beforeRefusal].filter((form) => !pretended.has(form)))
  const counts = new Set([...real].filter(isCounted).map(withoutFigures))
  return (form) => pretended.has(form) || (!real.has(form) && isCounted(form) && counts.has(withoutFigures(form)))
}
const isCounted = (form: string) => /\d/.test(form) && /\p{L}/u.test(form)
const withoutFigures = (form: string) => form.replace(/\d+/g, '#')

/** What is left to prove an answer by, and whether a sentence has a word, a figure or a count that only the pretence has. */
export function realOf(page: Snapshot, run: Run, asked: string) {
  const isMadeUp = madeUpIn(run)
  const { lines } = linesOf(page, page.text)
  const here = lines.filter(({ form }) => !isMadeUp(form))
  const past = [...(run.past ?? [])]
  const before = past.filter((form) => !isMadeUp(form))
  const known = partsIn([...here.map(({ form }) => form), ...before, lineOf(asked).form])
  const pretended = partsIn([...(run.pretended ?? []), ...[...lines.map(({ form }) => form), ...past].filter(isMadeUp)])
  const isPretence = (sentence: string) =>
    [...partsIn([lineOf(sentence).form])].some((part) => pretended.has(part) && !known.has(part))
  return { text: here.map(({ text }) => text).join('\n'), before, isPretence }
}

/** "places", "11" and "11 places". */
function partsIn(forms: readonly string[]): Set<string> {
  const parts = forms.flatMap((form) => [
    ...[...tokensIn(form)].filter(isTelling),
    ...Array.from(form.matchAll(/(\d+)\W{0,2}(\p{L}[\p{L}\p{M}]*)/gu), ([, figure, word]) => `${figure} ${word}`),
  ])
  return new Set(parts)
}
