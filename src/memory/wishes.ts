import { isAnswer, lastSaid } from '#chats/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { paperIn } from '#documents/ordered-document'
import { allKnown } from '#memory/all-known'
import {
  besideLastNote,
  changeWishes,
  countSaid,
  goalCountedAnew,
  isAmountAlone,
  namesSeveral,
  oneMore,
  progressIn,
  tellsDeed,
} from '#memory/change-wishes'
import { holdsSecret, isOpenThing } from '#memory/compare-facts'
import { endsFact } from '#memory/ends-fact'
import { entryCalled } from '#memory/entry-meant'
import { findMeant, findRecords, isPlainlyMeant, unmetAmong } from '#memory/find-record'
import { isEverything, knownAs } from '#memory/known-as'
import { changeAtHand, gottenIn, isGotten, isUsedUp, priceBehind, tellsOfList } from '#memory/list-at-hand'
import {
  eachTask,
  findsThings,
  isAllOfIt,
  isNameOfList,
  isOfTalk,
  isPlainList,
  listOrder,
  listsThere,
  mayBeSeveral,
  noteCalled,
  renamed,
  taskDone,
  titleOf,
  unmetList,
  unmetOnList,
} from '#memory/list-orders'
import { isSum, logQuestion } from '#memory/log-questions'
import {
  asPrice,
  countsAnother,
  doneOnce,
  type LogOrder,
  logOrder,
  tellsCost,
  tellsMeasure,
  tellsOnce,
  tellsOneHad,
} from '#memory/log-words'
import { loggedAgain, sumGoingOn } from '#memory/logged-again'
import { attendeesIn } from '#memory/meetings'
import { isSecretNote, liveNotes } from '#memory/notes'
import { kinds, noteToGrow, orderOf, recordsCalled, unmetRecord } from '#memory/record-kinds'
import { courseNamed } from '#memory/study'
import { isOpen } from '#memory/to-dos'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timeIn } from '#rules/asks/reminder-asks'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { escapePattern } from '#rules/phrases'
import { amountsIn, namesUnit } from '#rules/records/amounts'
import { LIFE98_METRICS, metricNamed } from '#rules/records/measures'
import { sitesIn } from '#rules/safety/reach'
import { namesSecret } from '#rules/safety/told-secrets'
import { begunLarge } from '#rules/text'
import { namesMonth } from '#rules/time/periods'
import { ruleArgumentsOf } from '#rules/time/said-to-rule'
import { nextFire, ruleFromArgs } from '#rules/time/schedule'
import { isDoneOf, isQuestion, saysOnly, saysThanks, tellsDone, wantsWords, withoutSigh } from '#wishes/answers'
import { isNotToBeForgotten } from '#wishes/chores'
import { clausesOf } from '#wishes/clauses'
import { isOfOwnWords, isOfTalks } from '#wishes/own-words'
import { saying, sayingOf } from '#wishes/patterns'
import { endsInIt, keepsOnlyThis, meansTold, ofSomebody, pointsBack } from '#wishes/pointing'
import { isPrivate, mayNote } from '#wishes/private'
import { folded, is, isThe, type Mark, type Piece, said, says } from '#wishes/said'
import { flightWatched, namesOutside, watchesFlight } from '#wishes/services'
import { bareThing, factIn, nameIn } from '#wishes/things'
import { firstWord, isBareLabel, isToldAsOrder } from '#wishes/told'
import type { Found, Order, Wish } from '#wishes/wish'

/** "Take the milk off the shopping list" as a model would write it. What is renamed has its names apart. */
function columnsOfList(found: Found): Found {
  const { name, list, task, way, what, take, rename, put, show, asks } = found
  if (way !== undefined || rename !== undefined) return found
  const isShown = !what || ((show ?? asks) !== undefined && !put)
  return {
    list: name || list || task || '',
    way: take !== undefined ? 'remove' : isShown ? 'show' : 'add',
    what: what ?? '',
  }
}

/** "My goals" are kept, and "the goal of the game" is not. */
const isOwn = (text: string) => says(text, 'own')

const openGoals = () => state.goals104.list.filter(({ status }) => status === 'active')

/** What can still be done. */
const openThings = () => [...openGoals(), ...state.tracked104.list.filter(isOpen)]

/** The one goal or task that is still open and has all that a message says beside "done". */
function finishedIn(clause: string): Order | null {
  const isMeant = ({ title }: { title: string }) => !isDoneOf(clause, '') && isDoneOf(clause, title)
  const those = openThings().filter(isMeant)
  return those.length === 1 ? closed(those[0]!.id, clause, clause) : null
}

/** The one that an order names, however it is called there, or else the one that the message speaks of. */
function finished(what: string, clause: string): Order | null {
  const things = openThings()
  const named = things.filter(({ title }) => title === what)
  const meant = named.length > 0 ? named : findMeant(things, what)
  return meant.length === 1 && isPlainlyMeant(meant, things, what)
    ? closed(meant[0]!.id, what, clause)
    : (finishedIn(what) ?? finishedIn(clause))
}

/** Of a task with two things, the other one stays, and of a goal that counts the rest does. */
function closed(id: string, what: string, clause: string): Order {
  const isGoal = openGoals().some((goal) => goal.id === id)
  const isStep = isGoal && (oneMore.test(clause) || isOneOfMany(id, clause))
  if (isStep) return { intent: 'goal_action', goal104: { action: 'log_progress', goal: id, entry: begunLarge(clause) } }
  return isGoal ? { intent: 'goal_action', goal104: { action: 'complete', goal: id } } : taskDone(id, what)
}

/** "Finished the second one" and "finished two already", of twenty books, while "run 10 km" counts no runs */
function isOneOfMany(goal: string, clause: string): boolean {
  const { title = '' } = openGoals().find(({ id }) => id === goal) ?? {}
  const [, count = '', thing = ''] = /(?<![\d.,])(\d+)\s+(\p{L}+)/u.exec(title) ?? []
  const place = ordinalIn(clause) ?? countSaid(clause)
  return place !== null && place > 0 && place < Number(count) && !namesUnit(thing)
}

/** "Packing list for the trip", and not "Translate this list" or "Send Ann the list". */
function isTitle(name: string): boolean {
  const { pieces } = said(name)
  const before = pieces.slice(
    0,
    pieces.findIndex(({ marks }) => marks.has('list') || marks.has('task')),
  )
  const first = before.findIndex(({ marks }) => !marks.has('little'))
  return first < 0 || !before.slice(first).some(({ marks }) => marks.has('little'))
}

/** "Search in my chats when I leave for Lisbon": a question, which is no name of a thing. */
function soughtInChats(clause: string): string {
  const [first, ...others] = said(clause).pieces
  if (!is(first, 'search')) return ''
  const next = others.find((piece) => !is(piece, 'little'))
  // "Search for the phone number I gave you"
  const lead = isOfTalks(clause) ? first : is(next, 'chats') ? next : undefined
  return lead ? clause.slice(lead.end).replace(/^[\s,:：，]+/, '') : ''
}

/** "My chats about Lisbon" */
const tellsOfWhat = (what = ''): boolean => what === '' || is(said(what).pieces[0], 'about')

/** "Forget that", right after "Remember that …" */
function justRemembered(chat?: Chat): string {
  const { action, what = '' } = chat?.conv20?.lastUnderstanding20?.memory ?? {}
  return action === 'remember' && knownAs(what).length > 0 ? what : ''
}

/** "Delete the note about the boiler", where one record alone can be meant. Whoever clears a list goes on with it. */
function removal(what: string, verb: string): Order | null {
  if (says(what, 'remind') || (says(verb, 'wipe') && says(what, 'list'))) return null
  const list = says(what, 'list') && !says(what, 'off', 'onto') ? noteCalled(what) : undefined
  if (list) return { intent: 'note_action', note105: { action: 'trash', note: list.id } }
  const hits = recordsCalled(what, 'delete')
  const [only] = hits
  return only && hits.length === 1 && says(what, only.kind.mark) ? only.kind.order(only.id, 'delete') : null
}

/** Ten kilometres may be progress of a goal too: then a model finds out which one. */
function isOfGoal(text: string): boolean {
  const open = state.goals104.list.filter(({ status }) => status === 'active')
  const measure = metricNamed(text)
  // Whoever wants to run a marathon may have run for it, but hasn't slept for it.
  const mayCount = (title: string) => {
    const aimed = metricNamed(title)
    return aimed && measure ? aimed === measure : says(title, 'did')
  }
  return open.some(({ title }) => findRecords([{ id: '', title }], text).length > 0 || mayCount(title))
}

/** "I want to save 2000 euros" is called "Save 2000 euros". */
const aims =
  /^(?:i(?:['’]d| would)? (?:want|like|love|hope|plan|need) to|i(?:['’]m| am) going to|my (?:new )?goal is to|ich (?:will|möchte|werde)|(?:yo )?(?:quiero|voy a)|je (?:veux|vais|voudrais)|voglio|(?:eu )?(?:quero|vou))\s+/iu

/** "Down to 88 kilos by the end of feb" has its day in words, which a model reads. */
const untilThen = (what: string) => (until.test(what) && namesMonth(what)) || inShort.test(what)
const until = /(?<!\p{L})(?:by|until|till|before|bis|hasta|antes de|avant|d['’]ici|entro|prima d[ei]|até)(?!\p{L})/iu
const inShort =
  /(?<!\p{L})(?:by|of|until|ende?|bis|de|fin) (?:jan|feb|mar|apr|jun|jul|aug|sept?|oct|nov|dec|okt|dez)(?!\p{L})/iu

/** What is to be reached, as its own line. */
export const goalIn = (what: string): string =>
  begunLarge(
    bareThing(what)
      .replace(aims, '')
      .replace(/[.!。！]$/, ''),
  )

const wayOfRecords = (way: string) => /^(?:delete|review)/i.exec(way)?.[0].toLowerCase() ?? 'show'

const kindIn = (text: string) => kinds.find(({ mark }) => says(text, mark))

/** "Do I have to do that?" is asked of what was said before, and of no list. */
function isToDoThat(clause: string): boolean {
  const { pieces } = said(clause)
  return pieces.some((piece, at) => is(piece, 'task') && is(pieces[at + 1], 'it'))
}

/** "My notes" and "all open tasks" name none of them. */
const isKindAlone = (what: string) =>
  said(what).pieces.every((piece) =>
    is(piece, 'little', 'own', 'all', 'show', 'please', 'end', ...kinds.map(({ mark }) => mark)),
  )

/** "What's overdue?" and "Anything I'm forgetting?" ask what is late, due soon, blocked or without a next step. */
const reviews = saying('reviews')

/** "Parcel's here", "Das Paket ist da": nobody says that it is done. */
const hasCome = saying('hasCome')
const comesNow = (message: string) => tellsOfTask(message, hasCome.test(message) ? 1 : 2)

/** "Jule has fetched the drill already", of what was promised to her */
function tellsOfTask(message: string, least = 2): boolean {
  if (isQuestion(message)) return false
  const text = message.toLowerCase()
  const isTold = (word: string) => text.includes(word)
  return state.tracked104.list.some(
    (one) => isOpen(one) && [...contentWords104(one.title)].filter(isTold).length >= least,
  )
}

/** What is ordered of the goals, tasks, notes, ideas and meetings, or of one of them by its name. */
function recordOrder(way: string, what: string, clause: string): Order {
  const isOfTasks = says(clause, 'task') || !kindIn(clause)
  if (way === 'review' || (way !== 'delete' && isOfTasks && reviews.test(clause)))
    return { intent: 'tracked_action', tracked104: { action: 'review' } }
  const kind = kindIn(what) ?? kindIn(clause)
  const list = kind?.list ?? { intent: 'note_action' as const, note105: { action: 'list' as const } }
  // "Delete my notes" is asked which one, and isn't only shown them.
  if (isKindAlone(what)) return (way === 'delete' && kind?.order('', way)) || list
  if (way === 'show' && courseOf(what)) return { intent: 'note_action', note105: { action: 'read', note: what } }
  // "Notes from last week" are no note of that name.
  return way === 'delete' || !kind || recordsCalled(what, way).length > 0 ? orderOf(what, way) : list
}

/** What is tracked has its day or is on its way. Prices are watched, and calories counted. */
const isOnItsWay = (what: string, verb: string) =>
  kindOfTracked(what) !== 'task' || (/track|verfolg/i.test(verb) && timeIn(what) !== null)

/** "Track the passport renewal for me, due Friday" */
const forMe = new RegExp(`\\s(?:${sayingOf('forMe')})(?=\\s*(?:[,.!]|$))`, 'iu')

/** The Feed asks whether a delivery has come, and what a journey needs. */
function kindOfTracked(what: string): 'delivery' | 'reservation' | 'task' {
  if (/paket|parcel|package|delivery|colis|paquete/i.test(what)) return 'delivery'
  return /flight|flug/i.test(what) ? 'reservation' : 'task'
}

/** "Run a marathon, make it a goal", but not "We want to make it a goal". */
const isApart = ({ what = '', turn, ':': colon }: Found, clause: string) =>
  turn === undefined ||
  colon !== undefined ||
  clause.slice(clause.indexOf(what) + what.length, clause.lastIndexOf(turn)).trim() !== ''

/** "My Google Tasks" are none of the app's, and "Renew GitHub" may well stand on a list of its own. */
function isKeptHere({ list = '', what = '' }: Found, message: string): boolean {
  // "… and put the dentist in my Google Calendar" is said of something else.
  const ofIt = clausesOf(message).filter((clause) => wordsShared(clause, `${list} ${what}`) > 0)
  return namesOutside(what) || !namesOutside(ofIt.join(' ') || message)
}

/** Whoever tells who was there speaks of the meeting that was asked for last. */
function meetingAtHand(chat?: Chat): string {
  const named = chat?.conv20?.lastUnderstanding20?.meeting105?.meeting ?? ''
  return findRecords(state.meetings105.list, named)[0]?.title ?? state.meetings105.list[0]?.title ?? ''
}

/**
 * "Schreib auf tierheim.example eine Nachricht" is to be written there, and "Apúntame a la excursión" or "Note-moi pour la sortie sur
 * club.example" puts somebody down for it.
 */
function isWrittenElsewhere(keep: string, what: string): boolean {
  if (/ auf$/i.test(keep)) return sitesIn(what.split(' ', 1)[0]!).length > 0
  const isForPerson = /(?:me|moi)$/i.test(keep) && /^(?:al?|à|aux?) /i.test(what)
  return isForPerson || (/^(?:al?|à|aux?|en|para|pour) /i.test(what) && sitesIn(what).length > 0)
}

/**
 * "Apunta pilas en la lista de la farmacia, papá usa las 312" names a list, whatever else it tells, and "en lo del botiquín" one that is
 * there.
 */
const isForList = (what: string) => {
  const { pieces } = said(what)
  return pieces.some((piece, at) => {
    const next = pieces.slice(at + 1).find((one) => !is(one, 'article', 'own') || is(one, 'list'))
    return is(piece, 'onto') && (is(next, 'list') || isNameOfList(what.slice(piece.end)))
  })
}

/** "Add it", "añádelo", "ajoute-le" */
function addsIt(put: string, before: string): boolean {
  const [thing, next] = said(before.slice(before.indexOf(put) + put.length)).pieces
  return endsInIt.test(put) || (is(thing, 'it', 'these') && is(next, 'onto'))
}

/** "Schreib das auf die Aufgabenliste", "Schreib auf die Einkaufsliste: Reis": its “auf” belongs to the list. */
const isOntoList = (keep: string, what: string) => {
  const { pieces } = said(what.split(/[:：]/, 1)[0]!)
  return (
    / auf$/i.test(keep) && is(pieces.at(-1), 'list') && pieces.slice(0, -1).every((one) => is(one, 'article', 'own'))
  )
}

/**
 * "Notier dir seine Nummer", "Write down the booking code": which one that is was said before, and only who has read it can write it down.
 */
const isToldOf = (what: string, chat?: Chat) => {
  const words = said(what).pieces.filter((piece) => !is(piece, 'please', 'end'))
  const isOpen = (ofSomebody(what) || isThe(words[0])) && !/[\d:：]/.test(what) && !meansTold(what)
  return (
    isOpen &&
    words.length <= mostInName &&
    // "El" is told of somebody as well.
    !words.some((piece, at) => is(piece, 'tells', 'time') && !(at === 0 && isThe(piece))) &&
    chat?.messages.some(isAnswer)
  )
}
const mostInName = 3

/** "Schreib das auf eine Liste namens Schwimmbad" names a list, and what is to stand on it was said before. */
const isOfNewList = (what: string) => {
  const { pieces } = said(what)
  const at = pieces.findIndex((piece) => is(piece, 'list'))
  return at > 0 && is(pieces[at - 1], 'some') && called.test(pieces[at + 1]?.text ?? '')
}
const called = /^(?:called|named|namens|mit|llamada|appelée|chiamata|chamada)$/i

/** "Save this picture", "Speicher das Passwort": the last answer isn't what is meant. */
const isNoText = (what: string) => {
  const [first, ...others] = said(what).pieces.filter((piece) => !is(piece, 'please', 'end'))
  return others.length === 0 && first !== undefined && (is(first, 'password') || isPicture.test(first.text))
}
const isPicture = /^(?:pictures?|photos?|images?|videos?|fotos?|bild(?:er)?|imagen|imágenes|vídeos?|immagine|imagem)$/i

/** "Save this idea: a clock for cats" */
const isIdea = (clause: string) => says(/^[^:：]*(?=[:：])/.exec(clause)?.[0] ?? '', 'idea')

/**
 * "Save this recipe": its words alone would keep "recipe". "Save this recipe as Grandma's soup" says how it is called besides, and
 * "Save this for the weekend" what it is for.
 */
function noteIn(what: string, order: string): { text: string; note?: string } {
  if (meansTold(what)) return { text: what }
  if (keepsOnlyThis(order)) return { text: 'this' }
  const [, called = '', name = ''] = namedBehind.exec(what) ?? []
  if (called && keepsOnlyThis(order, called))
    return { text: 'this', note: begunLarge(name.replace(/["“”„«».!]/g, '').trim()) }
  const [purpose = ''] = purposeBehind.exec(what) ?? []
  if (purpose && keepsOnlyThis(order, purpose)) return { text: 'this' }
  // "Notier dir, dass der Maler kommt" has its verb where only "dass" allows it.
  return { text: begunLarge(what.replace(/^(?:that|que|:)\s/i, '').trim()) }
}
/** "As a task" names nothing, but what it is to become. */
const namedBehind =
  /(?:^|.*\s)((?:called|named|as|under|namens|als|unter|como|comme|sous)\s+(?!(?:an?|eine?[nr]?|una?|une)\s)(\S.*))$/i
const purposeBehind = /(?<!\S)(?:for|für|para|pour)\s\S.*$/i

/** "Note that …" is said to whoever answers as often. */
const isPlainNote = ({ what = '', name, keep = '' }: Found, clause: string, chat?: Chat): boolean =>
  !pointsBack(what) &&
  !says(what, 'accounts') &&
  // "Save this answer as PDF", "Save this, no PDF"
  paperIn(clause) === null &&
  !(says(what, 'not', 'no') && says(what, 'office')) &&
  !isForList(what) &&
  !isOntoList(keep, what) &&
  !isToldOf(what, chat) &&
  !isOfNewList(what) &&
  !isWrittenElsewhere(keep, what) &&
  !isIdea(clause) &&
  !isNoText(what) &&
  !/^note(?: that| of| que)?$/i.test(keep + (/[:：]/.test(clause) ? ':' : '')) &&
  (name
    ? courseOf(name) !== undefined || noteToGrow(clause) !== undefined
    : tellsPrice(what) || (logOrder(clause) === null && !tellsMoney(clause)))

/** "Note: lunch 8 euros" may be for the log, and "Note: 5 people are coming, what shall I cook?" asks. "Save a note: …" leaves nothing open. */
const mayBeMore = ({ head = '', what = '' }: Found): boolean =>
  pointsBack(what) ||
  (isBareLabel(`${head}:`) && (isQuestion(clausesOf(what).at(-1) ?? '') || (!tellsPrice(what) && countsKnown(what))))
const countsKnown = (what: string) =>
  logOrder(what)?.entries.some(({ metric }) => !metric || LIFE98_METRICS.has(metric)) === true || tellsMoney(what)
/** "Ana owes me 20 euros": a model knows whether that is to be counted. */
const tellsMoney = (text: string) => amountsIn(text).some(({ of }) => of === 'money')

/** "Note: the trip costs 12 euros": nobody has paid it. */
const tellsPrice = (what: string = ''): boolean =>
  said(what).pieces.some(({ marks }) => marks.has('price') && !marks.has('little'))

/** "7 km run", for "just ran 7k" */
const isNumberOf = (what: string, message: string) => {
  const said = amountsIn(message).map(({ value }) => value)
  return amountsIn(what).some(({ value }) => said.includes(value))
}

/** "Leo's size is 32, note it" and "parked on level 3, write it down" count nothing, where "30 push-ups" do: a model knows. */
const isCalledByNumber = (what: string, { entries: [entry] }: LogOrder): boolean =>
  entry?.kind === 'health' && !LIFE98_METRICS.has(entry.metric ?? '') && !entry.unit && /\p{L}.*\s\d+\W*$/u.test(what)

/** The one whose title stands in the message. */
const meetingIn = (message: string) => findRecords(state.meetings105.list, message)[0]

const gatherings =
  /(?<!\p{L})(?:sync|stand-?up|call|retro(?:spective)?|kick-?off|workshop|interview|treffen|telefonat|llamada|reunión|réunion|appel|chiamata|riunione|reunião)(?!\p{L})/iu

/** Three of them. A pasted picture is one long word, so none is looked for from each of its letters. */
const hasWords = /\S\s\S+\s\S/

/** "Meeting with Ann today: we take the blue logo" */
function tellsMeeting(message: string): boolean {
  const [, head = '', text = ''] = /^([^:：\n]{1,100})[:：\n]\s*(\S[\s\S]*)$/.exec(message) ?? []
  return hasWords.test(text) && (says(head, 'meeting') || gatherings.test(head)) && !isToldAsOrder(head)
}

/** "From now on answer shorter", "Please never translate Windfang". "I always forget it" is none. */
const setsRule = (message: string): boolean =>
  says(message, 'lasting') ||
  (says(message, 'always') &&
    (says(message, 'begs') || is(firstWord(message), 'always') || isToldAsOrder(message)) &&
    !isQuestion(message))

/** "Record the meeting Project sync: we ship on Friday. Anna writes the notes." */
function recordedIn(clause: string): { meeting: string; text: string } | null {
  const [, head = '', text = ''] = /^([^:：\n]{1,100})[:：\n]\s*(\S[\s\S]*)$/.exec(clause) ?? []
  const { pieces } = said(head)
  const first = pieces.find(({ marks }) => !marks.has('please') && !marks.has('end'))
  const at = pieces.findIndex(({ marks }) => marks.has('meeting'))
  if (!first?.marks.has('count')) return null
  // "Record the project sync: we ship on Friday" tells of a meeting. An idea, a recipe and a reminder are none.
  const name = titleOf(head.slice(first.end).trim())
  const isKnown = at < 0 && findRecords(state.meetings105.list, name).length === 1
  const isTold = hasWords.test(text) && !logOrder(clause)
  if (at < 0 && isTold && (isKnown || gatherings.test(name))) return { meeting: name, text }
  if (at < 0 || pieces[at - 1]?.marks.has('some')) return null
  const title = pieces.slice(at + 1).find(({ marks }) => !marks.has('little'))
  return { meeting: title ? head.slice(title.start).trim() : '', text }
}

/** "Show me the recap of my last meeting", where there is one. A "recap of season two" is another matter. */
function asksForRecap(clause: string): boolean {
  const isIdle = (piece: Piece) =>
    is(piece, 'little', 'own', 'show', 'tell', 'words', 'read', 'meeting', 'last', 'recap', 'please', 'end')
  return (
    says(clause, 'recap') &&
    state.meetings105.list.length > 0 &&
    (meetingIn(clause) !== undefined || said(clause).pieces.every(isIdle))
  )
}

/** "Tomorrow at 2 there's the meeting with Ann": nothing was said there yet that could be recorded, though a small model orders that. */
function meetingAhead(title: string | undefined, clause: string): Order | null {
  const time = timeIn(clause)
  const { clock, ...day } = time?.said ?? {}
  if (!title || !time || !clock || Object.keys(day).length === 0 || says(clause, 'past', 'been')) return null
  const args = ruleArgumentsOf(time, Date.now(), userZone())
  const isAhead = args?.at && nextFire(ruleFromArgs(args), Date.now(), userZone()) !== null
  return isAhead ? { intent: 'schedule_reminder', schedule: { kind: 'say', text: begunLarge(title), args } } : null
}

/** All else that a model writes there is what was said, and to be kept. */
function meetingWay(way: string): 'record' | 'recap' | 'follow_up' {
  if (way.startsWith('follow')) return 'follow_up'
  return way === '' || way.startsWith('recap') ? 'recap' : 'record'
}

const tellsWhose =
  /^(?:(?:for|of|called|named|für|von|namens|del?|des|du|d[ae]ll[ao']?|d[oa]s?|para|pour|per)(?!\p{L})|d['’]|dell['’])/iu

/** "Ajoute à la liste du lait et du beurre": each thing has its own "some", and the verb no "les" that stands for them. */
function tellsSome(what: string, verb: string = ''): boolean {
  const things = what.split(/\s*,\s*|\s+et\s+/)
  // "Du mariage" alone may say whose list it is, as "de l'école" and "des invités Paul" do.
  const isSome = (thing: string) => /^(?:du|des|de la|de l['’])/i.test(thing) && !/.\sd(?:u|es?)\s/i.test(thing)
  return things.length > 1 && !/-l(?:e|a|es)$/i.test(verb) && things.every(isSome)
}

const offers: Readonly<Record<string, string>> = { remove: 'Take it off the list', rename: 'Rename the list' }

const mostFacts = 30

const promised = saying('promised')
const lacks = saying('lacks')

/** "… Mum is allergic to nuts please, I'm looking for a cake": what stands behind it is told, and not to be remembered with it. */
const goesOnBehindPlease = (what: string): boolean => {
  const { pieces } = said(what)
  const at = pieces.findIndex((piece) => is(piece, 'please') && !is(piece, 'thanks', 'little'))
  return at > 0 && pieces.slice(at + 1).filter((piece) => !is(piece, 'end', 'please')).length > 2
}

/** "Remember as a task: call Ann" and "… in my notes that …" say what it is to become, and that is no fact. */
function isOfKind(clause: string): boolean {
  const { pieces } = said(clause)
  const behind = pieces.slice(pieces.findIndex((piece) => is(piece, 'know')) + 1)
  const at = behind.findIndex((piece) => is(piece, 'notes', 'idea', 'task', 'goal', 'keep'))
  const before = behind.slice(0, Math.max(0, at))
  return before.some((piece) => is(piece, 'within')) && before.every((piece) => is(piece, 'little', 'within', 'own'))
}

/** "How much have I spent on you?" is no entry of the user's. */
const ofAssistant = saying('onYou')

/** "That's a lot" tells something of nobody, and sets no goal, though a weak model makes one of it. */
function onlyTells(message: string): boolean {
  // The words before tell its language.
  const pieces = said(message).pieces.filter(({ start }) => start >= message.length - withoutSigh(message).length)
  const holds = (...marks: readonly Mark[]) => pieces.some((piece) => is(piece, ...marks))
  const isAim = holds('own', 'goal', 'aim', 'urges', 'amount', 'time', 'when', 'move', 'mend') || namesMonth(message)
  return holds('tells') && !isAim && !/\d/.test(message) && !isToldAsOrder(message)
}

export const wishes: Wish[] = [
  ...changeWishes,
  {
    name: 'list',
    told: {
      list: 'its name',
      way: 'add, remove, show, rename',
      what: 'things, or a new name',
    },
    // “Delete” would be a way that no list has, and put “all” on it.
    settles(found) {
      const { way = '', what } = found
      // "Eggs too", "oh and 2 lemons": no list is called like the only thing on it.
      const thing = folded(what ?? '').replace(/^[\d.,/½¼¾\s]+/, '')
      if (way === 'add' && thing && thing === folded(found.list ?? '')) return { ...found, list: 'list' }
      if (/^(?:clear|empty)/i.test(way)) return { ...found, way: 'remove', what: what || 'all' }
      return /^(?:remove|delete)/i.test(way) ? { ...found, way: 'remove' } : found
    },
    asSaid(found, message, all) {
      const { way, what = '' } = found
      // "No napkins left, get 2 packs": these take their place.
      const isAlone = all.every((one) => one === found || wordsShared(one.what ?? '', what) === 0)
      if (way === 'remove') return isAlone && isUsedUp(found, message) ? { ...found, way: 'add' } : found
      return way === 'add' && isAlone && isGotten(found, message) ? { ...found, way: 'remove' } : found
    },
    inColumns: (found, clause, chat) => changeAtHand(clause, chat) ?? columnsOfList(found),
    isLeft: ({ way, what = '' }, part) => way === 'add' && /\p{L}{3}/u.test(part) && wordsShared(part, what) === 0,
    isCommon: true,
    names: listsThere,
    // "Brauchen noch Hafermilch", and a small model only agrees.
    isNear: (chat, message) => tellsOfList(message, chat) || (lacks.test(message) && !isQuestion(message)),
    namesItself: findsThings,
    // "Got the canes, 23.75" leaves no doubt, and nobody wants to be asked.
    isStated: ({ way }, clause) => way === 'remove' && gottenIn(clause.replace(priceBehind, '')) !== null,
    quotes: ({ way = '' }) => (/^(?:remove|delete|rename)/.test(way) ? [] : ['what']),
    isHarmless: () => true,
    offer: ({ way, what = '' }) =>
      way === 'remove' && isAllOfIt(what) ? 'Clear the list' : (offers[way ?? ''] ?? 'Put it on the list'),
    ends: ({ way = '', what = '' }) =>
      /^(?:remove|delete)/.test(way) && isAllOfIt(what) ? { by: ['wipe', 'take all'], of: 'list' } : undefined,
    // "Delete it" puts nothing on a list that a mail wants there.
    verbs: ({ way = '' }) => [/^(?:remove|delete)/.test(way) ? 'take' : way === 'rename' ? 'rename' : 'put'],
    signs: ['list', 'task', 'list put', 'list take', 'list show', 'list rename'],
    sure: [
      ...[
        'put what onto name',
        // "We're out of bread, put it on the list", "Brot ist alle, setz es auf die Liste"
        'put what put it? onto name',
        'what put put it? onto name',
        'what put onto name',
        // "Put it on a list called trip" names another one.
        'put onto list/task! what',
        // "Füge zur Einkaufsliste Milch hinzu"
        'put list! what put',
        'what onto name put',
        'what put name',
        'take what off name',
        'name : what',
        'show name',
        'name show',
        'task : what',
        'what turn task',
        'rename what',
        'what rename name',
        '*',
      ],
    ],
    isPossible: isKeptHere,
    needsNoOrder: (_, clause, chat) => changeAtHand(clause, chat) !== null,
    isSure(found, clause, chat) {
      if (changeAtHand(clause, chat)) return true
      if (found.rename) return renamed(found, clause) !== null
      if (!isApart(found, clause)) return false
      // "Every Monday" is no part of a thing: it's to be done each time.
      if ((found.put || found.take) && says(clause, 'every')) return false
      const { name = '', list, what = '', task } = found
      // "Mets-les sur la liste de l'école" names a list behind that word, and no thing.
      if (found.put && list !== undefined && tellsWhose.test(what) && !tellsSome(what, found.put)) return false
      // "Add it to my list Camp", "añádelo a la lista Camping": what is added was said before, and the name of the list stands behind that word.
      const before = clause.slice(0, Math.max(0, clause.lastIndexOf(what)))
      if (found.put && list !== undefined && what && !/[:：]/.test(before) && addsIt(found.put, before)) return false
      if (!isPlainList(found, clause)) return false
      // "To the passport task: bring photos" is no name of a list.
      if (namesOutside(name) || /[:：]/.test(name) || (found[':'] && (says(name, 'put') || !isTitle(name))))
        return false
      const { pieces } = said(name)
      const isNew = pieces.some(({ marks }, at) => marks.has('list') && pieces[at - 1]?.marks.has('some'))
      // "Also I need to renew the car tax, put that down as something to do": a model leaves out what is only told around it.
      if (
        says(task ?? name, 'task') &&
        (says(name, 'whatever') || mayBeSeveral(what) || is(said(what).pieces[0], 'and', 'tells'))
      )
        return false
      const isList = list !== undefined || task !== undefined || (says(name, 'list', 'task') && !isNew)
      if (!isList || pieces.length > 8 || pointsBack(what) || saysOnly(what, 'too', 'praise') || isOfTalk(what))
        return false
      // It may be there by another name: "dad's list" is "Dad's jobs".
      if (unmetList(found, clause)) return false
      const order = listOrder(found, clause)
      return order !== null && !(found.take && what && order.note105?.action === 'read')
    },
    reads: ({ what, way }) => !what || way === 'show',
    unmet: unmetOnList,
    apart: eachTask,
    order(found, clause, chat) {
      const here = changeAtHand(clause, chat)
      if (here) return listOrder(here, clause)!
      return (
        (found.rename && renamed(found, clause)) ||
        listOrder(found.task ? { ...found, list: found.task, put: '' } : found, clause, chat)!
      )
    },
  },
  {
    name: 'note',
    told: { what: 'text' },
    more: { course: 'saved course that it is for' },
    isCommon: true,
    quotes: () => ['what'],
    // "Save that": what it says was told before.
    namesItself: keepsOnlyThis,
    offer: 'Save as a note',
    isCalledBySubject: true,
    signs: ['keep', 'notes'],
    isPossible: (_, message) => mayNote(message),
    sure: ['keep what', 'put onto name : what'],
    heads: [
      '= keep notes newly these it',
      '= notes store put make newly some turn these it',
      // "Remember this as a note: …"
      '= notes know within newly some these it',
    ],
    // An "Einkaufszettel" is called like a note, and is a list.
    isSure: (found, clause, chat) =>
      found.head ? !mayBeMore(found) && !says(found.head, 'shopping') : isPlainNote(found, clause, chat),
    order({ what = '', keep, name, head, title, ...given }, clause, chat) {
      if (head && !courseSaid(clause) && !noteToGrow(clause, chat))
        return {
          intent: 'note_action',
          note105: { action: 'create', text: begunLarge(what), ...(title && { note: title }) },
        }
      const course = given.course ?? (name ? courseOf(name)?.name : courseSaid(clause))
      const { text, note } = noteIn(course && !name ? behindCourse(what) : what, keep && !course ? clause : '')
      const grown = course ? undefined : noteToGrow(clause, chat)
      if (grown) return grown.kind.order(grown.id, 'add', text)
      const beside = course || note ? null : besideLastNote(text, clause, chat)
      if (beside) return beside
      return {
        intent: 'note_action',
        note105: { action: 'create', text, ...(note && { note }), ...(course && { course }) },
      }
    },
  },
  {
    name: 'meeting',
    brief: '',
    // All that is told of it was said there, its questions too.
    holds: ['meeting'],
    told: { title: 'title of a meeting', way: 'record what was said there, recap or follow-up' },
    signs: ['meeting count', 'meeting keep', 'meeting before', 'meeting read'],
    // "Show me the recap", "What was decided in the meeting?"
    isNear: (_, message) =>
      tellsMeeting(message) ||
      (state.meetings105.list.length > 0 &&
        (says(message, 'recap') || (says(message, 'meeting') && says(message, 'past', 'been')))),
    sure: ['*'],
    isSure: (_, clause) =>
      recordedIn(clause) !== null ||
      (state.meetings105.list.length > 0 && attendeesIn(clause).length > 0) ||
      asksForRecap(clause) ||
      (says(clause, 'before') && wantsWords(clause) && meetingIn(clause) !== undefined),
    isMeant: (_, message) => says(message, 'meeting', 'recap') || meetingIn(message) !== undefined,
    offer: 'Record the meeting',
    unmet: ({ title = '', way = '', ...found }) =>
      meetingWay(way) === 'record'
        ? null
        : unmetAmong(title, state.meetings105.list, (meant) => ({ ...found, way, title: meant })),
    reads: ({ way = '' }) => meetingWay(way) !== 'record',
    order({ title, way = '' }, clause, chat) {
      const recorded = recordedIn(clause)
      if (recorded) return { intent: 'meeting_action', meeting105: { action: 'record', ...recorded } }
      if (attendeesIn(clause).length > 0)
        return {
          intent: 'meeting_action',
          meeting105: { action: 'record', meeting: meetingAtHand(chat), text: clause },
        }
      const text = way.replace(/^record\b[\s:]*/i, '')
      const action = meetingWay(way)
      const ahead = action === 'record' && !text ? meetingAhead(title, clause) : null
      if (ahead) return ahead
      return {
        intent: 'meeting_action',
        meeting105: {
          action,
          meeting:
            title || (meetingIn(clause) ?? (says(clause, 'last') ? state.meetings105.list[0] : undefined))?.title,
          ...(action === 'record' && text && { text }),
        },
      }
    },
  },
  {
    name: 'log',
    quotes: () => ['what'],
    told: { what: 'done, earned or measured, as: spent 29 on a taxi; or what to sum up' },
    isCommon: true,
    settles: (found) => (found.what ? { ...found, what: asPrice(found.what) } : found),
    isNear: (_, message) =>
      logOrder(message) !== null || tellsCost(message) || tellsMeasure(message) || tellsOneHad(message),
    signs: ['count', 'count amount', 'keep amount', 'amount did', 'asks did when', 'asks did time'],
    sure: ['count what', 'what count', '*'],
    // What is counted may be called by the model's own word, and its number was said.
    namesItself: () => true,
    isMeant: ({ what = '' }, message) =>
      isQuestion(message) ||
      isNumberOf(what, message) ||
      (tellsOnce(message) && doneOnce(what, message) !== null) ||
      (isSum(what) && says(message, 'asks', 'time', 'when')),
    // Of "maybe I should keep a diary again" there is nothing to sum up, and "and last week" goes on from what is counted.
    isPossible: ({ what = '' }, message) =>
      !isSum(what, message) || isQuestion(message) || metricNamed(what) !== '' || entryCalled(what) !== undefined,
    reads: ({ what = '' }) => isSum(what),
    isLeft: ({ what = '' }, part) => countsAnother(what, part),
    keeps: 'figures',
    isHarmless: () => true,
    offer: 'Write it down',
    // "Is it smart to spend 400 on a bike" has a number, and nothing to write down.
    // "My brother spent 200 euros" is none of the user's, and "If I spent 5 a day, what would that be?" only supposes it.
    isStated: (_, clause) => tellsDeed(clause) && logOrder(clause) !== null,
    needsNoOrder: (_, clause, chat) => loggedAgain(clause, chat) !== null,
    isSure(found, clause, chat) {
      if (found.count === undefined && (sumGoingOn(clause, chat) ?? loggedAgain(clause, chat))) return true
      if (found.count === undefined)
        return !says(clause, 'every') && !ofAssistant.test(clause) && logQuestion(clause) !== null
      // "Torcode 3390, notier das" is a code to keep, and no figure of the day.
      if (namesSecret(clause)) return false
      const order = logOrder(clause)
      return order?.isOrdered === true && !isOfGoal(clause) && !isCalledByNumber(found.what ?? '', order)
    },
    order({ what: told = '' }, clause, chat) {
      const progress = progressIn(clause)
      if (progress) return progress
      // The message itself says of what only together with the one before.
      const what =
        loggedAgain(clause, chat) ?? (told === '' || told === clause ? sumGoingOn(clause, chat) : null) ?? told
      return { intent: 'log_action', life98: { action: isSum(what, clause) ? 'sum' : 'log', text: what } }
    },
  },
  {
    name: 'remember',
    quotes: () => ['what'],
    told: { what: 'a lasting fact' },
    isCommon: true,
    // "Remember that": a model puts what was told into words of its own.
    namesItself: keepsOnlyThis,
    keeps: 'fact',
    offer: 'Remember this',
    isPossible: (_, message) => !isPrivate(message),
    signs: ['know'],
    isNear: (_, message) => setsRule(message) && !says(message, 'aloud', 'voice', 'look', 'effort'),
    // "From now on answer shorter" holds in the next chat too.
    hint: (message) => (setsRule(message) ? 'How you are to answer from now on is something to remember.' : ''),
    sure: ['know what'],
    heads: ['= know these it'],
    // "Remember to call" is something to do, and "Can you remember names?" only asks.
    isSure: ({ what = '', head = '', know = head }, clause) =>
      what.length > 2 &&
      !pointsBack(what) &&
      !isOfKind(clause) &&
      // "Remember: buy milk, call Ann"
      !(head && is(firstWord(what), 'chore')) &&
      !goesOnBehindPlease(what) &&
      // "Remember that one for my brother"
      !meansTold(`${/\S+$/.exec(know)?.[0]} ${what}`) &&
      // "Merk dir eins, Freundchen"
      (/(?:that|dass|que|che)$/i.test(know) || /[:：]|\d/.test(clause) || isOwn(clause)) &&
      !isOpenThing(what) &&
      // "… that he can't have nuts": who that is was said before.
      !is(firstWord(what), 'person') &&
      !isNotToBeForgotten({ know, what }) &&
      !/^(?:to|zu|de|d'|a)\s/i.test(what) &&
      !(/[?？]\s*$/.test(clause) && !/(?:that|dass|que|che)$|:/i.test(know)),
    order: ({ what }) => ({ intent: 'chat', memory: { action: 'remember', what: factIn(what) } }),
  },
  {
    name: 'forget',
    told: { what: 'what to forget' },
    isCommon: true,
    offer: 'Forget it',
    isFinal: () => true,
    // "Forget the nuts, I'll bring bread" is said of a party.
    ends: () => ({ by: ['drop', 'take'], of: 'what' }),
    signs: ['drop'],
    sure: ['drop what', 'drop it?'],
    isSure: ({ what }, _, chat) => (what ? isOwn(what) && knownAs(what).length > 0 : justRemembered(chat) !== ''),
    // "Forget all that, and tell me a joke" goes on to something else.
    isPossible({ what = '' }, message) {
      if (saysOnly(what, 'all')) return isEverything(what, message)
      const known = what ? knownAs(what) : []
      return known.length === 0 || known.some(({ text }) => endsFact(text, message))
    },
    unmet(found) {
      const { what = '' } = found
      if (!what || saysOnly(what, 'all') || knownAs(what).length > 0) return null
      const there = allKnown()
        .map(({ text }) => text)
        .filter((text) => !holdsSecret(text))
        .map((title) => ({ title }))
      return { names: [what], there: there.slice(-mostFacts), meant: ([fact = what]) => ({ ...found, what: fact }) }
    },
    order: ({ what }, _, chat) => ({
      intent: 'chat',
      memory: { action: 'forget', what: what || justRemembered(chat) },
    }),
  },
  {
    name: 'recall',
    brief: 'earlier chats',
    told: { what: 'what to find of what was said in earlier chats' },
    signs: ['before', 'chats', 'search talk', 'find talk'],
    isNear: (_, message) => says(message, 'search') && isOfOwnWords(message),
    sure: ['me', 'search/show? chats what', '*'],
    // "Are my chats safe?" speaks of the app, and of nothing that was said there.
    isSure: ({ me, chats, search, show, what }, clause) =>
      (me ?? chats) !== undefined
        ? !says(clause, 'restore', 'shelve') && ((me ?? search ?? show) !== undefined || tellsOfWhat(what))
        : soughtInChats(clause) !== '' || (says(clause, 'before') && wantsWords(clause)),
    reads: () => true,
    order({ me, what }, clause) {
      // What stands in a note that no model is shown, none could find in the chats.
      const [secret, ...others] = me || !what ? [] : findMeant(liveNotes(state.notes74).filter(isSecretNote), what)
      if (secret && others.length === 0) return { intent: 'note_action', note105: { action: 'read', note: secret.id } }
      return {
        intent: 'question',
        memory: { action: 'recall', what: me ? '' : soughtInChats(clause) || (what ?? clause) },
      }
    },
  },
  {
    name: 'goal',
    brief: '',
    told: { what: 'goal to reach, or: show' },
    more: { until: 'its date, as 2027-12-31' },
    quotes: () => ['what', 'until'],
    offer: 'Make it a goal',
    signs: ['goal'],
    // "I want to learn Swahili by June" and "… to save 2000 euros". Of tonight's pizza nobody makes a goal.
    isNear: (_, message) =>
      says(message, 'aim') && (namesMonth(message) || (says(message, 'amount') && !says(message, 'when', 'time'))),
    reads: ({ what }) => what === 'show',
    sure: [
      'turn? goal : what',
      'what and turn goal',
      'what turn goal',
      'put what onto goal! put?',
      'what onto goal! put',
    ],
    // "Add 10 km to my goal" is progress.
    isSure: (found, clause) =>
      !pointsBack(found.what ?? '') &&
      !saysThanks(found.what ?? '') &&
      !namesSeveral(clause) &&
      !untilThen(found.what ?? '') &&
      isApart(found, clause) &&
      (found.put === undefined || (isOwn(clause) && !says(found.what ?? '', 'amount'))),
    // "20" alone is nothing to reach, and "that's a lot" no will to.
    isPossible: ({ what = '' }, message) =>
      ((what === 'show' || !onlyTells(message)) &&
        !(isAmountAlone(what) && (/^[\d\s.,]+$/.test(what) || says(message, 'time')))) ||
      goalCountedAnew(what, message) !== null,
    order({ what = '', until: timeframe }, clause) {
      const anew = goalCountedAnew(what, clause)
      if (anew) return anew
      const goal = goalIn(what)
      const goal104 = what === 'show' ? { action: 'list' as const } : { action: 'create' as const, goal, timeframe }
      return { intent: 'goal_action', goal104 }
    },
  },
  {
    name: 'finish',
    told: { what: 'goal or task of the user that is done now' },
    pointsTo: 'what',
    ends: () => ({ by: ['done', 'ticks', 'finish'], of: 'what' }),
    isHarmless: () => true,
    signs: ['done'],
    // "Sent the passport thing off", right after that task
    isNear: (chat, message) =>
      comesNow(message) || (lastSaid(chat)?.ordered?.startsWith('```track') === true && tellsOfTask(message, 1)),
    sure: ['*'],
    // "Shoes, please" closes no parcel with shoes.
    isSure: (_, clause) => says(clause, 'done') && finishedIn(clause) !== null,
    needsNoOrder: (_, clause) => tellsDone(clause),
    names: () => openThings().map(({ title }) => title),
    unmet: (found, clause) =>
      finished(found.what ?? '', clause)
        ? null
        : unmetAmong(found.what ?? '', openThings(), (what) => ({ ...found, what })),
    isPossible: ({ what = '' }, message) => finished(what, message) !== null,
    offer: 'Mark it done',
    isStated: (_, clause) => tellsDone(clause),
    order: ({ what = '' }, clause) => finished(what, clause)!,
  },
  {
    name: 'idea',
    brief: '',
    told: { what: 'idea to keep' },
    quotes: () => ['what'],
    offer: 'Keep the idea',
    signs: ['idea keep', 'idea turn', 'own idea'],
    heads: ['= idea know within newly some these it'],
    sure: ['turn? idea : what', 'keep/store these? idea : what', 'what turn idea'],
    isSure: (found, clause) =>
      !pointsBack(found.what ?? '') && !saysThanks(found.what ?? '') && !namesSeveral(clause) && isApart(found, clause),
    order: ({ what }) => ({ intent: 'idea_action', idea105: { action: 'create', text: bareThing(what) } }),
  },
  {
    name: 'track',
    brief: '',
    told: { what: 'something with a date to keep track of, such as a parcel' },
    more: { until: 'its date, as 2027-12-31' },
    quotes: () => ['what', 'until'],
    offer: 'Keep track of it',
    signs: ['watch', 'count time', 'parcel time', 'parcel when'],
    // "I promised Ann the photos by Friday" is to be done, and many a small model only praises it.
    isNear: (_, message) => promised.test(message) && !isQuestion(message),
    sure: ['count/watch what'],
    isSure: ({ count, watch, what = '' }) =>
      (count ?? watch) === undefined ||
      (!pointsBack(what) &&
        !metricNamed(what) &&
        !says(what, 'site', 'accounts', 'meeting', 'media') &&
        !(watch ? watchesFlight(what) : flightWatched(what)) &&
        isOnItsWay(what, count ?? watch ?? '')),
    order: ({ what, until: due }) => ({
      intent: 'tracked_action',
      tracked104: {
        action: 'create',
        due,
        item: bareThing(nameIn(what).replace(forMe, '')),
        type: kindOfTracked(what ?? ''),
      },
    }),
  },
  {
    name: 'records',
    brief: 'goals, tasks, notes there',
    told: {
      what: 'name of a goal, task, note, idea or meeting that is there, or: all of a kind',
      way: 'show, delete, or review the tasks',
    },
    pointsTo: 'what',
    settles: ({ way = '', ...found }) => ({ ...found, way: wayOfRecords(way) }),
    reads: ({ way }) => way !== 'delete',
    ends: ({ way }) => (way === 'delete' ? { by: ['take', 'drop', 'stop'], of: 'what' } : undefined),
    asksThen: ({ way }) => way === 'delete',
    offer: ({ way }) => (way === 'delete' ? 'Delete it' : 'Show them'),
    signs: [
      ...['goal own', 'task own', 'idea own', 'notes own', 'meeting'],
      ...['goal show', 'task show', 'idea show', 'notes show', 'goal take', 'task take', 'idea take', 'notes take'],
    ],
    // "Stop tracking the visa application"
    isNear: (_, message) =>
      reviews.test(message) ||
      // "Leo has a fever, the pool is cancelled"
      (says(message, 'take', 'delayed', 'off') && tellsOfTask(message)) ||
      (says(message, 'take', 'drop', 'stop', 'show') && recordsCalled(message, 'delete').length > 0),
    sure: ['show/asks? goal/task/notes/idea/meeting!', 'take/drop what'],
    isPossible: isKeptHere,
    isSure: ({ take, drop, what = '' }, clause) =>
      (take ?? drop)
        ? removal(what, `${take ?? drop}`) !== null
        : isOwn(clause) && !namesOutside(clause) && kindIn(clause) !== undefined && !isToDoThat(clause),
    needsNoOrder: ({ take, drop }) => (take ?? drop) === undefined,
    unmet(found, clause) {
      const { way = '', what = '' } = found
      const how = wayOfRecords(way)
      const isOne = how === 'delete' ? isKindAlone(what) : !recordOrder(how, what, clause).whichRecord
      return isOne ? null : unmetRecord(what, how, (title) => ({ ...found, what: title }))
    },
    order: ({ take, drop, way = '', what = '' }, clause) =>
      ((take ?? drop) && removal(what, `${take ?? drop}`)) || recordOrder(wayOfRecords(way), what, clause),
  },
  {
    name: 'feed',
    brief: '',
    told: { way: 'show, renew, stop or start the Feed of short notes', about: 'what it is to cover, if that is said' },
    settles({ way = '', about = '' }) {
      const [named] = /^\s*(?:show|renew|stop|start)\s*$/i.exec(way) ?? []
      // Many a model leaves out the way: "gardening and chess".
      const brief = about || (named ? '' : way)
      return { way: named?.trim().toLowerCase() ?? (brief ? 'start' : 'show'), about: brief }
    },
    reads: ({ way, about }) => way === 'show' && !about,
    ends: ({ way }) => (way === 'stop' ? { by: ['stop', 'finish'] } : undefined),
    offer: ({ way }) => (way === 'stop' ? 'Stop the Feed' : 'Start the Feed'),
    signs: ['feed'],
    sure: [
      'finish/stop feed',
      'feed finish',
      'start feed again?',
      'feed again? start',
      'show feed',
      'feed',
      'stop',
      'stop it',
    ],
    isSure: ({ feed, finish, stop, start, show }, clause, chat) =>
      feed ? Boolean(finish ?? stop ?? start ?? show) || isOwn(clause) : lastSaid(chat)?.ofFeed === true,
    needsNoOrder: ({ finish, stop, start }) => (finish ?? stop ?? start) === undefined,
    order({ finish, stop, start, way = '', about }, clause) {
      // "No more chess in my Feed" is to be read as it was said: "chess" alone would bring more of it.
      const brief = about && way === 'stop' ? clause : about
      if (brief) return { intent: 'feed_action', feed104: { action: 'brief', brief } }
      const action = (finish ?? stop) || way === 'stop' ? 'stop' : start || way === 'start' ? 'start' : 'show'
      return { intent: 'feed_action', feed104: { action: way === 'renew' ? 'regenerate' : action } }
    },
  },
]

const courses = 'course|class|lecture|kurs|vorlesung|curso|clase|cours|corso|lezione|aula'

/** "Save this for my Biology course: a cell has a core" */
function courseSaid(clause: string): string | undefined {
  const head = clause.split(/[:：]/, 1)[0]!
  const isNamed = ({ name }: { name: string }) =>
    new RegExp(
      `(?<!\\p{L})(?:${escapePattern(name)}[\\s-]*(?:${courses})|(?:${courses}) (?:de |di |en )?${escapePattern(name)})(?!\\p{L})`,
      'iu',
    ).test(head)
  return state.studyShelf91.courses.find(isNamed)?.name
}

const behindCourse = (what: string): string => {
  const [head = '', ...rest] = what.split(/(?<=[:：])/)
  return rest.length > 0 && courseSaid(head) ? rest.join('').trim() : what
}

/** "My biology notes" and "meine Biologie-Notizen", for a course that is there. */
function courseOf(name: string) {
  if (!says(name, 'notes')) return undefined
  const topic = said(name).pieces.flatMap(({ marks, text }) => {
    const [first = '', ...others] = text.split('-')
    return marks.has('little') || (marks.has('notes') && others.length === 0) ? [] : first
  })
  return courseNamed(state.studyShelf91, topic.join(' '))
}
