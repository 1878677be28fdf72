import { expect } from 'vitest'
import { test } from './support/app'
import { measure } from './support/measure'

test.override({ keepsCopy: true })

// The browser's own start is a good part of it. Without the copy, the same visit takes half a second less.
const limit = { limit: 5000, unit: 'ms', atFullSpeed: true } as const

measure('First visit with its copy, on the processor', limit, async ({ page }) => {
  const browser = await page.context().browser()!.newBrowserCDPSession()
  const used = async () => {
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo')
    return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime, 0) * 1000
  }
  const before = await used()
  await page.goto('/')
  // Whatever a page asks for wakes the worker, which goes on when it is quiet again.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => fetch('/')).then(() => undefined))
  const parts = () =>
    page.evaluate(async () => {
      const [name] = await caches.keys()
      const files = name ? await (await caches.open(name)).keys() : []
      return files.filter(({ url }) => url.includes('/built/part-')).length
    })
  await expect.poll(parts, { timeout: 60_000, interval: 1000 }).toBeGreaterThan(5)
  return (await used()) - before
})
