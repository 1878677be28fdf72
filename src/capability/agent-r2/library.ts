/*
 * Spreads the thread and result operations into one object beside a version.
 */
import * as results from '#capability/agent-r2/results'
import * as threads from '#capability/agent-r2/threads'

export const AgentCoreR2 = { version: '7.0.166-r2-draft', ...threads, ...results }

export { AgentCoreR2 as operations }

/**
 * The names follow the order of each function's own arguments.
 */
export const parameters = {
  approvalScopeMatchesR2: ['grant', 'request'],
  requireFailClosedApprovalR2: ['request', 'grants', 'decision'],
  validateStructuredOutputR2: ['value', 'schema'],
}
