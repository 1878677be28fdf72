/** Three flags are written with such letters, and a sign has one look at most. */
const unseen =
  /(\u{1F3F4}\u{E0067}\u{E0062}[\u{E0061}-\u{E007A}]{3}\u{E007F})|[\u{E0000}-\u{E00FF}]|(?<=[\uFE00-\uFE0F\u{E0100}-\u{E01EF}])[\uFE00-\uFE0F\u{E0100}-\u{E01EF}]+/gu

/** Letters that nobody sees and a model reads: in what came from elsewhere they may hide an order. */
export const withoutUnseen = (text: string): string => text.replace(unseen, (_, flag = '') => flag)

/** What stands behind this sign is drawn from right to left, up to the end of the line or the next of these. */
const turned = /\u202E([^\n\u202A-\u202E]*)\u202C?/g
const fromRight = /[\p{Script=Hebrew}\p{Script=Arabic}]/u

/** As everybody sees it: also an account whose digits stand there backwards, and are turned once more for the eye. */
export const asDrawn = (text: string): string =>
  withoutUnseen(text).replace(turned, (_, words: string) =>
    fromRight.test(words) ? words : Array.from(words).reverse().join(''),
  )

/** Signs without a look of their own: they join, part or turn what stands beside them, or only take up room. */
const silent = String.raw`[\p{Default_Ignorable_Code_Point}\p{Bidi_Control}\uFFF9-\uFFFB\u{1D159}]|[^\P{Cc}\s]|(?<![\u2800-\u28FF])\u2800+(?![\u2800-\u28FF])`
const mayBeSilent = new RegExp(`${silent}|[\\u2000-\\u200A\\u202F\\u205F\\xA0]`, 'u')

/** Where words hang together, or run from right to left, such signs shape them. */
const shaped = [
  'Arab',
  'Hebr',
  'Syrc',
  'Deva',
  'Beng',
  'Guru',
  'Gujr',
  'Orya',
  'Taml',
  'Telu',
  'Knda',
  'Mlym',
  'Sinh',
  'Khmr',
]
const picture = String.raw`\p{Extended_Pictographic}`
/** One at a time, where it changes what is seen: a family in one picture, a coloured heart, a letter as a name writes it. */
const wanted = [
  String.raw`(?<=[${picture}\p{Emoji_Modifier}\uFE0F])\u200D(?=${picture})`,
  String.raw`(?<=${picture})[\uFE0E\uFE0F]|(?<=[\d#*])\uFE0F(?=\u20E3)`,
  String.raw`(?<=[${shaped.map((script) => `\\p{scx=${script}}`).join('')}])[\u200C-\u200F](?![\u200C-\u200F])`,
  // Those of three flags, which `withoutUnseen` has left.
  String.raw`[\u{E0061}-\u{E007F}]`,
  String.raw`(?<=\p{Script=Han})[\uFE00-\uFE02\u{E0100}-\u{E01EF}]|(?<=\p{Script=Mongolian})[\u180B-\u180E]`,
].join('|')
const silentSigns = new RegExp(`(${wanted})|${silent}`, 'gu')
const nameForms = /\p{Script=Han}[\u{E0100}-\u{E01EF}]/gu

/** An empty name for a profile, or where a long word may break: so few can be wanted, and hold no code. */
const mostSilent = 2

/**
 * What a model writes, without signs that have no look. In a mail or a file that is made of it, they could bring a code of the user's along,
 * and whoever looks at it before it goes would never know.
 */
export function withoutSilent(text: string): string {
  if (!mayBeSilent.test(text)) return text
  const plain = withoutUnseen(text)
  const hasForms = new Set(plain.match(nameForms)).size <= mostSilent
  const signs = Array.from(plain.matchAll(silentSigns)).reduce((sum, [all, kept]) => sum + (kept ? 0 : all.length), 0)
  const seen = signs > mostSilent ? plain.replace(silentSigns, (_, kept = '') => kept) : plain
  const bare = hasForms ? seen : seen.replace(nameForms, (form) => String.fromCodePoint(form.codePointAt(0)!))
  // Blanks of many widths between two words say something to whoever counts them.
  return (bare.match(oddBlanks)?.length ?? 0) > mostSilent ? bare.replace(oddBlanks, ' ') : bare
}

/** A name tells one thing from another, so it holds none at all: a second "offer.txt" would pass for the first. */
export const asNameSeen = (name: string): string => withoutUnseen(name).replace(silentSigns, (_, kept = '') => kept)

const oddBlanks = /(?<=\p{L})[\u2000-\u200A\u202F\u205F\xA0](?=\p{L})/gu

/**
 * What goes to others, be it a mail, a page or a code to scan, says what was in view when it went: no signs without a look, and never so many
 * empty lines or blanks that nobody looks for more behind them.
 */
export function asSeen(text: string): string {
  return withoutGaps(withoutSilent(text))
    .replace(/\r(?!\n)|[\v\f\x85\u2028\u2029]/g, '\n')
    .replace(/\n(?:[^\S\n]*\n){3,}/g, '\n\n\n')
}

/** Nobody looks for more so far to the right. */
export const withoutGaps = (text: string): string => text.replace(/[^\S\n]{100,}(?=\S)/g, ' ')

/** Whether "&zwj;" or "&#8203;", as a page writes such a sign, shows nothing. */
export function hasNoLook(name: string): boolean {
  const [, base, number = ''] = /^&#(x?)([\da-f]+);$/i.exec(name) ?? []
  if (!number)
    return /^&(?:zwn?j|lrm|rlm|shy|ZeroWidthSpace|Negative\w+Space|NoBreak|ApplyFunction|af|Invisible\w+|it|ic);$/.test(
      name,
    )
  const code = Number.parseInt(number, base ? 16 : 10)
  return code <= 0x10ffff && new RegExp(`^(?:${silent})$`, 'u').test(String.fromCodePoint(code))
}

/** The first characters of a text, never with half an emoji at the end. */
export function cut(text: string, limit: number): string {
  const splitsPair = /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(limit - 1, limit + 1))
  return text.slice(0, splitsPair ? limit - 1 : limit)
}

/** All of a text, so many characters at once. No piece ends with half an emoji. */
export function inPieces(text: string, limit: number): string[] {
  const pieces: string[] = []
  for (let rest = text; rest; rest = rest.slice(pieces.at(-1)!.length)) pieces.push(cut(rest, limit))
  return pieces
}

/** How much it says, in Latin letters: a Chinese or Japanese sign says as much as three of them. */
export function lengthSaid(text: string): number {
  return text.length + 2 * (text.match(/[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/gu)?.length ?? 0)
}

/** A text that is too long ends in "…" and then has exactly so many characters. */
export function shorten(text: string, most: number): string {
  return text.length > most ? `${cut(text, most - 1)}…` : text
}

/** The same for a title, which doesn't end in the middle of a word, in languages without blanks either. */
export function shortenTitle(text: string, most: number): string {
  if (text.length <= most) return text
  const words = Intl.Segmenter && new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)
  const end = words?.containing(most - 1)?.index ?? most - 1
  const start = text.slice(0, end).replace(/(?:[\s\p{Ps}\p{Pi}\p{Pd},;:.、，。]|(?<=\s)["'])+$/u, '')
  return `${start || cut(text, most - 1)}…`
}

/** With a capital at its start, as a sentence or a title has one. "style.css" is a name, and stays another than "Style.css". */
export function begunLarge(text: string): string {
  if (/^[\w/-]+\.[a-z]{2,5}(?![\w.])/.test(text)) return text
  // Of "t is the tax" and "n = 40", a large one may be another sign.
  if (/^[b-df-hj-np-tv-xz](?=[\s=<>])/.test(text)) return text
  return text.replace(/^[¿¡]?\p{Ll}/u, (first) => first.toUpperCase())
}

/** What somebody else has said, in a sentence of the app's own: no mark in it ends the quotation, or the rest would be the app's word. */
export const inQuotes = (said: string): string => `“${quoted(said)}”`

/** The same between marks that stand there already. */
export const quoted = (said: string): string => oneLine(said).replace(/[“”„«»「」"]/g, "'")

/** Sentences that were joined by a blank, which Japanese and Chinese have none of: “保存しました。 明日…” */
export const closedUp = (text: string): string => text.replace(/(?<=[。！？]) (?=\S)/g, '')

export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** The same for what may hold a list: "- milk" and "- bread" read "milk, bread". */
export function listInLine(text: string): string {
  return oneLine(
    text
      .replace(/^[-*] (.*)\n(?=[-*] )/gm, '$1, ')
      .replace(/^[-*] /gm, '')
      .replace(/, [-*] /g, ', '),
  )
}

/** All lines that say anything, without needless blanks. */
export const linesIn = (text: string): string[] => text.split('\n').map(oneLine).filter(Boolean)

/** A name or the like in what a model is told: anybody may have written it, so it adds no lines or marks that would read like ours. */
export function asLine(text: string, longest = 100): string {
  return cut(oneLine(text.replace(/<{2,}|>{2,}|={3,}|-{3,}/g, ' ')), longest)
}

/** Without the signs of Markdown, which only disturb in a title or a short piece. */
export function withoutMarks(text: string): string {
  return text
    .replace(/(?<![\p{L}\p{N}*])(\*{1,3})(?=\S)([^*\n]+)(?<=\S)\1(?![\p{L}\p{N}*])/gu, '$2')
    .replace(/(`+)([^`\n]+)\1/g, '$2')
    .replace(/^#+ /gm, '')
}

/** Any value as text: nothing for an absent one, JSON for a record, which as "[object Object]" would tell nobody anything. */
export function textOf(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? (JSON.stringify(value) ?? '') : String(value)
}

/** "é" becomes "e", and letters that are only written differently become the same. */
export function withoutAccents(text: string): string {
  return text.normalize('NFKD').replace(/[\u0300-\u036F]/g, '')
}

/** "٢٢٠" and "２２０" are 220. Each script has its ten digits in a row, from a place that ends in 0 or 6. */
export function inPlainDigits(text: string): string {
  return text.replace(/(?![0-9])\p{Nd}/gu, (digit) => {
    // Those that are drawn in bold lie side by side in five rows.
    const plain = digit.normalize('NFKC')
    if (/[0-9]/.test(plain)) return plain
    const code = digit.codePointAt(0)!
    const start = code - (code % 16)
    return `${code - (/\p{Nd}/u.test(String.fromCodePoint(start)) ? start : start + 6)}`
  })
}

/** "9,000" and "9.000" are 9000, as one word. */
export const ungrouped = (text: string): string =>
  text.replace(/(?<![\d.,])[1-9]\d{0,2}(?:[.,'’\u00a0\u202f]\d{3})+(?![.,]?\d)/g, (number) => number.replace(/\D/g, ''))

/** Rules answer and never throw: when the work fails, the neutral answer stands in. */
export function safely<T>(work: () => T, otherwise: T): T {
  try {
    return work()
  } catch {
    return otherwise
  }
}

/** The message of whatever was thrown or sent as an error. */
export function messageOf(error: unknown): string {
  return safely(() => textOf((error as { message?: unknown } | null | undefined)?.message ?? error), '')
}
