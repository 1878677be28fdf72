import type { LiveAsk } from '#rules/asks/live-asks'
import { escapePattern, listed } from '#rules/phrases'
import { numberOf, writtenNumber } from '#rules/records/amounts'
import { markets, money } from '#rules/records/markets'
import { once } from '#rules/worked-out-once'
import { type Mark, said } from '#wishes/said'

/** Reads what a question names: currencies, coins, indices, shares and projects on GitHub. */

const around: readonly Mark[] = [
  'little',
  'asks',
  'price',
  'please',
  'when',
  'end',
  'show',
  'words',
  'and',
  'time',
  'amount',
]

/** Whether the rest of a question says nothing but that it asks for a price, or for what `more` names. */
function isAround(rest: string, ...more: readonly Mark[]): boolean {
  const known = [...around, ...more]
  return said(rest).pieces.every(({ marks, text }) => known.some((mark) => marks.has(mark)) || /^[\d\W_]+$/.test(text))
}

/** "Bitcoin today", and not "What is bitcoin?" */
const isShort = (text: string) => {
  const { pieces, marks } = said(text)
  return pieces.length <= 5 && !marks.has('asks') && !marks.has('own')
}
const asksPrice = (text: string) => said(text).marks.has('price')

const coins: readonly (readonly [RegExp, string])[] = [
  [/(?<!\w)(?:bitcoins?|btc)(?!\w)|比特币|ビットコイン|биткоин/i, 'btc'],
  [/(?<!\w)(?:ethereum|ether|eth)(?!\w)|以太坊/i, 'eth'],
  [/(?<!\w)(?:[Ss]olana|SOL)(?!\w)/, 'sol'],
  [/(?<!\w)(?:dogecoin|doge)(?!\w)/i, 'doge'],
  [/(?<!\w)xrp(?!\w)/i, 'xrp'],
  [/(?<!\w)bnb(?!\w)/i, 'bnb'],
  [/(?<!\w)(?:[Cc]ardano|ADA)(?!\w)/, 'ada'],
]

const trending =
  /(?<!\p{L})(?:trending|im trend|angesagt(?:e[nrs]?)?|(?:en|de) tendencia|tendances?|di tendenza|em alta)(?!\p{L})|热门/iu
const anyCoins =
  /(?<!\p{L})(?:(?:crypto|krypto|cripto)[\p{L}-]*(?: coins?)?|coins?|cryptomonnaies?)(?!\p{L})|加密货币|虚拟货币/iu

/** "What's trending in crypto?", and no post that is to be written about it. */
const asksForTrend = (text: string) =>
  trending.test(text) && anyCoins.test(text) && isAround(text.replace(trending, ' ').replace(anyCoins, ' '))

/** Longer names come first, so that "Canadian dollars" are no dollars of the United States. */
const byLength = (names: string) => listed(names).sort((one, other) => other.length - one.length)
const currencies = once(() =>
  money
    .flatMap(([code, names]) => listed(names).map((name) => ({ code, name, pattern: once(() => patternOf(name)) })))
    .sort((one, other) => other.name.length - one.name.length),
)
const patternOf = (name: string) => {
  const isWord = /^[\p{Script=Latin}\s-]+$/u.test(name)
  return new RegExp(isWord ? `(?<!\\p{L})${name}(?!\\p{L})` : escapePattern(name), 'giu')
}
/** To get all of their patterns ready would hold up the first message, so only the names whose letters are there have theirs. */
const perhapsIn = (text: string) => {
  const plain = text.toUpperCase().toLowerCase()
  return currencies().filter(({ name }) => plain.includes(name))
}
/** "BTC in EUR": its price is told in both anyway. */
const isTold = ({ code }: { code: string }) => code === 'EUR' || code === 'USD'
const marketNames = once(() =>
  markets.map(([symbol, , names]) => ({
    symbol,
    pattern: new RegExp(`(?<![\\w&])(?:${byLength(names).map(escapePattern).join('|')})(?![\\w&])`, 'gi'),
  })),
)

/** "Bitcoin in 2020": the services know today's price alone. In "2020 dollars" it is an amount. */
const ofYear =
  /(?<!\p{L})(?:in|im jahre?|en|em|nel|of|from|von|del?)\s(?:19|20)\d\d(?![\d.,]|\s*[\p{L}$€£¥])|(?:19|20)\d\d年/iu

/** What a question about prices and rates is about, where it is about nothing else. */
export function pricesIn(text: string): LiveAsk[] {
  if (said(text).marks.has('beyond') || ofYear.test(text)) return []
  if (asksForTrend(text)) return [{ type: 'crypto', coin: '' }]
  const exchange = exchangeIn(text)
  if (exchange) return [exchange]
  const coin = coins.find(([name]) => name.test(text))
  const moneys = coin ? perhapsIn(text).filter(({ pattern }) => text.search(pattern()) >= 0) : []
  const rest = coin
    ? moneys.reduce((left, { pattern }) => left.replace(pattern(), ' '), text.replace(coin[0], ' '))
    : text
  if (!asksPrice(text) && !isShort(rest)) return []
  if (coin) {
    const many = amountBefore(text, text.search(coin[0]))
    const { code: money } = moneys.find((one) => !isTold(one)) ?? {}
    const ask: LiveAsk = {
      type: 'crypto',
      coin: coin[1],
      ...(money && { q: money }),
      ...(many !== null && { input: String(many) }),
    }
    return isAround(rest) ? [ask] : []
  }
  const found = marketNames().filter(({ pattern }) => text.search(pattern) >= 0)
  const others = found.reduce((left, { pattern }) => left.replace(pattern, ' '), text)
  return found.length > 0 && isAround(others)
    ? found.slice(0, 3).map(({ symbol }) => ({ type: 'share', q: symbol }))
    : []
}

/** Only what is beyond doubt: of "1/2", "12 500" and "1.250" coins, the price of one is told. */
function amountBefore(text: string, end: number): number | null {
  const [number, ...others] = text.matchAll(writtenNumber)
  if (!number || others.length > 0 || !/^\s*$/.test(text.slice(number.index + number[0].length, end))) return null
  return number.index < end && !/^[1-9]\d*[.,]\d{3}$/.test(number[0]) ? numberOf(number[0]) : null
}

/** "500 quid in yen" may be asked among other things. */
export const namesCurrencies = (text: string): boolean => currenciesIn(text) > 1
/** "500 quid in yen" and "is bitcoin up" may be asked among other things. Of diesel and haircuts, no exchange knows the price. */
export const namesTraded = (text: string): boolean =>
  namesCurrencies(text) ||
  coins.some(([name]) => name.test(text)) ||
  marketNames().some(({ pattern }) => text.search(pattern) >= 0)
const currenciesIn = (text: string) => perhapsIn(text).filter(({ pattern }) => text.search(pattern()) >= 0).length

/** "Tesla", of "Tesla share price" and "Tesla-Aktie" */
export function shareIn(text: string): LiveAsk | null {
  const { pieces, marks } = said(text)
  // What it is in another money, or was in another year, the service doesn't say.
  if (!marks.has('share') || marks.has('beyond') || ofYear.test(text) || currenciesIn(text) > 0) return null
  const names = pieces.flatMap(({ marks, text }) => {
    if (marks.has('share')) return text.split('-').slice(0, -1)
    return around.some((mark) => marks.has(mark)) ? [] : text
  })
  return names.length > 0 && names.length <= 3 ? { type: 'share', q: names.join(' ') } : null
}

/** "ann/lakes", the owner and the name of a project. "TCP/IP" looks the same. */
export const projectName = /(?<![\w./-])([a-z\d][\w-]*)\/([\w.-]*\w)(?![\w/])/i

/** "How many stars does ann/lakes have?" */
export function projectIn(text: string): LiveAsk | null {
  const [name = ''] = projectName.exec(text) ?? []
  const rest = text.replace(name, ' ')
  const isOfIt = name !== '' && said(rest).marks.has('stars') && isAround(rest, 'stars', 'site')
  return isOfIt ? { type: 'github', input: name } : null
}

/** "100 dollars in euros", "How is the dollar doing?" */
function exchangeIn(text: string): LiveAsk | null {
  const found: { code: string; at: number; end: number }[] = []
  let rest = text
  for (const { code, pattern } of perhapsIn(text)) {
    for (const { 0: name, index } of rest.matchAll(pattern())) found.push({ code, at: index, end: index + name.length })
    rest = rest.replace(pattern(), (name) => '_'.repeat(name.length))
  }
  found.sort((one, other) => one.at - other.at)
  const codes = [...new Set(found.map(({ code }) => code))]
  if (codes.length === 0 || codes.length > 2 || !isAround(rest)) return null
  const [number = null, ...others] = rest.matchAll(writtenNumber)
  // "50 dollars plus 20 euros" is a sum.
  if (others.length > 0) return null
  // In French these are books as well.
  if (codes.length === 1 && /(?<!\p{L})livres(?!\p{L})/iu.test(text)) return null
  if (codes.length === 1) return !number && asksPrice(rest) ? { type: 'exchange', q: `${codes[0]}/` } : null
  const start = number?.index ?? 0
  const end = start + (number?.[0].length ?? 0)
  const away = (one: { at: number; end: number }) => Math.min(Math.abs(one.at - end), Math.abs(start - one.end))
  // The amount stands beside its own currency: "How many euros are 50 dollars?"
  const isThousands = number !== null && /^\s?k(?!\p{L})/iu.test(rest.slice(end))
  const from = number ? found.toSorted((one, other) => away(one) - away(other))[0]!.code : codes[0]
  const to = codes.find((code) => code !== from)
  const many = number && numberOf(number[0]) * (isThousands ? 1000 : 1)
  return { type: 'exchange', q: `${from}/${to}`, ...(many !== null && { input: String(many) }) }
}
