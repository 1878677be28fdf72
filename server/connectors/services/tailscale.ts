/*
 * Reads the devices of a Tailscale network in one request and gives back two views of them: the
 * devices with a few chosen fields, and the routes they offer to other networks.
 */
import type { tailscale as leg } from '#connectors/operations/tailscale'
import { listOf, recordOf } from '#rules/record'
import { at, type Service } from '../service'
import { rowsOf } from '../values'

export const tailscale: Service<typeof leg> = {
  base: 'https://api.tailscale.com/api/v2',
  headers: ({ key }) => ({ Authorization: `Bearer ${key}` }),
  probe: (api) => api.get(at`/tailnet/-/devices`),
  ops: {
    async getDevices(api) {
      // Without "all", Tailscale leaves the routes out of its answer.
      const devices = rowsOf(recordOf(await api.get(at`/tailnet/-/devices`, { fields: 'all' })).devices)
      // A device gives one entry for each network it advertises, and none if it advertises
      // nothing. A network missing from enabledRoutes reads "through roof, not approved" for a
      // device named roof.
      const routes = devices.flatMap(({ name, advertisedRoutes, enabledRoutes }) =>
        listOf(advertisedRoutes).map((network) => ({
          network,
          advertised: `through ${name}${listOf(enabledRoutes).includes(network) ? '' : ', not approved'}`,
        })),
      )
      const known = ({ id, name, hostname, os, addresses, lastSeen, clientVersion, user }: Record<string, unknown>) => {
        return { id, name, hostname, os, addresses, lastSeen, clientVersion, user }
      }
      return { devices: devices.map(known), routes }
    },
  },
}
