/*
 * Lists the integrations of a Postiz account, with the same request that the probe makes to try
 * the key.
 */
import type { postiz as leg } from '#connectors/operations/postiz'
import { listed } from '../entries'
import { at, type Service } from '../service'

export const postiz: Service<typeof leg> = {
  base: 'https://api.postiz.com/public/v1',
  // The bare key, with no scheme such as Bearer before it.
  headers: ({ key }) => ({ Authorization: key }),
  probe: (api) => api.get(at`/integrations`),
  ops: {
    async listIntegrations(api) {
      return listed(await api.get(at`/integrations`), ({ name, identifier, disabled }) => ({
        name,
        subject: identifier,
        summary: disabled ? 'turned off' : '',
      }))
    },
  },
}
