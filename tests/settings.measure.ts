import { measure } from './support/measure'

measure('Settings, from the press to the list', { limit: 100, unit: 'ms' }, async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  await page.waitForTimeout(4000)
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
