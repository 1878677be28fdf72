/*
 * Reads the state of agent runs and derives things from it: size estimates, reports, lessons,
 * steering hints, checkpoint views and review pauses. The caller passes the state in and nothing
 * is remembered between calls, so a changed run exists only in the return value. Loading,
 * replaying, forking and saving go to adapters through one shared helper, which is given the
 * adapter's name and a prepared payload. The run report also feeds the proposal for new agent
 * instructions, so a change to its shape reaches that adapter too.
 */
import {
  type Adapters,
  allowed,
  call,
  clone,
  finite,
  isFunction,
  list,
  newId,
  type Result,
  redact,
  redactRecord,
  refuse,
  result,
  text,
  timeFrom,
  tooLong,
  whole,
} from '#operations/agent-r3/frame'
import { textFrom } from '#operations/kit/read'
import { isRecord, listOf, recordOf } from '#rules/record'

const mostSteps = 80

export function estimateRunContextR3(messages: unknown, reserved?: unknown) {
  const lengths = listOf(messages).map((message) => {
    const { content, text: spoken } = recordOf(message)
    // An empty content falls back to the text field, and the limit keeps one huge message from
    // dominating the estimate.
    return text(content || spoken, 12_000).length
  })
  const estimatedInputCharacters = lengths.reduce((sum, length) => sum + length, 0)
  // The reserve is held between 0 and 200,000, so a negative value cannot lower the estimate.
  const reservedCharacters = Math.min(200_000, Math.max(0, finite(reserved)))
  const estimatedTotalCharacters = estimatedInputCharacters + reservedCharacters
  // The limit itself is still allowed. Messages of 30,000 characters with 80,000 reserved make
  // 110,000 and are over it, while exactly 100,000 is not.
  const overSoftLimit = estimatedTotalCharacters > 100_000
  return { estimatedInputCharacters, reservedCharacters, estimatedTotalCharacters, overSoftLimit }
}

/** That a goal is reached is never the agent's own word. */
export function checkGoalCompletionR3(goal: unknown, stepResult: unknown, verifier: unknown) {
  const unverified = (reason: string) => ({ complete: false, verified: false, reason })
  if (!isFunction(verifier)) return unverified('A goal verifier has not been supplied.')
  try {
    const verdict = verifier(redact(goal), redact(stepResult))
    const { complete, detail } = recordOf(verdict)
    // The verified flag says that the verifier answered, not that the goal was reached: an answer
    // of { complete: 'yes' } gives complete false and verified true. The verifier has to answer at
    // once, since its result is read without waiting.
    return { complete: verdict === true || complete === true, verified: true, detail: text(detail, 400) }
  } catch {
    return unverified('The goal verifier failed.')
  }
}

const mostHints = 11

/** Writes down what the user wants changed. The run reads it before its next step. */
export function steerAgentRunR3(run: unknown, hint: unknown) {
  if (!isRecord(run) || !['running', 'paused', 'waiting_approval'].includes(run.status as string)) {
    return { ok: false, status: 'not-running' }
  }
  const told = whole(hint, 2000)
  if (told === null) return { ok: false, status: 'too-long' }
  // The hint goes into a clone, so the caller must store the returned run for the hint to take
  // effect.
  const steered = recordOf(clone(run))
  const hints = listOf(steered.steeringHints)
  // Room is made before the new hint is added, so the list ends with at most 11. If the third of
  // 11 hints has been consumed, that one goes. If none has, findIndex gives -1, Math.max turns it
  // into 0, and the oldest goes unread.
  while (hints.length >= mostHints) {
    // One that was read has done its work.
    const read = hints.findIndex((one) => recordOf(one).consumed === true)
    hints.splice(Math.max(0, read), 1)
  }
  const added = { id: newId('hint'), text: told, at: Date.now(), consumed: false }
  steered.steeringHints = [...hints, added]
  return { ok: added.text !== '', run: steered }
}

/** Where a saved run would go on. Nothing goes on yet. */
export async function resumeAgentLoopR3(runId: unknown, adapters?: Adapters): Promise<Result> {
  const loaded = await call(adapters, 'loadRunLoopState', { runId: text(runId, 180) })
  if (!loaded.ok) return loaded
  const saved = recordOf(loaded.data)
  if (!Array.isArray(saved.steps) || !textFrom(saved.runId)) {
    return refuse('invalid-state', 'The saved run state is incomplete.')
  }
  // Only these two statuses block a resume. A run saved as failed or paused can still be picked
  // up.
  if (saved.status === 'completed' || saved.status === 'cancelled') {
    return refuse('not-resumable', 'This run is already finished.')
  }
  // The position and steps are handed back for the caller to continue with. A negative loop index
  // becomes 0.
  return result(true, 'resumable', {
    runId: text(saved.runId, 180),
    loopIndex: Math.max(0, finite(saved.loopIndex)),
    steps: saved.steps,
    variables: saved.variables ?? {},
  })
}

const runStates = [
  'unknown',
  'completed',
  'failed',
  'cancelled',
  'paused',
  'queued',
  'running',
  'waiting_approval',
] as const
const stepStates = ['pending', 'running', 'completed', 'failed', 'skipped'] as const

export function buildRunReportR3(given: unknown) {
  const run = recordOf(given)
  const all = listOf(run.steps)
  // Only the listed steps are cut to 80, while both counts below use the full list. A run of 100
  // steps whose only failure comes after the 80th reports 100 steps and one failure, though no
  // listed step shows it.
  const steps = all.slice(0, mostSteps).map((given, index) => {
    const { name, status, summary, outputSummary } = recordOf(given)
    return {
      index,
      name: text(name, 120),
      status: allowed(status, stepStates),
      summary: text(summary || outputSummary, 400),
    }
  })
  return {
    runId: text(run.id, 180),
    status: allowed(run.status, runStates),
    startedAt: timeFrom(run.startedAt),
    finishedAt: timeFrom(run.finishedAt),
    stepCount: all.length,
    failedStepCount: all.filter((step) => recordOf(step).status === 'failed').length,
    steps,
  }
}

/** What was seen, for the user to read; no agent learns from it by itself. */
export function deriveRunLessonsR3(run: unknown) {
  const lessons = list(recordOf(run).steps, mostSteps).flatMap((given, step) => {
    const { status, lesson, errorSummary } = recordOf(given)
    // A step's own lesson comes first. A failed step without one falls back to its error summary
    // and then to the fixed sentence. A completed step without a lesson yields an empty string and
    // is dropped below.
    const learned = text(lesson || (status === 'failed' && (errorSummary || 'This step did not complete.')) || '', 400)
    // Steps in other states, such as pending or skipped, find no kind here and teach nothing.
    const kind = { failed: 'failure', completed: 'success' }[status as string]
    return kind && learned ? [{ kind, step, lesson: learned, confidence: 'observed' }] : []
  })
  // The cut to 40 comes after steps without a lesson are dropped, so these do not use up places.
  return { runId: text(recordOf(run).id, 180), lessons: lessons.slice(0, 40), applyAutomatically: false }
}

/**
 * IDs are compared exactly and before any cleaning, so 7 does not find '7'. If two checkpoints
 * share an ID, the first one is used.
 */
const checkpointOf = (run: unknown, id: unknown) =>
  listOf(recordOf(run).checkpoints).find((one) => isRecord(one) && one.id === id) as Record<string, unknown> | undefined

/**
 * One object serves every such refusal, so callers must not modify it.
 */
const noCheckpoint = refuse('not-found', 'The selected checkpoint does not exist.')

/** A look at the checkpoints answers at once; only a real replay takes its time. */
export function manageRunCheckpointsR3(action: unknown, run: unknown, checkpointId?: unknown, adapters?: Adapters) {
  // The timeline covers all checkpoints and needs no ID, so it is answered before the lookup. It
  // and the preview return plain objects, whereas a replay goes through the adapter helper, so a
  // caller that handles every action should await the answer.
  if (action === 'timeline') {
    const timeline = listOf(recordOf(run).checkpoints).map((given, index) => {
      const { id, label, createdAt, stepIndex } = recordOf(given)
      return {
        id: text(id, 180),
        index,
        label: text(label, 160),
        createdAt: timeFrom(createdAt),
        stepIndex: finite(stepIndex),
      }
    })
    return { ok: true, timeline }
  }
  const checkpoint = checkpointOf(run, checkpointId)
  if (!checkpoint) return noCheckpoint
  if (action === 'replay-preview') {
    const replayWouldStartAt = finite(checkpoint.stepIndex)
    return result(true, 'preview', { checkpoint, replayWouldStartAt, executed: false })
  }
  if (action === 'replay') return call(adapters, 'replayRunCheckpoint', { runId: recordOf(run).id, checkpointId })
  // Reached only when the checkpoint exists. An unknown action combined with an unknown checkpoint
  // is answered with not-found instead.
  return refuse('invalid-action', 'Choose timeline, replay-preview or replay.')
}

export async function forkRunFromCheckpointR3(
  run: unknown,
  checkpointId: unknown,
  editedState?: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const checkpoint = checkpointOf(run, checkpointId)
  if (!checkpoint) return noCheckpoint
  // Only null or undefined falls through to the next choice. An empty object given as the edited
  // state is kept and replaces what the checkpoint held.
  const state = editedState ?? checkpoint.state ?? {}
  return call(adapters, 'forkRunFromCheckpoint', { runId: recordOf(run).id, checkpointId, state })
}

/**
 * Builds the record of a pause and nothing more. The run is not changed, so holding it back and
 * storing the later decision are left to the caller.
 */
export function createReviewPauseR3(run: unknown, checkpoint: unknown, reason?: unknown) {
  return {
    id: newId('review'),
    runId: text(recordOf(run).id, 180),
    checkpointId: text(recordOf(checkpoint).id, 180),
    status: 'waiting_for_review',
    reason: text(reason, 500) || 'Review is required before this run continues.',
    decision: null,
    createdAt: Date.now(),
    actionAllowed: false,
  }
}

export async function saveDurableProcessR3(state: unknown, adapters?: Adapters): Promise<Result> {
  // Redaction comes before the check and the save, so the adapter receives the redacted process
  // and a resumed one cannot get back what was taken out.
  const process = recordOf(redactRecord(state))
  return textFrom(process.id) && Array.isArray(process.steps)
    ? call(adapters, 'saveDurableProcess', { process })
    : refuse('invalid-state', 'A process ID and step list are required.')
}

/** What an agent would have done, and none of it done. */
export function prepareRecordOnlyRunR3(trigger: unknown, actions: unknown) {
  const planned = list(actions, mostSteps).map((action) => {
    const { name, summary } = recordOf(action)
    // The flag is set here and not read from the action, so an action that claims to have been
    // executed is still recorded as not executed.
    return { name: text(name, 120), summary: text(summary, 300), executed: false }
  })
  return {
    id: newId('record'),
    trigger: redactRecord(trigger),
    actions: planned,
    mode: 'record-only',
    status: 'recorded',
    createdAt: Date.now(),
  }
}

export async function reevaluateDroppedTriggerR3(record: unknown, adapters?: Adapters): Promise<Result> {
  const { id, reason } = recordOf(record)
  return textFrom(id) && textFrom(reason)
    ? call(adapters, 'reevaluateDroppedTrigger', { record, dryRun: true })
    : refuse('invalid-record', 'A dropped-trigger record is required.')
}

export async function proposeSavedAgentInstructionEditR3(
  agent: unknown,
  runs: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const { id, instructions } = recordOf(agent)
  if (!textFrom(id)) return refuse('invalid-agent', 'A saved agent is required.')
  const told = whole(instructions, 6000)
  // Instructions that are too long are refused instead of shortened, because a proposal based on
  // half of them could lose the rest.
  if (told === null) return tooLong
  return call(adapters, 'proposeAgentInstructionEdits', {
    agentId: text(id, 180),
    instructions: told,
    reports: list(runs, 20).map(buildRunReportR3),
    apply: false,
  })
}
