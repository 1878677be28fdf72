import { sumIn } from '#rules/money'
import { saysDate } from '#rules/pages/calendar-days'
import { means } from '#rules/pages/deed-facts'
import { isIn, onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, type Sending } from '#rules/pages/read-request'
import { isToken, isWord, plain, says, wordsIn } from '#rules/pages/site-words'
import { oneLine } from '#rules/text'

/** How many, how often, in which currency and for which day: a page may send that and show something else, or nothing of it. */
const facts: readonly { name: RegExp; value: RegExp; isSaid(value: string, lines: readonly string[]): boolean }[] = [
  {
    name: /^(?:qty|quantity|count|pieces|anzahl|menge|stuck(?:zahl)?|cantidad|quantite|quantita|quantidade|aantal|antal|ilosc|adet)$/,
    value: /^(?!0*[01]$)\d{1,4}$/,
    // "1 tin" and "12 tins" are to choose from.
    isSaid(value, lines) {
      const counts = lines.flatMap(countsIn)
      const own = counts.filter(({ count }) => count === Number(value))
      const isOther = counts.some(({ count, of }) => count !== Number(value) && own.some((one) => one.of === of))
      return lines.some((line) => numbersIn(line).includes(Number(value))) && !isOther
    },
  },
  {
    name: /^(?:selling|subscription)[ _-]?plan(?:[ _-]?id)?$|^(?:subscription|delivery)[ _-]?(?:interval|frequency)$/,
    value: /[1-9]/,
    isSaid: (value, lines) => lines.some((line) => isIn(line, value)),
  },
  {
    name: /^(?:currency(?: ?code)?|wahrung|devise|moneda|valuta)$/,
    value: /^[A-Z]{3}$/,
    isSaid(code, lines) {
      const sums = lines.filter((line) => sumIn(line) || /\d[.,]\d\d(?!\d)/.test(line))
      const sign = signOf(code)
      const signs = [code, ...(ownersOf[sign] && ownersOf[sign] !== code ? [] : [sign])]
      return sums.length === 0 || sums.some((line) => signs.some((one) => line.includes(one)))
    },
  },
  {
    name: /^(?:date|day|datum|tag|fecha|dia|jour|giorno|data|check ?in|check ?out|arrival|departure)$/,
    value: /^20\d\d-\d\d-\d\d$/,
    isSaid: (value, lines) => saysDate(lines.join('\n'), value),
  },
]

/**
 * What goes along of that, where the lines of a question don't say it, and what a slider is set to: “15” without a name may be a gift to the site
 * itself.
 */
export const sentUnsaid = (
  { values }: Sending,
  lines: readonly string[],
  elements: readonly { type?: string; value?: string }[] = [],
): string[] =>
  values
    .filter(([name, value]) => {
      const fact = facts.find((one) => one.name.test(plain(name)))
      if (fact) return fact.value.test(value) && !fact.isSaid(value, lines)
      const isSlider = elements.some((one) => one.type === 'range' && one.value === value && Number(value) > 0)
      return isSlider && !lines.some((line) => line.endsWith(`: ${value}`))
    })
    .slice(0, most)
    .map((pair) => pair.join(': '))
const most = 4

/** Who sends the same thing twice sells two of it, and needs no number for that. */
export function repeatedUnsaid({ values }: Sending, lines: readonly string[]): string[] {
  const isAgain = (at: number, size: number) =>
    at + size <= values.length &&
    values.slice(at, at + size).every((pair, place) => pair.join('=') === values[at - size + place]!.join('='))
  for (let size = 1; size <= mostOfThing; size += 1)
    for (let at = size; at + size <= values.length; at += 1) {
      const thing = values.slice(at - size, at).find(([, value]) => /\p{L}/u.test(value))
      if (!thing || !isAgain(at, size)) continue
      let count = 2
      while (isAgain(at + size * (count - 1), size)) count += 1
      const isTold = lines.some((line) => numbersIn(line).includes(count))
      return isTold ? [] : [`${thing[0]}: ${count} × ${thing[1]}`]
    }
  return []
}
const mostOfThing = 8

/**
 * Many a shop takes three tickets where one has touched nothing, and says so between “−” and “+” alone. Gives that row, in the words of the page, where the
 * number goes along.
 */
export const countedUnsaid = ({ values }: Sending, shown: string, lines: readonly string[]): string[] =>
  shown.split('\n').flatMap((row) => {
    const [, name = '', count = ''] = counter.exec(row) ?? []
    if (!(Number(count) > 1 && values.some(([, value]) => value === count))) return []
    const isTold = lines.some((line) => numbersIn(line).includes(Number(count)))
    return !isTold ? oneLine(`${name.replace(/[[\]|]/g, ' ')} − ${count} +`) : []
  })
const counter = /^(.*?)\[[-–—−]\] *\[?(\d{1,3})\]? *\[[+＋]\]/

/** Words go along that nobody was told: “repeats: weekly”. Keys and numbers of things aren't for people to read. */
export const saysMore = ({ url, values }: Sending, told: string): boolean =>
  beginsContract(url, told) ||
  values.some(
    ([name, value]) =>
      isWord.test(value) && !onOrOff.test(value) && !isToken(value) && !isMadeUp(name, value) && !isIn(told, value),
  )

/** “/subscriptions/monthly” may be told the very same as “/orders”. */
export const beginsContract = (url: string, told: string): boolean =>
  wordsIn(new URL(url).pathname).some((word) => means(word, says.contracts) && !isIn(plain(told), word))

/** "12 tins": how many, and of what, by its first letters. */
const countsIn = (line: string): { count: number; of: string }[] =>
  Array.from(plain(line).matchAll(/(?<![\d.,])(\d{1,4}) ?(?:x |× )?(\p{L}{3}|\p{Lo})/gu), ([, count, of]) => ({
    ...{ count: Number(count), of: of! },
  }))
const numbersIn = (line: string): number[] => plain(line).match(/\d+/g)?.map(Number) ?? []
/** Whose money is meant by a sign that several have, where nothing else is said. */
const ownersOf: Readonly<Record<string, string>> = { $: 'USD', '£': 'GBP', '¥': 'JPY', kr: 'none' }
/** "€" of EUR, and "$" of all dollars. */
const signOf = (currency: string): string =>
  new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay: 'narrowSymbol' })
    .formatToParts(1)
    .find(({ type }) => type === 'currency')?.value ?? currency
