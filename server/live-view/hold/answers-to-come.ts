import type { Page, Request } from 'playwright-core'

/** In milliseconds. What a page is made of has come by then, as a rule. */
const patience = 1000

/**
 * Whether a site goes on answering something, or waits until there is news. Its page could end that at any moment. What is held doesn't count, since its site has
 * none of it: as long as no answer has begun, `hasLeft` tells whether one of so many requests to an address was let out.
 */
export function followAnswers(page: Page, hasLeft: (url: string, times: number) => boolean): () => boolean {
  const coming = new Map<Request, number>()
  const answered = new WeakSet<Request>()
  const end = (request: Request) => void coming.delete(request)
  page.on('request', (request) => void coming.set(request, Date.now()))
  page.on('response', (response) => void answered.add(response.request()))
  page.on('requestfinished', end)
  page.on('requestfailed', end)
  const isStream = (request: Request) => request.resourceType() === 'eventsource'
  const addressOf = (request: Request) => request.url().replace(/#.*/s, '')
  const isOut = (request: Request) => {
    const url = addressOf(request)
    return answered.has(request) || hasLeft(url, [...coming.keys()].filter((one) => addressOf(one) === url).length)
  }
  return () => [...coming].some(([request, at]) => (isStream(request) || Date.now() - at > patience) && isOut(request))
}
