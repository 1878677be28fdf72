import type { Browser, BrowserContext, BrowserContextOptions, Page } from 'playwright-core'

/** Playwright has these for its own tests of components. They take away all that a page has stored and was told. */
interface Reusing extends Browser {
  _newContextForReuse(options: BrowserContextOptions): Promise<BrowserContext>
  _disconnectFromReusedContext(reason: string): Promise<void>
}

/** What they leave as it is. A page that was told any of it serves nobody else. */
const lasting = [
  ...['grantPermissions', 'newCDPSession', 'setExtraHTTPHeaders', 'setGeolocation', 'setHTTPCredentials', 'setOffline'],
] as const

let ready: { context: BrowserContext; options: string } | undefined

/**
 * An empty page that may have served others. Its process still knows the functions of the app, and to compile them anew takes
 * the processor as long as a question and its answer. It knows them by their whole address, so the port has to stay the same.
 */
export async function usedPage(browser: Browser, options: BrowserContextOptions): Promise<Page> {
  const isReady =
    ready?.options === JSON.stringify(options) && ready.context.browser() === browser && !ready.context.isClosed()
  if (!isReady) await makeReady(browser, options)
  const { context } = ready!
  for (const deed of lasting) {
    const own = context[deed] as (...told: unknown[]) => Promise<unknown>
    Object.assign(context, {
      [deed]: (...told: unknown[]) => {
        ready = undefined
        return own.apply(context, told)
      },
    })
  }
  return context.pages()[0] ?? context.newPage()
}

/** While its server still runs, since the next one has the same address. */
export async function giveBack(page: Page): Promise<void> {
  const context = page.context()
  if (ready?.context === context) await makeReady(context.browser()!, JSON.parse(ready.options))
  else await context.close()
}

async function makeReady(browser: Browser, options: BrowserContextOptions): Promise<void> {
  const reusing = browser as Reusing
  await reusing._disconnectFromReusedContext('The journey is over.')
  ready = { context: await reusing._newContextForReuse(options), options: JSON.stringify(options) }
}
