import { agentRecord131 } from '#agents/agent-of-chat'
import { r6AgentForChat20 } from '#agents/instructions'
import { type Effect, evaluateRules, mergeRulesets, type PermissionRule } from '#agents/runtime/permissions'
import { state } from '#core/state'
import { listOf, recordOf } from '#rules/record'

export interface MergedDecision {
  effect: Effect
  /** The rule that has decided. */
  matched: PermissionRule | null
  reason: string
}

/**
 * What the rules of the chat's agents and of the user say of a share, before the popup is shown. Of a chat that isn't
 * known, the rules of the open one may refuse but not allow.
 */
export function r6MergedDecision131(service: string, scopeKey: string, chatId?: string): MergedDecision {
  const chat = state.chats[chatId ?? state.currentChatId ?? '']
  const ofAgents = chat ? [...agentRecord131(chat).permissions, ...listOf(r6AgentForChat20(chat)?.permissions)] : []
  const isAsking = chatId !== undefined && chat !== undefined
  const rules = isAsking ? ofAgents : ofAgents.filter((rule) => recordOf(rule).effect !== 'allow')
  const merged = mergeRulesets(rules, state.r6PermRules20)
  // Without any rule the evaluator refuses everything; here the user is to be asked.
  if (merged.length === 0) return { effect: 'ask', matched: null, reason: 'no-rules' }
  return evaluateRules(merged, service, scopeKey || service)
}
