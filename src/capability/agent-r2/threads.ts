import { isRecord } from '#rules/record'
import { textOf } from '#rules/text'

const scope = ['threadId', 'toolName', 'targetId'] as const

/** A lasting yes holds for one tool and one target in one thread, to the letter. */
export function approvalScopeMatchesR2(grant: unknown, request: unknown): boolean {
  if (!isRecord(grant) || !isRecord(request)) return false
  return scope.every((name) => textOf(grant[name]) === textOf(request[name]))
}

export type ApprovalDecision =
  { approved: true; source: 'explicit' | 'sticky' } | { approved: false; source: 'default-deny'; actionAllowed: false }

/** Anything short of a clear yes is a no. */
export function requireFailClosedApprovalR2(request: unknown, grants: unknown, decision: unknown): ApprovalDecision {
  if (decision === true) return { approved: true, source: 'explicit' }
  const isGranted = Array.isArray(grants) && grants.some((grant) => approvalScopeMatchesR2(grant, request))
  return isGranted
    ? { approved: true, source: 'sticky' }
    : { approved: false, source: 'default-deny', actionAllowed: false }
}
