import { catalogue } from '#core/says'
import { literal } from '#rules/language/literal'
import { unreadLine } from '#rules/pages/what-changed'
import english from './says/en.json'

export const browserSays = catalogue('browser', english)
export type BrowserSays = ReturnType<typeof browserSays>

/**
 * Each line of a page as what it is: somebody else's words. Else it could speak as the assistant, be it by ending its own quotation. Only our own note on
 * what nobody has read stands bare among them.
 */
export function quotes(lines: readonly string[], says: BrowserSays): string[] {
  const notes = browserSays.inEach('account.unread')
  return lines.map((line) => {
    if (line === unreadLine) return says('account.unread')
    return notes.includes(line) ? line : says('report.quote', { words: withStrokes(literal(unquoted(line))) })
  })
}

/** What a page has struck out, such as what was sold out of an order, is struck out here as well. */
const withStrokes = (text: string) => text.replace(/\\~\\~(?=\S)(.+?)(?<=\S)\\~\\~/g, '~~$1~~')

/** But a pizza may have 12\". */
export const unquoted = (text: string): string => text.replace(/[“”„«»]|(?<!\d)"/g, "'")
