import { NotLoaded } from '#core/late'
import { notify20 } from '#kit/notices'

/** Whoever pressed something is told why nothing follows, where the caller doesn't say it in better words. */
export function tellOfMissingParts(): void {
  window.addEventListener('unhandledrejection', (event) => {
    if (!(event.reason instanceof NotLoaded)) return
    event.preventDefault()
    notify20('fail', 'This part of Vexora could not be loaded. Check your connection, then reload the page.')
  })
}
