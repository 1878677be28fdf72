import { state } from '#core/state'
import { deviceZone } from '#rules/time/calendar'
import { validateZone } from '#rules/time/valid-zone'

/** The zone of reminders, routines and prompts: the user's choice, else the device's own. */
export function userZone(): string {
  const chosen = validateZone(state.longTerm.tz)
  return chosen.ok ? chosen.zone : deviceZone()
}
