import { providerFailure, relayFailure } from '#models/failures'
import type { ProviderFailure } from '#models/types'
import { isRecord, recordOf } from '#rules/record'
import { textOf } from '#rules/text'

// For callers from outside that ask the relay themselves: what it reports as a failure becomes the error that the app's
// own requests fail with, and says what the user may read.

export interface TypedError extends ProviderFailure {
  tag72?: Record<string, unknown>
  type132?: string
  reason132?: string
  code132?: string
}

export function providerError131(body: unknown, status: number): TypedError {
  const { userMessage, error, code, ...more } = recordOf(body)
  const {
    message,
    name: _,
    ...fields
  } = {
    ...relayFailure({ ...more, code, kind: undefined, status: 'provider_error' }, status),
    message: textOf(userMessage).trim() || textOf(code) || 'provider_error',
  }
  const failure = { ...fields, code72: textOf(code) || 'provider_error', ...(isRecord(error) && { tag72: error }) }
  return providerFailure(message, failure)
}

export function typedWorkerError132(body: unknown, status: number): TypedError {
  const failure = providerError131(body, status)
  for (const name of ['type', 'reason', 'code'] as const) {
    const said = textOf(failure.tag72?.[name])
    if (said) failure[`${name}132`] = said
  }
  return failure
}

/** A forked chat names the one that it comes from, so that both are answered by the same service. */
export function affinityHeaders131(
  options: { affinity?: unknown } | null | undefined,
  headers: Record<string, string> = {},
): Record<string, string> {
  const affinity = textOf(options?.affinity)
  return { ...headers, ...(affinity && { 'X-Vexora-Affinity': affinity }) }
}
