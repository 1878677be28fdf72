import { late } from '#core/late'
import { isRecord } from '#core/readers'
import { jsonRequest, servicesFor } from '#models/adapter-services'
import { providerFailure } from '#models/failures'
import type { AdapterServices } from '#models/types'
import { cut } from '#rules/text'

const answerMs = 5000
const longestMessage = 2000

/** A proposal of what a message asks for. Whether it holds is for the reader of proposals to say. */
export interface Proposal {
  intent: string
  [more: string]: unknown
}

/** One short question to the relay, which spares the long call where it is sure. Null when it isn't, and "slow" when nobody should wait for its model. */
export async function routeFast76(
  message?: string,
  signal?: AbortSignal,
  given?: Partial<AdapterServices>,
): Promise<Proposal | 'slow' | null> {
  // The relay's own model, which sorts messages there, is not the one that answers.
  if (late.answeringRoute?.()) return null
  const services = servicesFor(given)
  const body = { message: cut(message ?? '', longestMessage) }
  const response = await services.relayFetch76(
    '/route',
    jsonRequest(body, services, signal ?? services.genSignal(answerMs)),
  )
  if (!response.ok) throw providerFailure(`http ${response.status}`, { status: response.status })
  const proposal: unknown = await response.json().catch(() => null)
  if (!isProposal(proposal)) return null
  if (proposal.isSlow === true) return 'slow'
  return proposal.intent === 'unsure' ? null : proposal
}

function isProposal(value: unknown): value is Proposal {
  return isRecord(value) && typeof value.intent === 'string'
}
