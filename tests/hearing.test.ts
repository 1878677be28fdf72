import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { phone, test } from './support/app'
import type { ScriptedModels } from './support/model-server'
import { speaker, speech } from './support/speech'
import { answer, asksFor, isConnected } from './support/talk'

async function send(page: Page, words: string): Promise<void> {
  await page.locator('#promptInput').fill(words)
  await page.locator('#sendBtn').tap()
}

/** A long recording that was sent is written down to its end, also when the page is loaded again before and meanwhile. */
async function writeOut(page: Page, models: ScriptedModels): Promise<void> {
  const buffer = await speech(['We talk about bread and butter, and about the train to Berlin. '.repeat(10)])
  models.when(asksFor('Write out what is said'), '```transcript\ntalk.wav\n```')
  models.speech.push('We talk about bread.')
  delete models.hears
  models.listened = 0
  await page.reload()
  await page.locator('#topNewChat').tap()
  await isConnected(page)
  // On a slow line the message is sent before there is anything that could read the file.
  await page.route('**/*.js', () => {})
  await page.locator('#fileInput').setInputFiles({ name: 'talk.wav', mimeType: 'audio/wav', buffer })
  await send(page, 'Write out what is said')
  await page.locator('.message.user').waitFor()
  expect(models.listened).toBe(0)
  await page.unroute('**/*.js')
  await page.reload()
  await expect.poll(() => models.listened).toBe(2)
  models.speech.push('And about the train.')
  await page.reload()
  await answer(page, 'We talk about bread. And about the train.')
}

test('who calls or attaches a recording where nothing listens is led to a speech server, and is heard once it is connected', async ({
  newDevice,
  models,
}) => {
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
  await page.evaluate('__vexoraHandleBack()')
  await form.waitFor({ state: 'hidden' })

  const buffer = await speech(['Bring some bread.'])
  await page.locator('#fileInput').setInputFiles([{ name: 'memo.wav', mimeType: 'audio/wav', buffer }])
  const preview = page.locator('#filePreview')
  await preview.getByText('no transcript').waitFor()
  await preview.getByText('Connect one under Settings → Voice').waitFor()
  await preview.getByRole('button', { name: 'Connect a server' }).tap()
  models.hears = () => 'Bring some bread.'
  await form.getByLabel('Address').fill(models.url)
  await form.getByRole('button', { name: 'Connect' }).tap()
  await page.locator('#filePreview').getByText('✓').waitFor({ state: 'attached' })
  await page.evaluate('__vexoraHandleBack()')
  await send(page, 'What shall I bring?')
  const heard = await models.heard((asked) => asked.stream && asksFor('What shall I bring?')(asked))
  expect(heard.question).toContain('Bring some bread.')
  await writeOut(page, models)
})
