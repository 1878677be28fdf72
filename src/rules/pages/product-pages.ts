import { inLatinNumbers, sumIn } from '#rules/money'
import type { ProductOffer } from '#rules/pages/shop-offer'
import { extractUrls } from '#rules/pages/urls'
import { anyOf, escapePattern } from '#rules/phrases'
import { numberOf } from '#rules/records/amounts'

/** What a shop's page says of a product, and what people want to know of it. */
export interface ProductPage {
  text: string
  title?: string
  offer?: ProductOffer | null
}

const stock =
  /(?<!\p{L})(?:in stock|out of stock|unavailable|available|only \d+ left|low stock|back in stock|pre-?order|sold out|nicht verfügbar|nicht lieferbar|nicht auf lager|ausverkauft|vergriffen|auf lager|lieferbar|verfügbar|nur noch \d+|vorbestellen|agotado|sin existencias|en stock|disponible|épuisé|rupture de stock)(?!\p{L})|有货|有貨|缺货|缺貨|售罄|在庫あり|在庫なし/iu

const number = String.raw`\d(?:[\d.,'’]*\d)?(?:\s\d{3}(?!\d))*(?:,\d+)?`
const worths: Readonly<Record<string, number>> = {
  千: 1e3,
  천: 1e3,
  万: 1e4,
  萬: 1e4,
  만: 1e4,
  億: 1e8,
  亿: 1e8,
  억: 1e8,
}
const signs = `[${Object.keys(worths).join('')}]`
const written = new RegExp(`(?:${number}\\s?${signs}\\s?)+(?:${number})?|${number}`)
const part = new RegExp(`(${number})\\s?(${signs}?)`, 'g')
/** A Kuwaiti dinar has a thousand parts. */
const inThousandths = /د\.[كبتا](?!\p{L})|ر\.ع|KWD|BHD|OMR|JOD|TND/u

/** The worth of "1.299,00 €", "$1,299.00", "1 299 €", "3만 5천원" and "9.750 د.ك". */
export function amountOf(text: string): number | null {
  const found = written.exec(inLatinNumbers(text))?.[0]
  if (!found) return null
  const worthOf = (digits: string) => numberOf(digits.replace(/\s/g, '')) / (isThousandths(digits) ? 1000 : 1)
  const isThousandths = (digits: string) => inThousandths.test(text) && /^[1-9]\d*[.,]\d{3}$/.test(digits)
  return Array.from(found.matchAll(part), ([, digits = '', sign = '']) => worthOf(digits) * (worths[sign] ?? 1)).reduce(
    (sum, one) => sum + one,
  )
}

/** Another amount as this price is written: 45 beside "£49.99" is "£45". Whatever else a shop has put there stays behind. */
export function pricedLike(price: string, amount: number): string {
  const point = /,\d\d?(?!\d)/.test(price) ? ',' : '.'
  const digits = Number.isInteger(amount) ? String(amount) : amount.toFixed(2).replace('.', point)
  return sumIn(inLatinNumbers(price).replace(written, digits)) || digits
}

/** A banner may name another sum first, so what the shop says for machines counts, then what stands below the heading. */
export function priceOn({ text, title = '', offer }: ProductPage): string {
  return offer ? `${offer.price.toFixed(2)} ${offer.priceCurrency}`.trim() : pagePrice106(text, title)
}

export function pagePrice106(text: string, title: string = ''): string {
  const name = title.split(/\s[|–—-]\s/)[0]!.trim()
  const heading = name ? new RegExp(`^#*\\s*${escapePattern(name)}\\s*$`, 'm').exec(text)?.index : 0
  return sumIn(text.slice(heading ?? 0)) || sumIn(text)
}

export function stockOn(text: string): string {
  return stock.exec(text)?.[0] ?? ''
}

/** The offer as a model is told of it. */
export function offerLine106({ name, price, priceCurrency, availability }: ProductOffer): string {
  const amount = price.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })
  const about = [name && ` for ${name}`, ': ', priceCurrency && `${priceCurrency} `, amount]
  return `Product offer${about.filter(Boolean).join('')}${availability && ` — ${availability}`}.`
}

/** A page may be one long number: without a limit, each of its digits would be tried as a start up to the end. */
const numbers = /\d{1,3}(?:\s\d{3})+(?:,\d\d)?(?!\d)|\d[\d.,'’]{0,15}\d|\d/g

/** The price in the page's own text, where the offer names one that stands nowhere there: shops forget to renew it. */
export function offerVsPage106({ price }: ProductOffer, text: string, title?: string): string {
  const shown = pagePrice106(text, title)
  const isThere = Array.from(text.matchAll(numbers), ([number]) => amountOf(number)).includes(price)
  return shown && !isThere && amountOf(shown) !== price ? shown : ''
}

/** The page has no word of the product that was asked for. */
export function wrongProduct106({ text, offer }: ProductPage, product: string): boolean {
  const words = product.toLowerCase().match(/[\p{L}\p{N}]{4,}/gu) ?? []
  const meant = words.filter((word) => !little.has(word))
  const page = `${text} ${offer?.name ?? ''}`.toLowerCase()
  return meant.length > 0 && text.trim().length >= 200 && !meant.some((word) => page.includes(word))
}

const little = new Set(
  `with from this that your more free product products item items shop store page produkt produkte artikel producto produto produit
  prodotto tienda loja boutique negozio`.split(/\s+/),
)

/** What a question and the address that it names both call the product: "the Aster 300", at /aster-300. */
export function productNamed(text: string, address: string): string {
  const path = URL.canParse(address) ? new URL(address).pathname.toLowerCase().split(/[^\p{L}\d]+/u) : []
  const said = extractUrls(text).reduce((rest, url) => rest.replace(url, ' '), text)
  const words = said.match(/[\p{L}\p{N}]{4,}/gu) ?? []
  return words.filter((word) => path.includes(word.toLowerCase())).join(' ')
}

/** What is asked of the product on a page. */
export interface ProductAsk {
  price: boolean
  stock: boolean
}

const asksPrice = anyOf(
  `price, cost, costs, how much is, how much are, expensive, cheaper, preis, kostet, kosten, wie teuer, teuer, precio, cuesta, cuánto es,
  cuánto vale, prix, coûte, combien coûte, prezzo, costa, quanto costa, preço, custa`,
  'i',
)
const asksStock = anyOf(
  `in stock, available, availability, sold out, still buy, still get it, verfügbar, lieferbar, auf lager, ausverkauft, zu haben, disponible,
  agotado, en stock, épuisé, disponibile, disponível`,
  'i',
)
const asksPriceElsewhere = /多少钱|多少錢|价格|價格|いくら|値段/
const asksStockElsewhere = /有货|有貨|缺货|缺貨|在庫/
/** What an article says about prices is something else. */
const ofArticle = anyOf(
  `article, say, says, about, summary, summarise, summarize, why, artikel, steht, sagt, zusammen, warum, artículo, dice, resume, por qué,
  article, dit, résume, pourquoi`,
  'i',
)
const mostWords = 12

/** Null where a message with an address asks for no price and no stock, as far as its words tell. */
export function productAsk(text: string): ProductAsk | null {
  const said = extractUrls(text).reduce((rest, url) => rest.replace(url, ' '), text)
  if (said.trim().split(/\s+/).length > mostWords || ofArticle.test(said) || /文章|总结/.test(said)) return null
  const asks = {
    price: asksPrice.test(said) || asksPriceElsewhere.test(said),
    stock: asksStock.test(said) || asksStockElsewhere.test(said),
  }
  return asks.price || asks.stock ? asks : null
}

/** The page leaves open what was asked. */
export function leavesOpen(page: ProductPage, asks: ProductAsk): boolean {
  const hasStock = Boolean(page.offer?.availability || stockOn(page.text))
  return (asks.price && !priceOn(page)) || (asks.stock && !hasStock)
}
