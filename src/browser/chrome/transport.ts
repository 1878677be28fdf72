import { type ActionName, ChromeError, isAction, readAnswer, STALE_SENSITIVE110 } from '#browser/chrome/actions'
import { keepLatest } from '#rules/keep-latest'
import { extensionId } from '#rules/pages/chrome-extension'
import { recordOf } from '#rules/record'
import { messageOf } from '#rules/text'

/**
 * Commands to the extension in the user's own Chrome. Nothing here is ever sent a second time by itself: a command that
 * has not answered may still have been carried out.
 */

/** What a page may ask of an extension. It isn't there on phones, nor where no extension talks to this address. */
export interface Messaging {
  sendMessage(id: string, message: object, heard: (answer: unknown) => void): void
  connect?(id: string, options?: object): ExtensionPort
  lastError?: { message?: string }
}

export interface ExtensionPort {
  postMessage(message: object): void
  disconnect(): void
  onMessage: { addListener(hear: (message: unknown) => void): void }
  onDisconnect: { addListener(hear: () => void): void }
}

/** It covers what the extension itself waits for: a yes of the user, an element, a slow page. */
export const SEND_TIMEOUT_MS19 = 120_000
const probeMs = 5000

let chosen = ''
let approval: (Approval & { of?: Asked }) | null = null
let currentTask = ''
let currentVersion: number | null = null

/** What was refused until the user has allowed it: the yes is for this alone. */
interface Asked {
  action: string
  taskId: string
  tabId: unknown
}
const asked = new Map<string, Asked>()
const mostAsked = 50

export interface Approval {
  id: string
  decision: 'once' | 'always' | 'never'
  action: string
}

/** Looked up at each use, since an extension may come and go. */
export function messaging(): Messaging | null {
  const runtime = (globalThis as { chrome?: { runtime?: Messaging } }).chrome?.runtime
  return typeof runtime?.sendMessage === 'function' ? runtime : null
}

export function configure(id: string): boolean {
  chosen = extensionId(String(id ?? ''))
  return chosen !== ''
}
export const configuredId = (): string => chosen
export const validId = (id: string): boolean => extensionId(String(id ?? '')) !== ''
export const isAvailable = (): boolean => messaging() !== null
export const isConfigured = (): boolean => chosen !== ''

/** For commands that don't name their task. */
export function setTaskId(id?: string | null): void {
  currentTask = id ? String(id) : ''
}

/** As with the task. Each tab has versions of its own. */
export function setSnapshotVersion(version?: unknown): void {
  const isNumber = typeof version === 'number' || (typeof version === 'string' && version.trim() !== '')
  currentVersion = isNumber && Number.isFinite(Number(version)) ? Number(version) : null
}

/** The user's yes, or no, rides once, on the next command that it is about. */
export function approve(given: Partial<Approval>): boolean {
  const { id, action, decision } = given ?? {}
  if (!id || !action) return false
  approval = {
    id: String(id),
    action: String(action),
    decision: decision === 'always' || decision === 'never' ? decision : 'once',
    of: asked.get(String(id)),
  }
  return true
}

/** What a question of the extension is about. */
export const actionAsked = (approvalId: string): string => asked.get(approvalId)?.action ?? ''

function approvalFor({ action, taskId, tabId }: Asked): Pick<Approval, 'id' | 'decision'> | null {
  if (approval?.action !== action) return null
  const { id, decision, of } = approval
  if (of && (of.taskId !== taskId || of.tabId !== tabId)) return null
  approval = null
  return { id, decision }
}

export interface SendOptions {
  signal?: AbortSignal
  /** Whose command it is. */
  taskId?: string
}

/** One command. The answer is the extension's, or it fails with a `ChromeError`. */
export async function send<Answer extends object = Record<string, unknown>>(
  action: string,
  params: object = {},
  { signal, taskId = currentTask }: SendOptions = {},
): Promise<Answer & { ok: true }> {
  if (!chosen) throw new ChromeError('extension_id_missing', 'No extension ID saved yet.')
  if (!isAvailable()) throw new ChromeError('extension_unavailable', 'This browser has no extension runtime.')
  if (signal?.aborted) throw cancelled()

  const given = withoutGaps(params)
  const about: Asked = { action: String(action ?? ''), taskId, tabId: given.tabId }
  const token = approvalFor(about)
  const message = {
    type: 'vexora-command',
    action: about.action,
    params: {
      ...(currentVersion !== null && STALE_SENSITIVE110.has(about.action) && { snapshotVersion: currentVersion }),
      ...given,
      ...(token && { _approval: token }),
    },
    ...(taskId && { requestId: taskId }),
  }
  const answer = await untilLate(post(message), SEND_TIMEOUT_MS19, signal)
  if (answer === LATE) throw await whyLate(given.tabId)
  return readReply(answer, about) as Answer & { ok: true }
}

/** What has no value is not sent. */
export function withoutGaps(params: object): Record<string, unknown> {
  return Object.fromEntries(Object.entries(params ?? {}).filter(([, value]) => value !== undefined))
}

const cancelled = () => new ChromeError('cancelled', 'The action was cancelled.')
const unreachable = (why?: string) =>
  new ChromeError('extension_unreachable', why || 'The extension could not be reached.')

function post(message: object): Promise<unknown> {
  return new Promise((resolve, reject) => {
    try {
      const runtime = messaging()
      if (!runtime) throw unreachable()
      runtime.sendMessage(chosen, message, (answer) => {
        const { lastError } = runtime
        if (lastError) reject(unreachable(lastError.message))
        else resolve(answer)
      })
    } catch (error) {
      reject(unreachable(messageOf(error)))
    }
  })
}

const LATE = Symbol('late')

/** The answer, or that it is late. What comes after that is dropped. */
function untilLate(answer: Promise<unknown>, ms: number, signal?: AbortSignal): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const stop = () => end(() => reject(cancelled()))
    const timer = setTimeout(() => end(() => resolve(LATE)), ms)
    const end = (tell: () => void) => {
      clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
      tell()
    }
    signal?.addEventListener('abort', stop, { once: true })
    answer.then(
      (value) => end(() => resolve(value)),
      (error) => end(() => reject(error)),
    )
  })
}

/** Whether the extension lives, and where the tab is now: the action may have been carried out all the same. */
async function whyLate(tabId: unknown): Promise<ChromeError> {
  const probe = async (action: ActionName) => {
    const answer = await untilLate(post({ type: 'vexora-command', action, params: {} }), probeMs).catch(() => null)
    return recordOf(answer)
  }
  if ((await probe('getStatus')).ok !== true)
    return new ChromeError('extension_unreachable', 'The extension did not answer in time.')
  const short = 'The action did not finish in time — it may still have gone through.'
  if (tabId === undefined) return new ChromeError('action_timeout', short)
  const { tabs = [] } = readAnswer('listTabs', await probe('listTabs'))
  const tab = tabs.find(({ id }) => id === tabId)
  if (!tab) return new ChromeError('action_timeout', short)
  const where = tab.url || 'an unknown page'
  const long = `The action did not finish in time — the tab is now at ${where}, so the step may still have gone through. Check the page before trying it again.`
  const error = new ChromeError('action_timeout', long, short)
  error.reconciledTab = { id: tab.id!, url: tab.url ?? '', title: tab.title ?? '' }
  return error
}

/** The answer when it is one, with what makes no sense left out. A refusal is thrown. */
export function readReply(answer: unknown, about?: Asked): object {
  if (typeof answer !== 'object' || answer === null)
    throw new ChromeError('extension_unreachable', 'The extension answered with nothing.')
  const { ok, error, detail, approvalId } = answer as Record<string, unknown>
  if (ok === true) return about && isAction(about.action) ? readAnswer(about.action, answer) : answer
  const code = typeof error === 'string' && error ? error : ''
  const why = typeof detail === 'string' && detail ? detail : code || 'The extension refused the action.'
  const refusal = new ChromeError(code || 'action_failed', why)
  if (typeof approvalId === 'string' && approvalId) {
    refusal.approvalId = approvalId
    if (about) asked.set(approvalId, about)
    keepLatest(asked, mostAsked)
  }
  throw refusal
}

export interface ChromeStatus {
  connected: boolean
  paused: boolean
  connectedOrigin: string | null
  connectedAt: unknown
  lastTabId: number | null
}

const noStatus: ChromeStatus = {
  ...{ connected: false, paused: false, connectedOrigin: null, connectedAt: null, lastTabId: null },
}

async function askStatus(): Promise<{ extensionId?: string; status: ChromeStatus }> {
  const answer = readAnswer('getStatus', await send('getStatus'))
  const { status } = answer
  version = answer.version ?? status?.version ?? ''
  return { extensionId: answer.extensionId ?? status?.extensionId, status: { ...noStatus, ...status } }
}

let version = ''
/** Of the extension, as it has told last. Empty where it doesn't say so. */
export const extensionVersion = (): string => version

export async function getStatus(): Promise<ChromeStatus> {
  return (await askStatus()).status
}

const lines = {
  connected: 'Connected to your Chrome — the extension is on and ready.',
  paused: 'My Chrome is paused — open the Vexora extension popup in your Chrome and tap Resume.',
  not_connected: "My Chrome isn't connected yet — open the Vexora extension popup in your Chrome and tap Connect.",
  timeout: 'My Chrome took too long to answer — try again.',
  error: 'My Chrome had a problem — try again.',
  not_configured: "My Chrome isn't set up yet — add your extension ID in Settings > Browser.",
  stale_id:
    'The Vexora extension ID changed — the saved ID no longer matches the extension installed in this Chrome. Copy the current ID from the extensions page into Settings > Browser.',
  unavailable: "The Vexora extension wasn't found in this Chrome — check it's installed and switched on.",
}

export type ChromeState = keyof typeof lines

export function statusLine(state: string): string {
  return Object.hasOwn(lines, state) ? lines[state as ChromeState] : lines.unavailable
}

/** Never fails. */
export async function getConnectionState(): Promise<ChromeState> {
  if (!isConfigured()) return 'not_configured'
  if (!isAvailable()) return 'unavailable'
  try {
    const { extensionId: own, status } = await askStatus()
    if (own && own !== chosen) return 'stale_id'
    if (status.paused) return 'paused'
    return status.connected ? 'connected' : 'not_connected'
  } catch (error) {
    const { mcCode } = error as ChromeError
    if (mcCode === 'not_connected' || mcCode === 'paused') return mcCode
    console.info('[Vexora] The user’s Chrome did not tell how it stands:', messageOf(error))
    const isLate = mcCode === 'action_timeout' || mcCode === 'timeout' || /timeout|timed out/i.test(messageOf(error))
    return isLate ? 'timeout' : 'error'
  }
}
