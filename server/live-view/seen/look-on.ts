import { setTimeout as rest } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { drawnIn } from './drawn-page'
import type { ShownSoFar } from './shown-so-far'
import { addressOf } from './snapshot'

/** Somebody who looks at the uppermost page again and again, and notes what it shows. */
export interface Onlooker {
  /** A page has come. */
  come(page: Page): void
  /** The assistant does something there. */
  work(): void
  close(): void
}

/**
 * In milliseconds: how often somebody looks, who takes a twentieth of the time for it, as long as nobody else keeps the computer busy, and for how
 * long after a page has come, or after the assistant has done something there.
 */
const looking = { every: 700, share: 20, first: 60_000, atWork: 600_000 }

export function lookOn(shown: ShownSoFar, top: () => Page | undefined): Onlooker {
  let until = 0
  let isOver = false
  const lookFor = (ms: number) => {
    until = Math.max(until, Date.now() + ms)
  }
  async function lookAt(page: Page): Promise<void> {
    const words = await drawnIn(page)
    if (words !== null) shown.note(addressOf(page), words)
  }
  async function keepLooking(): Promise<void> {
    let took = 0
    while (!isOver) {
      const start = Date.now()
      const page = top()
      if (start < until && page) await lookAt(page).catch(() => undefined)
      took = Math.min(Date.now() - start, took * 1.5 + 30)
      await rest(Math.max(looking.every, took * looking.share), undefined, { ref: false })
    }
  }
  void keepLooking()
  return {
    come(page) {
      lookFor(looking.first)
      void lookAt(page).catch(() => undefined)
    },
    work: () => lookFor(looking.atWork),
    close() {
      isOver = true
    },
  }
}
