import type { OwnDeed } from '#browser/chrome/act'
import { type Action, type Done, runBrowserAction, runBrowserActionBusyRetry38, type ToolResult } from '#browser/driver'
import { lv102 } from '#browser/live/record'
import { codeOf, whyOf } from '#browser/live/worker'
import { type Deed, lvAct102 } from '#browser/run/act'
import { getSession, unlockSession } from '#browser/sessions'
import type { BrowserTask } from '#chats/browser-cards'
import type { Acted, PageElement, SnapshotTaken } from '#rules/live-view-routes'
import { controlNamed } from '#rules/page-controls'
import { cut } from '#rules/text'

/** What a task does in its page, one thing at a time. Failures stand in the result. */
type Target = Pick<PageElement, 'x' | 'y'> & Partial<PageElement>

const actMs = 60_000
const usualScroll = 600

export function lvClickTool40(task: BrowserTask, target: Target): Promise<ToolResult> {
  const { x, y, i: element, text: elementText } = target
  // With its number the worker looks for the control where it is now.
  const named = { ...(element !== undefined && { element }), ...(elementText && { elementText }) }
  return use(task, 'click', [{ action: 'click', x, y, ...named }], `Clicked "${nameOf(target)}".`)
}

export async function lvTypeTool40(task: BrowserTask, text: string, field?: Target | null): Promise<ToolResult> {
  if (!text) return refuse(task, 'Nothing to type.')
  if (field?.type?.toLowerCase() === 'password')
    return refuse(task, 'Passwords are typed by the user.', 'password_refused')
  const into = field ? ` into ${nameOf(field)}` : ''
  const summary = `Typed "${cut(text, 40)}"${into}.`
  if (field?.i === undefined) {
    const place = field ? { x: field.x, y: field.y } : {}
    return use(task, 'type', [{ action: 'type', text, ...place }], summary)
  }
  if (task.mcMode19) return use(task, 'type', [inOwnChrome(field, text)], summary)
  if (field.tag === 'select') return choose(task, text, field)
  const { i: element, text: elementText } = field
  const reach: Deed = { action: 'click', element, ...(elementText && { elementText }) }
  // The worker finds the field wherever it is now, and what stood there makes room.
  return use(task, 'type', [reach, { action: 'key', key: 'Control+A' }, { action: 'type', text }], summary)
}

/** The extension writes into a field, and chooses from a list, at once. */
function inOwnChrome({ tag, x, y }: Target, text: string): OwnDeed {
  return tag === 'select' ? { action: 'choose', option: text, x, y } : { action: 'write', text, x, y }
}

/** One of a list is chosen as people do it: the list is opened, and the entry clicked. */
function choose(task: BrowserTask, wanted: string, list: Target): Promise<ToolResult> {
  return alone(task, 'type', async () => {
    try {
      await lvAct102(task, { action: 'click', element: list.i, elementText: list.text }, { ms: actMs })
      const { snapshot } = await lvAct102<SnapshotTaken>(task, { action: 'snapshot' }, { ms: actMs })
      const entries = snapshot.elements.filter(({ tag }) => tag === 'option')
      const entry = controlNamed({ elements: entries }, wanted)
      if (!entry) {
        await lvAct102(task, { action: 'key', key: 'Escape' }, { ms: actMs })
        const names = entries.slice(0, 40).map(({ text }) => cut(text, 40))
        return { error: `the list "${nameOf(list)}" has no "${cut(wanted, 40)}", only: ${names.join(', ')}` }
      }
      const { state } = await lvAct102(
        task,
        { action: 'click', element: entry.i, elementText: entry.text },
        { ms: actMs },
      )
      return { url: state.url, summary: `Chose "${cut(entry.text, 40)}" in ${nameOf(list)}.` }
    } catch (error) {
      return { error: whyOf(error), code: codeOf(error) }
    }
  })
}

export function lvScrollTool40(task: BrowserTask, distance?: number | null): Promise<ToolResult> {
  const dy = distance ?? usualScroll
  return use(task, 'scroll', [{ action: 'scroll', dy }], dy < 0 ? 'Scrolled up.' : 'Scrolled down.')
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

function nameOf({ text, tag }: Target): string {
  return text || tag || ''
}

function use(
  task: BrowserTask,
  action: 'click' | 'type' | 'scroll',
  deeds: readonly (Deed | OwnDeed)[],
  summary: string,
): Promise<ToolResult> {
  return alone(task, action, async () => {
    try {
      let answer: Acted | undefined
      for (const deed of deeds) answer = await lvAct102(task, deed, { ms: actMs })
      return { url: answer!.state.url, summary }
    } catch (error) {
      return { url: getSession(task.sessionId ?? '')?.url || task.url || '', error: whyOf(error), code: codeOf(error) }
    }
  })
}

function refuse(task: BrowserTask, error: string, code?: string): Promise<ToolResult> {
  return alone(task, 'type', async () => ({ error, ...(code && { code }) }))
}
