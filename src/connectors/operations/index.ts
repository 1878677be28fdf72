import { listed } from '#rules/phrases'
import type { Leg, Legs } from './leg'

/** Each service has a file here, which is found by itself. What it exports is called like the service: `outlookMail` is "outlook-mail". */
const files = import.meta.glob<Legs>(['./*.ts', '!./*.test.ts', '!./{index,leg,allowed-values,google-scopes}.ts'], {
  eager: true,
})
const known: Legs = Object.fromEntries(
  Object.values(files).flatMap((file) =>
    Object.entries(file).map(([name, leg]) => [name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`), leg]),
  ),
)
const called = (ids: string): Legs => Object.fromEntries(listed(ids).map((id) => [id, known[id]!]))

/** Google, Outlook, and services for work and code with a key. */
export const LEGS112: Legs = called(
  `gmail, gcal, gdrive, gcontacts, gdocs, gsheets, gslides, gtasks, gforms, outlook-calendar, outlook-mail, outlook-contacts, notion, airtable, asana, linear, todoist, calendly, granola, github, vercel`,
)

/** Design, shops, marketing and files. What GitHub and Vercel can do besides stands here too, none of it twice. */
export const LEGS113: Legs = {
  ...called('box, dropbox, figma, canva'),
  github: known['github-reads']!,
  vercel: known['vercel-projects']!,
  ...called('hubspot, klaviyo, ghl, metaads, gumroad, printify, shopify, firecrawl, readwise, zapier, zoom'),
}

/** Files at Microsoft. */
export const LEGS114: Legs = called('onedrive, sharepoint')

const elsewhere = [
  'github-reads',
  'vercel-projects',
  ...[LEGS112, LEGS113, LEGS114].flatMap((legs) => Object.keys(legs)),
]
/** Social media, payroll, cars, travel and couriers, and whatever is new. */
export const LEGS115: Legs = {
  ...called(
    'facebook, instagram, threads, hootsuite, gusto, tessie, tailscale, duffel, flightaware, ticketmaster, uber, ifttt, postiz, places',
  ),
  ...Object.fromEntries(Object.entries(known).filter(([id]) => !elsewhere.includes(id))),
}

const tables: readonly Legs[] = [LEGS112, LEGS113, LEGS114, LEGS115]

/** All that one service can do, from every table that has it. */
export function legOf(service: string): Leg | undefined {
  const [first, ...others] = tables.flatMap((legs) => (Object.hasOwn(legs, service) ? [legs[service]!] : []))
  return first && { ...first, ops: Object.assign({}, first.ops, ...others.map(({ ops }) => ops)) }
}

export function serviceIds(): string[] {
  return [...new Set(tables.flatMap((legs) => Object.keys(legs)))]
}
