/*
 * Follows two devices of one user through an app that has no language model yet: a page with a
 * saved chat, and a phone that takes over its key. A picture server and then a model are connected
 * in the page's own forms, and later steps rest on what earlier ones left in storage or on the
 * server. One picture server serves the file; its `answers` steer what it gives back and its
 * `asked` records the orders.
 */
import { afterAll, expect } from 'vitest'
import { noConnection, phone, test } from './support/app'
import { pictureFor, pictureServer } from './support/picture-server'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask } from './support/talk'

const pictures = await pictureServer()
afterAll(pictures.close)

test.override({ settings: { MODEL_URL: '' } })

test('without a model the first screen says so, unless chats are missing, too; pictures are made all the same, and a model is connected there', async ({
  page,
  models,
  newDevice,
  app,
  expectError,
}) => {
  // A node says so of what nobody has stored yet.
  expectError(/status of 404 .*\/history\//)
  expectError(/422/)
  // What the page asks of the server while that starts again.
  expectError(noConnection)
  await startWith(page, [savedChat('lakes', ['Which lakes are near?', 'Lake Como.'])])
  await page.goto('/')
  await page.getByText('No language model is connected yet.').waitFor()
  // The phone is to be offered what this page has stored, so a snapshot must exist first. Without
  // the entry `undefined > 0` is false, and the wait goes on.
  await page.waitForFunction(() => JSON.parse(localStorage.getItem('vexora_sync76') ?? '{}').fullSnapshot170 > 0)
  const small = await newDevice(phone)
  const key = await page.evaluate(() => localStorage.getItem('vexora_nodekey76')!)
  await small.addInitScript((key) => {
    // Init scripts run in frames as well, and in a sealed one `localStorage` throws.
    if (self === top) localStorage.setItem('vexora_nodekey76', key)
  }, key)
  await small.goto('/')
  const [backup, model] = [small.locator('#restoreBanner76'), small.locator('#missingModel')]
  // `isVisible()` is false for what doesn't exist, too, so the notice has to be in the document
  // before its being hidden says anything.
  await model.waitFor({ state: 'attached' })
  await backup.waitFor()
  expect(await model.isVisible()).toBe(false)
  expect((await small.locator('#banners').boundingBox())!.height).toBeLessThan(844 / 8)
  await backup.getByRole('button', { name: 'Not now' }).tap()
  await small.getByText('No language model is connected yet.').waitFor()

  await page.getByRole('button', { name: 'New chat' }).first().click()
  await ask(page, '/image a red kite over the sea')
  await page.locator('[data-connect-maker]').click()
  const form = page.locator('form[data-id=image]')
  await form.getByLabel('Address').fill(pictures.url)
  await form.getByRole('button', { name: 'Connect' }).click()
  await page.getByText('The picture server is connected.').waitFor()
  await page.locator('#settings-makers [data-screen-back]').click()
  // What connecting has asked doesn't count below, where the first order makes the length 1.
  pictures.asked.length = 0
  // The next picture takes as long as it takes.
  let finish = () => {}
  // The promise runs its function at once, so `finish` is the real one before anybody can call it.
  const ready = new Promise<void>((done) => {
    finish = done
  })
  pictures.answers.push(async (order) => {
    await ready
    return { data: [{ b64_json: (await pictureFor(order)).toString('base64') }] }
  })
  await page.getByRole('button', { name: 'Try again' }).click()
  await page.getByText('Making the picture…').waitFor()
  // Reloading before the order has arrived could cut it off, and the test would show nothing about
  // a picture in the making.
  await expect.poll(() => pictures.asked.length).toBe(1)
  await page.reload()
  await page.getByText('Making the picture…').waitFor()
  finish()
  // A picture that is missing or not yet loaded has the width 0. Places count from 0.
  const shown = (place: number) =>
    page.waitForFunction(
      (nth) => (document.querySelectorAll<HTMLImageElement>('.img-card img')[nth]?.naturalWidth ?? 0) > 0,
      place,
    )
  await shown(0)
  await ask(page, 'The same at night')
  await shown(1)
  // Two orders for two pictures: the reload has ordered nothing again.
  expect(pictures.asked.map(({ body }) => JSON.parse(body).prompt)).toEqual([
    'a red kite over the sea',
    'a red kite over the sea, at night',
  ])

  await page.locator('#missingModel').getByRole('button', { name: 'Dismiss' }).click()
  await expect.poll(() => page.locator('.banner:visible').count()).toBe(0)
  await page.reload()
  await page.getByRole('button', { name: 'Connect one' }).click()
  await page.getByLabel('Address').fill('http://127.0.0.1:9')
  await page.getByRole('button', { name: 'Connect', exact: true }).click()
  // An empty error element would match as well, so it must hold at least one letter.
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
