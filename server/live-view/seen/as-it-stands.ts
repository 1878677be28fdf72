import { setTimeout as rest } from 'node:timers/promises'
import type { ElementHandle, Page } from 'playwright-core'
import type { PagePicture, PartPictured } from '#rules/wire/live-view-routes'
import { toldApart } from './apart'

const quality = 72
/** Of a long form. */
const mostScreens = 4
/** In pixels, above its heading. */
const edge = 12
/** In milliseconds, until a page that was read back has drawn itself. */
const drawingMs = 60

/**
 * The part of a page that a control belongs to, as somebody sees it. Much of what is set there a site only draws, each in its own way, and no program
 * knows them all. What isn't in view comes along only if the page may be read back for it: Chromium draws nothing else without telling the page.
 */
export async function pictureAround(
  page: Page,
  control: ElementHandle<Element> | null,
  mayReadBack: boolean,
): Promise<PartPictured | null> {
  let around: ElementHandle<Node> | null = control
  // Beside the frame of whoever is paid stands what for.
  for (let frame = await control?.ownerFrame(); frame?.parentFrame(); frame = frame.parentFrame())
    around = await frame.frameElement()
  const look = (back = 0) => toldApart(around ?? page.mainFrame(), 'partAround', back)
  const [part, own] = await Promise.all([look(), control?.boundingBox()])
  if (!part) return null
  const session = await page.context().newCDPSession(page)
  const { left, right, head } = part
  const shoot = async (from: number, to: number, isHead = false): Promise<PagePicture> => {
    const { cssVisualViewport: view } = await session.send('Page.getLayoutMetrics')
    const [w, h] = [isHead ? view.clientWidth : right - left, to - from]
    const clip = { x: view.pageX + (isHead ? 0 : left), y: view.pageY + from, width: w, height: h, scale: 1 }
    const how = { format: 'jpeg', quality, optimizeForSpeed: true } as const
    const { data } = await session.send('Page.captureScreenshot', { ...how, clip })
    return { image: `data:image/jpeg;base64,${data}`, w, h }
  }
  let readBack = 0
  try {
    const last = await shoot(part.from, part.to)
    const top = head > 0 ? [await shoot(0, head, true)] : []
    const above: PagePicture[] = []
    for (let now = part; mayReadBack && now.top < now.from && above.length < mostScreens - 1; ) {
      const next = await look(Math.min(now.from - now.top + edge, (now.to - now.from) * 0.8))
      const by = next ? next.top - now.top : 0
      if (!next || by < 1) break
      readBack += by
      await rest(drawingMs)
      above.unshift(await shoot(next.from, now.from + by))
      now = next
    }
    const pressed = own && { x: own.x - left, y: own.y - part.from, w: own.width, h: own.height }
    above.unshift(...top)
    return { ...last, ...(above.length > 0 && { above }), ...(pressed && { pressed }) }
  } finally {
    if (readBack) await look(-readBack)
    session.detach().catch(() => undefined)
  }
}

/** “Pay” in a window of its own, and “OK” to a question of the browser, are for what is set in the page below. */
export function withPageBelow(picture: PartPictured, below: PartPictured | undefined): PartPictured {
  if (!below) return picture
  const { above = [], image, w, h } = below
  return { ...picture, above: [...above, { image, w, h }, ...(picture.above ?? [])] }
}
