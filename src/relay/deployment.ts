import { type PublicServices, usePublicServices } from '#core/config'
import { readDevice, writeDevice } from '#core/device-store'
import { isRecord } from '#core/readers'

/** Where this installation's services are. Nothing of it is part of the build: the site says it in one small file. */
export let RELAY65 = ''
export let RELAY_CT65 = ''
export let APP_ORIGIN = ''
export let LV_BASE102 = ''

export interface Deployment {
  relay: string
  token: string
  origin: string
  liveView: string
  services?: PublicServices
}

const file = '/vexora-settings.json'
/** Kept for a start without a connection. */
const copy = 'vexora_deployment'
const longest = 4000

export async function loadDeployment(): Promise<void> {
  const usual = readDevice(copy, readDeployment)
  if (usual) useDeployment(usual)
  const fresh = await fetchDeployment()
  if (!fresh) return
  useDeployment(fresh)
  writeDevice(copy, fresh)
}

export function useDeployment({ relay, token, origin, liveView, services }: Deployment): void {
  APP_ORIGIN = baseAddress(origin || location.origin)
  RELAY65 = baseAddress(relay)
  LV_BASE102 = baseAddress(liveView)
  RELAY_CT65 = token
  usePublicServices(services ?? {})
}

const ownMachine = /^(?:localhost|127\.0\.0\.1|\[::1\])$/

/** Only encrypted addresses, and the machine itself, which browsers treat as secure. */
export function isSecureAddress(address: string): boolean {
  try {
    const { protocol, hostname } = new URL(address)
    return protocol === 'https:' || (protocol === 'http:' && ownMachine.test(hostname))
  } catch {
    return false
  }
}

async function fetchDeployment(): Promise<Deployment | null> {
  try {
    const response = await fetch(file, { cache: 'no-store', signal: AbortSignal.timeout(longest) })
    return response.ok ? readDeployment(await response.json()) : null
  } catch {
    return null
  }
}

function readDeployment(value: unknown): Deployment | null {
  if (!isRecord(value) || typeof value.relay !== 'string' || typeof value.token !== 'string') return null
  const { relay, token, services } = value
  const origin = typeof value.origin === 'string' ? value.origin : ''
  const liveView = typeof value.liveView === 'string' ? value.liveView : ''
  return { relay, token, origin, liveView, services: isRecord(services) ? services : undefined }
}

/** Relative addresses are the site's own, under whatever name the page was opened. */
function baseAddress(address: string): string {
  const absolute = new URL(address || '/', location.origin).href.replace(/\/+$/, '')
  return absolute.startsWith(location.origin) || isSecureAddress(absolute) ? absolute : ''
}
