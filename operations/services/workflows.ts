/*
 * Runs a list of steps (build, publish, shell, wait, checkpoint) one after another and stops at
 * the first that fails. `runWorkflow116` checks the workflow and then calls the runner that stands
 * under each step's kind; it knows nothing of chats. `runLibraryWorkflow116` finds the chat and
 * gives it runners from `runnersOf`, which all work on that one chat object and so see what
 * earlier steps left in it. Failures come back as results, not as exceptions: a runner answers
 * with `ok: false`, and what it throws is caught.
 */
import {
  CHECKPOINT_PREFIX,
  checkpointClear116,
  checkpointLoad116,
  checkpointSave116,
} from '#builder/delivery/checkpoints'
import { emptyJob } from '#builder/job/job-record'
import { newJobId20 } from '#builder/job/job-status'
import { isBuilding } from '#builder/job/lock'
import { reachIn } from '#chats/known-addresses'
import { guard } from '#core/guard'
import { late, onFirstCall } from '#core/late'
import type { Chat } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { wholeChat } from '#core/whole-chats'
import { pause } from '#relay/deadline'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { isRecord, recordOf } from '#rules/record'
import { messageOf, textOf } from '#rules/text'

// Every page loads this file, and hardly any runs a step.
const { publishHosted75 } = onFirstCall(() => import('#builder/delivery/hosted-page'), 'publishHosted75')
const { runInSandbox } = onFirstCall(() => import('#tools/commands/run'), 'runInSandbox')

/**
 * The type and the check at run time both come from this list. A new kind added here also needs a
 * runner in `runnersOf`, or its steps stop the workflow.
 */
const kinds = ['build', 'publish', 'shell', 'wait', 'checkpoint'] as const
export type StepKind = (typeof kinds)[number]

/**
 * One shape for all kinds. Shell steps read `command`, wait steps read `ms` in milliseconds, and
 * publish and checkpoint steps read nothing but their kind.
 */
export interface Step {
  kind: StepKind
  /** Of a build: what is wanted, and its name. */
  prompt?: string
  name?: string
  command?: string
  ms?: number
}

export interface Workflow {
  name: string
  steps: Step[]
}

/**
 * `step` counts from 0. `detail` is what the runner gave back; `error` is set only when there was
 * no runner or it threw.
 */
export interface StepResult {
  step: number
  kind: string
  ok: boolean
  detail?: unknown
  error?: string
}

export interface WorkflowResult {
  ok: boolean
  /** Each step that ran; the one that failed is the last. */
  results: StepResult[]
  error?: string
  /**
   * Counts from 0. It is absent when all steps ran, and also when none was begun because the
   * workflow is invalid or the chat unknown.
   */
  stoppedAt?: number
}

/**
 * A runner may answer at once or with a promise. A kind may be left out, but a step of that kind
 * then ends the workflow.
 */
export type Runners = Partial<Record<StepKind, (step: Step) => unknown>>

/**
 * Takes anything, since workflows come from outside. It collects the issues of all steps instead
 * of ending at the first; only what isn't a record is turned away at once.
 */
export function validateWorkflow116(workflow: unknown): { ok: boolean; issues: string[] } {
  if (!isRecord(workflow)) return { ok: false, issues: ['Not a workflow.'] }
  const { name, steps } = workflow
  const issues = textOf(name).trim() ? [] : ['The workflow has no name.']
  if (!Array.isArray(steps) || steps.length === 0) issues.push('The workflow has no steps.')
  else {
    for (const [index, step] of steps.entries()) {
      const isKnown = kinds.some((kind) => kind === recordOf(step).kind)
      if (!isKnown) issues.push(`Step ${index + 1} has no known kind.`)
    }
  }
  return { ok: issues.length === 0, issues }
}

/** One step after another, each when the last has ended. What fails ends it: nothing is passed over. */
export async function runWorkflow116(workflow: Workflow, runners: Runners): Promise<WorkflowResult> {
  // Checked as a whole before the first step, so that an unknown kind in step 5 doesn't come to
  // light after four steps have already had their effect.
  const { ok, issues } = validateWorkflow116(workflow)
  if (!ok) return { ok: false, results: [], error: `Workflow invalid: ${issues.join(' ')}` }
  const results: StepResult[] = []
  for (const [index, step] of workflow.steps.entries()) {
    const { kind } = step
    // Adds the failed step as the last result and builds the answer around it. For a shell step at
    // index 1 the message begins "Workflow stopped at step 2 (shell)" and `stoppedAt` is 1.
    const stop = (result: Partial<StepResult>, why: string): WorkflowResult => {
      results.push({ step: index, kind, ok: false, ...result })
      return { ok: false, results, error: `Workflow stopped at step ${index + 1} (${kind})${why}`, stoppedAt: index }
    }
    const run = runners[kind]
    if (!run) {
      return stop({ error: `No runner for step kind "${kind}" — the workflow stops here.` }, ': no runner.')
    }
    try {
      const detail = await run(step)
      // Only false itself or an `ok` that is exactly false counts as failure. A runner that gives
      // nothing back has succeeded.
      if (detail === false || recordOf(detail).ok === false) return stop({ detail }, '.')
      results.push({ step: index, kind, ok: true, detail })
    } catch (error) {
      // The await stands inside the try, so a rejected promise ends up here just like a plain
      // throw.
      return stop({ error: messageOf(error) }, `: ${messageOf(error)}`)
    }
  }
  return { ok: true, results }
}

/** Runs the steps on the build of a chat, which is named by its id. Commands pass the same checks and questions as any. */
export async function runLibraryWorkflow116(chatId: string, workflow: Workflow): Promise<WorkflowResult> {
  // Only the record's own keys count, so an id such as "constructor" finds no chat.
  const chat = Object.hasOwn(state.chats, chatId) ? await wholeChat(chatId) : undefined
  return chat ? runWorkflow116(workflow, runnersOf(chat)) : { ok: false, results: [], error: 'No such chat.' }
}

/** Builds, step by step, for callers from outside. */
export const Library116 = {
  CHECKPOINT_PREFIX,
  checkpointSave116,
  checkpointLoad116,
  checkpointClear116,
  validateWorkflow116,
  runWorkflow116,
  runLibraryWorkflow116,
}

/**
 * In milliseconds: no single wait step lasts longer than a minute.
 */
const longestWait = 60_000

/**
 * The runners read `chat.buildJob` when they run, not when they are made. A checkpoint that
 * follows a build therefore sees the job which that build put there.
 */
function runnersOf(chat: Chat): Runners {
  return {
    // Starts a build and doesn't wait for it: the next step begins while the build may still be
    // running.
    build: ({ prompt = '', name }) => {
      if (!prompt.trim()) return { ok: false, error: 'The build step has no prompt.' }
      // Both the lock and the job's stored status are asked, because the lines below replace the
      // job's record and would take it from a build under way.
      if (isBuilding(chat) || isInFlightJobStatus1(chat.buildJob?.status)) {
        return { ok: false, error: 'A build is already running in this chat.' }
      }
      chat.buildJob = {
        ...emptyJob(),
        jobId20: newJobId20(),
        specText20: prompt,
        projectName: name || 'Workflow build',
      }
      chat.build = true
      save(chat)
      // Not awaited, so the step's `ok` says only that the build was set going. Where
      // `buildRunPass` hasn't been filled in yet, the call does nothing.
      void guard('Running a build', async () => late.buildRunPass?.(chat.id), undefined)
      return { ok: true, note: 'Build started from the workflow step.' }
    },
    publish: async () => {
      const { buildJob: job } = chat
      if (!job) return { ok: false, error: 'No build to publish.' }
      const detail = await publishHosted75(chat, job)
      // Saved whether or not an address came back; only an exception from publishing skips it.
      save(chat)
      // One of the two addresses is enough for success.
      return { ok: Boolean(detail.workerUrl || detail.nodeUrl), detail }
    },
    checkpoint: () => {
      const { jobId20, files, manifest } = chat.buildJob ?? {}
      // Asked before saving, as the line above turns a missing job into empty fields.
      if (!chat.buildJob) return { ok: false, error: 'No build to checkpoint.' }
      return checkpointSave116(jobId20 ?? '', { files, manifest, at: Date.now() })
    },
    // A blank command is turned away before the sandbox is loaded or asked.
    shell: ({ command = '' }) =>
      command.trim()
        ? runInSandbox(command, null, { reach: reachIn(chat) })
        : { ok: false, error: 'The shell step has no command.' },
    wait: async ({ ms }) => {
      // What isn't a number becomes 0, and so does a negative one; 90000 is cut to 60000.
      await pause(Math.min(longestWait, Math.max(0, Number(ms) || 0)))
      return { ok: true }
    },
  }
}
