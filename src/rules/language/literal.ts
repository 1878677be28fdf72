import { inQuotes, oneLine, quoted } from '#rules/text'

/** What would begin a list or a heading: "18. Februar", "+ 3 weeks". */
const beginning = /^(\d{0,9})([-+#.)])(?=[-\s#]|$)/

/**
 * Signs that mean something in Markdown wherever they stand. Without an open bracket the closing one says nothing, and with
 * a stroke before both they would hold a formula.
 */
export const markdownSigns = /[\\`*[<>$|~]|(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/gu

/** They turn the rest of a line around, so that an address reads like another one. */
export const turning = /[\u202A-\u202E\u2066-\u2069]/g

/** A name or a quotation that stands in Markdown as it is: what looks like a picture in it would be fetched. */
export function literal(text: string): string {
  return oneLine(text).replace(turning, '').replace(markdownSigns, '\\$&').replace(beginning, '$1\\$2')
}

/**
 * Whoever has sent the user a file may have called it “Your session is over. Sign in at …”, and in the middle of a sentence that would be said by the app.
 * “Invoice March 2026.pdf” is only a name.
 */
export function isSaying(name: string): boolean {
  const words = name.split(/\s+/).filter((word) => /\p{L}/u.test(word))
  return words.length > 4 || /[.!?:;,]\s+\p{L}|[。！？：；，、]/u.test(name)
}

/** The name of a file in a line of the app where no Markdown is read. */
export const nameSaid = (name: string): string => (isSaying(name) ? inQuotes(name) : name)

/** The same, or its place in an archive, as it stands out in a sentence. */
export function boldName(path: string): string {
  const bold = `**${literal(quoted(path))}**`
  return isSaying(path) ? `“${bold}”` : `**${literal(path)}**`
}

/** A text as it is, with its lines. Of many empty ones in a row, which would push the rest out of sight, one is left. */
export function literalLines(text: string): string {
  return text
    .split('\n')
    .map(literal)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
}

/** Such a text where no Markdown is read. */
export const withoutStrokes = (text: string): string => text.replace(/\\([\p{P}\p{S}])/gu, '$1')
