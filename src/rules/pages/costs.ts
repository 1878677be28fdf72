import { pricesOn, sumIn } from '#rules/money'
import type { Press } from '#rules/pages/deeds'
import type { Sending } from '#rules/pages/sending'
import { named, plain } from '#rules/pages/site-words'
import { oneLine } from '#rules/text'

/** What something costs that is pressed in a page: as the page tells it, and as it is sent. */

const most = { lines: 5, ticked: 5, controls: 50 }

/** What is ticked is marked: extras often are from the start, and some that have a price are not. */
export function pricesIn({ text, elements = [] }: Press['page'], label: string): string[] {
  const boxes = elements.filter(isBox)
  const marks = new Map(boxes.map((box) => [oneLine(box.text), box.value === 'checked' ? '☑' : '☐']))
  const chosen = elements.flatMap((one) =>
    !isBox(one) && one.value && isMoney([one.text, one.value]) ? [one.text, one.value].filter(Boolean).join(': ') : [],
  )
  // Many controls stand beside one another in one line.
  const apart = [...marks.keys(), oneLine(label)]
    .slice(0, most.controls)
    .reduce((all, name) => (name.length > 2 ? all.replaceAll(name, `\n${name}\n`) : all), text)
  const lines = pricesOn(apart.replace(/(?<! ) *\n */g, '\n')).filter((line) => line !== oneLine(label))
  return [...new Set([...lines, ...chosen.map(oneLine)])].map((line) =>
    [marks.get(line), line].filter(Boolean).join(' '),
  )
}

/** All of them. Of a long list the sums, or else what stands nearest to its end, unless the own row has a price. */
export function pricesShown(lines: readonly string[], isKnown: boolean): string[] {
  const sums = lines.filter((line) => total.test(plain(line)))
  const shown = lines.length <= most.lines ? lines : sums.length > 0 ? sums : isKnown ? [] : lines
  return shown.slice(-most.lines)
}

const total = /total|sum|gesamt|betrag|importe|montant|zu zahlen|a pagar|a payer|合计|合計|总计|總計/

/** Their price may stand elsewhere. Many are a list of things done, or a filter. */
export function tickedIn({ elements = [] }: Press['page']): string[] {
  const ticked = elements.filter(
    (one) => isBox(one) && ![one.type, one.role].includes('radio') && one.value === 'checked',
  )
  return ticked.length <= most.ticked ? ticked.map(({ text }) => `☑ ${oneLine(text)}`) : []
}

type Control = NonNullable<Press['page']['elements']>[number]
const isBox = ({ type, role, text, value }: Control) =>
  /^(?:checkbox|radio|switch)$/.test(type || role || '') && text !== '' && Boolean(value)

/** Fields whose words decide what is paid, or how often. */
export const costly =
  /plan$|tariff?|offer|option|insurance|newsletter|subscription|interval|frequency|renew|donation|abo$|extra|add-?on|gift|protection|warranty|upgrade/

const amount = /^\d{1,3}(?:[ .,'’]?\d{3})*[.,]\d{2}$/

export function isMoney([name, value]: readonly [string, string]): boolean {
  return (
    amount.test(value.trim()) ||
    (value.length < 24 && sumIn(value) !== '') ||
    (/\d/.test(value) && named.money.test(plain(name).replace(/[^\p{L}]/gu, '')))
  )
}

/** A price that the page shows goes back to its site: so does whoever pays it, in any language. */
export function holdsPrice({ values }: Sending, page: Press['page']): boolean {
  const numbers = values.flatMap(([name, value]) =>
    /^\d{3,}(?:[.,]\d\d)?$/.test(value) && !ofRange.test(name) ? wholeOf(value) : [],
  )
  return numbers.length > 0 && pricesIn(page, '').some((line) => numbers.includes(wholeOf(sumIn(line))))
}
/** Filters go up to the dearest thing that is there. */
export const ofRange = /min|max|from|to$|von|bis|desde|hasta|range|[lg]te?$/i
const wholeOf = (sum: string) => sum.replace(/[.,]\d\d(?!\d)/, '').replace(/\D/g, '')

/** Many count in cents: 4850 stands for the "CHF 48.50" of the page. */
export function asPaid(
  [name, value]: readonly [string, string],
  { values }: Sending,
  priced: readonly string[],
): string {
  if (!/^\d{3,}$/.test(value) || !isMoney([name, value])) return value
  const shown = priced.map(sumIn).find((sum) => /[.,]\d\d(?!\d)/.test(sum) && sum.replace(/\D/g, '') === value)
  if (shown) return shown
  const currency = values.find(([name]) => /currency|wahrung|devise|moneda|valuta/.test(plain(name)))?.[1] ?? ''
  return /cents?$|minor|pence|rappen/.test(plain(name)) ? `${Number(value) / 100} ${currency}` : value
}
