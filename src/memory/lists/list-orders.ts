import type { Chat, Note } from '#core/records'
import { state } from '#core/state'
import { findMeant, findNear, findRecords } from '#memory/find-record'
import { isLine, isList, linesFor, thingIn, thingsOn } from '#memory/lists/lines-of-list'
import { withCount, withMore } from '#memory/lists/more-of-line'
import { isOpen } from '#memory/lists/to-dos'
import {
  holdsThings,
  isSaidOfOneThere,
  justList,
  listsSpokenOf,
  noteCalled,
  noteNamed,
  titleOf,
  withoutArticle,
  withoutLead,
} from '#memory/lists/which-list'
import { dayNamed } from '#memory/log/days'
import { isSecretNote, liveNotes } from '#memory/notes/notes'
import { orderOf, recordsCalled } from '#memory/record-kinds'
import { takesPlaceOf } from '#rules/asks/corrections'
import { timeIn } from '#rules/asks/reminder-asks'
import { isForeign, tongueOf } from '#rules/language/languages'
import { wordsShared } from '#rules/language/titles'
import { wordsOf103 } from '#rules/language/words'
import { begunLarge, cut, oneLine } from '#rules/text'
import { saysOnly } from '#wishes/answers'
import { saying, sayingFirst } from '#wishes/patterns'
import { meansTold } from '#wishes/pointing'
import { folded, is, isFiller, type Piece, said, saidWithin, says } from '#wishes/said'
import { and, bareThing, thingsIn, thingsSaid } from '#wishes/things'
import { endsVerb } from '#wishes/told'
import type { Found, Order, Unmet } from '#wishes/wish'

/**
 * "Register with the GP, change the address at the bank" are two tasks, as a model writes them, and "dentist, insurance" are two as well.
 * "Call Mum, Dad and Ann" is one more task, as "ring the bank, before noon" is. "What's left on my lists?" asks for each of them.
 */
export function eachTask(found: Found, clause: string): readonly Found[] {
  const { name = '', task = '', list = task, way = '', what = '' } = found
  const given = name || list
  if ((!what || way === 'show') && severalLists.test(clause)) {
    const lists = liveNotes(state.notes74).filter((note) => note.text !== '' && isList(note))
    const titles = [...lists.map(({ title }) => title), ...(state.tracked104.list.some(isOpen) ? ['to-do'] : [])]
    // "What's on the shopping and holiday lists" names two of them.
    const named = titles.filter((title) => wordsShared(title, clause) > 0)
    const meant = named.length > 0 ? named : titles
    if (meant.length > 1) return meant.map((title) => ({ list: title, way: 'show' }))
  }
  const things = partsOf(what)
  const isEach = way !== 'rename' && isOfTasks(given) && things.length > 1 && areAlike(things)
  return isEach && !noteNamed(given, way === 'remove') ? things.map((thing) => ({ ...found, what: thing })) : [found]
}

/**
 * "My to-do list" and that for tomorrow, while "the to-do list for moving" and "things to do on the allotment" are lists of their own, as "compiti 3B" is,
 * which a teacher sets.
 */
function isOfTasks(list: string): boolean {
  const { pieces } = said(list)
  const behind = pieces.slice(pieces.findIndex((piece) => is(piece, 'task')) + 1)
  const isOwn =
    leadsToAim.test(behind[0]?.text ?? '') && behind.some((piece) => !is(piece, 'little', 'own', 'when', 'time', 'end'))
  return says(list, 'task') && !isOwn && !behind.some((piece) => is(piece, 'amount'))
}
const leadsToAim = sayingFirst('leadsToAim')
const severalLists = saying('lists')

const partsOf = (what: string) => what.split(/\s*[,;，；]\s*/).filter(Boolean)

const isWhole = (thing: string) =>
  /\p{L}\s+\p{L}|\p{Script=Han}{3}/u.test(thing) &&
  !says(thing, 'and') &&
  !isIdleLead(said(thing).pieces[0]) &&
  !tellsWhen.test(thing)
/** "Before noon" and "the blue one", and not "get my photo redone" */
const isIdleLead = (piece: Piece | undefined) =>
  is(piece, 'little', 'article', 'time', 'when') && !is(piece, 'put', 'got')
const isWord = (thing: string) => /^\p{L}[\p{L}'-]+$/u.test(thing) && !says(thing, 'when', 'time')
/** "Reregister the power, mail order, clear the cellar" too, where most are whole. */
const areAlike = (things: readonly string[]) =>
  things.every(isWhole) ||
  things.every(isWord) ||
  (things.filter(isWhole).length > 1 && things.every((thing) => isWhole(thing) || isWord(thing)))

/** "Bins, call Gran, taxes" are three things to do, and "Call Mum, Dad" is one: a model tells. */
export function mayBeSeveral(what: string): boolean {
  const things = partsOf(what)
  return things.length > 2 && things.every((thing) => isWhole(thing) || isWord(thing)) && !areAlike(things)
}

const tellsWhen =
  /^(?:before|after|by|until|bis|vor|nach|antes|después|avant|après|prima|dopo|entro|até|depois|if|wenn|si|se|due|comes|arrives|kommt|llega|arrive|arriva|chega)(?!\p{L})/iu

/** What goes from a list of things to do is done. */
function taskCalled(what: string): Order | null {
  const [task, ...others] = findMeant(state.tracked104.list.filter(isOpen), what)
  return task && others.length === 0 ? taskDone(task.id, what) : null
}

/** Of "Book the vet and renew my passport", the rest stays. */
export function taskDone(item: string, what: string): Order {
  const { pieces, text } = said(state.tracked104.list.find(({ id }) => id === item)!.title)
  const borders = pieces.filter((piece) => is(piece, 'and', 'end') || /^[,;]$/.test(piece.text))
  const parts = [0, ...borders.map(({ end }) => end)].map((start, at) => {
    const title = text.slice(start, borders[at]?.start).trim()
    return { id: title, title }
  })
  // "Parcel with balsa wood, comes on Monday" is one thing.
  const isOne =
    text === what || parts.some(({ title }) => says(title, 'when', 'time', 'tells') || tellsWhen.test(title))
  const done = isOne ? parts : findMeant(parts, what)
  const left = parts.flatMap((part) => (done.includes(part) ? [] : part.title)).filter(Boolean)
  const isPart = done.length > 0 && left.length > 0
  return {
    intent: 'tracked_action',
    tracked104: isPart ? { action: 'rename', item, title: begunLarge(left.join(', ')) } : { action: 'complete', item },
  }
}

/** Such a list is a note with a line for each thing. What is to be done goes to the tasks, unless there is a note for it. */
export function listOrder(
  { name = '', list = '', way = '', what: thing, former, put, take, show, asks }: Found,
  clause: string,
  chat?: Chat,
): Order | null {
  const given = withoutToo(name || list, clause)
  const what = thing && withoutToo(thing, clause)
  const isTaking = take !== undefined || way === 'remove' || way === 'rename'
  const isReading = !what || way === 'show' || ((show ?? asks) !== undefined && !put)
  const isThere = (isTaking || isReading) && !isOfTasks(given)
  const known = noteNamed(given, isThere, isThere && !(isTaking && isAllOfIt(what ?? '')))
  const spokenOf = known || isThere ? [] : listsSpokenOf(given, clause, chat)
  const note = known ?? (spokenOf.length === 1 ? spokenOf[0] : undefined)
  if (!note && isOfTasks(given)) {
    if (isReading) return { intent: 'tracked_action', tracked104: { action: 'list' } }
    if (!isTaking) return { intent: 'tracked_action', tracked104: { action: 'create', ...dated(what!) } }
    return way === 'rename' ? null : taskCalled(what!)
  }
  const title = note?.id ?? titleOfNew(given, clause)
  if (way === 'rename') return { intent: 'note_action', note105: { action: 'rename', note: title, text: what } }
  if (isReading && !note && severalLists.test(clause)) return { intent: 'note_action', note105: { action: 'list' } }
  if (isReading) return readList(title)
  const things = thingsSaid(what, clause) ?? thingsIn(what, clause)
  if (isTaking) return without(note, what, things, clause) ?? readList(title)
  if (spokenOf.length > 1)
    return { intent: 'chat', whichRecord: { name: withoutEndOfVerb(given), way: 'add', text: things.join(', ') } }
  // "The farm note" is there, whatever it is called. "The farm list" may be a new one.
  if (!note && says(given, 'notes') && recordsCalled(given, 'add').length > 0)
    return orderOf(given, 'add', things.join(', '))
  return note ? addTo(note, things, clause, former) : addLines(title, linesFor(things))
}

const readList = (note: string): Order => ({ intent: 'note_action', note105: { action: 'read', note } })

function titleOfNew(given: string, clause: string): string {
  const called = titleOf(withoutLead(withoutEndOfVerb(given), clause))
  return (justList.test(called) ? '' : called) || shoppingLists[tongueOf(clause)] || 'Shopping list'
}

const shoppingLists: Readonly<Record<string, string>> = {
  ...{ de: 'Einkaufsliste', es: 'Lista de la compra', fr: 'Liste de courses', it: 'Lista della spesa' },
  ...{ pt: 'Lista de compras', zh: '购物清单' },
}

/** Things come behind what the note holds, or in the place of the lines that they mend or count further. */
function addTo(note: Note, things: readonly string[], clause: string, former?: string): Order {
  const lines = isList(note) ? linesOf(note) : []
  const exchanged = former && lineCalled(lines, former, clause)
  // "Milk with 2 rolls" are two things.
  const others = lines.filter(({ title }) => !things.some((thing) => folded(thing) === folded(title)))
  const sums = things.map((thing) => withMore(thing, lines, clause) ?? withCount(thing, others, clause))
  // Many a small model only adds what is wanted instead.
  const isOver = ({ id, title }: (typeof lines)[number]) =>
    id === exchanged || sums.some((sum) => sum?.of === id) || things.some((thing) => takesPlaceOf(thing, title, clause))
  const left = lines.filter((line) => !isOver(line))
  if (left.length < lines.length) {
    const text = [...left.map(({ id }) => id), linesFor(things.map((thing, at) => sums[at]?.now ?? thing))].join('\n')
    return { intent: 'note_action', note105: { action: 'update', note: note.id, text }, isWholeNote: true }
  }
  const isInLines = !note.text || isList(note) || !holdsThings(note)
  return addLines(note.title, isInLines ? linesFor(things) : begunLarge(things.join(', ')))
}

/** Begins the note where there is none of that title. */
const addLines = (title: string, text: string): Order => ({
  intent: 'note_action',
  note105: { action: 'create', note: title, text },
})

/** "Put milk on my to-dos too" and "Setz Milch auch auf meine Liste": that word belongs to neither of them. */
function withoutToo(part: string, clause: string): string {
  const pieces = saidWithin(part, clause)
  const last = pieces.findLastIndex((piece) => !is(piece, 'too', 'end'))
  return last < 0 || !is(pieces[last + 1], 'too') ? part : clause.trim().slice(pieces[0]!.start, pieces[last]!.end)
}

/** "Füge Milch zu meiner Einkaufsliste hinzu", "购物清单上有什么" */
const withoutEndOfVerb = (name: string) =>
  name.replace(onList, '').replace(/\s+(\S+)$/, (end, last) => (endsVerb.test(last) ? '' : end))
const onList = /(?<=\p{Script=Han})[上里中]$/u

/** Whether the words leave nothing open: which list it is, and each thing by its name. */
export function isPlainList({ name = '', list, task, what = '', ':': isHeading }: Found, clause: string): boolean {
  if (task !== undefined || says(name, 'task')) return true
  const isNamed = isHeading !== undefined || isListName(name || list || '', clause)
  return isNamed && (!what || thingsSaid(what, clause) !== null)
}

/** "The shopping list", and neither "the shopping list would ya" nor "the list, and onions too". */
function isListName(name: string, clause: string): boolean {
  const pieces = [...saidWithin(name, clause)]
  const isPastName = ({ text }: Piece) => endsVerb.test(text) || /^[上里中]$/.test(text)
  while (pieces.length > 0 && (is(pieces.at(-1), 'end') || isPastName(pieces.at(-1)!))) pieces.pop()
  const isOpen = pieces.some((piece) => is(piece, 'end', 'onto', 'put') && !is(piece, 'list'))
  return (
    !isOpen &&
    (is(said(name).pieces.at(-1), 'list') ||
      is(pieces.at(-1), 'list') ||
      findRecords(liveNotes(state.notes74), titleOf(name)).length === 1)
  )
}

/** "The milk", in "everything but the milk". */
function exceptedIn(what: string): string | null {
  const { pieces } = said(what)
  const at = pieces.findIndex((piece) => is(piece, 'except'))
  const isAll = at > 0 && pieces.slice(0, at).some((piece) => is(piece, 'all'))
  return isAll && pieces[at + 1] ? what.slice(pieces[at + 1]!.start) : null
}

/** What a model writes for all that stands on a list. "Todo" alone would be English. */
export const isAllOfIt = (what: string): boolean =>
  saysOnly(what, 'all') || /^(?:tod[oa]|toute|tutta)$/i.test(what.trim())

/** What is to be taken off a list and doesn't stand there by that name: "milk" may be the "Milch". */
export function unmetOnList(found: Found, clause: string): Unmet | null {
  const { list = '', way = '', what = '' } = found
  const other = unmetList(found, clause)
  if (other) return other
  const note = way === 'remove' && what ? noteNamed(list, true) : undefined
  if (!note || isAllOfIt(what) || exceptedIn(what) !== null) return null
  const lines = linesOf(note)
  const things = asListed(thingsSaid(what, clause) ?? thingsIn(what, clause), lines, clause)
  const names = things.filter((thing) => lineCalled(lines, thing, clause) === null)
  const there = lines.filter(({ id }) => !things.some((thing) => lineCalled(lines, thing, clause) === id))
  const meant = (those: readonly string[]) => ({
    ...found,
    what: [...things.filter((thing) => !names.includes(thing)), ...those].join(', '),
  })
  return names.length > 0 ? { names, there, meant } : null
}

/**
 * "La liste de l'école" may be the one called School, and "my list for work" the "Work bag". A new list has a new name, so one that is to
 * be added to is looked for only where something is like it, or is in another language.
 */
export function unmetList(found: Found, clause: string): Unmet | null {
  const { name = '', list = '', way = '', what = '' } = found
  const given = withoutArticle(withoutEndOfVerb(name || list), clause)
  const title = titleOf(given)
  const isThere = !what || ['remove', 'show'].includes(way)
  // "What's on my lists" names none.
  if (isThere && way !== 'remove' && severalLists.test(clause)) return null
  if (!isThere && (asksForNew(clause) || listApart.test(clause))) return null
  const isOpen = isThere && !(way === 'remove' && isAllOfIt(what))
  if (!title || justList.test(title) || says(given, 'task', 'shopping', 'notes') || noteNamed(given, isThere, isOpen))
    return null
  const lists = liveNotes(state.notes74).filter(
    (one) => one.text !== '' && !isSecretNote(one) && (isList(one) || (!isThere && holdsThings(one))),
  )
  // "Monday's list" may be "Monday jobs", and a day is no word to look for. "That one" has none at all.
  const isLike =
    isThere ||
    meansTold(title) ||
    says(title, 'when', 'time') ||
    // Beside the list for the shop alone, "the camping list" is a new one.
    (isSaidOfOneThere(name || list, clause) && lists.some((one) => !says(one.title, 'shopping'))) ||
    findNear(lists, title, ({ text }) => text).length > 0
  const isOther = (one: Note) => isList(one) && tongueOf(clause) !== tongueOf(`${one.title} ${one.text}`)
  const there = isLike ? lists : lists.filter(isOther)
  const meant = ([known = title]: readonly string[]) => ({ ...found, ...(name && { name: known }), list: known })
  const told = there.map((one) => ({ title: one.title, about: cut(oneLine(one.text), longestLine) }))
  return told.length > 0 ? { names: [title], there: told, meant } : null
}
const longestLine = 60

/** "Put his things on their own list" */
const listApart = saying('listApart')

/** "Make me a list for the hardware shop" */
function asksForNew(clause: string): boolean {
  const { pieces } = said(clause)
  const at = pieces.findIndex((piece) => is(piece, 'list'))
  return at > 0 && pieces.slice(Math.max(0, at - 3), at).some((piece) => is(piece, 'some'))
}

const linesOf = ({ text }: Note) => text.split('\n').map((id) => ({ id, title: thingIn(id).trim() }))

function lineCalled(lines: ReturnType<typeof linesOf>, thing: string, clause: string): string | null {
  const [found, ...others] = findRecords(lines, withoutArticle(thing, clause))
  return found && others.length === 0 ? found.id : null
}

/** "Blood, fish and bone" may stand there as two things. */
const asListed = (things: readonly string[], lines: ReturnType<typeof linesOf>, clause: string): readonly string[] =>
  things.flatMap((thing) => {
    const isThere = (one: string) => lineCalled(lines, one, clause) !== null
    const ends = thing.split(and)
    return !isThere(thing) && ends.every(isThere) ? ends : thing
  })

/** "Rice and detergent", of the note "Rice, eggs and detergent": what else stands in the line isn't lost with the eggs. */
function restOfLine(line: string, things: readonly string[]): string {
  const parts = line.split(/(,(?!\d)\s*|[、，]|\s+(?:and|und|y|et?)\s+)/u)
  const named = parts.flatMap((part, place) => (place % 2 === 0 ? { place, words: tellingIn(part) } : []))
  const gone = things.flatMap((thing) => {
    const wanted = tellingIn(thing)
    // "Milk 2 l" goes with the milk as well, unless "milk" itself stands there.
    const exact = named.filter(({ words }) => isIn(words, wanted))
    return exact.length > 0 ? exact : named.filter(({ words }) => isIn(wanted, words))
  })
  const left = named.filter((part) => !gone.includes(part))
  if (gone.length === 0) return ''
  // Before each the sign that led to it, and "and" before the last.
  const before = (place: number, at: number) => (at === left.length - 1 ? parts.at(-2) : parts[place - 1])
  return left.map(({ place }, at) => `${at > 0 ? before(place, at) : ''}${parts[place]}`).join('')
}

const tellingIn = (text: string) => new Set(wordsOf103(folded(text)).filter((word) => !isFiller(word)))
const isIn = (words: ReadonlySet<string>, others: ReadonlySet<string>) =>
  words.size > 0 && [...words].every((word) => others.has(word))

/** What is left of a list without these things. Null where there is none. */
function without(note: Note | undefined, what: string, things: readonly string[], clause: string): Order | null {
  if (!note) return null
  const isAll = isAllOfIt(what) || said(clause).pieces.some((one) => one.text === what && one.marks.has('all'))
  const lines = linesOf(note)
  const kept = exceptedIn(what)
  const named = asListed(kept === null ? things : thingsIn(kept, clause), lines, clause).flatMap(
    (thing) => lineCalled(lines, thing, clause) ?? [],
  )
  // What is to stay has to be there: nothing goes by mistake.
  if (kept !== null && named.length === 0) return null
  const left = lines.flatMap(({ id }) => {
    if (named.includes(id) === (kept !== null)) return id
    return (kept === null && !isLine(id) && restOfLine(id, things)) || []
  })
  const text = isAll ? '' : left.join('\n').trim()
  // What doesn't stand there is named.
  const isThere = text !== note.text.trim()
  return {
    intent: 'note_action',
    note105: { action: isThere ? 'update' : 'read', note: note.id, text: isThere || isAll ? text : what },
    isWholeNote: true,
  }
}

/** "Call the plumber" renames nothing, and "Name the list in German" neither. */
const calls = /^(?:name|call|nenne?)$/i

/** The list or note that gets another name: "the shopping list to Groceries", "die Einkaufsliste in Wocheneinkauf um". */
export function renamed({ rename = '', what = '', name = '' }: Found, clause: string): Order | null {
  const text = `${what} ${name}`.trim().replace(/\s+um$/, '')
  const { pieces } = said(text)
  // The whole tells its language better: "para" leads to a name in Portuguese.
  const isLeading = (piece: Piece) => is(piece, 'onto', 'becomes', 'within')
  const links = new Set(said(clause).pieces.flatMap((piece) => (isLeading(piece) ? piece.text : [])))
  for (const [at, { text: word, start }] of pieces.entries()) {
    const old = text
      .slice(0, start)
      .replace(/["“”„«»]/g, '')
      .trim()
    if (!says(old, 'list', 'notes')) continue
    const isLink = links.has(word)
    const isName = says(pieces[at - 1]!.text, 'list', 'notes') && /^["“„«\p{Lu}\p{Script=Han}]/u.test(word)
    if (isLink ? calls.test(rename) : !isName) continue
    const title = text.slice(isLink ? pieces[at + 1]?.start : start).replace(/["“”„«»]/g, '')
    // "Rename the list as she says": what that is, only a model knows.
    const isTold = is(said(title).pieces[0], 'person') && is(said(title).pieces[0], 'tells')
    const note = noteCalled(old)
    if (title.trim() && !isTold && note)
      return { intent: 'note_action', note105: { action: 'rename', note: note.id, text: begunLarge(title.trim()) } }
  }
  return null
}
/** "The ingredients", "everything" and "what I need for it" are what stands in the chat, and a model can tell it. */
export function isOfTalk(what: string): boolean {
  const { pieces } = said(what)
  const isNeeded = leadsToNeed(pieces[0]) && pieces.slice(1).some((piece) => is(piece, 'urges'))
  return isNeeded || (says(what, 'all', 'contents') && pieces.every((piece) => is(piece, 'little', 'all', 'contents')))
}
const leadsToNeed = (piece: Piece | undefined) =>
  is(piece, 'asks') || /^(?:lo|ce|quello|quel|ciò)$/i.test(piece?.text ?? '')

/**
 * "Make me a packing list for Boston", "ok, a shopping list for that" and "put what I need for it on the list" have a model find what
 * belongs there, and "clear it" means all that stands there. "Put it on the list" names a thing.
 */
export function findsThings(message: string): boolean {
  // Of a language without lists of words a model knows more.
  if (says(message, 'wipe') || isForeign(message)) return true
  if (!says(message, 'list')) return false
  if (says(message, 'make', 'contents') || (says(message, 'it') && !says(message, 'put', 'take'))) return true
  const { pieces, text } = said(message)
  return pieces.some((piece, at) => at > 0 && leadsToNeed(piece) && isOfTalk(text.slice(piece.start)))
}

const before = 'by|until|till|before|on|for|due|at|bis|bis zum|am|vor|um|para|para el|antes del?|el|a las?|pour|avant'
const comes = 'comes|coming|arrives|arriving|kommt|llega|arrive|arriva|chega'
const beforeDay = new RegExp(`[,;]?\\s+(?:(?:${comes})(?:\\s+(?:${before}|le|il|on))?|${before})\\s*$`, 'i')

/** What is left of "(due Thursday)" */
const emptied = new RegExp(`\\s*\\(\\s*(?:${before})?\\s*\\)`, 'i')

/** "Call the dentist tomorrow" has its day beside it: the next morning, "tomorrow" would be wrong. */
function dated(task: string): { item: string; due?: string } {
  const time = timeIn(task)
  const due = dayNamed(task)
  const rest = due && time && oneLine(`${task.slice(0, time.start).replace(beforeDay, '')} ${task.slice(time.end)}`)
  return due && rest ? { item: bareThing(rest.replace(emptied, '')), due } : { item: bareThing(task) }
}

/** The lists with what stands on them: a model then knows which line "the oats" are. */
export function listsThere(): string[] {
  const lists = liveNotes(state.notes74).filter(isList).slice(0, mostLists)
  return lists.map((list) => `${list.title} (${cut(thingsOn(list).join(', '), longestList)})`)
}
const mostLists = 5
const longestList = 400
