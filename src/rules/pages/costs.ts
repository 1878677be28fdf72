import { pricesOn, sumIn } from '#rules/money'
import { bindingOf } from '#rules/pages/binding-labels'
import { isHour, isMonth, namesDay } from '#rules/pages/calendar-days'
import { formOf, isChoice } from '#rules/pages/deed-facts'
import type { Press } from '#rules/pages/press'
import { kindOfLink, type Sending } from '#rules/pages/read-request'
import { siteOf } from '#rules/pages/site-of'
import { named, plain, says } from '#rules/pages/site-words'
import { escapePattern } from '#rules/phrases'
import { inPlainDigits, linesIn, oneLine } from '#rules/text'

/** What something costs that is pressed in a page: as the page tells it, and as it is sent. */

const most = { lines: 12, ticked: 12, controls: 50, row: 120 }

/** What is ticked is marked: extras often are from the start, and some that have a price are not. */
export function pricesIn(page: Press['page'], label: string): string[] {
  const { elements = [] } = page
  const isOneOf = elements.some((one) => isOption(one) && one.value === 'checked')
  const left = (box: Control) => (isOneOf && isOption(box) ? notTaken : '☐')
  const marks = elements
    .filter(isBox)
    .map((box) => [oneLine(box.text), box.value === 'checked' ? '☑' : left(box)] as const)
    .sort(([one], [other]) => other.length - one.length)
  const markOf = (line: string) => marks.find(([name]) => isPriceOf(line, name))?.[1]
  const chosen = elements.flatMap((one) =>
    !isBox(one) && one.value && isMoney([one.text, one.value]) ? [one.text, one.value].filter(Boolean).join(': ') : [],
  )
  const lines = pricesOn(apart(page, label)).filter((line) => line !== oneLine(label))
  return [...new Set([...lines, ...chosen.map(oneLine)])].map((line) => [markOf(line), line].filter(Boolean).join(' '))
}
const beginsWith = (line: string, name: string) => line === name || line.startsWith(`${name} `)
/** “Wash, 24 €” and “洗車2400円” are the prices of “Wash” and “洗車”, and “Family-size pizza” is another thing than “Family”. */
function isPriceOf(line: string, name: string): boolean {
  if (!line.startsWith(name)) return false
  const rest = line.slice(name.length)
  if (beginsWith(line, name) || /^[,;:(،؛、，；：（]/.test(rest)) return true
  const sum = sumIn(rest)
  return !/\p{Nd}$/u.test(name) && sum !== '' && rest.startsWith(sum)
}
/** Of several things of which one can be had, this is another one. */
const notTaken = '○'
const isOption = ({ type, role }: Control) => type === 'radio' || role === 'radio'

/** The row of a button without the extras that aren't ticked: they stand among the prices, with their marks. */
export const withoutExtras = (row: string, priced: readonly string[]): string =>
  row
    .split(' · ')
    .filter((part) => !priced.includes(`☐ ${part}`))
    .join(' · ')

/** Many controls stand beside one another in one line: here what can be ticked, and each button like the one that was pressed, has its own. */
function apart({ text, elements = [] }: Press['page'], label: string): string {
  const controls = elements.filter((one) => isBox(one) || isSameOrder(one.text, label)).map((one) => one.text)
  const names = [...new Set([...controls, label].map(oneLine))]
    .filter((name) => name.length > 2)
    .slice(0, most.controls)
  const boxes = new Set(elements.filter(isBox).map((box) => oneLine(box.text)))
  // "Buy" stands in "Buy Plus", too.
  const longestFirst = names
    .sort((one, other) => other.length - one.length)
    // A tile has its amount and below that what it costs.
    .map((name) => escapePattern(name).replaceAll(' ', '\\s+'))
  // What a box costs often stands behind its name.
  const setApart = (name: string) => (boxes.has(name) ? `\n${name}` : `\n${name}\n`)
  // "With «Order» you agree" is a sentence.
  const controlsIn = new RegExp(`(?<![«„“"‹「]\\s?)(?:${longestFirst.join('|')})`, 'g')
  const lines = names.length > 0 ? text.replace(controlsIn, (name) => setApart(oneLine(name))) : text
  return lines.replace(/(?<! ) *\n */g, '\n').replace(goesOn, (line, at: number, all: string) => {
    const [next = ''] = all.slice(at + line.length).split('\n')
    return isMereSum(line) && !isMonth(next) ? `${line.trim()} ` : line
  })
}
/** “29 €”, and below it “pro Person”: a line that begins small is the end of the one above, unless it is “januari 2027” above a calendar. */
const goesOn = /^[^\n]{1,20}\n(?=(?:\p{Ll}{2}|\/ ?\p{L})[^\n]{0,40}$)/gmu
const isMereSum = (line: string) => /\d/.test(line) && sumIn(line) === line.trim()

/** What this order costs, and not what is offered beside it. Of a long list the sums, or else what stands below the same heading. */
export function pricesShown(all: readonly string[], press: Press, isKnown: boolean): string[] {
  // In a long list of numbers, only the one that was typed is ordered.
  const typed = press.isTyping ? (press.filled.at(-1)?.[1] ?? '') : ''
  const named = /^\p{Nd}{3,}$/u.test(typed) ? all.filter((line) => line.split(/\P{Nd}+/u).includes(typed)) : []
  if (named.length > 0) return named
  const others = slotsLeft(press)
  // "2" is a day of a calendar, and "2 adults 48 €" is none.
  const isAlone = (line: string, name: string) => /\D/.test(name) || line.replace(sumIn(line), '').trim() === name
  const isLeft = (line: string) => others.some((name) => beginsWith(line, name) && isAlone(line, name))
  const uncounted = countsLeft(all, press)
  const isOrdered = (line: string) => !uncounted.some((name) => beginsWith(line, name))
  const elsewhere = [...advertsOn(press), ...otherRows(press)]
  const isOffered = (line: string) => !line.startsWith(notTaken) && !isLeft(line) && isOrdered(line)
  const lines = withoutOtherDeals(all, press).filter((line) => isOffered(line) && !elsewhere.includes(line))
  const own = withoutNews(withoutOffers(lines, press), press)
  // In a cart the things themselves are links, and what is added to them isn't all.
  const isEnough = isKnown || own.some(isWhole)
  const shown = isEnough ? own : lines
  const sums = shown.filter(isSum)
  const isLong = shown.length > most.lines
  const told = isLong && sums.length > 0 ? sums : isLong && isKnown ? [] : isLong ? ofPart(shown, press) : shown
  return told.filter((line) => !isKnown || !isNameless(line, all)).slice(-most.lines)
}

/** Who books a table below the menu orders none of its dishes. */
function ofPart(prices: readonly string[], press: Press): readonly string[] {
  const { own } = partsOf(press)
  return own.length > 0 ? prices.filter(isAmong(own)) : prices
}

/** A price may be cut out of its line. */
const isAmong = (lines: readonly string[]) => (price: string) => lines.some((line) => line.includes(sumIn(price)))

/** The lines that stand with the press between two headings, and those below that. */
function partsOf(press: Press): { own: readonly string[]; below: readonly string[] } {
  const { text, headings = [] } = press.page
  const lines = text.split('\n').map(oneLine)
  const place = placeOfPress(lines, press)
  if (place < 0) return { own: [], below: [] }
  const isHeading = (line: string) => headings.includes(line)
  const end = lines.findIndex((line, at) => at > place && isHeading(line))
  const start = Math.max(0, lines.slice(0, place).findLastIndex(isHeading))
  return { own: lines.slice(start, end < 0 ? undefined : end), below: end < 0 ? [] : lines.slice(end) }
}

/**
 * Below the total of an order, under a heading of its own, stands what a voucher costs. Whoever reads the page before a yes still names it, if it binds the
 * user.
 */
function withoutOtherDeals(prices: readonly string[], press: Press): readonly string[] {
  const { own, below } = partsOf(press)
  if (own.length === 0) return prices
  const isHere = isAmong(own)
  const isBelow = isAmong(below)
  const hasTotal = own.some((line) => isSum(line) && sumIn(line) !== '')
  // “Then 49 € a month” belongs to it, wherever it stands.
  const isOther = (line: string) => hasTotal && isBelow(line) && !isSum(line) && !says.spans.test(plain(line))
  return prices.filter((line) => isHere(line) || !isOther(line))
}

/**
 * Who changes something that they have ordered before pays for it no second time: what else the page has a price for stands in another part. But another plan may
 * cost more each month from then on.
 */
export function pricesOfChange(prices: readonly string[], press: Press): readonly string[] {
  const isHere = isAmong(partsOf(press).own)
  const isStill = (line: string) => !isHere(line) && (isSum(line) || says.spans.test(plain(line)))
  return [...ofPart(prices, press), ...prices.filter(isStill)]
}

/** “Knives from £9” leads to another site, and stands elsewhere on the page. */
function advertsOn({ around, page: { elements = [], url } }: Press): string[] {
  const own = siteOf(url)
  const leadsAway = ({ href = '' }: Control) => /^https?:/.test(href) && siteOf(href) !== own
  const lines = elements.filter(leadsAway).map(({ text }) => oneLine(text))
  return lines.filter((line) => !around.includes(line))
}

/** A button of one row has opened the form, and the list is still there: each of its rows has the same button, and only that one is ordered. */
function otherRows({ after = '', ofRow = '', isOpened, page: { text, elements = [] } }: Press): string[] {
  const button = oneLine(after)
  if (!ofRow || !isOpened || elements.filter((one) => oneLine(one.text) === button).length < 2) return []
  const rows: string[][] = [[]]
  for (const line of linesIn(text)) {
    rows.at(-1)!.push(line)
    if (` ${line} `.includes(` ${button} `)) rows.push([])
  }
  const kept = new Set(rows.pop())
  const own = bare(ofRow)
  const isOther = (line: string) => !own.includes(bare(line.replace(button, '')))
  const sizes = rows.map((row) => row.length - 1 - row.findLastIndex(isOther))
  const size = Math.max(...sizes)
  if (size < 1) return []
  for (const [at, row] of rows.entries()) if (sizes[at] === size) for (const line of row.splice(-size)) kept.add(line)
  // Above the first row stands something else. What is sold out between two others has no button.
  const others = rows.flatMap((row, at) => (at > 0 ? row : sizes[at] === size ? [] : row.slice(-size)))
  return others.filter((line) => !kept.has(line))
}
const bare = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '')

/** The days and hours that can still be pressed, where another one of them was chosen. */
function slotsLeft({ label, chosen = [], page }: Press): string[] {
  const taken = [...chosen, label].map(oneLine)
  const isSlot = (name: string) => {
    const when = name.replace(sumIn(name), '')
    return isHour(when) || namesDay(when)
  }
  const forms = new Set(taken.filter(isSlot).map(formOf))
  if (forms.size === 0) return []
  const names = page.elements?.filter((one) => !isBox(one)).map((one) => oneLine(one.text)) ?? []
  return names.filter((name) => forms.has(formOf(name)) && !taken.includes(name) && isSlot(name))
}

/**
 * Of buttons that lie together, each with its price, one has led on to a page that has none of the others: so they weren't taken. What stands elsewhere may have
 * been, and stays.
 */
export function withoutOtherTiles(
  prices: readonly string[],
  { label, page }: Press,
  next: Press['page'],
): readonly string[] {
  const isTile = (one: Control) => !isBox(one) && !one.href && !one.value && sumIn(one.text) !== ''
  const tilesOn = ({ elements = [] }: Press['page']) => elements.filter(isTile).map(({ text }) => oneLine(text))
  const own = oneLine(label)
  const tiles = tilesOn(page)
  const still = tilesOn(next)
  if (!tiles.includes(own) || tiles.some((tile) => tile !== own && still.includes(tile))) return prices
  // A tile may have its name and below that what it costs.
  const isOf = (tile: string, line: string) => ` ${tile} `.includes(` ${line} `)
  const isOfTile = (line: string) => tiles.some((tile) => isOf(tile, line))
  const parts: string[][] = [[]]
  for (const line of linesIn(page.text))
    if (isOfTile(line)) parts.at(-1)!.push(line)
    else parts.push([line], [])
  // What a frame says may stand there twice.
  const isOwn = (part: string[]) => part.some((line) => isOf(own, line))
  const beside = parts.filter(isOwn).flat()
  const elsewhere = parts.filter((part) => !isOwn(part)).flat()
  return prices.filter((line) => isOf(own, line) || !beside.includes(line) || elsewhere.includes(line))
}

/** Of a list of things, each with a field for how many of it are wanted, those that have none. */
function countsLeft(lines: readonly string[], { page }: Press): string[] {
  const { elements = [] } = page
  const isListed = ({ text }: Control) => text !== '' && lines.some((line) => beginsWith(line, text))
  if (!elements.some((one) => /^[1-9]\d?$/.test(one.value ?? '') && isListed(one))) return []
  const isLeft = ({ type, value }: Control) =>
    /^(?:text|number|tel|select-one)$/.test(type ?? '') && /^0?$/.test(value ?? '')
  return elements.filter((one) => isLeft(one) && isListed(one)).map(({ text }) => text)
}

/** A long text under a heading below the button speaks of other things. A short line may be the order, summed up beside its form. */
function withoutNews(prices: readonly string[], press: Press): readonly string[] {
  const lines = press.page.text.split('\n').map(oneLine)
  const place = placeOfPress(lines, press)
  const end = place < 0 ? -1 : lines.findIndex((line, at) => at > place && press.page.headings?.includes(line))
  const isNews = (line: string) => line.length > most.row && end >= 0 && lines.lastIndexOf(line) > end
  const own = prices.filter((line) => !isNews(line))
  return own.some(isWhole) ? own : prices
}

/** In which line of a page something was pressed. What is written on many a button stands in none, but what is beside it does. */
export function placeOfPress(lines: readonly string[], { label, around }: Press): number {
  const placeOf = (part: string) => (part ? lines.findLastIndex((line) => ` ${line} `.includes(` ${part} `)) : -1)
  const own = placeOf(oneLine(label))
  return own < 0 ? Math.max(...around.split(' · ').map(placeOf)) : own
}

/** What comes on top is no price of its own: that stood on the page before. */
export const withBefore = (prices: readonly string[], before: readonly string[] = []): readonly string[] =>
  prices.some(isWhole) ? prices : [...new Set([...before, ...prices])]

/** "24 € a day", where others are 18 € a day: what is written alike but for its number doesn't say what it is the price of. */
function isNameless(line: string, all: readonly string[]): boolean {
  const wordsOf = (one: string) => one.replace(/\P{L}+/gu, '')
  const isPart = line.startsWith('☑') || isSum(line) || !isWhole(line)
  return !isPart && all.filter((one) => wordsOf(one) === wordsOf(line)).length > 1
}

/** Other things are links, each with its price, or have a button like the one that was pressed. */
function withoutOffers(lines: readonly string[], { label, around, before = '', page }: Press): readonly string[] {
  const { elements = [] } = page
  const links = new Set(elements.flatMap((one) => (one.href ? oneLine(one.text) : [])))
  const isLink = elements.some((one) => one.text === label && one.href)
  const isAlike = (one: Control) =>
    !isBox(one) && !one.value && Boolean(one.href) === isLink && isSameOrder(one.text, label)
  const buttons = elements.filter(isAlike).map((one) => oneLine(one.text))
  const others = new Set(buttons.filter((name, place) => name !== oneLine(label) || buttons.indexOf(name) !== place))
  const ofOthers = new Set<string>()
  // In a list of hours, seats, links that are made alike or things with their prices, each begins its own row.
  const own = kindOfLink(elements.find((one) => one.text === label)?.href)
  const isRow = page.text.split('\n').some((line) => line.startsWith(`${label} `) && sumIn(line))
  const isBeside = (one: Control) =>
    one.text !== label &&
    ((isRow && !isBox(one)) ||
      (isChoice(plain(label)) && isChoice(plain(one.text))) ||
      (own !== '' && kindOfLink(one.href) === own))
  const beside = elements.filter(isBeside).map((one) => `${oneLine(one.text)} `)
  const isOfOther = (line: string) => beside.some((name) => name !== ' ' && line.startsWith(name))
  const all = apart(page, label).split('\n').map(oneLine)
  let button = ''
  for (const [place, line] of [...all.entries()].reverse()) {
    const isButton = buttons.includes(line)
    if (isButton) button = line
    if (isButton || others.has(button) || links.has(line) || links.has(all[place - 1] ?? '') || isOfOther(line))
      ofOthers.add(line)
  }
  const row = oneLine(`${before} ${around}`)
  return lines.filter((line) => row.includes(line) || isSum(line) || !ofOthers.has(line))
}

/** "Choose Basic" and "Choose Plus", "Buy" and "Order now" */
function isSameOrder(one: string, other: string): boolean {
  const [first, second] = [one, other].map((label) => plain(label).split(' ')[0])
  return first !== '' && (first === second || (bindingOf(one) === 'buy' && bindingOf(other) === 'buy'))
}

export const isSum = (line: string) => total.test(plain(line))
/** And not only what comes on top of it. */
export const isWhole = (line: string): boolean => isSum(line) || !fee.test(plain(line))
const total =
  /total|sum(?:m?[ae]n?|mary)?(?![a-z])|resumo|gesamt|betrag|importe|montant|zu zahlen|a pagar|a payer|合计|合計|总计|總計/
const fee =
  /(?:^|[^a-z])(?:fees?|shipping|delivery|tax|vat|deposit)(?![a-z])|gebuhr|versand|liefer|mwst|kaution|frais|livraison|gastos|envio|spese|spedizione|taxa|运费|手续费|税/

/**
 * What is ticked in the form of the button belongs to it. Beside an order others may as well, whose price stands elsewhere. Very many are a list of
 * things done, or a filter.
 */
export function tickedIn({ page: { elements = [] }, label, form, around }: Press, isOrder: boolean): string[] {
  const ticked = elements.filter((one) => isBox(one) && one.value === 'checked' && one.text !== label)
  // Many a page has no form at all, and what it asks lies around the button.
  const beside = around.split(' · ')
  const own = ticked.filter((one) => (form ? one.form === form : !one.form && beside.includes(oneLine(one.text))))
  const others = isOrder ? ticked.filter((one) => !isOption(one)) : []
  const told = own.length > 0 || others.length > most.ticked ? own : others
  // “Which letters would you like?” is answered by those that are off as well.
  const fields = elements.filter(
    (one) => form && one.form === form && !/^(?:submit|button|hidden|)$/.test(one.type ?? ''),
  )
  const isChoice = fields.length <= most.ticked && fields.every(({ type }) => type === 'checkbox')
  const off = isChoice ? fields.filter((one) => isBox(one) && one.value !== 'checked' && one.text !== label) : []
  return [...told.map(({ text }) => `☑ ${oneLine(text)}`), ...off.map(({ text }) => `☐ ${oneLine(text)}`)]
}

export type Control = NonNullable<Press['page']['elements']>[number]
const isBox = ({ type, role, text, value }: Control) =>
  // Many a switch is a button that has this role.
  [type, role].some((kind = '') => /^(?:checkbox|radio|switch)$/.test(kind)) && text !== '' && Boolean(value)

/** Fields whose words decide what is paid, or how often. */
export const costly =
  /plan$|tariff?|offer|option|insurance|newsletter|subscription|interval|frequency|renew|donation|abo$|extra|add-?on|gift|protection|warranty|upgrade/

/** A place on a map, or how quickly something is played. */
const measured = /^(?:lat(?:itude)?|lo?ng?(?:itude)?|lon|[xyz]|speed|zoom|ratio|scale|version|coord\w*|bbox|center)$/
const amount = /^\d{1,3}(?:[ .,'’]?\d{3})*[.,]\d{2}$/

export function isMoney([name, value]: readonly [string, string]): boolean {
  return (
    (amount.test(value.trim()) && !measured.test(plain(name))) ||
    // "lines$ctl02$price" is the name of a control.
    (value.length < 24 && value !== '' && sumIn(value) === value.trim()) ||
    (/\d/.test(value) && named.money.test(plain(name).replace(/[^\p{L}]/gu, '')))
  )
}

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
  const hasCents = (sum: string) => /[.,]\d\d(?!\d)/.test(sum)
  const centsOf = (sum: string) => Number(inPlainDigits(sum).replace(/\D/g, ''))
  // Of three that cost “9.60 €” each is 320, and “3” is sent as well.
  const isCounted = (times: number) => times > 1 && values.some(([, one]) => one === String(times))
  const ofAll = priced.map(sumIn).find((sum) => hasCents(sum) && isCounted(centsOf(sum) / Number(value)))
  if (ofAll) return ofAll
  // Of “39.90 €” two pieces are 7980.
  const isOfSeveral = (sum: string) => {
    const times = Number(value) / centsOf(sum)
    return hasCents(sum) && Number.isInteger(times) && times < 100
  }
  if (priced.map(sumIn).some(isOfSeveral)) return `${(Number(value) / 100).toFixed(2)} ${currency}`.trim()
  return /cents?$|minor|pence|rappen/.test(plain(name)) ? `${Number(value) / 100} ${currency}` : value
}
