/*
 * Runs the steps of a long job one by one and tells what came of each. A step's page comes from
 * `ensureSession44`, which takes up the one the job knows or opens another and writes its id into
 * the job. `doStep44` then picks the work by the step's name and turns whatever that work returns
 * or throws into a `StepResult`. After a failure, `stepEffectCheck44` looks at the page to judge
 * whether the step went through all the same. Job and step are changed in place, and nothing here
 * saves them.
 */
import { asksIn } from '#browser/chrome/act'
import { myChrome } from '#browser/chrome/my-chrome'
import { openOwnTab, refreshHeld } from '#browser/chrome/tabs-in-use'
import { lvProfile77 } from '#browser/live/open-page'
import { newSession } from '#browser/live/session'
import { codeOf, whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import { landed, lvClickTool40 } from '#browser/run/input'
import type { LongJob, LongStep, StepResult } from '#browser/run/long-record'
import { getSession, trackSession } from '#browser/sessions'
import type { Snapshot } from '#browser/task/task-record'
import { lvUpload102 } from '#browser/workspace/file-field'
import type { BrowserTask } from '#chats/browser-cards'
import { connectorCall } from '#connectors/ask-service'
import { state } from '#core/state'
import { pause } from '#relay/deadline'
import { normalizeBrowserUrl20 } from '#rules/pages/browser-address'
import { asNobody } from '#rules/pages/browser-profiles'
import { recordOf } from '#rules/record'
import { cut, messageOf, textOf } from '#rules/text'

/** What a long job does in its page, one step at a time. */

const patience = {
  page: 75_000,
  reading: 60_000,
  ping: 20_000,
  text: 120_000,
  betweenLooks: 1000,
  codespace: 120_000,
  betweenStates: 5000,
}

type Slot = 0 | 1

/** One of the job's pages, which is opened anew where it has ended meanwhile. */
export async function ensureSession44(job: LongJob, slot: Slot = 0): Promise<BrowserTask | null> {
  const { mode } = job
  const open = mode === 'mychrome' ? inOwnChrome : onServer
  const task = await open(job, job.sessionIds[slot] ?? null).catch(() => null)
  // The mode is compared again because it may have changed while the page was opening. A page of
  // the former mode must not end up in the job, so nothing has been written to it before this
  // line.
  if (!task || job.mode !== mode) return null
  job.sessionIds[slot] = task.sessionId!
  if (slot === 0) job.sessionId = task.sessionId!
  asksIn.set(task, state.chats[job.chatId ?? ''] ?? null)
  return task
}

/**
 * A known page is kept if it answers a ping within 20 seconds. A failed ping counts as gone, and a
 * new session is opened at the job's address, so whatever stood in the old page isn't carried
 * over.
 */
async function onServer({ url }: LongJob, sessionId: string | null): Promise<BrowserTask | null> {
  const known: BrowserTask = { sessionId, url }
  const isThere = sessionId && (await lvAct102(known, { action: 'ping' }, { ms: patience.ping }).catch(() => null))
  if (isThere) {
    // A page can outlive the app's own list of sessions, so one that answers but isn't listed is
    // entered again.
    if (!getSession(sessionId)) trackSession({ id: sessionId, url: isThere.state.url })
    return known
  }
  const session = await newSession(url, asNobody(lvProfile77()))
  if (!session.sessionId) return null
  trackSession({ id: session.sessionId, url: session.url })
  return { sessionId: session.sessionId, url }
}

/** A tab of the job's own: never one that the user, a task or its other page has. */
async function inOwnChrome({ url, steps }: LongJob, sessionId: string | null): Promise<BrowserTask | null> {
  myChrome.configure(state.myChromeExtId19)
  if ((await myChrome.getConnectionState()) !== 'connected') return null
  const { tabs = [] } = sessionId ? await myChrome.listTabs().catch(() => ({ tabs: [] })) : {}
  const there = tabs.find(({ id }) => `mc-${id}` === sessionId)
  const opened = there ? null : await openOwnTab(url || steps.find((step) => step.url)?.url || someCode)
  const tabId = opened?.tabId ?? there!.id!
  const id = trackSession({ id: `mc-${tabId}`, url: opened?.url ?? there?.url ?? url, origin: 'mychrome' })
  if (opened) void refreshHeld()
  return { sessionId: id, url, engine: 'mychrome', mcMode19: true, mcTabId19: tabId }
}

/**
 * Opened when neither the job nor one of its steps has an address.
 */
const someCode = 'https://github.com/'

/**
 * The returned string becomes the summary of the step. Failure is told by throwing, which
 * `doStep44` catches.
 */
type Work = (step: LongStep, task: BrowserTask, job: LongJob, stop: AbortSignal) => Promise<string>

const works: Record<string, Work> = {
  async navigate({ url }, task, job) {
    const address = url || job.url
    await lvAct102(task, { action: 'navigate', url: address }, { ms: patience.page })
    job.lastNavAt = Date.now()
    return `navigated to ${address}`
  },
  async wait({ text = '', timeoutMs }, task, _, stop) {
    await waitForReady44(task, text, timeoutMs, stop)
    return `found "${text}"`
  },
  async click({ x, y, element, text = '' }, task) {
    // An index means something only in a fresh snapshot. If it's no longer there, the click fails
    // even when x and y are given, since something else may lie at that point by now.
    const page = element === undefined ? null : await read(task)
    const control = page?.elements.find(({ i }) => i === element)
    if (page && !control) throw new Error('target no longer on page — not clicking')
    if (!control && (x === undefined || y === undefined)) throw new Error('click needs x/y or an element index')
    landed(await lvClickTool40(task, control ?? { x: x!, y: y!, text }))
    return 'clicked'
  },
  async upload(step) {
    if (!step.data) throw new Error('upload step has no file data')
    const { name, bytes, url } = await lvUpload102(step.name, step.type, step.data)
    // Kept on the step as the proof that the upload went through: `stepEffectCheck44` looks for
    // nothing else.
    step.url = url
    return `uploaded ${name} (${bytes} bytes) — ${url}`
  },
  async test(_, task, job) {
    const trouble = troubleOn(await read(task))
    if (trouble) throw new Error(trouble)
    // What the user's own pages say in their console is nobody's business.
    if (task.mcMode19) return 'page checks passed'
    const { enabled, entries } = await lvAct102(task, { action: 'console', since: job.lastNavAt ?? 0 })
    const [first, ...more] = entries.filter(({ level, kind }) => level === 'error' || kind === 'error')
    // Names the first error and counts the others: three of them end in "(+2 more)".
    if (first) throw new Error(`console: ${cut(first.text, 120)}${more.length > 0 ? ` (+${more.length} more)` : ''}`)
    return `page checks passed (${enabled ? 'console: 0 errors' : 'console capture off'})`
  },
  async codespace({ repository_id, branch }, _, __, signal) {
    const { result } = await connectorCall('github', 'createCodespace', { repository_id, branch }, { signal })
    const name = textOf(recordOf(result).name)
    if (!name) throw new Error('codespace create failed')
    // A timeout here fails the step although the codespace has been created, which is why its
    // effect counts as unknown afterwards.
    await waitForCodespaceAvailable44(name, patience.codespace, signal)
    return `codespace ${name} Available`
  },
}
works.open = works.navigate!

/** Done twice, they order, send or cost something twice. */
export const isOnceOnly = (step: LongStep): boolean => ['click', 'codespace'].includes(workOf(step))

/**
 * A step with the id "test" and no action, or an empty one, runs `test`. Both the work and the
 * check of its effect go by this name.
 */
export const workOf = ({ action, id }: LongStep) => action || id

export async function doStep44(
  job: LongJob,
  step: LongStep,
  task: BrowserTask,
  stop: AbortSignal,
): Promise<StepResult> {
  const name = workOf(step)
  // Without the check for own keys, a name such as "toString" would find a function that every
  // object inherits.
  const work = Object.hasOwn(works, name) ? works[name] : undefined
  if (!work) return { ok: false, error: `unknown long-job step: ${name}` }
  try {
    return { ok: true, summary: await work(step, task, job, stop) }
  } catch (error) {
    return { ok: false, error: whyOf(error), code: codeOf(error), ...(name === 'test' && { nextStep: 'fix' }) }
  }
}

async function read(task: BrowserTask): Promise<Snapshot> {
  return (await lvAct102(task, { action: 'snapshot' }, { ms: patience.reading })).snapshot
}

/** Pages about a failure are short. A long one may well be about errors, or say that something cannot be. */
const mostOnFailure = 1500

/**
 * An empty string means that nothing was found. With the title "404 Not Found", the text "Gone"
 * and no elements it gives "page title reports an error: 404 Not Found; page looks blank". From
 * 1500 characters on, neither title nor text is searched for errors.
 */
export function troubleOn({ title, text, elements }: Pick<Snapshot, 'title' | 'text' | 'elements'>): string {
  const isShort = text.length < mostOnFailure
  const found = [
    isShort && /error|404|500/i.test(title) && `page title reports an error: ${cut(title, 80)}`,
    isShort && /uncaught|failed to|cannot/i.test(text) && 'page text reports an error',
    text.trim().length < 10 && elements.length === 0 && 'page looks blank',
  ]
  return found.filter(Boolean).join('; ')
}

/** Whether a step that failed has had its effect all the same. What can't be seen is never done twice. */
export async function stepEffectCheck44(
  job: LongJob,
  step: LongStep,
  task: BrowserTask,
  before: string,
): Promise<'done' | 'not-done' | 'unknown'> {
  const name = workOf(step)
  if (name === 'upload') return step.url ? 'done' : 'unknown'
  if (name === 'codespace') return 'unknown'
  // The other steps only look or wait, so doing them again does no harm.
  if (!['navigate', 'open', 'click'].includes(name)) return 'not-done'
  const page = await read(task).catch(() => null)
  if (!page) return 'unknown'
  const isAt = (url: string) => url !== '' && withoutQuery(url) === withoutQuery(page.url)
  if (name !== 'click') return isAt(step.url || job.url) ? 'done' : 'not-done'
  // Having left the address from before the click is the only thing that counts as proof of it. If
  // `before` is empty, this can't be told.
  if (before && !isAt(before)) return 'done'
  const { element, text } = step
  // A missing control or missing words may be the click's doing or not, hence "unknown". Where the
  // snapshot was cut short, their absence says nothing and isn't counted.
  const isGone = element !== undefined && !page.elementsTruncated && !page.elements.some(({ i }) => i === element)
  const isUnsaid = Boolean(text) && !page.textTruncated && !page.text.includes(text!)
  return isGone || isUnsaid ? 'unknown' : 'not-done'
}

/**
 * Going from `/cart?step=1` to `/cart?step=2` counts as staying at the same address.
 */
const withoutQuery = (url: string) => normalizeBrowserUrl20(url.replace(/[?#].*$/, ''))

/** Comes back when the machine is up, which takes GitHub a minute or two. */
async function waitForCodespaceAvailable44(name: string, timeoutMs: number, signal: AbortSignal): Promise<void> {
  // Looks at once, then every five seconds. States other than these two just mean another look,
  // but a call that fails ends the waiting.
  for (const end = Date.now() + timeoutMs; Date.now() < end; await pause(patience.betweenStates, signal)) {
    const { state } = recordOf((await connectorCall('github', 'getCodespace', { name }, { signal })).result)
    if (state === 'Available') return
    if (state === 'Failed') throw new Error('codespace failed to start')
  }
  throw new Error('timeout waiting for codespace Available')
}

/** Comes back when the page shows these words. */
export async function waitForReady44(
  task: BrowserTask,
  text: string,
  timeoutMs: number | undefined,
  stop: AbortSignal,
): Promise<void> {
  const wanted = text.trim()
  // Every page includes an empty string, so blank words would be found at once.
  if (!wanted) throw new Error('waitFor needs text')
  // A limit that is missing, zero or negative gives two minutes.
  const end = Date.now() + (timeoutMs && timeoutMs > 0 ? timeoutMs : patience.text)
  for (;;) {
    // Other errors leave `page` undefined and are made up for by the next look. A closed session
    // won't come back, so it ends the waiting.
    const page = await read(task).catch((error) => {
      if (/session|closed/i.test(messageOf(error))) throw new Error('session closed')
    })
    if (page?.text.includes(wanted)) return
    // Checked only after the words were looked for, so a page read just as time runs out still
    // counts. A slow read can therefore carry the wait past its limit.
    if (Date.now() >= end) throw new Error(`timeout waiting for "${wanted}"`)
    await pause(patience.betweenLooks, stop)
  }
}
