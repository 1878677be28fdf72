import { guard } from '#core/guard'
import { late } from '#core/late'
import { isMainTab } from '#core/main-tab'
import { openChat } from '#core/state'
import { schedulerMirrorRead20 } from '#schedule/mirror'

/** An idle page asks no more often than this. */
const usual = 60_000
const afterStart = 2000

let timer: ReturnType<typeof setTimeout> | undefined
let lookedAt = 0

/** From now on what is due is told: once a minute the relay is asked, and what this device knows of comes to the second. */
export function watchTheClock(): void {
  timer = setTimeout(look, afterStart)
  // Devices that sleep stop all clocks.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible' && Date.now() - lookedAt >= usual) look()
  })
}

/** To be called when something gets another time. */
export function setClock(): void {
  if (!timer) return
  const now = Date.now()
  const times = schedulerMirrorRead20().flatMap(({ nextTs, done }) => (nextTs && nextTs > now && !done ? [nextTs] : []))
  clearTimeout(timer)
  timer = setTimeout(look, Math.max(0, Math.min(lookedAt + usual, ...times) - now))
}

/** The tab that the user looks at tells what is due in its own chat; all others leave it to one among them. */
function look(): void {
  lookedAt = Date.now()
  setClock()
  if (!isMainTab() && document.visibilityState !== 'visible') return
  void guard('Looking for what is due', async () => late.schedulerPoll20?.(openChat()), undefined)
}
