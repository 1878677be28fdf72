import type { ElementHandle, Page } from 'playwright-core'
import { unreadLine } from '#rules/pages/what-changed'
import { coveredControl } from '#rules/wire/live-view-routes'
import { withBesides, withNewPrice } from '../gate/said-lines'
import { inTime } from '../in-time'
import { Refusal } from '../refusal'
import { toldApart } from '../seen/apart'
import { allDrawnIn } from '../seen/drawn-page'
import { untilHinted } from '../seen/late-hints'
import type { Place } from './place-to-click'

/** What stands there once the mouse is on a control. */
export interface Shown {
  /** On another control that has come up in its place, and is pressed instead. */
  label: string
  /** All of it: some may have come since somebody has read the page, or only come up under the mouse. */
  words: string
  /** What its row or card says by then. */
  around?: string
  /** The same right before the mouse has come, as its colours say something. */
  still?: string
  /** What has stood there since then, be it gone by now. */
  since?: readonly string[]
}

const patience = { all: 2000, between: 60, words: 8000 }
/** On a busy computer that time may be over before anybody has looked twice. */
const fewestLooks = 5
const rest = (ms: number) => new Promise((goOn) => setTimeout(goOn, ms))

const refusals = {
  covered: coveredControl,
  gone: "The page doesn't let anybody click that control.",
  off: 'That control is switched off just now.',
}

/**
 * Brings the mouse to where a user could click a control. It waits for one that is still moving or appearing, but not for the page to draw
 * itself: a tab that nobody looks at hardly does, and each click there would take seconds.
 */
export async function aim(
  page: Page,
  control: ElementHandle<HTMLElement>,
): Promise<{ point: readonly [x: number, y: number]; shown: Shown }> {
  const still = await allDrawnIn(page, control, false)
  const end = Date.now() + patience.all
  let before = ''
  for (let looks = 1; ; looks += 1) {
    const place = await toldApart(control, 'placeToClick').catch(() => null)
    const box = place && (await control.boundingBox())
    const now = box ? [box.x, box.y, box.width, box.height].join(' ') : ''
    const isLate = Date.now() > end && looks >= fewestLooks
    if (box && !place.trouble && (now === before || isLate)) {
      const moveTo = async ({ x, y }: Place) => {
        const point = [box.x + x, box.y + y] as const
        await page.mouse.move(...point)
        await rest(patience.between)
        return point
      }
      let point = await moveTo(place)
      // Another control may have come up in it under the mouse.
      const free = await toldApart(control, 'placeToClick').catch(() => null)
      const isElsewhere = free !== null && !free.trouble && free.spot !== place.spot
      if (isElsewhere) point = await moveTo(free)
      const frame = await control.ownerFrame()
      await rest((await frame?.evaluate(untilHinted).catch(() => 0)) ?? 0)
      const [label, words, around] = await Promise.all([
        toldApart(control, 'otherThere', isElsewhere ? free : place).catch(() => ''),
        wordsThere(page, control),
        toldApart(control, 'around').catch(() => ''),
      ])
      // Nobody knows then whether the control has turned green.
      const all = still === null ? `${unreadLine}\n${words}` : words
      const shown = { label: label ?? '', words: all, still: still ?? '', around: withNewPrice(around ?? '') }
      // A list above it may have grown meanwhile, as many do when they are read on, and then something else lies at its place.
      const later = await control.boundingBox()
      if (!later || (later.x === box.x && later.y === box.y)) return { point, shown }
      if (isLate) return { point: await follow(page, control), shown }
    }
    if (isLate || !place) throw new Refusal('ELEMENT', refusals[place?.trouble || 'gone'])
    before = now
    await rest(before && !place.trouble ? 16 : patience.between)
  }
}

/** What is switched off or lies under something else, and stays so, can't be pressed: nobody has to read first what it would do. */
export async function untilFree(control: ElementHandle<HTMLElement>): Promise<void> {
  const end = Date.now() + patience.all
  for (let looks = 1; ; looks += 1) {
    const place = await inTime(toldApart(control, 'placeToClick'), patience.all)
    if (!place?.trouble || place.trouble === 'gone') return
    if (Date.now() > end && looks >= fewestLooks) throw new Refusal('ELEMENT', refusals[place.trouble])
    await rest(patience.between)
  }
}

/** For one that never comes to rest. */
async function follow(page: Page, control: ElementHandle<HTMLElement>): Promise<readonly [x: number, y: number]> {
  const place = await toldApart(control, 'placeToClick').catch(() => null)
  const box = await control.boundingBox()
  if (!place || !box || place.trouble) throw new Refusal('ELEMENT', refusals[place?.trouble || 'gone'])
  const point = [box.x + place.x, box.y + place.y] as const
  await page.mouse.move(...point)
  return point
}

/** `isReached` is called right before. */
export async function press(
  page: Page,
  control: ElementHandle<HTMLElement>,
  isReached: (shown: Shown) => unknown,
): Promise<void> {
  const { point, shown } = await aim(page, control)
  isReached(shown)
  return page.mouse.click(...point)
}

/** Where somebody has `read` what stands there. It isn't pressed once another control has come up. */
export async function aimAgain(page: Page, control: ElementHandle<HTMLElement>, read: Shown): ReturnType<typeof aim> {
  const now = await aim(page, control).catch(async (error) => {
    // What has come up under the mouse, and was read, lies there still.
    if (!read.label) throw error
    await page.mouse.move(0, 0)
    return aim(page, control)
  })
  if (now.shown.label !== read.label) throw new Refusal('ELEMENT', refusals.covered)
  return now
}

/** All that somebody reads there who has just come to this control, if there is one. A style may say something only then. */
export async function wordsThere(page: Page, control?: ElementHandle<Element> | null): Promise<string> {
  const told = control ? toldApart(control, 'paintedNear').then((words) => words ?? '') : ''
  const near =
    told &&
    inTime(
      told.catch(() => ''),
      patience.words,
    )
  const [shown, besides] = await Promise.all([allDrawnIn(page, control), near])
  return withBesides(shown ?? unreadLine, besides ?? unreadLine)
}
