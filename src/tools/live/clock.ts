/*
 * Tells the time at a named place beside the user's own. Both lines and the fact come from a
 * single reading of the device's clock, so they can't differ by a minute.
 */
import { userZone } from '#core/zone'
import { alsoCalledSo, findPlace } from '#tools/live/places'
import { noSuchPlace } from '#tools/live/weather'
import type { ToolAnswer } from '#tools/look-ups'

const clockDown = 'The service that knows the time zones of places could not be reached.'

/** The time at another place: its zone is looked up, the clock is this device's. */
export async function timeAt(city: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const located = await findPlace(city, signal)
  const { place, miss } = located
  if (!place?.zone) {
    // A place without a zone and without a reported miss counts as unknown too. Just a miss for
    // another reason than “nothing” is told as a service that is down.
    const isUnknown = !miss || miss.why === 'nothing'
    return isUnknown
      ? { text: `${noSuchPlace} “${city}”.`, status: 'empty' }
      : { text: clockDown, status: 'unavailable' }
  }
  const now = new Date()
  const options = { dateStyle: 'full', timeStyle: 'short', hourCycle: 'h23' } as const
  const there = now.toLocaleString('en-GB', { ...options, timeZone: place.zone })
  const here = now.toLocaleString('en-GB', { ...options, timeZone: userZone() })
  const text = [`Now in ${place.called}: ${there} (${place.zone})`, `Where the user is: ${here}`, alsoCalledSo(located)]
  return { text: text.filter(Boolean).join('\n'), fact: { kind: 'clock', located, at: now.getTime() } }
}
