import { textOf } from '#rules/text'

const closers: Readonly<Record<string, string>> = { ')': '(', ']': '[' }

/** The address that a text means, with its scheme; "about:blank" when it means none. */
export function normalizeUrl(raw: string): string {
  const address = withoutTail(textOf(raw).trim())
  if (!address) return 'about:blank'
  if (/^[a-z][a-z0-9+.-]*:\/\//i.test(address)) return address
  return `https://${address}${address.includes('.') ? '' : '.com'}`
}

/**
 * Takes off the punctuation that ends the sentence and not the address. A bracket that was opened inside the address
 * belongs to it, as in ".../Mercury_(planet)".
 */
function withoutTail(text: string): string {
  const open: string[] = []
  let end = 0
  for (let at = 0; at < text.length; at += 1) {
    const sign = text[at]!
    if (sign === '(' || sign === '[') open.push(sign)
    const closes = Object.hasOwn(closers, sign) && open.at(-1) === closers[sign]
    if (closes) open.pop()
    if (closes || !'.,;:!?\'")]'.includes(sign)) end = at + 1
  }
  return text.slice(0, end)
}

/** The http and https addresses of a text in their order, each once. Bare domains are no addresses: "asp.net" is none. */
export function extractUrls(text: string): string[] {
  return [...new Set(addressesIn(textOf(text)).map(({ start, end }) => withoutTail(text.slice(start, end))))]
}

interface Span {
  start: number
  end: number
}

function addressesIn(text: string): Span[] {
  const begin = /https?:\/\/(?=[^\s/.,:;!?'"<>()…])/gi
  const found: Span[] = []
  for (let match = begin.exec(text); match; match = begin.exec(text)) {
    begin.lastIndex = endOfAddress(text, begin.lastIndex)
    found.push({ start: match.index, end: begin.lastIndex })
  }
  return found
}

/** What the user says around the addresses: a page called "how-to-open-a-vault" asks for nothing. */
export function withoutAddresses(text: string): string {
  let rest = ''
  let done = 0
  for (const { start, end } of addressesIn(text)) {
    rest += text.slice(done, start)
    done = end
  }
  return rest + text.slice(done)
}

/**
 * Quotes and full stops of other scripts end an address too, where no blank follows it, and so do signs that nobody
 * sees, the stars of bold text, and a comma before the next address.
 */
const edge =
  /[\s"<>`|…“”„«»。、，！？；：（）「」『』【】《》()[\]\u200B\u200E\u200F\u202A-\u202E\u2060-\u2069]|\*{1,3}(?=[.,;:!?)]*(?:\s|$))|[,;](?=https?:\/\/)/gi

function endOfAddress(text: string, start: number): number {
  const open: string[] = []
  edge.lastIndex = start
  for (let match = edge.exec(text); match; match = edge.exec(text)) {
    const sign = match[0]
    if (sign === '(' || sign === '[') open.push(sign)
    else if (!Object.hasOwn(closers, sign) || open.pop() !== closers[sign]) return match.index
  }
  return text.length
}
