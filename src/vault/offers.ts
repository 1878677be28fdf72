import { offer, onFirstCall } from '#core/late'
import {
  vaultErrorText87,
  vaultModelGet87,
  vaultModels87List,
  vaultModelVerified87,
  vaultRefOfModel87,
} from '#vault/own-models'

const vault = {
  vaultErrorText87,
  vaultModelGet87,
  vaultModels87List,
  vaultModelVerified87,
  vaultRefOfModel87,
  ...onFirstCall(() => import('#vault/reads/saved'), 'forgetReads'),
  ...onFirstCall(() => import('#vault/writes/ledger'), 'forgetRefusedWrites'),
  ...onFirstCall(() => import('#vault/model-leg'), 'askOwnModel', 'deleteVaultModel87'),
  ...onFirstCall(
    () => import('#vault/add-model'),
    'handleVaultModelAsk87',
    'saveVaultModelKey87',
    'vaultModelRemoveLocal87',
  ),
}
type Vault = typeof vault

declare module '#core/records' {
  /** A model that the user has added with a key of their own. The key itself lies in the vault alone. */
  interface VaultModel {
    displayName?: string
    serviceName?: string
    baseUrl?: string
    verificationStatus?: 'unverified' | 'verified'
    /** Chats choose it as "vault87:" and this. */
    ref?: string
    modelId?: string
    addedAt?: number
  }
}

declare module '#core/late' {
  interface Offers extends Vault {}
}

offer(vault)
