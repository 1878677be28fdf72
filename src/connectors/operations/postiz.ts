import type { Leg } from './leg'

/** Makes short clips with captions out of a video. */
export const postiz = {
  auth: 'apikey',
  keyHint: 'Your Postiz API key from Settings → Developers in the Postiz app.',
  absent: ['startClipping', 'getClipping'],
  ops: {
    listIntegrations: ['r', 'List your Postiz channels'],
    startClipping: ['w', 'Turn a video into captioned clips', 'url*', 'integrations', 'clips', 'fit'],
    getClipping: ['r', 'Check a clipping job', 'id*'],
  },
} as const satisfies Leg
