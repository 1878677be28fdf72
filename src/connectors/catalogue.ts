/*
 * Builds the list of connectors out of short rows written by hand, followed by a group of the
 * services that bring their own row along. Each row becomes an entry: its name, the reason why it
 * can't be connected and its permissions are looked up by the id, while the line and the page come
 * from the row itself. This happens once, as the module loads, so a later change in the tables
 * behind it doesn't reach the list. permissionsOf stands below its first use, which works because
 * function declarations are hoisted.
 */
import { infoTile, legsOfTile } from '#connectors/operation-tables'
import { openOperations } from '#connectors/operations/leg'
import { serviceName, services } from '#rules/services'

/** A service as the list of connectors shows it. */
export interface CatalogueEntry {
  /**
   * Ties the tile to the other tables: infoTile, serviceName and legsOfTile are all asked with it.
   * It has to be unique over all groups, which catalogue.test.ts checks.
   */
  id: string
  /**
   * Comes from serviceName, not from the row, so a service is renamed there and not in this list.
   */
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

/**
 * A heading with its tiles. Nothing sorts them: groups and tiles stand in the order in which the
 * rows are written.
 */
export interface CatalogueGroup {
  category: string
  items: readonly CatalogueEntry[]
}

type Row = readonly [id: string, desc: string, page?: string]

/** What can be connected stands first in each group, and the groups where nothing can be come last. */
const groups: readonly (readonly [category: string, rows: readonly Row[], provider?: 'google' | 'microsoft'])[] = [
  [
    'Google',
    [
      ['gmail', 'Find, read and send your mail', 'mail.google.com'],
      ['gcal', 'Your events and appointments', 'calendar.google.com'],
      ['gdrive', 'Your files and folders', 'drive.google.com'],
      ['gcontacts', 'People, numbers and addresses', 'contacts.google.com'],
      ['gdocs', 'Read and write documents', 'docs.google.com/document'],
      ['gsheets', 'Read and fill in spreadsheets', 'docs.google.com/spreadsheets'],
      ['gslides', 'Read and make presentations', 'docs.google.com/presentation'],
      ['gtasks', 'Your to-do lists', 'tasks.google.com'],
      ['gforms', 'Forms and their answers', 'docs.google.com/forms'],
    ],
    'google',
  ],
  [
    'Microsoft',
    [
      ['outlook', 'Mail, calendar and contacts', 'outlook.live.com'],
      ['onedrive', 'Your files and folders', 'onedrive.live.com'],
      ['sharepoint', 'Sites and documents of your company', 'www.office.com'],
      ['teams', 'Chats and meetings at work', 'teams.microsoft.com'],
    ],
    'microsoft',
  ],
  [
    'Notes, tasks and meetings',
    [
      ['notion', 'Pages and databases', 'www.notion.so/login'],
      ['airtable', 'Tables and their records', 'airtable.com/login'],
      ['asana', 'Projects and tasks of a team', 'app.asana.com'],
      ['linear', 'Issues and projects', 'linear.app/login'],
      ['todoist', 'Your to-do lists', 'app.todoist.com/auth/login'],
      ['calendly', 'Meetings that others book with you', 'calendly.com/login'],
      ['granola', 'Notes of your meetings', 'www.granola.ai'],
      ['zoom', 'Video meetings and recordings', 'zoom.us/signin'],
      ['readwise', 'Highlights from what you read', 'readwise.io/accounts/login'],
    ],
  ],
  [
    'Files and design',
    [
      ['dropbox', 'Your files and folders', 'www.dropbox.com/login'],
      ['box', 'Files that you share at work', 'account.box.com/login'],
      ['canva', 'Designs, posters and social posts', 'www.canva.com/login'],
      ['figma', 'Design files and their comments', 'www.figma.com/login'],
      ['adobe', 'PDF files and pictures', 'account.adobe.com'],
      ['gamma', 'Presentations from a few words', 'gamma.app/signin'],
      ['excalidraw', 'Sketches and diagrams', 'plus.excalidraw.com'],
      ['hyperframes', 'Videos made from web pages', 'hyperframes.heygen.com'],
    ],
  ],
  [
    'Developers and automation',
    [
      ['github', 'Code, issues and pull requests', 'github.com/login'],
      ['vercel', 'Websites and their deployments', 'vercel.com/login'],
      ['firecrawl', 'Reads whole websites', 'www.firecrawl.dev/signin'],
      ['zapier', 'Lets your apps work together', 'zapier.com/app/login'],
      ['ifttt', 'Starts your applets', 'ifttt.com/login'],
      ['lovable', 'Apps built from a description', 'lovable.dev/login'],
      ['tailscale', 'Your private network of devices', 'login.tailscale.com'],
      ['replit', 'Apps built and run online', 'replit.com/login'],
      ['bigquery', 'Questions to large tables', 'console.cloud.google.com/bigquery'],
      ['mixpanel', 'How people use a product', 'mixpanel.com/login'],
    ],
  ],
  [
    'Social media',
    [
      ['facebook', 'Your Pages and their messages', 'www.facebook.com/login'],
      ['instagram', 'Posts, stories and messages', 'www.instagram.com/accounts/login'],
      ['threads', 'Your posts and how they do', 'www.threads.com/login'],
      ['hootsuite', 'Posts planned ahead', 'hootsuite.com/login'],
      ['postiz', 'Your channels on social media', 'platform.postiz.com'],
      ['buffer', 'Posts planned ahead', 'login.buffer.com'],
      ['metricool', 'Posts planned and measured', 'app.metricool.com'],
      ['vidiq', 'How videos and channels do', 'app.vidiq.com'],
    ],
  ],
  [
    'Customers and advertising',
    [
      ['hubspot', 'Contacts, companies and deals', 'app.hubspot.com/login'],
      ['klaviyo', 'Newsletters and campaigns', 'www.klaviyo.com/login'],
      ['ghl', 'Contacts, talks and appointments', 'app.gohighlevel.com'],
      ['metaads', 'Campaigns on Facebook and Instagram', 'adsmanager.facebook.com'],
      ['xads', 'Campaigns on X', 'ads.x.com'],
      ['salesforce', 'Customers and deals', 'login.salesforce.com'],
      ['meltwater', 'What the news say about a brand', 'app.meltwater.com'],
    ],
  ],
  [
    'Shops, money and payroll',
    [
      ['shopify', 'Products and orders of your shop', 'accounts.shopify.com'],
      ['gumroad', 'What you sell, and to whom', 'gumroad.com/login'],
      ['printify', 'Printed products and their orders', 'printify.com/app/login'],
      ['gusto', 'Employees and payroll', 'app.gusto.com/login'],
      ['stripe', 'Payments and invoices', 'dashboard.stripe.com/login'],
      ['paypal', 'Payments and invoices', 'www.paypal.com/signin'],
      ['wix', 'Your website and its shop', 'users.wix.com/signin'],
      ['spglobal', 'Figures on companies and markets', 'www.spglobal.com'],
      ['webull', 'Shares and your portfolio', 'app.webull.com'],
      ['ibkr', 'Shares and your portfolio', 'www.interactivebrokers.com'],
    ],
  ],
  [
    'Travel and getting around',
    [
      ['duffel', 'Flights, their prices and their bags', 'app.duffel.com'],
      ['places', 'Cafés, museums and the like, with photos', 'console.cloud.google.com/apis/credentials'],
      ['flightaware', 'Where a flight is, and when it lands', 'www.flightaware.com/account/session'],
      ['ticketmaster', 'Concerts, sports and shows', 'www.ticketmaster.com'],
      ['uber', 'Parcels across town', 'direct.uber.com'],
      ['tessie', 'Your Tesla', 'dash.tessie.com'],
      ['agoda', 'Hotels and flights', 'www.agoda.com'],
      ['despegar', 'Flights and hotels in Latin America', 'www.despegar.com'],
      ['easyjet', 'Flights in Europe', 'www.easyjet.com'],
      ['expedia', 'Flights, hotels and cars', 'www.expedia.com/login'],
      ['justpark', 'Parking spaces', 'www.justpark.com'],
      ['kavak', 'Used cars', 'www.kavak.com'],
      ['ryanair', 'Flights in Europe', 'www.ryanair.com'],
    ],
  ],
  [
    'Shopping and everyday life',
    [
      ['carrefour', 'Groceries', 'www.carrefour.com'],
      ['cultbeauty', 'Cosmetics', 'www.cultbeauty.com'],
      ['debenhams', 'Clothes and things for the home', 'www.debenhams.com'],
      ['gopuff', 'Groceries within the hour', 'www.gopuff.com'],
      ['grab', 'Rides and meals in Southeast Asia', 'www.grab.com'],
      ['instacart', 'Groceries from shops near you', 'www.instacart.com/login'],
      ['lookfantastic', 'Cosmetics', 'www.lookfantastic.com'],
      ['myprotein', 'Food for athletes', 'www.myprotein.com'],
      ['opentable', 'Tables in restaurants', 'www.opentable.com'],
      ['pcexpress', 'Groceries in Canada', 'www.pcexpress.ca'],
      ['poppy', 'An assistant with a browser of its own'],
      ['rappi', 'Meals and groceries in Latin America', 'www.rappi.com'],
      ['shopback', 'Money back on what you buy', 'www.shopback.com'],
      ['walmart', 'Groceries and things for the home', 'www.walmart.com/account/login'],
      ['zocdoc', 'Appointments with doctors', 'www.zocdoc.com/signin'],
    ],
  ],
]

/** A new service brings its line along in its own row. */
const brought = Object.entries(services).flatMap(([id, { tile }]): Row[] => (tile ? [[id, ...tile]] : []))

/** Every service there is a tile for, in the order of the list. */
export const CONNECTOR_CATALOG76: readonly CatalogueGroup[] = [
  ...groups,
  ...(brought.length > 0 ? [['Other services', brought] as const] : []),
].map(([category, rows, provider]) => ({
  category,
  items: rows.map(([id, desc, page]) => {
    // Whether there is a reason is decided by the id alone, and the row doesn't know of it. A
    // service that becomes connectable loses its info without a change here, but its row stays
    // where it is and has to be moved up by hand to keep the order of the group.
    const info = infoTile(id)?.desc
    // The optional keys are spread in only when there is a value, since spreading undefined adds
    // nothing. An entry without a reason thus has no info key at all, rather than one that is
    // undefined. An empty text counts as no value too.
    return {
      id,
      name: serviceName(id),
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
  // One tile can stand for several services: that of outlook covers mail and calendar, and its
  // permissions are those of all its legs together. A tile without legs ends up with an empty
  // list.
  const permissions = legsOfTile(id).flatMap(({ module, service }) => {
    // The "!" rests on legsOfTile pairing a service with a module that has it in its LEGS. A wrong
    // pair would not be noticed by the compiler, but would fail while the catalogue is being
    // built.
    const leg = module.LEGS[service]!
    // An operation is a tuple whose second element is its permission in plain words. Just the
    // operations that openOperations names are counted, so a permission that belongs to none of
    // them is not shown.
    return openOperations(leg).map((op) => leg.ops[op]![1])
  })
  // Several operations can share one permission, which should be listed once. A Set keeps the
  // order of first mention: "read", "send", "read" becomes "read", "send".
  return [...new Set(permissions)]
}
