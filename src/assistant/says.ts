import { vaultErrorText87 } from '#assistant/own-models/own-models'
import { catalogue } from '#core/says'
import english from './says/en.json'

export const assistantSays = catalogue('assistant', english)
export type AssistantSays = ReturnType<typeof assistantSays>

const troubles = {
  VAULT_401: 'key',
  CUSTOM_KEY_REFUSED: 'key',
  VAULT_402: 'budget',
  VAULT_403: 'access',
  VAULT_404: 'model',
  VAULT_400: 'refused',
  VAULT_429: 'limit',
  VAULT_5XX: 'down',
  VAULT_BAD_RESPONSE: 'down',
  VAULT_DNS: 'address',
  VAULT_BLOCKED_HOST: 'address',
} as const

/** Why the vault has not taken a key or its model. English has a sentence for each code. */
export function troubleWith(says: AssistantSays, code: string): string {
  const trouble = Object.hasOwn(troubles, code) ? troubles[code as keyof typeof troubles] : 'silent'
  return says(`model.trouble.${trouble}`, { text: vaultErrorText87(code) })
}
