import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { strToU8, zipSync } from 'fflate'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { test } from './support/app'
import { answer, ask, asksFor, isConnected } from './support/talk'

type Given = { name: string; mimeType: string; buffer: Buffer }

/** Written by LibreOffice. */
const made = (name: string): Given => ({
  name,
  mimeType: '',
  buffer: readFileSync(new URL(`support/files/${name}`, import.meta.url)),
})

async function attach(page: Page, files: Given[]): Promise<void> {
  // Before that nobody would take them.
  await isConnected(page)
  await page.locator('#fileInput').setInputFiles(files)
  const read = page.locator('#filePreview .tile-line', { hasText: '✓' })
  await read.nth(files.length - 1).waitFor()
  expect(await read.count()).toBe(files.length)
}

test('documents and archives are read, and a question hears what they say and where', async ({ page, models }) => {
  const archive = { 'notes/plan.md': strToU8('Start with the attic.'), 'logo.png': new Uint8Array(3) }
  const batches: [Given[], string[]][] = [
    [
      [made('offer.docx'), made('costs.xlsx'), made('talk.pptx')],
      [
        '[Subsection: What is done]\n• Take off the old tiles',
        'Paint | 2026-03-14 | 412.5 | 91.67%',
        '[Slide 2]\nForty hives',
      ],
    ],
    [
      [made('offer.pdf'), { name: 'house.zip', mimeType: 'application/zip', buffer: Buffer.from(zipSync(archive)) }],
      [
        '[Page 2]\nThe guarantee lasts eleven years.\n签名：王小明，北京。',
        '[Project File: notes/plan.md]\nStart with the attic.',
        'logo.png (not a readable text type)',
      ],
    ],
  ]
  await page.goto('/')
  for (const [place, [files, words]] of batches.entries()) {
    await page.getByRole('button', { name: 'New chat' }).first().click()
    await attach(page, files)
    const question = `What is in batch ${place}?`
    models.reply(`Read ${place}.`)
    await ask(page, question)
    await answer(page, `Read ${place}.`)
    const heard = (await models.heard((asked) => asked.stream && asksFor(question)(asked))).question
    for (const part of words) expect(heard).toContain(part)
  }
})

test('pictures come upright to whoever looks at them, and what can’t be read says so', async ({ page }) => {
  await page.goto('/')
  await isConnected(page)
  await page.locator('#fileInput').setInputFiles([made('turned.jpg'), made('photo.heic'), made('locked.pdf')])
  const preview = page.locator('#filePreview')
  const locked = page.getByRole('dialog', { name: 'locked.pdf is locked' })
  await locked.getByRole('button', { name: 'Cancel' }).click()
  await preview.getByText('needs a password').waitFor()
  await preview.getByText('Attached, not read').waitFor()
  const picture = preview.getByRole('img', { name: 'turned.jpg' })
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => [image.naturalWidth, image.naturalHeight]))
    .toEqual([400, 300])
})

test('a locked PDF is read with its password, which no model hears', async ({ page, models }) => {
  await page.goto('/')
  await isConnected(page)
  await page.locator('#fileInput').setInputFiles([made('locked.pdf')])
  const dialog = page.getByRole('dialog', { name: 'locked.pdf is locked' })
  for (const password of ['wrong', 'x']) {
    await dialog.getByPlaceholder('Password').fill(password)
    await dialog.getByRole('button', { name: 'Open' }).click()
    if (password === 'wrong') await dialog.getByText('does not open it').waitFor()
  }
  await page.locator('#filePreview').getByText('characters').waitFor()
  await ask(page, 'What does it say?')
  const { question } = await models.heard((asked) => asked.stream && asksFor('What does it say?')(asked))
  expect(question).toContain('Secret')
})

test('of a video some pictures are taken, and a sound that nobody could listen to says so', async ({ page }) => {
  await page.goto('/')
  await isConnected(page)
  await page.locator('#fileInput').setInputFiles([
    { ...made('clip.webm'), mimeType: 'video/webm' },
    { ...made('tone.mp3'), mimeType: 'audio/mpeg' },
  ])
  const preview = page.locator('#filePreview')
  await preview.getByText('4 frames').waitFor()
  await preview.getByText('no transcript').waitFor()
  await preview.getByText('Connect one under Settings → Voice').waitFor()
})

test.describe('with a server that turns speech into text', () => {
  test.override({ settings: async ({ models }, use) => use({ MODEL_URL: models.url, TRANSCRIBE_URL: models.url }) })

  test('what is said in a recording is known to whoever answers', async ({ page, models }) => {
    models.speech = ['The bees are sold on Friday.']
    await page.goto('/')
    await attach(page, [made('tone.mp3')])
    await ask(page, 'When are they sold?')
    await answer(page, 'This is the scripted model.')
    const heard = await models.heard((asked) => asked.stream && asksFor('When are they sold?')(asked))
    expect(heard.question).toContain('The bees are sold on Friday.')
  })
})

/** Has the form of the library, and says how much it was given to hear. */
const library = `
export const env = { backends: { onnx: { wasm: {} } } }
export const pipeline = async () => {
  const model = await fetch(env.remoteHost + env.remotePathTemplate + 'config.json')
  const words = await model.text()
  return async (samples) => ({ text: ' ' + words + (samples.length > 1000 ? ' on Friday.' : '') })
}`

test.describe('with a small model on the device', () => {
  test.override({
    settings: async ({ models }, use) => {
      const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
      mkdirSync(join(dataDir, 'device-vision/1'), { recursive: true })
      writeFileSync(join(dataDir, 'device-vision/1/transformers.js'), library)
      const folder = createServer((_, response) => void response.end('The bees are sold'))
      await new Promise<void>((ready) => folder.listen(0, '127.0.0.1', ready))
      const { port } = folder.address() as AddressInfo
      await use({ MODEL_URL: models.url, DATA_DIR: dataDir, HEARING_MODEL_URL: `http://127.0.0.1:${port}/whisper` })
      folder.close()
      rmSync(dataDir, { recursive: true, force: true })
    },
  })

  test('a recording is written down there, and goes to no server', async ({ page, models }) => {
    await page.goto('/')
    await attach(page, [made('tone.mp3')])
    await ask(page, 'When are they sold?')
    await answer(page, 'This is the scripted model.')
    const heard = await models.heard((asked) => asked.stream && asksFor('When are they sold?')(asked))
    expect(heard.question).toContain('The bees are sold on Friday.')
  })
})

test('text in a scan and in a photo is recognised, and models hear that it may be wrong', async ({ page, models }) => {
  await page.goto('/')
  await attach(page, [made('scan.pdf'), made('turned.jpg')])
  models.reply('To 940 euros.')
  await ask(page, 'How high is the rent?')
  await answer(page, 'To 940 euros.')
  const heard = (await models.heard((asked) => asked.stream && asksFor('How high is the rent?')(asked))).question
  expect(heard).toMatch(
    /read by text recognition: some words may be wrong\]\n\[Page 1\]\n[^[]*your rent rises to 940 euros/,
  )
  expect(heard).toMatch(/\[Text recognised in this picture[^\]]*\]\nTOP IS BLUE/)
})
