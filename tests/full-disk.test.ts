/*
 * Makes the browser's store refuse every write, as on a full disk, and later lets it write again.
 * What was saved before must stay readable, the refused note must not be called saved, and it must
 * reach the store later without being entered again.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { savedState } from './support/saved-state'
import { answer, ask } from './support/talk'

test('on a full disk nothing is called saved, and with room again it is saved by itself', async ({ page }) => {
  await page.goto('/')
  await ask(page, 'Shopping list: milk')
  await answer(page, 'Shopping list')
  // The browser tells its quota only now and then, so the store refuses by itself.
  await page.evaluate(() => {
    const { prototype } = IDBObjectStore
    // The original method is kept for the listener, which puts it back when the test sends "room".
    const { put } = prototype
    prototype.put = () => {
      throw new DOMException('full', 'QuotaExceededError')
    }
    window.addEventListener('room', () => Object.assign(prototype, { put }))
  })
  await ask(page, 'Note: the spare key is under the flowerpot')
  await answer(page, 'Not saved yet: there is no room left on this device')
  await page.locator('#storageFull54:not(.hidden)').waitFor()
  // Reading does not go through put, so the list is still found.
  await ask(page, 'show my shopping list')
  await answer(page, /milk/i)
  expect(await page.locator('.message.assistant', { hasText: 'Saved as "The spare' }).count()).toBe(0)
  await page.evaluate(() => window.dispatchEvent(new Event('room')))
  await ask(page, 'Note: the bins go out on Tuesday')
  await answer(page, /Saved as .*bins/)
  // Looks for the first note, though the second was the one entered after there was room.
  await expect.poll(async () => JSON.stringify((await savedState(page)).notes74)).toContain('flowerpot')
})
