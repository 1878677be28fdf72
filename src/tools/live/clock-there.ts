import { type HourElsewhere, hourElsewhere } from '#rules/asks/hour-elsewhere'
import { findPlace } from '#tools/live/places'

/** The clock that an hour was said by, where it isn't the user's own. */
export interface ClockThere extends Pick<HourElsewhere, 'start' | 'end'> {
  place: string
  /** Missing where nobody could tell it. */
  zone?: string
}

/** "At 9 Tokyo time", wherever a time is said: for reminders and routines, calendars and meetings. */
export async function clockThere(text: string): Promise<ClockThere | null> {
  const named = hourElsewhere(text)
  if (!named || named.zone) return named
  const { place, mayBeNone, ...where } = named
  const { place: found } = await findPlace(place)
  if (mayBeNone && !(found && found.people >= largeTown)) return null
  return { ...where, place: found?.name ?? place, ...(found?.zone && { zone: found.zone }) }
}

/** "Lunch" is a village in Italy, and "12 lunch time" is no hour there. */
const largeTown = 100_000
