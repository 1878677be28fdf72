import { readdirSync } from 'node:fs'
import { createServer, request } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject } from 'vitest'
import { noConnection, test } from './support/app'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, asksFor, isConnected, newChat, saved } from './support/talk'

test.override({ keepsCopy: true })

const pill = (page: Page, text: string) => page.locator('#vexoNetPill20').getByText(text).waitFor()

/** The page looks for the server again whenever the device is online again. */
async function probe(page: Page, times = 1): Promise<void> {
  for (let time = 0; time < times; time += 1) {
    await page.evaluate(() => dispatchEvent(new Event('online')))
    await page.waitForTimeout(100)
  }
}

/** The app lies in a few large files, each with many scripts in it. */
const allParts = () =>
  readdirSync(join(inject('build'), 'page/built')).filter((name) => /^part-[\da-f]+\.txt$/.test(name))
const partsKept = (page: Page): Promise<string[]> =>
  page.evaluate(async () => {
    const [name] = await caches.keys()
    const files = name ? await (await caches.open(name)).keys() : []
    return files.flatMap(({ url }) => (url.includes('/built/part-') ? url : []))
  })

test('the app opens from its copy on a train and on a line that hangs, with all that was never looked at', async ({
  page,
  app,
  expectError,
}) => {
  expectError(noConnection)
  const drawing = savedChat('two', ['Draw it', '```mermaid\ngraph TD; Home-->Lake;\n```'])
  await startWith(page, [savedChat('one', ['Hello', 'Hi']), drawing])
  await page.goto('/')
  await page.evaluate(() => navigator.serviceWorker.ready)
  // Whatever a page asks for wakes the worker, which goes on when it is quiet again.
  await page.evaluate(() => fetch('/').then(() => undefined))
  const isWhole = () =>
    expect.poll(async () => (await partsKept(page)).length, { timeout: 100_000 }).toBe(allParts().length)
  await isWhole()

  // What the connection has kept from the first copy comes with the next visit.
  await page.evaluate(
    async (urls) => {
      const [name] = await caches.keys()
      for (const url of urls) await (await caches.open(name!)).delete(url)
    },
    (await partsKept(page)).filter((_, place, { length }) => place === 0 || place === length - 1),
  )
  // Whatever the page asks for starts the next worker, which looks once what is missing.
  const browser = await page.context().newCDPSession(page)
  await browser.send('ServiceWorker.enable')
  await browser.send('ServiceWorker.stopAllWorkers')
  await page.reload()
  await isWhole()

  await page.context().setOffline(true)
  await page.goto('/?from=home')
  await expect.poll(() => page.locator('#promptInput').isVisible()).toBe(true)
  const banner = page.locator('#savedCopyBanner76')
  await banner.getByText('this is the last saved version').waitFor()
  await page.locator('#vexoNetPill20.is-lost').waitFor({ state: 'hidden' })
  await banner.getByLabel('Dismiss').click()
  await pill(page, 'Connection lost')
  await page.getByText('Chat two').first().click()
  await page.locator('.message.assistant svg', { hasText: 'Lake' }).waitFor()
  await page.locator('#imgInput55').setInputFiles(join(import.meta.dirname, 'support/files/turned.jpg'))
  await page.locator('.tile-view img').waitFor()

  await page.context().setOffline(false)
  await isConnected(page)
  app.freeze()
  await page.goto('/')
  await page.getByText('Chat one').first().click()
  await answer(page, 'Hi')
  await banner.waitFor()
  // The device was online all the time, so the browser tells nothing.
  await app.restart()
  await banner.waitFor({ state: 'detached' })
})

test('a part of the app comes at once, also while the copy still waits for the same one', async ({ page, app }) => {
  const held: string[] = []
  const inBetween = createServer(({ url = '/', method, headers }, given) => {
    if (url.startsWith('/built/') && headers.referer?.endsWith('/sw.js')) return void held.push(url)
    const passedOn = request(new URL(url, app.address), { method, headers }, (answered) => {
      given.writeHead(answered.statusCode!, answered.headers)
      answered.pipe(given)
    })
    passedOn.on('error', () => given.destroy()).end()
  })
  await new Promise<void>((ready) => inBetween.listen(0, '127.0.0.1', ready))
  try {
    await page.goto(`http://127.0.0.1:${(inBetween.address() as AddressInfo).port}/privacy.html`)
    await page.evaluate(() => void navigator.serviceWorker.register('/sw.js'))
    await expect.poll(() => held.length).toBeGreaterThan(0)
    // A browser lets the second one who asks for the same file wait 20 seconds for the first.
    const load = (part: string) => fetch(part, { signal: AbortSignal.timeout(15_000) }).then(({ status }) => status)
    expect(await page.evaluate(load, held[0]!)).toBe(200)
  } finally {
    inBetween.closeAllConnections()
    inBetween.close()
  }
})

test('what is written without a connection or a server is sent once, in its order, when they are back', async ({
  page,
  app,
  models,
  expectError,
}) => {
  expectError(noConnection)
  // The browser looks for a newer worker by itself.
  expectError(/fetching the script/)
  // Two are the same, and each belongs to its own chat.
  const written = { one: 'Which lake is deepest?', two: 'Which lake is deepest?', three: 'Which lake is warmest?' }
  const questions = Object.values(written)
  for (const question of questions) models.when(asksFor(question), `About "${question}"`)
  const chats = Object.keys(written)
  await startWith(
    page,
    chats.map((id) => savedChat(id, ['Hello', 'Hi'])),
  )
  await page.goto('/')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await isConnected(page)
  await page.context().setOffline(true)
  await pill(page, 'Connection lost')
  for (const [chat, question] of Object.entries(written)) {
    await page.getByText(`Chat ${chat}`).first().click()
    await ask(page, question)
    await page.locator('.message.user', { hasText: question }).locator('.send-status').waitFor()
  }
  await page.reload()
  await page.locator('.message.user .send-status').waitFor()

  await page.context().setOffline(false)
  await answer(page, 'About "Which lake is warmest?"')
  for (const [chat, question] of Object.entries(written)) {
    const exchange = ['user: Hello', 'assistant: Hi', `user: ${question}`, `assistant: About "${question}"`]
    await expect.poll(() => saved(page, chat)).toEqual(exchange)
  }
  expect(models.asked.flatMap(({ question }) => questions.find((one) => question.endsWith(one)) ?? [])).toEqual(
    questions,
  )
  const waiting = () => page.evaluate(() => Object.keys(localStorage).filter((key) => key.includes('queue')))
  await expect.poll(waiting).toEqual([])
  // The same where the server is killed and started again.
  models.when(asksFor('Which lake is deepest?'), 'Lake Baikal.')
  await isConnected(page)
  await newChat(page)
  await app.kill()
  await probe(page, 3)
  await pill(page, 'Connection lost')
  for (const text of ['Which lake is deep?', 'And which sea?']) {
    await ask(page, text)
    await page.locator('.message.user', { hasText: text }).locator('.send-status').waitFor()
  }
  // Each of them can still be changed and taken back, not only the last.
  const [first, second] = [page.locator('.message.user').first(), page.locator('.message.user').last()]
  // The latest is shown at the top. Whoever wants an earlier one scrolls up to it.
  await second.hover()
  await page.mouse.wheel(0, -1000)
  await expect.poll(() => page.locator('#chatContainer').evaluate((view) => view.scrollTop)).toBe(0)
  await first.hover()
  await first.locator('[data-edit]').click()
  await first.locator('textarea').fill('Which lake is deepest?')
  await first.locator('[data-edit-send]').click()
  await first.getByText('Which lake is deepest?').waitFor()
  await second.hover()
  await second.locator('[data-del63]').click()
  await page.locator('#confirmOk132').click()
  await expect.poll(() => page.locator('.message.user').count()).toBe(1)
  await app.restart()
  await probe(page)
  await answer(page, 'Lake Baikal.')
  await expect.poll(() => saved(page)).toEqual(['user: Which lake is deepest?', 'assistant: Lake Baikal.'])
})
