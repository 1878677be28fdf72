import type { Mark, Piece, Said } from '#wishes/said'
import type { Found } from '#wishes/wish'

type Finding = Record<string, string>

const orders: readonly Mark[] = ['remind', 'alarm', 'put', 'take', 'keep', 'know', 'drop', 'count', 'open', 'sky']
const has = (piece: Piece | undefined, ...marks: readonly Mark[]) => marks.some((mark) => piece?.marks.has(mark))
/** Says nothing that a form would have to account for. */
const isIdle = (piece: Piece) => has(piece, 'little', 'please') && !has(piece, 'not', 'and')
const isStop = (piece: Piece | undefined) => has(piece, 'end') && !/[,、:：-]/.test(piece!.text)

/**
 * Whether pieces are a form and nothing beside it. A form is a row of classes: `what` is any run of words, `x?` may be
 * missing, and a form that begins with `=` lists all that may stand there, in any order.
 */
export function fits(form: string, pieces: readonly Piece[], text: string): Found | null {
  const parts = form.split(' ')
  if (parts[0] === '=') return among(parts.slice(1), pieces)
  const found: Finding = {}
  return match(parts, 0, pieces, 0, text, found) ? found : null
}

/** The classes whose own words are wanted. */
const values = ['time', 'amount', 'site', 'list']

function match(
  parts: readonly string[],
  part: number,
  pieces: readonly Piece[],
  at: number,
  text: string,
  found: Finding,
): boolean {
  const name = parts[part]?.replace(/[?!]$/, '')
  const piece = pieces[at]
  if (!name) return pieces.slice(at).every((piece) => isIdle(piece) || has(piece, 'end'))
  const isOptional = parts[part]!.endsWith('?')
  if (isOptional && match(parts, part + 1, pieces, at, text, found)) return true
  if (!piece) return false
  const isNew = parts[part]!.endsWith('!') && has(pieces[at - 1], 'some')
  if (name === ':') return /[:：]/.test(piece.text) && match(parts, part + 1, pieces, at + 1, text, found)
  if (name === 'what') {
    for (let end = pieces.length; end > at; end -= 1) {
      const run = pieces.slice(at, end)
      while (run.length > 1 && has(run.at(-1), 'please')) run.pop()
      if (!isThing(run)) continue
      if (match(parts, part + 1, pieces, end, text, found)) {
        found.what = text.slice(run[0]!.start, run.at(-1)!.end).replace(/^[\s,:：，;-]+/, '')
        return true
      }
    }
    return false
  }
  if (
    (has(piece, name as Mark) || (piece.text === name && /\p{Script=Han}/u.test(name))) &&
    !isNew &&
    match(parts, part + 1, pieces, at + 1, text, found)
  ) {
    if (values.includes(name)) found[name] = piece.text
    return true
  }
  const mayPass = isIdle(piece) || (/^[,:：，]$/.test(piece.text) && part > 0)
  return mayPass && match(parts, part, pieces, at + 1, text, found)
}

/** What is to be kept or done: no question, no second order, and no end of a sentence within. */
function isThing(run: readonly Piece[]): boolean {
  if (run.every((piece) => isIdle(piece) || has(piece, 'end')) || has(run.at(-1), 'end')) return false
  if (
    run.some((piece) => has(piece, 'remind')) ||
    has(
      run.find((piece) => !isIdle(piece)),
      'alarm',
    )
  )
    return false
  if (
    run.some(isStop) ||
    has(
      run.find((piece) => !has(piece, 'little') || has(piece, 'asks')),
      'asks',
    )
  )
    return false
  return !run.some((piece, place) => (has(piece, 'and') || has(piece, 'end')) && begins(run.slice(place + 1)))
}

/** Another wish begins here. */
const begins = (pieces: readonly Piece[]): boolean => {
  const first = pieces.find((piece) => !has(piece, 'and', 'please', 'end'))
  return has(first, ...orders) || (has(first, 'asks') && !has(first, 'little'))
}

function among(names: readonly string[], pieces: readonly Piece[]): Found | null {
  const [needed] = names
  if (!pieces.some((piece) => has(piece, needed as Mark))) return null
  const asked =
    has(
      pieces.find((piece) => !has(piece, 'please', 'end', 'and')),
      'asks',
    ) ||
    /[?？]/.test(pieces.at(-1)?.text ?? '') ||
    /[吗呢]/.test(pieces.at(-1)?.text ?? '')
  if (names.includes('?') && !asked) return null
  let place = ''
  for (const [at, piece] of pieces.entries()) {
    if (
      has(piece, 'end', 'little', 'please', 'and', ...(asked ? (['asks'] as const) : [])) ||
      names.some((name) => has(piece, name as Mark))
    )
      continue
    const isAfterIn = inPlace.test(pieces[at - 1]?.text ?? '') || (place !== '' && !has(pieces[at - 1], 'little'))
    const isPlace =
      names.includes('place') && piece.marks.size === 0 && (isAfterIn || /^\p{Script=Han}{2,4}$/u.test(piece.text))
    if (!isPlace) return null
    place = `${place} ${piece.text}`.trim()
  }
  return { place }
}
const inPlace = /^(?:in|at|for|to|der|an|en|à|a|de)$/i

const longest = 300

/** Each order of a message that is nothing but orders, read from the left: what begins at a place is looked at once. */
export function wholly<T>(
  { pieces, text }: Said,
  read: (pieces: readonly Piece[], text: string) => T | null,
): T[] | null {
  if (text.length > longest) return null
  const known = new Map<number, T[] | null>()
  const from = (start: number): T[] | null => {
    if (!known.has(start)) known.set(start, parted(start))
    return known.get(start)!
  }
  const parted = (start: number): T[] | null => {
    for (let at = start + 1; at < pieces.length; at += 1) {
      if (!has(pieces[at], 'and', 'end') || !begins(pieces.slice(at))) continue
      const after = from(at + 1)
      const before = after && read(pieces.slice(start, at), text)
      if (before) return [before, ...after]
    }
    const one = start < pieces.length ? read(pieces.slice(start), text) : null
    return one ? [one] : null
  }
  return from(0)
}
