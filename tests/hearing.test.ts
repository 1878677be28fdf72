import { expect } from 'vitest'
import { phone, test } from './support/app'
import { speaker, speech } from './support/speech'
import { isConnected } from './support/talk'

test('who presses Call where nothing listens connects a speech server, and is heard', async ({ newDevice, models }) => {
  const page = await newDevice(phone)
  // As in Firefox.
  await page.addInitScript(() =>
    Object.assign(window, { SpeechRecognition: undefined, webkitSpeechRecognition: undefined }),
  )
  await page.goto('/')
  await isConnected(page)
  await speaker(page)
  await page.getByRole('button', { name: 'Call', exact: true }).first().tap()
  await page.getByText('Connect one, or type here').waitFor()
  await page.getByRole('button', { name: 'Connect a speech server' }).tap()
  const form = page.locator('form', { hasText: 'turns your speech into text' })
  await expect.poll(() => form.boundingBox().then((box) => box && box.y < 200)).toBe(true)
  models.speech = ['']
  await form.getByLabel('Address').fill(models.url)
  await form.getByRole('button', { name: 'Connect' }).tap()
  await page.getByText(models.url).waitFor()
  expect(models.listened).toBe(1)
})

test('who attaches a recording where nothing listens connects a speech server there, and it is heard', async ({
  newDevice,
  models,
}) => {
  const page = await newDevice(phone)
  await page.goto('/')
  await isConnected(page)
  const buffer = await speech(['Bring some bread.'])
  await page.locator('#fileInput').setInputFiles([{ name: 'memo.wav', mimeType: 'audio/wav', buffer }])
  await page.locator('#filePreview').getByRole('button', { name: 'Connect a server' }).tap()
  const form = page.locator('form', { hasText: 'turns your speech into text' })
  models.hears = () => 'Bring some bread.'
  await form.getByLabel('Address').fill(models.url)
  await form.getByRole('button', { name: 'Connect' }).tap()
  await page.locator('#filePreview').getByText('✓').waitFor({ state: 'attached' })
})
