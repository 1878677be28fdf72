import { myChrome } from '#browser/chrome/my-chrome'
import { lv102 } from '#browser/live/record'
import { lvShotBlank20 } from '#browser/run/picture'
import type { BrowserTask } from '#chats/browser-cards'
import { pause } from '#relay/deadline'
import { lvPost5 } from '#relay/live-view'
import type { PagePicture, PictureTaken } from '#rules/wire/live-view-routes'

/** Why there is no picture. */
export type NoPicture = 'no Chrome tab' | 'screenshot failed' | 'screenshot empty' | 'screenshot blank'

/** `w` and `h` are those of the page, and 0 where nobody says them. */
export type Shot = Pick<PagePicture, 'image' | 'w' | 'h'>

export type Pictured = Pick<BrowserTask, 'sessionId' | 'mcMode19' | 'mcTabId19'>

const patience = { shot: 20_000, beforeSecond: 600 }

/** A picture of a page as it is now, wherever that is open. One that is just being drawn is blank for a moment. */
export async function pictureOf(page: Pictured, signal?: AbortSignal): Promise<Shot | NoPicture> {
  const { mcMode19: isOwn, mcTabId19: tabId = -1 } = page
  if (isOwn && !(Number.isInteger(tabId) && tabId >= 0)) return 'no Chrome tab'
  const take = isOwn ? () => inOwnChrome(tabId) : () => onServer(page.sessionId ?? '', signal)
  try {
    const first = await take()
    if (!first.isBlank) return first.image ? first : 'screenshot empty'
    await pause(patience.beforeSecond, signal)
    const second = await take()
    if (second.isBlank) return 'screenshot blank'
    return second.image ? second : 'screenshot empty'
  } catch {
    return 'screenshot failed'
  }
}

type Taken = Shot & { isBlank: boolean }

async function onServer(sessionId: string, signal?: AbortSignal): Promise<Taken> {
  const isShown = sessionId === lv102.sessionId && lv102.targetId
  const tab = { sessionId, ...(isShown && { targetId: lv102.targetId }) }
  const { image = '', w = 0, h = 0 } = await lvPost5('/shot', tab, patience.shot, signal)
  return { image, w, h, isBlank: image !== '' && (await lvShotBlank20({ image, w, h } as PictureTaken)) }
}

async function inOwnChrome(tabId: number): Promise<Taken> {
  const { dataUrl: image = '', blank: isBlank = false } = await myChrome.screenshot(tabId)
  return { image, w: 0, h: 0, isBlank }
}
