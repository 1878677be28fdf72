import type { BrowserContext } from 'playwright-core'
import { staysWithSite } from '#rules/pages/saved-logins'

/**
 * Whether a site could tell by what it has left in this profile who comes: by a cookie, or by what its pages keep. It hears nothing of that, since
 * an empty page looks in its place.
 */
export async function hasTraces(context: BrowserContext, addresses: readonly string[]): Promise<boolean> {
  const cookies = await context.cookies()
  const isToldTo = (address: string) => cookies.some(({ domain }) => staysWithSite(domain.replace(/^\./, ''), address))
  if (addresses.some(isToldTo)) return true
  const page = await context.newPage()
  try {
    const session = await context.newCDPSession(page)
    await session.send('Network.enable')
    await session.send('Network.setBypassServiceWorker', { bypass: true })
    await page.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body: emptyPage }))
    for (const address of addresses) {
      await page.goto(address)
      if (await page.evaluate(keepsAnything)) return true
    }
    return false
  } finally {
    await page.close()
  }
}

/** Without a picture of its own, the site would be asked for one. */
const emptyPage = '<link rel="icon" href="data:,">'

/** Runs in that page. */
const keepsAnything = async () => localStorage.length > 0 || (await indexedDB.databases()).length > 0
