import { catalogue } from '#core/says'
import { cut, textOf } from '#rules/text'
import { vaultErrorText87 } from '#vault/own-models'
import english from './says/en.json'

export const vaultSays = catalogue('vault', english)
export type VaultSays = ReturnType<typeof vaultSays>

/** Why a service has not done it, by its code. What it has told of that stands in brackets. */
export function failureIn(says: VaultSays, code?: string, detail?: string): string {
  return says.oneOf('failure', code ?? '', { detail: cut(textOf(detail).trim(), 200) })
}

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
export function troubleWith(says: VaultSays, code: string): string {
  const trouble = Object.hasOwn(troubles, code) ? troubles[code as keyof typeof troubles] : 'silent'
  return says(`model.trouble.${trouble}`, { text: vaultErrorText87(code) })
}
