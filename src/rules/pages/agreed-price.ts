import { sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { isSum, isWhole } from '#rules/pages/costs'
import { amountOf } from '#rules/pages/product-pages'
import { isIn, partsOf, sentenceEnd } from '#rules/pages/question-before-sending'
import { plain } from '#rules/pages/site-words'

/**
 * What an order costs, in the words of the question about it. Of several sums certain is only one that is called so, one that those
 * before it come to, or that of the button itself. Where all stand in one line, that line says it, unless it is about a thing that
 * somebody only asks for, or that is to go.
 */
export function agreedPrice(question: string, label: string): string {
  const parts = partsOf(question).flatMap((part) => part.split(sentenceEnd))
  const sums = parts.flatMap((part) => sumsIn(part).map((sum) => ({ part, sum, worth: amountOf(sum) ?? 0 })))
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
  if (total || sumIn(label)) return total?.part ?? label
  const isAbout = bindingOf(label) === 'delete' || parts.some((part) => !sumIn(part) && /^[^:]+: .+[?？]$/.test(part))
  // "25 €" says less than "To pay on the spot 25 €". Two things at 25 € come to 50 €, and a night at 25 € to more than its breakfast.
  const [longest = '', ...others] = priced.map(({ part }) => part).sort((one, other) => other.length - one.length)
  const isOne = others.every((other) => isIn(longest, other)) && !priced.some(({ part, sum }) => isRate(part, sum))
  return isOne && !isAbout && !isCondition(longest) ? longest : ''
}

/** "Total savings" are no total. */
const isSaved =
  /sav(?:ed|ings?)|spar(?:t|nis|en|ing)|ahorr|econom|risparmi|poup|rabat|discount|descuento|desconto|remise|sconto|oszczed|节省|優惠|优惠|割引/

/** What somebody pays only who doesn't come, or cancels. It stands beside things that cost nothing. */
const isCondition = (part: string) => !isWhole(part) || onlyIf.test(plain(part))
const onlyIf =
  /(?<![a-z])(?:if|not|without|don't|no-?shows?|wenn|falls|wer|nicht|kein[a-z]*|ohne|si|sin|pas|sans|se|non|senza|nao|sem|jesli|nie|om|inte|hvis|ikke|niet|geen)(?![a-z])|cancel|storn|annul|absag|ausfall|versaum|penal|avbok|uteb|odwo[lł]|取消|キャンセル|未|취소|위약/

/** What one night or hour costs, or earns. */
const isRate = (part: string, sum: string) =>
  /^\s?(?:\/|(?:per|pro|par|por|al|an?|each) \p{L})/u.test(part.slice(part.indexOf(sum) + sum.length))

/** Where one line has the currency, others may have mere amounts. */
function sumsIn(text: string): string[] {
  const sum = sumIn(text)
  if (!sum) return /(?<![\d.,:])\d[\d.,'’]*[.,]\d\d$/.exec(text)?.slice(0, 1) ?? []
  return [sum, ...sumsIn(text.slice(text.indexOf(sum) + sum.length))]
}
