import type { Page } from 'playwright-core'
import { fillStore } from './support/full-store'
import { measure } from './support/measure'

declare global {
  interface Window {
    /** In milliseconds of the page's own clock: the open chat and the list are there, and one can type. */
    usable: Promise<number>
  }
}

/** Noted by the page itself: whoever asks it from outside waits while it works. */
const noteUsable = (page: Page) =>
  page.addInitScript(() => {
    const parts = ['#splash.ready', '.message.assistant', '[data-panel-chat175]']
    window.usable = window.painted(() => parts.every((part) => document.querySelector(part)))
  })
const usable = (page: Page) => page.evaluate(() => window.usable)

measure('Start with 50 million characters of chats', { limit: 1000, unit: 'ms' }, async ({ page }) => {
  await fillStore(page)
  await noteUsable(page)
  // The browser keeps the compiled scripts of pages that are opened often.
  for (let visit = 0; visit < 3; visit += 1) {
    await page.goto('/')
    await usable(page)
    await page.waitForTimeout(2000)
  }
  await page.goto('/', { waitUntil: 'commit' })
  return usable(page)
})

measure('Storing a changed message among 50 million characters', { limit: 10, unit: 'ms' }, async ({ page }) => {
  await fillStore(page)
  await noteUsable(page)
  await page.goto('/')
  await usable(page)
  // By then the chats behind the open one have been read.
  await page.waitForTimeout(25_000)
  const tools = await page.context().newCDPSession(page)
  await tools.send('Performance.enable')
  const busy = async () => {
    const { metrics } = await tools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'ScriptDuration')!.value * 1000
  }
  const during = async (act: () => Promise<unknown>) => {
    const before = await busy()
    await act()
    await page.waitForTimeout(300)
    return (await busy()) - before
  }
  const times: number[] = []
  for (let round = 0; round < 5; round += 1) {
    const idle = await during(async () => {})
    // Whether the steps of an answer are open is remembered.
    const change = () => page.evaluate(() => document.querySelector<HTMLElement>('.steps-head')!.click())
    times.push((await during(change)) - idle)
  }
  return times.sort((one, other) => one - other)[2]!
})
