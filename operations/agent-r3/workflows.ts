/*
 * Turns plans, tasks and goals of uncertain shape into checked records, and runs two small
 * procedures with functions the caller supplies: a bounded loop and the scoring of candidate
 * plans. A workflow leaves here as a draft that requires approval, with its steps already in
 * working order. Goal checks, peer claims and the task board are passed to adapters, and board
 * changes need approval first. Failures come back as results, because errors thrown by supplied
 * functions are caught here.
 */
import {
  type Adapters,
  call,
  clone,
  finite,
  inOrder,
  isApproved,
  isConnected,
  isFunction,
  list,
  names,
  newId,
  type Result,
  redact,
  redactRecord,
  refuse,
  result,
  safeName,
  text,
  tooLong,
  whole,
} from '#operations/agent-r3/frame'
import { numberFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

const mostSteps = 80

/**
 * The entries in dependsOn refer to other steps by their cleaned ID, so a dependency has to match
 * the ID as it stands after cleaning.
 */
export interface WorkflowStep {
  id: string
  name: string
  input: unknown
  dependsOn: string[]
  outputSchema: unknown
}

export interface Workflow {
  id: string
  name: string
  resumable: true
  steps: WorkflowStep[]
  status: 'draft'
  requiresApproval: true
}

/**
 * Holds the cleaned steps in the order given, so that a caller can show what was refused.
 */
export interface InvalidWorkflow {
  steps: WorkflowStep[]
}

/** What a model has written as a plan, checked and in an order that can be worked through. Nothing runs. */
export function createDynamicWorkflowR3(definition: unknown): Result<Workflow | InvalidWorkflow> {
  const { id, name, steps: given } = recordOf(definition)
  // Checked on the full list before it is cut. Otherwise an 81st step would vanish silently and
  // the shortened plan could still pass as valid.
  if (listOf(given).length > mostSteps) return refuse('invalid-workflow', 'A workflow has at most 80 steps.')
  const steps = list(given, mostSteps).map((given, index): WorkflowStep => {
    const step = recordOf(given)
    return {
      id: safeName(step.id) || `step_${index}`,
      name: text(step.name, 120),
      input: redactRecord(step.input),
      dependsOn: names(step.dependsOn, mostSteps),
      outputSchema: clone(step.outputSchema ?? {}),
    }
  })
  const { valid, ordered } = inOrder(steps)
  // An empty plan is tested for separately, since having no steps breaks none of the rules about
  // IDs, dependencies or cycles.
  if (steps.length === 0 || !isConnected(steps) || !valid) {
    const reason = 'The workflow must contain unique step IDs, valid dependencies and no cycle.'
    return result<InvalidWorkflow>(false, 'invalid-workflow', { steps }, reason)
  }
  return result<Workflow>(true, 'draft', {
    id: safeName(id) || newId('workflow'),
    name: text(name, 160),
    resumable: true,
    steps: ordered,
    status: 'draft',
    requiresApproval: true,
  })
}

/** Without what was wrong with it, if anything was. */
export function workflowFrom(definition: unknown): { workflow: Workflow } | { refusal: Result } {
  const answer = createDynamicWorkflowR3(definition)
  // The cast holds because an ok answer is only ever built with a full Workflow, while the
  // InvalidWorkflow shape comes with ok false.
  return answer.ok ? { workflow: answer.data as Workflow } : { refusal: answer }
}

export async function verifyAgentGoalR3(goal: unknown, output: unknown, adapters?: Adapters): Promise<Result> {
  const wanted = whole(goal, 2000)
  return wanted === null ? tooLong : call(adapters, 'verifyAgentGoal', { goal: wanted, output, independent: true })
}

/** Repeats a step until the condition says exactly true, and never without an end. */
export async function runWorkflowLoopR3(
  step: unknown,
  condition: unknown,
  executor: unknown,
  maximum?: unknown,
): Promise<Result> {
  if (!isFunction(executor) || !isFunction(condition)) {
    return refuse('missing-executor', 'A step executor and completion condition are required.')
  }
  // Zero or a missing maximum means 5, and 20 is the most. A fraction is not cut off: 2.5 lets the
  // indexes 0, 1 and 2 through, which makes three rounds.
  const limit = Math.min(20, Math.max(1, finite(maximum) || 5))
  const results: unknown[] = []
  for (let index = 0; index < limit; index += 1) {
    try {
      // Each round starts from a clone of the same step, and one round's output is not fed into
      // the next. What is stored is the redacted output, and the condition sees that too.
      results.push(redact(await executor(clone(step), index)))
    } catch {
      // A throwing executor ends the loop without another try, but the results of the earlier
      // rounds are returned.
      return result(false, 'step-failed', { results }, 'A workflow iteration failed.')
    }
    if (holds(condition, results.at(-1), index)) {
      return result(true, 'completed', { iterations: index + 1, results })
    }
  }
  const reason = 'The workflow condition was not met within the iteration limit.'
  return result(false, 'limit-reached', { iterations: results.length, results }, reason)
}

function holds(condition: (...given: unknown[]) => unknown, output: unknown, index: number): boolean {
  try {
    // The condition has to answer at once, as a promise is not exactly true. One that throws
    // counts as not met, so the loop goes on to its limit.
    return condition(output, index) === true
  } catch {
    return false
  }
}

export function delegateStructuredTaskR3(task: unknown, outputSchema: unknown): Result {
  const { name, goal, input, acceptance } = recordOf(task)
  const told = { name: text(name, 120), goal: whole(goal, 3000) }
  const accepted = whole(acceptance, 1000)
  // A null marks a text over its limit and an empty string a missing one, so null is tested first
  // to give the fitting refusal.
  if (told.goal === null || accepted === null) return tooLong
  if (!told.name || !told.goal || !isRecord(outputSchema)) {
    return refuse('invalid-task', 'A task name, goal and output schema are required.')
  }
  return result(true, 'ready-for-delegation', {
    taskId: newId('task'),
    ...told,
    input: input ?? {},
    outputSchema: clone(outputSchema),
    acceptance: accepted,
    requiresIndependentReview: true,
  })
}

export function claimPeerTaskR3(agentId: unknown, boardId: unknown, adapters?: Adapters): Promise<Result> {
  const ids = { agentId: text(agentId, 180), boardId: text(boardId, 180) }
  // Nothing here checks whether a task is free. The flag hands that condition to the adapter,
  // which can test and claim in one step.
  return call(adapters, 'claimPeerTask', { ...ids, claimOnlyIfUnassigned: true })
}

/** The best of several plans by somebody else's judgement, for the user to look at. */
export async function selectBestPlanR3(plans: unknown, evaluator: unknown): Promise<Result> {
  const candidates = list(plans, 10).map((plan, index) => {
    const { id, steps, summary } = recordOf(plan)
    return { id: text(id, 120) || `plan-${index}`, steps: listOf(steps), summary: text(summary, 600) }
  })
  if (candidates.length < 2 || !isFunction(evaluator)) {
    const reason = 'At least two candidate plans and an independent evaluator are required.'
    return refuse('insufficient-candidates', reason)
  }
  const evaluations: { plan: (typeof candidates)[number]; score: number | null }[] = []
  // Plans are scored one after another, so the evaluator never has two of them in hand at once.
  for (const plan of candidates) evaluations.push({ plan, score: await scoreOf(evaluator, plan) })
  const worth = ({ score }: { score: number | null }) => score ?? Number.NEGATIVE_INFINITY
  // Equal values are caught first because subtracting -Infinity from itself gives NaN, which is no
  // use for sorting. The scores 7, null, 9 and 9 become 9, 9, 7 and null, with the two nines in
  // their original order.
  evaluations.sort((one, other) => (worth(one) === worth(other) ? 0 : worth(other) - worth(one)))
  const [best] = evaluations
  // Plans without a score sort last, so a null in first place means that none was scored.
  if (!best || best.score === null) {
    return result(false, 'no-valid-score', { evaluations }, 'No candidate received a valid evaluation.')
  }
  const data = { selected: best.plan, score: best.score, evaluations, executed: false }
  return result(true, 'selected-for-review', data)
}

async function scoreOf(evaluator: (plan: unknown) => unknown, plan: unknown): Promise<number | null> {
  try {
    const answer = await evaluator(clone(plan))
    // Null is turned into NaN before any conversion, so a missing answer cannot become a number.
    // NaN and the infinities then end as null, as does an evaluator that throws.
    const score = answer === null ? Number.NaN : numberFrom(answer)
    return Number.isFinite(score) ? score : null
  } catch {
    return null
  }
}

export async function manageSharedTaskBoardR3(
  action: unknown,
  board: unknown,
  task?: unknown,
  adapters?: Adapters,
  approval?: unknown,
): Promise<Result> {
  if (!['list', 'create', 'claim', 'complete', 'release'].includes(action as string)) {
    return refuse('invalid-action', 'The requested board action is not supported.')
  }
  // Reading the board needs no approval, but the other four actions do. The answer names the
  // action and says that it was not executed.
  if (action !== 'list' && !isApproved(approval)) {
    const data = { action, executed: false }
    return result(false, 'approval-required', data, 'The user must approve this board change.')
  }
  // The board may be given as an object with an ID or as the ID itself.
  const boardId = text(isRecord(board) ? board.id : board, 180)
  return call(adapters, 'sharedTaskBoard', { action, boardId, task: task ?? {} })
}
