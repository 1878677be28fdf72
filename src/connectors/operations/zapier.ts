import type { Leg } from './leg'

/** Runs what the user has set up there. */
export const zapier = {
  auth: 'apikey',
  keyHint:
    'Your key for AI Actions, from actions.zapier.com → Credentials. It runs only the actions that you have set up there.',
  ops: {
    listExposedActions: ['r', 'View your Zapier actions'],
    executeAction: ['w', 'Run a Zapier action', 'actionId*', 'instructions*', 'params'],
  },
} as const satisfies Leg
