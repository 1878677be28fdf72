import { expect } from 'vitest'
import { test } from './support/app'
import { say } from './support/speech'
import { answer, asksFor } from './support/talk'

test.override({ settings: async ({ models }, use) => use({ MODEL_URL: models.url, TRANSCRIBE_URL: models.url }) })

const paris = `Paris is the capital of France. ${'It lies on a river, and many people live there. '.repeat(12)}`

test('one presses once and talks: the answer is heard, and whoever speaks over it is heard too', async ({
  page,
  models,
}) => {
  await say([1, 'What is the capital of France?', 27, 'Thank you. And what is the capital of Spain?', 60])
  models.hears = () => 'What is the capital of France?'
  models.when(asksFor('of France?'), paris)
  models.when(asksFor('of Spain?'), 'It is Madrid.')
  await page.context().grantPermissions(['microphone'])
  await page.goto('/')
  await page.getByRole('button', { name: 'Call' }).click()
  const call = page.getByRole('dialog', { name: 'Voice call' })
  await call.getByText('Speaking…').waitFor()
  models.hears = () => 'And what is the capital of Spain?'
  await call.getByText('It is Madrid.').waitFor()
  await call.getByText('Speaking…').waitFor()
  await call.getByText('Listening…').waitFor()

  await call.getByRole('button', { name: 'End call' }).click()
  await answer(page, 'It is Madrid.')
  const questions = await page.locator('.message.user .text').allTextContents()
  expect(questions).toEqual(['What is the capital of France?', 'And what is the capital of Spain?'])
})
