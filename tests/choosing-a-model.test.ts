import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { answer } from './support/talk'

async function say(page: Page, words: string): Promise<void> {
  await page.locator('#promptInput').fill(words)
  await page.getByRole('button', { name: 'Send' }).tap()
}

test('the model that is chosen for a chat answers there, until it is gone', async ({ newDevice, models }) => {
  models.names = ['first:8b', 'second:70b']
  models.when(
    ({ question }) => question.endsWith('Who are you?'),
    ({ model }) => `I am ${model}.`,
  )
  const page = await newDevice(phone)
  const chip = page.locator('#modelBtn76')
  await page.goto('/')
  await chip.tap()
  await page.getByRole('button', { name: /^second:70b/ }).tap()
  await say(page, 'Who are you?')
  await answer(page, 'I am second:70b.')

  await page.getByRole('button', { name: 'New chat' }).first().tap()
  await expect.poll(() => chip.textContent()).toContain('Auto')
  await say(page, 'Hello. Who are you?')
  await answer(page, 'I am first:8b.')
  await page.locator('.message.assistant [data-more]').last().tap()
  await page.getByText('Regenerate with a different model').tap()
  await page.getByRole('button', { name: /^second:70b/ }).tap()
  await answer(page, 'I am second:70b.')

  await page.reload()
  await page.locator('#menuBtn').tap()
  await page.locator('#sidebar').getByText('Who are you?', { exact: true }).tap()
  await expect.poll(() => chip.textContent()).toContain('second:70b')
  models.names = ['first:8b']
  models.when(({ model }) => model === 'second:70b', { status: 404 })
  await say(page, 'Still there? Who are you?')
  await answer(page, 'second:70b gave no answer. This is from first:8b.')
  await chip.tap()
  await page.getByText('second:70b is no longer on your server.').waitFor()
  await page.getByRole('button', { name: /^first:8b/ }).tap()
  await say(page, 'And now: Who are you?')
  await answer(page, 'I am first:8b.')
})
