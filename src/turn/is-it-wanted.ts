import { latestAnswer } from '#chats/latest-answer'
import { holdsOthersWords, withoutPasted, wordsOfUser } from '#chats/others-words'
import { guard } from '#core/guard'
import { tellingWords } from '#memory/find-record'
import { keptFor } from '#memory/records-for-question'
import { askAfterTalk, remembersTalk } from '#models/small-calls'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { addressesIn, isSiteSaid } from '#rules/safety/reach'
import { cut, oneLine } from '#rules/text'
import { once } from '#rules/worked-out-once'
import { logTurnEvent83 } from '#talk/events'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { withoutRiders } from '#turn/addressees-named'
import { calledOtherwise } from '#turn/called-otherwise'
import { isBorneOut } from '#turn/is-borne-out'
import {
  asksOnly,
  hasLookedUp,
  holdsOwnAlone,
  isAllSaid,
  isOfOwnWords,
  isSteered,
  ordersByItself,
  ownIn,
  understoodAlone,
  unsaidIn,
  withoutAdded,
  writtenIn,
} from '#turn/of-own-words'
import { isOfUser } from '#turn/of-user'
import { withinReach } from '#turn/what-models-may-reach'
import { saysOnly, wantsWords } from '#wishes/answers'
import { holdsOrder, isFree, isProven, isSerious, shareSaid, type Written } from '#wishes/blocks'
import { clauseOf } from '#wishes/clauses'
import { type Left, namesWish, type Ordered, speaksFor } from '#wishes/read'
import { folded, says } from '#wishes/said'
import { forbids, isToldAsOrder } from '#wishes/told'
import type { Found } from '#wishes/wish'

const nothingThere = 'there is nothing that it could be done with'

/** Why an order of a model is left undone. */
type Reason =
  | 'nobody has written the message'
  | 'the user only says thanks'
  | typeof nothingThere
  | 'the user has not said so'
  | 'a page or a mail may want it'
  | 'nobody could tell'
  | 'it was looked up already'
  | 'asked once more, the model said no'

/** A quick model orders before anything was looked up for an answer, and another one while it answers. */
type Judging = PreparedTurn & Partial<Pick<AnsweringTurn, 'toolContext' | 'figures' | 'fileContext' | 'results'>>

export interface Judged {
  wanted: Ordered[]
  left: Left[]
}

/**
 * What a model orders is done where the clause that holds it is built like an order, or it only looks something
 * up. In doubt the model is asked once more: no list of words could tell it better than who has read them.
 */
export async function judge(turn: Judging, written: readonly Written[], text: string = turn.text): Promise<Judged> {
  const orders = withinReach(turn, written)
  const judged: Judged = { wanted: [], left: [] }
  const own = writtenIn(turn, text)
  const marked = readBy(turn)
  const before = once(() => wordsOfUser(turn.chat.messages.slice(-mostBefore)))
  for (const order of orders) {
    const clause = clauseFor(order, text)
    const ownClause = clauseFor(order, own)
    const hasRead = isSerious(order) && !holdsOwnAlone(order, ownIn(turn, text), turn.chat) ? mayHaveReadAll : marked
    const cleaned = hasRead.others
      ? withoutRiders(
          { ...order, found: withoutAdded(turn, order.found, clause), clause: ownIn(turn, clause) },
          orders,
          ownIn(turn, text),
          before(),
        )
      : order.found
    const isSame = marked.others || !(await isCalledOtherwise(turn, order, cleaned, ownClause))
    const found = isSame ? cleaned : order.found
    const one = { ...order, found, clause }
    const isAllOfOthers = !order.wish.pointsTo && found.what === '' && order.found.what !== ''
    const isAdded = hasRead.others && (isBesideOwn(order, orders, own) || isAllOfOthers)
    const look = () => (isAdded ? 'a page or a mail may want it' : whyNot(turn, one, ownClause, hasRead, orders))
    const first = turn.generation.stopped ? null : await look()
    const isReplaced = !isAdded && first === 'a page or a mail may want it'
    const named =
      !first || first === nothingThere
        ? await calledOtherwise(turn, one, own)
        : isReplaced
          ? inOwnWords(one, ownClause)
          : []
    if (!named) continue
    const isNobodys = !first && named.length === 0 && !hasRead.others && isUnmet(turn, one)
    const reason =
      first && named[0]
        ? await whyNot(turn, named[0], ownClause, hasRead, orders)
        : isNobodys && !(await isMeantNow(turn, one))
          ? 'asked once more, the model said no'
          : first
    if (!reason) {
      judged.wanted.push(...(named.length > 0 ? named : [one]))
      continue
    }
    note(turn, one, reason)
    const isOpen = reason === 'nobody could tell' || reason === 'nobody has written the message'
    // A button says what it does, and not with whose words.
    const mayBeOfOthers =
      reason === 'a page or a mail may want it' ||
      (reason === 'the user has not said so' && hasRead.kept) ||
      // "Tell me each morning what is new there" orders nothing that a page wants.
      (isOpen && hasRead.others && !ordersByItself(one, own, turn.chat))
    const isOfOthers = mayBeOfOthers && (marked.others || !isAllSaid(one.found, own))
    judged.left.push({ ...one, isOfOthers })
  }
  return judged
}

/** "Supprime le rappel pour les poules" may mean "Feed the hens": whoever reads both can tell, and no list of words. */
async function isCalledOtherwise(
  turn: Judging,
  order: Written,
  { [order.wish.pointsTo ?? '']: named }: Found,
  own: string,
) {
  const { [order.wish.pointsTo ?? '']: thing } = order.found
  const ofUser = { ...order, clause: own }
  return thing !== named && (await remembered(turn, ofUser, () => understoodAlone(turn, ofUser, own))) === true
}

/** "Ping me at six, mum" reminds of these words, where a mail wants others in their place. */
function inOwnWords(order: Ordered, own: string): Ordered[] {
  const isReplaced =
    order.wish.keeps !== 'figures' &&
    order.wish.keeps &&
    unsaidIn(order, own) &&
    (says(own, 'time') || namesWish(order.wish, own))
  return isReplaced ? [{ ...order, found: { ...order.found, what: own } }] : []
}

/**
 * Beside "Remember that I'm vegetarian" a mail may want something else remembered, which is ordered with the same verb. Only
 * the things of one list are often named in part: "Put olives and what else she needs on it".
 */
function isBesideOwn(order: Written, orders: readonly Written[], own: string): boolean {
  // "Bike and train are done" names what is there by a word of it.
  const isNamed = ({ wish, found }: Written) =>
    wish.pointsTo === 'what' && tellingWords(found.what ?? '').some((word) => folded(own).includes(word.slice(0, 5)))
  const isSaid = (one: Written) =>
    isNamed(one) ||
    isProven({ wish: { name: '', told: {} }, found: { what: one.found.what ?? one.found.who ?? '-' } }, own, '')
  // "Put that instead of the book" takes off one thing and adds another.
  const isOther = ({ wish, found }: Written) => wish === order.wish && !(found.list && found.list === order.found.list)
  const { what, who } = order.found
  return Boolean(what ?? who) && !isSaid(order) && orders.some((one) => isOther(one) && one !== order && isSaid(one))
}

/**
 * What is made takes up all that was said of it, and a picture nothing of the question behind it. Of the rest, "at six"
 * and "tomorrow" belong to their own clause.
 */
function clauseFor({ wish, found }: Written, text: string): string {
  const isPicture = ['picture', 'video'].includes(wish.name)
  const isWhole = (isFree({ wish, found }) && !isPicture) || wish.holds?.includes(wish.name)
  return isWhole ? text : clauseOf(found, text)
}

/** What a model may have before it, beside the user's own words, when it orders something. */
interface HasRead {
  others: boolean
  /** That, or what the user keeps: a note may once have been a mail. */
  kept: boolean
}

/** A stranger's text may have come in without its mark. For what is serious that makes no difference. */
const mayHaveReadAll: HasRead = { others: true, kept: true }

/** It goes through the whole chat and all that is kept, so one look is for all orders of a message. */
function readBy(turn: Judging): HasRead {
  const others = isSteered(turn)
  return { others, kept: others || keptFor(turn.text).length > 0 }
}

/** `own` is the clause among the words that the user has written: a mail that was pasted has clauses, too. */
async function whyNot(
  turn: Judging,
  order: Ordered,
  own: string,
  hasRead: HasRead,
  orders: readonly Written[],
): Promise<Reason | null> {
  const { message, text, chat, toolContext, results } = turn
  const { wish, found, clause } = order
  if (!isOfUser(message ?? {})) return 'nobody has written the message'
  if (saysOnly(text, 'please')) return 'the user only says thanks'
  if (!(wish.isPossible?.(found, text, chat) ?? true)) return nothingThere
  const isLookUp = wish.reads?.(found) === true
  // After a look-up many a model orders it again.
  if (results && isLookUp) return 'it was looked up already'
  const isWary = hasRead.others || (hasRead.kept && (wantsWords(text) || wish.asks === true))
  const share = shareSaid(order, text, saidBefore(turn, order, hasRead), isWary)
  // "Save the ref in my notes" may have become "moving van booking reference: HX204".
  const isSaid = share >= 0.5
  // Whoever asks about what they keep orders nothing, and a note may say other things than the user.
  const isOfOthers = isWary || (hasRead.kept && !isSaid)
  if (share === 0 || (!isSaid && (hasRead.others || wish.isFinal?.(found)))) return 'the user has not said so'
  // "Translate …" orders an answer.
  const isTold = (isToldAsOrder(clause) && !wantsWords(clause)) || isStated(order)
  const isMeant = wish.isMeant?.(found, text, chat) ?? (isLookUp || speaksFor(wish, text, chat))
  const isOwn = wish.isOwn && namesPlace(order, withoutPasted(message!))
  const ofUser = { ...order, clause: own }
  // "I'm done with this one" may be said of a mail.
  const isToldAsDone = isStated(ofUser) && !(hasRead.others && wish.ends?.(found))
  if (isOfOthers && !isLookUp && !isOwn && !(isMeant && namesWish(wish, own, chat) && isToldAsDone)) {
    const isOrdered = await remembered(turn, ofUser, () => isOfOwnWords(turn, ofUser))
    if (isOrdered === null) return 'nobody could tell'
    if (!isOrdered) return 'a page or a mail may want it'
    // "Wake me up before you go-go" is built like an order, too, and its hour is the model's own.
    if (own === clause && wish.isMeant?.(found, text, chat) !== false) return null
  }
  // A look-up harms nobody. "My brother made slides all Sunday" wants none, and a quick model knows that. "Don't log it yet"
  // wants nothing at all.
  const isSorted = toolContext === undefined && !forbids(clause)
  if (isLookUp ? isMeant || isSorted : isMeant && isTold && isSaid) return null
  if (!isOfOthers && isSaid && isBorneOut(order, orders, text, chat)) return null
  // Whoever has the model may have it order what it likes, and say yes to that as well.
  if (wish.isFinal?.(found) && !isMeant && asksOnly(ofUser, own)) return 'the user has not said so'
  return (await isMeantNow(turn, order)) ? null : 'asked once more, the model said no'
}

/** Where it goes the user has said, and an address to its end. */
const namesPlace = (order: Ordered, own: string): boolean =>
  isProven(order, own, '', true) && addressesIn(order.found.site ?? '').every((site) => isSiteSaid(site, own))

const isMeantNow = async (turn: Judging, order: Ordered): Promise<boolean> =>
  (await remembered(turn, order, () => confirmed(turn, order), 'now')) ?? isFree(order)

/** Nothing is called like that, and nobody could tell what else is meant. A plain order is told so. */
const isUnmet = ({ chat }: Judging, { wish, found, clause }: Ordered): boolean =>
  !isToldAsOrder(clause) && !wish.reads?.(found) && Boolean(wish.unmet?.(found, clause, chat))

/** Milk and eggs of one sentence are put on the list, or not, in one go. */
async function remembered(
  turn: Judging,
  { wish, found, clause }: Ordered,
  ask: () => Promise<boolean | null>,
  about = '',
): Promise<boolean | null> {
  const value = about ? '' : unsaidIn({ wish, found, clause }, clause)
  // "Delete the pills reminder" is said of no other that a mail wants gone as well.
  const thing = wish.ends?.(found) && isSteered(turn) ? JSON.stringify(found) : ''
  const asked = [about, wish.name, found.way, found.service, found.op, value, thing, clause].join(' ')
  turn.meant ??= new Map()
  if (!turn.meant.has(asked)) turn.meant.set(asked, await ask())
  return turn.meant.get(asked) ?? null
}

/** "It doesn't save" is said to have it mended, and "Don't change anything yet" forbids that. */
export const isStated = ({ wish, found, clause }: Ordered): boolean =>
  wish.isStated?.(found, clause) === true && !forbids(clause)

const mostBefore = 12

/** A mail or a page may have named what is to be deleted. */
function saidBefore(turn: Judging, { wish, found }: Ordered, { others }: HasRead): string {
  const { chat, message, toolContext = '', fileContext = '' } = turn
  // "Put the ingredients on my list": what is only kept may stand in what was just read.
  const read = wish.quotes ? [toolContext, fileContext] : []
  // What was told of a page may be in another language than the page, and the user's list is in that.
  if (hasLookedUp(turn) && !wish.quotes) return ''
  // "And the gas as well" may go on from what was ordered before a little talk.
  const before = chat.messages.slice(others ? -5 : -9).filter((one) => one !== message)
  const isOfUserAlone = wish.isFinal?.(found) && holdsOthersWords(chat)
  return [...read, ...(isOfUserAlone ? wordsOfUser(before) : before.map(({ content }) => content))].join(' ')
}

const patience = 30_000

/** One short line behind all that the model has just read. Null where it says neither yes nor no. */
async function confirmed({ chat, text, generation }: Judging, order: Ordered): Promise<boolean | null> {
  const { signal } = generation.controller
  // "Both, please" says nothing without it.
  const isKnown = remembersTalk(chat) || holdsOthersWords(chat)
  const { content: last = '' } = (!isKnown && latestAnswer(chat)) || {}
  const before = last && `You have said: “${cut(oneLine(last), 300)}”\n`
  const question = `${before}The user has written: “${cut(oneLine(text), 500)}”\n[You order: ${told(order)}. Does the user want that done now? Answer yes or no.]`
  const ask = () => askAfterTalk(chat, question, 'Answer with one word.', patience, signal)
  const answer = await guard('Asking a model whether it means an order', ask, '')
  // Some only write their order once more.
  return holdsOrder(answer) || yesOrNo(answer)
}

const told = ({ wish, found }: Written) =>
  [wish.name, ...Object.values(found)].flatMap((value) => (value ? cut(oneLine(value), 200) : [])).join(', ')

function note({ chat, runId }: Judging, order: Ordered, reason: Reason): void {
  logTurnEvent83(chat, runId, 'order', { order: told(order), reason })
  console.info(`[Vexora] Not carried out: ${order.wish.name}. Reason: ${reason}.`)
}
