/** What a question to all services at once finds there. */
export type Across = 'messages' | 'plans' | 'figures'

/** What people call by what it is for: "my calendar". */
export type Everyday = 'mail' | 'calendar' | 'contacts' | 'drive' | 'tasks'

/** What has to be known of a service before anything is loaded for it. */
export interface Service {
  name: string
  /** Also a common word: "linear" names the service in "my linear tasks" alone. */
  isWord?: true
  /** What is kept there, as sets of word classes. Without it nobody means the service who names it beside a list. */
  keeps?: string
  tells?: readonly Across[]
  isMy?: readonly Everyday[]
  /** Something can be changed there by talking. */
  isChanged?: true
  /** Where people find its key, by the names that its own pages have. */
  keyAt?: string
  /** What it is, in a line, and its own sign-in page: enough to stand in Settings. Those of old have theirs in the catalogue. */
  tile?: readonly [desc: string, page?: string]
}

/** Each service is one row, and whatever asks which one is meant reads it here. The last ones can't be connected. */
const table = {
  gmail: { name: 'Gmail', keeps: 'mail, unread, heard, wrote toMe', tells: ['messages'], isMy: ['mail'] },
  gcal: { name: 'Google Calendar', keeps: 'calendar', tells: ['plans'], isMy: ['calendar'], isChanged: true },
  gdrive: { name: 'Google Drive', keeps: 'drive', isMy: ['drive'], isChanged: true },
  gcontacts: { name: 'Google Contacts', keeps: 'contact', isMy: ['contacts'] },
  gdocs: { name: 'Google Docs', keeps: 'drive', isChanged: true },
  gsheets: { name: 'Google Sheets', keeps: 'drive', isChanged: true },
  gslides: { name: 'Google Slides', keeps: 'drive', isChanged: true },
  gtasks: { name: 'Google Tasks', keeps: 'task', tells: ['plans'], isMy: ['tasks'], isChanged: true },
  gforms: { name: 'Google Forms', keeps: 'form' },
  outlook: {
    name: 'Outlook',
    keeps: 'mail, unread, heard, wrote toMe, calendar, contact',
    tells: ['messages', 'plans'],
    isMy: ['mail', 'calendar', 'contacts'],
  },
  'outlook-mail': { name: 'Outlook Mail', keeps: 'mail, unread, heard, wrote toMe' },
  'outlook-calendar': { name: 'Outlook Calendar', keeps: 'calendar', isChanged: true },
  'outlook-contacts': { name: 'Outlook Contacts', keeps: 'contact' },
  onedrive: { name: 'OneDrive', keeps: 'drive', isMy: ['drive'] },
  sharepoint: { name: 'SharePoint', keeps: 'drive' },
  teams: { name: 'Microsoft Teams' },
  notion: { name: 'Notion', keeps: 'record, own notes', isChanged: true, keyAt: 'notion.so/profile/integrations' },
  airtable: { name: 'Airtable', keeps: 'record, own notes', keyAt: 'airtable.com/create/tokens' },
  asana: { name: 'Asana', keeps: 'task', tells: ['plans'], isChanged: true, keyAt: 'app.asana.com/0/my-apps' },
  linear: {
    name: 'Linear',
    isWord: true,
    keeps: 'task, repo',
    tells: ['plans'],
    isChanged: true,
    keyAt: 'Linear → Settings → Security & access',
  },
  todoist: {
    name: 'Todoist',
    keeps: 'task',
    tells: ['plans'],
    isMy: ['tasks'],
    isChanged: true,
    keyAt: 'Todoist → Settings → Integrations → Developer',
  },
  calendly: {
    name: 'Calendly',
    keeps: 'calendar',
    tells: ['plans'],
    keyAt: 'Calendly → Integrations → API & webhooks',
  },
  granola: { name: 'Granola', isWord: true, keeps: 'record, own notes', keyAt: 'Granola → Settings → API' },
  zoom: { name: 'Zoom', isWord: true, tells: ['plans'], isChanged: true },
  readwise: { name: 'Readwise', keeps: 'record, own notes', keyAt: 'readwise.io/access_token' },
  dropbox: { name: 'Dropbox', keeps: 'drive', isMy: ['drive'] },
  box: { name: 'Box', isWord: true, keeps: 'drive', isChanged: true },
  canva: { name: 'Canva', isWord: true, keeps: 'design' },
  figma: { name: 'Figma', keeps: 'design', keyAt: 'Figma → Settings → Security' },
  adobe: { name: 'Adobe', keeps: 'design' },
  gamma: { name: 'Gamma' },
  excalidraw: { name: 'Excalidraw' },
  hyperframes: { name: 'HyperFrames' },
  github: {
    name: 'GitHub',
    keeps: 'repo',
    tells: ['messages'],
    isChanged: true,
    keyAt: 'GitHub → Settings → Developer settings',
  },
  vercel: { name: 'Vercel', keeps: 'repo', keyAt: 'Vercel → Account Settings → Tokens' },
  firecrawl: { name: 'Firecrawl' },
  zapier: { name: 'Zapier', isChanged: true, keyAt: 'actions.zapier.com → Credentials' },
  ifttt: { name: 'IFTTT', isChanged: true, keyAt: 'ifttt.com → Webhooks' },
  lovable: { name: 'Lovable' },
  tailscale: { name: 'Tailscale', keeps: 'device' },
  replit: { name: 'Replit' },
  bigquery: { name: 'BigQuery' },
  mixpanel: { name: 'Mixpanel' },
  facebook: {
    name: 'Facebook',
    keeps: 'heard, wrote toMe, social, posts',
    tells: ['messages', 'figures'],
    isChanged: true,
    keyAt: 'developers.facebook.com',
  },
  instagram: {
    name: 'Instagram',
    keeps: 'heard, wrote toMe, social, posts',
    tells: ['messages', 'figures'],
    isChanged: true,
    keyAt: 'developers.facebook.com',
  },
  threads: {
    name: 'Threads',
    isWord: true,
    keeps: 'social, posts',
    tells: ['figures'],
    keyAt: 'developers.facebook.com',
  },
  hootsuite: { name: 'Hootsuite', keeps: 'social, posts', tells: ['plans'] },
  postiz: { name: 'Postiz', keeps: 'social, posts', keyAt: 'Postiz → Settings → Developers' },
  buffer: { name: 'Buffer' },
  metricool: { name: 'Metricool' },
  vidiq: { name: 'vidIQ' },
  hubspot: { name: 'HubSpot', keeps: 'contact, deal', keyAt: 'HubSpot → Settings → Integrations → Private Apps' },
  klaviyo: { name: 'Klaviyo', keeps: 'deal', keyAt: 'Klaviyo → Settings → API keys' },
  ghl: { name: 'GoHighLevel', keeps: 'contact, deal' },
  metaads: { name: 'Meta Ads', keeps: 'deal', keyAt: 'developers.facebook.com' },
  xads: { name: 'X Ads' },
  salesforce: { name: 'Salesforce' },
  meltwater: { name: 'Meltwater' },
  shopify: { name: 'Shopify', keeps: 'shop' },
  gumroad: { name: 'Gumroad', keeps: 'shop' },
  printify: { name: 'Printify', keeps: 'shop', keyAt: 'Printify → Account → Connections' },
  gusto: { name: 'Gusto', isWord: true, keeps: 'staff' },
  stripe: { name: 'Stripe' },
  paypal: { name: 'PayPal' },
  wix: { name: 'Wix' },
  spglobal: { name: 'S&P Global' },
  webull: { name: 'Webull' },
  ibkr: { name: 'Interactive Brokers' },
  duffel: { name: 'Duffel', isWord: true, keeps: 'flight' },
  places: { name: 'Google Places', keeps: 'venue', keyAt: 'console.cloud.google.com → APIs & Services → Credentials' },
  flightaware: { name: 'FlightAware', keeps: 'flight' },
  ticketmaster: { name: 'Ticketmaster', keeps: 'ticket', keyAt: 'developer.ticketmaster.com' },
  uber: { name: 'Uber Courier' },
  tessie: { name: 'Tessie', keeps: 'own car' },
  agoda: { name: 'Agoda' },
  despegar: { name: 'Despegar' },
  easyjet: { name: 'easyJet' },
  expedia: { name: 'Expedia' },
  justpark: { name: 'JustPark' },
  kavak: { name: 'Kavak' },
  ryanair: { name: 'Ryanair' },
  carrefour: { name: 'Carrefour' },
  cultbeauty: { name: 'CULT BEAUTY' },
  debenhams: { name: 'Debenhams' },
  gopuff: { name: 'Gopuff' },
  grab: { name: 'Grab' },
  instacart: { name: 'Instacart' },
  lookfantastic: { name: 'LOOKFANTASTIC' },
  myprotein: { name: 'MYPROTEIN' },
  opentable: { name: 'OpenTable' },
  pcexpress: { name: 'PC Express' },
  poppy: { name: 'Poppy' },
  rappi: { name: 'Rappi' },
  shopback: { name: 'ShopBack' },
  walmart: { name: 'Walmart' },
  zocdoc: { name: 'Zocdoc' },
  gkeep: { name: 'Google Keep', keeps: 'own notes' },
  trello: { name: 'Trello', keeps: 'task' },
  evernote: { name: 'Evernote', keeps: 'own notes' },
  onenote: { name: 'OneNote', keeps: 'own notes' },
} as const satisfies Readonly<Record<string, Service>>

/** Those that tell of one thing, so that none of them can be left out where it is asked. */
export type Telling<Kind extends Across> = {
  [Id in keyof typeof table]: (typeof table)[Id] extends { tells: readonly (infer Told)[] }
    ? Kind extends Told
      ? Id
      : never
    : never
}[keyof typeof table]

export const services: Readonly<Record<string, Service>> = table

/** As people know it. */
export const serviceName = (id: string): string => (Object.hasOwn(services, id) ? services[id]!.name : id)

export const servicesWith = (isMeant: (service: Service) => unknown): { id: string; name: string }[] =>
  Object.entries(services).flatMap(([id, service]) => (isMeant(service) ? { id, name: service.name } : []))
