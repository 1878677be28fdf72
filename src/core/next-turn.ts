/** Lets the page answer its user in between. Nobody types into a hidden one, where timers are slow. */
export function nextTurn(): Promise<void> {
  if (document.hidden) return Promise.resolve()
  return new Promise((go) => {
    setTimeout(go)
  })
}

/**
 * The same for work that nobody waits for: what the user has just done is on the screen before it. Whoever goes on typing
 * holds up hundreds of such pieces by a few seconds, not by minutes.
 */
export function nextQuietTurn(): Promise<void> {
  if (document.hidden || typeof requestIdleCallback === 'undefined') return nextTurn()
  return new Promise((go) => {
    requestIdleCallback(() => go(), { timeout: 50 })
  })
}
