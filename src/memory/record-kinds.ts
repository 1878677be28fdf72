import { isAnswer, isOfApp } from '#chats/messages/latest-answer'
import type { Chat, Note } from '#core/records'
import { state } from '#core/state'
import { findMeant, findNearOrAny, isPlainlyMeant } from '#memory/find-record'
import { isLine, isList, linesFor } from '#memory/lists/lines-of-list'
import { holdsAll } from '#memory/notes/joins-note'
import { isSecretNote, liveNotes, titleOf } from '#memory/notes/notes'
import { keptFor, tellingWords } from '#memory/records-for-question'
import { holdsWords, searchForm, searchWords } from '#rules/language/words'
import { recordOf } from '#rules/record'
import { begunLarge, cut, oneLine } from '#rules/text'
import { eachSayingOf, sayingOf } from '#wishes/patterns'
import { is, type Mark, type Piece, said, says } from '#wishes/said'
import { thingsIn } from '#wishes/things'
import type { Found, Order, Unmet } from '#wishes/wish'

declare module '#wishes/intents' {
  interface Understanding {
    /** What was ordered of a record by a name that several have, or none. */
    whichRecord?: { name: string; way: string; text?: string | undefined }
    /** All of these kinds are to be deleted. */
    allRecords?: readonly Kind['name'][]
  }
}

/** The kinds of records that the user keeps, with all that can be ordered of one of them by its name. */

interface Titled {
  id: string
  title: string
}

/** Some ways need a text: the new name, the new day, the next step. */
type Ways<Change> = Readonly<Record<string, (text: string | undefined, id: string) => Change>>

export interface Kind {
  name: 'goal' | 'task' | 'note' | 'idea' | 'meeting'
  mark: Mark
  records(): readonly Titled[]
  /** Those that a model may be told of: none with a secret. */
  told?(): readonly Titled[]
  /** What it says, for whoever calls it by that. */
  textOf(id: string): string
  ways: Ways<unknown>
  order(id: string, way: string, text?: string): Order
  list: Order
}

type Changed<Name extends 'goal104' | 'tracked104' | 'idea105' | 'note105' | 'meeting105'> = NonNullable<Order[Name]>

function kind<Change extends object>(
  about: Omit<Kind, 'ways' | 'order'>,
  ways: Ways<Change>,
  order: (id: string, change: Change) => Order,
): Kind {
  return { ...about, ways, order: (id, way, text) => order(id, ways[way]!(text, id)) }
}

const noteOf = (id: string) => state.notes74.find((note) => note.id === id)!

/** On a list, each thing has its line. */
const added = (text = '', id: string) =>
  isList(noteOf(id)) && noteOf(id).text ? linesFor(thingsIn(text)) : begunLarge(text.trim())

const addToNote = (text: string | undefined, id: string): Changed<'note105'> => {
  const whole = withLineAnew(noteOf(id), text)
  return whole
    ? { action: 'update', note: id, text: whole }
    : { action: 'create', note: titleOf(noteOf(id)), text: added(text, id) }
}

/** "Put that in her note", for which a model has written its line once more, with what is new: it takes the place of the old one. Else empty. */
function withLineAnew(note: Note, text = ''): string {
  const lines = note.text.split('\n')
  const [old, ...others] = lines.filter((line) => line.trim().includes(' ') && holdsAll(text, line))
  if (old === undefined || others.length > 0 || isList(note) || isSecretNote(note)) return ''
  return lines.map((line) => (line === old ? begunLarge(text.trim()) : line)).join('\n')
}

const textOfGoal = (id: string) => state.goals104.list.find((goal) => goal.id === id)?.description ?? ''
const textOfIdea = (id: string) => state.ideas105.list.find((idea) => idea.id === id)?.body ?? ''

/** What is there stays, and what is added has a line of its own. */
const joined = (there: string, text = '') => [there.trim(), begunLarge(text.trim())].filter(Boolean).join('\n')

export const kinds: readonly Kind[] = [
  kind<Changed<'goal104'>>(
    {
      name: 'goal',
      mark: 'goal',
      records: () => state.goals104.list,
      textOf: textOfGoal,
      list: { intent: 'goal_action', goal104: { action: 'list' } },
    },
    {
      show: () => ({ action: 'show' }),
      delete: () => ({ action: 'delete' }),
      rename: (title) => ({ action: 'rename', title }),
      describe: (description) => ({ action: 'update_description', description }),
      add: (text, id) => ({ action: 'update_description', description: joined(textOfGoal(id), text) }),
      postpone: (timeframe) => ({ action: 'extend', timeframe }),
      step: (subgoal) => ({ action: 'add_subgoal', subgoal }),
      brief: () => ({ action: 'brief' }),
      reopen: () => ({ action: 'reopen' }),
    },
    (goal, change) => ({ intent: 'goal_action', goal104: { goal, ...change } }),
  ),
  kind<Changed<'tracked104'>>(
    {
      name: 'task',
      mark: 'task',
      records: () => state.tracked104.list,
      textOf: (id) => state.tracked104.list.find((task) => task.id === id)?.nextAction ?? '',
      list: { intent: 'tracked_action', tracked104: { action: 'list' } },
    },
    {
      show: () => ({ action: 'show' }),
      delete: () => ({ action: 'delete' }),
      rename: (title) => ({ action: 'rename', title }),
      log: (entry) => ({ action: 'log', entry }),
      add: (entry) => ({ action: 'log', entry }),
      describe: (entry) => ({ action: 'log', entry }),
      block: (entry) => ({ action: 'blocked', entry }),
      postpone: (due) => ({ action: 'reschedule', due }),
      reopen: () => ({ action: 'reopen' }),
    },
    (item, change) => ({ intent: 'tracked_action', tracked104: { item, ...change } }),
  ),
  kind<Changed<'note105'>>(
    {
      name: 'note',
      mark: 'notes',
      records: () => liveNotes(state.notes74),
      told: () => liveNotes(state.notes74).filter((note) => !isSecretNote(note)),
      // "The note with the wifi password" is known by what it holds, and by no part of the password itself.
      textOf: (id) => (isSecretNote(noteOf(id)) ? noteOf(id).text.replace(/\S*\d\S*/g, '') : noteOf(id).text),
      list: { intent: 'note_action', note105: { action: 'list' } },
    },
    {
      show: () => ({ action: 'read' }),
      delete: () => ({ action: 'trash' }),
      rename: (text) => ({ action: 'rename', text }),
      add: addToNote,
      describe: addToNote,
      move: (where) => ({ action: 'move', where }),
      copy: (where) => ({ action: 'copy', where }),
    },
    (note, change) => ({
      intent: 'note_action',
      note105: { note, ...change },
      ...(change.action === 'update' && { isWholeNote: true }),
    }),
  ),
  kind<Changed<'idea105'>>(
    {
      name: 'idea',
      mark: 'idea',
      records: () => state.ideas105.list,
      textOf: textOfIdea,
      list: { intent: 'idea_action', idea105: { action: 'list' } },
    },
    {
      show: () => ({ action: 'read' }),
      delete: () => ({ action: 'delete' }),
      rename: (text) => ({ action: 'rename', text }),
      add: (text, id) => ({ action: 'update', text: joined(textOfIdea(id), text) }),
      describe: (text) => ({ action: 'update', text }),
      build: () => ({ action: 'build' }),
      publish: () => ({ action: 'publish' }),
      unpublish: () => ({ action: 'unpublish' }),
      like: () => ({ action: 'feedback', feedback: 'like' }),
      dislike: () => ({ action: 'feedback', feedback: 'dislike' }),
    },
    (idea, change) => ({ intent: 'idea_action', idea105: { idea, ...change } }),
  ),
  kind<Changed<'meeting105'>>(
    {
      name: 'meeting',
      mark: 'meeting',
      records: () => state.meetings105.list,
      textOf: () => '',
      list: { intent: 'meeting_action', meeting105: { action: 'list' } },
    },
    { show: () => ({ action: 'recap' }), delete: () => ({ action: 'delete' }) },
    (meeting, change) => ({ intent: 'meeting_action', meeting105: { meeting, ...change } }),
  ),
]

export interface Hit extends Titled {
  kind: Kind
}

/**
 * The records that a name may mean, among all kinds that can take this order. Where it says what it is, as "the boiler note" does, only
 * those are meant, unless there is none.
 */
export function recordsCalled(name: string, way: string): Hit[] {
  const { there, ofKind } = recordsWith(name, way)
  if (isLatest(name) && ofKind.length > 0)
    return ofKind.toSorted((one, other) => other.changed - one.changed).slice(0, 1)
  const meant = (hits: readonly Hit[]) => findMeant(hits, name, ({ kind, id }) => kind.textOf(id))
  const found = (hits: readonly Hit[]) => {
    const all = meant(hits)
    if (way !== 'show' || says(name, 'list') || all.some(tellsAnything)) return all
    const telling = meant(hits.filter(tellsAnything))
    return telling.length > 0 ? telling : all
  }
  const named = found(ofKind)
  return named.length > 0 ? named : found(there)
}

/** The list "Fence paint" was cleared, and the note "Fence paint: Meadow 12" has the colour. */
const tellsAnything = ({ kind, id }: Hit): boolean => kind.name !== 'note' || noteOf(id).text.trim() !== ''

/** Where the name that an order gives a record isn't plainly that of one. */
export function unmetRecord(name: string, way: string, meant: (title: string) => Found): Unmet | null {
  const { there, ofKind } = recordsWith(name, way)
  const called = recordsCalled(name, way)
  const rivals = ofKind.length > 0 ? ofKind : there
  if (!name.trim() || isLatest(name) || isPlainlyMeant(called, rivals, name)) return null
  const told = kinds.flatMap((kind) => (Object.hasOwn(kind.ways, way) ? (kind.told ?? kind.records)() : []))
  const isTold = ({ id }: Titled) => told.some((one) => one.id === id)
  // No model picks another one for a note with a secret.
  if (!called.every(isTold)) return null
  const known = there.filter(isTold)
  return {
    names: [name],
    there: known.map(({ kind, id, title }) => ({ title, about: cut(oneLine(kind.textOf(id)), mostOfText) })),
    meant: ([title = name]) => meant(title),
  }
}
const mostOfText = 60

/** Those to ask about where no record is called like that. */
export function recordsNear(name: string, way: string): Hit[] {
  const { there, ofKind } = recordsWith(name, way)
  return findNearOrAny(ofKind.length > 0 ? ofKind : there, name, ({ kind, id }) => kind.textOf(id))
}

function recordsWith(name: string, way: string) {
  const there = kinds.flatMap((kind) =>
    Object.hasOwn(kind.ways, way)
      ? kind.records().map((one) => ({ kind, id: one.id, title: one.title, changed: changedAt(one) }))
      : [],
  )
  return { there, ofKind: there.filter(({ kind }) => says(name, kind.mark)) }
}

/**
 * Whoever only wants to see something gets what comes nearest: "the hallway colour" is in "Hallway paint: Egyptian Cotton". Nothing is
 * changed by that, and the answer names what it shows.
 */
function recordsMeant(name: string, way: string): Hit[] {
  const called = recordsCalled(name, way)
  if (called.length > 0 || way !== 'show') return called
  const words = tellingWords(name).filter((word) => !ofAnything.test(word))
  const weighed = kinds.flatMap((kind) =>
    kind.records().map(({ id, title }) => {
      const form = searchForm(`${title}\n${kind.textOf(id)}`)
      return { hit: { kind, id, title }, weight: words.filter((word) => holdsWords(form, searchWords(word))).length }
    }),
  )
  const most = Math.max(1, words.length / 2, ...weighed.map(({ weight }) => weight))
  return weighed.flatMap(({ hit, weight }) => (weight === most ? hit : []))
}

/** Many a thing has a number or a name. */
const ofAnything =
  /^(?:number|code|name|date|address|phone|nummer|datum|adresse|telefon|numero|codigo|nombre|fecha|direccion|telefono|indirizzo|codice|nome|endereco|telefone)s?$/

/** "The latest note", and not "the last will" */
const isLatest = (name: string) =>
  says(name, 'last') &&
  said(name).pieces.every((piece) => is(piece, 'little', 'last', 'own', 'end', ...kinds.map(({ mark }) => mark)))

function changedAt(record: Titled): number {
  const { at, updatedAt, createdAt } = recordOf(record)
  return Number(at ?? updatedAt ?? createdAt) || 0
}

/** What is ordered of the one that is meant. Of several the user is asked which, and where there is none they hear that. */
export function orderOf(name: string, way: string, text?: string): Order {
  const [only, ...others] = recordsMeant(name, way)
  // Of two with one name, the one that was worked on last is meant: no answer could tell them apart.
  const isOne = only && others.every(({ kind, title }) => kind === only.kind && title === only.title)
  if (isOne) return only.kind.order(only.id, way, text)
  return { intent: 'chat', whichRecord: { name, way, text } }
}

const leads = /[:：]|(?:,\s*)?(?<!\p{L})(?:(?:that|dass|que|che)(?!\p{L})|qu['’])/iu

/**
 * "Add to the boiler note: call Tom", "Schreib in die Notiz über Anna, dass sie Tulpen mag": the note that a text joins, where it would
 * else become a note of its own, or take the place of what stands there.
 */
export function noteToGrow(clause: string, chat?: Chat): Hit | undefined {
  const { pieces } = said(clause)
  // "In the plumber note that …" notes nothing down.
  const at = pieces.findIndex(
    (piece, place) => is(piece, 'notes') || (place > 1 && /^not(?:e|a|iz)\s/i.test(piece.text)),
  )
  const adds = (piece: Piece) => is(piece, 'put') || supplements.test(piece.text)
  if (at < 0 || !pieces.slice(0, at).some((piece) => adds(piece) || is(piece, 'keep', 'compose'))) return undefined
  if (pieces.some((piece) => is(piece, 'mend', 'repair') && !adds(piece))) return undefined
  const { start, text } = pieces[at]!
  const end = start + text.split(/\s/, 1)[0]!.length
  const lead = clause.slice(end).search(leads)
  const names = pieces.slice(0, at).flatMap((piece) => {
    const name = clause.slice(piece.end, lead < 0 ? clause.length : end + lead)
    if (!is(piece, 'onto', 'within') && !/^(?:zu[rm]?|ergänze?)$/i.test(piece.text)) return []
    return [thatNote.test(name.trim()) ? notesAtHand(chat) : recordsCalled(name, 'add')]
  })
  return names.find(({ length }) => length === 1)?.[0]
}
const supplements = /^ergänze?n?$/i

/** "Add to that note that …", and neither "to my notes" nor "to the boiler note" */
const thatNote = new RegExp(`^(?:${eachSayingOf('thatNote')})(?: (?:${sayingOf('too')}))*$`, 'iu')

/** "And add that the window won't close either", right after a note: it joins that one, in the columns of a model's order. */
export function addedToLast(clause: string, chat?: Chat): { what: string; way: string; text: string } | null {
  const [, text = ''] = addsThat.exec(clause.trim()) ?? []
  const isText = /\S\s+\S+\s+\S/.test(text) && !ontoSomething.test(text)
  if (!isText || !chat?.conv20?.lastUnderstanding20?.note105) return null
  const [hit, ...others] = notesAtHand(chat)
  if (!hit || others.length > 0 || isLine(hit.kind.textOf(hit.id))) return null
  return { what: hit.title, way: 'add', text: begunLarge(text) }
}
const addsThat = new RegExp(`^(?:(?:${sayingOf('opens')})[\\s,]+)*(?:${sayingOf('addsThat')})(.+)$`, 'iu')
/** "Add that song to the playlist" */
const ontoSomething = /(?:^|\s)(?:to|on|onto|into|in) (?:the|my|our|your|this|that)\s+\p{L}+\W*$/iu

/** The note that was kept or shown right before, or that the last question spoke of. */
export function notesAtHand(chat?: Chat): Hit[] {
  const { messages = [], conv20 } = chat ?? {}
  const before = messages.slice(
    0,
    messages.findLastIndex(({ role }) => role === 'user'),
  )
  const notes = liveNotes(state.notes74).filter((note) => !isSecretNote(note))
  const hits = recordsWith('', 'add').there.filter(({ id }) => notes.some((note) => note.id === id))
  const { note105 } = conv20?.lastUnderstanding20 ?? {}
  if (isOfApp(before.findLast(isAnswer) ?? {}) && note105) {
    const { note, action } = note105
    const named = hits.filter(({ id, title }) => note === id || note === title)
    const latest = hits.toSorted((one, other) => other.changed - one.changed).slice(0, 1)
    return named.length > 0 || action !== 'create' ? named : latest
  }
  const told = keptFor(before.findLast(({ role }) => role === 'user')?.content ?? '')
  return hits.filter(({ title }) => told.some((line) => line.startsWith(`Note "${title}"`)))
}
