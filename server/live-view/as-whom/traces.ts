import type { BrowserContext, Page } from 'playwright-core'
import { staysWithSite } from '#rules/pages/saved-logins'

/**
 * Whether a site could tell by what it has left in this profile who comes: by a cookie, or by what its pages keep. It hears nothing of that, since
 * an empty page looks in its place. What was left by `others` says nothing.
 */
export async function hasTraces(
  context: BrowserContext,
  addresses: readonly string[],
  others: readonly string[] = [],
): Promise<boolean> {
  const cookies = await context.cookies()
  const isOf = (address: string) => (cookie: { domain: string }) => isToldTo(cookie, address)
  const own = cookies.filter((cookie) => !others.some((other) => isToldTo(cookie, other)))
  if (addresses.some((address) => own.some(isOf(address)))) return true
  return onEmptyPages(context, addresses, (page) => page.evaluate(keepsAnything))
}

/** A script that was made for the user may lie there for years, and nobody can tell of which site. */
export async function emptyCache(context: BrowserContext): Promise<void> {
  const page = await context.newPage()
  try {
    await (await context.newCDPSession(page)).send('Network.clearBrowserCache')
  } finally {
    await page.close()
  }
}

/** All that these sites have left there, be it for the parts above and below them. What is above those `beside` the user is theirs. */
export async function dropTraces(
  context: BrowserContext,
  addresses: readonly string[],
  beside: readonly string[] = [],
): Promise<void> {
  const cookies = await context.cookies()
  const isAbove = ({ domain }: { domain: string }) =>
    beside.some((address) => new URL(address).hostname.endsWith(`.${domain.replace(/^\./, '')}`))
  const left = cookies.filter((cookie) => addresses.some((address) => isToldTo(cookie, address)) && !isAbove(cookie))
  await Promise.all(left.map(({ name, domain, path }) => context.clearCookies({ name, domain, path })))
  await onEmptyPages(context, addresses, async (page) => {
    const session = await context.newCDPSession(page)
    await session.send('Storage.clearDataForOrigin', { origin: new URL(page.url()).origin, storageTypes: kept })
    return false
  })
}

/** All but cookies, of which some may stay. */
const kept = 'file_systems,indexeddb,local_storage,service_workers,cache_storage,storage_buckets'

const isToldTo = ({ domain }: { domain: string }, address: string) => staysWithSite(domain.replace(/^\./, ''), address)

/** Until there is something. */
async function onEmptyPages(
  context: BrowserContext,
  addresses: readonly string[],
  look: (page: Page) => Promise<boolean>,
): Promise<boolean> {
  const page = await context.newPage()
  try {
    const session = await context.newCDPSession(page)
    await session.send('Network.enable')
    await session.send('Network.setBypassServiceWorker', { bypass: true })
    await page.route('**/*', (route) => route.fulfill({ contentType: 'text/html', body: emptyPage }))
    for (const address of addresses) {
      await page.goto(address)
      if (await look(page)) return true
    }
    return false
  } finally {
    await page.close()
  }
}

/** Without a picture of its own, the site would be asked for one. */
const emptyPage = '<link rel="icon" href="data:,">'

/** Runs in that page. What answers in the place of its site knows them, too. */
const keepsAnything = async () =>
  localStorage.length > 0 ||
  (await indexedDB.databases()).length > 0 ||
  ((await navigator.serviceWorker?.getRegistrations()) ?? []).length > 0
