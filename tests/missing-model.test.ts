import { expect } from 'vitest'
import { phone, test } from './support/app'
import { answer, ask } from './support/talk'

test.describe('without a model', () => {
  test.override({ settings: { MODEL_URL: '' } })

  test('the first screen says so, and one is connected there', async ({ page, models, newDevice, expectError }) => {
    expectError(/422/)
    await page.goto('/')
    await page.getByText('No language model is connected yet.').waitFor()
    const small = await newDevice(phone)
    await small.goto('/')
    await small.getByText('No language model is connected yet.').waitFor()
    await page.getByRole('button', { name: 'Connect one' }).click()
    await page.getByLabel('Address').fill('http://127.0.0.1:9')
    await page.getByRole('button', { name: 'Connect', exact: true }).click()
    await page.locator('.field-error', { hasText: /\w/ }).waitFor()
    await page.getByLabel('Address').fill(models.url)
    await page.getByRole('button', { name: 'Connect', exact: true }).click()
    await page.getByText('The model is connected.').waitFor()
    expect(await page.getByText('No language model is connected yet.').count()).toBe(0)
    models.when(({ question }) => question.endsWith('Which colour?'), 'Blue it is.')
    await ask(page, 'Which colour?')
    await answer(page, 'Blue it is.')
  })
})
