import { chooseModel, choosingFor } from '#assistant/chat-model'
import { loadPresets159 } from '#assistant/presets'
import { createBeside } from '#chats/chat'
import { isPrivateTalk } from '#chats/private-talk'
import { shareNote76 } from '#chats/sharing/share-note'
import { tellModelOfLink } from '#chats/sharing/shared-chat'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { takeParameter } from '#kit/page'
import { pinnedModel76 } from '#models/catalogue'
import { unifiedModelLeg76 } from '#models/is-set-up'

/**
 * The open chat answers with the model that the address names. A link that names none leads to Auto, and says so. Anybody can make
 * one, so what files or accounts have said in a chat goes to no other model by it: a new chat begins.
 */
export function checkModelDeepLink159(open: Chat = choosingFor()): void {
  const model = takeParameter('model')
  const preset = takeParameter('preset') ?? ''
  if (model === null) return
  const chat = isPrivateTalk(open) ? state.chats[createBeside()]! : open
  const isKnown = unifiedModelLeg76(model) !== null
  const isSaved = loadPresets159().some((one) => one.name === preset && (one.model || 'auto') === model)
  const named = isSaved && (isKnown || model === 'auto') ? preset : ''
  chooseModel(chat, { model: isKnown ? model : null, preset: named, isByLink: true })
  if (pinnedModel76()) shareNote76('One model answers in all your chats, and goes on after this link.')
  else if (isKnown && !named) tellModelOfLink(model)
  else if (!isKnown && model !== 'auto')
    shareNote76('That model link didn’t name a model Vexora knows — opened with Auto instead.')
}
