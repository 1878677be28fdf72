import { isUsable } from '#connectors/records'
import { nowDoes } from '#models/abilities'
import { services, servicesWith } from '#rules/services'

/** Where something can be changed by talking. Their tables are loaded once one is meant. */
export const changeable = servicesWith(({ isChanged }) => isChanged)

/** Outlook's services have one sign-in. */
export const isConnected = (id: string): boolean => isUsable(id.replace(/^outlook-.*/, 'outlook'))

/** All that are connected. */
export const allToChange = (): string[] => changeable.flatMap(({ id }) => (isConnected(id) ? id : []))

/** Those that are there to hold plans. */
export const calendars = (): string[] => allToChange().filter((id) => services[id]!.keeps === 'calendar')

// Said here, since the first screen does without the table of services.
nowDoes(
  'calendars',
  () => calendars().length > 0,
  'The app enters, moves and deletes events in the connected calendar when the user orders it, after they have seen the change.',
)
