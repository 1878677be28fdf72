/** Where a value ends that begins at this place of a PDF's text, with all that is inside it. */
export function endOfValue(text: string, from: number): number {
  const start = text.slice(from).search(/\S/)
  if (start < 0) return text.length
  const at = from + start
  if (text.startsWith('<<', at) || text[at] === '[') return endOfGroup(text, at)
  if (text[at] === '(') return endOfString(text, at)
  if (text[at] === '<') return text.indexOf('>', at) + 1 || text.length
  const token = /^(?:\d+\s+\d+\s+R\b|\/?[^\s()<>[\]{}/%]*)/.exec(text.slice(at, at + 400))
  return at + Math.max(token?.[0].length ?? 0, 1)
}

function endOfGroup(text: string, from: number): number {
  const close = text[from] === '[' ? ']' : '>>'
  let at = from + close.length
  while (at < text.length) {
    at += text.slice(at).search(/\S|$/)
    if (text.startsWith(close, at)) return at + close.length
    at = endOfValue(text, at)
  }
  return text.length
}

/** Brackets may stand in it, if each is closed. */
function endOfString(text: string, from: number): number {
  let open = 0
  for (let at = from; at < text.length; at += 1) {
    if (text[at] === '\\') at += 1
    else if (text[at] === '(') open += 1
    else if (text[at] === ')') {
      open -= 1
      if (open === 0) return at + 1
    }
  }
  return text.length
}

/** The values of a dictionary by their keys, as they stand there. */
export function entriesOf(dictionary: string): Map<string, string> {
  const entries = new Map<string, string>()
  let at = dictionary.indexOf('<<') + 2
  if (at < 2) return entries
  while (at < dictionary.length) {
    const [whole = '', key] = /^\s*\/([^\s()<>[\]{}/%]+)/.exec(dictionary.slice(at, at + 400)) ?? []
    if (!key) break
    const end = endOfValue(dictionary, at + whole.length)
    entries.set(key, dictionary.slice(at + whole.length, end).trim())
    at = end
  }
  return entries
}

export function dictionaryOf(entries: ReadonlyMap<string, string>): string {
  return `\n<< ${Array.from(entries, ([key, value]) => `/${key} ${value}`).join(' ')} >>\n`
}

const escapes: Readonly<Record<string, string>> = { n: '\n', r: '\r', t: '\t', b: '\b', f: '\f' }

/** What a text says that stands in brackets, or in the numbers of its letters, as many programs write it. */
export function wordsOf(literal: string): string {
  const letters = literal.startsWith('<') ? lettersOfHex(literal) : lettersIn(literal)
  if (!letters.startsWith('\xFE\xFF')) return letters
  return new TextDecoder('utf-16be').decode(Uint8Array.from(letters.slice(2), (letter) => letter.charCodeAt(0)))
}

const lettersIn = (literal: string) =>
  literal
    .replace(/^\(|\)$/g, '')
    .replace(/\\(?:([0-7]{1,3})|([nrtbf])|([()\\]))/g, (_, code?: string, name?: string, sign?: string) =>
      code ? String.fromCharCode(Number.parseInt(code, 8) & 0xff) : name ? escapes[name]! : sign!,
    )

const lettersOfHex = (hex: string) =>
  Array.from(hex.replace(/[^\da-f]/gi, '').match(/..?/g) ?? [], (pair) =>
    String.fromCharCode(Number.parseInt(pair.padEnd(2, '0'), 16)),
  ).join('')

export function literalOf(words: string): string {
  // Beyond Western letters, each has two bytes.
  const isWide = /[^\0-\xFF]/.test(words)
  const letters = isWide
    ? `\xFE\xFF${Array.from({ length: words.length }, (_, at) => words.charCodeAt(at))
        .map((code) => String.fromCharCode(code >> 8, code & 0xff))
        .join('')}`
    : words
  return `(${letters
    .replace(/[\\()]/g, '\\$&')
    .replaceAll('\r', '\\r')
    .replaceAll('\n', '\\n')})`
}
