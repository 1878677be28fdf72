import type { Leg } from './leg'

/** Starts what the user has set up there. */
export const ifttt = {
  auth: 'apikey',
  keyHint:
    'Your IFTTT Webhooks key from ifttt.com (Webhooks service settings). It fires your applets — the key stays on the Worker and is never shown back.',
  ops: {
    triggerEvent: ['w', 'Trigger IFTTT events', 'event*', 'value1', 'value2', 'value3', 'payload'],
    getStatus: ['r', 'Check IFTTT platform health'],
  },
} as const satisfies Leg
