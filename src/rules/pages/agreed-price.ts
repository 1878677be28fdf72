import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { isSum, isWhole } from '#rules/pages/costs'
import { amountOf } from '#rules/pages/product-pages'
import { isIn, rowsOf, sentenceEnd } from '#rules/pages/question-before-sending'
import { plain, wordsIn } from '#rules/pages/site-words'
import { listed } from '#rules/phrases'
import { money } from '#rules/records/markets'

/**
 * What an order costs, in the words of the question about it, or nothing. Of several sums certain is only one that is called so, one that those
 * before it come to, or that of the button itself. A single one counts where it stands beside what was ordered and says nothing else: staying away has
 * its price, too, and so has one of two seats.
 */
export function agreedPrice(question: string, label: string, order = ''): string {
  const parts = rowsOf(question).flatMap((row) =>
    row.split(' · ').flatMap((part) => part.split(sentenceEnd).map((sentence) => ({ row, part: sentence }))),
  )
  const sums = parts.flatMap(({ row, part }) =>
    sumsIn(part).map((sum) => ({ row, part, sum, worth: amountOf(sum) ?? 0 })),
  )
  const isReckoned = ({ sum, worth }: (typeof sums)[number], place: number) => {
    let rest = sumIn(sum) ? worth : 0
    for (let before = place - 1; before >= 0 && rest > 0.005; before -= 1) {
      rest -= sums[before]!.worth
      if (Math.abs(rest) < 0.005 && before < place - 1) return true
    }
    return false
  }
  // "Total hours 2.50" costs nothing.
  const priced = sums.filter(({ sum }) => sumIn(sum))
  const total = priced.findLast(({ part }) => isSum(part) && !isSaved.test(plain(part))) ?? sums.findLast(isReckoned)
  // Beside a larger one, a button may still name what the smaller thing costs.
  const own = amountOf(sumIn(label)) ?? 0
  const isOld = priced.some(({ worth }) => worth > own) && !priced.some(({ worth }) => worth === own)
  if (total || sumIn(label)) return total?.part ?? (isOld ? '' : label)
  // Whoever writes “Is it still there? I could come on Saturday.” buys nothing yet. What was typed has a row of its own.
  const isAsking = ({ row, part }: (typeof parts)[number]) => /^[^:·]+: [^·]+$/.test(row) && asks.test(part)
  const isAbout = bindingOf(label) === 'delete' || parts.some((one) => !sumIn(one.part) && isAsking(one))
  if (isAbout || parts.some(({ part }) => isSeveral.test(part))) return ''
  // "25 €" says less than "Sauna 25 €". Two things at 25 € come to 50 €, and a night at 25 € to more than its breakfast.
  const [longest = '', ...others] = priced.map(({ part }) => part).sort((one, other) => other.length - one.length)
  const isOne = others.every((other) => isIn(longest, other)) && !priced.some(({ part, sum }) => isRate(part, sum))
  const ordered = new Set(wordsIn(`${order} ${label}`))
  const isOrdered = (word: string) => ordered.has(word)
  const isOfOrder = ({ row, part, sum }: (typeof sums)[number]) => {
    const beside = wordsIn(part.replace(sum, ' '))
    return beside.length > 0 ? beside.every(isOrdered) : row === part || wordsIn(row).some(isOrdered)
  }
  // “10 € 25 € 50 €” are to choose from.
  const isChosen = new Set(sumsIn(longest)).size === 1
  return isOne && isChosen && isWhole(longest) && priced.some(isOfOrder) ? longest : ''
}

const asks = /[?？؟]$|\p{Script=Greek};$/u

/** "Total savings" are no total. */
const isSaved =
  /sav(?:ed|ings?)|spar(?:t|nis|en|ing)|ahorr|econom|risparmi|poup|rabat|discount|descuento|desconto|remise|sconto|oszczed|節省|優惠|优惠|割引/

/** "Seats: 2", "2 × Adult" or "Adults − 2 +" */
const isSeveral = /(?:^|: |[x×−] ?)(?:[2-9]|[1-9]\d)(?: ?(?:[x×].*|\+))?$/u

/** What one night or hour costs, or earns. */
const isRate = (part: string, sum: string) =>
  /^\s?(?:\/|(?:per|pro|par|por|al|an?|each) \p{L})/u.test(part.slice(part.indexOf(sum) + sum.length))

/** What a site names in the end that is more than was agreed to: a total, or any sum where that one isn't named at all. */
export function dearerIn(lines: readonly string[], price: string): string {
  const agreed = sumIn(price)
  const named = lines.flatMap((line) => sumsIn(line).map((sum) => ({ sum, isTotal: isSum(line) })))
  const isNamed = named.some(({ sum }) => signOf(sum) === signOf(agreed) && amountOf(sum) === amountOf(agreed))
  const isDearer = ({ sum, isTotal }: (typeof named)[number]) =>
    (isTotal || !isNamed) && signOf(sum) === signOf(agreed) && (amountOf(sum) ?? 0) > (amountOf(agreed) ?? 0)
  return agreed ? (named.find(isDearer)?.sum ?? '') : ''
}

/** “€”, “EUR” and “Euro” are one. */
function signOf(sum: string): string {
  const sign = sum.replace(/[^\p{L}\p{Sc}]/gu, '').toLowerCase()
  return money.find(([, names]) => listed(names).includes(sign))?.[0] ?? sign
}

/** Where one line has the currency, others may have mere amounts. */
function sumsIn(text: string): string[] {
  const sum = sumIn(text)
  if (!sum) return /(?<![\d.,:])\d[\d.,'’]*[.,]\d\d$/.exec(text)?.slice(0, 1) ?? []
  return [sum, ...sumsIn(text.slice(text.indexOf(sum) + sum.length))]
}
