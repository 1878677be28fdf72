import { state } from '#core/state'
import { validateZone } from '#rules/blob'

/** The zone of reminders, routines and prompts: the user's choice, else the device's own. */
export function userZone(): string {
  for (const zone of [state.longTerm.tz, Intl.DateTimeFormat().resolvedOptions().timeZone]) {
    const checked = validateZone(zone)
    if (checked.ok) return checked.zone
  }
  return 'Africa/Nairobi'
}
