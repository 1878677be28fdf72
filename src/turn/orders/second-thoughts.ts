import { lastSaid } from '#chats/messages/latest-answer'
import { latestWork, takeBack } from '#chats/messages/take-back'
import { surelyOwn } from '#chats/others-words'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { liveNotes } from '#memory/notes/notes'
import { askAfterTalk } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import type { UnderstoodTurn } from '#talk/turn-record'
import { isOfUser } from '#turn/of-user'
import { sharesWord } from '#turn/orders/asked-first'
import { type Before, isCounted, isRemoval, isSameThing, lineIn, lineOf, losesNothing } from '#turn/orders/line-anew'
import { withWordMended } from '#turn/orders/mended-word'
import {
  beginsAnew,
  gaveBack,
  isMore,
  pointsToIt,
  refuses,
  refusesThing,
  speaksOfMore,
} from '#turn/orders/said-behind-order'
import { isSteered, tellingIn } from '#turn/others/of-own-words'
import { saysBye, saysInPassing, saysThanks, wantsWords } from '#wishes/answers'
import { deedsOf, ordersIn } from '#wishes/blocks'
import { othersIn } from '#wishes/kin'
import { type Ordered, wishesIn } from '#wishes/read'
import { is, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import type { Deed } from '#wishes/wish'

/**
 * "Let's say 12", "eran 18", "anzi no, lascialo": what people say behind an order is said of it, and so short that a weak model takes it for
 * talk, or for an order of its own. So it is asked two things that are hard to get wrong: what the words are to that order, and how it reads
 * now. The app takes back what was done, and does it anew.
 */
export async function haveSecondThoughts(turn: UnderstoodTurn): Promise<UnderstoodTurn> {
  const { chat, text, message, reading, generation, readable, failed } = turn
  // All else words have settled, or a quick model that knows what was said before.
  const isOpen = reading?.isOpen && !generation.stopped && !chat.build && readable.length + failed.length === 0
  const before = isOpen && message && isOfUser(message) && !isSteered(turn) ? orderBefore(chat, message) : null
  if (!before || !mayBeOfIt(text, before)) return turn
  const limit = deadline(PATIENCE.page.asides, generation.controller.signal)
  const ask = () => deedsFor(turn, before, limit.signal)
  const deeds = await guard('Asking what a message is to the order before it', ask, null)
  limit.met()
  const [first] = deeds ?? []
  if (!first || !deeds) return turn
  const { understanding } = first
  return Object.assign(turn, { reading: { understanding, deeds }, understanding })
}

const mostSince = 2
const longestSince = 60 * 60_000

function orderBefore(chat: Chat, message: Message): Before | null {
  const all = latestWork(chat)
  const [work] = all
  const earlier = chat.messages.slice(0, chat.messages.indexOf(message))
  const users = earlier.filter(({ role }) => role === 'user')
  const asked = users.findLast(({ ts = 0 }) => work && ts <= work.at)
  // Whoever weighs 81 the next morning puts nothing right.
  if (!asked || users.length - users.indexOf(asked) > mostSince || Date.now() - work!.at > longestSince) return null
  const since = earlier.slice(earlier.indexOf(asked) + 1)
  const [ordered, ...others] = since.flatMap((one) => one.ordered ?? [])
  const [order, ...more] = ordersIn(ordered ?? '').orders
  // A goal that was ticked off by hand since then would go back instead.
  if (since.some(({ ordered, ts = 0 }) => ordered && ts < work!.at)) return null
  // Of two things that were done, a line for one would have the other taken back as well.
  if (!ordered || !order || others.length + more.length > 0 || since.some(({ reminderId }) => reminderId)) return null
  // What is planned moves by rules of its own.
  if ('time' in order.wish.told) return null
  const isLast = lastSaid(chat)?.ordered === ordered
  const done = { ...order, clause: oneLine(surelyOwn(asked)) }
  const column = Object.keys(order.wish.told).at(-1)!
  const { [column]: kept = '' } = done.found
  const now = { ...done, isLast, work: all }
  if (!kept) return { ...now, line: done.clause }
  return { ...now, column, line: order.wish.holdsThings ? thingsIn(kept).join(', ') : kept }
}

const longest = 80

const isTalk = (text: string) => wantsWords(text) || saysThanks(text) || saysBye(text) || saysInPassing(text)

function mayBeOfIt(text: string, { line, isLast, wish }: Before): boolean {
  const isLong = text.length > longest || text.includes('\n')
  if (isLong || !/[\p{L}\p{N}]/u.test(text) || isTalk(text)) return false
  // "Spent 12 on lunch" is no thing for the shop: an order of its own costs a slow model no further call.
  // "Lol forget that" may well be said of it.
  const likely = wishesIn(text).filter(({ name }) => name !== 'forget' && name !== 'undo')
  const isOther = likely.length > 0 && !likely.includes(wish) && !says(text, 'changed')
  // "Also envelopes", behind a joke, goes on with the list.
  const goesOn = wish.holdsThings && is(said(text).pieces[0], 'and', 'too')
  // Whoever puts something right says little, or names it again. "The chemist is asking what Dad takes at night" is another matter.
  const isBrief =
    tellingIn(text).length <= mostNew || says(text, 'changed', 'mend') || is(said(text).pieces[0], 'and', 'too')
  return !isOther && ((isLast && isBrief) || goesOn || sharesWord(line, text))
}
const mostNew = 3

/** What a model is asked of the two, and whether that is still wanted. */
interface Asking {
  ask(question: string, form: string): Promise<string>
  /** Nobody could bring back what is deleted here, and a weak model that guesses takes "no worries" for a refusal. */
  isSure(question: string): Promise<boolean>
  /** At home an answer takes its time, and meanwhile something else may have been done. */
  isOver(): boolean
}

function askingAbout({ chat, text, generation }: UnderstoodTurn, before: Before, signal: AbortSignal): Asking {
  const deed = isRemoval(before) ? 'taken off' : 'kept'
  const told = `The user has said: “${cut(before.clause, 300)}”\nThe app has ${deed}: “${cut(before.line, 300)}”\nNow the user says: “${text}”`
  const { aside } = PATIENCE.page
  const ask = async (question: string, form: string) => {
    const limit = deadline(aside, signal)
    const answer = await askAfterTalk(chat, `${told}\n[${question}]`, form, aside, limit.signal)
    limit.met()
    return answer
  }
  return {
    ask,
    isSure: async (question) => yesOrNo(await ask(question, 'Answer yes or no.')) === true,
    isOver: () => generation.stopped || latestWork(chat)[0] !== before.work[0],
  }
}

async function deedsFor(turn: UnderstoodTurn, before: Before, signal: AbortSignal): Promise<Deed[] | null> {
  const { chat, text } = turn
  const mended = withWordMended(before.line, text, before.wish.holdsThings === true || isCounted(before))
  const right = mended && !isRemoval(before) ? lineIn(mended, before, text, chat) : null
  if (right) return inItsPlace(right, before, chat)
  const asking = askingAbout(turn, before, signal)
  const kind = kindIn(await asking.ask(kinds, 'Answer with one number.'))
  // "I've got rice", right after the oil, is said of another line of the list.
  const isOfIt = sharesWord(before.line, text)
  const isOfOther = !isOfIt && sharesWord(textsThere(), text)
  if (kind === 'other' || asking.isOver() || (isOfOther && kind !== 'more')) return null
  // "No wine" leaves the crisps.
  if (kind === 'taken back' && !(isOfIt && holdsSeveral(before))) return takenBack(text, before, asking)
  // "Kaffee hab ich noch" adds none to a list that has it.
  const isOfList = isOfIt && before.wish.holdsThings
  const isBeside = kind === 'more' || (kind === 'changed' && !isOfList && isMore(text))
  return writtenAnew(turn, before, asking, isBeside)
}

/** The order is done, and what was done before is taken back for it. */
function inItsPlace(order: Ordered, { work }: Before, chat: Chat): Deed[] {
  const [deed, ...others] = deedsOf([order], chat)
  return [Object.assign(deed!, { makesRoom: () => takeBack(work) }), ...others]
}

async function takenBack(text: string, { line }: Before, { isSure, isOver }: Asking): Promise<Deed[] | null> {
  // "Nice one" takes nothing back, whatever a model says.
  if (!sharesWord(line, text) && !refuses(text, line) && !pointsToIt(text) && !gaveBack.test(text)) return null
  if (!(await isSure(gone)) || isOver()) return null
  const understanding = { intent: 'undo' as const, takesBack: true as const, what_user_wants: text, requirements: [] }
  return [{ text, understanding }]
}

/** The line as it reads now, or one more beside it. */
async function writtenAnew(
  { chat, text }: UnderstoodTurn,
  before: Before,
  { ask, isSure, isOver }: Asking,
  isBeside: boolean,
): Promise<Deed[] | null> {
  const order = lineIn(await ask(isBeside ? another : anew, 'Answer with one line.'), before, text, chat, isBeside)
  if (!order || isOver()) return null
  const now = lineOf(order, before)
  // "My sister reads 50" is no goal of the user's, and "la de Hugo 29" leaves the size of Martina.
  const others = othersIn(text).filter((name) => !sharesWord(before.line, name))
  // "Für Oma noch Zwieback" is a thing of the list all the same.
  const isThing = isBeside && before.wish.holdsThings
  if (!isThing && others.some((name) => !sharesWord(now, name))) return null
  // "No eggs for Leo" comes beside "No nuts for Leo".
  // "It's at my brother's now" tells of the same key.
  const isOfOthers =
    (others.length > 0 || (refusesThing(text) && !beginsAnew(text))) &&
    !says(text, 'changed') &&
    !refuses(text, before.line)
  if (!isBeside && !isOfOthers && isSameThing(order, before, text)) {
    const isPlain = losesNothing(order, before, text) && !speaksOfMore(text, `${before.line} ${now}`)
    const isReplaced = isPlain || (await isSure(replaced(now)))
    if (isOver()) return null
    if (isReplaced) return inItsPlace(order, before, chat)
  }
  return deedsOf([order], chat)
}

/** What changes nothing comes first: a weak model that guesses says “1”. */
const kinds = `What is that to what was kept?
1: nothing, it's a remark, an answer, thanks or another matter
2: it puts it right: a number, a name or a thing in it is another one
3: it isn't wanted any more, and is to be as it was before
4: it adds one more of that kind`
const anew = 'Write what the app has kept once more, as it reads now. Copy all that stays the same.'
const another = 'Write such a line for what is added now, without what was kept before.'
const gone = 'Is what was kept to be deleted again? A remark, praise or an answer deletes nothing.'
const replaced = (line: string) => `Is “${cut(line, 300)}” to stand there instead of it? If both are right, answer no.`

function kindIn(reply: string): 'other' | 'changed' | 'taken back' | 'more' {
  const [number, ...others] = new Set(reply.match(/\d+/g) ?? [])
  if (reply.length > longest || others.length > 0) return 'other'
  return ({ 2: 'changed', 3: 'taken back', 4: 'more' } as const)[Number(number)] ?? 'other'
}

const textsThere = (): string =>
  liveNotes(state.notes74)
    .flatMap(({ title, text }) => [title, text])
    .join('\n')

const holdsSeveral = ({ line }: Before): boolean => /[,，、;]/.test(line)
