import { infoTile, legsOfTile } from '#connectors/modules'
import { openOperations } from '#connectors/operations/leg'

/** A service as the list of connectors shows it. */
export interface CatalogueEntry {
  id: string
  name: string
  /** What it is, in a line. */
  desc?: string
  /** Why there is nothing to connect. */
  info?: string
  /** Whose account signs in, where that isn't the service's own. */
  provider?: 'google' | 'microsoft'
  /** Its own sign-in page. */
  url?: string
  /** In plain words, reads and writes: what the user allows, one by one. */
  perms: readonly string[]
}

export interface CatalogueGroup {
  category: string
  items: readonly CatalogueEntry[]
}

type Row = readonly [id: string, name: string, desc: string, page?: string]

/** What can be connected stands first in each group, and the groups where nothing can be come last. */
const groups: readonly (readonly [category: string, rows: readonly Row[], provider?: 'google' | 'microsoft'])[] = [
  [
    'Google',
    [
      ['gmail', 'Gmail', 'Find, read and send your mail', 'mail.google.com'],
      ['gcal', 'Google Calendar', 'Your events and appointments', 'calendar.google.com'],
      ['gdrive', 'Google Drive', 'Your files and folders', 'drive.google.com'],
      ['gcontacts', 'Google Contacts', 'People, numbers and addresses', 'contacts.google.com'],
      ['gdocs', 'Google Docs', 'Read and write documents', 'docs.google.com/document'],
      ['gsheets', 'Google Sheets', 'Read and fill in spreadsheets', 'docs.google.com/spreadsheets'],
      ['gslides', 'Google Slides', 'Read and make presentations', 'docs.google.com/presentation'],
      ['gtasks', 'Google Tasks', 'Your to-do lists', 'tasks.google.com'],
      ['gforms', 'Google Forms', 'Forms and their answers', 'docs.google.com/forms'],
    ],
    'google',
  ],
  [
    'Microsoft',
    [
      ['outlook', 'Outlook', 'Mail, calendar and contacts', 'outlook.live.com'],
      ['onedrive', 'OneDrive', 'Your files and folders', 'onedrive.live.com'],
      ['sharepoint', 'SharePoint', 'Sites and documents of your company', 'www.office.com'],
      ['teams', 'Microsoft Teams', 'Chats and meetings at work', 'teams.microsoft.com'],
    ],
    'microsoft',
  ],
  [
    'Notes, tasks and meetings',
    [
      ['notion', 'Notion', 'Pages and databases', 'www.notion.so/login'],
      ['airtable', 'Airtable', 'Tables and their records', 'airtable.com/login'],
      ['asana', 'Asana', 'Projects and tasks of a team', 'app.asana.com'],
      ['linear', 'Linear', 'Issues and projects', 'linear.app/login'],
      ['todoist', 'Todoist', 'Your to-do lists', 'app.todoist.com/auth/login'],
      ['calendly', 'Calendly', 'Meetings that others book with you', 'calendly.com/login'],
      ['granola', 'Granola', 'Notes of your meetings', 'www.granola.ai'],
      ['zoom', 'Zoom', 'Video meetings and recordings', 'zoom.us/signin'],
      ['readwise', 'Readwise', 'Highlights from what you read', 'readwise.io/accounts/login'],
    ],
  ],
  [
    'Files and design',
    [
      ['dropbox', 'Dropbox', 'Your files and folders', 'www.dropbox.com/login'],
      ['box', 'Box', 'Files that you share at work', 'account.box.com/login'],
      ['canva', 'Canva', 'Designs, posters and social posts', 'www.canva.com/login'],
      ['figma', 'Figma', 'Design files and their comments', 'www.figma.com/login'],
      ['adobe', 'Adobe', 'PDF files and pictures', 'account.adobe.com'],
      ['gamma', 'Gamma', 'Presentations from a few words', 'gamma.app/signin'],
      ['excalidraw', 'Excalidraw', 'Sketches and diagrams', 'plus.excalidraw.com'],
      ['hyperframes', 'HyperFrames', 'Videos made from web pages', 'hyperframes.heygen.com'],
    ],
  ],
  [
    'Developers and automation',
    [
      ['github', 'GitHub', 'Code, issues and pull requests', 'github.com/login'],
      ['vercel', 'Vercel', 'Websites and their deployments', 'vercel.com/login'],
      ['firecrawl', 'Firecrawl', 'Reads whole websites', 'www.firecrawl.dev/signin'],
      ['zapier', 'Zapier', 'Lets your apps work together', 'zapier.com/app/login'],
      ['ifttt', 'IFTTT', 'Starts your applets', 'ifttt.com/login'],
      ['lovable', 'Lovable', 'Apps built from a description', 'lovable.dev/login'],
      ['tailscale', 'Tailscale', 'Your private network of devices', 'login.tailscale.com'],
      ['replit', 'Replit', 'Apps built and run online', 'replit.com/login'],
      ['bigquery', 'BigQuery', 'Questions to large tables', 'console.cloud.google.com/bigquery'],
      ['mixpanel', 'Mixpanel', 'How people use a product', 'mixpanel.com/login'],
    ],
  ],
  [
    'Social media',
    [
      ['facebook', 'Facebook', 'Your Pages and their messages', 'www.facebook.com/login'],
      ['instagram', 'Instagram', 'Posts, stories and messages', 'www.instagram.com/accounts/login'],
      ['threads', 'Threads', 'Your posts and how they do', 'www.threads.com/login'],
      ['hootsuite', 'Hootsuite', 'Posts planned ahead', 'hootsuite.com/login'],
      ['postiz', 'Postiz', 'Your channels on social media', 'platform.postiz.com'],
      ['buffer', 'Buffer', 'Posts planned ahead', 'login.buffer.com'],
      ['metricool', 'Metricool', 'Posts planned and measured', 'app.metricool.com'],
      ['vidiq', 'vidIQ', 'How videos and channels do', 'app.vidiq.com'],
    ],
  ],
  [
    'Customers and advertising',
    [
      ['hubspot', 'HubSpot', 'Contacts, companies and deals', 'app.hubspot.com/login'],
      ['klaviyo', 'Klaviyo', 'Newsletters and campaigns', 'www.klaviyo.com/login'],
      ['ghl', 'GoHighLevel', 'Contacts, talks and appointments', 'app.gohighlevel.com'],
      ['metaads', 'Meta Ads', 'Campaigns on Facebook and Instagram', 'adsmanager.facebook.com'],
      ['xads', 'X Ads', 'Campaigns on X', 'ads.x.com'],
      ['salesforce', 'Salesforce', 'Customers and deals', 'login.salesforce.com'],
      ['meltwater', 'Meltwater', 'What the news say about a brand', 'app.meltwater.com'],
    ],
  ],
  [
    'Shops, money and payroll',
    [
      ['shopify', 'Shopify', 'Products and orders of your shop', 'accounts.shopify.com'],
      ['gumroad', 'Gumroad', 'What you sell, and to whom', 'gumroad.com/login'],
      ['printify', 'Printify', 'Printed products and their orders', 'printify.com/app/login'],
      ['gusto', 'Gusto', 'Employees and payroll', 'app.gusto.com/login'],
      ['stripe', 'Stripe', 'Payments and invoices', 'dashboard.stripe.com/login'],
      ['paypal', 'PayPal', 'Payments and invoices', 'www.paypal.com/signin'],
      ['wix', 'Wix', 'Your website and its shop', 'users.wix.com/signin'],
      ['spglobal', 'S&P Global', 'Figures on companies and markets', 'www.spglobal.com'],
      ['webull', 'Webull', 'Shares and your portfolio', 'app.webull.com'],
      ['ibkr', 'Interactive Brokers', 'Shares and your portfolio', 'www.interactivebrokers.com'],
    ],
  ],
  [
    'Travel and getting around',
    [
      ['duffel', 'Duffel', 'Flights, their prices and their bags', 'app.duffel.com'],
      [
        'places',
        'Google Places',
        'Cafés, museums and the like, with photos',
        'console.cloud.google.com/apis/credentials',
      ],
      ['flightaware', 'FlightAware', 'Where a flight is, and when it lands', 'www.flightaware.com/account/session'],
      ['ticketmaster', 'Ticketmaster', 'Concerts, sports and shows', 'www.ticketmaster.com'],
      ['uber', 'Uber Courier', 'Parcels across town', 'direct.uber.com'],
      ['tessie', 'Tessie', 'Your Tesla', 'dash.tessie.com'],
      ['agoda', 'Agoda', 'Hotels and flights', 'www.agoda.com'],
      ['despegar', 'Despegar', 'Flights and hotels in Latin America', 'www.despegar.com'],
      ['easyjet', 'easyJet', 'Flights in Europe', 'www.easyjet.com'],
      ['expedia', 'Expedia', 'Flights, hotels and cars', 'www.expedia.com/login'],
      ['justpark', 'JustPark', 'Parking spaces', 'www.justpark.com'],
      ['kavak', 'Kavak', 'Used cars', 'www.kavak.com'],
      ['ryanair', 'Ryanair', 'Flights in Europe', 'www.ryanair.com'],
    ],
  ],
  [
    'Shopping and everyday life',
    [
      ['carrefour', 'Carrefour', 'Groceries', 'www.carrefour.com'],
      ['cultbeauty', 'CULT BEAUTY', 'Cosmetics', 'www.cultbeauty.com'],
      ['debenhams', 'Debenhams', 'Clothes and things for the home', 'www.debenhams.com'],
      ['gopuff', 'Gopuff', 'Groceries within the hour', 'www.gopuff.com'],
      ['grab', 'Grab', 'Rides and meals in Southeast Asia', 'www.grab.com'],
      ['instacart', 'Instacart', 'Groceries from shops near you', 'www.instacart.com/login'],
      ['lookfantastic', 'LOOKFANTASTIC', 'Cosmetics', 'www.lookfantastic.com'],
      ['myprotein', 'MYPROTEIN', 'Food for athletes', 'www.myprotein.com'],
      ['opentable', 'OpenTable', 'Tables in restaurants', 'www.opentable.com'],
      ['pcexpress', 'PC Express', 'Groceries in Canada', 'www.pcexpress.ca'],
      ['poppy', 'Poppy', 'An assistant with a browser of its own'],
      ['rappi', 'Rappi', 'Meals and groceries in Latin America', 'www.rappi.com'],
      ['shopback', 'ShopBack', 'Money back on what you buy', 'www.shopback.com'],
      ['walmart', 'Walmart', 'Groceries and things for the home', 'www.walmart.com/account/login'],
      ['zocdoc', 'Zocdoc', 'Appointments with doctors', 'www.zocdoc.com/signin'],
    ],
  ],
]

/** Every service there is a tile for, in the order of the list. */
export const CONNECTOR_CATALOG76: readonly CatalogueGroup[] = groups.map(([category, rows, provider]) => ({
  category,
  items: rows.map(([id, name, desc, page]) => {
    const info = infoTile(id)?.desc
    return {
      id,
      name,
      desc,
      ...(info && { info }),
      ...(provider && { provider }),
      ...(page && { url: `https://${page}` }),
      perms: permissionsOf(id),
    }
  }),
}))

/** Those of its operations, so that what the user allows is what the operations ask for. */
function permissionsOf(id: string): string[] {
  const permissions = legsOfTile(id).flatMap(({ module, service }) => {
    const leg = module.LEGS[service]!
    return openOperations(leg).map((op) => leg.ops[op]![1])
  })
  return [...new Set(permissions)]
}
