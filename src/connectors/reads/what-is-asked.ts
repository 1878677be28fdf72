import { connState76 } from '#connectors/records'

/** What one question can want to know of all services at once: what others have written, what is due, how things do. */
export type Across = 'messages' | 'plans' | 'figures'

declare module '#core/records' {
  interface Message {
    /** What an answer has told from all services: "And yesterday?" goes on from there. */
    across?: Across
  }
}

/** The tiles that know something of it. How each is asked stands in `messages-plans-figures.ts`, which is loaded once one is. */
export const knownBy = {
  messages: ['gmail', 'outlook', 'facebook', 'instagram', 'github'],
  plans: ['gcal', 'outlook', 'calendly', 'zoom', 'gtasks', 'todoist', 'asana', 'linear', 'hootsuite'],
  figures: ['instagram', 'facebook', 'threads'],
} as const satisfies Record<Across, readonly string[]>

export const isKnown = (kind: Across): boolean => knownBy[kind].some((tile) => connState76(tile) === 'connected')
