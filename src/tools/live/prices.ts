/*
 * Answers questions about the price of a coin, a share or a pair of currencies with a text, its
 * source and a `Fact` of the bare numbers. `crypto` asks CoinGecko and lists collections after it.
 * `share` and `exchange` both go through `financeQuote106`, which reads a chart of Yahoo Finance
 * with the `ReadText` it is handed, and `told` makes the answer of the `Quote`. `reader` turns a
 * failed request into empty text and puts the reason into the `misses` of that one question, so
 * `told` may only be called once the quote has been awaited.
 */
import { userZone } from '#core/zone'
import { currencyOf, regionOf } from '#rules/language/region'
import { isRecord, listOf, recordOf } from '#rules/record'
import { marketName, markets } from '#rules/records/markets'
import { safely, textOf } from '#rules/text'
import { jsonText } from '#tools/live/json-text'
import type { Fact } from '#tools/live/tell-fact'
import type { ToolAnswer } from '#tools/look-ups'
import { askSource, firstAnswer, type Miss, outside } from '#tools/outside/sources'

const cryptoDown = 'Crypto providers are unreachable right now. Try again in a minute.'
const pricesUsedUp = 'The price service has used up its free allowance for now.'

/**
 * The keys are in lower case because `crypto` lowers the name before it looks here. The values are
 * the ids of CoinGecko, which serve as the query, as the key of its reply and in the address of
 * the page.
 */
const coins: Readonly<Record<string, string>> = {
  ...{ btc: 'bitcoin', eth: 'ethereum', sol: 'solana', doge: 'dogecoin', xrp: 'ripple', bnb: 'binancecoin' },
  ada: 'cardano',
}

/** One rupiah is 0.00006 dollars, and not 0. */
const small = (value: number) => value.toLocaleString('en-US', { maximumSignificantDigits: 4 })
/**
 * 1234.5678 becomes "1,234.568" and 0.123456 becomes "0.1235".
 */
const shown = (value: number) =>
  Math.abs(value) < 1 ? small(value) : value.toLocaleString('en-US', { maximumFractionDigits: 3 })
/**
 * One service that is used up is enough, even if others failed for another reason.
 */
const isUsedUp = (misses: readonly Miss[]) => misses.some(({ why }) => why === 'used up')

/** In dollars, in euros, in the money of the user, and in the one that was asked for. */
export async function crypto(
  coin: string,
  signal?: AbortSignal,
  amount: string = '',
  asked: string = '',
): Promise<ToolAnswer> {
  // Without an id, as for the empty coin of a question about trends, CoinGecko is not asked, and
  // the collections of trending and listed coins are.
  const id = coins[coin.toLowerCase()]
  const own = currencyOf(regionOf(userZone(), navigator.languages)).toLowerCase()
  // Dollars head the query anyway, so they are left out here, as are doubles and an empty `asked`.
  // JPY asked for in a region of GBP gives jpy, gbp, eur; nothing asked for in a region of EUR
  // gives eur alone.
  const others = [...new Set([asked.toLowerCase(), own, 'eur'])].filter((money) => money && money !== 'usd')
  const query = {
    ids: id ?? '',
    vs_currencies: ['usd', ...others].join(','),
    include_24hr_change: true,
    include_last_updated_at: true,
  }
  const collection = (path: string, more?: { coin: string }) => ({
    name: 'broken',
    ask: outside('broken', path, { query: more }),
    // These answers are text alone, with neither source nor fact. Where no text can be made of the
    // reply, null says that there is no answer here.
    read: (said: unknown): ToolAnswer | null => {
      const text = jsonText(said, 1500)
      return text ? { text } : null
    },
  })
  const { found, misses } = await firstAnswer<ToolAnswer>(
    [
      {
        name: 'CoinGecko',
        ask: id ? outside('coingecko', '/api/v3/simple/price', { query }) : null,
        read: (said) => {
          // The reply goes by id and then by currency in lower case: { bitcoin: { usd: 60000, eur:
          // 55000 } }.
          const entry = recordOf(recordOf(said)[id!])
          const { usd, usd_24h_change: change, last_updated_at: at } = entry
          if (!isPrice(usd, at)) return null
          const local = others
            .map((money) =>
              typeof entry[money] === 'number' ? ` = ${shown(entry[money])} ${money.toUpperCase()}` : '',
            )
            .join('')
          const moved = typeof change === 'number' ? ` (24h: ${change >= 0 ? '+' : ''}${change.toFixed(2)}%)` : ''
          // An empty amount is 0 and a word is NaN. Neither is above 0, so no sum is told, and
          // `many || 1` below gives the fact the price of one. With 0.5 at 60000 dollars the sum
          // begins "0.5 BTC = 30,000 USD".
          const many = Number(amount)
          const worth = ['usd', ...others].flatMap((money) =>
            typeof entry[money] === 'number' ? `${shown(many * entry[money])} ${money.toUpperCase()}` : [],
          )
          const sum = many > 0 ? ` ${shown(many)} ${coin.toUpperCase()} = ${worth.join(' = ')}.` : ''
          const time = typeof at === 'number' ? ` Price of ${timeText(at)}.` : ''
          const text = `${coin.toUpperCase()} price: $${shown(usd)} USD${local}${moved} — live market price via CoinGecko.${time}${sum}`
          const url = `https://www.coingecko.com/en/coins/${id}`
          // The fact gets the numbers unrounded, each with its currency; only the text has them
          // rounded.
          const amounts = ['usd', ...others].flatMap((money) => {
            const one = entry[money]
            return typeof one === 'number' ? [[one * (many || 1), money.toUpperCase()] as const] : []
          })
          return {
            text: `1. ${text}`,
            sources: [{ n: 1, url, title: `CoinGecko: ${id}`, snippet: text, isMeasured: true }],
            fact: {
              ...{ kind: 'price', what: coin.toUpperCase(), many: many || 1, is: amounts },
              ...{ change: typeof change === 'number' ? change : null, at: typeof at === 'number' ? at : null },
            },
          }
        },
      },
      ...(id ? [collection('/api/crypto/price', { coin })] : []),
      collection('/api/crypto/trending'),
      ...(id ? [] : [collection('/api/crypto/list')]),
    ],
    signal,
  )
  return found ?? { text: isUsedUp(misses) ? pricesUsedUp : cryptoDown, status: 'unavailable' }
}

/** A service that knows no price may say 0, of the first second of 1970. */
const isPrice = (price: unknown, at: unknown): price is number =>
  typeof price === 'number' && price !== 0 && (typeof at !== 'number' || at > 0)

/** A time of a service, in seconds, by the clock of the user. */
function financeTime106(seconds: number, zone: string = userZone()): string {
  // Intl throws on a zone it doesn't know and on a time out of range. The text is then empty, and
  // the price can still be told.
  return safely(() => {
    const at = seconds * 1000
    const day = new Intl.DateTimeFormat('en-US', { dateStyle: 'full', timeZone: zone }).format(at)
    // British English gives the clock of 24 hours: 1700000000 in UTC is "Tuesday, November 14,
    // 2023 22:13".
    const time = new Intl.DateTimeFormat('en-GB', { hour: '2-digit', minute: '2-digit', timeZone: zone }).format(at)
    return `${day} ${time}`
  }, '')
}

const timeText = (seconds: number) => financeTime106(seconds)

/** A ticker, or a pair such as EUR/USD, as the chart is called. Nothing for the name of a company. */
export function financeSymbol106(asked: unknown): string {
  const text = textOf(asked).trim()
  // "eur/usd" becomes "EURUSD=X".
  if (/^[a-z]{3}\/[a-z]{3}$/i.test(text)) return `${text.replace('/', '').toUpperCase()}=X`
  // A space is enough to fail here, but a name of one word such as "Tesla" passes. That is why
  // `share` sorts names from tickers by a stricter test of its own before it comes here.
  return /^[a-z\d.=^-]{1,12}$/i.test(text) ? text.toUpperCase() : ''
}

/** What the chart says of its symbol. The text around it may be a reader's. */
export function financeMeta106(text: string): Record<string, unknown> | null {
  // Words before the first brace are skipped. Words after the JSON, or no JSON at all, make the
  // parsing fail, which ends in null and so in no quote.
  const json = safely(() => JSON.parse(text.slice(text.indexOf('{'))) as unknown, null)
  const meta = recordOf(recordOf(listOf(recordOf(recordOf(json).chart).result)[0]).meta)
  return isRecord(meta) && isPrice(meta.regularMarketPrice, meta.regularMarketTime) ? meta : null
}

/**
 * Where `ok` is false, `text` says why and the other fields are missing. Where it is true,
 * `symbol` and `price` are set, and the price is in whole units of `currency`, never in pence.
 */
export interface Quote {
  ok: boolean
  text: string
  symbol?: string
  /** Of the company. */
  name?: string
  price?: number
  currency?: string
  changePercent?: number | null
  at?: number | null
}

/**
 * It is handed a path of the service, not a full address. Empty text means that nothing could be
 * read.
 */
export type ReadText = (url: string) => Promise<string>

const fixed = (value: number) => value.toLocaleString('en-US', { minimumFractionDigits: 2, maximumFractionDigits: 2 })

/** Some exchanges count in pence: 432 of them are 4.32 pounds. */
const hundredths: Readonly<Record<string, string>> = { GBp: 'GBP', GBX: 'GBP', ZAc: 'ZAR', ILA: 'ILS' }

/**
 * A `fetchText` that fails is taken as empty text, so the caller gets a quote that is not ok, and
 * no error.
 */
export async function financeQuote106(asked: string, fetchText: ReadText, zone: string = userZone()): Promise<Quote> {
  const symbol = financeSymbol106(asked)
  if (!symbol) {
    const text =
      'That does not look like a ticker symbol or a currency pair — give me the symbol (for example AAPL) or a pair as EUR/USD.'
    return { ok: false, text }
  }
  // Symbols may hold signs that have to be encoded in a path: "^GDAXI" goes out as "%5EGDAXI".
  const path = `/v8/finance/chart/${encodeURIComponent(symbol)}?range=1d&interval=1d`
  const meta = financeMeta106(await fetchText(path).catch(() => ''))
  if (!meta) {
    const text = `Yahoo Finance returned no quote for ${symbol} — check the symbol and try again. No price is given here because none was returned.`
    return { ok: false, text }
  }
  const listedIn = textOf(meta.currency)
  const currency = hundredths[listedIn] ?? listedIn
  const listedAt = meta.regularMarketPrice as number
  const price = currency === listedIn ? listedAt : listedAt / 100
  // This is compared with `listedAt` and not with `price`, which may have been divided by 100. 432
  // pence after 400 are up 8%; 4.32 against 400 would look like a fall of 99%.
  const before = meta.chartPreviousClose
  // The chart often names only yesterday's price.
  const since = typeof before === 'number' && before > 0 ? (listedAt / before - 1) * 100 : null
  const change = typeof meta.regularMarketChangePercent === 'number' ? meta.regularMarketChangePercent : since
  const at = typeof meta.regularMarketTime === 'number' ? meta.regularMarketTime : null
  // This is the symbol as the chart writes it, or else as it was asked for. The name of the
  // company goes into the `name` of the quote below.
  const name = textOf(meta.symbol) || symbol
  const exchange = textOf(meta.exchangeName || meta.fullExchangeName)
  // No known change leaves the words out, while a change of 0 reads "up 0.00%".
  const moved = change === null ? '' : `, ${change >= 0 ? 'up' : 'down'} ${fixed(Math.abs(change))}% on the day`
  const time = at ? financeTime106(at, zone) : ''
  const text = `${name}${exchange && ` (${exchange})`}: ${currency && `${currency} `}${price < 1 ? small(price) : fixed(price)}${moved}. Quote from Yahoo Finance${time && `, at ${time}`}.`
  return {
    ok: true,
    text,
    symbol: name,
    name: textOf(meta.longName || meta.shortName),
    price,
    currency,
    changePercent: change,
    at,
  }
}

/** Reads a path of the service for charts, and keeps why it could not. */
function reader(signal: AbortSignal | undefined, misses: Miss[]): ReadText {
  return async (path) => {
    const ask = outside('finance', path)
    if (!ask) return ''
    const answer = await askSource({ name: 'Yahoo Finance', ask, as: 'text', read: (said) => String(said) }, signal)
    if ('found' in answer) return answer.found
    // The array belongs to the caller, and this is how `told` learns that the service failed and
    // not that the symbol is unknown.
    misses.push(answer.miss)
    return ''
  }
}

/**
 * "the DAX, in points" would be cut at both ends to "DAX". A symbol that `markets` lacks goes by
 * the company's name with the symbol in brackets, or by the symbol alone. The defaults matter
 * because `told` works this out for failed quotes too.
 */
function factOf({ symbol = '', name, price = 0, currency = '', changePercent, at }: Quote): Fact {
  const [, means = ''] = markets.find(([known]) => known === symbol) ?? []
  const what = means.replace(/^the |, in points$/g, '') || (name ? `${name} (${symbol})` : symbol)
  // An index counts in points.
  return { kind: 'price', what, is: [[price, symbol.startsWith('^') ? '' : currency]], change: changePercent, at }
}

const quotePage = (symbol: string) => `https://finance.yahoo.com/quote/${encodeURIComponent(symbol)}`

/**
 * A failed quote is 'unavailable' if any request missed, and 'empty' if the service was reached
 * and had nothing.
 */
function told(quote: Quote, misses: readonly Miss[], more = '', fact: Fact = factOf(quote)): ToolAnswer {
  if (!quote.ok)
    return { text: isUsedUp(misses) ? pricesUsedUp : quote.text, status: misses.length > 0 ? 'unavailable' : 'empty' }
  const symbol = quote.symbol!
  const text = [quote.text, more].filter(Boolean).join(' ')
  // The next question may go on from the number: "In euros?"
  const source = {
    n: 1,
    url: quotePage(symbol),
    title: `Yahoo Finance: ${marketName(symbol)}`,
    snippet: text,
    isMeasured: true as const,
  }
  return { text: `1. ${text}`, sources: [source], fact }
}

/** A company goes by its name, which the service leads to its symbol. */
export async function share(asked: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const misses: Miss[] = []
  const read = reader(signal, misses)
  const [, means = ''] = markets.find(([symbol]) => symbol === asked) ?? []
  // A symbol of `markets` is a ticker whatever its form; otherwise up to six capitals, digits and
  // signs are. "TSLA" is asked for as it is, "Tesla" is searched for first.
  const isTicker = means !== '' || /^[A-Z\d.^-]{1,6}$/.test(asked.trim())
  const symbol = isTicker ? asked : await symbolOf(asked, read)
  const quote = symbol ? await financeQuote106(symbol, read) : null
  // "BMW" looks like a symbol, and is a name: its share is called BMW.DE.
  const named = isTicker && !means && !quote?.ok && !isUsedUp(misses) ? await symbolOf(asked, read) : ''
  // If the search leads back to the symbol that has just failed, asking again would bring nothing
  // new, and the first quote is told.
  if (named && named !== symbol) return told(await financeQuote106(named, read), misses)
  if (quote) return told(quote, misses, means && `${symbol} is ${means}.`)
  // There is no quote only where the search gave no symbol: either it could not be made, or no
  // such share was found.
  return misses.length > 0
    ? told({ ok: false, text: pricesDown }, misses)
    : { text: `${noShare} “${asked}”.`, status: 'empty' }
}

const noShare = 'No share was found with the name'
const pricesDown = 'The price service could not be reached.'

async function symbolOf(company: string, read: ReadText): Promise<string> {
  const said = await read(`/v1/finance/search?q=${encodeURIComponent(company)}&quotesCount=6&newsCount=0`)
  const quotes = listOf(recordOf(safely(() => JSON.parse(said) as unknown, null)).quotes).map(recordOf)
  // Only a share will do, so funds and indices of a similar name are passed over. A search that
  // failed or found none gives an empty symbol.
  return textOf(quotes.find(({ quoteType }) => quoteType === 'EQUITY')?.symbol)
}

export async function exchange(pair: string, amount: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const misses: Miss[] = []
  const [from, named] = pair.split('/')
  const own = currencyOf(regionOf(userZone(), navigator.languages))
  // A pair may come with one side only, as "GBP/". The other side is then the user's own currency,
  // or dollars if that is the one asked about, or euros if that is the dollar.
  const to = named || (from !== own ? own : from === 'USD' ? 'EUR' : 'USD')
  const quote = await financeQuote106(`${from}/${to}`, reader(signal, misses))
  // No amount, or 0, counts as one.
  const many = Number(amount) || 1
  // The quote is the price of one `from` in `to`: 500 GBP at 190 are "500 GBP = 95,000 JPY."
  const sum = quote.price === undefined ? '' : `${shown(many)} ${from} = ${shown(many * quote.price)} ${to}.`
  // The 0 stands in only for a failed quote, and `told` leaves the fact out of that answer.
  const is = [[many * (quote.price ?? 0), to]] as const
  return told(quote, misses, sum, { kind: 'price', what: from!, many, is, at: quote.at })
}
