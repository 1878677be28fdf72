/*
 * Times how soon the settings list and the list of models are painted after a press, on a page of
 * phone size. Both measurements click inside the page, so the time of the test driver's own
 * messages stays out.
 */
import type { Page } from 'playwright-core'
import { measure } from './support/measure'

async function openOnPhone(page: Page): Promise<void> {
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  await page.waitForTimeout(4000)
}

measure('Settings, from the press to the list', { limit: 100, unit: 'ms' }, async ({ page }) => {
  await openOnPhone(page)
  return page.evaluate(async () => {
    const times: number[] = []
    for (let round = 0; round < 5; round++) {
      const start = performance.now()
      document.querySelector<HTMLElement>('#drawerSettings176')!.click()
      // The clock stops at a paint for which the open list has a row.
      times.push((await window.painted(() => document.querySelector('#settings.open .row'))) - start)
      // Closing and resting let the next round start from a closed list.
      document.querySelector<HTMLElement>('#closeBtn')!.click()
      await new Promise((rest) => setTimeout(rest, 200))
    }
    // The first time counts, since most people open them once.
    return times[0]!
  })
})

measure('The list of models, from the press until it stands there', { limit: 100, unit: 'ms' }, async ({ page }) => {
  await openOnPhone(page)
  return page.evaluate(async () => {
    const start = performance.now()
    document.querySelector<HTMLElement>('#modelBtn76')!.click()
    return (await window.painted(() => document.querySelector('#modelPickerBody76 [data-model]'))) - start
  })
})
