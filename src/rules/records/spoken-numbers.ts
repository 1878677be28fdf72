import { listed } from '#rules/phrases'

/** As phones write down what somebody dictates: "eighty four point six", "hundertsiebenundachtzig". One language says them the other way round. */
const words: ReadonlyMap<string, number> = new Map(
  Object.entries({
    0: 'zero, null, cero, zéro',
    1: 'one, ein, eins, uno, un, une, um, uma',
    2: 'two, zwei, zwo, dos, deux, due, dois, duas',
    3: 'three, drei, tres, trois, tre, três',
    4: 'four, vier, cuatro, quatre, quattro, quatro',
    5: 'five, fünf, cinco, cinq, cinque',
    6: 'six, sechs, seis, sei',
    7: 'seven, sieben, siete, sept, sette, sete',
    8: 'eight, acht, ocho, huit, otto, oito',
    9: 'nine, neun, nueve, neuf, nove',
    10: 'ten, zehn, diez, dix, dieci, dez',
    11: 'eleven, elf, once, onze, undici',
    12: 'twelve, zwölf, doce, douze, doze, dodici',
    13: 'thirteen, dreizehn, trece, treize, tredici, treze',
    14: 'fourteen, vierzehn, catorce, quatorze, quattordici, catorze',
    15: 'fifteen, fünfzehn, fuffzehn, quince, quinze, quindici',
    16: 'sixteen, sechzehn, dieciséis, seize, sedici, dezasseis, dezesseis',
    17: 'seventeen, siebzehn, diecisiete, diciassette, dezassete, dezessete',
    18: 'eighteen, achtzehn, dieciocho, diciotto, dezoito',
    19: 'nineteen, neunzehn, diecinueve, diciannove, dezanove, dezenove',
    20: 'twenty, zwanzig, veinte, veinti, vingt, vingts, venti, vent, vinte',
    30: 'thirty, dreißig, dreissig, treinta, trente, trenta, trent, trinta',
    40: 'forty, vierzig, cuarenta, quarante, quaranta, quarant, quarenta',
    50: 'fifty, fünfzig, fuffzig, cincuenta, cinquante, cinquanta, cinquant, cinquenta',
    60: 'sixty, sechzig, sesenta, soixante, sessanta, sessant, sessenta',
    70: 'seventy, siebzig, setenta, settanta, settant',
    80: 'eighty, achtzig, ochenta, ottanta, ottant, oitenta',
    90: 'ninety, neunzig, noventa, novanta, novant',
    100: 'hundred, hundert, cien, ciento, cent, cents, cento, cem',
    200: 'doscientos, doscientas, duzentos, duzentas',
    300: 'trescientos, trescientas, trezentos, trezentas',
    400: 'cuatrocientos, cuatrocientas, quatrocentos, quatrocentas',
    500: 'quinientos, quinientas, quinhentos, quinhentas',
    600: 'seiscientos, seiscientas, seiscentos, seiscentas',
    700: 'setecientos, setecientas, setecentos, setecentas',
    800: 'ochocientos, ochocientas, oitocentos, oitocentas',
    900: 'novecientos, novecientas, novecentos, novecentas',
    1000: 'thousand, tausend, mil, mille, mila',
  }).flatMap(([value, names]) => listed(names).map((name) => [name, Number(value)] as const)),
)
const oneWord = [...words.keys()]
  .sort((one, other) => other.length - one.length)
  .join('|')
  // "Centottanta" leaves out an o.
  .replace('|cento|', '|cento(?!ttant)|')
const parts = new RegExp(`(${oneWord})(und(?=\\p{L}))?`, 'gu')
const isNumber = new RegExp(`^(?:(?:${oneWord})(?:und(?=\\p{L}))?)+$`, 'u')

const anyNumber = new RegExp(oneWord, 'iu')

/** From here on a number in words can hardly be anything else: "once" and "six" may be. */
const sure = 13

interface Run {
  total: number
  /** Below the thousands. */
  rest: number
  count: number
  end: number
}

/** What stands between two places of a text, and what that is in figures. */
interface Spoken {
  start: number
  end: number
  told: string
}

/** "I've spent two hundred and sixty five pounds" has 265 pounds. Times of the day are left to those who read them. */
export const inFigures = (text: string): string => told(text, spokenIn(text))

const told = (text: string, spoken: readonly Spoken[]): string =>
  spoken.reduceRight((left, { start, end, told }) => left.slice(0, start) + told + left.slice(end), text)

/** "Vier zwanzig", "siebenundvierzig elf": where a text is known to tell a price or a code, the small ones are numbers as well. */
export const allInFigures = (text: string): string => told(text, spokenIn(text, 2))

/** The same, with the way back to where each sign of it stood. */
export function inFiguresWithPlaces(text: string): { told: string; placeOf: (at: number) => number } {
  const spoken = spokenIn(text)
  const placeOf = (at: number) => {
    let grown = 0
    for (const { start, end, told } of spoken) {
      const from = start + grown
      if (at <= from) break
      if (at < from + told.length) return start
      grown += told.length - (end - start)
    }
    return at - grown
  }
  return { told: inFigures(text), placeOf }
}

const signs = '零一二三四五六七八九'
const eachOf: Readonly<Record<string, number>> = { 十: 10, 百: 100, 千: 1000, 万: 10_000, 萬: 10_000 }
/** "二十五块", "三千円", and not the end of "3千円". Without what it counts, "八百屋" sells vegetables. */
const ofEast =
  /(?<![零〇一二两兩三四五六七八九十百千万萬第]|\d\s?)(?:[十百千]|[一二两兩三四五六七八九十][零〇一二两兩三四五六七八九十百千万萬]+)(?=\s?(?:[块塊元円圆圓斤步歩]|公里|公斤|千克|分[钟鐘]|个?小[时時]|時間|毫升|キロ))/gu

function valueOfEast(said: string): number {
  let [whole, part, digit, next] = [0, 0, 0, 1]
  for (const sign of said.replace(/[两兩]/gu, '二').replaceAll('〇', '零')) {
    const each = eachOf[sign]
    if (!each) {
      // "三五块" are three to five.
      if (digit > 0) return Number.NaN
      digit = signs.indexOf(sign)
      if (digit === 0) next = 1
      continue
    }
    if (each === 10_000) [whole, part] = [(part + digit) * each, 0]
    else part += (digit || 1) * each
    ;[digit, next] = [0, each / 10]
  }
  // "两百三" are 230.
  return whole + part + digit * next
}

/** "七个半小时" */
const hoursAndHalf = /(?<![\d.第])(\d{1,2}|[一二两兩三四五六七八九十]{1,3})[个個]半(?=小[时時])/gu

const spokenInEast = (text: string): Spoken[] =>
  [
    ...Array.from(text.matchAll(hoursAndHalf), ({ 0: said, 1: count = '', index }) => ({
      start: index,
      end: index + said.length,
      told: `${/\d/.test(count) ? count : valueOfEast(count)}.5`,
    })),
    ...Array.from(text.matchAll(ofEast), ({ 0: said, index }) => ({
      start: index,
      end: index + said.length,
      told: String(valueOfEast(said)),
    })),
  ].filter(({ told }) => !told.startsWith('NaN'))

const spokenIn = (text: string, least = sure): Spoken[] =>
  [...spokenInWest(text, least), ...spokenInEast(text)].toSorted((one, other) => one.start - other.start)

function spokenInWest(text: string, least: number): Spoken[] {
  if (!anyNumber.test(text)) return []
  const tokens = Array.from(text.matchAll(/\p{L}+/gu), ({ 0: word, index }) => ({
    word: word.toLowerCase(),
    start: index,
    end: index + word.length,
  }))
  const spoken: Spoken[] = []
  for (let at = 0; at < tokens.length; at += 1) {
    const first = tokens[at]!
    const run: Run = { total: 0, rest: 0, count: 0, end: at }
    for (let next = at; next < tokens.length; next += 1) {
      const { word, start } = tokens[next]!
      const isNear = next === at || /^[\s-]$/.test(text.slice(tokens[next - 1]!.end, start))
      const isLink = run.count > 0 && (links.test(word) || (word === 'and' && run.rest % 100 === 0))
      // "A hundred"
      const isArticle = next === at && word === 'a' && tokens[at + 1]?.word === 'hundred'
      if (!isNear || !(isArticle || isLink || add(run, word, next + 1))) break
    }
    const half = run.count < 2 && halves.exec(first.word)
    if (half) {
      spoken.push({ start: first.start, end: first.end, told: `${words.get(half[1]!)}.5` })
      continue
    }
    const value = run.total + run.rest
    if (run.count === 0 || (run.count === 1 && mayBeElse.test(first.word))) continue
    const decimals = decimalsAt(tokens.slice(run.end).map(({ word }) => word))
    if (value < least && !decimals) continue
    const end = run.end + (decimals?.length ?? 0)
    spoken.push({ start: first.start, end: tokens[end - 1]!.end, told: `${value}${decimals?.said ?? ''}` })
    at = end - 1
  }
  return spoken
}
/** "Viereinhalb Stunden" */
const halves = new RegExp(`^(${oneWord})einhalb$`, 'u')
/** "A cent", "mil gracias", and a girl called Mila */
const mayBeElse = /^(?:cents?|mil|mille|mila)$/
const links = /^(?:y|e|et)$/
const points = /^(?:point|komma|coma|virgule|virgola|vírgula)$/

/** Whether the number goes on with this word. "Seven forty five" is no number. */
function add(run: Run, word: string, end: number): boolean {
  if (!isNumber.test(word)) return false
  const next = { ...run }
  let isTurned = false
  for (const [, name = '', link] of word.matchAll(parts)) {
    if (!joins(next, words.get(name)!, isTurned)) return false
    isTurned = link !== undefined
  }
  Object.assign(run, next, { count: run.count + 1, end })
  return true
}

function joins(run: Run, value: number, isTurned: boolean): boolean {
  const [tens, hundreds] = [run.rest % 100, run.rest >= 100]
  if (value === 1000) {
    if (run.total > 0) return false
    Object.assign(run, { total: (run.rest || 1) * 1000, rest: 0 })
    return true
  }
  if (value === 100) {
    // "Fifteen hundred", "elfhundert"
    if (hundreds || (tens > 9 && tens % 10 === 0)) return false
    run.rest = (tens || 1) * 100
    return true
  }
  // "Quatre-vingt-dix-sept", "soixante-dix", and "siebenundachtzig"
  const isFour = tens === 4 && value === 20
  const isOver = (tens === 60 || tens === 80) && value > 9 && value < 20
  const isFree =
    value > 100
      ? run.rest === 0
      : value < 10
        ? tens % 10 === 0 && tens !== 10
        : tens === 0 || isOver || (isTurned && tens < 10 && value > 19)
  if (!isFree && !isFour && !(tens === 70 && value < 10)) return false
  run.rest += isFour ? 76 : value
  return true
}

/** "Point six", "komma zwei fünf", "and a half" */
function decimalsAt([point = '', ...digits]: readonly string[]): { said: string; length: number } | null {
  if (point === 'and' && digits[0] === 'a' && digits[1] === 'half') return { said: '.5', length: 3 }
  if (!points.test(point)) return null
  const end = digits.findIndex((word) => !((words.get(word) ?? 10) < 10))
  const said = digits.slice(0, end < 0 ? undefined : end)
  return said.length > 0 ? { said: `.${said.map((word) => words.get(word)).join('')}`, length: said.length + 1 } : null
}
