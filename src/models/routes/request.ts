import { jsonRequest } from '#models/adapter-services'
import type { RouteServices } from '#models/routes/services'
import { recordOf } from '#rules/record'
import { safely } from '#rules/text'
import type { RouteNotSetUp } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import { classifyDeepSeekError, requestIdOf, retryAfterMs } from '#rules/wire/provider-failures'
import { dsErr } from '#rules/wire/provider-routes'

/** How a failure of the way to a provider is told. Those of the way to the relay keep their own form. */
export interface WireError extends Error {
  code: string
  status?: number
  providerRetryAfterMs?: number
  requestId?: string
}

export const answerMs = PATIENCE.page.streamed

/** Sends one request. It is never made again here: the relay does that. */
export async function send(
  path: string,
  body: object,
  signal: AbortSignal | undefined,
  services: RouteServices,
): Promise<Response> {
  return services.deepseekFetch76(path, jsonRequest(body, services, signal))
}

/** What a refusal means. `who` begins the sentence. */
export async function refusal(response: Response, who: string): Promise<WireError> {
  const { status } = response
  const text = await response.text().catch(() => '')
  if (isNotSetUp(text)) return Object.assign(dsErr('MISSING_CREDENTIAL', `${who} has no key on the relay.`), { status })
  const { code } = classifyDeepSeekError(status, text)
  return Object.assign(dsErr(code, `${who} answered ${status} (${code}).`), { status })
}

const notSetUp: RouteNotSetUp['code'] = 'MISSING_CREDENTIAL'

/** The relay's own word, which comes with the status of a wrong key. */
function isNotSetUp(text: string): boolean {
  return recordOf(safely(() => JSON.parse(text), null)).code === notSetUp
}

/** How long the provider wants to be left alone, and its name for the request. */
export function detailsOf({ headers }: Response): Pick<WireError, 'providerRetryAfterMs' | 'requestId'> {
  const wait = retryAfterMs(headers)
  const requestId = requestIdOf(headers)
  return { ...(wait !== undefined && { providerRetryAfterMs: wait }), ...(requestId && { requestId }) }
}

/** A listener that fails must not end the answer. */
export function heard(onText?: (text: string) => void): (text: string) => void {
  return (text) => safely(() => onText?.(text), undefined)
}
