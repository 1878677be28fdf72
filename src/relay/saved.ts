import type { Fields } from '#core/fields'
import { text } from '#core/readers'

interface Saved {
  /** "auto", "worker" (the relay alone) or the address of one node. */
  nodeOverride129: string
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  nodeOverride129: { first: () => 'auto', read: text },
}
