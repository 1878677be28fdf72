/** In milliseconds. */
const every = 20_000

/**
 * Chrome ends this worker after half a minute without work, and a slow model thinks for longer, as does a user who is asked. What was pressed and seen in a tab
 * is known here alone. So as long as somebody works in one, Chrome is asked for something now and then.
 */
export function openWakefulness(askChrome: () => unknown): (tabId: number, isAtWork: boolean) => void {
  const atWork = new Set<number>()
  let beat: ReturnType<typeof setInterval> | undefined
  return (tabId, isAtWork) => {
    if (isAtWork) atWork.add(tabId)
    else atWork.delete(tabId)
    clearInterval(beat)
    if (atWork.size > 0) beat = setInterval(askChrome, every)
  }
}
