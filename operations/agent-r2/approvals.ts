import { newId } from '#core/ids'
import {
  callable,
  clean,
  copy,
  failing,
  isApproved,
  mostTurns,
  newest,
  type Refusal,
  reasonOf,
  redact,
  refuse,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { ask } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/** What the user has allowed an agent to do, and the runs that wait for it. */

/** Only what the tool says of itself counts, never its name. */
export function toolNeedsApprovalR2(tool: unknown): boolean {
  return recordOf(tool).needsApproval === true
}

export interface PausedRun {
  version: 1
  id: string
  runId: string
  threadId: string
  state: 'paused'
  reason: string
  /** To be shown. Whoever resumes the run has kept the real call, with its secrets. */
  pendingCall: unknown
  turn: number
  createdAt: number
}

export function serialisePausedRunR2(
  run: Given<'id' | 'threadId' | 'turn'>,
  pendingCall?: unknown,
  reason?: unknown,
): PausedRun {
  const { id, threadId, turn } = recordOf(run)
  return {
    version: 1,
    id: newId('pause-', 8),
    runId: clean(id, 180),
    threadId: clean(threadId, 180),
    state: 'paused',
    reason: clean(reason, 100) || 'approval-required',
    pendingCall: redact(pendingCall ?? {}),
    turn: wholeNumber(turn, 0, 0, mostTurns),
    createdAt: Date.now(),
  }
}

const scopeNames = ['threadId', 'toolName', 'targetId'] as const

type Scope = Given<(typeof scopeNames)[number]>

export interface Grant {
  key: string
  threadId: string
  toolName: string
  targetId: string
  grantedAt: number
}

/** The list with a lasting yes for this scope; anything but `true` takes it back. */
export function grantStickyApprovalR2(grants: unknown, scope: Scope, granted: unknown): Grant[] {
  const given = recordOf(scope)
  const [threadId = '', toolName = '', targetId = ''] = scopeNames.map((name) => textFrom(given[name]))
  const names = [threadId, toolName, targetId]
  const key = names.map((name) => clean(name, 180)).join('|')
  const others = (listOf(grants) as Grant[]).filter((grant) => grant && grant.key !== key)
  const isGranted = granted === true && names.every(Boolean)
  return newest(isGranted ? [...others, { key, threadId, toolName, targetId, grantedAt: Date.now() }] : others, 200)
}

/** A lasting yes holds for one tool and one target in one thread, to the letter. */
export function approvalScopeMatchesR2(grant: unknown, request: unknown): boolean {
  if (!isRecord(grant) || !isRecord(request)) return false
  // A grant without a target would fit every request without one.
  return scopeNames.every((name) => textFrom(grant[name]) !== '' && textFrom(grant[name]) === textFrom(request[name]))
}

export type ApprovalDecision =
  { approved: true; source: 'explicit' | 'sticky' } | { approved: false; source: 'default-deny'; actionAllowed: false }

/** Anything short of a clear yes is a no. */
export function requireFailClosedApprovalR2(request: unknown, grants: unknown, decision: unknown): ApprovalDecision {
  if (decision === true) return { approved: true, source: 'explicit' }
  const isGranted = listOf(grants).some((grant) => approvalScopeMatchesR2(grant, request))
  return isGranted
    ? { approved: true, source: 'sticky' }
    : { approved: false, source: 'default-deny', actionAllowed: false }
}

export function rejectionMessageR2(custom?: unknown, otherwise?: unknown): string {
  return clean(custom, 500) || clean(otherwise, 500) || 'You declined this action, so it was not carried out.'
}

export type CallbackDecision = { approved: boolean; value: unknown } | { approved: false; reason: string }

export async function resolveApprovalCallbackR2(callback: unknown, request?: unknown): Promise<CallbackDecision> {
  const decide = callable(callback)
  if (!decide) return { approved: false, reason: 'no-approval-callback' }
  return ask<CallbackDecision>(
    decide,
    [redact(request ?? {})],
    (value) => ({ approved: value === true || isApproved(value), value }),
    (error) => ({ approved: false, reason: reasonOf(error, 300) || 'approval-callback-failed' }),
  )
}

/** Resumes once each time it is called: whoever holds the paused run sees to it that this happens only once. */
export async function resumePausedStreamR2(
  paused: unknown,
  approval: unknown,
  resume: unknown,
): Promise<{ ok: true; value: unknown } | Refusal> {
  if (recordOf(paused).state !== 'paused') return refuse('not_paused', 'There is no paused run to resume.')
  if (!isApproved(approval)) return refuse('approval_required', 'Approval is required before this run can resume.')
  const run = callable(resume)
  if (!run) return refuse('resume_adapter_missing', 'The resume operation is not available.')
  const resumed = (value: unknown) => ({ ok: true as const, value })
  return ask<{ ok: true; value: unknown } | Refusal>(run, [copy(paused)], resumed, failing('resume_failed'))
}
