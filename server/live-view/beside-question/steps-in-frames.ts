import type { TellsSteps } from './steps-before'
import type { OutOfSight, StepNoted, StepToNote, Stood } from './steps-out-of-sight'

/** How the frames of a page tell of their steps, in either browser. */
export interface StepsInFrames<Frame> {
  /** The page around them. */
  whole: Frame
  /** Where something is about to be pressed, and how far below the edge of the window that begins. Null in the page itself. */
  pressed(): Promise<{ frame: Frame; y: number } | null>
  note(frame: Frame, step: StepToNote): Promise<StepNoted | null>
  /** Null of one that has gone. */
  outOfSight(frame: Frame): Promise<OutOfSight | null>
}

/** A step that was made in a frame. What stood there comes in its `seen` behind what stood around it. */
interface Inner<Frame> {
  frame: Frame
  from: number
  seen: Stood[]
}

const keyOf = ({ under, says }: Stood) => `${under}\n${says}`

/** Many a site books in a frame of somebody else, which has steps of its own, while the page around it stays as it is. */
export function withFrames<Frame>({ whole: around, pressed, note, outOfSight }: StepsInFrames<Frame>): TellsSteps {
  const steps = new Map<number, Inner<Frame>>()

  return {
    async note(step) {
      const whole = await note(around, step)
      const there = step.isByHand ? null : await pressed()
      if (!whole || !there) return whole
      const { frame, y } = there
      const inner = await note(frame, { ...step, top: step.top - y, bottom: step.bottom - y })
      if (!inner) return whole
      const seen = inner.seen.map((one) => ({ ...one, top: one.top + y, bottom: one.bottom + y }))
      steps.set(step.number, { frame, from: whole.seen.length, seen })
      return { ...inner, path: whole.path, seen: [...whole.seen, ...seen] }
    },
    async outOfSight() {
      const whole = await outOfSight(around)
      if (!whole || steps.size === 0) return whole
      const frames = [...new Set([...steps.values()].map(({ frame }) => frame))]
      const now = new Map(await Promise.all(frames.map(async (frame) => [frame, await outOfSight(frame)] as const)))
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
