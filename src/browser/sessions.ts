import { tasks } from '#browser/tasks'
import { newId } from '#core/ids'
import { keepLatest } from '#rules/keep-latest'
import { cut } from '#rules/text'

/**
 * The pages that the assistant knows in some browser, who is at work in them, and what came of each action. It lasts as
 * long as the page, holds no picture and no whole text of a page, and is read as it stands: nobody changes a record but
 * the functions here.
 */
export interface BrowserSession {
  /** The worker's own id, or "mc-" and the number of a tab in the user's Chrome. */
  readonly id: string
  taskId: string | null
  url: string
  /** "error" when the latest action broke off. At work is whoever holds the lock. */
  state: 'ready' | 'error' | 'closed'
  origin: 'cloud' | 'mychrome'
  lastAction: string | null
  lastObservationId: string | null
  /** One action at a time. */
  lock: InputLock | null
  /** Why it has closed or failed. */
  error: string | null
  lastActiveAt: number
}

/** Whoever holds it gives back this very lock, so that nobody frees what another one has taken meanwhile. */
export interface InputLock {
  taskId: string | null
}

/** What came of one action. */
export interface Observation {
  readonly id: string
  sessionId: string
  taskId: string | null
  url: string
  lastAction: string
  actionDetail: string
  outcome: 'success' | 'error' | 'empty'
  /** The first lines of the page. */
  keyElements: string[]
  visibleSummary: string
  meta: { frameKey: string | null; error: string | null; readTimedOut?: true }
}

const most = { closed: 20, observations: 40, keyElements: 12, keyElement: 200, summary: 1200 }

const sessions = new Map<string, BrowserSession>()
const observations = new Map<string, Observation>()

type Tracked = Pick<BrowserSession, 'id'> & Partial<Pick<BrowserSession, 'url' | 'origin' | 'taskId'>>

/** Makes a session known. One that is known keeps its state, unless it was closed: then it is open again. */
export function trackSession({ id, url, origin, taskId }: Tracked): string {
  const known = sessions.get(id)
  const session = known ?? { ...fresh, id, lastActiveAt: 0 }
  sessions.set(id, session)
  if (session.state === 'closed') Object.assign(session, { state: 'ready', error: null })
  if (url !== undefined) session.url = url
  if (origin) session.origin = origin
  if (taskId !== undefined) linkTo(session, taskId)
  session.lastActiveAt = Date.now()
  return id
}

const fresh = {
  taskId: null,
  url: '',
  state: 'ready',
  origin: 'cloud',
  lastAction: null,
  lastObservationId: null,
  lock: null,
  error: null,
} as const

/** False when the session belongs to another task that is still at work. */
export function attachSessionToTask(sessionId: string, taskId: string): boolean {
  const session = sessions.get(sessionId)
  return Boolean(session && linkTo(session, taskId))
}

/** A finished task lets go of its sessions, a running one never loses them. */
function linkTo(session: BrowserSession, taskId: string | null): boolean {
  if (session.taskId === taskId) return true
  const owner = tasks.get(session.taskId ?? '')
  if (taskId !== null && (!tasks.has(taskId) || (owner && !owner.finishedAt))) return false
  session.taskId = taskId
  return true
}

type Changes = Partial<Pick<BrowserSession, 'url' | 'state' | 'lastAction' | 'lastObservationId' | 'error'>>

/** Never brings a closed session back. */
export function updateSession(id: string, changes: Changes): boolean {
  const session = openSession(id)
  if (session) Object.assign(session, changes, { lastActiveAt: Date.now() })
  return session !== null
}

export function closeSession(id: string, error: string | null = null): boolean {
  const session = sessions.get(id)
  if (!session) return false
  Object.assign(session, {
    state: 'closed',
    lock: null,
    error,
    lastActiveAt: Date.now(),
  } satisfies Partial<BrowserSession>)
  const closed = [...sessions.values()].filter(({ state }) => state === 'closed')
  const oldest = closed.sort((one, other) => one.lastActiveAt - other.lastActiveAt)
  for (const { id } of oldest.slice(0, -most.closed)) sessions.delete(id)
  return true
}

export function getSession(id: string): Readonly<BrowserSession> | null {
  return sessions.get(id) ?? null
}

/** Only while it is open. */
function openSession(id: string): BrowserSession | null {
  const session = sessions.get(id)
  return session && session.state !== 'closed' ? session : null
}

/** The latest in use first. */
export function listLiveSessions(): Readonly<BrowserSession>[] {
  return [...sessions.values()]
    .filter(({ state }) => state !== 'closed')
    .sort((one, other) => other.lastActiveAt - one.lastActiveAt)
}

/** Null when the session is closed, unknown or taken: also by the same task, since two actions at once are the harm. */
export function lockSession(id: string, taskId: string | null = null): InputLock | null {
  const session = openSession(id)
  if (!session || session.lock) return null
  session.lock = { taskId: taskId ?? session.taskId }
  return session.lock
}

/** Gives back one's own lock. False when it was taken away, as it is when the user takes control. */
export function releaseLock(id: string, lock: InputLock): boolean {
  const session = sessions.get(id)
  if (session?.lock !== lock) return false
  session.lock = null
  return true
}

/** Frees the session for the user. With a task it frees what that task holds, and nothing of another one. */
export function unlockSession(id: string, taskId: string | null = null): boolean {
  const session = sessions.get(id)
  const lock = session?.lock
  if (!lock || (taskId && lock.taskId && lock.taskId !== taskId)) return false
  return releaseLock(id, lock)
}

export function isSessionLocked(id: string): boolean {
  return Boolean(sessions.get(id)?.lock)
}

/** When a task has ended. */
export function unlockAllForTask(taskId: string): void {
  for (const session of sessions.values())
    if (session.taskId === taskId || session.lock?.taskId === taskId) session.lock = null
}

export function createObservation(seen: Omit<Observation, 'id'>): Observation {
  const observation: Observation = {
    ...seen,
    id: newId('obs-'),
    taskId: seen.taskId ?? sessions.get(seen.sessionId)?.taskId ?? null,
    keyElements: seen.keyElements.slice(0, most.keyElements).map((line) => cut(line, most.keyElement)),
    visibleSummary: cut(seen.visibleSummary, most.summary),
  }
  observations.set(observation.id, observation)
  keepLatest(observations, most.observations)
  return observation
}

/** Null also for one that had to make room. */
export function getObservation(id: string | null): Readonly<Observation> | null {
  return observations.get(id ?? '') ?? null
}
