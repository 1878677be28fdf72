import { guard } from '#core/guard'
import { late } from '#core/late'
import { watchForUser } from '#core/looked-at'
import { isMainTab } from '#core/main-tab'
import { openChat } from '#core/state'
import { whenBack } from '#core/user-is-back'
import { hasPendingJobs, isUnderWay, pendingJobs } from '#schedule/pending-jobs'
import { schedulerMirrorRead20 } from '#schedule/reminders-here'

/** An idle page asks no more often than this. */
const usual = 60_000
/** While work that was given away may be done at any moment. */
const soon = 10_000
const afterStart = 2000

interface Look {
  at: number
  /** When it's looked for again. */
  next(at: number): number
  run(): unknown
}

const reminders: Look = {
  at: 0,
  next(at) {
    const times = schedulerMirrorRead20().flatMap(({ nextTs, done }) => (nextTs && nextTs > at && !done ? nextTs : []))
    return Math.min(at + usual, ...times)
  },
  /** The tab that the user looks at tells what is due in its own chat; all others leave it to one among them. */
  run: () => (isMainTab() || document.visibilityState === 'visible') && late.schedulerPoll20?.(openChat()),
}

const results: Look = {
  at: 0,
  next: (at) => at + (hasPendingJobs() && pendingJobs.all().some(isUnderWay) ? soon : usual),
  run: () => isMainTab() && tendJobs(),
}

/** All of it shares one clock. */
const looks = [reminders, results]

/** Without any there is nothing to ask, and nothing to load. */
export async function tendJobs(): Promise<void> {
  if (!hasPendingJobs()) return
  await (await import('#schedule/background-jobs')).tendJobs()
  setClock()
}

let timer: ReturnType<typeof setTimeout> | undefined

/** From now on what is due is told: once a minute the relay is asked, and what this device knows of comes to the second. */
export function watchTheClock(): void {
  watchForUser()
  timer = setTimeout(look, afterStart)
  // Devices that sleep stop all clocks, and another one may have been used meanwhile.
  whenBack(() => {
    for (const one of looks) one.at = 0
    look()
  })
}

/** To be called when something gets another time. */
export function setClock(): void {
  if (!timer) return
  clearTimeout(timer)
  const next = Math.min(...looks.map(({ at, next }) => next(at)))
  timer = setTimeout(look, Math.max(0, next - Date.now()))
}

function look(): void {
  const now = Date.now()
  const due = looks.filter(({ at, next }) => next(at) <= now)
  for (const one of due) one.at = now
  setClock()
  for (const { run } of due) void guard('Looking for what is due', async () => run(), undefined)
}
