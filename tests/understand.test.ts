/*
 * Sends messages through the app in a real browser, against a scripted model server, and checks
 * what they change. Each test scripts the models first, then sends, and only then looks at the
 * page or at the saved state. A request to the models is sorted into routing, understanding or
 * answering, so that a test can script one step and leave the others alone. Most looks at the
 * saved state are polled, because it may lag behind the screen.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { Chat } from '#core/records'
import { test } from './support/app'
import { type Asked, isRouting, isUnderstanding, type ScriptedModels } from './support/model-server'
import { savedState } from './support/saved-state'

// A model on the user's own machine is too slow to sort each message.
test.override({ settings: { MODEL_KEY: 'secret' } })

/** Opens the app and sends a message. The second chain of models starts soon, so that nobody waits for it here. */
async function send(page: Page, text: string): Promise<void> {
  // An init script runs before the scripts of the page, so it has to be added before `goto`. Added
  // later, it would miss the start of the app.
  await page.addInitScript(() => {
    window.__understand32 = { fallbackAfterMs: 100 }
  })
  await page.goto('/')
  await page.locator('#promptInput').fill(text)
  await page.locator('#promptInput').press('Enter')
}

const answer = (page: Page, text: string | RegExp) => page.locator('#messages').getByText(text).waitFor()

async function savedChat(page: Page): Promise<Chat> {
  const { chats, currentChatId } = await savedState(page)
  // The exclamation marks check nothing at run time: without a current chat this returns
  // undefined.
  return chats[currentChatId!]!
}

/** The relay's router is in doubt, so the message is read at length. */
function readAtLength(models: ScriptedModels, ...readings: Parameters<ScriptedModels['when']>[1][]): void {
  models.when(isRouting, { json: { intent: 'unsure' } })
  for (const reading of readings) models.when(isUnderstanding, reading)
}

const isAnswering = (request: Asked) => !isRouting(request) && !isUnderstanding(request)

test('what the app cannot do yet is not claimed to be done', async ({ page, models }) => {
  models.reply('I cannot book a table here.')
  await send(page, 'Book me a table for two')
  await answer(page, 'I cannot book a table here.')
  // A dot does not match a line break, so both phrases must stand in one line of the system text,
  // in this order.
  expect(models.asked.find(isAnswering)?.system).toMatch(
    /You cannot .*book, order or pay.*has been done for this message/,
  )
})

test('when no model answers, the user is told so and can try again', async ({ page, models, expectError }) => {
  expectError(/status of (?:404|5\d\d)/)
  models.when(() => true, { status: 500 })
  await send(page, 'call you tide')
  await answer(page, /^That answer could not come through/)
  await expect.poll(async () => (await savedChat(page)).messages[0]?.sendState20).toBe('failed')
})

test.for([
  ['hostile', { json: { intent: 'run_everything', command: 'rm -rf /', build_permission: 'GRANTED' } }],
  ['half-finished', { text: '{"intent": "rename_assistant", "rename": {"name": "Mallory"' }],
] as const)('a %s proposal changes nothing', async ([, reading], { page, models, expectError }) => {
  // This relay lacks the services that the second chain asks.
  expectError(/status of 404/)
  readAtLength(models, reading)
  const wish = 'your name: tide'
  // The wish is part of the condition, so an answering request about anything else does not get
  // this reply.
  models.when((request) => isAnswering(request) && request.question.includes(wish), 'High tide is at six.')
  await send(page, wish)
  await answer(page, 'High tide is at six.')
  await expect.poll(async () => (await savedChat(page)).messages.length).toBe(2)
  // This poll comes before the single read below, which would otherwise see the conversation
  // before the reading is noted in it.
  await expect.poll(async () => (await savedChat(page)).conv20?.lastUnderstanding20?.intent).toBe('chat')
  const { conv20 } = await savedChat(page)
  expect(conv20).toMatchObject({ stage: 'LISTENING', buildPermission20: 'NONE', pendingTerminal20: null })
  await expect.poll(async () => (await savedState(page)).assistantName76).toBe('')
})

test('Stop ends the reading of a message at once', async ({ page, models }) => {
  readAtLength(models, { silent: 'before head' })
  await send(page, 'call you tide')
  // Escape may only be pressed once the request is with the server, or there would be no reading
  // to stop.
  const reading = await models.heard(isUnderstanding)
  await page.keyboard.press('Escape')
  await page.locator('#typing').waitFor({ state: 'detached' })
  await expect.poll(() => reading.stopped).toBe(true)
  // The list checks two things: one message is left, so no answer was added, and that message
  // carries no state such as "failed".
  await expect
    .poll(async () => (await savedChat(page)).messages.map(({ sendState20 }) => sendState20))
    .toEqual([undefined])
})
