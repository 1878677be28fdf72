import type { Page } from 'playwright-core'
import { afterAll, expect } from 'vitest'
import { test } from './support/app'
import { pictureFor, pictureServer } from './support/picture-server'
import { ask } from './support/talk'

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
  test.override({ settings: { IMAGE_URL: server.url, MODEL_URL: '' } })

  test('a picture is made while the page is closed, and changed by a few words', async ({ page }) => {
    await page.goto('/')
    await page.getByText('No language model is connected yet.').waitFor()
    const finish = slowly()
    await ask(page, 'Draw a red kite over the sea')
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
