import { distance } from 'fastest-levenshtein'
import { isList, lineFor } from '#memory/lists/lines-of-list'
import { joinsNote } from '#memory/notes/joins-note'
import type { Place } from '#memory/notes/line-of-note'
import { isUnlisted } from '#rules/language/languages'
import { contentWords104, isInflected, wordsShared } from '#rules/language/titles'
import { namesUnit } from '#rules/records/amounts'
import { begunLarge } from '#rules/text'
import { is, said, says } from '#wishes/said'
import type { Order } from '#wishes/wish'

export const numbers = /\d+(?:[.,:]\d+)*/g

/**
 * "Rather margarine than butter", right after a shopping list: many a model writes what it is to say now, be it the new thing alone or all that is
 * left. Null where the note holds more than things.
 */
function correctedThing({ note, line }: Place, text: string, clause: string): Order | null {
  const bare = (thing: string) => thing.replace(/^\s*[-*•]\s+/, '').trim()
  const isThing = (thing: string) => !/[:：]/.test(thing) && bare(thing).split(/\s+/).length <= mostOfThing
  const there = note.text.split('\n')
  if (!isList(note) || !there.every(isThing)) return null
  const isThere = (thing: string) => there.some((one) => bare(one).toLowerCase() === thing.toLowerCase())
  const parts = text
    .split(/\s*[,，、\n]\s*(?:[-*•]\s+)?/)
    .map(bare)
    .filter(Boolean)
  const things = parts.some(isThere) ? parts : [bare(text)]
  if (!things.every(isThing) || /^\d+$/.test(text.trim())) return null
  const added = things.filter((thing) => !isThere(thing)).map(lineFor)
  // "2 loaves" are the loaf that was there.
  const isSame = [...contentWords104(bare(line))].every((word) =>
    [...contentWords104(text)].some((one) => isInflected(one, word)),
  )
  const isMore = added.length > 0 && !isSame && joinsNote(line, text, clause)
  const stays = isMore || things.some((thing) => thing.toLowerCase() === bare(line).toLowerCase())
  return noteOf(
    note.id,
    there.flatMap((one) => (one === line ? [...(stays ? [one] : []), ...added] : [one])),
  )
}
const mostOfThing = 3

const noteOf = (note: string, lines: readonly string[]): Order => ({
  intent: 'note_action',
  note105: { action: 'update', note, text: lines.join('\n') },
  isWholeNote: true,
})

/** `what` is what the order calls it. */
export function corrected(place: Place, text: string, clause: string, what = ''): Order {
  const thing = correctedThing(place, text, clause)
  if (thing) return thing
  const { note, line } = place
  const told = text.trim()
  const all = note.text.split('\n')
  const withLine = (next: string, lines = all) =>
    noteOf(
      note.id,
      lines.map((one) => (one === line ? next : one)),
    )
  // Of "The boiler code is 4471" only the number goes, where a number alone takes its place.
  const isNumber = /^\d+(?:[.,:]\d+)*$/.test(told) && line.match(numbers)?.length === 1
  if (isNumber) return withLine(line.replace(numbers, told))
  // So it is with “47B12”, for which 47B21 opens the door now.
  const [code = '', ...codes] = line.match(/\S*\d\S*/g) ?? []
  if (/^\S*\d\S*$/.test(told) && code.length === told.length && codes.length === 0)
    return withLine(line.replace(code, () => told))

  const [mark = ''] = /^\s*[-*•]\s+/.exec(line) ?? []
  const there = line.slice(mark.length)
  const signed = signedAnew(line, told)
  const isAnew = signed === null && isNoteAgain(text, note.text)
  const part = isAnew ? null : (signed ?? partAnew(line, told, clause, what))
  const swapped = isAnew || part !== null ? null : exchanged(line, told, clause)
  const toWrite = !isList(note) && { lineToWrite: { there: line, told } }
  // "Nein, beim Nachbarn rechts" takes the place of the left one, in however long a note.
  const isPutRight = says(clause, 'no', 'mend', 'repair') && withTheRest(there, told) !== told
  if (!isAnew && !isPutRight && (part ?? swapped) === null && joinsNote(line, text, clause)) {
    const goesOn = says(clause, 'too') || is(said(clause).pieces[0], 'and')
    return { ...withLine(`${line}\n${mark}${begunLarge(told)}`), ...(!goesOn && toWrite) }
  }

  const whole = saidWhole(there, told, clause)
  const rest = isAnew || says(clause, 'take', 'wipe') ? whole : withTheRest(there, whole)
  const now = behindHead(line, rest)
  const next = part ?? swapped ?? mark + begunLarge(now)
  const isTwice = (one: string) => isAllIn(one, now) && !isAllIn(one, line)
  const isSure = isAnew || part !== null || rest !== whole || isAllIn(line, next)
  const lines = all.filter((one) => one === line || !isTwice(one))
  return { ...withLine(next, lines), ...(!isSure && toWrite) }
}

/** What brings nothing new is the note once more, with something left out. */
const isNoteAgain = (text: string, note: string): boolean =>
  text.length * 3 >= note.length &&
  contentWords104(text).size > 2 &&
  isAllIn(text, note) &&
  (text.match(numbers) ?? []).every((number) => note.includes(number))

/** Where the text is only a part of the line, which stays as it is around that. */
const partAnew = (line: string, text: string, clause: string, what: string): string | null =>
  valueAnew(line, text, clause, what) ??
  countedAnew(line, text, clause) ??
  numberedAnew(line, text, clause) ??
  dialledAnew(line, text, clause) ??
  figureAnew(line, text, clause)

/**
 * Weeks later, “Rent: 790 euros” would be the user's own word: where a mail has told it, that stands behind the line, and it goes once they put the line
 * right themselves.
 */
export function withTeller(order: Order, { note }: Place, from: string = ''): Order {
  const { note105 } = order
  if (!note105?.text || isList(note)) return order
  // “Marta 0351 …, Paolo 0348 …”: his number isn't from her mail.
  const partsOf = (line: string) => line.split(/(?<=[,;]) /)
  const there = note.text.split('\n').flatMap(partsOf)
  const isNew = (part?: string) => part !== undefined && !there.includes(part)
  const told = (part: string, at: number, parts: readonly string[]) =>
    isNew(part) && !isNew(parts[at + 1])
      ? part.replace(teller, (_, end: string) => (from && part.trim() ? ` (${from})` : '') + end)
      : part
  const lines = note105.text.split('\n').map((line) => partsOf(line).map(told).join(' '))
  return { ...order, note105: { ...note105, text: lines.join('\n') } }
}
/** Also where none stands there. */
const teller = /(?:\s*\([^()]*\S@\S[^()]*\))?([,;]?)$/

/**
 * "Elasticity = |change of quantity / change of price|", of a line that says more than that: its words are the same, and only the signs among them
 * are others. Null where it is all of the line, or a part of it as it stands.
 */
function signedAnew(line: string, text: string): string | null {
  const [there, now] = [wordsOf(line), wordsOf(text)]
  if (now.length < 2 || now.length >= there.length) return null
  const isSame = (at: number) =>
    now.every(([word], place) => word.toLowerCase() === there[at + place]?.[0].toLowerCase())
  const at = there.findIndex((_, place) => isSame(place))
  if (at < 0) return null
  const [first, last] = [there[at]!, there[at + now.length - 1]!]
  const written = text.replace(/[\s.!]+$/, '')
  const [begun, ended] = [now[0]!.index, now.at(-1)!.index + now.at(-1)![0].length]
  // "Ski?" of "Ski? Insoles?": what stands around the words there as well isn't another sign.
  const [lead, tail] = [written.slice(0, begun), written.slice(ended)]
  const start = first.index - (line.slice(0, first.index).endsWith(lead) ? lead.length : 0)
  const behind = last.index + last[0].length
  const end = behind + (line.startsWith(tail, behind) ? tail.length : 0)
  return written.toLowerCase() === line.slice(start, end).toLowerCase()
    ? null
    : line.slice(0, start) + written + line.slice(end)
}

/**
 * "13 plants, one got eaten", for "Planted the beans, 14 plants, seeds from Joan": a model has written only what is counted otherwise now, and
 * the seeds are from Joan all the same. Null where the line counts no such thing, or two.
 */
export function countedAnew(line: string, text: string, clause: string): string | null {
  const [, count = '', thing = '', rest = ''] = /^(\d+(?:[.,]\d+)?)\s+(\p{L}{3,})(.*)$/su.exec(text) ?? []
  const isOfLine = [...contentWords104(rest)].some((word) => contentWords104(line).has(word))
  // "160 euros for the light" leave the 180 euros for the battery.
  const isOther = namesUnit(thing) && contentWords104(rest).size > 0
  if (!thing || isOfLine || isOther || (says(clause, 'put') && !says(clause, 'repair', 'move', 'mend', 'no', 'not')))
    return null
  const there = Array.from(line.matchAll(/(?<![\d.,:])(\d+(?:[.,]\d+)?)\s+(\p{L}{3,})/gu))
  const [only, ...others] = there.filter(([, , one]) => isInflected(one!.toLowerCase(), thing.toLowerCase()))
  if (!only || others.length > 0 || only[1] === count) return null
  return line.slice(0, only.index) + text.replace(/[\s.!]+$/, '') + line.slice(only.index + only[0].length)
}

/**
 * "4417", for "Boiler code: 4471, he charges 55 an hour": of several numbers the one goes that stands behind what the order names, and of all words
 * the one that was only misspelt. Null where that leaves none, or two.
 */
function valueAnew(line: string, text: string, clause: string, what: string): string | null {
  if (!/^\S{2,}$/.test(text) || says(clause, 'put', 'too') || is(said(clause).pieces[0], 'and')) return null
  const [named, isFigure] = [contentWords104(what), /^\d+(?:[.,:]\d+)*$/.test(text)]
  const figures = isFigure ? Array.from(line.matchAll(numbers)) : []
  const weights = figures.map(({ index }, at) => {
    const before = line.slice(at > 0 ? figures[at - 1]!.index + figures[at - 1]![0].length : 0, index)
    return [...contentWords104(before)].filter((word) => named.has(word)).length
  })
  const most = Math.max(0, ...weights)
  const meant = most > 0 ? figures.filter((_, at) => weights[at] === most) : []
  const isSlip = ([word]: RegExpExecArray) => {
    const slips = distance(word.toLowerCase(), text.toLowerCase())
    return (
      slips > 0 && slips <= 2 && Math.min(word.length, text.length) >= shortest && /\d/.test(word) === /\d/.test(text)
    )
  }
  const [place, ...others] = meant.length === 1 ? meant : wordsOf(line).filter(isSlip)
  return place && others.length === 0
    ? line.slice(0, place.index) + text + line.slice(place.index + place[0].length)
    : null
}
const shortest = 4

/**
 * "Space 98", for "The car is on level -2 space 88": the number that stood behind the same word was wrong. Null where another word is new as
 * well.
 */
function numberedAnew(line: string, text: string, clause: string): string | null {
  const [there, now] = [wordsOf(line), wordsOf(text)]
  const isMore = says(clause, 'put', 'too') || is(said(clause).pieces[0], 'and')
  if (now.length < 2 || (isMore && !says(clause, 'repair', 'mend'))) return null
  const isNumber = (word: string) => /^\d/.test(word)
  /** How many words are the same there. */
  const alikeAt = (at: number) => {
    const pairs = now.map(([word], place) => [word.toLowerCase(), there[at + place]?.[0].toLowerCase() ?? ''] as const)
    const fits = pairs.every(([word, old]) => word === old || (isNumber(word) && isNumber(old)))
    const same = pairs.filter(([word, old]) => word === old).length
    return fits && same < pairs.length ? same : 0
  }
  // "House 4 3890" is said of house 4, and not of 3 and 5 beside it.
  const most = Math.max(...there.map((_, at) => alikeAt(at)))
  const [place, ...others] = there.flatMap((_, at) => (most > 0 && alikeAt(at) === most ? at : []))
  if (place === undefined || others.length > 0) return null
  return now.reduceRight((left, [word], at) => {
    const { 0: old, index } = there[place + at]!
    return isNumber(word) ? left.slice(0, index) + word + left.slice(index + old.length) : left
  }, line)
}

/** "Paolo's new number is +39 351 …", of a line with his and Marta's: the one that stands behind his name goes. */
function dialledAnew(line: string, text: string, clause: string): string | null {
  const all = Array.from(line.matchAll(longNumber))
  if (all.length === 0 || text.replace(longNumber, '').trim() !== '') return null
  const named = contentWords104(clause)
  const isOfOne = ({ index }: RegExpExecArray, at: number) => {
    const before = line.slice(at > 0 ? all[at - 1]!.index + all[at - 1]![0].length : 0, index)
    return all.length === 1 || [...contentWords104(before)].some((word) => named.has(word))
  }
  const [place, ...others] = all.filter(isOfOne)
  if (!place || others.length > 0) return null
  return line.slice(0, place.index) + text.trim() + line.slice(place.index + place[0].length)
}
const longNumber = /\+?\d(?:[ ()/.-]{0,2}\d){5,}/g

/**
 * "She agrees, put 160 in her note", for which a model writes "160 euros for a new one", of a line that ends in "180 euros for a new one": only the
 * number was said, and the words around it are those of the line. Two prices would stand there. Whoever adds something has named it.
 */
function figureAnew(line: string, text: string, clause: string): string | null {
  const [figure, ...more] = text.match(numbers) ?? []
  if (!figure || more.length > 0 || !clause.match(numbers)?.includes(figure)) return null
  const [now, named] = [contentWords104(text), contentWords104(clause)]
  const parts = line.split(/(?<=[,;:.!?])\s+/).filter((part) => {
    const words = [...contentWords104(part)].filter((word) => !/^\d/.test(word))
    const kept = words.filter((word) => now.has(word)).length
    return part.match(numbers)?.length === 1 && kept * 2 > words.length && !words.some((word) => named.has(word))
  })
  const [part, ...others] = parts
  return part && others.length === 0 ? line.replace(part, part.replace(numbers, figure)) : null
}

/** "Make the roses tulips", where a model writes "your tulips": the message names both words, and only one of them goes. */
function exchanged(line: string, text: string, clause: string): string | null {
  const [there, now] = [contentWords104(line.replace(/^[^:：\d]{2,40}[:：]\s/, '')), contentWords104(text)]
  if (now.size > mostOfThing || says(clause, 'put', 'too') || is(said(clause).pieces[0], 'and')) return null
  const named = [...contentWords104(clause)]
  const [old, ...others] = named.filter((word) => there.has(word) && !now.has(word))
  const [fresh, ...more] = [...now].filter((word) => !there.has(word))
  if (!old || !fresh || others.length + more.length > 0 || !named.includes(fresh)) return null
  const spelt = (one: string, word: string) => wordsOf(one).filter(([found]) => found.toLowerCase() === word)
  // "Claes comes on Monday now" makes no "Monday’s bike" of his.
  if (says(old, 'time', 'when') !== says(fresh, 'time', 'when') || isUnlisted(clause)) return null
  const [place, ...again] = spelt(line, old)
  const [written] = spelt(text, fresh)
  if (!place || !written || again.length > 0) return null
  return line.slice(0, place.index) + written[0] + line.slice(place.index + old.length)
}

export const wordsOf = (part: string): RegExpExecArray[] =>
  Array.from(part.matchAll(/[\p{L}\p{N}]+(?:[^\s\p{L}\p{N}]+[\p{L}\p{N}]+)*/gu))

/** Whoever writes the note anew says other lines of it, too, which would stand there twice. "Milk" is none of those for "oat milk". */
function isAllIn(line: string, text: string): boolean {
  const [own, all] = [contentWords104(line), contentWords104(text)]
  return own.size > 0 && [...own].every((word) => all.has(word))
}

/** "For the plumber: the tap drips" is still for the plumber when the tap has company. */
function behindHead(line: string, text: string): string {
  const [head = ''] = /^(?:[-*•]\s+)?[^:：\d]{2,40}[:：]\s+/.exec(line) ?? []
  const isOpen = /[:：]\s/.test(text) || wordsShared(head, text) > 0
  return isOpen ? text : head.replace(/^[-*•]\s+/, '') + text
}

/**
 * "We launch on the 22nd", for "We launch on the 20th, Priya does the slides": a model has written what was put right, and Priya does them all
 * the same.
 */
export function withTheRest(line: string, text: string): string {
  const [there, now] = [wordsOf(line), wordsOf(text)]
  const mostNew = now.length < 5 ? 1 : 2
  for (let at = 0; at + now.length <= there.length; at += 1) {
    const isNew = ([word]: RegExpExecArray, place: number) => word.toLowerCase() !== there[at + place]![0].toLowerCase()
    const count = now.filter(isNew).length
    const before = line.slice(0, there[at]!.index)
    // "Green for the hall" begins in the middle of "Old blue for the hall", and "level 4" takes the place of "level 3".
    const isFigure = now.every(
      (word, place) => !isNew(word, place) || (/\d/.test(word[0]) && /\d/.test(there[at + place]![0])),
    )
    // "In the green drawer" begins like the end of "The key is in the blue drawer".
    const isEnd = !isNew(now[0]!, 0)
    const isWhole = at + now.length < there.length || isFigure || isEnd || /[,;.!?]\s+$/.test(before)
    const last = there[at + now.length - 1]!
    const rest = line.slice(last.index + last[0].length)
    // "The key is in the shed" has no flowerpot left, of "The key is under the flowerpot by the door".
    const isOver = !isNew(now.at(-1)!, now.length - 1) || /\d/.test(last[0]) || /^\s*(?:$|[^\s\p{L}\p{N}])/u.test(rest)
    if (count === 0 || count > mostNew || count * 2 > now.length || !isWhole || !isOver) continue
    const written = text.replace(/[\s.!]+$/, '')
    // “… (Mrs. Alvarez)” ends like the line does, and closes its bracket once.
    const end = now.at(-1)!
    const tail = written.slice(end.index + end[0].length)
    return before + written + (rest.startsWith(tail) ? rest.slice(tail.length) : rest)
  }
  return text
}

/** Many a model copies only "in June" of "The trailer comes in June, not in May", and nobody would know any more what comes then. */
function saidWhole(line: string, text: string, clause: string): string {
  const shares = (part: string) => wordsShared(line, part) > 0
  if (shares(text)) return text
  const wrong = deniedIn(clause)
  const at = wrong ? line.toLowerCase().indexOf(wrong.toLowerCase()) : -1
  if (at >= 0) return line.slice(0, at) + text + line.slice(at + wrong.length)
  const parts = clause.split(/(?<!\d)[,;.!?](?!\d)|[，；。！？]/).map((part) => part.trim())
  return parts.find((part) => part.toLowerCase().includes(text.toLowerCase()) && shares(part)) ?? text
}

/** "Friday", of "It is Monday, not Friday" */
function deniedIn(clause: string): string {
  const not = said(clause).pieces.find((piece) => is(piece, 'not') && piece.start > 0)
  const [denied = ''] = not ? clause.slice(not.end).split(/[,;.!?，；。！？]/) : []
  return denied.trim()
}
