/*
 * Posts one message to the relay's decision route and turns the JSON reply into checked numbers,
 * null when they don't fit, or a thrown failure when the status is not ok.
 */
import type { DecisionCard } from '#chats/messages/message-fields'
import { count, isRecord, membersOf } from '#core/readers'
import { jsonRequest } from '#models/adapter-services'
import { providerFailure } from '#models/failures'
import { notJson } from '#models/read-reply'
import type { ProviderFailure } from '#models/types'
import { deepseekFetch76, relayHeaders65 } from '#relay/request'
import { cut } from '#rules/text'

export interface Decision {
  decision: NonNullable<DecisionCard['questions']>
  elapsedMs?: unknown
}

const longestMessage = 4000
const readShares = membersOf(membersOf(count))

/** Has the relay say how likely each answer about a message is. Null when its reply is no decision. */
export async function runDecision158(text: string, signal?: AbortSignal): Promise<Decision | null> {
  const request = jsonRequest({ message: cut(text, longestMessage) }, { relayHeaders65 }, signal)
  const response = await deepseekFetch76('/decision', request)
  // Read before the status is checked, because the body of a refusal may hold the userMessage that
  // is passed on.
  const reply: unknown = await response.json().catch(notJson)
  // A reply such as null or a bare string becomes an empty record, so the lookups below give
  // undefined instead of throwing.
  const found = isRecord(reply) ? reply : {}
  if (!response.ok) throw refusal(response.status, found.userMessage)
  const decision = readShares(found.decision)
  // Only the shares are checked; elapsedMs goes out as it came.
  return decision ? { decision, elapsedMs: found.elapsedMs } : null
}

/** What the relay says to the user comes along. */
function refusal(status: number, userMessage: unknown): ProviderFailure & { userMessage?: string } {
  const failure = providerFailure(`http ${status}`, { status })
  // An empty or non-string message is left off.
  return typeof userMessage === 'string' && userMessage ? Object.assign(failure, { userMessage }) : failure
}
