import type { OwnDeed } from '#browser/chrome/act'
import { lv102 } from '#browser/live/record'
import { codeOf, isCutOff, whyOf } from '#browser/live/worker'
import { lvAct102 } from '#browser/run/act'
import {
  type Action,
  type Done,
  runBrowserAction,
  runBrowserActionBusyRetry38,
  type ToolResult,
} from '#browser/run-action'
import { getSession, unlockSession } from '#browser/sessions'
import type { BrowserTask } from '#chats/browser-cards'
import { pause } from '#relay/deadline'
import { controlNamed } from '#rules/pages/page-controls'
import { cut } from '#rules/text'
import type { PageElement } from '#rules/wire/live-view-routes'

// What a task does in its page, one thing at a time. Failures stand in the result.

/** A place, a control, or the words that stand on something. */
type Target = Partial<PageElement>

/** The word for it in a result. */
const OUT_OF_REACH = 'OUT_OF_REACH'

const actMs = 60_000
const usualScroll = 600

export function lvClickTool40(task: BrowserTask, target: Target): Promise<ToolResult> {
  const { x, y, i: element, text: elementText } = target
  // With its number the worker looks for the control where it is now.
  const named = { ...(element !== undefined && { element }), ...(elementText && { elementText }) }
  return use(task, 'click', { action: 'click', x, y, ...named }, `Clicked "${nameOf(target)}".`)
}

/** `told` stands in what is kept of it, in place of a text that nobody else may know. */
export async function lvTypeTool40(
  task: BrowserTask,
  text: string,
  field?: Target | null,
  told: string = text,
  replaces = false,
): Promise<ToolResult> {
  if (!text) return refuse(task, 'Nothing to type.')
  if (field?.type?.toLowerCase() === 'password')
    return refuse(task, 'Passwords are typed by the user.', 'password_refused')
  const into = field ? ` into ${nameOf(field)}` : ''
  const summary = `Typed "${cut(told, 40)}"${into}.`
  if (field?.tag === 'select' && task.mcMode19) {
    // The extension chooses from a list at once.
    const { x = 0, y = 0 } = field
    return use(task, 'type', { action: 'choose', option: text, x, y }, summary)
  }
  if (field?.tag === 'select') return choose(task, text, field)
  if (!field) return use(task, 'type', { action: 'type', text }, summary)
  const { x, y, i: element, text: elementText } = field
  // The worker finds the field wherever it is now. What stood there makes room, but for a text of several lines.
  const named = element === undefined ? {} : { element, ...(elementText && { elementText }), clearFirst: true }
  return use(task, 'type', { action: 'type', text, x, y, ...named, ...(replaces && { replaces }) }, summary)
}

/** One of a list is chosen as people do it: the list is opened, and the entry clicked. Then it has to stand there. */
function choose(task: BrowserTask, wanted: string, list: Target): Promise<ToolResult> {
  const press = (control: Target) =>
    lvAct102(task, { action: 'click', element: control.i, elementText: control.text }, { ms: actMs })
  const read = async () => (await lvAct102(task, { action: 'snapshot' }, { ms: actMs })).snapshot.elements
  return alone(task, 'type', async () => {
    try {
      for (let times = 0; times < 2; times += 1) {
        await press(list)
        const entries = await onceThere(async () => (await read()).filter(({ tag }) => tag === 'option'))
        const entry = controlNamed({ elements: entries }, wanted)
        if (!entry) {
          await lvAct102(task, { action: 'key', key: 'Escape' }, { ms: actMs })
          const names = entries.slice(0, 40).map(({ text }) => cut(text, 40))
          return { error: `the list "${nameOf(list)}" has no "${cut(wanted, 40)}", only: ${names.join(', ')}` }
        }
        const { state } = await press(entry)
        // It is chosen once somebody has read what that does.
        const chosen = `Chose "${cut(entry.text, 40)}" in ${nameOf(list)}.`
        if (state.held?.some(({ isAhead }) => isAhead)) return { url: state.url, summary: chosen }
        const now = (await read()).find(({ tag, text }) => tag === 'select' && text === list.text)
        // A list that has gone with its choice has led on.
        if (!now || now.value === entry.text) return { url: state.url, summary: chosen }
      }
      return { error: `the list "${nameOf(list)}" didn't take "${cut(wanted, 40)}"` }
    } catch (error) {
      return { error: whyOf(error), code: codeOf(error) }
    }
  })
}

/** On a busy machine a list opens a moment after it was pressed. */
async function onceThere<One>(read: () => Promise<One[]>): Promise<One[]> {
  const end = Date.now() + mostOpening
  for (;;) {
    const all = await read()
    if (all.length > 0 || Date.now() > end) return all
    await pause(100)
  }
}
const mostOpening = 1500

export function lvScrollTool40(task: BrowserTask, distance?: number | null): Promise<ToolResult> {
  const dy = distance ?? usualScroll
  return use(task, 'scroll', { action: 'scroll', dy }, dy < 0 ? 'Scrolled up.' : 'Scrolled down.')
}

/** Does something with the page to itself. */
export function alone(task: BrowserTask, action: Action['action'], run: () => Promise<Done>): Promise<ToolResult> {
  const whose = { sessionId: task.sessionId ?? '', taskId: task.statusTaskId30 ?? null }
  return runBrowserActionBusyRetry38(() => runBrowserAction({ action, ...whose, run }))
}

/** The user takes over: what another task holds stays with it. */
export function lvUnlockLiveSession40(): void {
  if (lv102.sessionId) unlockSession(lv102.sessionId, lv102.taskMsg?.lvTask?.statusTaskId30)
}

/** A step that a browser refused, with the worker's word for it. */
export interface StepFailure extends Error {
  code?: string
}

/** For whoever would rather have a failure thrown. */
export function landed({ ok, error, message }: ToolResult): void {
  if (ok) return
  throw Object.assign(new Error(error?.detail || message), error?.cause && { code: error.cause })
}

function nameOf({ text, tag }: Target): string {
  return text || tag || ''
}

function use(
  task: BrowserTask,
  action: 'click' | 'type' | 'scroll',
  deed: OwnDeed,
  summary: string,
): Promise<ToolResult> {
  return alone(task, action, async () => {
    try {
      const { state } = await lvAct102(task, deed, { ms: actMs })
      return { url: state.url, summary }
    } catch (error) {
      const url = getSession(task.sessionId ?? '')?.url || task.url || ''
      return { url, error: whyOf(error), code: isCutOff(error) ? OUT_OF_REACH : codeOf(error) }
    }
  })
}

function refuse(task: BrowserTask, error: string, code?: string): Promise<ToolResult> {
  return alone(task, 'type', async () => ({ error, ...(code && { code }) }))
}
