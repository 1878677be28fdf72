import type { Leg } from './leg'

/** Without an ad account it is the first one. */
export const metaads = {
  auth: 'apikey',
  keyHint: 'An access token with ads_read, and ads_management to change anything, from developers.facebook.com.',
  ops: {
    listAdAccounts: ['r', 'View your campaigns and what they bring'],
    listCampaigns: ['r', 'View your campaigns and what they bring', 'adAccountId'],
    listAds: ['r', 'View your campaigns and what they bring', 'campaignId*'],
    getInsights: ['r', 'View your campaigns and what they bring', 'entityId', 'datePreset'],
    pauseCampaign: ['w', 'Pause and start campaigns', 'campaignId*'],
    startCampaign: ['w', 'Pause and start campaigns', 'campaignId*'],
  },
} as const satisfies Leg
