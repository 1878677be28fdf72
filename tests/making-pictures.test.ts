import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { test } from './support/app'
import { pictureFor, pictureServer } from './support/picture-server'
import { answer, ask } from './support/talk'

const server = await pictureServer()
afterAll(server.close)

/** The next picture takes as long as it takes. */
function slowly(): () => void {
  let finish = () => {}
  const ready = new Promise<void>((done) => {
    finish = done
  })
  server.answers.push(async (order) => {
    await ready
    return { data: [{ b64_json: (await pictureFor(order)).toString('base64') }] }
  })
  return finish
}

const isShown = (page: Page, place: number) =>
  page.waitForFunction(
    (nth) => (document.querySelectorAll<HTMLImageElement>('.img-card img')[nth]?.naturalWidth ?? 0) > 0,
    place,
  )

test.describe('with a picture server alone', () => {
  test.override({ settings: { MODEL_URL: '' } })

  test('it is connected where a picture is missing, makes it while the page is closed, and changes it by a few words', async ({
    page,
  }) => {
    await page.goto('/')
    await page.getByText('No language model is connected yet.').waitFor()
    await ask(page, '/image a red kite over the sea')
    await page.locator('[data-connect-maker]').click()
    const form = page.locator('form[data-id=image]')
    await form.getByLabel('Address').fill(server.url)
    await form.getByRole('button', { name: 'Connect' }).click()
    await page.getByText('The picture server is connected.').waitFor()
    await page.locator('#settings-makers [data-screen-back]').click()
    server.asked.length = 0
    const finish = slowly()
    await page.getByRole('button', { name: 'Try again' }).click()
    await page.getByText('Making the picture…').waitFor()
    await expect.poll(() => server.asked.length).toBe(1)
    await page.reload()
    await page.getByText('Making the picture…').waitFor()
    finish()
    await isShown(page, 0)
    await ask(page, 'The same at night')
    await isShown(page, 1)
    expect(server.asked.map(({ body }) => JSON.parse(body).prompt)).toEqual([
      'a red kite over the sea',
      'a red kite over the sea, at night',
    ])
  })
})

test.describe('with a model and a picture server', () => {
  test.override({
    settings: async ({ models }, use) => use({ MODEL_URL: models.url, IMAGE_URL: server.url, VIDEO_URL: server.url }),
  })

  test('what no editor could change of a photo is drawn anew from it, also a message later', async ({
    page,
    models,
  }) => {
    await page.goto('/')
    await page.locator('#fileInput').setInputFiles(join(import.meta.dirname, 'support/files/turned.jpg'))
    await page.locator('#filePreview').getByText('✓').waitFor()
    models.reply('A wall.')
    await ask(page, 'What is this?')
    await answer(page, 'A wall.')
    models.when(({ question }) => question.endsWith('Put a cat in front of it'), '```photo\na cat in front of it\n```')
    server.asked.length = 0
    await ask(page, 'Put a cat in front of it')
    await isShown(page, 0)
    const [order] = server.asked
    expect([order!.path, order!.body]).toEqual(['/v1/images/edits', expect.stringContaining('a cat in front of it')])
    expect(order!.body).toContain('Content-Type: image/jpeg')
  })

  test('in a call, pictures and videos are seen where they were ordered', async ({ page }) => {
    await page.goto('/')
    await page.getByRole('button', { name: 'Call' }).click()
    const call = page.getByRole('dialog', { name: 'Voice call' })
    await call.getByPlaceholder('Ask anything').fill('Draw a picture of a fox in the snow')
    await call.getByPlaceholder('Ask anything').press('Enter')
    const picture = call.locator('#voiceTranscript62 img')
    await picture.waitFor()
    await expect.poll(() => picture.evaluate((shown: HTMLImageElement) => shown.naturalWidth)).toBeGreaterThan(0)
    await call.getByPlaceholder('Ask anything').fill('/video waves')
    await call.getByPlaceholder('Ask anything').press('Enter')
    const video = call.locator('#voiceTranscript62 video')
    await expect.poll(() => video.evaluate((shown: HTMLVideoElement) => shown.videoWidth)).toBeGreaterThan(0)
  })
})
