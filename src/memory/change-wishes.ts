import type { Note } from '#core/records'
import { state } from '#core/state'
import { userZone } from '#core/zone'
import { entriesThere, entryAtHand, entryCalled, entryNamedIn, hasJustLogged } from '#memory/entry-meant'
import { findRecords, unmetAmong } from '#memory/find-record'
import { countsForGoal, entryOf, goalsOpen, progressIn, progressOf, tellsHowFar } from '#memory/goals/goal-progress'
import { corrected, numbers, withTeller, withTheRest, wordsOf } from '#memory/lists/correct-line'
import { isList } from '#memory/lists/lines-of-list'
import { type LifeEntry, lifeLog98List } from '#memory/log/life-log'
import {
  headOf,
  lineAbout,
  lineMeant,
  lineNear,
  lineOfNoteCalled,
  lineSaidAnew,
  type Part,
  type Place,
  partNamed,
} from '#memory/notes/line-of-note'
import { isSecretNote, liveNotes, titleOf } from '#memory/notes/notes'
import { recordChange } from '#memory/record-changes'
import { noteToGrow, recordsCalled, unmetRecord } from '#memory/record-kinds'
import { timesIn } from '#rules/asks/reminder-asks'
import { contentWords104, wordsShared } from '#rules/language/titles'
import { amountsIn } from '#rules/records/amounts'
import { begunLarge } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { dayNamedIn, withoutDates } from '#rules/time/periods'
import { saysNo } from '#wishes/answers'
import { says } from '#wishes/said'
import type { Found, Order, Wish } from '#wishes/wish'

/** What becomes of records that are there: progress of a goal, the new code in a note, a run that was none. */

const changes =
  /^(?:please |bitte |por favor,? |hey |no,? )*(?:change|update|correct|set|ändere?|korrigiere?|cambia|corrige|change|corriges?|cambia)\s+(?<what>.{3,80}?)\s+(?:to|into|auf|in|zu|a|por|en|à)\s+(?<text>\d+(?:[.,:]\d+)*)[\s.!]*$/iu

/** "Change the boiler code to 4472", where one note holds one such number. */
function correctionIn(clause: string): Order | null {
  const { what = '', text = '' } = changes.exec(clause.trim())?.groups ?? {}
  const place = what ? lineAbout(what) : null
  return place && place.line.match(numbers)?.length === 1 ? corrected(place, text, clause) : null
}

const mostNotes = 8
const notesThere = () =>
  liveNotes(state.notes74)
    .filter((note) => !isSecretNote(note) && !isList(note))
    .slice(0, mostNotes)
    .map(titleOf)

const takesOut = /^(?:take|delete|remove|out)/
const isThereLog = () => lifeLog98List().length > 0

/** "No, four", "Petrol was 21" */
const tellsNumber = (text: string) => amountsIn(text).length > 0 && says(text, 'mend', 'no', 'not', 'been')

/** "Emil wears size 32", of "Emil wears size 29": most of its words stay. */
function isSaidAnew(fact: string, now: string): boolean {
  const [there, said] = [fact, now].map((text) => wordsOf(text.toLowerCase()).map(([word]) => word)) as [
    string[],
    string[],
  ]
  return there.filter((word) => said.includes(word)).length * 2 > Math.max(there.length, said.length)
}

const mostOfEntry = 6

/** "Mrs Adams is on the fourth floor", of the note with her door code: no model is told that one, so it may call it like another note with her name. */
const secretMeant = (said: string, { note, line }: Place): Note | undefined => {
  const notes = liveNotes(state.notes74)
  const title = notes.find(({ id }) => id === note.id)?.title ?? ''
  const there = wordsShared(`${title} ${line}`, said)
  return notes.find((one) => isSecretNote(one) && wordsShared(titleOf(one), said) > there)
}

/** The one fact that is known of it. */
function factCalled(what: string): string | undefined {
  const words = [...contentWords104(what)]
  const facts = state.facts.filter((fact) => words.length > 0 && words.every((word) => contentWords104(fact).has(word)))
  return facts.length === 1 ? facts[0] : undefined
}

/** "Run 8 km", of the goal to run 10: to a model, what a goal or a task is called is a note as well. */
function calledAnew(what: string, text: string): Order | null {
  const [only, ...others] = text ? recordsCalled(what, 'rename') : []
  if (!only || others.length > 0 || only.kind.name === 'note') return null
  const { kind, id, title } = only
  const isPlain = title.match(numbers)?.length === 1 && text.match(numbers)?.length === 1
  // "8 km"
  if (isPlain && /^\S+(?:\s\p{L}+)?$/u.test(text.trim()))
    return kind.order(id, 'rename', title.replace(numbers, text.match(numbers)![0]))
  const isSame = wordsShared(title, text) * 2 > contentWords104(title).size
  return isSame ? kind.order(id, 'rename', begunLarge(withTheRest(title, text))) : null
}

/** What stands around it stays. “Bella’s owner: 07700 …”, for “Pugs’ owner: 07700 …”, brings its own name along, and “Tom: 0770 …” none for all “Numbers: ”. */
function exchangedPart({ note, line, start, end }: Part, what: string, text: string): Order {
  const head = headOf(line)
  const from = headOf(text) && start === head.length && wordsShared(what, head) > 0 ? 0 : start
  const now = line.slice(0, from) + (from === 0 ? begunLarge(text.trim()) : text.trim()) + line.slice(end)
  return {
    intent: 'note_action',
    note105: { action: 'update', note: note.id, text: note.text.replace(line, () => now) },
    isWholeNote: true,
  }
}

/** Which line it is, and what it says from now on, is known to the letter. */
function exactLine(there: string, text: string, from?: string): Order {
  const note = liveNotes(state.notes74).find((one) => one.text.split('\n').includes(there))
  if (!note) return { intent: 'chat' }
  const note105 = { action: 'update' as const, note: note.id, text: note.text.replace(there, () => text) }
  return withTeller({ intent: 'note_action', note105, isWholeNote: true }, { note, line: there }, from)
}

const isTitle = (what: string) =>
  recordsCalled(what, 'rename').some(({ title }) => title.toLowerCase() === what.trim().toLowerCase())

export const changeWishes: Wish[] = [
  recordChange,
  {
    name: 'progress',
    tellsAll: () => true,
    told: { goal: 'goal that is there', what: 'what was done for it' },
    pointsTo: 'goal',
    quotes: () => ['what'],
    isThere: () => state.goals104.list.some(({ status }) => status === 'active'),
    names: () => goalsOpen().map(({ title }) => title),
    // "10 now!!" tells how far it is, which a model puts into words of its own.
    namesItself: (message) => amountsIn(message).length > 0,
    offer: 'Add it to the goal',
    unmet: (found) => unmetAmong(found.goal ?? '', goalsOpen(), (goal) => ({ ...found, goal })),
    signs: ['goal put', 'goal count', 'goal amount'],
    isNear: (chat, message) => countsForGoal(message) || tellsHowFar(message, chat),
    isStated: (_, clause) => countsForGoal(clause),
    sure: ['*'],
    isSure: (_, clause) => progressIn(clause) !== null,
    order: ({ goal = '', what = '' }, clause) =>
      (goal ? null : progressIn(clause)) ?? progressOf(goal, what || entryOf(goal, clause)),
  },
  {
    name: 'correct',
    told: { what: 'what a note is about', text: 'what it is to say now' },
    pointsTo: 'what',
    quotes: () => ['text'],
    isThere: () => liveNotes(state.notes74).length > 0,
    names: notesThere,
    offer: 'Change the note',
    isNear: (chat, message) => !chat.build && says(message, 'move', 'repair', 'mend') && lineNear(message) !== null,
    hint: (message) => `The note says: ${lineNear(message)?.line ?? ''}`,
    sure: ['*'],
    isSure: (_, clause, chat) => !chat?.build && correctionIn(clause) !== null,
    unmet(found, clause) {
      const { what = '', text } = found
      const isThere =
        !text ||
        calledAnew(what, text) ||
        correctionIn(clause) ||
        lineAbout(what) ||
        lineSaidAnew(text) ||
        lineMeant(what, clause) ||
        entryCalled(what) ||
        factCalled(what)
      // Only notes are copied, and no goal says anything else now.
      return isThere ? null : unmetRecord(what, 'copy', (title) => ({ ...found, what: title }))
    },
    order({ text, there, ...found }: Found, clause, chat) {
      if (there && text) return exactLine(there, text, found.place)
      const grown = text ? noteToGrow(clause, chat) : undefined
      if (grown) return grown.kind.order(grown.id, 'add', text)
      const { what = '' } = found
      const part = text ? partNamed(what, text) : null
      if (part) return withTeller(exchangedPart(part, what, text!), part, found.place)
      const place = text
        ? (lineAbout(what) ?? lineOfNoteCalled(what, text) ?? lineSaidAnew(text) ?? lineMeant(what, clause))
        : null
      const secret = place && secretMeant(`${what} ${text}`, place)
      if (secret) return { intent: 'note_action', note105: { action: 'update', note: secret.id, text } }
      // "The plumber comes on Tuesday" leaves the task to call him.
      const title = text && (!place || isTitle(what)) ? calledAnew(what, text) : null
      if (title) return title
      if (place) return withTeller(corrected(place, text!, clause, what), place, found.place)
      // "No, four": a model that knows the order for notes takes it for the log as well.
      const isNote = findRecords(liveNotes(state.notes74), what).length > 0
      // A whole line of a note is no other number of what was logged.
      const isNumber = text && amountsIn(text).length > 0 && text.split(/\s+/).length <= mostOfEntry
      const entry = isNumber && !isNote ? entryCalled(what) : undefined
      if (entry) return { intent: 'log_action', life98: { action: 'change', what: entry.id, text } }
      const correction = correctionIn(clause)
      // "I do eat fish though", of "Is a vegetarian": to a model, what is remembered is a note as well.
      const fact = text && !correction && !isNote ? factCalled(what) : undefined
      if (fact) {
        const now = begunLarge(withTheRest(fact, text!))
        // "June 15" takes the place of the 14th, and whoever eats fish may be a vegetarian all the same.
        const isOther = now.toLowerCase() === text!.toLowerCase() && !isSaidAnew(fact, now)
        const former = isOther ? {} : { former: fact }
        const what = found.place ? `${now} (${found.place})` : now
        return { intent: 'chat', memory: { action: 'remember', what, ...former } }
      }
      return correction ?? { intent: 'note_action', note105: { action: 'update', note: what, text } }
    },
  },
  {
    name: 'entry',
    told: { what: 'entry of the log of the day, such as: last run', way: 'change to what, or take out' },
    pointsTo: 'what',
    isThere: isThereLog,
    // "Never mind", said of something else, takes nothing out that was logged long before.
    isPossible: ({ way = '' }, message, chat) => !takesOut.test(way) || hasJustLogged(chat) || !saysNo(message),
    names: entriesThere,
    // "My watch says 7": which entry that is a model tells by a word of its own.
    namesItself: isThereLog,
    isHarmless: () => true,
    offer: 'Change the log',
    signs: ['count take', 'count drop', 'count undo', 'take did', 'drop did'],
    // "Petrol was 21" may put right what was logged just now.
    isNear: (chat, message) => hasJustLogged(chat) && tellsNumber(message),
    sure: ['*'],
    isSure: (_, clause, chat) =>
      (says(clause, 'take', 'drop') && says(clause, 'count') && entryCalled(clause) !== undefined) ||
      entryAtHand(clause, chat) !== null,
    needsNoOrder: (_, clause, chat) => entryAtHand(clause, chat) !== null,
    unmet(found, clause, chat) {
      const { what = '' } = found
      const isThere = !what || hasJustLogged(chat) || entryAtHand(clause, chat) || entryCalled(`${what} ${clause}`)
      return isThere
        ? null
        : {
            names: [what],
            there: entriesThere().map((title) => ({ title })),
            meant: ([entry = what]) => ({ ...found, what: entry }),
          }
    },
    // The number was said, or it is nothing to be changed.
    isStated: (_, clause) => tellsNumber(clause),
    order({ what = '', way = '' }, clause, chat) {
      const atHand = entryAtHand(clause, chat)
      const meant = atHand ?? entryNamedIn(what, clause)
      const isTaken = way ? takesOut.test(way) : says(clause, 'take', 'drop') || amountsIn(clause).length === 0
      const isChange = atHand !== null || !isTaken
      const anew = isChange ? measuredAnew(meant, way, clause) : ''
      if (anew) return { intent: 'log_action', life98: { action: 'log', text: anew } }
      // "Sorry, 26", right after petrol: a model may call that "fuel".
      const name = meant?.id ?? (hasJustLogged(chat) ? '' : what)
      const life98 = isChange
        ? { action: 'change' as const, what: name, text: way }
        : { action: 'delete' as const, what: name }
      return { intent: 'log_action', life98 }
    },
  },
]

/** "89.4 today", a week after "weight 90.1", and "yesterday 74.8", right after today's, change nothing that was so then. */
function measuredAnew(meant: LifeEntry | undefined, way: string, clause: string): string {
  const now = partsIn(Date.now(), userZone())
  const isToday = timesIn(clause).some(({ said }) => said.plusDays === 0)
  const day = isToday ? now : dayNamedIn(clause, now)
  const isOfOther = meant?.kind === 'health' && day !== null && meant.date !== dayText(day)
  // "That was on 3 December" puts the day right.
  const [amount = ''] = /\d.*/su.exec(withoutDates(way)) ?? []
  return isOfOther && amount && !says(clause, 'mend', 'no', 'not', 'move') ? `${meant.metric} ${amount}` : ''
}
