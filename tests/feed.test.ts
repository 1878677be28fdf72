/*
 * Follows the Feed from its welcome note to being switched off by a message in the chat. The
 * scripted model plays two parts, told apart by the system prompt: it gives the search words, and
 * then writes posts from what was found.
 */
import { expect } from 'vitest'
import { testOutside } from './support/app-outside'
import { answer, ask, isConnected } from './support/talk'

testOutside('the Feed brings notes with their source, and stops for good when told to', async ({ page, models }) => {
  models.when(({ system }) => system.includes('You write web searches'), 'frozen lakes')
  // Two posts come back, but only the first names a source. The second states a price without one,
  // and must not be shown.
  models.when(
    ({ system }) => system.includes('You write short Feed posts'),
    'TITLE: Skating\nBODY: All twelve lakes are frozen.\nSOURCE: 1\nTITLE: Boats\nBODY: They cost 900 € now.',
  )
  await page.goto('/')
  await isConnected(page)
  await page.locator('[data-rail173="feed"]').click()
  await page.locator('.feed-note', { hasText: 'Welcome to your Feed' }).waitFor()
  await page.getByLabel('What would you like to read about?').fill('Skating')
  await page.getByRole('button', { name: 'Save' }).click()
  const note = page.locator('.feed-note', { hasText: 'All twelve lakes' })
  // The model gave just the number 1. The address has to come from the search result with that
  // number.
  await expect.poll(() => note.getByRole('link').getAttribute('href')).toBe('https://lakes.example/frozen')
  // Nobody has given that price.
  expect(await page.getByText('900 €').count()).toBe(0)
  await page.locator('[data-rail173="chat"]').click()
  await ask(page, 'Stop the Feed')
  await answer(page, 'Stopped')
  await page.locator('[data-rail173="feed"]').click()
  await expect.poll(() => page.getByRole('switch').isChecked()).toBe(false)
})
