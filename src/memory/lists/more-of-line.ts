import { amountsIn } from '#rules/records/amounts'
import { saying } from '#wishes/patterns'
import { folded, says } from '#wishes/said'

/** "Ravi put in another 5", of the line "Ravi 5": with these he has 10, whether a model has written the 5 or their sum. */
export function withMore(
  thing: string,
  lines: readonly { id: string; title: string }[],
  clause: string,
): { of: string; now: string } | null {
  // "One more milk" has no figure.
  const [more = { value: 1 }, ...others] = amountsIn(clause)
  const [told] = amountsIn(thing)
  if (!told || others.length > 0 || !(says(clause, 'more', 'again') || oneMore.test(clause))) return null
  const nameOf = (text: string) =>
    folded(text.replace(/\d[\d.,]*/, ' '))
      .match(/\p{L}+/gu)
      ?.join(' ')
  const there = lines.find(({ title }) => nameOf(title) === nameOf(thing) && amountsIn(title).length === 1)
  const sum = (there ? amountsIn(there.title)[0]!.value : 0) + more.value
  const isOfIt = there && [more.value, sum].includes(told.value)
  return isOfIt ? { of: there.id, now: there.title.replace(/\d[\d.,]*/, String(sum)) } : null
}
const oneMore = saying('oneMore')
