import { sayingOnly } from '#wishes/patterns'
import { is, type Mark, type Piece, said } from '#wishes/said'

/** Verbs that tell the app to do something. In all languages the lists hold them as they are said to somebody. */
export const verbs: readonly Mark[] = [
  ...(['remind', 'alarm', 'sets', 'put', 'take', 'keep', 'know', 'drop', 'count', 'ticks', 'move', 'turn'] as const),
  ...([
    'again',
    'stop',
    'skip',
    'resume',
    'quit',
    'retry',
    'undo',
    'start',
    'finish',
    'watch',
    'search',
    'open',
  ] as const),
  ...([
    'picture',
    'draw',
    'film',
    'same',
    'make',
    'build',
    'convert',
    'repair',
    'complete',
    'rename',
    'join',
    'run',
  ] as const),
  ...([
    'pass',
    'fetch',
    'pin',
    'unpin',
    'publish',
    'unpublish',
    'bring',
    'restore',
    'wipe',
    'shelve',
    'passOn',
    'errand',
    'onsite',
  ] as const),
  ...(['send', 'write', 'compose', 'words', 'show', 'tell', 'read', 'research', 'aloud', 'callsYou'] as const),
]

/** What stands before a colon: "Shopping list: milk", "New idea: …" */
const labels: readonly Mark[] = ['list', 'task', 'goal', 'idea', 'notes', 'keep', 'know', 'remind', 'alarm', 'count']

/** "Note: …", where "Save a note: …" orders it in so many words. */
export const isBareLabel = (text: string): boolean => /^\s*[^\s:：]+\s?[:：](?!\/)/u.test(text)

/** "No" begins a correction, and "cancel" may be an answer that says no. */
const isVerb = (piece: Piece | undefined) =>
  is(piece, ...verbs) && !is(piece, 'little', 'not') && (!is(piece, 'no') || is(piece, 'take', 'stop', 'quit'))

/**
 * Whether a message, or a part of one, is built like an order: "Put milk on the list", "Can you …", "Milch notieren".
 * "My wife put …", "Did you …?", "Don't …" and "Maybe I should …" hold the same words and order nothing. Where it is in
 * doubt, it says no, and a model decides. `also` are verbs that order something in one room alone, as "Use my server".
 */
export function isToldAsOrder(clause: string, also: readonly Mark[] = []): boolean {
  const parts = partsIn(said(clause).pieces)
  // "No, make it eight" takes back what was said before.
  if (parts.length > 1 && parts[0]!.every((piece) => is(piece, 'no', 'please'))) parts.shift()
  if (parts.some(isRefusal) || asksOnly(clause, parts)) return false
  return parts.some((part, place) => isOrder(part, also) && !isQuoting(parts[place - 1]) && !isSaidOf(parts[place + 1]))
}

/**
 * "Can you draw or only write", "If I told you to wake me, would you" and "Remember when phones had buttons?": few people
 * type the question mark.
 */
function asksOnly(clause: string, parts: readonly Piece[][]): boolean {
  const [first, ...others] = parts
  const lead = first?.[leadOf(first)]
  const isAsked = /[?？]["”»]?\s*$/.test(clause)
  // In Portuguese, "o" is an article.
  const isOr = (piece: Piece) => /^(?:or|oder|o|ou|还是)$/i.test(piece.text) && !is(piece, 'article')
  const isChoice = is(lead, 'could') && first!.some(isOr)
  const isSupposed = /^(?:if|wenn|falls|si|se|如果)$/i.test(first?.[0]?.text ?? '')
  const isAnswered = others.length > 0 && (isAsked || is(others.at(-1)![leadOf(others.at(-1)!)], 'could'))
  const next = first?.[first.indexOf(lead!) + 1]
  return isChoice || (isSupposed && isAnswered) || (isAsked && is(lead, 'know') && is(next, 'asks', 'when'))
}

/** "My boss said: remind me at nine" tells what he wants of somebody. "I said, remind me!" orders it once more. */
const isQuoting = (before: readonly Piece[] = []) =>
  before.some((piece) => is(piece, 'quotes')) && !before.some(({ text }) => me.test(text))
export const me: RegExp = sayingOnly('i')

/** "Turn off the lights, my father always said". In "…, he said he's free" the words that are told come behind. */
function isSaidOf(behind: readonly Piece[] = []): boolean {
  const at = behind.findIndex((piece) => is(piece, 'quotes'))
  const isOwn = behind.some(({ text }) => me.test(text))
  return at >= 0 && !isOwn && !behind.slice(at + 1).some((piece) => is(piece, 'tells', 'asks'))
}

/** With what a message begins, behind "Hey", "please" and "tomorrow at noon". */
export function firstWord(text: string): Piece | undefined {
  const { pieces } = said(text)
  return pieces[leadOf(pieces)]
}

/** Between its commas and stops, and before "and make it a goal". A colon stays with what it follows. */
export function partsIn(pieces: readonly Piece[]): Piece[][] {
  const parts: Piece[][] = [[]]
  for (const [at, piece] of pieces.entries()) {
    if (is(piece, 'and') && is(pieces[at + 1], 'turn', 'count', 'know')) parts.push([])
    const isColon = /[:：]/.test(piece.text)
    if (!is(piece, 'end') || isColon) parts.at(-1)!.push(piece)
    if (is(piece, 'end')) parts.push([])
  }
  return parts.filter(({ length }) => length > 0)
}

/**
 * "Don't draw it", "Notier das nicht", "I don't want you to …": it says that something is not to be done. "It doesn't save"
 * only tells, and "Don't wait, add milk" orders something as well.
 */
export function forbids(clause: string): boolean {
  const parts = partsIn(said(clause).pieces)
  const isForbidden = (part: readonly Piece[]) =>
    part.length > 1 && mayRefuse(part).some(negates) && (isOrder(part) || beginsWithNot(part) || part.some(isWish))
  return parts.some(isForbidden) && !parts.some((part) => isOrder(part) && !isForbidden(part))
}

export const isWish = (piece: Piece): boolean => is(piece, 'aim') || /^want$/i.test(piece.text)

/** "Nothing happens" tells something, and "95.20, not 79.90" puts something right. */
function beginsWithNot(part: readonly Piece[]): boolean {
  const [first, next] = part.slice(leadOf(part))
  return negates(first!) && !nothing.test(first!.text) && !isValue(next)
}
const nothing = /^(?:nothing|nichts|nix|rien|nada|niente)$/i

/** Refuses, or puts something else in the place of what was just said. */
function isRefusal(part: readonly Piece[], place: number, parts: readonly Piece[][]): boolean {
  if (parts.slice(0, place).some(keepsAll)) return false
  const said = mayRefuse(part)
  // "Every day, but not on Sundays"
  const isException = place > 0 && parts[0]!.some((piece) => is(piece, 'every')) && !part.some(isVerb)
  return (!isException && said.some(negates)) || (place > 0 && is(part[0], 'no', 'mend')) || said.some(isCorrection)
}

/** What is to be kept in mind may well have a "not" in it. */
const mayRefuse = (part: readonly Piece[]): readonly Piece[] =>
  keepsAll(part) ? part.slice(0, part.findIndex(isVerb)) : part

/** "At seven, no eight", "at five, I mean six" */
function isCorrection(piece: Piece, at: number, part: readonly Piece[]): boolean {
  const next = part[at + 1]
  return at > 0 && is(piece, 'no', 'mend') && (is(next, 'turn') || isValue(next))
}

const isValue = (piece: Piece | undefined) => is(piece, 'time', 'amount') || /^\d/.test(piece?.text ?? '')

/** Also the "not yet" among the answers that say no. "Cancel" is one too, and orders something. */
export const negates = (piece: Piece): boolean =>
  (is(piece, 'not') && !lacks.test(piece.text)) || (is(piece, 'no') && !isVerb(piece))
/** "A password without symbols" is ordered all the same. */
const lacks = /^(?:without|ohne|sin|sans|senza|sem)$/i

/** Whether it holds a "not" or "never". */
export const isNegated = (text: string): boolean => said(text).pieces.some(negates)

/** "Remember that …", "Note: …", "Forget that …" */
function keepsAll(part: readonly Piece[]): boolean {
  const at = leadOf(part)
  return is(part[at], 'know', 'keep', 'drop') && !isRefusedBehind(part.slice(at + 1))
}

/**
 * "Merk dir das jetzt bitte nicht", "Notier nicht alles" and "Note pas ça": whether what stands behind a verb refuses it. With
 * a subject in between, the "not" belongs to what is to be kept.
 */
export function isRefusedBehind(behind: readonly Piece[]): boolean {
  const at = behind.findIndex(negates)
  const before = behind.slice(0, at)
  if (at < 0 || before.some((piece) => is(piece, 'tells', 'and') || /[:：]/.test(piece.text))) return false
  const isAtEnd = behind.slice(at + 1).every((piece) => is(piece, 'please', 'begs', 'end') || endsVerb.test(piece.text))
  return isAtEnd || (notBehindVerb.test(behind[at]!.text) && before.every(isIdle))
}
/** "Schreib das nicht auf", "Nimm es von der Liste runter" */
export const endsVerb = /^(?:auf|mit|down|drauf|rein|dazu|hinzu|runter|herunter|raus|weg)$/i
const notBehindVerb = /(?:^|\s)(?:nicht|nichts|nix|pas|rien|nothing)$/i

const isIdle = (piece: Piece) => is(piece, 'little', 'please', 'end', 'time', 'when') && !is(piece, 'not')

const soOrBut = sayingOnly('soOrBut')

/** Where it begins, behind "Hey", "please" and "tomorrow at noon". */
export function leadOf(part: readonly Piece[]): number {
  // "So delete it", once a mail has told why
  const isBefore = (piece: Piece, place: number) =>
    is(piece, 'please', 'and', 'time', 'when', 'amount') || (soOrBut.test(piece.text) && isVerb(part[place + 1]))
  const at = part.findIndex((piece, place) => is(piece, 'could', 'sets') || !isBefore(piece, place))
  // "A ten minute timer"
  const next = part.slice(at + 1).find((piece) => !is(piece, 'amount', 'time'))
  return is(part[at], 'some') && is(next, 'bell') ? part.indexOf(next!) : at
}

function isOrder(part: readonly Piece[], also: readonly Mark[] = []): boolean {
  const at = leadOf(part)
  const [lead, ...rest] = part.slice(Math.max(0, at))
  if (!lead || isAddressed(lead, rest)) return false
  if (/[:：]/.test(part.at(-1)!.text) && part.some((piece) => is(piece, ...labels)))
    return !part.some((piece, place) => isTelling(piece) && !isAsLabel(part.slice(place)))
  if (is(lead, 'bell')) return isLabelled(rest)
  if (lead.text === '把') return !/[了吗]$/.test(rest.at(-1)?.text ?? '')
  // "Can you believe it?" orders nothing.
  const orders = (piece: Piece) => isVerb(piece) || (is(piece, ...also) && !is(piece, 'little', 'not', 'no'))
  if (is(lead, 'could')) return !is(rest[0], 'asks') && rest.some(orders)
  if (orders(lead))
    return !(subject.test(rest[0]?.text ?? '') && !/ dass$/i.test(lead.text)) && !/吗/.test(rest.at(-1)?.text ?? '')
  return (endsInVerb(part) || part.some((piece) => is(piece, 'begs'))) && !part.some(isTelling)
}

/** "Note to whoever ate my yoghurt" is for somebody else, "Notiz an mich" and "Nota para mañana" are to be kept. */
const isAddressed = (lead: Piece, [next, whom]: readonly Piece[]) =>
  is(lead, 'notes') && is(next, 'whom') && !is(whom, 'toMe', 'time', 'when')

const isTelling = (piece: Piece) => is(piece, 'tells', 'asks')

/** "Como" and "come" ask how, and say in "Recuerda esto como nota: …" what it is to be. */
const isAsLabel = ([first, ...behind]: readonly Piece[]) =>
  is(first, 'within') &&
  is(
    behind.find((piece) => !is(piece, 'some')),
    ...labels,
  )

/** "Notiere ich das?" */
const subject = /^(?:ich|wir|er|man)$/i

/** "Timer 10 Minuten" and "Alarm at seven for the bread". "Alarm went off at seven" tells it. */
function isLabelled(rest: readonly Piece[]): boolean {
  const last = rest.findIndex((piece) => is(piece, 'sought'))
  const head = last < 0 ? rest : rest.slice(0, last)
  return head.every((piece) => isIdle(piece) || is(piece, 'amount')) && !head.some(isTelling)
}

/** German: "Die Milch auf die Liste setzen". In "Danke fürs Erinnern" it is a noun. */
function endsInVerb(part: readonly Piece[]): boolean {
  const at = part.findLastIndex((piece) => !is(piece, 'please', 'end'))
  const isNoun = /^(?:fürs|beim|vom|zum)$/i.test(part[at - 1]?.text ?? '')
  return isVerb(part[at]) && !isNoun && /^(?!zu ).*e[lr]?n$/.test(part[at]!.text)
}
