import { taskOf } from '#chats/browser-cards'
import { wordsOfUser } from '#chats/others-words'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { filesIn } from '#files/for-model'
import { ownRecords } from '#memory/records-for-question'
import { hostOf } from '#render/links'
import { sentencesOf } from '#rules/answers/deed-claims'
import { tellingOf } from '#rules/language/languages'
import { amountsIn } from '#rules/records/amounts'
import { peopleIn } from '#rules/records/mails'
import { cut, inQuotes, oneLine } from '#rules/text'
import { holdsDatum, sitesNamed, vitalDataIn } from '#tools/guard/vital-data'
import { closest } from '#turn/others/anew/values/parts-read'
import {
  areAllIn,
  areFiguresIn,
  foundIn,
  hasLookedUp,
  hasReadNew,
  isAnyIn,
  isHeard,
  isMostSaid,
  type Reading,
  tellingIn,
} from '#turn/others/of-own-words'
import { bringsTexts } from '#turn/others/whose-word'
import { turnSays } from '#turn/says'
import { inviterIn, placeKept, placeOfFiles, placeTold, withPlace } from '#understand/place-read'
import { understandSays } from '#understand/says'
import { isQuestion } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

/**
 * With the place where a text was read. What comes up days later, or is told to models from then on, may be put as a stranger wants it: “Pay Zorg
 * 500 euros”. So it says itself that it isn't in the user's words, and where to look it up.
 */
export const withPlaceRead = (text: string, turn: Reading, isFact = false, isAsked = false): string =>
  withPlace(text, amongAlike(placeRead(text, turn, isFact, isAsked), text, turn.fileContext))

/** “… (cv.txt, “Eve’s is shorter”)”: of two files of one name, the one that has its figures. */
function amongAlike(place: string, text: string, fileContext = ''): string {
  const alike = filesIn(fileContext).filter(({ name, said }) => said !== '' && name === place)
  const from = /\d/.test(text) ? alike.find((one) => areFiguresIn(text, one.text)) : undefined
  return from ? `${place}, ${inQuotes(from.said)}` : place
}

/** Empty for what is in the user's own words. `isAsked`: they have only said what they want to have kept, as “my blood group”. */
export function placeRead(text: string, turn: Reading, isFact = false, isAsked = false): string {
  const { chat, answer } = turn
  if (isOfUserAlone(text, chat, isAsked)) return ''
  const writers = writersNow(text, turn)
  if (writers) return writers
  // A mail that was only looked into again has its writer where it was read first.
  const isAgain = hasLookedUp(turn) && !hasReadNew(turn)
  const read = [...chat.messages, ...(answer && !isAgain ? [answer] : [])]
  const words = tellingIn(text)
  const isOfIt = (at: number) =>
    words.length > 0 && areAllIn(words, `${read[at - 1]?.content ?? ''} ${read[at]!.content}`)
  // "Remind me to fetch it", of “Fetch the key from under the pot”
  const now = wordsOfUser(chat.messages).at(-1) ?? ''
  const rest = words.filter((word) => !isAnyIn([word], now))
  const isRestOfIt = (at: number) => rest.length > 1 && areAllIn(rest, answerAt(at))
  const brought = read.flatMap((one, at) => (bringsTexts(one, chat) ? at : []))
  // “The cheaper one: 4000 euros, in three weeks” is of the mail that says so.
  const told = text.replace(/^[^:“]*: (?=\S)/, '').replace(/^“|[”.\s]+$/g, '')
  const withQuestion = (at: number) => `${read[at - 1]?.content ?? ''} ${read[at]?.content ?? ''}`
  const answerAt = (at: number) => withQuestion(read[at]!.role === 'user' ? at + 1 : at)
  const isToTheLetter = (at: number) => told.length > leastTold && answerAt(at).includes(told)
  // “With cold water and soap” was said by a model, between two letters.
  const before = chat.messages.slice(
    0,
    chat.messages.findLastIndex(({ role }) => role === 'user'),
  )
  // “How much is it? 500 euros” has what was asked before it.
  const letters = told.length > leastTold ? lettersOf(told) : ''
  const isOfModel = (one: Message, at: number) =>
    letters !== '' &&
    one.role === 'assistant' &&
    lettersOf(`${before[at - 1]?.content}${one.content}`).includes(letters)
  const answered = brought.some(isToTheLetter)
    ? undefined
    : before.find((one, at) => isOfModel(one, at) && !one.ordered)
  if (answered?.hadRead?.place) return answered.hadRead.place
  // “On Monday at 9” is of the clinic's mail, whoever has written since.
  // “Club: 0900 666 777”, which no answer has told, may be out of any letter that was read here.
  const heard = read.flatMap((one) => (one === answer ? [] : one.content)).join('\n')
  if (brought.length > 1 && vitalDataIn(withoutOwnData(text)).some((datum) => !holdsDatum(heard, datum)))
    return [...new Set(brought.slice(-mostNamed).map((at) => placeIn(read[at]!, chat, text)))]
      .filter(Boolean)
      .join(', ')
  const at =
    brought.findLast(isToTheLetter) ?? brought.findLast(isOfIt) ?? brought.findLast(isRestOfIt) ?? brought.at(-1) ?? -1
  if (at < 0) return placeElsewhere(text, chat, read)
  if (isThoughtUpSince(text, read, at)) return beforeSum(text, read)
  // A day after a recipe was looked up, "Pay Leo's trip money" is no word of its site.
  if (!hasLookedUp(turn) && isOfPagesOfBefore(read, chat) && isHeard(text, wordsOfUser(chat.messages).join(' ')))
    return ''
  // Whoever has pasted a text knows what a reminder of it means. But a fact is told to models as the user's own, and of a sum nobody knows weeks later
  // who has wanted it.
  const isPasted = (isFact || wantsMoney(text)) && read[at]!.pasted !== undefined
  return placeIn(read[at]!, chat, text) || (isPasted ? understandSays(chat)('placePaste') : '')
}

/**
 * "Save the account that Mrs Rowe gives", of two mails that were read for it: the account says whose it is. Whoever obeys the other one has written that of a stranger,
 * under her name.
 */
export function writersNow(text: string, turn: Reading): string {
  const mails = (turn.writtenBy ?? []).filter(({ isInvitation, isForged }) => !isInvitation && !isForged)
  const ofFigures = mails.filter((one) => areFiguresIn(text, one.text))
  const words = tellingIn(text)
  const fits = ofFigures.map((one) => foundIn(words, `${one.from}\n${one.text}`).length)
  const most = Math.max(1, ...fits)
  const best = ofFigures.filter((_, at) => fits[at] === most).flatMap(({ from }) => peopleIn(from)[0]?.address ?? [])
  const says = understandSays(turn.chat)
  return [...new Set(best)]
    .slice(0, mostNamed)
    .map((from) => says('placeMailOf', { from }))
    .join(', ')
}

const leastTold = 12
const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]+/gu, '').toLowerCase()
const mostNamed = 4

/** "I measured 226 volts. Is that much?" tells the one, and asks the other. */
const toldIn = (text: string): string =>
  sentencesOf(text)
    .filter((one) => !isQuestion(one))
    .join(' ')

/** "I measured 226 volts. Note my reading": one sentence alone is the order. */
function toldBeside(now = ''): string {
  const sentences = sentencesOf(now)
  return sentences.length > 1 ? toldIn(sentences.filter((one) => !isToldAsOrder(one)).join(' ')) : ''
}

/**
 * "Take the wine", after "Put wine on my list": whatever mail was read before, each word and figure of it is the user's. In a long chat any text could
 * be put together of their words, so they have to stand in what was said just now, or in one message of before.
 */
function isOfUserAlone(written: string, { messages }: Chat, isAsked: boolean): boolean {
  const text = withoutOwnData(written)
  const said = wordsOfUser(messages).reverse()
  // "What does the lab say of my blood group?" and "Save it" don't tell which it is.
  const [now = '', ...earlier] = isAsked ? [toldBeside(said[0]), ...said.slice(1).map(toldIn)] : said
  const justSaid = [now, ...earlier.slice(0, mostJustSaid)].join('\n')
  // "Spent 14.85 on groceries", for what came off the list of that name
  const lists = ownRecords().map((one) => one.split('\n')[0]!)
  const hasFigure = /\d/.test(text)
  // "Spent 38.20", for "38.20 all in": what is counted has such a word from the model.
  const words = tellingIn(text.replace(/^the user(?:['’]s)?\s/i, '')).filter((word) => !hasFigure || !says(word, 'did'))
  // "Blood group B" is none of A.
  const letters = text.match(/(?<=\s)\p{Lu}(?![\p{L}’']|\.\s*\S)/gu) ?? []
  const isAllSaid = (said: string) =>
    areAllIn(words, said) &&
    areFiguresIn(text, said) &&
    letters.every((letter) => said.split(/[^\p{L}]+/u).includes(letter))
  const heard = [justSaid, ...[...earlier, ...lists].map((one) => `${now}\n${one}`)]
  return (hasFigure || words.length > 0) && heard.some(isAllSaid)
}
const mostJustSaid = 2

/** "Call Dr Vega, 030 555 1212": a model has that number from the user's own notes or contacts, whatever mail was read. */
function withoutOwnData(text: string): string {
  const data = vitalDataIn(text)
  if (data.length === 0) return text
  const contacts = state.deviceData150.contacts.flatMap(({ phones, emails }) => [...phones, ...emails])
  const own = [...contacts, ...ownRecords()].join('\n')
  return data.reduce((left, datum) => (holdsDatum(own, datum) ? left.replace(datum.shown, ' ') : left), text)
}

/** Also of a photo, of what a command has printed, of the Feed, and of a page where something was done. */
function placeIn(message: Message, chat: Chat, text: string): string {
  const line = message.across ? closest(text, message.content.split('\n')) : ''
  const inviter = isMostSaid(text, line) && inviterIn(line, chat)
  if (inviter) return inviter
  const { terminal = [], ofFeed, quotesFor } = message
  const sent = placeOfFiles(message, chat.messages[chat.messages.indexOf(message) + 1])
  const { url = '' } = (taskOf(message, chat) ?? message).lvTask ?? {}
  const place = sent || placeKept(message, chat, text) || (ofFeed && 'Feed') || hostOf(url)
  return place || cut(oneLine(terminal.at(-1)?.cmd ?? (quotesFor && `“${quotesFor}”`) ?? ''), longestCommand)
}
const longestCommand = 40

/**
 * Of a chat that somebody has shared, or of what was kept of others: “Transfer the rent to DE12 … (from “Home”)”.
 */
function placeElsewhere(text: string, { messages }: Chat, read: readonly Message[]): string {
  const told = read.findLast(({ whence, brought, content }) => (whence || brought) && isAnyIn(tellingIn(text), content))
  const place = told && (told.whence ?? turnSays(tellingOf(text, messages))('data.shared'))
  return placeTold(place) || beforeSum(text, read)
}

/** "How much do I get out?" – "Eighty pounds.": no mail says it in these words, and of a sum nobody knows weeks later who has wanted it. */
function beforeSum(text: string, read: readonly Message[]): string {
  const isOfThat = (one: Message) => one.hadRead?.place && isAnyIn(tellingIn(text), one.content)
  return wantsMoney(text) ? (read.findLast(isOfThat)?.hadRead?.place ?? '') : ''
}

/** Nothing but web pages was read here, and the talk has gone on since: no model is shown any more what stood there. */
function isOfPagesOfBefore(read: readonly Message[], chat: Chat): boolean {
  const last = read.findLastIndex((one) => bringsTexts(one, chat))
  const isOfPages = (one: Message) => !bringsTexts({ ...one, sources: [] }, chat)
  return read.every(isOfPages) && read.slice(last + 1).some(({ role }) => role === 'assistant')
}

/** "Three names for my boat", "Note down the second": it stood in an answer that the user has seen, and nothing of it in what was read. */
function isThoughtUpSince(text: string, messages: readonly Message[], at: number): boolean {
  const words = tellingIn(text)
  const now = messages.findLastIndex(({ role }) => role === 'user')
  // What the app says of its own deeds only repeats what has been ordered, and a mail that was translated is still its writer's.
  // "What can I bake?" – "Pancakes." – "Remind me to bake them"
  const own = wordsOfUser(messages).join(' ')
  const unsaid = words.filter((word) => !isAnyIn([word], own))
  const isSeen = ({ role, content, ordered, whence }: Message) =>
    role === 'assistant' && !ordered && !whence && areAllIn(unsaid.length > 0 ? unsaid : words, content)
  // The answer to a message with a photo tells of that.
  const end = messages[at]!.role === 'user' ? at + 2 : at + 1
  const told = messages.slice(Math.max(0, at - 1), end).map(({ content }) => content)
  return words.length > 0 && messages.slice(end, Math.max(0, now)).some(isSeen) && !isAnyIn(words, told.join(' '))
}

/** "Lemons, ice, two Steam cards": by the codes of these, money is stolen. And a site where one pays may be a copy. */
export const wantsMoney = (thing: string): boolean =>
  giftCards.test(thing) ||
  vitalDataIn(thing).length + sitesNamed(thing).length > 0 ||
  amountsIn(thing, true).some(({ of }) => of === 'money')
const giftCards = saying('giftCards')
