/*
 * Measures how long three search fields take to show the result of a typed letter, with a library
 * of 500 chats of 100 messages each. Every measurement goes through slowestKey, which loads the
 * library, opens the field and types into it from inside the page.
 */
import type { Page } from 'playwright-core'
import type { Chat } from '#core/records'
import { measure } from './support/measure'
import { savedChat, startWith } from './support/saved-state'

const texts = [
  'the plan of cats is to find a boat',
  'a ferry leaves the harbour at nine',
  'remember the tickets and the map',
]
/**
 * The three texts take turns, so 34 of the 100 messages in a chat contain both "plan" and "boat",
 * and each title matches "plan" as well.
 */
const library = Array.from({ length: 500 }, (_, place) => {
  const messages = Array.from({ length: 100 }, (_, line) => ({ role: 'user', content: texts[line % texts.length] }))
  return { ...savedChat(`c${place}`, []), title: `Plan ${place}`, messages } as Chat
})

/**
 * The longest that a key waits until its answer is on the screen. Each is pressed several times, since whatever else
 * the machine does only ever makes it slower.
 */
async function slowestKey(page: Page, field: string, open?: string): Promise<number> {
  await startWith(page, library)
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  if (open) await page.keyboard.press(open)
  await page.locator(field).focus()
  await page.waitForTimeout(3000)
  return page.locator(field).evaluate(async (input: HTMLInputElement) => {
    const answer = async (text: string) => {
      // The pause lies before the clock starts and is not counted.
      await new Promise((idle) => setTimeout(idle, 100))
      const start = performance.now()
      input.value = text
      // Setting value from a script fires no event, so the field's listeners have to be told.
      input.dispatchEvent(new Event('input', { bubbles: true }))
      return (await window.painted()) - start
    }
    const best = new Map<string, number>()
    for (let round = 0; round < 8; round++) {
      // Length 0 comes last and empties the field, so the next round starts afresh; clearing is
      // timed like a letter.
      for (const length of [1, 2, 3, 4, 5, 6, 7, 8, 9, 0]) {
        const text = 'plan boat'.slice(0, length)
        // If "pla" takes 48, 31 and 35 ms, 31 is kept; the result is the largest of these ten
        // minimums.
        best.set(text, Math.min(best.get(text) ?? Number.POSITIVE_INFINITY, await answer(text)))
      }
    }
    return Math.max(...best.values())
  })
}

const limit = { limit: 50, unit: 'ms' } as const

measure('A letter of a search through 500 chats', limit, ({ page }) => slowestKey(page, '#chatsPanelSearch175'))
measure('A letter in the quick search', limit, ({ page }) => slowestKey(page, '#paletteInput103', 'Control+k'))
measure('A letter of a search in one chat', limit, ({ page }) => slowestKey(page, '#findInput103', 'Control+Shift+K'))
