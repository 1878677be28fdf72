import '#assistant/stand-in'
import { choosingFor } from '#assistant/chat-model'
import { modelIsThere } from '#assistant/missing-model'
import {
  vaultErrorText87,
  vaultModelGet87,
  vaultModels87List,
  vaultModelVerified87,
  vaultRefOfModel87,
} from '#assistant/own-models/own-models'
import { personaInstruction20, toneInstruction20 } from '#assistant/persona'
import {
  activeProviderLine,
  answeringRoute,
  dsKeyConfigured20,
  findStandIn,
  providersRoutes20,
} from '#assistant/provider-settings'
import { offer, onFirstCall } from '#core/late'

const assistant = {
  personaInstruction20,
  toneInstruction20,
  providerContextLine20: activeProviderLine,
  answeringRoute,
  findStandIn,
  dsKeyConfigured20,
  providersRoutes20,
  modelIsThere,
  checkModelDeepLink159: () => {
    if (!/[?&](?:model|preset)(?:[=&]|$)/.test(location.search)) return
    // A chat that another link brings may have been opened by the time that the file is there.
    const chat = choosingFor()
    void import('#assistant/model-link').then(({ checkModelDeepLink159 }) => checkModelDeepLink159(chat))
  },
  ...onFirstCall(() => import('#assistant/model-picker'), 'openModelPicker76', 'openRegenPicker156'),
  vaultErrorText87,
  vaultModelGet87,
  vaultModels87List,
  vaultModelVerified87,
  vaultRefOfModel87,
  ...onFirstCall(() => import('#assistant/own-models/ask-own-model'), 'askOwnModel', 'deleteVaultModel87'),
  ...onFirstCall(
    () => import('#assistant/own-models/add-by-talking'),
    'handleVaultModelAsk87',
    'saveVaultModelKey87',
    'vaultModelRemoveLocal87',
  ),
  ...onFirstCall(() => import('#models/routes/page'), 'deepseekSearch', 'deepseekFetch'),
}
type Assistant = typeof assistant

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
  interface Offers extends Assistant {}
}

offer(assistant)
