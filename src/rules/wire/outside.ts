/**
 * The services on the web that answers are looked up with. The server alone asks them. Whoever runs it can give each
 * another address and a key, as `GITHUB_URL` and `GITHUB_KEY`, or the address `off`; one without an address isn't asked.
 */
interface OutsideService {
  url: string
  /** The header that takes a key. */
  key?: 'Authorization' | 'X-API-KEY' | 'x-api-key'
  /** Without a key it refuses everybody, so it isn't there until one is set. */
  needsKey?: true
  /** In milliseconds, where it takes longer than most. */
  patience?: number
  /** Sent as long as there is no key. */
  keyless?: Readonly<Record<string, string>>
}

const rows = {
  // Searching the web. SEARCH_URL is a SearXNG of the user's own, or one they trust.
  search: { url: '' },
  tavily: { url: 'https://api.tavily.com', key: 'Authorization', keyless: { 'X-Tavily-Access-Mode': 'keyless' } },
  firecrawl: { url: 'https://api.firecrawl.dev', key: 'Authorization', needsKey: true, patience: 58_000 },
  serper: { url: 'https://google.serper.dev', key: 'X-API-KEY', needsKey: true },
  exa: { url: 'https://api.exa.ai', key: 'x-api-key', needsKey: true },
  duckduckgo: { url: 'https://api.duckduckgo.com' },
  wikipedia: { url: 'https://en.wikipedia.org' },
  radode: { url: '' },
  // Gives the text of the page whose address follows its own. It learns every page that is read.
  reader: { url: '' },
  // Live data.
  places: { url: 'https://geocoding-api.open-meteo.com' },
  forecast: { url: 'https://api.open-meteo.com' },
  wttr: { url: 'https://wttr.in' },
  alerts: { url: 'https://api.weather.gov' },
  github: { url: 'https://api.github.com', key: 'Authorization' },
  coingecko: { url: 'https://api.coingecko.com' },
  finance: { url: 'https://query1.finance.yahoo.com' },
  // What they say of a video whose link is sent.
  youtube: { url: 'https://www.youtube.com' },
  tiktok: { url: 'https://www.tiktok.com' },
  vimeo: { url: 'https://vimeo.com' },
  films: { url: '' },
  lyrics: { url: '' },
  // Collections of many things without a key.
  ostrel: { url: '' },
  curious: { url: '' },
  prexzy: { url: '' },
  broken: { url: '' },
} as const satisfies Record<string, OutsideService>

export type OutsideName = keyof typeof rows

export const outsideServices: Readonly<Record<OutsideName, OutsideService>> = rows
