import { sumIn } from '#rules/money'
import { saysDate } from '#rules/pages/calendar-days'
import { has } from '#rules/pages/deed-facts'
import { isIn, onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, type Sending } from '#rules/pages/read-request'
import { isToken, isWord, plain, says, wordsIn } from '#rules/pages/site-words'

/** How many, in which currency and for which day: a page may send that and show something else, or nothing of it. */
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
    name: /(?:)/,
    value: /^20\d\d-\d\d-\d\d$/,
    isSaid: (value, lines) => saysDate(lines.join('\n'), value),
  },
]

/** Of what goes along, “quantity: 12”, what stands in the question whoever has read the rest: a small model may find nothing there. */
export const factsUnsaid = (sent: readonly string[], lines: readonly string[]): string[] =>
  sent
    .filter((line) => {
      const [, name = '', value = ''] = /^([^:]*): (.*)$/.exec(line) ?? []
      const fact = facts.find((one) => one.name.test(plain(name)) && one.value.test(value))
      return fact !== undefined && !fact.isSaid(value, lines)
    })
    .slice(0, mostFacts)
const mostFacts = 4

/** Who sends the same thing twice sells two of it, and needs no number for that. */
export function repeatedUnsaid({ url, values }: Sending, lines: readonly string[]): string[] {
  // A form says once more what stands in its own address, such as “step: payment”.
  const inAddress = new URL(url).searchParams.size
  const isSaidThere = (at: number, size: number) => at - size < inAddress && at + size > inAddress
  const isAgain = (at: number, size: number) =>
    at + size <= values.length &&
    !isSaidThere(at, size) &&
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

/** Words go along that nobody was told: “repeats: weekly”. Keys and numbers of things aren't for people to read. */
export const saysMore = ({ url, values }: Sending, told: string): boolean =>
  beginsContract(url, told) ||
  values.some(
    ([name, value]) =>
      isWord.test(value) &&
      !onOrOff.test(value) &&
      !isToken(value) &&
      !isMadeUp(name, value) &&
      !isIn(plain(told), plain(value)),
  )

/** “/subscriptions/monthly” may be told the very same as “/orders”. */
const beginsContract = (url: string, told: string): boolean =>
  wordsIn(new URL(url).pathname).some((word) => has([word], says.contracts) && !isIn(plain(told), word))

const numbersIn = (line: string): number[] => plain(line).match(/\d+/g)?.map(Number) ?? []
/** "12 tins": how many, and of what, by its first letters. */
const countsIn = (line: string): { count: number; of: string }[] =>
  Array.from(plain(line).matchAll(/(?<![\d.,])(\d{1,4}) ?(?:x |× )?(\p{L}{3}|\p{Lo})/gu), ([, count, of]) => ({
    ...{ count: Number(count), of: of! },
  }))
/** Whose money is meant by a sign that several have, where nothing else is said. */
const ownersOf: Readonly<Record<string, string>> = { $: 'USD', '£': 'GBP', '¥': 'JPY', kr: 'none' }
/** "€" of EUR, and "$" of all dollars. */
const signOf = (currency: string): string =>
  new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay: 'narrowSymbol' })
    .formatToParts(1)
    .find(({ type }) => type === 'currency')?.value ?? currency
