import { readDevice } from '#core/device-store'
import { guard } from '#core/guard'
import type { Chat } from '#core/records'
import { describeTask } from '#rules/time/schedule'
import type { TaskRow } from '#rules/wire/task-routes'
import { deliver } from '#schedule/deliver'
import { leastPause } from '#schedule/idle-times'
import { idOf, isPaused, type Reminder, schedulerMirrorRead20 } from '#schedule/reminders-here'
import { type Firing, isTold } from '#schedule/what-is-due'

/**
 * What has no hour: only the app knows when it was opened, and for how long the user has been quiet. So the clock of the
 * relay never fires these, and they pass the same gates as everything else.
 */

const MINUTE_MS = 60_000
const shortestQuiet = 10_000

const isWaiting = (kind: string) => (entry: Reminder) =>
  entry.rule?.kind === kind && !entry.done && !entry.delivered && !isPaused(entry)

/** Nobody but this device tells them, so the relay isn't asked who does. */
function firingOf(entry: Reminder, firedAt: number): Firing {
  const { kind = '', text, name, chatId } = entry
  const about = { id: idOf(entry), kind, text: text || name || '', chatId: chatId ?? '' }
  return { ...about, firedAt, entry, isRelayThere: false }
}

const startKey = 'vexora-app-start20'

/** The same while this tab is open, also after it was loaded anew. */
function appStart(): number {
  const now = Date.now()
  const read = () => {
    const start = Number(sessionStorage.getItem(startKey)) || now
    sessionStorage.setItem(startKey, String(start))
    return start
  }
  return guard('Remembering when the app was opened', read, now)
}

/** Rules of a paired device are told here once for each time that this tab is opened. */
let hasReadList = false

/** `listed`: all tasks, when the relay has just told them. */
export async function schedulerStartupCheck20(chat: Chat, listed: readonly TaskRow[] | null): Promise<void> {
  const start = appStart()
  // One that was made since then begins with the next start.
  const own = schedulerMirrorRead20().filter((entry) => isWaiting('startup')(entry) && (entry.createdAt ?? 0) < start)
  const firings = own.map((entry) => firingOf(entry, start))
  if (listed && !hasReadList) firings.push(...ofOthers(listed, start))
  hasReadList ||= listed !== null
  for (const firing of firings) {
    if (!isTold(firing, chat)) await guard('Telling a routine of the start', () => deliver(firing, chat), undefined)
  }
}

function ofOthers(tasks: readonly TaskRow[], firedAt: number): Firing[] {
  const known = new Set(schedulerMirrorRead20().map(idOf))
  const rows = tasks.filter(
    (row) => row.on && row.description === describeTask({ kind: 'startup' }) && !known.has(row.id),
  )
  return rows.map(({ id, kind, textPreview, name, chatId }) => {
    return { id, kind, text: textPreview || name, chatId, firedAt, entry: null, isRelayThere: false }
  })
}

/** Once in each time of quiet, or as often as the routine says. */
export async function schedulerIdleCheck20(chat: Chat): Promise<void> {
  const now = Date.now()
  const active = Number(readDevice('vexora-last-active20', (kept) => kept)) || 0
  if (!active || now - active < shortestQuiet) return
  for (const entry of schedulerMirrorRead20().filter(isWaiting('idle'))) {
    const { after_minutes, at_most_every_minutes } = entry.rule!
    const [after, pause] = [after_minutes, at_most_every_minutes].map((minutes) => (Number(minutes) || 0) * MINUTE_MS)
    if (!after || now - active < after) continue
    const last = entry.postedFiredAt20 ?? 0
    // The moment that was meant, so that one which is held back stays the same firing.
    const next = last <= active ? active + after : last + (pause || Number.POSITIVE_INFINITY)
    const firedAt = Math.max(next, last + (pause || leastPause * MINUTE_MS))
    if (firedAt <= now) await guard('Telling an idle routine', () => deliver(firingOf(entry, firedAt), chat), undefined)
  }
}
