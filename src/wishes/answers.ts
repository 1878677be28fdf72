import { ordinalIn } from '#rules/asks/follow-ups'
import {
  carriesKey,
  doubtsLink,
  isNamed as isDeed,
  speaksOfLink,
  speaksOfPage,
  tellsDeed,
} from '#rules/pages/acting-links'
import { normalizeUrl, withoutAddresses } from '#rules/pages/urls'
import { endsWhatFollows } from '#wishes/mended-time'
import { eachSayingOf, saying, sayingFirst, sayingOf, sayingOnly } from '#wishes/patterns'
import { firstOf, folded, is, isWordOf, type Mark, type Piece, said, says } from '#wishes/said'
import { isNegated, isToldAsOrder } from '#wishes/told'

const longest = 80

/** “Lol why is it always empty” asks, and “ah, and tomorrow too” goes on, whatever is called out before. */
export function withoutSigh(text: string): string {
  const rest = text.replace(sigh, '')
  return /\p{L}/u.test(rest) ? rest : text
}
const sigh = new RegExp(`^(?:\\s*(?:${sayingOf('sighs')})(?!\\p{L})[\\s,.!…–-]*)+`, 'iu')

/** Whether a message says this and nothing else, however often: "Yes, please do!" is a yes, and "Yes, but …" is more. */
export function saysOnly(text: string, ...marks: readonly Mark[]): boolean {
  if (text.length > longest || /[?？]\s*$/.test(text)) return false
  const { pieces } = said(withoutFaces(text))
  return (
    pieces.some((piece) => is(piece, ...marks)) && pieces.every((piece) => is(piece, ...marks, 'it', 'please', 'end'))
  )
}

/** Of "Yes, the second one", what it says yes to. */
export function behindYes(text: string): string | null {
  const { pieces } = said(text)
  const next = firstOf(pieces, 'yes')
  return is(pieces[0], 'yes') ? text.trim().slice(next?.start ?? text.length) : null
}

/**
 * Whoever waits for a yes asks these three, so that a yes, a no and thanks are the same for every question of the app.
 * `more` are the orders that agree there as well, as "Send it" does to a mail. "OK, thanks!" ends a talk and agrees to
 * nothing, unlike "Yes, thanks".
 */
export function saysYes(text: string, ...more: readonly Mark[]): boolean {
  const plain = withoutDrawl(text)
  if (!saysOnly(plain, 'yes', ...more) || saysNo(plain)) return false
  const agrees = (piece: Piece) =>
    is(piece, 'yes') ? !is(piece, 'praise') : is(piece, ...more) && !is(piece, 'little', 'and')
  return !says(plain, 'thanks') || said(plain).pieces.some(agrees)
}

/** Also "Don't run it" and "Nein, nicht senden". "No, go ahead" is none. */
export function saysNo(text: string): boolean {
  const plain = withoutDrawl(text)
  if (plain.length > longest || /[?？]\s*$/.test(plain)) return false
  const clauses: Piece[][] = [[]]
  for (const piece of said(plain).pieces) {
    if (is(piece, 'end')) clauses.push([])
    else clauses.at(-1)!.push(piece)
  }
  const refuses = (clause: readonly Piece[]) => clause.some((piece) => is(piece, ...refusals))
  const isIdle = (clause: readonly Piece[]) => clause.every((piece) => is(piece, 'it', 'please'))
  const isPlain = clauses.flat().every((piece) => is(piece, ...refusals, ...refused, 'it', 'please'))
  return isPlain && clauses.some(refuses) && clauses.every((clause) => refuses(clause) || isIdle(clause))
}
const refusals: readonly Mark[] = ['no', 'not', 'quit']
/** What is asked for, and what a no can be about. */
const refused: readonly Mark[] = ['yes', 'send', 'build', 'open', 'press', 'drop', 'take', 'run']

/** "Stop!" ends the work that asks, and "Cancel" only what it asks about. */
export const saysStop = (text: string): boolean =>
  saysOnly(text, 'quit', 'stop') && !milder.test(text) && said(text).pieces.some((one) => is(one, 'stop') || isEnd(one))
const isEnd = (piece: Piece) => is(piece, 'quit') && !is(piece, 'no', 'take')
const milder = /paus|d[eé]jalo|暂停|不用|别再/i

/** One clause says it and nothing else: "Stop, I've found it myself", "No wait, stop", and not "Stop, take the blue one instead" */
export function stopsWithReason(text: string): boolean {
  if (/[?？]/.test(text)) return false
  const clauses = clausesIn(text)
  const isStop = (clause: string) =>
    saysStop(clause) || (is(said(clause).pieces[0], 'quit') && saysOnly(clause, 'quit', 'little', 'when'))
  const isIdle = (clause: string) => saysOnly(clause, 'mend', 'little', 'please', 'yes', 'no')
  const others = clauses.filter((clause) => !isStop(clause) && !isIdle(clause))
  // "Wrong colour" tells why, and no other one.
  const orders = (clause: string) => says(clause.replace(isWrong, ' '), ...ofOrder)
  return others.length < clauses.length && clauses.some(isStop) && !others.some(orders)
}
const ofOrder: readonly Mark[] = [
  ...(['mend', 'move', 'put', 'take', 'choose', 'errand', 'open', 'search', 'make'] as const),
  ...(['press', 'fill', 'tell', 'remind', 'alarm', 'words', 'bell'] as const),
]
const isWrong = saying('wrong', 'giu')
const clausesIn = (text: string) => text.split(/[,.;:!?，。！？；：]+/).filter((clause) => clause.trim())

/**
 * Whoever was to do something by hand is through with it: "OK done, your turn", "I'm signed in now", "Continue". "Done with the laundry" is
 * said of something else.
 */
export function handsBack(text: string): boolean {
  if (text.length > longest || /[?？]\s*$/.test(text) || isNegated(text) || says(text, 'stop', 'quit')) return false
  const isBack = (clause: string) =>
    goesOn.test(clause.trim()) ||
    (says(clause, 'done', 'resume') && saysOnly(clause, 'done', 'resume', 'yes', 'little'))
  return isSignedIn.test(text) || clausesIn(text).some(isBack)
}
const goesOn = new RegExp(`^(?:${eachSayingOf('yourTurn')})$`, 'iu')
const isSignedIn = saying('signedIn')

/** "Nooo", "yesss" and "no 😅" */
const withoutDrawl = (text: string): string => withoutFaces(text).replace(/(\p{L})\1{2,}/gu, '$1')

/** "Thanks 😊": beside words, such signs only tell how it is meant. Alone they stay what they are. */
const withoutFaces = (text: string): string => (/\p{L}/u.test(text) ? text.replace(faces, ' ').trim() : text)
const faces = /(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u200d|\ufe0f)+/gu

/** Also "Ja, schick sie ab", where something is ready to be sent. */
export const saysSend = (text: string): boolean => saysYes(text, 'send')

/** "Dubois" and "the second one": the only one of several that an answer can mean, by its place from 0. */
export function placeNamed(labels: readonly string[], text: string): number | null {
  if (text.length > longest || /[?？]\s*$/.test(text)) return null
  const wordsIn = (part: string): string[] => folded(part).match(/[\p{L}\p{N}]+/gu) ?? []
  const { pieces } = said(text)
  // "And stop the one at 3", after "Which one shall I move?", is another order. "Take the first" is none.
  if (pieces.some((piece, at) => !is(piece, 'choose') && endsWhatFollows(pieces, at))) return null
  const words = pieces.flatMap((piece) => {
    if (is(piece, 'little', 'it', 'please', 'yes', 'end', 'mend')) return []
    // "The Monday one", "der am Montag"
    return wordsIn(piece.text).filter((word) => !is(piece, 'time') || !isWordOf(word, 'little', 'article'))
  })
  const isMeant = (label: string) => words.length > 0 && words.every((word) => wordsIn(label).includes(word))
  const [only, ...others] = labels.filter(isMeant)
  if (only !== undefined) return others.length === 0 ? labels.indexOf(only) : null
  // "Not the first one" and "the first and the second" name no single one.
  const isPlain = words.length < 3 && !pieces.some((piece) => is(piece, 'not', 'and'))
  // What is newest stands on top.
  const place = isPlain ? (older.test(text) ? -1 : ordinalIn(text)) : null
  const at = place && (place > 0 ? place - 1 : labels.length + place)
  return at !== null && labels[at] !== undefined ? at : null
}

const older =
  /(?<!\p{L})(?:old(?:er|est)|earli(?:er|est)|älte(?:re?|ste)[nrs]?|más antigu[oa]|plus ancien(?:ne)?|più vecchi[oa]|mais antig[oa])(?!\p{L})|更?[旧早]的/iu

/** "Great, thank you" and "Hello" ask for nothing. */
export const saysThanks = (text: string): boolean => saysOnly(text, 'yes', 'please')

/**
 * "Not that I'm counting", "you're a star" and "if it rains on Sunday" order nothing and take nothing back. "Not that I need it, take it off" goes on
 * to an order.
 */
export const saysInPassing = (text: string): boolean =>
  praisesYou.test(text) ||
  supposesOnly(text) ||
  (concedes.test(text) && !/[,;.!?]\s*\p{L}/u.test(text.replace(concedes, '')))
const praisesYou = sayingOnly('praisesYou')
const concedes = sayingFirst('concedes')

/** "If it rains on Sunday", and neither "if you can move it to Sunday" nor "if it rains, Monday" */
const supposesOnly = (text: string): boolean =>
  onlyIf.test(text) &&
  said(text).pieces.every((piece, at, all) =>
    is(piece, 'end')
      ? at === all.length - 1
      : is(piece, 'little') || !is(piece, ...verbs, 'move', 'mend', 'skip', 'done'),
  )
const onlyIf = sayingFirst('onlyIf')

/** "Are you there?" is said to whoever is silent, and speaks of no place. */
export const looksForYou = (text: string): boolean => stillThere.test(text.replace(/[¿?？]/g, ''))
const stillThere = sayingOnly('stillThere')

/** "OK, thanks!", which isn't said to a question. */
export const saysThanksAlone = (text: string): boolean => says(text, 'thanks') && saysThanks(text) && !saysYes(text)

/** "Okay, thanks, bye!" and "Thanks, good night": there is nothing to be done, learnt or gone on with. */
export function saysBye(text: string): boolean {
  // Whoever speaks two languages thanks in the one and takes leave in the other.
  const parts = text.split(between).filter((part) => part.trim())
  return parts.length > 0 && !/[?？]\s*$/.test(text) && parts.every((part) => saysOnly(part, 'bye', 'yes', 'please'))
}
/** "You're welcome, good night!" is said to thanks, and to nothing else. */
export const answersThanks = (text: string, thanks: string): boolean =>
  saysBye(thanks) &&
  text.split(between).every((part) => !part.trim() || isWelcome.test(part.trim()) || saysOnly(part, 'bye', 'thanks'))
const isWelcome = sayingOnly('welcomes')
const between = /(?:[,.!;，。！]|\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u200d|\ufe0f)+/u

const verbs: readonly Mark[] = [
  'remind',
  'alarm',
  'put',
  'take',
  'keep',
  'know',
  'drop',
  'count',
  'open',
  'search',
  'watch',
  'finish',
]

/** In Greek a question ends in what is a semicolon elsewhere. */
const asksAtEnd = /(?:[?？؟]|\p{Script=Greek}["”»]?;)\s*$/u

/** Whether a message asks something. "Can you …" and "How about …" want something done. */
export function isQuestion(whole: string): boolean {
  const text = withoutSigh(whole)
  const { marks, pieces } = said(text)
  const first = firstOf(pieces, 'and')
  // "Is Excel older?" asks, and "Do add milk" begins with such a word too.
  const isOrder = is(first, 'little') && verbs.some((verb) => marks.has(verb))
  const isAsked =
    asksAtEnd.test(text) ||
    (is(first, 'asks') && !isOrder && ![withoutSubject, doesIt].some((one) => one.test(text.trim())))
  // "Could you …, please?" wants it done, and "is it OK to …?" an answer.
  const isWish = pieces.some((piece) => is(piece, 'please') && !is(piece, 'praise'))
  return Boolean(isAsked && !isWish && !is(first, 'goes'))
}

/** "Did them this morning", "was great", "will do", "were out of salt", "hat alles zusammen 13,45 gekostet": who asks says of whom. */
const withoutSubject = new RegExp(`^(?:${sayingOf('withoutSubject')})(?!\\p{L})`, 'iu')

/** "Do the rent one on Monday instead", and not "do the trams run on Sundays" */
const doesIt = /^(?:and |but |so |no )?do (?:it|that|this|them|those|the same|(?:the|my) [\p{L}'’]+ ones?)(?!\p{L})/iu

/** "How does it work?" and "Explain it" want an answer in words. */
export const wantsWords = (text: string): boolean => isQuestion(text) || is(firstOf(said(text).pieces, 'and'), 'words')

/** "Open the link in the mail", "What does its article say?". Whoever asks whether a link is safe wants it left alone, and "Nice page" is no order. */
export const wantsLink = (text: string): boolean =>
  isQuestion(text) ? speaksOfPage(text) : speaksOfLink(text) && isToldAsOrder(text)

/**
 * Whether a link may be opened that stands in these words of the user's. One that confirms or ends something has done so by that: whoever asks "Is this
 * from my bank?", or shows it alone, has to know it first. "Summarise it" and "Accept the invitation" want it opened.
 */
export function mayOpenGiven(address: string, own: string): boolean {
  const url = normalizeUrl(address)
  const around = withoutAddresses(own)
  if (doubtsLink(around)) return !tellsDeed(url) && !carriesKey(url)
  if (!tellsDeed(url, true)) return true
  const first = firstOf(said(around).pieces)
  const isOrdered = isToldAsOrder(around) && says(around, ...looks)
  return (isOrdered || isDeed([first?.text ?? ''], true)) && !wantsToKnowIf.test(around) && !isQuestion(around)
}
const looks = [
  ...(['open', 'read', 'words', 'show', 'search', 'research', 'errand', 'onsite', 'fetch'] as const),
  ...(['run', 'make', 'build', 'repair'] as const),
]
const wantsToKnowIf = /(?<!\p{L})(?:whether|if|ob|si|se)(?!\p{L})|是否|是不是/iu

/** "The passport is done", and neither "Is it?" nor "It isn't" */
export const tellsDone = (text: string): boolean => says(text, 'done') && !isNegated(text) && !wantsWords(text)

/** Whether all that a text says beside "done" is this name: "I finished the dentist's book" is no visit to him. */
export function isDoneOf(text: string, title: string): boolean {
  const isIdle = (piece: Piece) =>
    is(piece, 'little', 'yes', 'done', 'ticks', 'goal', 'task', 'planned', 'please', 'end', 'and')
  const words = said(text).pieces.filter((piece) => !isIdle(piece))
  const there = said(title).pieces.map((piece) => piece.text.toLowerCase())
  return words.every((word) => there.includes(word.text.toLowerCase()))
}

/** No question, no thanks and no farewell: of an app that is there, “It doesn't work” asks for a change. */
export const statesMore = (text: string): boolean => !wantsWords(text) && !saysBye(text)
