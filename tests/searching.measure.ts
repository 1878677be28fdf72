import type { Page } from 'playwright-core'
import type { Chat } from '#core/records'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'

const texts = [
  'the plan of cats is to find a boat',
  'a ferry leaves the harbour at nine',
  'remember the tickets and the map',
]
const library = Array.from({ length: 500 }, (_, place) => {
  const messages = Array.from({ length: 100 }, (_, line) => ({ role: 'user', content: texts[line % texts.length] }))
  return { ...savedChat(`c${place}`, []), title: `Plan ${place}`, messages } as Chat
})

/** The longest that a key waits until its answer is on the screen. */
async function slowestKey(page: Page, open: string | null, field: string): Promise<number> {
  await startWith(page, library)
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  if (open) await page.keyboard.press(open)
  await page.locator(field).focus()
  await page.waitForTimeout(3000)
  return page.locator(field).evaluate(async (input: HTMLInputElement) => {
    let slowest = 0
    const words = 'plan boat'
    for (let length = 1; length <= words.length; length++) {
      await new Promise((idle) => setTimeout(idle, 100))
      const start = performance.now()
      input.value = words.slice(0, length)
      input.dispatchEvent(new Event('input', { bubbles: true }))
      await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)))
      slowest = Math.max(slowest, performance.now() - start)
    }
    return slowest
  })
}

const limit = { limit: 50, unit: 'ms' } as const

measure('A letter of a search through 500 chats', limit, ({ page }) => slowestKey(page, null, '#chatsPanelSearch175'))
measure('A letter in the quick search', limit, ({ page }) => slowestKey(page, 'Control+k', '#paletteInput103'))
measure('A letter of a search in one chat', limit, ({ page }) => slowestKey(page, 'Control+Shift+K', '#findInput103'))
