/*
 * Drives chats against a scripted model server whose replies can pause, break off or fail, and
 * checks what the user sees and what the model was sent. Rules given to models.when choose a reply
 * by the question heard, and signals hold back the rest of an answer until the test has looked at
 * the half-finished state. Within each test the steps build on the chats and rules left by the
 * ones before.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { isLearning, never, signal } from './support/model-server'
import { savedChat, startWith } from './support/saved-state'

async function ask(page: Page, question: string): Promise<void> {
  await page.locator('#promptInput').fill(question)
  await page.keyboard.press('Enter')
}

/**
 * The match is on the end, since a question can reach the model with a line such as “[Now: …]”
 * ahead of it.
 */
const isTheQuestion = ({ question }: { question: string }) => question.endsWith('Why is the sky blue?')
const holdsTheQuestion = ({ question }: { question: string }) => question.includes('Why is the sky blue?')

test('a model that goes down in the middle of its answer is replaced, two chats answer at once, and Stop ends the one on the screen alone', async ({
  page,
  models,
}) => {
  const isStopped = signal()
  // For 'a' this gives “a0 a1 … a39”: a2 on the screen means that the answer has begun, a39 that
  // it is whole.
  const words = (chat: string) => Array.from({ length: 40 }, (_, index) => `${chat}${index}`).join(' ')
  models.when(({ question }) => question.endsWith('First?'), { text: words('a'), rest: isStopped.given })
  models.when(({ question }) => question.endsWith('Second?'), { text: words('b'), rest: never })
  await startWith(page, [savedChat('one', ['Hello', 'Hi']), savedChat('two', ['Good day', 'Hi'])])
  await page.goto('/')
  await ask(page, 'First?')
  await page.locator('#typing', { hasText: 'a2' }).waitFor()
  await page.getByText('Chat two').first().click()
  await ask(page, 'Second?')
  await page.locator('#typing', { hasText: 'b2' }).waitFor()
  await page.locator('#sendBtn').click()
  const stopped = page.locator('.message.assistant', { hasText: 'b2' })
  await stopped.waitFor()
  // The first chat's answer may end only now, after Stop was pressed in the second, so a39 shows
  // that Stop left it alone.
  isStopped.give()
  expect(await stopped.textContent()).not.toContain('b39')
  await page.getByText('Chat one').first().click()
  await page.locator('.message.assistant', { hasText: 'a39' }).waitFor()
  expect(await page.locator('#messages').textContent()).not.toContain('b2')

  await page.locator('#chatsPanelNew175').click()
  const isSeen = signal()
  // Each request takes the next reply off the list: the first breaks off, the second is whole. The
  // signal holds the break back until “Because” has been seen.
  const replies = [{ text: 'Because the sea is', rest: isSeen.given, breaksAfter: 3 }, 'Air scatters blue light most.']
  models.when(isTheQuestion, () => replies.shift() ?? '')
  await ask(page, 'Why is the sky blue?')
  await page.locator('#typing', { hasText: 'Because' }).waitFor()
  isSeen.give()
  await page.locator('.message.assistant:not(#typing)', { hasText: 'Air scatters blue light most.' }).waitFor()
  // The broken beginning must give way to the new answer, not stay beside it as a second message.
  await expect.poll(() => page.locator('.message.assistant').count()).toBe(1)
  expect(await page.locator('#messages').textContent()).not.toContain('Because')
})

test('when no model answers, Try again answers the same message alone, the next question is answered as usual, and small ones make room for it', async ({
  page,
  models,
  expectError,
}) => {
  expectError(/responded with a status of 40[24]/)
  models.when(holdsTheQuestion, { status: 402 })
  await page.goto('/')
  await ask(page, 'Why is the sky blue?')
  const again = page.getByRole('button', { name: 'Try again' })
  await again.waitFor()
  await expect
    .poll(() => page.locator('#messages').textContent())
    .toContain('That answer could not come through just now')
  models.when(holdsTheQuestion, 'Air scatters blue light most.')
  // A draft stands in the field during the retry, which must send the failed message and leave the
  // draft as it is.
  await page.locator('#promptInput').fill('And the sea')
  await again.click()
  await page.locator('.message.assistant', { hasText: 'Air scatters blue light most.' }).waitFor()
  await expect.poll(() => page.locator('.message').count()).toBe(2)
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('And the sea')

  await page.locator('#promptInput').fill('')
  await page.locator('#chatsPanelNew175').click()
  models.when(holdsTheQuestion, { status: 402 })
  // This request stays open without an answer, so that there is one to be stopped when the next
  // question needs room.
  models.when(isLearning, { silent: 'before head' })
  await ask(page, 'Why is the sky blue?')
  await page.getByRole('button', { name: 'Try again' }).waitFor()

  models.reply('The sea mirrors it.', 'About four kilometres.')
  await ask(page, 'I love the sea. Why is it blue?')
  const answers = page.locator('.message.assistant:not(#typing) .text')
  await answers.getByText('The sea mirrors it.', { exact: true }).waitFor()
  const learning = await models.heard(isLearning)
  await ask(page, 'How deep is it?')
  await answers.getByText('About four kilometres.', { exact: true }).waitFor()
  await expect.poll(() => learning.stopped).toBe(true)
  const asked = models.asked.find(({ question }) => question.endsWith('How deep is it?'))
  // The first message is left out of the comparison. The failed question stays in the history with
  // a note in place of its answer.
  expect(asked?.messages.slice(1).map(({ content }) => content)).toEqual([
    'Why is the sky blue?',
    '[This message got no answer.]',
    // To the letter as the model has read it, so that it needn't read it again.
    expect.stringMatching(/^\[Now: .+\]\n\nI love the sea\. Why is it blue\?$/),
    'The sea mirrors it.',
    expect.stringMatching(/^\[Now: .+\]\n\nHow deep is it\?$/),
  ])
})
