import type { Page } from 'playwright-core'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'

/** A conversation as people have it: short questions, answers with lists, tables and code. */
function talk(length: number): string[] {
  return Array.from({ length }, (_, place) => (place % 2 ? answer(place) : `What about day ${place} of the trip?`))
}

const answer = (place: number) => `Day ${place} is best spent **by the water**, with a short walk before noon.

1. Breakfast at the market, [open from seven](https://market.example/${place})
2. The train along the coast: every 20 minutes
3. An hour on the beach, *with shade*

| Place | Wait | Price |
|---|---:|---:|
| Aquarium | ${place} min | €19 |
| Tram 28 | 60 min | €3 |

\`\`\`ts
const plan = days.map((day) => ({ day, indoor: rain(day) > 0.${place} }))
\`\`\`

The rest of the afternoon is free. ${'A place in the sun is worth more than a long list. '.repeat(4)}`

/** From the press until the result is on the screen. */
async function timeOf(page: Page, control: string): Promise<number> {
  await page.locator(control).last().waitFor()
  return page.evaluate(async (control) => {
    const button = [...document.querySelectorAll<HTMLElement>(control)].at(-1)!
    await new Promise((idle) => setTimeout(idle, 500))
    const start = performance.now()
    button.click()
    // Its row is made anew.
    await new Promise<void>((changed) => {
      const look = () => button.isConnected || changed()
      new MutationObserver(look).observe(document, { childList: true, subtree: true })
      look()
    })
    return (await window.painted()) - start
  }, control)
}

measure('Repainting 50 messages', { limit: 120, unit: 'ms' }, async ({ page }) => {
  await startWith(page, [savedChat('a', talk(50))])
  await page.goto('/', { waitUntil: 'networkidle' })
  // By then the page has loaded what the first answer needs, which would be counted now and then.
  await page.waitForTimeout(6000)
  await timeOf(page, '[data-up]')
  return timeOf(page, '[data-up]')
})

measure('Opening a chat of 2000 messages', { limit: 250, unit: 'ms' }, async ({ page }) => {
  const long = savedChat('long', talk(2000))
  await startWith(page, [savedChat('branch', talk(2), { parentChatId: 'long' }), long])
  await page.goto('/', { waitUntil: 'networkidle' })
  return timeOf(page, '[data-open-parent]')
})
