import { readFileSync } from 'node:fs'
import { expect } from 'vitest'
import { STORAGE } from '#core/config'
import { test } from './support/app'
import { savedState } from './support/saved-state'
import { answer, ask } from './support/talk'

test('chats that can’t be read stay as they are until the user has them brought back from the server', async ({
  page,
  models,
  expectError,
}) => {
  // Whether a chat was read on another device: nobody has said so yet.
  expectError(/404.*__read150/)
  models.reply('Lake Como.', 'Not now.')
  await page.goto('/')
  // On a busy machine the question alone may be there first.
  const isBackedUp = page.waitForResponse(
    (response) => /\/history\//.test(response.url()) && /Lake Como\./.test(response.request().postData() ?? ''),
    { timeout: 100_000 },
  )
  await ask(page, 'Which lakes are near?')
  await answer(page, 'Lake Como.')
  await isBackedUp
  // As an earlier version of the app has left it.
  const damaged = JSON.stringify(await savedState(page)).slice(0, -20)
  // Where no page of the app is open.
  await page.goto('/privacy.html')
  await page.evaluate(
    ([key, text]) => {
      localStorage.setItem(key, text)
      return new Promise((gone) => {
        indexedDB.deleteDatabase('vexora-state').onsuccess = gone
      })
    },
    [STORAGE, damaged] as const,
  )
  await page.goto('/')
  const other = await page.context().newPage()
  await other.goto('/')
  const banner = page.locator('#savingHeld', { hasText: "Your saved chats can't be read on this device." })
  await Promise.all([banner.waitFor(), other.locator('#savingHeld').waitFor()])

  await ask(page, 'Hello?')
  await answer(page, 'Not now.')
  expect(await page.evaluate((key) => localStorage.getItem(key), STORAGE)).toBe(damaged)
  const [file] = await Promise.all([page.waitForEvent('download'), banner.getByText('Save a copy').click()])
  expect(readFileSync(await file.path(), 'utf8')).toBe(damaged)

  await banner.getByText('Bring them back').click()
  await page.locator('#confirmOk132').click()
  for (const tab of [page, other]) {
    await tab.locator('#savingHeld').waitFor({ state: 'detached' })
    await tab.getByText('Which lakes are near?').first().click()
    await answer(tab, 'Lake Como.')
  }
})
