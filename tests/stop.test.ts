import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { never } from './support/model-server'
import { passes } from './support/passes'
import { answer, ask, asksFor, saved } from './support/talk'

const question = 'Tell me a story.'
const story =
  'Once upon a time there was a lake, and by the lake there lived a heron who could not fly, but who could swim.'
const isStory = asksFor(question)

async function stop(page: Page): Promise<void> {
  const isTold = passes(page, '#statusHint', 'Stopped')
  await page.getByRole('button', { name: 'Stop' }).click()
  await isTold
}

test('Stop before the first word leaves the question alone', async ({ page, models }) => {
  models.when(isStory, { silent: 'after head' })
  await page.goto('/')
  await ask(page, question)
  await models.heard(isStory)
  await stop(page)
  await page.locator('#typing').waitFor({ state: 'detached' })
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`])
  await ask(page, 'A short one, then.')
  await answer(page, 'This is the scripted model.')
  await expect.poll(() => page.locator('#statusHint').textContent()).toBe('')
  // What was stopped stays so.
  await page.reload()
  await answer(page, 'This is the scripted model.')
  await page.waitForTimeout(1000)
  await expect.poll(() => page.locator('.message').count()).toBe(3)
})

test('Stop in the middle keeps what was written, and the next message goes on', async ({ page, models }) => {
  models.when(isStory, { text: story, rest: never })
  await page.goto('/')
  await ask(page, question)
  await page.locator('#typing', { hasText: 'by the lake' }).waitFor()
  await stop(page)
  const kept = async () => (await saved(page))[1] ?? ''
  await expect.poll(kept).toMatch(/^assistant: Once upon a time there was a lake, and by the lake/)
  expect(await kept()).not.toContain('fly')
  await expect.poll(() => page.locator('.message.assistant').textContent()).toContain('by the lake')
  models.when(asksFor('Go on.'), 'He learnt to swim.')
  await ask(page, 'Go on.')
  await answer(page, 'He learnt to swim.')
  expect(models.asked.find(asksFor('Go on.'))?.messages.map(({ content }) => content)).toContainEqual(
    expect.stringContaining('by the lake'),
  )
  await expect
    .poll(async () => (await saved(page)).map((line) => line.split(':')[0]))
    .toEqual(['user', 'assistant', 'user', 'assistant'])
})

test('Stop when all is written keeps all of it', async ({ page, models }) => {
  // A greeting is asked for once more, and by then the answer is complete.
  const greeting = 'Hello! How can I help you today?'
  models.when(isStory, greeting)
  models.when(({ question }) => question.includes('Do not greet me'), { silent: 'before head' })
  await page.goto('/')
  await ask(page, question)
  await models.heard(({ question }) => question.includes('Do not greet me'))
  await stop(page)
  await expect.poll(() => saved(page)).toEqual([`user: ${question}`, `assistant: ${greeting}`])
})
