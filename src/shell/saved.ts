/*
 * Declares the fields for signing out, onboarding and the arrangement of sections, merges them
 * into the type of the shared state, and says how each is read.
 */
import { type Fields, off } from '#core/fields'
import { isRecord } from '#core/readers'
import { type Arrangement, normNav105, usualArrangement } from '#rules/sections'

interface Saved {
  signedOut76: boolean
  onboarded20: boolean
  nav105: Arrangement
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  signedOut76: off,
  onboarded20: { stored: 'onboarded', ...off },
  nav105: {
    first: usualArrangement,
    read: (stored) => (isRecord(stored) ? normNav105(stored) : undefined),
    changesByItself: true,
  },
}
