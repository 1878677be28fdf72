import { setTimeout as rest } from 'node:timers/promises'
import type { CDPSession, ElementHandle, Frame, Page } from 'playwright-core'
import type { PagePicture } from '#rules/wire/live-view-routes'
import { inTime } from '../in-time'
import { toldApart } from './apart'
import type { PartSeen } from './steps-before'

const quality = 72
/** Screens in a row, those that all other parts of a long page fill together, frames, and what is scrolled by itself in each, up to so many pixels. */
const most = { screens: 2, parts: 3, frames: 4, boxes: 3, aside: 2400 }
/** In pixels, above its heading. */
const edge = 12
/**
 * In milliseconds: until a page that was read back has drawn itself, how long what comes up softly may take, a frame that never answers, and all of it. On a busy
 * computer that isn't enough for all. So where the page goes on above, what one scrolls by itself beside the control ends after `asides`, the screens above it
 * after `screens`, and the start of the page keeps `start` for itself.
 */
const patience = { drawing: 60, comingUp: 900, frame: 300, asides: 1200, screens: 1800, start: 400, all: 3000 }
/** In pixels: up to the start of any page. */
const far = 100_000

/**
 * The part of a page that a control belongs to, as somebody sees it. Much of what is set there a site only draws, each in its own way, and no program
 * knows them all. What isn't in view comes along only if the page may be read for it: Chromium draws nothing else without telling the page.
 */
export async function pictureAround(
  page: Page,
  control: ElementHandle<Element> | null,
  mayRead: boolean,
): Promise<PartSeen | null> {
  const begun = Date.now()
  const end = begun + patience.all
  let around: ElementHandle<Node> | null = control
  // Beside the frame of whoever is paid stands what for.
  for (let frame = await control?.ownerFrame(); frame?.parentFrame(); frame = frame.parentFrame())
    around = await frame.frameElement()
  const where = around ?? page.mainFrame()
  if (control && around !== control) await toldApart(control, 'bringIntoView')
  const look = (back?: number) => toldApart(where, 'partAround', back)
  let part = await look()
  if (!part) return null
  const { left, right } = part
  const reach = mayRead ? { top: -far, bottom: part.bottom } : { top: part.from, bottom: part.to }
  const isOver = (await toldApart(where, 'isOverPage')) === true
  const session = await page.context().newCDPSession(page)
  const shoot: Shoot = (from, to, sides = { left, right }) => shotOf(session, { ...sides, top: from, bottom: to })
  /** As it is drawn there. Many a part comes up only as one reads on to it. */
  const read = async (by: number) => {
    const before = part!.top
    const next = await look(by)
    if (next?.top !== before) await untilDrawn(page)
    return next
  }
  const asides = async (from: number, to: number, latest: number): Promise<PagePicture[]> =>
    control && mayRead
      ? [
          ...(await partsAside(around!, shoot, from, to, latest)),
          ...(await partsInFrames(page, shoot, from, to, latest)),
        ]
      : []
  try {
    let own = await control?.boundingBox()
    const { y: place = 0 } = own ?? {}
    // What is ticked below the button belongs to it as well.
    const room = part.stays ? far : (own?.y ?? 0) - Math.max(part.head, 0) - edge
    const on = Math.min(part.further, room)
    if (mayRead && on > edge) {
      part = (await read(-on)) ?? part
      own = await control?.boundingBox()
    }
    const { to, head, isForAll } = part
    const from = isForAll && own ? Math.max(part.from, own.y - 2 * edge) : part.from
    const { width, height } = page.viewportSize() ?? { width: right, height: to }
    const window = { left: 0, right: width, height }
    const last = await shoot(from, to)
    const top = head > 0 ? [await shoot(0, head, window)] : []
    const above = isForAll ? [] : await asides(from, to, part.start < -edge ? begun + patience.asides : end)
    const bare = control && !isOver ? await toldApart(page.mainFrame(), 'uncover', { from, to }) : null
    if (bare) above.push(await shoot(bare.top, bare.bottom))
    if (bare) await toldApart(page.mainFrame(), 'coverAgain')
    let screens = 1
    const goBack = async (by: number) => {
      const next = await read(by)
      const gone = next ? next.top - part!.top : 0
      if (!next || gone < 1) return false
      const seen = [next.from, Math.min(part!.from + gone, next.to)] as const
      above.unshift(await shoot(...seen), ...(await asides(...seen, begun + patience.screens)))
      part = next
      screens += 1
      return true
    }
    while (
      mayRead &&
      !isForAll &&
      part.top < part.from &&
      screens < most.screens &&
      Date.now() < begun + patience.screens
    )
      if (!(await goBack(Math.min(part.from - part.top + edge, (part.to - part.from) * 0.8)))) break
    const isLong = mayRead && !isOver && control !== null
    const upTo = isForAll ? far : part.from
    if (isLong && part.start + height < upTo) {
      const between = { from: part.start + height, to: upTo, most: most.parts * height }
      above.unshift(...(await partsToSet(page, between, head, shoot, asides, end - patience.start)))
      part = (await look(0)) ?? part
    }
    // For whom and for when it is often stands at the start of a page, above a long list.
    const start = mayRead && !isOver && Date.now() < end ? await read(far) : null
    const gone = start ? start.top - part.top : 0
    if (gone > edge || isForAll) above.unshift(await shoot(head, Math.min(upTo + gone, height), window))
    above.unshift(...top)
    const pressed = own && { x: own.x - left, y: own.y - from, w: own.width, h: own.height }
    const whole = { ...last, ...(above.length > 0 && { above }), ...(pressed && { pressed }) }
    return { part: whole, isOver, ...reach, edge: pressed ? place - pressed.y : from }
  } finally {
    await toldApart(where, 'backToPlace')
    session.detach().catch(() => undefined)
  }
}

interface Box {
  left: number
  right: number
  top: number
  bottom: number
}
type Shoot = (from: number, to: number, sides?: Pick<Box, 'left' | 'right'>) => Promise<PagePicture>

async function shotOf(session: CDPSession, { left, right, top, bottom }: Box): Promise<PagePicture> {
  // Counted from its left edge, also where a page is written from right to left.
  const { cssLayoutViewport: view } = await session.send('Page.getLayoutMetrics')
  // Of a part that has just gone out of view nothing is left, and a picture of less than nothing would leave the page without a window.
  const [w, h] = [Math.max(1, right - left), Math.max(1, bottom - top)]
  const clip = { x: view.pageX + left, y: view.pageY + top, width: w, height: h, scale: 1 }
  const how = { format: 'jpeg', quality, optimizeForSpeed: true } as const
  const { data } = await session.send('Page.captureScreenshot', { ...how, clip })
  return { image: `data:image/jpeg;base64,${data}`, w, h }
}

async function untilDrawn(page: Page): Promise<void> {
  const last = Date.now() + patience.comingUp
  do await rest(patience.drawing)
  while (Date.now() < last && (await toldApart(page.mainFrame(), 'isDrawing')))
}

/** What can be set between two heights of a long page. */
async function partsToSet(
  page: Page,
  between: { from: number; to: number; most: number },
  head: number,
  shoot: Shoot,
  asides: (from: number, to: number, latest: number) => Promise<PagePicture[]>,
  end: number,
): Promise<PagePicture[]> {
  const pictures: PagePicture[][] = []
  for (const place of (await toldApart(page.mainFrame(), 'findPartsToSet', between)) ?? []) {
    if (Date.now() > end) break
    const show = () => toldApart(page.mainFrame(), 'showPartToSet', { place, head })
    let part = await show()
    if (part?.isMoved) {
      await untilDrawn(page)
      part = await show()
    }
    if (!part || part.bottom - part.top < 2 * edge) continue
    const aside = part.hasAside ? await asides(part.top, part.bottom, end) : []
    pictures[place] = [await shoot(part.top, part.bottom, part), ...aside]
  }
  return pictures.flat()
}

/** What is out of view in all that is scrolled by itself. Each stands as before in the end. */
async function partsAside(
  where: ElementHandle<Node>,
  shoot: Shoot,
  from: number,
  to: number,
  end: number,
): Promise<PagePicture[]> {
  const pictures: PagePicture[] = []
  for (let place = 0; place < most.boxes && Date.now() < end; place += 1) {
    const push = (at: number | null) => toldApart(where, 'pushAside', [place, from, to, at])
    const box = await push(null)
    if (!box) break
    const step = box.seen - edge
    for (let at = 0; at < Math.min(box.most + step - 2 * edge, most.aside) && Date.now() < end; at += step) {
      if (Math.abs(Math.min(at, box.most) - box.at) < edge) continue
      await push(at)
      await rest(patience.drawing)
      pictures.push(await shoot(box.top, box.bottom, box))
    }
    await push(box.at)
  }
  return pictures
}

/** The day of an order may be chosen in a frame, as of a calendar. */
async function partsInFrames(page: Page, shoot: Shoot, from: number, to: number, end: number): Promise<PagePicture[]> {
  const pictures: PagePicture[] = []
  for (const frame of page.frames().slice(1, 1 + most.frames)) {
    const found = await inTime(rootIn(frame, from, to), Math.min(patience.frame, end - Date.now()))
    if (!found) continue
    const { x, y, width, height } = found.box
    const inIt: Shoot = (top, bottom, sides = { left: 0, right: width }) =>
      shoot(y + top, y + bottom, { left: x + sides.left, right: x + sides.right })
    const parts = partsAside(found.root, inIt, 0, height, end)
    pictures.push(...((await inTime(parts, end - Date.now() + patience.frame)) ?? []))
  }
  return pictures
}

async function rootIn(frame: Frame, from: number, to: number) {
  const box = await (await frame.frameElement()).boundingBox()
  const root = box && box.y >= from && box.y + box.height <= to && (await frame.$(':root'))
  return root ? { root, box } : null
}
