import { literal } from '#rules/language/literal'
import { listed } from '#rules/phrases'
import { money } from '#rules/records/markets'
import { inFiguresWithPlaces } from '#rules/records/spoken-numbers'

/** Numbers with what they count, as people write them: "10 km", "7h30", "zwölf Euro", "跑了5公里". */

export type Dimension =
  'distance' | 'time' | 'weight' | 'volume' | 'steps' | 'beats' | 'sugar' | 'celsius' | 'fahrenheit' | 'money' | 'count'

export interface Amount {
  value: number
  /** "km", "EUR", or nothing for a plain number. */
  unit: string
  of: Dimension
  /** Where it stands in the text. */
  start: number
  end: number
}

interface Unit {
  of: Dimension
  /** In the unit of its dimension that stands first. */
  worth: number
  words: string
}

const units: ReadonlyMap<string, Unit> = new Map(
  Object.entries({
    km: {
      of: 'distance',
      worth: 1,
      words: `km, kms, k, kilometer, kilometers, kilometre, kilometres, kilometern, kilómetro, kilómetros, kilometros, kilomètre,
      kilomètres, chilometri, quilómetros, quilômetros, км, 公里, 千米, キロ, 킬로미터, 킬로`,
    },
    m: {
      of: 'distance',
      worth: 0.001,
      words: 'm, meter, meters, metre, metres, metern, metros, mètres, metri, 米, メートル, 미터',
    },
    mi: {
      of: 'distance',
      worth: 1.609344,
      words: 'mi, mile, miles, meile, meilen, milla, millas, miglia, milhas, 英里, マイル',
    },
    h: {
      of: 'time',
      worth: 1,
      words: `h, hr, hrs, hour, hours, std, stunde, stunden, hora, horas, heure, heures, ora, ore, godz, godzina, godziny, godzin, час, часа, часов, 小时, 小時, 个小时,
      時間, 시간`,
    },
    min: {
      of: 'time',
      worth: 1 / 60,
      words: 'min, mins, minute, minutes, minuten, minuto, minutos, minuti, минут, 分钟, 分鐘, 分, 분',
    },
    kg: {
      of: 'weight',
      worth: 1,
      words: 'kg, kgs, kilo, kilos, kilogram, kilograms, kilogramm, кг, 公斤, 千克, キログラム, 킬로그램',
    },
    lb: { of: 'weight', worth: 0.45359237, words: 'lb, lbs, pound, pounds, libras' },
    l: {
      of: 'volume',
      worth: 1,
      words: 'l, liter, liters, litre, litres, litern, litro, litros, litri, 升, リットル, 리터',
    },
    ml: { of: 'volume', worth: 0.001, words: 'ml, milliliter, millilitres, milliliters, 毫升' },
    steps: {
      of: 'steps',
      worth: 1,
      words: 'step, steps, schritt, schritte, schritten, pasos, pas, passi, passos, шагов, 步, 歩, 걸음',
    },
    bpm: { of: 'beats', worth: 1, words: 'bpm, beats, schläge' },
    'mg/dl': { of: 'sugar', worth: 1, words: 'mg/dl, mg per dl' },
    'g/l': { of: 'sugar', worth: 100, words: 'g/l, g par litre, grammes par litre' },
    'mmol/l': { of: 'sugar', worth: 18.016, words: 'mmol/l, mmol, mmol per litre, mmol per liter' },
    // No factor leads from the one to the other.
    '°C': { of: 'celsius', worth: 1, words: '°c, ° c, degrees celsius, grad celsius, ℃, 摄氏度' },
    '°F': { of: 'fahrenheit', worth: 1, words: '°f, ° f, degrees fahrenheit, grad fahrenheit, ℉, 华氏度' },
  } satisfies Record<string, Unit>),
)

/** "kilómetros", "euros". */
export function namesUnit(word: string): boolean {
  return [...unitNames, ...moneyNames].some(([name]) => name === word.toLowerCase())
}

/** The unit that a text speaks of without a number: "how many hours". */
export function unitNamed(text: string): string {
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  return words.flatMap((word) => unitNames.find(([name]) => name === word)?.[1] ?? [])[0] ?? ''
}

export function isUnit(unit: string): boolean {
  return units.has(unit)
}

export function dimensionOf(unit: string): Dimension {
  return units.get(unit)?.of ?? 'count'
}

/** Between units of one dimension. */
export function convert(value: number, from: string, to: string): number {
  return (value * (units.get(from)?.worth ?? 1)) / (units.get(to)?.worth ?? 1)
}

type Names = readonly (readonly [name: string, unit: string])[]
const namesOf = (words: string, unit: string) => listed(words.replace(/\s+/g, ' ')).map((name) => [name, unit] as const)
/** The longest first: "分钟" before "分", and "canadian dollar" before "dollar". */
const sorted = (names: Names) => names.toSorted(([one], [other]) => other.length - one.length)

const unitNames = sorted([...units].flatMap(([unit, { words }]) => namesOf(words, unit)))
/** What people say beside the names by which rates are asked for. What several countries call theirs tells no currency. */
const everydayMoney: readonly (readonly [code: string, names: string])[] = [
  ['CNY', '元, 块, 块钱, ￥'],
  ['JPY', '¥'],
  ['KES', 'shilling, shillings, ksh'],
  ['GBP', 'quid, funt, funty, funtów'],
  ['INR', 'rs'],
  ['PLN', 'złote'],
  ['CZK', 'koruna, koruny, korun'],
  ['HUF', 'ft, forint, forintot, forintért'],
  ['RON', 'lei, leu'],
  ['SEK', 'krona, kronor'],
  ['RUB', '₽, руб, рубль, рубля, рублей'],
  ['UAH', '₴, грн, гривен, гривень'],
  ['TRY', '₺, tl, lira, liraya, lirayı, liradan'],
  ['KRW', '₩, 원, won'],
  ['', 'kr, krone, kroner, franc, francs, franchi'],
]
const moneyNames = sorted([...money, ...everydayMoney].flatMap(([code, names]) => namesOf(names, code)))
/** "9100 pas" are steps and "5 pas chers" aren't; team 5 won, and paid nothing; nobody bakes with 900 TL of sugar, and who has climbed 1500 ft has paid no forints. */
const isMeant: Readonly<Record<string, (value: number, text: string) => boolean>> = {
  pas: (value) => value >= 100,
  tl: (value) => value >= 20,
  won: (value) => value >= 1000,
  ft: (_, text) => /\d\s?Ft(?!\p{L})|[áéíóöőúüű]/u.test(text),
}

export const numberWords: ReadonlyMap<string, number> = new Map(
  Object.entries({
    0.5: 'half an, half a, eine halbe, media, une demi, 半',
    1: 'one, an, a, ein, eine, einen, einem, un, una, une, um, uma, 一',
    1.5: 'one and a half, eineinhalb, anderthalb',
    2: 'two, zwei, dos, deux, due, dois, duas, 二, 两, 兩',
    3: 'three, drei, tres, trois, tre, três, 三',
    4: 'four, vier, cuatro, quatre, quattro, quatro, 四',
    5: 'five, fünf, cinco, cinq, cinque, 五',
    6: 'six, sechs, seis, sei, 六',
    7: 'seven, sieben, siete, sept, sette, sete, 七',
    8: 'eight, acht, ocho, huit, otto, oito, 八',
    9: 'nine, neun, nueve, neuf, nove, 九',
    10: 'ten, zehn, diez, dix, dieci, dez, 十',
    11: 'eleven, elf, once, onze',
    12: 'twelve, zwölf, doce, douze, doze',
    15: 'fifteen, fünfzehn, quince, quinze',
    20: 'twenty, zwanzig, veinte, vingt, venti, vinte, 二十',
    30: 'thirty, dreißig, treinta, trente, trenta, trinta, 三十',
    40: 'forty, vierzig, cuarenta, quarante, quaranta, quarenta',
    45: 'forty-five, fünfundvierzig',
    50: 'fifty, fünfzig, cincuenta, cinquante, cinquanta, cinquenta',
    60: 'sixty, sechzig, sesenta, soixante, sessanta, sessenta',
    70: 'seventy, siebzig, setenta, settanta',
    80: 'eighty, achtzig, ochenta, ottanta, oitenta',
    90: 'ninety, neunzig, noventa, novanta',
    100: 'a hundred, hundred, hundert, cien, cent',
  }).flatMap(([value, names]) => listed(names).map((name) => [name, Number(value)] as const)),
)
const spelt = Array.from(numberWords.keys())
  .sort((one, other) => other.length - one.length)
  .join('|')
const sign = String.raw`(?<sign>r\$|us\$|[€$£¥￥₹₺₩₽₴]|(?<!\d\s?)(?:eur|usd|gbp|chf|sek|nok|dkk|pln|kr|rs|tl)\.?(?=\s?\d))?\s?`
/** "2 350 kr", "1 250,50 €", "12 400 pas". Of "2 200 g steaks" nobody knows that. */
const inGroups = String.raw`\d{1,3}(?:[ \u00A0\u202F]\d{3})+(?:[.,]\d\d)?(?=\s?(?:${[...moneyNames.map(([name]) => name), ...listed(units.get('steps')!.words)].map(literal).join('|')})(?!\p{L}))`
const digits = String.raw`(?<![\p{Script=Latin}\p{N}.,:/-])(?<minus>[-−](?=\d))?(?:${sign})(?<digits>${inGroups}|\d[\d.,'’]{0,15}\d|\d)(?![\d:/]|[.,]\d|(?:st|nd|rd|th)(?!\p{L}))(?<half>\s?½| and a half)?(?<large>\s?[만万萬](?:\s?(?:\d\s?[천千]|\d,\d{3}|\d{3,4})(?![\d,]))?|[천千](?=\s?[원円元块塊]))?`
/** "7h30", and "7:30 hours", which without its unit is a time of the day. */
const clock = String.raw`(?<![\d:])(?<hours>\d{1,2})(?:h|:(?=[0-5]\d\s*(?:h\b|hours|stunden|std|horas|heures|小时|時間)))(?<minutes>[0-5]\d)(?![\d:])`
const word = String.raw`(?<![\p{L}\p{N}])(?<word>${spelt})(?=\s|\p{Script=Han})|(?<=\p{Script=Han})(?<han>[二两兩三四五六七八九]?十|[一二两兩三四五六七八九半])`
const amount = new RegExp(`${clock}|${digits}|${word}`, 'giu')

/** All that a text counts, in its order, also where it was dictated: "dreihundertsechzig Euro". `isSpent` reads "pounds" as money. */
export function amountsIn(text: string, isSpent = false): Amount[] {
  const { told, placeOf } = inFiguresWithPlaces(text)
  const found = countedIn(told, isSpent)
  if (told === text) return found
  return found.map((one) => ({ ...one, start: placeOf(one.start), end: placeOf(one.end) }))
}

function countedIn(text: string, isSpent: boolean): Amount[] {
  const found: Amount[] = []
  for (const { 0: whole, index, groups = {} } of text.matchAll(amount)) {
    if (index < (found.at(-1)?.end ?? 0)) continue
    const isWritten = groups.digits !== undefined || groups.hours !== undefined
    const tens = groups.word ? tensBefore(text.slice(0, index), numberIn(groups)) : null
    let value = (numberIn(groups) + (tens?.value ?? 0)) * (groups.minus ? -1 : 1)
    const from = index + whole.length
    const sign = groups.sign?.toLowerCase().replace(/\.$/, '')
    const before = moneyNames.find(([name]) => name === sign)
    const behind = before ? null : unitAfter(text, from, isSpent)
    const [name = ''] = (behind && /\p{L}+$/u.exec(text.slice(from, behind.end))) ?? []
    const after = isMeant[name.toLowerCase()]?.(Math.abs(value), text) === false ? null : behind
    // "One of them" and "a run" count nothing.
    if (Number.isNaN(value) || (!isWritten && !after)) continue
    if (groups.minus && !isBelowZero(text.slice(0, index), text.slice(from), after)) continue
    if (isEach.test(whole) && (found.at(-1)?.end === index - 1 || /\d $/.test(text.slice(0, index)))) continue
    const unit = before ? before[1] : (after?.unit ?? (groups.hours ? 'h' : ''))
    // "Sept heures et demie"
    const behindUnit = halfBehind[unit === 'h' ? 'ofHour' : 'ofOther']
    const [rest = ''] = (after && behindUnit.exec(text.slice(after.end))) ?? []
    if (rest) value += 0.5
    const end = (after?.end ?? from) + rest.length
    const last = found.at(-1)
    if (last?.unit === 'h' && isRestOfHour(text.slice(last.end, index)) && (unit === 'min' || (!unit && value < 60))) {
      Object.assign(last, { value: last.value + value / 60, end })
    } else if (last?.of === 'money' && !after && isCents(text, last, index, whole)) {
      Object.assign(last, { value: last.value + value / 100, end })
    } else {
      const of = (before || after) && !units.has(unit) ? 'money' : dimensionOf(unit)
      found.push({ value, unit, of, start: tens?.start ?? index, end })
    }
  }
  return found
}

/** Of an hour and of a kilo it has two forms: in "2 kg y media docena", something else is halved. */
const halfBehind = {
  ofHour: /^ (?:and a half|et demie|y media|e mezz[ao]|e meia)(?!\p{L})|^ ?半|^ ?반(?!\p{L})/iu,
  ofOther: /^ (?:and a half|et demi|y medio|e mezzo|e meio)(?![\p{L}-])|^半(?![价價額成])/iu,
}

/** "Freezer -18", "-5 °C", "-20 and 4". Of "-3 eggs", "2 -18" and "-5%" it isn't known what they count. */
const isBelowZero = (before: string, behind: string, after: { unit: string } | null): boolean =>
  after ? after.unit.startsWith('°') : /(?:^|\p{L}:?\s)$/u.test(before) && standsAlone.test(behind)
const standsAlone = /^(?:[\s.,;!?]*$|[\s.,;!?/]+[-\d]|\s(?:and|und|y|e|et|en|i)\s-?\d)/iu

/** "12 km at 5:05 a km" and "2 euros a kilo" tell what each of them takes. */
const isEach = /^an?$/i

/** "Thirty-five pounds", "treinta y cinco euros": not five of them. */
function tensBefore(text: string, ones: number): { value: number; start: number } | null {
  const found = /(?<!\p{L})(\p{L}+)(?:-|\s(?:(?:y|e|et)\s)?)$/u.exec(text)
  const value = numberWords.get((found?.[1] ?? '').toLowerCase()) ?? 0
  const isTens = value >= 20 && value < 100 && value % 10 === 0
  return found && isTens && ones < 10 && Number.isInteger(ones) ? { value, start: found.index } : null
}

/** Of "by June 10 km" the month is left: ten is no day of it. Hours and days stay, since they may be a time. */
export function withoutMeasures(text: string): string {
  const counted = amountsIn(text).filter(({ unit, of }) => unit && of !== 'time')
  return counted.reduceRight((left, { start, end }) => `${left.slice(0, start)} … ${left.slice(end)}`, text)
}

/** "32 pounds 50", as it is dictated */
const isCents = (text: string, { value, end }: Amount, index: number, cents: string): boolean =>
  Number.isInteger(value) && /^\d\d$/.test(cents.trim()) && /^(?: and)? ?$/.test(text.slice(end, index))

/** "7 hours and 30 minutes", "7h30". */
const isRestOfHour = (between: string) => /^\s*(?:and|und|y|et|e)?\s*$/i.test(between)

/** "50만원", "2万5千円", "1万2,500円" */
function inLarge(value: number, large: string): number {
  const [rest = ''] = /\d[\d,]*/.exec(large) ?? []
  const each = /^[천千]/.test(large) ? 1000 : 10_000
  return Math.round(value * each) + Number(rest.replace(',', '')) * (/\d\s?[천千]$/.test(large) ? 1000 : 1)
}

function numberIn({ digits = '', half, large, hours, minutes, word, han }: Record<string, string | undefined>): number {
  if (hours) return Number(hours) + Number(minutes) / 60
  if (digits && large) return inLarge(numberOf(digits), large.trim())
  if (digits) return numberOf(digits) + (half ? 0.5 : 0)
  if (word) return numberWords.get(word.toLowerCase()) ?? Number.NaN
  const [tens, ones = ''] = (han ?? '').includes('十') ? han!.split('十') : ['', han]
  return han?.includes('十') ? (numberWords.get(tens!) ?? 1) * 10 : (numberWords.get(ones) ?? Number.NaN)
}

/** As people write them: "1,500.50", ".5". */
export const writtenNumber = /(?:(?<![\p{L}\p{N}.,])[.,])?\d(?:[\d.,']*\d)?/gu

/** "10.000" and "1,000" are thousands, "7,5", "0.125" and ".125" parts of one. */
export function numberOf(written: string): number {
  const text = written.replace(/['’\s]/g, '')
  const last = Math.max(text.lastIndexOf('.'), text.lastIndexOf(','))
  if (last < 0) return Number(text)
  const [whole, rest] = [text.slice(0, last), text.slice(last + 1)]
  const hasOther = /[.,]/.test(whole)
  const isThousand = rest.length === 3 && Number(whole) !== 0 && (!hasOther || whole.includes(text[last]!))
  return Number(isThousand ? text.replace(/[.,]/g, '') : `${whole.replace(/[.,]/g, '')}.${rest}`)
}

function unitAfter(text: string, from: number, isSpent: boolean): { unit: string; end: number } | null {
  const blank = /^(?:\s|-)?/.exec(text.slice(from, from + 1))![0].length
  const rest = text.slice(from + blank, from + blank + 30).toLowerCase()
  const names = isSpent ? [...moneyNames, ...unitNames] : [...unitNames, ...moneyNames]
  const found = names.find(([name]) => rest.startsWith(name) && !isWithinWord(name, rest[name.length]))
  return found ? { unit: found[1], end: from + blank + found[0].length } : null
}

/** "7h30" ends a unit as a blank does, and Chinese puts none. */
const isWithinWord = (name: string, next = '') =>
  /^[\p{L}\p{M}]$/u.test(next) && /[\p{Script=Latin}\p{Script=Cyrillic}]$/u.test(name) && !/\p{Script=Han}/u.test(next)
