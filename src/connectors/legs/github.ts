import type { Leg } from './leg'

/** What is changed on GitHub, and what is read again to see that it has changed. */
export const github = {
  auth: 'apikey',
  ops: {
    getIssue: ['r', 'View issues and pull requests', 'owner*', 'repo*', 'number*'],
  },
} as const satisfies Leg
