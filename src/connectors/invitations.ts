import { listOf, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

/**
 * Who has put an event into the user's calendar by inviting them, as long as they haven't answered. That may be anybody, under any name, so it
 * is told by the address.
 */
export function unansweredFrom({ attendees, organizer, responseStatus }: Record<string, unknown>): string {
  const invited = listOf(attendees)
    .map(recordOf)
    .find(({ self }) => self === true)
  const isOpen = invited?.responseStatus === 'needsAction' || recordOf(responseStatus).response === 'notResponded'
  const { email, displayName, emailAddress } = recordOf(organizer)
  const { address, name } = recordOf(emailAddress)
  return isOpen && email !== invited?.email ? textOf(email || address || displayName || name) : ''
}
