import type { Page, Request, Route } from 'playwright-core'

/** False, and nothing has happened, where that would send a form once more: another browser asks first, since it may be an order. */
export async function loadAgain(page: Page, longest: number): Promise<boolean> {
  let first: Request | undefined
  const isForm = () => first !== undefined && first.method() !== 'GET'
  const hold = async (route: Route) => {
    const request = route.request()
    // What the user sends next, while a slow site lets them wait, is no repetition.
    if (request.isNavigationRequest() && request.frame() === page.mainFrame()) first ??= request
    await (request === first && isForm() ? route.abort('aborted') : route.fallback())
  }
  await page.route('**/*', hold)
  try {
    await page.reload({ waitUntil: 'commit', timeout: longest })
  } catch (error) {
    if (!isForm()) throw error
  } finally {
    await page.unroute('**/*', hold)
  }
  return !isForm()
}

/** False where its site has that page only for whoever sends the form. What stands there stays then. */
export async function comesWithoutForm(page: Page, go: () => Promise<unknown>): Promise<boolean> {
  const session = await page.context().newCDPSession(page)
  let isThere = true
  session.on('Fetch.requestPaused', ({ requestId, responseStatusCode: status = 0, responseHeaders = [] }) => {
    const isEmpty =
      status === 200 && responseHeaders.some(({ name, value }) => /^content-length$/i.test(name) && value === '0')
    isThere = status < 400 && !isEmpty
    const answer = isThere
      ? session.send('Fetch.continueRequest', { requestId })
      : session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    answer.catch(() => undefined)
  })
  try {
    await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document', requestStage: 'Response' }] })
    await go()
  } catch (error) {
    if (isThere) throw error
  } finally {
    await session.detach().catch(() => undefined)
  }
  return isThere
}

/** The nearest first. */
export async function historyOf(page: Page, by: -1 | 1): Promise<string[]> {
  const session = await page.context().newCDPSession(page)
  try {
    const { currentIndex, entries } = await session.send('Page.getNavigationHistory')
    const urls = entries.map(({ url }) => url)
    return by < 0 ? urls.slice(0, currentIndex).reverse() : urls.slice(currentIndex + 1)
  } finally {
    session.detach().catch(() => undefined)
  }
}
