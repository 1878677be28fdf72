import { isJustNow, latestLogged } from '#memory/log/latest-logged'
import { endsAsQuestion } from '#memory/log/log-words'
import { timesIn } from '#rules/asks/reminder-asks'
import { amountsIn } from '#rules/records/amounts'
import { saying, sayingOf } from '#wishes/patterns'

/** "That was 23.60", "hat 14,90 gekostet": a price, and nobody's question. */
export const tellsCost = (message: string): boolean =>
  !endsAsQuestion.test(message) && (pricesIn(message).length > 0 || message.split(/[,;.!]\s/).some(isPriced))

/** "Canteen 6.40", "and 3.20 for a coffee": hardly more than a price. */
function isPriced(part: string): boolean {
  const [price, ...others] = part.match(/(?<![\d.,:])\d+[.,]\d\d(?![\d.,:])/g) ?? []
  if (price === undefined || others.length > 0 || part.trim().split(/\s+/).length > mostBesidePrice) return false
  // "At 6.40" is an hour.
  return !timesIn(part).some(({ start }) => start < part.indexOf(price))
}
const mostBesidePrice = 6

/** "23.60", as a model has written it for "that was 23.60", looks like a price, unless a figure of that kind was logged last. */
export function asPrice(written: string): string {
  const latest = latestLogged()
  return /^\d+[.,]\d\d$/.test(written.trim()) && (!latest || latest.kind === 'budget') ? `spent ${written}` : written
}

/** "Ordered, they cost 64", and neither the push-ups nor the pages of "30 push-ups, the mat cost 20" and "30 pages of a book that cost 12" */
export function pricesIn(message: string): number[] {
  return message.split(/[,;!?]\s|\.\s/).flatMap((part) => {
    const at = part.search(costs)
    const amounts = at < 0 ? [] : amountsIn(part, true)
    return (amounts.find(({ start }) => start > at) ?? amounts.at(-1))?.value ?? []
  })
}
const costs = saying('costs')

/** "Bought a lamp for 45" and "bought meat, 120", and not "bought flowers for 2 friends" or "bought 3 lemons" */
export const tellsPrice = (message: string): boolean => boughtFor.test(message) || boughtAt.test(message)
const price = String.raw`\d+(?:[.,]\d+)?`
const [bought, and] = [sayingOf('bought'), sayingOf('and')]
const atEnd = String.raw`${price}(?=\s*(?:[,;!.]\s|[!.]?$))`
/** Who says "120 de carne" has paid that much: of pieces, the thing follows at once. */
const boughtAt = new RegExp(
  String.raw`(?<!\p{L})(?:(?:${bought})(?:(?:,? (?!(?:${and}) )\p{L}+){0,3},? ${price} (?:d[ei] |d['’])\p{L}|(?: (?!(?:${and}) )\p{L}+){1,3},? ${atEnd})|(?:${sayingOf('boughtLast')}),? ${atEnd})`,
  'iu',
)
const boughtFor = new RegExp(
  String.raw`(?<!\p{L})(?:(?:${bought}|${sayingOf('got')})(?!\p{L})[^.;!?\n]{1,60}?\s(?:${sayingOf('forPrice')}) ${price}(?!\s?(?!(?:${and})(?!\p{L}))\p{L}|[\d:])|(?:${sayingOf('forPriceBefore')}) ${price} (?:${sayingOf('boughtLast')})(?!\p{L}))`,
  'iu',
)

/** "And 4 on coffee", right after lunch was paid. "And 4 coffees" counts cups. */
export function goesOnFromMoney(message: string): boolean {
  const latest = latestLogged()
  return latest?.kind === 'budget' && isJustNow(latest) && paidFor.test(message)
}
const paidFor = new RegExp(`(?<![\\d.,:])\\d+(?:[.,]\\d+)?\\s(?:${sayingOf('spentOn')})\\s\\p{L}`, 'iu')
