/*
 * Keeps the list of vault models in the shared state, handled as `rows`.
 */
import { type Fields, rows } from '#core/fields'
import type { VaultModel } from '#core/records'

interface Saved {
  vaultModels87: VaultModel[]
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  vaultModels87: rows,
}
