import { setTimeout as pause } from 'node:timers/promises'
import type { Page, Request } from 'playwright-core'

/**
 * In milliseconds. For `quiet` nothing may have come or gone, as Playwright has it. `answers` counts from a press, or from when the page was let go on. What
 * a page asks for `atOnce` after a press has come of it, and what has taken the `longest` may as well never come. Whoever looks at a page waits for an answer a
 * little longer than `endless` (`src/browser/run/one-run.ts`).
 */
const patience = { quiet: 500, between: 50, answers: 4000, atOnce: 1000, longest: 3000, endless: 10_000 }
const most = { times: 10, kinds: 200, letters: 500 }

/**
 * Comes back once a page has got all that it has asked for, or after that time: then it tells whether an answer to the press is still to come. Playwright never hears that the script of a
 * worker has come which pages share, and takes such a page for loading for good: `workers` gives the addresses of these. Nor does it
 * wait once more in the same page: whoever looks at it while its site still thinks about a press would press again.
 * Forums, mailboxes and chats always ask for news, which nobody waits for.
 */
export function followRest(
  page: Page,
  workers: () => Promise<string[]>,
  /** The addresses of what is held, and nobody waits for. */
  resting: () => readonly string[],
): (milliseconds: number, pressedAt: number, letOutAt: number) => Promise<boolean> {
  /** With the time at which it was asked for. */
  const coming = new Map<Request, number>()
  /** It was waited for in vain. */
  const outlasted = new WeakSet<Request>()
  /** By its kind, when it was asked for. */
  const asked = new Map<string, number[]>()
  const presses = new Set<number>()
  /** The kinds of what had no answer for so long that it is for news. Each page of a site may ask for it. */
  const endless = new Set<string>()
  let changedAt = 0

  const isOfPress = (at: number) => [...presses].some((pressed) => at >= pressed && at - pressed < patience.atOnce)
  /** The page has asked for it before, and nobody has pressed anything for that. */
  const isAskedAgain = (request: Request) =>
    endless.has(kindOf(request)) || (asked.get(kindOf(request)) ?? []).filter((at) => !isOfPress(at)).length > 2
  const isNews = (request: Request) => outlasted.has(request) || isAskedAgain(request)
  const note = (change: (request: Request) => void) => (request: Request) => {
    change(request)
    if (!isNews(request)) changedAt = Date.now()
  }
  page.on(
    'request',
    note((request) => {
      if (request.isNavigationRequest() && request.frame() === page.mainFrame()) {
        coming.clear()
        asked.clear()
      }
      coming.set(request, Date.now())
      const kind = kindOf(request)
      if (asked.has(kind) || asked.size < most.kinds)
        asked.set(kind, [...(asked.get(kind) ?? []), Date.now()].slice(-most.times))
    }),
  )
  const end = note((request) => coming.delete(request))
  page.on('requestfinished', end)
  page.on('requestfailed', end)

  const awaited = (isLeft = isNews) => {
    const held = resting()
    return [...coming].filter(([request]) => !isLeft(request) && !held.includes(request.url()))
  }
  const isAtRest = async () => {
    if (Date.now() - changedAt < patience.quiet) return false
    const left = awaited()
    if (left.length === 0) return true
    const scripts = await workers()
    return left.every(([request]) => scripts.includes(request.url()))
  }
  /** What was asked for before the press may be a page that waits for news. */
  const isAnswering = (pressedAt: number, isLeft = isNews) =>
    awaited(isLeft).some(([request, at]) => at >= pressedAt && /^(?:fetch|xhr)$/.test(request.resourceType()))

  return async (milliseconds, pressedAt, letOutAt) => {
    presses.add(pressedAt)
    const end = Math.min(Date.now() + milliseconds, letOutAt + patience.answers)
    let isOver = false
    const idle = page.waitForLoadState('networkidle', { timeout: milliseconds }).catch(() => {
      for (const [request, at] of coming) if (Date.now() - at > patience.longest) outlasted.add(request)
    })
    void idle.then(() => {
      isOver = true
    })
    let hasLoaded = false
    const load = page.waitForLoadState('load', { timeout: milliseconds }).catch(() => undefined)
    void load.then(() => {
      hasLoaded = true
    })
    // Many a site counts its visits by a picture. As long as that is held, its page never has loaded.
    while (!hasLoaded && !(resting().length > 0 && (await isAtRest())))
      await Promise.race([load, pause(patience.between)])
    while (!isOver && !(await isAtRest())) await Promise.race([idle, pause(patience.between)])
    while (isAnswering(pressedAt) && Date.now() < end) await pause(patience.between)
    for (const [request, at] of awaited(() => false))
      if (Date.now() - Math.max(at, letOutAt) > patience.endless) endless.add(kindOf(request))
    return isAnswering(pressedAt, isAskedAgain)
  }
}

/** A number in it may count on. */
const kindOf = (request: Request): string =>
  [
    request.method(),
    request.url().replace(/[?#].*/, ''),
    request.postData()?.slice(0, most.letters).replace(/\d+/g, '0'),
  ].join(' ')
