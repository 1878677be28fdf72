/*
 * Checks and limits placed around an agent's tool calls and replies: how tools may be addressed,
 * whether values fit a schema, which toggles hold, and what hooks say before and after a call.
 * Input arrives as unknown and is narrowed field by field, so malformed data ends in an empty
 * value or a refusal. The stop gate reuses the hook runner by presenting stopping as a tool call
 * in the pre phase. No state is kept between calls: the hook registry is passed in and a new one
 * is returned, which the caller has to keep.
 */
import { validateStructuredOutputR2 } from '#operations/agent-r2/results'
import { createCodeInterpreterToolR2 } from '#operations/agent-r2/tools'
import {
  type Adapters,
  checkSchema,
  clone,
  isApproved,
  isFunction,
  list,
  missing,
  names,
  type Result,
  redact,
  refuse,
  result,
  safeName,
  text,
} from '#operations/agent-r3/frame'
import { adapterOf } from '#operations/kit/adapters'
import { isRecord, listOf, recordOf } from '#rules/record'

const instruction =
  'Group callable tools by their namespace. Address each tool as namespace.tool_name and keep its arguments separate from the namespace. Do not invent tools or namespaces; call only tools present in the supplied list.'

export function buildNamespacedToolCallPolicyR3(tools: unknown): {
  groups: Record<string, string[]>
  instruction: string
} {
  const groups = new Map<string, Set<string>>()
  for (const tool of list(tools)) {
    const namespace = safeName(recordOf(tool).namespace)
    const name = safeName(recordOf(tool).name)
    // A tool lacking a usable namespace or name is left out, and the Set folds duplicates
    // together. The tools web.search, web.fetch and web.search give one group, web, with fetch and
    // search.
    if (namespace && name) groups.set(namespace, (groups.get(namespace) ?? new Set()).add(name))
  }
  // Sorting makes a group's list independent of the order in which its tools were supplied.
  const sorted = Array.from(groups, ([namespace, names]) => [namespace, [...names].sort()])
  return { groups: Object.fromEntries(sorted), instruction }
}

export function buildMultiToolPreambleR3(calls: unknown): string {
  return list(calls).length > 1 ? 'I’ll check a few things and bring the results together.' : ''
}

export function validateStructuredReplyR3(value: unknown, schema: unknown) {
  const checked = validateStructuredOutputR2(value, schema)
  // The schema check sees the original value and redaction follows, so redacted text cannot make a
  // valid reply fail. A failed check is passed on as the validator gave it.
  return checked.ok ? { ok: true, value: redact(checked.value) } : checked
}

/** Code runs only after the user's yes to this very run. */
export async function executeSandboxedCodeR3(request: unknown, adapters?: Adapters): Promise<Result> {
  // Asked before the adapter is looked up, so a request without approval gets this answer even
  // when no sandbox is connected.
  if (!isApproved(recordOf(request).approval)) {
    return refuse('approval-required', 'The user must approve this code run before it starts.')
  }
  const execute = adapterOf(adapters, 'sandboxExecute')
  if (!execute) return missing('sandboxExecute')
  try {
    const tool = createCodeInterpreterToolR2(execute, { needsApproval: true })
    const answer = await tool.execute(recordOf(request), { source: 'chat-agent' })
    // An object counts as success unless its ok is exactly false, while any other answer counts by
    // its truthiness. The status reads 'completed' either way, so callers have to look at ok.
    return result(isRecord(answer) ? answer.ok !== false : Boolean(answer), 'completed', answer)
  } catch {
    return refuse('failed', 'The sandbox run failed.')
  }
}

export function validateToolArgumentsR3(given: unknown, schema: unknown): Result {
  const { valid, issues } = checkSchema(given, schema)
  // On failure the list of issues takes the place of the arguments as the data, so callers must
  // check ok before using it as arguments.
  return valid
    ? result(true, 'valid', given)
    : result(false, 'invalid', issues, 'Tool arguments do not match the declared schema.')
}

const toggles = ['webSearch', 'fileSearch', 'codeInterpreter'] as const

/** What the chat says holds, also where it says something odd; only then the default does. */
export function resolveChatToolTogglesR3(chat: unknown, defaults: unknown, requested?: unknown) {
  const saved = recordOf(recordOf(chat).toolTogglesR3)
  // Only an exact true switches a tool on. With webSearch saved as 'yes' and a default of true,
  // the chat's own entry is read and the tool is off.
  const isOn = (name: string) => (Object.hasOwn(saved, name) ? saved : recordOf(defaults))[name] === true
  const enabled = Object.fromEntries(toggles.map((name) => [name, isOn(name)]))
  const asked = names(requested, 20)
  // A requested name that is not one of the toggles has no entry in enabled and therefore lands
  // among the denied.
  const isEnabled = (name: string) => Object.hasOwn(enabled, name) && enabled[name] === true
  return {
    enabled,
    allowedRequested: asked.filter(isEnabled),
    deniedRequested: asked.filter((name) => !isEnabled(name)),
  }
}

/**
 * A reason and a hook name come only with a denial. Feedback is gathered only in the post phase,
 * so in the pre phase it stays empty.
 */
export interface HookVerdict {
  allowed: boolean
  feedback: unknown[]
  reason?: string
  hook?: string
}

/** Before a tool runs, a hook may deny it; afterwards it may only comment. */
export function runToolLifecycleHooksR3(
  phase: unknown,
  context: unknown,
  toolCall: unknown,
  hooks: unknown,
  toolResult?: unknown,
): HookVerdict {
  // Any phase other than exactly 'post' is handled as 'pre', so a misspelt phase falls on the side
  // where hooks can deny.
  const isPost = phase === 'post'
  const event = redact({ phase: isPost ? 'post' : 'pre', context, toolCall, toolResult })
  const feedback: unknown[] = []
  for (const hook of listOf(hooks)) {
    const { name, run } = recordOf(hook)
    if (!isFunction(run)) continue
    const told = text(name, 80) || 'unnamed'
    // The first denial ends the loop, so later hooks are not called for that action.
    const deny = (reason: string): HookVerdict => ({ allowed: false, reason, hook: told, feedback })
    try {
      const answer = run(redact(event))
      const isPending = isFunction(recordOf(answer).then)
      // Nobody waits for it, and nobody else hears that it failed.
      if (isPending) void Promise.resolve(answer).catch(() => undefined)
      if (!isPost) {
        // This function is synchronous and cannot wait for a verdict, so a promise counts as a
        // denial before the action. In the post phase a promise leaves no feedback.
        if (isPending) return deny('A pre-tool hook did not answer at once; the action was denied.')
        if (answer === false || recordOf(answer).allow === false) {
          return deny(text(recordOf(answer).reason) || 'A pre-tool hook denied this action.')
        }
      } else if (answer !== null && answer !== undefined && !isPending) {
        feedback.push(redact(answer))
      }
    } catch {
      // Before the action a throwing hook blocks it. Afterwards the tool has already run, so the
      // failure is noted as feedback and the next hook still gets its turn.
      if (!isPost) return deny('A pre-tool hook failed; the action was denied.')
      feedback.push({ hook: told, status: 'feedback-failed' })
    }
  }
  return { allowed: true, feedback }
}

export function gateAgentStopR3(run: unknown, isComplete: unknown, stopHooks?: unknown) {
  if (typeof run !== 'object' || run === null) return { mayStop: false, reason: 'Run state is missing.' }
  const complete = isFunction(isComplete) && isYes(isComplete, clone(run))
  const context = { runId: recordOf(run).id, action: 'stop' }
  // Stop hooks run even when the completion check said no. They go through the pre phase, so one
  // that throws or returns a promise prevents the stop.
  const { allowed, reason } = runToolLifecycleHooksR3('pre', context, { name: 'stop' }, stopHooks)
  return {
    mayStop: complete && allowed,
    complete,
    reason: complete ? (reason ?? '') : 'The completion condition has not been met.',
  }
}

function isYes(check: (value: unknown) => unknown, value: unknown): boolean {
  try {
    // A promise is not exactly true, so an asynchronous completion check counts as no.
    return check(value) === true
  } catch {
    return false
  }
}

const phases = ['beforeRun', 'afterStep', 'beforeTool', 'afterTool', 'beforeStop', 'afterRun']
const mostHooks = 50

/** Answers a new registry; the one that is given stays as it is. */
export function registerUserLifecycleHookR3(given: unknown, declaration: unknown) {
  // The registry is a plain object written by key. Assigning to '__proto__' would change its
  // prototype instead of adding a hook, so such names are dropped from the old registry and
  // refused for new hooks.
  const unsafe = ['__proto__', 'constructor', 'prototype']
  const registry = Object.fromEntries(Object.entries(recordOf(given)).filter(([name]) => !unsafe.includes(name)))
  const { name: told, phase, run, enabled } = recordOf(declaration)
  const name = safeName(told)
  const no = (reason: string) => ({ ok: false, registry, reason })
  if (!name || unsafe.includes(name) || !phases.includes(phase as string)) {
    return no('A valid hook name and lifecycle phase are required.')
  }
  if (!isFunction(run)) return no('A callable hook implementation is required.')
  // The limit applies to new names only. With 50 hooks stored, registering one of them again
  // replaces it, while a 51st name is refused.
  if (!Object.hasOwn(registry, name) && Object.keys(registry).length >= mostHooks) {
    return no('The hook registry is full.')
  }
  // A hook is enabled unless its declaration says exactly false, so leaving the field out switches
  // it on.
  registry[name] = { phase, run, enabled: enabled !== false }
  return { ok: true, registry, name }
}
