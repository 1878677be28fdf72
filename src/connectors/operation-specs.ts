import type { InfoTile } from '#connectors/cannot-be-connected'
import type { ExtraField, Leg, Legs } from '#connectors/operations/leg'
import { isJson, operationLabel } from '#connectors/parameter-labels'
import { serviceName } from '#rules/services'

/** The services stand in four tables, which differ in some of their words and in what a write needs. */
export type ModuleNumber = 112 | 113 | 114 | 115

export interface OperationSpec {
  name: string
  label: string
  cls: 'r' | 'w'
  /** In plain words: by these the user allows or denies it. */
  perm: string
  params: { name: string; required: boolean; json: boolean }[]
  /** Takes a file as its parameter `content`. */
  upload: boolean
  /** Can't be undone. */
  destructive: boolean
}

export type KeyForm = 'key' | 'oauth' | 'oauth_s2s' | 'relay'

/** What can be known of the services of one table without asking anybody. */
export interface Lookups {
  legs: Legs
  opSpec(service: string, op: string): OperationSpec | null
  isWriteOp(service: string, op: string): boolean
  isUploadOp(service: string, op: string): boolean
  opLabel(name: string): string
  serviceLabel(service: string): string
  keyForm(service: string): KeyForm
  extraFields(service: string): readonly ExtraField[]
  keyHint(service: string): string
  infoTile(service: string): InfoTile | null
}

const keyForms: Readonly<Record<Leg['auth'], KeyForm>> = {
  apikey: 'key',
  oauth: 'oauth',
  google: 'oauth',
  microsoft: 'oauth',
  oauth_s2s: 'oauth_s2s',
  firecrawl: 'relay',
}

/** Programs from outside know them by their ids. */
const unnamed = ['ifttt', 'postiz']

export function lookups(number: ModuleNumber, legs: Legs, infoTiles: Readonly<Record<string, InfoTile>> = {}): Lookups {
  const legOf = (service: string) => (Object.hasOwn(legs, service) ? legs[service] : undefined)
  const infoTile = (service: string) => (Object.hasOwn(infoTiles, service) ? infoTiles[service]! : null)
  const opSpec = (service: string, op: string) => specOf(number, legOf(service), op)
  return {
    legs,
    opSpec,
    isWriteOp: (service, op) => opSpec(service, op)?.cls === 'w',
    isUploadOp: (service, op) => opSpec(service, op)?.upload === true,
    opLabel: operationLabel,
    serviceLabel: (service) =>
      (legOf(service) && !unnamed.includes(service)) || infoTile(service) ? serviceName(service) : service,
    keyForm: (service) => keyForms[legOf(service)?.auth ?? 'apikey'],
    extraFields: (service) => legOf(service)?.extraFields ?? [],
    keyHint: (service) => legOf(service)?.keyHint ?? 'API key for this service.',
    infoTile,
  }
}

function specOf(number: ModuleNumber, leg: Leg | undefined, op: string): OperationSpec | null {
  if (!leg || !Object.hasOwn(leg.ops, op)) return null
  const [cls, perm, ...takes] = leg.ops[op]!
  const names = takes.filter((each) => typeof each === 'string')
  return {
    name: op,
    label: operationLabel(op),
    cls,
    perm,
    params: names.map((each) => {
      const name = each.replace(/\*$/, '')
      return { name, required: name !== each, json: isJson(number, name) }
    }),
    upload: names.length < takes.length,
    destructive: leg.destructive?.includes(op) ?? false,
  }
}
