import { namesLast } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { findRecords } from '#memory/find-record'
import { isList, lineFor, thingsOn } from '#memory/lists/lines-of-list'
import { liveNotes } from '#memory/notes/notes'
import { wordsShared } from '#rules/language/titles'
import { isQuestion } from '#wishes/answers'
import { saying } from '#wishes/patterns'
import { endsInIt } from '#wishes/pointing'
import { folded, is, type Piece, said, says } from '#wishes/said'
import { thingsSaid } from '#wishes/things'
import { isNegated } from '#wishes/told'
import type { Found } from '#wishes/wish'

type Note = ReturnType<typeof liveNotes>[number]

/** The list that was changed or shown right before. */
function listAtHand(chat?: Chat): Note | undefined {
  const { note, text = '' } = chat?.conv20?.lastUnderstanding20?.note105 ?? {}
  if (!note) return undefined
  const [found, ...others] = findRecords(liveNotes(state.notes74).filter(isList), note)
  return found && others.length === 0 && (text === '' || isList({ text })) ? found : undefined
}

/** "Got it all", right after a list, and "milk I have" also an hour later */
export function tellsOfList(message: string, chat: Chat): boolean {
  if (isQuestion(message) || message.length > longestRemark) return false
  const parts = [message, ...partsOf(message)].map((part) => ` ${wordsIn(part)} `)
  return liveNotes(state.notes74).some((note) => {
    if (note.text === '' || !isList(note)) return false
    const isLast = namesLast(chat).includes(note.title)
    // "The apples, Ann gave me some", of "3 apples"
    const lines = note.text.split('\n').map((line) => ` ${wordsIn(line.replace(/^- [\d.,/½¼¾]+\s/, ''))} `)
    // "Got the oat milk and the bin bags" says little beside the things.
    const isNamedIn = (part: string) => {
      const left = lines.reduce((rest, line) => rest.replace(line, ' '), part)
      return left !== part && (isLast || left.trim().split(' ').length <= mostBeside)
    }
    // "I meant size 5"
    const isMended = says(message, 'mend') && lines.some((line) => wordsShared(line, message) > 0)
    // "But basil is missing"
    const goesOn = says(message, 'urges') && said(message).pieces.length <= mostBeside
    return (isLast && (isMended || goesOn || says(message, 'all'))) || parts.some(isNamedIn)
  })
}
const mostBeside = 5
const longestRemark = 80
const partsOf = (message: string) => message.split(/[,;.!]\s/)
const wordsIn = (text: string) => (folded(text).match(/[\p{L}\p{N}]+/gu) ?? []).join(' ')

/** "No jam left" and "Salz ist auch alle" want some. "We don't need any more eggs" wants none, and a report that's finished is done. */
export function isUsedUp({ list = '', what = '' }: Found, message: string): boolean {
  const parts = partsOf(message).filter((part) => wordsShared(part, what) > 0)
  const isUnneeded = (part: string) =>
    says(part, 'not', 'no') && said(part).pieces.some((piece) => is(piece, 'urges') && !is(piece, 'put'))
  // "Die Milch ist leer" empties nothing.
  const isOrder = says(message.replace(noneLeft, ' '), 'take', 'drop', 'wipe') || says(list, 'task')
  return !isOrder && parts.some((part) => (lacks.test(part) || noneLeft.test(part)) && !isUnneeded(part))
}

/** "Got the eggs" and "Hefe hab ich noch" put none on a list that has them. "We have no eggs" and "get more eggs" do. */
export function isGotten({ what = '' }: Found, message: string): boolean {
  const lines = liveNotes(state.notes74)
    .filter(isList)
    .flatMap(({ text }) => text.split('\n').map(wordsIn))
  const part = partsOf(message).find((one) => wordsShared(one, what) > 0) ?? ''
  const isTold = [got, bought, hasThem].some((way) => way.test(part)) && !isQuestion(message)
  // "I've got to get eggs", and not the "schon" of "hab ich schon"
  const isUrged = said(part).pieces.some((piece) => is(piece, 'urges') && !is(piece, 'praise'))
  const isWanted =
    isUrged || says(part, 'put', 'more', 'no', 'not', 'errand') || lacks.test(message) || noneLeft.test(message)
  return isTold && !isWanted && lines.includes(wordsIn(what)) && !tellsMore(part, what)
}

/** "I've forgotten the milk", "we have barely any milk": only who says nothing but that it's there has it. */
function tellsMore(part: string, what: string, isAll = false): boolean {
  const rest = [got, bought, hasThem].reduce((left, way) => left.replace(way, ' '), part)
  return !said(rest).pieces.every(
    (piece) =>
      wordsShared(piece.text, what) > 0 ||
      is(piece, 'little', 'and', 'praise', 'please', 'time', 'end') ||
      (isAll && is(piece, 'all', 'except')),
  )
}

/**
 * "Got the canes and the compost", "preso tutto tranne il latte", of what stands on one list: nothing else is said, and whoever says what they have
 * paid besides is only asked for that by a small model.
 */
export function gottenIn(clause: string): Found | null {
  if (isQuestion(clause) || ![got, bought].some((way) => way.test(clause))) return null
  const { pieces } = said(clause)
  if (
    pieces.some((piece) => is(piece, 'urges', 'not', 'no', 'more', 'put', 'errand', 'person') && !is(piece, 'except'))
  )
    return null
  const notes = liveNotes(state.notes74).filter((note) => note.text !== '' && isList(note))
  const found = notes.flatMap((note) => {
    const lines = thingsOn(note)
    const except = pieces.findIndex((piece) => is(piece, 'except'))
    const isAll = except > 0 && pieces.slice(0, except).some((piece) => is(piece, 'all'))
    const things = (isAll ? clause.slice(pieces[except]!.end) : clause).split(partedBy)
    const named = things.map((thing) => lines.filter((line) => wordsShared(line, thing) > 0))
    const those = named.flat()
    // "Got the wipes 3.25" is to be logged as well, which a model orders.
    const [last = ''] = /\d+(?:[.,]\d+)?(?=\D*$)/.exec(clause) ?? []
    const isPriced = !those.join(' ').includes(last)
    const isPlain = !isPriced && named.every(({ length }) => length === 1) && !tellsMore(clause, those.join(' '), isAll)
    const left = isAll ? lines.filter((line) => !those.includes(line)) : those
    return isPlain && left.length > 0 ? { list: note.title, way: 'remove', what: left.join(', ') } : []
  })
  return found.length === 1 ? found[0]! : null
}
/** "…, 23.75": what was paid for it. */
export const priceBehind: RegExp = /[,;.]\s+[£$€]?\s?\d+(?:[.,]\d+)?(?:\s?(?:[£$€]|euros?|quid))?[\s.!]*$/iu
const partedBy = /,\s+|\s+(?:and|und|y|et|e)\s+/iu

const [got, bought, hasThem] = [saying('got'), saying('bought'), saying('hasThem')]
const [lacks, noneLeft] = [saying('lacks'), saying('noneLeft')]

/** "No, take it off" begins anew, and "don't take it off" forbids it. */
const isAround = (piece: Piece | undefined, next?: Piece) =>
  is(piece, 'mend', 'please', 'and', 'end') || (is(piece, 'no') && is(next, 'end'))
const isLink = (piece: Piece | undefined) => is(piece, 'off', 'onto', 'little', 'too') && !is(piece, 'take', 'put')

/** "Put that on a list called swimming bag", "auf die Liste für den Urlaub" */
function namesOther(pieces: readonly Piece[]): boolean {
  const at = pieces.findIndex((piece) => is(piece, 'list'))
  const isName = (piece: Piece) => !is(piece, 'end', 'please', 'little', 'off', 'onto', 'put', 'take', 'too')
  return at >= 0 && (is(pieces[at - 1], 'some') || pieces.slice(at + 1).some(isName))
}

/**
 * "Actually, take the bread off" and "anzi no, il pane toglilo", right after a list: the change without the name of the
 * list. What is taken off has to stand there, and what is added is little: "Add a bit of humour" may be for a text.
 */
export function changeAtHand(clause: string, chat?: Chat): Found | null {
  const gotten = gottenIn(clause)
  if (gotten) return gotten
  const note = listAtHand(chat)
  if (!note) return null
  const pieces = [...said(clause).pieces]
  while (isAround(pieces[0], pieces[1]) && !is(pieces[0], 'take', 'put')) pieces.shift()
  while (is(pieces.at(-1), 'end', 'please')) pieces.pop()
  if (namesOther(pieces)) return null
  const refused = isQuestion(clause) ? undefined : refusedOf(note, pieces)
  if (refused) return { list: note.title, way: 'remove', what: refused }
  const isVerb = (piece: Piece) => is(piece, 'take', 'put') && !is(piece, 'words', 'make', 'compose', 'write')
  const verb = [pieces[0], pieces.at(-1)].find((piece) => piece && isVerb(piece))
  const rest = pieces.filter((piece) => piece !== verb)
  // "Put it into French", "ponlo en palabras sencillas": what stands behind is no further thing.
  if (verb && !is(verb, 'take') && verb === pieces[0] && (is(rest[0], 'it') || endsInIt.test(verb.text))) return null
  while (isLink(rest[0])) rest.shift()
  while (isLink(rest.at(-1))) rest.pop()
  if (!verb || rest.length === 0 || rest.length > mostPieces) return null
  const text = clause.trim()
  const what = text.slice(rest[0]!.start, rest.at(-1)!.end)
  if (
    isQuestion(text) ||
    isNegated(text.slice(pieces[0]!.start)) ||
    rest.some((piece) => is(piece, 'it', 'site', 'time', 'list'))
  )
    return null
  const isThere = note.text.toLowerCase().split('\n').includes(lineFor(what.toLowerCase()))
  if (is(verb, 'take')) return isThere ? { list: note.title, way: 'remove', what } : null
  // "Mets-en 10", of the bibs that were spoken of: a model knows what there are ten of.
  if (rest.every((piece) => is(piece, 'amount', 'and'))) return null
  const isPlain = rest.every((piece) => piece.marks.size === 0 || is(piece, 'amount', 'and', 'end'))
  const isThing = (isPlain && thingsSaid(what, text)) || (is(verb, 'keep') && isOneThing(rest))
  return isThing ? { list: note.title, way: 'add', what } : null
}
const mostPieces = 6

/** "Galletas sin azúcar para él": whoever jots that down behind a list begins no note. "Fontanero el martes" tells more than a thing. */
const isOneThing = ([first, ...others]: readonly Piece[]): boolean =>
  first?.marks.size === 0 &&
  others.every(
    (piece) =>
      piece.marks.size === 0 ||
      is(piece, 'person') ||
      (is(piece, 'little', 'not') && !is(piece, 'tells', 'and', 'urges')),
  )

/** "The sugar, no", "no bananas after all": what stands on the list is said with nothing but a no beside it. "No rice left" wants some. */
function refusedOf(list: Note, pieces: readonly Piece[]): string | undefined {
  const isThing = (piece: Piece) => piece.marks.size === 0
  const at = pieces.findIndex(isThing)
  const end = pieces.findLastIndex(isThing) + 1
  const around = [pieces[end], ...pieces.slice(Math.max(0, at - 2), at).filter((piece) => !is(piece, 'article'))]
  const isRefused = around.some((piece) => is(piece, 'no', 'not') && !is(piece, 'article'))
  const isOnly = pieces.every((piece, place) =>
    place < at || place >= end ? is(piece, 'no', 'not', 'mend', 'article', 'please', 'end') : isThing(piece),
  )
  const what = pieces
    .slice(at, end)
    .map((piece) => folded(piece.text))
    .join(' ')
  return at >= 0 && isRefused && isOnly ? thingsOn(list).find((line) => folded(line) === what) : undefined
}
