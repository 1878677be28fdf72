/*
 * Runs batches of tool calls and named workflows through an executor that is handed in, and passes
 * larger jobs such as document reviews or data analysis to adapters by name. A few things are
 * worked out here without either, among them sums, previews of shell commands, playbooks and
 * schema checks. Labels and ids are shortened with text, whereas input whose end matters goes
 * through whole, whose null means too long and leads to a refusal. Terms such as readOnly or
 * appendOnly are set here and not taken from the caller.
 */
import { prepareToolDryRunR2 } from '#operations/agent-r2/threads'
import { calculate } from '#operations/agent-r3/calculation'
import {
  type Adapters,
  answer,
  call,
  checkSchema,
  clone,
  finite,
  isApproved,
  isFunction,
  list,
  missing,
  names,
  newId,
  type Result,
  redact,
  redactRecord,
  refuse,
  result,
  runAtOnce,
  text,
  tooLong,
  whole,
} from '#operations/agent-r3/frame'
import { workflowFrom } from '#operations/agent-r3/workflows'
import { ask } from '#operations/kit/adapters'
import { textFrom } from '#operations/kit/read'
import { listOf, recordOf } from '#rules/record'

export async function executeBatchToolCallsR3(calls: unknown, executor: unknown, options?: unknown) {
  // The executor is required even for the preview, because this check comes before the one for
  // approval; the workflow below does it the other way round.
  if (!isFunction(executor)) return refuse('missing-executor', 'A verified tool executor must be supplied.')
  const taken = list(calls, 20)
  const { approval, maxParallel } = recordOf(options)
  // Without approval the answer is a plan with ok true, holding the names of the calls without
  // their arguments, and the executor is not touched.
  if (!isApproved(approval)) {
    const planned = taken.map((call) => ({ name: text(recordOf(call).name, 120), executed: false }))
    return result(true, 'approval-required', { planned, executed: false })
  }
  // The result lies between 1 and 6: 9 becomes 6, 2.7 becomes 2 and -2 becomes 1. Zero or no
  // usable number means 3.
  const atOnce = Math.trunc(Math.min(6, Math.max(1, finite(maxParallel) || 3)))
  // The executor works on a copy, so it cannot change the caller's list; the index tells apart
  // calls that are otherwise equal.
  const run = (call: unknown, index: number) => executor(clone(call), { index })
  const results = await runAtOnce(taken, atOnce, run, 'Tool call failed.')
  // The status says that the batch came to its end, not that it succeeded; failures show in ok. An
  // empty batch gives ok true, as there is no result that could fail.
  return { ok: results.every(({ ok }) => ok), status: 'completed', results }
}

/** One step after another, each with what those before it have found. */
export async function runNamedToolWorkflowR3(
  definition: unknown,
  executor: unknown,
  approval?: unknown,
): Promise<Result> {
  // Validation comes first, so a plan shown for approval is already a workflow that can run.
  const read = workflowFrom(definition)
  if ('refusal' in read) return read.refusal
  const { workflow } = read
  if (!isApproved(approval)) return result(true, 'approval-required', { workflow, executed: false })
  if (!isFunction(executor)) return missing('executor')
  // By the names of the steps, of which none is that of a secret, not even "bake-cookies".
  const outputs = new Map<string, unknown>()
  for (const step of workflow.steps) {
    // The copies are made anew for each step, so a step that changes what it was given does not
    // affect those after it.
    const found = Object.fromEntries(Array.from(outputs, ([id, output]) => [id, clone(output)]))
    // The answer is wrapped with isDone to keep two cases apart: a step that answers null is done,
    // while one that throws or says ok: false has failed.
    const output = await ask(
      (...given) => executor(...given),
      [clone(step), found],
      (answer) => ({ answer, isDone: recordOf(answer).ok !== false }),
      () => ({ answer: null, isDone: false }),
    )
    if (!output.isDone) {
      const reason = 'A workflow step failed; later steps were not run.'
      // These are the outputs of the steps before the failing one; its own answer is not among
      // them.
      const state = { ok: false, outputs: Object.fromEntries(outputs) }
      return answer(false, 'step-failed', answer(false, 'step-failed', state, reason))
    }
    // Secrets are taken out before storing, so neither the next steps nor the final result receive
    // them from here.
    outputs.set(step.id, redact(output.answer))
  }
  return answer(true, 'completed', { ok: true, outputs: Object.fromEntries(outputs) })
}

export async function runMixtureOfAgentsR3(prompt: unknown, adapters?: Adapters): Promise<Result> {
  const asked = whole(prompt, 6000)
  // These are spread last into the request, and nothing in the prompt can alter them.
  const terms = { proposalCount: 3, requireDistinctProposals: true, aggregate: true }
  return asked === null ? tooLong : call(adapters, 'mixtureOfAgents', { prompt: asked, ...terms })
}

/** Each layer sees only what the one before has made of it. */
export function aggregateAgentLayersR3(layers: unknown, aggregator: unknown): Result {
  if (!isFunction(aggregator)) return refuse('missing-aggregator', 'An aggregation function is required.')
  const taken = list(layers, 5)
  // This check is needed because reduce has no starting value below and throws on an empty list.
  if (taken.length === 0) return refuse('empty-layers', 'At least one aggregation layer is required.')
  try {
    // The first layer is the starting value. Three layers lead to two calls, the first with layers
    // one and two, the second with that outcome and layer three; a single layer comes back without
    // any call. The aggregator has to answer directly, since nothing is awaited.
    const sum = taken.reduce((sum, layer) => aggregator(redact(sum), redact(layer)))
    return result(true, 'aggregated', sum)
  } catch {
    return refuse('aggregation-failed', 'The aggregation layer failed.')
  }
}

export function createAgentPlaybookR3(run: unknown): Result {
  const { status, goal, title, steps: given } = recordOf(run)
  if (status !== 'completed') return refuse('not-successful', 'A completed run is required to propose a playbook.')
  // The first eighty steps are looked at and the unfinished ones among them left out. An
  // instruction meant for reuse is preferred to the summary.
  const steps = list(given, 80)
    .map(recordOf)
    .filter(({ status }) => status === 'completed')
    .map(({ name, reusableInstruction, summary }) => ({
      name: text(name, 120),
      instruction: text(reusableInstruction || summary, 600),
    }))
  const playbook = { id: newId('playbook'), title: text(goal || title, 180), steps, applyToSavedAgent: false }
  // A run without a finished step still returns its playbook, but with ok false. The
  // applyToSavedAgent field stays false, so this remains a proposal.
  return result(steps.length > 0, 'proposal', playbook)
}

export async function runVisionSubagentR3(input: unknown, adapters?: Adapters): Promise<Result> {
  const { images, question } = recordOf(input)
  // A question that is too long is refused whole, while surplus images beyond twelve are simply
  // left out.
  const asked = whole(question, 2000)
  if (asked === null) return tooLong
  return call(adapters, 'visionSubagent', { images: list(images, 12), question: asked, readOnly: true })
}

/** Stores that only grow: a record of what happened is never changed afterwards. */
const append = (adapters: unknown, name: string, record: object): Promise<Result> =>
  call(adapters, name, { ...record, appendOnly: true })

export async function appendAgentTaskLedgerR3(ledgerId: unknown, entry: unknown, adapters?: Adapters): Promise<Result> {
  // A missing entry is stored as an empty object, so the adapter gets the field in any case.
  return append(adapters, 'appendAgentTaskLedger', { ledgerId: text(ledgerId, 180), entry: entry ?? {} })
}

export async function appendDurableRunAttemptR3(
  runId: unknown,
  attempt: unknown,
  adapters?: Adapters,
): Promise<Result> {
  return append(adapters, 'appendRunAttempt', { runId: text(runId, 180), attempt: attempt ?? {} })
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
  // The check looks at the cleaned values, so an id or reason that cleaning reduces to nothing is
  // refused as well. The chat id is optional and may stay empty.
  if (!record.triggerId || !record.reason) {
    return refuse('invalid-record', 'A trigger ID and reason are required.')
  }
  return append(adapters, 'appendDroppedTrigger', { record })
}

export function solveCalculationByCodeR3(given: unknown): Result<{ expression: string; value: number }> {
  const expression = whole(given, 500)
  if (expression === null) return tooLong
  // The outcome is a number or the text of the reason, which is why its type decides between
  // success and refusal; testing for truth would take a result of 0 for a failure.
  const value = calculate(expression)
  return typeof value === 'number'
    ? result(true, 'calculated', { expression, value })
    : refuse('invalid-expression', value)
}

/**
 * The single bar also covers ||, and the angle brackets also cover >>. Quotes are not considered,
 * so echo "a;b" is set aside for review too.
 */
const compound = /\||&&|;|`|\$\(|[<>]/

/** What a command would be, for the user to read. It is never run. */
export function prepareShellDryRunR3(given: unknown, context?: unknown): Result {
  const command = whole(given, 2000)
  // Null means too long and empty text means no command, so the two get different refusals, and
  // the order matters as both are falsy.
  if (command === null) return tooLong
  if (!command) return refuse('empty-command', 'A command is required for the preview.')
  if (compound.test(command)) {
    const reason = 'Compound or redirected commands require a separate review.'
    // The command is handed back for reading even though ok is false, and no plan is made for it.
    return result(false, 'review-required', { command, executed: false }, reason)
  }
  const plan = prepareToolDryRunR2([{ name: 'shell', arguments: { command } }], false)
  const workingDirectory = text(recordOf(context).workingDirectory, 300)
  return result(true, 'preview', { command, workingDirectory, plan, executed: false, requiresApproval: true })
}

export async function createIsolatedToolEnvironmentR3(sessionId: unknown, adapters?: Adapters): Promise<Result> {
  const environment = { sessionId: text(sessionId, 180), isolated: true, destroyAfterTask: true }
  return call(adapters, 'createIsolatedToolEnvironment', environment)
}

/** The server repairs tool calls by itself; this only says what it would need. */
export function normaliseToolCallOnWorkerR3(toolCall: unknown, schema: unknown) {
  // The refusal is made first for its wording and status, and its parts are then returned together
  // with the contract, which an ordinary refusal has no place for.
  const { ok, status, reason } = refuse(
    'NEEDS-BUILDER-REBASE',
    'The server repairs tool calls by itself. This only tells what a repair takes.',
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
  // An unknown level falls back to 'strict'. Only 'lenient' changes the outcome: 'standard' is
  // reported under its own name but judged like 'strict'.
  const level = ['standard', 'lenient'].find((one) => one === given) ?? 'strict'
  const { valid, issues } = checkSchema(value, schema)
  if (valid) return result(true, 'valid', { level, value, issues: [] })
  // The lenient level returns the value along with its issues; the others return the issues and
  // leave the value out.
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
  // The cut comes before the profile is built, so rowCount is the number of rows sent on: 7000
  // given rows are reported as 5000.
  const rows = listOf(given).slice(0, 5000)
  if (rows.length === 0) return refuse('empty-dataset', 'A dataset with rows is required.')
  const asked = whole(question, 3000)
  if (asked === null) return tooLong
  const columns = names(told)
  // Without named columns the keys of the first row are used, so a field that appears only in
  // later rows is not listed.
  const profile = {
    rowCount: rows.length,
    columns: columns.length > 0 ? columns : names(Object.keys(recordOf(rows[0]))),
    sample: rows.slice(0, 5),
  }
  const request = { profile, question: asked, dataset: rows, produceCharts: true, returnReport: true }
  return call(adapters, 'runDataAnalysis', request)
}

export async function reviewDocumentWithAgentR3(document: unknown, adapters?: Adapters): Promise<Result> {
  const { title, text: given } = recordOf(document)
  // Too long and empty are told apart here as well: null is refused at once, and empty text leads
  // to the missing document below. With applyFixes false the adapter is asked for proposals only.
  const body = whole(given, 10_000)
  if (body === null) return tooLong
  const terms = { detectErrors: true, proposeFixes: true, applyFixes: false }
  return body
    ? call(adapters, 'reviewDocument', { title: text(title, 200), text: body, ...terms })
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
  // Both limits travel with the request for the adapter to apply, and a missing entry becomes an
  // empty object, as for read and clear, where none is needed.
  const request = { chatId: chat, action, entry: entry ?? {}, maxEntries: 100, maxText: 4000 }
  return call(adapters, 'chatAgentScratchpad', request)
}
