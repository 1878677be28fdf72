import type { ElementHandle } from 'playwright-core'
import { toldApart } from '../seen/apart'
import { type PartOfFrame, readOn, type WayThere } from '../seen/around'

/** The frames that a control is in, the outermost first, and then itself. What lies in a frame may be further on than the frame. */
async function stepsTo(
  control: ElementHandle<Element>,
): Promise<{ element: ElementHandle<Element>; part: PartOfFrame | null }[]> {
  const frames: ElementHandle<Element>[] = []
  for (let frame = await control.ownerFrame(); frame?.parentFrame(); frame = frame.parentFrame())
    frames.unshift((await frame.frameElement()) as ElementHandle<Element>)
  const whole = [...frames, control].map((element) => ({ element, part: null }))
  const own = frames.length > 0 ? await control.boundingBox() : null
  const parts = frames.reverse().map(async (element) => {
    const box = await element.boundingBox()
    return { element, part: own && box && { ...own, x: own.x - box.x, y: own.y - box.y } }
  })
  return [...whole, ...(await Promise.all(parts))]
}

/** Whether one has to read on to get there. */
export async function isFurtherOn(control: ElementHandle<Element>): Promise<boolean> {
  const steps = await stepsTo(control)
  return (await Promise.all(steps.map(({ element, part }) => toldApart(element, 'isOutOfSight', part)))).includes(true)
}

/** Comes to it as whoever reads on does, and leaps over nothing. */
export async function readOnTo(control: ElementHandle<Element>): Promise<WayThere> {
  const passed: string[] = []
  const { length } = await stepsTo(control)
  for (let at = 0; at < length; at += 1) {
    // Where it lies is another place after each step.
    const { element, part } = (await stepsTo(control))[at]!
    const way = await element.evaluate(readOn, part)
    passed.push(way.passed)
    if (!way.isThere) return { isThere: false, passed: passed.join('\n') }
  }
  return { isThere: true, passed: passed.filter(Boolean).join('\n') }
}
