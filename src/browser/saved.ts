import { emptyText, type Fields, words } from '#core/fields'
import { isRecord, text } from '#core/readers'

interface Saved {
  myChromeExtId19: string
  browserProfile77: string
  browserProfiles107: string[]
  /** The saved part of the browser and connection status, which the browser room gives and takes. */
  agentStatus: unknown
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  myChromeExtId19: { ...emptyText, reset: true },
  browserProfile77: { first: () => 'shared', read: text },
  browserProfiles107: { ...words, first: () => ['shared'] },
  agentStatus: {
    first: () => null,
    read: (value) => (isRecord(value) ? value : undefined),
    changesByItself: true,
  },
}
