import { askedLast } from '#chats/messages/latest-answer'
import { resolveChat103 } from '#chats/told-of-other-chats'
import type { Generation } from '#core/generation'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { askAfterTalk } from '#models/small-calls'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { timesIn } from '#rules/asks/reminder-asks'
import { isUnlisted } from '#rules/language/languages'
import { isRecord } from '#rules/record'
import { begunLarge, cut, oneLine } from '#rules/text'
import type { Asked } from '#talk/given-to-branches'
import { say } from '#talk/say'
import type { Dispatch } from '#talk/turn-record'
import { isQuestion, saysNo, saysOnly, saysThanks, wantsWords, withoutSigh } from '#wishes/answers'
import { isChore, tellsOfMe } from '#wishes/chores'
import { sayingFirst, sayingOf, signsOf } from '#wishes/patterns'
import { read, wishesIn } from '#wishes/read'
import { is, type Piece, said, says } from '#wishes/said'
import { isToldAsOrder } from '#wishes/told'
import type { Order } from '#wishes/wish'

/** An order that leaves out what the note is to say, or where it is to go. The app asks for it, and the next message brings it. */
interface Lack {
  order: Order
  /** Where it belongs in the order: "note105.text". */
  part: string
  /** Nobody had to bring it: "No goals saved yet — tell me one" may as well be followed by something else. */
  isOffer?: true
}

declare module '#core/records' {
  interface Message {
    /** What the app has just asked for. */
    lacks?: Lack
  }
}

export function askFor({ chat, understanding }: Asked, line: string, part: string): Promise<Dispatch> {
  const { what_user_wants: _, requirements: __, ...order } = understanding
  return say(chat, line, { lacks: { order, part } })
}

/** For a list that is still empty: “No goals saved yet — tell me one and I will save it.” */
export const offersToKeep = (order: Order, part: string): Pick<Message, 'lacks'> => ({
  lacks: { order, part, isOffer: true },
})

/** The order that was asked about, with what this message brings. Null where it says something else. */
export function broughtNow(text: string, chat: Chat): Order | null {
  const { lacks } = askedLast(chat) ?? {}
  if (!lacks || isQuestion(text) || saysNo(text) || saysThanks(text) || saysOnly(text, 'yes', 'praise', 'bye', 'holds'))
    return null
  const [, field = ''] = /\.(\w+)$/.exec(lacks.part) ?? []
  const isChat = field === 'deliverChat'
  // "I'll tell you later", "you decide", "translate it": what that means, a model reads.
  if (!isChat && (saysOther.test(withoutSigh(text)) || saysOnly(text, 'when', 'little', 'tell'))) return null
  // "Remind me at five to call Mum" is another order, and "run 10 km" a goal.
  if ((lacks.isOffer || isToldAsOrder(text)) && read(text, chat).sure.length > 0) return null
  if (lacks.isOffer && !isBare(text, lacks, chat)) return null
  const brought = asTyped.includes(field) ? text.trim() : nameIn(text)
  // "There is none, put it here", "whatever": the reminder comes all the same.
  const isHere = isChat && resolveChat103(state.chats, brought).error === 'not-found'
  const value = isHere ? '' : places.includes(field) ? brought : begunLarge(brought)
  return put(lacks.order, lacks.part.split('.'), value) as Order
}

/**
 * "Ugh, my boss just walked in" is no note, and no list knows all that somebody may say meanwhile. Whoever has read it can tell. Where nobody answers, it is
 * kept: that can be taken back, and what is lost can't.
 */
export async function isSaidMeanwhile(text: string, chat: Chat, { controller }: Generation): Promise<boolean> {
  const { lacks, content = '' } = askedLast(chat) ?? {}
  const [, field = ''] = /\.(\w+)$/.exec(lacks?.part ?? '') ?? []
  // A figure or a name is told to be kept, and where it is to go is nothing else than that.
  const isPlain =
    /\d|(?<=\p{L}\s)\p{Lu}/u.test(text) || text.length > longest || text.includes('\n') || isThingAlone(text)
  if (!lacks || lacks.isOffer || places.includes(field) || isPlain) return false
  const question = `You have asked: “${cut(oneLine(content), 200)}”\nThe user has written: “${oneLine(text)}”\n[Is that the answer to the question, to be kept in these words? If the user says something else meanwhile, it is none. Reply with yes or no.]`
  const ask = () => askAfterTalk(chat, question, 'Answer with one word.', patience, controller.signal)
  return yesOrNo(await guard('Asking whether that was asked for', ask, '')) === false
}
const patience = 15_000

/** "Ruth", "spare key, blue" and "milk and eggs" name something, and nobody waits for a model to say so. "Phone rings" and "lol" do. */
function isThingAlone(text: string): boolean {
  const { pieces } = said(text)
  const words = text.match(/[\p{L}'’-]+/gu) ?? []
  const isRow = words.length > 1 && (/\p{L}, \p{L}/u.test(text) || pieces.some((piece) => is(piece, 'and')))
  const isName = isRow || /^\p{Lu}\p{Ll}{2,}$/u.test(text.trim())
  // The “e” between two things is no “è”.
  const isTalk = (piece: Piece) => is(piece, ...ofTalk) && !is(piece, 'and')
  const isTold = pieces.some(isTalk) || /['’]s\s|(?:ing|[!?…]|\.{2,})$/iu.test(text.trim())
  return (
    isName &&
    words.length <= mostOfThing &&
    !isTold &&
    !tellsOfMe(text) &&
    withoutSigh(text) === text &&
    !isUnlisted(text)
  )
}
const mostOfThing = 4
const ofTalk = [
  'tells',
  'it',
  'holds',
  'person',
  'own',
  'time',
  'when',
  'been',
  'did',
  'yes',
  'no',
  'praise',
  'bye',
  'mend',
  'please',
  'not',
] as const

/**
 * "Learn to sail" is a goal, and "i'm bored", "lol ok" and "pizza tonight" are none. A note may tell anything, and so may whoever only talks: where it has neither
 * a name nor a figure, a model reads it.
 */
function isBare(text: string, { part }: Lack, chat: Chat): boolean {
  const isNote = part.startsWith('note')
  const isTalk =
    tellsOfMe(text) ||
    wantsWords(text) ||
    (!isNote && says(text, 'tells')) ||
    saysOnly(withoutSigh(text), 'yes', 'no', 'praise', 'bye', 'little') ||
    timesIn(text).some(({ said: { plusDays, part } }) => plusDays === 0 || part !== undefined)
  const isTelling = isNote ? /\d|(?<=\s)\p{Lu}/u.test(text) : /\p{L}\s\p{L}|\p{Script=Han}{2}/u.test(text)
  const isOther = wishesIn(text, chat).some(({ name }) => !kept.includes(name))
  return !isTalk && !isOther && isTelling && isOfKind(text, part) && text.length <= longest && !text.includes('\n')
}
const kept = ['goal', 'task', 'idea', 'note']

/** Whoever only saw that there are none may go on to anything, as “hot chocolate recipe”. */
function isOfKind(text: string, part: string): boolean {
  const { pieces } = said(text)
  if (part.startsWith('note')) return !says(text, 'been', 'past') && !is(pieces[0], 'person', 'it', 'and', 'mend')
  if (part.startsWith('idea')) return is(pieces[0], 'some')
  return (part.startsWith('tracked') && isChore(pieces)) || aims.test(text)
}
const aims = sayingFirst('aims', '(?:\\p{L}+ )?')
const longest = 120

const saysOther = new RegExp(`^(?:(?:${sayingOf('saysOther')})(?!\\p{L})|${signsOf('saysOther')})`, 'iu')
const asTyped = ['text', 'entry', 'content']
const places = ['where', 'deliverChat', 'content']

function put(whole: unknown, [name, ...parts]: readonly string[], text: string): unknown {
  if (name === undefined) return text
  const there = isRecord(whole) ? whole : {}
  return { ...there, [name]: put(there[name], parts, text) }
}

/** "To Cooking" and "“Holiday”" */
function nameIn(text: string): string {
  const { pieces } = said(text)
  const [first, next] = pieces
  const start = next && is(first, 'onto', 'within', 'becomes') ? next.start : 0
  return text
    .trim()
    .slice(start)
    .replace(/^["“„«]|["”“».!]+$/g, '')
    .trim()
}
