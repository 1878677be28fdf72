import type { Service } from '../service'
import { airtable } from './airtable'
import { asana } from './asana'
import { calendly } from './calendly'
import { github } from './github'
import { granola } from './granola'
import { linear } from './linear'
import { notion } from './notion'
import { todoist } from './todoist'
import { vercel } from './vercel'

/** Every service that this server can ask, by its id. A new one is a file beside this one, and a line here. */
export const services: Readonly<Record<string, Service>> = {
  airtable,
  asana,
  calendly,
  github,
  granola,
  linear,
  notion,
  todoist,
  vercel,
}
