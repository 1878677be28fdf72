import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { findMeant, isPlainlyMeant, unmetAmong } from '#memory/find-record'
import { countSaid, oneMore } from '#memory/goals/goal-progress'
import { isList, thingIn } from '#memory/lists/lines-of-list'
import { listOrder, taskDone } from '#memory/lists/list-orders'
import { isOpen } from '#memory/lists/to-dos'
import { liveNotes } from '#memory/notes/notes'
import { openReminders } from '#memory/records-for-question'
import { ordinalIn } from '#rules/asks/follow-ups'
import { timeIn } from '#rules/asks/reminder-asks'
import { contentWords104 } from '#rules/language/titles'
import { namesUnit } from '#rules/records/amounts'
import { metricNamed } from '#rules/records/measures'
import { begunLarge } from '#rules/text'
import { isDoneOf, isQuestion, saysOnly, tellsDone } from '#wishes/answers'
import { saying, sayingOf } from '#wishes/patterns'
import { pointsBack } from '#wishes/pointing'
import { says } from '#wishes/said'
import { flightWatched, isSomeFlight, watchesFlight } from '#wishes/services'
import { bareThing, nameIn } from '#wishes/things'
import type { Found, Order, Wish } from '#wishes/wish'

export const finish: Wish = {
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
  apart({ what = '' }) {
    const there = finished(what, '') ? [] : waitingElsewhere(what)
    return there.length > 0 ? there : [{ what }]
  },
  unmet: (found, clause) =>
    finished(found.what ?? '', clause) || waitingElsewhere(found.what ?? '').length > 0
      ? null
      : unmetAmong(found.what ?? '', openThings(), (what) => ({ ...found, what })),
  isPossible: ({ what = '' }, message) => finished(what, message) !== null || waitingElsewhere(what).length > 0,
  offer: 'Mark it done',
  isStated: (_, clause) => tellsDone(clause),
  order: ({ what = '', list, reminder }, clause) =>
    (list && listOrder({ list, way: 'remove', what }, clause)) ||
    (reminder && { intent: 'schedule_action', reminderOrder: { wants: 'done', task: reminder } }) ||
    finished(what, clause)!,
}

export const track: Wish = {
  name: 'track',
  // "It comes on 8 June" is no 7 June, whoever has written that.
  tellsAll: ({ until = '' }) => until === '',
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
      !(watch ? watchesFlight(what) || isSomeFlight(what) : flightWatched(what)) &&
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

/** "Done", right after a task was kept, is said of that, whatever a model takes it for. "Fed the cat" isn't. */
export function keptJustNow(message: string, chat?: Chat): string | undefined {
  const last = lastSaid(chat)
  const asked = chat?.messages.slice(0, chat.messages.indexOf(last!)).findLast(({ role }) => role === 'user')
  if (!asked?.ts || last?.id20?.startsWith('due-') || !saysOnly(message, 'done', 'ticks', 'yes', 'little', 'task'))
    return undefined
  return state.tracked104.list.find((one) => isOpen(one) && one.createdAt >= asked.ts!)?.title
}

/**
 * "Sent the accountant her papers": that may stand on a list, and have a reminder as well. Both are done. "Finished the oat milk" takes none off the
 * list for the shop.
 */
function waitingElsewhere(what: string): Found[] {
  if (!what.trim()) return []
  const lines = liveNotes(state.notes74)
    .filter((note) => isList(note) && !says(note.title, 'shopping'))
    .flatMap(({ title: list, text }) => text.split('\n').map((line) => ({ id: list, title: thingIn(line).trim() })))
    .filter(({ title }) => /\s/.test(title))
  const reminders = openReminders().map(({ text, name }) => ({ id: '', title: text || name || '' }))
  const only = (things: typeof lines) => {
    const [found, ...others] = findMeant(things, what)
    return found && others.length === 0 && isPlainlyMeant([found], things, what) ? [found] : []
  }
  return [
    ...only(lines).map(({ id: list, title }) => ({ what: title, list })),
    ...only(reminders).map(({ title }) => ({ what, reminder: title })),
  ]
}

const openGoals = () => state.goals104.list.filter(({ status }) => status === 'active')

/** What can still be done. */
const openThings = () => [...openGoals(), ...state.tracked104.list.filter(isOpen)]

/** The one goal or task that is still open and has all that a message says beside "done". */
function finishedIn(clause: string): Order | null {
  const isMeant = ({ title }: { title: string }) => !isDoneOf(clause, '') && isDoneOf(clause, title)
  const those = openThings().filter(isMeant)
  return those.length === 1 ? closed(those[0]!.id, clause, clause) : null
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

/** "Parcel's here", "Das Paket ist da": nobody says that it is done. */
const hasCome = saying('hasCome')
const comesNow = (message: string) => tellsOfTask(message, hasCome.test(message) ? 1 : 2)

/** "Jule has fetched the drill already", of what was promised to her */
export function tellsOfTask(message: string, least = 2): boolean {
  if (isQuestion(message)) return false
  const text = message.toLowerCase()
  const isTold = (word: string) => text.includes(word)
  return state.tracked104.list.some(
    (one) => isOpen(one) && [...contentWords104(one.title)].filter(isTold).length >= least,
  )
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

const promised = saying('promised')
