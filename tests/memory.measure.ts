/*
 * Measures on a screen of phone size how fast the list of remembered facts opens, and how fast its
 * search follows the typing, with 2,000 facts saved. `openSettings` brings the page to the row
 * that leads to the list, and the timing begins after that. The loops run inside the page, so the
 * way between test and browser is not counted.
 */
import type { Page } from 'playwright-core'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'

const things = 'dog cat house bike garden sister violin coffee river school piano train forest island winter'.split(' ')
const facts = Array.from(
  { length: 2000 },
  (_, place) => `The user has told of the ${things[place % 15]} with the number ${place}`,
)

/** The list of Settings on a phone, with the row that leads to the memory. */
async function openSettings(page: Page): Promise<void> {
  await startWith(page, [savedChat('a', ['Hello', 'Hi'])], { facts })
  await page.setViewportSize({ width: 390, height: 844 })
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  await page.waitForTimeout(4000)
  // Clicks from within the page, because Playwright's own click would wait until the button is
  // visible.
  await page.evaluate(() => document.querySelector<HTMLElement>('#drawerSettings176')!.click())
  await page.locator('#settings.open .row').first().waitFor()
}

const memory = (page: Page) => page.locator('#settings-memory-row')

measure(
  'The memory with 2,000 facts, from the press until they stand there',
  { limit: 100, unit: 'ms' },
  async ({ page }) => {
    await openSettings(page)
    return memory(page).evaluate(async (row: HTMLElement) => {
      // The first of five times is dropped and the second smallest of the other four returned: 80,
      // 30, 45, 33, 60 gives 33.
      const times: number[] = []
      for (let round = 0; round < 5; round++) {
        const start = performance.now()
        row.click()
        // Satisfied by the first row, so the time does not tell when the last of the 2,000 facts
        // is drawn.
        const isThere = () => document.querySelector('#settings-memory.open #memoryList20 .row')
        times.push((await window.painted(isThere)) - start)
        // The screen is closed again, or the next round would find its rows already there.
        document.querySelector<HTMLElement>('#settings-memory [data-screen-back]')!.click()
        await new Promise((rest) => setTimeout(rest, 500))
      }
      // The first time its file comes over the network.
      return times.slice(1).sort((one, other) => one - other)[1]!
    })
  },
)

measure('A letter of a search through 2,000 facts', { limit: 50, unit: 'ms' }, async ({ page }) => {
  await openSettings(page)
  await memory(page).click()
  return page.locator('#memorySearch20').evaluate(async (field: HTMLInputElement) => {
    const times: number[] = []
    // In the facts word and number stand apart, as in "the violin with the number 111", so the
    // last two texts occur in none of them as one piece.
    for (const text of ['v', 'vi', 'vio', 'viol', 'violi', 'violin', 'violin 1', 'violin 11']) {
      const start = performance.now()
      field.value = text
      field.dispatchEvent(new Event('input', { bubbles: true }))
      times.push((await window.painted()) - start)
      await new Promise((rest) => setTimeout(rest, 100))
    }
    // The fifth smallest of eight times, so up to three slow letters do not change the result.
    return times.sort((one, other) => one - other)[4]!
  })
})
