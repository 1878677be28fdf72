import { setTimeout as sleep } from 'node:timers/promises'
import type { CDPSession, Page } from 'playwright-core'
import type { PagePicture } from '#rules/wire/live-view-routes'
import { usualSize } from './chromium'
import { Refusal } from './refusal'

export interface NumberedPicture extends PagePicture {
  number: number
}

export interface Pictures {
  /** From now on this page is what is seen. */
  show(page: Page): void
  /** The latest one, as soon as it is newer than that number. Null when there won't be any more. */
  next(after: number, signal: AbortSignal): Promise<NumberedPicture | null>
  /** Something else is new than what can be seen: the latest picture goes out once more. */
  repeat(): void
  /** How the page looks right now. */
  take(): Promise<PagePicture>
  close(): void
}

/** Without anybody who looks, no pictures are made. */
const linger = 4_000
const quality = 60
const film = { format: 'jpeg', quality } as const
/** Longer than a cursor takes to blink: only a page that stands still is looked at once more. */
const stillAfter = 600

/** Chromium refuses a picture while one page takes the place of another, which lasts longer on a busy machine. */
const longestBetweenPages = 10_000
/** Or it never answers, since the page that was to be drawn has gone. */
const longestShot = 8000

async function tooLate(): Promise<never> {
  await sleep(longestShot, undefined, { ref: false })
  throw new Refusal('PAGE', 'The browser gives no picture of this page.')
}

async function shoot(page: Page): Promise<PagePicture> {
  const session = await page.context().newCDPSession(page)
  try {
    const taken = session.send('Page.captureScreenshot', { format: 'jpeg', quality, optimizeForSpeed: true })
    const { data } = await Promise.race([taken, tooLate()])
    const { width: w, height: h } = page.viewportSize() ?? usualSize
    return { image: `data:image/jpeg;base64,${data}`, w, h }
  } finally {
    session.detach().catch(() => undefined)
  }
}

/**
 * Chromium tells of each change by itself. Whoever is slow misses what has been between: a picture that waits in a queue
 * would show the past.
 */
export function openPictures(): Pictures {
  let page: Page | null = null
  let running: { session: Promise<CDPSession>; of: Page } | null = null
  let latest: NumberedPicture | null = null
  let count = 0
  let isOver = false
  let rest: NodeJS.Timeout | undefined
  let still: NodeJS.Timeout | undefined
  const waiting = new Set<() => void>()
  const wake = () => {
    for (const go of [...waiting]) go()
  }

  function start(): void {
    if (!page || running?.of === page) return
    stop()
    const now = { of: page, session: page.context().newCDPSession(page) }
    running = now
    latest = null
    const begin = async () => {
      const session = await now.session
      session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
        session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined)
        if (running !== now) return
        const image = `data:image/jpeg;base64,${data}`
        if (latest?.image === image) return
        const [w, h] = [Math.round(metadata.deviceWidth), Math.round(metadata.deviceHeight)]
        count += 1
        latest = { image, w, h, number: count }
        makeSure()
        wake()
      })
      await session.send('Page.startScreencast', film)
    }
    // A page that is closed at this moment has no pictures; the next one brings its own.
    begin().catch(() => undefined)
  }

  function stop(): void {
    clearTimeout(still)
    const last = running
    running = null
    last?.session.then((session) => session.detach()).catch(() => undefined)
  }

  /**
   * Of changes that follow each other closely, Chromium may leave out the last, and then shows the past for good. A film
   * that begins anew begins with what is there.
   */
  function makeSure(): void {
    const now = running
    clearTimeout(still)
    const look = async () => {
      const session = await now!.session
      await session.send('Page.stopScreencast')
      if (running === now) await session.send('Page.startScreencast', film)
    }
    // A page that is closed meanwhile has nothing more to show.
    still = setTimeout(() => running === now && now && void look().catch(() => undefined), stillAfter)
    still.unref?.()
  }

  const keepRunning = () => {
    clearTimeout(rest)
    start()
    rest = setTimeout(() => waiting.size === 0 && stop(), linger)
    rest.unref?.()
  }

  return {
    show(next) {
      page = next
      if (running) start()
    },
    async next(after, signal) {
      while (!isOver && !signal.aborted) {
        keepRunning()
        if (latest && latest.number > after) return latest
        await new Promise<void>((news) => {
          const go = () => {
            waiting.delete(go)
            signal.removeEventListener('abort', go)
            news()
          }
          waiting.add(go)
          signal.addEventListener('abort', go, { once: true })
        })
      }
      keepRunning()
      return null
    },
    repeat() {
      if (!latest) return
      count += 1
      latest = { ...latest, number: count }
      makeSure()
      wake()
    },
    async take() {
      const end = Date.now() + longestBetweenPages
      for (let tries = 1; ; tries += 1) {
        try {
          return await shoot(page!)
        } catch (error) {
          if (page!.isClosed() || Date.now() > end) throw error
          await sleep(100 * tries)
        }
      }
    },
    close() {
      isOver = true
      clearTimeout(rest)
      stop()
      wake()
    },
  }
}
