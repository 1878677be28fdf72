import { expect } from 'vitest'
import { phone, test } from './support/app'
import { isConnected } from './support/talk'

test.override({ settings: { TEST_SIGN_IN: 'on' } })

interface Wrapper {
  /** What the page has asked of the Android app. */
  asked: string[]
  VexoraAndroid: object
  VexoraNetwork: object
  network: object
  VexoraAndroidNetwork20(report: string): void
  VexoraAuth: {
    connectAccount(provider: string): Promise<object>
    handleCallback(address: string): Promise<object>
  }
}

const online = { hasNetwork: true, hasInternet: true, isCaptive: false }

test('the Android app signs in through the device’s browser, and knows of the network before any request fails', async ({
  newDevice,
}) => {
  const page = await newDevice(phone)
  // The objects that the Android app puts on its pages, before any script of theirs runs.
  await page.addInitScript((network) => {
    const wrapper = self as unknown as Wrapper
    wrapper.asked = []
    wrapper.network = network
    wrapper.VexoraAndroid = { openExternalAuth: (address: string) => wrapper.asked.push(address) }
    wrapper.VexoraNetwork = { getNetworkState: () => JSON.stringify(wrapper.network) }
  }, online)
  await page.goto('/')
  await isConnected(page)
  await page.evaluate(() => (self as unknown as Wrapper).VexoraAuth.connectAccount('google'))
  const address = await page.evaluate(() => (self as unknown as Wrapper).asked[0]!)
  const headers = { 'Content-Type': 'application/x-www-form-urlencoded' }
  const answer = await fetch(address, { method: 'POST', headers, body: 'answer=allow', redirect: 'manual' })
  const finished = await page.evaluate(
    (callback) => (self as unknown as Wrapper).VexoraAuth.handleCallback(callback),
    answer.headers.get('Location')!,
  )
  expect(finished).toMatchObject({ ok: true, account: { email: 'test@google.example' } })
  expect(page.context().pages()).toHaveLength(1)

  const report = (more: object) =>
    page.evaluate(
      (network) => {
        const wrapper = self as unknown as Wrapper
        wrapper.network = network
        wrapper.VexoraAndroidNetwork20(JSON.stringify(network))
      },
      { ...online, ...more },
    )
  const pill = page.locator('#vexoNetPill20')
  await report({ hasInternet: false })
  await expect.poll(() => pill.innerText()).toBe('Connection lost')
  await report({ isCaptive: true })
  await expect.poll(() => pill.innerText()).toBe('Sign in to the network to continue')
  await report({})
  await pill.waitFor({ state: 'hidden' })
})
