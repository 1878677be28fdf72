import { expect } from 'vitest'
import { test } from './support/app'

test('on a train: the app opens from its copy, and says so', async ({ page, expectError }) => {
  expectError(/ERR_INTERNET_DISCONNECTED/)
  await page.goto('/')
  await page.evaluate(() => navigator.serviceWorker.ready)
  await page.waitForFunction(async () => (await caches.keys()).length > 0 && navigator.serviceWorker.controller)
  await page.context().setOffline(true)
  await page.goto('/?from=home')
  await page.getByText("Saved copy — you're offline").waitFor()
  await page.locator('#vexoNetPill20').getByText('Connection lost').waitFor()
  expect(await page.locator('#promptInput').isVisible()).toBe(true)
  await page.locator('#savedCopyDismiss76').click()
  expect(await page.locator('#savedCopyBanner76').isVisible()).toBe(false)
})
