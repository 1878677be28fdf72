import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { STORAGE } from '#core/config'
import type { State } from '#core/state'
import { test } from './support/app'
import { savedChat, startWith } from './support/saved-state'

const chats = [
  savedChat('lakes', ['Which lakes are near?', 'Lake Como and Lake Garda.']),
  savedChat('trains', ['When does the train leave?', 'At nine.']),
]

/** A node says so of what nobody has stored yet. */
const noSuchBlob = /status of 404 .*\/history\//

/** As after typing the code of the other device. */
async function pair(page: Page): Promise<void> {
  await page.addInitScript(() => {
    localStorage.setItem('vexora_pair150', 'ABCDEFGH23')
    if (!localStorage.getItem('vexora_nodekey76')) localStorage.setItem('vexora_nodekey76', `dev${Math.random()}`)
  })
}

const saved = (page: Page): Promise<State> =>
  page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? '{}'), STORAGE)

test('a new device is offered the chats of the lost one, and has them after a yes', async ({
  page,
  newDevice,
  expectError,
}) => {
  expectError(noSuchBlob)
  await startWith(page, chats)
  await pair(page)
  await page.goto('/')
  await page.waitForFunction(() => JSON.parse(localStorage.getItem('vexora_sync76') ?? '{}').fullSnapshot170 > 0)

  const other = await newDevice()
  await pair(other)
  await other.goto('/')
  const offer = other.locator('#restoreBanner76')
  await offer.getByText('Found 2 backed-up chat(s) on your server. Restore them onto this device?').waitFor()
  await other.screenshot({ path: '/tmp/look/offer.png' })
  await offer.getByRole('button', { name: 'Restore' }).click()
  await other.getByText('Chat lakes').first().click()
  await other.locator('.message.assistant', { hasText: 'Lake Como and Lake Garda.' }).waitFor()
  expect(Object.keys((await saved(other)).chats)).toEqual(['lakes', 'trains'])
})
