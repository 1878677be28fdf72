import { addressesSaid } from '#rules/asks/address-said'
import { type PageState, pageStateLabel } from '#rules/pages/page-state'
import { amountOf, pricedLike, priceOn, stockOn } from '#rules/pages/product-pages'
import type { ProductOffer } from '#rules/pages/shop-offer'
import { normalizeUrl } from '#rules/pages/urls'
import { begunLarge, cut, oneLine } from '#rules/text'

/** How often the server looks at what is watched, in minutes. The user may name another time for a page. */
export const watchedEvery = { page: 60, inbox: 10, flight: 15, status: 10, any: 60 } as const

/** What a watched page is looked at for. Without a limit, each change counts. */
export interface WatchWish {
  kind: 'price' | 'stock' | 'text'
  below?: number
  above?: number
}

export interface PageSeen {
  text: string
  state: PageState
  title?: string
  offer?: ProductOffer | null
  /** When it was read. */
  fetchedAt?: number
}

/** The first address that a text holds, in the form in which it's opened. */
export function watchUrlFromText106(text: string): string {
  const [address = ''] = addressesSaid(text)
  const url = address && normalizeUrl(address)
  return URL.canParse(url) ? new URL(url).href : ''
}

const secondLevels = ['co', 'com', 'org', 'net', 'gov', 'ac', 'edu']

/** "Acme" for "www.acme.co.uk": the shop's own name, and no list of shops. */
export function storeName106(address: string): string {
  const host = URL.canParse(address) ? new URL(address).hostname : address.replace(/^https?:\/\//i, '').split('/')[0]!
  const parts = host
    .toLowerCase()
    .replace(/^www\./, '')
    .split('.')
    .filter(Boolean)
  const isDouble = parts.length > 2 && secondLevels.includes(parts.at(-2)!) && parts.at(-1)!.length === 2
  const label = parts.at(isDouble ? -3 : parts.length > 1 ? -2 : 0) ?? ''
  const words = label.split(/[-_]+/).filter(Boolean)
  return words.map(begunLarge).join(' ') || 'the page'
}

export interface WatchValue {
  price: string
  stock: string
}

export type WatchResult =
  | { settle: true; fallback: false; reason: 'settled'; answer: string; value147: WatchValue; changed: boolean }
  | { settle: false; fallback: true; reason: string; note: string }

interface GateOptions {
  wantPrice?: boolean
  wantStock?: boolean
  store?: string
  prev?: Partial<WatchValue> | null
}

/** What one look at a product's page says, and whether it has moved since the last. */
export function watchGate106(page: PageSeen, { wantPrice, wantStock, store, prev }: GateOptions = {}): WatchResult {
  const unsettled = (reason: string, note: string) => ({ settle: false, fallback: true, reason, note }) as const
  if (page.state === 'wrong_product')
    return unsettled('wrong-product', 'The page that opened is not the product the watch is for.')
  if (page.state !== 'ok') return unsettled(page.state || 'empty', 'The page could not be read just now.')
  const found = { price: priceOn(page), stock: stockOn(page.text) }
  if (wantPrice && !found.price) return unsettled('no-price', 'The page read fine, but it shows no price.')
  if (wantStock && !found.stock) return unsettled('no-stock', 'The page read fine, but it shows no stock state.')
  const answer = [
    `Watch check at ${store || 'the store'}:`,
    found.price && `Price: ${found.price}.`,
    found.stock && `Stock: ${found.stock}.`,
    page.fetchedAt && 'Read just now.',
    'The product page was read, not guessed.',
  ]
  const changed = !prev || (prev.price ?? '') !== found.price || (prev.stock ?? '') !== found.stock
  return {
    ...{ settle: true, fallback: false, reason: 'settled' },
    ...{ answer: answer.filter(Boolean).join(' '), value147: found, changed },
  }
}

/** What a page has said at one time. */
interface Said extends WatchValue {
  lines: string[]
}

/** What is remembered of a page between two looks. */
export interface WatchMemory extends Said {
  /** Lines that come and go by themselves: advertisements, counters. */
  noise: string[]
  failures: number
  /** The user has been told that it can't be read. */
  isAway?: boolean
  /** What the user knows of, as long as nobody has told the report that was made since. */
  before?: Said
}

export interface Look {
  memory: WatchMemory
  /** Null when there is nothing to tell. Its first line is a title of our own words. */
  report: string | null
}

/** Only a page that stays away is worth a word, and only one. */
const failuresToTell = 3
const longestLine = 200
const mostLines = 1500

interface Circumstances {
  store: string
  /** The same page, read once more: what differs between the two changes by itself. */
  again?: PageSeen
  /** The last report, when nobody has heard it yet. */
  untold?: string
}

/** Compares a page with what was seen there before. */
export function lookAgain(
  wish: WatchWish,
  former: WatchMemory | null,
  page: PageSeen,
  { store, again, untold = '' }: Circumstances,
): Look {
  const last = former ?? { price: '', stock: '', lines: [], noise: [], failures: 0 }
  const gate = watchGate106(page, { wantPrice: wish.kind === 'price', wantStock: wish.kind === 'stock' })
  if (!gate.settle) return missed(last, page, gate.note, store, untold)
  const all = wish.kind === 'text' ? linesOf(page.text) : []
  const twice = new Set(again ? linesOf(again.text) : all)
  const noise = [...new Set([...last.noise, ...all.filter((line) => !twice.has(line))])].slice(-mostLines)
  const said: Said = { ...gate.value147, lines: all.filter((line) => twice.has(line)) }
  const known = (untold && last.before) || last
  const report = former && difference(wish, known, said, { store, noise: new Set(noise), all: new Set(all) })
  const memory: WatchMemory = { ...said, noise, failures: 0 }
  if (report)
    return { memory: { ...memory, before: { price: known.price, stock: known.stock, lines: known.lines } }, report }
  return { memory, report: last.isAway ? `${store} can be read again\n${says(wish, said)}` : null }
}

/** With the old and the new value. Null when nothing has changed that counts. */
function difference(
  wish: WatchWish,
  old: Said,
  now: Said,
  { store, noise, all }: { store: string; noise: Set<string>; all: Set<string> },
): string | null {
  if (wish.kind !== 'text') {
    const [before, after] = [old[wish.kind], now[wish.kind]]
    return before && isNews(wish, before, after)
      ? `${headline(wish, store, after)}\nBefore: ${before}\nNow: ${after}`
      : null
  }
  if (old.lines.length === 0) return null
  const former = new Set(old.lines)
  const added = now.lines.filter((line) => !former.has(line) && !noise.has(line))
  const gone = old.lines.filter((line) => !all.has(line) && !noise.has(line))
  return added.length + gone.length > 0 ? textChanged(store, gone, added) : null
}

/** A limit counts when it's crossed, and not again while the price stays beyond it. */
function isNews({ kind, below, above }: WatchWish, old: string, now: string): boolean {
  if (kind === 'stock') return old.toLowerCase() !== now.toLowerCase()
  const [before, after] = [amountOf(old), amountOf(now)]
  if (before === null || after === null || before === after) return false
  if (below !== undefined) return after < below && before >= below
  if (above !== undefined) return after > above && before <= above
  return true
}

function headline({ kind, below, above }: WatchWish, store: string, now: string): string {
  if (kind === 'stock') return `${store}: ${now}`
  if (below !== undefined) return `The price at ${store} has fallen below ${pricedLike(now, below)}`
  return `The price at ${store} has ${above === undefined ? 'changed' : `risen above ${pricedLike(now, above)}`}`
}

function says({ kind }: WatchWish, { price, stock }: Said): string {
  if (kind === 'text') return 'Nothing else has changed there.'
  return kind === 'price' ? `The price is ${price}.` : `It says “${stock}”.`
}

function missed(last: WatchMemory, { state }: PageSeen, note: string, store: string, untold: string): Look {
  const memory = { ...last, failures: last.failures + 1 }
  if (untold || last.isAway || memory.failures < failuresToTell) return { memory, report: untold || null }
  const why = state === 'ok' ? note : `The page ${pageStateLabel(state)}.`
  return {
    memory: { ...memory, isAway: true },
    report: `${store} can't be checked just now\n${why} I go on trying, and you hear of it when it works again.`,
  }
}

function textChanged(store: string, gone: string[], added: string[]): string {
  const shown = (lines: string[]) =>
    lines.slice(0, 3).join('\n') + (lines.length > 3 ? `\n… and ${lines.length - 3} more` : '')
  return [
    `${store} has changed`,
    gone.length > 0 && `Before: ${shown(gone)}`,
    added.length > 0 && `Now: ${shown(added)}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** Times of day and "5 minutes ago" go on by themselves. */
const passing =
  /\b\d{1,2}:\d{2}(?::\d{2})?\b|\b\d+\s?(?:seconds?|minutes?|mins?|hours?|days?) ago\b|\bvor \d+ (?:sekunden?|minuten?|stunden?|tagen?)\b/gi

function linesOf(text: string): string[] {
  const lines = text.split('\n').map((line) => cut(oneLine(line.replace(passing, ' ')), longestLine))
  return [...new Set(lines.filter((line) => /\p{L}{2}|\d/u.test(line)))].slice(0, mostLines)
}
