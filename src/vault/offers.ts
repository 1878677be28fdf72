import type { Chat, Message, VaultApiService, VaultModel } from '#core/records'
import type { Adapter } from '#models/types'
import type { Dispatch } from '#talk/context'
import type { Understanding } from '#wishes/intents'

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
  }
  interface VaultApiService extends Vaulted {
    service?: string
  }
}

declare module '#core/late' {
  interface Wishes {
    /** Something has changed in what a service allows: what it refused before may be tried again. */
    forgetRefusedWrites(service: string): void
    /** Offers to add the key that a reply says is missing. */
    vaultRefusalFix176(reply: string, understanding: Understanding, dispatch: Dispatch): string
    /** The part after "vault87:", or nothing for any other model. */
    vaultRefOfModel87(model: string): string
    vaultModelVerified87(ref: string): boolean
    vaultModelGet87(ref: string): VaultModel | null
    vaultModels87List(): VaultModel[]
    apiServices88List(): VaultApiService[]
    /** Asks a model that the user has vaulted with a key of their own. */
    askVault: Adapter<{ vaultRef: string }>
    vaultErrorText87(code: string): string
    /** The key goes to the vault and nowhere else. False when it didn't get there. */
    saveVaultModelKey87(ref: string, key: string, message: Message): Promise<boolean>
    deleteVaultModel87(ref: string): Promise<{ ok?: boolean }>
    vaultModelRemoveLocal87(ref: string): void
    saveVaultApiKey88(ref: string, key: string, message: Message): Promise<boolean>
    deleteVaultApiService88(ref: string): Promise<{ ok?: boolean }>
    apiServiceRemoveLocal88(ref: string): void
    /** The reviewed service, or maker of models, that a name stands for. */
    apiService88(name: string): object | null
    vaultProvider87(name: string): object | null
    /** What the chat has offered and waits to hear of: a model to add, a service to use. */
    vaultModelWaitForChat87(chatId: string): { question?: string; model?: string; service?: string } | null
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
    handleVaultModelAsk87(chat: Chat, understanding: Understanding): Promise<{ handled: boolean }>
  }
}
