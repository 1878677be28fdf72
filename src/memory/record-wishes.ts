import { lastSaid } from '#chats/messages/latest-answer'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { tellsOfTask } from '#memory/lists/task-wishes'
import { noteCalled } from '#memory/lists/which-list'
import { courseOf } from '#memory/notes/note-wishes'
import { liveNotes } from '#memory/notes/notes'
import { kinds, orderOf, recordsCalled, unmetRecord } from '#memory/record-kinds'
import { wordsShared } from '#rules/language/titles'
import { saysOnly } from '#wishes/answers'
import { clausesOf } from '#wishes/clauses'
import { saying } from '#wishes/patterns'
import { is, type Mark, said, says } from '#wishes/said'
import { namesOutside } from '#wishes/services'
import type { Found, Order, Wish } from '#wishes/wish'

export const records: Wish = {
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
  sure: ['show/asks? goal/task/notes/idea/meeting!', 'take/drop what', '*'],
  isPossible: isKeptHere,
  isSure: ({ take, drop, what = '', ...found }, clause, chat) =>
    (take ?? drop)
      ? removal(what, `${take ?? drop}`) !== null
      : kinds.every(({ mark }) => found[mark] === undefined)
        ? reviewsOwn(clause)
        : (says(clause, 'own') || isAskedAlone(clause, chat)) &&
          !namesOutside(clause) &&
          kindIn(clause) !== undefined &&
          !isToDoThat(clause),
  needsNoOrder: ({ take, drop }) => (take ?? drop) === undefined,
  unmet(found, clause) {
    const { way = '', what = '' } = found
    const how = wayOfRecords(way)
    const isOne = how === 'delete' ? isKindAlone(what) : !recordOrder(how, what, clause).whichRecord
    return isOne ? null : unmetRecord(what, how, (title) => ({ ...found, what: title }))
  },
  order: ({ take, drop, way = '', what = '' }, clause) =>
    ((take ?? drop) && removal(what, `${take ?? drop}`)) || recordOrder(wayOfRecords(way), what, clause),
}

/** What is ordered of the goals, tasks, notes, ideas and meetings, or of one of them by its name. */
function recordOrder(way: string, what: string, clause: string): Order {
  const isOfTasks = says(clause, 'task') || !kindIn(clause)
  if (way === 'review' || (way !== 'delete' && isOfTasks && reviews.test(clause)))
    return { intent: 'tracked_action', tracked104: { action: 'review' } }
  const kind = kindIn(what) ?? kindIn(clause)
  const list = kind?.list ?? { intent: 'note_action' as const, note105: { action: 'list' as const } }
  // "Delete all done tasks" leaves the others, whatever a model makes of it.
  const isOfAll = way === 'delete' && says(clause, 'all') && isKindAlone(clause, 'take', 'drop', 'stop')
  const all = isOfAll ? allOfKinds(what, clause) : null
  if (all) return all
  // "Delete my notes" is asked which one, and isn't only shown them.
  if (isKindAlone(what)) return (way === 'delete' && kind?.order('', way)) || list
  const numbered = way === 'show' ? noteWithNumber(what, clause) : undefined
  if (numbered) return { intent: 'note_action', note105: { action: 'read', note: numbered.id } }
  if (way === 'show' && courseOf(what)) return { intent: 'note_action', note105: { action: 'read', note: what } }
  // "Notes from last week" are no note of that name.
  return way === 'delete' || !kind || recordsCalled(what, way).length > 0 ? orderOf(what, way) : list
}

/** "All my notes and ideas" */
function allOfKinds(what: string, clause: string = ''): Order | null {
  if (!isKindAlone(what)) return null
  const named = (text: string) => kinds.filter(({ mark }) => says(text, mark)).map(({ name }) => name)
  const allRecords = [named(what), named(clause)].find((names) => names.length > 0)
  return allRecords ? { intent: 'chat', allRecords } : null
}

/** "Review my workload", "What of mine is overdue?" "Anything I'm forgetting?" may be asked of what was just spoken of. */
function reviewsOwn(clause: string): boolean {
  const rest = clause.replace(reviews, 'tasks').replace(/[?？]\s*$/, '')
  return reviews.test(clause) && says(rest, 'own') && saysOnly(rest, ...ofReview)
}
const ofReview: readonly Mark[] = ['task', 'own', 'show', 'tell', 'check', 'asks', 'little']

/** "The plumber's number?": a list of questions for him is called "Plumber" too, and has none. */
function noteWithNumber(what: string, clause: string) {
  if (!says(clause, 'numbered')) return undefined
  const those = liveNotes(state.notes74).filter((note) => wordsShared(what, note.title) > 0)
  const [one, ...others] = those.filter(({ text }) => /\d[\d ./-]{3,}/.test(text))
  return those.length > 1 && others.length === 0 ? one : undefined
}

/** "Delete the note about the boiler", where one record alone can be meant. Whoever clears a list goes on with it. */
function removal(what: string, verb: string): Order | null {
  if (says(what, 'remind') || (says(verb, 'wipe') && says(what, 'list'))) return null
  // “Apaga a lista” names the list, though “a” may lead to one elsewhere.
  const isThingOnIt = said(what).pieces.some((piece, at) => is(piece, 'off') || (at > 0 && is(piece, 'onto')))
  const list = says(what, 'list') && !isThingOnIt ? noteCalled(what) : undefined
  if (list) return { intent: 'note_action', note105: { action: 'trash', note: list.id } }
  const all = says(what, 'all') ? allOfKinds(what) : null
  if (all) return all
  const hits = recordsCalled(what, 'delete')
  const [only] = hits
  return only && hits.length === 1 && says(what, only.kind.mark) ? only.kind.order(only.id, 'delete') : null
}

/** "Tasks", and neither "idea" nor what answers a question. */
function isAskedAlone(clause: string, chat?: Chat): boolean {
  if (!/(?:s|en)\W*$/i.test(clause) || !isKindAlone(clause)) return false
  const { content = '' } = lastSaid(chat) ?? {}
  const name = clause.trim().toLowerCase().replace(/\W+$/, '')
  // “Pick one: tasks, a plan or both.” The app's own lines name them as well, with a link to them.
  const isChosen = !content.includes('](vexora:') && content.toLowerCase().includes(name)
  return !/[?？]\s*$/.test(content) && !isChosen
}

const wayOfRecords = (way: string) => /^(?:delete|review)/i.exec(way)?.[0].toLowerCase() ?? 'show'

const kindIn = (text: string) => kinds.find(({ mark }) => says(text, mark))

/** "Do I have to do that?" is asked of what was said before, and of no list. */
function isToDoThat(clause: string): boolean {
  const { pieces } = said(clause)
  return pieces.some((piece, at) => is(piece, 'task') && is(pieces[at + 1], 'it'))
}

/** "My notes" and "all open tasks" name none of them. */
const isKindAlone = (what: string, ...verbs: readonly Mark[]) =>
  said(what).pieces.every((piece) =>
    is(piece, 'little', 'own', 'all', 'show', 'please', 'end', ...verbs, ...kinds.map(({ mark }) => mark)),
  )

/** "What's overdue?" and "Anything I'm forgetting?" ask what is late, due soon, blocked or without a next step. */
const reviews = saying('reviews')

/** "My Google Tasks" are none of the app's, and "Renew GitHub" may well stand on a list of its own. */
export function isKeptHere({ list = '', what = '' }: Found, message: string): boolean {
  // "… and put the dentist in my Google Calendar" is said of something else.
  const ofIt = clausesOf(message).filter((clause) => wordsShared(clause, `${list} ${what}`) > 0)
  return namesOutside(what) || !namesOutside(ofIt.join(' ') || message)
}
