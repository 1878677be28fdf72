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
      while (!document.querySelector('#settings.open .row')) await new Promise(requestAnimationFrame)
      await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
      times.push(performance.now() - start)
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
    while (!document.querySelector('#modelPickerBody76 [data-model]')) await new Promise(requestAnimationFrame)
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
    return performance.now() - start
  })
})
