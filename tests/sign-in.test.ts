/*
 * Follows a sign-in with the test provider through its popup, once allowed and once refused. The
 * first tab collects the account events in window.heard, which the tests read from outside, while
 * connect hands back the popup so that each test can press its own button.
 */
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { VexoraAuth } from '#relay/sign-in'
import { test } from './support/app'

/**
 * Makes the page's globals known to the callbacks that run inside evaluate.
 */
declare global {
  interface Window {
    VexoraAuth: typeof VexoraAuth
    heard: string[]
  }
}

test.override({ settings: { TEST_SIGN_IN: 'on' } })

/** As the Connect button of a service does. Answers the window in which the provider asks. */
async function connect(page: Page): Promise<Page> {
  await page.goto('/')
  await page.locator('#splash').waitFor({ state: 'detached' })
  // Awaited from before the call that opens the window, so the event cannot slip by.
  const opened = page.waitForEvent('popup')
  await page.evaluate(() => {
    // The listeners stand before connectAccount is called, so its first note is heard too. The
    // list lives in this window and would be lost if the tab were loaded again.
    window.heard = []
    const hear = (event: Event) => window.heard.push(JSON.stringify((event as CustomEvent).detail))
    document.addEventListener('vexora:account-connected', hear)
    document.addEventListener('vexora:auth-note', hear)
    return window.VexoraAuth.connectAccount('google', { service: 'gmail', scopeLevel: 'read' })
  })
  const provider = await opened
  await provider.getByRole('heading', { name: 'Test sign-in for Google' }).waitFor()
  return provider
}

const heard = (page: Page) => page.evaluate(() => window.heard.join('\n'))

test('a sign-in goes through a window of its own and ends in the tab that began it', async ({ page }) => {
  const provider = await connect(page)
  await expect
    .poll(() => heard(page))
    .toContain('Google will ask you to allow: see your name and e-mail address; search and read your mail')
  await provider.getByRole('button', { name: 'Allow' }).click()
  await expect.poll(() => heard(page)).toContain('"email":"test@google.example"')
  // The other tab is a Vexora like any other, and a reload there tries nothing again.
  await provider.locator('#promptInput').waitFor()
  // No code or state may be left in the address.
  await expect.poll(() => new URL(provider.url()).pathname + new URL(provider.url()).search).toBe('/')
  await expect.poll(() => page.evaluate(() => localStorage.getItem('vexora_auth_pending_v1'))).toBe(null)
})

test('a refused sign-in connects nothing', async ({ page }) => {
  const provider = await connect(page)
  await provider.getByRole('button', { name: 'Refuse' }).click()
  await provider.locator('#promptInput').waitFor()
  // Once the pending entry is gone the refusal has been dealt with, so the missing e-mail below is
  // not merely late.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('vexora_auth_pending_v1'))).toBe(null)
  expect(await heard(page)).not.toContain('email')
})
