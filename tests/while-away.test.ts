/*
 * Asks for an answer in the background, leaves the app, and checks that the answer is in the chat
 * on return and after one more reload.
 */
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, asksFor, saved } from './support/talk'

test('what was asked in the background is answered while the app is closed, and stands in the chat afterwards', async ({
  page,
  models,
}) => {
  const question = 'Why is the sky blue?'
  models.when(asksFor(question), { text: 'Because of the air.', pace: 300 })
  await page.goto('/')
  await ask(page, `Answer this in the background: ${question}`)
  await answer(page, 'I’ll keep working on this'.replace('’', "'"))
  // Leaving for an empty page unloads the app, so nothing in it can carry on the work.
  await page.goto('about:blank')
  await models.heard(asksFor(question))
  await page.goto('/')
  await answer(page, 'Because of the air.')
  await page.reload()
  await answer(page, 'Because of the air.')
  // Exactly one saved line may hold the answer: opening the app twice must not store it twice.
  await expect.poll(async () => (await saved(page)).filter((line) => line.includes('Because'))).toHaveLength(1)
})
