import { surelyOwn, wordsOfUser } from '#chats/others-words'
import type { Requirement } from '#rules/builds/requirements'
import { listed } from '#rules/phrases'
import type { Reading } from '#talk/latest-understanding'
import type { PreparedTurn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import { toldWhenDone } from '#turn/orders/day-beside'
import { type Judged, judge, mayBeOfOthers } from '#turn/orders/is-it-wanted'
import { areAllIn, isAnyIn, isSteered, tellingIn, writtenIn } from '#turn/others/of-own-words'
import { reachOf } from '#turn/others/what-models-may-reach'
import { writtenAnew } from '#turn/others/written-anew'
import { codeAskedBeside } from '#understand/codes-told'
import { isQuestion, saysThanksAlone } from '#wishes/answers'
import { deedsOf, isFree, isProven, toAnswer, type Written } from '#wishes/blocks'
import { askedBeside, asksBeside } from '#wishes/clauses'
import type { Intent, Understanding } from '#wishes/intents'
import { namesWish, type Ordered } from '#wishes/read'
import { says } from '#wishes/said'
import { wishes } from '#wishes/table'
import { isToldAsOrder } from '#wishes/told'

const talk: readonly Intent[] = ['chat', 'question', 'general_task', 'amend_answer']

/** What an understanding may hold without asking for anything but an answer. */
const harmless = listed(
  `intent, what_user_wants, requirements, missing, conflicts, isEnoughSpec, continues_pending_ask, search, live, research, study91,
  refers_to_prior_image, question, vaultDowngraded74`,
)

export const asksForWords = (understanding: Understanding, others: readonly Intent[] = []): boolean =>
  ['chat', 'question', 'general_task', ...others].includes(understanding.intent) && holdsOnly(understanding, harmless)

const holdsOnly = (understanding: Understanding, names: readonly string[]) =>
  Object.entries(understanding).every(([name, value]) => !value || names.includes(name))

/** Of what a quick model has ordered, that which the user wants done now. The rest of the message is left for an answer. */
export async function asWanted(turn: PreparedTurn, given: Reading): Promise<Reading> {
  const reading = await withoutStrangersWishes(turn, given)
  const { orders = [], understanding } = reading
  if (orders.length === 0) return reading
  const { chat, text } = turn
  const question = questionIn(understanding, text)
  const ordered = text.replace(question, '').trim()
  const judged: Judged = isOfUser(turn.message ?? {})
    ? await judge(turn, orders, ordered)
    : { wanted: await ofRoutine(turn, orders, ordered), left: [] }
  const { wanted, left, isUnread } = judged
  turn.left = left
  // "Put it in, and remind me the day before", of a letter: with the one done, nobody would order the other any more.
  if (isUnread) return reading
  const deeds = deedsOf(wanted, chat)
  const clauses = wanted.map(({ clause }) => clause)
  const asked = question || askedBeside(text, clauses) || toldWhenDone(text, wanted)
  if (!talk.includes(understanding.intent)) deeds.push({ text: ordered, understanding })
  if (deeds.length === 0) return reading
  if (asked) deeds.push(codeAskedBeside(asked, chat) ?? toAnswer(asked))
  return { ...reading, understanding: deeds[0]!.understanding, deeds }
}

/** What is told by an intent, and no order of the table, though it makes something. */
const madeByIntent: Partial<Record<Intent, string>> = {
  ...{ build_request: 'app', update_app: 'change', stop_project: 'build', carbon_image: 'picture' },
}
const changesNothing: readonly Intent[] = [
  ...talk,
  ...(['clarify', 'datetime', 'dance', 'show_plan', 'url_read', 'vault_query', 'describe_first'] as const),
  'describe_write',
]
/** What looks something up, and what answers a question of the browser. */
const unchanging = [...harmless, ...listed('url, vault_query, datetime, code, askAnswer, askChoice, device150')]

const description = wishes.find(({ name }) => name === 'describe')!
const describes = (intent: Intent) => intent === 'describe_first' || intent === 'describe_write'

/** A command that the model has thought of is shown as it is, and waits for a yes. */
const isShownFirst = (understanding: Understanding): boolean =>
  understanding.terminal?.source === 'inferred' && holdsOnly(understanding, [...harmless, 'terminal'])

/** It has read the talk, where a mail may have told it what to do beside the orders that it lists. */
async function withoutStrangersWishes(turn: PreparedTurn, reading: Reading): Promise<Reading> {
  const { understanding } = reading
  const { text } = turn
  // Words alone have told it.
  if (!reading.orders) return reading
  const { intent } = understanding
  const changesNothingNow = changesNothing.includes(intent) && holdsOnly(understanding, unchanging)
  if ((changesNothingNow || isShownFirst(understanding)) && !isSteered(turn)) return reading
  // "Do you mean: …?" is carried out by a yes, and the user's own words can be put together to anything.
  const mayAsk = intent !== 'clarify'
  const isDescribed = !describes(intent) || namesWish(description, text, turn.chat)
  // An address can tell its owner what was said here.
  const isOpen = !understanding.url || reachOf(turn, '').mayRead(understanding.url)
  if (mayAsk && isDescribed && isOpen && changesNothingNow)
    return { ...reading, understanding: inOwnWords(understanding, turn) }
  const wish = wishes.find(({ name }) => name === madeByIntent[intent])
  const order = wish && { wish, found: { what: understanding.what_user_wants } }
  const isAmong = async () => (await writtenAnew(turn, [order!], text))?.some((one) => one.wish === wish)
  if (order && (!mayBeOfOthers(turn, order, writtenIn(turn, text)) || (await isAmong())))
    return { ...reading, understanding: asStated(understanding, turn) }
  // Whoever answers may still order it, by the table and with words that are held against the user's.
  return { ...reading, understanding: { intent: 'question', what_user_wants: text.trim(), requirements: [] } }
}

/** Of what is to be built, what the user has said, in their words: those of a model may say more. */
function asStated({ intent, what_user_wants: want, requirements, ...rest }: Understanding, turn: PreparedTurn) {
  const { isEnoughSpec, tool } = rest
  return {
    ...{ intent, what_user_wants: isOfUsers(want, turn) ? want : writtenIn(turn, turn.text) },
    requirements: ownAmong(requirements, turn).map(asQuoted),
    ...(isEnoughSpec !== undefined && { isEnoughSpec }),
    ...(tool && { tool }),
  }
}

/** “Build it” may mean a text that was pasted before. Whoever says what they want wants nothing that stood in a letter. */
function ownAmong(requirements: readonly Requirement[], { chat, message, text }: PreparedTurn): readonly Requirement[] {
  const typed = chat.messages.flatMap((one) => (one.role === 'user' && one !== message ? surelyOwn(one) : []))
  const said = [...typed, message?.content ?? text]
  const own = requirements.filter(({ quote }) => said.some((words) => words.includes(quote)))
  return own.length > 0 || !says(text, 'it', 'these') ? own : requirements
}

/** A requirement says what its quote says, and nothing that a mail has added to it. */
function asQuoted(one: Requirement): Requirement {
  const isSaid = areAllIn(tellingIn(one.claim), one.quote)
  return isSaid ? one : { ...one, claim: one.quote }
}

/**
 * A page that waits for an answer or a code hears what the user has written, or "And how tall is it?" would be a yes to pay. What
 * is told of something that is to be built is theirs as well.
 */
function inOwnWords(understanding: Understanding, turn: PreparedTurn): Understanding {
  const { code, askAnswer, askChoice, device150, intent, what_user_wants: want, requirements, ...rest } = understanding
  const own = writtenIn(turn, turn.text)
  const bare = (text: string) => text.toLowerCase().replace(/[\s-]/g, '')
  const holds = (text: string) => bare(own).includes(bare(text))
  const isTold = !describes(intent) || isOfUsers(want, turn)
  const said = wordsOfUser(turn.chat.messages)
  const mayOnlyAsk = isQuestion(own)
  // "Here is what they want: …" describes it with a text that was pasted. A question about a letter wants nothing of it.
  const isStated = ({ claim, quote }: Requirement) =>
    describes(intent) ||
    (said.some((words) => words.includes(quote)) &&
      (!mayOnlyAsk || tellingIn(claim).some((word) => isAnyIn([word], quote))))
  return {
    ...rest,
    intent,
    what_user_wants: isTold ? want : own,
    requirements: requirements.filter(isStated).map(asQuoted),
    ...(code && holds(code) && { code }),
    ...((askAnswer || askChoice) && !saysThanksAlone(own) && { askAnswer: own, askChoice: null }),
    ...(device150?.target && holds(device150.target) && { device150 }),
  }
}

/** What is to be made is told with the user's words, and not with those of a mail. */
function isOfUsers(reading: string, { chat, text }: PreparedTurn): boolean {
  const said = wordsOfUser(chat.messages).join(' ')
  return isProven({ wish: { name: '', told: {} }, found: { what: reading } }, text, said)
}

/**
 * What a routine does the user has ordered before, and the branches know what they may do then. The mails that it has told of
 * yesterday stand in its chat, and order nothing today.
 */
async function ofRoutine(turn: PreparedTurn, orders: readonly Written[], clause: string): Promise<Ordered[]> {
  const doubtful = orders.filter((order) => mayBeOfOthers(turn, order, clause))
  const anew = doubtful.length > 0 ? await writtenAnew(turn, doubtful, clause) : []
  return [...orders.filter((order) => !doubtful.includes(order)), ...(anew ?? []).filter(({ isUnread }) => !isUnread)]
    .filter((order) => order.wish.order !== undefined || isFree(order))
    .map((order) => ({ ...order, clause }))
}

/** Some models name the order once more. */
function questionIn({ question = '' }: Understanding, text: string): string {
  const isAsked = question !== text.trim() && text.includes(question)
  return isAsked && (asksBeside(question, text) || !isToldAsOrder(question)) ? question : ''
}
