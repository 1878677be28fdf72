import type { Chat } from '#core/records'
import { wordsShared } from '#rules/language/titles'
import { fits, wholly } from '#wishes/forms'
import { sayingOf } from '#wishes/patterns'
import { isPrivate } from '#wishes/private'
import { is, type Mark, type Piece, type Said, said } from '#wishes/said'
import { wishes } from '#wishes/table'
import { firstWord, isToldAsOrder, verbs } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

/** One order of a message, with the part of it that gives the order. */
export interface Ordered {
  wish: Wish
  found: Found
  clause: string
  /** A capable model has written it, and knows the message better than its words alone would tell. */
  isExact?: boolean
  /** Some of what it keeps was taken from others' words, and the user reads it first. */
  isYetToRead?: boolean
}

/** What a model has ordered in vain. Of what only a stranger may want, or the user has refused, no button is offered either. */
export interface Left extends Ordered {
  isUnwanted: boolean
}

export interface Read {
  /** The message is nothing but these, and each is plain. Otherwise it's empty, and a model decides. */
  sure: Ordered[]
  /** What its words speak for, the likeliest first. */
  likely: Wish[]
}

const mostLikely = 3

/** What a message says by its words alone. With files it may only want what `takes` them: "Write this down". */
export function read(message: string, chat?: Chat, takes: (wish: Wish) => boolean = () => true): Read {
  const words = said(message)
  const orders = (!isPrivate(message) && (repeatedIn(words.text, chat) ?? ordersOf(words, chat))) || []
  // "Make a PDF of this and remind me to send it" says itself what is to be sent.
  const isOpen = ({ wish, found, clause }: Ordered, at: number) => at === 0 && wish.leavesOpen?.(found, clause, chat)
  const isMeant = orders.every(({ wish }) => takes(wish)) && !orders.some(isOpen) && !correctsItself.test(words.text)
  const sure = isMeant ? orders.reduce<Ordered[]>((before, next) => inOne(before, next, words.text), []) : []
  return { sure, likely: sure.length > 0 ? [] : likelyIn(words, chat) }
}

/** "Turn the soup down in twenty minutes actually fifteen", "allergic to peanuts no hazelnuts": dictated, and only a model knows what is left of it. */
const correctsItself = new RegExp(
  `(?<=[\\p{L}\\d]) (?<!(?<!\\p{L})(?:${sayingOf('beforeNo', 'thinksAgain')}) )(?:${sayingOf('thinksAgain')}) [\\p{L}\\d]`,
  'iu',
)

/** What a few words speak for, whether that is plain or only likely. */
export function wishesIn(message: string, chat?: Chat): Wish[] {
  const { sure, likely } = read(message, chat)
  return [...sure.map(({ wish }) => wish), ...likely]
}

/** What a part of a message orders by its words, though "it" and "there" may be open: for what a model has left undone. */
export const orderedAsSaid = (part: string, chat?: Chat): Ordered[] =>
  (!isPrivate(part) && ordersOf(said(part), chat)) || []

function ordersOf(words: Said, chat?: Chat): Ordered[] | null {
  const orders = wholly(words, (pieces, text) => orderIn(pieces, text, chat))
  const isCut = orders?.some(
    ({ wish, found, clause }, at) =>
      [orders[at - 1], orders[at + 1]].some((beside) => beside?.wish === wish) && wish.isPart?.(found, clause, chat),
  )
  if (!isCut) return orders
  // "Water the orchid every Sunday, remind me at 10" is one order, and so is "Remind me tomorrow and on Friday at 8 to …".
  const whole = orderIn(words.pieces, words.text, chat)
  return whole && [whole]
}

/** "Remind me at 3 to call Lea and at 4 to send the form" */
function repeatedIn(message: string, chat?: Chat): Ordered[] | null {
  for (const wish of wishesThere()) {
    const orders = wish.repeated?.(message)?.map((one) => ordersOf(said(one), chat) ?? [])
    if (orders?.every(([one, ...others]) => one?.wish === wish && others.length === 0)) return orders.flat()
  }
  return null
}

/** "Make it red and add a button" changes an app once. */
function inOne(before: readonly Ordered[], next: Ordered, text: string): Ordered[] {
  const last = before.at(-1)
  if (!last?.wish.holds?.includes(next.wish.name)) return [...before, next]
  const start = text.indexOf(last.clause)
  const end = text.indexOf(next.clause, start + last.clause.length) + next.clause.length
  return [...before.slice(0, -1), { ...last, clause: text.slice(start, end) }]
}

/** "Shopping list: gin" is built like no order, and is carried out all the same. */
export const changesByWords = (message: string, chat?: Chat): boolean =>
  read(message, chat).sure.some(({ wish, found }) => !wish.reads?.(found) && !wish.isOwn)

/** Whoever asks right after the page has opened may want something of which the page doesn't know yet that it is there. */
export async function untilKnown(message: string, chat: Chat): Promise<void> {
  const { marks, text } = said(message)
  const isLikely = (wish: Wish) => weightOf(wish, marks) > 0 || wish.isNear?.(chat, text)
  await Promise.all(wishes.map((wish) => wish.untilKnown && isLikely(wish) && wish.untilKnown()))
}

/** What the app can do now. */
export const wishesThere = (): Wish[] => wishes.filter(({ isThere }) => isThere?.() ?? true)

/** What a message says before, between and behind its commas and its "and". */
export function partsOf(message: string): string[] {
  const { text, pieces } = said(message)
  const borders = pieces.filter(({ marks }) => marks.has('and') || marks.has('end'))
  return [0, ...borders.map(({ end }) => end)].map((start, at) => text.slice(start, borders[at]?.start).trim())
}

/**
 * What else a message may want, beside what was taken up: "Add milk, and remind me at six". The model is asked for it once
 * more, so the part has to be an order of its own. "…, I always forget him" speaks of much and orders nothing.
 */
export function likelyBeside({ wish: done, found }: Omit<Ordered, 'clause'>, message: string, chat?: Chat): Wish[] {
  const parts = partsOf(message).filter((part) => /[\p{L}\p{N}]/u.test(part))
  const isOrder = (part: string) => isToldAsOrder(part) || is(firstWord(part), ...verbs)
  const likely = (parts.length > 1 ? parts.filter(isOrder) : []).map((part) => {
    // "Feck. Add wine so": what has come of it speaks of no file, though one was made here.
    const near = isTakenUp(part, found) ? undefined : chat
    const wishes = likelyIn(said(part), near).filter(({ name }) => !done.holds?.includes(name))
    return !wishes.includes(done) ? wishes : done.isLeft?.(found, part, chat) ? [done] : []
  })
  return [...new Set(likely.flat())].slice(0, mostLikely)
}

/** It names what was ordered, and nothing else. */
export function isTakenUp(part: string, found: Found): boolean {
  const ordered = Object.values(found).join(' ')
  const named = said(part).pieces.filter(({ marks }) => marks.size === 0)
  return named.length > 0 && named.every(({ text }) => wordsShared(text, ordered) > 0)
}

/**
 * Whether its words speak for this wish. "Turn around, bright eyes" orders something, and no note. What "Delete it" means was
 * said before.
 */
export function speaksFor(wish: Wish, message: string, chat?: Chat): boolean {
  const last = said(message).pieces.findLast((piece) => !is(piece, 'please', 'end'))
  return !wish.signs || is(last, 'it') || namesWish(wish, message, chat)
}

/**
 * The same where the words alone have to tell it. "Do it" and "Delete that" may be said of anything, and a wish without signs
 * is spoken of by none.
 */
export function namesWish(wish: Wish, message: string, chat?: Chat): boolean {
  const { marks, text } = said(message)
  return weightOf(wish, marks) > 0 || Boolean(chat && wish.isNear?.(chat, text))
}

function likelyIn({ marks, text }: Said, chat?: Chat): Wish[] {
  return wishesThere()
    .map((wish) => ({ wish, weight: weightOf(wish, marks) || (chat && wish.isNear?.(chat, text) ? 1 : 0) }))
    .filter(({ weight }) => weight > 0)
    .sort((one, other) => other.weight - one.weight)
    .slice(0, mostLikely)
    .map(({ wish }) => wish)
}

function orderIn(pieces: readonly Piece[], text: string, chat?: Chat): Ordered | null {
  const { end } = pieces.at(-1)!
  const [closing = ''] = /^(?:["”“]|\s?»)/.exec(text.slice(end)) ?? []
  const clause = text.slice(pieces[0]!.start, end + closing.length).replace(/^[,，\s]+/, '')
  if (wishesThere().some((wish) => wish.contends?.(clause))) return null
  for (const wish of wishesThere()) {
    for (const form of wish.sure ?? []) {
      const found = fits(form, pieces, text)
      if (found && !doubtOf({ wish, found, clause }, chat)) return { wish, found, clause }
    }
  }
  return null
}

/** Why what fits one of its forms is left to a model all the same. */
export function doubtOf({ wish, found, clause }: Ordered, chat?: Chat): 'not sure' | 'no order' | null {
  if (!(wish.isSure?.(found, clause, chat) ?? true)) return 'not sure'
  return wish.reads?.(found) || wish.needsNoOrder?.(found, clause, chat) || isToldAsOrder(clause) ? null : 'no order'
}

/** How many classes of its largest set of signs are there. */
function weightOf({ signs = [] }: Wish, marks: ReadonlySet<Mark>): number {
  const sets = signs.map((sign) => sign.split(' '))
  return Math.max(0, ...sets.map((set) => (set.every((mark) => marks.has(mark as Mark)) ? set.length : 0)))
}
