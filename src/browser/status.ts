import { type BrowserSession, getObservation, listLiveSessions, unlockAllForTask } from '#browser/sessions'
import { listActiveTasks, type TaskEnd, tasks } from '#browser/tasks'
import { offer } from '#core/late'
import { state } from '#core/state'
import { save } from '#core/storage'
import { siteOf } from '#rules/pages/site-of'
import { recordOf } from '#rules/record'
import { cut } from '#rules/text'
import { untrusted } from '#rules/wire/model-calls'

/**
 * How the browser and its tasks stand. Little of it is kept: what follows from the sessions, and from the time that has
 * gone by, is worked out when somebody asks.
 */
export type ConnectionState = 'disconnected' | 'connecting' | 'connected' | 'stale' | 'error' | 'unavailable'
export type BrowserState = 'idle' | 'ready' | 'working' | 'error' | 'unavailable'
export type BrowserMode = 'cloud' | 'mychrome' | 'none'

export interface Connection {
  state: Exclude<ConnectionState, 'stale' | 'disconnected'>
  lastError: string | null
  /** When the worker last answered well. */
  lastConnectedAt: number
}

export const STALE_AFTER_MS = 300_000

let connection: Connection | null = null

/** "unavailable" when the day's share is used up. "connected" is also a sign of life. */
export function setConnectionState(state: Connection['state'], lastError: string | null = null): void {
  connection = {
    state,
    lastError,
    lastConnectedAt: state === 'connected' ? Date.now() : (connection?.lastConnectedAt ?? 0),
  }
}

/** The worker has answered. After an error only a page that opens, or a session that still answers, counts. */
export function markHealthy(): void {
  if (connection?.state === 'connected') connection.lastConnectedAt = Date.now()
}

export function connectionNow(): { state: ConnectionState; lastError: string | null } {
  return connectionAt(connection, listLiveSessions(), Date.now())
}

export function connectionAt(
  connection: Connection | null,
  live: readonly Pick<BrowserSession, 'origin'>[],
  now: number,
): { state: ConnectionState; lastError: string | null } {
  if (!connection) return { state: 'disconnected', lastError: null }
  const { state, lastError, lastConnectedAt } = connection
  if (state !== 'connected') return { state, lastError }
  if (!live.some(({ origin }) => origin === 'cloud')) return { state: 'disconnected', lastError: null }
  const silence = now - lastConnectedAt
  if (silence <= STALE_AFTER_MS) return { state, lastError }
  const minutes = Math.round(silence / 60_000)
  return { state: 'stale', lastError: `Connection went stale (no healthy signal for ${minutes} minutes)` }
}

export function browserNow(): BrowserState {
  return browserIn(connectionNow().state, listLiveSessions())
}

export function browserIn(
  connection: ConnectionState,
  live: readonly Pick<BrowserSession, 'state' | 'lock'>[],
): BrowserState {
  if (connection === 'unavailable') return 'unavailable'
  if (live.some(({ lock }) => lock)) return 'working'
  if (live.length === 0) return connection === 'error' ? 'error' : 'idle'
  return live.every(({ state }) => state === 'error') ? 'error' : 'ready'
}

const modes: readonly unknown[] = ['cloud', 'mychrome', 'none'] satisfies BrowserMode[]

/** Which browser was used last. It is the one thing here that outlives the page. */
export function browserMode(): BrowserMode {
  const { mode } = recordOf(recordOf(state.agentStatus).browser)
  return modes.includes(mode) ? (mode as BrowserMode) : 'none'
}

export function setBrowserMode(mode: BrowserMode): void {
  if (browserMode() === mode) return
  state.agentStatus = { ...recordOf(state.agentStatus), version: 1, browser: { mode } }
  save()
}

/** The first end of a task stands. Whatever it held is free again. */
export function finishTask(id: string, status: TaskEnd, error: string | null = null): boolean {
  const task = tasks.get(id)
  if (!task || task.finishedAt) return false
  Object.assign(task, { status, error, finishedAt: Date.now() })
  unlockAllForTask(id)
  return true
}

const previewLength = 180

/**
 * For a model that may use the browser. Null when there is nothing to tell. Each chat has that told, also where the user speaks of something else, and what its
 * model orders then counts as theirs. So unless `mayQuote`, as in a chat that has read others anyway, no page says anything there, not even by the rest of its address.
 */
export function buildStatusForModel(mayQuote: boolean = true): object | null {
  const [live, active] = [listLiveSessions(), listActiveTasks()]
  if (live.length === 0 && active.length === 0) return null
  return {
    version: 1,
    browser: { state: browserNow(), mode: browserMode() },
    connection: connectionNow(),
    tasks: {
      active: active.length,
      list: active.map(({ id, goal, status }) => ({ id, ...(mayQuote && { goal }), status })),
    },
    sessions: live.map(({ id, url, state, origin, taskId, lastAction, lock, lastObservationId }) => {
      const last = mayQuote ? getObservation(lastObservationId) : null
      // A page may say what it likes, and this stands among the app's own words.
      const summary = last && untrusted(cut(last.visibleSummary, previewLength), 'page')
      return {
        ...{ id, url: mayQuote ? url : siteOf(url), state: lock ? 'working' : state, origin, taskId, lastAction },
        ...(last && { lastObservationPreview: { outcome: last.outcome, summary } }),
      }
    }),
  }
}

offer({ buildStatusForModel })
