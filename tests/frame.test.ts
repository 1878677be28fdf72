import { expect } from 'vitest'
import { patience, test } from './support/app'
import { obstaclesInAnyLook } from './support/obstacles'
import { computing } from './support/pace'

declare global {
  interface Window {
    jumps: number
  }
}

test('everybody can use the first screen, and on the second visit it comes up at once and nothing moves', async ({
  newDevice,
}) => {
  const page = await newDevice({ reducedMotion: 'no-preference', colorScheme: 'dark' })
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  await page.locator('#welcome').waitFor()
  expect(await page.evaluate(() => document.documentElement.dataset.theme)).toBe('')
  expect(await obstaclesInAnyLook(page)).toEqual([])
  await page.addInitScript(() => {
    window.jumps = 0
    // What moves beneath the splash is seen by nobody.
    let seenFrom = Number.POSITIVE_INFINITY
    const look = () => {
      if (!document.querySelector('#splash.ready')) requestAnimationFrame(look)
      else requestAnimationFrame((frame) => (seenFrom = frame))
    }
    look()
    new PerformanceObserver((list) => {
      for (const entry of list.getEntries() as (PerformanceEntry & { value: number })[]) {
        if (entry.startTime >= seenFrom) window.jumps += entry.value
      }
    }).observe({ type: 'layout-shift', buffered: true })
  })
  const comeBack = async () => {
    await page.reload({ waitUntil: 'commit' })
    await page.locator('#promptInput').click()
  }
  // Alone it takes 200 ms. Beside seven other browsers a processor does half as much in the same time, so the best of some
  // visits counts, and `npm run bench` measures precisely.
  await expect.poll(async () => (await computing(page, comeBack)).total, { timeout: patience }).toBeLessThan(600)
  await page.locator('#splash').waitFor({ state: 'detached' })
  expect(await page.evaluate(() => window.jumps)).toBeLessThan(0.01)
})
