import { lineOf, wordsIn } from '#browser/task/page-lines'
import type { Run, TaskGoal } from '#browser/task/record'
import { bindingOf } from '#rules/pages/binding-labels'
import { listed } from '#rules/phrases'

/** Words of a wish that any page may hold, whatever it is about. */
const empty = new Set(
  listed(`the, and, for, with, but, not, you, your, that, this, make, take, use, want, would, like, rather, instead, please, also, better, just, have,
  der, die, das, den, dem, des, und, fur, mit, ein, eine, einen, einem, einer, nicht, bitte, lieber, besser, doch, auch, noch, nimm, mach, mache, ich, mir, mich, hatte, gern, gerne, statt, stattdessen, sondern,
  los, las, una, uno, por, para, con, que, mejor, favor, pero, quiero, tambien, les, une, pour, avec, plutot, prends`),
)

const months =
  'jan|january|januar|enero|janvier|feb|february|februar|febrero|fevrier|mar|march|marz|marzo|mars|apr|april|abril|avril|may|mai|mayo|jun|june|juni|junio|juin|jul|july|juli|julio|juillet|aug|august|agosto|aout|sep|sept|september|septiembre|septembre|oct|october|okt|oktober|octubre|octobre|nov|november|noviembre|novembre|dec|december|dez|dezember|diciembre|decembre'
const date = new RegExp(
  `(?<![a-z\\d-])(?:\\d{1,2}[./]\\s?\\d{1,2}(?:[./]|(?!\\d))|\\d{4}-\\d{2}-\\d{2}(?![\\d-])|\\d{1,2}(?:st|nd|rd|th|\\.)? (?:de )?(?:${months})(?![a-z])|(?:${months})\\.? \\d{1,2}(?!\\d))|\\d[月日号]`,
)

const time = /(?<![\d.:-])\d{1,2}(?::\d{2}(?!\d)| ?uhr(?![a-z])|点|時)/

/** "7 pm" and "19:00" are one time. */
function inDayHours(form: string): string {
  return form.replace(
    /(?<!\d)(1[0-2]|[1-9])(?:[:.](\d{2}))? ?([ap])\.?m(?![a-z])/g,
    (_, hour, minutes = '00', half) => {
      return `${(Number(hour) % 12) + (half === 'p' ? 12 : 0)}:${minutes}`
    },
  )
}

/** Nought says nothing: it stands in each full hour. */
const numbersIn = (form: string) => new Set((form.match(/\d+/g) ?? []).map(Number).filter(Boolean))
const namesIn = (words: Iterable<string>) => [...words].filter((word) => !/^\d/.test(word) && !empty.has(word))

/** "Lamps" and "lamp", "blaue" and "blau". */
const isKin = (one: string, other: string) =>
  one === other || (Math.min(one.length, other.length) >= 4 && (one.startsWith(other) || other.startsWith(one)))

/**
 * Whether words of a page speak of what the user has wanted on the way. Such a wish has no check of its own, and a thank-you
 * with the number of a request would do for any. A number says nothing by itself: it has to be a date, or stand with a word
 * of the wish, or of what was chosen for it since.
 */
export function speaksOf({ desc, after = 0 }: TaskGoal, said: string, page: string, { performed }: Run): boolean {
  const [wish, form] = [desc, said].map((text) => inDayHours(lineOf(text).form)) as [string, string]
  const wanted = [...numbersIn(wish)]
  if (wanted.length > 0) {
    const [shown, others] = [numbersIn(form), numbersIn(inDayHours(page))]
    if (!wanted.some((number) => shown.has(number)) || !wanted.every((number) => others.has(number))) return false
    if (date.test(form) || time.test(form)) return true
  }
  const chosen = performed
    .slice(after)
    .filter(({ kind, text }) => kind === 'type' || (kind === 'click' && !bindingOf(text)))
    .flatMap(({ text, into = '' }) => [...wordsIn(lineOf(`${text} ${into}`).form)])
  const known = namesIn([...wordsIn(wish), ...chosen])
  return namesIn(wordsIn(form)).some((word) => known.some((one) => isKin(one, word)))
}
