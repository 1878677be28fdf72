import { timesIn } from '#rules/asks/reminder-asks'
import { addressIn } from '#rules/asks/sites-to-open'
import { homeOf } from '#rules/pages/known-sites'
import { listed } from '#rules/phrases'
import { amountsIn } from '#rules/records/amounts'
import { de } from '#wishes/words/de'
import { en } from '#wishes/words/en'
import { es } from '#wishes/words/es'
import { fr } from '#wishes/words/fr'
import { zh } from '#wishes/words/zh'

export type WordClass = keyof typeof en
/** Values are found by the readers that know them, whatever the language. */
export type Mark = WordClass | 'time' | 'amount' | 'site' | 'end'

export interface Piece {
  text: string
  start: number
  end: number
  marks: ReadonlySet<Mark>
}

/** A message as its words alone tell it. */
export interface Said {
  text: string
  pieces: Piece[]
  marks: ReadonlySet<Mark>
}

const han = /\p{Script=Han}/u

export const folded = (text: string): string =>
  text.toLowerCase().replaceAll('’', "'").normalize('NFD').replace(/\p{M}/gu, '').normalize('NFC')

const classes = new Map<string, Set<Mark>>()
for (const lists of [en, de, es, fr, zh]) {
  for (const [name, words] of Object.entries(lists)) {
    for (const word of listed(words).map(folded)) classes.set(word, (classes.get(word) ?? new Set()).add(name as Mark))
  }
}
const mostWords = 7

export function said(message: string): Said {
  const text = message.trim()
  const plain = folded(text).length === text.length ? folded(text) : text.toLowerCase()
  const values = valuesIn(text)
  const pieces: Piece[] = []
  for (let at = 0; at < plain.length; ) {
    const value = values.find(({ start }) => start === at)
    if (value) {
      pieces.push(value)
      at = value.end
      continue
    }
    const rest = plain.slice(at)
    const blank = /^[\s"“”„«»()¿¡]+/u.exec(rest)
    if (blank) {
      at += blank[0].length
      continue
    }
    const stop = /^(?:[.!?。！？;；:：]+|[,，、]|-(?=\s))/u.exec(rest)
    if (stop) {
      pieces.push(pieceOf(text, at, at + stop[0].length, ['end']))
      at += stop[0].length
      continue
    }
    const limit = Math.min(...values.map(({ start }) => (start > at ? start : Infinity)), plain.length) - at
    const found = phraseAt(rest.slice(0, limit)) ?? { length: wordAt(rest.slice(0, limit)), key: '' }
    pieces.push(pieceOf(text, at, at + found.length, [...(classes.get(found.key) ?? [])]))
    at += found.length
  }
  const marks = new Set(pieces.flatMap((piece) => [...piece.marks]))
  return { text, pieces, marks }
}

const pieceOf = (text: string, start: number, end: number, marks: readonly Mark[]): Piece => ({
  ...{ text: text.slice(start, end), start, end },
  marks: new Set(marks),
})

function valuesIn(text: string): Piece[] {
  const found: Piece[] = []
  const add = (start: number, end: number, mark: Mark) => {
    if (!found.some((one) => start < one.end && one.start < end)) found.push(pieceOf(text, start, end, [mark]))
  }
  for (const { 0: word, index } of text.matchAll(/\S+/g)) {
    const address = addressIn(word)
    if (address) add(text.indexOf(address, index), text.indexOf(address, index) + address.length, 'site')
    else if (!han.test(word) && word.length > 2) {
      const bare = folded(word.replace(/[.,!?]+$/, ''))
      if (!classes.has(bare) && homeOf(bare)) add(index, index + bare.length, 'site')
    }
  }
  for (const { start, end } of timesIn(text)) add(start, end, 'time')
  for (const { start, end } of amountsIn(text)) add(start, end, 'amount')
  return found.sort((one, other) => one.start - other.start)
}

function wordAt(rest: string): number {
  if (han.test(rest[0]!)) {
    let length = 1
    while (length < rest.length && han.test(rest[length]!) && !phraseAt(rest.slice(length))) length += 1
    return length
  }
  return /^[^\s.,!?;:，。！？；：、"“”()\p{Script=Han}]+/u.exec(rest)?.[0].length ?? 1
}

/** The longest phrase of the lists that begins here. */
function phraseAt(rest: string): { length: number; key: string } | null {
  if (han.test(rest[0]!)) {
    for (let length = Math.min(8, rest.length); length > 0; length -= 1) {
      if (classes.has(rest.slice(0, length))) return { length, key: rest.slice(0, length) }
    }
    return null
  }
  const ends: number[] = []
  for (const { index, 0: word } of rest.slice(0, 80).matchAll(/[^\s.,!?;:，。！？；："“”()]+/gu)) {
    if (ends.length >= mostWords || /[.,!?;:，。！？；："“”()]/u.test(rest.slice(0, index))) break
    ends.push(index + word.length)
  }
  for (const length of ends.toReversed()) {
    const key = rest.slice(0, length).replace(/\s+/g, ' ')
    if (classes.has(key)) return { length, key }
  }
  const elided = /^(?:[ldjmtscn]|qu)'(?=\p{L})/u.exec(rest)
  if (elided && classes.has(elided[0])) return { length: elided[0].length, key: elided[0] }
  const word = rest.slice(0, ends[0])
  for (let length = word.length; length >= 3; length -= 1) {
    if (classes.has(`${word.slice(0, length)}*`)) return { length: word.length, key: `${word.slice(0, length)}*` }
  }
  return null
}
