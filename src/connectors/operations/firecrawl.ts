import type { Leg } from './leg'

/** Everybody on the server uses the one key that it has. */
export const firecrawl = {
  auth: 'firecrawl',
  keyHint: 'Firecrawl works with the key of your Vexora server, so there is nothing to connect here.',
  ops: {
    scrapePage: ['r', 'Read web pages', 'url*'],
    searchWeb: ['r', 'Read web pages', 'query*', 'limit'],
    listPages: ['r', 'Read web pages', 'url*', 'limit'],
    getCredits: ['r', 'View what is left of your credits'],
  },
} as const satisfies Leg
