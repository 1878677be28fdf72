import { pricesOn, sumIn } from '#rules/money'
import type { Press } from '#rules/pages/deeds'
import { holds, type Sending } from '#rules/pages/sending'
import { isWord, named, plain, wordsIn } from '#rules/pages/site-words'
import { cut, oneLine } from '#rules/text'
import type { Asked } from '#rules/wire/live-view-routes'

/**
 * What the user reads: all that was typed, and all that costs, also what the page adds by itself. Where nothing that was typed
 * is in it, it stands for what was typed before, or for its row.
 */
export function tell(it: Sending, { kind, label, isTyping, around, before = '', filled, page }: Press): Asked {
  const [to, from] = [it.url, page.url].map((url) => hostOf(url).replace(/^www\./, ''))
  const inside = filled.filter(([, text]) => holds(it, text, isTyping))
  const switches = it.values.filter(([, value]) => onOrOff.test(value))
  const priced = pricesOn(page.text)
  const besidePrices = new Set(priced.flatMap(wordsIn))
  // "plan=gold", "giftwrap=1", or anything else that the page names beside a price.
  const isChosen = ([name, value]: readonly [string, string]) =>
    (/^1$|\p{L}/u.test(value) && !isOff.test(value) && costly.test(plain(name))) ||
    (isWord.test(value) && besidePrices.has(plain(value)))
  const costs = it.values.filter((pair) => isMoney(pair) || isChosen(pair))
  const isDeletion = it.method === 'DELETE'
  const typed = inside.length > 0 || isDeletion ? inside : filled
  const lines = new Map(
    [...typed, ...costs.slice(0, most.costs), ...(switches.length <= 2 ? switches : [])].map(([name, value]) => [
      onOrOff.test(value) ? name : value,
      `${cut(oneLine(name) || 'Text', 40)}: ${cut(oneLine(asPaid([name, value], it, priced)), 80)}`,
    ]),
  )
  if (kind === 'open') lines.set(it.url, cut(it.url.replace(/^https?:\/\/(?:www\.)?/, ''), 120))
  const own = inside.length > 0 ? [] : [before, around]
  const isPriced = own.some((line) => sumIn(line))
  const isOrder = !isDeletion && (priced.length > 0 || costs.length > 0)
  const rows = [...own, ...(isOrder ? withBoxes(shownOf(priced, isPriced), page) : [])].map(oneLine)
  for (const line of rows)
    if (line && line !== oneLine(label) && ![...lines.keys()].some((other) => other.includes(line)))
      lines.set(line, cut(line, 120))
  return {
    way: kind === 'open' ? 'open' : isTyping ? 'typing' : 'press',
    label: kind === 'open' ? '' : cut(oneLine(label), 60),
    does: isDeletion ? 'deletes' : inside.length > 0 ? 'sends' : 'acts',
    to: to ?? '',
    from: from && to !== from ? from : '',
    lines: [...lines.values()],
  }
}

const whats = { open: 'This address', typing: 'What is typed', press: 'This button' }
const deeds = { deletes: 'deletes something at', sends: 'sends this to', acts: 'does something at' }

/** In English, as it is kept in the records. */
export function questionOf({ way, label, does, to, from, lines }: Asked): string {
  const where = from ? `${to}, another site than ${from}` : to
  const question = `${label ? `“${label}”` : whats[way]} ${deeds[does]} ${where}. Shall I let it go out?`
  return [question, ...lines].join('\n- ')
}

const most = { costs: 8, prices: 5, ticked: 5 }
/** Fields whose words decide what is paid, or how often. */
export const costly =
  /plan$|tariff?|offer|option|insurance|newsletter|subscription|interval|frequency|renew|donation|abo$|extra|add-?on|gift|protection|warranty|upgrade/
const isOff = /^(?:false|no|off|none|null|nein|non)$/i
const total = /total|sum|gesamt|betrag|importe|montant|zu zahlen|a pagar|a payer|合计|合計|总计|總計/

/** All of them. Of a long list the sums, or else what stands nearest to its end, unless the own row has a price. */
function shownOf(lines: readonly string[], isKnown: boolean): string[] {
  const all = [...new Set(lines)]
  const sums = all.filter((line) => total.test(plain(line)))
  const shown = all.length <= most.prices ? all : sums.length > 0 ? sums : isKnown ? [] : all
  return shown.slice(-most.prices)
}

/** Extras are often ticked from the start, and their price may stand elsewhere. */
function withBoxes(lines: readonly string[], { elements = [] }: Press['page']): string[] {
  const boxes = elements.filter(({ type = '', text, value }) => /^(?:checkbox|radio)$/.test(type) && text && value)
  const marks = new Map(boxes.map(({ text, value }) => [oneLine(text), value === 'checked' ? '☑' : '☐']))
  const ticked = boxes.filter(({ type, value }) => type === 'checkbox' && value === 'checked').map(({ text }) => text)
  const all = [...lines, ...(ticked.length <= most.ticked ? ticked : [])].map(oneLine)
  return [...new Set(all)].map((line) => [marks.get(line), line].filter(Boolean).join(' '))
}

const amount = /^\d{1,3}(?:[ .,'’]?\d{3})*[.,]\d{2}$/

export function isMoney([name, value]: readonly [string, string]): boolean {
  return (
    amount.test(value.trim()) ||
    (value.length < 24 && sumIn(value) !== '') ||
    (/\d/.test(value) && named.money.test(plain(name).replace(/[^\p{L}]/gu, '')))
  )
}

/** Many count in cents: 4850 stands for the "CHF 48.50" of the page. */
function asPaid([name, value]: readonly [string, string], { values }: Sending, priced: readonly string[]): string {
  if (!/^\d{3,}$/.test(value) || !isMoney([name, value])) return value
  const shown = priced.map(sumIn).find((sum) => /[.,]\d\d(?!\d)/.test(sum) && sum.replace(/\D/g, '') === value)
  if (shown) return shown
  const currency = values.find(([name]) => /currency|wahrung|devise|moneda|valuta/.test(plain(name)))?.[1] ?? ''
  return /cents?$|minor|pence|rappen/.test(plain(name)) ? `${Number(value) / 100} ${currency}` : value
}

export const onOrOff = /^(?:true|false)$/

export const hostOf = (url: string) => (URL.canParse(url) ? new URL(url).host : '')
