import type { Service } from '../service'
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
import { github } from './github'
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
import { vercel } from './vercel'
import { zapier } from './zapier'
import { zoom } from './zoom'

/** Every service that this server can ask, by its id. A new one is a file beside this one, and a line here. */
export const services: Readonly<Record<string, Service>> = {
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
  onedrive,
  sharepoint,
  airtable,
  asana,
  calendly,
  dropbox,
  github,
  granola,
  linear,
  notion,
  todoist,
  vercel,
  box,
  canva,
  figma,
  hubspot,
  klaviyo,
  ghl,
  metaads,
  zapier,
  zoom,
  gumroad,
  printify,
  shopify,
  firecrawl,
  readwise,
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
  places,
  postiz,
}
