import { replaceTags } from '#rules/html-tags'
import { isRecord } from '#rules/record'
import { cut, textOf } from '#rules/text'

/** In Hindi, most vowels are marks. */
const word = /[\p{L}\p{N}][\p{L}\p{M}\p{N}]*/gu

/** The words of a text in lower case, in their order. Accents count: "cafe" does not find "café". */
export function wordsOf103(text: unknown): string[] {
  return (textOf(text).match(word) ?? []).map((found) => found.toLowerCase())
}

/** What `holdsWords` looks through: worth keeping for texts that are searched at each keystroke. */
export function searchForm(text: string): string {
  // Which of the two a capital sigma becomes depends on the letters around it, and "İ" becomes an "i" with a mark.
  return text.toLowerCase().replaceAll('ς', 'σ').replaceAll('i\u0307', 'i')
}

/** One word of a query. */
export interface SearchWord {
  text: string
  /** Where it may stand: "cat" finds "catalogue" only as a beginning, and "京都" finds "東京都". */
  as: 'word' | 'beginning' | 'part'
}

/** Writing that puts no blanks between its words. */
const unspaced = ['Han', 'Hiragana', 'Katakana', 'Thai', 'Lao', 'Khmer', 'Myanmar']
  .map((script) => `\\p{scx=${script}}`)
  .join('')
/** What belongs to a word, so that none begins or ends beside it. */
const inWord = `(?![${unspaced}])[\\p{L}\\p{M}\\p{N}]`
const isUnspaced = new RegExp(`[${unspaced}]`, 'u')

export function searchWords(query: string): SearchWord[] {
  const found = searchForm(query).match(word) ?? []
  return found.map((text, place) => {
    if (isUnspaced.test(text)) return { text, as: 'part' }
    return { text, as: place === found.length - 1 ? 'beginning' : 'word' }
  })
}

/** For names that are complete: "cat" is no "catalogue" then. */
export function wholeWords(words: readonly SearchWord[]): SearchWord[] {
  return words.map((word) => (word.as === 'beginning' ? { ...word, as: 'word' } : word))
}

/** Looks at the places where the words occur, which is many times faster than splitting the text. */
export function holdsWords(form: string, words: readonly SearchWord[]): boolean {
  for (const one of words) if (!holdsWord(form, one)) return false
  return words.length > 0
}

function holdsWord(form: string, { text, as }: SearchWord): boolean {
  if (as === 'part') return form.includes(text)
  let start = form.indexOf(text)
  while (start >= 0) {
    const end = start + text.length
    if (!isPartOfWord(form, start - 1) && (as === 'beginning' || !isPartOfWord(form, end))) return true
    start = form.indexOf(text, end)
  }
  return false
}

const letter = new RegExp(inWord, 'u')

function isPartOfWord(form: string, place: number): boolean {
  const code = form.charCodeAt(place)
  // Nearly every sign around a word is one of these.
  if (Number.isNaN(code) || code < 48) return false
  if (code >= 97 && code <= 122) return true
  const isSecondHalf = code >= 0xdc00 && code <= 0xdfff
  return letter.test(String.fromCodePoint(form.codePointAt(isSecondHalf ? place - 1 : place)!))
}

/** Every word of a text once: it holds whatever the text holds, and is looked through faster. */
export function vocabulary(forms: readonly string[]): string {
  return [...new Set(forms.flatMap((form) => form.match(word) ?? []))].join(' ')
}

/** Finds the words in a text as it is shown, to mark them; nothing without a word. */
export function searchPattern(words: readonly SearchWord[]): RegExp | undefined {
  if (words.length === 0) return undefined
  const choices = words.map(({ text, as }) => {
    const shown = text.replaceAll('i', '(?:i\u0307?|İ)')
    if (as === 'part') return shown
    return `(?<!${inWord})${shown}${as === 'word' ? `(?!${inWord})` : ''}`
  })
  return new RegExp(choices.join('|'), 'giu')
}

/** Corrected turns are hidden, and what the system wrote is not part of the conversation. */
export function isSearchable103(message: unknown): boolean {
  if (!message || typeof message !== 'object') return false
  const { content, text, hidden71, role } = message as Record<string, unknown>
  return Boolean(content || text) && !hidden71 && role !== 'system'
}

/** Older records hold their text under `text`. */
export function messageText103(message: unknown): string {
  const { content, text, letter104 } = (message ?? {}) as Record<string, unknown>
  const said = textOf(content ?? text)
  const body = isRecord(letter104) ? textOf(letter104.body) : ''
  return body ? `${said}\n${body}` : said
}

/** A short piece of the text around the first word that the query names. */
export function excerpt103(text: unknown, query: string): string {
  const plain = replaceTags(textOf(text), () => '')
    .replaceAll('```', '')
    .replace(tableRow, cellsOf)
  const pattern = searchPattern(searchWords(query))
  const hit = pattern ? plain.search(pattern) : -1
  if (hit < 0) return cut(plain, 120)
  // The sign before the word shows whether it stands in brackets or quotes.
  const before = Math.max(0, hit - 1)
  const start = wordStart(plain, Math.max(0, before - 40), before)
  const piece = plain.slice(start, before + 80).replace(halfEmoji, '')
  return `${start > 0 ? '…' : ''}${piece}${before + 80 < plain.length ? '…' : ''}`
}

const tableRow = /^[ \t]*\|(.*)\|[ \t]*$/gm

/** A table's bars and its line of dashes mean nothing in a single line. */
const cellsOf = (_: string, row: string) =>
  row
    .split('|')
    .map((cell) => cell.trim())
    .filter((cell) => !/^:?-*:?$/.test(cell))
    .join(' · ')

const halfEmoji = /^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g

/** The first place from `start` on where a word begins; `start` itself when none does before `end`. */
function wordStart(text: string, start: number, end: number): number {
  if (start === 0) return 0
  const blank = text.slice(start - 1, end).search(/\s\S/)
  return blank < 0 ? start : start + blank
}
