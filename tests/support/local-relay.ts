import { vi } from 'vitest'
import { useDeployment } from '#relay/deployment'
import { clientToken } from '../../server/store'
import { type LocalApp, localApp } from './local-app'

/** The page's own requests reach a local relay; those of the relay go out. Undone by `vi.unstubAllGlobals()`. */
export function reachLocalRelay(settings: Record<string, string>): LocalApp {
  const app = localApp(settings)
  const outside = fetch
  vi.stubGlobal('fetch', async (address: string, options?: RequestInit) => {
    options?.signal?.throwIfAborted()
    return address.startsWith(location.origin) ? app.request(address, options) : outside(address, options)
  })
  useDeployment({ relay: '/relay', liveView: '/live-view', origin: '', token: clientToken(app.dataDir) })
  return app
}
