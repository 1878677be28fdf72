import type { Press } from '#rules/pages/press'
import type { PartPictured } from '#rules/wire/live-view-routes'
import { inTime } from '../in-time'
import {
  isSameTask,
  openSteps,
  type PartSeen,
  picturesIn,
  type StepsBefore,
  type TellsSteps,
  withPicturesBefore,
} from './steps-before'
import { byHand, type View } from './steps-out-of-sight'

/** In milliseconds. A press waits no longer for its picture. */
export const longestLook = 4000

/** What somebody sees beside a question: a page as it stood when something was pressed there, or as it stands now. */
export interface AsPressed<Window> {
  /** Another press begins. Null: the user does something there themselves. */
  beginAnew(press: Pick<Press, 'order' | 'label'> | null): void
  /** Right before the user does something there themselves. `noted`: what stands there, where their page has told it. */
  letPass(window: Window, noted?: View): Promise<void>
  /** Right before the press: afterwards many a form is empty, or another page is there. */
  keep(window: Window, mayRead: boolean): Promise<void>
  /** Null where nothing was kept since the press has begun. */
  kept(): PartPictured | null
  now(window: Window, mayRead: boolean): Promise<PartPictured | null>
  /** The user has said yes to what was pressed last, or is about to be. */
  hearYes(isAhead: boolean): void
  /** Another page is there. */
  leave(window: Window): void
  /** It has closed, or goes to an address by itself: another shop has nothing to do with what was set in the one before. */
  forget(isMeant: (window: Window) => boolean): void
}

/** How one gets to know that in the server's browser, and in the user's own Chrome. */
export interface Windows<Window> {
  /** It moves the page, and so it ends as soon as that isn't wanted any more. */
  picture(window: Window, mayRead: boolean, isWanted: () => boolean): Promise<PartSeen | null>
  stepsIn(window: Window): TellsSteps
  below?(window: Window): Window | undefined
}

export function openAsPressed<Window>({ picture, stepsIn, below }: Windows<Window>): AsPressed<Window> {
  let atPress: PartPictured | null = null
  let lastOrder: string | undefined
  let label = ''
  let isAgreed = false
  /** What this order has done in each window, and how its page stood at the latest press. */
  const windows = new Map<Window, { told: TellsSteps; steps: StepsBefore; last?: PartPictured }>()
  const open = (window: Window) => {
    const told = stepsIn(window)
    return { told, steps: openSteps(told) }
  }

  /** Each moves the page, and so they are taken one after another. */
  let latest: Promise<unknown> = Promise.resolve()
  async function look(window: Window, mayRead: boolean, isWanted: () => boolean) {
    const taken = latest.then(() => picture(window, mayRead, isWanted))
    latest = taken.catch(() => undefined)
    const seen = await taken
    if (!seen) return null
    const whole = (await windows.get(window)?.steps.whole(seen)) ?? seen.part
    // “Pay” in a window of its own, and “OK” to a question of the browser, are for what is set below.
    const under = below?.(window)
    const last = under && windows.get(under)?.last
    return { seen, whole: last ? withPicturesBefore(whole, picturesIn(last)) : whole }
  }
  /** The user has answered before they saw the picture. */
  let isPressing = false

  return {
    beginAnew(press) {
      atPress = null
      isAgreed = false
      label = press?.label ?? ''
      if (!press?.order) return
      if (!isSameTask(press.order, lastOrder)) windows.clear()
      lastOrder = press.order
    },
    async letPass(window, noted) {
      const known = windows.get(window)
      const now = noted ?? (await known?.told.note(byHand))
      if (now) known?.steps.changeByHand(now)
    },
    async keep(window, mayRead) {
      let isLate = false
      isPressing = true
      const found = await inTime(
        look(window, mayRead, () => !isLate),
        longestLook,
      )
      isPressing = false
      isLate = true
      atPress = found?.whole ?? null
      if (!found) return
      const { told, steps } = windows.get(window) ?? open(window)
      windows.set(window, { told, steps, last: found.whole })
      await steps.keep(found.seen, label)
      if (isAgreed) steps.hearYes()
    },
    kept: () => atPress,
    async now(window, mayRead) {
      const lookNow = () => look(window, mayRead, () => !isPressing)
      // It may go on to another page just then.
      const seen = await lookNow().catch(lookNow)
      return seen?.whole ?? null
    },
    hearYes(isAhead) {
      isAgreed = isAhead
      for (const { steps } of windows.values()) steps.hearYes()
    },
    leave(window) {
      const known = windows.get(window)
      if (!known) return
      known.steps.leave()
      windows.set(window, { told: known.told, steps: known.steps })
    },
    forget(isMeant) {
      for (const window of windows.keys()) if (isMeant(window)) windows.delete(window)
    },
  }
}
