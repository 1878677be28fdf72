import { airtable } from './airtable'
import { asana } from './asana'
import { box } from './box'
import { calendly } from './calendly'
import { canva } from './canva'
import { dropbox } from './dropbox'
import { duffel } from './duffel'
import { facebook } from './facebook'
import { figma } from './figma'
import { firecrawl } from './firecrawl'
import { flightaware } from './flightaware'
import { gcal } from './gcal'
import { gcontacts } from './gcontacts'
import { gdocs } from './gdocs'
import { gdrive } from './gdrive'
import { gforms } from './gforms'
import { ghl } from './ghl'
import { github, githubReads } from './github'
import { gmail } from './gmail'
import { granola } from './granola'
import { gsheets } from './gsheets'
import { gslides } from './gslides'
import { gtasks } from './gtasks'
import { gumroad } from './gumroad'
import { gusto } from './gusto'
import { hootsuite } from './hootsuite'
import { hubspot } from './hubspot'
import { ifttt } from './ifttt'
import { instagram } from './instagram'
import { klaviyo } from './klaviyo'
import type { Leg, Legs } from './leg'
import { linear } from './linear'
import { metaads } from './metaads'
import { notion } from './notion'
import { onedrive } from './onedrive'
import { outlookCalendar, outlookContacts, outlookMail } from './outlook'
import { places } from './places'
import { postiz } from './postiz'
import { printify } from './printify'
import { readwise } from './readwise'
import { sharepoint } from './sharepoint'
import { shopify } from './shopify'
import { tailscale } from './tailscale'
import { tessie } from './tessie'
import { threads } from './threads'
import { ticketmaster } from './ticketmaster'
import { todoist } from './todoist'
import { uber } from './uber'
import { vercel, vercelProjects } from './vercel'
import { zapier } from './zapier'
import { zoom } from './zoom'

/** Google, Outlook, and services for work and code with a key. A new service is a file here, and a row below. */
export const LEGS112 = {
  gmail,
  gcal,
  gdrive,
  gcontacts,
  gdocs,
  gsheets,
  gslides,
  gtasks,
  gforms,
  'outlook-calendar': outlookCalendar,
  'outlook-mail': outlookMail,
  'outlook-contacts': outlookContacts,
  notion,
  airtable,
  asana,
  linear,
  todoist,
  calendly,
  granola,
  github,
  vercel,
} as const satisfies Legs

/** Design, shops, marketing and files. What GitHub and Vercel can do besides stands here too, none of it twice. */
export const LEGS113 = {
  box,
  dropbox,
  figma,
  canva,
  github: githubReads,
  vercel: vercelProjects,
  hubspot,
  klaviyo,
  ghl,
  metaads,
  gumroad,
  printify,
  shopify,
  firecrawl,
  readwise,
  zapier,
  zoom,
} as const satisfies Legs

/** Files at Microsoft. */
export const LEGS114 = {
  onedrive,
  sharepoint,
} as const satisfies Legs

/** Social media, payroll, cars, travel and couriers. */
export const LEGS115 = {
  facebook,
  instagram,
  threads,
  hootsuite,
  gusto,
  tessie,
  tailscale,
  duffel,
  flightaware,
  ticketmaster,
  uber,
  ifttt,
  postiz,
  places,
} as const satisfies Legs

const tables: readonly Legs[] = [LEGS112, LEGS113, LEGS114, LEGS115]

/** All that one service can do, from every table that has it. */
export function legOf(service: string): Leg | undefined {
  const [first, ...others] = tables.flatMap((legs) => (Object.hasOwn(legs, service) ? [legs[service]!] : []))
  return first && { ...first, ops: Object.assign({}, first.ops, ...others.map(({ ops }) => ops)) }
}

export function serviceIds(): string[] {
  return [...new Set(tables.flatMap((legs) => Object.keys(legs)))]
}
