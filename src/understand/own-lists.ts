import { state } from '#core/state'
import { userZone } from '#core/zone'
import { findRecords } from '#memory/find-record'
import { liveNotes } from '#memory/notes'
import { courseNamed } from '#memory/study'
import { pointsBack } from '#rules/asks/pointing'
import { timeIn } from '#rules/asks/reminder-asks'
import { begunLarge, oneLine, textOf } from '#rules/text'
import { dayText, partsIn } from '#rules/time/calendar'
import { ruleArgumentsOf } from '#rules/time/spoken-time'
import type { Understanding } from '#wishes/intents'

type Wish = Pick<Understanding, 'intent'> & Partial<Pick<Understanding, 'note105' | 'tracked104'>>

/** "Add milk to my shopping list": what goes where, as people say it. Such a list is a note with a line for each thing. */
const adding = [
  /^(?:please\s+)?(?:add|put)\s+(?<what>.{1,200}?)\s+(?:to|on|onto)\s+(?:my|the|our)\s+(?<list>(?:[\p{L}\p{N}'-]+\s+){0,3}list)$/iu,
  /^(?:bitte\s+)?(?:setze?|schreibe?|packe?|tue?|nimm)\s+(?:bitte\s+)?(?<what>.{1,200}?)\s+auf\s+(?:die|meine|unsere)\s+(?<list>[\p{L}-]*liste)$/iu,
  /^(?:por favor,?\s+)?(?:añade|agrega|pon|apunta|anota)\s+(?<what>.{1,200}?)\s+(?:a|en)\s+(?:la|mi|nuestra)\s+(?<list>lista(?:\s+\p{L}+){0,4})$/iu,
  /^(?:ajoute|mets|note)\s+(?<what>.{1,200}?)\s+(?:à|sur|dans)\s+(?:la|ma|notre)\s+(?<list>liste(?:\s+\p{L}+){0,4})$/iu,
  /^(?:请)?(?:把)?(?<what>.{1,100}?)(?:添加到|加到|加进|加入|写到)(?:我的)?(?<list>.{0,10}(?:清单|列表|单子))(?:里|中|上)?$/u,
]
const removing = [
  /^(?:please\s+)?(?:remove|delete|take|cross|strike)\s+(?<what>.{1,200}?)\s+(?:from|off)\s+(?:my|the|our)\s+(?<list>(?:[\p{L}\p{N}'-]+\s+){0,3}list)$/iu,
  /^(?:bitte\s+)?(?:streiche?|nimm|lösche?)\s+(?<what>.{1,200}?)\s+von\s+(?:der|meiner|unserer)\s+(?<list>[\p{L}-]*liste)$/iu,
  /^(?:quita|borra|tacha)\s+(?<what>.{1,200}?)\s+de\s+(?:la|mi|nuestra)\s+(?<list>lista(?:\s+\p{L}+){0,4})$/iu,
]
const reading = [
  /^(?:what(?:'s| is)\s+on|show(?:\s+me)?|read(?:\s+me)?)\s+(?:my|the|our)\s+(?<list>(?:[\p{L}\p{N}'-]+\s+){0,3}list)$/iu,
  /^(?:was\s+steht\s+auf|zeige?(?:\s+mir)?)\s+(?:der|die|meiner|meine|unserer|unsere)\s+(?<list>[\p{L}-]*liste)$/iu,
  /^(?:qué\s+hay\s+en|muéstrame|muestra)\s+(?:la|mi|nuestra)\s+(?<list>lista(?:\s+\p{L}+){0,4})$/iu,
]

/** What is to be done is no note: it's a task, with its day, and can be ticked off. */
const tasks =
  /^(?:to-?\s?dos?|tasks?|(?:to-?\s?do|task)s?[- ]?list|aufgaben(?:liste)?|to-?do-?liste|tareas|lista de tareas|tâches|liste de tâches|任务|待办(?:事项)?|(?:任务|待办(?:事项)?)(?:清单|列表))$/i
const addingTask = [
  /^(?:please\s+)?(?:add|put)\s+(?<what>.{1,200}?)\s+(?:to|on|onto|in)\s+my\s+(?:tasks|to-?\s?dos?)$/iu,
  /^(?:bitte\s+)?(?:setze?|schreibe?|füge?|packe?)\s+(?:bitte\s+)?(?<what>.{1,200}?)\s+(?:zu|auf|in)\s+(?:meinen?|die|den)\s+(?:aufgaben|to-?dos?)(?:\s+hinzu)?$/iu,
  /^(?:por favor,?\s+)?(?:añade|agrega|pon)\s+(?<what>.{1,200}?)\s+(?:a|en)\s+mis\s+tareas$/iu,
  /^(?:请)?(?:把)?(?<what>.{1,100}?)(?:添加到|加到|加进|加入|写到)(?:我的)?(?:任务|待办)(?:里|中)?$/u,
  /^(?:new task|neue aufgabe|nueva tarea|nouvelle tâche|新任务)\s*[:：]\s*(?<what>\S.{0,200})$/iu,
]

/** "Add to my biology notes: …", for a course that is there. */
const studying = [
  /^(?:please\s+)?(?:add|save|put|write)\s+(?:this\s+)?(?:to|in|into)\s+my\s+(?<list>.{1,100}?)\s+(?:course\s+)?notes\s*[:,]\s*(?<what>[\s\S]{1,9999})$/i,
  /^(?:bitte\s+)?(?:schreib|notier|ergänz)\S*\s+(?:das\s+)?(?:in|zu|bei)\s+(?:meine[nr]?|die|den)\s+(?<list>.{1,100}?)[-\s]*(?:notizen|mitschrift|aufzeichnungen)\s*[:,]\s*(?<what>[\s\S]{1,9999})$/i,
  /^(?:añade|apunta|anota)\s+(?:a|en)\s+mis\s+(?:apuntes|notas)\s+de\s+(?<list>.{1,100}?)\s*[:,]\s*(?<what>[\s\S]{1,9999})$/i,
  /^(?:ajoute|note|écris)\s+(?:à|dans)\s+mes\s+notes\s+(?:de\s|du\s|d')\s*(?<list>.{1,100}?)\s*[:,]\s*(?<what>[\s\S]{1,9999})$/i,
]

export function studyTurn(text: string): Wish | null {
  const { what, list = '' } = groupsOf(studying, text.trim())
  const course = courseNamed(state.studyShelf91, list)
  return what && course && !pointsBack(what)
    ? { intent: 'note_action', note105: { action: 'create', course: course.name, text: what } }
    : null
}

/** Something goes on a list, and its name stands further up. */
export function listsWhatWasSaid(text: string): boolean {
  const { what } = groupsOf([...adding, ...addingTask], plain(text))
  return what !== undefined && pointsBack(what)
}

const plain = (text: string) => text.replaceAll('’', "'").replace(/^[¿¡\s]+|[\s.!?。？！]+$/g, '')

/** Null for what is no such order, and for a list that isn't there to be read or shortened. */
export function listTurn(text: string): Wish | null {
  const said = plain(text)
  if (listsWhatWasSaid(said)) return null
  const { what, list } = groupsOf(adding, said)
  const task = groupsOf(addingTask, said).what ?? (list && isOfTasks(list) ? what : undefined)
  if (task) return { intent: 'tracked_action', tracked104: { action: 'create', ...dated(task) } }
  if (what && list) {
    const note = noteNamed(list)?.title ?? begunLarge(list)
    const text = thingsIn(what)
      .map((thing) => `- ${thing}`)
      .join('\n')
    return { intent: 'note_action', note105: { action: 'create', note, text } }
  }
  const asked = groupsOf(reading, said).list
  if (asked && isOfTasks(asked)) return { intent: 'tracked_action', tracked104: { action: 'list' } }
  const shown = noteNamed(asked)
  if (shown) return { intent: 'note_action', note105: { action: 'read', note: shown.id } }
  const gone = groupsOf(removing, said)
  const note = noteNamed(gone.list)
  const lines = note?.text.split('\n') ?? []
  const left = lines.filter((line) => line.replace(/^- /, '').trim().toLowerCase() !== gone.what?.toLowerCase())
  if (!note || left.length === lines.length) return null
  const rest = left.join('\n').trim()
  return { intent: 'note_action', note105: { action: 'update', note: note.id, text: rest } }
}

const and = /\s+(?:and|und|y|e|et)\s+|和/iu

/** "Milk, eggs and bread" are three things, each with its own line; "a cake with cream and cherries" is one. */
function thingsIn(what: string): string[] {
  const parts = what.split(/,\s+|[，、]/).map((part) => part.replace(/^(?:and|und|y|e|et)\s+/i, '').trim())
  const last = parts.pop() ?? ''
  const ends = last.split(and).map((part) => part.trim())
  const isList = parts.length > 0 || ends.every((part) => !/\s/.test(part))
  return [...parts, ...(isList ? ends : [last])].filter(Boolean)
}

/** Whoever has made a note of that name goes on with it. */
const isOfTasks = (list: string) => tasks.test(list) && !noteNamed(list)

const beforeDay =
  /\s+(?:by|until|till|before|on|for|due|at|bis|bis zum|am|vor|um|para|para el|antes del?|el|a las?|pour|avant)\s*$/i

/** "Call the dentist tomorrow" has its day beside it: the next morning, "tomorrow" would be wrong. */
function dated(task: string): { item: string; due?: string } {
  const time = timeIn(task)
  const at = time && textOf(ruleArgumentsOf(time, Date.now(), userZone())?.at).slice(0, 10)
  // "Today" alone is no time for a reminder, but a day for a task.
  const due = at || (time?.said.plusDays === 0 && dayText(partsIn(Date.now(), userZone())))
  const rest = due && time && oneLine(`${task.slice(0, time.start).replace(beforeDay, '')} ${task.slice(time.end)}`)
  return due && rest ? { item: begunLarge(rest), due } : { item: begunLarge(task) }
}

function groupsOf(patterns: readonly RegExp[], text: string): { what?: string; list?: string } {
  for (const pattern of patterns) {
    const groups = pattern.exec(text)?.groups
    if (groups) return groups
  }
  return {}
}

function noteNamed(name: string | undefined) {
  const found = name ? findRecords(liveNotes(state.notes74), name) : []
  return found.length === 1 ? found[0] : undefined
}
