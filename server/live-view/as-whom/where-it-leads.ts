import type { Page, Request } from 'playwright-core'
import { inTime } from '../in-time'

/** Where a page is about to lead. */
export interface Ways {
  /** Another page has been asked for, here or in a new window, and isn't there yet. */
  isLeaving(): boolean
  /** Comes back once the page has done what it was told to. `isLeaving` then knows where that leads. */
  known(): Promise<void>
  /** Whether the page itself wants to go there. Its windows, and what it shows of other sites, may lead it on as well. */
  hasAskedFor(url: string): Promise<boolean>
  /** A window that was asked for may never come. */
  forgetWindow(): void
}

/** What a form sends, and much of what scripts do, begins only after the click itself is over. */
const untilDone = { expression: 'new Promise((done) => setTimeout(done))', awaitPromise: true }

/** In milliseconds. A page that asks something in a window of the browser answers nobody. */
const patience = 2000

/** Some addresses are made safe on the way. */
const placeOf = (url: string) => url.replace(/^https?:|#.*/g, '')

/**
 * The page itself says that it wants to be left, long before the browser asks for the next one, and says so before it
 * answers anything that it is asked afterwards. So its answer tells for certain, however busy the computer is.
 */
export function followWays(page: Page, onNewPage: () => void = () => undefined): Ways {
  let isGoing = false
  let isOpening = false
  let asked: Request | null = null
  let wanted = ''
  const stay = () => {
    isGoing = false
  }
  const isMain = (frameId: string) => frameId === main
  let main = ''

  page.on('request', (request) => {
    if (!request.isNavigationRequest() || request.frame() !== page.mainFrame()) return
    asked = request
    isGoing = true
  })
  page.on('requestfailed', (request) => request === asked && stay())
  page.on('framenavigated', (frame) => frame === page.mainFrame() && stay())
  page.on('popup', () => {
    isOpening = false
  })
  const listen = async () => {
    const session = await page.context().newCDPSession(page)
    session.on('Page.frameRequestedNavigation', ({ frameId, disposition, url }) => {
      if (!isMain(frameId) || disposition !== 'currentTab') return
      isGoing = true
      wanted = url
    })
    // Nobody else can choose among the pages that were there before.
    session.on('Page.frameStartedNavigating', ({ frameId, navigationType, url }) => {
      if (isMain(frameId) && /^(?:history|re)/.test(navigationType)) wanted = url
    })
    // Also when there is nothing to show, a file came in place of a page, or the site doesn't answer.
    session.on('Page.frameStoppedLoading', ({ frameId }) => isMain(frameId) && stay())
    session.on('Page.frameNavigated', ({ frame }) => isMain(frame.id) && onNewPage())
    // Without a click behind it, a window is refused.
    session.on('Page.windowOpen', ({ userGesture }) => {
      if (userGesture) isOpening = true
    })
    await session.send('Page.enable')
    main = (await session.send('Page.getFrameTree')).frameTree.frame.id
    return session
  }
  const listening = listen()
  listening.catch(() => undefined)

  /** A page that goes while it is asked has answered, too. */
  const known = async () => {
    await listening.then((session) => session.send('Runtime.evaluate', untilDone)).catch(() => undefined)
  }

  return {
    isLeaving: () => isGoing || isOpening,
    known,
    async hasAskedFor(url) {
      const isWanted = () => placeOf(wanted) === placeOf(url)
      if (!isWanted()) await inTime(known(), patience)
      return isWanted()
    },
    forgetWindow() {
      isOpening = false
    },
  }
}
