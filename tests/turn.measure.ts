import type { Page } from 'playwright-core'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'
import { answer } from './support/talk'

/** Half a year of use: 60 chats with 300,000 characters. */
const past = Array.from({ length: 60 }, (_, place) =>
  savedChat(
    `chat-${place}`,
    Array.from({ length: 20 }, (_, line) => `${line}. ${'A walk around the lake, and back by the mill. '.repeat(6)}`),
  ),
)

async function open(page: Page): Promise<void> {
  await startWith(page, past)
  await page.goto('/', { waitUntil: 'networkidle' })
  await page.locator('#promptInput').focus()
}

declare global {
  interface Window {
    /** Milliseconds from the last Enter to the frame that showed its message. */
    enterTook: number
    /** How long the latest keys waited for their frame. */
    keysWaited: number[]
  }
}

async function timeOfEnter(page: Page): Promise<number> {
  await page.evaluate(() => {
    window.enterTook = 0
    const { length } = document.querySelectorAll('.message.user')
    const onKey = async ({ timeStamp }: KeyboardEvent) => {
      const isThere = () => document.querySelectorAll('.message.user').length > length
      window.enterTook = (await window.painted(isThere)) - timeStamp
    }
    addEventListener('keydown', onKey, { capture: true, once: true })
  })
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => window.enterTook)
  return page.evaluate(() => window.enterTook)
}

// What else runs on the machine can only add to a time, so the best of a few counts.

measure('Enter, until the message is on the screen', { limit: 50, unit: 'ms' }, async ({ page, models }) => {
  models.when(
    ({ question }) => /Walk on \w+$/.test(question),
    ({ question }) => `Here is a plan for "${question.split('\n').at(-1)}"`,
  )
  await open(page)
  const times: number[] = []
  for (const day of ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']) {
    await page.keyboard.type(`Walk on ${day}`)
    await page.waitForTimeout(600)
    times.push(await timeOfEnter(page))
    await answer(page, `Here is a plan for "Walk on ${day}"`)
  }
  return Math.min(...times)
})

measure('Typing while an answer comes, the longest wait', { limit: 50, unit: 'ms' }, async ({ page, models }) => {
  // An answer that repeats itself would be cut short.
  const line = (day: number) =>
    `On day ${day}, a walk of **${(day * 7) % 23} miles** around the lake, with a rest at the mill and [a boat](https://boat.example/${day}) back. `
  const lines = Array.from({ length: 200 }, (_, day) => line(day + 1) + (day % 4 === 3 ? '\n\n' : ''))
  models.when(({ question }) => question.endsWith('Go on.'), { text: lines.join(''), pace: 5 })
  await open(page)
  await page.keyboard.type('Go on.')
  await page.keyboard.press('Enter')
  await page.locator('#typing', { hasText: 'miles' }).waitFor()
  await page.evaluate(() => {
    window.keysWaited = []
    const note = (list: PerformanceObserverEntryList) =>
      window.keysWaited.push(...list.getEntries().map(({ duration }) => duration))
    new PerformanceObserver(note).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
  })
  const longest: number[] = []
  for (let second = 0; second < 5; second += 1) {
    for (let key = 0; key < 15; key += 1) {
      await page.keyboard.press('a')
      await page.waitForTimeout(80)
    }
    const waits = await page.evaluate(() => window.keysWaited.splice(0))
    longest.push(Math.max(16, ...waits))
  }
  if ((await page.locator('#typing').count()) === 0) throw new Error('The answer was complete too early.')
  return Math.min(...longest)
})
