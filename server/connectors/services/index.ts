import type { Service } from '../service'
import { airtable } from './airtable'
import { asana } from './asana'
import { calendly } from './calendly'
import { dropbox } from './dropbox'
import { duffel } from './duffel'
import { facebook } from './facebook'
import { flightaware } from './flightaware'
import { github } from './github'
import { granola } from './granola'
import { gusto } from './gusto'
import { ifttt } from './ifttt'
import { instagram } from './instagram'
import { linear } from './linear'
import { notion } from './notion'
import { postiz } from './postiz'
import { tailscale } from './tailscale'
import { tessie } from './tessie'
import { threads } from './threads'
import { ticketmaster } from './ticketmaster'
import { todoist } from './todoist'
import { uber } from './uber'
import { vercel } from './vercel'

/** Every service that this server can ask, by its id. A new one is a file beside this one, and a line here. */
export const services: Readonly<Record<string, Service>> = {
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
