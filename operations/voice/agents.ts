/*
 * Takes requests about voice agents, checks them and either hands the work on or answers with a
 * validated draft. Input arrives untyped, so each function first reads it through the helpers of
 * the frame, which cut, clean or blank out what doesn't fit. What is refused comes back as an
 * Answer with ok: false. Work that needs the outside goes through the adapters, which the caller
 * passes in with each call, or through a shared library. The functions keep no state of their own
 * between calls.
 */
import { AgentCoreR3 } from '#operations/agent-r3/library'
import { AgentCoreR4 } from '#operations/guard/library'
import { type Adapters, adapterOf, siblingOf } from '#operations/kit/adapters'
import { type Given, textFrom } from '#operations/kit/read'
import {
  type Answer,
  distinct,
  failed,
  filled,
  id,
  invalid,
  isApproved,
  missing,
  ready,
  record,
  records,
  redact,
  redactRecord,
  row,
  text,
  trimmed,
  unapproved,
  upTo,
  whole,
} from '#operations/voice/frame'
import { recordOf } from '#rules/record'

/** One answers quickly, one thinks it over; both start together. */
async function prepareVoiceSupervisorR11(
  given?: Given<'approval' | 'userTask'>,
  adapters?: Adapters | null,
): Promise<unknown> {
  const input = recordOf(given)
  // Approval counts only as confirmedByUser === true. It is asked for before the runner is looked
  // up, so an unapproved request gets APPROVAL_REQUIRED even where no runner exists.
  if (!isApproved(input)) return unapproved()
  const runner = adapterOf(adapters, 'supervisorRunner')
  const library = siblingOf(adapters, 'agentCoreR3', AgentCoreR3)
  if (!runner) return missing('AgentCoreR3.fanOutSubagentsR3 and approved specialist runner')
  const task = text(input.userTask, 2000)
  const tasks = ['fast-talker', 'smart-supervisor'].map((role) => ({ role, task }))
  return library.fanOutSubagentsR3(tasks, runner, 2)
}

/**
 * A longer list is cut, not refused: of ten handoffs the first eight are checked, counted and run.
 */
const mostHandoffs = 8

/** From one voice to the next, in turn; the first that isn't confirmed ends it. */
async function prepareSequentialVoiceAgentHandoffsR11(
  given?: Given<'handoffs' | 'approval'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const input = recordOf(given)
  // An agent name that id can't accept becomes an empty string here, and the check below turns
  // that into a refusal of the whole chain.
  const handoffs = records(input.handoffs, mostHandoffs).map(({ from, to, reason }) => ({
    from: id(from),
    to: id(to),
    reason: text(reason, 300),
  }))
  // An empty list needs its own test because every() is true for it. One bad link refuses all of
  // them before the first transfer, and so does a handoff from an agent to itself.
  if (handoffs.length === 0 || !handoffs.every(({ from, to }) => from && to && from !== to)) {
    return invalid('handoff-chain-invalid', 'A sequential list of valid, distinct agent handoffs is required.')
  }
  // The shape is checked first so that this answer can say how much is waiting: three valid
  // handoffs give handoffs: 3 and executed: false.
  if (!isApproved(input)) return unapproved({ handoffs: handoffs.length })
  const handOff = adapterOf(adapters, 'handoffVoiceAgent')
  if (!handOff) return missing('handoffVoiceAgent')
  const stopped = failed('The handoff chain stopped at the first unconfirmed transfer.')
  const results: unknown[] = []
  try {
    // Each transfer is awaited before the next begins. Started together, later ones would already
    // be under way when an earlier one turns out unconfirmed.
    for (const [index, handoff] of handoffs.entries()) {
      // The adapter gets a copy, so changes it makes to the fields can't reach the order that is
      // built from handoffs at the end.
      const answer = await handOff({ ...handoff }, { index, sequential: true })
      if (recordOf(answer).ok !== true) return stopped
      results.push(answer)
    }
  } catch {
    return stopped
  }
  // The order reads like "greeter>billing", one entry per handoff, in the sequence in which they
  // were confirmed.
  return ready('handoffs-complete', { results, order: handoffs.map(({ from, to }) => `${from}>${to}`) })
}

/** Nothing is spoken that wasn't checked, and it is spoken as it was checked. */
async function guardVoiceReplyBeforeSpeechR11(
  given?: Given<'text' | 'checkNames'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const input = recordOf(given)
  // The reply is read without a limit, because a cut would let the guard judge less than the
  // caller wrote.
  const reply = whole(input.text)
  // Nothing passes because its check was one too many.
  const names = distinct(input.checkNames, Number.POSITIVE_INFINITY)
  // Without a single named check nothing would have been examined, so an empty list is refused
  // instead of counting as passed.
  if (!reply || names.length === 0) return missing('the text of the reply and configured guardrail checks')
  const guard = siblingOf(adapters, 'agentCoreR4', AgentCoreR4)
  try {
    const checks = record(recordOf(adapters).guardrailAdapters)
    const answer = await guard.runOutputGuardrailsR4(reply, names, checks, 'blocking')
    // Only ok: true releases the reply. The text returned is the one given to the guard, not one
    // out of its answer, and ready masks secrets in it like in other values.
    if (recordOf(answer).ok === true) {
      return ready('guarded-for-speech', { text: reply, speak: true, guardrailResult: answer })
    }
    const message = 'The voice reply was withheld by the output guardrail.'
    // The guard's own status is kept, up to 80 characters, and BLOCKED stands in when it has none.
    // The reply itself is left out of the answer.
    return { ok: false, status: text(recordOf(answer).status, 80) || 'BLOCKED', speak: false, message }
  } catch {
    // A guard that throws counts as a refusal too, so a broken check can't let the reply through.
    const message = 'The voice reply was withheld because the output guardrail could not complete.'
    return { ok: false, status: 'FAILED', speak: false, message }
  }
}

function buildVoicePersonalityR11(given?: Given<'name' | 'instructions' | 'voiceId'>) {
  const input = recordOf(given)
  // The cut comes before the trim: 3000 spaces followed by words leave nothing and are refused.
  const instructions = trimmed(input.instructions, 3000)
  if (!instructions) {
    return invalid('personality-instructions-required', 'Write the call personality before saving it.')
  }
  // An unusable voice id doesn't refuse the draft; it is shown as null, meaning none was selected.
  const selectedVoiceId = id(input.voiceId) || null
  return ready('personality-draft', { name: text(input.name, 100), instructions, selectedVoiceId, saved: false })
}

/** A conversation that collects something: its steps, and what leads from one to the next. */
function buildVoiceCollectionStateMachineR11(given?: Given<'states' | 'transitions' | 'initialState'>) {
  const input = recordOf(given)
  const states = records(input.states, 40).map((state) => ({
    id: id(state.id),
    prompt: text(state.prompt, 600),
    terminal: state.terminal === true,
  }))
  // A repeated id makes the set smaller than the list: the states a, b, a give two names for three
  // states and are refused below.
  const names = new Set(states.map((state) => state.id))
  const initialState = id(input.initialState)
  // Names that id couldn't accept are empty and fail here. The length is held to 120, tighter than
  // the 160 characters that id lets through.
  const areNames = [...names].every((name) => name && name.length <= 120)
  if (states.length === 0 || names.size < states.length || !areNames || !names.has(initialState)) {
    return invalid('state-machine-invalid', 'States must have unique identifiers and a declared initial state.')
  }
  // With no limit given, records keeps the first 100 transitions; later ones are neither checked
  // nor returned.
  const transitions = records(input.transitions).map(({ from, to, when }) => ({
    from: id(from),
    to: id(to),
    when: text(when, 160),
  }))
  // Both ends must be declared and the condition must have text. An empty list passes, so a
  // machine of a single state needs no transitions.
  if (!transitions.every(({ from, to, when }) => names.has(from) && names.has(to) && when)) {
    const reason = 'Every transition must connect declared states and include a condition.'
    return invalid('state-transition-invalid', reason)
  }
  return ready('state-machine-validated', { initialState, states, transitions })
}

/**
 * The risk context is redacted while it is read, because the frame itself hands payloads to
 * adapters with secrets included. The fixed field is laid over the payload last, so input can't
 * change it.
 */
const escalate = row({
  adapter: 'escalateHighStakesVoiceTurn',
  reads: { task: upTo(2000), riskContext: redactRecord },
  fixed: { actionBlockedUntilEscalation: true },
  absent: 'The policy for high-stakes turns is not available.',
})

async function prepareHighStakesVoiceEscalationR11(
  given?: Given<'highStakes' | 'task' | 'riskContext'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  // Only the boolean true reaches the row. Otherwise the answer is ok with escalated: false, and
  // no adapter is looked up.
  return recordOf(given).highStakes === true
    ? escalate(given, adapters)
    : ready('escalation-not-required', { escalated: false })
}

/**
 * Every action but list needs approval below, so a name added here is gated without further
 * change.
 */
const boardActions = ['list', 'create', 'claim', 'complete', 'release']

async function applyVoiceTaskBoardUpdateR11(
  given?: Given<'action' | 'board' | 'task' | 'approval'>,
  adapters?: Adapters | null,
): Promise<Answer> {
  const input = recordOf(given)
  const action = textFrom(input.action)
  if (!boardActions.includes(action)) return invalid('board-action-invalid', 'Choose a supported task-board action.')
  if (action !== 'list' && !isApproved(input)) return unapproved()
  const library = siblingOf(adapters, 'agentCoreR3', AgentCoreR3)
  const stores = record(recordOf(adapters).boardAdapters)
  try {
    const task = redactRecord(input.task)
    // The await has to stand inside redact and the try: redact would otherwise copy a promise
    // instead of the answer, and a rejection would get past the catch. The task is redacted on the
    // way in, the answer on the way out.
    return redact(
      await library.manageSharedTaskBoardR3(action, record(input.board), task, stores, input.approval),
    ) as Answer
  } catch {
    return failed('The voice task-board operation failed.')
  }
}

/**
 * The scenario switch is a bare row. Its ids are tested after reading, so one that id turned into
 * an empty string counts as absent.
 */
export const agents = {
  prepareVoiceSupervisorR11,
  prepareSequentialVoiceAgentHandoffsR11,
  guardVoiceReplyBeforeSpeechR11,
  buildVoicePersonalityR11,
  buildVoiceCollectionStateMachineR11,
  prepareHighStakesVoiceEscalationR11,
  applyVoiceTaskBoardUpdateR11,

  switchVoiceCallScenarioR11: row({
    adapter: 'switchVoiceScenario',
    reads: { sessionId: id, scenarioId: id, config: redactRecord },
    needs: [
      filled(['sessionId', 'scenarioId'], 'scenario-switch-invalid', 'A session and declared scenario are required.'),
    ],
    absent: 'The scenarios of a call are not available.',
  }),
}
