import { expect } from 'vitest'
import { phone, test } from './support/app'
import { obstacles } from './support/obstacles'
import { answer, asksFor } from './support/talk'

test.override({ settings: { TEST_SIGN_IN: 'on' } })

test('a service is connected at its own sign-in, and signed out again', async ({ newDevice }) => {
  const page = await newDevice(phone)
  await page.goto('/')
  await page.locator('#menuBtn').tap()
  await page.locator('#drawerSettings176').tap()
  await page.locator('#connectorsRow').tap()
  await page.locator('#connectorSearch').fill('gmail')
  const row = page.locator('#connCatalog76 [data-press="open"]')
  await expect.poll(() => row.allInnerTexts()).toEqual([expect.stringContaining('Gmail')])
  expect(await obstacles(page)).toEqual([])

  const opened = page.waitForEvent('popup')
  await row.tap()
  const provider = await opened
  await row.filter({ hasText: 'Continue' }).waitFor()
  await provider.getByRole('button', { name: 'Allow' }).click()
  await row.filter({ hasText: 'Connected' }).tap()
  const detail = page.locator('#connDetail76')
  await detail.getByText('test@google.example').waitFor()
  expect(await obstacles(page)).toEqual([])

  const signOut = detail.getByRole('button', { name: 'Disconnect', exact: true })
  await signOut.tap()
  await detail.getByText('Disconnect Gmail? This signs it out of Vexora.').waitFor()
  await signOut.tap()
  await row.filter({ hasText: 'Connect' }).filter({ hasNotText: 'Connected' }).waitFor()
})

test('a mail that needs a further permission waits for it, and is then asked about where the user is', async ({
  newDevice,
  models,
}) => {
  const page = await newDevice(phone)
  await page.goto('/')
  await page.locator('#menuBtn').tap()
  await page.locator('#drawerSettings176').tap()
  await page.locator('#connectorsRow').tap()
  await page.locator('#connectorSearch').fill('gmail')
  const row = page.locator('#connCatalog76 [data-press="open"]')
  const asked = page.waitForEvent('popup')
  await row.tap()
  const first = await asked
  await first.getByRole('button', { name: 'Allow' }).click()
  await row.filter({ hasText: 'Connected' }).waitFor()
  await first.close()

  models.when(asksFor('Mail ben@lake.example hello'), '```mail\nsend | ben@lake.example | Hello Ben.\n```')
  await page.goto('/')
  await page.locator('#promptInput').fill('Mail ben@lake.example hello')
  await page.locator('#sendBtn').tap()
  const again = page.waitForEvent('popup')
  await page.getByRole('button', { name: 'Add access' }).tap()
  const provider = await again
  await provider.getByRole('button', { name: 'Allow' }).click()
  await answer(provider, 'Send this mail?')
  // The user may have gone back to the tab in which it was ordered.
  await page.getByRole('button', { name: 'Don’t send' }).tap()
  await answer(provider, 'Not sent.')
  await answer(page, 'Not sent.')
})
