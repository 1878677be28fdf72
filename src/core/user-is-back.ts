/** The user looks at this page again: what may have changed meanwhile is looked at too. */
export function whenBack(act: () => unknown): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') act()
  })
}
