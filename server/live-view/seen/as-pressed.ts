import type { ElementHandle, Page } from 'playwright-core'
import { lvHost102 } from '#rules/pages/browser-address'
import type { Press } from '#rules/pages/press'
import { isKnownWith } from '#rules/pages/site-of'
import type { PartPictured } from '#rules/wire/live-view-routes'
import { withoutSecrets } from '../as-whom/keep-secrets'
import { inTime } from '../in-time'
import { pictureAround } from './as-it-stands'
import { isSameTask, openSteps, picturesIn, type StepsBefore, withPicturesBefore } from './steps-before'
import { withFrames } from './steps-in-frames'

/** In milliseconds. A press waits no longer for its picture. */
export const longestLook = 4000
/** In milliseconds, for what a page tells. Under a question of the browser it doesn't answer. */
const patience = { control: 1500 }

/** What somebody sees beside a question: a page as it stood when something was pressed there, or as it stands now. */
export interface AsPressed {
  /** That control is to be pressed. */
  aim(control: ElementHandle<Element> | null): void
  /** Another press begins. Null: the user does something there themselves. */
  beginAnew(press: Pick<Press, 'order' | 'label'> | null): void
  /** Right before the press: afterwards many a form is empty, or another page is there. */
  keep(page: Page, mayRead: boolean): Promise<void>
  /** Null where nothing was kept since the press has begun. */
  kept(): PartPictured | null
  now(page: Page, mayRead: boolean): Promise<PartPictured | null>
  /** The user has said yes to what was pressed last, or is about to be. */
  hearYes(isAhead: boolean): void
  /** It has closed, or another one is there. */
  leave(page: Page): void
  /** The tab goes to an address by itself. Another shop has nothing to do with what was set in the one before. */
  goTo(url: string): void
}

export function openAsPressed(pageBelow: (page: Page) => Page | undefined): AsPressed {
  let control: ElementHandle<Element> | null = null
  let atPress: PartPictured | null = null
  let lastOrder: string | undefined
  let label = ''
  let isAgreed = false
  /** What this order has done in each window, and how its page stood at the latest press. */
  const pages = new Map<Page, { steps: StepsBefore; last?: PartPictured }>()
  const stepsIn = (page: Page) => openSteps(withFrames(page, () => control))

  /** Each scrolls the page, and so they are taken one after another. */
  let latest: Promise<unknown> = Promise.resolve()
  async function look(page: Page, mayRead: boolean) {
    const taken = latest.then(async () => {
      // Of a page that has gone on, it is there no more.
      const frame = control && (await inTime(control.ownerFrame(), patience.control))
      const own = frame?.page() === page ? control : null
      return withoutSecrets(page, () => pictureAround(page, own, mayRead))
    })
    latest = taken.catch(() => undefined)
    const seen = await taken
    if (!seen) return null
    const whole = (await pages.get(page)?.steps.whole(seen)) ?? seen.part
    // “Pay” in a window of its own, and “OK” to a question of the browser, are for what is set below.
    const below = pageBelow(page)
    const last = below && pages.get(below)?.last
    return { seen, whole: last ? withPicturesBefore(whole, picturesIn(last)) : whole }
  }

  return {
    aim(next) {
      control = next
    },
    beginAnew(press) {
      atPress = null
      control = null
      isAgreed = false
      label = press?.label ?? ''
      if (!press?.order) return
      if (!isSameTask(press.order, lastOrder)) pages.clear()
      lastOrder = press.order
    },
    async keep(page, mayRead) {
      const found = await inTime(look(page, mayRead), longestLook)
      atPress = found?.whole ?? null
      if (!found) return
      const { steps } = pages.get(page) ?? { steps: stepsIn(page) }
      pages.set(page, { steps, last: found.whole })
      await steps.keep(found.seen, label)
      if (isAgreed) steps.hearYes()
    },
    kept: () => atPress,
    async now(page, mayRead) {
      // It may go on to another page just then.
      const seen = await look(page, mayRead).catch(() => look(page, mayRead))
      return seen?.whole ?? null
    },
    hearYes(isAhead) {
      isAgreed = isAhead
      for (const { steps } of pages.values()) steps.hearYes()
    },
    leave(page) {
      const { steps } = pages.get(page) ?? {}
      if (!steps || page.isClosed()) return void pages.delete(page)
      steps.leave()
      pages.set(page, { steps })
    },
    goTo(url) {
      const isSameSite = (page: Page) => isKnownWith(lvHost102(page.url()), url)
      for (const page of pages.keys()) if (!isSameSite(page)) pages.delete(page)
    },
  }
}
