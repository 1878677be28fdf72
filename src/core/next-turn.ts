/** Lets the page answer its user in between. Nobody types into a hidden one, where timers are slow. */
export function nextTurn(): Promise<void> {
  if (document.hidden) return Promise.resolve()
  return new Promise((go) => {
    setTimeout(go)
  })
}
