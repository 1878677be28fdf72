import { isTelling, tokensIn } from '#browser/task/borne-out'
import { lineOf, linesOf, type PageLine } from '#browser/task/page-lines'
import type { BrowserTask, Run, Snapshot } from '#browser/task/task-record'
import { withoutFigures } from '#browser/task/what-was-seen'
import { placeOf } from '#browser/task/what-was-sent'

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

/**
 * What is left to prove an answer by, and whether a sentence has a word, a figure or a count that only the pretence has. Where the
 * refused press has changed a word of its page, that page is read as it was before.
 */
export function realOf(page: Snapshot, run: Run, asked: string) {
  const isMadeUp = madeUpIn(run)
  const { lines } = linesOf(page, page.text)
  const { pageBeforeNo: former } = run
  const isSame = former !== undefined && placeOf(former.url) === placeOf(page.url)
  const were = isSame ? linesOf(former, former.text).lines : []
  const there = new Set(were.map(({ form }) => form))
  const now = run.seen?.page ?? page
  const changed = new Set(isSame ? changedWords(were, linesOf(now, now.text).lines) : [])
  const here = [...were, ...lines.filter(({ form }) => !there.has(form) && !isMadeUp(form))]
  const past = [...(run.past ?? [])]
  const before = past.filter((form) => !isMadeUp(form))
  const known = partsIn([...here.map(({ form }) => form), ...before, lineOf(asked).form])
  const pretended = partsIn([...(run.pretended ?? []), ...[...lines.map(({ form }) => form), ...past].filter(isMadeUp)])
  const isPretence = (sentence: string) =>
    [...partsIn([lineOf(sentence).form])].some((part) => pretended.has(part) && !known.has(part)) ||
    eachWordIn(lineOf(sentence).form).some((word) => changed.has(word))
  return { text: here.map(({ text }) => text).join('\n'), before, isPretence }
}

const eachWordIn = (form: string): string[] => form.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []

/**
 * Words that a page has in the place of others: "unlocked", where the door was "locked". They may be true of what stands beside it,
 * and so be known.
 */
function changedWords(before: readonly PageLine[], after: readonly PageLine[]): string[] {
  const near = new Map<string, string[]>()
  const placesOf = (lines: readonly PageLine[], at: number) => {
    const [former, next] = [lines[at - 1], lines[at + 1]]
    return [...(former ? [`after ${former.form}`] : []), ...(next ? [`before ${next.form}`] : [])]
  }
  for (const [at, { form }] of before.entries())
    for (const place of placesOf(before, at)) near.set(place, [...(near.get(place) ?? []), form])
  const [counted, counts] = [countsOf(before), countsOf(after)]
  return after.flatMap(({ form }, at) => {
    const were = placesOf(after, at).flatMap((place) => near.get(place) ?? [])
    const isMore = counts.get(form)! > (counted.get(form) ?? 0)
    if (!isMore || were.length === 0 || were.includes(form)) return []
    const known = new Set(were.flatMap(eachWordIn))
    return eachWordIn(form).filter((word) => !known.has(word))
  })
}

function countsOf(lines: readonly PageLine[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { form } of lines) counts.set(form, (counts.get(form) ?? 0) + 1)
  return counts
}

/** "places", "11" and "11 places". */
function partsIn(forms: readonly string[]): Set<string> {
  const parts = forms.flatMap((form) => [
    ...[...tokensIn(form)].filter(isTelling),
    ...Array.from(form.matchAll(/(\d+)\W{0,2}(\p{L}[\p{L}\p{M}]*)/gu), ([, figure, word]) => `${figure} ${word}`),
  ])
  return new Set(parts)
}
