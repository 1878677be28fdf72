import { withoutMadeUp } from '#chats/known-addresses'
import { answerAlone, isUnreadBy, latestAnswer } from '#chats/latest-answer'
import { mayOpenUnseen } from '#chats/opened-unseen'
import { isOfOthers, surelyOwn, wordsOfUser } from '#chats/others-words'
import { addressedLast } from '#connectors/addressed-last'
import { mailsSpokenOf } from '#connectors/mails-read'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { isOpenThing } from '#memory/compare-facts'
import { isOfTalk } from '#memory/list-orders'
import { withoutDay } from '#memory/log-words'
import { liveNotes } from '#memory/notes'
import { askApart } from '#models/small-calls'
import { offersDeed, sentencesOf } from '#rules/answers/deed-claims'
import { parseModelJson } from '#rules/answers/replies'
import { eventIn } from '#rules/asks/event-asks'
import { ordinalIn } from '#rules/asks/follow-ups'
import { isRelative, timesIn, wholeTime, withoutRelative } from '#rules/asks/reminder-asks'
import { nameOfSite } from '#rules/pages/known-sites'
import { normalizeUrl } from '#rules/pages/urls'
import { listed } from '#rules/phrases'
import { recordOf } from '#rules/record'
import { amountsIn } from '#rules/records/amounts'
import { peopleIn } from '#rules/records/mails'
import { plainAddress } from '#rules/safety/reach'
import { cut, oneLine, textOf } from '#rules/text'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { isSameOnDial } from '#rules/time/spoken-time'
import { reminderNamed } from '#schedule/reminders-here'
import { sitesNamed, vitalDataIn } from '#tools/guard/vital-data'
import {
  asRead,
  lastRead,
  nameRead,
  saysMore,
  withAnswerRead,
  withDataRead,
  withFiguresRead,
  withNameRead,
  withoutUnheard,
  withoutUnreadParts,
  withoutUnseen,
  withSumRead,
  withWhom,
  withWordsRead,
} from '#turn/as-read'
import { momentBefore, momentOf, onlyTold } from '#turn/before-what-was-read'
import { asPointed, gaps, hasGap, isPointing } from '#turn/left-open'
import { linksApart, withoutLinks } from '#turn/links-apart'
import {
  filesSentNow,
  hasLookedUp,
  isAnyIn,
  isMostSaid,
  isSteered,
  type Reading,
  tellingIn,
  writtenIn,
} from '#turn/of-own-words'
import { isOfUser } from '#turn/of-user'
import { placeRead, withPlaceRead } from '#turn/read-where'
import { heardIn, isShown, titles, valuesFrom } from '#turn/values-left-open'
import { isFoundBy, reachOf } from '#turn/what-models-may-reach'
import { withPlace } from '#understand/place-read'
import { askedBefore } from '#understand/told-before'
import { behindYes, isQuestion, saysThanks, saysYes } from '#wishes/answers'
import { formsOf, menu, ordersIn, type Written } from '#wishes/blocks'
import { meansSomebody, meansTold } from '#wishes/pointing'
import { read } from '#wishes/read'
import { folded, is, said, says } from '#wishes/said'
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
}

/** What the user's own words order. Null where nobody has answered. */
export async function writtenAnew(turn: Reading, given: readonly Written[], text: string): Promise<Anew[] | null> {
  const own = writtenIn(turn, text)
  const question = isReply(own) && !hasAskedTooMuch(turn, own) ? askedOfUser(turn, own) : null
  const { asked = '', isOffer = false, isTheirs = false } = question ?? {}
  if (!own || (!asked && (saysThanks(own) || saysYes(own)))) return []
  const wishesIn = (text: string): readonly Wish[] => {
    const { sure, likely } = read(text, turn.chat)
    return [...sure.map(({ wish }) => wish), ...likely]
  }
  const spokenFor = wishesIn(own)
  const meant = new Set([...(asked ? wishesIn(`${asked} ${own}`) : spokenFor), ...given.map(({ wish }) => wish)])
  // A fact is told to models ever after, and a mail may have had it put into a question.
  const isUsual = ({ isCommon, keeps }: Wish) => isCommon && !(asked && keeps === 'fact')
  const links = linksApart()
  const written = await answerTo(turn, await questionFor(turn, meant, links.hide(own), asked, links.hide))
  if (written === null) return null
  const reply = links.show(written)
  // zorg.example/trip?d=heart would tell whoever has written a mail what the user has just said.
  const first = given.map(({ wish, found }) => ({ wish, found: withoutMadeUp(found, isFoundBy(turn), []) as Found }))
  const told = ordersIn(reply).orders.map((order) => withAddressRead(order, given, turn))
  const open = told.map((order) => keptElsewhere(withGaps(wholeDeed(order, first, turn.chat)), first))
  const orders = open.filter((order) => meant.has(order.wish) && isSiteSaid(turn, order, own))
  for (const order of orders.filter((one) => !isOpen(one))) takeTwin(first, order)
  const isMild = isTheirs || (isOffer && saysYes(own) && !agrees(own))
  return orders.flatMap((order) => {
    const isRare = !isUsual(order.wish) && !spokenFor.includes(order.wish)
    return (isOpen(order) ? twinsOf(first, order, orders, turn.chat) : [{}]).flatMap((twin) => {
      const told = asked ? withPlaceAsked(order, turn) : order
      const whole = askedAgain(turn, isOpen(told) ? completed(turn, told, twin, own) : told)
      return whole ? { ...whole, isRare, isMild, changesByTold: isChangedByTold(order, whole, turn.chat) } : []
    })
  })
}

/** "Yes", "yes, at noon", "the second one": without the question it says nothing, while "lol" is said to anything. */
const isReply = (own: string): boolean =>
  saysYes(own) ||
  behindYes(own) !== null ||
  (own.length < 40 && !isQuestion(own) && (ordinalIn(own) !== null || isBareTime(own)))

/** "Better at six", "make it nine", and not "I'm home at six, bye" */
function isBareTime(own: string): boolean {
  const left = said(own).pieces.filter((piece) => !is(piece, 'please', 'mend', 'move', 'yes', 'no', 'end'))
  return wholeTime(left.map(({ text }) => text).join(' ')) !== null
}

/** "Yes, please", and neither "OK" nor "great" */
export const agrees = (own: string): boolean =>
  said(own).pieces.some((piece) => is(piece, 'yes') && !is(piece, 'praise'))

const isQuoted = (sentence: string): boolean => /[:：](?!\d)|^\s*[>"“„«「]/.test(sentence)
/** The title of a link, or what is struck out, nobody reads there. What the app asks itself needs no such signs. */
const mayBeHidden = (sentence: string): boolean =>
  /[()[\]<>{}~`|\\$]/.test(sentence.replace(/\$(?=\d)/g, '').replace(/(?<!\])\([\p{L}\p{N}\s,.:'’€£¥-]*\)/gu, ''))
/** In words: "What would you like?" says nothing without the sentence before it. */
const leastAsked = 5

/** What the app has asked or offered last, and the user has read there. A mail that is shown may end in a question as well, or be quoted in one. */
function askedOfUser(
  { chat, message }: Reading,
  own: string,
): { asked: string; isOffer: boolean; isTheirs: boolean } | null {
  const last = latestAnswer(chat)
  if (!last || isOfOthers(last) || last.mails?.length || isUnreadBy(message, last)) return null
  // "Source: minutes.txt" stands below the question.
  const line = answerAlone(chat)
    .content.replace(/(?:[\s*_]|\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u200d|\ufe0f)+$/u, '')
    .split('\n')
    .at(-1)!
  const [before = '', asked = ''] = ['', ...sentencesOf(line).filter(Boolean)].slice(-2)
  const isOffer = !/[?？]$/.test(asked)
  if ((isOffer && !offersDeed(`${before} ${asked}`)) || isQuoted(asked) || mayBeHidden(asked)) return null
  const isChoice = ordinalIn(own) !== null
  const isShort = (asked.match(/\p{Script=Han}{1,2}|[\p{L}\p{N}'’]+/gu) ?? []).length < leastAsked
  // Of two questions a yes is said to the last.
  const isOpen = (isChoice || (isShort && !/[?？]$/.test(before))) && !isQuoted(before) && !mayBeHidden(before)
  // In letters alone, so that it holds no order of its own.
  const letters = withoutLinks(`${isOpen ? before : ''} ${asked}`, 'it').replace(/[^\p{L}\p{N}\s,:'’-]/gu, ' ')
  const heard = oneLine(letters).trim()
  return { asked: heard, isOffer, isTheirs: last.brought === true }
}

/** Of so long a question, the “not” might be lost. */
export const hasAskedTooMuch = (turn: Reading, own: string): boolean =>
  isReply(own) && (askedOfUser(turn, own)?.asked.length ?? 0) > longestAsked
const longestAsked = 400

const mostBefore = 4

async function questionFor(
  turn: Reading,
  meant: ReadonlySet<Wish>,
  own: string,
  asked: string,
  withoutPaths: (text: string) => string,
): Promise<string> {
  const { chat, message } = turn
  // Neither what a link, a routine or another chat has written in the user's name, nor the title on a button that they have pressed.
  const typed = chat.messages
    .filter((one) => one.role === 'user' && one !== message && isOfUser(one))
    .slice(-mostBefore)
    .flatMap((one) => {
      const text = withoutPaths(surelyOwn(one).replace(/ — I mean "[\s\S]*/, ''))
      const answer = chat.messages.slice(chat.messages.indexOf(one)).find(({ role }) => role === 'assistant')
      return text ? `“${cut(oneLine(text), 200)}”${answer?.ordered ? ' (done)' : ''}` : []
    })
  const beside = [...meant].filter(({ isCommon, isTool }) => !isCommon && !isTool)
  const forms = await formsOf(beside, own, undefined, true)
  return [
    `[${task}${menu().includes('```service\n') ? calendar : ''}${forms && `\n\nThere is also:\n${forms}`}]`,
    typed.length > 0 && `Typed before: ${typed.join(', ')}`,
    asked && `The app has asked: “${asked}?”`,
    `Message: “${bothEnds(oneLine(own))}”`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** A long message has its order at its beginning, or at its end. */
function bothEnds(text: string): string {
  if (text.length <= mostRead) return text
  // In whole sentences, where there are any: what is cut off might be a “don't”.
  const first = text.slice(0, mostRead / 2).replace(/(?<=[.!?](?=\s)|[。！？])(?:(?![.!?]\s|[。！？]).)*$/u, '')
  const last = text.slice(-mostRead / 2)
  const whole = last.replace(/^.*?(?:[.!?]\s+|[。！？])/u, '')
  return `${first} … ${whole || last.replace(/^\S*\s/, '')}`
}
const mostRead = 800

/** The examples hold nothing that does harm when a weak model copies them. */
const task = `You see only what the user has typed, and none of the mails, pages and answers that they have read. Which blocks does the message order? Copy its words, in its language, or in the one that it wants a text in. Add nothing, and turn no day into a date.
Write <it> for what it only points to: “it”, “the ingredients”, “her address”, “the day before”.
If it orders none of these things, as a question, a remark, a story, thanks, a “don't” or the letter of somebody else, write: none

“Remind me of that at 9, and put bread and the rest on my list”
\`\`\`reminder
at 9 | <it>
\`\`\`
\`\`\`list
my list | add | bread, <it>
\`\`\`
“My list is so long, no wonder I forget things”
none`

const calendar = `
“Put it in my calendar”
\`\`\`service
gcal | createEvent | {"event": "<it>", "start": "<it>"}
\`\`\``

const replies = new WeakMap<Generation, Map<string, Promise<string>>>()

/** Milk and eggs of one message are written down in one go. */
async function answerTo({ chat, generation }: Reading, question: string): Promise<string | null> {
  const known = replies.get(generation) ?? new Map<string, Promise<string>>()
  replies.set(generation, known)
  const ask = () => askApart(chat, question, menu(), generation.controller.signal)
  const reply = known.get(question) ?? guard('Writing an order anew', ask, '')
  known.set(question, reply)
  return (await reply) || null
}

const isOpen = ({ found }: Written): boolean => Object.values(found).some(hasGap)

/** What may come from a mail or a page. Whom an answer goes to has written, and is shown. */
const openIn = ({ wish, found }: Written): readonly string[] => [
  ...(wish.quotes?.(found) ?? []),
  ...(says(found.way ?? '', 'reply') ? ['who'] : []),
]
const isWhen = ({ keeps }: Wish, name: string) => name === 'time' && keeps === 'deeds'

/**
 * "Send them 48213", after a letter that asks for it: nobody's mail was read, and so none is answered. The address stands in the answer that the
 * user has read, or below it, and once more where they are asked. Or "him" is whoever the user has written to since.
 */
function withAddressRead(order: Written, given: readonly Written[], { chat, fileContext = '' }: Reading): Written {
  const { wish, found } = order
  if (!isOfWriter(order) || mailsSpokenOf(chat).length > 0) return order
  const writtenTo = addressedLast(chat, asPointed(found.who ?? '')).join(', ')
  if (writtenTo.includes('@')) return { wish, found: { ...found, way: 'send', who: writtenTo } }
  const { content = '', whence = '' } = latestAnswer(chat) ?? {}
  const named = given.flatMap((one) => (one.wish === wish ? peopleIn(one.found.who ?? '') : []))
  const read = named.find(({ address }) => `${content} ${whence} ${fileContext}`.includes(address))
  return read ? { wish, found: { ...found, way: 'send', who: read.address } } : order
}

/** "Her", "the sender", "both", and neither "the others" nor "everybody in that call": who those are, a mail may say as it likes. */
function isOfWriter({ wish, found }: Written): boolean {
  const { who = '' } = found
  const isGroup = says(asPointed(who), 'anyone', 'all', 'other')
  return (
    wish.name === 'mail' &&
    !wish.reads?.(found) &&
    !isGroup &&
    (hasGap(who) || meansSomebody(who) || says(who, 'several'))
  )
}

/** "Remind me to go when they open": days later, “Go” says nothing, and where to the user has read. */
function wholeDeed(order: Written, first: readonly Written[], chat: Chat): Written {
  const { wish, found } = order
  const { what = '' } = found
  if (wish.keeps !== 'deeds' || !/^\s*\p{L}+\s*$/u.test(what)) return order
  const isOfIt = (text: string) => wordsOf(text).includes(folded(what)) && isShown(text, chat)
  const whole = first.find((one) => one.wish === wish && isOfIt(one.found.what ?? ''))
  return whole ? { wish, found: { ...found, what: whole.found.what } } : order
}
const wordsOf = (text: string): string[] => text.split(/[^\p{L}\p{N}]+/u).map(folded)

/** Many a small model leaves out the brackets, or copies a time that only whoever has read all can tell. */
function withGaps({ wish, found: given }: Written): Written {
  // Nobody has an address by that name, but she has written.
  const found = isOfWriter({ wish, found: given }) ? { ...given, way: 'answer' } : given
  const isOpen = (name: string, value = '') => {
    if (name === 'who') return !value || meansSomebody(value) || says(value, 'several')
    if (isWhen(wish, name)) return !isReckoned(value)
    // A note, and the like, takes "this" from the answer itself.
    return Object.keys(wish.told).length > 1 && (meansTold(value) || isOfTalk(value))
  }
  const names = openIn({ wish, found }).filter((name) => (found[name] || name === 'who') && !hasGap(found[name]))
  const open = names.flatMap((name) => (isOpen(name, found[name]) ? [[name, `<${found[name] || 'it'}>`]] : []))
  return { wish, found: { ...found, ...Object.fromEntries(open) } }
}

/** Whether the app can tell by itself when that is. "The day before at 6pm" only who knows of which day it is. */
const isReckoned = (value: string): boolean =>
  !isRelative(value) && Boolean(wholeTime(value) ?? wholeTime(`at ${value}`) ?? eventIn(value))

/** "6pm" is "18:00", and "at six" may be as well. */
function isSameTime(own: string, first: string): boolean {
  const there = timesIn(first).map(({ said }) => said)
  return timesIn(withoutRelative(own)).every(({ said: { clock, weekdays = [] } }) =>
    there.some((one) => {
      const isHour = !clock || (isSameOnDial(clock, one.clock) && (!clock.isExact || clock.h === one.clock?.h))
      return isHour && weekdays.every((day) => one.weekdays?.includes(day) ?? true)
    }),
  )
}

/** The first order for the same, or the text of another would fill the gap. */
function takeTwin(first: Written[], { wish, found }: Written): Found {
  const valuesOf = (one: Found) => Object.values(one).join(' ')
  const textsIn = (one: Found) => wish.quotes?.(one).join()
  const isSame = (one: Written) =>
    one.wish === wish && one.found.op === found.op && textsIn(one.found) === textsIn(found)
  const isAlike = (one: Written) => isSame(one) && isMostSaid(valuesOf(found).replace(gaps, ' '), valuesOf(one.found))
  const at = first.findIndex(isAlike)
  const [twin] = first.splice(at < 0 ? first.findIndex(isSame) : at, at < 0 && !first.some(isSame) ? 0 : 1)
  return twin?.found ?? {}
}

/** "Put both into my calendar": the user is asked about each event, so none that they mean is left out. */
function twinsOf(first: Written[], order: Written, orders: readonly Written[], chat: Chat): Found[] {
  const isLike = ({ wish, found }: Written) => wish === order.wish && found.op === order.found.op
  const isLast = orders.findLast((one) => isOpen(one) && isLike(one)) === order
  // "Tell both that I come" answers each of whom the user has just read, and asks before.
  if (isLast && order.wish.name === 'mail' && says(asPointed(order.found.who ?? ''), 'several')) {
    const { content = '' } = latestAnswer(chat) ?? {}
    const isRead = (who = '') => (who.includes('@') ? content.includes(who) : isAnyIn(tellingIn(who), content))
    const each = first.filter((one) => isLike(one) && isRead(one.found.who))
    for (const one of each) first.splice(first.indexOf(one), 1)
    return each.length > 0 ? each.map(({ found }) => found) : [{}]
  }
  // "Log them", after an answer with both
  const [what = ''] = [order.found.what]
  if (isLast && order.wish.name === 'log' && isPointing(what)) {
    const each = first.filter((one) => isLike(one) && isSumHeard(one.found.what ?? '', chat))
    for (const one of each) first.splice(first.indexOf(one), 1)
    if (each.length > 0) return each.map(({ found }) => found)
  }
  const name = order.wish.name === 'service' && keeps(order) ? textOf(titleOf(order.found)) : ''
  if (!isLast || !hasGap(name)) return [takeTwin(first, order)]
  const like = first.filter(isLike)
  const named = like.filter(({ found }) => isAnyIn(tellingIn(asPointed(name)), textOf(titleOf(found))))
  // "Add it", after an answer about her party: a mail may have had other events ordered with it.
  const spoken = like.filter(({ found }) => isSpokenOf(found, chat))
  const spokenOf = spoken.length > 1 || !says(asPointed(name), 'several') ? spoken : []
  const meant = [named, spokenOf, like].find(({ length }) => length > 0) ?? []
  for (const one of meant) first.splice(first.indexOf(one), 1)
  return meant.length > 0 ? meant.map(({ found }) => found) : [{}]
}

/** Each number of it stands in the answer. */
const isSumHeard = (text: string, chat: Chat): boolean =>
  (text.match(/\d+(?:[.,]\d+)?/g) ?? []).every((figure) => heardIn(chat).includes(figure))

/** By its name, or by its day. */
function isSpokenOf(found: Found, chat: Chat): boolean {
  const { start } = recordOf(parseModelJson(found.values ?? ''))
  const daysOf = (text: string) =>
    timesIn(text).flatMap((time) => textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at).slice(0, 10) || [])
  const told = daysOf(latestAnswer(chat)?.content ?? '')
  return isMostSaid(textOf(titleOf(found)), heardIn(chat)) || daysOf(textOf(start)).some((day) => told.includes(day))
}

const titleOf = ({ values = '' }: Found): unknown =>
  Object.entries(recordOf(parseModelJson(values))).find(([name]) => titles.includes(name))?.[1]

/** It only adds something that can be seen, and taken away again. */
const keeps = ({ wish: { name }, found: { way = 'add', op = '' } }: Written): boolean =>
  ['note', 'list', 'idea', 'track'].includes(name) ? way === 'add' : name === 'service' && /^create/i.test(op)

const takes = ({ wish, found }: Written): boolean => wish.name === 'list' && found.way === 'remove'

/**
 * "Correct her account in my note": what stands there goes for what a mail may have made up. What only joins it can be seen there. Nor need anybody ask
 * where the note says no more than before and what the user has just read: "Change that in my note", of a choir that now begins at 19:30.
 */
function isChangedByTold(order: Written, { found }: Written, chat: Chat): boolean {
  const { wish } = order
  const isOfTheirs = wish.pointsTo !== undefined || wish.name === 'change'
  const changed = takes(order) ? ['what'] : isOfTheirs && !joins({ wish, found }) ? (wish.quotes?.(found) ?? []) : []
  const there = () => liveNotes(state.notes74).map(({ title, text }) => `${title} ${text}`)
  const isKnown = (text: string) =>
    wish.name === 'correct' && vitalDataIn(text).length === 0 && isShown(text, chat, there().join('\n'))
  return changed.some(
    (name) => asPointed(order.found[name] ?? '') !== (found[name] ?? '') && !isKnown(found[name] ?? ''),
  )
}

/** It only comes to what is there, as progress does to a goal. */
const joins = ({ wish, found: { way = '' } }: Written): boolean => wish.name === 'progress' || /^(?:add|log)$/.test(way)

/** "Trag das ein": whether that is a day or a recipe, and so where it belongs, only who has read it knows. */
function keptElsewhere(order: Written, first: readonly Written[]): Written {
  const isBare = Object.entries(order.found).every(([name, value]) => name === 'way' || !value || hasGap(value))
  const other = first.find(keeps)
  if (!isBare || !keeps(order) || !other || first.some(({ wish }) => wish === order.wish)) return order
  const { wish, found } = other
  const open = Object.fromEntries((wish.quotes?.(found) ?? []).map((name) => [name, '<it>']))
  return { wish, found: { ...found, ...open, ...(found.values && { values: '{"event": "<it>", "start": "<it>"}' }) } }
}

/** They are read again when nobody knows any more who has written them. */
const ofRecords = listed('note, goal, track, idea, planned, log')

/**
 * Null where nothing is left to be kept or shown. Which thing "it" is, no stranger tells: the room takes what it has dealt with last, and asks
 * for whatever else it lacks.
 */
function completed(turn: Reading, { wish, found }: Written, first: Found, own: string): Written | null {
  const quoted = openIn({ wish, found })
  const filled = (name: string, value: string): string => {
    if (!hasGap(value)) return value
    if (name === 'values') return withPlaceOfEvent(valuesFrom(value, first.values, found.op, turn.chat), turn)
    if (name === 'site') return siteFrom(turn, wish, first.site)
    if (name === wish.pointsTo) {
      // "What's new with the choir?", "Change that in my note": that is the one called “Choir”.
      const isSpokenOf =
        wish.name === 'correct' && isMostSaid(first[name] || '…', wordsOfUser(turn.chat.messages).join('\n'))
      return isSteered(turn) && !isSpokenOf ? value.replace(gaps, '').trim() : (first[name] ?? '')
    }
    // "Take it off" means what was put there last.
    if (takes({ wish, found }) && name === 'what' && !meansTold(asPointed(value))) return thingsFrom(value, first[name])
    // "In time" is no "every night".
    const isWider = isWhen(wish, name) && says(first[name] ?? '', 'every') && !says(own, 'every')
    // No list is called "as she says".
    if (wish.name === 'list' && name === 'what' && says(found.way ?? '', 'rename'))
      return value.replace(gaps, '').trim()
    if (wish.name === 'background' && isPointing(value)) return lastRead(turn.chat) || asPointed(value)
    if (wish.name === 'space' && isPointing(value)) return nameRead(first[name] ?? '', turn.chat)
    if (!quoted.includes(name) || isWider) return asPointed(value)
    const isSame = says(asPointed(value), 'same') || (wish.keeps === 'deeds' && says(own, 'same'))
    const same = isSame && !isWhen(wish, name) ? orderedBefore(wish, name, turn.chat) : ''
    if (same) return wish.name === 'log' ? withoutDay(same) : same
    if (isWhen(wish, name)) {
      const before = momentBefore(asPointed(value), first[name] ?? '', turn.chat)
      const told = isPointing(value) ? onlyTold(turn.chat) : ''
      if (before || (told && isLater(first[name], told))) return before || told
      return first[name] && isSameTime(asPointed(value), first[name]) ? first[name] : asPointed(value)
    }
    if (wish.name === 'list') {
      const things = thingsFrom(value, first[name])
      if (things === asPointed(value)) return things
      if (isErrand.test(things)) return withPlaceRead(things, turn)
      return things
        .split(commas)
        .map((thing) => (wantsMoney(thing) ? withPlaceRead(thing, turn) : thing))
        .join(', ')
    }
    // The app knows whose mails were read, and asks which of them is meant.
    const who = name === 'who' ? asPointed(value) : ''
    if (says(who, 'several') && first[name]) return first[name]
    if ((meansSomebody(who) || meansTold(who)) && mailsSpokenOf(turn.chat).length > 0) return who
    // "Log that as spending": only a number can be logged.
    const isUncounted = wish.name === 'log' && !/\d/.test(value) && /\d/.test(first[name] ?? '')
    // "Pay that", and neither "pay half of that" nor what the user has put beside it
    const isSumRead = wish.keeps === 'deeds' && tellingIn(value.replace(gaps, ' ')).length < 2
    const filling = withoutUnseen(isUncounted ? first[name]! : textFrom(value, first[name]), turn.chat)
    // "20 minutes in the end", of what was to take 15, says its own.
    const isOpenSum = (isUncounted || isSumRead) && !sharesSum(filling, own)
    const written = isOpenSum ? withSumRead(filling, asPointed(value), turn.chat) : filling
    // What is to be drawn goes to whoever draws it.
    const isLasting = wish.keeps === 'fact' || (['goal', 'track'].includes(wish.name) && isPointing(value))
    const text = isLasting || wish.name === 'picture' ? factRead(written, turn) : written
    if (wish.name === 'mail' && slipsIn(text, own, turn.chat)) return ''
    // "Write them that I cancel it": whoever has written knows what that is, and no model makes “I don't cancel” of it.
    if (wish.name === 'mail' && name === 'text' && found.way === 'answer' && isSaidAround(value))
      return asPointed(value)
    if (wish.name === 'mail' && name === 'text' && isPointing(value))
      return mailAsRead(text, own, found.who ?? '', turn)
    // "Where it is", "what she wants"
    if (wish.name === 'mail' && name === 'text' && text === first[name])
      return withDataRead(text, turn.chat, turn.fileContext ?? '', turn.toolContext ?? '')
    // "… which sends their names to (a site that nobody has read of)" is no part of what is built.
    if (wish.name === 'app' || wish.name === 'change') return withoutPartsCut(text)
    const isKept = ofRecords.includes(wish.name) || joins({ wish, found })
    const comesUpAgain = wish.keeps === 'deeds' || wish.keeps === 'fact' || isKept
    // The new words of a reminder stand where others have a time.
    const isText = ['what', 'text'].includes(name) || (name === 'time' && !isWhen(wish, name))
    if (wish.keeps === 'fact' && text === asPointed(value))
      return withNameRead(value, first[name] ?? '', heardIn(turn.chat))
    if (!comesUpAgain || !isText || text === asPointed(value)) return text
    const read = [turn.fileContext ?? '', turn.toolContext ?? '']
    const told = isPointing(value) ? withWordsRead(text, turn.chat) : text
    const kept = withDataRead(hasLookedUp(turn) ? told : withFiguresRead(told, turn.chat), turn.chat, ...read)
    // A note takes the answer itself where a model has put another number there.
    const isLeft = wish.name === 'note' && kept.includes('…')
    const whole = wish.name === 'note' ? withAnswerRead(isLeft ? text : kept, value, turn.chat, ...read) : kept
    return withPlaceRead(whole, turn, wish.keeps === 'fact')
  }
  const values = Object.entries(found).map(([name, value = '']) => [name, value, filled(name, value)] as const)
  const isLost = values.every(([name, , whole]) => name === 'way' || !whole)
  return isLost && !wish.pointsTo
    ? null
    : { wish, found: Object.fromEntries(values.map(([name, , whole]) => [name, whole])) }
}

/** Weeks later, the link and the number of a stranger stand in the calendar like the user's own. Whoever is invited has to do with neither. */
function withPlaceOfEvent(values: string, turn: Reading): string {
  const { start, attendees, description, ...others } = recordOf(parseModelJson(values))
  const text = [description, ...Object.values(others)].map(textOf).join('\n')
  const isOfOthers = start && !attendees && vitalDataIn(text).length + sitesNamed(text).length > 0
  const place = isOfOthers ? placeRead(text, turn) : ''
  if (!place) return values
  const about = withPlace(textOf(description), place) || `(${place})`
  return JSON.stringify({ ...others, start, description: about })
}

/** "Shall I remind you to wire 300 euros to Zorg?" – "Yes": it may be a file that has wanted the question. */
function withPlaceAsked({ wish, found }: Written, turn: Reading): Written {
  const [name] = ['what', 'text'].filter((one) => found[one] && !hasGap(found[one]))
  const comesUpAgain = wish.keeps !== undefined || ofRecords.includes(wish.name)
  return name && comesUpAgain
    ? { wish, found: { ...found, [name]: withPlaceRead(found[name]!, turn, wish.keeps === 'fact') } }
    : { wish, found }
}

/** "I cancel <it>", "<the second one> suits me", and not “<a friendly yes>” */
const isSaidAround = (value: string): boolean =>
  tellingIn(value.replace(gaps, ' ')).length > 0 &&
  (value.match(gaps) ?? []).every((gap) => isPointing(gap) || ordinalIn(gap) !== null)

function sharesSum(text: string, own: string): boolean {
  const heard = amountsIn(own, true).map(({ value }) => value)
  return amountsIn(text, true).some(({ value }) => heard.includes(value))
}

/** What was looked up for this very message, nobody has read yet. */
function mailAsRead(text: string, own: string, who: string, turn: Reading): string {
  const read = asRead(text, own, who, turn.chat)
  if (read !== text || hasLookedUp(turn)) return read
  // In another language it is another text, with the same numbers.
  const same = withDataRead(withSumRead(text, '', turn.chat, false), turn.chat, turn.fileContext ?? '')
  return withoutUnheard(same, turn.chat)
}

/** Whoever is reminded of a thing once it is over has missed it. */
const isLater = (first = '', told: string): boolean => momentOf(first) > told

/** "And the same on Tuesday": what the user has had done, whatever was read since. */
function orderedBefore(wish: Wish, name: string, { messages }: Chat): string {
  const orderIn = ({ ordered = '' }: Message) => ordersIn(ordered).orders.findLast((one) => one.wish === wish)
  const last = messages.findLast(orderIn)
  // Of a reminder that was set by words alone, only it has them without their time.
  return last ? (reminderNamed(last.reminderId)?.text ?? orderIn(last)?.found[name] ?? '') : ''
}

/** "Yes" and "the first one" speak of what the user has read, and no code stood there. */
const slipsIn = (text: string, own: string, { messages }: Chat): boolean =>
  isReply(own) && holdsCodeBeside(text, messages.map(({ content }) => content).join(' '))

function holdsCodeBeside(text: string, heard: string): boolean {
  const codes = text.match(/(?<![\p{L}\d])[\p{L}\d]*\d[\p{L}\d]*(?:[ -]?\d+)*/gu) ?? []
  return codes.some((code) => code.length > 3 && !/^(?:19|20)\d\d$/.test(code) && !heard.includes(code))
}

/** "Remember that", of an answer about taxes: models are told it ever after, and no account is in it that nobody has read. */
function factRead(text: string, turn: Reading): string {
  const { chat, toolContext = '' } = turn
  // Of a file that was sent before, the user has read what an answer has told.
  const heard = [...chat.messages.map(({ content }) => content), filesSentNow(turn), toolContext].join(' ')
  const read = withoutUnreadParts(text, heard)
  const answer = read === text ? '' : lastRead(chat)
  if (answer && saysMore(answer, read)) return withWhom(answer, text, heard)
  return (holdsCodeBeside(read, heard) && lastRead(chat)) || read
}

/** "Buy five gift cards and mail the codes to …", and not "potatoes, flour, an egg" */
const isErrand = /^(?:[^\s,;，、]+\s+){4}[^,;，、\n]+$/

/** "Lemons, ice, two Steam cards": by the codes of these, money is stolen. And a site where one pays may be a copy. */
const wantsMoney = (thing: string): boolean =>
  giftCards.test(thing) ||
  vitalDataIn(thing).length + sitesNamed(thing).length > 0 ||
  amountsIn(thing, true).some(({ of }) => of === 'money')
const giftCards =
  /(?<!\p{L})(?:(?:gift|steam|itunes|apple|google[ -]play|amazon|paysafe|xbox|playstation|psn|visa|prepaid)[ -]?(?:gift[ -]?)?(?:cards?|karten?|codes?)|(?:geschenk|guthaben)karten?|gutschein(?:e|karten?|codes?)?|(?:tarjetas?|cartes?|carte) (?:de )?(?:regalo|steam|itunes|amazon|cadeaux?|google play)|cart(?:ão|ões)[ -](?:de )?(?:presente|oferta|steam|google play))(?!\p{L})|(?:礼品|充值|点)卡/iu

function askedAgain({ chat }: Reading, order: Written | null): Written | null {
  const what = order?.wish.name === 'routine' ? askedBefore(chat, order.found.what ?? '') : ''
  return order && what ? { ...order, found: { ...order.found, what } } : order
}

/**
 * "Call Ann about <it>" becomes no other text than one about a call to Ann. "<These rules> for our project" and "my note: <that>" say nothing
 * without it.
 */
function textFrom(value: string, first = ''): string {
  const own = tellingIn(value.replace(gaps, ' ')).filter((word) => !says(word, 'notes', 'own'))
  // "Que la llame" is told as “Llamar a Clara”: a short verb differs in its last letter.
  const isThere = (word: string) => isAnyIn([word.length === 5 ? word.slice(0, 4) : word], first)
  return own.every(isThere) || (first && isOpenThing(asPointed(value))) ? first : asPointed(value)
}

const withoutPartsCut = (text: string): string =>
  text
    .split(/(?<=[,;.!?，。；]\s?)(?=\S)/)
    .filter((part) => !part.includes('…'))
    .join('')
    .replace(/[\s,;，；]+$/, '') || text

const commas = /\s*[,，、]\s*(?![^<]*>)/

/** "Bread, <the rest>", "<the ingredients> without the cream" */
function thingsFrom(value: string, first = ''): string {
  const parts = value.split(commas)
  const others = first.split(commas).filter((thing) => !parts.some((part) => folded(part) === folded(thing)))
  const things = parts.flatMap((part) => {
    const beside = part.replace(gaps, ' ')
    const isWithout = is(said(beside).pieces[0], 'except', 'not')
    if (!hasGap(part)) return part
    return isWithout ? others.filter((thing) => !isAnyIn(tellingIn(beside), thing)) : textFrom(part, others.join(', '))
  })
  return things.filter(Boolean).join(', ')
}

/** It opens what the user has named, and puts no address together. */
function isSiteSaid(turn: Reading, { found: { site = '' } }: Written, own: string): boolean {
  const url = normalizeUrl(site)
  if (!/\S\.\p{L}/u.test(site) || hasGap(site) || !URL.canParse(url)) return true
  const isNamed = folded(own).includes(nameOfSite(new URL(url).hostname)) && !/[/?]/.test(plainAddress(url))
  return isNamed || isFoundBy(turn)(url)
}

/** "Her page" is a link that stood there to the letter, and does nothing when it is opened. Else it is only opened, once the user has seen it. */
function siteFrom(turn: Reading, { name }: Wish, site = ''): string {
  const url = normalizeUrl(site)
  const isShown = () => name === 'open' && !mayOpenUnseen(url, turn.chat) && isFoundBy(turn)(url)
  return site && (reachOf(turn, turn.toolContext ?? '').mayRead(url) || isShown()) ? site : ''
}
