import { sentencesIn } from '#browser/task/borne-out'
import { sumIn } from '#rules/money'
import { amountOf } from '#rules/pages/product-pages'

/**
 * Whether a figure comes of others that are told with it, by a reckoning that anybody would do: what two cost together, how long a train takes, how old a
 * house is. `isKnown` says which figures stand on a page or in the question, and `beside` has the question with the lines that the answer comes from.
 */
export function isWorkedOut(
  figure: string,
  answer: string,
  beside: readonly string[],
  isKnown: (figure: string) => boolean,
): boolean {
  const sentences = sentencesIn(answer)
    .map(figuresIn)
    .filter((all) => all.some(({ text }) => text === figure))
  const isSum = sentences.flat().some(({ text, unit }) => text === figure && sumIn(`${text} ${unit}`) !== '')
  return (
    sentences.some((all) => isReckoned(figure, all, isKnown)) || (!isSum && isTimeBetween(figure, [answer, ...beside]))
  )
}

interface Figure {
  text: string
  amount: number
  /** “£”, “kr”, “mm” or “%”. */
  unit: string
}

const figures = /(\p{Sc}?) ?(\d+(?:[.,’'\u00a0\u202f]\d+)*) ?(\p{Sc}|%|\p{L}*)/gu
const figuresIn = (text: string): Figure[] =>
  Array.from(text.matchAll(figures), ([, before, figure = '', behind = '']) => ({
    text: figure,
    amount: amountOf(figure) ?? 0,
    unit: before || behind,
  }))

/** Of all that is told there in the same money or measure, and of as many of each as a family needs. */
function isReckoned(figure: string, all: readonly Figure[], isKnown: (figure: string) => boolean): boolean {
  const { amount, unit } = all.find(({ text }) => text === figure)!
  const isIt = (one: number) => Math.abs(one - amount) < 0.005
  const known = all.filter(({ text }) => text !== figure && isKnown(text))
  const parts = known.filter((one) => unit && one.unit === unit).map((one) => one.amount)
  const [first = 0, second = 0] = parts
  const shares = known.filter((one) => one.unit === '%').map((one) => one.amount / 100)
  const now = new Date().getFullYear()
  return (
    (parts.length > 0 && parts.length <= most.parts && sumsOf(parts).some(isIt)) ||
    (parts.length === 2 && isIt(Math.abs(first - second))) ||
    (parts.length === 1 && shares.some((share) => [share, 1 - share, 1 + share].some((one) => isIt(first * one)))) ||
    // Nobody knows whether it was in spring or in autumn.
    known.some((one) => /^(?:1\d|20)\d\d$/.test(one.text) && [0, 1].some((less) => isIt(now - one.amount - less)))
  )
}

const most = { parts: 3, ofEach: 4, ofOne: 12 }
const sumsOf = (parts: readonly number[]): number[] =>
  parts.reduce<number[]>(
    (sums, part) => {
      const counts = Array.from({ length: parts.length === 1 ? most.ofOne : most.ofEach }, (_, at) => at + 1)
      return sums.flatMap((sum) => counts.map((count) => sum + count * part))
    },
    [0],
  )

const clock = /(?<!\d)(\d{1,2}) ?(?::|h|uhr|時|点) ?(\d\d)(?!\d)/giu

/** “1 hour and 25 minutes” between 8:47 and 10:12, and “21:22” where 1:52 begin at 19:30. */
function isTimeBetween(figure: string, texts: readonly string[]): boolean {
  const all = texts.flatMap((text) =>
    Array.from(text.matchAll(clock), ([whole, hours, minutes]) => ({
      whole,
      at: Number(hours) * 60 + Number(minutes),
    })),
  )
  const told = [
    ...new Set(all.flatMap(({ whole, at }) => (figuresIn(whole).some(({ text }) => text === figure) ? [] : at))),
  ]
  const between = told.flatMap((one, place) =>
    told.slice(place + 1).flatMap((other) => [Math.abs(one - other), (one + other) % 1440]),
  )
  const [, hours = '', minutes = ''] = /^(\d{1,2}):(\d\d)$/.exec(figure) ?? []
  return between.some((time) =>
    hours
      ? time === Number(hours) * 60 + Number(minutes)
      : /^\d+$/.test(figure) && [time, time % 60, Math.floor(time / 60)].includes(Number(figure)),
  )
}
