/*
 * Reads loosely typed details of threads, tool calls and results into fixed shapes, with texts
 * cleaned and data redacted. Setting a goal and injecting context write into the record that the
 * caller hands in, so the caller has to keep that record afterwards; the other functions only
 * build new values. Nothing is remembered here between calls.
 */
import { newId } from '#core/ids'
import { clean, copy, modelId, mostCalls, newest, recordFrom, redact, tooLong } from '#operations/agent-r2/frame'
import { Refused } from '#operations/kit/copy'
import { type Given, numberFrom, textFrom } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'

/** What belongs to a thread beside its messages, and how its tools are called. */

/** Sets the goal on the caller's thread; an empty one takes it away. */
export function setThreadGoalR2(thread: unknown, goal: unknown): string | null {
  // A goal of spaces only counts as empty. The length is taken after trimming, so 2000 characters
  // pass and 2001 are refused before the record is touched.
  const agentGoalR2 = textFrom(goal).trim() || null
  if (agentGoalR2 && agentGoalR2.length > 2000) throw new Refused(tooLong)
  // Goal and time change as a pair: a null goal makes the time null too, so clearing leaves no old
  // time behind.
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
  // The pattern below knows lower case only, so ABC1234 is kept as abc1234. Six digits or a word
  // like main give an empty commit, not an error.
  const digits = clean(commit).toLowerCase()
  // Null becomes 0, which is finite and therefore stays. Only a number that isn't finite gives way
  // to the current time.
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
      // An item without content of its own is stored whole, as content; an empty string is content
      // and stays.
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
  // Only a literal false asks for a dry run. A missing value or 0 gives 'ready-to-execute', though
  // nothing has been executed then either.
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
  // A model that isn't allowed raises no error: wanting b where only a is listed gives the usual
  // model and overridden false. Both sides go through modelId, so they are compared in the same
  // form.
  const id = modelId(wanted)
  const ids = listOf(allowed).map(modelId)
  const overridden = id !== '' && (ids.length === 0 || ids.includes(id))
  return { modelId: overridden ? id : modelId(usual), overridden }
}
