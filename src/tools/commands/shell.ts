import { randomDigits } from '#core/ids'
import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { state } from '#core/state'
import type { Attachment } from '#files/attachment'
import { blobToDataUrl } from '#files/downloads'
import { pause } from '#relay/deadline'
import { sessionNode84 } from '#relay/nodes'
import type { Reach } from '#rules/safety/reach'
import { cut, textOf } from '#rules/text'
import { type Answer, askShell, isGone, unconfirmed } from '#tools/commands/calls'
import { bothEnds, oc2ExternalDirWarnings130, settledLines } from '#tools/commands/output-and-limits'
import { sendable, sessionNodeLabel84, tooLong } from '#tools/commands/place'
import { isLive, ownShell, type ShellRecord, sessionDrop84, sessionGet84, sessionPut84 } from '#tools/commands/record'
import { checkCommand } from '#tools/commands/what-never-runs'
import { permsLoad6 } from '#tools/permission-store'
import { toolsSays } from '#tools/says'

export const SESSION84_POLL_MS = 1000
export const SESSION84_TURN_BUDGET_MS = 30_000
export const SESSION84_STORED_OUT_CAP = 20_000
export const SESSION84_RECORD_OUT_CAP = 2000
export const SESSION84_HISTORY_CAP = 50

export interface Refused {
  ok: false
  error: string
  /** For people. */
  reason: string
  session?: ShellRecord
}

const refuse = (error: string, reason: string, session?: ShellRecord): Refused => ({
  ok: false,
  error,
  reason,
  ...(session && { session }),
})

/** The first twenty names and their values, as far as a shell can take them. */
export function sessionCleanEnv84(env: unknown): Record<string, string> {
  const entries = isRecord(env) ? Object.entries(env).slice(0, 20) : []
  return Object.fromEntries(
    entries
      .filter(([name]) => /^[a-z_]\w*$/i.test(name))
      .map(([name, value]) => [name, textOf(value ?? '').slice(0, 200)]),
  )
}

function newSessionId(): string {
  const bytes = globalThis.crypto?.getRandomValues?.(new Uint8Array(12))
  if (!bytes) return `sess_${Date.now().toString(36)}${randomDigits(6)}`
  return `sess_${Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')}`
}

export interface StartOptions {
  cwd?: string
  env?: unknown
  /** The user has just said yes to a command "in the shell", so nothing more is asked. */
  agreed?: boolean
  reach?: Reach
}

/** Opens the chat's shell, or gives the one that is open. */
export async function sessionStart84(
  chatId: string,
  { cwd = '', env, agreed = false, reach }: StartOptions = {},
): Promise<{ ok: true; session: ShellRecord; existing?: true } | Refused> {
  if (!chatId) return refuse('nochat', 'There is no chat to keep a shell open for.')
  const open = sessionGet84(chatId)
  if (isLive(open)) return { ok: true, session: open, existing: true }
  const node = sessionNode84()
  if (!node) {
    const none =
      'No shell server is available right now — no fleet node is running a shell. I can still run a command once, the usual way.'
    return refuse('noserver', none)
  }
  const nodeLabel = sessionNodeLabel84(node)
  const words = toolsSays(state.chats[chatId])
  const options = { agreed, chatId }
  if (
    late.permAsk6 &&
    !(await late.permAsk6(
      'session84',
      words('permission.shell'),
      words('permission.shellDetail', { server: nodeLabel }),
      undefined,
      options,
    ))
  ) {
    return refuse('not allowed', 'I did not keep a shell open — sharing it with the shell server was declined.')
  }
  const cleaned = sessionCleanEnv84(env)
  const begun = await begin({ chatId, node, cwd, env: cleaned, reach })
  if (begun === null) {
    return refuse('runfail', `The shell server on ${nodeLabel} could not be reached, so no shell was started.`)
  }
  if ('refusal' in begun)
    return refuse('runfail', begun.refusal || `The shell server on ${nodeLabel} did not start a shell.`)
  sessionPut84(chatId, begun.session)
  return { ok: true, session: begun.session }
}

const takenBack = 'I did not run it — you never allow the chat shell. Settings → Permissions changes that.'

/** Null when nobody answers. */
async function begin({
  chatId,
  node,
  cwd,
  env,
  reach,
}: Pick<ShellRecord, 'chatId' | 'node' | 'cwd' | 'env' | 'reach'>): Promise<
  { session: ShellRecord } | { refusal: string } | null
> {
  const sessionId = newSessionId()
  const answer = await askShell(node, 'start', { sessionId, chatId, cwd, env, reach })
  if (answer === null || answer === unconfirmed) return null
  if (answer.ok !== true) {
    console.warn(`[vexora84] session start failed: ${cut(textOf(answer.error) || 'no answer', 120)}`)
    return { refusal: textOf(answer.reason) }
  }
  const now = Date.now()
  return {
    session: {
      chatId,
      sessionId,
      node,
      nodeLabel: sessionNodeLabel84(node),
      cwd: textOf(answer.cwd) || cwd,
      env,
      ...(reach && { reach }),
      history: [],
      lastOutput: '',
      offset: 0,
      createdAt: now,
      updatedAt: now,
      restarted: false,
      restartedAt: null,
      prevNode: null,
    },
  }
}

/**
 * Begins a lost shell anew, on another server if there is one. Files may still be there; what was running is not, and the
 * record says so. Nothing is asked again.
 */
export async function sessionRehydrate84(
  chatId: string,
  old: ShellRecord | null = sessionGet84(chatId),
): Promise<{ ok: true; session: ShellRecord } | { ok: false; error: string }> {
  if (!old) return { ok: false, error: 'nosession' }
  const node = sessionNode84(old.node) ?? sessionNode84()
  if (!node) return { ok: false, error: 'noserver' }
  const begun = await begin({ chatId, node, cwd: old.cwd, env: sessionCleanEnv84(old.env), reach: old.reach })
  if (!begun || 'refusal' in begun) return { ok: false, error: 'runfail' }
  const restartedAt = Date.now()
  const history = old.history.slice(-SESSION84_HISTORY_CAP)
  const session = { ...begun.session, history, restarted: true, restartedAt, prevNode: old.node }
  sessionPut84(chatId, session)
  return { ok: true, session }
}

/** The record as it stands, unless the shell was stopped or begun anew meanwhile: then whoever asks has nothing to say. */
function current({ chatId, sessionId }: ShellRecord): ShellRecord | null {
  const stored = sessionGet84(chatId)
  return stored?.sessionId === sessionId ? stored : null
}

async function restart(shell: ShellRecord): Promise<ShellRecord | null> {
  if (!current(shell)) return null
  const begun = await sessionRehydrate84(shell.chatId, shell)
  return begun.ok ? begun.session : null
}

/** Gives the shell a command. Its output comes with `sessionPoll84`. */
export async function sessionSend84(
  chatId: string,
  command: string,
  reach?: Reach,
): Promise<{ ok: true; session: ShellRecord; warnings: string[] } | Refused> {
  if (!command.trim()) return refuse('empty', 'There is no command to send.')
  const { parts, refusal } = checkCommand(command)
  if (refusal) return refuse('blocked', `Not run: ${refusal}`)
  const shell = sessionGet84(chatId)
  if (!isLive(shell)) return refuse('nosession', 'There is no shell open for this chat yet.')
  const warnings = oc2ExternalDirWarnings130(parts, shell.cwd)
  const sent = await sendable(command, shell.node)
  if (sent === null) return refuse('blocked', tooLong)
  const order = { data: `${sent}\n`, reach }
  const answer = await askShell(shell.node, `${encodeURIComponent(shell.sessionId)}/input`, order, true)
  if (answer === unconfirmed) {
    return refuse('runfail', 'The shell has not confirmed that command — look at its output before you send it again.')
  }
  if (answer?.ok !== true) return notTaken(shell, answer)
  const stored = current(shell) ?? shell
  const history = [...stored.history, command.slice(0, 200)].slice(-SESSION84_HISTORY_CAP)
  const session = { ...stored, history, updatedAt: Date.now(), ...(reach && { reach }) }
  if (current(shell)) sessionPut84(chatId, session)
  return { ok: true, session, warnings }
}

async function notTaken(shell: ShellRecord, answer: Answer | null): Promise<Refused> {
  const begun = answer === null || isGone(answer) ? await restart(shell) : null
  if (begun) return refuse('rehydrated', 'The shell restarted on a new box — send the command again.', begun)
  if (answer === null) return refuse('runfail', `The shell on ${shell.nodeLabel || shell.node} could not be reached.`)
  console.warn(`[vexora84] session send failed: ${cut(textOf(answer.error) || 'no answer', 120)}`)
  return refuse('runfail', 'The shell did not take the command.')
}

/** For the program that runs: an answer to its question, or Ctrl-C. */
export async function typeIntoShell(chatId: string, text: string): Promise<boolean> {
  const shell = sessionGet84(chatId)
  if (!isLive(shell)) return false
  const answer = await askShell(
    shell.node,
    `${encodeURIComponent(shell.sessionId)}/input`,
    { data: text, typed: true },
    true,
  )
  return answer !== null && answer !== unconfirmed && answer.ok === true
}

const largestFile = 10 * 1024 * 1024

/** Puts what came with a message into the folder of the chat, so that its commands find it. */
export async function putIntoShell(chatId: string, files: readonly Attachment[]): Promise<void> {
  const shell = sessionGet84(chatId)
  if (!isLive(shell)) return
  for (const { name, file, text } of files.slice(0, 20)) {
    const blob = file ?? (text ? new Blob([text]) : null)
    if (!blob || blob.size > largestFile) continue
    const b64 = (await blobToDataUrl(blob)).split(',')[1] ?? ''
    await askShell(shell.node, `${encodeURIComponent(shell.sessionId)}/files`, {
      name: name.replace(/^\.+|[/\0]/g, ''),
      b64,
    })
  }
}

export const interruptShell = (chatId: string): Promise<boolean> => typeIntoShell(chatId, '\x03')

export interface PollOptions {
  /** Reads again from there, for a page that was loaded anew and has seen nothing. */
  since?: number
  maxWaitMs?: number
  ctrl?: AbortController | null
  onChunk?: (text: string) => void
  /** Nobody waits for the end: what a server writes is read as well. */
  follows?: boolean
}

export interface Polled {
  ok: true
  out: string
  code: number | null
  cwd: string
  idle: boolean
  stillRunning: boolean
  exited: boolean
  rehydrated: boolean
  /** The program waits for a word of the user. */
  asks: boolean
  /** Something may have come in from outside. */
  reached: boolean
  session: ShellRecord
}

/** Reads what the shell shows, until its command has ended, wants an answer, or the time is up. */
export async function sessionPoll84(
  chatId: string,
  { since, maxWaitMs, ctrl, onChunk, follows }: PollOptions = {},
): Promise<Polled | { ok: false; error: 'nosession'; out: ''; code: null; idle: false }> {
  let shell = sessionGet84(chatId)
  if (!isLive(shell)) return { ok: false, error: 'nosession', out: '', code: null, idle: false }
  const until = Date.now() + (maxWaitMs && maxWaitMs > 0 ? maxWaitMs : SESSION84_TURN_BUDGET_MS)
  let { offset, cwd } = shell
  offset = since ?? offset
  let [out, code] = ['', null as number | null]
  let [idle, exited, rehydrated, asks, reached] = [false, false, false, false, false]
  while (!ctrl?.signal.aborted && Date.now() <= until) {
    const answer = await askShell(shell.node, `${encodeURIComponent(shell.sessionId)}/output?since=${offset}`)
    if (answer === null || answer === unconfirmed || answer.ok !== true) {
      const isLost = answer === null || answer === unconfirmed || isGone(answer)
      const begun: ShellRecord | null = isLost && !rehydrated ? await restart(shell) : null
      if (!begun) break
      ;[shell, offset, cwd, rehydrated] = [begun, 0, begun.cwd, true]
      continue
    }
    const chunk = textOf(answer.out)
    out += chunk
    if (chunk) tell(onChunk, chunk)
    if (typeof answer.next === 'number') offset = answer.next
    if (typeof answer.exitCode === 'number') code = answer.exitCode
    cwd = textOf(answer.cwd) || cwd
    // All that the shell holds already belongs to this turn.
    if (typeof answer.total === 'number' && answer.total > offset) continue
    exited = answer.exited === true
    idle = exited || answer.idle === true
    asks = answer.asks === true
    reached = answer.reached === true
    // A server runs until it's stopped.
    if (idle || asks || (answer.serves === true && !follows)) break
    await pause(SESSION84_POLL_MS, ctrl?.signal).catch(() => undefined)
  }
  const stored = current(shell)
  const lastOutput = ((stored ?? shell).lastOutput + out).slice(-SESSION84_RECORD_OUT_CAP)
  const session = { ...(stored ?? shell), offset, cwd, lastOutput, updatedAt: Date.now() }
  if (stored && exited) sessionDrop84(chatId)
  else if (stored) sessionPut84(chatId, session)
  return { ok: true, out, code, cwd, idle, stillRunning: !idle, exited, rehydrated, asks, reached, session }
}

function tell(onChunk: PollOptions['onChunk'], chunk: string): void {
  try {
    onChunk?.(chunk)
  } catch (error) {
    console.warn('[vexora84] showing output failed:', error)
  }
}

/** Ends the shell with all its programs. A server that can't be reached leaves no ghost of it here. */
export async function sessionStop84(chatId: string): Promise<{ ok: true }> {
  const shell = sessionGet84(chatId)
  sessionDrop84(chatId)
  if (shell?.sessionId) await askShell(shell.node, `${encodeURIComponent(shell.sessionId)}/stop`, {}).catch(() => null)
  return { ok: true }
}

/** With all that it has left on its server. */
export async function forgetShell(chatId: string): Promise<void> {
  for (const key of [chatId, ownShell(chatId)]) {
    const node = sessionGet84(key)?.node ?? sessionNode84()
    await sessionStop84(key)
    if (node) await askShell(node, 'forget', { chatId: key })
  }
}

export interface ShellRun {
  ok: boolean
  out: string
  /** Both ends of a long output, for whoever reads it. */
  shown?: string
  code: number | null
  error?: string
  reason?: string
  session?: ShellRecord
  stillRunning?: boolean
  rehydrated?: boolean
  exited?: boolean
  asks?: boolean
  reached?: boolean
  warnings?: string[]
}

interface RunOptions {
  agreed?: boolean
  reach?: Reach | undefined
  /** Is told where the output will begin. */
  onStart?: (since: number) => void
  onChunk?: (text: string) => void
}

/** Runs a command in the chat's shell, which is opened for it, in the form of a run that happens once. */
export async function runSessionCommand84(
  chatId: string,
  command: string,
  ctrl?: AbortController | null,
  { agreed, reach, onStart, onChunk }: RunOptions = {},
): Promise<ShellRun> {
  const failed = { ok: false, out: '', code: null }
  if (!command.trim()) return { ...failed, error: 'empty' }
  if (isLive(sessionGet84(chatId))) {
    // It may have been taken back since the shell was opened.
    if (permsLoad6().rules.session84 === 'never') return { ...failed, error: 'not allowed', reason: takenBack }
  } else {
    const started = await sessionStart84(chatId, { agreed, reach })
    if (!started.ok) return { ...failed, error: started.error, reason: started.reason }
  }
  onStart?.(sessionGet84(chatId)?.offset ?? 0)
  const sent = await sessionSend84(chatId, command, reach)
  if (!sent.ok) {
    const { error, reason, session } = sent
    return { ...failed, error, reason, ...(session && { session }) }
  }
  const polled = await sessionPoll84(chatId, { ctrl, onChunk })
  if (!polled.ok) return { ...failed, error: polled.error || 'runfail' }
  const { code, session, stillRunning, rehydrated, exited, asks, reached } = polled
  const whole = settledLines(polled.out)
  const isLong = whole.length > SESSION84_STORED_OUT_CAP
  const out = isLong ? `${cut(whole, SESSION84_STORED_OUT_CAP)}\n…more output is still in the shell.` : whole
  const shown = bothEnds(whole, SESSION84_STORED_OUT_CAP)
  const { warnings } = sent
  return { ok: true, out, shown, code, session, stillRunning, rehydrated, exited, asks, reached, warnings }
}

export function sessionMsg84(
  { node, nodeLabel, cwd, restarted, restartedAt }: ShellRecord,
  run?: Pick<ShellRun, 'exited'>,
): { node: string; nodeLabel: string; cwd: string; running: boolean; restarted: boolean; restartedAt: number | null } {
  return { node, nodeLabel: nodeLabel || node, cwd, running: !run?.exited, restarted, restartedAt: restartedAt ?? null }
}
