import type { ActionName } from '#browser/chrome/actions'
import { placeScript } from './gate'
import { isVexora, leaveNow } from './leave'
import type { PageDeeds } from './page'

/** The way to a page in a tab that the user has given away. */
export type OneShot = Exclude<ActionName, 'getStatus' | 'startStream' | 'stopStream' | 'pauseStream' | 'resumeStream'>
export interface Around {
  signal: AbortSignal
  run(action: string, params: unknown): Promise<object>
  /** The window of the page that asks. */
  windowId?: number
}

export const refusal = (error: string, detail: string) => Object.assign(new Error(detail), { code: error })
export const pausedByUser = 'The user has paused My Chrome.'
export const stopped = () => refusal('action_failed', 'The action was stopped while it was running.')

const loadingMs = 60_000
/** In milliseconds, for the pictures of a page. */
const patienceMs = 5000

export async function until<Found>(
  look: () => Promise<Found | null>,
  ms: number,
  signal?: AbortSignal,
): Promise<Found | null> {
  for (const end = Date.now() + ms; ; ) {
    if (signal?.aborted) throw stopped()
    const found = await look()
    if (found !== null || Date.now() > end) return found
    await new Promise((goOn) => setTimeout(goOn, 100))
  }
}

/** A tab that the user has given away, or that was opened for Vexora. They may have taken it back a moment ago. */
export async function tabOf(tabId: number | undefined, isLeft = false): Promise<chrome.tabs.Tab> {
  if (tabId === undefined) throw refusal('bad_tab', 'A tab number is needed for that action.')
  const tab = await chrome.tabs.get(tabId).catch(() => null)
  if (!tab) throw refusal('no_such_tab', 'That tab is closed.')
  const { held, paused, origin } = await leaveNow()
  if (paused) throw refusal('paused', pausedByUser)
  if (!(tabId in held)) throw refusal('user_declined', 'The user has not given that tab to Vexora.')
  const address = tab.url || tab.pendingUrl || ''
  if (!/^https?:/.test(address)) throw refusal('not_scriptable', 'That page is Chrome’s own.')
  if (!isLeft && isVexora(address, origin)) throw refusal('not_scriptable', 'There only the user presses.')
  return tab
}

export function complete(tabId: number, signal?: AbortSignal): Promise<boolean | null> {
  const isComplete = async () =>
    (await chrome.tabs.get(tabId)).status === 'complete' || (await isReadable(tabId)) ? true : null
  return until(isComplete, loadingMs, signal)
}

/** A picture that never comes keeps nobody from reading the page. */
async function isReadable(tabId: number): Promise<boolean> {
  const isThere = (patience: number) => document.readyState !== 'loading' && performance.now() > patience
  const script = { target: { tabId }, func: isThere, args: [patienceMs] as [number], injectImmediately: true }
  const [answer] = await chrome.scripting.executeScript(script).catch(() => [])
  return answer?.result === true
}

/** True once the page is there and can be used. What Chrome shows in place of a page can't. */
export async function loaded(tabId: number, signal?: AbortSignal): Promise<boolean> {
  if (!(await complete(tabId, signal))) return false
  return chrome.scripting.executeScript({ target: { tabId }, func: () => true }).then(
    () => true,
    () => false,
  )
}

/** What a message asks for is done in its page, or in a frame of that. */
export async function inPage(
  name: string,
  tabId: number | undefined,
  given: object,
  { signal }: Pick<Around, 'signal'>,
  frameId = 0,
): Promise<never> {
  const { id } = await tabOf(tabId)
  if (!(await loaded(id!, signal))) throw refusal('tab_loading', 'That page is not there yet, or can’t be used.')
  // The page may have taken a minute.
  await tabOf(tabId)
  if (signal.aborted) throw stopped()
  const target = { tabId: id!, ...(frameId > 0 && { frameIds: [frameId] }) }
  await placeScript('page.js', target)
  const [answer] = await chrome.scripting.executeScript({
    target,
    func: (name: string, given: object) => (globalThis as { vexoraDeeds?: PageDeeds }).vexoraDeeds?.[name]?.(given),
    args: [name, given],
  })
  const told = answer?.result as { ok?: boolean; error?: string; detail?: string } | undefined
  if (!told) throw refusal('no_content_reply', 'The page gave no answer.')
  if (!told.ok) throw refusal(told.error!, told.detail!)
  return told as never
}
