import { connState76 } from '#connectors/records'
import { type Across, servicesWith } from '#rules/services'

declare module '#core/records' {
  interface Message {
    /** What an answer has told from all services: "And yesterday?" goes on from there. */
    across?: Across
  }
}

/** Whether something is connected that knows of it. How each is asked stands in `messages-plans-figures.ts`, loaded once one is. */
export const isKnown = (kind: Across): boolean =>
  servicesWith(({ tells }) => tells?.includes(kind)).some(({ id }) => connState76(id) === 'connected')
