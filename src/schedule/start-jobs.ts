/*
 * Takes up waiting work when the app starts and again whenever the connection returns, in the main
 * tab only. Each pass asks the nodes first, then has the clock look for results.
 */
import { guard } from '#core/guard'
import { whenMainTab } from '#core/main-tab'
import { state } from '#core/state'
import { sessionState20 } from '#kit/notices'
import { tendJobs } from '#schedule/clock'
import { hasPendingJobs, pendingJobs } from '#schedule/pending-jobs'

/** The first screen comes first. */
const afterStart = 10_000

/** What was given away goes on by itself; here it's taken up again. The clock looks for it later. */
export function startJobs(): void {
  whenMainTab(() => void tendAll())
  // The setting is read once, at the start, and not again when the delay is over.
  if (state.pushEnabled153) setTimeout(() => whenMainTab(() => void renew()), afterStart)
  window.addEventListener('vexora:reconnected', () => {
    const session = sessionState20()
    // Two separate checks, so an interrupted session can go through reconnecting to active within
    // one event.
    if (session.state === 'interrupted') session.set('reconnecting')
    if (session.state === 'reconnecting') session.set('active')
    whenMainTab(() => void tendAll())
  })
}

async function renew(): Promise<void> {
  await guard('Renewing notifications', async () => (await import('#schedule/push')).renewPush(), undefined)
}

async function tendAll(): Promise<void> {
  if (!hasPendingJobs()) return
  const hasTurns = pendingJobs.all().some(({ type }) => type === 'turn')
  // The module is loaded only when a turn is waiting.
  const watch = async () => hasTurns && (await import('#schedule/node-turns')).syncNodeTurns86()
  await guard('Asking the nodes for answers', watch, undefined)
  await guard('Looking for results', tendJobs, undefined)
}
