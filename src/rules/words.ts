import { replaceTags } from '#rules/tags'
import { cut, textOf } from '#rules/text'

const word = /[\p{L}\p{N}]+/gu

/** The words of a text in lower case, in their order. Accents count: "cafe" does not find "café". */
export function wordsOf103(text: unknown): string[] {
  return (textOf(text).match(word) ?? []).map((found) => found.toLowerCase())
}

/** True when each word of the query is a word of the text: "cat" finds no "catalogue". */
export function wordMatch103(text: unknown, query: string): boolean {
  return holdsWords(searchForm(textOf(text)), searchWords(query))
}

/** What `holdsWords` looks through: worth keeping for texts that are searched at each keystroke. */
export function searchForm(text: string): string {
  // Which of the two a capital sigma becomes depends on the letters around it, and "İ" becomes an "i" with a mark.
  return text.toLowerCase().replaceAll('ς', 'σ').replaceAll('i\u0307', 'i')
}

export function searchWords(query: string): string[] {
  return wordsOf103(query).map(searchForm)
}

/** Looks at the places where the words occur, which is many times faster than splitting the text. */
export function holdsWords(form: string, words: readonly string[]): boolean {
  return words.length > 0 && words.every((one) => holdsWord(form, one))
}

function holdsWord(form: string, wanted: string): boolean {
  let start = form.indexOf(wanted)
  while (start >= 0) {
    const end = start + wanted.length
    if (!isPartOfWord(form, start - 1) && !isPartOfWord(form, end)) return true
    start = form.indexOf(wanted, end)
  }
  return false
}

const letter = /[\p{L}\p{N}]/u

function isPartOfWord(form: string, place: number): boolean {
  const code = form.charCodeAt(place)
  // Nearly every sign around a word is one of these.
  if (Number.isNaN(code) || code < 48) return false
  if (code >= 97 && code <= 122) return true
  const isSecondHalf = code >= 0xdc00 && code <= 0xdfff
  return letter.test(String.fromCodePoint(form.codePointAt(isSecondHalf ? place - 1 : place)!))
}

/** Titles are searched apart from messages. */
export function titleMatch103(title: unknown, query: string): boolean {
  return wordMatch103(title, query)
}

/** Corrected turns are hidden, and what the system wrote is not part of the conversation. */
export function isSearchable103(message: unknown): boolean {
  if (!message || typeof message !== 'object') return false
  const { content, text, hidden71, role } = message as Record<string, unknown>
  return Boolean(content || text) && !hidden71 && role !== 'system'
}

/** Older records hold their text under `text`. */
export function messageText103(message: unknown): string {
  const { content, text } = (message ?? {}) as Record<string, unknown>
  return textOf(content ?? text)
}

/** A short piece of the text around the first word that the query names. */
export function excerpt103(text: unknown, query: string): string {
  const plain = replaceTags(textOf(text), () => '').replaceAll('```', '')
  const wanted = new Set(searchWords(query))
  const hit = wanted.size ? firstOf(plain, wanted) : -1
  if (hit < 0) return cut(plain, 120)
  const start = Math.max(0, hit - 40)
  const piece = plain.slice(start, hit + 80).replace(halfEmoji, '')
  return `${start > 0 ? '…' : ''}${piece}${hit + 80 < plain.length ? '…' : ''}`
}

const halfEmoji = /^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g

/** The place of the sign before the first wanted word, 0 when the word opens the text, -1 without one. */
function firstOf(text: string, wanted: ReadonlySet<string>): number {
  for (const { 0: found, index } of text.matchAll(word)) {
    if (wanted.has(searchForm(found))) return Math.max(0, index - 1)
  }
  return -1
}
