import type { Verdict } from '#operations/guard/frame'
import {
  deriveToolCapabilityPolicyR4,
  requireFailClosedPolicyR4,
  validateToolArgumentsR4,
} from '#operations/guard/live'
import { loadLibrary } from '#operations/libraries'
import { ApiSdk164 } from '#operations/services/client'
import { isRecord, recordOf } from '#rules/record'
import { cut, messageOf, textOf } from '#rules/text'
import { blockedSentence, guardArgs, guardResult } from '#tools/guard/calls'
import { hideSecrets } from '#tools/guard/secrets'

/**
 * The one way to the operations of the libraries: each call passes the same guards in the same order, and what a call
 * needs and isn't there refuses it.
 */

export interface Envelope {
  ok: boolean
  status: string
  data: unknown
  reason: string
  /** What the operation has put beside its data. */
  [field: string]: unknown
}

export interface CallOptions {
  /** It changes something. */
  consequential?: boolean
  /** The user's own yes to this one call. */
  userApproved?: boolean
}

export async function call(
  key: string,
  name: string,
  input?: unknown,
  given?: unknown,
  options?: CallOptions | null,
): Promise<Envelope> {
  try {
    const adapters = recordOf(given)
    const library = await loadLibrary(key)
    if (!library) return notThere(`Module ${key}`)
    const operation = Object.hasOwn(library.operations, name)
      ? (library.operations as Record<string, unknown>)[name]
      : null
    if (typeof operation !== 'function') return notThere(`Function ${name}`)
    const refusal = (await refusalOf(name, input, adapters)) ?? (await approvalMissing(name, options))
    if (refusal) return refusal
    const names = Object.hasOwn(library.parameters ?? {}, name) ? library.parameters![name]! : ['input', 'adapters']
    const taken = names.map((parameter) => argument(parameter, input, adapters))
    return await released(await operation.apply(library.operations, taken), adapters.resultSchema)
  } catch (error) {
    return envelope(false, 'threw', null, cut(hideSecrets(messageOf(error)) || 'The call failed.', 200))
  }
}

function argument(name: string, input: unknown, adapters: Record<string, unknown>): unknown {
  if (name === 'adapters') return adapters
  if (name === 'input') return input
  return isRecord(input) && Object.hasOwn(input, name) ? input[name] : adapters[name]
}

async function refusalOf(name: string, input: unknown, adapters: Record<string, unknown>): Promise<Envelope | null> {
  const checked = guardArgs(input)
  if (!checked.ok) return envelope(false, 'blocked', null, checked.reason)
  const { schema, policyDecision } = adapters
  if (schema) {
    const policy = deriveToolCapabilityPolicyR4(name, schema)
    if (!policy.ok) return refused(policy)
    const validator = { r1ValidateSchema: ApiSdk164.validateSchema }
    const valid = await validateToolArgumentsR4(input, schema, validator)
    if (!valid.ok) return refused(valid)
  }
  if ('policyDecision' in adapters && !requireFailClosedPolicyR4(policyDecision).ok) {
    return envelope(false, 'blocked', null, blockedSentence)
  }
  return null
}

const refused = ({ status, reason }: Verdict) => envelope(false, status, null, reason || blockedSentence)

async function approvalMissing(name: string, options?: CallOptions | null): Promise<Envelope | null> {
  if (options?.consequential !== true) return null
  const { requireFailClosedApprovalR2 } = await import('#operations/agent-r2/approvals')
  const { approved } = requireFailClosedApprovalR2({ tool: name }, [], options.userApproved === true)
  return approved ? null : envelope(false, 'blocked', null, 'That needs your go-ahead first.')
}

/** What the operation has answered, in the form and without the secrets that it may be handed on with. */
async function released(answer: unknown, schema: unknown): Promise<Envelope> {
  const read = readAnswer(answer)
  if (schema && read.ok) {
    const { validateStructuredOutputR2 } = await import('#operations/agent-r2/results')
    const checked = validateStructuredOutputR2(read.data, schema)
    if (!checked.ok) return envelope(false, 'invalid-result', null, 'The result did not match the required format.')
    read.data = checked.value
  }
  const { value } = guardResult(read)
  if (!value) return envelope(false, 'blocked', null, blockedSentence)
  const { ok, status, data, reason, ...beside } = value
  return { ...beside, ...envelope(ok, status, data, reason) }
}

/**
 * Libraries say in different words how a call went. `ok: false` is a failure in all of them, and what stands beside the
 * data, or in its place, is part of the result.
 */
function readAnswer(answer: unknown): Envelope {
  const isEnvelope =
    isRecord(answer) && (answer.ok === false || (answer.ok === true && ('status' in answer || 'data' in answer)))
  if (!isEnvelope) return { ok: true, status: 'returned', data: answer, reason: '' }
  const { ok, ...rest } = answer as Record<string, unknown>
  const take = (...names: string[]): string => {
    // A job's status may be a record or a sentence, which is what was asked for.
    const isLong = (name: string) => name === 'status' && textOf(rest[name]).length > longestStatus
    const isResult = (name: string) => isWhole(rest[name]) || (isLong(name) && !('data' in rest))
    const name = names.find((name) => !isResult(name) && textOf(rest[name]))
    const text = name ? textOf(rest[name]) : ''
    for (const used of [names[0]!, name ?? '']) if (!isResult(used)) delete rest[used]
    return text
  }
  const status = ok ? take('status') : take('status', 'code')
  // Such a token is for the direct caller alone.
  if (status === 'ephemeral-token') return { ok: ok === true, status, data: null, reason: '' }
  const reason = ok ? take('reason', 'message') : take('reason', 'message', 'detail', 'requirement')
  const { data, ...beside } = rest
  if ('data' in rest) return { ...beside, ok: ok === true, status, data, reason }
  return { ok: ok === true, status, data: Object.keys(rest).length > 0 ? rest : null, reason }
}

const longestStatus = 64
const isWhole = (value: unknown) => typeof value === 'object' && value !== null

function envelope(ok: boolean, status: string, data: unknown, reason: string): Envelope {
  return {
    ok,
    status: cut(status || (ok ? 'ok' : 'failed'), longestStatus),
    data: data ?? null,
    reason: cut(reason, 600),
  }
}

function notThere(what: string): Envelope {
  return envelope(false, 'MISSING', null, `${what} is not available. The call stays refused until it is loaded.`)
}

/** Under its published name, for callers that know it by name alone. */
export const Dispatch168 = {
  call,
  guardArgs,
  guardResult,
  resolve: async (key: string): Promise<object | null> => (await loadLibrary(key))?.operations ?? null,
  denial: (): string => blockedSentence,
  version: '7.0.168',
} as const

/** Fields by which an operation knows that the user has agreed, or that somebody has checked. */
const confirmations =
  /^(?:confirmed|approved|approvals?|allow|userGesture|userApproved|approvalConfirmed|policyPassed|policyDecision|consent\w*|receipt\w*|granted|trusted|acknowledge(?:d|ment)|signedIn|verified(?:Webhook)?|previewed|gateInvocation|optIn|user(?:Initiated|Enabled|RequestedGeneration)|microphonePermission|publishPermission|decision|grants|settingRestored)$|(?:Receipt|ReceiptId|Approved|Confirmed|Verified|PolicyPassed|Granted|ByUser|Consent)$/

/**
 * For input that a model has written, which could agree to its own wish with one more field. What the user has really
 * pressed is added afterwards.
 */
export function withoutConfirmations(input: unknown): unknown {
  if (Array.isArray(input)) return input.map(withoutConfirmations)
  if (!isRecord(input)) return input
  const kept = Object.entries(input).filter(([name]) => !confirmations.test(name))
  return Object.fromEntries(kept.map(([name, value]) => [name, withoutConfirmations(value)]))
}
