import { NotLoaded } from '#core/late'
import { notify20 } from '#kit/notices'

/** Whoever pressed something is told why nothing follows, where the caller doesn't say it in better words. */
export function tellOfMissingParts(): void {
  // The build's loader tells of each part that did not come.
  const missing = new WeakSet<Error>()
  window.addEventListener('vite:preloadError', ({ payload }) => missing.add(payload))
  window.addEventListener('unhandledrejection', (event) => {
    if (!(event.reason instanceof NotLoaded) && !missing.has(event.reason)) return
    event.preventDefault()
    notify20('fail', 'This part of Vexora could not be loaded. Check your connection, then reload the page.')
  })
}
