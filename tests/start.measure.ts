/*
 * Measures the weight of a first visit and the time until a second one paints something.
 */
import type { Page } from 'playwright-core'
import { measure } from './support/measure'

measure('First load, compressed', { limit: 300, unit: 'KB' }, async ({ page }) => {
  const loaded: Promise<number>[] = []
  page.on('requestfinished', (request) => {
    // Sizes arrive later than the event, so the promises are collected and awaited together once
    // the network is idle.
    loaded.push(request.sizes().then((sizes) => sizes.responseHeadersSize + sizes.responseBodySize))
  })
  await page.goto('/', { waitUntil: 'networkidle' })
  return (await Promise.all(loaded)).reduce((sum, size) => sum + size, 0) / 1024
})

measure('Second visit, until something shows', { limit: 1000, unit: 'ms' }, async ({ page }) => {
  await page.goto('/', { waitUntil: 'networkidle' })
  // The first visit has filled the browser's cache; only this one is timed.
  await page.goto('/', { waitUntil: 'networkidle' })
  return firstPaint(page)
})

function firstPaint(page: Page): Promise<number> {
  return page.evaluate(
    () =>
      new Promise<number>((found) => {
        const look = (entries: PerformanceObserverEntryList) => {
          const [paint] = entries.getEntriesByName('first-contentful-paint')
          if (paint) found(paint.startTime)
        }
        // With buffered the observer also gets a paint that happened before it was set up.
        new PerformanceObserver(look).observe({ type: 'paint', buffered: true })
      }),
  )
}
