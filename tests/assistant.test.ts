import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { noConnection, phone, test } from './support/app'
import { ask, asksFor } from './support/talk'

async function openSetting(page: Page, name: string): Promise<void> {
  await page.locator('#splash').waitFor({ state: 'hidden' })
  await page.locator('[data-rail173="settings"]').click()
  await page.locator('[data-p="settings-advanced"]').click()
  await page.locator('#settings-advanced').getByText(name).click()
}

test('what is set of persona, tone and space is in the next answer', async ({ newDevice, models }) => {
  const page = await newDevice(phone)
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'hidden' })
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
  expect(await page.evaluate('__vexoraHandleBack()')).toBe(true)
  expect(await page.evaluate('__vexoraHandleBack()')).toBe(true)
  await page.locator('#promptInput').fill('Why is the sky blue?')
  await page.locator('#sendBtn').tap()
  const { system } = await models.heard(asksFor('Why is the sky blue?'))
  expect(system).toContain('Persona: Explain step by step')
  expect(system).toContain('Answer warmly and playfully.')
  expect(system).toContain('Answer in a formal, professional tone.')
})

test('a program elsewhere gets answers with a key, until the key is taken back', async ({ page, app, expectError }) => {
  expectError(noConnection)
  await page.goto('/')
  await openSetting(page, 'Public API')
  await page.locator('#apiKeyName162').fill('My laptop')
  await page.locator('#apiKeyName162').press('Enter')
  const key = await page.locator('#apiKeyOnceValue162').innerText()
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
  await app.restart()
  expect(await call()).toBe('This is the scripted model.')
  await revoke.click()
  await revoke.getByText('Tap again to revoke').click()
  await page.getByText('· Revoked').waitFor()
  expect(await call()).toBe(401)
})

test('an agent from the settings answers in the chat that has chosen it', async ({ page, models }) => {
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
  expect(body).toMatchObject({ model: 'scripted-model', temperature: 0.3 })
})
