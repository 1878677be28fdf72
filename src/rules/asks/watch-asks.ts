import { addressesSaid } from '#rules/asks/address-said'
import { timeIn } from '#rules/asks/reminder-asks'
import { sumIn } from '#rules/money'
import { amountOf } from '#rules/pages/product-pages'
import { anyOf } from '#rules/phrases'
import { oneLine } from '#rules/text'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import type { RuleArguments } from '#rules/time/schedule'
import { type WatchWish, watchUrlFromText106 } from '#rules/time/watched-pages'

/** A page that is to be looked at again and again, as the words of an order tell it. */
export interface WatchAsk {
  /** Empty where the message names none: then it's the page that was spoken of, or has to be asked for. */
  url: string
  /** It speaks of "this page", or of nothing by name. */
  isHere: boolean
  wish: WatchWish
  /** Whatever is less than now. */
  isForLess: boolean
  /** How often, when that was said. */
  args: RuleArguments | null
}

const prices = anyOf(
  `price, prices, costs, cost, cheaper, preis, preise, kostet, billiger, günstiger, precio, cuesta, más barato, prix, coûte, moins cher,
  prezzo, prezzi, costa, meno caro, più economico, preço, preços, custa, mais barato`,
  'i',
)
/** "Tell me when it gets cheaper" names no limit, and a higher price is no news. */
const isLess =
  /(?<!\p{L})(?:cheaper|billiger|günstiger|más barat[oa]|moins ch[eè]re?|meno car[oa]|più economic[oa]|mais barat[oa]|(?:price|preis|precio|prix|prezzo|preço)(?: \S{1,60}){0,5} (?:drops?|falls?|goes down|sinkt|fällt|baja|baisse|scende|cai|baixa))(?!\p{L})|便宜|降价/iu
const stocks = anyOf(
  `in stock, back in stock, available, sold out, availability, verfügbar, lieferbar, auf lager, ausverkauft, disponible, agotado, en stock, épuisé`,
  'i',
)
const below =
  /(?:below|under|less than|lower than|cheaper than|billiger als|günstiger als|más barato que|moins cher que|drops? to|falls? to|unter|weniger als|auf|por debajo de|menos de|baj[ae] a|sous|en dessous de|moins de|低于|降到|跌破)\s*((?:\p{Sc}|\p{L}{1,4}\.?)?\s?\d.{0,20})/iu
const above =
  /(?:above|over|more than|higher than|über|mehr als|por encima de|más de|au-dessus de|plus de|高于|超过|涨到)\s*((?:\p{Sc}|\p{L}{1,4}\.?)?\s?\d.{0,20})/iu
const thisPage = anyOf(
  `this page, this site, the page, that page, this website, diese seite, die seite, diese website, esta página, la página, cette page,
  la page, 这个页面, 这个网页, 页面`,
  'i',
)
const pronouns = anyOf('it, this, that, es, das, davon, esto, eso, ça, cela', 'i')

/** "Fr. 1'200.–", "1 299 €" or a plain number, but not "the 3rd". */
function limitIn(text: string): number | null {
  const sum = sumIn(text)
  return amountOf(sum && text.startsWith(sum) ? sum : (/^\d[\d.,]*/.exec(text)?.[0] ?? ''))
}

/** Which page an order to watch means, and what is to be told of it. */
export function watchIn(message: string, now: number, zone: string): WatchAsk {
  const words = oneLine(addressesSaid(message).reduce((text, address) => text.replace(address, ' '), message))
  const [limit, other] = [below, above].map((pattern) => limitIn(pattern.exec(words)?.[1] ?? ''))
  const isStock = !prices.test(words) && (stocks.test(words) || /有货|缺货/.test(words))
  const isPrice = !isStock && (prices.test(words) || /价格|价钱/.test(words) || (limit ?? other ?? null) !== null)
  const time = timeIn(words)
  const args = time && ruleArgumentsOf(time, now, zone)
  return {
    url: watchUrlFromText106(message),
    isHere: thisPage.test(words) || pronouns.test(words),
    wish: {
      kind: isPrice ? 'price' : isStock ? 'stock' : 'text',
      ...(limit !== null && limit !== undefined && { below: limit }),
      ...(limit === null && other !== null && other !== undefined && { above: other }),
    },
    isForLess: isPrice && (limit ?? other ?? null) === null && isLess.test(words),
    args: args && !args.at ? args : null,
  }
}
