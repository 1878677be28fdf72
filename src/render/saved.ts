/*
 * Extends `State` by `widgets104`, which keeps widget states under string keys, and describes that
 * field for storage.
 */
import { type Fields, record } from '#core/fields'
import type { WidgetState } from '#core/records'

interface Saved {
  widgets104: { states: Record<string, WidgetState> }
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  widgets104: record({ states: {} }),
}
