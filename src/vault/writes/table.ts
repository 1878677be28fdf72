/*
 * Gathers the change tables of all these services in one record and hands them out by service
 * name. A service that isn't listed yields undefined, which callers have to expect.
 */
import { asana, linear, notion, todoist, zoom } from '#vault/writes/by-name'
import { gcal } from '#vault/writes/calendar'
import { box, gdrive } from '#vault/writes/files'
import { github } from '#vault/writes/github'
import { gdocs, gsheets, gslides, gtasks } from '#vault/writes/google'
import { instagram } from '#vault/writes/instagram'
import { outlookCalendar, outlookMail } from '#vault/writes/outlook'
import type { Changes } from '#vault/writes/row'
import { facebook, ifttt } from '#vault/writes/social'
import { zapier } from '#vault/writes/zapier'

/** The services where something can be changed by talking. */
const services: Readonly<Record<string, Changes>> = {
  github,
  gdocs,
  gsheets,
  gslides,
  gtasks,
  todoist,
  asana,
  linear,
  notion,
  zoom,
  gcal,
  'outlook-calendar': outlookCalendar,
  'outlook-mail': outlookMail,
  gdrive,
  box,
  facebook,
  instagram,
  ifttt,
  zapier,
}

/**
 * Looks at own keys only: a plain index with `toString` would find the inherited function and pass
 * it off as a table.
 */
export const changesOf = (service: string): Changes | undefined =>
  Object.hasOwn(services, service) ? services[service] : undefined
