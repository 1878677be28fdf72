import { vaultModelId87, vaultModelVerified87 } from '#assistant/own-models/own-models'
import { askVault } from '#browser/logins/identity'
import type { VaultModel } from '#core/records'
import { servicesFor } from '#models/adapter-services'
import { byName } from '#models/answer-for-callers'
import { providerFailure } from '#models/failures'
import { finishReply, seenMessagesOf } from '#models/read-reply'
import type { AdapterServices, Answer, ModelCall, Payload } from '#models/types'
import { messageOf } from '#rules/text'
import { PATIENCE } from '#rules/wire/patience'
import type { OwnModelAnswer, VaultAnswers } from '#rules/wire/vault-routes'

/** Only this one sends a key, and only once. */
export function saveVaultModel87(model: VaultModel, key: string): Promise<{ ok: true }> {
  const { ref, displayName, modelId, serviceName, baseUrl } = model
  return askVault('/vault/model/save', { ref, displayName, modelId, serviceName, baseUrl, key })
}

/** The vault asks the model one small thing. */
export function verifyVaultModel87(ref: string = ''): Promise<VaultAnswers['/vault/model/verify']> {
  return askVault('/vault/model/verify', { ref }, PATIENCE.page.trial)
}

/** `deleted` is false when there was nothing. */
export function deleteVaultModel87(ref: string = ''): Promise<VaultAnswers['/vault/model/delete']> {
  return askVault('/vault/model/delete', { ref })
}

export function listVaultModels87(): Promise<VaultAnswers['/vault/model/list']> {
  return askVault('/vault/model/list')
}

/** Asking again would change nothing until the user has, or a limit has passed. */
const finalCodes = ['VAULT_400', 'VAULT_401', 'VAULT_402', 'VAULT_403', 'VAULT_404', 'VAULT_429']
const finalStatuses = [401, 403, 429]

/** Asks a model that the user has a key for. The vault keeps the key and adds it there. */
export async function askOwnModel(
  { payload, signal: wanted, generation }: ModelCall,
  { vaultRef = '' }: { vaultRef?: string } = {},
  given?: Partial<AdapterServices>,
): Promise<Answer> {
  const services = servicesFor(given)
  if (!vaultModelVerified87(vaultRef)) {
    const fields = { status: 401, code72: 'VAULT_NOT_VERIFIED', retryable72: false }
    throw providerFailure('vault model not verified', fields)
  }
  const signal = wanted ?? services.genSignal(0, generation)
  const question = { ref: vaultRef, messages: seenMessagesOf(payload) }
  const asked = askVault('/vault/chat', question, PATIENCE.page.whole, signal)
  const { text, usage } = await asked.catch((error) => {
    const { code, status = 0 } = error as { code?: unknown; status?: number }
    const code72 = typeof code === 'string' ? code : ''
    const isFinal = finalCodes.includes(code72) || finalStatuses.includes(status)
    const fields = { status, code72, ...(isFinal && { retryable72: false }) }
    // By its code the answer says why.
    throw providerFailure(code72 || messageOf(error) || 'vault leg failed', fields)
  })
  if (usage) noteUsage(usage)
  return { text: finishReply(text, services), leg: 'vault87', model: vaultModelId87(vaultRef) }
}

export function providerVault87(
  messages: Payload,
  options?: { vaultRef?: string },
  signal?: AbortSignal,
): Promise<string> {
  return byName(askOwnModel({ payload: messages, signal }, options))
}

/** What the latest answer has used, as its service has counted it. */
export const lastVaultUsage87 = {
  promptTokens: null as number | null,
  completionTokens: null as number | null,
  totalTokens: null as number | null,
  source: 'provider',
  isEstimated: false,
}

function noteUsage({ prompt_tokens, completion_tokens, total_tokens }: NonNullable<OwnModelAnswer['usage']>): void {
  Object.assign(lastVaultUsage87, {
    promptTokens: prompt_tokens ?? null,
    completionTokens: completion_tokens ?? null,
    totalTokens: total_tokens ?? null,
  })
}
