import { hasOwnRelay, knownModels } from '#assistant/known-models'
import { vaultModels87List } from '#assistant/own-models/own-models'
import { providerOf } from '#assistant/provider-settings'
import type { Chat } from '#core/records'
import { fullModel76, UNIFIED_CATALOG76 } from '#models/catalogue'
import { unifiedLegAvailable76 } from '#models/is-set-up'
import {
  modelCtxLabel156,
  modelGroup156,
  modelMeta156,
  modelPickBlocked156,
  type PickBlocked,
  shortListState156,
} from '#models/model-facts'
import { customConfigured85, customDisplayName85 } from '#models/own-endpoint-settings'
import { OWN_SERVER, ownModelId, PROVIDER, providerModelId } from '#rules/wire/models-by-service'

export interface ModelRow {
  id: string
  name: string
  /** What it costs and what it is good at. */
  about: string
  block: PickBlocked
  /** Why its service doesn't answer. It can still be chosen, and another model stands in for it meanwhile. */
  missing: string
}

export interface ModelGroup {
  title: string
  about: string
  rows: ModelRow[]
}

export interface ModelList {
  groups: ModelGroup[]
  /** Why there are only a few. */
  note: string
}

const groups = {
  start: ['Start here', 'A good first try'],
  quick: ['Quick and light', 'Small enough to answer fast'],
  powerful: ['Big and powerful', 'Slower, and stronger on hard work'],
} as const

/** All that can be chosen, as every list of models has it. Without a chat, its limits don't count. */
export function modelList(chat: Chat | null): ModelList {
  const { services: health, names, provided } = knownModels()
  if (!health) return { groups: [], note: '' }
  const isOwn = hasOwnRelay()
  // On a relay of the user's own, what isn't set up is no trouble: it is simply not there.
  const short = chat && !isOwn ? shortListState156(health) : { active: false, models: [], reason: '' }
  const byGroup = { start: [] as ModelRow[], quick: [] as ModelRow[], powerful: [] as ModelRow[] }
  for (const { leg, models } of UNIFIED_CATALOG76) {
    if (leg === 'custom' && !customConfigured85()) continue
    const { available, reason } = unifiedLegAvailable76(leg, health)
    if (leg !== 'custom' && isOwn && !available) continue
    for (const id of models) {
      if (short.active && !short.models.includes(id)) continue
      byGroup[modelGroup156(id)].push(rowFor(id, chat, available ? '' : reason || 'not switched on'))
    }
  }
  const own = names.map((name) => rowFor(ownModelId(name), chat, ''))
  const vaulted = vaultModels87List()
    .filter(({ verificationStatus }) => verificationStatus === 'verified')
    .map(({ ref, serviceName }) => ({
      ...rowFor(`vault87:${ref}`, chat, ''),
      about: [serviceName || 'Your model', 'added by you'].join(' · '),
    }))
  return {
    note: short.active
      ? `Only a short list of models is available — ${short.reason}, so the rest are off for now.`
      : '',
    groups: [
      { title: 'Your server', about: hostOf(knownModels().address), rows: own },
      ...Object.entries(provided).map(([route, models]) => ({
        title: providerOf(providerModelId(route, '-')),
        about: 'With the key on your server',
        rows: models.map((name) => rowFor(providerModelId(route, name), chat, '')),
      })),
      ...Object.entries(groups).map(([key, [title, about]]) => ({
        title,
        about,
        rows: byGroup[key as keyof typeof groups],
      })),
      { title: 'Your models', about: '', rows: vaulted },
    ].filter(({ rows }) => rows.length > 0),
  }
}

function rowFor(id: string, chat: Chat | null, missing: string): ModelRow {
  const { sizeLabel, params, ctx, supportsImages } = modelMeta156(id)
  const about = [
    costOf(id),
    strengthOf(id),
    [sizeLabel, params].filter(Boolean).join(' · '),
    modelCtxLabel156(ctx),
    supportsImages && 'Reads images',
    missing,
  ]
  return {
    id,
    name: id === 'custom' ? customDisplayName85() : fullModel76(id),
    about: inWholeWords(about),
    block: modelPickBlocked156(id, chat),
    missing,
  }
}

/** A line doesn't end in the middle of "1M context". */
function inWholeWords(facts: readonly (string | null | false)[]): string {
  return facts.flatMap((fact) => (fact ? fact.replaceAll(' ', '\u00a0') : [])).join(' · ')
}

/** What the user pays, as far as it can be known: whoever has entered a key gets its bill. */
export function costOf(id: string): string {
  const { leg } = modelMeta156(id)
  const { address, hasKey } = knownModels()
  if (leg === PROVIDER) return `Billed by ${serviceOf(id)}`
  if (leg === OWN_SERVER) return hasKey ? `Billed by ${hostOf(address)}` : 'Free'
  if (!leg || leg === 'custom' || leg === 'vault87') return 'Billed to your key'
  if (/[:-]free$/.test(id) || !hasOwnRelay()) return 'Free'
  return `Billed by ${serviceOf(id)}`
}

/** The name of the service that a model comes from. */
export function serviceOf(id: string): string {
  const { leg } = modelMeta156(id)
  if (leg === PROVIDER) return providerOf(id)
  return UNIFIED_CATALOG76.find((one) => one.leg === leg)?.label ?? leg ?? ''
}

const strengths: readonly (readonly [RegExp, string])[] = [
  [/cod(?:er|e|estral)(?![a-z])/i, 'Good at code'],
  [/(?:^|[^a-z\d])r1(?!\d)|reason|think|qwq|magistral/i, 'Thinks before it answers'],
]

/** As far as its name tells. */
export function strengthOf(id: string): string {
  return strengths.find(([names]) => names.test(id))?.[1] ?? ''
}

function hostOf(address: string): string {
  return URL.canParse(address) ? new URL(address).host : ''
}
