/*
 * Opens a Chrome with the extension, serves it one small page on a free local port, and puts a
 * `chrome` into this process whose `sendMessage` goes through that page to the real extension. The
 * answer comes back by way of `page.evaluate`. The globals are replaced only once the page is open
 * and Connect has been pressed, and what is returned closes Chrome first, then the server.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { vi } from 'vitest'
import { state } from '#core/state'
import type { BrowserApp } from './browser-app'
import { openOwnChrome } from './own-chrome'

/** Tasks of this process work in a real Chrome with the extension, which a page there speaks to for them. Gives what ends it. */
export async function useOwnChrome({ world }: Pick<BrowserApp, 'world'>): Promise<() => Promise<void>> {
  const chrome = await openOwnChrome(Number(world.settings.OUTSIDE_PORT))
  const server = createServer((_, answer) => void answer.setHeader('Content-Type', 'text/html').end('<h1>Vexora</h1>'))
  await new Promise<void>((go) => server.listen(0, '127.0.0.1', go))
  const page = await chrome.context.newPage()
  await page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`)
  const send = (message: object) =>
    page.evaluate(
      ([id, message]) =>
        new Promise<unknown>((answer) => {
          const { runtime } = (
            globalThis as unknown as { chrome: { runtime: { sendMessage(...given: unknown[]): void } } }
          ).chrome
          runtime.sendMessage(id, message, answer)
        }),
      [chrome.extensionId, message] as const,
    )
  await send({ type: 'vexora-command', action: 'getStatus', params: {} })
  await chrome.press('Connect')
  // The id given is ignored, since `send` knows that of the extension. A message that fails is
  // heard as `undefined`, so no caller waits for ever on a rejected one.
  const sendMessage = (_: string, message: object, heard: (answer: unknown) => void) =>
    void send(message).then(heard, () => heard(undefined))
  // Phones have no extensions.
  vi.stubGlobal('matchMedia', (query: string) => ({ matches: query.includes('pointer: fine'), addEventListener() {} }))
  vi.stubGlobal('chrome', { runtime: { sendMessage } })
  state.myChromeExtId19 = chrome.extensionId
  return async () => {
    await chrome.close()
    server.close()
  }
}
