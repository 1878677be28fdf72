import { limitsNow, spentToday } from '#browser/live/budget'
import { lvProfile77 } from '#browser/live/open-page'
import { pageSize } from '#browser/live/size'
import { lvAct } from '#browser/live/worker'
import { arrive, begin, bp95, fail, picture, type ReadTab, tabFor } from '#browser/reading/tabs'
import { lvShotBlank20 } from '#browser/run/picture'
import { smallPicture } from '#browser/small-picture'
import { guard } from '#core/guard'
import { late } from '#core/late'
import { pause } from '#relay/deadline'
import { lvPost5 } from '#relay/live-view'
import { lvHost102, lvNormUrl102 } from '#rules/pages/browser-address'
import { asNobody } from '#rules/pages/browser-profiles'
import { type PageState, pageState88 } from '#rules/pages/page-state'
import { deviceZone } from '#rules/time/calendar'
import type { PageSnapshot } from '#rules/wire/live-view-routes'
import type { BrowserRead } from '#tools/search/read-page'

/** Since the page was loaded: each one may start a whole browser. */
let left = 10
const patience = { opening: 30_000, settling: 6000, reading: 15_000, picture: 5000, nextPicture: 300, nextLook: 700 }

/** Whether this server has one, and there is something left of its day. */
export async function isBrowserReady(): Promise<boolean> {
  const limits = await limitsNow()
  return Boolean(limits?.browser?.ready && !spentToday(limits))
}

/**
 * Reads a page that shows itself to browsers alone. The user can watch it beside the chat, and what they have open stays
 * as it is.
 */
export async function browseDeep88(
  address: string,
  show = async (): Promise<void> => late.showReading?.(),
): Promise<BrowserRead | null> {
  const url = lvNormUrl102(address)
  if (!url || left <= 0) return null
  left -= 1
  if (!(await isBrowserReady())) {
    left = 0
    return null
  }
  const tab = tabFor(url)
  await guard('Showing what is read', async () => show(), undefined)
  const page = await readInto(tab, url)
  if (!page) {
    const where = lvHost102(url)
    fail(tab, `${where} could not be opened in time — Vexora answered another way. Refresh can retry it.`)
  }
  return page
}

/** Opens a page in a browser of its own, which ends with it, and shows it in this tab. Null when it didn't open. */
export async function readInto(tab: ReadTab, url: string, place = -1): Promise<BrowserRead | null> {
  begin(tab, url)
  // What is read here is told to models, also of addresses that the user has not named.
  const profile = asNobody(lvProfile77())
  const wish = { url, profile, zone: deviceZone(), consumer: 'browser', size: pageSize('bpView95') } as const
  const opened = await lvPost5('/session', wish, patience.opening).catch(() => null)
  if (!opened) return null
  const { sessionId } = opened
  const read = async (): Promise<BrowserRead> => {
    const end = Date.now() + patience.settling
    const settled = { sessionId, action: 'waitready', timeoutMs: patience.settling } as const
    await lvAct(settled, { ms: patience.settling + 2000 }).catch(() => undefined)
    let snapshot = await snapshotOf(sessionId)
    // Many a page is up long before it has anything to say.
    while (unfinished.includes(pageState88(snapshot.text)) && Date.now() < end) {
      await pause(patience.nextLook)
      snapshot = await snapshotOf(sessionId)
    }
    // The page has been read without it.
    const shot = await pictureOf(sessionId).catch(() => '')
    const { title, text, walls, url } = snapshot
    const pageState = walls.captcha ? 'blocked' : pageState88(text)
    if (shot) picture(tab, shot)
    bp95.status = `${lvHost102(url)} · open in the browser`
    arrive(tab, { url, title, state: pageState }, place)
    // Small enough to be kept with the answer.
    const small = shot && (await smallPicture(shot).catch(() => ''))
    return { url, title, text, pageState, ...(small && { shot: small }) }
  }
  const followed = follow(tab, sessionId)
  const page = await guard('Reading a page in a browser', read, null)
  void followed.then(() => lvPost5('/close', { sessionId })).catch(() => undefined)
  return page
}

const unfinished: readonly PageState[] = ['loading_shell', 'empty']

async function snapshotOf(sessionId: string): Promise<PageSnapshot> {
  return (await lvAct({ sessionId, action: 'snapshot' }, { ms: patience.reading })).snapshot
}

/** Whoever looks on sees the page come up. */
async function follow(tab: ReadTab, sessionId: string): Promise<void> {
  while (bp95.open && tab.pending96) {
    const shot = await pictureOf(sessionId).catch(() => '')
    if (shot && tab.pending96) picture(tab, shot)
    await pause(patience.nextPicture)
  }
}

async function pictureOf(sessionId: string): Promise<string> {
  const taken = await lvPost5('/shot', { sessionId }, patience.picture)
  return (await lvShotBlank20(taken)) ? '' : taken.image
}
