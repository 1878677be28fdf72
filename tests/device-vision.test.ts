import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { test } from './support/app'
import { answer, ask } from './support/talk'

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

// What stands before `use` is ready before the app needs it, and what stands after it clears up
// once the test is done.
test.override({
  settings: async ({ models }, use) => {
    const dataDir = mkdtempSync(join(tmpdir(), 'vexora-'))
    const folder = join(dataDir, 'device-vision/1')
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'transformers.js'), library)
    // Only the one path that the library asks for gets a 200. With any other path the library
    // throws "No model", so a wrongly built address can't go unnoticed.
    const weights = createServer(({ url }, response) => {
      response.writeHead(url === '/folder/onnx/decoder_q8.onnx' ? 200 : 404).end('Blue sky,')
    })
    // Port 0 lets the system pick a free one. The number is known only once the server listens, so
    // `address()` has to wait for this.
    await new Promise<void>((ready) => weights.listen(0, '127.0.0.1', ready))
    const { port } = weights.address() as AddressInfo
    await use({ MODEL_URL: models.url, DATA_DIR: dataDir, VISION_MODEL_URL: `http://127.0.0.1:${port}/folder` })
    weights.close()
    rmSync(dataDir, { recursive: true, force: true })
  },
})

test('where no model can see, a small one in the browser is offered, and then looks by itself', async ({
  page,
  models,
}) => {
  // Without a word in it that could be recognised.
  const buffer = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  const picture = { name: 'sky.png', mimeType: 'image/png', buffer }
  // Waits for the tick in the preview, so that no question is sent before its picture is ready.
  const attach = async () => {
    await page.locator('#fileInput').setInputFiles(picture)
    await page.locator('#filePreview .tile-line', { hasText: '✓' }).waitFor()
  }
  await page.goto('/')
  await attach()
  models.reply('I cannot see that picture.')
  await ask(page, 'What is this?')
  await answer(page, 'I cannot see that picture.')
  await page.getByRole('button', { name: 'Download offline vision model & answer' }).click()
  // The library drops the first two words, as many as `dims[1]` says the prompt has. "Blue sky,"
  // is the body of the weights file; the width and the question follow it.
  await answer(page, /Blue sky, \d+ wide: What is this\?/)
  await page.getByRole('button', { name: /offline vision/ }).waitFor({ state: 'detached' })
  // No further reply is scripted and no button is pressed this time. Text in this form can only
  // come from the library in the browser.
  await attach()
  await ask(page, 'And this?')
  await answer(page, /Blue sky, \d+ wide: And this\?/)
})
