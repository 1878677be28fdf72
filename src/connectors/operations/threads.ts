import type { Leg } from './leg'

/** The user's own threads. */
export const threads = {
  auth: 'apikey',
  keyHint:
    'Paste a Threads API token from your Meta app. It reads your own threads and insights — there is no feed endpoint.',
  ops: {
    getProfile: ['r', 'View your Threads profile'],
    getThreads: ['r', 'View your Threads posts', 'postId'],
    getInsights: ['r', 'View Threads insights', 'postId'],
  },
} as const satisfies Leg
