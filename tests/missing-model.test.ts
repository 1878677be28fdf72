import { expect } from 'vitest'
import { noConnection, phone, test } from './support/app'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

test.describe('without a model', () => {
  test.override({ settings: { MODEL_URL: '' } })

  test('the first screen says so, and one is connected there', async ({
    page,
    models,
    newDevice,
    app,
    expectError,
  }) => {
    expectError(/422/)
    // What the page asks of the server while that starts again.
    expectError(noConnection)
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
    await page.getByRole('textbox', { name: 'Key' }).fill('sk-typed')
    await page.getByRole('button', { name: 'Connect', exact: true }).click()
    await page.getByText('The model is connected.').waitFor()
    expect(await page.getByText('No language model is connected yet.').count()).toBe(0)
    await page.getByText('Kept on the server').waitFor()
    await page.goto('/')
    models.when(({ question }) => question.endsWith('Which colour?'), 'Blue it is.')
    await ask(page, 'Which colour?')
    await answer(page, 'Blue it is.')
    // It was connected elsewhere.
    await small.locator('#promptInput').fill('Which colour?')
    await small.locator('#sendBtn').tap()
    await answer(small, 'Blue it is.')
    await small.getByText('No language model is connected yet.').waitFor({ state: 'detached' })
    await app.restart()
    await page.reload()
    models.when(({ question }) => question.endsWith('And now?'), 'Still blue.')
    await ask(page, 'And now?')
    await answer(page, 'Still blue.')
    expect(await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]))).not.toContain(
      'sk-typed',
    )
  })
  test('a browser that has lost its chats tells one thing at a time: first that they are still there', async ({
    page,
    newDevice,
    expectError,
  }) => {
    // A node says so of what nobody has stored yet.
    expectError(/status of 404 .*\/history\//)
    await startWith(page, [savedChat('lakes', ['Which lakes are near?', 'Lake Como.'])])
    await page.goto('/')
    await page.waitForFunction(() => JSON.parse(localStorage.getItem('vexora_sync76') ?? '{}').fullSnapshot170 > 0)
    const small = await newDevice(phone)
    const key = await page.evaluate(() => localStorage.getItem('vexora_nodekey76')!)
    await small.addInitScript((key) => {
      if (self === top) localStorage.setItem('vexora_nodekey76', key)
    }, key)
    await small.goto('/')
    const [backup, model] = [small.locator('#restoreBanner76'), small.locator('#missingModel')]
    await model.waitFor({ state: 'attached' })
    await backup.waitFor()
    expect(await model.isVisible()).toBe(false)
    expect((await small.locator('#banners').boundingBox())!.height).toBeLessThan(844 / 8)
    await backup.getByRole('button', { name: 'Not now' }).tap()
    await model.getByRole('button', { name: 'Dismiss' }).tap()
    await expect.poll(() => small.locator('.banner:visible').count()).toBe(0)
  })
})
