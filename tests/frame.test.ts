import type { BrowserContextOptions } from 'playwright-core'
import { describe, expect } from 'vitest'
import { desktop, patience, phone, test } from './support/app'
import { obstacles } from './support/obstacles'
import { computing } from './support/pace'

declare global {
  interface Window {
    jumps: number
  }
}

const looks = ['dark', 'light', 'foryou']
const sizes: [string, BrowserContextOptions][] = [
  ['desk', desktop],
  ['phone', phone],
]

describe.each(looks)('in the look "%s"', (look) => {
  test.for(sizes)('the first screen is usable on a %s', async ([, size], { newDevice }) => {
    const page = await newDevice(size)
    await page.addInitScript((look) => {
      localStorage.setItem('vexora_theme', look)
      localStorage.setItem('vexora_theme_migrated705', '1')
    }, look)
    await page.goto('/')
    await page.locator('#splash').waitFor({ state: 'hidden' })
    await page.locator('#welcome').waitFor()
    await expect
      .poll(() => page.evaluate(() => document.documentElement.dataset.theme))
      .toBe(look === 'dark' ? '' : look)
    expect(await obstacles(page)).toEqual([])
  })
})

test('the page comes up at once on the second visit, and nothing moves while it does', async ({ newDevice }) => {
  const page = await newDevice({ reducedMotion: 'no-preference' })
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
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

test('nothing reaches over the edge of the narrowest phone', async ({ newDevice }) => {
  const page = await newDevice({ ...phone, viewport: { width: 320, height: 568 } })
  await page.goto('/')
  await page.locator('#welcome').waitFor()
  await page.evaluate(() => {
    document.documentElement.style.fontSize = '200%'
    for (const banner of document.querySelectorAll('.banner')) banner.classList.remove('hidden')
    for (const control of document.querySelectorAll<HTMLElement>('[data-feature]')) control.hidden = false
  })
  expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(320)
})
