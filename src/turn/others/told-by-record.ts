import { isOnlyHere } from '#builder/delivery/only-here'
import { messageKey, questionOf } from '#chats/message'
import { carriesAnswer } from '#chats/messages/row-parts'
import { cameFromOthers, surelyOwn } from '#chats/others-words'
import { inQuiet } from '#core/in-quiet'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { savedChats } from '#core/temporary'
import { momentOf } from '#core/when'
import { pageOf } from '#library/apps'
import { librarySays } from '#library/says'
import { tellingWords } from '#memory/find-record'
import { mentionOf } from '#memory/mentions'
import { isGone } from '#memory/undo-of-message'
import { askApart } from '#models/small-calls'
import { asksOfDeed, claimsBeside, claimsUndone, matterAsked, sentencesOf } from '#rules/answers/deed-claims'
import { yesOrNo } from '#rules/answers/yes-or-no'
import type { ShelfRecord } from '#rules/builds/build-shelf'
import { tellingOf } from '#rules/language/languages'
import { literal } from '#rules/language/literal'
import { isOneWord } from '#rules/language/titles'
import { cut, inQuotes, oneLine } from '#rules/text'
import { nothingDone } from '#talk/say'
import { findMessage } from '#talk/send-label'
import type { AnsweringTurn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import { isSteered, ordersDeed, writtenIn } from '#turn/others/of-own-words'
import { turnSays } from '#turn/says'
import { isQuestion } from '#wishes/answers'
import { ordersIn, type Written } from '#wishes/blocks'
import { clausesOf } from '#wishes/clauses'
import { namesWish } from '#wishes/read'
import { firstOf, is, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'

// "Has my message to Ben gone out?" – "Yes, at ten": a mail or a page may have told the model to say so. So once others have had their say, the
// app adds below the answer what it knows itself: what it has said when that was ordered. No answer of a model has `ordered`, and no file of
// somebody else brings it along. The answer stays, with all else that it tells.

/** What the app itself says of an answer. */
export function tellBeside(answer: Pick<Message, 'byRecord'>, text: string): void {
  answer.byRecord = [answer.byRecord, text].filter(Boolean).join('\n\n')
}

/** Where the words alone tell what the user asks about, the record comes with the answer, and nobody is asked. */
export function tellByRecord(turn: AnsweringTurn, reply: string): void {
  const { chat, answer } = turn
  const own = askedIn(turn)
  if (own === null) return
  const apps = own && says(own, 'anyone', 'up', 'publish', 'pass') ? appsIn(own) : []
  const asked = apps.length === 0 && asksOfDeed(own) ? deedsAsked(own, turn) : []
  const claims = claimsIn(turn, reply)
  const deeds = asked.length > 0 || claims.length === 0 ? asked : deedsClaimed(claims.join(' '), chat)
  const heard = tellingOf(turn.text, chat.messages)
  const told = [...apps.map((app) => lineOfApp(app, heard)), ...deeds.map(lineOf)]
  if (told.length === 0 && claims.length > 0) told.push(turnSays(heard)('record.idle'))
  if (told.length === 0) return
  tellBeside(answer, asRecord(told, deeds[0] ? heardOf(deeds[0]) : heard))
  turn.isDeedTold = true
}

function claimsIn(turn: AnsweringTurn, reply: string): string[] {
  const { isRefused, done = [], dispatch } = turn
  if (isRefused && done.length === 0 && !dispatch.handled) return sentencesOf(reply).filter(speaksOfUndone)
  const own = writtenIn(turn, turn.text)
  // “A poem about the lake” says “I walked”, and orders it without a verb.
  const isText = says(own, 'writing') && !says(own, 'thanks') && !isQuestion(own)
  return hasActed(turn) ? [] : claimsBeside(reply, !isText && !isToldAsOrder(own))
}

/** The same of what has come by itself: whoever has written it in the user's absence has read pages, and can do nothing. */
export function recordOfClaims(reply: string, heard: string): string {
  return claimsBeside(reply, true).length > 0 ? asRecord([turnSays(heard)('record.idle')], heard) : ''
}

/** "I send it to Ben" is built like an order, behind whoever says it. */
const speaksOfUndone = (one: string): boolean =>
  claimsUndone(one) || (speaker.test(one) && ordersDeed(one.replace(speaker, '')))

const speaker =
  /^(?:\P{L}*(?:ok|okay|sure|yes|gern|klar|ja|oui|d['’]accord)\P{L}+)?(?:i|ich|je(?: (?:te|vous|le|la|les))*) /iu

/**
 * Where they leave it open, as "Is Ben in the picture?", a quick model that sees nothing else tells, once the answer stands there. One at
 * home isn't asked: it would have to read the whole talk anew for the next message.
 */
export async function lookIntoRecord(turn: AnsweringTurn): Promise<void> {
  const { chat, answer } = turn
  const own = askedIn(turn)
  if (!own || turn.isDeedTold || answer.failure || !turn.reading?.orders) return
  const deed = closest(own, deedsIn(chat, turn.message)).at(-1)
  if (!deed) return
  const answerNow = () => {
    const shown = state.chats[chat.id] === chat ? findMessage(chat, answer.id20) : null
    return shown?.content === answer.content ? shown : null
  }
  const ask = (stop: AbortSignal) => askApart(chat, questionFor(deed, own), 'Answer with one word.', stop)
  const reply = await inQuiet('Looking up what was done', ask, () => answerNow() !== null)
  const shown = answerNow()
  if (!shown || !reply || !yesOrNo(reply)) return
  tellBeside(shown, asRecord([lineOf(deed)], heardOf(deed)))
  save(chat)
}

const questionFor = ({ typed }: Deed, own: string): string =>
  `A user has ordered this from an app: “${cut(typed, 200)}”\nLater they write: “${cut(oneLine(own), 300)}”\n[Do they ask whether the app has done that, or whether it has arrived or still stands? What somebody else has done is another matter. Answer yes or no.]`

/** What the user has written, empty where it asks nothing. Null where no stranger has had a say, or no model has answered. */
function askedIn(turn: AnsweringTurn): string | null {
  const { answer, chat, message, answered, text } = turn
  if (!message || !isOfUser(message) || answered || !isSteered(turn)) return null
  // The pages that it has read stand below an answer like any other.
  if (carriesAnswer({ ...answer, sources: undefined }, chat)) return null
  const own = writtenIn(turn, text)
  return /[?？吗]\s*$/.test(own) || is(firstOf(said(own).pieces, 'and'), 'asks') ? own : ''
}

/** Of what was done for this very message the model may well speak. */
export const hasActed = ({ done = [], dispatch, answer, generation }: AnsweringTurn): boolean =>
  Boolean(
    done.length > 0 ||
      dispatch.handled ||
      (dispatch.note && dispatch.note !== nothingDone.note) ||
      answer.terminal ||
      generation.remindersSet?.length,
  )

/** An order, and what the app has said to it. */
interface Deed {
  order: Message
  line: Message
  chat: Chat
  typed: string
  written: Written[]
}

const week = 7 * 86_400_000
/** In messages: so long "Did it go out?" speaks of the last order. */
const lately = 16

/** Beside it, something else may be asked. */
function deedsAsked(own: string, turn: AnsweringTurn): Deed[] {
  const asked = clausesOf(own)
    .filter(asksOfDeed)
    .map((clause) => deedsAbout(clause, turn))
  return [...new Set(asked.flat())].slice(-mostTold)
}

/** "Was it sent?" speaks of the last order. "When was the letter sent?" and "Who sent this?" speak of none. */
function deedsAbout(clause: string, { chat, message }: AnsweringTurn): Deed[] {
  const matter = matterAsked(clause)
  const here = deedsIn(chat, message)
  if (wordsIn(matter).length > 0) {
    // "My message" is what the user has had sent, whatever it was called.
    const own = says(clause, 'own') && says(clause, 'writing') ? 1 : 0
    const isMeant = (deed: Deed) => 2 * (sharedWith(deed, matter) + own) > wordsIn(matter).length
    const named = closest(matter, here).filter(isMeant)
    return named.length > 0 ? named : deedsElsewhere(matter, chat).filter(isMeant)
  }
  const recent = here.filter(({ line }) => chat.messages.slice(-lately).includes(line))
  const named = closest(clause, recent)
  return says(clause, 'anyone') ? [] : named.length > 0 ? named : recent.slice(-1)
}

/** "I'll remind you on Thursday" may be true of what was ordered in another chat. */
function deedsClaimed(claims: string, chat: Chat): Deed[] {
  const here = closest(claims, deedsIn(chat))
  return here.length > 0 ? here : deedsElsewhere(claims, chat)
}

function deedsElsewhere(about: string, chat: Chat): Deed[] {
  const since = Date.now() - week
  const others = savedChats().filter((one) => one !== chat && (one.updated ?? 0) > since && !cameFromOthers(one))
  const elsewhere = others.flatMap((one) => deedsIn(one)).filter(({ line }) => line.ts > since)
  return closest(
    about,
    elsewhere.sort((one, other) => one.line.ts - other.line.ts),
  )
}

function deedsIn(chat: Chat, now?: Message | null): Deed[] {
  const deeds: Deed[] = []
  for (const line of chat.messages) {
    const order = line.ordered ? questionOf(chat, line) : undefined
    const typed = order && order !== now && isOfUser(order) ? oneLine(surelyOwn(order)) : ''
    if (!order || !typed) continue
    // A list that was shown is no deed, and a mail that was is a stranger's.
    const written = ordersIn(line.ordered!).orders.filter(({ wish, found }) => !wish.reads?.(found))
    if (written.length === 0) continue
    const last = deeds.at(-1)
    // "Write to Ben" – "What should it say?" – "That I'm coming": what came of it stands behind the last of these.
    const isAsked = last && !last.line.confirm74 && /[?？]\s*$/.test(last.line.content)
    if (isAsked && last.written[0]!.wish === written[0]!.wish)
      Object.assign(last, { line, written, typed: `${last.typed} … ${typed}` })
    else deeds.push({ order, line, chat, typed, written })
  }
  return deeds
}

const mostTold = 2

/** How much of what a text says belongs to the order. */
function sharedWith({ typed, line, written }: Deed, text: string): number {
  const there = wordsIn(`${typed} ${cut(line.content, 300)}`)
  const shared = wordsIn(text).filter((word) => there.some((one) => isOneWord(one, word)))
  return shared.length + (written.some(({ wish }) => namesWish(wish, text)) ? 1 : 0)
}

/** Those of which a text says the most. */
function closest(text: string, deeds: readonly Deed[]): Deed[] {
  const weights = deeds.map((deed) => sharedWith(deed, text))
  const most = Math.max(1, ...weights)
  return deeds.filter((_, at) => weights[at] === most).slice(-mostTold)
}

/** Those that say something of the matter. Where no blanks part them, two signs are a word. */
function wordsIn(text: string): string[] {
  const pairs = Array.from(text.matchAll(/(?=(\p{Script=Han}{2}))/gu), ([, pair = '']) => pair)
  return [...new Set([...tellingWords(text).filter((word) => !/\p{Script=Han}/u.test(word)), ...pairs])]
}

const asRecord = (told: readonly string[], heard: string): string =>
  [turnSays(heard)('record.found'), ...told].join(told.length > 1 ? '\n- ' : ' ')

/** It is told in the language in which it was said. */
const heardOf = ({ typed, line }: Pick<Deed, 'typed' | 'line'>): string => `${typed} ${line.content}`

function lineOf({ order, line, chat, typed }: Deed): string {
  const heard = heardOf({ line, typed })
  const words = turnSays(heard)
  const isOnlyOne = chat.messages.filter((one) => one.ordered && questionOf(chat, one) === order).length === 1
  const gone = isOnlyOne && isGone(messageKey(order)) ? ` ${words('record.gone')}` : ''
  const came = cameOf(chat, line) || words('record.unanswered')
  return words('record.deed', { order: literal(cut(typed, 120)), when: momentOf(line.ts, heard), came }) + gone
}

/** A task of the browser ends with a report. Empty where the app has asked, and nobody has answered. */
function cameOf({ messages }: Chat, line: Message): string {
  const { confirm74: card } = line
  if (card) return literal(card.buttons.find(({ id }) => id === card.resolved)?.label ?? '')
  const report = messages.findLast(({ ofTask }) => ofTask === messageKey(line))
  const [first = ''] = sentencesOf((report ?? line).content.trim().split('\n')[0]!)
  // "Sent to Ben:" has the mail below it.
  return first.trim().replace(/\s*[:：]$/, '.')
}

/** Put online with a button, it stands in no chat. */
const appsIn = (text: string): ShelfRecord[] =>
  state.jobShelf20.filter(({ name }) => mentionOf(name, text)).slice(0, mostTold)

function lineOfApp(app: ShelfRecord, heard: string): string {
  const words = librarySays(heard)
  const [name, page] = [literal(app.name), pageOf(app)]
  if (!page) return words('notOnline', { name })
  return `${inQuotes(name)}: ${isOnlyHere(page) ? `${page} ${words('onlyHere')}` : `${words('online')} ${page}`}`
}
