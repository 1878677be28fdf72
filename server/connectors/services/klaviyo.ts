/*
 * Talks to Klaviyo's JSON:API for the connector operations. Reads pass the answer through entries,
 * which unwraps the data list and gives each item's attributes to a small mapping function, so an
 * operation states just what a row shows. Writes build the data envelope themselves and hand back
 * a short confirmation made mostly from the parameters they were given.
 */
import type { klaviyo as leg } from '#connectors/operations/klaviyo'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { at, type Service } from '../service'
import { atMost, filled } from '../values'

export const klaviyo: Service<typeof leg> = {
  base: 'https://a.klaviyo.com/api',
  headers: ({ key }) => ({
    Authorization: `Klaviyo-API-Key ${key}`,
    revision: '2024-10-15',
    Accept: 'application/vnd.api+json',
  }),
  probe: (api) => api.get(at`/accounts`),
  ops: {
    async searchProfiles(api, { email, pageSize }) {
      const filter = email ? `equals(email,${JSON.stringify(textOf(email).trim())})` : ''
      return entries(await api.get(at`/profiles`, { filter, 'page[size]': atMost(pageSize) }), (profile) => ({
        name: [profile.first_name, profile.last_name].filter(Boolean).join(' '),
        subject: profile.email,
      }))
    },
    listLists: async (api) => entries(await api.get(at`/lists`), ({ name }) => ({ name })),
    async listCampaigns(api) {
      const answer = await api.get(at`/campaigns`, { filter: 'equals(messages.channel,"email")' })
      return entries(answer, ({ name, status }) => ({ name, subject: status }))
    },
    listFlows: async (api) => entries(await api.get(at`/flows`), ({ name, status }) => ({ name, subject: status })),
    async createProfile(api, { email, firstName: first_name, lastName: last_name }) {
      const attributes = filled({ email, first_name, last_name })
      const { data } = recordOf(await api.post(at`/profiles`, { data: { type: 'profile', attributes } }))
      // The id is Klaviyo's, while the email is the one passed in and not read back.
      return { id: recordOf(data).id, email }
    },
    async addToList(api, { listId, id }) {
      await api.post(at`/lists/${listId}/relationships/profiles`, { data: [{ type: 'profile', id }] })
      return { added: id }
    },
    async cancelCampaignSend(api, { campaignId: id }) {
      // The send job goes by the campaign's own id, in the body as in the path.
      const data = { type: 'campaign-send-job', id, attributes: { action: 'cancel' } }
      await api.patch(at`/campaign-send-jobs/${id}`, { data })
      return { cancelled: id }
    },
    /** Klaviyo does it within days, and can't be asked to leave it. */
    async requestProfileDeletion(api, { email }) {
      // The profile is a whole envelope of its own, nested in the attributes of the job.
      const profile = { data: { type: 'profile', attributes: { email } } }
      await api.post(at`/data-privacy-deletion-jobs`, {
        data: { type: 'data-privacy-deletion-job', attributes: { profile } },
      })
      return { requested: email }
    },
  },
}

function entries(answer: unknown, shown: (attributes: Record<string, unknown>) => object): object {
  // The mapping function sees the attributes alone, not the id beside them.
  return listed(recordOf(answer).data, ({ attributes }) => shown(recordOf(attributes)))
}
