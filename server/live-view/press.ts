import type { ElementHandle, Page } from 'playwright-core'
import { unreadLine } from '#rules/pages/shown-to-reader'
import { coveredControl } from '#rules/wire/live-view-routes'
import { paintedNear } from './around'
import { drawnIn } from './drawn-page'
import { Refusal } from './refusal'
import { withBesides } from './said-lines'
import { inTime } from './snapshot'

/** What stands between a click and its control, as the page tells. */
interface Place {
  /** From the corner of the control's box to where it can be hit. */
  x: number
  y: number
  /** Which of several it is. */
  spot: number
  trouble: '' | 'covered' | 'gone' | 'off'
}

/** What stands there once the mouse is on a control. */
export interface Shown {
  /** On another control that has come up in its place, and is pressed instead. */
  label: string
  /** All of it: some may have come since somebody has read the page, or only come up under the mouse. */
  words: string
  /** The same right before the mouse has come, as its colours say something. */
  still?: string
  /** What has stood there since then, be it gone by now. */
  since?: readonly string[]
}

const patience = { all: 2000, between: 60, words: 1000 }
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
  const still = (await drawnIn(page, control, false)) ?? ''
  const end = Date.now() + patience.all
  let before = ''
  for (;;) {
    const place = await control.evaluate(placeToClick).catch(() => null)
    const box = place && (await control.boundingBox())
    const now = box ? [box.x, box.y, box.width, box.height].join(' ') : ''
    const isLate = Date.now() > end
    if (box && !place.trouble && (now === before || isLate)) {
      const moveTo = async ({ x, y }: Place) => {
        const point = [box.x + x, box.y + y] as const
        await page.mouse.move(...point)
        await rest(patience.between)
        return point
      }
      let point = await moveTo(place)
      // Another control may have come up in it under the mouse.
      const free = await control.evaluate(placeToClick).catch(() => null)
      const isElsewhere = free !== null && !free.trouble && free.spot !== place.spot
      if (isElsewhere) point = await moveTo(free)
      const [label, words] = await Promise.all([
        control.evaluate(otherThere, isElsewhere ? free : place).catch(() => ''),
        wordsThere(page, control),
      ])
      const shown = { label, words, still }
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

/** For one that never comes to rest. */
async function follow(page: Page, control: ElementHandle<HTMLElement>): Promise<readonly [x: number, y: number]> {
  const place = await control.evaluate(placeToClick).catch(() => null)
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
  // On a busy computer it may answer only when it is asked once more.
  const draw = async () => (await drawnIn(page, control)) ?? (await drawnIn(page, control)) ?? unreadLine
  const near = control ? inTime(control.evaluate(paintedNear), patience.words) : ''
  const [shown, besides] = await Promise.all([draw(), near])
  return withBesides(shown, besides ?? '')
}

/** Runs in the page: what stands on another control that lies at that place, be it in this one. */
function otherThere(element: HTMLElement, { x, y }: Place): string {
  const whole = element.getBoundingClientRect()
  const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(whole.x + x, whole.y + y)
  const other = hit?.closest<HTMLElement>('a, button, [role=button], [onclick]')
  if (!other || other.contains(element) || hit!.contains(element)) return ''
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden says nothing to anybody.
  const name = other.innerText.trim() || (element.contains(other) && (other.ariaLabel || other.title)) || ''
  return name.replace(/\s+/g, ' ').slice(0, 200)
}

/**
 * Runs in the page: its middle, or else where its words stand, as somebody presses who has read them. In the middle of a card there may be another
 * control, or a picture that does something of its own.
 */
function placeToClick(element: HTMLElement): Place {
  const controls =
    'a[href], button, input, select, textarea, summary, [role=button], [role=link], [role=switch], [role=menuitem], [onclick]'
  const root = element.getRootNode() as Document | ShadowRoot
  const middleOf = ({ x, y, width, height }: DOMRect) => [x + width / 2, y + height / 2] as const
  const isReached = (hit: Element | null) => {
    const label = hit?.closest('label') as HTMLLabelElement | null | undefined
    // Many pages paint a box of their own over the one that is ticked.
    return hit !== null && (element.contains(hit) || hit.contains(element) || label?.control === element)
  }
  const isFree = (hit: Element | null) => {
    const inner = hit?.closest(controls)
    const isOwn = !inner || inner === element || !element.contains(inner)
    return isReached(hit) && (isOwn || (element as HTMLLabelElement).control === inner)
  }
  function wordsIn(): (readonly [x: number, y: number])[] {
    const found: (readonly [x: number, y: number])[] = []
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    const range = document.createRange()
    while (texts.nextNode() && found.length < 20) {
      if (!/[\p{L}\p{N}]/u.test((texts.currentNode as Text).data)) continue
      range.selectNodeContents(texts.currentNode)
      const box = [...range.getClientRects()].find(({ width, height }) => width > 2 && height > 2)
      if (box) found.push(middleOf(box))
    }
    return found
  }
  const placeAt = (block: ScrollLogicalPosition): Place => {
    element.scrollIntoView({ block, inline: 'nearest', behavior: 'instant' })
    const whole = element.getBoundingClientRect()
    const part = [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0)
    if (!part) return { x: 0, y: 0, spot: 0, trouble: 'gone' }
    const middle = middleOf(part)
    const hit = root.elementFromPoint(...middle)
    const isWordless = hit !== null && hit !== element && element.contains(hit) && !hit.textContent?.trim()
    const edges = [0.9, 0.1].flatMap((down) =>
      [0.5, 0.1, 0.9].map((along) => [part.x + part.width * along, part.y + part.height * down] as const),
    )
    // Where somebody writes, the middle is as good as any other place.
    const words = isReached(hit) && (isWordless || !isFree(hit)) && !element.isContentEditable ? wordsIn() : []
    const places = isFree(hit) ? [...words, middle] : isReached(hit) ? [...words, ...edges] : []
    const free = places.findIndex(([x, y]) => isFree(root.elementFromPoint(x, y)))
    const [x, y] = places[free] ?? middle
    const trouble = element.matches(':disabled') ? 'off' : isReached(hit) ? '' : 'covered'
    return { x: x - whole.x, y: y - whole.y, spot: places[free] === middle ? -1 : free, trouble }
  }
  const place = placeAt('nearest')
  // A bar that stays at the edge of the window covers what is only just scrolled to.
  return place.trouble === 'covered' ? placeAt('center') : place
}
