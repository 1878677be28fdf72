import { isRecord, text } from '#core/readers'
import type { Chat } from '#core/records'
import { fullModel76, shortModel76, UNIFIED_CATALOG76 } from '#models/catalogue'
import { unifiedLegAvailable76, unifiedModelLeg76 } from '#models/is-set-up'
import { RELAY65 } from '#relay/deployment'
import { state as fleet } from '#relay/nodes'
import {
  atProvider,
  MODEL_META156_RAW,
  type ModelFacts,
  nameAtOwnServer,
  OWN_SERVER,
  PROVIDER,
} from '#rules/wire/models-by-service'
import { DS_BUILTIN_CATALOG } from '#rules/wire/provider-catalogue'

declare module '#core/records' {
  interface Chat {
    /** How many replies each of the expensive models has given here. */
    capCount156?: Record<string, number>
  }
}

/** Which legs the relay says it has. */
export type LegHealth = Readonly<Record<string, boolean>>

export type SizeLabel = 'Small' | 'Medium' | 'Large' | 'Very large'

export interface ModelMeta {
  id: string
  leg: string | null
  /** Never shown. */
  maker: string | null
  params: string | null
  paramsActive: string | null
  ctx: number | null
  memoryLabel: string | null
  sizeLabel: SizeLabel | null
  supportsTools: boolean | null
  supportsImages: boolean | null
  webSearch: false
  openWeights: 'open' | 'closed' | null
  weightsPending: false
  maxOutputTokens: number | null
  defaultReasoningEffort: string | null
  announcement: { url: string; title: string } | null
  /** As it was when the table was written; `modelCapacity156` tells how it is now. */
  capacity: string | null
}

/** Where the makers of the routed models tell of them. */
const news = new Map([
  ['google', ['Google', 'https://deepmind.google/models/gemma/']],
  ['nvidia', ['NVIDIA', 'https://developer.nvidia.com/nemotron']],
  ['baidu', ['Baidu', 'https://ernie.baidu.com/blog/']],
  ['particle-ai', ['Particle AI', 'https://openrouter.ai/particle-ai']],
  ['liquid', ['Liquid AI', 'https://www.liquid.ai/blog']],
  ['moonshotai', ['Moonshot AI', 'https://www.moonshot.ai/']],
  ['deepseek', ['DeepSeek', 'https://api-docs.deepseek.com/updates']],
  ['qwen', ['Qwen', 'https://qwen.ai/research']],
  ['mistralai', ['Mistral AI', 'https://mistral.ai/news']],
  ['z-ai', ['Z.ai', 'https://z.ai/blog']],
  ['reflection', ['Reflection AI', 'https://reflection.ai/blog']],
  ['thinkingmachines', ['Thinking Machines', 'https://thinkingmachines.ai/blog/']],
  ['tencent', ['Tencent', 'https://hunyuan.tencent.com/']],
  ['xiaomi', ['Xiaomi', 'https://mimo.xiaomi.com/']],
  ['inclusionai', ['inclusionAI', 'https://inclusionai.github.io/']],
  ['minimax', ['MiniMax', 'https://www.minimax.io/news']],
])

/** All that is known of a model. Nothing shown of it is stored twice, so no label can disagree with its value. */
export function modelMeta156(id: string = ''): ModelMeta {
  const own = nameAtOwnServer(id)
  const provided = atProvider(id)
  const row = own ? factsFromName(own) : provided ? factsOfProvider(provided.name) : MODEL_META156_RAW.get(id)
  const maker = row?.leg === 'openrouter' ? id.slice(0, id.indexOf('/')) : null
  const [name, url] = news.get(maker ?? '') ?? []
  const { params = null, ctx = null } = row ?? {}
  return {
    id,
    leg: row?.leg ?? unifiedModelLeg76(id),
    maker,
    params,
    paramsActive: row?.paramsActive ?? null,
    ctx,
    memoryLabel: modelMemoryLabel156(ctx),
    sizeLabel: modelSizeLabel156(params),
    supportsTools: row?.supportsTools ?? null,
    supportsImages: row?.supportsImages ?? null,
    webSearch: false,
    openWeights: row?.openWeights ?? null,
    weightsPending: false,
    maxOutputTokens: row?.maxOutputTokens ?? null,
    defaultReasoningEffort: row?.defaultReasoningEffort ?? null,
    announcement: url ? { url, title: `${fullModel76(id)}: news from ${name}` } : null,
    capacity: row?.capacity ?? null,
  }
}

/** Of a model on the user's own server only its name is known, which mostly tells its size, as in "llama3.1:8b". */
function factsFromName(name: string): ModelFacts & { leg: string } {
  const size = /(?:^|[^a-z\d.])(\d+(?:\.\d+)?)b(?![a-z\d])/i.exec(name)?.[1]
  const seesImages = /(?:^|[^a-z])(?:vl|vision|llava|moondream|pixtral)(?![a-z])/i.test(name)
  return {
    ...MODEL_META156_RAW.get(name),
    ...(size && { params: `${size}B` }),
    ...(seesImages && { supportsImages: true }),
    leg: OWN_SERVER,
  }
}

/** Providers tell nothing of most models but their names. */
function factsOfProvider(name: string): ModelFacts & { leg: string } {
  const entry = DS_BUILTIN_CATALOG.find(({ id }) => id === name)
  return {
    ...MODEL_META156_RAW.get(name),
    ...(entry && { ctx: entry.ctx, supportsImages: entry.modalities.includes('image') }),
    leg: PROVIDER,
  }
}

/** What a model can do, for code outside the page. What isn't known of it counts as missing. */
export function internalModelCapabilities164(id: unknown): Record<string, unknown> {
  const { supportsImages, supportsTools, webSearch, ctx } = modelMeta156(String(id))
  return {
    id: String(id),
    text: true,
    images: supportsImages === true,
    tools: supportsTools === true,
    webSearch,
    structuredOutput: false,
    contextTokens: ctx,
    enabled: true,
    hidden: false,
  }
}

/** In billions. */
export function modelParamsB156(params: unknown): number | null {
  const [, digits = '', unit = ''] = (typeof params === 'string' && /^([\d.]+)\s*([BT])$/i.exec(params.trim())) || []
  const count = Number.parseFloat(digits)
  if (Number.isNaN(count)) return null
  return /t/i.test(unit) ? count * 1000 : count
}

export function modelSizeLabel156(params: unknown): SizeLabel | null {
  const count = modelParamsB156(params)
  if (count === null) return null
  if (count <= 10) return 'Small'
  if (count <= 100) return 'Medium'
  return count <= 500 ? 'Large' : 'Very large'
}

const memory = [
  [1_000_000, 'Handles very long documents'],
  [256_000, 'Handles long documents'],
  [128_000, 'Best for short chats'],
] as const

export function modelMemoryLabel156(tokens: unknown): string | null {
  if (typeof tokens !== 'number' || !Number.isFinite(tokens)) return null
  return memory.find(([from]) => tokens >= from)?.[1] ?? 'Best for short messages'
}

export function modelCtxLabel156(tokens: unknown): string | null {
  if (typeof tokens !== 'number' || !Number.isFinite(tokens)) return null
  if (tokens >= 1_000_000) return '1M context'
  return tokens >= 1000 ? `${Math.round(tokens / 1000)}k context` : `${tokens} context`
}

/** The models that are offered first. */
const MODEL_FIRST_PICK156: readonly string[] = ['moonshotai/kimi-k3.1-pro', 'deepseek/deepseek-v4.1-flash-1017']

export function modelGroup156(id: string): 'start' | 'quick' | 'powerful' {
  if (MODEL_FIRST_PICK156.includes(id)) return 'start'
  const { sizeLabel } = modelMeta156(id)
  return sizeLabel === 'Small' || sizeLabel === 'Medium' ? 'quick' : 'powerful'
}

export function modelMaxOutput156(id?: string): number | null {
  return modelMeta156(id).maxOutputTokens
}

/** How long an answer may be that is asked of the relay. */
export function maxTokensFor156(id?: string): number {
  return modelMaxOutput156(id) || 8192
}

/** How many replies a chat gets from each expensive model. */
export const MODEL_CAP156_N = 10

const MODEL_CAPPED156: readonly string[] = [
  'moonshotai/kimi-k3.1-pro',
  'z-ai/glm-5.2',
  'deepseek/deepseek-v4-pro-0813',
  'meta/muse-spark-open',
  'thinkingmachines/inkling',
]

export function modelCapped156(id: string): boolean {
  return MODEL_CAPPED156.includes(id)
}

/** By model: "adding" while its provider makes room for it, "soon" before it is there. Null without a word of the relay. */
export function relayHealthCapacity76(): Readonly<Record<string, unknown>> | null {
  const capacity: unknown = fleet.health[RELAY65]?.capacity
  return isRecord(capacity) ? capacity : null
}

/** By leg: "zero" when nothing is kept of what is sent there, "may-log" when something may be. */
export function relayHealthRetention76(): Readonly<Record<string, unknown>> | null {
  const retention: unknown = fleet.health[RELAY65]?.retention
  return isRecord(retention) ? retention : null
}

export function modelCapacity156(id: string): string | null {
  const live = relayHealthCapacity76()
  if (!live) return modelMeta156(id).capacity
  return (Object.hasOwn(live, id) && text(live[id])) || null
}

/** The promises of the legs, as far as they are known without the relay. */
const MODEL_RETENTION156_FALLBACK: Readonly<Record<string, unknown>> = {
  pollinations: 'may-log',
  gemini: 'may-log',
  groq: 'zero',
  tokenharbor: 'may-log',
  zai: 'zero',
  workersai: 'zero',
  openrouter: 'may-log',
  opencode: 'may-log',
}

export function modelRetention156(leg: string | null): string | null {
  const promises = relayHealthRetention76() ?? MODEL_RETENTION156_FALLBACK
  return (leg && Object.hasOwn(promises, leg) && text(promises[leg])) || null
}

/** How many of the routed models anyone may run, and which ones nobody else can. */
export function modelOpenness156(): { open: number; total: number; closed: string[] } {
  const routed = UNIFIED_CATALOG76.find(({ leg }) => leg === 'openrouter')?.models ?? []
  const known = routed.filter((id) => modelMeta156(id).openWeights)
  const closed = known.filter((id) => modelMeta156(id).openWeights === 'closed')
  return { open: known.length - closed.length, total: known.length, closed: closed.map(shortModel76) }
}

export type Pickable = { ok: true } | { ok: false; reason: 'leg' | 'capacity' | 'cap'; text: string }
export type PickBlocked = { blocked: false } | { blocked: true; reason: 'capacity' | 'cap'; text: string }

const waits = new Map([
  ['adding', 'Adding capacity'],
  ['soon', 'Coming soon'],
])

/** A leg that is down blocks nothing here: the walk passes it over by itself. */
export function modelPickBlocked156(id: string, chat?: Chat | null): PickBlocked {
  const wait = waits.get(modelCapacity156(id) ?? '')
  if (wait) return { blocked: true, reason: 'capacity', text: wait }
  const count = Number(modelCapped156(id) && chat?.capCount156?.[id])
  if (count >= MODEL_CAP156_N) return { blocked: true, reason: 'cap', text: 'Limit reached in this chat' }
  return { blocked: false }
}

/** Whether a model would answer if it were chosen now. */
export function modelPickable156(id: string, chat?: Chat | null, health?: LegHealth): Pickable {
  const leg = unifiedModelLeg76(id)
  const { available, reason } = leg ? unifiedLegAvailable76(leg, health) : { available: true, reason: '' }
  if (!available) return { ok: false, reason: 'leg', text: reason }
  const pick = modelPickBlocked156(id, chat)
  return pick.blocked ? { ok: false, reason: pick.reason, text: pick.text } : { ok: true }
}

export interface ShortList {
  active: boolean
  models: string[]
  reason: string
}

/** While much is down, the pickers offer two models that work instead of a long list of which most do not. */
export function shortListState156(health?: LegHealth): ShortList {
  const reason = whatIsDown(health)
  if (!reason) return { active: false, models: [], reason }
  const ranked = new Set([...MODEL_FIRST_PICK156, ...UNIFIED_CATALOG76.flatMap(({ models }) => models)])
  const models = [...ranked].filter((id) => modelPickable156(id, null, health).ok).slice(0, 2)
  return { active: true, models, reason }
}

function whatIsDown(health?: LegHealth): string {
  const legs = UNIFIED_CATALOG76.filter(({ leg }) => leg !== 'custom')
  const down = legs.filter(({ leg }) => !unifiedLegAvailable76(leg, health).available)
  if (down.some(({ leg }) => leg === 'openrouter')) return 'the OpenRouter leg is down'
  const full = UNIFIED_CATALOG76.flatMap(({ models }) => models).filter(modelCapacity156).length
  if (full >= 5) return `${full} models are at capacity`
  return down.length >= 3 ? `${down.length} legs are down` : ''
}
