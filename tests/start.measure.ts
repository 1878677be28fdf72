import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { STORAGE } from '#core/config'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'

measure('First load, compressed', { limit: 400, unit: 'KB' }, async ({ page }) => {
  const loaded: Promise<number>[] = []
  page.on('requestfinished', (request) => {
    loaded.push(request.sizes().then((sizes) => sizes.responseHeadersSize + sizes.responseBodySize))
  })
  await page.goto('/', { waitUntil: 'networkidle' })
  return (await Promise.all(loaded)).reduce((sum, size) => sum + size, 0) / 1024
})

measure('Second visit, until something shows', { limit: 1000, unit: 'ms' }, async ({ page }) => {
  await page.goto('/', { waitUntil: 'networkidle' })
  await page.goto('/', { waitUntil: 'networkidle' })
  return firstPaint(page)
})

measure('Saving a million characters', { limit: 50, unit: 'ms' }, async ({ page }) => {
  const said = Array.from({ length: 50 }, (_, index) => `${index} A walk around the lake.`.repeat(8).slice(0, 100))
  const chats = Array.from({ length: 200 }, (_, index) => savedChat(`chat-${index}`, said))
  chats[0]!.messages.at(-1)!.steps = ['Looked at the map']
  await startWith(page, chats)
  await page.goto('/', { waitUntil: 'networkidle' })
  await page.locator('.steps-head').waitFor()
  const { length, time, isWritten } = await page.evaluate((key) => {
    const before = localStorage.getItem(key)
    // Whether the steps of an answer are open is remembered.
    const head = document.querySelector<HTMLElement>('.steps-head')!
    const start = performance.now()
    head.click()
    const time = performance.now() - start
    const after = localStorage.getItem(key) ?? ''
    return { time, length: after.length, isWritten: after !== before }
  }, STORAGE)
  expect(isWritten).toBe(true)
  expect(length).toBeGreaterThan(1_000_000)
  return (time * 1_000_000) / length
})

function firstPaint(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((found) => {
        const look = (entries: PerformanceObserverEntryList) => {
          const [paint] = entries.getEntriesByName('first-contentful-paint')
          if (paint) found(paint.startTime)
        }
        new PerformanceObserver(look).observe({ type: 'paint', buffered: true })
      }),
  )
}
