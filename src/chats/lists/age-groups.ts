import { DAY_MS } from '#rules/time/calendar'

const ages: [days: number, name: string][] = [
  [1, 'Today'],
  [2, 'Yesterday'],
  [8, 'Last 7 days'],
]

const longAgo = 10 * DAY_MS

/** The heading under which a list shows what was last touched then: by the days of the calendar, not by hours. */
export function ageGroup(time: number, now: number = Date.now()): string {
  // Most chats of a long list are old, and a look at the calendar for each of them would hold up the start.
  if (now - time > longAgo) return 'Earlier'
  // A day on which the clocks change is an hour longer or shorter.
  const days = Math.round((startOfDay(now) - startOfDay(time || 0)) / DAY_MS)
  return ages.find(([end]) => days < end)?.[1] ?? 'Earlier'
}

function startOfDay(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0)
}
