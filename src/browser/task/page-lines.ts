import { folded } from '#rules/asks/order-words'
import { inPlainDigits } from '#rules/text'

/**
 * How the text of a page is compared: line by line, without accents and capitals, by its words. Pages reach 200,000
 * characters and are judged after each step, so each text is split once.
 */
export interface PageLine {
  /** As it stands on the page. */
  text: string
  form: string
}

export interface PageText {
  text: string
  /** The whole of it in one line, since a phrase may run on in the next one. */
  form: string
  lines: PageLine[]
}

const split = new WeakMap<object, PageText>()

/** The lines of a text, kept as long as the snapshot that it belongs to. */
export function linesOf(owner: object, text: string): PageText {
  const known = split.get(owner)
  if (known?.text === text) return known
  const shown = text.split('\n')
  const lines = formOf(text)
    .split('\n')
    .map((form, place): PageLine => ({ text: (shown[place] ?? '').trim(), form: form.trim() }))
    .filter(({ form }) => form)
  const read = { text, form: lines.map(({ form }) => form).join(' '), lines }
  split.set(owner, read)
  return read
}

export function lineOf(text: string): PageLine {
  return { text: text.trim(), form: formOf(text).replace(/\s+/g, ' ').trim() }
}

/** Most signs of most pages have no accents: only the others are worth the look. Whoever quotes struck-out words may leave out their marks. */
function formOf(text: string): string {
  const plain = text
    .replaceAll('~~', '')
    .toLowerCase()
    .replace(/[^\0-\x7f]+/g, (part) => inPlainDigits(folded(part)))
  return /[^\S\n ]| {2}/.test(plain) ? plain.replace(/[^\S\n]+/g, ' ') : plain
}

const word = /[\p{L}\p{M}\p{N}]+/gu
const unspaced = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}]/u
const isPlain = /^[a-z\d]*$/

/**
 * The words that say something: those of three letters and more, and whatever has a figure. Chinese has no blanks between
 * its words, so there any two signs beside each other stand for one.
 */
export function wordsIn(form: string): Set<string> {
  const words = new Set<string>()
  for (const found of form.match(word) ?? []) {
    if (!isPlain.test(found) && unspaced.test(found)) {
      const signs = [...found]
      if (signs.length === 1) words.add(found)
      for (let place = 1; place < signs.length; place += 1) words.add(signs[place - 1]! + signs[place]!)
    } else if (found.length >= 3 || /\d/.test(found)) words.add(found)
  }
  return words
}
