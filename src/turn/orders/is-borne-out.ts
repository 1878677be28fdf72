import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { ownerIn } from '#memory/facts/about-whom'
import { someoneIn } from '#memory/log/whose-number'
import { numberWords } from '#rules/records/amounts'
import { metricNamed } from '#rules/records/measures'
import { areAllIn, isAnyIn, isMostSaid } from '#turn/others/of-own-words'
import { isQuestion } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { othersIn } from '#wishes/kin'
import { namesWish, partsOf, speaksFor } from '#wishes/read'
import { folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import { forbids, isToldAsOrder, negates, partsIn } from '#wishes/told'
import { mine } from '#wishes/told-by-others'
import type { Wish } from '#wishes/wish'

/**
 * Whether the message itself bears out what a model has ordered, though it isn't built like an order: "Coffee 2.90", "and raisins", "got the
 * eggs", "took my pill". Then nobody has to ask the model once more, which might take its order back.
 */
export function isBorneOut(order: Written, orders: readonly Written[], text: string, chat: Chat): boolean {
  if (isQuestion(text)) return false
  if (changesWhatIsThere(order, text)) return true
  // "The evening one makes me sleepy" ends nothing.
  if (/^(?:delete|pause)/.test(order.found.way ?? '')) return false
  const { keeps } = order.wish
  if (keeps === 'figures') return tellsFigure(order, text)
  if (forbids(text) || takesBack(text)) return false
  if (tellsThings(order, text)) return true
  if (isCopied(order, text)) return false
  if (isToldInPart(order, text)) return true
  if (keeps === 'deeds') return tellsWhen(order, text, chat)
  const goesOn = lastSaid(chat)?.ordered?.startsWith(`\`\`\`${order.wish.name}\n`) === true
  // "Sold! Spinach and ricotta on the list"
  const sentences = text.split(/[.!?…]+\s+/).filter((one) => /\p{L}/u.test(one))
  return sentences.some((one) => (goesOn || speaksFor(order.wish, one, chat)) && isHeldBy(orders, one))
}

/** "Milk bread and a card for Ann": a row of things, with nothing said of them, and told apart by whoever has ordered it. */
function tellsThings(order: Written, text: string): boolean {
  const { wish, found } = order
  const { way, what = '' } = found
  const isApart = thingsIn(what).length > 1 && !folded(what).includes(folded(text))
  return wish.holdsThings === true && way === 'add' && isApart && isHeldBy([order], text)
}

/** Whoever has written down the whole message may have understood nothing of it: "My wife put wine on the list" */
function isCopied({ found }: Written, text: string): boolean {
  const count = (text: string) => text.match(/\p{Script=Han}|[\p{L}\p{N}'’]+/gu)?.length ?? 0
  return Object.values(found).some(
    (value = '') => count(value) > 3 && count(value) >= 0.8 * count(text) && isMostSaid(value, text),
  )
}

/** "At five, no wait": what is ordered then nobody knows for certain. */
const takesBack = (text: string): boolean =>
  partsOf(text)
    .slice(1)
    .some((part) => {
      const [first] = said(part).pieces
      return is(first, 'no', 'not') || (is(first, 'mend') && !is(first, 'repair'))
    })

/** "He wants ash not pine, note that too", "Not now, remind me again at 5": what stands before the order refuses nothing. */
function isToldInPart({ wish, found: { way = '', what = '' } }: Written, text: string): boolean {
  const ends = /^(?:delete|pause)/.test(way) || wish.isFinal?.({ way, what })
  if (ends || says(text, 'quotes')) return false
  // "Aggiungi olio e candele" names no list.
  const isOwnVerb = (part: string) => says(part, ...(wish.verbs?.({ way }) ?? [])) && isMostSaid(what, text)
  const isTold = (part: string) => isToldAsOrder(part) && (speaksFor(wish, part) || isOwnVerb(part))
  const parts = [...partsOf(text), ...runOn(text)]
  return parts.some((part) => isTold(part) || (namesKind(wish, part) && isMostSaid(what, text)))
}

/** "Have to leave at 7 remind me at ten to", "viene la Carmen a las seis así que recuérdame …": few people type a full stop. */
function runOn(text: string): string[] {
  const { pieces } = said(text)
  const begins = (piece: Piece, before: Piece | undefined) =>
    is(piece, 'remind') && before && !is(before, ...telling, 'person', 'whom', 'sought', 'did', 'drop', 'urges')
  // "Danke fürs Erinnern" ends with it.
  return pieces.slice(0, -1).flatMap((piece, at) => (begins(piece, pieces[at - 1]) ? text.slice(piece.start) : []))
}

/** "New goal, finish the bathroom", "Idea for work, keep it: …", and not "My goal was silly" */
function namesKind({ makes, pointsTo, signs = [] }: Wish, part: string): boolean {
  const { pieces } = said(part)
  const kind = pieces.findIndex(
    (piece) => is(piece, 'goal', 'idea') && signs.some((sign) => is(piece, sign.split(' ')[0] as Mark)),
  )
  return (
    !makes &&
    !pointsTo &&
    kind >= 0 &&
    kind < 3 &&
    !pieces.some((piece) => is(piece, ...telling, 'own') && !is(piece, 'article'))
  )
}

/**
 * Two signs agree: something that is there is meant, and the message tells what is new of it. Where nothing is called like that, the model
 * still has to say which it is (`called-otherwise.ts`).
 */
function changesWhatIsThere({ wish, found }: Written, text: string): boolean {
  const { way = '', time = '', text: words = '' } = found
  // "And the rice, actually no, keep the rice"
  if (way === 'remove' && takesBack(text)) return false
  const isChange = wish.pointsTo !== undefined || way === 'remove'
  if (!isChange || !wish.unmet || /^(?:delete|pause|show|take)/.test(way)) return false
  // "My brother has his on Friday at 9" moves no dentist of the user's.
  const named = Object.values(found).join(' ')
  if (othersIn(text).some((name) => !isAnyIn([name], named))) return false
  const parts = partsIn(said(text).pieces)
  // "Don't move the dentist", and not "No, 7.30" or "No bananas"
  const isRefused = (part: readonly Piece[]) =>
    part.some(negates) && part.some((piece) => is(piece, ...changing) && !is(piece, 'not', 'no', 'little'))
  const isOver = way === 'done' || wish.told.way === undefined
  if (parts.some(isRefused) || (isOver && parts.every((part) => part.some(negates)))) return false
  const tellsChange = way.startsWith('move') ? tellsNewTime : way === 'remove' ? namesAny : null
  if (tellsChange && !isToldAsOrder(text) && !parts.some((part) => tellsChange(part, named) && isOfIt(part, named)))
    return false
  const figures = [time, words, way].some((value) => /\d/.test(value))
  return figures ? says(text, 'time', 'when', 'amount') || /\d/.test(text) : isMostSaid(words || time, text)
}

/** "The match starts at 8" and "salt's gone up again" speak of something else, or say more of it than what is to be changed. */
const isOfIt = (part: readonly Piece[], named: string): boolean =>
  part.every(
    (piece, at) =>
      piece.marks.size > 0 ||
      is(part[at - 1], 'person') ||
      numberWords.has(piece.text.toLowerCase()) ||
      isAnyIn([piece.text], named),
  )
const namesAny = (part: readonly Piece[], named: string): boolean => part.some(({ text }) => isAnyIn([text], named))

/** "I usually eat at 1" names a time and moves nothing to it. "Sunday then", "it's nine now" and "no, 7.30" do. */
const tellsNewTime = (part: readonly Piece[]): boolean =>
  part.some((piece) => is(piece, 'time', 'when', 'amount')) &&
  (part.some((piece) => is(piece, ...puttingRight)) ||
    !part.some((piece) => is(piece, 'tells') && !is(piece, 'article')))
const puttingRight = ['move', 'mend', 'changed', 'no', 'not', 'later', 'same', 'praise'] as const
const changing: readonly Mark[] = ['move', 'take', 'drop', 'put', 'ticks', 'finish', 'turn', 'skip', 'rename', 'stop']

/** "At the market. 6.50 for peaches": nothing much is said of the number but what it was for. */
function tellsFigure({ found: { what = '' } }: Written, text: string): boolean {
  const isOfIt = (part: string) => {
    // "Coffee n toast"
    const words = said(part).pieces.filter((piece) => piece.text.length > 1 && !is(piece, 'amount', 'time'))
    if (!/\d/.test(part) || words.some((piece) => is(piece, ...telling) && !is(piece, 'article')) || forbids(part))
      return false
    const measure = metricNamed(part)
    if (measure !== '' && measure === metricNamed(what)) return true
    const named = words.map((one) => one.text)
    // "Broodje en koffie 8,75" may have become "spent 8.75 on …".
    const isAll = named.length > 1 && areAllIn(named, what)
    return isAll || (isMostSaid(named.join(' '), what) && isMostSaid(withoutFigures(what), text))
  }
  return !ownerIn(text) && partsOf(text).some((part) => isOfIt(part) && !someoneIn(part, true))
}
const withoutFigures = (text: string) =>
  said(text)
    .pieces.flatMap((piece) => (is(piece, 'amount', 'time') ? [] : piece.text))
    .join(' ')

/** "Y a las 6 llamar a mi madre, hoy cumple 70", "Not now, again at five", "Work at 6. Tell me at 5 to get my shirt" */
function tellsWhen(order: Written, text: string, chat: Chat): boolean {
  const isWish = (piece: Piece, at: number, pieces: readonly Piece[]) =>
    is(piece, 'tell', 'again', 'remind') && is(pieces[at + 1], 'ahead')
  const isOrder = (part: string) => {
    const { pieces } = said(part)
    const isTold = pieces.some((piece) => is(piece, ...telling) && !is(piece, 'article'))
    return (!isTold && pieces.some(isWish)) || (speaksFor(order.wish, part) && isHeldBy([order], part))
  }
  const isMeant = order.wish.isMeant?.(order.found, text, chat) === true
  return (isMeant && (isToldAsOrder(text) || partsOf(text).some(isOrder))) || tellsPlan(order, text, chat)
}

/**
 * "Rang him. It's Thursday week at quarter past 10 and I'm driving him": what the user has to do, and when. One tap takes such a reminder away. "Dinner is
 * at 8" may only be told, and "I've set an alarm for 7" speaks of one and orders none.
 */
function tellsPlan({ wish, found }: Written, text: string, chat: Chat): boolean {
  const isReminder = wish.keeps === 'deeds' && wish.isCommon === true && !wish.pointsTo && Boolean(found.time)
  const isDoubtful = says(text, 'quotes', 'not', 'no', 'could', 'aim', 'been', 'did', 'every', 'always')
  const isOfUser = said(text).pieces.some((piece) => is(piece, 'own') && !is(piece, 'toMe') && !mine.test(piece.text))
  return isReminder && isOfUser && says(text, 'ahead') && !isDoubtful && !namesWish(wish, text, chat)
}

/** Each word stands in what was ordered, so nothing else can be meant by it. */
function isHeldBy(orders: readonly Written[], part: string): boolean {
  const ordered = orders.flatMap(({ found }) => Object.values(found)).join(' ')
  const isIdle = (piece: Piece) => is(piece, 'little', 'please', 'end', 'and', 'time', 'amount')
  const { pieces } = said(part)
  return (
    pieces.some((piece) => !isIdle(piece)) &&
    pieces.every((piece) => (isIdle(piece) || isAnyIn([piece.text], ordered)) && !is(piece, ...telling))
  )
}
const telling: readonly Mark[] = ['tells', 'asks', 'not', 'no', 'could', 'aim', 'quotes']
