/** Personal data in a text: what it looks like, and what only looks like it. */

export interface Span {
  start: number
  end: number
  categories: string[]
}

interface Category {
  name: string
  pattern: RegExp
  /** Of what the pattern finds: the pieces that are meant, by their place in it. All of it when absent. */
  pick?(found: string): Piece[]
}

type Piece = [start: number, end: number]

/** In the order in which a piece of text that is several things at once is labelled. */
const categories: readonly Category[] = [
  { name: 'EMAIL', pattern: /(?<![\w.%+-])[\w.%+-]+@[a-z\d.-]+\.[a-z]{2,}(?!\w)/gi },
  { name: 'PHONE', pattern: /(?<!\w)\+?\d[\d .()/-]{7,}\d(?!\w)/g, pick: phones },
  {
    name: 'POSTAL_ADDRESS',
    pattern:
      /(?<!\w)\d{1,5}(?:\s+[\p{L}\d_.'-]+){1,6}?\s(?:street|st|road|rd|avenue|ave|lane|ln|drive|dr|close|crescent|court|ct|way)(?!\w)(?:,\s*[\p{L}\d_.'-]+(?: [A-Z\d][\p{L}\d_.'-]*){0,4})?/giu,
    pick: addresses,
  },
  {
    name: 'GOVERNMENT_ID',
    pattern:
      /(?<!\w)(?:national\s+id|identity\s+card|passport|tax\s+id|id\s+number|id\s+no\.?)\s*(?:(?:number|no\.?)(?!\w))?\s*(?:(?:is|[:#])\s*)?(?=[a-z-]*\d)[a-z\d-]{2,24}(?: \d[a-z\d-]{0,11}){0,6}(?!\w)/gi,
    pick: (found) => (count(found, /\d/g) >= 4 ? whole(found) : []),
  },
  { name: 'PAYMENT_CARD', pattern: /(?<!\w)\d(?:[ -]*\d){12,}(?!\w)/g, pick: cards },
  {
    name: 'BANK_ACCOUNT',
    pattern:
      /(?<!\w)(?:bank\s+account|account\s+number|account\s+no\.?|iban)\s*(?:(?:number|no\.?)(?!\w))?\s*(?:(?:is|[:#])\s*)?(?=[a-z-]*\d)[a-z\d-]{2,34}(?: (?=[a-z]{0,4}\d)[a-z\d-]{1,34}){0,9}(?!\w)/gi,
    pick: (found) => (count(found, /\d/g) >= 5 ? whole(found) : []),
  },
  {
    name: 'IP_ADDRESS',
    pattern: /(?<!\w)(?:(?:25[0-5]|2[0-4]\d|1?\d?\d)\.){3}(?:25[0-5]|2[0-4]\d|1?\d?\d)(?!\w)/g,
  },
  {
    name: 'DATE_OF_BIRTH',
    pattern:
      /(?<!\w)(?:date\s+of\s+birth|dob|born\s+on)\s*(?:is|:)?\s*(?:\d{1,2}[/. -]\d{1,2}[/. -]\d{2,4}|\d{4}-\d{2}-\d{2})(?!\w)/gi,
  },
]

export const categoryNames: readonly string[] = categories.map(({ name }) => name)

/** What overlaps becomes one span with the names of all. */
export function findPersonalData(text: string): Span[] {
  const hits = categories.flatMap(({ name, pattern, pick = whole }) =>
    Array.from(text.matchAll(pattern)).flatMap(({ 0: found, index }) =>
      pick(found).map(([start, end]) => ({ name, start: index + start, end: index + end })),
    ),
  )
  hits.sort((a, b) => a.start - b.start || b.end - a.end)
  const spans: Span[] = []
  for (const { name, start, end } of hits) {
    const last = spans.at(-1)
    if (last && start < last.end) {
      last.end = Math.max(last.end, end)
      last.categories.push(name)
    } else spans.push({ start, end, categories: [name] })
  }
  return spans
}

export const labelOf = ({ categories }: Span): string => categories.slice(0, 8).join('+')

export function maskSpans(text: string, spans: readonly Span[]): string {
  let masked = ''
  let done = 0
  for (const span of spans) {
    masked += `${text.slice(done, span.start)}[${labelOf(span)} redacted]`
    done = span.end
  }
  return masked + text.slice(done)
}

const whole = (found: string): Piece[] => [[0, found.length]]

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0

const day = String.raw`(?:0?[1-9]|[12]\d|3[01])`
const year = String.raw`(?:1[5-9]|20)\d\d`

/** Numbers that have the length of a phone number and are none. */
const plainNumbers = [
  // 2026-12-24, 24.12.2026, also with the hour behind it
  new RegExp(`^${year}([-./])${day}\\1${day}(?: \\d{1,2})?$`),
  new RegExp(`^${day}([-./ ])${day}\\1(?:${year}|\\d\\d)(?: \\d{1,2})?$`),
  // 1990-2005, 1200 - 1500, 10.30 - 11.45
  new RegExp(`^${year} ?[-/] ?${year}$`),
  /^\d{1,5}0 ?- ?\d{1,5}0$/,
  /^\d{1,2}\.\d\d ?- ?\d{1,2}\.\d\d$/,
  // 10.000.000, 10 000 000, 3.14159265, and 1 2 3 4 5 6 …
  /^\d{1,3}(?:\.\d{3}){2,}$/,
  /^\d{1,3}(?: \d{3})*(?: 000)+$/,
  /^\d{1,3}\.\d{5,}$/,
  /^(?:\d ){4}/,
  // The number of a book
  /^97[89][- ]?(?:\d[- ]?){9}\d$/,
]

/** Two numbers beside each other are one find: "0123 456 789 / 0987 654 321". */
function phones(found: string): Piece[] {
  const digits = count(found, /\d/g)
  if (digits > 15) {
    const parts = pieces(found, / *\/ *| {2,}| - /g)
    return parts.length > 1 ? parts.filter(([from, to]) => phones(found.slice(from, to)).length > 0) : []
  }
  return found.length >= 9 && digits >= 8 && !plainNumbers.some((plain) => plain.test(found)) ? whole(found) : []
}

function pieces(text: string, border: RegExp): Piece[] {
  const borders = Array.from(text.matchAll(border), ({ 0: found, index }): Piece => [index, index + found.length])
  const starts = [0, ...borders.map(([, end]) => end)]
  return starts.map((start, place) => [start, borders[place]?.[0] ?? text.length])
}

/** Behind the number of a card often stands the month in which it ends. */
function cards(found: string): Piece[] {
  // With a sign behind each digit it is no longer.
  const ends = Array.from(found.slice(0, 40).matchAll(/\d(?=[ -]|$)/g), ({ index }) => index + 1)
  const end = ends.findLast((end) => isCardNumber(found.slice(0, end)))
  return end ? [[0, end]] : []
}

function isCardNumber(text: string): boolean {
  const digits = text.replace(/\D/g, '')
  return digits.length >= 13 && digits.length <= 19 && hasCheckDigit(digits)
}

/** Each second digit from the right counts twice, and the sum ends in 0. */
function hasCheckDigit(digits: string): boolean {
  const values = Array.from(digits, Number).reverse()
  const counted = values.map((value, place) => (place % 2 ? value * 2 - (value > 4 ? 9 : 0) : value))
  return counted.reduce((sum, value) => sum + value, 0) % 10 === 0
}

const partOfName = /^(?:[\p{Lu}\d]|(?:of|the|de|la|st|rd|ave|ln|dr|ct)\.?$)/u
/** In small letters, many a sentence looks like one: "10 minutes drive", "2 kids on the road", "a 4 lane road". */
const smallAddress =
  /^\d{1,5}(?: (?!(?:the|an?|on|in|at|my|to|of|and|by|per|for|one|main|lane|mile|km) )[\p{Ll}'-]+(?<!s)){1,2} (?:street|st|road|rd|avenue|ave|lane|ln|crescent)$/u

/** "12 Mill Lane" is one, and "1990 Anna moved to Baker Street" tells of one. */
function addresses(found: string): Piece[] {
  const [street = ''] = found.split(',', 1)
  const [, ...words] = street.trim().split(/\s+/)
  const isName = /\p{Lu}/u.test(street) && words.every((word) => partOfName.test(word))
  return isName || smallAddress.test(street) ? whole(found) : []
}
