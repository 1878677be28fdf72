import type { Page, Request } from 'playwright-core'

/** In milliseconds. What a page is made of has come by then, as a rule. */
const patience = 1000

/** Whether a site goes on answering something, as it does that sends its news bit by bit. The page could end that at any moment. */
export function followAnswers(page: Page): () => boolean {
  const coming = new Map<Request, number>()
  const end = (request: Request) => void coming.delete(request)
  // Many a request is held, and its site has none of it.
  page.on('response', (response) => void coming.set(response.request(), Date.now()))
  page.on('requestfinished', end)
  page.on('requestfailed', end)
  const isStream = (request: Request) => request.resourceType() === 'eventsource'
  return () => [...coming].some(([request, at]) => isStream(request) || Date.now() - at > patience)
}
