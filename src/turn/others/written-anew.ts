import { withoutMadeUp } from '#chats/known-addresses'
import type { Chat } from '#core/records'
import { finish, keptJustNow } from '#memory/lists/task-wishes'
import { cameAbove } from '#schedule/correct-last-reminder'
import { isPassedBy } from '#turn/orders/asked-first'
import { fillGaps, withPlaceAsked } from '#turn/others/anew/fill-gaps'
import { asPointed, hasGap } from '#turn/others/anew/gaps'
import { isChangedByTold, mayBeOfFile } from '#turn/others/anew/needs-a-look'
import { withFirst } from '#turn/others/anew/own-words/first-orders'
import { agrees, questionAnswered } from '#turn/others/anew/own-words/question-before'
import { readOwnWords } from '#turn/others/anew/own-words/read-own-words'
import { withTitles } from '#turn/others/anew/own-words/titles'
import { addsRecord, asLeftOpen } from '#turn/others/anew/own-words/what-is-open'
import type { Line } from '#turn/others/anew/read-here'
import { isSiteSaid, mayBeShown } from '#turn/others/anew/values/site-read'
import { comingOf } from '#turn/others/anew/which-line/comes-of-line'
import { linesMeant } from '#turn/others/anew/which-line/lines-meant'
import { isMostSaid, type Reading, writtenIn } from '#turn/others/of-own-words'
import { isFoundBy } from '#turn/others/what-models-may-reach'
import { saysThanks, saysYes } from '#wishes/answers'
import type { Written } from '#wishes/blocks'
import { wishesIn } from '#wishes/read'
import type { Found } from '#wishes/wish'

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

  // What the user's own words order, with a gap for all that these leave open
  const written = await readOwnWords(turn, own, question?.asked ?? '', meant)
  if (written === null) return null
  const first = given.map((order) => withoutSitesMadeUp(order, turn))
  const orders = written
    .map((order) => asLeftOpen(order, first, turn))
    .filter((order) => (meant.has(order.wish) || addsToNamed(order, own)) && isSiteSaid(order, own, turn))
    .map((order) => ofTaskKept(order, own, chat))

  // Which lines of what they have read they mean, and what comes into each gap
  const fill: Fill = ({ order, first }, lines) =>
    fillGaps(question ? withPlaceAsked(order, turn) : order, first, own, turn, lines)
  const open = await withLinesMeant(withFirst(orders, first, chat, settled), own, turn, fill)
  const filled = open.flatMap(({ order, first, lines }) => {
    const isUnread = mayBeOfFile(order, first, own, turn)
    const whole = isUnread ? order : fill({ order, first }, lines)
    if (!whole) return []
    // A fact is told to models ever after, and a mail may have had it put into a question.
    const isUsual = order.wish.isCommon && !(question && order.wish.keeps === 'fact')
    const marks = {
      isRare: !isUsual && !spokenFor.includes(order.wish),
      isMild: question !== null && (question.isTheirs || (question.isOffer && saysYes(own) && !agrees(own))),
      changesByTold: isChangedByTold(order, whole, own, chat),
      isUnread,
    }
    return { order: { ...whole, ...marks, open: order.found, first }, told: order.found, first }
  })
  return withTitles(filled, own, turn)
}

/** An order with the one of whoever has read all, from which its gaps may be filled. */
interface Open {
  order: Written
  first: Found
}
type Lines = readonly Line[] | null
type Fill = (one: Open, lines: Lines) => Written | null

async function withLinesMeant(
  open: readonly Open[],
  own: string,
  turn: Reading,
  fill: Fill,
): Promise<(Open & { lines: Lines })[]> {
  const chosen: Lines[] = []
  for (const one of open) {
    const comes = (line: Line) =>
      one.order.wish.name === 'reminder' ? comingOf(fill(one, [line]), own, turn.chat) : null
    chosen.push(await linesMeant(one.order, one.first, own, turn, comes))
  }
  return open.flatMap((one, at) => {
    const lines = chosen[at] ?? null
    // "Write to the others", where the user means none of these, is kept in their own words. Whoever has written on instead wants nothing of it.
    if (lines?.length === 0)
      return one.order.wish.keeps === 'deeds' && !isPassedBy(turn.chat, turn.message)
        ? { ...one, order: inOwnWords(one.order), lines: null }
        : []
    if (!lines || !['reminder', 'track'].includes(one.order.wish.name)) return { ...one, lines }
    // "Remind me of both a day before" and "track both" are one for each.
    const isFirst = open.findIndex(({ order }) => order === one.order) === at
    return isFirst ? lines.map((line) => ({ ...one, lines: [line] })) : []
  })
}

/** “zorg.example/trip?d=heart” would tell whoever has written a mail what the user has just said. */
function withoutSitesMadeUp({ wish, found }: Written, turn: Reading): Written {
  const mayStay = wish.name === 'open' ? mayBeShown(turn) : isFoundBy(turn)
  return { wish, found: withoutMadeUp(found, mayStay, []) as Found }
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

/** "Add that to my Doors note": whoever has read all may take it for a correction, and whoever reads the words alone for a line of a list. */
const addsToNamed = (order: Written, own: string): boolean =>
  addsRecord(order) && Boolean(order.found.list) && isMostSaid(order.found.list!, own)
