import { agentRecord131 } from '#agents/records'
import type { Chat } from '#core/records'
import { unifiedModelLeg76 } from '#models/custom'

/** The model that the chat's agent names. One that nobody serves any more counts as none. */
export function pickerAgentModel131(chat: Chat): string {
  const model = agentRecord131(chat).model.trim()
  return model && unifiedModelLeg76(model) ? model : ''
}

export interface AgentChoice {
  via: 'hook' | 'none'
  model: string
  /** Null leaves it to the model's server. */
  temperature?: number | null
}

/** The agent's model answers, unless the user has picked one for the chat. */
export function r6ResolveModel20(chat: Chat): AgentChoice {
  const model = chat.model76 ? '' : pickerAgentModel131(chat)
  return { via: model ? 'hook' : 'none', model, temperature: agentRecord131(chat).temperature }
}
