import type { Chat } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { changeWishes, progressIn } from '#memory/change-wishes'
import { findRecords } from '#memory/find-record'
import { knownAs } from '#memory/known-as'
import { changeAtHand, isList } from '#memory/list-at-hand'
import { logOrder, logQuestion } from '#memory/log-words'
import { attendeesIn } from '#memory/meetings'
import { liveNotes } from '#memory/notes'
import { courseNamed } from '#memory/study'
import { isOpenThing } from '#memory/words'
import { pointsBack } from '#rules/asks/pointing'
import { timeIn } from '#rules/asks/reminder-asks'
import { metricNamed } from '#rules/records/measures'
import { sitesIn } from '#rules/safety/reach'
import { begunLarge, oneLine, textOf } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { namesMonth } from '#rules/time/periods'
import { flightIn } from '#rules/time/service-watches'
import { ruleArgumentsOf } from '#rules/time/spoken-time'
import { isDoneOf, isQuestion, saysOnly, tellsDone, wantsWords } from '#wishes/answers'
import { isPrivate, mayNote } from '#wishes/private'
import { type Mark, type Piece, said, says } from '#wishes/said'
import { namesOutside } from '#wishes/services'
import { bareThing, nameIn, thingsIn } from '#wishes/things'
import type { Found, Order, Wish } from '#wishes/wish'

/** "My goals" are kept, and "the goal of the game" is not. */
const isOwn = (text: string) => says(text, 'own')

const isIdle = (marks: ReadonlySet<Mark>) => marks.has('little') && !marks.has('list') && !marks.has('task')

/** Without "my" and "the". */
function titleOf(name: string): string {
  const first = said(name).pieces.find(({ marks }) => !isIdle(marks))
  return begunLarge(name.slice(first?.start ?? 0))
}

/** "The list" is the one that is there, whatever it is called. */
const justList = /^(?:list|liste|lista|清单)$/i

/** What is taken off a list, or read, stands on one that is there, by whatever name. Only a new thing may begin another. */
function noteNamed(name: string, isThere: boolean) {
  const notes = liveNotes(state.notes74)
  const named = name ? findRecords(notes, titleOf(name)) : []
  const found = named.length === 0 && (isThere || justList.test(titleOf(name))) ? notes.filter(isList) : named
  return found.length === 1 ? found[0] : undefined
}

/** A title in quotes is one thing, whatever stands in it, and "Die Hard" has no article. */
function thingsNamed(what: string, clause: string): string[] {
  const at = clause.indexOf(what)
  const around = clause.slice(Math.max(0, at - 1), at + what.length + 1)
  if (/^["“„«][^"“”„«»]+["”“»]$/.test(around)) return [what]
  const [, article = ''] = (at > 0 && /^((?:The|Die|Das|Der|Den) )\p{Lu}/u.exec(what)) || []
  return thingsIn(what).map((thing, place) => (place === 0 ? article + thing : thing))
}

/** "Leche", in "Quita la leche de la lista". The whole tells its language better: "die" is an article in German alone. */
function withoutArticle(thing: string, clause: string): string {
  const at = clause.indexOf(thing)
  const isWithin = ({ start, end }: Piece) => start >= at && end <= at + thing.length
  const words = said(clause).pieces.filter(
    (piece) => isWithin(piece) && !isIdle(piece.marks) && !piece.marks.has('again'),
  )
  return at < 0 || words.length === 0 ? thing : clause.slice(words[0]!.start, words.at(-1)!.end)
}

/** Such a list is a note with a line for each thing. What is to be done goes to the tasks, unless there is a note for it. */
function listOrder(
  { name = '', list = '', way = '', what, put, take, show, asks }: Found,
  clause: string,
): Order | null {
  const given = name || list
  const isTaking = take !== undefined || way === 'remove' || way === 'rename'
  const isReading = !what || way === 'show' || ((show ?? asks) !== undefined && !put)
  const note = noteNamed(given, (isTaking || isReading) && !says(given, 'task'))
  if (!note && says(given, 'task')) {
    if (isReading) return { intent: 'tracked_action', tracked104: { action: 'list' } }
    return isTaking ? null : { intent: 'tracked_action', tracked104: { action: 'create', ...dated(what!) } }
  }
  const title = note?.id ?? (titleOf(withoutArticle(given, clause)) || 'Shopping list')
  if (way === 'rename') return { intent: 'note_action', note105: { action: 'rename', note: title, text: what } }
  if (isReading) return { intent: 'note_action', note105: { action: 'read', note: title } }
  const things = thingsNamed(what, clause)
  if (!isTaking) {
    const text = things.map((thing) => `- ${thing}`).join('\n')
    return { intent: 'note_action', note105: { action: 'create', note: note?.title ?? title, text } }
  }
  const gone = things.flatMap((thing) => [thing, withoutArticle(thing, clause)]).map((thing) => thing.toLowerCase())
  // "Todo" alone would be English.
  const isAll = saysOnly(what!, 'all') || said(clause).pieces.some((one) => one.text === what && one.marks.has('all'))
  const text = note?.text
    .split('\n')
    .filter((line) => !isAll && !gone.includes(line.replace(/^- /, '').trim().toLowerCase()))
    .join('\n')
    .trim()
  if (text === undefined) return { intent: 'note_action', note105: { action: 'read', note: title } }
  const action = text === note!.text.trim() ? 'read' : 'update'
  // What doesn't stand there is named.
  const told = action === 'read' && !isAll ? what : text
  return { intent: 'note_action', note105: { action, note: title, text: told }, isWholeNote: true }
}

/** "Call the plumber" renames nothing, and "Name the list in German" neither. */
const calls = /^(?:name|call|nenne?)$/i

/** The list or note that gets another name: "the shopping list to Groceries", "die Einkaufsliste in Wocheneinkauf um". */
function renamed({ rename = '', what = '', name = '' }: Found, clause: string): Order | null {
  const text = `${what} ${name}`.trim().replace(/\s+um$/, '')
  const { pieces } = said(text)
  // The whole tells its language better: "para" leads to a name in Portuguese.
  const isLeading = ({ marks }: { marks: ReadonlySet<Mark> }) =>
    marks.has('onto') || marks.has('becomes') || marks.has('within')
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
    const note = noteNamed(old, true)
    if (title.trim() && note && isNameOf(old, note.title))
      return { intent: 'note_action', note105: { action: 'rename', note: note.id, text: begunLarge(title.trim()) } }
  }
  return null
}

const beforeDay =
  /[,;]?\s+(?:by|until|till|before|on|for|due|at|bis|bis zum|am|vor|um|para|para el|antes del?|el|a las?|pour|avant)\s*$/i

/** "Call the dentist tomorrow" has its day beside it: the next morning, "tomorrow" would be wrong. */
function dated(task: string): { item: string; due?: string } {
  const time = timeIn(task)
  const at = time && textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at).slice(0, 10)
  // "Today" alone is no time for a reminder, but a day for a task.
  const due = at || (time?.said.plusDays === 0 && dayText(partsIn(Date.now(), userZone())))
  const rest = due && time && oneLine(`${task.slice(0, time.start).replace(beforeDay, '')} ${task.slice(time.end)}`)
  return due && rest ? { item: bareThing(rest), due } : { item: bareThing(task) }
}

const kinds: readonly [
  mark: Mark,
  records: () => readonly { id: string; title: string }[],
  wish: (id: string) => Order,
][] = [
  ['goal', () => state.goals104.list, (goal) => ({ intent: 'goal_action', goal104: { action: 'delete', goal } })],
  [
    'task',
    () => state.tracked104.list,
    (item) => ({ intent: 'tracked_action', tracked104: { action: 'delete', item } }),
  ],
  ['notes', () => liveNotes(state.notes74), (note) => ({ intent: 'note_action', note105: { action: 'trash', note } })],
  ['idea', () => state.ideas105.list, (idea) => ({ intent: 'idea_action', idea105: { action: 'delete', idea } })],
]

/** The one goal or task that is still open and has all that a message says beside "done". */
function finishedIn(clause: string): Order | null {
  const isMeant = ({ title }: { title: string }) => !isDoneOf(clause, '') && isDoneOf(clause, title)
  const goals = state.goals104.list.filter((goal) => goal.status === 'active' && isMeant(goal))
  const tasks = state.tracked104.list.filter((task) => task.status !== 'done' && isMeant(task))
  if (goals.length + tasks.length !== 1) return null
  return goals[0]
    ? { intent: 'goal_action', goal104: { action: 'complete', goal: goals[0].id } }
    : { intent: 'tracked_action', tracked104: { action: 'complete', item: tasks[0]!.id } }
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

/** "The shopping list" is not the packing list, though both are lists. */
function isNameOf(said: string, title: string): boolean {
  const name = titleOf(said).toLowerCase()
  return justList.test(name) || name.split(/\s+/).every((word) => title.toLowerCase().includes(word))
}

/** "Forget that", right after "Remember that …" */
function justRemembered(chat?: Chat): string {
  const { action, what = '' } = chat?.conv20?.lastUnderstanding20?.memory ?? {}
  return action === 'remember' && knownAs(what).length > 0 ? what : ''
}

/** "Delete the note about the boiler", where one record alone can be meant. */
function removal(what: string): Order | null {
  if (says(what, 'remind')) return null
  const { pieces } = said(what)
  const list = says(what, 'list') && !says(what, 'off', 'onto') ? noteNamed(what, true) : undefined
  if (list && isNameOf(what, list.title)) return { intent: 'note_action', note105: { action: 'trash', note: list.id } }
  for (const [mark, records, wish] of kinds) {
    const kind = pieces.find(({ marks }) => marks.has(mark))
    if (!kind) continue
    const topic = pieces.flatMap((piece) => (piece === kind || piece.marks.has('little') ? [] : piece.text)).join(' ')
    const [found, ...others] = findRecords(records(), topic)
    return found && others.length === 0 ? wish(found.id) : null
  }
  return null
}

/** "The ingredients" and "everything" are what stands in the chat, and a model can tell it. */
const isOfTalk = (what: string) =>
  says(what, 'all', 'contents') &&
  said(what).pieces.every(({ marks }) => marks.has('little') || marks.has('all') || marks.has('contents'))

/** Ten kilometres may be progress of a goal too: then a model finds out which one. */
function isOfGoal(text: string): boolean {
  const open = state.goals104.list.filter(({ status }) => status === 'active')
  const measure = metricNamed(text)
  // Whoever wants to run a marathon may have run for it, but hasn't slept for it.
  const mayCount = (title: string) => says(title, 'did') && (!measure || [measure, ''].includes(metricNamed(title)))
  return open.some(({ title }) => findRecords([{ id: '', title }], text).length > 0 || mayCount(title))
}

const own: readonly [mark: Mark, Order][] = [
  ['goal', { intent: 'goal_action', goal104: { action: 'list' } }],
  ['task', { intent: 'tracked_action', tracked104: { action: 'list' } }],
  ['notes', { intent: 'note_action', note105: { action: 'list' } }],
  ['idea', { intent: 'idea_action', idea105: { action: 'list' } }],
  ['meeting', { intent: 'meeting_action', meeting105: { action: 'list' } }],
]
/** "I want to save 2000 euros" is called "Save 2000 euros". */
const aims =
  /^(?:i(?:['’]d| would)? (?:want|like|love|hope|plan|need) to|i(?:['’]m| am) going to|my (?:new )?goal is to|ich (?:will|möchte|werde)|(?:yo )?(?:quiero|voy a)|je (?:veux|vais|voudrais)|voglio|(?:eu )?(?:quero|vou))\s+/iu

const ownIn = (clause: string) => own.find(([mark]) => says(clause, mark))?.[1]

/** What is tracked has its day or is on its way. Prices are watched, and calories counted. */
const isOnItsWay = (what: string, verb: string) =>
  kindOfTracked(what) !== 'task' || (/track|verfolg/i.test(verb) && timeIn(what) !== null)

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
const isKeptHere = ({ what = '' }: Found, message: string) => namesOutside(what) || !namesOutside(message)

/** Whoever tells who was there speaks of the meeting that was asked for last. */
function meetingAtHand(chat?: Chat): string {
  const named = chat?.conv20?.lastUnderstanding20?.meeting105?.meeting ?? ''
  return findRecords(state.meetings105.list, named)[0]?.title ?? state.meetings105.list[0]?.title ?? ''
}

/** "Note: the trip costs 12 euros": nobody has paid it. */
const tellsPrice = (what: string = ''): boolean =>
  said(what).pieces.some(({ marks }) => marks.has('price') && !marks.has('little'))

/** The one whose title stands in the message. */
const meetingIn = (message: string) => findRecords(state.meetings105.list, message)[0]

/** "Record the meeting Project sync: we ship on Friday. Anna writes the notes." */
function recordedIn(clause: string): { meeting: string; text: string } | null {
  const [, head = '', text = ''] = /^([^:：\n]{1,100})[:：\n]\s*(\S[\s\S]*)$/.exec(clause) ?? []
  const { pieces } = said(head)
  const first = pieces.find(({ marks }) => !marks.has('please') && !marks.has('end'))
  const at = pieces.findIndex(({ marks }) => marks.has('meeting'))
  if (!first?.marks.has('count')) return null
  // "Record the project sync: we ship on Friday", and "Record my weight: 80 kg" is for the log.
  const name = head.slice(first.end).trim()
  const isTold = /^record$|^protokollier|^registra|^enregistre/i.test(first.text) && /\S+\s\S+\s\S+/.test(text)
  if (at < 0 && name && isTold && !logOrder(clause)) return { meeting: titleOf(name), text }
  if (at < 0 || pieces[at - 1]?.marks.has('some')) return null
  const title = pieces.slice(at + 1).find(({ marks }) => !marks.has('little'))
  return { meeting: title ? head.slice(title.start).trim() : '', text }
}

/** All else that a model writes there is what was said, and to be kept. */
function meetingWay(way: string): 'record' | 'recap' | 'follow_up' {
  if (way.startsWith('follow')) return 'follow_up'
  return way === '' || way.startsWith('recap') ? 'recap' : 'record'
}

const offers: Readonly<Record<string, string>> = { remove: 'Take it off the list', rename: 'Rename the list' }

export const wishes: Wish[] = [
  ...changeWishes,
  {
    name: 'list',
    told: { list: 'name of the list', way: 'add, remove, show or rename', what: 'things, or its new name' },
    isCommon: true,
    offer: ({ way }) => offers[way ?? ''] ?? 'Put it on the list',
    signs: ['list', 'list put', 'list take', 'list show', 'list rename'],
    sure: [
      ...[
        'put what onto name',
        'what onto name put',
        'what put name',
        'take what off name',
        'name : what',
        'show name',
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
      const { name = '', list, what = '', task } = found
      // "To the passport task: bring photos" is no name of a list.
      if (namesOutside(name) || /[:：]/.test(name) || (found[':'] && (says(name, 'put') || !isTitle(name))))
        return false
      const { pieces } = said(name)
      const isNew = pieces.some(({ marks }, at) => marks.has('list') && pieces[at - 1]?.marks.has('some'))
      const isList = list !== undefined || task !== undefined || (says(name, 'list', 'task') && !isNew)
      return isList && pieces.length <= 8 && !pointsBack(what) && !isOfTalk(what) && listOrder(found, clause) !== null
    },
    reads: ({ what, way }) => !what || way === 'show',
    order(found, clause, chat) {
      const here = changeAtHand(clause, chat)
      if (here) return listOrder(here, clause)!
      return (
        (found.rename && renamed(found, clause)) ||
        listOrder(found.task ? { ...found, list: found.task, put: '' } : found, clause)!
      )
    },
  },
  {
    name: 'note',
    told: { what: 'text' },
    isCommon: true,
    offer: 'Save as a note',
    signs: ['keep', 'notes'],
    isPossible: (_, message) => mayNote(message),
    sure: ['keep what', 'put onto name : what'],
    // "Note that …" is said to whoever answers as often.
    isSure: ({ what = '', name, keep = '' }, clause) =>
      !pointsBack(what) &&
      !says(what, 'accounts') &&
      // "Schreib auf tierheim.example eine Nachricht" is to be written there.
      !(/ auf$/i.test(keep) && sitesIn(what.split(' ', 1)[0]!).length > 0) &&
      !/^note(?: that| of| que)?$/i.test(keep + (/[:：]/.test(clause) ? ':' : '')) &&
      (name ? courseOf(name) !== undefined : tellsPrice(what) || logOrder(clause) === null),
    order: ({ what, name }) => ({
      intent: 'note_action',
      note105: {
        action: 'create',
        text: begunLarge((what ?? '').replace(/^(?:that|dass|que|:)\s/i, '').trim()),
        ...(name && { course: courseOf(name)?.name }),
      },
    }),
  },
  {
    name: 'meeting',
    told: { title: 'title of a meeting', way: 'record what was said there, recap or follow-up' },
    signs: ['meeting count', 'meeting keep', 'meeting before', 'meeting read'],
    sure: ['*'],
    isSure: (_, clause) =>
      recordedIn(clause) !== null ||
      (state.meetings105.list.length > 0 && attendeesIn(clause).length > 0) ||
      (says(clause, 'before') && wantsWords(clause) && meetingIn(clause) !== undefined),
    isMeant: (_, message) => says(message, 'meeting') || meetingIn(message) !== undefined,
    offer: 'Record the meeting',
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
      return {
        intent: 'meeting_action',
        meeting105: {
          action,
          meeting: title ?? meetingIn(clause)?.title,
          ...(action === 'record' && text && { text }),
        },
      }
    },
  },
  {
    name: 'log',
    told: { what: 'what was done or spent, with its number; or what to sum up' },
    isCommon: true,
    isNear: (_, message) => logOrder(message) !== null,
    signs: ['count', 'count amount', 'keep amount', 'amount did', 'asks did when', 'asks did time'],
    sure: ['count what', 'what count', 'keep what', '*'],
    isMeant: (_, message) => logOrder(message, 'x') !== null || /[?？]\s*$/.test(message),
    reads: ({ what }) => logQuestion(what ?? '') !== null,
    offer: 'Write it down',
    // "Is it smart to spend 400 on a bike" has a number, and nothing to write down.
    isStated: (_, clause) => logOrder(clause) !== null && !isQuestion(clause),
    isSure(found, clause) {
      if (found.count === undefined && found.keep === undefined)
        return !says(clause, 'every') && logQuestion(clause) !== null
      if (found.keep !== undefined && tellsPrice(found.what)) return false
      const order = logOrder(clause)
      return order !== null && (found.count === undefined || order.isOrdered) && !isOfGoal(clause)
    },
    order({ what = '' }, clause) {
      const progress = progressIn(clause)
      if (progress) return progress
      const isQuestion = logQuestion(clause) !== null || !logOrder(clause, 'x')
      // "7 km, write it down" says nothing of running: that is the model's part.
      const metric = isQuestion || logOrder(clause) ? undefined : metricNamed(what)
      return { intent: 'log_action', life98: { action: isQuestion ? 'sum' : 'log', what: metric } }
    },
  },
  {
    name: 'remember',
    told: { what: 'a lasting fact' },
    isCommon: true,
    offer: 'Remember this',
    isPossible: (_, message) => !isPrivate(message),
    signs: ['know'],
    sure: ['know what'],
    // "Remember to call" is something to do, and "Can you remember names?" only asks.
    isSure: ({ what = '', know = '' }, clause) =>
      what.length > 2 &&
      !pointsBack(what) &&
      // "Merk dir eins, Freundchen"
      (/(?:that|dass|que|che)$/i.test(know) || /[:：]|\d/.test(clause) || isOwn(clause)) &&
      !isOpenThing(what) &&
      !/^(?:to|zu|de|d'|a)\s/i.test(what) &&
      !(/[?？]\s*$/.test(clause) && !/(?:that|dass|que|che)$|:/i.test(know)),
    order: ({ what }) => ({ intent: 'chat', memory: { action: 'remember', what: bareThing(what) } }),
  },
  {
    name: 'forget',
    told: { what: 'what to forget of the user' },
    isCommon: true,
    offer: 'Forget it',
    signs: ['drop'],
    sure: ['drop what', 'drop it?'],
    isSure: ({ what }, _, chat) => (what ? isOwn(what) && knownAs(what).length > 0 : justRemembered(chat) !== ''),
    order: ({ what }, _, chat) => ({
      intent: 'chat',
      memory: { action: 'forget', what: what || justRemembered(chat) },
    }),
  },
  {
    name: 'recall',
    told: { what: 'what to find of what was said in earlier chats' },
    signs: ['before', 'chats'],
    sure: ['me', 'search/show? chats what', '*'],
    isSure: ({ me, chats }, clause) =>
      (me ?? chats) !== undefined ? !says(clause, 'restore') : says(clause, 'before') && wantsWords(clause),
    reads: () => true,
    order: ({ me, what }, clause) => ({
      intent: 'question',
      memory: { action: 'recall', what: me ? '' : (what ?? clause) },
    }),
  },
  {
    name: 'goal',
    told: { what: 'goal to reach, or: show' },
    offer: 'Make it a goal',
    signs: ['goal'],
    // "I want to learn Swahili by June". Of tonight's pizza nobody makes a goal.
    isNear: (_, message) => says(message, 'aim') && namesMonth(message),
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
      isApart(found, clause) &&
      (found.put === undefined || (isOwn(clause) && !says(found.what ?? '', 'amount'))),
    order: ({ what = '' }) =>
      what === 'show'
        ? { intent: 'goal_action', goal104: { action: 'list' } }
        : { intent: 'goal_action', goal104: { action: 'create', goal: begunLarge(bareThing(what).replace(aims, '')) } },
  },
  {
    name: 'finish',
    told: { what: 'goal or task of the user that is done now' },
    signs: ['done'],
    sure: ['*'],
    // "Shoes, please" closes no parcel with shoes.
    isSure: (_, clause) => says(clause, 'done') && finishedIn(clause) !== null,
    needsNoOrder: (_, clause) => tellsDone(clause),
    isPossible: ({ what = '' }, message) => (finishedIn(what) ?? finishedIn(message)) !== null,
    offer: 'Mark it done',
    isStated: (_, clause) => tellsDone(clause),
    order: ({ what = '' }, clause) => (finishedIn(what) ?? finishedIn(clause))!,
  },
  {
    name: 'idea',
    told: { what: 'idea to keep' },
    offer: 'Keep the idea',
    signs: ['idea keep', 'idea turn'],
    sure: ['turn? idea : what', 'what turn idea'],
    isSure: (found, clause) => !pointsBack(found.what ?? '') && isApart(found, clause),
    order: ({ what }) => ({ intent: 'idea_action', idea105: { action: 'create', text: bareThing(what) } }),
  },
  {
    name: 'track',
    told: { what: 'something with a date to keep track of, such as a parcel' },
    offer: 'Keep track of it',
    signs: ['watch', 'count time'],
    sure: ['count/watch what'],
    isSure: ({ count, watch, what = '' }) =>
      (count ?? watch) === undefined ||
      (!pointsBack(what) &&
        !metricNamed(what) &&
        !says(what, 'site', 'accounts', 'meeting') &&
        !flightIn(what) &&
        isOnItsWay(what, count ?? watch ?? '')),
    order: ({ what }) => ({
      intent: 'tracked_action',
      tracked104: { action: 'create', item: bareThing(nameIn(what)), type: kindOfTracked(what ?? '') },
    }),
  },
  {
    name: 'records',
    told: { what: 'which of the goals, tasks, notes, ideas or meetings', way: 'show, change or delete' },
    reads: ({ way }) => way === 'show',
    offer: ({ way }) => (way === 'delete' ? 'Delete it' : 'Show them'),
    signs: ['goal own', 'task own', 'idea own', 'notes own', 'meeting'],
    sure: ['show/asks? goal/task/notes/idea/meeting!', 'take/drop what'],
    isPossible: isKeptHere,
    isSure: ({ take, drop, what = '' }, clause) =>
      (take ?? drop) ? removal(what) !== null : isOwn(clause) && !namesOutside(clause) && ownIn(clause) !== undefined,
    needsNoOrder: ({ take, drop }) => (take ?? drop) === undefined,
    order: ({ take, drop, way, what = '' }, clause) =>
      (((take ?? drop) || way === 'delete') && removal(what)) ||
      (ownIn(clause || what) ?? { intent: 'note_action', note105: { action: 'list' } }),
  },
  {
    name: 'feed',
    told: { way: 'show, stop or start the Feed of short notes', about: 'what it is to cover, if that is said' },
    reads: ({ way, about }) => way === 'show' && !about,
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
      feed
        ? Boolean(finish ?? stop ?? start ?? show) || isOwn(clause)
        : chat?.messages.findLast(({ role }) => role === 'assistant')?.ofFeed === true,
    needsNoOrder: ({ finish, stop, start }) => (finish ?? stop ?? start) === undefined,
    order({ finish, stop, start, way = '', about }) {
      // Many a model leaves out the way: "gardening and chess".
      const brief = about || (/^(?:show|stop|start|)$/i.test(way) ? '' : way)
      const action = (finish ?? stop) || way === 'stop' ? 'stop' : start || way === 'start' ? 'start' : 'show'
      return { intent: 'feed_action', feed104: brief ? { action: 'brief', brief } : { action } }
    },
  },
]

/** "My biology notes" and "meine Biologie-Notizen", for a course that is there. */
function courseOf(name: string) {
  if (!says(name, 'notes')) return undefined
  const topic = said(name).pieces.flatMap(({ marks, text }) => {
    const [first = '', ...others] = text.split('-')
    return marks.has('little') || (marks.has('notes') && others.length === 0) ? [] : first
  })
  return courseNamed(state.studyShelf91, topic.join(' '))
}
