import type { Leg } from './leg'

/** Makes short clips with captions out of a video. */
export const postiz = {
  auth: 'apikey',
  keyHint:
    'Your Postiz API key from Settings → Developers in the Postiz app. Clipping needs the Standard plan ($29 a month after the 7-day trial) — it turns a YouTube video into captioned clips.',
  ops: {
    listIntegrations: ['r', 'List your Postiz channels'],
    startClipping: ['w', 'Turn a video into captioned clips', 'url*', 'integrations', 'clips', 'fit'],
    getClipping: ['r', 'Check a clipping job', 'id*'],
  },
} as const satisfies Leg
