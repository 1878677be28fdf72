/*
 * Covers what several agents need in order to work together: messages, profiles, tool scopes,
 * mentions, roundtables, role records and parallel work. Some functions only build or check a
 * record, while others pass a cleaned request to an adapter. Subagent tasks and research subtopics
 * share one bounded parallel runner, which yields a slot per task marked ok or not. The roundtable
 * floor and the setup interview keep no memory here, so the caller must feed the returned state
 * into the next call. Sending a message and starting a roundtable each need the user's approval.
 */
import {
  type Adapters,
  call,
  clone,
  finite,
  isApproved,
  isFunction,
  list,
  missing,
  names,
  needsRebase,
  newId,
  type Result,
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
import { isRecord, recordOf } from '#rules/record'

export async function sendAgentSessionMessageR3(
  fromSession: unknown,
  toSession: unknown,
  message: unknown,
  adapters?: Adapters,
  approval?: unknown,
): Promise<Result> {
  // A message over the limit is turned down as a whole, so the receiving session never gets one
  // that was cut short.
  const said = whole(message, 4000)
  if (said === null) return tooLong
  const letter = { fromSession: text(fromSession, 180), toSession: text(toSession, 180), message: said }
  if (Object.values(letter).includes('')) {
    return refuse('invalid-message', 'Both session IDs and a message are required.')
  }
  // The message is checked first, so the user is not asked to approve one that could not be sent
  // anyway.
  if (!isApproved(approval)) {
    return result(false, 'approval-required', { executed: false }, 'The user must approve sending this message.')
  }
  // The adapter is looked up here so that a missing one gets the needsRebase answer in place of
  // the one call would give.
  return adapterOf(adapters, 'sendAgentSessionMessage')
    ? call(adapters, 'sendAgentSessionMessage', letter)
    : needsRebase('sendAgentSessionMessage')
}

export function createAgentProfileR3(profile: unknown): Result {
  const { id, name, role, instructions, tools, modelId, enabled } = recordOf(profile)
  const called = safeName(name)
  if (!called) return refuse('invalid-profile', 'A valid profile name is required.')
  const told = whole(instructions, 6000)
  if (told === null) return tooLong
  return result(true, 'draft', {
    id: safeName(id) || newId('profile'),
    name: called,
    role: text(role, 120),
    instructions: told,
    tools: names(tools, 40),
    modelId: text(modelId, 180) || null,
    enabled: enabled === true,
  })
}

export function validateAgentToolScopeR3(agent: unknown, toolCall: unknown) {
  const { name, namespace } = recordOf(toolCall)
  const [called, space] = [safeName(name), safeName(namespace)]
  // The comparison uses the full address. A call to search in the namespace web becomes
  // web.search, which an entry of plain search does not cover.
  const tool = called && space ? `${space}.${called}` : called
  const allowed = tool !== '' && names(recordOf(agent).allowedTools, 80).includes(tool)
  return { allowed, tool, reason: allowed ? '' : 'This agent is not allowed to use that tool.' }
}

export interface Mention {
  name: string
  agentId: string
}

export function resolveAgentMentionR3(message: unknown, team: unknown): Mention[] {
  const members = list(recordOf(team).members, 40).map(recordOf)
  const found = new Map<string, Mention>()
  // Counts every mention that matches a member, repeats included. Twenty times the same name
  // therefore ends the scan with one agent found, which bounds the work on a long message.
  let met = 0
  for (const [, name] of textFrom(message).matchAll(/@([\w.-]{1,64})/g)) {
    // Case is ignored, and the first member with a matching name wins. The pattern takes in no
    // spaces, so a name that contains one cannot be matched.
    const member = members.find((one) => textFrom(one.name).toLowerCase() === name!.toLowerCase())
    if (!member) continue
    const agentId = text(member.id, 180)
    // Keyed by agent ID, so two mentions of one agent give a single entry, and the result follows
    // the order of first mention.
    if (agentId && !found.has(agentId)) found.set(agentId, { name: text(member.name, 80), agentId })
    met += 1
    if (met === 20) break
  }
  return [...found.values()]
}

/** Whether a task has run, not what came out of it: the caller reads each answer. */
export async function fanOutSubagentsR3(tasks: unknown, runner: unknown, maxParallel?: unknown) {
  if (!isFunction(runner)) return refuse('missing-runner', 'A subagent runner must be supplied.')
  const taken = list(tasks, 30)
  if (taken.length === 0) return refuse('no-tasks', 'At least one subagent task is required.')
  // Zero or a missing number means 4, and the rest is held between 1 and 8 and cut to a whole
  // number. So 20 gives 8, -3 gives 1 and 2.7 gives 2.
  const atOnce = Math.trunc(Math.min(8, Math.max(1, finite(maxParallel) || 4)))
  // The runner works on a clone, so what it does to a task does not reach the caller's list.
  const run = (task: unknown, index: number) => runner(clone(task), index)
  const results = await runAtOnce(taken, atOnce, run, 'Subagent task failed.')
  // The value is wrapped because flatMap removes one level of arrays: a task that answers with a
  // list stays one entry.
  const mergedInput = results.flatMap((slot) => (slot.ok ? [slot.value] : []))
  // With five tasks and one failure, ok is false, mergedInput holds four values and results still
  // has all five slots. The status says only that every task has had its turn.
  return { ok: mergedInput.length === results.length, status: 'completed', results, mergedInput }
}

export async function runAgentRoundtableR3(
  topic: unknown,
  participants: unknown,
  adapters?: Adapters,
  approval?: unknown,
): Promise<Result> {
  // Approval is asked for before the topic and participants are checked, so an incomplete table
  // without approval gets this answer first.
  if (!isApproved(approval)) {
    return result(false, 'approval-required', { executed: false }, 'The user must approve starting the roundtable.')
  }
  const table = { topic: text(topic, 1000), participants: names(participants, 8) }
  return table.topic && table.participants.length >= 2
    ? call(adapters, 'runAgentRoundtable', { ...table, maxRounds: 3, requireSynthesis: true })
    : refuse('invalid-roundtable', 'A topic and at least two participants are required.')
}

const topologies = ['round-robin', 'moderated', 'free-discussion']

/** Who may speak. Letting them speak is the caller's. */
export function manageRoundtableFloorR3(given: unknown, action: unknown, participant?: unknown): Result {
  // Without a given state the order is empty, so every grant is refused until the caller supplies
  // a state that lists participants.
  const start = { order: [], floor: null, topology: topologies[0] }
  const state = isRecord(given) ? recordOf(clone(given)) : start
  // Both updates and refusals return this tidied table, so the caller can carry on from either.
  const table = { ...state, order: names(state.order, 8) }
  const no = (status: string, reason: string) => result(false, status, table, reason)
  switch (action) {
    case 'grant':
      return table.order.includes(participant as string)
        ? result(true, 'updated', { ...table, floor: participant })
        : no('unknown-participant', 'The participant is not in this roundtable.')
    case 'release':
      return result(true, 'updated', { ...table, floor: null })
    case 'topology':
      // For this action the participant argument carries the name of the topology.
      return topologies.includes(participant as string)
        ? result(true, 'updated', { ...table, topology: participant })
        : no('invalid-topology', 'The discussion topology is not supported.')
    default:
      return no('invalid-action', 'Choose grant, release or topology.')
  }
}

/**
 * A Map finds only its own keys. In a plain object, a kind such as 'constructor' would find an
 * inherited member and pass for a template.
 */
const templates = new Map(
  Object.entries({
    research: [
      ['researcher', 'Find and verify evidence'],
      ['critic', 'Check gaps and assumptions'],
      ['synthesiser', 'Combine verified findings'],
    ],
    build: [
      ['planner', 'Break work into steps'],
      ['implementer', 'Prepare the requested changes'],
      ['reviewer', 'Review the proposed changes'],
    ],
    writing: [
      ['writer', 'Prepare a draft'],
      ['critic', 'Review clarity and accuracy'],
      ['editor', 'Resolve the review notes'],
    ],
  }),
)

export function createTeamTemplateR3(kind: unknown): Result<{
  id: string
  members: { name: string; role: string }[]
  requiresUserSelection: true
}> {
  const template = templates.get(kind as string)
  if (!template) return refuse('not-found', 'The requested team template is not available.')
  // Builds new member objects for each call, so a caller who edits a team does not alter the
  // shared template.
  const members = template.map(([name, role]) => ({ name: name!, role: role! }))
  // The ID depends on the kind alone. Two teams of the kind build both get team_build, so it does
  // not tell them apart.
  return result(true, 'template', { id: `team_${kind}`, members, requiresUserSelection: true })
}

export const subagentRoles = [
  'researcher',
  'planner',
  'writer',
  'critic',
  'reviewer',
  'coder',
  'synthesiser',
  'vision',
] as const

export function createNamedSubagentRoleR3(role: unknown, input?: unknown, parentRun?: unknown): Result {
  if (!subagentRoles.some((one) => one === role)) return refuse('unknown-role', 'Choose a supported subagent role.')
  // The isolation flags are statements in the prepared record. Nothing is started here, so whoever
  // runs the subagent has to honour them.
  return result(true, 'prepared', {
    id: newId('subagent'),
    role,
    parentRunId: text(recordOf(parentRun).id, 180),
    context: redactRecord(input),
    isolated: true,
    sharedHistory: false,
    sharedCredentials: false,
  })
}

const questions = [
  'What should this agent help you accomplish?',
  'What should it avoid doing?',
  'Which kinds of information may it use?',
  'What should a good result look like?',
] as const

/** One question at a time. Without an answer, the open question comes again. */
export function runAgentSetupInterviewR3(given?: unknown, answer?: unknown) {
  const state = recordOf(clone(recordOf(given)))
  const answers = list(state.answers, questions.length)
  // The index may come from stored state, so it is held between 0 and the number of questions and
  // cut to a whole number.
  let index = Math.trunc(Math.min(questions.length, Math.max(0, finite(state.index))))
  // Null and undefined mean that no answer was given. An empty string counts as one and moves the
  // interview on.
  if (answer !== undefined && answer !== null && index < questions.length) {
    answers[index] = text(answer, 1200)
    index += 1
  }
  // With index 3 and an answer, the fourth place is filled and the index becomes 4, so
  // nextQuestion is null and the draft appears. Any further answer is ignored.
  const complete = index === questions.length
  // The names follow the order of the questions, so a question that is moved or added needs the
  // same change here.
  const [goal, boundaries, allowedInformation, successCriteria] = questions.map((_, place) =>
    text(answers[place], 1200),
  )
  return {
    complete,
    nextQuestion: questions[index] ?? null,
    state: { ...state, index, answers },
    draft: complete ? { goal, boundaries, allowedInformation, successCriteria } : null,
  }
}

export async function runParallelResearchR3(topic: unknown, subtopics: unknown, adapters?: Adapters): Promise<Result> {
  const parts = names(subtopics, 8)
  if (parts.length === 0) return refuse('no-subtopics', 'At least one research subtopic is required.')
  const research = adapterOf(adapters, 'researchSubtopic')
  const synthesise = adapterOf(adapters, 'synthesiseResearch')
  // Both adapters must be there before any research starts, so no work is spent on findings that
  // could not be combined. If both are missing, researchSubtopic is the one named.
  if (!research || !synthesise) return missing(research ? 'synthesiseResearch' : 'researchSubtopic')
  const about = text(topic, 1000)
  const tasks = parts.map((subtopic) => ({ topic: about, subtopic }))
  const slots = await runAtOnce(tasks, 4, research, 'Subagent task failed.')
  const findings = slots.flatMap((slot) => (slot.ok ? [slot.value] : []))
  // One failed subtopic is enough to hold back the synthesis. The slots go back with the refusal,
  // so the finished findings are not lost.
  if (findings.length < slots.length) {
    const reason = 'One or more research tasks failed; synthesis was not started.'
    return result(false, 'partial-research', slots, reason)
  }
  // Prepared once because an answer of ok false and a thrown error end the same way. It carries
  // the slots, so the synthesis can be tried again without new research.
  const unfinished = result(false, 'synthesis-failed', slots, 'The research synthesis could not be completed.')
  try {
    const synthesis = await synthesise({ topic: about, findings })
    return recordOf(synthesis).ok === false ? unfinished : result(true, 'completed', synthesis)
  } catch {
    return unfinished
  }
}

export function manageAgentSessionsR3(filter: unknown, adapters?: Adapters): Promise<Result> {
  const { teamId, status, limit } = recordOf(filter)
  return call(adapters, 'listAgentSessions', {
    teamId: text(teamId, 180),
    status: text(status, 40),
    limit: Math.min(100, Math.max(1, finite(limit) || 30)),
  })
}

export async function runWriterCriticPairR3(prompt: unknown, adapters?: Adapters): Promise<Result> {
  const asked = whole(prompt, 6000)
  // Fixed terms that the caller cannot change, so the adapter is asked for the same bounded
  // exchange each time.
  const terms = { maxCycles: 2, finalRequiresWriterRevision: true }
  return asked === null ? tooLong : call(adapters, 'writerCriticPair', { prompt: asked, ...terms })
}
