import { lvRecordHistory13 } from '#browser/history'
import { type Heading, lv102 } from '#browser/live/record'
import { tabOf } from '#browser/live/session'
import { lvAct, type Patience, tabOnScreen } from '#browser/live/worker'
import type { Deed } from '#browser/run/act'
import { bwPublish27 } from '#browser/workspace/publish'
import { bw27 } from '#browser/workspace/record'
import { bwRecordVisit27, stepTo } from '#browser/workspace/state'
import { messageKey } from '#chats/message'
import { late } from '#core/late'
import { state } from '#core/state'
import { lvIsRealUrl102 } from '#rules/pages/browser-address'
import { lvScrub14 } from '#rules/pages/engine-names'
import type { ActAnswer, BrowserAct, PageState } from '#rules/wire/live-view-routes'

/** So many milliseconds, and more for a long sentence: so many for each sign. */
const reading = { atLeast: 2500, sign: 60 }
let passing: ReturnType<typeof setTimeout> | undefined

/** Says something in the header of the workspace for a moment. */
export function lvSetStatus102(text: string): void {
  const time = Math.max(reading.atLeast, text.length * reading.sign)
  Object.assign(bw27, { statusText: lvScrub14(text), transientUntil: Date.now() + time })
  clearTimeout(passing)
  passing = setTimeout(lvPaintStatus13, time)
  bwPublish27()
}

/** The usual line is back. */
export function lvPaintStatus13(): void {
  clearTimeout(passing)
  bw27.transientUntil = 0
  bwPublish27()
}

export async function lvShow102(): Promise<void> {
  lv102.open = true
  lv102.openIn.add(state.currentChatId)
  bwPublish27()
  await late.ensureWorkspace?.()
}

/** After the page has changed, or whose it is. */
export function lvPaint102(): void {
  const { taskMsg, url } = lv102
  if (taskMsg?.lvTask) Object.assign(bw27, { task: taskMsg.lvTask, taskMsgId: messageKey(taskMsg) })
  lvRecordHistory13(url)
  bw27.visited = bwRecordVisit27(bw27.visited, url)
  Object.assign(bw27, stepTo(bw27, url))
  bwPublish27()
}

/**
 * Where the worker says that the page is. False, and nothing changes, for an empty tab, for a page that is no longer on
 * screen, and while another address is on its way: what comes from the page before would cover it.
 */
export function lvAcceptStateUrl102(url: string, sessionId = lv102.sessionId, heading: Heading | null = null): boolean {
  if (!lvIsRealUrl102(url) || !sessionId || sessionId !== lv102.sessionId || heading !== lv102.heading) return false
  if (lv102.url !== url) {
    lv102.url = url
    lvPaint102()
  }
  return true
}

/** Does one thing in the page on screen, and hears with the answer where that is now. */
export async function actOnScreen<Action extends Deed['action']>(
  deed: Deed & { action: Action },
  patience?: Patience,
): Promise<ActAnswer<Action>> {
  const tab = tabOnScreen()
  const answer = await lvAct({ ...tab, ...deed } as BrowserAct, patience)
  lvNotePage(answer.state, tab.sessionId)
  return answer as ActAnswer<Action>
}

/** The list that Back and Forward go through moves along with the page. */
export async function stepOnScreen(action: 'back' | 'forward' | 'reload'): Promise<void> {
  const { hist, histIdx, isAnew } = bw27
  const url = isAnew && action !== 'reload' && hist[histIdx + (action === 'back' ? -1 : 1)]
  bw27.navPending = action === 'reload' ? null : action
  try {
    await actOnScreen(url ? { action: 'navigate', url } : { action })
  } finally {
    bw27.navPending = null
  }
}

/** What the worker says of the page with each picture, and after each thing done there. */
export function lvNotePage(
  { url, title, profile, wantsFile: wanted, held: [held] = [], stayed = held, downloaded = 0 }: PageState,
  sessionId: string,
  heading: Heading | null = null,
): void {
  const wantsFile = wanted ?? null
  // A task goes on in the tab behind.
  const behind = sessionId === lv102.sessionId ? null : tabOf(sessionId)
  if (behind && (behind.url !== url || behind.title !== title) && lvIsRealUrl102(url)) {
    Object.assign(behind, { url, title, ...(profile && { profile }) })
    bwPublish27()
  }
  if (!lvAcceptStateUrl102(url, sessionId, heading)) return
  if (profile && profile !== lv102.profile) {
    lv102.profile = profile
    bwPublish27()
  }
  const isSame = lv102.title === title && lv102.downloaded === downloaded && lv102.stayed?.id === stayed?.id
  if (isSame && Boolean(lv102.wantsFile) === Boolean(wantsFile)) return
  Object.assign(lv102, { title, wantsFile, stayed: stayed ?? null, downloaded })
  bwPublish27()
}
