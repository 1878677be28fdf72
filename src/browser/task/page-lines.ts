import { folded } from '#rules/asks/order-words'

/**
 * How the text of a page is compared: line by line, without accents and capitals, by its words. Pages reach 200,000
 * characters and are judged after each step, so each text is split once, and its lines keep what was found out of them.
 */
export interface PageLine {
  /** As it stands on the page. */
  text: string
  form: string
  words?: Set<string>
  plain?: string
}

export interface PageText {
  text: string
  /** The whole of it in one line, since a phrase may run on in the next one. */
  form: string
  lines: PageLine[]
}

const split = new WeakMap<object, PageText[]>()
/** A task keeps two texts: the page as it is, and as it was before something was sent. */
const mostKept = 2

/** The lines of a text, kept as long as the snapshot or task that it belongs to. */
export function linesOf(owner: object, text: string): PageText {
  const kept = split.get(owner) ?? []
  const known = kept.find((one) => one.text === text)
  if (known) return known
  const shown = text.split('\n')
  const lines = formOf(text)
    .split('\n')
    .map((form, place): PageLine => ({ text: (shown[place] ?? '').trim(), form: form.trim() }))
    .filter(({ form }) => form)
  const read = { text, form: lines.map(({ form }) => form).join(' '), lines }
  split.set(owner, [read, ...kept].slice(0, mostKept))
  return read
}

/** For an owner that outlives the use of its texts. */
export function forgetLines(owner: object): void {
  split.delete(owner)
}

export function lineOf(text: string): PageLine {
  return { text: text.trim(), form: formOf(text).replace(/\s+/g, ' ').trim() }
}

/** Most signs of most pages have no accents: only the others are worth the look. */
function formOf(text: string): string {
  const plain = text.toLowerCase().replace(/[^\0-\x7f]+/g, folded)
  return /[^\S\n ]| {2}/.test(plain) ? plain.replace(/[^\S\n]+/g, ' ') : plain
}

const word = /[\p{L}\p{M}\p{N}]+/gu
const unspaced = /[\p{scx=Han}\p{scx=Hiragana}\p{scx=Katakana}\p{scx=Thai}\p{scx=Lao}\p{scx=Khmer}\p{scx=Myanmar}]/u
const isPlain = /^[a-z\d]*$/

/**
 * The words that say something: those of three letters and more, and numbers. Chinese has no blanks between its words,
 * so there any two signs beside each other stand for one.
 */
export function wordsIn(form: string): Set<string> {
  const words = new Set<string>()
  for (const found of form.match(word) ?? []) {
    if (!isPlain.test(found) && unspaced.test(found)) {
      const signs = [...found]
      if (signs.length === 1) words.add(found)
      for (let place = 1; place < signs.length; place += 1) words.add(signs[place - 1]! + signs[place]!)
    } else if (found.length >= 3 || /^\d/.test(found)) words.add(found)
  }
  return words
}

export function wordsOf(line: PageLine): Set<string> {
  line.words ??= wordsIn(line.form)
  return line.words
}

/** Letters, digits and single blanks, so that "New chat ⌘K" and "new chat k" meet. */
export function plainOf(line: PageLine): string {
  line.plain ??= line.form.replace(/[^\p{L}\p{M}\p{N}.]+/gu, ' ').trim()
  return line.plain
}

/** Which part of the words is among the known ones, from 0 to 1. */
export function shareOf(words: ReadonlySet<string>, known: ReadonlySet<string>): number {
  let count = 0
  for (const one of words) if (known.has(one)) count += 1
  return words.size > 0 ? count / words.size : 0
}

/** Spares most lines the look at each of their words: false when they can't hold that part of these. */
export function mayHold(form: string, words: ReadonlySet<string>, share: number): boolean {
  let left = words.size * (1 - share) + 1e-9
  for (const word of words) {
    if (!form.includes(word)) left -= 1
    if (left < 0) return false
  }
  return true
}

/** "You: what is the capital?" stands in a conversation, and so was sent. A draft never looks like that. */
export function isSaidByUser({ form }: PageLine): boolean {
  return /^(?:you|user|me|du|ich|sie|tu|yo|usted|vous|moi|io|你|您|我)(?![a-z])[^:：]{0,24}[:：]/.test(form)
}

/** "capitals" says no more than "capital". */
export function isNewWord(word: string, known: ReadonlySet<string>): boolean {
  if (known.has(word)) return false
  const stem = word.length >= 5 && word.endsWith('es') ? word.slice(0, -2) : word.replace(/(?<=...)s$/, '')
  return !known.has(stem) && !known.has(word.replace(/(?<=...)s$/, ''))
}
