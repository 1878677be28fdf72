import type { CDPSession, Page } from 'playwright-core'
import type { PagePicture } from '#rules/wire/live-view-routes'
import { usualSize } from './chromium'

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

/**
 * Chromium tells of each change by itself. Whoever is slow misses what has been between: a picture that waits in a queue
 * would show the past.
 */
export function openPictures(): Pictures {
  let page: Page | null = null
  let film: { session: Promise<CDPSession>; of: Page } | null = null
  let latest: NumberedPicture | null = null
  let count = 0
  let isOver = false
  let rest: NodeJS.Timeout | undefined
  const waiting = new Set<() => void>()
  const wake = () => {
    for (const go of [...waiting]) go()
  }

  function start(): void {
    if (!page || film?.of === page) return
    stop()
    const now = { of: page, session: page.context().newCDPSession(page) }
    film = now
    latest = null
    const begin = async () => {
      const session = await now.session
      session.on('Page.screencastFrame', ({ data, metadata, sessionId }) => {
        session.send('Page.screencastFrameAck', { sessionId }).catch(() => undefined)
        if (film !== now) return
        const [w, h] = [Math.round(metadata.deviceWidth), Math.round(metadata.deviceHeight)]
        count += 1
        latest = { image: `data:image/jpeg;base64,${data}`, w, h, number: count }
        wake()
      })
      await session.send('Page.startScreencast', { format: 'jpeg', quality })
    }
    // A page that is closed at this moment has no pictures; the next one brings its own.
    begin().catch(() => undefined)
  }

  function stop(): void {
    const last = film
    film = null
    last?.session.then((session) => session.detach()).catch(() => undefined)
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
      if (film) start()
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
      wake()
    },
    async take() {
      const session = await page!.context().newCDPSession(page!)
      try {
        const { data } = await session.send('Page.captureScreenshot', {
          format: 'jpeg',
          quality,
          optimizeForSpeed: true,
        })
        const { width: w, height: h } = page!.viewportSize() ?? usualSize
        return { image: `data:image/jpeg;base64,${data}`, w, h }
      } finally {
        session.detach().catch(() => undefined)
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
