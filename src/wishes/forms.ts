import { namesMonth } from '#rules/time/periods'
import { beginsChore } from '#wishes/chores'
import { beginsPlace, isShortened } from '#wishes/places'
import { firstOf, is, type Mark, type Piece, type Said } from '#wishes/said'
import { leadOf, verbs } from '#wishes/told'
import type { Found } from '#wishes/wish'

/** With one of these a wish begins. */
const orders: readonly Mark[] = [
  ...(['remind', 'alarm', 'put', 'take', 'keep', 'know', 'drop', 'count', 'open', 'search', 'sky', 'words'] as const),
]
/** It says nothing that a form would have to account for. */
const isIdle = (piece: Piece) => is(piece, 'little', 'please', 'end') && !is(piece, 'not', 'and')
const endsSentence = (piece: Piece | undefined) => is(piece, 'end') && !/[,，、:：-]/.test(piece!.text)

/**
 * Whether pieces are a form and nothing beside it. A form is a row of classes. `what` and `name` are any run of words,
 * `x?` may be missing, `x!` is one that exists ("the", "my", not "a"), and `a/b` one of two. A form that begins with `=` lists all
 * that may stand there in any order, the needed one first. `*` is any message, for who reads it by other means.
 */
export function fits(form: string, pieces: readonly Piece[], text: string): Found | null {
  if (form === '*') return { what: within(text, pieces[0]!.start, pieces.at(-1)!.end) }
  const parts = form.split(' ')
  // "Note that the vet has moved, and remind me …" has another order first.
  if (parts[0] === 'what' && parts.length > 1 && (begins(pieces) || isOfAnother(parts[1]!, pieces))) return null
  if (parts[0] === '=') return among(parts.slice(1), pieces, text)
  // "Hello, milk on the list"
  const isNamed = parts[0] === 'what' || parts[0] === 'name'
  return follow(parts, isNamed ? pieces.slice(pieces.findIndex((piece) => !is(piece, 'please', 'end'))) : pieces, text)
}

/** "Turn off the alarm tomorrow" and "Build a countdown to June 12" order something else than an alarm. */
function isOfAnother(part: string, pieces: readonly Piece[]): boolean {
  const names = classesOf(part) as Mark[]
  const at = pieces.findLastIndex((piece) => is(piece, ...names))
  const before = pieces.slice(0, at)
  const lead = before[leadOf(before)]
  return is(lead, ...verbs) && !is(lead, ...names, 'sets', 'ticks') && !before.some((piece) => is(piece, 'end'))
}

function follow([part, ...others]: readonly string[], pieces: readonly Piece[], text: string): Found | null {
  if (!part) return pieces.every(isIdle) ? {} : null
  const without = () => (part.endsWith('?') ? follow(others, pieces, text) : null)
  const names = classesOf(part)
  if (names[0] === 'what' || names[0] === 'name') return run(names[0], others, pieces, text) ?? without()
  for (const [at, piece] of pieces.entries()) {
    const name = names.find((one) => (one === ':' ? /[:：]/.test(piece.text) : is(piece, one as Mark)))
    const isNew = part.endsWith('!') && is(pieces[at - 1], 'some')
    const rest = name && !isNew ? follow(others, pieces.slice(at + 1), text) : null
    if (rest) return { [name!]: piece.text, ...rest }
    if (!isIdle(piece) || endsSentence(piece)) break
  }
  return without()
}

const classesOf = (part: string) => part.replace(/[?!]$/, '').split('/')

/** The longest run goes first, or "take the bins out" would lose its "out". */
function run(part: 'what' | 'name', others: readonly string[], pieces: readonly Piece[], text: string): Found | null {
  for (let end = pieces.length; end > 0; end -= 1) {
    const rest = isThing(pieces.slice(0, end)) ? follow(others, pieces.slice(end), text) : null
    if (!rest) continue
    const said = pieces.slice(0, end)
    while (isAside(said.at(-1)!, namesAtEnd) || isTag(said, text)) said.pop()
    while (isAside(said[0]!, namesAtStart) || myself.test(said[0]!.text)) said.shift()
    const thing = within(text, said[0]!.start, said.at(-1)!.end).replace(/^[\s,:：，;-]+/, '')
    return { ...rest, [part]: rest[part] ? `${thing} ${rest[part]}` : thing }
  }
  return null
}

/** A bracket is no piece, and "her drops (the cat)" has two. */
function within(text: string, start: number, end: number): string {
  const part = text.slice(start, end)
  const [closing = ''] = /\([^()]*$/.test(part) ? (/^[.!?]?\)/.exec(text.slice(end)) ?? []) : []
  return part + closing
}

const isAside = (piece: Piece, names: RegExp) => is(piece, 'end') || (is(piece, 'please') && !names.test(piece.text))
/** "A chess set", "a song that says hello" */
const namesAtEnd = /^(?:set|turn|switch|start|hey|hi|hello|hallo|hola|bonjour|salut|ciao)$/i
/** "Thank you cards", "Hello by Adele" */
const namesAtStart =
  /^(?:set|turn|switch|start|hey|hi|hello|hallo|hola|bonjour|salut|ciao|ok|thank you|thanks|danke|merci|gracias|grazie)$/i

/** "Remind me at 6 to do the washing, ok?" */
const isTag = (said: readonly Piece[], text: string) =>
  is(said.at(-1), 'yes') && said.at(-2)?.text === ',' && /^\s*[?？]/.test(text.slice(said.at(-1)!.end))

/** "Kannst du mich …" */
const myself = /^(?:me|us|mich|mir|uns|moi|nous)$/i

/** What is to be kept or done: no question, no second order, and no end of a sentence within. */
function isThing(said: readonly Piece[]): boolean {
  const inner = said.slice(0, said.findLastIndex((piece) => !is(piece, 'please', 'end')) + 1)
  if (inner.every(isIdle) || inner.some(endsSentence) || inner.some((piece) => is(piece, 'remind'))) return false
  const first = inner.find((piece) => !is(piece, 'little', 'end') || is(piece, 'asks'))
  if (is(first, 'asks', 'alarm')) return false
  return !inner.some((piece, place) => is(piece, 'and', 'end') && goesOn(inner.slice(place)))
}

/** After a border, maybe with its time: "…, and at six remind me to …". Chinese puts what it is about first, behind 把. */
function goesOn(pieces: readonly Piece[]): boolean {
  const next = pieces.slice(pieces.findIndex((piece) => !is(piece, 'and', 'end', 'time')))
  return begins(pieces) || begins(next) || next[0]?.text === '把' || beginsChore(pieces)
}

/** A wish begins here. */
function begins(pieces: readonly Piece[]): boolean {
  const first = firstOf(pieces, 'and')
  const hasOrder = pieces.some((piece) => is(piece, ...orders))
  return is(first, ...orders) || (is(first, 'asks') && (hasOrder || !is(first, 'little')))
}

function among(names: readonly string[], pieces: readonly Piece[], text: string): Found | null {
  if (!pieces.some((piece) => is(piece, names[0] as Mark))) return null
  const last = pieces.at(-1)?.text ?? ''
  const first = firstOf(pieces, 'and')
  // "What do I have tomorrow"
  const isAsked = is(first, 'asks') || (is(first, 'agenda') && /\s/.test(first!.text)) || /[?？吗呢]/.test(last)
  if (names.includes('?') && !isAsked) return null
  const isOfForm = (piece: Piece) => names.some((name) => is(piece, name as Mark))
  const named: Piece[] = names.includes('place') && names[0] === 'sky' ? placeAhead(pieces, text) : []
  for (const [at, piece] of pieces.entries()) {
    if (named.includes(piece)) continue
    if (names.includes('place') && !isOfForm(piece) && isOfPlace(piece, pieces[at - 1], named, text)) named.push(piece)
    else if (!isIdle(piece) && !is(piece, 'and') && !(isAsked && is(piece, 'asks')) && !isOfForm(piece)) return null
  }
  // "Graz in July" is no town, and neither is "depth in Obertauern".
  const isTorn = named.some((piece, at) => {
    const before = named[at - 1]
    return before && !is(before, 'and') && pieces[pieces.indexOf(piece) - 1] !== before
  })
  if (isTorn) return null
  const place = named.length > 0 ? text.slice(named[0]!.start, named.at(-1)!.end) : ''
  return { place }
}

/** "Graz wetter", "new york weather tomorrow", but not "Nice weather" and "mieses Wetter" */
function placeAhead(pieces: readonly Piece[], text: string): Piece[] {
  // "Sturm" speaks of the weather too, but "Sturm Graz" is a club.
  const end = pieces.findIndex((piece) => ofWeather.test(piece.text))
  const ahead = pieces.slice(0, Math.max(0, end))
  const isName = ahead.every((piece, at) =>
    at === 0 ? beginsPlace(piece, text) && !is(piece, 'please', 'fresh') : piece.marks.size === 0,
  )
  return ahead.length <= 3 && isName && !(ahead.length === 1 && ofSky.test(ahead[0]!.text)) ? ahead : []
}
const ofWeather = /^(?:weather|forecast|wetter\p{L}*|m[ée]t[ée]o|clima|temperatur\p{L}*)$/iu
/** "Mieses" and "freezing" are told by their endings. Where that turns away "Beijing", a model reads it. */
const ofSky =
  /^(?:nice|great|good|bad|lovely|awful|terrible|horrible|beautiful|crazy|weird|strange|perfect|typical|cold|hot|wet|shitty|gorgeous|miserable|extreme|weekend|\p{L}+(?:es|ing))$/iu

/** "Frankfurt am Main" and "La Paz" have little words within, and in a hurry nobody writes capitals. */
function isOfPlace(piece: Piece, before: Piece | undefined, named: readonly Piece[], text: string): boolean {
  const isCapital = /^\p{Lu}/u.test(piece.text)
  if (isHan.test(piece.text)) return piece.marks.size === 0
  const goesOn = named.length > 0 && named.at(-1) === before
  if (!before || is(piece, 'end'))
    return goesOn && (piece.text === ',' || (piece.text === '.' && isShortened(before!.text)))
  if (goesOn) return isCapital || piece.marks.size === 0 || isWithin.test(piece.text) || isShortened(before.text)
  // Italian goes "a Roma", and English is "in a hurry".
  return leadsToPlace.test(before.text) && !is(before, 'some')
    ? beginsPlace(piece, text) || (isCapital && !namesMonth(piece.text))
    : is(before, 'sky') &&
        !leadsToPlace.test(piece.text) &&
        // "Va a llover mucho", "how's the weather looking"
        (isCapital || (piece.marks.size === 0 && !/\s/.test(before.text) && !ofSky.test(piece.text)))
}
const isHan = /^\p{Script=Han}{2,4}$/u
const leadsToPlace = /^(?:in|at|for|near|auf|bei|für|en|em|à|au|ad?)$/i
const isWithin = /^(?:am|an|der|de|del|do|da|di|of|upon|la|las|los|le|and|und|y|et)$/i

/** Nobody says more in plain orders, and each border is tried with all that follows it. */
const longest = 300

/** Each order of a message that is nothing but orders. */
export function wholly<T>(
  { pieces, text }: Said,
  read: (pieces: readonly Piece[], text: string) => T | null,
): T[] | null {
  if (text.length > longest) return null
  const known = new Map<number, T[] | null>()
  const from = (start: number): T[] | null => {
    if (!known.has(start)) known.set(start, parted(start))
    return known.get(start)!
  }
  const parted = (start: number): T[] | null => {
    for (let at = start + 1; at < pieces.length; at += 1) {
      if (!is(pieces[at], 'and', 'end') || !goesOn(pieces.slice(at))) continue
      const after = from(at + 1)
      const before = after && read(pieces.slice(start, at), text)
      if (before) return [before, ...after]
    }
    const one = start < pieces.length ? read(pieces.slice(start), text) : null
    return one ? [one] : null
  }
  return from(0)
}
