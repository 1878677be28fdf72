/*
 * Fills the gallery with 2,000 results and measures how long it takes to open and how smoothly it
 * scrolls. Each measure prepares its own page through withResults, which has to write the pictures
 * and the saved state before the app is loaded. Opening is timed inside the page, so the way
 * between test and browser does not count.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { sampleRun } from '#studio/sample-runs.fixture'
import type { RunningApp } from './support/app'
import { measure } from './support/measure'
import { pictureFor } from './support/picture-server'
import { savedChat, startWith } from './support/saved-state'

/**
 * The results share these files in turn: result 31 shows the picture with number 1.
 */
const pictures = 30

/** Years of pictures, with their files on the server. */
async function withResults(page: Page, { address, dataDir }: RunningApp): Promise<void> {
  mkdirSync(join(dataDir, 'gen-media'), { recursive: true })
  // The number is filled up with zeros to 32 digits, which gives each file a name of equal length.
  const names = Array.from({ length: pictures }, (_, number) => `${String(number).padStart(32, '0')}.png`)
  for (const name of names) {
    writeFileSync(join(dataDir, 'gen-media', name), await pictureFor({ body: `1024x1024 ${name}` }))
  }
  const list = Array.from({ length: 2000 }, (_, number) => {
    const url = `${address}/relay/gen-media/${names[number % pictures]}`
    return sampleRun(number, [{ url }], { prompt: `Ein Fuchs im Schnee — soft light, film grain 🦊 ${number}` })
  })
  await page.setViewportSize({ width: 390, height: 844 })
  await startWith(page, [savedChat('c', ['Hello', 'Hi'])], { genRuns136: { list } })
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  // Gives the work after the start time to end, so it does not fall into the measured part.
  await page.waitForTimeout(6000)
}

/** From the press to the first tiles, the second time: the first also loads its file. */
const open = (page: Page) =>
  page.evaluate(async () => {
    const press = async () => {
      const start = performance.now()
      document.querySelector<HTMLElement>('#genGalleryRow137')!.click()
      // The clock stops when a tile is painted in the open gallery, not when the click returns.
      return (await window.painted(() => document.querySelector('#genGallery137.open .gallery-tile'))) - start
    }
    document.querySelector<HTMLElement>('#drawerSettings176')!.click()
    await new Promise((rest) => setTimeout(rest, 1000))
    // The time of this press is thrown away; the pauses around it let each change of screen
    // settle.
    await press()
    await new Promise((rest) => setTimeout(rest, 1000))
    document.querySelector<HTMLElement>('#genGalleryBack137')!.click()
    await new Promise((rest) => setTimeout(rest, 1000))
    return press()
  })

measure('The gallery with 2,000 results, opened', { limit: 100, unit: 'ms' }, async ({ page, app }) => {
  await withResults(page, app)
  return open(page)
})

measure('The longest task while one scrolls through it', { limit: 50, unit: 'ms' }, async ({ page, app }) => {
  await withResults(page, app)
  // The gallery is opened before the observer starts, so its opening does not count as scrolling.
  await open(page)
  return page.evaluate(async () => {
    let longest = 0
    // Tasks under 50 ms are not reported, so the result is 0 when none was longer.
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration)
    }).observe({ entryTypes: ['longtask'] })
    const body = document.querySelector('#genGallery137 .screen-body')!
    // 600 steps of 100 pixels ask for 60,000 pixels in all, one step per frame.
    for (let step = 0; step < 600; step += 1) {
      body.scrollBy(0, 100)
      await new Promise(requestAnimationFrame)
    }
    // Entries reach the observer with a delay; without this pause the last ones could be missed.
    await new Promise((rest) => setTimeout(rest, 500))
    return longest
  })
})
