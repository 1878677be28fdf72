import { letters, type Sending } from '#rules/pages/read-request'
import { unreadLine } from '#rules/pages/what-changed'
import { headersTold, inFull, linkAsRead, whatIsSent } from '#rules/pages/what-is-sent'
import type { Cause } from './causes'

/**
 * What somebody has read as harmless in a page. The very same may be sent again unread, also with the next number, as of pages. No word says by
 * itself that anything is harmless.
 */
export interface ReadBefore {
  note(cause: Cause, it: Sending): void
  has(cause: Cause, it: Sending): boolean
  forget(): void
}

/** In letters: nobody has read the end of a longer one. */
const longestLink = 1000

export function openReadBefore(): ReadBefore {
  const known = new Set<string>()
  return {
    note(cause, it) {
      if (!whatIsSent(it, cause.page).includes(unreadLine)) known.add(linesOf(cause, it).join('\n'))
    },
    has(cause, it) {
      const lines = linesOf(cause, it)
      // “1” may turn on what “0” has left alone.
      const before = lines.map((line, at) =>
        lines.with(
          at,
          line.replace(/(?<=: )\d+$/, (n) => (Number(n) > 1 ? `${Number(n) - 1}` : n)),
        ),
      )
      return (
        isFetchedByPage(cause, it) ||
        isItsLink(cause, it) ||
        [lines, ...before].some((one) => known.has(one.join('\n')))
      )
    },
    forget: () => known.clear(),
  }
}

/** Nobody has pressed anything there, and nothing goes along. */
const isFetchedByPage = ({ isByPage, page }: Cause, it: Sending): boolean =>
  it.isAhead === true || (isByPage === true && it.method === 'GET' && inFull(it, page).length === 1)

/** The address of a link was read with it. */
function isItsLink({ page, label }: Cause, it: Sending): boolean {
  const link = page.elements?.find(({ text, href = '' }) => text === label && /^https?:/.test(href))
  const [address, own] = [it.url, link?.href].map((url) => url?.replace(/#.*/s, ''))
  const isWhole = own !== undefined && linkAsRead(own).length < longestLink
  return it.method === 'GET' && address === own && isWhole && headersTold(it).length === 0
}

/** As whoever reads it is told. What is looked up as one types is the beginning of one text. */
function linesOf({ filled, isTyping, page }: Cause, it: Sending): string[] {
  const typed = letters(filled.at(-1)?.[1] ?? '')
  const lines = inFull(it, page)
  const begun = lines.map((line) => letters(valueIn(line))).filter((value) => isTyping && typed.startsWith(value))
  // “Ja” may be a yes beside “Jazz”.
  const soFar = begun.toSorted((one, other) => other.length - one.length)[0]
  return lines.map((line) => (soFar && letters(valueIn(line)) === soFar ? line.replace(valueIn(line), typed) : line))
}
const valueIn = (line: string) => line.replace(/^[^:]*: /, '')
