import { fits, wholly } from '#wishes/forms'
import { type Mark, type Piece, type Said, said } from '#wishes/said'
import { wishes } from '#wishes/table'
import type { Found, Wish } from '#wishes/wish'

/** One order of a message, with the part of it that gives the order. */
export interface Ordered {
  wish: Wish
  found: Found
  clause: string
}

export interface Read {
  /** The message is nothing but these, and each is plain. Otherwise it's empty, and a model decides. */
  sure: Ordered[]
  /** What its words speak for, the likeliest first. */
  likely: Wish[]
  /** Nothing of this message is to be remembered. */
  hush: boolean
}

const mostLikely = 3

/** What a message says by its words alone. */
export function read(message: string): Read {
  const words = said(message)
  const hush = words.marks.has('hush')
  const sure = (!hush && wholly(words, orderIn)) || []
  return { sure, likely: sure.length > 0 ? [] : likelyIn(words), hush }
}

const there = () => wishes.filter(({ isThere }) => isThere?.() ?? true)

function likelyIn({ marks }: Said): Wish[] {
  return there()
    .map((wish) => ({ wish, weight: weightOf(wish, marks) }))
    .filter(({ weight }) => weight > 0)
    .sort((one, other) => other.weight - one.weight)
    .slice(0, mostLikely)
    .map(({ wish }) => wish)
}

function orderIn(pieces: readonly Piece[], text: string): Ordered | null {
  const clause = text.slice(pieces[0]!.start, pieces.at(-1)!.end).replace(/^[,，\s]+/, '')
  for (const wish of there()) {
    for (const form of wish.sure ?? []) {
      const found = fits(form, pieces, text)
      if (found && (wish.isWhole?.(found, clause) ?? true)) {
        return isLikeliest(wish, pieces) ? { wish, found, clause } : null
      }
    }
  }
  return null
}

/** "7 hours slept, note that" has the form of a note, and more signs of the log: then a model decides. */
function isLikeliest(wish: Wish, pieces: readonly Piece[]): boolean {
  const marks = new Set(pieces.flatMap((piece) => [...piece.marks]))
  const own = weightOf(wish, marks)
  return there().every((other) => weightOf(other, marks) <= Math.max(own, 1))
}

/** How many classes of its largest set of signs are there. */
function weightOf({ signs = [] }: Wish, marks: ReadonlySet<Mark>): number {
  const sets = signs.map((sign) => sign.split(' '))
  return Math.max(0, ...sets.map((set) => (set.every((mark) => marks.has(mark as Mark)) ? set.length : 0)))
}
