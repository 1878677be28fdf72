import { isRecord } from '#rules/record'
import { safely } from '#rules/text'
import { dsErr } from '#rules/wire/provider-routes'

export interface CatalogueEntry {
  id: string
  name: string
  /** How many tokens it takes in at once. */
  ctx: number
  /** The longest answer, in tokens. */
  maxTokens: number
  modalities: string[]
  /** How a changed system prompt reaches it: "in-history" among the messages, otherwise in the system text. */
  systemPromptUpdate?: string
  toolUpdate?: string
  imagePixelBudget?: 'low' | number
  minAppVersion?: string
  /** Old choices of it go on working, though nobody is offered it any more. */
  unlisted?: boolean
  /** Why it can't be used. */
  refusal?: string
}

export type Catalogue = readonly CatalogueEntry[]

/** What the DeepSeek route has, without anybody asking the provider. */
export const DS_BUILTIN_CATALOG: Catalogue = [
  {
    id: 'deepseek-flash',
    name: 'DeepSeek-V4.1-Flash',
    ctx: 1_048_576,
    maxTokens: 256_000,
    modalities: ['text', 'image'],
    systemPromptUpdate: 'in-history',
    toolUpdate: 'addition-only',
  },
  {
    id: 'deepseek-v4-pro',
    name: 'DeepSeek-V4-Pro',
    ctx: 1_048_576,
    maxTokens: 256_000,
    modalities: ['text'],
    systemPromptUpdate: 'in-history',
    toolUpdate: 'addition-only',
  },
]

const orBuiltIn = (catalogue: unknown): Catalogue => (Array.isArray(catalogue) ? catalogue : DS_BUILTIN_CATALOG)

/** A model that is not there, or needs a newer app, is refused before anything is sent. */
export function gateModel(model: unknown, catalogue?: Catalogue | null, currentVersion?: string): CatalogueEntry {
  const id = String(model ?? '')
  const entry = orBuiltIn(catalogue).find((one) => one?.id === id)
  if (!entry) throw dsErr('MODEL_UNSUPPORTED', `This model is not available here: ${id}.`)
  const { minAppVersion } = entry
  if (minAppVersion && currentVersion && !semverGte(currentVersion, minAppVersion)) {
    const message = `This model needs a newer Vexora (${minAppVersion} or later). This app is ${currentVersion}.`
    throw dsErr('CLIENT_UPGRADE_REQUIRED', message)
  }
  return entry
}

/** Whether the first version is at least the second. A missing part counts as 0. */
export function semverGte(version: string, least: string): boolean {
  const parts = (text: unknown) =>
    String(text ?? '')
      .split('.')
      .map((part) => Number(/^\d+/.exec(part)?.[0] ?? 0))
  const [own, other] = [parts(version), parts(least)]
  const places = Array.from({ length: Math.max(own.length, other.length) }, (_, place) => place)
  const difference = places.map((place) => (own[place] ?? 0) - (other[place] ?? 0)).find((each) => each !== 0)
  return (difference ?? 0) >= 0
}

export interface ResolvedCatalogue {
  /** What may be picked. */
  offered: CatalogueEntry[]
  /** What a request may still use. */
  resolution: CatalogueEntry[]
  refusals: { id: string; reason: string }[]
}

export function resolveCatalog(catalogue?: Catalogue | null): ResolvedCatalogue {
  const entries = orBuiltIn(catalogue).filter((entry) => isRecord(entry) && typeof entry.id === 'string' && entry.id)
  const resolution = entries.filter(({ refusal }) => !refusal)
  return {
    offered: resolution.filter(({ unlisted }) => !unlisted),
    resolution,
    refusals: entries.flatMap(({ id, refusal }) => (refusal ? [{ id, reason: String(refusal) }] : [])),
  }
}

/** What a model reads. Of one that nobody knows only text is expected. */
export function modalitiesFor(model: string, catalogue?: Catalogue | null): string[] {
  const modalities = orBuiltIn(catalogue).find((entry) => entry?.id === model)?.modalities
  return Array.isArray(modalities) && modalities.length > 0 ? [...modalities] : ['text']
}

const longestBadge = 12
const tones: readonly unknown[] = ['neutral', 'info', 'warn']
/** These could turn around or hide what stands beside the badge. */
const hidden = /[\u0000-\u001F\u007F\u202A-\u202E\u2066-\u2069]/

/** The text of a badge. A bad one is dropped, and its model stays. */
export function decodeBadge(text?: unknown, tone?: unknown): string | undefined {
  return safely(() => {
    const badge = String(text ?? '').trim()
    const isFine = badge && !hidden.test(badge) && lengthOf(badge) <= longestBadge
    return isFine && (tone === undefined || tone === null || tones.includes(tone)) ? badge : undefined
  }, undefined)
}

/** As people count: a family of emoji is one sign. */
function lengthOf(text: string): number {
  return [...(Intl.Segmenter ? new Intl.Segmenter().segment(text) : text)].length
}
