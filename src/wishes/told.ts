import { type Mark, type Piece, said } from '#wishes/said'

/** Verbs that tell the app to do something. In all languages the lists hold them as they are said to somebody. */
export const verbs: readonly Mark[] = [
  ...(['remind', 'alarm', 'sets', 'put', 'take', 'keep', 'know', 'drop', 'count', 'ticks', 'move', 'turn'] as const),
  ...(['again', 'stop', 'resume', 'quit', 'retry', 'undo', 'start', 'finish', 'watch', 'search', 'open'] as const),
  ...(['picture', 'draw', 'film', 'same', 'make', 'build', 'convert', 'repair', 'rename', 'join', 'run'] as const),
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
    'errand',
    'onsite',
  ] as const),
  ...(['send', 'write', 'compose', 'words', 'show', 'tell', 'read', 'research', 'aloud', 'callsYou'] as const),
]

/** What stands before a colon: "Shopping list: milk", "New idea: …" */
const labels: readonly Mark[] = ['list', 'task', 'goal', 'idea', 'notes', 'keep', 'know', 'remind', 'alarm', 'count']

const is = (piece: Piece | undefined, ...marks: readonly Mark[]) => marks.some((mark) => piece?.marks.has(mark))
/** "No" begins a correction, and "cancel" may be an answer that says no. */
const isVerb = (piece: Piece | undefined) =>
  is(piece, ...verbs) && !is(piece, 'little', 'not') && (!is(piece, 'no') || is(piece, 'take', 'stop', 'quit'))

/**
 * Whether a message, or a part of one, is built like an order: "Put milk on the list", "Can you …", "Milch notieren".
 * "My wife put …", "Did you …?", "Don't …" and "Maybe I should …" hold the same words and order nothing. Where it is in
 * doubt, it says no, and a model decides.
 */
export function isToldAsOrder(clause: string): boolean {
  const parts = partsIn(said(clause).pieces)
  // "No, make it eight" takes back what was said before.
  if (parts.length > 1 && parts[0]!.every((piece) => is(piece, 'no', 'please'))) parts.shift()
  if (parts.some(isRefusal)) return false
  return parts.some((part, place) => isOrder(part) && !isQuoting(parts[place - 1]))
}

/** "My boss said: remind me at nine" tells what he wants of somebody. "I said, remind me!" orders it once more. */
const isQuoting = (before: readonly Piece[] = []) =>
  before.some((piece) => is(piece, 'quotes')) && !before.some(({ text }) => /^(?:i|ich|je|io|eu|我)$/i.test(text))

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

/** Refuses, or puts something else in the place of what was just said. What is to be kept may well have a "not" in it. */
function isRefusal(part: readonly Piece[], place: number, parts: readonly Piece[][]): boolean {
  if (parts.slice(0, place).some(keepsAll)) return false
  const said = keepsAll(part)
    ? part.slice(
        0,
        part.findIndex((piece) => isVerb(piece) || is(piece, 'end')),
      )
    : part
  // "Every day, but not on Sundays"
  const isException = place > 0 && parts[0]!.some((piece) => is(piece, 'every')) && !part.some(isVerb)
  return (!isException && said.some(negates)) || (place > 0 && is(part[0], 'no', 'mend')) || said.some(isCorrection)
}

/** "At seven, no eight", "at five, I mean six" */
function isCorrection(piece: Piece, at: number, part: readonly Piece[]): boolean {
  const next = part[at + 1]
  return at > 0 && is(piece, 'no', 'mend') && (is(next, 'time', 'amount', 'turn') || /^\d/.test(next?.text ?? ''))
}

/** Also the "not yet" among the answers that say no. "Cancel" is one too, and orders something. */
export const negates = (piece: Piece): boolean =>
  (is(piece, 'not') && !lacks.test(piece.text)) || (is(piece, 'no') && !isVerb(piece))
/** "A password without symbols" is ordered all the same. */
const lacks = /^(?:without|ohne|sin|sans|senza|sem)$/i

/** Whether it holds a "not" or "never". */
export const isNegated = (text: string): boolean => said(text).pieces.some(negates)

/** "Remember that …", "Note: …" */
function keepsAll(part: readonly Piece[]): boolean {
  const at = leadOf(part)
  return is(part[at], 'know', 'keep') && !isNegatedBehind(part.slice(at + 1))
}

/** "Merk dir das bitte nicht" and "Note pas ça" */
function isNegatedBehind(rest: readonly Piece[]): boolean {
  const next = rest.findIndex((piece) => negates(piece) || !isIdle(piece))
  return next >= 0 && negates(rest[next]!) && (rest[next]!.text === 'pas' || rest.slice(next + 1).every(isIdle))
}

const isIdle = (piece: Piece) => is(piece, 'little', 'please', 'end', 'time', 'when') && !is(piece, 'not')

/** Where it begins, behind "Hey", "please" and "tomorrow at noon". */
export function leadOf(part: readonly Piece[]): number {
  const at = part.findIndex(
    (piece) => is(piece, 'could', 'sets') || !is(piece, 'please', 'and', 'time', 'when', 'amount'),
  )
  // "A ten minute timer"
  const next = part.slice(at + 1).find((piece) => !is(piece, 'amount', 'time'))
  return is(part[at], 'some') && is(next, 'bell') ? part.indexOf(next!) : at
}

function isOrder(part: readonly Piece[]): boolean {
  const at = leadOf(part)
  const [lead, ...rest] = part.slice(Math.max(0, at))
  if (!lead) return false
  if (/[:：]/.test(part.at(-1)!.text) && part.some((piece) => is(piece, ...labels))) return !part.some(isTelling)
  if (is(lead, 'bell')) return isLabelled(rest)
  if (lead.text === '把') return !/[了吗]$/.test(rest.at(-1)?.text ?? '')
  if (is(lead, 'could')) return !is(rest[0], 'asks')
  if (isVerb(lead)) return !subject.test(rest[0]?.text ?? '') && !/吗/.test(rest.at(-1)?.text ?? '')
  return (endsInVerb(part) || part.some((piece) => is(piece, 'begs'))) && !part.some(isTelling)
}

const isTelling = (piece: Piece) => is(piece, 'tells', 'asks')

/** "Notiere ich das?" */
const subject = /^(?:ich|wir|er|man)$/i

/** "Timer 10 Minuten" and "Alarm at seven for the bread". "Alarm went off at seven" tells it. */
function isLabelled(rest: readonly Piece[]): boolean {
  const last = rest.findIndex((piece) => is(piece, 'sought'))
  const head = last < 0 ? rest : rest.slice(0, last)
  return head.every((piece) => isIdle(piece) || is(piece, 'amount')) && !head.some(isTelling)
}

/** German: "Die Milch auf die Liste setzen" */
function endsInVerb(part: readonly Piece[]): boolean {
  const last = part.findLast((piece) => !is(piece, 'please', 'end'))
  return isVerb(last) && /^(?!zu ).*e[lr]?n$/.test(last!.text)
}
