/*
 * Fires events of IFTTT's Webhooks service and reads IFTTT's public status page.
 */
import type { ifttt as leg } from '#connectors/operations/ifttt'
import { recordOf } from '#rules/record'
import { at, type Service } from '../service'
import { answerIn, asMeant, rowsOf } from '../values'

export const ifttt: Service<typeof leg> = {
  base: 'https://maker.ifttt.com',
  hosts: ['status.ifttt.com'],
  // The key travels in the path of a trigger, so there is no header to sign with.
  headers: () => ({}),
  ops: {
    triggerEvent(api, { event, value1, value2, value3, payload }) {
      const { key } = api.credential
      // A payload of its own goes to the /json path and is sent whole. The three values are then
      // ignored, as that path takes any body.
      if (payload) return api.post(at`/trigger/${event}/json/with/key/${key}`, asMeant(payload))
      return api.post(at`/trigger/${event}/with/key/${key}`, { value1, value2, value3 })
    },
    /** A page for everybody: the key stays here. */
    async getStatus(api) {
      const answer = await api.send(at`/api/v2/summary.json`, { base: 'https://status.ifttt.com' })
      const { status, incidents } = recordOf(answerIn(answer))
      const text = String(recordOf(status).description ?? '')
      // The description gets a full stop unless it ends in one, and an empty one stays empty.
      return {
        status: { description: text.replace(/[^.]$/, '$&.') },
        incidents: rowsOf(incidents).map(({ name }) => ({ name })),
      }
    },
  },
}
