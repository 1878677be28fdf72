import { guard } from '#core/guard'
import { randomDigits } from '#core/ids'
import { writeLasting } from '#core/late-writes'
import { readName } from '#core/outlive-clearing'
import { syncKey150 } from '#core/sync-key'
import { relayHeaders65 } from '#relay/headers'

/** By these the relay tells its users apart. The id is no secret. */
export interface InstallCreds {
  id: string
  secret: string
}

/** Kept for the life of the page where the store refuses them, or each request would come from another device. */
let unstored: InstallCreds | null = null

/** Made when they are first needed. Fails where the browser has no secure random numbers: there is no other source. */
export function installCreds(): InstallCreds {
  const [id, secret] = [readName('vexora_install_id'), readName('vexora_install_secret')]
  if (id && secret) return { id, secret }
  if (unstored) return unstored
  if (!globalThis.crypto?.getRandomValues) throw new Error('no secure random source')
  const bytes = crypto.getRandomValues(new Uint8Array(32))
  const made = {
    id: `ins_${Date.now().toString(36)}_${randomDigits(8)}`,
    secret: btoa(String.fromCharCode(...bytes)).replace(/[+/=]/g, (sign) => ({ '+': '-', '/': '_' })[sign] ?? ''),
  }
  const isStored = writeLasting('vexora_install_id', made.id) && writeLasting('vexora_install_secret', made.secret)
  if (!isStored) unstored = made
  return made
}

/** Without secure random numbers both are empty: the server then refuses in words, which is more than nothing. */
export function connInstallHeaders64(): Record<string, string> {
  const device = guard('Naming this device', installCreds, null)
  return { 'X-Vexo-Install': device?.id ?? '', 'X-Vexo-Secret': device?.secret ?? '' }
}

/** Paired devices share their sync key, and with it the public keys. */
export function pubApiUserKey162(): string {
  return guard('Reading the sync key', syncKey150, '')
}

/** For what the relay keeps for one user: tasks, hosted pages, decisions. A paired device shows the same key. */
export function hostedHeaders75(): Record<string, string> {
  const { id, secret } = installCreds()
  return relayHeaders65({
    'Content-Type': 'application/json',
    'X-Vexo-Install': id,
    'X-Vexo-Secret': secret,
    'X-Vexora-User-Key': pubApiUserKey162(),
  })
}
