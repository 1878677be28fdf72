import type { Page, Request } from 'playwright-core'

/** In milliseconds. What a page is made of has come by then, as a rule. */
const patience = 1000

/**
 * Whether a site goes on answering something, or waits until there is news. Its page could end that at any moment. What is held doesn't count, since its site has
 * none of it: `hasLeft` tells which addresses were let out.
 */
export function followAnswers(page: Page, hasLeft: (url: string) => boolean): () => boolean {
  const coming = new Map<Request, number>()
  const end = (request: Request) => void coming.delete(request)
  page.on('request', (request) => void coming.set(request, Date.now()))
  page.on('requestfinished', end)
  page.on('requestfailed', end)
  const isStream = (request: Request) => request.resourceType() === 'eventsource'
  return () =>
    [...coming].some(
      ([request, at]) =>
        (isStream(request) || Date.now() - at > patience) && hasLeft(request.url().replace(/#.*/s, '')),
    )
}
