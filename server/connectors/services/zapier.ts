/*
 * Lists the actions a user has exposed in Zapier and runs one of them by its id, judging success
 * by the status in the answer's body.
 */
import type { zapier as leg } from '#connectors/operations/zapier'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { at, Refused, type Service } from '../service'
import { asFields } from '../values'

export const zapier: Service<typeof leg> = {
  base: 'https://actions.zapier.com/api/v1',
  headers: ({ key }) => ({ 'x-api-key': key }),
  probe: (api) => api.get(at`/exposed/`),
  ops: {
    async listExposedActions(api) {
      const { results } = recordOf(await api.get(at`/exposed/`))
      return listed(results, ({ description }) => ({ name: description }))
    },
    /** An action may fail there though the request was taken. */
    async executeAction(api, { actionId, instructions, params }) {
      const wishes = params ? asFields(params, 'params') : {}
      // The instructions come last, so that a field of the same name in params can't replace them.
      const answer = recordOf(await api.post(at`/exposed/${actionId}/execute/`, { ...wishes, instructions }))
      const { status, result, error } = answer
      if (status === 'error') throw new Refused('provider_refused', { detail: textOf(error).slice(0, 300) })
      // Any other status gives "ran: false" with the status beside it, and isn't thrown.
      return { ran: status === 'success' || status === 'empty', status, result }
    },
  },
}
