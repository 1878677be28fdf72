import { lastSaid } from '#chats/latest-answer'
import { surelyOwn } from '#chats/others-words'
import { latestWork, takeBack } from '#chats/take-back'
import { guard } from '#core/guard'
import type { Chat, Message } from '#core/records'
import { state } from '#core/state'
import { doneOnce } from '#memory/done-once'
import { oneMore } from '#memory/goal-progress'
import { withHalves } from '#memory/log-words'
import { liveNotes } from '#memory/notes'
import { askAfterTalk } from '#models/small-calls'
import { deadline } from '#relay/deadline'
import { yesOrNo } from '#rules/answers/yes-or-no'
import { amountsIn, numberWords } from '#rules/records/amounts'
import { cut, oneLine } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import type { UnderstoodTurn } from '#talk/turn-record'
import { sharesWord } from '#turn/asked-first'
import { withWordMended } from '#turn/mended-word'
import { isSteered } from '#turn/of-own-words'
import { isOfUser } from '#turn/of-user'
import { laterDay } from '#understand/later-day'
import { saysBye, saysInPassing, saysThanks, wantsWords } from '#wishes/answers'
import { deedsOf, ordersIn, shareSaid, type Written } from '#wishes/blocks'
import { othersIn } from '#wishes/kin'
import { saying } from '#wishes/patterns'
import { type Ordered, read, wishesIn } from '#wishes/read'
import { is, type Piece, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import { negates, partsIn } from '#wishes/told'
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

/** What the app has done last in a chat, where one tap takes it back. */
interface Before extends Ordered {
  /** The column that says what was kept, or was changed to. Without it, it stands in the user's sentence. */
  column?: string
  /** What it says, as a model is shown it. */
  line: string
  /** Nothing else was said since. */
  isLast: boolean
  /** Its way back. */
  work: ReturnType<typeof latestWork>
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

/** What the words alone order, where it's the same kind of thing. */
function orderIn(text: string, { wish }: Written, chat: Chat): Ordered | null {
  const [order, ...others] = read(text, chat).sure
  return order?.wish === wish && others.length === 0 ? order : null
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
  return !isOther && (isLast || goesOn || sharesWord(line, text))
}

async function deedsFor(turn: UnderstoodTurn, before: Before, signal: AbortSignal): Promise<Deed[] | null> {
  const { chat, text, generation } = turn
  const deed = isRemoval(before) ? 'taken off' : 'kept'
  const told = `The user has said: “${cut(before.clause, 300)}”\nThe app has ${deed}: “${cut(before.line, 300)}”\nNow the user says: “${text}”`
  const { aside } = PATIENCE.page
  const ask = async (question: string, form: string) => {
    const limit = deadline(aside, signal)
    const answer = await askAfterTalk(chat, `${told}\n[${question}]`, form, aside, limit.signal)
    limit.met()
    return answer
  }
  // Nobody could bring back what is deleted here, and a weak model that guesses takes "no worries" for a refusal.
  const isSure = async (question: string) => yesOrNo(await ask(question, 'Answer yes or no.')) === true
  // At home an answer takes its time, and meanwhile something else may have been done.
  const isOver = () => generation.stopped || latestWork(chat)[0] !== before.work[0]
  const inItsPlace = (order: Ordered): Deed[] => {
    const [deed, ...others] = deedsOf([order], chat)
    return [Object.assign(deed!, { makesRoom: () => takeBack(before.work) }), ...others]
  }
  const mended = withWordMended(before.line, text, before.wish.holdsThings === true || isCounted(before))
  const right = mended && !isRemoval(before) ? lineIn(mended, before, text, chat) : null
  if (right) return inItsPlace(right)
  const kind = kindIn(await ask(kinds, 'Answer with one number.'))
  // "I've got rice", right after the oil, is said of another line of the list.
  const isOfIt = sharesWord(before.line, text)
  const isOfOther = !isOfIt && sharesWord(textsThere(), text)
  if (kind === 'other' || isOver() || (isOfOther && kind !== 'more')) return null
  // "No wine" leaves the crisps.
  if (kind === 'taken back' && !(isOfIt && holdsSeveral(before))) {
    // "Nice one" takes nothing back, whatever a model says.
    if (!isOfIt && !refuses(text, before.line) && !pointsToIt(text) && !gaveBack.test(text)) return null
    if (!(await isSure(gone)) || isOver()) return null
    const understanding = { intent: 'undo' as const, takesBack: true as const, what_user_wants: text, requirements: [] }
    return [{ text, understanding }]
  }
  // "Kaffee hab ich noch" adds none to a list that has it.
  const isOfList = isOfIt && before.wish.holdsThings
  const isBeside = kind === 'more' || (kind === 'changed' && !isOfList && isMore(text))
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
    if (isReplaced) return inItsPlace(order)
  }
  return deedsOf([order], chat)
}

/** “No eggs for Leo”, where “the cereals without gluten” are the ones that were meant */
const refusesThing = (text: string): boolean => said(text).pieces.some((piece) => is(piece, 'not') && negates(piece))

/** “No wait 7, I forgot the nap” puts a number right, where “no eggs for Leo” names another thing. */
function beginsAnew(text: string): boolean {
  const [first, next, ...rest] = said(text).pieces
  return is(first, 'no') && is(next, 'mend', 'end', 'amount', 'time') && !rest.some((piece) => is(piece, 'not'))
}

const putsOff = ['mend', 'take', 'quit', 'drop', 'undo'] as const
const refusals = ['no', 'not', ...putsOff] as const

/** "Devolvi, apertava", of a coat that was bought */
const gaveBack = saying('gaveBack')

const pointsToIt = (text: string): boolean =>
  said(text).pieces.some((piece, at, all) => {
    // "Not easy in this town"
    const isLeading = is(piece, 'article') || (is(piece, 'these') && all[at + 1] && !is(all[at + 1], 'little', 'end'))
    return is(piece, 'it') && !isLeading
  })

/**
 * "Nah", "better not", "I don't need any" and "no wine" refuse what was kept. "No rush", "kein Problem" and "no eggs for Leo" only hold such
 * a word.
 */
const refuses = (text: string, line: string): boolean =>
  partsIn(said(text).pieces).some((part) =>
    part.some((piece, at) => {
      // "Nada mal", and "the other one"
      if (is(piece, ...putsOff)) return !is(part[at - 1], 'not') && !is(piece, 'other')
      if (!is(piece, 'no', 'not')) return false
      const isAlone = part.every((one) => is(one, 'no', 'not', 'little'))
      // "Nah, I have some", "the bread doch nicht", and neither "nicht so schlimm" nor "ist nicht so mein Ding"
      const isFirst = at === 0 && is(part[1], 'no', 'not', 'little')
      const isPlain = !is(piece, 'not') && (isFirst || at === part.length - 1)
      if (isAlone || isPlain || part.some((one) => is(one, 'urges') && is(one, 'little'))) return true
      const isThing = (one: Piece) => isUnknown(one) || is(one, 'amount', 'time')
      const { text: thing = '' } = part.slice(at + 1).find(isThing) ?? part.slice(0, at).findLast(isThing) ?? {}
      return thing !== '' && (sharesWord(line, thing) || line.toLowerCase().includes(thing.toLowerCase()))
    }),
  )

const isUnknown = ({ marks }: Piece): boolean => marks.size === 0
const isNamed = (piece: Piece): boolean => isUnknown(piece) && /^\p{Lu}\p{Ll}/u.test(piece.text)

/** "Peter schafft 12", "the shed is 2204": it may be another one that has this number. */
const speaksOfMore = (text: string, line: string): boolean =>
  said(text).pieces.some((piece, at, all) => {
    const before = all[at - 1]
    const isLed = is(before, 'article', 'own') && !is(before, 'tells')
    const isThing = isNamed(piece) || (isUnknown(piece) && isLed)
    return isThing && !sharesWord(line, piece.text)
  })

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

/** "And 4 for coffee", "the same for the dog", "another one" */
const isMore = (text: string): boolean =>
  !says(text, 'not', 'no') && (is(said(text).pieces[0], 'and') || says(text, 'too', 'same') || oneMore.test(text))

/** "6,5" is "6.5". */
const numbersIn = (text: string): string[] =>
  (text.match(/\d+(?:[.,:]\d+)*/g) ?? []).map((number) => number.replace(',', '.'))
/** "Another one" may be written as "1". */
const numbersSaid = (text: string): string[] => [
  ...numbersIn(text),
  ...(oneMore.test(text) ? ['1'] : []),
  ...(text.toLowerCase().match(/\p{L}+/gu) ?? []).map((word) => String(numberWords.get(word))),
]

/** 55521, for 55512 and "521 at the end" */
const endsMended = (number: string, line: string, text: string): boolean =>
  numbersIn(text).some(
    (end) =>
      end.length > 1 &&
      number.length > end.length &&
      number.endsWith(end) &&
      numbersIn(line).some((old) => old.length === number.length && old.startsWith(number.slice(0, -end.length))),
  )
const lastOf = (end: string) => (number: string) => number.slice(-end.length)

/** Those that a line can't do without: "sat down for 10 min, now it's 126/82" has ten minutes beside what was measured. */
function numbersMeant(text: string): string[] {
  const spans = amountsIn(text).filter(({ of }) => of === 'time')
  const others = spans.reduceRight((left, { start, end }) => `${left.slice(0, start)} ${left.slice(end)}`, text)
  return numbersIn(/\d/.test(others) ? others : text)
}

/** What a model has written, where it holds nothing but what was said, all numbers that were said now, and something new. */
function lineIn(reply: string, before: Before, said: string, chat: Chat, isBeside = false): Ordered | null {
  const text = withHalves(said)
  const { wish, found, clause, line, column } = before
  const bare = reply
    .replace(/```\w*/g, '')
    .trim()
    .replace(/^["“„«]|["”“»]$/g, '')
  // "Noch eins" is the same once more.
  const isOnce = isCounted(before) && doneOnce(bare, text) !== null
  if (!bare || bare.includes('\n') || (bare === line && !isOnce)) return null
  const mended = numbersIn(bare).filter((number) => endsMended(number, line, text))
  // "Und nen Tee", "and some toast": where no number is said, it is one.
  const isOne = isCounted(before) && numbersIn(text).length === 0
  const known = [...mended, ...numbersSaid(`${line} ${text}`), ...(isOne ? ['1'] : [])]
  const isSaid = numbersIn(bare).every((one) => known.includes(one))
  const isWhole = numbersMeant(text).every((one) => [...numbersIn(bare), ...mended.map(lastOf(one))].includes(one))
  // "Drank a glass", without a number, would only look up how many there were.
  if (!isOnce && wish.reads?.({ ...found, ...(column && { [column]: bare }) })) return null
  const heard = [clause, line, ...mended].join(' ')
  if (!isSaid || !isWhole || shareSaid({ wish, found: { what: bare } }, text, heard) < 1) return null
  // "Rather by August" leaves the goal as it is called.
  const until = found.until && laterDay(text, '', found.until)
  const isOther = !sharesWord(line, bare)
  if (until && until !== found.until && !isOther) return { wish, found: { ...found, until }, clause: text }
  // Some write the user's whole sentence.
  const ordered = orderIn(bare, before, chat)
  if (!column) return ordered
  // "And renew the licence by June", behind the rent, has a day of its own, or none.
  const about = isOther && found.until ? { ...found, until: until ?? '' } : found
  const order = ordered ?? { wish, found: { ...about, [column]: bare }, clause: clause.replace(found[column]!, bare) }
  // "Oh, and eggs", right after the cheese went: what doesn't stand there is to come.
  if (isRemoval(before)) {
    const isNew = wish.unmet?.(order.found, text, chat)
    return isNew ? { ...order, found: { ...order.found, way: 'add' }, clause: text } : order
  }
  // "Tom wants crisps" adds these alone, and "no mushrooms", right behind it, is said of what was there before.
  const whole = wish.holdsThings && !isBeside ? withRest(lineOf(order, before), line, text) : ''
  if (whole === line) return null
  return whole ? { ...order, found: { ...order.found, [column]: whole } } : order
}

/** Where red wine was meant, many a model forgets the crisps. */
function withRest(now: string, line: string, text: string): string {
  const things = thingsIn(now)
  const isIn = (thing: string) => things.some((one) => one === thing || sharesWord(thing, one))
  const left = thingsIn(line).filter((thing) => !leavesOut(text) && !sharesWord(thing, text) && !isIn(thing))
  return [...things, ...left].join(', ')
}

/** "No wine", "just the crisps", "got everything except the crisps" */
const leavesOut = (text: string): boolean => says(text, ...refusals, 'except') || only.test(text)
const only = saying('only')

/** A log */
const isCounted = ({ wish }: Pick<Before, 'wish'>): boolean => wish.keeps === 'figures'

const isRemoval = ({ found }: Pick<Before, 'found'>): boolean => found.way === 'remove'

/** "4 for coffee" is no parking that was put right: where nothing of it stays, and no word says that it changes, it comes beside it. */
const isSameThing = ({ found, clause }: Ordered, { line, column }: Before, text: string): boolean =>
  refuses(text, line) || sharesWord(line, column ? found[column]! : clause)

const lineOf = ({ found, clause }: Ordered, { column }: Before): string => (column && found[column]) || clause

/** "Let's say 12" is another number of the same, "taxi back 12" may be another taxi, and "call the bank" another call. */
function losesNothing(order: Ordered, before: Before, text: string): boolean {
  const [now, line] = [lineOf(order, before), before.line].map((one) => one.toLowerCase()) as [string, string]
  if (refuses(text, before.line)) return true
  if (order.wish.holdsThings) return line.split(/[\s,]+/).every((word) => now.includes(word))
  const isSame = now.replace(/[\d.,:]+/g, '#') === line.replace(/[\d.,:]+/g, '#')
  return isSame && !sharesWord(before.line, text)
}
