import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, type Page, type Worker } from 'playwright-core'
import { inject } from 'vitest'
// @ts-expect-error a plain script without types
import { buildExtension } from '../../scripts/build-extension.mjs'
import { desktop, patience } from './app'
import { fewerProcesses } from './fewer-processes'

/** The Chrome of a user, with the extension in it. */
export interface OwnChrome {
  context: BrowserContext
  extensionId: string
  /** As the user does in the extension's popup, while the page in front stays there. */
  press(button: string): Promise<void>
  worker(): Promise<Worker>
  /** As when Chrome has a newer one: it begins anew, and knows nothing of before. */
  renewExtension(): Promise<void>
  close(): Promise<void>
}

let extension: Promise<string> | undefined

/** To build it takes longer than most that is done with it. It goes with the folder for all temporary files. */
async function builtExtension(): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'vexora-extension-'))
  await buildExtension(folder)
  return folder
}

/** Names of the web lead to this port, as in `OutsideWorld`. */
export async function openOwnChrome(webPort?: number, flags: readonly string[] = []): Promise<OwnChrome> {
  const folder = mkdtempSync(join(tmpdir(), 'vexora-chrome-'))
  extension ??= builtExtension()
  const context = await chromium.launchPersistentContext(folder, {
    ...desktop,
    reducedMotion: 'reduce',
    executablePath: inject('chromium'),
    ignoreDefaultArgs: ['--disable-extensions'],
    args: [
      `--disable-extensions-except=${await extension}`,
      `--load-extension=${await extension}`,
      fewerProcesses,
      ...flags,
      ...(webPort
        ? [`--host-resolver-rules=MAP *.example 127.0.0.1:${webPort},MAP example.com 127.0.0.1:${webPort}`]
        : []),
    ],
  })
  context.setDefaultTimeout(patience)
  const isOfExtension = (one: Worker) => one.url().startsWith('chrome-extension:')
  const worker = async () =>
    context.serviceWorkers().find(isOfExtension) ?? (await context.waitForEvent('serviceworker', isOfExtension))
  const extensionId = new URL((await worker()).url()).host
  return {
    context,
    extensionId,
    worker,
    async renewExtension() {
      const page = await context.newPage()
      await page.goto('chrome://extensions')
      // Else Chrome switches off what doesn't come from its store.
      await page.evaluate('chrome.developerPrivate.updateProfileConfiguration({ inDeveloperMode: true })')
      await page.close()
      const renewed = context.waitForEvent('serviceworker', isOfExtension)
      await (await worker()).evaluate('void setTimeout(() => chrome.runtime.reload())')
      await renewed
    },
    async press(button) {
      const opened = context.waitForEvent('page')
      await (await worker()).evaluate(() => {
        const { tabs } = (globalThis as unknown as { chrome: { tabs: { create(tab: object): void } } }).chrome
        tabs.create({ url: 'popup.html', active: false })
      })
      const popup = await opened
      const control = popup.getByRole('button', { name: button, exact: true })
      await control.click()
      await control.waitFor({ state: 'hidden' })
      await popup.close()
    },
    async close() {
      await context.close()
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export type { Page }
