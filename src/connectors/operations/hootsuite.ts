import type { Leg } from './leg'

/** Posts that are planned, or have gone out, on all the social profiles there. Without a state they are the planned ones. */
export const hootsuite = {
  auth: 'oauth',
  ops: {
    listSocialProfiles: ['r', 'View your social profiles'],
    listMessages: ['r', 'View your planned and sent posts', 'state', 'socialProfileIds', 'from', 'to', 'limit'],
  },
} as const satisfies Leg
