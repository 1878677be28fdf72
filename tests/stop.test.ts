/*
 * Stops an answer at three moments, each in its own chat, and checks what is saved: the whole
 * greeting, the beginning of a story, or the question alone with a mark. The scripted models set
 * the moment by falling silent, and the test presses only once a request was heard or words have
 * appeared. After the second and third stop the chat goes on, with what was kept.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { never } from './support/model-server'
import { passes } from './support/passes'
import { answer, ask, asksFor, saved } from './support/talk'

const story =
  'Once upon a time there was a lake, and by the lake there lived a heron who could not fly, but who could swim.'
const greeting = 'Hello! How can I help you today?'

async function stop(page: Page, press: () => Promise<void>): Promise<void> {
  // The watch begins before the press, since the hint may have gone again by the time the press is
  // done.
  const isTold = passes(page, '#statusHint', 'Stopped')
  await press()
  await isTold
}

test('Stop keeps what is written by then: all of it, a part, or the question alone, which stays so', async ({
  page,
  models,
}) => {
  const pressStop = () => page.getByRole('button', { name: 'Stop' }).click()
  const newChat = () => page.getByRole('button', { name: 'New chat' }).first().click()
  await page.goto('/')

  // A greeting is asked for once more, and by then the answer is complete.
  models.when(asksFor('Tell me a story.'), greeting)
  // This second request stays unanswered, so there is still something to stop although the
  // greeting is complete.
  models.when(({ question }) => question.includes('Do not greet me'), { silent: 'before head' })
  await ask(page, 'Tell me a story.')
  await models.heard(({ question }) => question.includes('Do not greet me'))
  await stop(page, pressStop)
  await expect.poll(() => saved(page)).toEqual(['user: Tell me a story.', `assistant: ${greeting}`])

  await newChat()
  models.when(asksFor('Tell me of the heron.'), { text: story, rest: never })
  await ask(page, 'Tell me of the heron.')
  await page.locator('#typing', { hasText: 'by the lake' }).waitFor()
  await stop(page, pressStop)
  const kept = async () => (await saved(page))[1] ?? ''
  await expect.poll(kept).toMatch(/^assistant: Once upon a time there was a lake, and by the lake/)
  // In the story “fly” comes after “by the lake”, so the cut has to lie between the two.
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

  await newChat()
  const isLong = asksFor('Tell me a long one.')
  models.when(isLong, { silent: 'after head' })
  await ask(page, 'Tell me a long one.')
  await models.heard(isLong)
  await stop(page, () => page.keyboard.press('Escape'))
  await page.locator('#typing').waitFor({ state: 'detached' })
  // No assistant line follows: without a word of an answer only the question is stored, and it
  // bears the mark.
  await expect.poll(() => saved(page)).toEqual(['user: Tell me a long one.: stopped'])
  await ask(page, 'A short one, then.')
  await answer(page, 'This is the scripted model.')
  await expect.poll(() => page.locator('#statusHint').textContent()).toBe('')
  // What was stopped stays so.
  await page.reload()
  models.when(asksFor('Thank you.'), 'With pleasure.')
  await ask(page, 'Thank you.')
  await answer(page, 'With pleasure.')
  // Two questions with their answers make four, and the stopped question, which has none, is the
  // fifth.
  await expect.poll(() => page.locator('.message').count()).toBe(5)
  // Neither the later questions nor the reload may send the stopped one again.
  expect(models.asked.filter(isLong)).toHaveLength(1)
})
