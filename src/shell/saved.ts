import { type Fields, off } from '#core/fields'

interface Saved {
  signedOut76: boolean
  onboarded20: boolean
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  signedOut76: off,
  onboarded20: { stored: 'onboarded', ...off },
}
