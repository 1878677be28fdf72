/*
 * Gathers the changes of each service under its id, and `changesOf` hands them out by that id.
 */
import { gcal } from '#connectors/changes/calendar'
import { box, gdrive } from '#connectors/changes/drive-and-box'
import { facebook, ifttt } from '#connectors/changes/facebook-and-ifttt'
import { github } from '#connectors/changes/github'
import { gdocs, gsheets, gslides, gtasks } from '#connectors/changes/google-documents'
import { instagram } from '#connectors/changes/instagram'
import { outlookCalendar, outlookMail } from '#connectors/changes/outlook'
import type { Changes } from '#connectors/changes/row'
import { asana, linear, notion, todoist, zoom } from '#connectors/changes/tasks-pages-meetings'
import { zapier } from '#connectors/changes/zapier'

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
 * The id has to match exactly, capitals included; for an unknown one the answer is undefined.
 * Asking for own keys keeps a name such as "constructor", which every object inherits, from
 * passing for a service.
 */
export const changesOf = (service: string): Changes | undefined =>
  Object.hasOwn(services, service) ? services[service] : undefined
