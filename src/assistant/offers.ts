import '#assistant/stand-in'
import { choosingFor } from '#assistant/chat-model'
import { modelIsThere } from '#assistant/missing-model'
import { personaInstruction20, toneInstruction20 } from '#assistant/persona'
import {
  activeProviderLine,
  answeringRoute,
  dsKeyConfigured20,
  findStandIn,
  providersRoutes20,
} from '#assistant/routes/config'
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
  ...onFirstCall(() => import('#models/routes/page'), 'deepseekSearch', 'deepseekFetch'),
}
type Assistant = typeof assistant

declare module '#core/late' {
  interface Offers extends Assistant {}
}

offer(assistant)
