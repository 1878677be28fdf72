import { type Fields, rows } from '#core/fields'
import type { FinishedBuild } from '#core/records'

interface Saved {
  jobShelf20: FinishedBuild[]
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  jobShelf20: { ...rows, reset: true },
}
