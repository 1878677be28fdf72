import { type Fields, off, record } from '#core/fields'
import type { NavStore } from '#core/records'

interface Saved {
  nav105: NavStore
  signedOut76: boolean
  onboarded20: boolean
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  nav105: record({}),
  signedOut76: off,
  onboarded20: { stored: 'onboarded', ...off },
}
