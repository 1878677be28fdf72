import { ordinalIn } from '#rules/asks/follow-ups'
import {
  bareLabel,
  controlNamed,
  controlsCalled,
  nextPageLink,
  onlyOpens,
  onlySearches,
  onlyTurnsPage,
  resultsIn,
  searchField,
} from '#rules/pages/page-controls'
import { plain as plainly } from '#rules/pages/site-words'
import type { PageElement, PageSnapshot } from '#rules/wire/live-view-routes'
import { clausesOf } from '#wishes/clauses'
import { folded, is, type Mark, type Piece, said } from '#wishes/said'

/** What can be done in a page that is open. */
export type PageOrder =
  | { does: Plain }
  /** 1 is the first, -1 the last. */
  | { does: 'press'; place: number }
  | { does: 'press'; name: string }
  | { does: 'search'; words: string }
  | { does: 'write'; words: string; field: string }

type Plain =
  'back' | 'forward' | 'reload' | 'close' | 'hide' | 'show' | 'switch' | 'next' | 'down' | 'up' | 'top' | 'end'

/** What has to be said, as in the signs of a wish, and the verbs that may lead to it. */
const plain: readonly (readonly [does: Plain, signs: readonly string[], verbs?: readonly Mark[]])[] = [
  ['close', ['shut', 'make closed']],
  ['reload', ['reload', 'open newly']],
  ['hide', ['hide']],
  ['switch', ['tab'], ['show', 'move', 'onward', 'backward', 'other']],
  ['show', ['window', 'browser'], ['show', 'open', 'start', 'make']],
  ['end', ['lowest'], ['show', 'downward']],
  ['top', ['topmost'], ['show', 'upward', 'backward']],
  ['next', ['onward'], ['show']],
  ['back', ['backward']],
  ['forward', ['forward']],
  ['up', ['upward']],
  ['down', ['downward', 'scroll']],
]
const idle: readonly Mark[] = [
  'little',
  'please',
  'it',
  'page',
  'sheet',
  'browser',
  'window',
  'again',
  'end',
  'scroll',
  'bit',
  'onPage',
  'tab',
]

/** Nobody says more in such an order. */
const longest = 200

/** What a message that speaks of nothing else wants done in the open page. */
export function pageOrder(text: string, isThere: boolean = false): PageOrder | null {
  if (text.length > longest) return null
  const { pieces, text: whole } = said(text)
  // "把这个网页关掉" puts what it is about first.
  const all = pieces.filter((piece) => piece.text !== '把')
  // "Switch to the other tab" begins like "Switch it on, please".
  while (is(all[0], 'please', 'end', 'and') && !is(all[0], 'other')) all.shift()
  // "Press OK" and "Click Start" end in a name.
  while ((all.length > 2 || !is(all[0], 'press')) && is(all.at(-1), 'please', 'end') && !is(all.at(-1), 'again'))
    all.pop()
  if (all.length === 0) return null
  // "Open a new tab" means none that is there.
  if (all.some((piece) => is(piece, 'tab')) && all.some((piece) => is(piece, 'newly'))) return null
  return plainIn(all) ?? searchIn(all, whole, isThere) ?? writeIn(all, whole) ?? pressIn(all, whole)
}

function plainIn(pieces: readonly Piece[]): PageOrder | null {
  const row = plain.find(([, signs, verbs = []]) =>
    signs.some((sign) => {
      const marks = sign.split(' ') as Mark[]
      return (
        marks.every((mark) => pieces.some((piece) => is(piece, mark))) &&
        (is(pieces[0], ...marks, ...verbs, 'scroll', 'bit', 'sheet') || /\p{Script=Han}/u.test(pieces[0]!.text)) &&
        pieces.every((piece) => is(piece, ...marks, ...verbs, ...idle) && !is(piece, 'not', 'asks'))
      )
    }),
  )
  return row ? { does: row[0] } : null
}

/** As it was written, without quotation marks, and without the little words that lead to it. */
function thing(text: string, pieces: readonly Piece[], ...behind: readonly Mark[]): string {
  const left = [...pieces]
  while (
    left.length > 1 &&
    is(left[0], 'little', 'please', 'sought', 'about', 'some') &&
    !/^\p{Lu}/u.test(left[0]!.text)
  )
    left.shift()
  while (left.length > 1 && is(left.at(-1), 'please', 'end', ...behind)) left.pop()
  const words = left.length > 0 ? text.slice(left[0]!.start, left.at(-1)!.end) : ''
  return words.replace(/^['‘](.+)['’]$/s, '$1')
}

/** Where it is plain that the page is meant, "there" need not be said. */
function searchIn(pieces: readonly Piece[], text: string, isThere: boolean): PageOrder | null {
  const [first, ...rest] = pieces
  if (!is(first, 'find')) return null
  const ends = [rest.find((piece) => !is(piece, 'please')), rest.at(-1)]
  const there = ends.find((piece) => is(piece, 'onPage', 'page'))
  const words = thing(
    text,
    rest.filter((piece) => piece !== there),
    ...(there ? (['onto'] as const) : []),
  )
  return words && (there || isThere) ? { does: 'search', words } : null
}

function writeIn(pieces: readonly Piece[], text: string): PageOrder | null {
  const [first, ...rest] = pieces
  const isNamed = rest.some((piece) => is(piece, 'field'))
  const at = rest.findLastIndex((piece) => is(piece, 'within'))
  if (at < 1 || !(is(first, 'fill') || (isNamed && is(first, 'write', 'put', 'compose')))) return null
  const words = thing(text, rest.slice(0, at))
  const [lead, ...named] = rest.slice(at + 1).filter((piece, place) => place > 0 || !is(piece, 'little'))
  // “Into the field Name” is “into the name field”.
  const isLed = is(lead, 'field') && named.length > 0
  const field = folded(thing(text, isLed ? named : rest.slice(at + 1), 'field', 'little'))
  return words && field ? { does: 'write', words, field } : null
}

function pressIn(pieces: readonly Piece[], text: string): PageOrder | null {
  const isVerb = is(pieces[0], 'press', 'open', 'show', 'choose')
  const rest = isVerb ? pieces.slice(1) : pieces
  const isPlace = (piece: Piece) => ordinalIn(piece.text) !== null || /^\d{1,2}$/.test(piece.text)
  const [place, ...others] = rest.filter(isPlace)
  const hasItem = rest.some((piece) => is(piece, 'item', 'numbered'))
  const isPlain = rest.every((piece) => isPlace(piece) || is(piece, 'item', 'numbered', 'little', 'it', 'open', 'end'))
  if (place && others.length === 0 && isPlain && (isVerb || hasItem)) {
    const ordinal = ordinalIn(place.text)
    if (hasItem || ordinal) return { does: 'press', place: ordinal ?? Number(place.text) }
  }
  if (!is(pieces[0], 'press')) return null
  const name = thing(text, rest, 'button')
  return name && name.length <= 80 ? { does: 'press', name } : null
}

/**
 * Whether the order is done with one step in this page, and with the one that was said: only what is called just so is pressed at once. All else is a
 * task, which reads first what it does: “Subscription” may be half of “Cancel subscription”. So it is where nothing can be searched, and with what is
 * said behind a name, in whatever language.
 */
export async function isOneStep(order: PageOrder, look: () => Promise<Seen | null>): Promise<boolean> {
  if (!/^(?:press|search|write|next)$/.test(order.does) || isEnter(order)) return true
  const page = await look()
  // Whoever carries it out says why the page can't be read.
  if (!page) return true
  if (order.does === 'next') {
    const link = nextPageLink(page)
    return !link || onlyTurnsPage(link, page)
  }
  if (order.does === 'search') {
    const field = searchField(page)
    return field !== undefined && onlySearches(field, page)
  }
  if (order.does === 'write') return isSure(fieldsIn(page), order.field)
  if (order.does !== 'press') return true
  if ('name' in order) return isCalledSo(page, order.name)
  const { url = '', headings = [], elements } = page
  const results = resultsIn({ url, headings, elements })
  const result = resultAt(results, order.place)
  // Many a list has cards that lead on by a script.
  return result ? onlyOpens(result, { url, headings }) : results.length > 1
}
type Seen = Pick<PageSnapshot, 'elements'> & Partial<Pick<PageSnapshot, 'url' | 'headings'>>

/** The key, and no button. */
export const isEnter = (order: PageOrder): boolean =>
  'name' in order && /^(?:the )?(?:enter|return|eingabetaste|intro)(?: key)?$/i.test(order.name)

export const resultAt = (results: readonly PageElement[], place: number): PageElement | undefined =>
  results.at(place < 0 ? place : place - 1)

export const fieldsIn = ({ elements }: Pick<PageSnapshot, 'elements'>): Pick<PageSnapshot, 'elements'> => ({
  elements: elements.filter(({ tag }) => /^(?:input|textarea)$/.test(tag)),
})

/** Nothing there is called so, or one thing is, however often it is linked to. “Delete” may stand beside each line. */
function isCalledSo(page: Seen, name: string): boolean {
  const [first, ...others] = controlsCalled(page, name)
  if (first) return others.every(({ href }) => href && href === first.href)
  const isLike = page.elements.some(({ text, ariaLabel = '' }) => beginsWith(name, text || ariaLabel))
  return !isLike && !controlNamed(page, name) && clausesOf(name).length < 2
}

/** “Name” may be the first or the last one. */
function isSure(fields: Pick<PageSnapshot, 'elements'>, name: string): boolean {
  const named = controlNamed(fields, name)
  const others = fields.elements.filter((one) => one !== named)
  return controlsCalled(fields, name).length === 1 || !controlNamed({ elements: others }, name)
}

/** With whole words: "Home" doesn't begin "Homework". */
function beginsWith(words: string, label: string): boolean {
  const [all, first] = [bareLabel(plainly(words)), bareLabel(plainly(label))]
  return first !== '' && all.startsWith(first) && /^(?:$| |\p{Script=Han})/u.test(all.slice(first.length))
}
