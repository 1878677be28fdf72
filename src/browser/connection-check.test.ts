/*
 * Runs the whole check with both sides replaced by set answers, and compares the joint state, the
 * line for the cloud and the notice that the user gets. The table covers both sides well, one side
 * failing in either place, and both failing. A last test leaves the extension unlinked.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import * as chrome from '#browser/chrome/transport'
import { type BrowserCheck, runBrowserCheck22 } from '#browser/connection-check'
import * as notices from '#kit/notices'
import * as worker from '#relay/live-view'

let told: unknown[]

beforeEach(() => {
  told = []
  vi.spyOn(notices, 'notify20').mockImplementation((...notice: unknown[]) => {
    told = notice
    return null
  })
})

type Answer = object | Error
const passed = 'Browser check passed — My Chrome and Vexora’s browser are both connected.'

// Each row gives a name, Chrome's state, the server's answer or error, then the three results. In
// the second row 37.6 seconds are told as 38, and the joint state is that of the worse side.
test.each<[string, chrome.ChromeState, Answer, BrowserCheck['state'], string, unknown[]]>([
  ['both', 'connected', { limits: {} }, 'connected', 'Browser: available', ['done', passed]],
  [
    'a Chrome that is paused',
    'paused',
    { limits: { usedBrowserTimeSeconds: 37.6 } },
    'disconnected',
    'Browser: available — 38 of 600 seconds used today',
    ['action', expect.stringContaining('one side is connected. My Chrome is paused')],
  ],
  [
    'a server without a browser',
    'connected',
    { browser: { ready: false, reason: 'Install Chromium.' } },
    'error',
    'Browser: Install Chromium.',
    ['action', 'Browser check: one side is connected. Browser: Install Chromium.'],
  ],
  [
    'neither',
    'timeout',
    new Error('timeout'),
    'error',
    expect.stringContaining('Browser: check'),
    [
      'fail',
      expect.stringMatching(/^Browser check failed — My Chrome took too long to answer — try again\. Browser.*\.$/),
    ],
  ],
])('%s', async (_, state, answer, both, cloud, notice) => {
  // Without this, Chrome's side would end as "not configured" before its state was asked for.
  vi.spyOn(chrome, 'isConfigured').mockReturnValue(true)
  vi.spyOn(chrome, 'getConnectionState').mockResolvedValue(state)
  vi.spyOn(worker, 'lvPost5').mockImplementation(async () => {
    if (answer instanceof Error) throw answer
    return answer as never
  })
  const found = await runBrowserCheck22()
  expect([found.state, found.cloud.line, told]).toEqual([both, cloud, notice])
})

// An answer without `browser` or `limits` still counts as connected, so the joint state comes from
// Chrome's side alone.
test('an extension that was never linked is not called connected', async () => {
  vi.spyOn(worker, 'lvPost5').mockResolvedValue({ ok: true })
  expect(await runBrowserCheck22()).toMatchObject({
    state: 'unavailable',
    myChrome: { line: 'My Chrome: not configured' },
  })
})
