/*
 * Prepares agent work and hands the doing of it to an executor, an aggregator or a named adapter
 * that the caller supplies. Input arrives as unknown, so it is read through bounded helpers before
 * use, and refusals come back as results with a status. Tool batches and workflows need an
 * approval; without it they return the plan, marked as not executed. Nothing is remembered here
 * between calls: ledgers, scratchpads and records live behind the adapters.
 */
import { prepareToolDryRunR2 } from '#capability/agent-r2/threads'
import { calculate } from '#capability/agent-r3/calculation'
import {
  type Adapters,
  call,
  checkSchema,
  clone,
  failed,
  finite,
  isApproved,
  isFunction,
  list,
  missing,
  names,
  needsRebase,
  newId,
  type Result,
  readAnswer,
  redact,
  redactRecord,
  refuse,
  result,
  runAtOnce,
  text,
} from '#capability/agent-r3/frame'
import { workflowFrom } from '#capability/agent-r3/workflows'
import { adapterOf, ask } from '#capability/kit/adapters'
import { textFrom } from '#capability/kit/read'
import { listOf, recordOf } from '#rules/record'

/**
 * The executor is checked before the approval, so even a mere plan needs one. The workflow
 * function below does it the other way round.
 */
export async function executeBatchToolCallsR3(calls: unknown, executor: unknown, options?: unknown) {
  if (!isFunction(executor)) return refuse('missing-executor', 'A verified tool executor must be supplied.')
  const taken = list(calls, 20)
  const { approval, maxParallel } = recordOf(options)
  if (!isApproved(approval)) {
    const planned = taken.map((call) => ({ name: text(recordOf(call).name, 120), executed: false }))
    return result(true, 'approval-required', { planned, executed: false })
  }
  // Keeps the number between 1 and 6: a reading of 10 gives 6, 2.7 gives 2 and −4 gives 1. Zero
  // counts as unset and gives 3.
  const atOnce = Math.trunc(Math.min(6, Math.max(1, finite(maxParallel) || 3)))
  const run = (call: unknown, index: number) => executor(clone(call), { index })
  const results = await runAtOnce(taken, atOnce, run, 'Tool call failed.')
  // The status says that the batch has ended, not that it went well; that is told by ok. An empty
  // batch is ok, since every holds for an empty list.
  return { ok: results.every(({ ok }) => ok), status: 'completed', results }
}

/** One step after another, each with what those before it have found. */
export async function runNamedToolWorkflowR3(
  definition: unknown,
  executor: unknown,
  approval?: unknown,
): Promise<Result> {
  const read = workflowFrom(definition)
  if ('refusal' in read) return read.refusal
  const { workflow } = read
  // Asked before the executor is looked at, so a workflow can be shown for approval while no
  // executor is there yet.
  if (!isApproved(approval)) return result(true, 'approval-required', { workflow, executed: false })
  if (!isFunction(executor)) return missing('named-workflow executor')
  const outputs: Record<string, unknown> = {}
  for (const step of workflow.steps) {
    // Steps are awaited one by one, as each gets the outputs so far. It gets them as a clone,
    // apart from the record kept here. An answer counts as done unless it says ok: false, so one
    // without an ok field passes.
    const output = await ask(
      (...given) => executor(...given),
      [clone(step), clone(outputs)],
      (answer) => ({ answer, isDone: recordOf(answer).ok !== false }),
      () => ({ answer: null, isDone: false }),
    )
    if (!output.isDone) {
      const reason = 'A workflow step failed; later steps were not run.'
      // What earlier steps found is kept. It lies in a result inside the result, one level deeper
      // than after a success.
      return result(false, 'step-failed', result(false, 'step-failed', { ok: false, outputs }, reason))
    }
    // Redacted before it is stored, so later steps and the caller see the redacted form. A
    // repeated step id would replace the earlier output.
    outputs[step.id] = redact(output.answer)
  }
  return result(true, 'completed', { ok: true, outputs })
}

export function runMixtureOfAgentsR3(prompt: unknown, adapters?: Adapters): Promise<Result> {
  const request = { prompt: text(prompt, 6000), proposalCount: 3, requireDistinctProposals: true, aggregate: true }
  return call(adapters, 'mixtureOfAgents', request)
}

/** Each layer sees only what the one before has made of it. */
export function aggregateAgentLayersR3(layers: unknown, aggregator: unknown): Result {
  if (!isFunction(aggregator)) return refuse('missing-aggregator', 'An aggregation function is required.')
  const taken = list(layers, 5)
  // Has to come before the reduce, which has no starting value and would throw on an empty list.
  if (taken.length === 0) return refuse('empty-layers', 'At least one aggregation layer is required.')
  try {
    // The first layer is the starting sum: a, b, c become aggregator(aggregator(a, b), c), and a
    // single layer comes back without a call. The aggregator has to answer at once, as no promise
    // is awaited.
    const sum = taken.reduce((sum, layer) => aggregator(redact(sum), redact(layer)))
    return result(true, 'aggregated', sum)
  } catch {
    return refuse('aggregation-failed', 'The aggregation layer failed.')
  }
}

/**
 * Makes a proposal from the completed steps of a completed run and applies nothing. If no step was
 * completed, the playbook still comes back, but with ok false.
 */
export function createAgentPlaybookR3(run: unknown): Result {
  const { status, goal, title, steps: given } = recordOf(run)
  if (status !== 'completed') return refuse('not-successful', 'A completed run is required to propose a playbook.')
  // The bound of 80 is set before the filter, so it counts steps that were not completed too.
  const steps = list(given, 80)
    .map(recordOf)
    .filter(({ status }) => status === 'completed')
    .map(({ name, reusableInstruction, summary }) => ({
      name: text(name, 120),
      instruction: text(reusableInstruction || summary, 600),
    }))
  const playbook = { id: newId('playbook'), title: text(goal || title, 180), steps, applyToSavedAgent: false }
  return result(steps.length > 0, 'proposal', playbook)
}

export function runVisionSubagentR3(input: unknown, adapters?: Adapters): Promise<Result> {
  const { images, question } = recordOf(input)
  return call(adapters, 'visionSubagent', { images: list(images, 12), question: text(question, 2000), readOnly: true })
}

/** Stores that only grow: a record of what happened is never changed afterwards. */
function append(adapters: unknown, name: string, record: object, absent: string): Promise<Result> | Result {
  // The adapter is looked up first so that its absence is told in the caller's words. The flag
  // stands after the spread, where no field of the record can override it.
  return adapterOf(adapters, name) ? call(adapters, name, { ...record, appendOnly: true }) : missing(name, absent)
}

export async function appendAgentTaskLedgerR3(ledgerId: unknown, entry: unknown, adapters?: Adapters): Promise<Result> {
  const absent = 'No verified append-only ledger store is present in the supplied out311 materials.'
  // Only null and undefined become an empty record; 0 or an empty text goes along as it is.
  return append(adapters, 'appendAgentTaskLedger', { ledgerId: text(ledgerId, 180), entry: entry ?? {} }, absent)
}

export async function appendDurableRunAttemptR3(
  runId: unknown,
  attempt: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const absent = 'No verified append-only durable turn-log store is present in the supplied out311 materials.'
  return append(adapters, 'appendRunAttempt', { runId: text(runId, 180), attempt: attempt ?? {} }, absent)
}

export async function recordDroppedTriggerR3(
  trigger: unknown,
  reason: unknown,
  chatId?: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const record = {
    id: newId('dropped'),
    triggerId: text(recordOf(trigger).id, 180),
    reason: text(reason, 500),
    chatId: text(chatId, 180),
    status: 'dropped',
    createdAt: Date.now(),
  }
  // Tests the texts as they were read, not the raw input. The chat ID may stay empty.
  if (!record.triggerId || !record.reason) {
    return refuse('invalid-record', 'A trigger ID and reason are required.')
  }
  const absent = 'No verified dropped-trigger storage or thread-link UI exists in out311.'
  return append(adapters, 'appendDroppedTrigger', { record }, absent)
}

export function solveCalculationByCodeR3(given: unknown): Result<{ expression: string; value: number }> {
  const expression = text(given, 500)
  const answer = calculate(expression)
  // The calculation answers with a number or with the reason for refusing. The type is tested
  // because 0 is a valid value.
  return typeof answer === 'number'
    ? result(true, 'calculated', { expression, value: answer })
    : refuse('invalid-expression', answer)
}

/**
 * Looks at characters without regard to quotes, so echo "a < b" is held for review as well.
 */
const compound = /\||&&|;|`|\$\(|[<>]/

/** What a command would be, for the user to read. It is never run. */
export function prepareShellDryRunR3(given: unknown, context?: unknown): Result {
  const command = text(given, 2000)
  if (!command) return refuse('empty-command', 'A command is required for the preview.')
  if (compound.test(command)) {
    const reason = 'Compound or redirected commands require a separate review.'
    return result(false, 'review-required', { command, executed: false }, reason)
  }
  const plan = prepareToolDryRunR2([{ name: 'shell', arguments: { command } }], { execute: false })
  const workingDirectory = text(recordOf(context).workingDirectory, 300)
  return result(true, 'preview', { command, workingDirectory, plan, executed: false, requiresApproval: true })
}

export async function createIsolatedToolEnvironmentR3(sessionId: unknown, adapters?: Adapters): Promise<Result> {
  const name = 'createIsolatedToolEnvironment'
  return adapterOf(adapters, name)
    ? call(adapters, name, { sessionId: text(sessionId, 180), isolated: true, destroyAfterTask: true })
    : missing(name, 'The per-session environment backend is not present in the supplied source.')
}

/** The server repairs tool calls by itself; this only says what it would need. */
export function normaliseToolCallOnWorkerR3(toolCall: unknown, schema: unknown) {
  // Only the outcome fields are taken over, to stand beside the contract. Nothing is repaired
  // here; the contract describes the work.
  const { ok, status, reason } = needsRebase(
    'The Worker script is not present here. Rebase against the shipped /v1 request path; do not add an endpoint.',
  )
  const contract = {
    input: redactRecord(toolCall),
    schema: redactRecord(schema),
    repairAttempts: 1,
    validationMustBeRepeatedAfterRepair: true,
  }
  return { ok, status, contract, reason }
}

export function validateStructuredOutputLevelR3(value: unknown, schema: unknown, given?: unknown): Result {
  // An unknown or absent level becomes strict. Standard and strict differ only in the level that
  // is reported; lenient alone changes the outcome.
  const level = ['standard', 'lenient'].find((one) => one === given) ?? 'strict'
  const { valid, issues } = checkSchema(value, schema)
  if (valid) return result(true, 'valid', { level, value, issues: [] })
  // Lenient hands the value on together with its issues, while the other levels leave the value
  // out.
  return level === 'lenient'
    ? result(true, 'accepted-with-warnings', { level, value, issues })
    : result(false, 'invalid', { level, issues }, 'The structured result did not pass validation.')
}

export async function runDataAnalysisAgentR3(
  dataset: unknown,
  question: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const { rows: given, columns: told } = recordOf(dataset)
  // Cut and redacted before anything else, so the profile and the request speak of the same rows.
  const rows = listOf(given).slice(0, 5000).map(redact)
  if (rows.length === 0) return refuse('empty-dataset', 'A dataset with rows is required.')
  const columns = names(told)
  // The count is of the rows taken: 7000 given rows count as 5000. Without named columns the first
  // row decides, so {a: 1} followed by {a: 2, b: 3} gives only a.
  const profile = {
    rowCount: rows.length,
    columns: columns.length > 0 ? columns : names(Object.keys(recordOf(rows[0]))),
    sample: rows.slice(0, 5),
  }
  const analyse = adapterOf(adapters, 'runDataAnalysis')
  if (!analyse) {
    const reason = 'The model-callable sandbox/data-analysis executor is not present in the supplied files.'
    return missing('runDataAnalysis', reason)
  }
  // Called directly: a common request would lose all rows but the first hundred.
  const request = { profile, question: text(question, 3000), dataset: rows, produceCharts: true, returnReport: true }
  return ask(analyse, [request], readAnswer, () => failed)
}

export async function reviewDocumentWithAgentR3(document: unknown, adapters?: Adapters): Promise<Result> {
  const { title, text: body } = recordOf(document)
  const read = { title: text(title, 200), text: text(body, 10_000) }
  // A title alone is not enough, but text without a title will do. Fixes are asked for as
  // proposals, never to be applied.
  return read.text
    ? call(adapters, 'reviewDocument', { ...read, detectErrors: true, proposeFixes: true, applyFixes: false })
    : refuse('missing-document', 'Readable document text is required.')
}

export async function manageChatAgentScratchpadR3(
  chatId: unknown,
  action: unknown,
  entry?: unknown,
  adapters?: Adapters,
): Promise<Result> {
  const chat = text(chatId, 180)
  if (!chat) return refuse('missing-chat', 'A chat ID is required.')
  if (!['read', 'append', 'replace', 'clear'].includes(textFrom(action))) {
    return refuse('invalid-action', 'Choose read, append, replace or clear.')
  }
  // The limits are told to the adapter and not enforced here. Without an entry, an empty record is
  // sent, also for append and replace.
  const request = { chatId: chat, action, entry: entry ?? {}, maxEntries: 100, maxText: 4000 }
  return call(adapters, 'chatAgentScratchpad', request)
}
