/*
 * Checks the ways in which pictures are made and seen: a photo drawn anew, a picture and a video
 * within a call, and a small vision model that runs in the browser. A picture server stands in for
 * the services that draw, and `settings` starts a second server for the weights of the vision
 * model. Its library is replaced by a short module whose answer repeats what it was given, so the
 * test can read from the reply that file, picture and question all arrived.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect } from 'vitest'
import { test } from './support/app'
import { pictureServer } from './support/picture-server'
import { answer, ask } from './support/talk'

/**
 * Shared by the whole file, so its list of requests grows until a test empties it.
 */
const server = await pictureServer()
afterAll(server.close)

/** Has the form of the library. It fetches a file of the model, and says how large the picture is and what was asked. */
const library = `
export const env = { backends: { onnx: { wasm: {} } } }
const load = async (model, { progress_callback }) => {
  const answer = await fetch(env.remoteHost + env.remotePathTemplate + 'onnx/decoder_q8.onnx')
  if (!answer.ok) throw new Error('No model')
  progress_callback({ status: 'done' })
  return answer.text()
}
export const RawImage = { read: (picture) => createImageBitmap(picture) }
export const AutoProcessor = {
  async from_pretrained(model, options) {
    await load(model, options)
    const processor = async (text, [image]) => ({ input_ids: { dims: [1, 2] }, text, image })
    processor.apply_chat_template = ([{ content }]) => content[1].text
    processor.batch_decode = (words) => [words.join(' ')]
    return processor
  },
}
export const AutoModelForImageTextToText = {
  async from_pretrained(model, options) {
    const weights = await load(model, options)
    const generate = async ({ text, image }) => {
      const words = ['a', 'prompt', weights, image.width + ' wide:', text]
      return { slice: (_, [from]) => words.slice(from) }
    }
    return { generate }
  },
}
`

// What stands before `use` runs before the app gets its settings, and what follows it runs when
// the test is over.
test.override({
  settings: async ({ models }, use) => {
    const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
    const folder = join(dataDir, 'device-vision/1')
    mkdirSync(folder, { recursive: true })
    // The module's `generate` puts two filler words before its answer. Sliced from 2 on, as `dims`
    // gives the length of the prompt, there remain the text of the weights, the width and the
    // question: "Blue sky,", "640 wide:", "What is that?".
    writeFileSync(join(folder, 'transformers.js'), library)
    // Just the one path that the module builds from host and template is answered with 200. If the
    // app set either of them wrongly, loading would end with "No model".
    const weights = createServer(({ url }, response) => {
      response.writeHead(url === '/folder/onnx/decoder_q8.onnx' ? 200 : 404).end('Blue sky,')
    })
    // Port 0 lets the system choose a free one, which is known only once the server listens.
    await new Promise<void>((ready) => weights.listen(0, '127.0.0.1', ready))
    const { port } = weights.address() as AddressInfo
    await use({
      ...{ MODEL_URL: models.url, IMAGE_URL: server.url, VIDEO_URL: server.url },
      ...{ DATA_DIR: dataDir, VISION_MODEL_URL: `http://127.0.0.1:${port}/folder` },
    })
    weights.close()
    rmSync(dataDir, { recursive: true, force: true })
  },
})

test('what no editor could change of a photo is drawn anew from it, in a call pictures and videos are seen, and where no model can see a small one in the browser is offered, and then looks by itself', async ({
  page,
  models,
}) => {
  await page.goto('/')
  await page.locator('#fileInput').setInputFiles(join(import.meta.dirname, 'support/files/turned.jpg'))
  await page.locator('#filePreview').getByText('✓').waitFor()
  models.reply('A wall.')
  await ask(page, 'What is this?')
  await answer(page, 'A wall.')
  // The model answers with a block marked `photo`, which the app has to turn into an order to the
  // picture server.
  models.when(({ question }) => question.endsWith('Put a cat in front of it'), '```photo\na cat in front of it\n```')
  // Emptied in place, so that the first entry read below is the order for this photo.
  server.asked.length = 0
  await ask(page, 'Put a cat in front of it')
  // `naturalWidth` is 0 until the picture has loaded, so an empty or broken image does not pass.
  await page.waitForFunction(() => document.querySelector<HTMLImageElement>('.img-card img')?.naturalWidth)
  const [order] = server.asked
  expect([order!.path, order!.body]).toEqual(['/v1/images/edits', expect.stringContaining('a cat in front of it')])
  // The photo itself has to go along with the words, or the result would be a new picture and not
  // a changed one.
  expect(order!.body).toContain('Content-Type: image/jpeg')

  await page.getByRole('button', { name: 'New chat' }).first().click()
  await page.getByRole('button', { name: 'Call' }).click()
  const call = page.getByRole('dialog', { name: 'Voice call' })
  const say = async (text: string) => {
    await call.getByPlaceholder('Ask anything').fill(text)
    await call.getByPlaceholder('Ask anything').press('Enter')
  }
  await say('Draw a picture of a fox in the snow')
  const picture = call.locator('#voiceTranscript62 img')
  await picture.waitFor()
  await expect.poll(() => picture.evaluate((shown: HTMLImageElement) => shown.naturalWidth)).toBeGreaterThan(0)
  await say('/video waves')
  const video = call.locator('#voiceTranscript62 video')
  // An element alone is not enough: the width stays 0 until the browser has read the video's data.
  await expect.poll(() => video.evaluate((shown: HTMLVideoElement) => shown.videoWidth)).toBeGreaterThan(0)

  await call.getByRole('button', { name: 'End call' }).click()
  await page.getByRole('button', { name: 'New chat' }).first().click()
  const attach = async () => {
    // Without a word in it that could be recognised.
    const sky = Buffer.from(
      'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
      'base64',
    )
    await page.locator('#fileInput').setInputFiles({ name: 'sky.png', mimeType: 'image/png', buffer: sky })
    await page.locator('#filePreview .tile-line', { hasText: '✓' }).waitFor()
  }
  await attach()
  // The scripted model says that it sees nothing, and with that reply the button for the offline
  // model is expected.
  models.reply('I cannot see that picture.')
  await ask(page, 'What is that?')
  await answer(page, 'I cannot see that picture.')
  await page.getByRole('button', { name: 'Download offline vision model & answer' }).click()
  await answer(page, /Blue sky, \d+ wide: What is that\?/)
  // Once the model is there, the offer has to go.
  await page.getByRole('button', { name: /offline vision/ }).waitFor({ state: 'detached' })
  await attach()
  // No reply is scripted and no button pressed this time: the offline model has to answer the
  // second picture by itself.
  await ask(page, 'And this?')
  await answer(page, /Blue sky, \d+ wide: And this\?/)
})
