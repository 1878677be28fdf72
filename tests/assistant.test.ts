/*
 * Follows two things made in the settings through to their effect: an agent, whose instructions
 * and temperature must arrive in the request to the model, and an API key, which a caller outside
 * the page uses. The key is tried when new, after a restart of the server and after it is revoked,
 * so the order of these calls is the test itself.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { noConnection, test } from './support/app'
import { ask, asksFor } from './support/talk'

async function openSetting(page: Page, name: string): Promise<void> {
  await page.locator('[data-rail173="settings"]').click()
  await page.locator('[data-p="settings-advanced"]').click()
  await page.locator('#settings-advanced').getByText(name).click()
}

test('an agent from the settings answers in the chat that has chosen it, and a program elsewhere with a key until that is taken back', async ({
  page,
  app,
  models,
  expectError,
}) => {
  expectError(noConnection)
  await page.goto('/')
  await openSetting(page, 'Team files')
  await page.locator('[data-press="newAgent"]').click()
  await page.locator('#newAgentName129').fill('Proofreader')
  await page.getByLabel('What it does').fill('Corrects my letters')
  await page.getByLabel('Instructions').fill('Mark each change.')
  await page.getByRole('button', { name: 'Next' }).click()
  await page.getByText('Is this agent one you talk to').waitFor()
  await page.getByRole('button', { name: 'Next' }).click()
  await page.locator('#newAgentBox129 [name="model"]').selectOption({ label: 'scripted-model' })
  await page.getByLabel('Temperature').fill('0.3')
  await page.getByRole('button', { name: 'Save agent' }).click()
  await page.getByText('Agent saved.').waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /Auto/ }).click()
  await page.getByLabel('Agent').selectOption('Proofreader')
  await page.keyboard.press('Escape')
  await ask(page, 'Dear Sir or Madame')
  const { system, body } = await models.heard(asksFor('Dear Sir or Madame'))
  expect(system).toContain('Your task: Corrects my letters')
  expect(system).toContain('Mark each change.')
  // The temperature typed as text must arrive as the number 0.3; other fields of the body are left
  // open.
  expect(body).toMatchObject({ model: 'scripted-model', temperature: 0.3 })

  await openSetting(page, 'Public API')
  await page.locator('#apiKeyName162').fill('My laptop')
  await page.locator('#apiKeyName162').press('Enter')
  const key = await page.locator('#apiKeyOnceValue162').innerText()
  // Called from the test's process, not the page, with the key as the one proof of who asks. It
  // gives the answer's text on success and the status number on failure, so a single helper serves
  // both cases.
  const call = async () => {
    const response = await fetch(`${await page.locator('#apiBaseValue162').innerText()}/chat/completions`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${key}` },
      body: JSON.stringify({ messages: [{ role: 'user', content: 'Hi' }] }),
    })
    return response.ok ? (await response.json()).choices[0].message.content : response.status
  }
  expect(await call()).toBe('This is the scripted model.')
  const revoke = page.locator('#apiKeysList162 [data-press="revoke"]')
  await revoke.waitFor()
  // The key must outlive the server's process, which a key held in memory alone wouldn't.
  await app.restart()
  expect(await call()).toBe('This is the scripted model.')
  await revoke.click()
  // The first press only arms the button and the second revokes. The call that expects 401 waits
  // until the list says “Revoked”.
  await revoke.getByText('Tap again to revoke').click()
  await page.getByText('· Revoked').waitFor()
  expect(await call()).toBe(401)
})
