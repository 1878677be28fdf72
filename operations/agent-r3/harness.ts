/*
 * Shapes loosely typed data about runs, plans, approvals and workflows into snapshots for display,
 * and hands requests to functions from the caller's adapters. Fields are read through recordOf and
 * list and mostly cut to a length, so odd input gives empty or default values. Requests go through
 * call, which redacts the input and turns the adapter's answer into a Result. Limits such as
 * enabled: false or createRuns: false are set here and not taken from the caller. No state is kept
 * between calls.
 */
import { prepareEventTriggeredAgentInputR2 } from '#operations/agent-r2/triggers'
import {
  type Adapters,
  allowed,
  call,
  finite,
  isApproved,
  list,
  needsRebase,
  type Result,
  redact,
  refuse,
  result,
  safeName,
  text,
  timeFrom,
  tooLong,
  whole,
} from '#operations/agent-r3/frame'
import { buildRunReportR3 } from '#operations/agent-r3/runs'
import { workflowFrom } from '#operations/agent-r3/workflows'
import { adapterOf } from '#operations/kit/adapters'
import { isRecord, listOf, recordOf } from '#rules/record'

const abilities = [
  'tools',
  'approvals',
  'resume',
  'checkpoints',
  'isolatedEnvironment',
  'structuredOutput',
  'eventTriggers',
]

export function createHarnessCapabilityRecordR3(run: unknown, capabilities: unknown) {
  // Just a literal true counts: 1 or "yes" is recorded as false, and a name outside the list above
  // is left out.
  const declared = abilities.map((name) => [name, recordOf(capabilities)[name] === true])
  return {
    runId: text(recordOf(run).id, 180),
    capabilities: Object.fromEntries(declared) as Record<string, boolean>,
    recordedAt: Date.now(),
  }
}

/**
 * The name is checked before the approval, so that the refusal can say which action waits.
 * Approval comes before the adapter is looked up, and a dry run needs it as well.
 */
export async function dispatchActionProtocolR3(action: unknown, adapters?: Adapters): Promise<Result> {
  const { name: told, input, dryRun, approval } = recordOf(action)
  const name = safeName(told)
  if (!name) return refuse('invalid-action', 'An action name is required.')
  if (!isApproved(approval)) {
    const reason = 'The user must approve this action before it is sent.'
    return result(false, 'approval-required', { name, executed: false }, reason)
  }
  return call(adapters, 'dispatchExistingAction', { name, input: input ?? {}, dryRun: dryRun === true })
}

/**
 * The adapter is looked up here first because call would answer MISSING, while a lacking server
 * function has to answer NEEDS-BUILDER-REBASE.
 */
export async function createHostedAsyncTaskContractR3(task: unknown, adapters?: Adapters): Promise<Result> {
  return adapterOf(adapters, 'createHostedAsyncTask')
    ? call(adapters, 'createHostedAsyncTask', { task: task ?? {}, waitForCompletion: false })
    : needsRebase('createHostedAsyncTask')
}

export function evaluateEventTriggerR3(trigger: unknown, event: unknown): Result {
  try {
    // A trigger that doesn't fit comes back with ok false and becomes "rejected"; a throw becomes
    // "invalid-event". Callers thus get a Result either way.
    const prepared = prepareEventTriggeredAgentInputR2(trigger, event, '')
    if (prepared.ok) return result(true, 'prepared', prepared)
    return refuse('rejected', prepared.message || 'The event did not pass trigger checks.')
  } catch {
    return refuse('invalid-event', 'The event could not be prepared for the agent.')
  }
}

/**
 * A Map and not a plain object, so that a kind such as "constructor" finds nothing instead of an
 * inherited member.
 */
const solutions = new Map(
  Object.entries({
    investigate: ['collect_evidence', 'compare_findings', 'verify_conclusion'],
    resolve: ['reproduce_problem', 'propose_fix', 'review_change', 'request_approval'],
    research: ['split_topics', 'research_in_parallel', 'synthesise_sources'],
  }),
)

export function createSolutionTemplateR3(kind: unknown, input?: unknown): Result {
  const steps = solutions.get(kind as string)?.map((id, order) => ({ id, order, status: 'pending' }))
  return steps
    ? result(true, 'template', { id: `solution_${kind}`, steps, input: input ?? {}, selected: false })
    : refuse('not-found', 'The requested solution template is not available.')
}

/**
 * The first word is what allowed falls back to, so an unknown status shows as queued. Moving
 * another word to the front changes that default.
 */
const runStates = ['queued', 'running', 'paused', 'waiting_approval', 'completed', 'failed', 'cancelled'] as const

export function buildLiveRunSnapshotR3(run: unknown, events: unknown) {
  const { id, status } = recordOf(run)
  return {
    runId: text(id, 180),
    status: allowed(status, runStates),
    events: list(events, 200).map((event, index) => {
      // index is the place in the given list, counted from 0, and keeps events apart that share a
      // type and time. The message stands in where the summary is empty.
      const { type, at, summary, message } = recordOf(event)
      return { index, type: text(type, 80), at: timeFrom(at), summary: text(summary || message, 300) }
    }),
    refreshedAt: Date.now(),
  }
}

export function buildAgentWorkbenchSnapshotR3(data: unknown) {
  const { plans, runs, approvals } = recordOf(data)
  return {
    plans: list(plans, 30).map(redact),
    runs: list(runs, 30).map(buildRunReportR3),
    approvals: list(approvals, 50).map((approval) => {
      const { id, status, summary } = recordOf(approval)
      return { id: text(id, 180), status: text(status, 50), summary: text(summary, 300) }
    }),
    generatedAt: Date.now(),
  }
}

export function listApprovalInboxR3(filter: unknown, adapters?: Adapters): Promise<Result> {
  const { chatId, limit } = recordOf(filter)
  // A limit of 0 or one that can't be read becomes 50; after that 250 is lowered to 100 and -3
  // raised to 1.
  const most = Math.min(100, Math.max(1, finite(limit) || 50))
  return call(adapters, 'listPendingApprovals', { chatId: text(chatId, 180), limit: most, defaultDecision: 'deny' })
}

const stepStates = ['pending', 'running', 'completed', 'blocked', 'skipped'] as const

export function buildAgentPlanCardR3(plan: unknown, progress?: unknown) {
  const { id, title, steps: given } = recordOf(plan)
  const steps = list(given, 80).map((step, index) => {
    const { id, label, name, status } = recordOf(step)
    return { id: nodeId(id, index), label: text(label || name, 180), status: allowed(status, stepStates) }
  })
  // The two measures are independent: completed counts the steps kept above, while progress is the
  // caller's own number held between 0 and 1. One finished step of four doesn't make it 0.25.
  return {
    planId: text(id, 180),
    title: text(title, 180),
    steps,
    completed: steps.filter(({ status }) => status === 'completed').length,
    progress: Math.min(1, Math.max(0, finite(progress))),
  }
}

/**
 * Cards, nodes and edge ends share this fallback, so a third step without an id is step-2 in each
 * of them. The index must be the place in the same list, or edges miss their nodes.
 */
const nodeId = (id: unknown, index: number): string => text(id, 120) || `step-${index}`

/** Criteria are only proposed: no approval is ever given by what was approved before. */
export function proposeApprovalCriteriaR3(decisions: unknown, adapters?: Adapters): Promise<Result> {
  // The flags are fixed here, so nothing in the decisions can switch apply on.
  const request = { decisions: list(decisions), apply: false, humanReviewRequired: true }
  return call(adapters, 'proposeApprovalCriteria', request)
}

export async function decomposeAgentSwarmR3(goal: unknown, adapters?: Adapters): Promise<Result> {
  const wanted = whole(goal, 3000)
  // The adapter is asked for a proposal: these terms hold for each goal, and the caller can't
  // widen them.
  const terms = { maxAgents: 8, maxDepth: 2, createRuns: false, requiresApproval: true }
  return wanted === null ? tooLong : call(adapters, 'decomposeAgentGoal', { goal: wanted, ...terms })
}

const nodeStates = ['pending', 'running', 'completed', 'failed', 'blocked'] as const

/** For drawing: an edge to a step that isn't there is drawn too. */
export function createWorkflowCanvasGraphR3(workflow: unknown) {
  const { id, steps: given } = recordOf(workflow)
  const steps = list(given, 80).map(recordOf)
  // The far end is named by nodeId with the step's own index, just as the node below is. The near
  // end is cut at 120 characters like a node id, so long ids still meet.
  const edges = steps.flatMap((step, index) =>
    list(step.dependsOn, 80).map((needed) => ({ from: text(needed, 120), to: nodeId(step.id, index) })),
  )
  const nodes = steps.map(({ id, name, status }, index) => ({
    id: nodeId(id, index),
    label: text(name, 120),
    status: allowed(status, nodeStates),
  }))
  return { workflowId: text(id, 180), nodes, edges, editable: false }
}

export function buildWorkflowGraphR3(workflow: unknown, events: unknown) {
  const seen = list(events, 200).map((event) => {
    const { stepId, type, at } = recordOf(event)
    // stepId is cut to the length of a node id so that the event finds its node. A step without an
    // id is matched only by an event that names its fallback, such as step-0.
    return { nodeId: text(stepId, 120), type: text(type, 80), at: timeFrom(at) }
  })
  return { ...createWorkflowCanvasGraphR3(workflow), events: seen, live: true }
}

export function listWorkflowTemplatesR3(catalogue: unknown, filter?: unknown) {
  const query = text(filter, 100).toLowerCase()
  // The whole catalogue is searched and the cut to 100 comes last, so a match far down the list is
  // still found. An empty query is part of every text and keeps all templates. The search sees the
  // shortened name and description.
  return listOf(catalogue)
    .filter(isRecord)
    .map(({ id, name, description, steps }) => ({
      id: text(id, 120),
      name: text(name, 120),
      description: text(description, 300),
      steps: list(steps, 80).length,
    }))
    .filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(query))
    .slice(0, 100)
}

/** Saved switched off; the user turns it on. */
export async function saveEventDrivenWorkflowR3(
  definition: unknown,
  trigger: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const read = workflowFrom(definition)
  if ('refusal' in read) return read.refusal
  // The definition was read first, so a faulty one is refused for its own reason even without an
  // adapter. enabled stands after the spread, where nothing from the definition can override it.
  return adapterOf(adapters, 'saveEventDrivenWorkflow')
    ? call(adapters, 'saveEventDrivenWorkflow', { ...read, trigger: trigger ?? {}, enabled: false })
    : needsRebase('saveEventDrivenWorkflow')
}

export function validateWorkflowDefinitionR3(definition: unknown): Result {
  // The same reader as for saving, so a definition refused here is refused there too.
  const read = workflowFrom(definition)
  if ('refusal' in read) return read.refusal
  const { id, steps } = read.workflow
  return result(true, 'valid', { id, orderedStepIds: steps.map(({ id }) => id), requiresApproval: true })
}

/** What waits for the user, runs first. */
export function buildNeedsMeNowSnapshotR3(runs: unknown, approvals: unknown, triggers: unknown) {
  // Takes the full list and filters by state before anything is cut; otherwise finished entries
  // could crowd out waiting ones. A status that isn't one of the exact words is left out.
  const waiting = (kind: string, given: unknown, states: readonly string[], summaryOf: (one: Row) => unknown) =>
    listOf(given)
      .map(recordOf)
      .filter(({ status }) => states.includes(status as string))
      .map((one) => ({
        kind,
        id: text(one.id, 180),
        status: text(one.status, 40),
        summary: text(summaryOf(one), 300),
      }))
  const items = [
    ...waiting('run', runs, ['waiting_approval', 'failed', 'paused', 'needs_user'], (one) => one.summary || one.goal),
    ...waiting('approval', approvals, ['pending'], ({ summary }) => summary),
    ...waiting('trigger', triggers, ['dropped'], ({ reason }) => reason),
  ]
  // The cut falls on the end of the joined list: 70 runs and 50 approvals leave 30 approvals and
  // no triggers.
  return { items: items.slice(0, 100), generatedAt: Date.now(), actionsTaken: 0 }
}

type Row = Record<string, unknown>
