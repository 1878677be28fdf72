import { agentRecord131 } from '#agents/agent-of-chat'
import { r6AgentForChat20 } from '#agents/instructions'
import type { Chat } from '#core/records'
import { unifiedModelLeg76 } from '#models/is-set-up'
import { textOf } from '#rules/text'

/** The model that the chat's agent names. One that nobody serves any more counts as none. */
export function pickerAgentModel131(chat: Chat): string {
  const model = agentRecord131(chat).model.trim()
  return model && unifiedModelLeg76(model) ? model : ''
}

/** The model of the chat's agent, or else of the agent of its space. What the user has picked for the chat goes before both. */
export function agentsModel(chat: Chat): string {
  return chat.model76 ? '' : pickerAgentModel131(chat) || textOf(r6AgentForChat20(chat)?.model).trim()
}

export interface AgentChoice {
  via: 'hook' | 'none'
  model: string
  /** Null leaves it to the model's server. */
  temperature?: number | null
}

export function r6ResolveModel20(chat: Chat): AgentChoice {
  const model = agentsModel(chat)
  return { via: model ? 'hook' : 'none', model, temperature: agentRecord131(chat).temperature }
}
