import { expect } from 'vitest'
import { test } from './support/app'
import { speaker, speech } from './support/speech'
import { answer, asksFor } from './support/talk'

test.override({ settings: async ({ models }, use) => use({ MODEL_URL: models.url, TRANSCRIBE_URL: models.url }) })

const more = 'It lies on a river, and many people live there. '

test('one presses once and talks: the answer is heard, and whoever speaks over it is heard too', async ({
  page,
  models,
}) => {
  const ofFrance = await speech(['What is the capital of France?'])
  // Whoever speaks at once goes on with the question, and doesn't speak over its answer.
  const ofSpain = await speech([1, 'And what is the capital of Spain?'])
  models.hears = () => 'What is the capital of France?'
  models.when(asksFor('of France?'), `Paris is the capital of France. ${more.repeat(12)}`)
  models.when(asksFor('of Spain?'), `It is Madrid. ${more}`)
  await page.goto('/')
  const say = await speaker(page)
  await page.getByRole('button', { name: 'Call' }).click()
  const call = page.getByRole('dialog', { name: 'Voice call' })
  await call.getByText('Listening…').waitFor()
  await say(ofFrance)
  await call.getByText('Speaking…').waitFor()
  models.hears = () => 'And what is the capital of Spain?'
  await say(ofSpain)
  await call.getByText('It is Madrid.').waitFor()
  await call.getByText('Speaking…').waitFor()
  await call.getByText('Listening…').waitFor()

  await call.getByRole('button', { name: 'End call' }).click()
  await answer(page, 'It is Madrid.')
  const questions = await page.locator('.message.user .text').allTextContents()
  expect(questions).toEqual(['What is the capital of France?', 'And what is the capital of Spain?'])
})

test('who has blocked the microphone is told so, and heard once it is allowed', async ({ page }) => {
  await page.goto('/')
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotAllowedError'))
  })
  await page.getByRole('button', { name: 'Call' }).click()
  const call = page.getByRole('dialog', { name: 'Voice call' })
  await call.getByText('The microphone is blocked').waitFor()
  await expect.poll(() => call.locator('.call-next button').allInnerTexts()).toEqual(['Try again'])
  await speaker(page)
  await call.getByRole('button', { name: 'Try again' }).click()
  await call.getByText('Listening…').waitFor()
})
