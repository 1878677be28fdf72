import {
  type Adapters,
  call,
  clone,
  inOrder,
  isApproved,
  isConnected,
  isFunction,
  list,
  missing,
  names,
  needsRebase,
  newId,
  type Result,
  redact,
  redactRecord,
  refuse,
  result,
  runAtOnce,
  safeName,
  text,
  tooLong,
  whole,
} from '#operations/agent-r3/frame'
import { adapterOf } from '#operations/kit/adapters'
import { textFrom } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'
import { holdsSecret } from '#tools/guard/secrets'

/** Only what was chosen decides, never the words of the message. */
export function resolveTurnModeR3(requested: unknown) {
  // Anything but the exact word "agent" gives answer mode. explicit tells a chosen answer from
  // this fallback: undefined gives mode "answer" with explicit false.
  const isAgent = requested === 'agent'
  return {
    mode: isAgent ? 'agent' : 'answer',
    explicit: isAgent || requested === 'answer',
    explanation: isAgent
      ? 'Use a multi-step plan when the task needs one.'
      : 'Answer directly without starting a multi-step run.',
  }
}

const mostTodos = 100

export function manageChatTodoR3(items: unknown, action: unknown, item?: unknown): Result {
  // Copies, so that the caller's own entries stay as they were. The list isn't cut, and even a
  // refused action hands it back in full.
  const todos = listOf(items).map(clone)
  const { id, text: given } = recordOf(item)
  const isMeant = (todo: unknown) => recordOf(todo).id === id
  const updated = (list: unknown[]) => result(true, 'updated', list)
  switch (action) {
    case 'list':
      return updated(todos)
    case 'add': {
      const told = whole(given, 500)
      if (told === null) return tooLong
      // With 99 entries one more fits; with 100 the list returns unchanged as "list-full".
      return todos.length < mostTodos
        ? updated([...todos, { id: newId('todo'), text: told, done: false }])
        : result(false, 'list-full', todos, 'The todo list is full.')
    }
    case 'toggle':
      return updated(todos.map((todo) => (isMeant(todo) ? { ...recordOf(todo), done: !recordOf(todo).done } : todo)))
    case 'remove':
      // Empty entries such as null are dropped along with the one that is meant. An id that
      // matches nothing still answers "updated".
      return updated(todos.filter((todo) => todo && !isMeant(todo)))
    default:
      return result(false, 'invalid-action', todos, 'Choose add, toggle, remove or list.')
  }
}

export async function createVexoraHelpAgentRequestR3(question: unknown, adapters?: Adapters): Promise<Result> {
  const asked = whole(question, 2000)
  if (asked === null) return tooLong
  // whole gives null for a text that is too long and an empty one for no question, hence two
  // different refusals.
  return asked
    ? call(adapters, 'vexoraHelpAgent', { question: asked, readOnly: true, mayChangeSettings: false })
    : refuse('invalid-question', 'A question is required.')
}

const longestCode = 12_000
const mostPrograms = 20

/** All run together, and one that fails stops no other. */
export async function runCodeAgentActionsR3(
  actions: unknown,
  adapters?: Adapters,
  approval?: unknown,
): Promise<Result> {
  if (!isApproved(approval)) {
    return refuse('approval-required', 'The user must approve these code actions before they run.')
  }
  // The adapter is taken directly and not through call, because it runs once for each program and
  // gets the options as a second argument.
  const execute = adapterOf(adapters, 'sandboxExecute')
  if (!execute) return missing('sandboxExecute')
  const programs = listOf(actions).map((action) => {
    const { code, language, files } = recordOf(action)
    return { code: textFrom(code).trim(), language: text(language, 20) || 'python', files: listOf(files) }
  })
  // A program that was shortened or masked isn't the one that the user has agreed to.
  const faults: [isWrong: boolean, reason: string][] = [
    [programs.length === 0 || programs.some(({ code }) => !code), 'Each code action must contain code.'],
    [programs.length > mostPrograms, 'At most 20 code actions can run together.'],
    [programs.some(({ code }) => code.length > longestCode), 'The code is too long.'],
    [programs.some(({ code }) => holdsSecret(code)), 'Code cannot contain secrets.'],
  ]
  const fault = faults.find(([isWrong]) => isWrong)
  if (fault) return refuse('invalid-actions', fault[1])
  // The yes is written in as true because isApproved has already stopped everything else above.
  const options = { requiresApproval: true, approval: { confirmedByUser: true } }
  const run = (program: unknown) => execute(redact(program), options)
  // The limit equals the number of programs, so all start at once, at most 20. The answers keep
  // the order of the actions.
  const slots = await runAtOnce(programs, programs.length, run, 'Action failed.')
  const answers = slots.map((slot) => (slot.ok ? slot.value : slot))
  // An empty answer counts as not done, and so does ok: false; a record without ok counts as done.
  // One failure makes the whole result ok: false, while its data still holds each answer.
  const isDone = (answer: unknown) => Boolean(answer) && recordOf(answer).ok !== false
  return result(answers.every(isDone), 'completed', answers)
}

export async function createAgentShareContractR3(
  agent: unknown,
  action: unknown,
  adapters?: Adapters,
  approval?: unknown,
): Promise<Result> {
  const { id } = recordOf(agent)
  if (!textFrom(id)) return refuse('invalid-agent', 'A saved agent is required.')
  if (!isApproved(approval)) {
    const reason = 'The user must approve sharing or installing this agent.'
    return result(false, 'approval-required', { executed: false }, reason)
  }
  // Every word other than "install" is taken as "share".
  const request = { action: action === 'install' ? 'install' : 'share', agentId: text(id, 180) }
  return call(adapters, 'agentShareResource', request)
}

export async function createScheduledAgentRunR3(schedule: unknown, adapters?: Adapters): Promise<Result> {
  // Here the approval is part of the schedule itself and not a separate argument.
  if (!isApproved(recordOf(schedule).approval)) {
    return result(false, 'approval-required', { created: false }, 'The user must approve this scheduled run.')
  }
  return adapterOf(adapters, 'createScheduledAgentRun')
    ? call(adapters, 'createScheduledAgentRun', { schedule, approvalRequired: true })
    : needsRebase('createScheduledAgentRun')
}

/** Proposals for many issues at once; not one of them is applied. */
export async function prepareBulkIssueResolutionR3(issues: unknown, planner?: unknown): Promise<Result> {
  // The cut to 50 comes before rows without an id are dropped: if 3 of the first 50 lack one, 47
  // remain and the 51st doesn't move up.
  const rows = list(issues, 50)
    .map((issue) => {
      const { id, title, description, state } = recordOf(issue)
      return { id: text(id, 180), title: text(title), description: text(description, 2000), state: text(state, 40) }
    })
    .filter(({ id }) => id)
  if (rows.length === 0) return refuse('no-issues', 'No valid issues were supplied.')
  try {
    // The await has to stay inside the try, so that a planner whose promise rejects also ends as
    // "planning-failed". Without a planner the issues are returned with no proposals.
    const proposedActions = isFunction(planner) ? list(await planner(rows), 50) : []
    return result(true, 'prepared', { issues: rows, proposedActions, apply: false, requiresHumanApproval: true })
  } catch {
    return refuse('planning-failed', 'The batch could not be planned.')
  }
}

export async function postScheduledRunResultR3(run: unknown, adapters?: Adapters): Promise<Result> {
  // Renamed to found because result is the imported function.
  const { id, result: found, chatId } = recordOf(run)
  return adapterOf(adapters, 'postScheduledRunResult')
    ? call(adapters, 'postScheduledRunResult', { runId: text(id, 180), result: found, chatId: text(chatId, 180) })
    : needsRebase('postScheduledRunResult')
}

const mostTasks = 80

export function resolveTaskDependenciesR3(tasks: unknown): Result {
  const given = listOf(tasks)
  // Refused and not cut, since a shortened list could lose a task that others depend on.
  if (given.length > mostTasks) return refuse('too-many-tasks', 'At most 80 tasks can be put in order.')
  const nodes = given.map((task, index) => {
    const { id, name, dependsOn, payload } = recordOf(task)
    // An id that safeName can't accept, such as "my task", becomes task_0 or the like. A
    // dependency on the old id then finds no task, and the list is refused.
    return {
      id: safeName(id) || `task_${index}`,
      name: text(name, 120),
      dependsOn: names(dependsOn, mostTasks),
      payload: redactRecord(payload),
    }
  })
  const { valid, ordered } = inOrder(nodes)
  // Both checks are needed. inOrder finds cycles: two tasks that wait for each other leave 0 of 2
  // ordered. It skips a dependency on a missing task or on itself, so isConnected has to catch
  // those, and repeated ids.
  return valid && isConnected(nodes)
    ? result(true, 'ordered', ordered)
    : refuse('dependency-cycle-or-missing-node', 'Task dependencies contain duplicate IDs, a cycle or a missing task.')
}

export function createIncidentTriagePlanR3(incident: unknown, adapters?: Adapters): Promise<Result> {
  // The incident sits under its own key, so a field in it can't replace the terms beside it.
  return call(adapters, 'triageIncident', {
    incident: incident ?? {},
    actions: 'propose-only',
    requireEvidence: true,
    humanDecides: true,
    watchApprovedFix: true,
  })
}
