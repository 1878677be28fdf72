import { latestAnswer } from '#chats/latest-answer'
import { isPrivateTalk } from '#chats/private-talk'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { askOwnModel, auxCall79 } from '#models/small-calls'
import { createOptions104 } from '#render/reply-options'
import {
  claimsChange,
  claimsDeed,
  claimsOrder,
  lacksMeans,
  promisesDeed,
  sendsAway,
  withoutClaims,
} from '#rules/answers/deed-claims'
import { readWrittenCalls } from '#rules/answers/written-calls'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { inPlainDigits } from '#rules/text'
import { ONE_SHOT_SYSTEM } from '#rules/wire/model-calls'
import type { AnsweringTurn, Dispatch, Outcome } from '#talk/turn-record'
import { nativeTools } from '#tools/native'
import { formatToolReply } from '#tools/what-was-found'
import { agrees, hasAskedTooMuch } from '#turn/anew/question-before'
import { askAgain } from '#turn/ask-again'
import { carryOut, keepsAnswerTo } from '#turn/carry-out-orders'
import { askedWhenDone, tellsDayBeside, toldWhenDone } from '#turn/day-beside'
import { isStated, judge } from '#turn/is-it-wanted'
import { askModel } from '#turn/model-call'
import { hasLookedUp, isMostSaid, isSteered } from '#turn/of-own-words'
import { lookBeside } from '#turn/page-beside'
import { turnSays } from '#turn/says'
import { settle } from '#turn/tool-calls'
import { lookUp, takeFindings } from '#turn/use-look-ups'
import { haveWritten } from '#turn/write-document'
import { isQuestion, saysOnly, saysThanks, statesMore, wantsWords } from '#wishes/answers'
import { deedOf, deedsOf, holdsOrder, isSameOrder, ordersIn, reminded, restOfMenu, type Written } from '#wishes/blocks'
import { askedBeside, clausesOf, restOf } from '#wishes/clauses'
import type { Understanding } from '#wishes/intents'
import { type Left, likelyBeside, type Ordered, orderedAsSaid, partsOf, read, wishesThere } from '#wishes/read'
import { is, said, says } from '#wishes/said'
import { isNegated, isToldAsOrder } from '#wishes/told'
import type { Deed, Wish } from '#wishes/wish'

/** A shorter text beside an order only says that it is done, which the app tells better. */
const leastAnswer = 200

/**
 * The answering model has found that the message wants something done. What is left undone is a button below the answer,
 * and the model hears that it wasn't done.
 */
export async function obey(turn: AnsweringTurn): Promise<Outcome> {
  const { answer, generation } = turn
  if (turn.answered || answer.failure || generation.stopped) return 'next'
  // It has called a tool in the form made for it.
  if (!answer.content.trim()) return 'next'
  if (turn.dispatch.rest && wantsNone.test(answer.content)) {
    answer.content = ''
    return 'ended'
  }
  const { orders: written, rest } = await ordered(turn)
  // Some write once more what was done before they were asked for the rest.
  const before = ordersIn((turn.done ?? []).join('\n')).orders
  const orders = written.filter((order) => !before.some((one) => isSameOrder(one, order)))
  const { lookFurther } = turn.dispatch
  if (lookFurther && orders.some((order) => isForPage(turn, order))) {
    answer.content = tellsOfPage(turn, rest) ? rest : ''
    if (answer.content) return 'next'
    await lookFurther()
    return 'ended'
  }
  if (orders.length > 0 || !rest) return doAndAnswer(turn, orders, rest)
  const untrue = claimedOfFile(turn, rest)
  if (untrue) answer.content = ''
  offerLeft(turn, untrue ? [untrue] : (turn.left ?? []))
  return 'next'
}

/** Does of these orders what the message wants, and answers what else it asks. */
async function doAndAnswer(turn: AnsweringTurn, orders: readonly Written[], rest: string): Promise<Outcome> {
  const { answer, generation, chat } = turn
  const text = leftOf(turn)
  const isRest = turn.dispatch.rest !== undefined
  const { wanted, left } = turn.hasOrdered ? { wanted: [], left: [] } : await judge({ ...turn, text }, orders)
  turn.hasOrdered = true
  if (wanted.length === 0 && left.some(({ isUnwanted }) => isUnwanted)) turn.isRefused = true
  const clauses = wanted.map(({ clause }) => clause)
  const deeds = deedsOf(wanted, chat)
  if (deeds.length === 0 && left.length > 0 && !rest && hasAskedTooMuch(turn, text)) {
    answer.content = turnSays(chat)('denied.yes')
    return 'next'
  }
  const question = askedBeside(text, clauses) || askedWhenDone(text, wanted)
  // "Put it in my calendar" asks for no words: what is reported beside it, a mail may have had the model say.
  const isReport = question === '' && isSteered(turn) && !wantsWords(text) && claimsDeed(text, rest, true)
  const isLong = rest.length >= leastAnswer && !isReport
  const isAsked = isLong || question !== ''
  const dispatch =
    deeds.length > 0 ? await carryOut(turn, isAsked ? untilAnswered(turn, deeds, question) : deeds) : null
  if (generation.stopped) return 'next'
  if (dispatch?.handled && callsTool(turn, rest)) {
    // The other wish is looked up.
    answer.content = rest
    turn.dispatch.rest = restOf(text, clauses)
    offerLeft(turn, left)
    return 'next'
  }
  // Whoever was sent to a site with something to find out there has heard the whole message.
  const isErrand = Boolean(chat.messages.at(-1)?.lvTask)
  const beside = dispatch?.handled && !isErrand ? question : ''
  // "Good. 45 euro by Friday, then. Shall I remind you?"
  const isHeard = answersTo(beside || toldWhenDone(text, wanted), rest)
  const isAnswer = isLong || (isHeard && !claimsDeed(text, rest, true))
  answer.content = isAnswer ? rest : ''
  const isOver = dispatch?.handled && !beside
  if (!answer.content && !isOver) {
    if (beside) await answerBeside(turn, beside)
    else await answerAnew(turn, dispatch, deeds.at(-1)?.understanding, left)
    if (isRest && wantsNone.test(answer.content)) {
      answer.content = ''
      return 'ended'
    }
    // "Thanks, write that down": of the note the user has been told.
    if (left.length > 0 && dispatch?.handled && isMute(answer) && !isQuestion(beside)) {
      delete answer.failure
      answer.content = ''
      return 'ended'
    }
    if (left.length > 0) answerMute(turn, left)
    if (turn.answered || generation.stopped) return 'next'
  }
  const mayBeSilent = isOver || (beside !== '' && !answer.failure && mayBeSaidOnly(beside))
  offerLeft(turn, left)
  return mayBeSilent && !answer.content ? 'ended' : 'next'
}

/** The page may be open beside a question that is about another site. */
function isForPage({ beside }: AnsweringTurn, { wish, found }: Written): boolean {
  const [page] = beside?.sources ?? []
  const isThere = !page || lvHost102(lvNormUrl102(found.site ?? '')) === lvHost102(page.url)
  return wish.name === 'step' || (wish.name === 'open' && isThere)
}

/** What asks the user something first waits until they have their answer: a question in its place might never be read. */
function untilAnswered(turn: AnsweringTurn, deeds: readonly Deed[], question = ''): readonly Deed[] {
  const later = deeds.filter((deed) => deed.changes === 'with a yes' || keepsAnswerTo(question, deed, turn.text))
  turn.afterwards = [...(turn.afterwards ?? []), ...later]
  return deeds.filter((deed) => !later.includes(deed))
}

/** Some models add the order to an answer that the page has given them: with a figure that wasn't in the question, or at length. */
function tellsOfPage({ text }: AnsweringTurn, reply: string): boolean {
  const figures = inPlainDigits(reply).match(/\d+/g) ?? []
  return reply.length >= leastAnswer || figures.some((figure) => !inPlainDigits(text).includes(figure))
}

/** What is still to be answered, once the app has done a part of the message. */
const leftOf = ({ dispatch, text }: AnsweringTurn) => dispatch.rest ?? text

const callsTool = ({ generation }: AnsweringTurn, reply: string): boolean =>
  Boolean(generation.toolCalls48?.length) ||
  readWrittenCalls(reply, (name) => Object.hasOwn(nativeTools(), name)).calls.length > 0

/**
 * "Check when the ferry goes, and put oats on my list": many a model looks the one up, and leaves the other. What was found may
 * order something too, so only what the user's own words say is done.
 */
export async function obeyBeside(turn: AnsweringTurn): Promise<Outcome> {
  const { answer, generation, orderedLate } = turn
  if (!orderedLate || answer.failure || generation.stopped) return 'next'
  const { dispatch, left } = turn.hasOrdered ? { dispatch: null, left: [] } : await obeyLate(turn, orderedLate)
  if (!dispatch && left.some(({ isUnwanted }) => isUnwanted)) turn.isRefused = true
  if (answer.content.trim() || generation.stopped) return 'next'
  // "Put my flight into the calendar": what was found for it is no answer.
  if (dispatch?.handled) return 'ended'
  const saysMore = (reply: string) => ordersIn(reply).rest !== ''
  const reply = left.length > 0 ? await askAgain(turn, answerNote(left, turn), saysMore) : null
  if (reply) answer.content = ordersIn(reply).rest
  else if (orderedLate.length > 0 && !generation.stopped) settle(turn)
  return 'next'
}

async function obeyLate(
  turn: AnsweringTurn,
  orderedLate: readonly Written[],
): Promise<{ dispatch: Dispatch | null; left: readonly Left[] }> {
  const { answer, chat } = turn
  const text = leftOf(turn)
  const clauses = clausesOf(text)
  // Many a model has only looked at the reminders, and says that it has set one.
  const isClaimed = says(text, 'remind', 'alarm') && claimsOrder(answer.content)
  // What only wants words has been answered.
  const isLeft = (clause: string) =>
    isClaimed ? statesMore(clause) : clauses.length > 1 && isToldAsOrder(clause) && !wantsWords(clause)
  const beside = clauses.filter(isLeft)
  const likely = [...new Set(beside.flatMap((clause) => read(clause, chat).likely))].filter((wish) => !wish.isTool)
  const again = async () =>
    (await askAgain(
      turn,
      `[Looked up already. Is anything else ordered? ${await reminded(likely, text, chat, true)}]`,
      holdsOrder,
    )) ?? ''
  const orders = orderedLate.length > 0 || likely.length === 0 ? orderedLate : ordersIn(await again()).orders
  turn.hasOrdered = true
  const { wanted, left } = await judge({ ...turn, text }, orders)
  const deeds = deedsOf(wanted, chat)
  const now = answer.content.trim() ? untilAnswered(turn, deeds) : deeds
  const dispatch = now.length > 0 ? await carryOut(turn, now) : null
  // The app tells it better.
  if (isClaimed && dispatch?.handled) answer.content = withoutClaims(answer.content)
  return { dispatch, left }
}

/** "I have coloured the header", where it ordered nothing and the file is as it was. */
function claimedOfFile(turn: AnsweringTurn, reply: string): Left | null {
  const { generation, text } = turn
  const wish = generation.likely?.find(({ name }) => name === 'rework')
  // "How many rows are there?" may well be answered by "There are now 12".
  const isOrder = isToldAsOrder(text) && !isQuestion(text) && !hasLookedUp(turn)
  const isUntrue = wish && isOrder && reply.length < leastAnswer && claimsChange(reply)
  return isUntrue ? { wish, found: {}, clause: text, isUnwanted: false } : null
}

/** "Sure, I'll take care of that!" beside an order has nothing of the question. */
function answersTo(question: string, reply: string): boolean {
  const there = reply.toLowerCase()
  const telling = said(question).pieces.filter(({ marks }) => marks.size === 0 || marks.has('amount'))
  return telling.some(({ text }) => /[\p{L}\p{N}]/u.test(text) && there.includes(text.toLowerCase()))
}

/** "Who puts that back in the fridge. Back on the list": what ends like that is often a sigh, and wants no answer. */
const mayBeSaidOnly = (question: string) => /[.!…。！]\s*$/.test(question)
export const noneNote = (question: string): string =>
  mayBeSaidOnly(question) ? ' If it is only said in passing and nobody would answer it, reply “no answer”.' : ''
const wantsNone = /^\W*no answer\W*$/i

/** "Put flour on the list, and what is 30% of 85?": the flour is there by now. */
async function answerBeside(turn: AnsweringTurn, question: string): Promise<void> {
  turn.question = `${question}\n\n[All else that the message wants is done, and the user has been told so. Answer this alone.${noneNote(question)}]`
  turn.generation.likely = []
  // "What's new? cinema.example": the page that was just opened for it has the answer.
  await lookBeside(turn, question)
  await askModel(turn)
  if (wantsNone.test(turn.answer.content)) turn.answer.content = ''
  else await keepWords(turn, question)
}

/** Many a small model goes on writing orders as long as it reads of them. Without the menu it has nothing to order. */
async function keepWords(turn: AnsweringTurn, question: string): Promise<void> {
  const { answer, toolContext, generation, results = '', text, chat } = turn
  const { rest } = ordersIn(answer.content)
  answer.content = rest
  if (rest || answer.failure || generation.stopped) return
  const prompt = [toolContext, question].filter(Boolean).join('\n\n')
  const { signal } = generation.controller
  const ask = () =>
    isPrivateTalk(chat)
      ? askOwnModel(chat, prompt, ONE_SHOT_SYSTEM, 'answer', signal)
      : auxCall79(prompt, ONE_SHOT_SYSTEM, patience, 2, undefined, signal)
  answer.content = ordersIn(await guard('Asking for words alone', ask, '')).rest
  // What was found is better than nothing.
  if (!answer.content && results && !generation.stopped) answer.content = formatToolReply(results, text)
}
const patience = 60_000

/** Nothing has ended the turn: the model answers, from what was found for its order. */
async function answerAnew(
  turn: AnsweringTurn,
  dispatch: Dispatch | null,
  understanding: Understanding | undefined,
  left: readonly Left[],
): Promise<void> {
  const { answer, generation } = turn
  if (dispatch) {
    Object.assign(turn, { dispatch, understanding, plainChat: false })
    takeFindings(turn, dispatch)
  }
  if (turn.understanding?.research) {
    await (await import('#turn/research')).research(turn)
    if (turn.answered || generation.stopped) return
  }
  if (dispatch?.preDetectedTools) await lookUp(turn)
  if (dispatch?.makes) haveWritten(turn)
  else turn.question += `\n\n${answerNote(left, turn)}`
  if (turn.answered) return
  await askModel(turn)
  // What has its button needs no words above it.
  if (left.some((order) => labelOf(order, turn))) answer.content = ordersIn(answer.content).rest
  else await keepWords(turn, turn.text)
}

/** "Thanks!", or an order that nothing here can do, and a model that only orders something, however often it is asked for words. */
function answerMute({ answer, chat, text, generation }: AnsweringTurn, left: readonly Left[]): void {
  if (!isMute(answer) || generation.stopped) return
  const isNod = saysOnly(text, 'thanks', 'praise', 'yes', 'bye', 'please')
  // "Try again" may well bring the answer to a question.
  if (!isNod && isQuestion(text)) return
  delete answer.failure
  answer.content = turnSays(chat)(isNod ? answerToNod(text, chat) : refusalOf(text, chat, left))
}

const isMute = ({ failure, content }: AnsweringTurn['answer']): boolean =>
  failure ? failure.said === 'empty' : !content

function answerToNod(text: string, chat: Chat) {
  if (says(text, 'thanks')) return 'nod.thanks'
  // "Yes, do it" may be said to a reminder as well.
  return agrees(text) || /[?？]\s*$/.test(latestAnswer(chat)?.content ?? '') ? 'denied.order' : 'nod.ok'
}

/** "Haha, she is greedy" orders nothing, and of "install it then" nobody may think that it was done. */
function refusalOf(text: string, chat: Chat, left: readonly Left[]) {
  // “Save it in my contacts”
  if (!isToldAsOrder(text, ['store'])) return 'denied.mute'
  const isPossible = left.some(({ wish, found }) => wish.isPossible?.(found, text, chat) ?? true)
  return isPossible ? 'denied.order' : 'denied.deed'
}

/** Without it, a model takes its own order for done, or says that such a thing can't be done here. */
export function answerNote(left: readonly Left[], turn: AnsweringTurn): string {
  const names = left.map(({ wish }) => wish.name).join(', ')
  const button = left.some((order) => labelOf(order, turn)) ? ', and a button for it is below your answer' : ''
  const note = names && `Your order (${names}) was not carried out: nothing was changed${button}. `
  return `[${note}Answer in words now.]`
}

/** "Don't draw it" wants no button for that. "Why doesn't it save?" and "It doesn't save" refuse nothing. */
const refuses = (order: Ordered) => isNegated(order.clause) && !isQuestion(order.clause) && !isStated(order)

/** What its button says. Without one, it can't or mustn't be done. */
function labelOf(order: Left, { text, chat }: AnsweringTurn): string | undefined {
  const { offer, isPossible } = order.wish
  // Whoever only says thanks is offered nothing.
  if (
    order.isUnwanted ||
    saysOnly(text, 'please') ||
    refuses(order) ||
    !(isPossible?.(order.found, text, chat) ?? true)
  )
    return undefined
  return typeof offer === 'function' ? offer(order.found) : offer
}

function offerLeft(turn: AnsweringTurn, left: readonly Left[]): void {
  const { answer, chat } = turn
  const says = turnSays(chat)
  const offers = left.flatMap((order) => {
    const label = labelOf(order, turn)
    if (!label) return []
    const shown = says.retell('offer', label)
    return { label: shown, text: shown, said: order.clause, order: deedOf(order, chat).understanding }
  })
  if (offers.length === 0) return
  // Below an answer, "OK" may be said to that.
  const isAsked = !answer.content && offers.length === 1
  answer.content ||= says('offer.shallDo')
  Object.assign(answer, createOptions104(offers.map((one) => ({ ...one, isYes: isAsked }))))
}

type Reply = ReturnType<typeof ordersIn>

/** The menu stands above the chat. */
const ofMenu = 'If this is an order for the app, reply with its block alone, else with “no”.'

/** "Where can I write down what I spend?" "Try an app for that": this one is such an app. */
const wantsPlace = (text: string) => says(text, 'where') && says(text, 'store', 'keep', 'count')

const leavesToUser = (text: string, reply: string): boolean =>
  lacksMeans(reply, !isQuestion(text)) || ((!wantsWords(text) || wantsPlace(text)) && sendsAway(reply))

/** What the model orders, after a closer look where its first reply leaves something open. */
async function ordered(turn: AnsweringTurn): Promise<Reply> {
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

/**
 * "When is it best to water basil? And remind me at 6": a small model may only answer, and the reminder is plain all the same. "Is this right?
 * Remind me on Monday for sending it" has no “and”, and may be what the question is about.
 */
function withPlain(reply: Reply, { text, chat }: AnsweringTurn): Reply {
  if (reply.orders.length > 0) return reply
  const isJoined = (clause: string) => {
    const before = said(text.slice(0, text.indexOf(clause))).pieces.at(-1)
    return is(before, 'and') || is(said(clause).pieces[0], 'and')
  }
  const plain = clausesOf(text)
    .filter(isJoined)
    .flatMap((clause) => orderedAsSaid(clause, chat))
  return { ...reply, orders: plain.filter(({ wish }) => wish.keeps === 'deeds') }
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
  const open = clausesOf(text).some(statesMore) ? likely : []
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

const namesTimeAhead = (clause: string): boolean =>
  timesIn(clause).some(({ said: { fromNow, clock, date, weekdays, plusDays = 0 } }) => {
    // "Called them, the appointment is on Thursday at 10:20"
    const isDated = date !== undefined || weekdays !== undefined || plusDays > 0
    return fromNow !== undefined || (clock !== undefined && (isDated || isToldAsOrder(clause)))
  })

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
  const open = clausesOf(text).filter((clause) => !isMostSaid(clause, Object.values(done.found).join(' ')))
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
