import type { ElementHandle, Page } from 'playwright-core'
import type { PartPictured } from '#rules/wire/live-view-routes'
import { withoutSecrets } from '../as-whom/keep-secrets'
import { inTime } from '../in-time'
import { pictureAround, withPageBelow } from './as-it-stands'

/** In milliseconds. A press waits no longer for its picture. */
export const longestLook = 4000

/** What somebody sees beside a question: a page as it stood when something was pressed there, or as it stands now. */
export interface AsPressed {
  /** That control is to be pressed. */
  aim(page: Page, control: ElementHandle<Element> | null): void
  /** Another step begins. */
  beginAnew(): void
  /** Right before the press: afterwards many a form is empty, or another page is there. */
  keep(page: Page, mayRead: boolean): Promise<void>
  /** Null where nothing was kept since the step has begun. */
  kept(): PartPictured | null
  now(page: Page, mayRead: boolean): Promise<PartPictured | null>
  /** Another page is there. */
  leave(page: Page): void
}

interface Seen {
  picture: PartPictured
  control: ElementHandle<Element> | null
}

export function openAsPressed(pageBelow: (page: Page) => Page | undefined): AsPressed {
  let control: ElementHandle<Element> | null = null
  let atPress: PartPictured | null = null
  /** Each page as it stood at its latest press, and the one that is being worked in as it stood at the press before. */
  const seenAt = new WeakMap<Page, Seen>()
  let seenBefore: Seen | undefined

  /** “Pay” in a window of its own, a sheet that lies over the page, and what is sent ten seconds after a form has gone are for what was set there. */
  async function hiddenBy(page: Page, isOver: boolean): Promise<PartPictured | undefined> {
    const below = pageBelow(page)
    if (below) return seenAt.get(below)?.picture
    if (isOver) return seenBefore?.picture
    const last = seenAt.get(page)
    const isGone = !control && last?.control && !(await last.control.isVisible().catch(() => false))
    return isGone ? last.picture : undefined
  }

  /** Each scrolls the page, and so they are taken one after another. */
  let latest: Promise<unknown> = Promise.resolve()

  async function now(page: Page, mayRead: boolean): Promise<PartPictured | null> {
    const taken = latest.then(() => withoutSecrets(page, () => pictureAround(page, control, mayRead)))
    latest = taken.catch(() => undefined)
    const picture = await taken
    if (!picture) return null
    const { isOver, ...part } = picture
    return withPageBelow(part, await hiddenBy(page, isOver))
  }

  return {
    aim(page, next) {
      control = next
      seenBefore = seenAt.get(page)
    },
    beginAnew() {
      atPress = null
      control = null
    },
    async keep(page, mayRead) {
      atPress = await inTime(now(page, mayRead), longestLook)
      if (atPress) seenAt.set(page, { picture: atPress, control })
    },
    kept: () => atPress,
    now,
    leave: (page) => void seenAt.delete(page),
  }
}
