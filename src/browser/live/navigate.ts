import { lvNotePage } from '#browser/live/panel'
import { lv102 } from '#browser/live/record'
import { whileOnScreen } from '#browser/live/session'
import { codeOf, lvAct, TOO_LONG, tabOnScreen, whyOf } from '#browser/live/worker'
import { type Done, runBrowserAction, type ToolResult } from '#browser/run-action'
import { bwPublish27 } from '#browser/workspace/publish'
import { type Deadline, deadline, pause } from '#relay/deadline'
import { lvIsRealUrl102 } from '#rules/pages/browser-address'
import { cut } from '#rules/text'
import type { PageState, SessionToOpen } from '#rules/wire/live-view-routes'

/** All of it, then the reading of the page at its end, and how long an empty tab gets to become a page. */
const patience = { all: 85_000, reading: 10_000, settling: 1200 }

/** What the result says when the page was left or closed before the new one had come. */
export const LEFT = 'session changed'

/** Sends the page on screen to an address, or to a search for words. The one way to do so: it has the page to itself. */
export function navigateOnScreen(address: string, how: How = {}): Promise<ToolResult> {
  return runBrowserAction({
    action: 'navigate',
    sessionId: lv102.sessionId ?? '',
    taskId: lv102.taskMsg?.lvTask?.statusTaskId30,
    run: () => goTo(address, how),
  })
}
type How = Pick<SessionToOpen, 'knownAt' | 'isNamed'>

async function goTo(address: string, how: How): Promise<Done> {
  const [before, left] = [lv102.url, whileOnScreen()]
  const heading = { url: address }
  const limit = deadline(patience.all, left)
  lv102.heading = heading
  bwPublish27()
  try {
    const page = await landAt(address, limit, how)
    if (!page) {
      if (before) await lvAct({ ...tabOnScreen(), action: 'navigate', url: before }, limit)
      return { error: 'it came back blank' }
    }
    if (!left.aborted) lvNotePage(page, lv102.sessionId!, heading)
    const { url } = page
    const read = await readPage()
    return left.aborted ? { error: LEFT } : { url, detail: `opened ${url}`, ...read }
  } catch (error) {
    if (left.aborted) return { error: LEFT }
    return { error: limit.timedOut() ? TOO_LONG : whyOf(error), code: codeOf(error) || undefined }
  } finally {
    limit.met()
    if (lv102.heading === heading) lv102.heading = null
  }
}

/** Where the tab has got to. Null when it shows no page, also after a moment. */
async function landAt(address: string, limit: Deadline, { knownAt, isNamed }: How): Promise<PageState | null> {
  const more = { ...(knownAt && { knownAt }), ...(isNamed && { isNamed }) }
  const deed = { ...tabOnScreen(), action: 'navigate', url: address, ...more } as const
  const { state } = await lvAct(deed, limit)
  if (lvIsRealUrl102(state.url)) return state
  await pause(patience.settling, limit.signal)
  const { snapshot } = await lvAct({ ...tabOnScreen(), action: 'snapshot' }, limit)
  return lvIsRealUrl102(snapshot.url) ? { url: snapshot.url, title: snapshot.title } : null
}

/** For the record of what was done. The page is read where it is open, so as the user sees it, signed in or not. */
async function readPage(): Promise<Pick<Done, 'summary' | 'keyElements' | 'readTimedOut'>> {
  try {
    const ask = { ...tabOnScreen(), action: 'snapshot' } as const
    const { snapshot } = await lvAct(ask, { ms: patience.reading, signal: whileOnScreen() })
    const lines = snapshot.text.split('\n').map((line) => line.trim())
    return { summary: cut(snapshot.text, 1200), keyElements: lines.filter(Boolean).slice(0, 12) }
  } catch {
    return { readTimedOut: true }
  }
}
