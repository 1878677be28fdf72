import { setTimeout as rest } from 'node:timers/promises'
import type { ElementHandle, Page } from 'playwright-core'
import { Refusal } from './refusal'

/** What stands between a click and its control, as the page tells. */
interface Place {
  /** From the corner of the control's box to where it can be hit. */
  x: number
  y: number
  trouble: '' | 'covered' | 'gone' | 'off'
}

const patience = { all: 2000, between: 60 }

const refusals = {
  covered: 'Something else lies over that control.',
  gone: "The page doesn't let anybody click that control.",
  off: 'That control is switched off just now.',
}

/**
 * Clicks a control where a user could. It waits for one that is still moving or appearing, but not for the page to draw
 * itself: a tab that nobody looks at hardly does, and each click there would take seconds. `isReached` is called right before.
 */
export async function press(page: Page, control: ElementHandle<HTMLElement>, isReached: () => void): Promise<void> {
  const end = Date.now() + patience.all
  let before = ''
  for (;;) {
    const place = await control.evaluate(placeToClick).catch(() => null)
    const box = place && (await control.boundingBox())
    const now = box ? [box.x, box.y, box.width, box.height].join(' ') : ''
    const isLate = Date.now() > end
    if (box && !place.trouble && (now === before || isLate)) {
      isReached()
      return page.mouse.click(box.x + place.x, box.y + place.y)
    }
    if (isLate || !place) throw new Refusal('ELEMENT', refusals[place?.trouble || 'gone'])
    before = now
    await rest(before && !place.trouble ? 16 : patience.between)
  }
}

/** Runs in the page. */
function placeToClick(element: HTMLElement): Place {
  const placeAt = (block: ScrollLogicalPosition): Place => {
    element.scrollIntoView({ block, inline: 'nearest', behavior: 'instant' })
    const whole = element.getBoundingClientRect()
    const part = [...element.getClientRects()].find(({ width, height }) => width > 0 && height > 0)
    if (!part) return { x: 0, y: 0, trouble: 'gone' }
    const [x, y] = [part.x + part.width / 2, part.y + part.height / 2]
    const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y)
    const label = hit?.closest('label') as HTMLLabelElement | null | undefined
    // Many pages paint a box of their own over the one that is ticked.
    const isReached = hit !== null && (element.contains(hit) || hit.contains(element) || label?.control === element)
    const trouble = element.matches(':disabled') ? 'off' : isReached ? '' : 'covered'
    return { x: x - whole.x, y: y - whole.y, trouble }
  }
  const place = placeAt('nearest')
  // A bar that stays at the edge of the window covers what is only just scrolled to.
  return place.trouble === 'covered' ? placeAt('center') : place
}
