import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { expect, inject } from 'vitest'
import { patience, test } from './support/app'
import { savedChat, startWith } from './support/saved-state'
import { answer, ask, saved } from './support/talk'

test('a browser that is killed right after an answer has forgotten nothing', async ({ app, models }) => {
  models.reply('Lake Como.', 'The deep end.')
  const profile = mkdtempSync(join(tmpdir(), 'vexora-profile-'))
  const launch = async () => {
    const options = { executablePath: inject('chromium'), baseURL: app.address }
    const context = await chromium.launchPersistentContext(profile, options)
    context.setDefaultTimeout(patience)
    return context
  }
  const first = await launch()
  const page = await first.newPage()
  await page.goto('/')
  await ask(page, 'Which lakes are near?')
  await answer(page, 'Lake Como.')
  await ask(page, 'Where is it deep?')
  await answer(page, 'The deep end.')
  await expect.poll(async () => (await saved(page)).length).toBe(4)
  const tools = await first.browser()!.newBrowserCDPSession()
  const { processInfo } = await tools.send('SystemInfo.getProcessInfo')
  const gone = first.waitForEvent('close')
  process.kill(processInfo.find(({ type }) => type === 'browser')!.id, 'SIGKILL')
  await gone

  const second = await launch()
  const next = await second.newPage()
  await next.goto('/')
  await next.getByText('Which lakes are near?').first().click()
  for (const text of ['Lake Como.', 'The deep end.']) await answer(next, text)
  await expect.poll(() => next.locator('.message.user').count()).toBe(2)
  await second.close()
  rmSync(profile, { recursive: true, force: true })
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
  await expect.poll(() => saved(page, 'lakes')).toHaveLength(4)
  await expect.poll(key).toBe(before)
  await page.reload()
  await answer(page, 'Lake Como.')
  await answer(page, 'scripted model')
})
