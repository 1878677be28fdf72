import { expect } from 'vitest'
import { noConnection, test } from './support/app'
import { never, signal } from './support/model-server'
import { answer, ask, asksFor, isConnected, newChat, saved } from './support/talk'

const question = 'Why is the sky blue?'
const reply = 'Air scatters blue light more than red.'
const isQuestion = asksFor(question)
const exchange = [`user: ${question}`, `assistant: ${reply}`]

test('whenever the connection goes, a question is answered once, and no word is lost', async ({
  page,
  app,
  models,
  expectError,
}) => {
  expectError(noConnection)
  const isAnswered = async () => {
    await answer(page, reply)
    await expect.poll(() => saved(page)).toEqual(exchange)
    await newChat(page)
  }
  const willBeFinished = () =>
    page.getByText('Connection lost — Vexora will finish this when you are back online.').waitFor()
  const isAnswering = () => page.locator('#typing', { hasText: 'scatters' }).waitFor()

  // Before the rest of the app has come.
  models.when(isQuestion, reply)
  let isHeld = true
  // What finds passwords comes right after the first screen, and nothing is sent without it.
  const parts = /\/built\/(?!start|index|main|rolldown|sending|secrets)[^/]+\.js$/
  await page.context().route(parts, (route) => (isHeld ? route.abort() : route.continue()))
  await page.goto('/')
  await ask(page, question)
  await willBeFinished()
  isHeld = false
  await isAnswered()

  // Before it is sent.
  await isConnected(page)
  const { length } = models.asked.filter(isQuestion)
  await page.context().setOffline(true)
  await ask(page, question)
  await page.locator('.message.user', { hasText: 'Waiting for the connection' }).waitFor()
  // By its words it is found again, among others that wait.
  expect(await page.locator('.cp-title175[aria-current]').first().textContent()).toBe(question)
  await page.context().setOffline(false)
  await isAnswered()
  expect(models.asked.filter(isQuestion)).toHaveLength(length + 1)

  // With a file, and what would read it has not come yet.
  await page.context().setOffline(true)
  const buffer = Buffer.from('It is blue at noon.')
  await page.locator('#fileInput').setInputFiles({ name: 'sky.txt', mimeType: 'text/plain', buffer })
  await page.getByText('Waits for the connection').waitFor()
  await ask(page, question)
  await willBeFinished()
  await page.locator('.message.user', { hasText: 'Waiting for the connection' }).waitFor()
  await page.context().setOffline(false)
  await answer(page, reply)
  expect(JSON.stringify(models.asked.findLast(isQuestion)?.messages)).toContain('It is blue at noon.')
  await newChat(page)

  // When all of the answer is on its way.
  const isOffline = signal()
  models.when(isQuestion, { text: reply, rest: isOffline.given })
  await ask(page, question)
  await isAnswering()
  await page.context().setOffline(true)
  isOffline.give()
  await isAnswered()
  await page.context().setOffline(false)
  await isConnected(page)

  // In the middle of the answer.
  models.when(isQuestion, { text: reply, rest: never })
  await ask(page, question)
  await isAnswering()
  await page.context().setOffline(true)
  // The browser would let the open stream go on.
  await app.restart()
  await willBeFinished()
  // What was read stays, also where the page is loaded again, until the answer is written anew in its place.
  const readSoFar = page.locator('.message.assistant:not(#typing)', { hasText: 'scatters' })
  await readSoFar.getByText('The rest follows').waitFor()
  expect(await page.locator('.message.user').textContent()).not.toContain('sending')
  models.when(isQuestion, { silent: 'before head' })
  await page.context().setOffline(false)
  await page.reload()
  await readSoFar.waitFor()
  models.when(isQuestion, reply)
  await page.reload()
  await isAnswered()

  // The relay dies again and again.
  models.when(isQuestion, { text: reply, rest: never })
  await ask(page, question)
  for (const isLast of [false, true]) {
    await isAnswering()
    await app.kill()
    await willBeFinished()
    if (isLast) models.when(isQuestion, reply)
    await app.restart()
  }
  await isAnswered()
})
