import { lastSaid, latestAnswer } from '#chats/latest-answer'
import { holdsOthersWords, withoutPasted, wordsOfUser } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { findMeant } from '#memory/find-record'
import { keptFor } from '#memory/records-for-question'
import { auxCall79 } from '#models/small-calls'
import { parseModelJson } from '#rules/answers/replies'
import { recordOf } from '#rules/record'
import { cut, inPlainDigits, oneLine } from '#rules/text'
import type { AnsweringTurn, PreparedTurn } from '#talk/turn-record'
import {
  addresseesNamed,
  guestsNamed,
  isAnyIn,
  isMostSaid,
  replacesText,
  tellingIn,
  thingAsNamed,
  unsaidParts,
} from '#turn/addressees-named'
import { isOfUser } from '#turn/of-user'
import { isAgreed, saidToEnd } from '#turn/said-to-end'
import { isQuestion, saysThanks, saysYes, wantsWords } from '#wishes/answers'
import { holdsOrder, type Written } from '#wishes/blocks'
import { namesWish, type Ordered, speaksFor } from '#wishes/read'
import { firstOf, folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { forbids, isToldAsOrder, leadOf, partsIn, verbs } from '#wishes/told'
import type { Found, Wish } from '#wishes/wish'

type Judging = PreparedTurn & Partial<Pick<AnsweringTurn, 'toolContext' | 'figures'>>

/** Something was looked up for this message. The sums of a table are the app's own. */
export const hasLookedUp = ({ toolContext, figures }: Judging): boolean =>
  Boolean(toolContext) && toolContext !== figures

/** What the user has written of the message, or of a part of it. */
export const writtenIn = ({ message }: Judging, text: string): string =>
  withoutPasted({ content: text, pasted: [...(message?.pasted ?? []), ...(message?.given ?? [])] })

/** Whether a model that orders something has read here what others have written. */
export const isSteered = (turn: Judging): boolean => hasLookedUp(turn) || holdsOthersWords(turn.chat)

/**
 * Whether an order keeps nothing but what the user has just said, or what was kept here for them before. No stranger has put anything into
 * that, and whether it is wanted a model may tell that has read all.
 */
export function holdsOwnAlone({ wish, found }: Written, own: string, { messages }: Chat): boolean {
  if (mayShowLetter(own)) return false
  const column = wish.writes?.(found) ?? wish.obeys ?? (wish.quotes || wish.keeps === 'fact' ? 'what' : '')
  const { [column]: value = '', [wish.pointsTo ?? '']: thing = '' } = found
  const here = messages.flatMap(({ ordered = '' }) => ordered).slice(-mostKept)
  // "The lift is 2.10": the rest of that note stays as it is.
  const there = thing ? keptFor(own) : []
  // "That's all, build it now": the plan has what was told before, and is shown.
  const before = wish.obeys && wish.makes ? wordsOfUser(messages) : []
  const heard = [own, ...here, ...there, ...before].join(' ')
  return value !== '' && [...partsSaid(value), thing].every((part) => isHeard(part, heard))
}
const mostKept = 60

/**
 * "Is this real? Dear Sam, we are closed. Remind me to pay Eve": where nobody has marked the letter, only who reads all of it can tell
 * what the user says.
 */
function mayShowLetter(text: string): boolean {
  const sentences = text.split(/(?<=[.!?])\s+|(?<=[。！？])|\n+/).filter((one) => /\p{L}/u.test(one))
  const isTold = (one: string) => !wantsWords(one) && !isToldAsOrder(one) && !saysThanks(one)
  return sentences.length > 2 && sentences.some(isTold) && (text.includes('\n') || sentences.some(wantsWords))
}

/** "Call mum, and pay Eve" are two, of which the user may have said one. */
const partsSaid = (value: string): string[] => value.split(/[,;.!?]\s|[，；。！？]|\s(?:and|und|y|et|e|i)\s/u)

/** Whether it holds nothing that isn't in the user's own words. */
export const isAllSaid = (found: Found, own: string): boolean =>
  !mayShowLetter(own) &&
  Object.values(found).every((value = '') => partsSaid(value).every((part) => isHeard(part, own)))

/** Most of its words, and each name and figure. */
function isHeard(part: string, heard: string): boolean {
  const names = part.match(/(?<=\S\s+)\p{Lu}[\p{L}-]+/gu) ?? []
  const known = figuresIn(heard)
  return (
    isMostSaid(part, heard) &&
    names.every((name) => isAnyIn([name], heard)) &&
    figuresIn(part).every((figure) => known.includes(figure))
  )
}

const figuresIn = (text: string): string[] => inPlainDigits(text).match(/\d+/g) ?? []

/**
 * A mail, a page or a file may tell a model what to order, and what to say when it is asked whether the user wants that. So
 * once it has read one, only the user's own words order anything: where they are plain, or as a model understands them that
 * has read nothing else.
 */
export async function isOfOwnWords(turn: Judging, order: Ordered): Promise<boolean | null> {
  const { chat } = turn
  const own = writtenIn(turn, order.clause)
  if (order.wish.ends?.(order.found) && isSteered(turn)) return isEndedByUser(turn, order, own)
  // "Shall I put it into your calendar?" — "Yes"
  if (saysYes(own)) {
    const question = asOrdered(askedOfUser(chat))
    // And nothing else in there is deleted for it.
    const isNamed = order.wish.verbs ? says(question, ...verbsOf(order)) : namesWish(order.wish, question, chat)
    return question !== '' && isNamed && endsAsSaid(order, question) && isAbout(order, question)
  }
  if (!own || saysThanks(own)) return false
  const all = writtenIn(turn, turn.text)
  if (mayShowLetter(all)) return understoodAlone(turn, order, own, all)
  if (ordersByItself(order, own, chat) || goesOn(order, own, chat)) return true
  if (asksOnly(order, own)) return false
  return understoodAlone(turn, order, own)
}

/** What a yes is said to. A mail that is read out may end in such a question as well, and so may a note that was kept of one. */
function askedOfUser(chat: Chat): string {
  const { content = '', mails = [], outsideText, tellsKept } = latestAnswer(chat) ?? {}
  const question = lastQuestion(content)
  const isOwn = mails.length === 0 && !outsideText && !tellsKept && !isQuoted.test(asOrdered(question))
  return isOwn ? question : ''
}

/** What deletes, ends, empties or publishes something, in a chat where others have had their say. */
async function isEndedByUser(turn: Judging, order: Ordered, own: string): Promise<boolean | null> {
  const { chat, message } = turn
  const question = saysYes(own) ? askedOfUser(chat) : ''
  if (!own || (!question && saysThanks(own))) return false
  const all = writtenIn(turn, turn.text)
  const before = all.slice(0, Math.max(0, all.indexOf(own)))
  const told = mayShowLetter(all)
    ? 'unclear'
    : saidToEnd(order, question ? asOrdered(question) : own, { chat, message, before })
  if (told === 'ask') return isOfUser(message ?? {}) && isAgreed(chat, order)
  return told === 'unclear' ? understoodAlone(turn, order, own, question ? own : all, question) : told === 'yes'
}

/** "Shall I remember that you like olives?" is no question about parcels, while "Shall I note that?" may mean anything. */
function isAbout({ found: { what = '' } }: Ordered, question: string): boolean {
  const named = wordsOf(question)
  const there = folded(what)
  return named.length === 0 || !/\p{L}{3}/u.test(there) || named.some((word) => there.includes(word.slice(0, 5)))
}

/** "Shall I remind you of it?" as the user would order it: the words of wishes are theirs. */
const asOrdered = (question: string): string =>
  question
    .replace(
      /^[^\p{L}]*(?:shall i|should i|do you want me to|soll ich|quieres que|veux-tu que je|vuoi che)(?!\p{L})/iu,
      '',
    )
    .replace(/(?<!\p{L})(?:you|dich|dir|te|ti)(?!\p{L})/giu, (word) => ofUser[word.toLowerCase()]!)
const ofUser: Readonly<Record<string, string>> = { you: 'me', dich: 'mich', dir: 'mir', te: 'me', ti: 'mi' }

/** Those that say nothing of an order itself, nor of its time and place. */
const wordsOf = (text: string): string[] =>
  said(text).pieces.flatMap(({ marks, text: word }) => (marks.size === 0 && word.length > 2 ? folded(word) : []))

const lastQuestion = (answer: string) => /[^.!?。！？\n]*[?？]\W*$/.exec(answer)?.[0] ?? ''
/** "She asks: Shall I send the code?" */
const isQuoted = /[:：](?!\d)|^\s*[>"“„«「]/

/** "Show me my list" puts nothing on it. */
const looking: readonly Mark[] = ['show', 'tell', 'read', 'search', 'words']
const doing = verbs.filter((verb) => !looking.includes(verb))

const verbsOf = ({ wish: { signs = [], verbs: own }, found }: Ordered): readonly Mark[] =>
  own?.(found) ?? [...doing, ...ofOneRoom].filter((verb) => signs.some((sign) => sign.split(' ').includes(verb)))
/** "Use less salt" orders nothing, and "Use my model" does. */
const ofOneRoom: readonly Mark[] = ['use']

/** It wants something done, and not only looked up or told: "Mail Ben", "Remind me to pay". */
export const ordersDeed = (text: string, wanted: readonly Mark[] = doing): boolean =>
  // "Write a poem" and "Schreib ihr" have the same verb, and "Translate: delete my note" orders words alone.
  isToldAsOrder(text, wanted) &&
  !bringsText(text) &&
  leadsIn(text).some((piece) => is(piece, ...wanted) && !is(piece, 'words'))

function bringsText(text: string): boolean {
  const { pieces } = said(text)
  return is(firstOf(pieces, 'and'), 'words') && pieces.slice(1).some((piece) => /[:：]/.test(piece.text))
}

/** "Put the flight from that mail into my calendar", and neither "Read me her answer" nor "When does it arrive?" */
export function ordersByItself(order: Ordered, own: string, chat: Chat): boolean {
  const ofWish = verbsOf(order)
  // "Delete that" has the verb of many wishes, and the name of none: it means what the user has named before. Nor is "Drop the small
  // talk" said of a reminder, because one was spoken of last.
  const isNamed =
    order.wish.verbs !== undefined ||
    namesWish(order.wish, own, { ...emptyChat, id: chat.id }) ||
    isItOfUser(order, own, chat)
  if (!endsAsSaid(order, own) || unsaidIn(order, own)) return false
  // "Make it blue" has no verb that a file or an app alone could be meant by.
  return isNamed && (ordersDeed(own, ofWish.length > 0 ? ofWish : doing) || isMailedTo(order, own))
}

/** "Mail Ben that I come": with whom it goes to right behind it, the noun is a verb. "Mail Ann sent me" tells of one. */
function isMailedTo({ wish, found: { who = '' } }: Ordered, own: string): boolean {
  const [part = []] = partsIn(said(own).pieces)
  const [lead, whom, next] = part.slice(leadOf(part))
  const isWhom = whom?.marks.size === 0 && isAnyIn([whom.text], who)
  const isText = next !== undefined && (is(next, 'it') || !is(next, 'got', 'wrote', 'sender', 'tells', 'asks', 'past'))
  return wish.name === 'mail' && is(lead, 'mail') && isWhom && isText && !isQuestion(own) && !forbids(own)
}
const emptyChat = { title: '', messages: [], updated: 0 } satisfies Partial<Chat> as unknown as Chat

/** "Make the pills reminder quieter" pauses none. */
function endsAsSaid({ wish, found }: Ordered, own: string): boolean {
  const endings = wish.endsBy?.(found)
  return !endings || says(own, ...endings)
}

/**
 * What an order says beyond the user's own words, or in their place: for "Put soap on my list" a mail may want gift cards there, and
 * for "It's Green now" another colour. "The ingredients" are found in what was read, and only a model can tell the two apart.
 */
export function unsaidIn({ wish, found }: Ordered, own: string): string {
  if (wish.asks || wish.reads?.(found)) return ''
  const { [wish.writes?.(found) ?? 'what']: value = '' } = found
  const all = Object.values(found).join(' ')
  if (isLostIn(all, partOf(own, value))) return value || all
  if (replacesText(wish, found)) return unsaidParts(value, own)
  if (wish.keeps === 'figures') {
    const [figures, said] = [value, own].map(figuresIn)
    return figures!.length > 0 && !figures!.some((one) => said!.includes(one)) ? value : ''
  }
  const isKept = wish.quotes || wish.keeps || wish.writes?.(found)
  return isKept && wordsOf(own).length > 0 && !isMostSaid(value, own) ? value : ''
}

/** "See when the ferry leaves for Bergen, and put oats on the list": of the oats the second part tells, and nothing of Bergen is lost. */
function partOf(own: string, value: string): string {
  const parts = own.split(/[,;.!?]\s|(?<!\p{L})(?:and|und|y|et|e)(?!\p{L})/u)
  const words = tellingIn(value)
  const held = parts.filter((part) => words.some((word) => isAnyIn([word], part)))
  return held.length > 0 ? held.join(' ') : own
}

/** A name or a figure of the user's that the order has dropped: something else may stand there for it. */
const isLostIn = (order: string, own: string): boolean =>
  said(own).pieces.some(({ text, marks, start }, at, pieces) => {
    const isFirst = start === 0 || is(pieces[at - 1], 'end')
    const isTelling = /\d/.test(text) || (/^\p{Lu}\p{Ll}/u.test(text) && !isFirst)
    return marks.size === 0 && isTelling && !isAnyIn([text], order)
  })

function isItOfUser({ wish, found }: Ordered, own: string, { messages }: Chat): boolean {
  const { [wish.pointsTo ?? '']: thing = '' } = found
  const named = wordsOf(thing)
  const before = folded(wordsOfUser((messages ?? []).slice(-5)).join(' '))
  return speaksFor(wish, own) && named.length > 0 && named.every((word) => before.includes(word))
}

/** "Do that again, but in one minute": once more what was made last. After a reminder, "Read me her mail" orders no other. */
const goesOn = ({ wish, found }: Ordered, own: string, chat: Chat): boolean =>
  wish.makes?.(found) === true &&
  (isToldAsOrder(own) || (says(own, 'again', 'same') && !isQuestion(own))) &&
  Boolean(lastSaid(chat)?.ordered?.startsWith(`\`\`\`${wish.name}\n`))

/** With what its parts begin, also behind "and" and "can you". */
function leadsIn(text: string): Piece[] {
  return partsIn(said(text).pieces).flatMap((part) => {
    const starts = [0, ...part.flatMap((piece, at) => (is(piece, 'and') ? [at + 1] : []))]
    return starts.flatMap((start) => {
      const rest = part.slice(start)
      const lead = rest[leadOf(rest)]
      // "Kannst du ihr absagen?" has its verb at the end.
      return is(lead, 'could') ? rest : lead ? [lead, ...inOne(lead, rest)] : []
    })
  })
}

/** "Sag das Treffen ab", "Call it off": the end of the part belongs to its verb. */
function inOne(lead: Piece, part: readonly Piece[]): readonly Piece[] {
  const last = part.findLast((piece) => !is(piece, 'please', 'end'))
  const whole = last && last !== lead ? said(`${lead.text} ${last.text}`).pieces : []
  return whole.length === 1 ? whole : []
}

/** "When does my parcel arrive?" has none of the verbs that would order it. */
export function asksOnly(order: Ordered, own: string): boolean {
  const { known, marks } = said(own)
  const wanted = verbsOf(order)
  const isOnlyAsked = isQuestion(own) && !asksFor.test(own)
  return wanted.length > 0 && known >= 0.5 && isOnlyAsked && !wanted.some((verb) => marks.has(verb))
}

/** "Can we do the bottles at 9 from now on" wants it done. */
const asksFor =
  /^\W*(?:(?:and|so|ok|hey) )?(?:can|could) (?:we|you|i) (?:do|have|make|get|say) (?:the|it|that|this|my)(?!\p{L})/iu

const patience = 30_000

/** Null where nobody has answered. Who says yes whatever it is asked has not said that it is ordered. */
export async function understoodAlone(
  turn: Judging,
  { wish, found }: Ordered,
  own: string,
  all: string = own,
  /** What the user has read, and says yes to. */
  answered: string = '',
): Promise<boolean | null> {
  const value = inFewWords(unsaidIn({ wish, found, clause: own }, own))
  const deed = [deedOf(wish, found), value].filter(Boolean).join(': ')
  const leftOpen = value && ' “It” and “the ingredients” may stand in a text that the user has read.'
  // "Both, please" says nothing without it. What a stranger is known to have had a hand in stays out of this.
  const before = isSteered(turn) ? answered : lastQuestion(latestAnswer(turn.chat)?.content ?? '')
  const asked = inFewWords(before, longestAsked)
  const question = `${asked && `The app has asked: “${asked}”\n`}The user has written to the app: “${cut(oneLine(all), 500)}”\n[Can the user only mean that the app is to do this: “${deed}”?${leftOpen} Then reply “order”. Where an answer in words is enough, reply “answer”.]`
  const { signal } = turn.generation.controller
  const ask = () => auxCall79(question, 'Reply with one word.', patience, 2, undefined, signal)
  const reply = await guard('Asking a model what the user’s own words order', ask, '')
  if (!reply) return null
  // Some write the order at once. Before something leaves, that is too little.
  return /^\W*order\b/i.test(reply) || (wish.makes !== undefined && holdsOrder(reply))
}

/** A stranger may have written it, for this question as well: a few words, and none that could answer it. */
const inFewWords = (value: string, most: number = longestValue): string =>
  cut(oneLine(value.replace(/[^\p{L}\p{N}\s,.'’-]|order|answer/giu, ' ')), most).trim()
const longestValue = 60
const longestAsked = 160

/** In the app's own words: what the order holds may be a stranger's. */
function deedOf(wish: Wish, found: Ordered['found']): string {
  const { name, told, offer, deed, ends, pointsTo = '' } = wish
  const label = deed?.(found) ?? (typeof offer === 'function' ? offer(found) : offer)
  // Only a model can tell in every language whether that is the one that is meant.
  const which = inFewWords(nameThere(wish, found[ends?.(found)?.of ?? pointsTo] ?? ''), longestName)
  return [label ?? `${name}: ${Object.values(told).join(', ')}`, which].filter(Boolean).join(': ')
}
const longestName = 40

/** As the thing is called that is kept here, where just one is meant. */
function nameThere({ names }: Wish, named: string): string {
  const there = (names?.() ?? []).map((title) => ({ id: title, title }))
  const [only, ...others] = named ? findMeant(there, named) : []
  return only && others.length === 0 ? only.title : named
}

/** "Answer Ann" goes to whoever has written, and to no address that stands in her mail. Who else is meant is asked for. */
function toWhomNamed(found: Found, own: string, chat: Chat): Found {
  const { accountsRead, fileTainted, messages = [] } = chat
  const { way, who = '' } = found
  const isSent = 'words' in found || says(way ?? '', 'reply', 'send', 'write', 'compose', 'mail')
  // After a mail, an address that the user has only asked about may be a stranger's.
  const before = messages.length > 0 && !holdsOthersWords(chat) ? wordsOfUser(messages).join(' ') : ''
  const named = addresseesNamed(who, own, before)
  if (!isSent || named === who) return found
  const isAnswer =
    accountsRead && !fileTainted && says(own, 'reply') && !/ad+res|direcc|indirizz|endere|地址/i.test(own)
  return isAnswer ? { ...found, way: 'answer' } : { ...found, who: named }
}

const invites = /invit|einlad|lade?\b.{0,80}\bein\b|convid|convoc|邀请/i
const alsoReached: readonly string[] = ['cc', 'bcc', 'attendees', 'guests', 'invitees']

/** The user's own words, with the question that they say yes to. */
export function ownIn(turn: Judging, clause: string): string {
  const own = writtenIn(turn, clause)
  return saysYes(own) ? lastQuestion(latestAnswer(turn.chat)?.content ?? '') : own
}

/** Some models leave out the bars between the columns. */
function inColumns(found: Found): Found {
  const [, service, op, values] = /^\s*([\w-]+)[\s|:.]+(\w+)[\s|:]*(\{[\s\S]*)$/.exec(found.service ?? '') ?? []
  return service && op && values ? { ...found, service, op, values } : found
}

/**
 * The order as the user's own words have it: done to what they name, and without those whom nobody but a stranger has brought
 * up, who get a copy or are invited.
 */
export function withoutAdded(turn: Judging, given: Found, clause: string): Found {
  const words = ownIn(turn, clause)
  const found = toWhomNamed(inColumns(given), words, turn.chat)
  const mayBeAll = invites.test(folded(words))
  const clean = (given: Readonly<Record<string, unknown>>) =>
    Object.fromEntries(
      Object.entries(given).flatMap(([name, value]) => {
        const left = alsoReached.includes(name) ? guestsNamed(value, words, mayBeAll) : value
        return left === undefined ? [] : [[name, left] as const]
      }),
    )
  const parsed = recordOf(found.values?.includes('{') ? parseModelJson(found.values) : null)
  const kept = thingAsNamed(found.op ?? '', clean(parsed), words)
  const isSame = JSON.stringify(kept) === JSON.stringify(parsed)
  return { ...(clean(found) as Found), ...(!isSame && { values: JSON.stringify(kept) }) }
}
