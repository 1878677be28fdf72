import type { ParamsOf } from '#browser/chrome/actions'
import { isPressed } from '#rules/pages/press'
import type { PartPictured } from '#rules/wire/live-view-routes'
import type { View } from '../../server/live-view/beside-question/steps-out-of-sight'
import { untilHinted } from '../../server/live-view/seen/late-hints'
import { addressOf } from './as-it-stands'
import { mayPress, prepareSite, sendings } from './gate'
import { frameOfStep, inPart, keepFramesOf } from './in-frames'
import { type Around, complete, inPage, loaded, type OneShot, refusal, tabOf } from './in-page'
import { hold, type Leave } from './leave'
import { openWhatIsSet } from './what-is-set'

/** What is done in a tab that the user has given away, and what is seen there. */
export const inThatPage = (name: OneShot) => (params: object, around: Around) =>
  inPart(name, (params as { tabId: number }).tabId, params, around)

/** What was pressed may lead on: the next who asks is to find the new page. */
export const andSettle = (name: OneShot) => async (params: object, around: Around) => {
  const told: { verified?: boolean } = await inThatPage(name)(params, around)
  const { tabId } = params as { tabId: number }
  await new Promise((goOn) => setTimeout(goOn, 200))
  await loaded(tabId, around.signal)
  const { url } = await chrome.tabs.get(tabId)
  return { ...told, url } as never
}

/** Also the mouse comes there only once the rest was read. */
export async function doAimed(params: { tabId: number }, around: Around): Promise<never> {
  const { tabId } = params
  const reached: { verified: boolean; since?: string[] } = await inPart('reach', tabId, {}, around)
  const hints = { target: { tabId }, world: 'MAIN', func: untilHinted } as const
  const [left] = await chrome.scripting.executeScript(hints).catch(() => [])
  await new Promise((goOn) => setTimeout(goOn, left?.result ?? 0))
  const isRead = !reached.verified || (await mayPress(tabId, frameOfStep(tabId)?.frameId, true, reached.since))
  if (reached.verified && isRead) await whatIsSet.keep(tabId, around).catch(() => undefined)
  return isRead ? andSettle('doAimed' as OneShot)(params, around) : (reached as never)
}
/** Somebody reads first what comes of it, where a task does it. */
export const onceRead = (name: string) => async (params: object, around: Around) => {
  const { tabId } = params as { tabId: number }
  const aimed = await inPart('aim', tabId, { ...params, deed: name }, around)
  return (await mayPress(tabId, frameOfStep(tabId)?.frameId)) ? doAimed({ tabId }, around) : aimed
}

export const siteOf = (url = '') => (URL.canParse(url) ? new URL(url).hostname.replace(/^www\./, '') : '')

export async function arrived(tabId: number, asked: string, signal: AbortSignal) {
  // The old page is still complete for a moment.
  await new Promise((goOn) => setTimeout(goOn, 100))
  const complete = await loaded(tabId, signal)
  const { url = asked, title = '' } = await chrome.tabs.get(tabId)
  return {
    complete,
    verified: siteOf(url) === siteOf(asked),
    finalUrl: url,
    landedUrl: url,
    tab: { id: tabId, url, title },
  }
}

export async function open(url: string, active: boolean, { signal, windowId }: Around) {
  // It belongs to Vexora before its page comes.
  const tab = await chrome.tabs.create({ url: 'about:blank', active, windowId })
  await hold(tab.id!)
  await prepareSite(url)
  // An empty page that comes late would take the place of the one that was asked for.
  await complete(tab.id!, signal)
  await chrome.tabs.update(tab.id!, { url })
  return arrived(tab.id!, url, signal)
}

/**
 * From within the page, which holds that back until somebody has read what comes of it, as it does behind a link. "free" where it holds nothing
 * back, so that Chrome itself has to go there.
 */
export async function leadOn(tabId: number, url: string): Promise<'held' | 'goes' | 'free'> {
  const go = (url: string) => {
    const { vexoraGate, vexoraIsShut } = globalThis as { vexoraGate?: object; vexoraIsShut?: boolean }
    const isShut = vexoraGate !== undefined && vexoraIsShut === true
    if (isShut) location.assign(url)
    return isShut
  }
  const script = { target: { tabId }, func: go, args: [url] as [string] }
  const [answer] = await chrome.scripting.executeScript(script).catch(() => [])
  if (!answer?.result) return 'free'
  for (let times = 0; times < 10; times += 1) {
    await new Promise((goOn) => setTimeout(goOn, 100))
    if ((await sendings(tabId)).held.length > 0) return 'held'
    if ((await chrome.tabs.get(tabId)).status === 'loading') break
  }
  return 'goes'
}

/** From within the page: Chrome's own Back leaves out pages on which nobody has clicked. */
export async function through(tabId: number | undefined, steps: number, around: Around) {
  const { id, url } = await tabOf(tabId)
  await onceRead('leap')({ tabId: id!, steps }, around)
  const now = await arrived(id!, url!, around.signal)
  return { url: now.finalUrl, verified: now.finalUrl !== url, tab: now.tab }
}

export async function inFront(tabId: number | undefined): Promise<chrome.tabs.Tab> {
  const tab = await tabOf(tabId)
  if (!tab.active) throw refusal('tab_hidden', 'Only the tab in front can be seen.')
  return tab
}

export async function picture(params: ParamsOf<'screenshot'>): Promise<string> {
  const quality = Math.round((params.quality ?? 0.7) * 100)
  const { windowId } = await inFront(params.tabId)
  const whole = await chrome.tabs.captureVisibleTab(windowId, { format: 'jpeg', quality })
  // It shows whatever is in front, and the user may have gone to a tab of their own meanwhile.
  await inFront(params.tabId)
  if (!params.maxWidth && !params.clip) return whole
  const image = await bitmapOf(whole)
  const { x = 0, y = 0, width = image.width, height = image.height } = params.clip ?? {}
  const scale = Math.min(1, (params.maxWidth ?? width) / width)
  const canvas = new OffscreenCanvas(width * scale, height * scale)
  canvas.getContext('2d')!.drawImage(image, x, y, width, height, 0, 0, canvas.width, canvas.height)
  return addressOf(canvas, quality / 100)
}
const bitmapOf = async (image: string) => createImageBitmap(await (await fetch(image)).blob())

async function documentIn(tabId: number): Promise<string | undefined> {
  const [top] = await chrome.scripting.executeScript({ target: { tabId }, func: () => true }).catch(() => [])
  return top?.documentId
}

export const whatIsSet = openWhatIsSet({
  inPage,
  frameOfStep,
  documentIn,
  async take(tabId) {
    return bitmapOf(await picture({ tabId, quality: 0.9 }))
  },
  mayTake: inFront,
})
chrome.runtime.onMessage.addListener(({ type, noted }: { type: string; noted: View }, { tab }) => {
  if (type === 'vexora-by-hand' && tab?.id !== undefined) void whatIsSet.letPass(tab.id, noted)
})
chrome.storage.session.onChanged.addListener(({ leave }) => {
  if (!leave) return
  const held = Object.keys((leave.newValue as Leave | undefined)?.held ?? {})
  whatIsSet.keepOnly(held)
  keepFramesOf(held)
})

/** As it was when the button was pressed. `isAnew`: as it is now. So is what another page sends that has come since. */
export async function pictureFor(
  tabId: number,
  question: number,
  isAnew: boolean,
  around: Around,
): Promise<PartPictured | null> {
  const one = (await sendings(tabId)).held.find(({ id }) => id === question)
  if (!one) return null
  const atPress = isAnew || !isPressed(one) ? null : await whatIsSet.atPress(tabId)
  return atPress ?? whatIsSet.now(tabId, around)
}
