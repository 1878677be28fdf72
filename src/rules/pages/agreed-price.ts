import { sumIn } from '#rules/money'
import { isSum } from '#rules/pages/costs'
import { amountOf } from '#rules/pages/product-pages'
import { partsOf } from '#rules/pages/question-before-sending'

/**
 * What an order costs as a whole, in the words of the question about it. A price that merely stands there may be that of one
 * night, of another thing, or of what a message is about: certain is only a sum that is called so, one that those before it come
 * to, or that of the button itself.
 */
export function agreedPrice(question: string, label: string): string {
  const sums = partsOf(question).flatMap((row) => sumsIn(row).map((sum) => ({ row, worth: amountOf(sum) ?? 0 })))
  const isReckoned = ({ worth }: { worth: number }, place: number) => {
    let rest = worth
    for (let before = place - 1; before >= 0 && rest > 0.005; before -= 1) {
      rest -= sums[before]!.worth
      if (Math.abs(rest) < 0.005 && before < place - 1) return true
    }
    return false
  }
  const total = sums.findLast(({ row }) => isSum(row)) ?? sums.findLast(isReckoned)
  return total?.row ?? (sumIn(label) && label)
}

function sumsIn(text: string): string[] {
  const sum = sumIn(text)
  return sum ? [sum, ...sumsIn(text.slice(text.indexOf(sum) + sum.length))] : []
}
