import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { modelMeta156 } from '#models/model-facts'
import { MODEL_META156_RAW } from '#rules/wire/models-by-service'

declare module '#core/records' {
  /** A team's file may name the model for its chats. */
  interface Channel {
    model76?: string
  }
  interface Project {
    model76?: string
  }
}

/** The model that the chat has settled on, or nothing. One that nobody serves any more counts as none. */
export function pickedModel76(chat: Chat): string {
  const model = wishedModel(chat)
  return model && unifiedModelLeg76(model) ? model : ''
}

/** What was chosen, be it still there or not: the chat's own choice, else that of its team. */
export function wishedModel({ model76, projectId, channel76 }: Chat): string {
  const project = projectId && Object.hasOwn(state.projects, projectId) ? state.projects[projectId] : null
  const ofTeam = (project ?? state.channels76[channel76])?.model76
  return model76 || (typeof ofTeam === 'string' ? ofTeam.trim() : '')
}

/** Of models that no table tells of, nobody knows: then nothing is said against a picture. */
export function pickedModelReadsImages160(): boolean {
  const chat = openChat()
  const model = chat ? pickedModel76(chat) : ''
  return !MODEL_META156_RAW.has(model) || model === 'custom' || modelMeta156(model).supportsImages === true
}
