import type { CDPSession } from 'playwright-core'

/** In milliseconds: by then whoever knows the page holds it. */
const patience = 30_000

/**
 * What a site has left in the browser to answer in its place knows the user, and asks nobody. A page that opens an empty window and leads it on at once
 * would be there before anybody could hold that. So while it is on, each new window waits until nothing answers in the place of a site.
 */
export function holdNewWindows(session: CDPSession): (isOn: boolean) => Promise<void> {
  let isHeld = false
  async function reachSites(targetId: string): Promise<void> {
    const { sessionId } = await session.send('Target.attachToTarget', { targetId })
    const tell = (method: string, params = {}) =>
      session.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify({ id: 1, method, params }) })
    await tell('Network.enable')
    await tell('Network.setBypassServiceWorker', { bypass: true })
    setTimeout(() => letGo(sessionId), patience).unref()
  }
  const letGo = (sessionId: string) => session.send('Target.detachFromTarget', { sessionId }).catch(() => undefined)
  session.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
    if (!waitingForDebugger) return
    // It may have closed already.
    void reachSites(targetInfo.targetId)
      .catch(() => undefined)
      .then(() => letGo(sessionId))
  })
  return async (isOn) => {
    if (isOn === isHeld) return
    isHeld = isOn
    const which = isOn && { filter: [{ type: 'page' }] }
    await session.send('Target.setAutoAttach', {
      autoAttach: isOn,
      waitForDebuggerOnStart: isOn,
      flatten: true,
      ...which,
    })
  }
}
