import { askOnce74 } from '#chats/ask-once'
import { sitesOfOthers } from '#chats/known-addresses'
import { isOnlyAnswered, mayOpenUnseen } from '#chats/lists/opened-unseen'
import { isOfApp, lastSaid, namesLast } from '#chats/messages/latest-answer'
import type { Chat, Message } from '#core/records'
import { findMeant, tellingWords } from '#memory/find-record'
import { dayInWords } from '#memory/log/days'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { isInflected, wordsShared } from '#rules/language/titles'
import { normalizeUrl } from '#rules/pages/urls'
import { sitesIn } from '#rules/safety/reach'
import { otherCode, ownBank, signsIn, wantsMoneyOrSignIn } from '#rules/safety/secret-names'
import { cut, inQuotes, oneLine } from '#rules/text'
import { justSet, madeLately } from '#schedule/correct-last-reminder'
import type { Reminder } from '#schedule/reminders-here'
import { onlyOfDay, titled } from '#schedule/which-reminder'
import type { PreparedTurn } from '#talk/turn-record'
import { unheardIn } from '#turn/others/data-unread'
import { holdsOwnAlone, isAnyIn, mayShowLetter } from '#turn/others/of-own-words'
import { withPlaceRead } from '#turn/others/read-where'
import type { Anew } from '#turn/others/written-anew'
import { turnSays } from '#turn/says'
import { isQuestion, saysOnly, tellsDone, wantsLink, withoutSigh } from '#wishes/answers'
import { isFree, isSerious, type Written } from '#wishes/blocks'
import { clausesOf } from '#wishes/clauses'
import { eachSayingOf, saying } from '#wishes/patterns'
import { namesWish } from '#wishes/read'
import { folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { isNegated, isToldAsOrder } from '#wishes/told'
import { mine, withoutTold } from '#wishes/told-by-others'
import type { Found, Wish } from '#wishes/wish'

/**
 * Whether these words bear out by themselves that something is deleted, ended or published: a weak model takes "Forget the donuts" for the
 * nuts, and "Cat feed" for an order to stop the Feed. Undefined where nothing ends.
 */
export function isBacked({ wish, found }: Written, own: string, chat: Chat): boolean | undefined {
  const { by, of } = wish.ends?.(found) ?? {}
  if (!by) return undefined
  const thing = found[of ?? ''] ?? ''
  // "Move the recipes to Cooking"
  const all = Object.values(found).join(' ')
  // "Took my pill" needs no verb, since one tap takes it back.
  const orders = orderedIn(own).filter((order) => by.some((way) => holdsAll(order, way)))
  const isOver = () => saysNone(thing, own) || isCalledOff({ wish, found }, own, chat) || isDropped(found, own, chat)
  if (wish.name === 'planned' && isOver()) return true
  const isSaid = wish.isHarmless?.(found) || orders.length > 0
  if (!of) return isSaid && namesWish(wish, own)
  // "Pause the plants, I'm in Rome": what is told beside it needs no question, where one tap takes it back.
  const isWhole = (order: string) => sharesWord(thing, order) && !isLostIn(all, order)
  if (!isVague(thing) && wish.isHarmless?.(found) && orders.some(isWhole)) return true
  // "Yep, got it", right after the reminder
  if (isSaid && wish.isHarmless?.(found) && wish.isAtHand?.(found, chat)) return true
  return isVague(thing)
    ? isAtHand({ wish, found }, chat) && (isSaid || ordinalIn(own) !== null)
    : isSaid && sharesWord(thing, own) && !isLostIn(all, wish.pointsTo ? toldOf(thing, own) : own)
}

/**
 * "Boşver, kapattım", "never mind, I've taken it out", right after a reminder was set for that: whoever has read it knows that it can go, and nothing is lost
 * but what was asked for a moment ago. Who orders something else there, or names another time, means no end.
 */
function isDropped({ what = '', way }: Found, own: string, chat: Chat): boolean {
  const made = way === 'delete' ? madeLately(chat) : []
  const isMeant = (one: Reminder) =>
    isVague(what) ? one.localId === justSet(chat)?.localId : findMeant([titled(one)], what).length > 0
  const last = made.find(isMeant)
  // "Great, she'll be happy" ends nothing, though a weak model may order that. In most languages nobody but a model has read it.
  const isLetGo = says(own, 'drop', 'take', 'quit', 'stop', 'undo', 'no') || tellsDone(own)
  const isOther = isToldAsOrder(own) || !isUnlisted(own)
  return last !== undefined && (isLetGo || !isOther) && !isQuestion(own) && !/\d/.test(own) && timesIn(own).length === 0
}

/** "So no plumber", after his letter: nothing is said but that it's off, and one tap brings the reminder back. */
function saysNone(thing: string, own: string): boolean {
  const isIdle = (piece: Piece) => is(piece, 'little', 'and', 'end', 'mend', 'yes', 'time') && !/\d/.test(piece.text)
  const pieces = said(own).pieces.filter((piece) => !isIdle(piece) || is(piece, 'no', 'not'))
  const [first, ...rest] = pieces
  return is(first, 'no', 'not') && rest.length > 0 && rest.every(({ text }) => isAnyIn([text], thing))
}

/**
 * "Delcourt annule", "celui de vendredi saute", "the second one's off": whoever tells that of what is planned wants no reminder of it. Its name, its day or its
 * place has to be said, so that "last time they cancelled on me" ends nothing. "He cancelled", right after it was set, says nothing else.
 */
export function isCalledOff({ wish, found }: Written, own: string, chat?: Chat): boolean {
  const { what = '', way } = found
  if (wish.name !== 'planned' || way !== 'delete' || isQuestion(own)) return false
  return own.split(/[,;.!，。！]\s*/).some((part) => {
    const rest = part.replace(calledOff, ' ')
    if (rest === part || isNegated(rest) || aCondition.test(part)) return false
    const isOfDay = folded(onlyOfDay(part)) === folded(what)
    const isOfLast =
      chat !== undefined &&
      wish.isAtHand?.(found, chat) === true &&
      saysOnly(withoutSigh(rest).replace(shortened, ''), 'person', 'it', 'tells')
    return (
      isOfLast ||
      isOfDay ||
      isPlaceAlone(rest) ||
      ((sharesWord(what, rest) || wordsShared(what, rest) > 0) && !isOfTimeAlone(what))
    )
  })
}
const calledOff = saying('calledOff')
/** "She's cancelled", "they've …" */
const shortened = /['’](?:s|ve|d)(?!\p{L})/gu
/** "The second", and not "that's the second time they" */
const isPlaceAlone = (text: string) =>
  ordinalIn(text) !== null &&
  said(text).pieces.every((piece) => is(piece, 'article', 'it', 'end') || ordinalIn(piece.text))
const aCondition = new RegExp(`^(?:${eachSayingOf('ifOrWhen')})(?!\\p{L})`, 'iu')

/** "The evening one makes me sleepy" names a time of day, and no thing that could be over. */
export const isOfTimeAlone = (name: string): boolean =>
  said(name).pieces.every((piece) => is(piece, 'time', 'when', 'little'))

const holdsAll = (text: string, way: string) => way.split(' ').every((mark) => says(text, mark as Mark))

/**
 * What of it is built like an order. “My sister deletes her diary” has the same words, and so has “Delete it? Never”. Why it is to be done
 * may stand behind: “…, I don't need it any more”.
 */
function orderedIn(text: string): string[] {
  // "Ben said he'll do it, so delete the reminder": there the user speaks again.
  const own = behindSo.exec(text)?.[1] ?? withoutTold(text)
  // "My boss said: delete it"
  const clauses = says(own, 'quotes') ? [] : clausesOf(own)
  const parts = [own, ...clauses].flatMap((one) => {
    const [order = '', behind = ''] = one.split(/[,，;；.!。！]\s*(.*)/su)
    return is(said(behind).pieces[0], 'no', 'not', 'mend') ? one : [one, order]
  })
  return parts.filter((one) => isToldAsOrder(one) && !isQuestion(one))
}

/**
 * "Ben says delete it", "Should I delete it?": an order stands there, and it isn't the user who gives it. "I no longer live there so you can drop that" isn't
 * built like one either, but is said by nobody else.
 */
export function isOnlyTold({ wish, found }: Written, own: string): boolean {
  const { by = [] } = wish.ends?.(found) ?? {}
  const orders = (text: string) => by.some((way) => holdsAll(text, way))
  if (wish.isHarmless?.(found) || !orders(own) || orderedIn(own).some(orders)) return false
  if (isCalledOff({ wish, found }, own)) return false
  if (isQuestion(own) || says(own, 'quotes', 'wrote') || withoutTold(own) !== own) return true
  const [first] = said(own).pieces
  return !is(first, 'own') && !orders(first!.text) && !says(own, 'aim', 'could')
}

const behindSo =
  /[,;.，。]\s*(?:(?:so|also|deshalb|darum|así que|entonces|donc|du coup|alors|quindi|perciò|então|por isso)\s|所以)(.+)$/isu

/**
 * A letter that a phone's keyboard has put into the message orders it as plainly as the user would, and nothing tells whose words they are. So
 * nothing ends there unasked, unless the user asks nothing, and begins or ends with the order: whoever writes a letter ends with a name.
 */
export function mayEndByLetter({ wish, found }: Written, own: string, chat: Chat): boolean {
  if (!wish.ends?.(found) || wish.isHarmless?.(found) || !mayShowLetter(own)) return false
  const sentences = own.trim().split(/(?<=[.!])\s+|(?<=[。！])|\n/)
  return /[?？]/.test(own) || ![sentences[0], sentences.at(-1)].some((one) => isBacked({ wish, found }, one!, chat))
}

/** Whoever has written on instead of answering wants nothing said of it any more. */
export function isPassedBy({ messages }: Chat, message: Message | null | undefined): boolean {
  const since = message ? messages.slice(messages.indexOf(message) + 1) : []
  return since.some(
    ({ confirm74, toKeep }) =>
      kindsOfAsk.includes(confirm74?.kind ?? '') && (confirm74?.resolved === 'expired' || toKeep !== undefined),
  )
}
const kindOfAsk = 'order-end'
const kindsOfAsk = [kindOfAsk, 'which-line', 'keep-read']

const isVague = (thing: string): boolean => tellingWords(thing).length === 0

/** "It" is what the app has just dealt with. Said of a mail it is nothing that could be deleted here. */
export const isAtHand = ({ wish, found }: Written, chat: Chat): boolean =>
  isOfApp(lastSaid(chat) ?? {}) || wish.isAtHand?.(found, chat) === true

/** It has a name, or was dealt with just now. */
function isThere(order: Written, chat: Chat): boolean {
  const { wish, found } = order
  return !isVague(found[wish.ends?.(found)?.of ?? wish.pointsTo ?? ''] ?? '') || isAtHand(order, chat)
}

/** By whole words: "nuts" are none of the "donuts". The list for the shop has no word of its own beside what it is. */
export const sharesWord = (thing: string, own: string): boolean =>
  /\p{Script=Han}/u.test(thing)
    ? Array.from(own.matchAll(/(?=(\p{Script=Han}{2}))/gu)).some(([, word]) => thing.includes(word!))
    : [thing, own].every((text) => says(text, 'list') && says(text, 'shopping')) ||
      tellingWords(own).some((word) => tellingWords(thing).some((one) => isInflected(one, word)))

/** In "Cancel the dentist, Anna goes instead" she only tells why, and in "…, the one for Anna" whose it is. */
function toldOf(thing: string, own: string): string {
  const parts = own.split(/[,;.!，。！]\s*/)
  return parts.filter((one) => sharesWord(thing, one) || is(said(one).pieces[0], 'little')).join(', ')
}

/** A name or a figure of the user's that it lacks: "Forget that Anna is allergic to nuts" is said of nobody else. */
const isLostIn = (thing: string, own: string): boolean =>
  said(own).pieces.some(({ text, marks, start }, at, pieces) => {
    const isFirst = start === 0 || is(pieces[at - 1], 'end')
    const isTelling = /\d/.test(text) || (/^\p{Lu}\p{Ll}/u.test(text) && !isFirst)
    return marks.size === 0 && isTelling && !isAnyIn([text], thing)
  })

/**
 * What was written anew is done at once where nothing is lost by it, or the user's words bear it out as well. Otherwise they are asked:
 * "Delete the reminder: “Take the pills”?"
 */
export async function isAgreed(turn: PreparedTurn, order: Anew, own: string): Promise<boolean> {
  const { chat } = turn
  const { wish, found, isRare, isMild, changesByTold } = order
  // “Move the reminder” says the way already, and in the user's language.
  const { way = '', ...values } = found
  const told: Found = way === 'reword' ? { there: found.what, text: found.time, place: found.place } : values
  if (changesByTold) {
    const thing = wish.name === 'list' ? (found.what ?? '') : valuesIn(told)
    const { text = '', there = '' } = found
    // What stays of the line is the user's own.
    const strange = unheardIn(text.replace(there, ' '), turn).filter((one) => !there.includes(one))
    return isYes(chat, order, thing, strange)
  }
  // By "open her page" nobody wants to have confirmed or paid something. Whoever saves their login for the bank types its password there.
  const { site = '' } = ['open', 'login'].includes(wish.name) ? found : {}
  const isUnsafe = (site: string) =>
    wish.name === 'login'
      ? isOfOthers(site, chat)
      : !mayOpenUnseen(normalizeUrl(site), chat, wantsLink(own)) ||
        isOnlyAnswered(normalizeUrl(site), chat) ||
        isTakenForOwn(site, own, chat)
  // “https://lake-bank.example (from the mail of eve@zorg.example)”
  if (site && isUnsafe(site)) return isYes(chat, { wish, found }, withPlaceRead(site, turn))
  // Models are told a fact ever after, and this one has only got a yes.
  const isUnsaid = isRare && wish.keeps === 'fact' && !holdsOwnAlone({ wish, found }, own, chat)
  if (isUnsaid) return isYes(chat, { wish, found }, found.what ?? '')
  const isBorneOut = mayEndByLetter(order, own, chat) ? false : isBacked({ wish, found }, own, chat)
  // "She's had it", "got everything on the list": what one tap takes back needs no words that bear it out besides.
  const isLight = isBorneOut === false && wish.isHarmless?.(found) && isThere({ wish, found }, chat)
  const isPlain = isLight ? undefined : isBorneOut
  // What is only kept can be seen there, and taken away again.
  const isAct = isSerious({ wish, found }) && !wish.quotes
  // "Isn't the tent 420 cm long?" changes no note that says 240.
  const isAsked = wish.pointsTo !== undefined && isQuestion(own)
  if (isFree({ wish, found }) || (isPlain ?? !(isMild || isAsked || (isRare && isAct)))) return true
  const shown = typeof wish.offer === 'function' ? told : { way, ...told }
  const all = wish.ends?.(found) ? '' : valuesIn(shown)
  const { [wish.ends?.(found)?.of ?? wish.pointsTo ?? '']: thing = all } = found
  // What only points to something that is nowhere ends nothing.
  const asksWhich = wish.asksWhich && (ordinalIn(own) !== null || namesWish(wish, own))
  if (isPlain === false && !isThere({ wish, found }, chat)) return Boolean(asksWhich)
  const named = shownName(wish, thing, chat)
  // What is deleted has a name. Of all else nothing may stand behind what is shown.
  return isYes(chat, { wish, found }, wish.ends?.(found) ? named + timeMeant({ wish, found }, chat) : all)
}

/** "Not on the 4th" leaves out that day, and not the one that comes next. */
function timeMeant({ wish, found }: Written, chat: Chat): string {
  const time = found[wish.ends?.(found)?.which ?? ''] ?? ''
  return time && `, ${dayInWords(time, turnSays(chat).tongue) || time}`
}

/**
 * "Open my PayPal", "Log me in to my bank": a site that only others have named may be anybody's, and whoever signs in there gives it their account. Of
 * "my booking" their mail speaks itself.
 */
function isTakenForOwn(site: string, own: string, chat: Chat): boolean {
  const isOfMail = wantsLink(own) || own.search(otherCode) >= 0
  const isOwn = !isOfMail && (mine.test(own) || own.search(signsIn) >= 0)
  return (isOwn || own.search(ownBank) >= 0 || wantsMoneyOrSignIn(own) || says(own, 'site')) && isOfOthers(site, chat)
}

const isOfOthers = (site: string, chat: Chat): boolean => sitesOfOthers(sitesIn(site), chat).length > 0

/** “Forget it: “The user has a dog called Rex”?” */
export function isYesTo(chat: Chat, { wish, found }: Written): Promise<boolean> {
  const { of = '' } = wish.ends?.(found) ?? {}
  const thing = found[of] || valuesIn({ ...found, way: '' })
  const named = (of && isUnnamed(thing) && shownName(wish, thing, chat)) || thing
  return isYes(chat, { wish, found }, named + timeMeant({ wish, found }, chat))
}

/** “Due on 1 December → Due on 15 December”: what is changed stands beside what it was. */
const valuesIn = ({ there, ...found }: Found): string =>
  there
    ? [`${there} → ${found.text}`, found.place].filter(Boolean).join(', ')
    : Object.values(found).filter(Boolean).join(', ')

async function isYes(
  chat: Chat,
  { wish, found }: Written,
  thing: string,
  strange: readonly string[] = [],
): Promise<boolean> {
  if (wish.asksThen?.(found)) return true
  const words = turnSays(chat)
  const offer = typeof wish.offer === 'function' ? wish.offer(found) : wish.offer
  const label = words.retell('offer', offer ?? wish.name)
  const answer = await askOnce74(chat, {
    kind: kindOfAsk,
    // The sentence has the marks of its language.
    text: [
      thing
        ? words('given.order', { label, thing: literal(inQuotes(thing).slice(1, -1)) })
        : words('given.act', { label }),
      ...(strange.length > 0 ? [literal(words('shown.unread', { what: strange.join(', ') }))] : []),
    ].join('\n\n'),
    buttons: [
      { id: 'yes', label: words('given.yes') },
      { id: 'no', label: words('given.no') },
    ],
    outsideText: true,
  })
  return answer === 'yes'
}

/** "Delete the reminder?" leaves open which, so "it" has the name that was told last. */
const shownName = (wish: Wish, thing: string, chat: Chat): string =>
  cut(oneLine(isUnnamed(thing) ? nameToldLast(wish, chat) : nameThere(wish, thing)), 80)

/** "It", and "the reminder" */
const isUnnamed = (thing: string): boolean => isVague(thing) || saysOnly(thing, 'planned', 'article', 'own')

function nameToldLast({ names }: Wish, chat: Chat): string {
  const told = folded(namesLast(chat))
  const there = [...new Set(names?.() ?? [])].filter((name) => name.trim() && told.includes(folded(name)))
  // "Tea" stands in "Buy tea" as well.
  const [only, ...others] = there.filter((name) => there.every((one) => one === name || !one.includes(name)))
  return only && others.length === 0 ? only : ''
}

/** As the thing is called that is kept here, where just one is meant. */
function nameThere({ names }: Wish, named: string): string {
  const there = (names?.() ?? []).map((title) => ({ id: title, title }))
  const [only, ...others] = findMeant(there, named)
  return only && others.length === 0 ? only.title : named
}
