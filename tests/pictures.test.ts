import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import type { Asked } from './support/model-server'
import { answer, ask, asksFor } from './support/talk'

/** A blue upper half with words on it, and a red lower one. */
const photo = {
  name: 'wall.jpg',
  mimeType: 'image/jpeg',
  buffer: readFileSync(new URL('support/files/turned.jpg', import.meta.url)),
}

async function attach(page: Page): Promise<void> {
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles([photo])
  await page.locator('#filePreview').getByText('✓').waitFor()
}

const toAnswer = (question: string) => (asked: Asked) => asked.stream && asksFor(question)(asked)
const picturesIn = ({ messages }: Asked) =>
  messages.map(({ content }) => JSON.stringify(content).split('data:image/jpeg;base64').length - 1)

test('a model that sees gets the photo with the question, and has it in mind for the next one', async ({
  page,
  models,
}) => {
  models.sees = true
  await attach(page)
  models.reply('A wall, blue and red.', 'Blue.')
  await ask(page, 'What is on this photo?')
  await answer(page, 'A wall, blue and red.')
  const first = await models.heard(toAnswer('What is on this photo?'))
  expect(picturesIn(first).at(-1)).toBe(1)
  await ask(page, 'Which colour is above?')
  await answer(page, 'Blue.')
  const second = await models.heard(toAnswer('Which colour is above?'))
  // In its old place, so that a model at home needn't look anew.
  expect(second.messages.slice(0, first.messages.length)).toEqual(first.messages)
})

test('a model that sees nothing gets the words on the photo, and the answer says so', async ({ page, models }) => {
  await attach(page)
  models.reply('It says that the top is blue.')
  await ask(page, 'What does it say?')
  await answer(page, /It says that the top is blue\..*can’t look at pictures: it has only read the text/s)
  const heard = await models.heard(toAnswer('What does it say?'))
  expect([picturesIn(heard).at(-1), heard.question]).toEqual([0, expect.stringContaining('TOP IS BLUE')])
})

test('a photo that nobody could look at is kept over a reload, and its answer lands once', async ({
  page,
  models,
  expectError,
}) => {
  expectError(/503/)
  models.sees = true
  let isDown = true
  models.when(asksFor('What is on this photo?'), () => (isDown ? { status: 503 } : 'A wall, blue and red.'))
  await attach(page)
  await ask(page, 'What is on this photo?')
  await answer(page, /could not look at that picture.*I'll keep this photo/s)
  isDown = false
  await page.evaluate((key) => {
    const [kept] = JSON.parse(localStorage.getItem(key)!)
    localStorage.setItem(key, JSON.stringify([{ ...kept, nextTryAt: 0 }]))
  }, 'vexora_vision_queue61')
  await page.reload()
  await answer(page, /Here is what I can see in that photo now:.*A wall, blue and red\./s)
  await page.waitForFunction(() => localStorage.getItem('vexora_vision_queue61') === '[]')
  await page.reload()
  await answer(page, /A wall, blue and red\./)
  await expect.poll(() => page.locator('.message.assistant', { hasText: 'A wall, blue and red.' }).count()).toBe(1)
})
