import type { ElementHandle, Frame, Page } from 'playwright-core'
import { lvHost102 } from '#rules/pages/browser-address'
import { isKnownWith } from '#rules/pages/site-of'
import { withoutSecrets } from '../as-whom/keep-secrets'
import { inTime } from '../in-time'
import { toldApart } from '../seen/apart'
import { pictureAround } from './as-it-stands'
import { type AsPressed, openAsPressed } from './as-pressed'
import { withFrames } from './steps-in-frames'

/** In milliseconds. Under a question of the browser a page doesn't answer. */
const patience = { frame: 1500, steps: 500 }

/** The pictures beside questions of a tab in the server's browser, with the windows that lie over one another there. */
export interface PicturesInTab extends AsPressed<Page> {
  /** That control is to be pressed. */
  aim(control: ElementHandle<Element> | null): void
  goTo(url: string): void
}

export function openPicturesInTab(below: (page: Page) => Page | undefined): PicturesInTab {
  let control: ElementHandle<Element> | null = null
  const pictures = openAsPressed<Page>({
    async picture(page, mayRead, isWanted) {
      // Of a page that has gone on, it is there no more.
      const frame = control && (await inTime(control.ownerFrame(), patience.frame))
      const own = frame?.page() === page ? control : null
      return withoutSecrets(page, () => pictureAround(page, own, mayRead, isWanted))
    },
    stepsIn: (page) =>
      withFrames<Frame>({
        whole: page.mainFrame(),
        async pressed() {
          const frame = control && (await inTime(control.ownerFrame(), patience.steps))
          if (!frame?.parentFrame()) return null
          const { y = 0 } = (await (await frame.frameElement()).boundingBox()) ?? {}
          await toldApart(control!, 'aimAt')
          return { frame, y }
        },
        note: (frame, step) => inTime(toldApart(frame, 'noteStep', step), patience.steps),
        outOfSight: async (frame) =>
          frame.isDetached() ? null : inTime(toldApart(frame, 'stepsOutOfSight'), patience.steps),
      }),
    below,
  })
  return {
    ...pictures,
    aim(next) {
      control = next
    },
    beginAnew(press) {
      control = null
      pictures.beginAnew(press)
    },
    leave(page) {
      if (page.isClosed()) pictures.forget((one) => one === page)
      else pictures.leave(page)
    },
    goTo: (url) => pictures.forget((page) => !isKnownWith(lvHost102(page.url()), url)),
  }
}
