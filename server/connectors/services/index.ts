import type { Service } from '../service'
import { airtable } from './airtable'
import { asana } from './asana'
import { calendly } from './calendly'
import { dropbox } from './dropbox'
import { duffel } from './duffel'
import { facebook } from './facebook'
import { flightaware } from './flightaware'
import { gcal } from './gcal'
import { gcontacts } from './gcontacts'
import { gdocs } from './gdocs'
import { gdrive } from './gdrive'
import { github } from './github'
import { gmail } from './gmail'
import { granola } from './granola'
import { gsheets } from './gsheets'
import { gslides } from './gslides'
import { gtasks } from './gtasks'
import { gusto } from './gusto'
import { ifttt } from './ifttt'
import { instagram } from './instagram'
import { linear } from './linear'
import { notion } from './notion'
import { onedrive } from './onedrive'
import { outlookCalendar, outlookContacts, outlookMail } from './outlook'
import { postiz } from './postiz'
import { sharepoint } from './sharepoint'
import { tailscale } from './tailscale'
import { tessie } from './tessie'
import { threads } from './threads'
import { ticketmaster } from './ticketmaster'
import { todoist } from './todoist'
import { uber } from './uber'
import { vercel } from './vercel'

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
  facebook,
  instagram,
  threads,
  gusto,
  tessie,
  tailscale,
  duffel,
  flightaware,
  ticketmaster,
  uber,
  ifttt,
  postiz,
}
