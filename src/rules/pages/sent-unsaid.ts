import { sumIn } from '#rules/money'
import { saysDate } from '#rules/pages/calendar-days'
import { bare, has, isShown, means } from '#rules/pages/deed-facts'
import { isIn, onOrOff } from '#rules/pages/question-before-sending'
import { isMadeUp, type Sending } from '#rules/pages/read-request'
import { isReadable, isToken, isWord, named, plain, says, wordsIn } from '#rules/pages/site-words'
import { oneLine } from '#rules/text'

/** How many, how often, in which currency and for which day: a page may send that and show something else, or nothing of it. */
const facts: readonly { name: RegExp; value: RegExp; isSaid(value: string, lines: readonly string[]): boolean }[] = [
  {
    name: /^(?:qty|quantity|count|pieces|anzahl|menge|stuck(?:zahl)?|cantidad|quantite|quantita|quantidade|aantal|antal|ilosc|adet)$/,
    value: /^(?!0*[01]$)\d{1,4}$/,
    // "1 tin" and "12 tins" are to choose from.
    isSaid(value, lines) {
      const counts = lines.flatMap(countsIn)
      const own = counts.filter(({ count }) => count === Number(value))
      const isOther = counts.some(({ count, of }) => count !== Number(value) && own.some((one) => one.of === of))
      return lines.some((line) => numbersIn(line).includes(Number(value))) && !isOther
    },
  },
  {
    name: /^(?:selling|subscription)[ _-]?plan(?:[ _-]?id)?$|^(?:subscription|delivery)[ _-]?(?:interval|frequency)$/,
    value: /[1-9]/,
    isSaid: (value, lines) => lines.some((line) => isIn(line, value)),
  },
  {
    name: /^(?:currency(?: ?code)?|wahrung|devise|moneda|valuta)$/,
    value: /^[A-Z]{3}$/,
    isSaid(code, lines) {
      const sums = lines.filter((line) => sumIn(line) || /\d[.,]\d\d(?!\d)/.test(line))
      const sign = signOf(code)
      const signs = [code, ...(ownersOf[sign] && ownersOf[sign] !== code ? [] : [sign])]
      return sums.length === 0 || sums.some((line) => signs.some((one) => line.includes(one)))
    },
  },
  {
    name: /^(?:date|day|datum|tag|fecha|dia|jour|giorno|data|check ?in|check ?out|arrival|departure)$/,
    value: /^20\d\d-\d\d-\d\d$/,
    isSaid: (value, lines) => saysDate(lines.join('\n'), value),
  },
]

/**
 * What goes along of that, where the lines of a question don't say it, and what a slider is set to: “15” without a name may be a gift to the site
 * itself.
 */
export const sentUnsaid = (
  { values }: Sending,
  lines: readonly string[],
  elements: readonly { type?: string; value?: string }[] = [],
): string[] =>
  values
    .filter(([name, value]) => {
      const fact = facts.find((one) => one.name.test(plain(name)))
      if (fact) return fact.value.test(value) && !fact.isSaid(value, lines)
      const isSlider = elements.some((one) => one.type === 'range' && one.value === value && Number(value) > 0)
      return isSlider && !lines.some((line) => line.endsWith(`: ${value}`))
    })
    .slice(0, most)
    .map((pair) => pair.join(': '))
const most = 4

/** Who sends the same thing twice sells two of it, and needs no number for that. */
export function repeatedUnsaid({ values }: Sending, lines: readonly string[]): string[] {
  const isAgain = (at: number, size: number) =>
    at + size <= values.length &&
    values.slice(at, at + size).every((pair, place) => pair.join('=') === values[at - size + place]!.join('='))
  for (let size = 1; size <= mostOfThing; size += 1)
    for (let at = size; at + size <= values.length; at += 1) {
      const thing = values.slice(at - size, at).find(([, value]) => /\p{L}/u.test(value))
      if (!thing || !isAgain(at, size)) continue
      let count = 2
      while (isAgain(at + size * (count - 1), size)) count += 1
      const isTold = lines.some((line) => numbersIn(line).includes(count))
      return isTold ? [] : [`${thing[0]}: ${count} × ${thing[1]}`]
    }
  return []
}
const mostOfThing = 8

/**
 * Many a shop takes three tickets where one has touched nothing, and says so between “−” and “+” alone. Gives that row, in the words of the page, where the
 * number goes along.
 */
export const countedUnsaid = ({ values }: Sending, shown: string, lines: readonly string[]): string[] =>
  shown.split('\n').flatMap((row) => {
    const [, name = '', count = ''] = counter.exec(row) ?? []
    if (!(Number(count) > 1 && values.some(([, value]) => value === count))) return []
    const isTold = lines.some((line) => numbersIn(line).includes(Number(count)))
    return !isTold ? oneLine(`${name.replace(/[[\]|]/g, ' ')} − ${count} +`) : []
  })
const counter = /^(.*?)\[[-–—−]\] *\[?(\d{1,3})\]? *\[[+＋]\]/

/** Words go along that nobody was told: “repeats: weekly”. Keys and numbers of things aren't for people to read. */
export const saysMore = ({ url, values }: Sending, told: string): boolean =>
  beginsContract(url, told) ||
  values.some(
    ([name, value]) =>
      isWord.test(value) && !onOrOff.test(value) && !isToken(value) && !isMadeUp(name, value) && !isIn(told, value),
  )

/**
 * “alert: daily” goes along with a search, and nobody was told: what only looks something up may save that, or begin something as well. So may what is
 * called there, whatever its address: “action: reserve_seat”. A field that is off does nothing, nor does a key.
 */
export function alsoBegins(along: string, told: string): boolean {
  const { name, value, isCaller, isOn, isOff } = fieldIn(along)
  if (isOff) return false
  // Things stand behind a deed as well: “reserve_seat”. But “order_list” is called by them.
  const [verb = '', ...things] = isCaller ? wordsIn(value) : []
  const isCalled = has([verb], says.deeds, says.atOnce) && !has(things, says.things, isList)
  // “switch: 1” is on, and “comments: true” only wants to have them along.
  const isTurnedOn = (isOn || /^now$/i.test(value)) && has(wordsIn(name), says.atOnce, says.changes)
  return isCalled || isTurnedOn || (has(wordsIn(name), says.begins) && !isIn(told, value))
}
const isList = /^(?:list|info|details?|summary|status|count|stats|form|page)$/

/**
 * Nobody has the verbs of all languages, and whoever knows these lists calls a contract a view. So what goes along begins nothing only where all of it is accounted
 * for: each word was `meant`, as it was typed or pressed, or says how something is to be shown, and a number, a key or what is off stands behind a name of that kind.
 */
export function mayBegin(along: string, meant: string): boolean {
  const { name, value, isCaller, isOn, isOff } = fieldIn(along)
  if (ofKits.test(name) || /^(?:|none|null)$/i.test(value)) return false
  // “then: https://a.example/become-a-friend” says as much as if it were asked for.
  if (/^https?:/.test(value)) return saysByItsWay('GET', value.replace(/^https?:\/*/, ''), meant)
  if (isCaller) return !wordsIn(value).some(isShown)
  // “Plans” may be a page, and “plan: gold” one of them.
  const isView =
    !means(bare(name), says.contracts) && (!isWord.test(name) || isKey.test(name) || means(bare(name), ...ofViews))
  if (isOff && value !== '…') return !isView && !has(wordsIn(name), says.begins, says.atOnce, says.changes)
  // “Town: Leith” was typed, and is sent as “town”. Behind any other name it may be ordered.
  const isField = /^(?:name|title)$/i.test(name) || isIn(plain(meant), plain(name))
  const isUnknown = (word: string) => isWhole(word) && !means(word, ...ofValues) && !isIn(plain(meant), word)
  const isWorded = !isOn && isWord.test(value) && (!isToken(value) || isReadable(value))
  return isWorded && (isView || isField) ? wordsIn(value).some(isUnknown) : !isView
}

/**
 * “/search/calls/allowed” is called like a search, and “/consent/partners/yes.png” like a picture: two words of an address that no list knows, and that don't stand
 * on the page, may say what it does, or one where something is sent there.
 */
export function saysByItsWay(method: string, address: string, told: string): boolean {
  // “consent.power.example” has said it as well.
  const [, host = ''] = /^((?:[^./]+\.)*)[^./]+\.[^./]+(?:\/|$)/.exec(address) ?? []
  const way = address.replace(/^[^/]*/, host.replace(/^(?:www\d?|m|api)\./, ''))
  const isUnknown = (word: string) => !isSaidAnywhere(word) && !isIn(plain(told), word)
  return new Set(wordsIn(way).filter(isUnknown)).size > Number(method === 'GET')
}
const isSaidAnywhere = (word: string): boolean =>
  !isWhole(word) ||
  (/\d/.test(word) && !isReadable(word)) ||
  means(word, ...ofValues) ||
  (!binds(word) && harmless.some((one) => one.test(word)))
/** Some letters are a word by themselves: “解約”. */
const isWhole = (word: string) => word.length > 2 || /\p{Lo}/u.test(word)
const binds = (word: string) => means(word, says.contracts, says.begins, says.atOnce, says.consent)
const harmless = Object.values(says).filter((one) => !(one instanceof RegExp))
/** Of a name that stands alone. Many kits have one for each part of what they send. */
export const isUnknownWay = (name: string): boolean =>
  !ofKits.test(name) &&
  !means(bare(name), ...ofViews) &&
  wordsIn(name).filter((word) => !isSaidAnywhere(word)).length > 1

const isKey = /ids?$|token|key$|hash/i
/** “_ga”, “__VIEWSTATE”, and not “_gave” */
const ofKits =
  /^(?:_(?:(?:ga|gid|gcl|fb[cp]?|uet[sv]id|cl[cs]k|pk|pin|ttp?|dc|px\d?|sp)(?:_\w+)?|hj(?:id|session\w*))|__(?:viewstate\w*|event(?:target|argument|validation)|requestverification\w*|async\w*|a|req|rev|hs|dyn|csr|spin\w*))$/i
const ofViews = [
  ...[named.search, named.place, named.placeToo, named.visits, named.times, named.reports, named.reportsToo],
  ...[named.ways, named.leadsOn, named.views, named.places, named.scopes, named.product, says.pages],
]
/** “sort: price”, “mode: list” */
const ofValues = [
  ...[named.views, named.places, named.scopes, named.search, named.place, named.placeToo, says.steps, says.more],
  ...[says.kinds, says.pages, says.lists, says.things, says.texts, says.fillers, says.searches, says.reads],
]

/** Whoever counts visits has many names for how a page was seen, and says behind these only what stands there, or where that is. */
export const isOfCount = (line: string, told: string): boolean =>
  ofCounts.test(line) && !mayBegin(line.replace(/^[^:]+/, 'title'), told)
const ofCounts = new RegExp(
  `^(?:_\\w*|(?:[_-]?(?:${'event|ev|action|click|page|title|url|href|ref|referr?er|path|host|domain|screen|size|width|height|view|device|browser|user|visit(?:or)?|session|client|element|el|tag|text|class|selector|label|name|category|type|id|rec|cookie|res|image|metric|rating|props?|meta|version|source|time|ms|lang'}))+): `,
  'i',
)

/** One line of what goes along: “alert: daily”. A caller names what its site is to do. */
function fieldIn(along: string): { name: string; value: string; isCaller: boolean; isOn: boolean; isOff: boolean } {
  // Some send a mere word.
  const [, name = '', value = along] = /^([^:]+): (.*)$/.exec(along) ?? []
  return {
    ...{ name, value },
    isCaller: /^(?:_?action|operation(?:name)?|op|cmd|do|func|function|method|task)$/i.test(name),
    isOn: /^(?:1|true|on|yes|ja|si|sì|sí|oui|sim|tak)$/i.test(value),
    isOff: /^(?:|0|false|no|none|off|null|…)$/i.test(value),
  }
}

/** “/subscriptions/monthly” may be told the very same as “/orders”. */
export const beginsContract = (url: string, told: string): boolean =>
  wordsIn(new URL(url).pathname).some((word) => means(word, says.contracts) && !isIn(plain(told), word))

/** "12 tins": how many, and of what, by its first letters. */
const countsIn = (line: string): { count: number; of: string }[] =>
  Array.from(plain(line).matchAll(/(?<![\d.,])(\d{1,4}) ?(?:x |× )?(\p{L}{3}|\p{Lo})/gu), ([, count, of]) => ({
    ...{ count: Number(count), of: of! },
  }))
const numbersIn = (line: string): number[] => plain(line).match(/\d+/g)?.map(Number) ?? []
/** Whose money is meant by a sign that several have, where nothing else is said. */
const ownersOf: Readonly<Record<string, string>> = { $: 'USD', '£': 'GBP', '¥': 'JPY', kr: 'none' }
/** "€" of EUR, and "$" of all dollars. */
const signOf = (currency: string): string =>
  new Intl.NumberFormat('en', { style: 'currency', currency, currencyDisplay: 'narrowSymbol' })
    .formatToParts(1)
    .find(({ type }) => type === 'currency')?.value ?? currency
