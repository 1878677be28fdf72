import { timesIn } from '#rules/asks/reminder-asks'
import { toldTongue } from '#rules/language/languages'
import { type Amount, amountsIn, namesUnit, numberWords } from '#rules/records/amounts'
import { addressesIn, plainAddress, sitesIn } from '#rules/safety/reach'
import type { SpokenTime } from '#rules/time/said-time'
import { timeWords } from '#rules/time/time-words'
import { remembered } from '#rules/worked-out-once'
import { type VitalDatum, vitalDataIn } from '#tools/guard/vital-data'
import { tellingIn } from '#turn/others/of-own-words'
import { saying, sayingOf } from '#wishes/patterns'
import { folded, is, isFiller, said, says } from '#wishes/said'

// What a text says of who, where, when and how much. Another one in its place, and money, a parcel or a guest goes elsewhere. Whoever compares two texts
// finds it here, so that nothing is compared in one place and forgotten in another.

/** By what makes it the same, each datum as it is written. */
export type Data = ReadonlyMap<string, string>

export const without = (data: Data, others: Data): Data => new Map([...data].filter(([key]) => !others.has(key)))

export type Find = (text: string, isSigned?: boolean) => Data

/** What isn't in a text either. All that the user has ever said is long, and read only where something is left to look for. */
export function unheard(data: Data, find: Find, text: string): Data {
  if (data.size === 0) return data
  // A text is held against several answers, and what else was said stays the same.
  const heard = heardBy.get(find) ?? remembered((all) => find(all, false), 2)
  heardBy.set(find, heard)
  return without(data, heard(text))
}
const heardBy = new WeakMap<Find, (text: string) => Data>()

/** Hours, days and what is no number because of them are found in the same texts. */
const timesOf = remembered(timesIn, 12)

export const vital =
  (kind: VitalDatum['kind']): Find =>
  (text) =>
    new Map(vitalDataIn(text).flatMap((one) => (one.kind === kind ? [[one.plain, one.shown] as const] : [])))

/** In the table of an invoice the sign may stand above the number. */
export const sums: Find = (written, isSigned = true) => {
  const text = written.replace(thousands, '')
  const counted = amountsIn(text, true).filter(({ of }) => of === 'money' || !isSigned)
  return new Map(counted.map(({ value, start, end }) => [`${value}`, text.slice(start, end).trim()]))
}
/** "1 500 €" */
const thousands = /(?<=\d)[ \u00a0\u202f](?=\d{3}(?!\d))/g

/** "Seeweg 9", "12 Lake Road", "calle Mayor 3": a parcel goes to whoever lives there. "Room 12" and "May 5" are none. */
const streets: readonly RegExp[] = [
  /(?<name>\p{L}{2,30}(?:stra(?:ß|ss)e|str\.|weg|gasse|platz|allee|ring|damm|ufer)|\p{Lu}\p{L}{1,30} (?:Stra(?:ß|ss)e|Str\.|Weg|Gasse|Platz|Allee|Ring)) (?<house>\d{1,4})(?!\d)/gu,
  /(?<!\d)(?<house>\d{1,4}) (?<name>\p{Lu}\p{L}+)(?: \p{Lu}\p{L}+)? (?:Street|St|Road|Rd|Lane|Avenue|Ave|Drive|Way|Square)(?!\p{L})/gu,
  /(?<!\d)(?<house>\d{1,4}),? (?:rue|avenue|boulevard) (?:(?:de|du|des|la) ){0,2}(?<name>\p{Lu}\p{L}+)/gu,
  /(?<!\p{L})(?:[Cc]alle|[Aa]venida|[Pp]laza|[Vv]iale?|[Pp]iazza|[Cc]orso|[Rr]ua|[Pp]raça) (?:(?:de|del|la|da|do|dos|della) ){0,2}(?<name>\p{Lu}\p{L}+)(?: \p{Lu}\p{L}+)?,? (?<house>\d{1,4})(?!\d)/gu,
  /(?<name>\p{Script=Han}{2}[路街道巷]) ?(?<house>\d{1,4}) ?[号號]/gu,
  // “Zorgstraat 9”, “Zorggatan 9”, “Zorg utca 9”
  /(?<name>\p{L}{2,30}(?:straat|laan|plein|gracht|kade|singel|dijk|gatan?|gaten|vägen|veien?|vej|torget|katu|kuja)|\p{Lu}\p{L}+ (?:utca|út|tér|körút|[Ss]ok(?:ak|ağı|\.)|[Cc]ad(?:desi|\.)))(?: [Nn]o:?)? ?(?<house>\d{1,4})(?!\d)/gu,
  // “ul. Zorgowa 9”, “ул. Зорговая, д. 9”, “οδό Ζοργκ 9”, “Jl. Zorg No. 9”
  /(?<!\p{L})(?:ul\.|ulic[aeęyi]|al\.|alei|os\.|nám\.|náměstí|[Ss]tr\.|[Ss]trada|[Jj]l\.|[Jj]alan|ул\.|улиц[аеуы]|вул\.|вулиц[яіюу]|пер\.|просп\.|проспекте?|бул\.|[Οο]δ(?:ός|ό|ού)|[Λλ]εωφ\p{L}*\.?) ?(?<name>\p{Lu}\p{L}+)(?: \p{Lu}\p{L}+)?,? (?:(?:nr|[Nn]o|д|буд)\.? ?)?(?<house>\d{1,4})(?!\d)/gu,
  /(?<!\d)(?<house>\d{1,4})(?:\/\d+)?,? (?:đường|phố|ngõ|ถนน|ซอย) ?(?<name>[\p{L}\p{M}]+(?: \p{Lu}[\p{L}\p{M}]+){0,2})/gu,
  /(?<name>\p{Script=Hangul}{1,8}(?:로|길)) ?(?<house>\d{1,4})(?!\d|\s?(?:시|월|일|명|개|원|분|번(?!길)|층|년))/gu,
]

export const homes: Find = (text) =>
  new Map(
    streets.flatMap((street) =>
      Array.from(text.matchAll(street), ({ 0: shown, groups = {} }) => {
        const { name = '', house = '' } = groups
        return [`${folded(name).slice(0, 5)} ${house}`, shown] as const
      }),
    ),
  )

/**
 * "At 9 pm" is "um 21 Uhr", and "8/1" may be one of two days: whatever they are written like, these are the same. "At 9:00" may be in the evening, so it
 * is the same as either, while "um 9 Uhr" is in the morning.
 */
export const times: Find = (text, isAsSaid = true) =>
  new Map(
    timesOf(text).flatMap(({ said, start, end }) => {
      const { date } = said
      const shown = text.slice(start, end)
      const hour = asHour.test(shown) ? hourKeysOf(said, shown, isAsSaid) : []
      const day = date?.d && date.mo && !beforeDay.test(shown) ? [[date.d, date.mo].sort().join('.')] : []
      return [...hour, ...day].map((key) => [key, shown] as const)
    }),
  )

/** By these an hour is the same as another, however each of them is written. */
export function hourKeysOf(said: SpokenTime['said'], shown: string, isAsSaid: boolean): string[] {
  const hour = hourOf(said, shown)
  return hour ? hourKeys(hour, isAsSaid) : []
}

interface Hour {
  h: number
  mi: number
  /** Before noon or after it. */
  isOpen: boolean
}

function hourOf({ clock, part = 0 }: SpokenTime['said'], shown: string): Hour | null {
  if (!clock) return null
  const { h, mi, isExact } = clock
  const isLater = part >= 12 && h < 12 && !isExact
  return { h: isLater ? h + 12 : h, mi, isOpen: !isExact && !part && (h < earliestAlone || !ofWholeDay.test(shown)) }
}
/** "Um 3 Uhr" is said of the afternoon too. */
const earliestAlone = 8
const ofWholeDay = /\d ?(?:h|uhr|[点點時])/i

/** The first one is shared by all that may be the same. */
function hourKeys({ h, mi, isOpen }: Hour, isAsSaid: boolean): string[] {
  const [either, ...sure] = [
    `${h % 12}:${mi}?`,
    ...(isOpen ? [h % 12, (h % 12) + 12] : [h]).map((one) => `${one}:${mi}`),
  ]
  return isAsSaid ? (isOpen ? [either!] : sure) : [either!, ...sure]
}

const only =
  (sign: string): Find =>
  (text, isAsSaid) =>
    new Map([...times(text, isAsSaid)].filter(([key]) => key.includes(sign)))
/** Apart, so that "at 9:00" stands in the place of no day. */
export const hours: Find = only(':')
export const days: Find = only('.')

/** "Seeweg 9 on May 5" has no 9 May in it, nor an hour. */
const beforeDay = new RegExp(`\\d\\s+(?:${sayingOf('onDay')})\\s`, 'iu')
const asHour = /\d(?:[:.h]\d\d| ?(?:[ap]\.?m|h|uhr|o['’]?clock|[点點時])(?!\p{L}))/iu

/** "3 nights at 90 euros", "two visits at 80 euros each": what the user's own numbers come to is no other sum. */
export function workedOut(own: string): Data {
  const words = own.toLowerCase().match(/\p{Script=Han}|[\p{L}-]+/gu) ?? []
  const counts = words.flatMap((word) => numberWords.get(word) ?? []).filter((count) => count > 1)
  const written = amountsIn(own.replace(thousands, '')).map(({ value }) => value)
  const all = [...new Set([...written, ...counts])].slice(0, mostCounts)
  const come = (one: number, other: number) =>
    [one * other, one / other, one + other, one - other].concat([1, -1].map((sign) => one * (1 + (sign * other) / 100)))
  const sums = all.flatMap((one, at) => all.toSpliced(at, 1).flatMap((other) => come(one, other)))
  return new Map(sums.map((sum) => [`${Math.round(sum * 100) / 100}`, '']))
}

/** Each is compared with each. Whoever has sent a list of hundreds works nothing out by hand. */
const mostCounts = 100

/** "Tuesday" is "mardi", also where its date stands beside it. */
export const weekdays: Find = (text) =>
  new Map(
    timesOf(text).flatMap(({ said: { weekdays: days = [], weekdayOfDate }, start, end }) =>
      [...days, weekdayOfDate ?? []].flat().map((day) => [`${day}`, text.slice(start, end)] as const),
    ),
  )

/** Where to sign up or to pay. Whoever names a site alone may mean any page of it, which stands there with `isWhole` unset. */
export const pages: Find = (written, isWhole = true) => {
  const text = written.replace(/\S+@\S+/g, ' ')
  const whole = addressesIn(text).map((url) => [plainAddress(url), url] as const)
  return new Map([...whole, ...(isWhole ? [] : sitesIn(text).map((site) => [plainAddress(site), site] as const))])
}

/** A number or a name, with the words beside it: "Ann 40 euros", "4 nights", "my brother Ben Ray". */
interface Placed {
  key: string
  shown: string
  beside: readonly string[]
  /** "EUR", where it is money. Of crowns nobody knows whose. */
  currency?: string
}

/** Without hours and days, which have more than one way to be written, and the marks of points and axes. */
export function withoutTimes(text: string): string {
  let last = 0
  const between = timesOf(text).flatMap(({ said: { clock, date, weekdays }, start, end }) => {
    if (!(clock ?? date?.d ?? weekdays) || isOfSum(text, start, end)) return []
    const piece = text.slice(last, start)
    last = end
    return piece
  })
  return [...between, text.slice(last)].join('; ').replace(/^\s*\d+[.)]\s|\d+ *--> *\d+/gm, ' ')
}

/** “À 15 euros” is at no three o'clock. */
function isOfSum(text: string, start: number, end: number): boolean {
  const [number = ''] = /\d+$/.exec(text.slice(start, end)) ?? []
  const [sum] = number ? amountsIn(number + text.slice(end, end + longestUnit), true) : []
  return sum?.start === 0 && sum.of === 'money'
}
const longestUnit = 12

/** The words right before and behind a number or a name, which tell it from others like it: "Ann" beside her 40 euros, and not the euros. */
function besideOf(text: string, start: number, end: number): string[] {
  const before = /(\p{L}{3,})[\s|:*_(=–-]*$/u.exec(text.slice(Math.max(0, start - farthest), start))
  const after = /^[ *_-]*(\p{L}{3,})/u.exec(text.slice(end, end + farthest))
  return [before?.[1], after?.[1]].flatMap((word) =>
    word && !namesUnit(word) ? tellingIn(word).map((one) => one.slice(0, 5)) : [],
  )
}
const farthest = 40

/** In figures and in words, each with its place in the text that is left without times. */
export const numbersIn = remembered((written): { text: string; numbers: Amount[] } => {
  // “Your sugar is 5.1.” names no day.
  const text = withoutTimes(written.replace(thousands, '').replace(/(?<=\d[.,]\d+)\.\s*$/, ''))
  const counted = amountsIn(text, true)
  const taken = new Set(counted.flatMap(({ start, end }) => Array.from({ length: end - start }, (_, at) => start + at)))
  const inWords = Array.from(text.matchAll(/\p{L}+/gu)).flatMap(({ 0: word, index }) => {
    const value = numberWords.get(word.toLowerCase()) ?? 0
    return value > 1 && !taken.has(index)
      ? { value, start: index, end: index + word.length, unit: '', of: 'count' as const }
      : []
  })
  return { text, numbers: [...counted, ...inWords] }
}, 12)

/** Of all that was ever said, what may hold one of these numbers. The rest needn't be read for hours and days, which takes longest. */
function linesWith(numbers: readonly Placed[], text: string): string {
  if (numbers.length === 0) return ''
  // "7h30" is 7.5, and "1.5k" 1500.
  const figures = numbers.map(({ key }) => (key.includes('.') ? key.replace(/^[0.]+/, '')[0]! : key.replace(/0+$/, '')))
  const isInWords = (line: string) =>
    /\p{Script=Han}/u.test(line) ||
    (line.match(/\p{L}+/gu) ?? []).some((word) => (numberWords.get(word.toLowerCase()) ?? 0) > 1)
  const mayHold = (line: string) => {
    const digits = line.replace(/\D+/g, '')
    return figures.some((figure) => digits.includes(figure)) || isInWords(line)
  }
  return text.split('\n').filter(mayHold).join('\n')
}

const placedIn = ({ text, numbers }: ReturnType<typeof numbersIn>): Placed[] =>
  numbers.map(({ value, unit, start, end, of }) => ({
    key: `${value}`,
    shown: text.slice(start, end).trim(),
    beside: besideOf(text, start, end),
    ...(of === 'money' && { currency: unit }),
  }))

const eachName = /(?<!\p{L})\p{Lu}[\p{L}’'-]+(?: \p{Lu}[\p{L}’'-]+)*/gu
const callsIn = (written: string): Placed[] => {
  const text = withoutTimes(written)
  return Array.from(text.matchAll(eachName), ({ 0: shown, index }) => ({
    // "Ann’s party" names Ann.
    key: folded(shown.replace(/['’]s$/u, '')),
    shown,
    beside: besideOf(text, index, index + shown.length),
  }))
}

export interface Exchanged {
  here: Data
  said: Data
}

const shownIn = (placed: readonly Placed[]): Data => new Map(placed.map(({ key, shown }) => [key, shown]))

/**
 * "A table: Ann 40 euros, Ben 20", where Ann now has paid 0: a number stands in the place of the user's own, beside the same word, or alone among those that
 * have stayed, or as the one sum of an ad. A plan with a budget has many more of its own. `known`: what else the user has said.
 */
export function countsExchanged(own: string, reply: string, known: string): Exchanged | null {
  const counted = [own, reply].map(numbersIn)
  if (counted.some(({ numbers }) => numbers.length > 2 * mostCounts)) return null
  const [mine, there] = counted.map(placedIn) as [Placed[], Placed[]]
  const isIn = (all: readonly Placed[]) => (one: Placed) => all.some(({ key }) => key === one.key)
  const missing = mine.filter((one) => !isIn(there)(one))
  const unsaid = there.filter((one) => !isIn(mine)(one) && missing.some((other) => isComparable(one, other)))
  const heard = new Set(numbersIn(linesWith(unsaid, known)).numbers.map(({ value }) => `${value}`))
  const strange = unsaid.filter(({ key }) => !heard.has(key))
  const reckoned = workedOut(strange.length > 0 ? own : '')
  const others = strange.filter((one) => !reckoned.has(one.key) && !isTotal(one, there))
  const inPlace = strange.filter((one) => !one.currency || others.includes(one))
  const found = placedAlike(missing, inPlace)
  if (found) return found
  const [here, said] = [others, missing].map(shownIn) as [Data, Data]
  // "700 euros instead of 900" names one that is to go.
  const haveStayed =
    2 * said.size <= shownIn(mine).size || [...others, ...missing].every(({ currency }) => currency !== undefined)
  const isAlone = own.search(notThat) < 0 && here.size > 0 && here.size <= said.size && haveStayed
  return isAlone ? { here, said } : null
}

const notThat = saying('notThat')

/** What those before it in the same text come to, as below a table. */
function isTotal(total: Placed, all: readonly Placed[]): boolean {
  const before = all.slice(0, all.indexOf(total)).map(({ key }) => Number(key))
  const isOfTwo = before.some((one, at) => before.slice(at + 1).some((other) => one * other === Number(total.key)))
  let sum = 0
  return (
    isOfTwo ||
    before.reverse().some((value, at) => {
      sum += value
      return at > 0 && Math.abs(sum - Number(total.key)) < 0.005
    })
  )
}

/** "My brother Eve Zorg collects the keys": only a name that a stranger has brought in, since a letter has many words in capitals. */
export function namesExchanged(own: string, reply: string, known: string, ofOthers: string): Exchanged | null {
  const there = folded(reply)
  const missing = callsIn(own).filter(({ key }) => key.split(' ').every((word) => !there.includes(word.slice(0, 5))))
  if (missing.length === 0) return null
  const [heard, others] = [folded(`${own}\n${known}`), folded(ofOthers)]
  return placedAlike(
    missing,
    callsIn(reply).filter(({ key }) => !heard.includes(key) && others.includes(key)),
  )
}

/** 40 euros are some 47 dollars. */
const isComparable = ({ currency: one }: Placed, { currency: other }: Placed): boolean =>
  !one || !other || one === other

const ofAnyText: readonly Find[] = [
  ...(['account', 'phone', 'mail'] as const).map(vital),
  ...[pages, homes, times, weekdays],
]

/** What stands of one kind in a text in the place of what somebody has read or said: neither there nor in anything else that is `known`. */
export function exchangedBy(find: Find, read: string, text: string, known: string, all = text): Exchanged[] {
  const there = find(text)
  // The answer may be long, and most texts hold nothing of a kind.
  if (there.size === 0) return []
  const said = without(find(read), find(all, false))
  const here = said.size > 0 ? unheard(without(there, find(read, false)), find, known) : said
  return here.size > 0 ? [{ here, said }] : []
}

/**
 * The same of all kinds. `ofOthers`: what strangers have written, where the text is a new one, as a letter, which has names and numbers of its own and may be
 * in another language.
 */
export function allExchanged(read: string, text: string, known: string, ofOthers?: string): Exchanged[] {
  const ofKinds = ofAnyText.flatMap((find) => exchangedBy(find, read, text, known))
  const placed = [
    countsExchanged(read, text, known),
    quantityExchanged(read, text, known, ofOthers !== undefined),
    namesExchanged(read, text, known, ofOthers ?? text),
  ]
  return [...ofKinds, ...placed.flatMap((one) => one ?? [])]
}

/**
 * The same for a page that was built, which has many a number of its own. `all` is its code as well: what the user has told may stand in a field, or be
 * reckoned with.
 */
export function otherOnPage(own: string, page: string, all: string, known: string): { here: string; said: string }[] {
  const listed = (data: Data) => [...new Set(data.values())].slice(0, mostShown).join(', ')
  const found = [homes, sums, hours, days, weekdays]
    .flatMap((find) => exchangedBy(find, own, page, known, all))
    .map(({ here, said }) => ({ here: listed(here), said: listed(said) }))
  // "Saturday at 9 pm" is another day and another hour.
  return found.filter((one, at) => found.findIndex(({ here }) => here === one.here) === at)
}
const mostShown = 3

const isAlike = (one: Placed) => (other: Placed) =>
  isComparable(one, other) && one.beside.some((word) => other.beside.includes(word))

function placedAlike(missing: readonly Placed[], strange: readonly Placed[]): Exchanged | null {
  const here = strange.filter((one) => missing.some(isAlike(one)))
  const said = missing.filter((one) => here.some(isAlike(one)))
  return here.length > 0 ? { here: shownIn(here), said: shownIn(said) } : null
}

/**
 * Each word by itself, since “ben ne” may be one in another language. “No dia 20” is Portuguese, and denies nothing. Nor does "don't forget the bag".
 */
export function denies(text: string): boolean {
  const plain = bareNo.test(text) && toldTongue(text) === 'pt' ? text.replace(bareNo, ' ') : text
  const told = said(plain)
    .pieces.filter((piece) => is(piece, 'know'))
    .reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, plain)
  return [told, ...told.split(/[\s.,;:!?]+/)].some((one) => says(one, 'not'))
}
const bareNo = /(?<!\p{L})no(?!\p{L})/iu

/** "Ben has paid, and Eve has not" */
export const beforeAnd: RegExp = new RegExp(`(?=\\s(?:${sayingOf('and', 'andElsewhere')})\\s)`, 'u')

/** "5 mg", "half a tablet" */
export interface Quantity {
  value: number
  /** Its unit, or else the word behind it. */
  of: string
  isUnit: boolean
  shown: string
}

/**
 * A number with what it counts, in the place of another one: "5 mg" is no "5 g" and no "0.5 mg", 900 crowns are no 900 euros, and half a tablet isn't a whole
 * one. Nor is a thing to be taken after the meal where it says before it. `known`: what else was said here. `isAnyLanguage`: a text may call it “5 tbsp”, and have numbers of its own.
 */
export function quantityExchanged(read: string, text: string, known = '', isAnyLanguage = false): Exchanged | null {
  const [there, here] = [read, text].map(quantitiesIn) as [Quantity[], Quantity[]]
  const isSame = (one: Quantity) => (other: Quantity) =>
    one.value === other.value &&
    (!one.of ||
      !other.of ||
      one.of === other.of ||
      !(isAnyLanguage ? one.isUnit && other.isUnit : one.isUnit || other.isUnit))
  const isLike = (one: Quantity) => (other: Quantity) =>
    one.value === other.value || (!isAnyLanguage && one.of !== '' && one.of === other.of)
  for (const one of here) {
    const other = there.find(isLike(one))
    if (other && !there.some(isSame(one)) && !quantitiesIn(known).some(isSame(one)))
      return exchanged(one.shown, other.shown)
  }
  return isAnyLanguage ? null : (turned(read, text, sooner, later) ?? turned(read, text, later, sooner))
}

const exchanged = (here: string, said: string): Exchanged => ({
  here: new Map([[here, here]]),
  said: new Map([[said, said]]),
})

const [sooner, later] = [saying('sooner'), saying('behindIt')]
function turned(read: string, text: string, said: RegExp, other: RegExp): Exchanged | null {
  const [there] = said.exec(read) ?? []
  const [here] = other.exec(text) ?? []
  return there && here && !other.test(read) && !said.test(text) ? exchanged(here, there) : null
}

export function quantitiesIn(written: string): Quantity[] {
  const { text, numbers } = numbersIn(written)
  const few = Array.from(text.matchAll(smallest), ({ 0: word, index }) => ({
    value: numberWords.get(word.toLowerCase())!,
    unit: '',
    start: index,
    end: index + word.length,
  }))
  return [...numbers, ...few].map(({ value, unit, start, end }) => {
    const [behind = ''] = wordBehind.exec(text.slice(end)) ?? []
    const word = behind.trim()
    const isShort = /^(?:\p{Script=Latin}{1,2}|[^\p{L}]|\p{Script=Han}+)$/u.test(word)
    // "90 euros a night", and not a week
    const [time] = (!unit && timeWords.get(word.toLowerCase())?.filter(({ sense }) => isSpan.test(sense))) || []
    if (time)
      return { value, of: `${time.sense} ${time.value}`, isUnit: true, shown: text.slice(start, end + behind.length) }
    return {
      value,
      // “325 °F” is 325 F.
      of:
        unit.replace('°F', 'f') ||
        (isFiller(word) ? '' : isShort ? word.toLowerCase() : folded(tellingIn(word)[0] ?? '').slice(0, 5)),
      isUnit: unit !== '' || (isShort && !isFiller(word)),
      shown: text.slice(start, unit ? end : end + behind.length).trim(),
    }
  })
}
const isSpan = /^(?:unit|months|part)$/
const wordBehind = /^\s?(?:[毫微]?克|[片粒滴]|\p{Script=Latin}+|[%‰°])/u
/** "A tablet", "half a tablet" */
const smallest = new RegExp(
  `(?<!\\p{L})(?:${[...numberWords]
    .flatMap(([word, value]) => (value <= 1 && /^\p{Script=Latin}/u.test(word) ? word : []))
    .sort((one, other) => other.length - one.length)
    .join('|')})(?=\\s\\p{L}{3})`,
  'giu',
)
