import { expect } from 'vitest'
import { test } from './support/app'

test.override({ keepsCopy: true })

test('a question is answered, stored, and still there after a reload', async ({ page, models }) => {
  models.reply('Because air scatters **blue** light most.')
  await page.goto('/')
  await page.locator('#promptInput').fill('Why is the sky blue?')
  await page.keyboard.press('Enter')
  await page.locator('.message.user').getByText('Why is the sky blue?').waitFor()
  await page.locator('.message.assistant strong', { hasText: 'blue' }).waitFor()
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('')
  await page.reload()
  await page.locator('.message.assistant strong', { hasText: 'blue' }).waitFor()
  await expect.poll(() => page.locator('.message').count()).toBe(2)
})
