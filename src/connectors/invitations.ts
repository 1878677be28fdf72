import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

type Event = Record<string, unknown>

const invitedIn = ({ attendees }: Event) =>
  listOf(attendees)
    .map(recordOf)
    .find(({ self }) => self === true)

const responseTo = (event: Event) =>
  invitedIn(event)?.responseStatus ??
  recordOf(event.responseStatus).response ??
  (isForGroup(event) ? 'needsAction' : undefined)

/** “Everybody in the house” was invited, and nobody has asked the user themselves. */
function isForGroup({ organizer, attendees }: Event): boolean {
  const { email, self } = recordOf(organizer)
  return textOf(email) !== '' && self !== true && listOf(attendees).length > 0
}

/**
 * Who has put an event into the user's calendar by inviting them, and may change it at any time. That may be anybody, under any name, so it is
 * told by the address.
 */
export function inviterOf(event: Event): string {
  const { email, displayName, emailAddress } = recordOf(event.organizer)
  const { address, name } = recordOf(emailAddress)
  const isInvited = ['needsAction', 'notResponded', 'accepted', 'tentative', 'tentativelyAccepted'].includes(
    textOf(responseTo(event)),
  )
  return isInvited && email !== invitedIn(event)?.email ? textOf(email || address || displayName || name) : ''
}

/** As long as the user hasn't answered, it is no plan of theirs. */
export const unansweredFrom = (event: Event): string =>
  ['needsAction', 'notResponded'].includes(textOf(responseTo(event))) ? inviterOf(event) : ''

/** "2027-01-01 10:30", or the day alone. */
export function timeOfEvent(time: unknown): string {
  const { dateTime, date } = recordOf(time)
  return textOf(dateTime ?? date)
    .slice(0, 16)
    .replace('T', ' ')
}
