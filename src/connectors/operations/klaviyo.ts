/*
 * Describes a service opened with a private key, where reading, adding profiles, stopping
 * campaigns and deleting profiles are governed separately.
 */
import type { Leg } from './leg'

/**
 * The names in `destructive` are plain strings to the type, so the compiler won't notice when one
 * stops matching its key in `ops`.
 */
export const klaviyo = {
  auth: 'apikey',
  keyHint: 'A private API key from Klaviyo → Settings → API keys. It opens what you allow there.',
  ops: {
    searchProfiles: ['r', 'View your profiles and lists', 'email', 'pageSize'],
    listLists: ['r', 'View your profiles and lists'],
    listCampaigns: ['r', 'View your campaigns'],
    listFlows: ['r', 'View your campaigns'],
    createProfile: ['w', 'Add profiles', 'email*', 'firstName', 'lastName'],
    addToList: ['w', 'Add profiles', 'listId*', 'id*'],
    cancelCampaignSend: ['w', 'Stop campaigns', 'campaignId*'],
    requestProfileDeletion: ['w', 'Delete profiles', 'email*'],
  },
  destructive: ['cancelCampaignSend', 'requestProfileDeletion'],
} as const satisfies Leg
