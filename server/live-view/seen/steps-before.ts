import type { PartOfPicture, PartPictured } from '#rules/wire/live-view-routes'
import type { StepOutOfSight, StepToNote } from './steps-out-of-sight'

/** The picture of a part of a page, as it was when something was pressed there. */
export interface PartSeen {
  part: PartPictured
  /** It lies over the page, as a sheet to confirm what is set below. */
  isOver: boolean
  /** How much of the page is in the picture, in pixels of the window. */
  top: number
  bottom: number
  /** What stood at this height of the window is at the upper edge of its last picture. */
  edge: number
}

interface Step extends PartSeen {
  number: number
}

/** All steps that an order has made in one page. */
export interface StepsBefore {
  /** With what was set in earlier ones and is out of sight by now. */
  whole(seen: PartSeen): Promise<PartPictured>
  keep(seen: PartSeen): Promise<void>
  /** The user has said yes to what was pressed last. What comes next is another thing. */
  hearYes(): void
}

/** In pixels, one below the other. */
const most = { steps: 20, pictures: 12, height: 3600 }

export function openSteps(page: {
  note(step: StepToNote): Promise<unknown>
  outOfSight(): Promise<StepOutOfSight[] | null>
}): StepsBefore {
  let steps: Step[] = []
  let count = 0
  /** The user has seen all that was set up to this step. */
  let agreed = 0
  return {
    async whole({ part, isOver }) {
      if (steps.length === 0) return part
      const gone = (await page.outOfSight()) ?? []
      const under = isOver ? steps.findLast((one) => !one.isOver) : undefined
      const before = steps.flatMap((one) => {
        const out = one.number > agreed && gone.find(({ number }) => number === one.number)
        return one === under ? picturesIn(one.part) : out ? onlyOf(one, out) : []
      })
      return withPicturesBefore(part, before)
    },
    async keep(seen) {
      count += 1
      steps = [...steps, { ...seen, number: count }].slice(-most.steps)
      const { isOver, top, bottom } = seen
      await page.note({ number: count, isOver, top, bottom })
    },
    hearYes() {
      agreed = count
    },
  }
}

export const picturesIn = ({ above = [], image, w, h }: PartPictured): PartOfPicture[] => [...above, { image, w, h }]

/** Of that step, what is out of sight by now. */
function onlyOf({ part, edge }: Step, out: StepOutOfSight): PartOfPicture[] {
  const { image, w, h, pressed } = part
  const [from, to] = [Math.max(0, out.from - edge), Math.min(h, out.to - edge)]
  const last = to > from ? [{ image, w, h, only: { from, to }, ...(pressed && { pressed }) }] : []
  return out.from < edge ? [...(part.above ?? []), ...last] : last
}

/** The newest stand last, and have room first. */
export function withPicturesBefore(picture: PartPictured, before: readonly PartOfPicture[]): PartPictured {
  let height = 0
  const first = before.findLastIndex(({ h, only = { from: 0, to: h } }) => {
    height += only.to - only.from
    return height > most.height
  })
  const near = before.slice(Math.min(first + 1, before.length - 1)).slice(-most.pictures)
  return near.length > 0 ? { ...picture, above: [...near, ...(picture.above ?? [])] } : picture
}
