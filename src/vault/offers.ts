import { offer, onFirstCall } from '#core/late'
import type { Chat, Message, VaultApiService } from '#core/records'
import { vaultRefusalFix176 } from '#vault/offer'
import {
  vaultErrorText87,
  vaultModelGet87,
  vaultModels87List,
  vaultModelVerified87,
  vaultProvider87,
  vaultRefOfModel87,
} from '#vault/own-models'
import { vaultModelWaitForChat87 } from '#vault/pending'
import type { Understanding } from '#wishes/intents'

const vault = {
  vaultErrorText87,
  vaultModelGet87,
  vaultModels87List,
  vaultModelVerified87,
  vaultModelWaitForChat87,
  vaultProvider87,
  vaultRefOfModel87,
  vaultRefusalFix176,
  ...onFirstCall(() => import('#vault/writes/ledger'), 'forgetRefusedWrites'),
  ...onFirstCall(() => import('#vault/writes/told'), 'whatCanChange'),
  ...onFirstCall(() => import('#vault/model-leg'), 'askOwnModel', 'deleteVaultModel87'),
  ...onFirstCall(
    () => import('#vault/add-model'),
    'handleVaultModelAsk87',
    'saveVaultModelKey87',
    'vaultModelRemoveLocal87',
  ),
}
type Vault = typeof vault

/** A model or a service that the user has added with a key of their own. The key itself lies in the vault alone. */
interface Vaulted {
  displayName?: string
  serviceName?: string
  baseUrl?: string
  verificationStatus?: 'unverified' | 'verified'
}

declare module '#core/records' {
  interface VaultModel extends Vaulted {
    /** Chats choose it as "vault87:" and this. */
    ref?: string
    modelId?: string
    addedAt?: number
  }
  interface VaultApiService extends Vaulted {
    service?: string
  }
}

declare module '#core/late' {
  interface Offers extends Vault {}

  interface Wishes {
    apiServices88List(): VaultApiService[]
    saveVaultApiKey88(ref: string, key: string, message: Message): Promise<boolean>
    deleteVaultApiService88(ref: string): Promise<{ ok?: boolean }>
    apiServiceRemoveLocal88(ref: string): void
    /** The reviewed service that a name stands for. */
    apiService88(name: string): object | null
    /** What the chat has offered and waits to hear of. */
    apiVaultWaitForChat88(
      chatId: string,
    ): { question?: string; service?: string; kind?: string; pendingOp?: { op: string } } | null
    /** The connected services and what they can do, for a model. */
    apiVaultListLine88(): string
    handleApiAsk88(
      chat: Chat,
      understanding: Understanding,
      options: { background: boolean; userText: string },
    ): Promise<{ handled: boolean }>
  }
}

offer(vault)
