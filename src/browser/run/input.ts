import { type Done, runBrowserAction, runBrowserActionBusyRetry38, type ToolResult } from '#browser/driver'
import { lv102 } from '#browser/live/record'
import { codeOf, lvAct, whyOf } from '#browser/live/worker'
import { getSession, unlockSession } from '#browser/sessions'
import type { BrowserTask } from '#chats/browser-cards'
import type { BrowserAct, PageElement } from '#rules/live-view-routes'
import { cut } from '#rules/text'

/** What a task does in its page, one thing at a time. Failures stand in the result. */
type Target = Pick<PageElement, 'x' | 'y'> & Partial<PageElement>

const actMs = 60_000
const usualScroll = 600

export function lvClickTool40(task: BrowserTask, target: Target): Promise<ToolResult> {
  const { x, y, i: element, text: elementText } = target
  // With its number the worker looks for the control where it is now.
  const named = { ...(element !== undefined && { element }), ...(elementText && { elementText }) }
  return use(task, 'click', { action: 'click', x, y, ...named }, `Clicked "${nameOf(target)}".`)
}

export async function lvTypeTool40(task: BrowserTask, text: string, field?: Target | null): Promise<ToolResult> {
  if (!text) return refuse(task, 'Nothing to type.')
  if (field?.type?.toLowerCase() === 'password')
    return refuse(task, 'Passwords are typed by the user.', 'password_refused')
  const into = field ? ` into ${nameOf(field)}` : ''
  const place = field ? { x: field.x, y: field.y } : {}
  return use(task, 'type', { action: 'type', text, ...place }, `Typed "${cut(text, 40)}"${into}.`)
}

export function lvScrollTool40(task: BrowserTask, distance?: number | null): Promise<ToolResult> {
  const dy = distance ?? usualScroll
  return use(task, 'scroll', { action: 'scroll', dy }, dy < 0 ? 'Scrolled up.' : 'Scrolled down.')
}

/** The user takes over: what another task holds stays with it. */
export function lvUnlockLiveSession40(): void {
  if (lv102.sessionId) unlockSession(lv102.sessionId, lv102.taskMsg?.lvTask?.statusTaskId30)
}

function nameOf({ text, tag }: Target): string {
  return text || tag || ''
}

type Tool = 'click' | 'type' | 'scroll'
type Deed = BrowserAct extends infer Act ? (Act extends unknown ? Omit<Act, 'sessionId' | 'targetId'> : never) : never

function use(task: BrowserTask, action: Tool, deed: Deed, summary: string): Promise<ToolResult> {
  return run(task, action, async (sessionId) => {
    const tab = lv102.sessionId === sessionId && lv102.targetId ? { targetId: lv102.targetId } : {}
    try {
      const { state } = await lvAct({ sessionId, ...tab, ...deed } as BrowserAct, { ms: actMs })
      return { url: state.url, summary }
    } catch (error) {
      return { url: getSession(sessionId)?.url || task.url || '', error: whyOf(error), code: codeOf(error) }
    }
  })
}

function refuse(task: BrowserTask, error: string, code?: string): Promise<ToolResult> {
  return run(task, 'type', async () => ({ error, ...(code && { code }) }))
}

function run(task: BrowserTask, action: Tool, work: (sessionId: string) => Promise<Done>): Promise<ToolResult> {
  const sessionId = task.sessionId ?? ''
  const taskId = task.statusTaskId30 ?? null
  return runBrowserActionBusyRetry38(() => runBrowserAction({ action, sessionId, taskId, run: () => work(sessionId) }))
}
