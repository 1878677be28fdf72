import { isLookedAt } from '#core/looked-at'
import { userZone } from '#core/zone'
import { isPlace } from '#rules/time/calendar'
import { isOnce, nextFire, type StoredRule } from '#rules/time/schedule'
import { type Reminder, schedulerMirrorRead20, schedulerMirrorUpdate20 } from '#schedule/reminders-here'

/**
 * "Every day at 7:10" is what the clock on the wall shows, so what repeats goes along when the user travels or moves. They
 * are where the device is that they look at; one left at home knows nothing of it.
 */
export function isElsewhere(zone: string | undefined, rule: StoredRule | null | undefined): boolean {
  const here = userZone()
  return zone !== here && !isOnce(rule) && isPlace(here) && isLookedAt()
}

/** Gives the copies on this device their times here. True when the relay has to be told as well. */
export function comeAlong(): boolean {
  const moved = schedulerMirrorRead20().filter(({ tz, rule, done }) => !done && isElsewhere(tz, rule))
  for (const entry of moved) schedulerMirrorUpdate20(entry.localId, timesHere(entry))
  return moved.length > 0
}

/** What has come already, and is still to be told, stays as it is. */
function timesHere({ rule, nextTs }: Reminder): Partial<Reminder> {
  const tz = userZone()
  const isToCome = nextTs && nextTs > Date.now()
  return { tz, ...(isToCome && { nextTs: nextFire(rule, Date.now(), tz) }) }
}
