import { claimsChange, claimsOrder, lacksMeans, promisesDeed, sendsAway } from '#rules/answers/deed-claims'
import { readWrittenCalls } from '#rules/answers/written-calls'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import type { AnsweringTurn } from '#talk/turn-record'
import { askAgain } from '#turn/ask-again'
import { askModel } from '#turn/model-call'
import { tellsDayBeside } from '#turn/orders/day-beside'
import { hasLookedUp, isMostSaid } from '#turn/others/of-own-words'
import { isOfPaste } from '#understand/place-read'
import { isQuestion, saysOnly, saysThanks, statesMore, wantsWords } from '#wishes/answers'
import { holdsOrder, isSameOrder, ordersIn, reminded, restOfMenu, type Written } from '#wishes/blocks'
import { clausesOf } from '#wishes/clauses'
import { saying } from '#wishes/patterns'
import { likelyBeside, namesWish, type Ordered, orderedAsSaid, partsOf, read, wishesThere } from '#wishes/read'
import { is, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Wish } from '#wishes/wish'

/** A shorter text beside an order only says that it is done, which the app tells better. */
export const leastAnswer = 200

type Reply = ReturnType<typeof ordersIn>

/** What the model orders, after a closer look where its first reply leaves something open. */
export async function ordered(turn: AnsweringTurn): Promise<Reply> {
  const { answer, generation, text, reading } = turn
  const isOpen = reading?.isOpen && !hasLookedUp(turn) && !turn.hasOrdered
  // Nobody but the model reads Polish here, and a small one likes to chat along.
  const isAsked = isOpen && isTalk(turn) && isUnlisted(text) && statesMore(text) && !saysThanks(text)
  if (isAsked) await askForOrder(turn, [])
  const first = ordersIn(answer.content)
  const made = madeBefore(turn, first)
  if (made.length > 0) {
    answer.content = (await remind(turn, 'What was made here before may be meant.', made)) || answer.content
    return ordersIn(answer.content)
  }
  const further = restOfMenu(answer.content, generation.likely)
  if (further.length > 0) return orderedFrom(further, first, turn)
  if (!isOpen) return first
  const missed = isAsked ? [] : missedBy(turn)
  if (missed.length === 0) return withPlain(await withSecond(first, turn), turn)
  await askForOrder(turn, missed)
  return withPlain(ordersIn(answer.content), turn)
}

/** The menu stands above the chat. */
const ofMenu = 'If this is an order for the app, reply with its block alone, else with “no”.'

/**
 * "When is it best to water basil? And remind me at 6": a small model may only answer, and the reminder is plain all the same. "Is this right?
 * Remind me on Monday for sending it" has no “and”, and may be what the question is about.
 */
function withPlain(reply: Reply, turn: AnsweringTurn): Reply {
  const { text, chat, generation } = turn
  if (reply.orders.length > 0) return reply
  const isJoined = (clause: string) => {
    const before = said(text.slice(0, text.indexOf(clause))).pieces.at(-1)
    return is(before, 'and') || is(said(clause).pieces[0], 'and')
  }
  // "Remind me at 9 to call mum", after talk of tomorrow: the model was to say which day, and has only said "All right".
  const isSpokenFor = generation.likely?.some(({ keeps }) => keeps === 'deeds')
  const isLeft = isSpokenFor && isTalk(turn) && !isQuestion(text) && !isQuestion(reply.rest) && !isOfPaste(turn)
  const plain = isLeft ? [text] : clausesOf(text).filter(isJoined)
  const orders = plain.flatMap((clause) => orderedAsSaid(clause, chat)).filter(({ wish }) => wish.keeps === 'deeds')
  return { ...reply, orders }
}

/** "Change the colour to blue", right after an app was built or a photo sent: many a model looks for a setting of this app. */
function madeBefore({ text, chat, generation }: AnsweringTurn, { orders }: Reply): Wish[] {
  const [only, ...others] = orders
  const isOfThisApp = says(text, 'app', 'settings') || isQuestion(text) || !isToldAsOrder(text)
  if (!only?.wish.leads || others.length > 0 || isOfThisApp) return []
  const near = (generation.likely ?? []).filter(
    ({ isNear, leads, takesFiles }) => takesFiles && !leads && isNear?.(chat, text),
  )
  return near.length > 0 ? [...near, only.wish] : []
}

const isTalk = ({ answer }: AnsweringTurn) => answer.content.length < leastAnswer && !holdsOrder(answer.content)

/** Its order takes the place of what it has said. */
async function askForOrder(turn: AnsweringTurn, rows: readonly Wish[]): Promise<void> {
  turn.answer.content = (await remind(turn, 'Nothing has been done yet.', rows)) || turn.answer.content
}

async function remind(turn: AnsweringTurn, note: string, rows: readonly Wish[]): Promise<string> {
  const forms = rows.length > 0 ? await reminded(rows, turn.text, turn.chat, true) : ofMenu
  const orders = (reply: string) => holdsOrder(reply) || restOfMenu(reply).length > 0
  return (await askAgain(turn, `[${note} ${forms}]`, orders)) ?? ''
}

/** The model has asked for the rest of the menu. */
async function orderedFrom(further: Wish[], first: Reply, turn: AnsweringTurn): Promise<Reply> {
  const { answer, generation, text } = turn
  const { likely = [] } = generation
  generation.likely = further
  await askModel(turn)
  generation.likely = likely
  // It chats along once more.
  if (isTalk(turn) && isUnlisted(text)) await askForOrder(turn, further)
  // None of it was closer.
  const isLed = first.orders.some(({ wish }) => wish.leads) && !holdsOrder(answer.content)
  return isLed ? first : ordersIn(answer.content)
}

/** What the message may want of the app, where the model has only talked, denied it, or said that it is done. */
function missedBy(turn: AnsweringTurn): Wish[] {
  const { answer, generation, text } = turn
  const { likely = [] } = generation
  const isShort = isTalk(turn)
  // "What's on my list?" is answered, also where it could be an order.
  // "Back on nights. Has he any left?" has its answer by now, and what stands beside a question speaks for itself or for nothing.
  const clauses = clausesOf(text)
  const beside = clauses.filter((one) => statesMore(one))
  const isMeant = (wish: Wish) => !clauses.some(isQuestion) || beside.some((one) => namesWish(wish, one))
  const open = beside.length > 0 ? likely.filter(isMeant) : []
  // Whoever was told of ten things denies the eleventh, or sends the user to another app for it.
  const isDenied = !holdsOrder(answer.content) && leavesToUser(text, answer.content)
  // "It's pinned now" and "I'll stop that" say so of what nobody has done, whatever its words speak for.
  const claims = isToldAsOrder(text)
    ? claimsChange(answer.content) || promisesDeed(answer.content)
    : claimsOrder(answer.content)
  const isClaimed = isShort && claims && !isQuestion(text) && !wantsWords(text)
  // "Which page did I have open?" "I can't know that": what its words speak for may well know it.
  const isUnread = lacksMeans(answer.content, true)
  // No model knows this app: "Look for it in your app store" is made up.
  const isMissed = ({ reads, leads }: Wish) => (isUnread && reads !== undefined) || (leads === true && isQuestion(text))
  const read = isDenied || holdsOrder(answer.content) ? [] : likely.filter(isMissed)
  const isCall = readWrittenCalls(answer.content, () => true).calls.length > 0
  if (isCall || !(isShort || isDenied || read.length > 0)) return []
  const near = [...open, ...read]
  const isAny = isDenied || isClaimed
  // "How do I send you a photo?" "I can't receive any": it doesn't know where the button is.
  const isLost = near.length > 0 || (isUnread && isQuestion(text))
  // "Where do I put my key?" speaks of models, and wants the place for it.
  const more = wishesThere().filter(({ leads }) => isAny || (leads && isLost))
  return [...new Set([...near, ...more])]
}

/** "Where can I write down what I spend?" "Try an app for that": this one is such an app. */
const wantsPlace = (text: string) => says(text, 'where') && says(text, 'store', 'keep', 'count')

const leavesToUser = (text: string, reply: string): boolean =>
  lacksMeans(reply, !isQuestion(text)) || ((!wantsWords(text) || wantsPlace(text)) && sendsAway(reply))

const namesTimeAhead = (clause: string): boolean =>
  timesIn(clause).some(({ said: { fromNow, clock, date, weekdays, plusDays = 0 } }) => {
    // "Called them, the appointment is on Thursday at 10:20"
    const isDated = date !== undefined || weekdays !== undefined || plusDays > 0
    return fromNow !== undefined || (clock !== undefined && (isDated || isToldAsOrder(clause)))
  })

const sameTime = saying('sameTime')

/** Of two wishes, a small model often takes up one. */
async function withSecond(first: Reply, turn: AnsweringTurn): Promise<Reply> {
  const [done, ...more] = first.orders
  const { text, chat, generation } = turn
  if (!done) return first
  if (more.length > 0) return withThird(first, turn)
  const isHalf =
    done.wish.mayBeHalf?.(text) === true && partsOf(text).some((part) => done.wish.isLeft?.(done.found, part, chat))
  if (done.wish.reads?.(done.found) && !isHalf) return first
  const other = done.wish.alsoSaidOf?.(text)
  const same = (other ? read(other.text, chat).sure : []).filter(({ wish }) => wish.name === other!.wish)
  if (same.length > 0) {
    const inColumns = same.map(({ wish, found, clause }) => ({
      wish,
      found: wish.inColumns?.(found, clause, chat) ?? found,
    }))
    return { ...first, orders: [...first.orders, ...inColumns] }
  }
  // "It's Sunday, silly me. Tomorrow, same time": that is when it comes now, and no other wish.
  const isItsTime = (clause: string) =>
    Boolean(done.found.time) && saysOnly(clause.replace(sameTime, ' '), 'time', 'little', 'end')
  const isTold = (clause: string) => isItsTime(clause) || isMostSaid(clause, Object.values(done.found).join(' '))
  const open = clausesOf(text).filter((clause) => !isTold(clause))
  // "Ran 6 km, and remind me to stretch at 9": the rest may leave no doubt by itself.
  const isOther = ({ wish, found, clause }: Ordered) =>
    wish === done.wish ? wish.isLeft?.(done.found, clause, chat) : !wish.reads?.(found)
  const plain = open.flatMap((clause) => read(clause, chat).sure).filter(isOther)
  if (plain.length > 0) return withThird({ ...first, orders: [...first.orders, ...plain] }, turn)
  const near = (generation.likely ?? []).filter((wish) => wish !== done.wish && wish.keeps !== undefined)
  const isOpen = open.some((clause) => statesMore(clause) && /\d/.test(clause))
  const rest = isHalf ? [done.wish] : []
  // "Done. And off in an hour", "tell me at 4 to leave, and I had 2 coffees"
  const isAhead = !done.found.time && open.some(namesTimeAhead)
  const others = [...rest, ...likelyBeside(done, text, chat), ...(isOpen ? near : [])]
  // "Rang them, it's 45 euro, due Friday": where it is asked anyway, the day may be what matters.
  const isDue =
    others.length > 0 &&
    tellsDayBeside(
      text,
      Object.values(done.found).flatMap((value) => value ?? []),
    )
  const later = isAhead || isDue ? wishesThere().filter(({ name }) => name === 'reminder') : []
  const beside = [...new Set([...others, ...later])]
  if (beside.length === 0) return first
  return withRest(first, beside, turn)
}

/**
 * "Batteries on my list, remind me at 7 to call gran, and note that Mrs Dunn has the key": what is left beside two may be in doubt by its words. A
 * model that is asked for it might well write the two anew, so only other kinds count.
 */
async function withThird(reply: Reply, turn: AnsweringTurn): Promise<Reply> {
  const { text, chat } = turn
  const ordered = reply.orders.map(({ found }) => Object.values(found).join(' ')).join(' ')
  const left = clausesOf(text).filter((clause) => isToldAsOrder(clause) && !isMostSaid(clause, ordered))
  const isOther = (wish: Wish) => !wish.isTool && reply.orders.every((done) => done.wish !== wish)
  const likely = [...new Set(left.flatMap((clause) => read(clause, chat).likely))].filter(isOther)
  if (likely.length === 0) return reply
  const { orders } = await withRest(reply, likely, turn)
  return { ...reply, orders: orders.filter((order) => reply.orders.includes(order) || isOther(order.wish)) }
}

async function withRest(reply: Reply, likely: readonly Wish[], turn: AnsweringTurn): Promise<Reply> {
  const names = reply.orders.map(({ wish }) => wish.name).join(', ')
  const { orders } = ordersIn(await remind(turn, `Done: ${names}. Is anything else ordered?`, likely))
  // Many a model only says the same once more.
  const isNew = (order: Written) => !reply.orders.some((done) => isSameOrder(order, done))
  return { ...reply, orders: [...reply.orders, ...orders.filter(isNew)] }
}
