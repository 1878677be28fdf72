import { distance } from 'fastest-levenshtein'
import { namesLast } from '#chats/messages/latest-answer'
import type { Chat, Note } from '#core/records'
import { state } from '#core/state'
import { findMeant, findNear, isCalledLike } from '#memory/find-record'
import { isList } from '#memory/lists/lines-of-list'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { begunLarge } from '#rules/text'
import { sayingOf } from '#wishes/patterns'
import { folded, is, type Piece, said, saidWithin, says } from '#wishes/said'

/** Which list is meant, by whatever name, and what a list is called. */

/**
 * What is taken off a list, or read, stands on one that is there, by whatever name. Only a new thing may begin another. "All jobs are done" empties no
 * other list, though it is the only one: that has to be called so (`isOpen`).
 */
export function noteNamed(name: string, isThere: boolean, isOpen: boolean = isThere): Note | undefined {
  const notes = liveNotes(state.notes74)
  // What everything was taken off is still the list for the shop.
  const isEmptied = ({ text, title }: Note) => text === '' && says(title, 'list', 'shopping')
  const lists = notes.filter((one) => isList(one) || isEmptied(one))
  const title = titleOf(name)
  const isJustList = justList.test(title)
  const isExact = (one: Note) => one.title.trim().toLowerCase() === title.toLowerCase()
  // "The Christmas list" is another one than "Christmas dinner", whichever of the two was begun first.
  const find = (those: Note[]) =>
    isThere ? findMeant(those, title) : those.filter((one) => isCalledLike(one.title, title))
  const named = (those: Note[]) => (name && !isJustList ? find(those) : [])
  const found = [
    notes.filter(isExact),
    // "Petersen" is the list of that name, and not the note about his bill.
    named(lists),
    named(notes),
    lists.filter((one) => isSameList(one.title, title)),
    // Of several, "my list" is the one for the shop.
    isJustList ? lists.filter((one) => says(one.title, 'shopping')) : [],
    isOpen || !name || isJustList ? lists : [],
  ]
  const [best = []] = found.filter(({ length }) => length > 0)
  return best.length === 1 ? best[0] : undefined
}

/**
 * "The beach list" is there, and may be called "Beach day": what holds things and has that word in its title, as long as the message
 * doesn't name that one by its whole title beside it.
 */
export function listsSpokenOf(name: string, clause: string, chat?: Chat): Note[] {
  const bare = titleOf(name)
  // "And batteries on ours", right after Mum's shopping list
  const told = pronoun.test(folded(name).trim()) ? namesLast(chat) : ''
  const title = liveNotes(state.notes74).find((note) => note.title && told.includes(note.title))?.title
  if (title) {
    const others = liveNotes(state.notes74).filter(
      (note) => holdsThings(note) && !isSecretNote(note) && note.title !== title,
    )
    const ofKind = says(title, 'list') ? others.filter((note) => says(note.title, 'list')) : []
    const like = ofKind.length > 0 ? ofKind : findNear(others, title)
    const several = others.filter(({ text }) => /[,;\n]/.test(text))
    return [like, several, others].find(({ length }) => length > 0) ?? []
  }
  if (!isSaidOfOneThere(name, clause) || !bare || justList.test(bare)) return []
  const others = liveNotes(state.notes74).filter(
    (note) => holdsThings(note) && !folded(clause).includes(folded(note.title)),
  )
  const found = findMeant(others, bare)
  const ofShop = says(bare, 'shopping') ? found.filter(({ title }) => says(title, 'shopping')) : []
  return ofShop.length > 0 ? ofShop : found
}

/** "The beach list", "my list for work", "Mum's shopping list" */
export function isSaidOfOneThere(name: string, clause: string): boolean {
  const bare = titleOf(name)
  const at = folded(clause).indexOf(folded(bare))
  const before = [name.slice(0, name.length - bare.length), at > 0 ? clause.slice(0, at) : '']
  return isOwned.test(name) || before.some(isDefinite)
}

const isOwned = /\p{L}['’]?s\s/u
const pronoun =
  /^(?:(?:the |my )?other(?: one| list)?|ours|mine|(?:die )?(?:unsere?|meine|andere)|(?:la )?(?:nuestra|mia|otra)|(?:la |l')(?:notre|mienne|autre)|(?:la |l')(?:nostra|altra)|a (?:nossa|minha|outra))$/u

const isDefinite = (before: string) => leadsToKnown.test(folded(before).trim())

/** "On the", "in meine", "aux" */
const leadsToKnown =
  /(?:^|[\s'])(?:the|our|my|d(?:ie|er|en|em|as)|(?:mein|unser)\p{L}*|i[nm]s|zu[mr]|el|l[aeo]s?|l|del|mis?|nuestr[ao]s?|aux?|des?|du|m(?:on|a|es)|notre|nos|il|gli|i|(?:[nds]e|[ad]a|a|su)ll[aeo']?|[ns]ei|mi[ao]|[oa]s?|[nd][oa]s?|aos?|meu|minha)'?$/u

/** "Towels, frisbee, water", and no sentence. */
export const holdsThings = ({ text }: Note) =>
  text.split(/[,;\n]/).every((part) => part.trim().split(/\s+/).length <= mostWords) && !/[.!?](?:\s|$)/.test(text)
const mostWords = 4

/** "Lo del botiquín", where the things for it stand in a note. */
export function isNameOfList(text: string): boolean {
  const lists = liveNotes(state.notes74).filter(holdsThings)
  return text.trim().split(/\s+/).length <= longestListName && findMeant(lists, text).length > 0
}
const longestListName = 4

/** "Shoping list" is no new one, and a household has one list for the shop, in whatever language and word. */
function isSameList(one: string, other: string): boolean {
  const [there, named] = [one, other].map((name) => name.toLowerCase().split(/\s+/))
  // "Gifts for Mum" are none for Tim: a short word has no slips.
  const isMistyped = (word: string, at: number) => {
    const slips = distance(word, there![at]!)
    const isLong = word.length >= longName || areTurned(word, there![at]!)
    return slips <= (word.length < shortName ? 0 : isLong ? 2 : 1)
  }
  return (
    (says(other, 'shopping') && (says(one, 'shopping') || justList.test(one))) ||
    (there!.length === named!.length && named!.every(isMistyped))
  )
}
/** "Pakcing", and not "Christian" for "Christina" */
const areTurned = (one: string, other: string) =>
  one.at(-1) === other.at(-1) && [...one].sort().join('') === [...other].sort().join('')
const shortName = 6
const longName = 12

/** The one that may be renamed or thrown away: "the shopping list" is not the packing list, though both are lists. */
export function noteCalled(name: string): Note | undefined {
  const note = noteNamed(name, true)
  const title = titleOf(name).toLowerCase()
  const isIn = (word: string) => note?.title.toLowerCase().includes(word)
  return justList.test(title) || title.split(/\s+/).every(isIn) ? note : undefined
}

/** "Leche", in "Quita la leche de la lista" */
export function withoutArticle(thing: string, clause: string): string {
  const words = saidWithin(thing, clause).filter((piece) => !isIdle(piece) && !is(piece, 'again'))
  return words.length === 0 ? thing : clause.slice(words[0]!.start, words.at(-1)!.end)
}

const isIdle = (piece: Piece) => is(piece, 'little') && !is(piece, 'list', 'task')

/** Without "my", "the" and "on the". "To buy", "for the trip" and "they owe me" are called so. */
export function titleOf(name: string): string {
  return begunLarge(
    name
      .slice(named(said(name).pieces)?.start ?? 0)
      .replace(toMake, '')
      .replace(newList, ''),
  )
}

/** "Die shopping list" has an article only in a German message. */
export function withoutLead(name: string, clause: string): string {
  const pieces = saidWithin(name, clause)
  const first = named(pieces)
  if (!first) return name
  // The last word of “買い物リストに” ends in the middle of a piece.
  const [last, end] = [pieces.at(-1)!.end, clause.indexOf(name) + name.length]
  return clause.slice(first.start, /\p{L}/u.test(clause.slice(last, end)) ? end : last)
}

const named = (pieces: readonly Piece[]): Piece | undefined =>
  pieces.find((piece, at) => {
    const next = pieces[at + 1]
    return !isIdle(piece) || !(isLead(piece) || (is(piece, 'onto') && (isLead(next) || is(next, 'list'))))
  })
const isLead = (piece?: Piece) => is(piece, 'article', 'own', 'some') && !is(piece, 'toMe')

/** "New list setlist: …" begins one that is called Setlist. */
const newList = /^(?:new|neue|nueva|nouvelle|nuova|nova) list[ea]? (?:(?:for|für|para|pour|per) )?(?=\p{L})/iu

/** "Make list for work": it is called by what it is for. A "make-up list" or a "write off list" is called so. */
const toMake =
  /^(?:make|create|write|do|mach|mache|erstelle?|schreibe?|haz|hazme|crea|creami|fais|fai|fammi|faz|cria)\s+(?:up\s+(?=an?\s))?(?:me\s+|us\s+|mir\s+|uns\s+)?(?:(?:an?|eine|une?|una|uma)\s+)?(?!(?:up|ahead|off|out|over|down|it|not)(?!\p{L}))(?=(?:\p{L}+[\s-]){0,2}\p{L}*list[ae]?(?!\p{L}))/iu

/** "The list" and “min lista” are the one that is there, whatever it is called, or else a first one for the shop. */
export const justList: RegExp = new RegExp(
  `^(?:(?:${sayingOf('my')})\\s|私の)?(?:list|liste|lista|listan|listę|lijst(?:je)?|清单|リスト|목록|리스트)$`,
  'iu',
)
