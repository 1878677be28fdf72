import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, isConnected } from './support/talk'

test('a skill is found and called by its name, asks where it may change something, and needs no model', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await isConnected(page)
  await page.keyboard.press('Control+k')
  await page.locator('#paletteInput103').fill('run a com')
  await page.keyboard.press('Enter')
  await page.locator('#promptInput:focus').waitFor()
  await page.keyboard.type('echo one > a.txt && cat a.txt')
  await page.keyboard.press('Enter')
  await answer(page, 'That command needs your go-ahead first')
  await page.getByRole('button', { name: 'Run it', exact: true }).click()
  await answer(page, /Ran: .*one/s)
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('')

  await ask(page, '/render-doc # Title')
  const document = page.locator('.message.assistant h1')
  await document.filter({ hasText: 'Title' }).waitFor()
  const sent = page.locator('.message.user').last()
  await sent.hover()
  await sent.locator('[data-edit]').click()
  await sent.locator('textarea').fill('/render-doc # Other')
  await sent.locator('textarea').press('Control+Enter')
  await document.filter({ hasText: 'Other' }).waitFor()
  expect(models.asked).toEqual([])
})
