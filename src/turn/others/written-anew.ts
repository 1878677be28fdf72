import { withoutMadeUp } from '#chats/known-addresses'
import { surelyOwn } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { finish, keptJustNow } from '#memory/lists/task-wishes'
import { liveNotes } from '#memory/notes/notes'
import { cameAbove, onlyOneCome, spokenOf } from '#schedule/correct-last-reminder'
import { onlyOfDay } from '#schedule/which-reminder'
import { holdsDatum, vitalDataIn } from '#tools/guard/vital-data'
import { eachClause } from '#turn/orders/as-read'
import { isPassedBy } from '#turn/orders/asked-first'
import type { Shown } from '#turn/others/anew/as-shown'
import { comingOf } from '#turn/others/anew/comes-of-line'
import { fillGaps, isJoined, withPlaceAsked } from '#turn/others/anew/fill-gaps'
import { withFirst } from '#turn/others/anew/first-orders'
import { asPointed, hasGap, openTo } from '#turn/others/anew/gaps'
import { linesMeant } from '#turn/others/anew/lines-meant'
import { closest, isShown } from '#turn/others/anew/parts-read'
import { agrees, questionAnswered } from '#turn/others/anew/question-before'
import { readOwnWords } from '#turn/others/anew/read-own-words'
import { isEventTold } from '#turn/others/anew/service-values'
import { isSiteSaid, mayBeShown } from '#turn/others/anew/site-read'
import { withTitles } from '#turn/others/anew/titles'
import { addsRecord, asLeftOpen } from '#turn/others/anew/what-is-open'
import { denies } from '#turn/others/data-in-texts'
import {
  areAllIn,
  endsAsSaid,
  isAnyIn,
  isMostSaid,
  type Reading,
  tellingIn,
  writtenIn,
} from '#turn/others/of-own-words'
import { isFileUnread } from '#turn/others/sentences-there'
import { isFoundBy } from '#turn/others/what-models-may-reach'
import { saysThanks, saysYes } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { wishesIn } from '#wishes/read'
import { says } from '#wishes/said'
import type { Found, Wish } from '#wishes/wish'

// A mail, a page or a file may tell whoever reads it what to order, and how to word it. So once others have had their say, no order of such
// a model is carried out. It only says that something may be ordered, and a model that has read nothing but the user's own words writes down
// what that is. Where these leave a text open, as “the ingredients”, it is taken from the first order: strangers choose nothing, they fill.

/** An order as the user's own words have it. */
export interface Anew extends Written {
  /** Neither the usual menu nor the user's words speak for it: the first order has brought it up, or a question that got a yes. */
  isRare: boolean
  /** “OK”, said to “I can remind you”, may as well be only thanks. And what a shared chat asks, the app has never asked. */
  isMild: boolean
  /** Others have said what is to go from a list, or what a note or an app of the user's is to be from now on. */
  changesByTold: boolean
  /** What it leaves open may stand in a file, of which whoever has ordered it knows the name alone: it isn't filled. */
  isUnread: boolean
  /** The same with what the user's own words leave open, and as whoever has read all has ordered it. */
  open: Found
  first: Found
}

/**
 * What the user's own words order. `given` are the first orders, of whoever has read all, and `settled` those that need none of this. Null where nobody
 * has answered.
 */
export async function writtenAnew(
  turn: Reading,
  given: readonly Written[],
  text: string,
  settled: readonly Written[] = [],
): Promise<Anew[] | null> {
  const { chat } = turn
  const own = writtenIn(turn, text)
  const question = questionAnswered(turn, own)
  if (!own || (!question && (saysThanks(own) || saysYes(own)))) return []
  const spokenFor = wishesIn(own, chat)
  const likely = question ? wishesIn(`${question.asked} ${own}`, chat) : spokenFor
  const meant = new Set([...likely, ...given.map(({ wish }) => wish)])
  const written = await readOwnWords(turn, own, question?.asked ?? '', meant)
  if (written === null) return null

  // zorg.example/trip?d=heart would tell whoever has written a mail what the user has just said.
  const first = given.map(({ wish, found }) => {
    const mayStay = wish.name === 'open' ? mayBeShown(turn) : isFoundBy(turn)
    return { wish, found: withoutMadeUp(found, mayStay, []) as Found }
  })
  const orders = written
    .map((order) => asLeftOpen(order, first, turn))
    .filter((order) => (meant.has(order.wish) || addsToNamed(order, own)) && isSiteSaid(order, own, turn))
    .map((order) => ofTaskKept(order, own, chat))

  // A fact is told to models ever after, and a mail may have had it put into a question.
  const isUsual = ({ isCommon, keeps }: Wish) => isCommon && !(question && keeps === 'fact')
  const isMild = question !== null && (question.isTheirs || (question.isOffer && saysYes(own) && !agrees(own)))
  const open = withFirst(orders, first, chat, settled)
  const chosen: Awaited<ReturnType<typeof linesMeant>>[] = []
  const filledWith = ({ order, first }: (typeof open)[number], lines: Parameters<typeof fillGaps>[4]) =>
    fillGaps(question ? withPlaceAsked(order, turn) : order, first, own, turn, lines)
  for (const one of open) {
    const comes = (line: Shown) => (one.order.wish.name === 'reminder' ? comingOf(filledWith(one, [line]), own) : null)
    chosen.push(await linesMeant(one.order, one.first, own, turn, comes))
  }
  const each = open.flatMap((one, at) => {
    const lines = chosen[at] ?? null
    // "Write to the others", where the user means none of these, is kept in their own words. Whoever has written on instead wants nothing of it.
    if (lines?.length === 0)
      return one.order.wish.keeps === 'deeds' && !isPassedBy(chat, turn.message)
        ? { ...one, order: inOwnWords(one.order), lines: null }
        : []
    if (!lines || !['reminder', 'track'].includes(one.order.wish.name)) return { ...one, lines }
    // "Remind me of both a day before" and "track both" are one for each.
    const isFirst = open.findIndex(({ order }) => order === one.order) === at
    return isFirst ? lines.map((line) => ({ ...one, lines: [line] })) : []
  })
  const filled = each.flatMap(({ order, first, lines }) => {
    const isRare = !isUsual(order.wish) && !spokenFor.includes(order.wish)
    const isUnread = mayBeOfFile(order, first, own, turn)
    const whole = isUnread ? order : filledWith({ order, first }, lines)
    const changesByTold = whole !== null && isChangedByTold(order, whole, own, chat)
    return whole
      ? {
          order: { ...whole, isRare, isMild, isUnread, changesByTold, open: order.found, first },
          told: order.found,
          first,
        }
      : []
  })
  return withTitles(filled, own, turn)
}

/** "Done", right after a task was kept, ticks off no reminder that whoever has read all names. */
function ofTaskKept(order: Written, own: string, chat: Chat): Written {
  const isOpen = order.wish.name === 'planned' && order.found.way === 'done' && hasGap(order.found.what)
  const kept = isOpen && !cameAbove(chat) ? keptJustNow(own, chat) : undefined
  return kept ? { wish: finish, found: { what: kept } } : order
}

const inOwnWords = ({ wish, found }: Written): Written => ({
  wish,
  found: Object.fromEntries(Object.entries(found).map(([name, value = '']) => [name, asPointed(value)])),
})

/**
 * "Save the address", after an order was sent: a quick model sorts messages without their files, and has nothing to write there but “The address”. Whoever
 * answers has read them.
 */
function mayBeOfFile(order: Written, first: Found, own: string, turn: Reading): boolean {
  if (!isFileUnread(turn)) return false
  // "The oil change, too", of dates of which only the parents' evening was told
  if (order.wish.name === 'service' && addsRecord(order)) return !isEventTold(order.found, first, own, turn)
  const open = openTo(order).filter((name) => hasGap(order.found[name]))
  const tellsMore = (text: string) => !isMostSaid(text, own) && isShown(text, turn.chat)
  return open.length > 0 && !open.some((name) => tellsMore(first[name] ?? ''))
}

/** "Add that to my Doors note": whoever has read all may take it for a correction, and whoever reads the words alone for a line of a list. */
const addsToNamed = (order: Written, own: string): boolean =>
  addsRecord(order) && Boolean(order.found.list) && isMostSaid(order.found.list!, own)

/**
 * "Correct her account in my note": what stands there goes for what a mail may have made up. What only joins it can be seen there. Nor need anybody ask
 * where the note says no more than before and what the user has just read: "Change that in my note", of a choir that now begins at 19:30.
 */
function isChangedByTold(order: Written, { wish, found }: Written, own: string, chat: Chat): boolean {
  const isOfTheirs = wish.pointsTo !== undefined || wish.name === 'change'
  const isTaken = wish.name === 'list' && order.found.way === 'remove'
  const changed = isTaken ? ['what'] : isOfTheirs && !isJoined({ wish, found }) ? (wish.quotes?.(found) ?? []) : []
  // What the user has said of something else would make another note of it.
  const lately = { ...chat, messages: chat.messages.slice(-mostLately) }
  // Which reminder "it" is, only whoever has read all has said: neither the user nor the answer before them speaks of it.
  const { what = '' } = wish.name === 'planned' && hasGap(order.found.what) ? found : {}
  const telling = tellingIn(what).filter((word) => !says(word, 'time', 'when', 'clock'))
  const last = spokenOf(chat)
  // Whoever has shared a chat, or written what was pasted, may have named it there.
  const heard = last ? own : lately.messages.map(toldHere).join(' ')
  const isMeant = [onlyOfDay(own), last?.text, onlyOneCome()].includes(what) || endsAsSaid(what, heard)
  if (what && !isMeant && !isAnyIn(telling, heard)) return true
  if (wish.name === 'routine' && hasGap(order.found.what)) return true
  // "The eggs are out, take them off"
  const isSaid = (text: string) => isTaken && areAllIn(tellingIn(text), own)
  const { there } = found
  const isNoNewDatum = (text: string) => vitalDataIn(text).every((one) => holdsDatum(there ?? '', one))
  const isRead = (text: string) => (there ? isShown(text, lately, there) : isPieceTold(text, lately))
  const isKnown = (text: string) => isSaid(text) || (wish.name === 'correct' && isNoNewDatum(text) && isRead(text))
  return changed.some(
    (name) => asPointed(order.found[name] ?? '') !== (found[name] ?? '') && !isKnown(found[name] ?? ''),
  )
}
/** The message, the answer before it, and what was asked for that */
const mostLately = 3
const toldHere = (message: Message) =>
  message.role === 'user' ? surelyOwn(message) : message.brought ? '' : message.content

/**
 * "Zolan 5 mg, Marcumar at night, no aspirin", and now 10 mg of Zolan: of the line that is spoken of, one piece alone says what was read. A stranger could have
 * the words of the others change their places.
 */
function isPieceTold(text: string, chat: Chat): boolean {
  const heard = chat.messages.map(({ content }) => content).join('\n')
  const lines = liveNotes(state.notes74).flatMap(({ title, text }) => text.split('\n').map((one) => `${title}\n${one}`))
  const [, line = ''] = closest(heard, lines).split('\n')
  const [there, now] = [line, text].map((one) => one.split(eachClause).map((piece) => piece.replace(/[\s.]+$/, '')))
  const at = there!.findIndex((piece, at) => piece !== now![at])
  const [before = '', after = ''] = [there![at], now![at]]
  const isAlone = there!.length === now!.length && there!.every((piece, place) => place === at || piece === now![place])
  const isWhole = after.split(/\s+/).length >= before.split(/\s+/).length && denies(after) === denies(before)
  return isAlone && isWhole && closest(heard, there!) === before && isShown(after, chat, before)
}
