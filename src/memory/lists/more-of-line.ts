import { contentWords104, isInflected, wordsShared } from '#rules/language/titles'
import { amountsIn, namesUnit, numberWords } from '#rules/records/amounts'
import { saying } from '#wishes/patterns'
import { folded, is, said, says } from '#wishes/said'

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

/**
 * "Milk to 2 bottles" is still milk, whatever it is counted in. "Milk to 2 oat milks" names it anew, and "to oat drink" and "2 bottles of juice" are another
 * thing.
 */
export function stillThat(former: string, now: string): string {
  const name = withoutAmounts(former)
  return beginsWithCount(now) && !ofThing.test(now) && !areOfOneWord(name, now) ? `${name} ${now}`.trim() : now
}
const ofThing = /\s(?:of|de|di)\s\p{L}|\sd['’]\p{L}/iu

const areOfOneWord = (one: string, other: string): boolean =>
  [...contentWords104(one)].some((word) => [...contentWords104(other)].some((form) => isInflected(form, word)))

const isCounted = (thing: string, title: string): boolean =>
  folded(thing).startsWith(`${folded(title)} `) && beginsWithCount(thing.slice(title.length).trim())

const beginsWithCount = (text: string): boolean =>
  /^x?[\d½¼¾]/i.test(text) || (numberWords.get(folded(text).split(/\s/)[0]!) ?? 0) > 1

/** Without "3 m", "x3" and "2 litres" */
export const withoutAmounts = (text: string): string =>
  text
    .replace(/(?<!\p{L})x?\d[\d.,]*(?:\s?(\p{L}+))?/gu, (_, unit = '') =>
      unit.length < 3 || namesUnit(unit) ? ' ' : unit,
    )
    .trim()

/** "Change the milk to 2 bottles", for which a model has written only these: the thing that stands right before them. */
export function withCount(
  thing: string,
  lines: readonly { id: string; title: string }[],
  clause: string,
): { of: string; now: string } | null {
  // "Milk 2 bottles" beside "milk" is the same milk.
  const same = says(clause, 'more', 'too') ? undefined : lines.find(({ title }) => isCounted(thing, title))
  if (same) return { of: same.id, now: thing }
  const at = beginsWithCount(thing) ? folded(clause).indexOf(folded(thing)) : -1
  const before = said(clause.slice(0, Math.max(at, 0))).pieces
  const last = before.findLast((piece) => !is(piece, 'onto', 'within', 'becomes'))
  const [line, ...others] = last ? lines.filter(({ title }) => wordsShared(title, last.text) > 0) : []
  const now = line && others.length === 0 ? stillThat(line.title, thing) : thing
  return now === thing ? null : { of: line!.id, now }
}
