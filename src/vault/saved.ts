import { type Fields, rows } from '#core/fields'
import type { VaultApiService, VaultModel } from '#core/records'

interface Saved {
  vaultModels87: VaultModel[]
  vaultApiServices88: VaultApiService[]
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  vaultModels87: rows,
  vaultApiServices88: rows,
}
