/*
 * Governs what a live voice call may do with tools, app actions and its budget. Two functions act
 * on the outside, the tool dispatch and the leave-work sequence, and both want the user's approval
 * first. The others only return checked proposals, lists or figures, and the caller has to carry
 * out whatever follows. Input passes through the readers of the frame, and what ready returns has
 * secrets masked.
 */
import { runProgrammaticToolCallsR2, type ToolCallResults } from '#operations/agent-r2/tools'
import { type Adapters, adapterOf, ask, siblingOf } from '#operations/kit/adapters'
import type { Given } from '#operations/kit/read'
import {
  type Answer,
  distinct,
  failed,
  type Input,
  id,
  invalid,
  isApproved,
  list,
  losesSomething,
  missing,
  number,
  ready,
  record,
  records,
  redact,
  redactRecord,
  text,
  trimmed,
  unapproved,
} from '#operations/voice/frame'
import { isRecord, recordOf } from '#rules/record'
import { endCall43 } from '#voice/call/call'

/**
 * Shared by the dispatch, the delegation and the allowlist. Longer lists are cut, not refused.
 */
const mostCalls = 24

/** The tools that a call asks for run after the user's yes, and all of them or none. */
async function dispatchVoiceCallToolsR11(
  given?: Given<'calls' | 'approvalConfirmed' | 'allowedToolNames'>,
  adapters?: Adapters | null,
): Promise<Answer | ToolCallResults> {
  const input = recordOf(given)
  const calls = list(input.calls, mostCalls)
  if (calls.length === 0) return invalid('tool-calls-required', 'At least one declared voice tool call is required.')
  // The count is taken after the cut: of 30 calls asked for, planned says 24.
  if (input.approvalConfirmed !== true) return unapproved({ planned: calls.length })
  const allowed = distinct(input.allowedToolNames, mostCalls)
  const [judge, execute] = [adapterOf(adapters, 'checkVoiceToolPolicy'), adapterOf(adapters, 'executeVoiceTool')]
  // Allowlist, judge and executor must all be there before the first call is judged.
  if (allowed.length === 0 || !judge || !execute) {
    return missing('a tool allowlist, checkVoiceToolPolicy and executeVoiceTool')
  }
  const message = 'A voice tool call did not pass its allowlist or policy check.'
  const denied: Answer = { ok: false, status: 'DENIED', executed: false, message }
  // Calls are gathered here and run only after the loop, so a refusal of the third leaves the
  // first two unrun as well.
  const cleared: object[] = []
  try {
    for (const [index, call] of calls.entries()) {
      // A name that id can't accept becomes empty, and distinct keeps no empty names, so such a
      // call can't match the allowlist.
      const asked = { name: id(recordOf(call).name), arguments: record(recordOf(call).arguments) }
      // What the policy can't see, the tool must not get.
      if (!allowed.includes(asked.name) || losesSomething(asked)) return denied
      const seen = redactRecord(asked)
      // The name and arguments in seen are spread last, so they win over those of the raw call.
      // Its other fields are shown to the policy in redacted form but don't go on to the tool.
      const question = {
        toolCall: { ...redactRecord(call), ...seen },
        stage: 'before-execution',
        defaultEffect: 'deny',
      }
      const decision = recordOf(await judge(question))
      // Both ok and allowed must be exactly true; an empty or unclear decision is a denial.
      if (decision.ok !== true || decision.allowed !== true) return denied
      // What is queued is the copy the policy saw, with the call's place in the list.
      cleared.push({ ...seen, index })
    }
    // The second argument tells the tool that it runs in a voice session and read-only; keeping to
    // that is up to the tool.
    const run = (call: unknown) => execute(call, { voiceSession: true, readOnly: true })
    const options = { executeTools: true, maxCalls: mostCalls }
    return await runProgrammaticToolCallsR2(cleared, run, options)
  } catch {
    return denied
  }
}

function buildVoiceToolResultPresentationR11(given?: Given<'result' | 'title'>) {
  const { result, title } = recordOf(given)
  if (!isRecord(result)) return invalid('tool-result-required', 'A structured tool result is required.')
  // The result's own title goes before the caller's, which is used when the first is empty; the
  // summary falls back to text in the same way. Items stop at 30 and artifacts at 20.
  return ready('presentation-ready', {
    type: 'voice-tool-result',
    title: text(result.title || title, 180),
    summary: text(result.summary || result.text, 1200),
    items: list(result.items, 30),
    artifacts: list(result.artifacts, 20),
    renderer: 'chat-transcript-card',
  })
}

function prepareVoiceToolDelegationR11(input?: Given<'calls'>) {
  const calls = records(recordOf(input).calls, mostCalls)
  if (calls.length === 0) return invalid('delegation-calls-required', 'A bounded list of tool calls is required.')
  // Here ok is true although approval is still due: the plan is complete, and execute: false says
  // that nothing has run. Compare unapproved, which answers with ok: false.
  return ready('approval-required', {
    mode: 'app-owned',
    calls: calls.map((call) => ({ name: id(call.name), arguments: record(call.arguments) })),
    maxCalls: mostCalls,
    execute: false,
    requiresExplicitApproval: true,
  })
}

/** The app's side of the rule; the server has to hold to its own list. */
function buildVoiceReadOnlyToolAllowlistR11(input?: Given<'tools'>) {
  // A tool has to declare readOnly: true; one that says nothing is left out, and so is one that
  // also declares mutates or destructive as true. The cut to 24 comes before the filter, so
  // dropped tools don't make room for later ones.
  const tools = records(recordOf(input).tools, mostCalls)
    .filter(({ readOnly, mutates, destructive }) => readOnly === true && mutates !== true && destructive !== true)
    .map(({ name, description }) => ({ name: id(name), description: text(description, 300), readOnly: true }))
    .filter(({ name }) => name)
  return ready('client-allowlist-ready', { tools, serverEnforcementRequired: true, defaultEffect: 'deny' })
}

const dimensions = ['durationSeconds', 'starts', 'delegations', 'toolCalls'] as const

/**
 * Compares measured use with the limits and is ok only when every dimension is within its own. A
 * breach still returns all the figures, so the caller can see which one ran out.
 */
function checkRealtimeVoiceSessionBudgetR11(given?: Given<'usage' | 'limits'>): Answer {
  const { usage, limits } = recordOf(given)
  const data: Record<string, { used: number; limit: number; remaining: number; withinLimit: boolean }> = {}
  for (const name of dimensions) {
    const used = number(recordOf(usage)[name], 0, Number.MAX_SAFE_INTEGER)
    const limit = number(recordOf(limits)[name], 0, Number.MAX_SAFE_INTEGER)
    // A value that wasn't measured is not taken as 0, since that would pass as within budget. A
    // real 0 is valid for both use and limit.
    if (used === null || limit === null) return missing(`Worker policy limits and measured ${name}`)
    // Reaching the limit is still within it: 60 of 60 leaves 0 and passes. 70 of 60 also shows 0
    // remaining, never -10, but fails.
    data[name] = { used, limit, remaining: Math.max(0, limit - used), withinLimit: used <= limit }
  }
  const mayContinue = Object.values(data).every(({ withinLimit }) => withinLimit)
  return { ok: mayContinue, status: mayContinue ? 'within-budget' : 'budget-exceeded', mayContinue, data }
}

/** Never a price: nobody here knows one. */
function buildVoiceCallUsageReportR11(input?: Given<'events'>) {
  const events = records(recordOf(input).events, 500)
  // A value that is absent, unreadable or out of range adds 0, so one bad event doesn't spoil the
  // total. Only the first 500 events are counted.
  const sum = (name: string, most: number) =>
    events.reduce((total, event) => total + (number(event[name], 0, most) ?? 0), 0)
  // Rounding to thousandths removes the dust of adding fractions: 0.1 and 0.2 give 0.3. The name
  // tokens would look private to redact, but ready looks only through the values of these outer
  // fields, so the count survives.
  return ready('usage-report', {
    seconds: Math.round(sum('seconds', 86_400) * 1000) / 1000,
    tokens: sum('tokens', 1_000_000_000),
    toolCalls: events.filter(({ type }) => type === 'tool_call').length,
    money: null,
  })
}

/**
 * The incoming id is bound as name because id is the reader used two lines down. A mutating action
 * needs confirmation even if it declares requiresConfirmation: false.
 */
const actionFrom = ({ id: name, label, mutates, requiresConfirmation, actionType }: Input) => ({
  id: id(name),
  label: text(label, 160),
  effect: mutates === true ? 'mutating' : 'read-only',
  requiresConfirmation: mutates === true || requiresConfirmation === true,
  actionType: text(actionType, 60),
})

function buildVoiceUiActionManifestR11(input?: Given<'actions'>) {
  // The limit of 30 applies before actions without a usable id are dropped.
  const actions = records(recordOf(input).actions, 30)
    .map(actionFrom)
    .filter((action) => action.id)
  return ready('action-manifest', { actions, oneToolPerAction: true, executionAdapterRequired: true })
}

function prepareVoiceActionConfirmationR11(given?: Given<'actionId' | 'targetLabel' | 'approvalConfirmed'>) {
  const input = recordOf(given)
  const actionId = id(input.actionId)
  if (!actionId) return invalid('action-id-required', 'A declared app action is required.')
  // An earlier yes is only reported in approved; execute stays false and the confirmation is still
  // required.
  return ready('confirmation-required', {
    actionId,
    targetLabel: text(input.targetLabel, 180),
    previewOnly: true,
    approved: input.approvalConfirmed === true,
    execute: false,
    confirmationRequired: true,
  })
}

function prepareVoiceVisualSceneActionR11(given?: Given<'action' | 'targetId'>) {
  const input = recordOf(given)
  // The match is exact, so "Zoom" is refused. A missing target is not: it becomes null.
  const action = ['focus', 'zoom', 'orbit', 'reset'].find((one) => one === input.action)
  if (!action) return invalid('visual-action-invalid', 'Choose focus, zoom, orbit or reset.')
  const targetId = id(input.targetId) || null
  return ready('visual-action-proposal', { action, targetId, previewOnly: true, requiresConfirmation: true })
}

/** What can be said can also be pressed. */
function buildVoiceActionAccessibilityEquivalentR11(
  given?: Given<'actionId' | 'keyboardShortcut' | 'buttonLabel' | 'label'>,
) {
  const input = recordOf(given)
  const actionId = id(input.actionId)
  if (!actionId) return invalid('action-id-required', 'A declared voice action is required.')
  // An empty shortcut becomes null, and keyboardAvailable follows from that, so the answer doesn't
  // promise a key that wasn't declared.
  const keyboardShortcut = trimmed(input.keyboardShortcut, 40) || null
  const buttonLabel = text(input.buttonLabel || input.label, 100)
  return ready('accessible-action-equivalent', {
    actionId,
    buttonLabel,
    keyboardShortcut,
    voiceAvailable: true,
    keyboardAvailable: keyboardShortcut !== null,
    buttonAvailable: buttonLabel !== '',
  })
}

/** The call ends first; then the calendar is blocked and others are told, both at once. */
async function executeLeaveWorkSequenceR11(given?: Given<'approval'>, adapters?: Adapters | null): Promise<Answer> {
  if (!isApproved(recordOf(given))) return unapproved()
  try {
    // Only a throw counts as failure; what close returns isn't looked at. On failure the function
    // stops here, before calendar or notice is touched.
    await siblingOf<{ close: () => unknown }>(adapters, 'voice', { close: endCall43 }).close()
  } catch {
    return { ...failed('The active call could not be ended.'), callEnded: false }
  }
  const services = [adapterOf(adapters, 'blockCalendar'), adapterOf(adapters, 'setOutOfOffice')]
  // One missing adapter holds back both steps. The call has ended by now, so the answer says
  // callEnded: true.
  if (services.includes(null)) {
    // The message of missing is left out on purpose of the fields taken: it says the operation is
    // not run, which no longer holds once the call was closed.
    const { ok, status, mark, required } = missing('blockCalendar and setOutOfOffice')
    return { ok, status, mark, required, callEnded: true, externalActionsExecuted: false }
  }
  // A fresh symbol can't equal anything an adapter returns, so a lost answer stays distinct from a
  // service that itself says ok: false.
  const noAnswer = Symbol('failed')
  const answers = await Promise.all(
    services.map((service) =>
      ask<unknown>(
        service!,
        [{ approved: true }],
        (answer) => answer,
        () => noAnswer,
      ),
    ),
  )
  // Results keep the order of services, the calendar first, with ok: false in place of a lost
  // answer.
  const results = answers.map((answer) => (answer === noAnswer ? { ok: false } : redact(answer)))
  const done = results.filter((answer) => recordOf(answer).ok === true).length
  const status = answers.includes(noAnswer) ? 'FAILED' : 'sequence-finished'
  // If the calendar is blocked and the notice is lost, done is 1 of 2: ok is false, status is
  // FAILED and externalActionsExecuted is true. If the notice instead answers ok: false, the
  // status is sequence-finished, with ok still false.
  return { ok: done === results.length, status, callEnded: true, externalActionsExecuted: done > 0, results }
}

export const inCall = {
  dispatchVoiceCallToolsR11,
  buildVoiceToolResultPresentationR11,
  prepareVoiceToolDelegationR11,
  buildVoiceReadOnlyToolAllowlistR11,
  checkRealtimeVoiceSessionBudgetR11,
  buildVoiceCallUsageReportR11,
  buildVoiceUiActionManifestR11,
  prepareVoiceActionConfirmationR11,
  prepareVoiceVisualSceneActionR11,
  buildVoiceActionAccessibilityEquivalentR11,
  executeLeaveWorkSequenceR11,
}
