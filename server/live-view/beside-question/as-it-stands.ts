import { setTimeout as rest } from 'node:timers/promises'
import type { CDPSession, ElementHandle, Frame, Page } from 'playwright-core'
import type { PagePicture } from '#rules/wire/live-view-routes'
import { inTime } from '../in-time'
import { toldApart } from '../seen/apart'
import { type Eyes, type PartHere, partsAside, pictureOfPart, type Shoot, type Stage } from './picture-of-part'
import type { PartSeen } from './steps-before'

const quality = 72
const mostFrames = 4
/** In milliseconds: until a page that was read back has drawn itself, how long what comes up softly may take, and a frame that never answers. */
const patience = { drawing: 60, comingUp: 900, frame: 300 }
/** In milliseconds from the first look on. On a busy computer that isn't enough for all. */
const ends: Readonly<Record<Stage, number>> = { asides: 1200, screens: 1800, parts: 2600, start: 3000 }

/** The part of a page that a control belongs to, as the server's browser shows it. */
export async function pictureAround(
  page: Page,
  control: ElementHandle<Element> | null,
  mayRead: boolean,
  /** False as soon as nobody waits for it any more. It moves the page. */
  isWanted: () => boolean,
): Promise<PartSeen | null> {
  let around: ElementHandle<Node> | null = control
  // Beside the frame of whoever is paid stands what for.
  for (let frame = await control?.ownerFrame(); frame?.parentFrame(); frame = frame.parentFrame())
    around = await frame.frameElement()
  if (control && around !== control) await toldApart(control, 'bringIntoView')
  const where = around ?? page.mainFrame()
  const session = await page.context().newCDPSession(page)
  try {
    return await pictureOfPart(eyesOn(page, where, control, session, isWanted), mayRead)
  } finally {
    await toldApart(where, 'backToPlace')
    session.detach().catch(() => undefined)
  }
}

function eyesOn(
  page: Page,
  where: ElementHandle<Node> | Frame,
  control: ElementHandle<Element> | null,
  session: CDPSession,
  isWanted: () => boolean,
): Eyes {
  const begun = Date.now()
  const timeFor = (stage: Stage) => (isWanted() ? begun + ends[stage] - Date.now() : 0)
  const shoot: Shoot = async (top, bottom, { left, right }) => [await shotOf(session, { left, right, top, bottom })]
  let known: PartHere | undefined
  return {
    async look(back) {
      const part = await toldApart(where, 'partAround', back)
      if (!part) return null
      // Many a part comes up only as one reads on to it.
      if (known && part.top !== known.top) await untilDrawn(page)
      const { width: wide, height: high } = page.viewportSize() ?? { width: part.right, height: part.to }
      const isOver = known?.isOver ?? (await toldApart(where, 'isOverPage')) === true
      const box = await control?.boundingBox()
      const pressed = box ? { x: box.x, y: box.y, w: box.width, h: box.height } : undefined
      known = { ...part, wide, high, isOver, isAimed: control !== null, pressed }
      return known
    },
    shoot,
    async asides(from, to, stage) {
      const push = pushIn(where, from, to)
      return [
        ...(await partsAside(push, shoot, () => timeFor(stage) > 0)),
        ...(await partsInFrames(page, shoot, from, to, () => timeFor(stage))),
      ]
    },
    async uncovered(from, to, sides) {
      const bare = await toldApart(page.mainFrame(), 'uncover', { from, to })
      if (!bare) return []
      try {
        return await shoot(bare.top, bare.bottom, sides)
      } finally {
        await toldApart(page.mainFrame(), 'coverAgain')
      }
    },
    async find(between) {
      return (await toldApart(page.mainFrame(), 'findPartsToSet', between)) ?? []
    },
    async show(place, head) {
      const show = () => toldApart(page.mainFrame(), 'showPartToSet', { place, head })
      const part = await show()
      if (!part?.isMoved) return part
      await untilDrawn(page)
      return show()
    },
    isInTime: (stage) => timeFor(stage) > 0,
  }
}

async function shotOf(
  session: CDPSession,
  { left, right, top, bottom }: Record<'left' | 'right' | 'top' | 'bottom', number>,
): Promise<PagePicture> {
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

const pushIn =
  (where: ElementHandle<Node> | Frame, from: number, to: number) => async (place: number, at: number | null) => {
    const box = await toldApart(where, 'pushAside', [place, from, to, at])
    if (at !== null) await rest(patience.drawing)
    return box
  }

/** The day of an order may be chosen in a frame, as of a calendar. */
async function partsInFrames(
  page: Page,
  shoot: Shoot,
  from: number,
  to: number,
  timeLeft: () => number,
): Promise<PagePicture[]> {
  const pictures: PagePicture[] = []
  for (const frame of page.frames().slice(1, 1 + mostFrames)) {
    const found = await inTime(rootIn(frame, from, to), Math.min(patience.frame, timeLeft()))
    if (!found) continue
    const { x, y, height } = found.box
    const inIt: Shoot = (top, bottom, sides) =>
      shoot(y + top, y + bottom, { left: x + sides.left, right: x + sides.right })
    const parts = partsAside(pushIn(found.root, 0, height), inIt, () => timeLeft() > 0)
    pictures.push(...((await inTime(parts, timeLeft() + patience.frame)) ?? []))
  }
  return pictures
}

async function rootIn(frame: Frame, from: number, to: number) {
  const box = await (await frame.frameElement()).boundingBox()
  const root = box && box.y >= from && box.y + box.height <= to && (await frame.$(':root'))
  return root ? { root, box } : null
}
