import { timesIn } from '#rules/asks/reminder-asks'
import { wordsShared } from '#rules/language/titles'
import { numberWords } from '#rules/records/amounts'
import { sitesIn } from '#rules/safety/reach'
import { isQuestion, statesMore } from '#wishes/answers'
import { isChore, isInfinitive } from '#wishes/chores'
import { othersIn } from '#wishes/kin'
import { eachSayingOf, saying, sayingFirst, sayingOf } from '#wishes/patterns'
import { firstOf, folded, is, type Mark, type Piece, said, says } from '#wishes/said'
import { firstWord, isToldAsOrder, verbs } from '#wishes/told'
import type { Found } from '#wishes/wish'

/** What a message says one after the other: "Remind me at 6 to call mum", "how long do I roast a chicken?" */
export function clausesOf(message: string): string[] {
  const { text, pieces } = said(message)
  const borders = pieces.filter(
    (piece, at) =>
      endsSentence(piece) ||
      (isLink(piece) && begins(pieces.slice(at + 1), text)) ||
      (soThen.test(piece.text) && is(pieces[at + 1], 'asks') && !is(pieces[at + 1], 'tells', 'could')) ||
      (is(piece, 'end') && tellsFigureNow(pieces.slice(at + 1)) && isQuestion(text.slice(0, piece.start))),
  )
  const clauses = [0, ...borders.map(({ end }) => end)].map((start, at) => {
    const border = borders[at]
    const end = border && endsSentence(border) ? border.end : (border?.start ?? text.length)
    // "… and also, who painted it?"
    const last = pieces.findLast((piece) => piece.end <= end && piece.start >= start)
    return border && is(last, 'and')
      ? text.slice(start, last!.start).replace(/[,，、\s]+$/, '')
      : text.slice(start, end).trim()
  })
  return clauses.filter((clause) => /[\p{L}\p{N}]/u.test(clause))
}

/** “Thanks! Did it work?” asks, though thanks stand before it as in an order. */
export const statesSomething = (text: string): boolean =>
  statesMore(text) && clausesOf(text).some((clause) => statesMore(clause))

const endsSentence = ({ marks, text }: Piece) => marks.has('end') && !/[,，、:：-]/.test(text)
/** "78530 on the clock so how far did I drive", and neither "so do I" nor "so is she" */
const soThen = /^(?:so|also|entonces|alors|donc|quindi|allora|então|entao)$/i
const isLink = ({ marks, text }: Piece) => marks.has('and') || (marks.has('end') && !/[:：-]/.test(text))

/** "… and also whats 30% of 85?" asks anew, and "…, milk and bread" only goes on. */
function begins(pieces: readonly Piece[], text: string): boolean {
  const first = pieces.find((piece) => !is(piece, 'and', 'please', 'time'))
  if (is(first, 'asks') && goesOn.test(text.slice(first!.start))) return false
  return is(first, 'asks', 'could', ...verbs) || asksAtEnd(pieces[0], text) || asksInChinese(pieces)
}

/** "How much do I have to lose, today 73.9" asks, and tells what is to be logged. */
const tellsFigureNow = (rest: readonly Piece[]): boolean =>
  (['time', 'amount'] as const).every((mark) => rest.some((piece) => is(piece, mark))) &&
  rest.every((piece) => is(piece, 'time', 'amount', 'end') || (is(piece, 'little', 'did') && !is(piece, 'asks')))

/** "Pris avec le café, c'est grave ?", "presa due volte, è pericoloso?": only its sign tells it from a statement. */
const asksAtEnd = (first: Piece | undefined, text: string) =>
  is(first, 'tells') && /^[^.,;!?]*[?？]\s*$/.test(text.slice(first!.start))

/** "An app, where I can write down my weight", "… viene il tecnico e devo essere a casa", and neither "where can I" nor "devo pagare?" */
const goesOn = new RegExp(`^(?:${sayingOf('whereOne')})(?!\\p{L})[^?]*$`, 'iu')

/** "…,鸡蛋要煮多久?" has its question word behind. */
function asksInChinese(pieces: readonly Piece[]): boolean {
  const end = pieces.findIndex((piece) => is(piece, 'end'))
  return pieces.slice(0, end).some((piece) => is(piece, 'asks') && /\p{Script=Han}/u.test(piece.text))
}

/** A question of its own, which the order beside it doesn't answer. */
export const asksBeside = (clause: string, message: string) =>
  (isQuestion(clause) &&
    !isToldAsOrder(clause) &&
    !couldWe.test(clause) &&
    !isReason(clause, message) &&
    !tellsWhenNow(clause)) ||
  tellsBeside(clause, message)

/** "Taken. Can we make it half eight instead?" */
const couldWe = sayingFirst('couldWe')

/** "They rang, ist jetzt um 16 Uhr" has left out what is at that hour. */
function tellsWhenNow(clause: string): boolean {
  const [first, second] = said(clause).pieces
  return is(first, 'tells') && is(second, 'changed') && says(clause, 'time') && !/[?？]\s*$/.test(clause)
}

/** "…, que dejé propina" and "…, q no tengo clase" say why, and only "¿qué …?" asks. */
const isReason = (clause: string, message: string) =>
  /^(?:que|q no)\s/i.test(clause) && !/[?？]\s*$/.test(clause) && message.trim().indexOf(clause) > 0

/**
 * "Set a timer, and tell me what 15% of 80 is", "Draw a cat, and explain the tides". "Read my mails, and tell me who is coming"
 * and "Wake me at 7, and tell me how the weather is" are one wish.
 */
function tellsBeside(clause: string, message: string): boolean {
  const [first, second, ...others] = said(clause).pieces.filter((piece) => !is(piece, 'and', 'please'))
  // Clause by clause: the rest of a long message would be another text for each of them, and read anew.
  const before = clausesOf(message).filter((one) => !clause.includes(one))
  // "Tell me again in an hour" and "ask me again in 15" want to be reminded.
  if (is(first, 'tell', 'words') && says(clause, 'again') && says(clause, 'time', 'when', 'amount')) return false
  // So does "tell me to bring the keys".
  if (is(first, 'tell') && second && isInfinitive(second) && isChore([second, ...others])) return false
  const isOfOther = says(clause, 'every', 'watch') || (!before.some(isDeed) && says(message, ...lookedInto))
  if (isOfOther || isToldThen(clause, before)) return false
  if (is(first, 'tell') && is(second, 'asks')) return !says(clause, ...oneWish)
  // "La" is an article as well.
  const isSame = is(second, 'article') ? others.every((piece) => is(piece, 'stored', 'end')) : is(second, 'it')
  return is(first, 'words') && !isSame && !(isWriting(first) && !is(second, 'some', 'toMe'))
}
const isWriting = (piece: Piece | undefined) => is(piece, 'make')
const lookedInto: readonly Mark[] = [
  ...(['site', 'mail', 'calendar', 'stored', 'search', 'read', 'page', 'open', 'every', 'watch', 'research'] as const),
]
const oneWish: readonly Mark[] = ['it', 'when', 'time', 'own', 'wrote', 'person']

/** It finds nothing out that could be told: "Remind me to open the window", "Put the site on my list" */
const isDeed = (clause: string) => is(firstWord(clause), ...deeds)
const deeds: readonly Mark[] = [
  ...(['remind', 'alarm', 'put', 'take', 'keep', 'know', 'drop', 'count', 'draw', 'picture', 'film'] as const),
]

/** "Wake me at 7, and tell me a joke", "At noon read me the news, and give me a recipe". A reminder tells its own words. */
function isToldThen(clause: string, before: readonly string[]): boolean {
  const isSaid = (...marks: readonly Mark[]) => before.some((one) => says(one, ...marks))
  if (!isSaid('time', 'when', 'alarm') || isSaid('remind')) return false
  return isSaid('alarm') ? says(clause, ...ofItsDay) : !before.some(isDeed)
}
const ofItsDay: readonly Mark[] = ['sky', 'fresh', 'price', 'joke', 'curio']

/** "Tell me", "explícame", "erklär mir": behind "Remind me to write Tom", "and explain the delay" is a part of the thing. */
const isToldUser = (clause: string) => toUser.test(clause.split(/\s+/, 3).join(' '))
const toUser = /(?:^|[\s-])(?:me|mir|moi)(?!\p{L})|[aeim]m[ei](?!\p{L})|我/iu

/** An order and what is asked beside it, where the words leave no doubt which is which. */
export function inTwo(message: string): { ordered: string; asked: string } | null {
  const clauses = clausesOf(message)
  const isAsked = (clause: string) =>
    asksBeside(clause, message) && !isShort(clause) && (isQuestion(clause) || isToldUser(clause))
  const asked = clauses.filter(isAsked)
  const ordered = clauses.filter((clause) => !isAsked(clause))
  return asked.length > 0 && ordered.length > 0 ? { ordered: ordered.join(', '), asked: asked.join(' ') } : null
}

/** The part of a message that holds an order, by the words that the order has taken from it. */
export function clauseOf(found: Found, message: string): string {
  const clauses = clausesOf(message)
  // "At 6:45, no, at 7" is one order.
  if (!clauses.some((clause) => asksBeside(clause, message))) return message
  const values = Object.values(found).join(' ')
  const words = wordsOf(values)
  // "Is there a class on Thursday? school.example, thanks": the site is where it is to be found out.
  const ofSite = found.site ? clauses.filter((clause) => sitesIn(clause).length > 0) : []
  if (ofSite.length > 0 && !ofSite.some((clause) => isToldAsOrder(clause) || says(clause, 'open'))) return message
  const isAsked = (clause: string) => asksBeside(clause, message)
  const named = clauses.filter((clause) => wordsOf(clause).some((word) => words.includes(word)))
  // "How much weight do I have to lose, today 73.9": the figure tells which of them is logged.
  const figured = named.every(isAsked)
    ? clauses.filter((clause) => !isAsked(clause) && sharesFigure(clause, values))
    : []
  if (figured.length === 1) return figured[0]!
  // "Was hab ich morgen, und wann muss ich los?", of which a model has ordered "tomorrow"
  const held = named.length > 0 ? named : clauses.filter((clause) => namesSameTime(clause, values))
  // "Draw a poster and write a big SALE at the top": the picture has that.
  // So has a reminder to write Tom "and explain the delay".
  const isPart = (clause: string) =>
    isHeld(clause, words) &&
    (isWriting(firstOf(said(clause).pieces, 'and')) || !(isQuestion(clause) || isToldUser(clause)))
  // "Zeichne eine Katze" may be ordered as "a cat".
  const told = (held.length > 0 ? held : clauses).filter((clause) => !asksBeside(clause, message) || isPart(clause))
  if (told.length > 0) return told.join(', ')
  return held.length === 1 ? held[0]! : message
}

/**
 * The question that a look-up answers: "I want to ring that nurse, what was her number?", for which a model has ordered "Bronwen". Null where another
 * part names it, or it may be one of several.
 */
export function questionFor(found: Found, message: string): string | null {
  const clauses = clausesOf(message)
  const values = Object.values(found).join(' ')
  const named = clauses.filter((clause) => wordsShared(values, clause) > 0 || namesSameTime(clause, values))
  // "What have I got tomorrow" is a look-up itself, and no question beside one.
  const mayAsk = (clause: string) =>
    is(firstOf(said(clause).pieces, 'and'), 'asks', 'agenda') || asksBeside(clause, message)
  const [meant, ...others] = named.length > 0 ? named : clauses.filter(mayAsk)
  return clauses.length > 1 && meant && others.length === 0 && asksBeside(meant, message) ? meant : null
}

function sharesFigure(clause: string, values: string): boolean {
  const figures: readonly string[] = values.match(figure) ?? []
  return (clause.match(figure) ?? []).some((one) => figures.includes(one))
}
const figure = /\d+(?:[.,]\d+)*/g

function namesSameTime(clause: string, values: string): boolean {
  const timesOf = (text: string) => timesIn(text).map(({ said }) => JSON.stringify(said))
  const times = timesOf(values)
  return times.length > 0 && timesOf(clause).some((time) => times.includes(time))
}

/** Not only the "the" and "with" of it. */
function isHeld(clause: string, words: readonly string[]): boolean {
  const own = wordsOf(clause)
  return own.filter((word) => words.includes(word)).length > own.length / 2
}

/** "Right?" and "ok for you?", and neither "is it bad?" nor "normal?" A Chinese sign is a word of its own. */
export function isShort(clause: string): boolean {
  const { pieces } = said(clause)
  const least = pieces.length > 2 ? 3 : 4
  const asksMore = !wantsNod.test(clause) && pieces.some(({ marks, text }) => marks.size === 0 && text.length >= least)
  return clause.replace(/\p{Script=Han}/gu, '___').length <= 12 && !asksMore
}

const wantsNod = new RegExp(`^(?:${eachSayingOf('wantsNod')})\\W*$`, 'iu')

/** A message without the clauses that were carried out. */
export function restOf(message: string, done: readonly string[]): string {
  const left = clausesOf(message).filter((clause) => !done.some((one) => one.includes(clause)))
  return left.join(' ') || message
}

/** A part of a message, with how much of it the orders have taken up, and how much is left. */
interface Part {
  text: string
  held: number
  left: number
  /** It has somebody, or a number, of whom it may tell something. */
  isOfOne: boolean
}

/**
 * What a message tells beside the orders that were carried out, by the words that these have taken: "I can't have dairy any
 * more", "size 37 now", and nothing of "Oat milk on my list, please". It counts words and knows no verbs, so that it holds for any
 * language.
 */
export function toldBeside(message: string, done: readonly string[]): string {
  const { text, pieces } = said(message)
  // "He's called Birba, not Barba": what is right now was said of what is to be forgotten.
  if (done.some((one) => one.startsWith('```forget')) && pieces.some((piece) => is(piece, 'not', 'no'))) return text
  const parts = weighed(message, done)
  // In a language that isn't known here, this alone tells where the order stands.
  const most = parts.reduce((one, other) => (other.held - other.left / 9 > one.held - one.left / 9 ? other : one))
  const ordered = parts.filter(({ text, held }) => held > 0 && (isToldAsOrder(text) || says(text, 'remind')))
  // "Oh wait, Dev's allergic to peanuts" takes them off a list, and tells more than that.
  const isOrder = (part: Part) =>
    ordered.length > 0 ? ordered.includes(part) : part === most && part.left <= 2 * part.held
  // "My passport expires on 3 May, remind me": the order stands alone, and the rest tells something of the user's own.
  const isStated = ({ text, held }: Part) =>
    held > 0 &&
    !isToldAsOrder(text) &&
    ofMine.test(text) &&
    parts.some((one) => one.held + one.left === 0 && says(one.text, 'remind'))
  const isMore = (part: Part) =>
    !isOrder(part) &&
    part.left > (part.isOfOne ? 0 : 1) &&
    (part.left > part.held || (part.isOfOne && ordered.length > 0 && part.left === part.held))
  const tells = (part: Part) =>
    (isMore(part) ||
      ofSomebody.test(part.text) ||
      tellsHabit(part.text) ||
      (!isOrder(part) && tellsOfLife(part.text))) &&
    !isAsked(part.text) &&
    !is(firstOf(said(part.text).pieces, 'and'), 'turn')
  return parts
    .filter((part) => isStated(part) || tells(part))
    .map(({ text }) => text)
    .join(' ')
}

/** The parts of a message, each by the words that say something. */
function weighed(message: string, done: readonly string[]): Part[] {
  const { text, pieces } = said(message)
  const borders = pieces.flatMap((piece, at) => {
    // "At 12. Being a carpenter …": the full stop belongs to the time.
    if (is(piece, 'end') || (is(piece, 'time') && /[.!。]$/.test(piece.text))) return piece.end
    // "I work on Saturdays so remind me …"
    const begins = is(piece, 'since', 'remind') || (is(piece, 'and') && is(pieces[at + 1], 'own', 'person'))
    return begins ? piece.start : []
  })
  const brackets = Array.from(text.matchAll(inParts), ({ index }) => index)
  const starts = [0, ...borders, ...brackets].sort((one, other) => one - other)
  const taken = new Set(stemsOf(done.join(' ')))
  return starts.map((start, at) => {
    const end = starts[at + 1] ?? text.length
    const within = pieces.filter((piece) => piece.start >= start && piece.end <= end)
    const words = within.filter((piece) => !is(piece, ...saysLittle))
    const isHeld = (piece: Piece) => stemsOf(piece.text).some((stem) => taken.has(stem))
    const part = text.slice(start, end)
    if (start > 0 && isTail(part, done) && isSaidOfThing(part, within, words))
      return { text: part, held: 0, left: weightOf(words), isOfOne: true }
    const held = words.filter(isHeld)
    const left = words.filter((piece) => !isHeld(piece))
    return { text: part, held: weightOf(held), left: weightOf(left), isOfOne: within.some(isSubject) }
  })
}
/** "My knees are bad so make it 5 km" */
const inParts = /[()（）\n]|(?<=\s)(?:so|also|así que|asi que|du coup|donc|quindi|então|entao)\s/gi
const ofMine = new RegExp(`(?<!\\p{L})(?:${sayingOf('ofMine')})\\s`, 'iu')
/**
 * Who somebody is, what they never eat or drink and what the user hates is said in one or two words, which the order may have taken up as well: "her drops
 * (the cat)", "la zia non beve più".
 */
const ofSomebody = new RegExp(`^(?:${sayingOf('whoItIs')})(?!\\p{L})|${saying('saidOfOne').source}`, 'iu')

/** "Mum always wants decaf, add that": the order has taken the coffee, and for whom it is holds next time, too. */
const tellsHabit = (text: string) => says(text, 'always') && othersIn(text).length > 0 && !isToldAsOrder(text)

/** "Leo turns 7 on the 3rd, remind me the day before": the reminder may say so as well, and is gone by then. */
const tellsOfLife = (text: string) => (lasting.test(text) || ofLife.test(inFigures(text))) && !isToldAsOrder(text)
/** "Nove anni", as it is dictated */
const inFigures = (text: string) =>
  text.replace(/\p{L}+/gu, (word) => {
    const value = numberWords.get(word.toLowerCase()) ?? 0
    return value > 1 ? String(value) : word
  })
const [lasting, ofLife] = [saying('lasts'), saying('ofLife')]

/** "Es alérgico …" tells, though it begins like a question. */
const isAsked = (text: string) => isQuestion(text) && (/[?？]\s*$/.test(text) || !is(firstWord(text), 'tells'))

/** What may stand beside any order: "please", "tomorrow", "it's important", "before I forget". */
const saysLittle: readonly Mark[] = [
  'little',
  'please',
  'thanks',
  'end',
  'time',
  'when',
  'and',
  'urges',
  'list',
  'praise',
  'too',
  'it',
  'article',
  'remind',
  'yes',
  'no',
  'not',
  'more',
  'again',
  'asks',
  'put',
  'count',
  'keep',
  'know',
  'same',
  'clock',
  'done',
]
const isSubject = (piece: Piece) => is(piece, 'own', 'person', 'tells', 'amount') || isCode(piece)
/** "E5", "AAA" */
const isCode = ({ text }: Piece) => /^\p{Lu}*\d|^\p{Lu}{2,}$/u.test(text)

/** Where words alone have set a reminder, it has taken all that follows: "… the groomer, Bruno is afraid of other dogs". */
const isTail = (part: string, done: readonly string[]) => {
  const bare = part.replace(/[\s,.!;]+$/, '').trim()
  return (
    bare !== '' && done.some((one) => !one.startsWith('```list') && one.includes(bare) && !one.includes(`\n${bare}`))
  )
}

/** And not one more thing to be done, as in "call Ann, feed the cat". */
function isSaidOfThing(part: string, within: readonly Piece[], words: readonly Piece[]): boolean {
  const first = firstWord(part)
  if (is(first, 'chore', ...verbs) || within.some((piece) => is(piece, 'and'))) return false
  const isNumbered = within.some((piece) => is(piece, 'amount') || isCode(piece))
  return weightOf(words) > (within.some((piece) => is(piece, 'tells', 'person')) ? 0 : isNumbered ? 1 : 2)
}

/** Of Chinese, what isn't known is one piece. */
const weightOf = (pieces: readonly Piece[]) =>
  pieces.reduce((sum, { text }) => sum + (/\p{Script=Han}{4}/u.test(text) ? 2 : 1), 0)

const stemsOf = (text: string): string[] =>
  (folded(text).match(/\p{Script=Han}|[\p{L}\p{N}]+/gu) ?? []).map((word) => word.slice(0, 5))

/**
 * "Explain it without running it", "Hold on, what does it do?": no command runs then. "My tests don't run" complains, and "Wait, run
 * it again" orders it.
 */
export function refusesToRun(message: string): boolean {
  const { pieces } = said(message)
  const isFirst = (before: Piece | undefined) =>
    !before || (is(before, 'end', 'little', 'please', 'and', 'when') && !is(before, 'own', 'it', 'tells'))
  if (pieces.some((piece, at) => is(piece, 'unrun') || (is(piece, 'leaves') && isFirst(pieces[at - 1])))) return true
  return (
    is(firstOf(pieces), 'holds') && !clausesOf(message).some((clause) => says(clause, 'run') && isToldAsOrder(clause))
  )
}

/** What is asked beside the clauses that were carried out. */
export function askedBeside(message: string, done: readonly string[]): string {
  // "Look at choir.example, who sings on Sunday" asks that site.
  const isOfSite = (clause: string) =>
    !/[?？]$/.test(clause) && message.includes(`, ${clause}`) && done.some((one) => sitesIn(one).length > 0)
  const left = clausesOf(message).filter(
    (clause) =>
      !done.some((one) => one.includes(clause)) && asksBeside(clause, message) && !isShort(clause) && !isOfSite(clause),
  )
  return left.join(' ')
}

const wordsOf = (text: string): string[] =>
  (folded(text).match(/\p{Script=Han}|[\p{L}\p{N}]{3,}/gu) ?? []).map((word) => word.slice(0, 5))
