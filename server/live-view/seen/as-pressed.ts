import type { ElementHandle, Page } from 'playwright-core'
import type { PartOfPicture, PartPictured } from '#rules/wire/live-view-routes'
import { withoutSecrets } from '../as-whom/keep-secrets'
import { inTime } from '../in-time'
import { toldApart } from './apart'
import { type PartSeen, pictureAround } from './as-it-stands'
import type { StepOutOfSight } from './steps-out-of-sight'

/** In milliseconds. A press waits no longer for its picture. */
export const longestLook = 4000
/** In milliseconds: a page under a question of the browser never answers. */
const patience = 500
/** What was set in earlier steps: so many of them, as so many pictures, and in pixels one below the other. */
const most = { steps: 20, pictures: 12, height: 3600 }

/** What somebody sees beside a question: a page as it stood when something was pressed there, or as it stands now. */
export interface AsPressed {
  /** That control is to be pressed. */
  aim(control: ElementHandle<Element> | null): void
  /** Another press begins. Null: the user does something there themselves. */
  beginAnew(order: string | null): void
  /** Right before the press: afterwards many a form is empty, or another page is there. */
  keep(page: Page, mayRead: boolean): Promise<void>
  /** Null where nothing was kept since the press has begun. */
  kept(): PartPictured | null
  now(page: Page, mayRead: boolean): Promise<PartPictured | null>
  /** The user has said yes to what was pressed last, or is about to be. What comes next is another thing. */
  hearYes(isAhead: boolean): void
  /** Another page is there. */
  leave(page: Page): void
}

interface Step extends PartSeen {
  number: number
  /** With all that was set before it. */
  whole: PartPictured
}

export function openAsPressed(pageBelow: (page: Page) => Page | undefined): AsPressed {
  let control: ElementHandle<Element> | null = null
  let atPress: PartPictured | null = null
  let lastOrder: string | null = null
  let count = 0
  /** The user has seen all that was set up to this step. */
  let agreed = 0
  /** Each page as it stood at each press of this order. */
  const stepsAt = new Map<Page, Step[]>()

  /** “Pay” in a window of its own, a sheet that lies over the page, and the last step of many are for what was set before. */
  async function setBefore(page: Page, isOver: boolean): Promise<PartOfPicture[]> {
    const below = pageBelow(page)
    const last = below && stepsAt.get(below)?.at(-1)?.whole
    const steps = stepsAt.get(page) ?? []
    const gone = steps.length > 0 ? await toldApart(page.mainFrame(), 'stepsOutOfSight') : null
    const under = isOver ? steps.findLast((one) => !one.isOver) : undefined
    const before = steps.flatMap((one) => {
      const out = one.number > agreed && gone?.find(({ number }) => number === one.number)
      return one === under ? picturesIn(one.part) : out ? onlyOf(one, out) : []
    })
    return [...(last ? picturesIn(last) : []), ...before]
  }

  /** Each scrolls the page, and so they are taken one after another. */
  let latest: Promise<unknown> = Promise.resolve()
  async function look(page: Page, mayRead: boolean) {
    const taken = latest.then(() => withoutSecrets(page, () => pictureAround(page, control, mayRead)))
    latest = taken.catch(() => undefined)
    const seen = await taken
    if (!seen) return null
    const before = await inTime(setBefore(page, seen.isOver), patience)
    return { ...seen, whole: withPicturesBefore(seen.part, before ?? []) }
  }

  return {
    aim(next) {
      control = next
    },
    beginAnew(order) {
      atPress = null
      control = null
      agreed = Math.min(agreed, count)
      if (order === null || order === lastOrder) return
      stepsAt.clear()
      lastOrder = order
    },
    async keep(page, mayRead) {
      const seen = await inTime(look(page, mayRead), longestLook)
      atPress = seen?.whole ?? null
      if (!seen) return
      const { isOver, top, bottom } = seen
      count += 1
      stepsAt.set(page, [...(stepsAt.get(page) ?? []), { ...seen, number: count }].slice(-most.steps))
      await inTime(toldApart(page.mainFrame(), 'noteStep', { number: count, isOver, top, bottom }), patience)
    },
    kept: () => atPress,
    now: async (page, mayRead) => (await look(page, mayRead))?.whole ?? null,
    hearYes(isAhead) {
      agreed = count + Number(isAhead)
    },
    leave: (page) => void stepsAt.delete(page),
  }
}

const picturesIn = ({ above = [], image, w, h }: PartPictured): PartOfPicture[] => [...above, { image, w, h }]

/** Of that step, what is out of sight by now. */
function onlyOf({ part, edge }: Step, out: StepOutOfSight): PartOfPicture[] {
  const { image, w, h } = part
  const [from, to] = [Math.max(0, out.from - edge), Math.min(h, out.to - edge)]
  const last = to > from ? [{ image, w, h, only: { from, to } }] : []
  return out.from < edge ? [...(part.above ?? []), ...last] : last
}

/** The newest stand last, and have room first. */
function withPicturesBefore(picture: PartPictured, before: readonly PartOfPicture[]): PartPictured {
  let height = 0
  const first = before.findLastIndex(({ h, only = { from: 0, to: h } }) => {
    height += only.to - only.from
    return height > most.height
  })
  const near = before.slice(Math.min(first + 1, before.length - 1)).slice(-most.pictures)
  return near.length > 0 ? { ...picture, above: [...near, ...(picture.above ?? [])] } : picture
}
