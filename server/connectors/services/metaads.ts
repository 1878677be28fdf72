/*
 * Reads ad accounts, campaigns, ads and their figures from Meta's Graph API, and pauses or starts
 * campaigns. Lists are cut down to a name and a subject, which is the currency of an account or
 * the lowercased status of a campaign or ad. Where a call needs an account, accountOf completes
 * the one given or takes the first that the user has. Both switches run through turn, which
 * insists on a confirmed success.
 */
import type { metaads as leg } from '#connectors/operations/metaads'
import { recordOf } from '#rules/record'
import { textOf } from '#rules/text'
import { listed } from '../entries'
import { metaCode } from '../meta'
import { asSignedIn } from '../named'
import { type Api, at, Refused, type Service } from '../service'
import { filled, rowsOf } from '../values'

export const metaads: Service<typeof leg> = {
  base: 'https://graph.facebook.com/v23.0',
  headers: asSignedIn,
  codeOf: metaCode,
  probe: (api) => api.get(at`/me/adaccounts`, { fields: 'id', limit: 1 }),
  ops: {
    async listAdAccounts(api) {
      const { data } = recordOf(await api.get(at`/me/adaccounts`, { fields: 'id,name,currency' }))
      return listed(data, ({ name, currency }) => ({ name, subject: currency }))
    },
    async listCampaigns(api, { adAccountId }) {
      const fields = 'id,name,effective_status,objective'
      const account = await accountOf(api, adAccountId)
      const { data } = recordOf(await api.get(at`/${account}/campaigns`, { fields, limit: 50 }))
      // Meta's "ACTIVE" is shown as "active".
      return listed(data, ({ name, effective_status: state }) => ({ name, subject: textOf(state).toLowerCase() }))
    },
    async listAds(api, { campaignId }) {
      const { data } = recordOf(
        await api.get(at`/${campaignId}/ads`, { fields: 'id,name,effective_status', limit: 50 }),
      )
      return listed(data, ({ name, effective_status: state }) => ({ name, subject: textOf(state).toLowerCase() }))
    },
    /** Of an ad, a campaign or the whole account. */
    async getInsights(api, { entityId, datePreset }) {
      // An entity is used as it was given; without one the figures are those of the first ad
      // account.
      const whose = entityId || (await accountOf(api, ''))
      const wanted = { fields: 'spend,impressions,reach,clicks,ctr,cpc', date_preset: datePreset || 'last_30d' }
      const [figures] = rowsOf(recordOf(await api.get(at`/${whose}/insights`, wanted)).data)
      // An empty list gives a sentence in place of a record, so the caller can tell it from zero
      // spending.
      return figures ? filled(figures) : 'There are no figures for this time.'
    },
    pauseCampaign: (api, { campaignId }) => turn(api, campaignId, 'PAUSED'),
    startCampaign: (api, { campaignId }) => turn(api, campaignId, 'ACTIVE'),
  },
}

async function turn(api: Api, id: unknown, status: string): Promise<object> {
  const { success } = recordOf(await api.post(at`/${id}`, { status }))
  // Anything but a literal true counts as refused, so a status is reported just when Meta has
  // confirmed it.
  if (success !== true) throw new Refused('provider_refused')
  return { id, status: status.toLowerCase() }
}

/** Its number alone names something else. */
async function accountOf(api: Api, given: unknown): Promise<string> {
  const typed = textOf(given).trim()
  // "123" becomes "act_123", and "act_123" stays as it is.
  if (typed) return typed.startsWith('act_') ? typed : `act_${typed}`
  const [first] = rowsOf(recordOf(await api.get(at`/me/adaccounts`, { fields: 'id', limit: 1 })).data)
  // The user has no ad account to fall back on.
  if (!first) throw new Refused('not_found')
  return textOf(first.id)
}
