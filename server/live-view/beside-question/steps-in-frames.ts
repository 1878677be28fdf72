import type { ElementHandle, Frame, Page } from 'playwright-core'
import { inTime } from '../in-time'
import { toldApart } from '../seen/apart'
import type { OutOfSight, StepNoted, StepToNote, Stood } from './steps-out-of-sight'

/** In milliseconds, for what a page tells. Under a question of the browser it doesn't answer. */
const patience = 500

/** A step that was made in a frame. What stood there comes in its `seen` behind what stood around it. */
interface Inner {
  frame: Frame
  from: number
  seen: Stood[]
}

const keyOf = ({ under, says }: Stood) => `${under}\n${says}`

/** Many a site books in a frame of somebody else, which has steps of its own, while the page around it stays as it is. */
export function withFrames(page: Page, controlNow: () => ElementHandle<Element> | null) {
  const steps = new Map<number, Inner>()
  const note = (frame: Frame, step: StepToNote) => inTime(toldApart(frame, 'noteStep', step), patience)
  const outIn = (frame: Frame) => (frame.isDetached() ? null : inTime(toldApart(frame, 'stepsOutOfSight'), patience))

  return {
    async note(step: StepToNote): Promise<StepNoted | null> {
      const whole = await note(page.mainFrame(), step)
      const control = step.isByHand ? null : controlNow()
      const frame = control && (await inTime(control.ownerFrame(), patience))
      if (!whole || !control || !frame?.parentFrame()) return whole
      const { y = 0 } = (await (await frame.frameElement()).boundingBox()) ?? {}
      await toldApart(control, 'aimAt')
      const inner = await note(frame, { ...step, top: step.top - y, bottom: step.bottom - y })
      if (!inner) return whole
      const seen = inner.seen.map((one) => ({ ...one, top: one.top + y, bottom: one.bottom + y }))
      steps.set(step.number, { frame, from: whole.seen.length, seen })
      return { ...inner, path: whole.path, seen: [...whole.seen, ...seen] }
    },
    async outOfSight(): Promise<OutOfSight | null> {
      const whole = await inTime(toldApart(page.mainFrame(), 'stepsOutOfSight'), patience)
      if (!whole || steps.size === 0) return whole
      const frames = [...new Set([...steps.values()].map(({ frame }) => frame))]
      const now = new Map(await Promise.all(frames.map(async (frame) => [frame, await outIn(frame)] as const)))
      const seen = [...whole.seen, ...[...now.values()].flatMap((one) => one?.seen ?? [])]
      const later = new Set(seen.map(keyOf))
      const gone = new Map(whole.steps.map((one) => [one.number, one.gone]))
      for (const [number, inner] of [...steps].toReversed()) {
        const there = now.get(inner.frame)
        const own = there?.known.includes(number)
          ? (there.steps.find((one) => one.number === number)?.gone ?? [])
          : // Another page has come in that frame.
            inner.seen.flatMap((one, place) => (later.has(keyOf(one)) ? [] : place))
        for (const one of inner.seen) later.add(keyOf(one))
        const all = [...(gone.get(number) ?? []), ...own.map((place) => place + inner.from)]
        if (all.length > 0) gone.set(number, all)
      }
      return { ...whole, seen, steps: [...gone].map(([number, gone]) => ({ number, gone })) }
    },
  }
}
