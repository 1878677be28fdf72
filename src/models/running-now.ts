import { quietWork } from '#core/in-quiet'
import type { RunningWork } from '#core/running-work'

/** Whoever has one slow model wonders what it is busy with when nobody has asked it anything. */
export function runningNow(): RunningWork[] {
  const work = quietWork()
  if (!work) return []
  const { what, since, stop } = work
  const about = 'In the background'
  return [{ id: `quiet:${since}`, kind: 'quiet', title: what, about, headline: what, startedAt: since, stop }]
}
