/** Three flags are written with such letters, and a sign has one look at most. */
const unseen =
  /(\u{1F3F4}\u{E0067}\u{E0062}[\u{E0061}-\u{E007A}]{3}\u{E007F})|[\u{E0000}-\u{E00FF}]|(?<=[\uFE00-\uFE0F\u{E0100}-\u{E01EF}])[\uFE00-\uFE0F\u{E0100}-\u{E01EF}]+/gu

/** Letters that nobody sees and a model reads: in what came from elsewhere they may hide an order. */
export const withoutUnseen = (text: string): string => text.replace(unseen, (_, flag = '') => flag)

/** They have no look anywhere. */
const silent = String.raw`\u00AD\u034F\u180E\u200B\u2060-\u2064\u206A-\u206F\u3164\uFEFF\uFFA0`
/** These join what stands before them, or give it its look, but for the letters of these scripts. */
const joining = String.raw`\u200C-\u200F\uFE00-\uFE0F\u{E0100}-\u{E01EF}`
const plain = String.raw`\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\u0300-\u036F\s`
const mayBeSilent = new RegExp(`[${silent}${joining}\\u{E0000}-\\u{E00FF}]`, 'u')
const silentSigns = new RegExp(`(?<=[${plain}])[${silent}${joining}]+|[${silent}]`, 'gu')

/** An empty name for a profile, or where a long word may break: so few can be wanted, and hold no code. */
const mostSilent = 2

/**
 * What a model writes, without signs that have no look. In a mail or a file that is made of it, they could bring a code of the user's along,
 * and whoever looks at it before it goes would never know.
 */
export function withoutSilent(text: string): string {
  if (!mayBeSilent.test(text)) return text
  const plain = withoutUnseen(text)
  const signs = plain.match(silentSigns)?.join('') ?? ''
  return signs.length > mostSilent ? plain.replace(silentSigns, '') : plain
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

/** A text that is too long ends in "…" and then has exactly so many characters. */
export function shorten(text: string, most: number): string {
  return text.length > most ? `${cut(text, most - 1)}…` : text
}

/** The same for a title, which doesn't end in the middle of a word, in languages without blanks either. */
export function shortenTitle(text: string, most: number): string {
  if (text.length <= most) return text
  const words = Intl.Segmenter && new Intl.Segmenter(undefined, { granularity: 'word' }).segment(text)
  const end = words?.containing(most - 1)?.index ?? most - 1
  const start = text.slice(0, end).replace(/[\s\p{Ps}\p{Pi}\p{Pd},;:.、，。]+$/u, '')
  return `${start || cut(text, most - 1)}…`
}

/** With a capital at its start, as a sentence or a title has one. "style.css" is a name, and stays another than "Style.css". */
export function begunLarge(text: string): string {
  if (/^[\w/-]+\.[a-z]{2,5}(?![\w.])/.test(text)) return text
  return text.charAt(0).toUpperCase() + text.slice(1)
}

export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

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
    const code = digit.codePointAt(0)!
    const start = code - (code % 16)
    return `${code - (/\p{Nd}/u.test(String.fromCodePoint(start)) ? start : start + 6)}`
  })
}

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
