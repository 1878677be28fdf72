import { expect } from 'vitest'
import { noConnection, test } from './support/app'
import { never, signal } from './support/model-server'
import { answer, ask, asksFor, isConnected, saved } from './support/talk'

const question = 'Why is the sky blue?'
const reply = 'Air scatters blue light more than red.'
const isQuestion = asksFor(question)
const exchange = [`user: ${question}`, `assistant: ${reply}`]
test('a message written without a connection is sent once when it is back', async ({ page, models, expectError }) => {
  expectError(noConnection)
  models.when(isQuestion, reply)
  await page.goto('/')
  await isConnected(page)
  await page.context().setOffline(true)
  await ask(page, question)
  await page.locator('.message.user', { hasText: 'Waiting for the connection' }).waitFor()
  await page.context().setOffline(false)
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual(exchange)
  expect(models.asked.filter(isQuestion)).toHaveLength(1)
})

test('a message that is sent before the rest of the app has come is answered when it comes', async ({
  page,
  models,
  expectError,
}) => {
  expectError(noConnection)
  models.when(isQuestion, reply)
  let isHeld = true
  // What finds passwords comes right after the first screen, and nothing is sent without it.
  const parts = /\/built\/(?!start|index|main|rolldown|sending|secrets)[^/]+\.js$/
  await page.context().route(parts, (route) => (isHeld ? route.abort() : route.continue()))
  await page.goto('/')
  await ask(page, question)
  await page.getByText('Connection lost — Vexora will finish this when you are back online.').waitFor()
  isHeld = false
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual(exchange)
})

test('an answer that the connection cuts off is given when it is back', async ({ page, app, models, expectError }) => {
  expectError(noConnection)
  models.when(isQuestion, { text: reply, rest: never })
  await page.goto('/')
  await ask(page, question)
  await page.locator('#typing', { hasText: 'scatters' }).waitFor()
  await page.context().setOffline(true)
  // The browser would let the open stream go on.
  await app.restart()
  await page.getByText('Connection lost — Vexora will finish this when you are back online.').waitFor()
  await page.locator('.message.user', { hasText: 'sending...' }).waitFor()
  models.when(isQuestion, reply)
  await page.context().setOffline(false)
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual(exchange)
})

test('a relay that dies in the middle of an answer, again and again, costs no word', async ({
  page,
  app,
  models,
  expectError,
}) => {
  expectError(noConnection)
  models.when(isQuestion, { text: reply, rest: never })
  await page.goto('/')
  await ask(page, question)
  for (const isLast of [false, true]) {
    await page.locator('#typing', { hasText: 'scatters' }).waitFor()
    await app.kill()
    await page.getByText('Connection lost — Vexora will finish this when you are back online.').waitFor()
    if (isLast) models.when(isQuestion, reply)
    await app.restart()
  }
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual(exchange)
})

test('an answer that has come lands without a connection', async ({ page, models, expectError }) => {
  expectError(noConnection)
  const isOffline = signal()
  models.when(isQuestion, { text: reply, rest: isOffline.given })
  await page.goto('/')
  await ask(page, question)
  await page.locator('#typing', { hasText: 'scatters' }).waitFor()
  await page.context().setOffline(true)
  isOffline.give()
  await answer(page, reply)
  await expect.poll(() => saved(page)).toEqual(exchange)
})
