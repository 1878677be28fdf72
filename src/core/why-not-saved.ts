import { late } from '#core/late'
import { repaint } from '#core/shows'
import { session } from '#core/state'

/** Why nothing is saved: the stored state must not be overwritten before the user has chosen what to do. */
export type Hold = 'unreadable' | 'newer'

let hold: Hold | null = null

export function savingHeld(): Hold | null {
  return hold
}

export function holdSaving(reason: Hold | null): void {
  hold = reason
  if (reason) late.showSavingHeld?.(reason)
}

/** Replaced in tests, where there is no page to load. */
export const page: { reload(): void } = { reload: () => location.reload() }

/** Another state has taken the place of this one. Nothing may be written over it until the page has loaded it. */
export function beginAnew(): void {
  session.resetting76 = true
  page.reload()
}

/** By the ids of the chats and the names of the fields that another tab has changed. */
type Taker = (changed: ReadonlySet<string>) => void

const takers: Taker[] = []

/** For whoever does more about a change of another tab than show it. */
export function whenTakenOver(take: Taker): void {
  takers.push(take)
}

export function tellTakenOver(changed: ReadonlySet<string>): void {
  if (changed.size === 0) return
  for (const take of takers) take(changed)
  repaint()
  late.scheduleSync76?.()
}
