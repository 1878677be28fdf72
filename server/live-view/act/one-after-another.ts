import { setTimeout as rest } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import type { Ways } from '../as-whom/where-it-leads'
import { Refusal } from '../refusal'

/** What is done in the uppermost page of a tab, one after another, and what it is waited for. */
export interface Deeds {
  /** Something there is new: whoever waits looks again. */
  tellChange(): void
  /** Does something in the page. It comes back as soon as the page asks something, since the page then stands still. */
  during<T>(work: (page: Page) => Promise<T>, milliseconds?: number): Promise<T | undefined>
  /** The same, one after another, and with the page that it has led to. */
  touch(work: (page: Page) => Promise<unknown>, isPress?: boolean): Promise<void>
  /** Comes back as well once something waits to be sent. */
  untilHeld<Done>(work: Promise<Done>): Promise<Done | undefined>
  /** After something was done in the page, also when that has brought up another one or taken one away. */
  followed(): Promise<void>
  /** Comes back when the page is no longer on its way to another one, or after that time. */
  arrived(milliseconds: number): Promise<void>
  /** The same when it also has got all that it has asked for. True where an answer to the latest press is still to come. */
  rested(milliseconds: number): Promise<boolean>
}

export interface Surroundings {
  top(): Page
  wayOf(page: Page): Ways | undefined
  /** Comes back once the page has got all that it has asked for. */
  untilQuiet(page: Page, milliseconds: number, pressedAt: number, touchedAt: number): Promise<boolean> | undefined
  isLeaving(): boolean
  isHeld(): boolean
  isWeighing(): boolean
  isTyping(): boolean
}

/** In milliseconds. Many a search begins only once nothing more is typed for so long. */
const pauseInTyping = 600
export const longestAct = 25_000
const longestWay = 8000

export function inTurns({ top, wayOf, untilQuiet, isLeaving, isHeld, isWeighing, isTyping }: Surroundings): Deeds {
  const changes = new Set<() => void>()
  let turn: Promise<unknown> = Promise.resolve()
  /** When something was done in the page last. */
  let touchedAt = 0
  /** The same, but for answers to what the page wanted to send: that may have waited for long. */
  let pressedAt = 0
  let typedAt = 0

  const during: Deeds['during'] = async (work, milliseconds = longestAct) => {
    const stop = new AbortController()
    let tell: () => void = () => undefined
    const covered = new Promise<undefined>((done) => {
      tell = () => done(undefined)
      changes.add(tell)
    })
    const late = rest(milliseconds, undefined, { signal: stop.signal, ref: false }).then(
      () => {
        throw new Refusal('PAGE', 'The page takes too long to answer.')
      },
      () => undefined,
    )
    try {
      const done = work(top())
      done.catch(() => undefined)
      return await Promise.race([done, covered, late])
    } finally {
      changes.delete(tell)
      stop.abort()
    }
  }

  async function untilHeld<Done>(work: Promise<Done>): Promise<Done | undefined> {
    let tell: () => void = () => undefined
    const held = new Promise<undefined>((done) => {
      tell = () => {
        if (isHeld()) done(undefined)
      }
      changes.add(tell)
    })
    return Promise.race([work, held]).finally(() => changes.delete(tell))
  }

  const arrived = async (longest: number, isKnown = () => true) => {
    const end = Date.now() + longest
    while ((!isKnown() || isLeaving() || isWeighing()) && Date.now() < end && !isHeld()) await rest(25)
  }

  const followed = async () => {
    const known = new Map<Ways, boolean>()
    const isKnown = () => {
      const way = wayOf(top())
      if (!way || known.has(way)) return !way || known.get(way)!
      known.set(way, false)
      void way.known().then(() => known.set(way, true))
      return false
    }
    isKnown()
    // What a page does a moment later belongs to it too.
    await rest(50)
    await arrived(longestWay, isKnown)
    for (const way of known.keys()) way.forgetWindow()
  }

  return {
    tellChange() {
      for (const tell of [...changes]) tell()
    },
    during,
    async touch(work, isPress = true) {
      touchedAt = Date.now()
      if (isPress) pressedAt = touchedAt
      const mine = turn.then(() => during(work))
      turn = mine.catch(() => undefined)
      await mine
      if (isPress && isTyping()) typedAt = Date.now()
      await followed()
    },
    untilHeld,
    followed,
    arrived,
    async rested(longest) {
      const left = typedAt + pauseInTyping - Date.now()
      if (left > 0) await untilHeld(rest(left))
      // The page that is about to be left has long come to rest.
      await arrived(longest)
      if (isHeld()) return false
      const isComing = await during(
        async (page) => untilHeld(Promise.resolve(untilQuiet(page, longest, pressedAt, touchedAt))),
        longest + 500,
      )
      return isComing === true
    },
  }
}
