import { guard } from '#core/guard'
import { isLookedAt } from '#core/looked-at'
import { tab } from '#core/tabs'
import { hostedHeaders75 } from '#relay/device-secret'
import { relayBases76 } from '#relay/nodes'
import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'
import { DEFAULT_ZONE, type WallTime } from '#rules/time/calendar'
import { isOnce, nextFire, type StoredRule } from '#rules/time/schedule'
import { commitScheduledAt } from '#rules/time/schedule-commit'
import type { WatchWish } from '#rules/time/watched-pages'
import type {
  Claim,
  ClosedTask,
  DueTask,
  FullTask,
  TaskChange,
  TaskRow,
  TaskToKeep,
  WatchLook,
} from '#rules/wire/task-routes'
import { readClaim, readClosed, readDue, readLook, readRows, readTask } from '#schedule/read-relay-answers'
import { followedVersion, noteVersion } from '#schedule/relay-version'
import {
  droppedReminders,
  dropReminder,
  reminderNamed,
  schedulerMirrorRead20,
  schedulerMirrorUpdate20,
} from '#schedule/reminders-here'

/** Its words may be shown. */
export interface Failed {
  ok: false
  error: string
  /** The relay won't have it, however often it is asked. */
  isFinal?: boolean
}

const notReachable = 'The reminder service is not reachable just now.'
const patience = { short: 15_000, long: 20_000, page: 60_000 }

type Method = 'GET' | 'POST' | 'PATCH' | 'DELETE'

interface Answer {
  status: number
  /** The status is a good one. */
  isFine: boolean
  body: Record<string, unknown>
}

/** The relay itself, and never a node. Empty when it isn't known. */
export function schedulerWorkerBase20(): string {
  return guard('Looking for the scheduler', () => relayBases76().at(-1) ?? '', '')
}

/** Every request to the scheduler goes this way. Null when nobody has answered in time. */
async function ask(
  path: string,
  { method = 'GET', body: given, ms = patience.long, base = schedulerWorkerBase20() }: Partial<Asking> = {},
): Promise<Answer | null> {
  if (!base) return null
  try {
    const { 'Content-Type': json, ...headers } = hostedHeaders75()
    const isChange = method !== 'GET' && path.startsWith('scheduler/')
    const known = isChange && followedVersion()
    const response = await fetch(`${base}/${path}${known ? `?version=${known}` : ''}`, {
      method,
      headers: given ? { ...headers, 'Content-Type': json! } : headers,
      signal: AbortSignal.timeout(ms),
      ...(given && { body: JSON.stringify(given) }),
    })
    compareClocks(response.headers.get('Date'))
    const answer: unknown = await response.json().catch(() => null)
    const body = isRecord(answer) ? answer : {}
    if (isChange) noteVersion(body.version)
    return { status: response.status, isFine: response.ok, body }
  } catch {
    return null
  }
}

/**
 * By how much the clock of this device is ahead of the relay's. What the user asks for means the clock that they see, so
 * each time is turned into the relay's on its way there, and back: "in ten minutes" stays ten minutes.
 */
let ahead = 0
const sameClock = 60_000

/** In whole minutes, and only when it has changed by more: each answer takes another while. */
function compareClocks(date: string | null): void {
  const difference = date ? Date.now() - Date.parse(date) : ahead
  if (Math.abs(difference - ahead) > sameClock) ahead = Math.round(difference / sameClock) * sameClock
}

/** With the times in these members by the clock of this device. */
function byOwnClock<Given extends object>(given: Given, ...names: (keyof Given)[]): Given {
  if (ahead === 0) return given
  const moved = names.flatMap((name) => (given[name] ? [[name, Number(given[name]) + ahead]] : []))
  return { ...given, ...Object.fromEntries(moved) }
}

interface Asking {
  method: Method
  body: object
  ms: number
  base: string
}

const task = (id: string, deed = '') => `scheduler/tasks/${encodeURIComponent(id)}${deed && `/${deed}`}`
const isDone = (answer: Answer | null) => Boolean(answer?.isFine && answer.body.ok === true)

function failed(answer: Answer | null, otherwise: string): Failed {
  if (!answer) return { ok: false, error: notReachable }
  const isFinal = answer.status === 400 || answer.status === 404
  return { ok: false, error: textOf(answer.body.error) || otherwise, isFinal }
}

/** Anything else than a task with an id is no save, whatever it says. */
export async function schedulerCreate20(given: TaskToKeep): Promise<{ ok: true; task: FullTask } | Failed> {
  const answer = await ask('scheduler/tasks', { method: 'POST', body: withMoment(given) })
  const made = answer?.body.task
  if (isDone(answer) && isRecord(made) && made.id) return { ok: true, task: taskIn(made) }
  return failed(answer, 'The reminder service did not confirm that save.')
}

const taskIn = (task: Record<string, unknown>) => byOwnClock(readTask(task)!, 'nextFire')

/** A one-off fires at the moment that is settled here, whatever becomes of zones and clocks later. */
function withMoment<Given extends TaskToKeep | TaskChange>(given: Given): Given {
  if (!given.rule || !isOnce(given.rule)) return given
  const settled = { ...given }
  const moment = momentOf(given.rule, given.tz || DEFAULT_ZONE)
  commitScheduledAt(settled, moment && moment - ahead)
  return settled
}

function momentOf(rule: StoredRule & { when?: unknown }, zone: string): number | null {
  const at: unknown = rule.at ?? rule.when
  if (typeof at === 'number') return at
  if (typeof at === 'string') return Date.parse(at)
  return guard(
    'Reading the time of a task',
    () => nextFire({ kind: 'once', at: at as WallTime }, Date.now(), zone),
    null,
  )
}

/** The copy on this device is paused and goes on together with the task. */
export async function schedulerPatch20(
  id: string,
  patch: TaskChange = {},
): Promise<{ ok: true; task?: FullTask } | Failed> {
  const copy = reminderNamed(id)
  const isHereAlone = copy && !copy.workerId
  const answer = isHereAlone ? null : await ask(task(id), { method: 'PATCH', body: withMoment(patch) })
  const changed = answer?.body.task
  if (!isHereAlone && !(isDone(answer) && isRecord(changed)))
    return failed(answer, 'The reminder service did not confirm that change.')
  if (copy && patch.enabled !== undefined) {
    const next = () => nextFire(copy.rule, Date.now(), copy.tz || DEFAULT_ZONE)
    const status = { ...copy.serverStatus147, status: '', enabled: patch.enabled }
    const nextTs = patch.enabled ? guard('Reckoning when a task goes on', next, null) : null
    schedulerMirrorUpdate20(copy.localId, { nextTs, serverStatus147: status })
  }
  return isRecord(changed) ? { ok: true, task: taskIn(changed) } : { ok: true }
}

export async function schedulerDelete20(id: string): Promise<{ ok: true } | Failed> {
  const answer = await ask(task(id), { method: 'DELETE' })
  if (!isDone(answer)) return failed(answer, 'The reminder service did not confirm that removal.')
  for (const copy of schedulerMirrorRead20()) if ((copy.workerId || copy.localId) === id) dropReminder(copy.localId)
  return { ok: true }
}

export type TaskList = { ok: true; tasks: TaskRow[]; closed: ClosedTask[] } | (Failed & { tasks: []; closed: [] })

export async function schedulerList20(): Promise<TaskList> {
  const answer = await ask('scheduler/tasks')
  const tasks = answer?.isFine && readRows(answer.body.tasks)
  if (tasks)
    return {
      ok: true,
      tasks: tasks.map((row) => byOwnClock(row, 'firedAt', 'nextFire', 'lastRun', 'missedAt')),
      closed: (readClosed(answer.body.closed) ?? []).map((task) => byOwnClock(task, 'closedAt')),
    }
  const error = answer ? 'The reminder service did not list the tasks.' : notReachable
  return { ok: false, error, tasks: [], closed: [] }
}

/** One task with all that belongs to it. Null when nobody could tell. */
export async function schedulerTask(id: string): Promise<FullTask | null> {
  const answer = await ask(task(id))
  return isDone(answer) && isRecord(answer!.body.task) ? taskIn(answer!.body.task) : null
}

export interface Due {
  tasks: DueTask[]
  /** Changes with the list of tasks; some relays don't tell it. */
  version: unknown
  isBehind: boolean
}

/** Null when nobody has answered, or with a fault of their own, such as a full disk. `known` is the version that was followed last. */
export async function dueTasks(known = 0): Promise<Due | null> {
  const answer = await ask(`scheduler/due?version=${known}${isLookedAt() ? '&seen=1' : ''}`)
  if (!answer || answer.status >= 500) return null
  const { tasks, version, isBehind } = answer.body
  const due = (answer.isFine && readDue(tasks)) || []
  return { tasks: due.map((task) => byOwnClock(task, 'firedAt')), version, isBehind: isBehind === true }
}

/**
 * Who tells a firing, among all pages of this device. A page may be loaded again, or closed, before it has told what it has
 * asked for: then the next one goes on at once. Tabs with locks take turns, so they count as one.
 */
const holder = () => (navigator.locks ? 'any tab' : tab)

/** Whether this page may tell the firing. Null when nobody has answered, "unknown" when the relay has no such task. */
export async function claimFiring(id: string, firedAt: number): Promise<Claim | 'unknown' | null> {
  const body = { firedAt: firedAt - ahead, holder: holder(), isSeen: isLookedAt() }
  const answer = await ask(task(id, 'claim'), { method: 'POST', body, ms: patience.short })
  if (answer?.status === 404) return 'unknown'
  return isDone(answer) ? (readClaim(answer!.body.claim) ?? null) : null
}

/** The user has heard of it here, though it isn't told yet: no notification is needed any more. */
export async function noticeFiring(id: string, firedAt: number): Promise<void> {
  if (isLookedAt())
    await ask(task(id, 'noticed'), { method: 'POST', body: { firedAt: firedAt - ahead }, ms: patience.short })
}

/** True only when the relay has confirmed it. */
export async function schedulerDeliveredPost20(base: string, id: string, firedAt?: number): Promise<boolean> {
  if (!id) return false
  const body = firedAt ? { firedAt: firedAt - ahead } : {}
  return isDone(await ask(task(id, 'delivered'), { method: 'POST', body, ms: patience.short, base }))
}

/** True as well for a task that the relay no longer holds. */
export async function acknowledgeTask(base: string, id: string): Promise<boolean> {
  const answer = await ask(task(id, 'acknowledge'), { method: 'POST', ms: patience.short, base })
  return answer?.status === 404 || isDone(answer)
}

/** A change that is done, or needless since the relay holds the task no more. */
export async function schedulerWorkerConfirm20(
  base: string,
  id: string,
  method: 'PATCH' | 'DELETE',
  body?: TaskChange,
): Promise<boolean> {
  if (!id) return false
  const answer = await ask(task(id), { method, ms: patience.short, base, ...(body && { body }) })
  return answer?.status === 404 || isDone(answer)
}

/** Deletes on the relay what is deleted here. What it doesn't confirm stays to be deleted. */
export async function deleteDropped(): Promise<void> {
  const dropped = droppedReminders()
  // Its answer to a new one may have been lost, and then only the list tells its id there.
  const list = dropped.some(({ workerId }) => !workerId) ? await schedulerList20() : null
  const deletions = dropped.map(async ({ localId, workerId }) => {
    const id = workerId || list?.tasks.find((task) => task.localId === localId)?.id
    const isGone = id ? await schedulerWorkerConfirm20(schedulerWorkerBase20(), id, 'DELETE') : list?.ok === true
    if (isGone) dropReminder(localId)
  })
  await Promise.all(deletions)
}

/** What a page says to the server that is to watch it. Null when nobody has answered. */
export async function lookAtPage(url: string, wish: WatchWish): Promise<WatchLook | null> {
  const answer = await ask('watch/look', { method: 'POST', body: { url, wish }, ms: patience.page })
  return (answer?.isFine && readLook(answer.body)) || null
}

/** Has the relay do its work for the task now. Null when it could not; else whether there is something to tell. */
export async function runOnRelay(id: string): Promise<boolean | null> {
  const answer = await ask(task(id, 'run'), { method: 'POST', ms: patience.page })
  return isDone(answer) ? answer!.body.tells === true : null
}
