import { letters, type Sending } from '#rules/pages/read-request'
import { headersTold, whatIsSent } from '#rules/pages/shown-to-reader'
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

export function openReadBefore(): ReadBefore {
  const known = new Set<string>()
  return {
    note: (cause, it) => void known.add(linesOf(cause, it).join('\n')),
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
const isFetchedByPage = ({ kind, isByPage }: Cause, it: Sending): boolean =>
  it.method === 'OPTIONS' ||
  (isByPage === true && (kind === 'open' || (it.method === 'GET' && whatIsSent(it, '').length === 1)))

/** The address of a link was read with it. */
function isItsLink({ page, label }: Cause, it: Sending): boolean {
  const link = page.elements?.find(({ text, href = '' }) => text === label && /^https?:/.test(href))
  const [address, own] = [it.url, link?.href].map((url) => url?.replace(/#.*/s, ''))
  return it.method === 'GET' && address === own && headersTold(it).length === 0
}

/** As whoever reads it is told. What is looked up as one types is the beginning of one text. */
function linesOf({ filled, isTyping }: Cause, it: Sending): string[] {
  const typed = filled.at(-1)?.[1] ?? ''
  const whole = (value: string) =>
    isTyping && letters(value) && letters(typed).startsWith(letters(value)) ? typed : value
  return whatIsSent(it, '').map((line) => line.replace(/(?<=^[^:]*: ).*$/s, whole))
}
