import { bytesToHex } from '@noble/hashes/utils.js'
import { type Adapters, adapterOf, ask } from '#operations/kit/adapters'
import { copier, endless, leftOut } from '#operations/kit/copy'
import { numberFrom, textFrom } from '#operations/kit/read'
import { sha256hex20 } from '#rules/hash'
import { isRecord, recordOf } from '#rules/record'
import { cut, safely } from '#rules/text'

export interface Result<Data = unknown> {
  ok: boolean
  status: string
  data: Data | null
  /** For the user; empty when all is well. */
  message: string
}

export type Input = Record<string, unknown>
export type Operation = (input?: unknown, adapters?: Adapters) => Promise<Result>

/** Trimmed first, so that blanks at the start don't count. */
export const text = (value: unknown, most = 1000): string => cut(textFrom(value).trim(), most)

/** An id in its checked form, or nothing. Without its end it would be that of something else, which is then deleted. */
export function id(value: unknown, most = Number.POSITIVE_INFINITY): string {
  const given = textFrom(value).trim()
  return given.length <= most && /^[A-Za-z\d][\w.:-]*$/.test(given) ? given : ''
}

export function cursorFrom(value: unknown): string {
  const cursor = text(value)
  return /\p{Cc}/u.test(cursor) ? '' : cursor
}

/** The days that a report is about. */
export const span = ({ since, until }: Input) => ({ since: text(since, 80), until: text(until, 80) })

/** One of the words of a list, as it is written there. */
export const word = <Word extends string>(value: unknown, words: readonly Word[], most = 20): Word | undefined => {
  const given = text(value, most)
  return words.find((one) => one === given)
}

/** Whole names only: "phoneNumberId" is no telephone number. */
const isOmitted = (name: string): boolean =>
  /^(?:(?:access_?|refresh_?)?token|(?:app_?)?secret|password|authorization|cookies?|(?:raw_?|user_?)?(?:email|phone))$/i.test(
    name,
  )

const rules = { isSecret: isOmitted, below: leftOut, other: () => leftOut }
const copy = copier({ ...rules, levels: 7, items: 500, fields: 500, text: (text) => cut(text, 20_000) })
const copyAll = copier({ ...rules, ...endless, text: (text) => text })

export const clean = (value: unknown): unknown => copy(value ?? null).value
/** What goes out is stored or sent there, so no limit of ours touches it. */
export const asSent = (value: unknown): unknown => copyAll(value ?? {}).value

export const result = <Data>(ok: boolean, status: string, data?: Data | null, message = ''): Result<Data> => ({
  ok,
  status: text(status, 64),
  data: data ?? null,
  message: text(message, 600),
})
export const ready = <Data>(status: string, data: Data): Result<Data> => result(true, status, data)
export const invalid = (message = 'Check the information and try again.'): Result<never> =>
  result<never>(false, 'invalid-input', null, message)
export const missing = (message = 'This connection is not available yet.'): Result<never> =>
  result<never>(false, 'MISSING', null, message)
export const unconfirmed = (message = 'Confirm this action before continuing.'): Result<never> =>
  result<never>(false, 'approval-required', null, message)

/** For what would say or sell something else without its end. Null when it may go. */
export function tooLong(value: unknown, most: number): Result | null {
  if (Array.isArray(value)) return value.length > most ? invalid('This list is too long.') : null
  return textFrom(value).trim().length > most ? invalid('This text is too long.') : null
}

/** The user's own press, for just this call. */
export const isConfirmed = (input: unknown): boolean =>
  recordOf(input).confirmed === true && recordOf(input).userGesture === true

/** An address that may be handed on, in its normal form. */
export function secureAddress(value: unknown): string {
  const url = tooLong(value, 2048) ? null : safely(() => new URL(text(value, 2048)), null)
  return url?.protocol === 'https:' && url.hostname && !url.username && !url.password ? url.href : ''
}

const isDigest = (value: unknown): boolean => /^[\da-f]{64}$/i.test(textFrom(value))

/**
 * Nobody's address or number leaves in the clear: only their digests do, at any depth. What can't be looked through may
 * hold some.
 */
export function holdsPersonalData(value: unknown): boolean {
  const isPersonal = (node: unknown): boolean => {
    if (Array.isArray(node)) return node.some(isPersonal)
    if (!isRecord(node)) return false
    return Object.entries(node).some(([name, member]) => {
      if (/email|phone/i.test(name)) return true
      if (name !== 'em' && name !== 'ph') return isPersonal(member)
      const digests = Array.isArray(member) ? member : [member]
      return member !== null && member !== undefined && !(digests.length > 0 && digests.every(isDigest))
    })
  }
  return safely(() => isPersonal(value), true)
}

/** What a connection answers counts only when it says so itself. */
export async function call(adapters: unknown, name: string, payload: object, absent?: string): Promise<Result> {
  const adapter = adapterOf(adapters, name)
  if (!adapter) return missing(absent ?? `The ${name} connection is not set up.`)
  return ask(
    adapter,
    [payload],
    (given) => {
      const answer = recordOf(given)
      const told = textFrom(answer.message)
      if (answer.ok === true) {
        const data = clean('data' in answer && answer.data !== undefined ? answer.data : answer.result)
        return result(true, textFrom(answer.status) || 'completed', data, told)
      }
      const message = told || textFrom(answer.reason) || absent || 'The connection did not complete the request.'
      return result(false, textFrom(answer.status) || 'MISSING', clean(answer.data || answer.result), message)
    },
    () => result(false, 'connection-error', null, 'The connection could not complete the request.'),
  )
}

interface LegOptions {
  requiresConfirmation?: boolean
  confirmed?: boolean
}

/** Through the server, which alone has the credentials, and only what its own table knows. */
export async function relay(
  service: string,
  operation: string,
  params: unknown,
  adapters: unknown,
  { requiresConfirmation = false, confirmed = false }: LegOptions = {},
): Promise<Result> {
  const resolve = adapterOf(adapters, 'resolveWorkerOperation')
  if (!resolve) return missing(`The Worker operation table has not been verified for ${service}.`)
  const refusal = await ask<Result | null>(
    resolve,
    [{ service, operation }],
    (answer) =>
      recordOf(answer).ok === true ? null : missing(`The Worker operation table has not confirmed ${service}.`),
    () => missing('The Worker operation table could not be checked.'),
  )
  if (refusal) return refusal
  if (!adapterOf(adapters, 'callRelayLeg')) return missing(`The relay call adapter for ${service} is not verified.`)
  const leg = {
    service,
    operation,
    params,
    relayOnly: true,
    credentialsStayInWorker: true,
    noCredentialEcho: true,
    requiresConfirmation,
    confirmed,
  }
  return call(adapters, 'callRelayLeg', leg, 'The relay call adapter is not available.')
}

export interface Session {
  connectionRef: string
  apiVersion: string
}

export function sessionFrom(input: unknown): Session | null {
  const { connectionRef, apiVersion } = recordOf(recordOf(input).apiSession)
  const session = { connectionRef: id(connectionRef), apiVersion: textFrom(apiVersion) }
  return session.connectionRef && text(apiVersion, 40) ? session : null
}

/** Whether the account is connected, and whether the server offers this operation in its version. Null when both hold. */
export async function notReady(input: unknown, operation: string, adapters: unknown): Promise<Result | null> {
  const session = sessionFrom(input)
  if (!session) return missing('Initialise the account connection before using this operation.')
  const verify = adapterOf(adapters, 'verifyMetaConnectionReference')
  const resolve = adapterOf(adapters, 'resolveGeneratedMetaOperation')
  if (!verify || !resolve) {
    return missing('The connection verifier and generated operation table of the relay are not available yet.')
  }
  try {
    const connection = await verify({ ...session, credentialRemainsInWorker: true })
    if (recordOf(connection).ok !== true) return missing('The Worker did not verify this account connection.')
    const known = await resolve({ operation, apiVersion: session.apiVersion })
    if (recordOf(known).ok !== true) {
      return missing('The generated operation table has not confirmed this operation.')
    }
    // What the operation really does counts, not what it is asked as.
    const method = text(recordOf(recordOf(known).data).method || 'GET', 12).toUpperCase()
    const isRead = method === 'GET' || method === 'HEAD'
    return isRead || isConfirmed(input) ? null : unconfirmed('Confirm before sending this change.')
  } catch {
    return missing('The Worker connection or generated operation table could not be checked.')
  }
}

export async function ads(
  input: unknown,
  operation: string,
  params: object,
  adapters: unknown,
  { requiresConfirmation = false, confirmed = false }: LegOptions = {},
): Promise<Result> {
  const refusal = await notReady(input, operation, adapters)
  if (refusal) return refusal
  const leg = {
    service: 'meta_ads',
    operation,
    params: asSent(params),
    ...sessionFrom(input),
    relayOnly: true,
    credentialsStayInWorker: true,
    appSecretStaysInWorker: true,
    requiresConfirmation,
    confirmed,
  }
  return call(adapters, 'callRelayLeg', leg, 'The relay operation adapter is not available.')
}

/** Nobody is measured who hasn't agreed to it. */
export async function consent(input: unknown, adapters: unknown): Promise<Result<{ consentReference: string }>> {
  if (!adapterOf(adapters, 'readConsentState')) {
    return missing('No verified consent state is connected; no event has been sent.')
  }
  const scope = text(recordOf(input).consentScope, 80) || 'pixel-capi'
  const asked = { purpose: 'marketing-measurement', scope }
  const state = await call(adapters, 'readConsentState', asked, 'No verified consent state is connected.')
  const { granted, consentRef } = recordOf(state.data)
  const consentReference = id(consentRef)
  return state.ok && granted === true && consentReference
    ? ready('consent-granted', { consentReference })
    : result<never>(false, 'consent-required', null, 'Consent has not been confirmed. No event was sent.')
}

export const digestOf = (value: string): string => sha256hex20(value)

/** A page without a secure connection has no UUIDs, but still random bytes. */
export function newEventId(): string {
  return `evt-${bytesToHex(crypto.getRandomValues(new Uint8Array(16)))}`
}

type Fault = readonly [status: string, retryable: boolean, message: string]

/** What an error of the service means for the user. */
export function mapError(error: unknown, words: { busy?: string; permission?: string } = {}): Result {
  const { code, subcode, status } = recordOf(error)
  const [number, detail, http] = [code, subcode, status].map(numberFrom) as [number, number, number]
  const busy = 'The service is busy. Try again shortly.'
  const faults: readonly (readonly [boolean, Fault])[] = [
    [number === 4 && detail === 2390008, ['rate-limited', true, words.busy ?? busy]],
    [
      number === 138006,
      ['permission-missing', false, words.permission ?? 'This connection does not have permission for that action.'],
    ],
    [
      http === 401 || http === 403,
      ['permission-missing', false, 'This connection cannot access that information. Check its permissions.'],
    ],
    [http === 429, ['rate-limited', true, busy]],
    [http >= 500, ['service-unavailable', true, 'The service is temporarily unavailable.']],
  ]
  const other: Fault = ['request-failed', false, 'The service could not complete that request.']
  const [name, retryable, message] = faults.find(([holds]) => holds)?.[1] ?? other
  return result(false, name, { retryable }, message)
}

/** One way to ask a service: what it needs, when the user has to agree, and what is sent. */
export interface Leg {
  /** Said when the input doesn't do. */
  needs: string
  /** Said when the user hasn't agreed; without it, nothing is changed by the call. */
  confirm?: string
  /** Which actions change something; all of them unless told. */
  changes?: readonly string[]
  /** What is sent, or nothing when something is missing. A refusal has words of its own. */
  read: (input: Input) => object | null
  /** An action that is part of the name isn't sent again. */
  operation: string | ((params: Input) => string)
  /** Sent as it was read: a profile would lose its address. */
  asRead?: (params: Input) => boolean
}

const isRefusal = (value: object): value is Result => 'ok' in value && 'message' in value

export const legTo =
  (service: string) =>
  (leg: Leg): Operation =>
  async (given, adapters) => {
    const params = isRecord(given) ? leg.read(given) : null
    if (!params) return invalid(leg.needs)
    if (isRefusal(params)) return params
    const read = params as Input
    const requiresConfirmation = Boolean(leg.confirm) && (leg.changes?.includes(textFrom(read.action)) ?? true)
    const confirmed = Boolean(leg.confirm) && isConfirmed(given)
    if (requiresConfirmation && !confirmed) return unconfirmed(leg.confirm)
    const { action: _, ...rest } = read
    const [operation, told] = typeof leg.operation === 'string' ? [leg.operation, read] : [leg.operation(read), rest]
    const sent = leg.asRead?.(read) ? told : asSent(told)
    return relay(service, operation, sent, adapters, { requiresConfirmation, confirmed })
  }
