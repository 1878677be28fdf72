import { latestAnswer } from '#chats/messages/latest-answer'
import { holdsOthersWords } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { allKnown } from '#memory/facts/all-known'
import { holdsAll } from '#memory/notes/joins-note'
import { mayHoldOthers } from '#memory/of-others'
import { recordsCalled } from '#memory/record-kinds'
import { keptFor } from '#memory/records-for-question'
import { isCapable } from '#models/is-set-up'
import { askAfterTalk, askApart, remembersTalk } from '#models/small-calls'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { timesIn, wholeTime } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { wordsShared } from '#rules/language/titles'
import { normalizeUrl } from '#rules/pages/urls'
import { inFigures } from '#rules/records/spoken-numbers'
import { addressesIn, plainAddress } from '#rules/safety/reach'
import { cut, oneLine } from '#rules/text'
import type { SpokenTime } from '#rules/time/said-time'
import { waitingAbove } from '#schedule/reminders-here'
import { logTurnEvent83 } from '#talk/events'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import {
  isAgreed,
  isAtHand,
  isBacked,
  isOfTimeAlone,
  isOnlyTold,
  isYesTo,
  mayEndByLetter,
  sharesWord,
} from '#turn/orders/asked-first'
import { calledOtherwise } from '#turn/orders/called-otherwise'
import { isBorneOut } from '#turn/orders/is-borne-out'
import { offFormerList } from '#turn/orders/on-another-list'
import { isYetToRead } from '#turn/others/anew/yet-to-read'
import {
  areAllIn,
  areFiguresIn,
  hasLookedUp,
  holdsOwnAlone,
  isSteered,
  mayOnlyShow,
  mayShowLetter,
  tellingIn,
  writtenIn,
} from '#turn/others/of-own-words'
import { hasRulesOfOthers, reachOf } from '#turn/others/what-models-may-reach'
import { writtenAnew } from '#turn/others/written-anew'
import { isQuestion, saysInPassing, saysNo, saysOnly, saysYes, wantsWords, withoutSigh } from '#wishes/answers'
import { holdsOrder, isFree, isSerious, shareSaid, type Written } from '#wishes/blocks'
import { clauseOf, questionFor } from '#wishes/clauses'
import { eachSayingOf, saying } from '#wishes/patterns'
import { isTakenUp, type Left, namesWish, type Ordered, partsOf, speaksFor } from '#wishes/read'
import { folded, is, type Mark, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import { forbids, isToldAsOrder } from '#wishes/told'
import type { Found } from '#wishes/wish'

const nothingThere = 'there is nothing that it could be done with'

/** Why an order of a model is left undone. */
type Reason =
  | 'nobody has written the message'
  | 'the user only says thanks'
  | typeof nothingThere
  | 'the user has not said so'
  | 'the user has said no'
  | 'a page or a mail may want it'
  | 'nobody could tell'
  | 'it was looked up already'
  | 'asked once more, the model said no'

/** A quick model orders before anything was looked up for an answer, and another one while it answers. */
type Judging = PreparedTurn & Partial<Pick<AnsweringTurn, 'toolContext' | 'figures' | 'fileContext' | 'results'>>

export interface Judged {
  wanted: Ordered[]
  left: Left[]
  /** Some of it may stand in a file: whoever answers has read that, and orders it then. */
  isUnread?: boolean
}

/**
 * A capable model has ordered it, and nobody else has had a say here: its order is carried out as it stands. Only what can't be done is left, and what ends
 * something that the user hasn't named is asked about. All other doubts are about small models at home, which err every day.
 */
const isTrusted = (turn: Judging): boolean => isCapable() && !isSteered(turn)

/** What a model has ordered, as far as the user wants it done now. */
export async function judge(turn: Judging, given: readonly Written[], text: string = turn.text): Promise<Judged> {
  const isAsOrdered = isTrusted(turn)
  const written = isAsOrdered ? given : asSaid(given, text)
  const own = writtenIn(turn, text)
  if (!isAsOrdered && declinesOffer(own, turn.chat))
    return { wanted: [], left: written.map((order) => refused(turn, order, text)) }
  const doubtful: Written[] = []
  for (const order of written)
    if (mayBeOfOthers(turn, order, own) || !(await isSaidSo(turn, order, own))) doubtful.push(order)
  const judged: Judged = { wanted: [], left: [] }
  // What is plain comes first: "84.60 at the shop, got all of it" is logged, whether or not anybody answers “Clear the list?”
  for (const order of written)
    if (!doubtful.includes(order))
      await judgeAsWritten(turn, { ...order, clause: clauseFor(order, text) }, written, judged)
  const anew = doubtful.length > 0 ? await judgeAnew(turn, doubtful, written, text) : null
  judged.wanted.push(...(anew?.wanted ?? []))
  judged.left.unshift(...(anew?.left ?? []))
  // "Rice" comes off the list before "two bags of rice" are put there.
  // "2 hours today, what's that in all?": the sum is told once they are logged.
  const placeOf = ({ wish, found }: Written) => {
    const own = written.findIndex((order) => order.found === found)
    return own >= 0 ? own : written.findIndex((order) => order.wish === wish && order.found.way === found.way)
  }
  const wanted = judged.wanted.toSorted((one, other) => placeOf(one) - placeOf(other))
  return { ...anew, ...judged, wanted: [...wanted, ...offFormerList(wanted, own, turn.chat)] }
}

const asSaid = (given: readonly Written[], text: string): Written[] =>
  given.map((order) => {
    const all = given.filter(({ wish }) => wish === order.wish).map(({ found }) => found)
    return { ...order, found: order.wish.asSaid?.(order.found, text, all) ?? order.found }
  })

/**
 * Whether the model that has ordered it may have been told to, by what others have written here. That may have come in without its mark, so
 * what is serious, or may rest on a note that once was a mail or on the rules of a team's file, has to be plain from the user's words.
 */
export function mayBeOfOthers(turn: Judging, order: Written, own: string): boolean {
  const { chat, toolContext = '' } = turn
  const { wish, found } = order
  const isTold = isSteered(turn)
  // To look something up harms nobody, but an address can tell its owner what was said here, and a file stays.
  const places = [...addressesIn(Object.values(found).join(' ')), ...(found.site ? [normalizeUrl(found.site)] : [])]
  if (wish.reads?.(found) && !wish.makes?.(found))
    return isTold && (wish.isLong === true || !places.every(reachOf(turn, toolContext).mayRead))
  const said = addressesIn(own).map(plainAddress)
  const isAsSaid = wish.isOwn && places.every((url) => said.includes(plainAddress(url)))
  if (isAsSaid && places.length > 0) return false
  const isOfLetter = mayShowLetter(own) || isOnlyTold(order, own)
  // A page that is open needs no address: it hears the user's words alone, and whoever works there asks before anything leaves.
  if (isAsSaid && !wish.told.site) return isOfLetter
  if (isOfLetter) return true
  if (isTold) return hasLookedUp(turn) || !(isSaidWhole(order, own) || joinedToOwn(order, own, chat))
  const isKept = keptFor(own).length > 0 || hasRulesOfOthers(chat)
  // Nothing is lost by a picture, where the user speaks of one.
  const isNew = wish.makes?.(found) && namesWish(wish, own)
  if (isNew) return false
  if (isSerious(order) && mayOnlyShow(own)) return true
  if (!isKept && !chat.messages.some(({ role }) => role === 'assistant')) return false
  if (!holdsOwnAlone(order, own, chat) && !holdsOwnAlone(order, heardWith(own, chat), chat))
    return isKept || isSerious(order)
  return isSerious(order) && isBacked(order, own, chat) === false
}

/**
 * "We need milk and bread btw", after a letter was read: nothing comes to the list or the log but what the user has just written, so nobody need write it
 * down once more. Whoever asks, refuses or takes something off may have it turned round.
 */
function isSaidWhole({ wish, found }: Written, own: string): boolean {
  const { list = '', way, what = '' } = found
  const isAdded = wish.name === 'list' ? way === 'add' : wish.name === 'log' && !wish.reads?.(found)
  if (!isAdded || wantsWords(own) || says(own, ...turnedRound)) return false
  const isIn = (value: string) => (part: string) => areAllIn(tellingIn(value), part) && areFiguresIn(value, part)
  // "Still plenty of wine", "the other 800 when he is done": what stands there beside the thing says something else of it.
  const parts = partsOf(own).filter((part) => isTakenUp(part, found))
  const things = wish.holdsThings ? thingsIn(what) : [what]
  return (
    (isIn(list)(own) || says(list, 'shopping')) &&
    things.every((thing) => tellingIn(thing).length > 0 && parts.some(isIn(thing)))
  )
}

/**
 * "Katrin gave 10", after a letter was read: that this belongs to the note on the present, only who has read the notes can tell. All that was there stays, and
 * nothing joins it but what the user has just written. Of "the school wants 10 more" one number is another.
 */
function joinedToOwn({ wish, found }: Written, own: string, chat: Chat): { there: string; now: string } | null {
  const { what = '', way = '', text = '' } = found
  const isAdded = wish.name === 'edit' ? way.startsWith('add') : wish.name === 'correct'
  const [hit, ...others] = isAdded && text ? recordsCalled(what, 'add') : []
  if (!hit || others.length > 0 || wantsWords(own) || says(own, ...turnedRound)) return null
  const there = hit.kind.textOf(hit.id)
  const now = wish.name === 'edit' ? `${there}\n${text}` : (wish.order?.(found, own, chat).note105?.text ?? '')
  const isOwn = !mayHoldOthers(`${hit.title}\n${there}`)
  const isSaid = areAllIn(tellingIn(withoutFigures(text)), `${own} ${hit.title} ${there}`)
  const isWhole = holdsAll(withoutFigures(now), withoutFigures(there)) && isReckoned(there, now, own)
  return isOwn && isSaid && isWhole ? { there, now } : null
}

/** "Karl still owes me 20" has each word and number of “Karl 20”. Whoever reads the two alone knows that he hasn't given it. */
async function isSaidSo(turn: Judging, order: Written, own: string): Promise<boolean> {
  const { chat, generation } = turn
  const line = isSteered(turn) ? joinedToOwn(order, own, chat) : null
  if (!line) return true
  const question = `The app has kept: “${line.there}”\nNow the user says: “${cut(own, 500)}”\n[Is it right, then, that this reads from now on: “${line.now}”? Answer yes or no.]`
  return yesOrNo(await askApart(chat, question, 'Answer with one word.', generation.controller.signal)) === true
}

const figures = /\d+(?:[.,]\d+)?/g
const withoutFigures = (text: string) => text.replace(figures, ' ')

/** Each new number was said, and at most one takes the place of another: that which was said, or both together. */
function isReckoned(there: string, now: string, own: string): boolean {
  const numbersIn = (text: string) => (text.match(figures) ?? []).map(Number)
  // "Ulli 10, Sabine 10" has two of them.
  const without = (all: readonly number[], others: readonly number[]) => {
    const left = [...others]
    return all.filter((one) => !left.includes(one) || !left.splice(left.indexOf(one), 1))
  }
  const [before, after, said] = [numbersIn(there), numbersIn(now), numbersIn(inFigures(own))]
  const [gone, fresh] = [without(before, after), without(after, before)]
  const sums = gone.flatMap((one) => said.flatMap((other) => [one + other, one - other]))
  return gone.length <= Math.min(1, fresh.length) && fresh.every((one) => said.includes(one) || sums.includes(one))
}
const turnedRound = ['not', 'no', 'take', 'drop', 'wipe', 'stop', 'quit', 'undo', 'mend', 'quotes', 'wrote'] as const

/** "Yes, set that" is said to what the app has just answered, and that it goes to Galway the user has told it weeks ago. */
function heardWith(own: string, chat: Chat): string {
  const answer = saysYes(own) ? (latestAnswer(chat)?.content ?? '') : ''
  const known = allKnown().flatMap(({ text }) => (mayHoldOthers(text) ? [] : text))
  return [own, answer, ...known].join('\n')
}

/** Whatever the first model has ordered, what the user's own words order is done. */
async function judgeAnew(
  turn: Judging,
  given: readonly Written[],
  written: readonly Written[],
  text: string,
): Promise<Judged> {
  const { message, chat, generation, results } = turn
  const judged: Judged = { wanted: [], left: [] }
  const own = writtenIn(turn, text)
  const mayOrder = isOfUser(message ?? {}) && !saysOnly(text, 'please') && !generation.stopped
  const settled = written.filter((one) => !given.includes(one))
  const anew = mayOrder ? await writtenAnew(turn, given, text, settled) : []
  const isAmong = (orders: readonly Written[], { wish }: Written) => orders.some((one) => one.wish === wish)
  const others = settled.map(told)
  const unread = anew?.filter(({ isUnread }) => isUnread) ?? []
  judged.isUnread = unread.length > 0
  for (const order of anew ?? []) {
    const { wish, found } = order
    if (unread.includes(order)) continue
    // Of "not 2 chickens, one" only the one was in doubt: the two go just once.
    if (others.includes(told(order))) continue
    const isNew = !isAmong(given, order)
    // What only looks something up, or is judged by itself, isn't done twice.
    if (wish.reads?.(found) ? isNew || results : isNew && isAmong(written, order)) continue
    // "How tall is the lighthouse?" wants a word, and no minutes of work.
    if (wish.isLong && isQuestion(own) && !speaksFor(wish, own, chat)) continue
    // "Change the page as they say": whoever changes it has to know how.
    const isOfPage = wish.name === 'change' && order.changesByTold
    const one = { ...order, clause: (isOfPage && found.change) || clauseFor(order, own) }
    const named = await calledOtherwise(turn, one, own)
    if (!named?.length && !isThere(order, own, chat)) continue
    for (const { found, clause } of named?.length === 0 ? [one] : (named ?? [])) {
      const meant = { wish, found }
      const isOwn =
        !isSteered(turn) &&
        !isOnlyTold(meant, own) &&
        !mayEndByLetter(meant, own, chat) &&
        !endsUnsaid(meant, own, chat)
      // Nobody is asked twice.
      const isShown = !order.changesByTold && isYetToRead({ ...order, found }, turn)
      if (isOwn || isShown || (await isAgreed(turn, { ...order, found }, own)))
        judged.wanted.push({ wish, found, clause, isYetToRead: isShown })
    }
  }
  for (const order of given) {
    if (isAmong([...judged.wanted, ...unread], order)) continue
    const one = { ...order, clause: clauseFor(order, text) }
    note(turn, one, anew ? 'a page or a mail may want it' : 'nobody could tell')
    judged.left.push({ ...one, isUnwanted: isSteered(turn) || !holdsOwnAlone(order, own, chat) })
  }
  return judged
}

/**
 * What a model orders is done where the clause that holds it is built like an order, or it only looks something
 * up. In doubt the model is asked once more: no list of words could tell it better than who has read them.
 */
async function judgeAsWritten(turn: Judging, one: Ordered, orders: readonly Written[], judged: Judged): Promise<void> {
  const first = turn.generation.stopped ? null : await whyNot(turn, one, orders)
  const named = !first || first === nothingThere ? await calledOtherwise(turn, one, writtenIn(turn, one.clause)) : []
  if (!named) return
  const isNobodys = !isTrusted(turn) && !first && named.length === 0 && isUnmet(turn, one)
  const reason =
    first && named[0]
      ? await whyNot(turn, named[0], orders)
      : isNobodys && !(await isMeantNow(turn, one))
        ? 'asked once more, the model said no'
        : first
  if (!reason) {
    const isExact = isTrusted(turn)
    judged.wanted.push(...(named.length > 0 ? named : [one]).map((order) => ({ ...order, isExact })))
    return
  }
  note(turn, one, reason)
  judged.left.push({ ...one, isUnwanted: reason === 'the user has said no' })
}

/**
 * What is made takes up all that was said of it, and a picture nothing of the question behind it. Of the rest, "at six"
 * and "tomorrow" belong to their own clause.
 */
function clauseFor({ wish, found }: Written, text: string): string {
  const asked = wish.reads?.(found) && !wish.makes?.(found) ? questionFor(found, text) : null
  if (asked) return asked
  const isPicture = ['picture', 'video'].includes(wish.name)
  const isWhole = (isFree({ wish, found }) && !isPicture) || wish.holds?.includes(wish.name)
  // "What have I got tomorrow, and when do I have to leave?": the app shows the first, and a model answers the other.
  const part = !isWhole || (wish.pointsTo && wish.reads?.(found)) ? clauseOf(found, text) : text
  // "Wie heißt der Chirurg? Und die Durchwahl" asks for one note, called “Surgeon”.
  const isHeld = wordsShared(Object.values(found).join(' '), part) > 0 || timesIn(part).length > 0
  return isWhole && !isHeld ? text : part
}

async function whyNot(turn: Judging, order: Ordered, orders: readonly Written[]): Promise<Reason | null> {
  const { message, text, chat, results } = turn
  const { wish, found } = order
  if (!isOfUser(message ?? {})) return 'nobody has written the message'
  if (isTrusted(turn)) return isThere(order, text, chat) ? whyNotEnded(turn, order) : nothingThere
  if (saysOnly(text, 'please')) return 'the user only says thanks'
  if (saysInPassing(text)) return 'the user has not said so'
  if (!isThere(order, text, chat)) return nothingThere
  const isLookUp = wish.reads?.(found) === true
  if (!isLookUp && onlyAsksOf(order, text) && !isReplaced(order, orders)) return 'the user has not said so'
  // After a look-up many a model orders it again.
  if (results && isLookUp) return 'it was looked up already'
  // "The school wants 10 more" belongs to a list that nobody has named for days.
  const share = joinedToOwn(order, text, chat) ? 1 : shareSaid(order, text, saidBefore(turn))
  // "Save the ref in my notes" may have become "moving van booking reference: HX204".
  const isSaid = share >= 0.5
  const isUnsaid = share === 0 || (!isSaid && wish.isFinal?.(found))
  if (isUnsaid && !isBacked(order, text, chat)) return whyNotUnsaid(turn, order)
  if (isBuiltAsOrder(turn, order, isSaid) || (isSaid && isBorneOut(order, orders, text, chat))) return null
  return (await isMeantNow(turn, order)) ? whyNotEnded(turn, order) : 'asked once more, the model said no'
}

const isThere = ({ wish, found }: Written, text: string, chat: Chat): boolean =>
  wish.isPossible?.(found, text, chat) ?? true

/** What ends something without a word of the user's is asked about. */
const whyNotEnded = async ({ text, chat }: Judging, order: Ordered): Promise<Reason | null> =>
  !endsUnsaid(order, text, chat) || (await isYesTo(chat, order)) ? null : 'the user has said no'

/** "You can forget about Rex" names the fact that he is a dog in other words, and so may a model that has made it up. */
async function whyNotUnsaid(turn: Judging, order: Ordered): Promise<Reason | null> {
  const { text, chat } = turn
  const { wish, found } = order
  // "Maak me om 7 uur wakker" has no word that is known here, nor one of "Alarm". Its model has read it, and is asked once more.
  // "I need a nap. 40 mins" and "same time every weekday" say when, and "Wake up" is the model's own word for what.
  const isTimed = wish.keeps === 'deeds' && saysTime(text, found.time)
  const isUnread = isUnlisted(text) || goesOn(order, chat) || isTimed || isOfFigureSaid(order, text, chat)
  const mayBeMeant = isUnread || namesWish(wish, text, chat)
  if (!mayBeMeant || !(await isMeantNow(turn, order))) return 'the user has not said so'
  if (isUnread && !wish.isFinal?.(found)) return null
  return (await isYesTo(chat, order)) ? null : 'the user has said no'
}

/** "Want 40 hrs behind the wheel" has no word of "40 hours of driving" but its number. */
const isOfFigureSaid = ({ wish, found }: Ordered, text: string, chat: Chat): boolean =>
  wish.name === 'goal' && namesWish(wish, text, chat) && /\d/.test(found.what ?? '') && areFiguresIn(found.what!, text)

function isBuiltAsOrder({ text, chat, toolContext }: Judging, order: Ordered, isSaid: boolean): boolean {
  const { wish, found, clause } = order
  const isLookUp = wish.reads?.(found) === true
  const isMeant = wish.isMeant?.(found, text, chat) ?? (isLookUp || speaksFor(wish, text, chat))
  // A look-up harms nobody. "My brother made slides all Sunday" wants none, and a quick model knows that. "Don't log it yet"
  // wants nothing at all.
  if (isLookUp) return isMeant || (toolContext === undefined && !forbids(clause))
  // "Translate …" orders an answer.
  const isTold = (isToldAsOrder(clause) && !wantsWords(clause)) || isStated(order)
  return isMeant && isTold && isSaid
}

function refused(turn: Judging, order: Written, text: string): Left {
  const one = { ...order, clause: clauseFor(order, text) }
  note(turn, one, 'the user has said no')
  return { ...one, isUnwanted: true }
}

/** "Shall I move the run?" – "Nah, leave it": a weak model takes the run for what is refused. To "Do you still need it?" a no may well end it. */
function declinesOffer(text: string, chat: Chat): boolean {
  const { content = '' } = latestAnswer(chat) ?? {}
  return saysNo(text) && /[?？]\s*$/.test(content) && !says(content, 'urges', 'keep')
}

/**
 * "Last time they cancelled on me!" names neither the reminder nor an end, so nothing is deleted for it unasked, though a weak model orders that
 * and says yes when it is asked.
 */
function endsUnsaid({ wish, found }: Written, text: string, chat: Chat): boolean {
  if (wish.isHarmless?.(found) || isBacked({ wish, found }, text, chat) !== false) return false
  // "No need to rush" ends nothing.
  const isOver =
    (isAtHand({ wish, found }, chat) && notNeeded.test(text)) ||
    (wish.isAtHand?.(found, chat) === true && thinksBetter(text))
  const isEnd =
    says(text, 'drop', 'take', 'quit', 'stop', 'undo') || (says(text, 'urges') && says(text, 'not')) || isOver
  // "The reminder for the bins can go"
  const isOfKind = wish.signs?.some((sign) => says(text, sign.split(' ')[0] as Mark))
  const { of = '' } = wish.ends?.(found) ?? {}
  const name = found[of] ?? ''
  const isNamed = sharesWord(name, text) && !isOfTimeAlone(name)
  return !(isEnd || isOfKind || isToldAsOrder(text) || isNamed)
}

/** "Ach nee, der ruft mich an", right after it was set: whoever names no other time for it wants it gone. */
function thinksBetter(text: string): boolean {
  const { pieces } = said(withoutSigh(text))
  // "O nee", "a nie"
  const first = (pieces[0]?.text.length ?? 0) < 3 && is(pieces[1], 'no') ? pieces[1] : pieces[0]
  return is(first, 'no', 'mend') && timesIn(text).length === 0 && !isQuestion(text)
}

const notNeeded = new RegExp(`(?<!\\p{L})(?:${eachSayingOf('notNeeded')})\\s*(?:$|[,.;!–—，。！])`, 'iu')

/** "Do I still need the charger?" takes none off the list, however often a weak model says that it is meant. "Could you take it off?" does. */
function onlyAsksOf({ wish, found }: Written, text: string): boolean {
  const isEnd = wish.ends?.(found) !== undefined || /^(?:remove|delete)/.test(found.way ?? '')
  const isAlone = !/[,;.!?]\s+\p{L}/u.test(text)
  return isEnd && isAlone && isQuestion(text) && !isToldAsOrder(text) && !says(text, ...ending)
}
const ending = ['take', 'drop', 'stop', 'quit', 'undo', 'done', 'ticks', 'finish', 'could'] as const

/** "2 litres of milk" goes where 3 of them come: one half of a change alone would leave both. */
const isReplaced = ({ wish, found }: Written, orders: readonly Written[]): boolean =>
  orders.some(
    (other) =>
      other.wish === wish && other.found.way === 'add' && wordsShared(other.found.what ?? '', found.what ?? '') > 0,
  )

/** "I forgot the bread", said of a list that was just changed: a model that keeps it in Spanish puts "pan" there. */
const goesOn = ({ wish }: Ordered, { messages }: Chat): boolean =>
  messages.slice(-lately).some(({ ordered }) => ordered?.startsWith(`\`\`\`${wish.name}\n`))
const lately = 5

/** "In 40 minutes", of "40 mins"; "every weekday 5:30 until 1 October", of "same time every weekday till …" */
function saysTime(text: string, time = ''): boolean {
  const minutes = wholeTime(time)?.said.fromNow
  const words = text.split(/[\s,;.!?]+/).slice(0, mostWords)
  const spans = words.flatMap((_, at) => [2, 3, 4].map((count) => words.slice(at, at + count).join(' ')))
  if (minutes !== undefined) return spans.some((span) => wholeTime(span)?.said.fromNow === minutes)
  const daysOf = ({ said: { every, weekdays } }: SpokenTime) => (every ? JSON.stringify([every, weekdays]) : [])
  const days = timesIn(time).flatMap(daysOf)
  return (
    sameTime.test(text) &&
    timesIn(text.slice(0, longestSaid))
      .flatMap(daysOf)
      .some((one) => days.includes(one))
  )
}
const longestSaid = 300
const sameTime = saying('sameTime')
const mostWords = 40

const isMeantNow = async (turn: Judging, order: Ordered): Promise<boolean> =>
  (await remembered(turn, order)) ?? isFree(order)

/** Nothing is called like that, and nobody could tell what else is meant. A plain order is told so. */
const isUnmet = ({ chat }: Judging, { wish, found, clause }: Ordered): boolean =>
  !isToldAsOrder(clause) &&
  !wish.reads?.(found) &&
  !namesNewList(found, clause) &&
  Boolean(wish.unmet?.(found, clause, chat))

/** "Dübel auf die Gartenliste" says itself what the new list is called. */
const namesNewList = ({ list = '', way }: Found, clause: string): boolean =>
  way === 'add' && list.length > 2 && folded(clause).includes(folded(list))

/** Milk and eggs of one sentence are put on the list, or not, in one go. */
async function remembered(turn: Judging, order: Ordered): Promise<boolean | null> {
  const { wish, found, clause } = order
  const asked = [wish.name, found.way, found.service, found.op, clause].join(' ')
  turn.meant ??= new Map()
  if (!turn.meant.has(asked)) turn.meant.set(asked, await confirmed(turn, order))
  return turn.meant.get(asked) ?? null
}

/** "It doesn't save" is said to have it mended, and "Don't change anything yet" forbids that. */
export const isStated = ({ wish, found, clause }: Ordered): boolean =>
  wish.isStated?.(found, clause) === true && !forbids(clause)

/**
 * "And the gas as well" may go on from what was ordered before a little talk, and "ordered, comes on Friday" from a reminder that stands above the
 * chat.
 */
const saidBefore = ({ chat, message }: Judging): string =>
  [
    ...waitingAbove(chat.id).flatMap(({ text = '' }) => (mayHoldOthers(text) ? [] : text)),
    ...chat.messages.slice(-9).flatMap((one) => (one === message ? [] : one.content)),
  ].join(' ')

const patience = 30_000

/** One short line behind all that the model has just read. Null where it says neither yes nor no. */
async function confirmed({ chat, text, generation }: Judging, order: Ordered): Promise<boolean | null> {
  const { signal } = generation.controller
  // "Both, please" says nothing without it.
  const isKnown = remembersTalk(chat) || holdsOthersWords(chat)
  const { content: last = '' } = (!isKnown && latestAnswer(chat)) || {}
  const before = last && `You have said: “${cut(oneLine(last), 300)}”\n`
  const { wish, found } = order
  // Whoever asks how something is done wants nothing done yet, and to be shown the place.
  const isShown = wish.reads?.(found) && !wish.makes?.(found) && !wish.isLong
  const doubt = isShown ? 'Is that what the user asks for?' : 'Does the user want that done now?'
  const question = `${before}The user has written: “${cut(oneLine(text), 500)}”\n[You order: ${told(order)}. ${doubt} Answer yes or no.]`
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
