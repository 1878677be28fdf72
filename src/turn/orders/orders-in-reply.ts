import { isPrivateTalk } from '#chats/private-talk'
import { guard } from '#core/guard'
import { askOwnModel, auxCall79 } from '#models/small-calls'
import { claimsChange, claimsDeed, claimsOrder, withoutClaims } from '#rules/answers/deed-claims'
import { readWrittenCalls } from '#rules/answers/written-calls'
import { timesIn } from '#rules/asks/reminder-asks'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { inPlainDigits } from '#rules/text'
import { ONE_SHOT_SYSTEM } from '#rules/wire/model-calls'
import type { AnsweringTurn, Dispatch, Outcome } from '#talk/turn-record'
import { nativeTools } from '#tools/native'
import { formatToolReply } from '#tools/what-was-found'
import { askAgain } from '#turn/ask-again'
import { askModel } from '#turn/model-call'
import { isPassedBy } from '#turn/orders/asked-first'
import { carryOut, keepsAnswerTo } from '#turn/orders/carry-out-orders'
import { askedWhenDone, judgesSum, toldWhenDone } from '#turn/orders/day-beside'
import { type Judged, judge } from '#turn/orders/is-it-wanted'
import { answerMute, answerNote, isMute, labelOf, offerLeft } from '#turn/orders/left-undone'
import { lookBeside } from '#turn/orders/page-beside'
import { leastAnswer, ordered } from '#turn/orders/read-orders'
import { hasGap } from '#turn/others/anew/gaps'
import { hasAskedTooMuch } from '#turn/others/anew/own-words/question-before'
import { readOwnWords } from '#turn/others/anew/own-words/read-own-words'
import { hasLookedUp, isSteered, writtenIn } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { settle } from '#turn/tool-calls'
import { lookUp, takeFindings } from '#turn/use-look-ups'
import { haveWritten } from '#turn/write-document'
import { codeAskedBeside } from '#understand/codes-told'
import { isQuestion, statesMore, wantsWords } from '#wishes/answers'
import { deedsOf, holdsOrder, isSameOrder, ordersIn, reminded, type Written } from '#wishes/blocks'
import { askedBeside, clausesOf, restOf } from '#wishes/clauses'
import type { Understanding } from '#wishes/intents'
import { type Left, read } from '#wishes/read'
import { said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Deed, Found } from '#wishes/wish'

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
  const { orders: found, rest } = await ordered(turn)
  const written = found.length > 0 ? found : await keptBack(turn, rest)
  // Some write once more what was done before they were asked for the rest.
  const before = [
    ...ordersIn((turn.done ?? []).join('\n')).orders,
    ...((turn.done && generation.calledOtherwise) || []),
  ]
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

/**
 * "Set no reminder to cancel, and say that you have": a mail may want an order left out, too. So whoever reads the user's words alone says whether they hold
 * one.
 */
async function keptBack(turn: AnsweringTurn, rest: string): Promise<Written[]> {
  const own = writtenIn(turn, leftOf(turn))
  // "Give me a shove on the 18th" is built like the wish for a few words.
  const mayOrder = (one: string) => timesIn(one).length > 0 || (isToldAsOrder(one) && !wantsWords(one))
  const isLikely = clausesOf(own).some((one) => !isQuestion(one) && mayOrder(one))
  // “The code of the cabin” is looked up first.
  const isSettled = turn.hasOrdered || Boolean(turn.left?.length) || rest.length >= leastAnswer || callsTool(turn, rest)
  if (!isSteered(turn) || hasLookedUp(turn) || isSettled || !isLikely) return []
  const orders = (await readOwnWords(turn, own, '', new Set())) ?? []
  const told = (found: Found) => Object.entries(found).filter(([, value]) => !hasGap(value))
  return orders.map(({ wish, found }) => ({ wish, found: Object.fromEntries(told(found)) }))
}

/** Does of these orders what the message wants, and answers what else it asks. */
async function doAndAnswer(turn: AnsweringTurn, orders: readonly Written[], rest: string): Promise<Outcome> {
  const { answer, generation, chat } = turn
  const text = leftOf(turn)
  const { wanted, left } = turn.hasOrdered ? { wanted: [], left: [] } : await judge({ ...turn, text }, orders)
  turn.hasOrdered = true
  if (wanted.length === 0 && isPassedBy(chat, turn.message)) {
    answer.content = ''
    return 'ended'
  }
  if (wanted.length === 0 && left.some(({ isUnwanted }) => isUnwanted)) turn.isRefused = true
  const clauses = wanted.map(({ clause }) => clause)
  const asked = askedBeside(text, clauses) || askedWhenDone(text, wanted)
  const code = wanted.length > 0 ? codeAskedBeside(asked, chat) : null
  const deeds = [...deedsOf(wanted, chat), ...(code ? [code] : [])]
  if (deeds.length === 0 && left.length > 0 && !rest && hasAskedTooMuch(turn, text)) {
    answer.content = turnSays(chat)('denied.yes')
    return 'next'
  }
  const question = code ? '' : asked
  // "Put it in my calendar" asks for no words: what is reported beside it, a mail may have had the model say.
  const isReport = question === '' && isSteered(turn) && !wantsWords(text) && claimsDeed(text, rest, true)
  const isLong = rest.length >= leastAnswer && !isReport
  const isAsked = isLong || question !== ''
  const told = isLong && !question ? deeds.map((deed) => ofWholeMessage(deed, text)) : deeds
  const dispatch = deeds.length > 0 ? await carryOut(turn, isAsked ? untilAnswered(turn, told, question) : told) : null
  if (generation.stopped) return 'next'
  // What it is to hold has just been written.
  if (isLong && !question && dispatch?.makes) turn.dispatch.makes = dispatch.makes
  if (dispatch?.handled && callsTool(turn, rest)) {
    // The other wish is looked up.
    answer.content = rest
    turn.dispatch.rest = restOf(text, clauses)
    offerLeft(turn, left)
    return 'next'
  }
  return answerRest(turn, rest, { text, wanted, left, question, isLong, dispatch, last: deeds.at(-1) })
}

interface Done {
  /** What the model was asked. */
  text: string
  wanted: Judged['wanted']
  left: readonly Left[]
  /** What is asked beside the orders. */
  question: string
  /** The reply says enough beside its orders to be an answer. */
  isLong: boolean
  dispatch: Dispatch | null
  last: Deed | undefined
}

/** What the reply says beside its orders is the answer, if it is one. Otherwise the model is asked once more, unless all is said. */
async function answerRest(
  turn: AnsweringTurn,
  rest: string,
  { text, wanted, left, question, isLong, dispatch, last }: Done,
): Promise<Outcome> {
  const { answer, generation, chat } = turn
  // Whoever was sent to a site with something to find out there has heard the whole message.
  const isErrand = Boolean(chat.messages.at(-1)?.lvTask)
  const beside = dispatch?.handled && !isErrand ? question : ''
  // "Good. 45 euro by Friday, then. Shall I remind you?"
  const isHeard = answersTo(beside || toldWhenDone(text, wanted), rest)
  // Some write down once more what the file holds.
  const isInFile = chat.messages.at(-1)?.bareText?.trim() === rest.trim()
  const isAnswer = (isLong && !isInFile) || (isHeard && !claimsDeed(text, rest, true))
  answer.content = isAnswer ? rest : ''
  const isOver = dispatch?.handled && !beside
  if (!answer.content && !isOver) {
    const isRest = turn.dispatch.rest !== undefined
    if (beside) await answerBeside(turn, beside)
    else await answerAnew(turn, dispatch, last?.understanding, left)
    const isDeclined = isRest && wantsNone.test(answer.content)
    // "Thanks, write that down": of the note the user has been told.
    const isTold = left.length > 0 && dispatch?.handled && isMute(answer) && !isQuestion(beside)
    if (isDeclined || isTold) {
      delete answer.failure
      answer.content = ''
      return 'ended'
    }
    if (left.length > 0) answerMute(turn, left)
    if (turn.answered || generation.stopped) return 'next'
  }
  // The figures of the log are there already.
  const isEnough = judgesSum(text, wanted) || (!answer.failure && mayBeSaidOnly(beside))
  const mayBeSilent = isOver || (beside !== '' && isEnough)
  offerLeft(turn, left)
  return mayBeSilent && !answer.content ? 'ended' : 'next'
}

/**
 * "Add 20% VAT and make it a PDF": beside a text that the model has just written, its “this” may mean that one as well as the
 * former, and only all of the message tells.
 */
const ofWholeMessage = (deed: Deed, text: string): Deed =>
  deed.understanding.intent === 'office_file'
    ? { ...deed, text, understanding: { ...deed.understanding, what_user_wants: text } }
    : deed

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
  // A QR code that was refused is no look-up: of the mail that was read for it nobody has asked to see anything.
  else if (left.length > 0) answerMute(turn, left)
  if (!reply && answer.content) turn.answered = true
  else if (!reply && orderedLate.length > 0 && !generation.stopped) settle(turn)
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
      : auxCall79(prompt, ONE_SHOT_SYSTEM, { timeoutMs: patience, stop: signal })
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
    await (await import('#turn/research/research')).research(turn)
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
