import {
  addKey,
  connectOAuth,
  connectorCall,
  connectorStatus,
  connectorUpload,
  removeKey,
  verifyKey,
} from '#connectors/ask-service'
import { type InfoTile, infoTiles113, infoTiles115 } from '#connectors/cannot-be-connected'
import { errLine112, errLine113, errLine114 } from '#connectors/failure-in-words'
import { type Allowances, type GateResult, operationGate } from '#connectors/may-do'
import { type Lookups, lookups, type ModuleNumber } from '#connectors/operation-specs'
import { LEGS112, LEGS113, LEGS114, LEGS115 } from '#connectors/operations/index'
import type { Legs } from '#connectors/operations/leg'
import { parameterLabel } from '#connectors/parameter-labels'
import { formatResult112, formatResult113, formatResult114, formatResult115 } from '#connectors/result-for-people'

/** All that the app needs to show, run and word the operations of one table of services. */
export interface LegModule extends Omit<Lookups, 'legs'> {
  LEGS: Legs
  opGate(tile: string, service: string, op: string, record?: Allowances | null): GateResult
  paramLabel(name: string): string
  errLine(answer: unknown): string
  formatResult(service: string, op: string, result: unknown, params?: unknown): string
  connectorCall: typeof connectorCall
  connectorUpload: typeof connectorUpload
  addKey: typeof addKey
  removeKey: typeof removeKey
  status: typeof connectorStatus
  connectOAuth: typeof connectOAuth
}

/** The members of a module carry its number: `opSpec113`. */
type Numbered<Members, Number extends ModuleNumber> = {
  [Name in keyof Members & string as `${Name}${Number}`]: Members[Name]
} & { verifyKey154: typeof verifyKey }

type Words = Pick<LegModule, 'errLine' | 'formatResult'>

function legModule(
  number: ModuleNumber,
  legs: Legs,
  words: Words,
  infoTiles?: Readonly<Record<string, InfoTile>>,
): LegModule {
  const { legs: LEGS, ...known } = lookups(number, legs, infoTiles)
  return {
    LEGS,
    ...known,
    opGate: (_tile, service, op, record) => operationGate(number, { legs, ...known }, service, op, record),
    paramLabel: (name) => parameterLabel(number, name),
    ...words,
    connectorCall,
    connectorUpload,
    addKey,
    removeKey,
    status: connectorStatus,
    connectOAuth,
  }
}

function numbered<Members extends object, Number extends ModuleNumber>(
  number: Number,
  members: Members,
): Numbered<Members, Number> {
  const named = Object.entries(members).map(([name, member]) => [name + number, member])
  return { ...Object.fromEntries(named), verifyKey154: verifyKey }
}

const modules = {
  112: legModule(112, LEGS112, { errLine: errLine112, formatResult: formatResult112 }),
  113: legModule(113, LEGS113, { errLine: errLine113, formatResult: formatResult113 }, infoTiles113),
  114: legModule(114, LEGS114, { errLine: errLine114, formatResult: formatResult114 }),
  115: legModule(115, LEGS115, { errLine: errLine113, formatResult: formatResult115 }, infoTiles115),
} as const satisfies Record<ModuleNumber, LegModule>

/** Outlook is one tile for three services. Its calendar stands for all of it where one is asked about. */
const shared: Readonly<Record<string, readonly string[]>> = {
  outlook: ['outlook-calendar', 'outlook-mail', 'outlook-contacts'],
}

export function tileServices112(tile: string): readonly string[] {
  if (Object.hasOwn(shared, tile)) return shared[tile]!
  return Object.hasOwn(LEGS112, tile) ? [tile] : []
}

/** The tile that a service shares with others, or nothing. */
export function serviceTile112(service: string): string {
  return Object.keys(shared).find((tile) => shared[tile]!.includes(service)) ?? ''
}

/** Microsoft is the only one where a service of these two tables signs in with a provider that isn't itself. */
const atMicrosoft = (service: string, scopeLevel?: string) => connectOAuth('microsoft', service, scopeLevel)

export const VexoraConnectors112 = {
  ...numbered(112, { ...modules[112], connectOAuth: atMicrosoft }),
  tileServices112,
  serviceTile112,
}
export const VexoraConnectors113 = numbered(113, modules[113])
export const VexoraConnectors114 = numbered(114, { ...modules[114], connectOAuth: atMicrosoft })
export const VexoraConnectors115 = numbered(115, modules[115])

export interface TileLeg {
  service: string
  module: LegModule
}

/** What a tile of the catalogue can do. Outlook has three services, and GitHub stands in two tables. */
export function legsOfTile(tile: string): TileLeg[] {
  const services = new Set([...tileServices112(tile), tile])
  return [...services].flatMap((service) =>
    Object.values(modules).flatMap((module) => (Object.hasOwn(module.LEGS, service) ? [{ service, module }] : [])),
  )
}

/** The table that knows an operation of a service. */
export function moduleWith(service: string, op: string): LegModule | undefined {
  return Object.values(modules).find((module) => module.opSpec(service, op))
}

/** For a service that can't be connected: why. */
export function infoTile(id: string): InfoTile | null {
  return modules[113].infoTile(id) ?? modules[115].infoTile(id)
}
