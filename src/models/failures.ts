import type { Generation } from '#core/generation'
import { isRecord } from '#core/readers'
import type { Attempt, FailureClass, FailureFields, ProviderFailure } from '#models/types'
import { reconnectBackoff } from '#rules/answers/stall'
import { type Cases, firstMatch } from '#rules/first-match'
import { messageOf } from '#rules/text'
import { isUnreached } from '#rules/wire/unreached'

export function providerFailure(message: string, fields: FailureFields = {}): ProviderFailure {
  return Object.assign(new Error(message), fields)
}

/** The relay's own report of a failure, which may come with any status. Null when the body is none. */
export function relayFailure(
  body: unknown,
  status: number,
): (ProviderFailure & Required<Pick<FailureFields, 'code72'>>) | null {
  if (!isRecord(body) || body.status !== 'provider_error') return null
  const code72 = typeof body.code === 'string' ? body.code : ''
  const failure = Object.assign(providerFailure(code72 || 'provider_error', { status }), { code72 })
  if (typeof body.retryable === 'boolean') failure.retryable72 = body.retryable
  if (typeof body.kind === 'string' && body.kind) failure.kind72 = body.kind
  if (Array.isArray(body.legs)) failure.legs72 = body.legs.filter(isRecord)
  if (typeof body.userMessage === 'string' && body.userMessage) failure.told = body.userMessage
  if (typeof body.soonestReset === 'number') failure.soonestReset72 = body.soonestReset
  if (Array.isArray(body.retries)) failure.retries72 = body.retries
  return failure
}

interface Facts {
  name: string
  message: string
  code: string
  status: number
  retryable?: boolean
}

const final = ['MODEL_RETIRED', 'MODEL_NOT_ALLOWED', 'BUDGET_EXCEEDED', 'PAYMENT_REQUIRED']

/** Whether another try in the same turn is worth it. */
const classes: Cases<Facts, FailureClass> = [
  [({ name }) => name === 'AbortError', 'transient'],
  [({ code }) => code === 'ALL_LEGS_EXHAUSTED' || final.includes(code), 'terminal'],
  [({ message }) => /insufficient|quota|balance|budget/i.test(message) && !/retry after/i.test(message), 'terminal'],
  [({ status }) => status === 401 || status === 403, 'terminal'],
  [({ retryable }) => retryable === false, 'terminal'],
  [({ message }) => message === 'notice' || message === 'empty', 'terminal'],
  [({ status }) => status === 429, 'terminal'],
  [({ status }) => status >= 500, 'transient'],
  [({ code }) => code === 'RATE_LIMITED', 'terminal'],
  [({ code }) => code === 'FREE_LIMIT' || code === 'PROVIDER_DOWN', 'transient'],
  [({ message }) => message === 'rate', 'terminal'],
  [({ message }) => /http 5\d\d/.test(message), 'transient'],
  [({ message }) => /http \d{3}/.test(message), 'terminal'],
  [({ retryable }) => retryable === true, 'transient'],
  [({ message }) => /timeout|timed out|network|fetch|(?:ostrel|broken|curious|prexzy)$/i.test(message), 'transient'],
  [({ message }) => isUnreached(message), 'transient'],
]

export function classifyError72(error: unknown): FailureClass {
  const { name = '', code72 = '', status = 0, retryable72 } = fieldsOf(error)
  const facts = { name, message: messageOf(error), code: code72, status, retryable: retryable72 }
  return firstMatch(classes, facts) ?? 'terminal'
}

const cutOff = ['TypeError', 'AbortError', 'NotLoaded']

/** The way to the service failed, not the service: a turn that failed so is worth keeping for later. */
export function isNetworkShaped72(error: unknown): boolean {
  const { name, nodeRouting76, status = 0 } = fieldsOf(error)
  return nodeRouting76 === true || cutOff.includes(name ?? '') || status >= 500
}

/** One answer of a service, even a refusal, shows that the connection was fine. */
export function lastTurnNetworkFailed20(generation?: Generation | null): boolean {
  const failed = (generation?.attempts72 ?? []).filter(
    ({ outcome }) => outcome === 'transient' || outcome === 'terminal',
  )
  return failed.length > 0 && failed.every(({ net20 }: Attempt) => net20 === true)
}

function fieldsOf(error: unknown): Partial<ProviderFailure> {
  return typeof error === 'object' && error !== null ? error : {}
}

// Circuits

export interface Circuit {
  /** The group rests until then. */
  downUntil: number
  /** Passing failures since it last rested or answered. */
  fails: number
  /** How often it has rested for passing failures since its last answer. */
  trips?: number
}

export interface Circuits {
  records: Record<string, Circuit>
  circuitOpen85(group: string): boolean
  noteCircuit85(id: string, outcome: FailureClass | 'ok', code?: string, message?: string): void
}

const minute = 60_000
const strikes = 3
/** A pause in the walk ends rests that are shorter than this, a little more than the longest for passing failures. */
const shortRest = 65_000

export function createCircuits(): Circuits {
  // The relay names legs, and one named "constructor" must not find anything.
  const records: Record<string, Circuit> = Object.create(null)
  return {
    records,
    circuitOpen85: (group) => (records[group]?.downUntil ?? 0) > Date.now(),
    noteCircuit85(id, outcome, code = '', message = '') {
      const group = circuitGroup85(id)
      if (!group) return
      records[group] ??= { downUntil: 0, fails: 0 }
      notes[outcome]?.(records[group], code, message)
    },
  }
}

const notes: Record<FailureClass | 'ok', (circuit: Circuit, code: string, message: string) => void> = {
  ok: (circuit) => Object.assign(circuit, { downUntil: 0, fails: 0, trips: 0 }),
  terminal(circuit, code, message) {
    // These tell of one reply, or of the relay's other legs.
    if (message === 'empty' || message === 'notice' || code === 'ALL_LEGS_EXHAUSTED') return
    const isSpent = code === 'BUDGET_EXCEEDED' || code === 'PAYMENT_REQUIRED'
    circuit.downUntil = Date.now() + (isSpent ? 10 : 3) * minute
    circuit.fails = 0
  },
  transient(circuit) {
    circuit.fails += 1
    if (circuit.fails < strikes) return
    const trips = circuit.trips ?? 0
    Object.assign(circuit, { downUntil: Date.now() + reconnectBackoff(trips), trips: trips + 1, fails: 0 })
  },
}

/** Both ways to Pollinations rest together; every other leg rests alone. */
export function circuitGroup85(id?: string | null): string {
  return id === 'pollinations-stream' ? 'pollinations' : (id ?? '')
}

/** Shared by all chats, and new with each load of the page. */
const page: Circuits = createCircuits()

export const circuit85: Circuits['records'] = page.records
export const circuitOpen85: Circuits['circuitOpen85'] = page.circuitOpen85
export const noteCircuit85: Circuits['noteCircuit85'] = page.noteCircuit85

/** After a pause the next walk may try again what only rested shortly, and counts anew. */
export function endShortRests(): void {
  const now = Date.now()
  for (const circuit of Object.values(circuit85)) {
    if (circuit.downUntil > now + shortRest) continue
    Object.assign(circuit, { downUntil: 0, fails: 0 })
  }
}

const legIsDown = [...final, 'PROVIDER_AUTH']

/** The relay has found a leg down for long, so that small calls need not find out for themselves. */
export function noteWalkLegsDown76(legs: unknown): void {
  if (!Array.isArray(legs)) return
  for (const report of legs.filter(isRecord)) {
    const leg = report.leg || report.id
    if (typeof leg === 'string' && legIsDown.includes(String(report.code))) {
      noteCircuit85(leg, 'terminal', String(report.code))
    }
  }
}
