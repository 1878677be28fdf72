import type { VaultProof } from '#rules/wire/vault-routes'

/** What a page shows to have its vault opened, from a device that `ask` speaks for. */
export async function proofOf(
  ask: (path: string, body: Record<string, unknown>) => Promise<Response>,
  vaultId = 'vault-of-this-device',
): Promise<Required<VaultProof>> {
  const named = { vaultId, vaultSession: 'page-of-this-device' }
  const { token } = await (await ask('/vault/token', named)).json()
  return { ...named, vaultToken: token }
}
