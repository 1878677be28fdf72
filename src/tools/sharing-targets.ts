/**
 * Holds a fixed table of the services that may receive something from the user, and turns an id
 * into an entry that can be shown. `sharingTarget` takes the row from `CONNECTORS6` when there is
 * one. Otherwise it makes up a connector, named from `otherNames` or by the bare id.
 */
export interface SharingTarget {
  id: string
  name: string
  kind: 'web' | 'connector'
  /**
   * Empty for a service that has no row in the table.
   */
  blurb: string
}

/** In the order in which Settings lists them. */
export const CONNECTORS6: readonly SharingTarget[] = [
  {
    id: 'vault',
    name: 'Saved Website Logins (for other sites)',
    kind: 'web',
    blurb: 'Shares a login you saved with the site it belongs to, filling its real sign-in form',
  },
  {
    id: 'websearch',
    name: 'Web search services',
    kind: 'connector',
    blurb: 'Serper, Exa, Tavily, Firecrawl, DuckDuckGo and Wikipedia - they receive your search words',
  },
  { id: 'pollinations', name: 'Pollinations', kind: 'connector', blurb: 'Chat answers and image generation' },
  { id: 'gemini', name: 'Google Gemini', kind: 'connector', blurb: 'Chat backup provider' },
  { id: 'tokenharbor', name: 'Token Harbor', kind: 'connector', blurb: 'Chat backup provider' },
  { id: 'zai', name: 'Z.ai', kind: 'connector', blurb: 'Chat backup provider' },
  { id: 'firecrawl', name: 'Firecrawl', kind: 'connector', blurb: 'Web search and page reading' },
  { id: 'tavily', name: 'Tavily', kind: 'connector', blurb: 'Web search' },
  {
    id: 'e2b',
    name: 'Code runner',
    kind: 'connector',
    blurb: 'Runs your commands in a sandbox on the Vexora server - the command leaves your device to run',
  },
  { id: 'tensorlake', name: 'Tensorlake', kind: 'connector', blurb: 'Runs code for you (backup)' },
]

/** Services without a row in the table are known by their id, unless they have a name here. */
const otherNames: Record<string, string> = { session84: 'Chat shell' }

/**
 * 'gemini' gives its row, 'session84' a connector called 'Chat shell', and an unlisted 'abc' one
 * called 'abc'. The first match counts, so ids in the table have to differ.
 */
export function sharingTarget(id: string): SharingTarget {
  const target = CONNECTORS6.find((one) => one.id === id)
  return target ?? { id, name: otherNames[id] ?? id, kind: 'connector', blurb: '' }
}
