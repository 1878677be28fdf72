/*
 * Sets a persona, a tone and a model on a touch device and checks them in what the model is sent
 * and in what it answers. The scripted model replies with its own name, so the text of an answer
 * proves which one was asked. The choice is then followed through a new chat, a regenerated answer
 * and a reload, until the chosen model disappears from the server and another takes its place.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { answer, asksFor } from './support/talk'

/**
 * `tap` needs a device with touch, so the page has to come from `newDevice(phone)`.
 */
async function say(page: Page, words: string): Promise<void> {
  await page.locator('#promptInput').fill(words)
  await page.getByRole('button', { name: 'Send' }).tap()
}

test('persona, tone, space and model that are chosen for a chat are in its next answer, until the model is gone', async ({
  newDevice,
  models,
}) => {
  models.names = ['first:8b', 'second:70b']
  // Matched by its ending, so each question below can begin differently and still get this answer.
  models.when(
    ({ question }) => question.endsWith('Who are you?'),
    ({ model }) => `I am ${model}.`,
  )
  const page = await newDevice(phone)
  await page.goto('/')
  await page.locator('#menuBtn').tap()
  await page.locator('#drawerSettings176').tap()
  await page.locator('#custom-row').tap()
  await page.getByRole('button', { name: 'Formal' }).tap()
  await page.locator('#chanSave76').tap()
  await page.locator('#custom-row').tap()
  await page.locator('#personaName20').fill('Teacher')
  await page.locator('#personaInstr20').fill('Explain step by step')
  await page.locator('#personaAdd20').tap()
  await page.locator('#personaList20').getByText('Teacher').tap()
  await page.locator('#personaList20').getByText('✓ Teacher').waitFor()
  await page.locator('#toneRow20').getByText('Warm').tap()
  // Two layers of settings are open, so going back has to tell twice that it did something.
  expect(await page.evaluate('__vexoraHandleBack()')).toBe(true)
  expect(await page.evaluate('__vexoraHandleBack()')).toBe(true)
  const chip = page.locator('#modelBtn76')
  await chip.tap()
  await page.getByRole('button', { name: /^second:70b/ }).tap()
  await say(page, 'Who are you?')
  await answer(page, 'I am second:70b.')
  // The settings don't show in the reply, so the system prompt that was sent is read. All three
  // have to be in it together.
  const { system } = await models.heard(asksFor('Who are you?'))
  expect(system).toContain('Persona: Explain step by step')
  expect(system).toContain('Answer warmly and playfully.')
  expect(system).toContain('Answer in a formal, professional tone.')

  await page.getByRole('button', { name: 'New chat' }).first().tap()
  // The model belongs to the chat it was chosen in: a new one begins with "Auto", which here comes
  // out as first:8b.
  await expect.poll(() => chip.textContent()).toContain('Auto')
  await say(page, 'Hello. Who are you?')
  await answer(page, 'I am first:8b.')
  await page.locator('.message.assistant [data-more]').last().tap()
  await page.getByText('Regenerate with a different model').tap()
  await page.getByRole('button', { name: /^second:70b/ }).tap()
  await answer(page, 'I am second:70b.')

  await page.reload()
  await page.locator('#menuBtn').tap()
  // Without `exact` the other chat, "Hello. Who are you?", would match as well.
  await page.locator('#sidebar').getByText('Who are you?', { exact: true }).tap()
  await expect.poll(() => chip.textContent()).toContain('second:70b')
  // The model goes in two ways: the list no longer names it, and a request for it gets a 404. The
  // chat still has it chosen, so the next question runs into that.
  models.names = ['first:8b']
  models.when(({ model }) => model === 'second:70b', { status: 404 })
  await say(page, 'Still there? Who are you?')
  // The question isn't lost: another model answers it, and the reply says so.
  await answer(page, 'second:70b gave no answer. This is from first:8b.')
  await chip.tap()
  await page.getByText('second:70b is no longer on your server.').waitFor()
  await page.getByRole('button', { name: /^first:8b/ }).tap()
  // With a model chosen that is there, the answer comes without that notice.
  await say(page, 'And now: Who are you?')
  await answer(page, 'I am first:8b.')
})
