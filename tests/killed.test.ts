/*
 * Checks that chats, a draft and reminders outlast a browser that dies, and a storage that is
 * emptied. The first test runs a browser on a profile folder that outlives its process: `start`
 * opens it, `kill` ends it without warning, and the next `start` finds what had reached the disk
 * by then. The second test clears the storage under an open page and waits until the page has
 * written its chats and key back.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page } from 'playwright-core'
import { expect, inject, onTestFinished } from 'vitest'
import { fewerFeatures } from '../server/live-view/features'
import { patience, test } from './support/app'
import { keptHere } from './support/kept'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, isConnected, saved } from './support/talk'

/** A browser with a profile of its own, which can be ended as by a crash. */
async function openProfile(address: string) {
  // Made once per call of `openProfile` and not in `start`, so that a second start finds what the
  // first browser wrote.
  const profile = mkdtempSync(join(tmpdir(), 'vexora-profile-'))
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 5 }))
  let context: BrowserContext
  return {
    async start(): Promise<Page> {
      context = await chromium.launchPersistentContext(profile, {
        executablePath: inject('shell'),
        args: [fewerFeatures],
        baseURL: address,
        reducedMotion: 'reduce',
      })
      context.setDefaultTimeout(patience)
      const page = await context.newPage()
      await page.goto('/')
      return page
    },
    async kill(): Promise<void> {
      const tools = await context.browser()!.newBrowserCDPSession()
      const { processInfo } = await tools.send('SystemInfo.getProcessInfo')
      // Listened for before the kill, since the event could otherwise pass unheard. SIGKILL cannot
      // be caught, so the browser gets no chance to write anything out on its way.
      const gone = context.waitForEvent('close')
      process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
      await gone
    },
    close: () => context.close(),
  }
}

test('a browser that is killed has forgotten no answer, no draft, and no reminder that was confirmed without a server', async ({
  app,
  models,
}) => {
  models.reply('Lake Como.', 'The deep end.')
  const browser = await openProfile(app.address)
  let page = await browser.start()
  await ask(page, 'Which lakes are near?')
  await answer(page, 'Lake Como.')
  await ask(page, 'Where is it deep?')
  await answer(page, 'The deep end.')
  await expect.poll(async () => (await saved(page)).length).toBe(4)
  // Typed but not sent. Splitting at a text gives one piece more than it has copies, so the check
  // below waits for at least two copies.
  await page.locator('#promptInput').fill('And the other')
  // The browser itself brings what is in its key-value store to the disk up to a minute late.
  await expect.poll(async () => (await page.evaluate(keptHere)).split('And the other').length).toBeGreaterThan(2)
  await browser.kill()

  page = await browser.start()
  await page.getByText('Which lakes are near?').first().click()
  for (const text of ['Lake Como.', 'The deep end.']) await answer(page, text)
  await expect.poll(() => page.locator('.message.user').count()).toBe(2)
  await expect.poll(() => page.locator('#promptInput').inputValue()).toBe('And the other')

  // `page` is read when this is called, so after a restart it counts in the new browser.
  const reminders = () =>
    page.evaluate(() => Object.keys(localStorage).filter((name) => name.startsWith('vexora-reminder:')).length)
  // The first round kills at once, the second after up to five seconds. The message of the last
  // check names the wait, so that a failure can be repeated.
  for (const [round, wait] of [0, Math.random() * 5000].entries()) {
    await isConnected(page)
    // Whatever it takes has been loaded by then.
    await ask(page, `remind me tomorrow at 9:00 to feed cat ${round}`)
    await answer(page, `Feed cat ${round}`)
    const before = await reminders()
    await app.kill()
    await ask(page, `remind me tomorrow at 12:00 to water plant ${round}`)
    await answer(page, new RegExp(`plant ${round}.*on this device alone`))
    await page.waitForTimeout(wait)
    await browser.kill()
    // The server has to be back first, because `start` loads the page from it.
    await app.restart()
    page = await browser.start()
    await expect.poll(reminders, { message: `killed after ${wait} ms` }).toBe(before + 1)
  }
  await browser.close()
})

test('chats that the browser clears under an open page are put back', async ({ page }) => {
  await startWith(page, [savedChat('lakes', ['Which lakes are near?', 'Lake Como.'])])
  await page.goto('/')
  await ask(page, 'And trains?')
  await answer(page, 'scripted model')
  const key = () => page.evaluate(() => localStorage.getItem('vexora_nodekey76'))
  const before = await key()
  const tools = await page.context().newCDPSession(page)
  await tools.send('Storage.clearDataForOrigin', { origin: new URL(page.url()).origin, storageTypes: 'all' })
  // Two saved messages and the two of the new turn make four.
  await expect.poll(() => saved(page, 'lakes')).toHaveLength(4)
  // The old value has to come back, not a new key.
  await expect.poll(key).toBe(before)
  // After this the answers have to come from storage, not from what the open page still held in
  // memory.
  await page.reload()
  await answer(page, 'Lake Como.')
  await answer(page, 'scripted model')
})
