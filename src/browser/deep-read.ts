import { limitsNow, spentToday } from '#browser/live/budget'
import { lvAct } from '#browser/live/worker'
import { lvShotBlank20 } from '#browser/run/picture'
import { smallPicture } from '#browser/small-picture'
import { guard } from '#core/guard'
import { lvPost5 } from '#relay/live-view'
import { lvNormUrl102 } from '#rules/pages/browser-address'
import { pageState88 } from '#rules/pages/page-state'
import type { BrowserRead } from '#tools/search/pages'

/** Since the page was loaded: each one may start a whole browser. */
let left = 10
const patience = { opening: 30_000, settling: 6000, reading: 15_000, picture: 5000 }
/** Without anybody's sign-ins: what is read here is told to models, also for addresses that the user has not named. */
const profile = 'reading'

/** Whether this server has one, and there is something left of its day. */
export async function isBrowserReady(): Promise<boolean> {
  const limits = await limitsNow()
  return Boolean(limits?.browser?.ready && !spentToday(limits))
}

/** Reads a page that shows itself to browsers alone. Nobody sees it open, and what the user has open stays as it is. */
export async function browseDeep88(address: string): Promise<BrowserRead | null> {
  const url = lvNormUrl102(address)
  if (!url || left <= 0) return null
  left -= 1
  if (!(await isBrowserReady())) {
    left = 0
    return null
  }
  const wish = { url, profile, consumer: 'browser' }
  const opened = await lvPost5('/session', wish, patience.opening).catch(() => null)
  if (!opened) return null
  const { sessionId } = opened
  const read = async (): Promise<BrowserRead> => {
    const settled = { sessionId, action: 'waitready', timeoutMs: patience.settling } as const
    await lvAct(settled, { ms: patience.settling + 2000 }).catch(() => undefined)
    const [{ snapshot }, shot] = await Promise.all([
      lvAct({ sessionId, action: 'snapshot' }, { ms: patience.reading }),
      // The page has been read without it.
      pictureOf(sessionId).catch(() => ''),
    ])
    const { title, text, walls } = snapshot
    const pageState = walls.captcha ? 'blocked' : pageState88(text)
    return { url: snapshot.url, title, text, pageState, ...(shot && { shot }) }
  }
  const page = await guard('Reading a page in a browser', read, null)
  lvPost5('/close', { sessionId }).catch(() => undefined)
  return page
}

/** Small enough to be kept with the answer. */
async function pictureOf(sessionId: string): Promise<string> {
  const taken = await lvPost5('/shot', { sessionId }, patience.picture)
  return (await lvShotBlank20(taken)) ? '' : smallPicture(taken.image)
}
