import { numberWords } from '#rules/records/amounts'
import { inPlainDigits } from '#rules/text'

/**
 * Sums of money as people and pages write them, in whatever language. What is missed here is missing from what the user is
 * asked, so what may be a price is taken for one, but for what is far more often something else: "6 ft", "2 TL Zucker",
 * "Fr. 8" (a Friday), "PHP 8".
 */

/** A page may be one long number: without a limit, each of its digits would be tried as a start up to the end. */
const digits = String.raw`\d(?:[\d.,'’]{0,13}\d)?(?:\s\d{3}(?![\d:]))*(?:[.,]\d\d(?!\d))?`
const sum = String.raw`${digits}(?:[.,]\s?[-–—]{1,2}|/[-=])?`
const start = String.raw`(?<!\d|\d[.,'’])`
/** No time, and no part of a longer number. */
const end = String.raw`(?!:?\d)`
const alone = String.raw`(?<![\p{L}\d])`
const whole = String.raw`(?!\p{L}|-\p{L})`
/** Two digits at least, or cents: below that, most of what is called so counts something else. */
const large = String.raw`(?=\d\d|\d[.,]\d\d|\d\s\d{3})`

const codes =
  'eur|usd|chf|f\\.? ?cfa|fcfa|xof|xaf|gbp|jpy|cny|rmb|krw|pln|czk|nok|dkk|huf|[ktu]sh|[دجرل]\\.[ء-ي]|درهم|ريال|ریال|دينار|جنيه|تومان|रुपये|रू|रु|টাকা|ብር'
const rarer =
  'SEK|AUD|CAD|NZD|SGD|HKD|TWD|THB|IDR|MYR|VND|BRL|MXN|ARS|CLP|ZAR|ILS|AED|SAR|QAR|EGP|MAD|NGN|KES|GHS|UGX|PKR|BDT|LKR|UAH|RUB|BGN|RON|RSD|ISK|INR'
const words =
  `eur\\p{L}{1,2}|[eé]vr(?:o[mv]?|[ae])|e[iw]ro|евр[оа]|dollar[si]?|bucks|d[oó]lar(?:es|ów)?|francs?|franken|franchi|francos|kron(?:en|er|or)|korun|z[łl]|z[łl]ot(?:ych|ys?|e)|kč|rupees?|rupien|roupies?|rupias?
  |yen(?:es)?|yuan(?:es)?|renminbi|liras?|rubel|ro?ubles?|рубл(?:ей|я|ь)|руб|грив(?:ен|ень|ні|ня)|грн|лв|лева|динара?|дин|денари|те[нң]ге|тг|сўм|сум|сом|манат|төгрөг|manat|lekë|ლარ(?:ი|ად)|դրամ|ကျပ်|pesos|reais|forint(?:s|ov)?|cents?|centimes?|rappen|pence|sterline|dirhams?|baht|ringgit|rupiah
  |naira|shillings?|rand|rb|đ|đồng|דולר|ש"ח|שקל(?:ים)?|ευρώ`.replace(/\s+/g, '')

/** "Fifty euros", but "one euro" may be any. */
const spelt = Array.from(numberWords)
  .flatMap(([word, value]) => (value > 1 && /^\p{Script=Latin}+$/u.test(word) ? word : []))
  .join('|')

const inAnyCase = new RegExp(
  [
    String.raw`(?:${alone}[a-z]{1,3})?\p{Sc}\s?${sum}${end}`,
    // Between Arabic or Hebrew and its sign stands a mark for the direction.
    String.raw`${start}${sum}\s?\u200f?(?:[a-z]{1,2}\p{Sc}|\p{Sc}(?!\d))`,
    String.raw`${alone}(?:${codes}|රු\.|s\.?fr\.)\s?${sum}${end}`,
    String.raw`${alone}euro ${digits}(?:,-|(?<=[.,]\d\d))${end}`,
    String.raw`${start}${sum}\s?(?:${codes}|${words})${whole}`,
    String.raw`${alone}(?:${spelt})\s(?:${words})${whole}`,
    String.raw`${start}${digits}(?<=[.,]\d\d)\s?(?:/|(?:per|pro|al|par|im)\s)\s?(?:mo|month|yr|year|monat|jahr|mes|año|mois|an|mese|anno|night|nacht)(?!\p{L})`,
    // They are a weight as well.
    String.raw`(?<!weigh[^\n]{0,20})${start}(?=\d\d)${sum}\s?(?:pounds?|pfund|libras|livres)${whole}(?! of )`,
    String.raw`${start}(?:\d[\d.,]{0,6}\s?[万萬億亿만억]\s?)?${sum}\s?[万萬千億亿만천]?\s?(?:[美欧歐日]?元(?![件旦素宵月])|[円圓圆]|원(?!칙)|块钱|塊錢|人民[币幣]|港[币幣]|ドル|ユーロ|บาท)`,
    // "48,–", "499:-", "480/-" and "1,150/=" are nothing else.
    String.raw`${start}${digits}(?:[.,]\s?[-–—]{1,2}(?![\d\p{L}–—-]|\s\d)|\s?:-(?![\p{L}\d()[\]|/\\*])|/[-=](?!\d))`,
  ].join('|'),
  'iu',
)
const asWritten = new RegExp(
  [
    String.raw`${alone}(?:${rarer}|P[Hh][Pp])\s?${large}${sum}${end}`,
    String.raw`${start}${sum}\s?(?:${rarer}|TRY|COP|PEN|GEL)${whole}`,
    // "Fr. 24.12." is a Friday, and "Fr. 8.00–12.00" when a shop is open. Francs end in 0 or 5, and only two months do.
    String.raw`${alone}(?:Fr\.?|fr\.)\s?\d[\d'’]{0,9}(?:\.\d[05](?!\d|(?<=05|10)\.|\s?(?:Uhr|[-–]\s?\d))|\.\s?[-–—](?!\s?\d|\p{L}))`,
    String.raw`${alone}(?:Fr\.?|fr\.)\s?(?:3[2-9]|[4-9]\d|\d['’]?\d\d[\d'’]{0,9})(?![\d:.]|\s?(?:Uhr|[-–]))`,
    String.raw`${start}${sum}\s?[sS]?Fr(?:\.|(?!\p{L}))(?!\s?\d)`,
    String.raw`${alone}(?:[Kk]r|[Rr]s|Rp)\.?\s?${sum}${end}`,
    String.raw`${start}${sum}\s?(?:[Kk]r|Rs|[Ll]ei|Dhs?|р\.)(?![\p{L}\d])`,
    String.raw`${alone}(?:RM|R|S/\.?)\s?\d{1,3}(?:[ ,]\d{3})*(?:\.\d\d|(?<=[ ,]\d{3}))(?![\d\p{L}])`,
    String.raw`${start}\d[\d.]{0,12}\d(?:,\d\d)?\s?TL(?!\p{L})`,
    String.raw`${start}(?:\d{1,3}(?:[ .]\d{3})+|\d{3})\s?Ft(?!\p{L}|[^\S\n]\p{Lu})`,
    String.raw`${start}\d\d?p(?![\p{L}\d])`,
  ].join('|'),
  'u',
)

/** The first sum in a text, as it is written there. Empty where there is none. */
export function sumIn(text: string): string {
  const plain = inLatinNumbers(text)
  const [one, other] = [inAnyCase.exec(plain), asWritten.exec(plain)]
  const found = one && other && other.index < one.index ? other : (one ?? other)
  return found ? text.slice(found.index, found.index + found[0].length) : ''
}

/** "٣٥٠٫٥٠" is 350.50, sign by sign. */
export const inLatinNumbers = (text: string) =>
  /(?![0-9])\p{Nd}/u.test(text) ? inPlainDigits(text).replaceAll('٫', '.').replaceAll('٬', ',') : text

const amount = String.raw`\d[\d.,'’]{0,12}[.,]\d\d(?![\d:.]|\s?(?:%|[kcm]?[mgl]|uhr|std|h|min)(?!\p{L}))`
/** "Total 61.00" */
const inTotal = new RegExp(
  String.raw`(?:total|sum|gesamt|betrag|preis|price|prix|precio|prezzo|preço|importe?o?|montant|zu zahlen|to pay|fee|gebühr|miete|rent|versand|shipping|delivery|kosten|cost|mwst\.?|vat|tva|iva|[aà] (?:pagar|payer)|合[计計]|[总總小][计計]|金[额額]|价格)\p{L}{0,12}[^\p{L}\d\n]{0,5}${amount}`,
  'iu',
)
/** Where the head of a table says "CHF", its rows don't. */
const inHead = /(?<!\p{L})(?:eur|chf|usd|gbp|franken|euros?|\p{Sc})(?!\p{L}|\.?\s?\d)/iu
const atEnd = new RegExp(`(?:^|\\s)${amount}$`, 'iu')

/** The lines of a page that say what something costs. */
export function pricesOn(text: string): string[] {
  const lines = text.replace(apart, joined).replace(apartToo, joined).split('\n')
  const isTable = lines.some((line) => inHead.test(line) && !sumIn(line))
  return lines.filter((line) => sumIn(line) || inTotal.test(line) || (isTable && atEnd.test(line)))
}

/** Many pages set a sum and its currency below one another. */
const apart = /^([^\p{Nd}\n]{1,8})\n(\p{Nd}[\p{Nd}.,'’٫٬]*)$/gmu
const apartToo = /^(\p{Nd}[\p{Nd}.,'’٫٬]*)\n([^\p{Nd}\n]{1,8})$/gmu
const joined = (lines: string) => {
  const line = lines.replace('\n', ' ')
  return sumIn(line) ? line : lines
}
