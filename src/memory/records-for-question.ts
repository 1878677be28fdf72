import { late } from '#core/late'
import { type State, state } from '#core/state'
import { userZone } from '#core/zone'
import { holdsSecret } from '#memory/facts/compare-facts'
import { isLine } from '#memory/lists/lines-of-list'
import { dayInWords, dayNamed, todayKey104 } from '#memory/log/days'
import { lifeLog98List } from '#memory/log/life-log'
import { entryNamed, logToRead } from '#memory/log/life-sums'
import { recapParts } from '#memory/notes/meetings'
import { isSecretNote, liveNotes, titleOf } from '#memory/notes/notes'
import { courseFields } from '#memory/notes/study'
import {
  allThere,
  isOfOthers,
  known,
  mayHoldOthers,
  mayTellOfOthers,
  type Told,
  tellsOfFile,
  tellsOfOthers,
} from '#memory/of-others'
import { isInflected } from '#rules/language/titles'
import { excerpt103, holdsWords, searchForm, searchWords, wordsOf103 } from '#rules/language/words'
import { anyOf, listed } from '#rules/phrases'
import { cut } from '#rules/text'
import { partsIn } from '#rules/time/calendar'
import { periodIn } from '#rules/time/periods'
import { once } from '#rules/worked-out-once'
import { isQuestion, wantsWords } from '#wishes/answers'
import { folded, is, isFiller, type Piece, said, says } from '#wishes/said'

interface Kept {
  kind: string
  title: string
  about: string
  text: string
  isSecret?: true
  /** When it comes. */
  day?: string
}

const most = 3
const wholeLength = 400
/** In Korean, what two signs say has its endings behind it: “월세는” is “월세”. */
const isUnspaced = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u

/** What a file may bring of them. */
type Recorded = Pick<
  State,
  'notes74' | 'tracked104' | 'goals104' | 'ideas105' | 'meetings105' | 'studyShelf91' | 'feed104'
>

function* records(): Generator<Kept> {
  yield* recordsIn(state)
  for (const { text, name, nextTs } of openReminders())
    yield {
      ...{ kind: 'Reminder', title: text || name || '', text: '' },
      ...(nextTs ? { about: moment().format(nextTs), day: todayKey104(nextTs) } : { about: '' }),
    }
  // All others are told in every chat.
  for (const fact of state.facts) if (isOfOthers(fact)) yield { kind: 'Fact', title: fact, about: '', text: '' }
}

function* recordsIn({ notes74, tracked104, goals104, ideas105, meetings105 }: Recorded): Generator<Kept> {
  for (const note of liveNotes(notes74)) {
    const { text, isSecret } = note
    yield { kind: 'Note', title: titleOf(note), about: '', text, isSecret }
  }
  for (const { title, status, due, entries, nextAction } of tracked104.list) {
    const text = [nextAction, ...entries.slice(-3).map((entry) => entry.text)].join('\n')
    yield { kind: 'Task', title, about: [status, due && `due ${dayInWords(due)}`].filter(Boolean).join(', '), text }
  }
  for (const { title, description, status, timeframe, entries } of goals104.list) {
    const text = [description, ...entries.slice(-3).map((entry) => entry.text)].join('\n')
    yield {
      kind: 'Goal',
      title,
      about: [status, timeframe && `by ${dayInWords(timeframe)}`].filter(Boolean).join(', '),
      text,
    }
  }
  for (const { title, body } of ideas105.list) yield { kind: 'Idea', title, about: '', text: body }
  for (const meeting of meetings105.list.slice(0, 30)) {
    const text = recapParts(meeting)
      .map(([head, lines]) => `${head}: ${lines.join(' ')}`)
      .join('\n')
    yield { kind: 'Meeting', title: meeting.title, about: dayInWords(meeting.date), text }
  }
}

/** What the user reads before they say that it is theirs. */
export interface ToRead {
  title: string
  texts: string[]
}

function toRead(kept: Iterable<Kept>): ToRead[] {
  const groups = new Map<string, string[]>()
  for (const one of kept) {
    const { kind, title, about, text } = one
    const told = [title, about, isSecretNote(one) ? '' : text.trim()].filter(Boolean).join(' · ')
    groups.set(kind, [...(groups.get(kind) ?? []), told])
  }
  return Array.from(groups, ([kind, texts]) => ({ title: `${kind}s`, texts }))
}

/** What no list of records holds, and is told all the same. */
function* writtenIn({ studyShelf91, feed104 }: Recorded): Generator<Kept> {
  for (const { name, ...course } of studyShelf91.courses)
    yield { kind: 'Course', title: name, about: '', text: courseFields.map((field) => course[field]).join('\n') }
  for (const { title, body, kind } of feed104.posts)
    if (kind !== 'intro') yield { kind: 'Feed note', title, about: '', text: body }
}

export const recordsToRead = (all: Recorded): ToRead[] => toRead([...recordsIn(all), ...writtenIn(all)])

/** What a file has brought, and stands among the user's own since. */
export const broughtToRead = (): ToRead[] => [
  ...toRead([...records(), ...writtenIn(state)].filter(({ kind, title }) => holdsWordsOfFile(`${kind} ${title}`))),
  ...logToRead(lifeLog98List().filter(({ isOfFile }) => isOfFile)),
]

/** What the user keeps, and whether all of it is in their own words. What holds a password stays where it is. */
export function keptRecords(): { text: string; isOwn: boolean }[] {
  const kept = Array.from(records()).filter((one) => one.kind !== 'Fact' && !isSecretNote(one))
  // In a meeting others have spoken. Whoever asks for it knows that, unless its minutes are a stranger's. What stands in brackets at their end is
  // no place.
  const named = kept.flatMap(({ kind, title, text }) => {
    // What a file has brought is known by its kind and name: “Landlord” alone says little.
    if (kind !== 'Meeting') return { name: `${kind} ${title}`, text: `${title}\n${text}` }
    return mayHoldOthers(text) ? { name: '', text: `${title}\n${text}.` } : []
  })
  const facts = state.facts.map((text) => ({ name: '', text }))
  const courses = toldOfCourses().map(([name, text]) => ({ name, text }))
  const apps = longNames(state.jobShelf20).map((text) => ({ name: '', text }))
  return [...named, ...facts, ...courses, ...apps].map(({ name, text }) => ({
    text,
    isOwn: !mayHoldOthers(`${name}\n${text}`),
  }))
}

const toldOfCourses = () =>
  state.studyShelf91.courses.map(
    ({ name, ...course }) =>
      [`Course ${name}`, [name, ...courseFields.map((field) => course[field])].join('\n')] as const,
  )

export const ownRecords = (): string[] => keptRecords().flatMap(({ text, isOwn }) => (isOwn ? text : []))

/** What a model may be told of in other chats: the names of records also where it could change one. */
export function toldElsewhere(): Told {
  const named = Array.from(records()).flatMap(({ kind, title, text }): [string, string][] => {
    const isLong = title.trim().split(/\s+/).length >= leastWords
    return [[`${kind} ${title}`, `${title}\n${text}`], ...(isLong ? [[title, title] as [string, string]] : [])]
  })
  // A space is named in each of its chats.
  const spaces = Object.values(state.projects).flatMap(({ name }) => name ?? [])
  const former = state.formerFacts85.map(({ t }) => t)
  // What can be opened or asked about is named beside many a question.
  const listed = longNames([...state.jobShelf20, ...state.studyShelf91.courses])
  // Of the log, which may be long, and of the Feed only what a file has just brought.
  const hasFile = state.keptOfOthers.includes(allThere)
  const logged = hasFile ? lifeLog98List().flatMap(({ note }) => note || []) : []
  const posts = hasFile ? state.feed104.posts.map(({ title }) => title) : []
  const texts = [...spaces, ...state.facts, ...former, ...listed, ...logged, ...posts]
  return new Map([...named, ...toldOfCourses(), ...texts.map((text) => [text, text] as const)])
}
/** "Delete all notes" */
const leastWords = 3
const longNames = (named: readonly { name: string }[]) =>
  named.flatMap(({ name }) => (name.trim().split(/\s+/).length >= leastWords ? name : []))

/** Another device can't tell what a file has brought to this one. */
export const nameBrought = (): void => void known(toldElsewhere)

/** What is shown or told of the user's records, in a chat where it hasn't been said. In a meeting others have spoken. */
export function holdsOthers(told: string): boolean {
  const kept = told.replace(withoutCode, '')
  return (
    kept !== '' && kept !== secretNote && (/(?<!\p{L})Meeting "/u.test(kept) || mayTellOfOthers(kept, toldElsewhere))
  )
}

/** The same for what the app tells in its own words, where several sentences are no sign. */
export const holdsWordsOfOthers = (told: string): boolean => tellsOfOthers(told, toldElsewhere)

/** Whether this tells of what a file has brought that the user hasn't called their own. */
export const holdsWordsOfFile = (told: string): boolean => tellsOfFile(told, toldElsewhere)

type Reminders = ReturnType<NonNullable<typeof late.schedulerMirrorRead20>>
export const openReminders = (): Reminders =>
  (late.schedulerMirrorRead20?.() ?? []).filter(({ done, delivered }) => !done && !delivered)

/** They stand in nearly every sentence, and would bring along what nobody has asked for. */
const little = new Set(
  listed(`that, this, these, those, them, then, than, they, your, from, into, just, only, also, make, makes, made, want, wants, need, very, more,
    most, such, each, every, forget, remember, know, think, thing, things, help, good, best, because, before, after, again, always, never, other,
    should, could, would, while, where, whether, please, going, been, were, live, lives, work, works, write, read, today,
    dass, nicht, kein, keine, keinen, haben, habe, hatte, kann, kannst, oder, auch, wenn, nach, über, mein, meine, meinen, meinem, meiner, dein, deine,
    mich, dich, sich, sein, seine, sind, wurde, würde, möchte, will, dann, mehr, weil, damit, machen, mache, mach, vergiss, gibt, sehr, alle, alles,
    para, pero, este, esto, eso, quiero, tengo, puedo, sobre, cuando, donde, porque, todo, todos, algo,
    pour, avec, dans, cette, mais, nous, suis, veux, peux, tout, tous, être`),
)

/** The telling words of a question. Where no blanks part them, two signs at a time. */
export function tellingWords(question: string): string[] {
  const words = wordsOf103(question).flatMap((word) =>
    isUnspaced.test(word)
      ? Array.from({ length: Math.max(0, word.length - 1) }, (_, at) => word.slice(at, at + 2))
      : word,
  )
  return [...new Set(words)].filter(
    (word) => (word.length >= 4 || isUnspaced.test(word)) && !isFiller(word) && !little.has(word),
  )
}

const secretNote =
  'A note that may answer this holds a password, so you are not told it. Say that it stands in Settings under Memory, in the notes.'

/** "Mrs Okafor, 14 Elm Close, gate code": all that was said beside a code is its title. */
const besideSecret = ({ title }: Kept) => `Note "${title}"${withoutCode}`
const withoutCode =
  ' (without its code or password, which you are not told. Asked for that, say that it stands in Settings under Memory, in the notes)'

const agenda = new RegExp(
  `${
    anyOf(
      `what do i have to do, what do i need to do, what should i do today, what's on my plate, what is due, what's due, what is left to do, my day,
      my week, my agenda, my to-dos, muss ich heute, muss ich noch, muss ich diese woche, steht heute an, steht an, liegt an, ist fällig,
      what am i tracking, what are you tracking, what do you track, was verfolge ich, was verfolgst du, was behältst du für mich im auge,
      qué tengo que hacer, qué tengo pendiente, qué estás siguiendo, que dois-je faire, cosa devo fare`,
    ).source
  }|今天要做什么|要做什么|今日の予定`,
  'i',
)
/** "What do I still have to do?" */
const still = /\s(?:still|aún|todavía|encore|ancora|ainda)\s/giu
const mostTasks = 8
const moment = once(() => new Intl.DateTimeFormat(undefined, { dateStyle: 'medium', timeStyle: 'short' }))

/** What waits to be done, what is due first at the top. */
function openTasks(): string[] {
  const last = '9999'
  const tasks = [
    ...state.tracked104.list
      .filter(({ status }) => status !== 'done')
      .map(({ title, due }) => ({ kind: 'Task', title, due })),
    ...state.goals104.list
      .filter(({ status }) => status === 'active')
      .map(({ title, timeframe }) => ({ kind: 'Goal', title, due: timeframe })),
  ].sort((one, other) => (one.due || last).localeCompare(other.due || last))
  return [
    ...tasks
      .slice(0, mostTasks)
      .map(({ kind, title, due }) => `${kind} "${title}"${due && ` (due ${dayInWords(due)})`}`),
    ...openReminders()
      .slice(0, mostTasks)
      .map(({ text, name, nextTs }) => `Reminder "${text || name}"${nextTs ? ` (${moment().format(nextTs)})` : ''}`),
  ]
}

/** "Sum up my day", "com'è andata la mia giornata?", and not "a summary of today's news" */
const ownDay = anyOf(
  `my day, the day, mein tag, meinen tag, meines tages, den tag, des tages, mi día, el día, del día, ma journée, la journée, mia giornata,
  la giornata, della giornata, meu dia, o dia, do dia`,
  'i',
)
const ownWeek = anyOf(
  `my week, the week, meine woche, meiner woche, die woche, der woche, mi semana, la semana, ma semaine, la semaine, mia settimana,
  la settimana, della settimana, minha semana, a semana, da semana`,
  'i',
)
const howItWas = anyOf("how was, wie war, wie lief, cómo fue, comment était, com'è andata, com'era, como foi", 'i')

/** What was counted in the day or week that is to be summed up: by the evening, a model may have the morning no more before it. */
function countedThen(question: string): string[] | null {
  const span = ownWeek.test(question) ? 'this week' : ownDay.test(question) ? 'today' : ''
  if (!span || !(says(question, 'read', 'recap') || howItWas.test(question))) return null
  const today = partsIn(Date.now(), userZone())
  const { from, to } = periodIn(question, today) ?? periodIn(span, today)!
  const those = lifeLog98List().filter(({ date }) => date >= from && date <= to)
  return those.slice(-mostCounted).map((entry) => `Logged ${dayInWords(entry.date)}: ${entryNamed(entry)}`)
}
const mostCounted = 20

/** "What's left to get?" has no word that stands on the list. */
const toBuy = anyOf(
  `left to get, left to buy, need to get, need to buy, have to buy, got to buy, need from the shop, noch kaufen, noch besorgen, noch einkaufen,
  falta comprar, falta por comprar, tengo que comprar, hay que comprar, reste à acheter, faut acheter, dois acheter, da comprare, devo comprare,
  preciso comprar, preciso de comprar`,
  'i',
)
const shoppingLists = () =>
  liveNotes(state.notes74)
    .filter((note) => isLine(note.text) && says(titleOf(note), 'shopping') && !isSecretNote(note))
    .map((note) => `Note "${titleOf(note)}": ${cut(note.text, wholeLength).replace(/\s*\n\s*/g, ' / ')}`)

const aims = new RegExp(
  `${
    anyOf(
      `my goals, meine ziele, meiner ziele, meinen zielen, mis metas, mis objetivos, mes objectifs, i miei obiettivi, minhas metas,
      meus objetivos`,
    ).source
  }|我的目标|私の目標`,
  'i',
)

/** "How is my reading goal going?", "Wie steht es um mein Leseziel?": none of its words needs to stand in "Read 12 books". */
function asksForGoal(question: string): boolean {
  if (!isQuestion(question) && !says(question, 'show', 'tell')) return false
  const { pieces } = said(question)
  const isGoal = (piece: Piece) => is(piece, 'goal') || compoundGoal.test(piece.text)
  return pieces.some((piece, at) => {
    const near = is(piece, 'own') ? pieces.slice(at + 1, at + 1 + mostBetween) : []
    const goal = near.findIndex(isGoal)
    return goal >= 0 && !near.slice(0, goal).some((one) => is(one, 'little', 'end'))
  })
}
const compoundGoal = /\p{L}(?<!reise|urlaubs|ausflugs|wander)ziele?$/iu
const mostBetween = 4
const mostGoals = 12
const mostNotes = 3

/** How far each goal has come, for whoever asks for all of them. */
function goalsInShort(): string[] {
  const goals = state.goals104.list.filter(({ parentId }) => !parentId)
  if (goals.length === 0) return ['The user has saved no goals yet.']
  return goals.slice(0, mostGoals).map(({ id, title, status, timeframe, entries }) => {
    const subgoals = state.goals104.list.filter(({ parentId }) => parentId === id)
    const reached = subgoals.filter((one) => one.status !== 'active').length
    const notes = entries.slice(-mostNotes).map(({ at, text }) => `${moment().format(at)}: ${cut(text, 200)}`)
    const about = [
      status,
      timeframe && `by ${dayInWords(timeframe)}`,
      subgoals.length > 0 && `${reached} of ${subgoals.length} subgoals`,
    ]
    return [`Goal "${title}" (${about.filter(Boolean).join(', ')})`, ...notes].join('; ')
  })
}

/**
 * What the user keeps that a question speaks of, as short lines. Whoever has written down when the plumber comes asks for
 * it as anybody would, and a model that doesn't know it makes something up. What holds a password stays here.
 */
export function keptFor(question: string): string[] {
  const counted = countedThen(question)
  if (counted) return [...counted, ...openTasks()].filter((line) => !holdsSecret(line))
  const lists = toBuy.test(question) && wantsWords(question) ? shoppingLists() : []
  if (lists.length > 0) return lists
  const isOfDays =
    agenda.test(question.replace(still, ' ')) || (says(question, 'agenda') && says(question, 'time', 'when'))
  const all = isOfDays ? openTasks() : aims.test(question) ? goalsInShort() : null
  if (all) return all.filter((line) => !holdsSecret(line))
  const found = recordsFor(question)
  if (state.goals104.list.length === 0 || !asksForGoal(question)) return found
  return [...goalsInShort().filter((line) => !holdsSecret(line)), ...found.filter((line) => !line.startsWith('Goal "'))]
}

/** "Mrs Whitfields cat" is "Mrs Whitfield's", and many type "jabon" for "jabón". */
const isForm = (there: string, word: string): boolean =>
  there === folded(word) || (word.length > leastForm && there.length >= leastForm && isInflected(there, folded(word)))
const leastForm = 4

interface Hits {
  hits: { record: Kept; found: string[] }[]
  /** What was looked for. */
  words: string[]
  day: string
}

function hitsFor(question: string): Hits {
  const words = tellingWords(question)
  // The vet, the dog and the gym are short, and stand in many a text by chance: only a title is known by them.
  const short = wordsOf103(question).filter((word) => word.length === 3 && !isFiller(word) && !little.has(word))
  // "What time is the doctor tomorrow?" asks for what comes then, though that may be called "Dra. Paz".
  const day = isQuestion(question) ? dayNamed(question) : ''
  const wanted = [...words, ...short, ...(day ? [day] : [])]
  if (wanted.length === 0) return { hits: [], words: [], day }
  const all = Array.from(records(), (record) => {
    const form = searchForm(`${record.title}\n${record.text}`)
    const title = wordsOf103(record.title)
    const there = [...new Set(wordsOf103(folded(form)))]
    const isThere = (word: string) => holdsWords(form, searchWords(word)) || there.some((one) => isForm(one, word))
    const isThen = record.day !== undefined && record.day === day
    return {
      record,
      found: [...words.filter(isThere), ...short.filter((word) => title.includes(word)), ...(isThen ? [day] : [])],
    }
  })
  return { hits: all.filter(({ found }) => found.length > 0), words: wanted, day }
}

/** "When is the dentist?", where no model is connected: what all of its words are found in, as the user reads it. */
export function keptAsAsked(question: string): string[] {
  const { hits, words } = hitsFor(question)
  const isWhole = ({ record, found }: (typeof hits)[number]) =>
    found.length === words.length && !isSecretNote(record) && !record.isSecret
  return hits.filter(isWhole).map(({ record: { title, about, text } }) => {
    const more =
      text.trim() && text.trim() !== title ? `: ${cut(text.replace(/\s*\n\s*/g, ' / ').trim(), wholeLength)}` : ''
    return [title + more, about].filter(Boolean).join(' · ')
  })
}

function recordsFor(question: string): string[] {
  const { hits, day } = hitsFor(question)
  const mayBeTold = hits.filter(({ record }) => !isSecretNote(record))
  if (mayBeTold.length === 0 && hits.length > 0) {
    const titled = hits.filter(({ record, found }) => {
      const title = searchForm(record.title)
      return record.isSecret && !holdsSecret(record.title) && found.some((word) => holdsWords(title, searchWords(word)))
    })
    return titled.length > 0 ? titled.slice(0, most).map(({ record }) => besideSecret(record)) : [secretNote]
  }
  return mayBeTold
    .sort((one, other) => other.found.length - one.found.length)
    .filter(({ found }, at) => at < (day && found.includes(day) ? mostTasks : most))
    .map(({ record: { kind, title, about, text }, found }) => {
      const said = text.length <= wholeLength ? text : found.map((word) => excerpt103(text, word)).join(' … ')
      const head = `${kind} "${title}"${about && ` (${about})`}`
      return said.trim() && said.trim() !== title ? `${head}: ${said.replace(/\s*\n\s*/g, ' / ').trim()}` : head
    })
}
