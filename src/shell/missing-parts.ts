import { NotLoaded } from '#core/late'
import { missingParts } from '#core/missing-parts'
import { notify20 } from '#kit/notices'
import { isProven, takeUpWork } from '#relay/connection'
import { reloadWhenIdle } from '#shell/offline-copy'

const pause = 1000

/** Whoever pressed something is told why nothing follows, where the caller doesn't say it in better words. */
export function tellOfMissingParts(): void {
  // The build's loader tells of each part that did not come.
  const missing = new WeakSet<Error>()
  window.addEventListener('vite:preloadError', ({ payload }) => {
    missing.add(payload)
    const [address] = /https?:\S+\.js/.exec(payload.message) ?? []
    if (address) void loadAgain(address)
  })
  window.addEventListener('unhandledrejection', (event) => {
    if (!(event.reason instanceof NotLoaded) && !missing.has(event.reason)) return
    event.preventDefault()
    notify20('fail', 'This part of Vexora could not be loaded. Check your connection, then reload the page.')
  })
}

/**
 * Many browsers never ask again for a part that once did not come: whatever needs it fails until the page is loaded
 * anew. So it is, once the part can be had. What was sent meanwhile waits, and is taken up then.
 */
async function loadAgain(address: string): Promise<void> {
  if (missingParts.has(address)) return
  missingParts.add(address)
  let found: Response | null = null
  // What a blocker holds back never comes, and must not hold up the rest.
  for (let refused = 0; !found && refused < 10; refused += isProven() ? 1 : 0) {
    await new Promise((resolve) => setTimeout(resolve, pause))
    found = await fetch(address, { method: 'HEAD', cache: 'no-store' }).catch(() => null)
  }
  try {
    // A server that no longer has it would not have it after a reload either.
    if (found?.ok) await import(/* @vite-ignore */ address)
  } catch {
    // Nothing that waits is sent before that, and nobody else tells the user to load the page anew.
    return reloadWhenIdle(undefined, Number.POSITIVE_INFINITY)
  }
  missingParts.delete(address)
  if (missingParts.size === 0 && isProven()) takeUpWork('no_network')
}
