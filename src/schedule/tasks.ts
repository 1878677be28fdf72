import { userZone } from '#core/zone'
import { findMeant, findNearOrAny } from '#memory/find-record'
import { noteWritten } from '#memory/of-others'
import { partsIn } from '#rules/time/calendar'
import { timeDone } from '#rules/time/commitments'
import { isOnce, nextFire, type ScheduleRule, type StoredRule } from '#rules/time/schedule'
import type { TaskRow } from '#rules/wire/task-routes'
import {
  type Failed,
  schedulerList20,
  schedulerPatch20,
  schedulerWorkerBase20,
  schedulerWorkerConfirm20,
} from '#schedule/ask-relay'
import { setClock } from '#schedule/clock'
import { comesOn, type DayOfList } from '#schedule/day-asked-for'
import { keepAgain, keepReminder } from '#schedule/reminders'
import {
  cameWithin,
  dropReminder,
  forgetReminder,
  idOf,
  isPaused,
  type Reminder,
  reminderNamed,
  schedulerMirrorRead20,
  schedulerMirrorUpdate20,
} from '#schedule/reminders-here'

/** A task as the user sees it, whether the relay has it, this device, or both. */
export interface Task {
  id: string
  title: string
  isPaused: boolean
  nextTs: number | null
  kind: string
  row?: TaskRow
  copy?: Reminder
  /** Its other times, where it has several: all that is done about a task is done about them too. */
  others?: Task[]
}

/** With its other times. */
export const wholeOf = (task: Task): Task[] => [task, ...(task.others ?? [])]

/** A one-off is a moment, wherever the user goes: noon in Berlin is six in the morning in New York. */
export function ruleHere(copy?: Reminder): StoredRule | null {
  const { rule = null, nextTs } = copy ?? {}
  return rule && nextTs && isOnce(rule) ? { kind: 'once', at: partsIn(nextTs, userZone()) } : rule
}

/** What comes within a day or more, in its order. What comes again stands there once. */
export function comingWithin(
  tasks: readonly Task[],
  span: DayOfList,
): { at: number; title: string; rule: StoredRule | null; whole: readonly (StoredRule | null)[] }[] {
  const times = tasks.flatMap((task) => {
    const rules = task.isPaused ? [] : wholeOf(task).map(({ copy }) => ruleHere(copy))
    return rules.flatMap((rule) => {
      const at = comesOn(span, rule)
      return at === null ? [] : { at, title: task.title, rule, whole: rules }
    })
  })
  return times.sort((one, other) => one.at - other.at)
}

/** Everything that is still to come. When the relay doesn't answer, it's what this device knows. */
export async function openTasks(): Promise<{ tasks: Task[]; hasAnswered: boolean }> {
  const { ok, tasks: rows } = await schedulerList20()
  const copies = schedulerMirrorRead20()
  const fromRelay = rows.map((row) =>
    taskOf(
      copies.find(({ workerId }) => workerId === row.id),
      row,
    ),
  )
  const alone = copies.filter(
    (copy) => !copy.done && !copy.delivered && !(ok && rows.some(({ id }) => id === copy.workerId)),
  )
  return { tasks: inSets([...fromRelay, ...alone.map((copy) => taskOf(copy))]), hasAnswered: ok }
}

/** Whatever comes next of a set stands for all of it. */
function inSets(tasks: readonly Task[]): Task[] {
  const next = ({ nextTs }: Task) => nextTs ?? Number.POSITIVE_INFINITY
  const membersOf = (set: string) => tasks.filter((one) => setOf(one) === set)
  return tasks.flatMap((task) => {
    const set = setOf(task)
    if (!set) return [task]
    const [first, ...others] = membersOf(set).sort((one, other) => next(one) - next(other))
    return first === task ? [{ ...task, others }] : []
  })
}

export const setOf = ({ copy, row }: Task): string => copy?.extra?.set || row?.set || ''

export const cameLately = (days: number = 1): Task[] => cameWithin(days).map((copy) => taskOf(copy))

function taskOf(copy?: Reminder, row?: TaskRow): Task {
  return {
    id: row?.id ?? idOf(copy!),
    title: copy?.text || copy?.name || row?.textPreview || row?.name || 'a task',
    isPaused: row ? !row.on : isPaused(copy!),
    nextTs: row ? (row.nextFire ?? copy?.nextTs ?? null) : (copy?.nextTs ?? null),
    kind: copy?.kind ?? row?.kind ?? '',
    ...(row && { row }),
    ...(copy && { copy }),
  }
}

/** By the id on this device, also when it was told already. */
export function taskOfCopy(localId: string): Task | null {
  const copy = reminderNamed(localId)
  if (copy?.localId !== localId) return null
  const set = copy.extra?.set
  const isOther = ({ extra, localId: id, done, delivered }: Reminder) =>
    extra?.set === set && id !== localId && !done && !delivered
  const others = set === undefined ? [] : schedulerMirrorRead20().filter(isOther)
  return { ...taskOf(copy), ...(others.length > 0 && { others: others.map((one) => taskOf(one)) }) }
}

/** Those that the reference may mean. Whoever gets several asks. */
export function tasksNamed(tasks: readonly Task[], reference: string): Task[] {
  return findMeant(tasks, reference)
}

/** Those to ask about where none is called like that. */
export function tasksNear(tasks: readonly Task[], reference: string): Task[] {
  return findNearOrAny(tasks, reference)
}

/** Nowhere any more. False when the relay could not be told, and what it still has stays. */
export async function dropTask(task: Task): Promise<boolean> {
  return (await Promise.all(wholeOf(task).map(dropOne))).every(Boolean)
}

async function dropOne({ row, copy }: Task): Promise<boolean> {
  const id = row?.id ?? copy?.workerId
  if (id && !(await schedulerWorkerConfirm20(schedulerWorkerBase20(), id, 'DELETE'))) return false
  if (copy && id) dropReminder(copy.localId)
  else if (copy) forgetReminder(copy.localId)
  return true
}

/**
 * Sets deleted ones anew, and answers the id of the first. Ask for it before they are deleted; none where nothing of them was still to come.
 */
export function wayBack(tasks: readonly Task[]): (() => Promise<string | null>) | null {
  const open = tasks
    .flatMap(wholeOf)
    .flatMap(({ copy }) => (copy && !copy.delivered && !copy.done ? [{ ...copy }] : []))
  if (open.length === 0) return null
  return async () => {
    const ids: (string | null)[] = []
    for (const copy of open) ids.push(await keepAgain(copy))
    return ids[0]!
  }
}

/** Pauses it, or has it go on. Its words may be shown when that fails. */
export async function enableTask(task: Task, enabled: boolean): Promise<{ ok: true } | Failed> {
  const answers = await Promise.all(wholeOf(task).map(({ id }) => schedulerPatch20(id, { enabled })))
  return answers.find((answer): answer is Failed => !answer.ok) ?? { ok: true }
}

/**
 * Gives this one time of it another. What was told for the last time is set anew. Answers the id of its copy here, if
 * there is one, and false when the relay could not be told.
 */
export async function moveTask({ row, copy, title }: Task, rule: ScheduleRule): Promise<string | null | false> {
  const tz = userZone()
  if (copy?.delivered && isOnce(copy.rule)) {
    const { chatId = null, extra = {} } = copy
    const putOff = { ...extra, putOffAt: Date.now() }
    const { localId } = await keepReminder({ text: title, kind: 'reminder', rule, chatId, extra: putOff }, 'say')
    return localId
  }
  const id = row?.id ?? copy?.workerId
  if (id && !(await schedulerPatch20(id, { rule, tz })).ok) return false
  if (!copy) return null
  const nextTs = nextFire(rule, Date.now(), tz)
  schedulerMirrorUpdate20(copy.localId, { rule, tz, nextTs, delivered: false, done: false, nudged: false })
  setClock()
  return copy.localId
}

/**
 * Gives a task of this device other words, another time, or both: of several times only this one is changed, and the words
 * of all. False when the relay could not be told.
 */
export async function changeTask(task: Task, text: string, rule: StoredRule | null): Promise<boolean> {
  const others = task.copy?.text === text ? [] : (task.others ?? [])
  const changes = [changeOne(task, text, rule), ...others.map((one) => changeOne(one, text, one.copy?.rule ?? null))]
  return (await Promise.all(changes)).every(Boolean)
}

async function changeOne({ copy }: Task, text: string, rule: StoredRule | null): Promise<boolean> {
  if (!copy) return false
  noteWritten(text)
  const hasNewTime = JSON.stringify(rule) !== JSON.stringify(copy.rule ?? null)
  const tz = userZone()
  const isFine = !copy.workerId || (await schedulerPatch20(copy.workerId, { text, ...(hasNewTime && { rule, tz }) })).ok
  if (!isFine) return false
  const nextTs = isPaused(copy) ? null : nextFire(rule, Date.now(), tz)
  const time = { rule, tz, nextTs, delivered: false, done: false }
  schedulerMirrorUpdate20(copy.localId, { text, ...(hasNewTime && time) })
  setClock()
  return true
}

/**
 * The user is through with it. Whatever repeats comes round again: only an order to end it ends a series. False when the relay
 * could not be told, and all is as it was.
 */
export async function finishTask({ kind, row, copy }: Task): Promise<boolean> {
  const id = row?.id ?? copy?.workerId
  // What is watched has no times of its own, so "done" can only mean all of it.
  const isWatch = kind === 'watch'
  const [method, change] = isWatch ? (['DELETE'] as const) : (['PATCH', { done: true }] as const)
  if (id && !(await schedulerWorkerConfirm20(schedulerWorkerBase20(), id, method, change))) return false
  if (!copy) return true
  const isOver = isWatch || isOnce(copy.rule)
  const done = { ...timeDone({ ...copy }, Date.now()), done: isOver }
  schedulerMirrorUpdate20(copy.localId, isOver ? { ...done, nextTs: null } : done)
  return true
}
