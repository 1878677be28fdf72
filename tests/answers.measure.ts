/*
 * Measures inside the page, with one clock, how long the first piece of a streamed answer takes to
 * become visible text. A wrapped fetch passes the event stream on unchanged and notes the first
 * piece, while a mutation observer notes the first text.
 */
import { measure } from './support/measure'

declare global {
  interface Window {
    arrived: number
    shown: number
  }
}

measure('The first word, from its arrival to the screen', { limit: 50, unit: 'ms' }, async ({ page, models }) => {
  models.when(({ question }) => question.endsWith('Why?'), { text: 'Because of the light.', pace: 300 })
  await page.addInitScript(() => {
    const ask = window.fetch
    window.fetch = async (...request) => {
      const response = await ask(...request)
      if (!response.headers.get('Content-Type')?.startsWith('text/event-stream')) return response
      const noteFirst = new TransformStream({
        transform(piece, stream) {
          window.arrived ??= performance.now()
          stream.enqueue(piece)
        },
      })
      return new Response(response.body!.pipeThrough(noteFirst), response)
    }
    new MutationObserver(() => {
      if (window.shown || !document.querySelector('.stream-text')?.textContent) return
      // A changed document isn't on the screen yet, so the time is taken in the next frame.
      // Several frames may be queued by then, and ??= keeps the earliest.
      requestAnimationFrame(() => {
        window.shown ??= performance.now()
      })
    }).observe(document, { childList: true, characterData: true, subtree: true })
  })
  await page.goto('/', { waitUntil: 'networkidle' })
  await page.locator('#promptInput').fill('Why?')
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => window.shown)
  return page.evaluate(() => window.shown - window.arrived)
})
