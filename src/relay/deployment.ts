import { type PublicServices, usePublicServices } from '#core/config'
import { readDevice, writeDevice } from '#core/device-store'
import { isRecord, text } from '#core/readers'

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
const ownServer: Deployment = { relay: '/relay', token: '', origin: '', liveView: '/live-view' }
/** Kept for a start without a connection. */
const copy = 'vexora_deployment'

/** How long the start waits for the file: hardly at all with a copy at hand. Without the token no service answers. */
const patience = 1000
const longest = 30_000

/** Never fails. What comes after the start has gone on still takes hold. */
export async function loadDeployment(): Promise<void> {
  const usual = readDevice(copy, readDeployment)
  useDeployment(usual ?? ownServer)
  const patient = new Promise<void>((goOn) => {
    setTimeout(goOn, usual ? patience : longest)
  })
  await Promise.race([takeFresh(), patient])
}

export function useDeployment({ relay, token, origin, liveView, services }: Deployment): void {
  APP_ORIGIN = baseAddress(origin)
  RELAY65 = baseAddress(relay)
  LV_BASE102 = baseAddress(liveView)
  RELAY_CT65 = token
  usePublicServices(services ?? {})
}

const ownMachine = /^(?:localhost|127\.0\.0\.1|\[::1\])$/

/** Only encrypted addresses, and the machine itself, which browsers treat as secure. */
export function isSecureAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' || (protocol === 'http:' && ownMachine.test(hostname))
}

/** What the page itself came from is as safe as the page. */
export function isUsableAddress(address: string): boolean {
  return URL.canParse(address) && (new URL(address).origin === location.origin || isSecureAddress(address))
}

async function takeFresh(): Promise<void> {
  try {
    const response = await fetch(file, { cache: 'no-store', signal: AbortSignal.timeout(longest) })
    const fresh = response.ok ? readDeployment(await response.json()) : null
    if (!fresh) return
    useDeployment(fresh)
    writeDevice(copy, fresh)
  } catch {
    // No connection: the copy serves.
  }
}

function readDeployment(value: unknown): Deployment | null {
  if (!isRecord(value) || typeof value.relay !== 'string' || typeof value.token !== 'string') return null
  const { relay, token, origin, liveView, services } = value
  return {
    relay,
    token,
    origin: text(origin) ?? ownServer.origin,
    liveView: text(liveView) ?? ownServer.liveView,
    ...(isRecord(services) && { services: readServices(services) }),
  }
}

function readServices({
  app,
  hosted,
  ostrel,
  curious,
  prexzy,
  broken,
  whatsapp,
  icons,
  api,
  vision,
  hearing,
}: Record<string, unknown>): PublicServices {
  return {
    app: text(app),
    hosted: text(hosted),
    ostrel: text(ostrel),
    curious: text(curious),
    prexzy: text(prexzy),
    broken: text(broken),
    whatsapp: text(whatsapp),
    icons: text(icons),
    api: text(api),
    vision: text(vision),
    hearing: text(hearing),
  }
}

/** A path is the site's own, under whatever name the page was opened. Any other unsafe address counts as none. */
function baseAddress(address: string): string {
  if (!URL.canParse(address, location.origin)) return ''
  const { href } = new URL(address, location.origin)
  return isUsableAddress(href) ? href.replace(/\/+$/, '') : ''
}
