import { newId } from '#core/ids'
import {
  callable,
  clean,
  copy,
  failing,
  isApproved,
  modelId,
  mostCalls,
  mostTurns,
  newest,
  type Refusal,
  reasonOf,
  recordFrom,
  redact,
  refuse,
  tooLong,
  wholeNumber,
} from '#operations/agent-r2/frame'
import { ask } from '#operations/kit/adapters'
import { Refused } from '#operations/kit/copy'
import { type Given, numberFrom, textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

/** What belongs to a thread beside its messages, and the approvals of what its agent wants to do. */

/** Sets the goal on the caller's thread; an empty one takes it away. */
export function setThreadGoalR2(thread: unknown, goal: unknown): string | null {
  const agentGoalR2 = textFrom(goal).trim() || null
  if (agentGoalR2 && agentGoalR2.length > 2000) throw new Refused(tooLong)
  const agentGoalUpdatedAtR2 = agentGoalR2 && Date.now()
  Object.assign(recordFrom(thread, 'A thread record'), { agentGoalR2, agentGoalUpdatedAtR2 })
  return agentGoalR2
}

export interface GitMetadata {
  repository: string
  branch: string
  commit: string
  dirty: boolean
  capturedAt: number
}

export function normaliseThreadGitMetadataR2(metadata: Given<keyof GitMetadata>): GitMetadata {
  const { repository, branch, commit, dirty, capturedAt } = recordOf(metadata)
  const digits = clean(commit).toLowerCase()
  const time = capturedAt === null ? 0 : numberFrom(capturedAt)
  return {
    repository: clean(repository, 240),
    branch: clean(branch, 160),
    commit: /^[\da-f]{7,64}$/.test(digits) ? digits : '',
    dirty: dirty === true,
    capturedAt: Number.isFinite(time) ? time : Date.now(),
  }
}

export interface ContextItem {
  id: string
  kind: string
  content: unknown
  at: number
}

/** Adds to what the agent knows in this session. No turn of the user begins with it. */
export function injectSessionItemsR2(session: unknown, items: unknown): ContextItem[] {
  const record = recordFrom(session, 'A session record')
  const added = [items]
    .flat()
    .filter((item) => item !== null && item !== undefined)
    .map((item) => {
      const { kind, content } = recordOf(item)
      return {
        id: newId('ctx-', 8),
        kind: clean(kind, 40) || 'context',
        content: redact(content ?? item),
        at: Date.now(),
      }
    })
  const all = newest([...(listOf(record.contextItemsR2) as ContextItem[]), ...added])
  record.contextItemsR2 = all
  return copy(all)
}

export interface DryRunPlan {
  dryRun: boolean
  executed: false
  calls: { index: number; name: string; arguments: unknown }[]
  status: 'planned' | 'ready-to-execute'
}

/** Shows what would be called; nothing is. */
export function prepareToolDryRunR2(calls: unknown, executeTools?: unknown): DryRunPlan {
  const dryRun = executeTools === false
  const planned = listOf(calls)
    .slice(0, mostCalls)
    .map((call, index) => {
      const { name, arguments: given } = recordOf(call)
      return { index, name: clean(name, 120), arguments: redact(given ?? {}) }
    })
  return { dryRun, executed: false, calls: planned, status: dryRun ? 'planned' : 'ready-to-execute' }
}

export interface ToolResultEnvelope {
  result: unknown
  agentSwitch: { to: string; reason: string } | null
  contextUpdates: unknown[]
  at: number
}

export function createToolResultEnvelopeR2(
  result: unknown,
  agentSwitch?: Given<'to' | 'reason'>,
  contextUpdates?: unknown,
): ToolResultEnvelope {
  const { to, reason } = recordOf(agentSwitch)
  return {
    result: redact(result),
    agentSwitch: agentSwitch ? { to: clean(to, 120), reason: clean(reason, 500) } : null,
    contextUpdates: redact(listOf(contextUpdates).slice(0, 50)),
    at: Date.now(),
  }
}

export interface AgentSwitchMarker {
  type: 'agent_switch'
  from: string
  to: string
  runId: string
  at: number
}

/** A switch stands in a stream as this record, never as a text that somebody could also write. */
export function createAgentSwitchMarkerR2(from: unknown, to: unknown, runId: unknown): AgentSwitchMarker {
  return { type: 'agent_switch', from: clean(from, 120), to: clean(to, 120), runId: clean(runId, 180), at: Date.now() }
}

/** An empty list allows every model. */
export function resolveRunModelOverrideR2(
  wanted: unknown,
  usual: unknown,
  allowed?: unknown,
): { modelId: string; overridden: boolean } {
  const id = modelId(wanted)
  const ids = listOf(allowed).map(modelId)
  const overridden = id !== '' && (ids.length === 0 || ids.includes(id))
  return { modelId: overridden ? id : modelId(usual), overridden }
}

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
