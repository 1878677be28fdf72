import { forgetSession } from '#browser/live/session'
import { codeOf, whyOf } from '#browser/live/worker'
import {
  createObservation,
  getSession,
  isSessionLocked,
  lockSession,
  type Observation,
  releaseLock,
  updateSession,
} from '#browser/sessions'
import { type BrowserState, browserNow, type ConnectionState, connectionNow, setConnectionState } from '#browser/status'
import { getTask, type StatusTask } from '#browser/tasks'
import { lvPost5 } from '#relay/live-view'
import { messageOf } from '#rules/text'

/** The one road for actions in a browser: each has the session to itself and leaves one record of what came of it. */
export interface Action {
  action: 'navigate' | 'click' | 'type' | 'scroll' | 'screenshot'
  sessionId: string
  taskId?: string | null
  /** Does it. An ordinary failure is told as `error`; what is thrown counts as a fault of the browser. */
  run(): Promise<Done> | Done
}

export interface Done {
  /** Where the page is now. */
  url?: string
  /** What was done, or what the page says. Without it the page had nothing to read. */
  summary?: string
  /** Why it failed, in a few words. */
  error?: string
  /** The worker's word for it. */
  code?: string
  /** For the record, when the name of the action says too little. */
  detail?: string
  keyElements?: string[]
  /** Names a picture, which never travels itself. */
  frameKey?: string
  readTimedOut?: boolean
}

export type ErrorCode =
  | 'stale_connection'
  | 'unavailable'
  | 'element_not_found'
  | 'timeout'
  | 'needs_login'
  | 'blocked'
  | 'unknown'
  | 'action_failed'
  | 'busy'

export interface ToolResult {
  ok: boolean
  action: Action['action']
  sessionId: string
  taskId: string | null
  connectionState: ConnectionState
  browserState: BrowserState
  taskStatus: StatusTask['status'] | null
  inputLocked: boolean
  observation: Readonly<Observation> | null
  frameKey: string | null
  message: string
  error: { code: ErrorCode; detail: string /** The worker's word, such as "SESSION_GONE". */; cause?: string } | null
}

/** Never fails: what went wrong stands in the result. */
export async function runBrowserAction(asked: Action): Promise<ToolResult> {
  const { action, sessionId, taskId = null, run } = asked
  const refusal = isOpen(sessionId) && unusable(sessionId) ? await askForSign(sessionId) : null
  if (refusal) return buildToolResult(asked, 'Browser is not usable right now.', refusal)

  const lock = lockSession(sessionId, taskId)
  if (!lock) return buildToolResult(asked, ...(isSessionLocked(sessionId) ? taken : closed))
  updateSession(sessionId, { lastAction: action })
  /** The user may have taken control, and another action may be under way: what the session is like is theirs to say. */
  const isOurs = () => getSession(sessionId)?.lock === lock
  try {
    const done = await run()
    if (done.code === 'SESSION_GONE') forgetSession(sessionId, done.error ?? null)
    const observation = observe(asked, done)
    if (isOurs()) {
      const url = done.url ? { url: done.url } : {}
      updateSession(sessionId, { ...url, state: 'ready', lastObservationId: observation.id })
    }
    const { outcome, visibleSummary } = observation
    const error = outcome === 'error' ? actionFailed(done) : null
    return {
      ...buildToolResult(asked, visibleSummary || usualMessages[outcome], error),
      observation,
      frameKey: done.frameKey ?? null,
    }
  } catch (error) {
    if (isOurs()) updateSession(sessionId, { state: 'error', error: messageOf(error) })
    return buildToolResult(asked, 'Action failed.', { code: 'unknown', detail: messageOf(error) })
  } finally {
    releaseLock(sessionId, lock)
  }
}

type Failure = NonNullable<ToolResult['error']>

const usualMessages = { success: 'Done.', empty: 'Page had no readable text.', error: 'Action failed.' }
const closed: [string, Failure] = [
  'No live browser session.',
  { code: 'action_failed', detail: 'session is closed or missing' },
]
const taken: [string, Failure] = [
  'Session is busy. Wait and retry.',
  { code: 'busy', detail: 'another tool holds this session' },
]

function actionFailed({ error, code }: Done): Failure {
  return { code: 'action_failed', detail: error || 'failed', ...(code && { cause: code }) }
}

function observe({ action, sessionId, taskId = null }: Action, done: Done): Observation {
  const { url = '', summary = '', error, code, detail = action, keyElements = [], frameKey = null, readTimedOut } = done
  const isEmpty = !summary.trim()
  return createObservation({
    ...{ sessionId, taskId, url, keyElements },
    lastAction: action,
    actionDetail: detail,
    outcome: error || code ? 'error' : isEmpty ? 'empty' : 'success',
    visibleSummary: isEmpty ? '' : summary,
    meta: { frameKey, error: error || code ? error || 'failed' : null, ...(readTimedOut && { readTimedOut: true }) },
  })
}

function buildToolResult(
  { action, sessionId, taskId = null }: Action,
  message: string,
  error: Failure | null,
): ToolResult {
  return {
    ...{ ok: !error, action, sessionId, taskId, message },
    connectionState: connectionNow().state,
    browserState: browserNow(),
    taskStatus: getTask(taskId)?.status ?? null,
    inputLocked: isSessionLocked(sessionId),
    observation: null,
    frameKey: null,
    error,
  }
}

const unusableStates: Partial<Record<ConnectionState, ErrorCode>> = {
  stale: 'stale_connection',
  unavailable: 'unavailable',
  error: 'unknown',
}

/** How the connection to our own browsers stands says nothing about the user's Chrome. */
function unusable(sessionId: string): Failure | null {
  const { state, lastError } = connectionNow()
  const code = unusableStates[state]
  return code && !sessionId.startsWith('mc-') ? { code, detail: lastError || state } : null
}

function isOpen(sessionId: string): boolean {
  return (getSession(sessionId)?.state ?? 'closed') !== 'closed'
}

const signMs = 20_000

/**
 * A phone that was asleep, or a page that did not open elsewhere, says little about this session: it is asked whether it
 * is still there. Null when it is.
 */
async function askForSign(sessionId: string): Promise<Failure | null> {
  const trouble = unusable(sessionId)
  if (!trouble || trouble.code === 'unavailable') return trouble
  try {
    await lvPost5('/act', { sessionId, action: 'ping' }, signMs)
    setConnectionState('connected')
    return null
  } catch (error) {
    const [detail, cause] = [whyOf(error), codeOf(error)]
    if (cause === 'SESSION_GONE') forgetSession(sessionId, detail)
    return { ...trouble, detail, ...(cause && { cause }) }
  }
}

const retry = { every: 500, atMost: 10_000 }

/** For tools that would rather wait a little than be refused. */
export async function runBrowserActionBusyRetry38(start: () => Promise<ToolResult>): Promise<ToolResult> {
  const end = Date.now() + retry.atMost
  for (;;) {
    const result = await start()
    if (result.error?.code !== 'busy' || Date.now() >= end) return result
    await new Promise((goOn) => setTimeout(goOn, retry.every))
  }
}
