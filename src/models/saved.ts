/*
 * Adds the saved model settings to the app's shared state by merging `Saved` into `State`, and
 * tells the value each one starts with and how a stored one is read back.
 */
import { emptyText, type Fields, off } from '#core/fields'
import { count } from '#core/readers'
import { type ProvidersConfig, validateProvidersConfig20 } from '#rules/wire/provider-routes'

interface Saved {
  providersConfig20: ProvidersConfig | null
  customEndpoint85: string
  customModelName85: string
  customKeySaved85: boolean
  customKeySavedAt85: number
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  providersConfig20: {
    stored: 'providers',
    // Null as long as nothing is stored; the same validator runs on reading and on writing.
    first: () => null,
    read: validateProvidersConfig20,
    write: validateProvidersConfig20,
    reset: true,
  },
  customEndpoint85: emptyText,
  customModelName85: emptyText,
  customKeySaved85: off,
  customKeySavedAt85: { first: () => 0, read: count },
}
