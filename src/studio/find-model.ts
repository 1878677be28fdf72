/*
 * Looks models up in the one table GEN_MODELS133, by id or by surface, and derives from an entry
 * or an id what is shown of it: a line of description and a mark. The lookups scan the table on
 * each call and keep no state.
 */
import { GEN_MODELS133, IMAGE_ASPECT133, SEEDANCE_ASPECT133, SOUL_ASPECT133, VIDEO_ASPECT133 } from '#studio/models'
import type { GenModel } from '#studio/types'

/** Never another model in its place: what was picked is made, or nothing. */
export function getGenModel133(id: string): GenModel {
  const model = findModel(id)
  if (!model) throw new Error(`Unknown model: ${id}`)
  return model
}

/**
 * Gives undefined for an unknown id, where getGenModel133 throws.
 */
export function findModel(id: string): GenModel | undefined {
  return GEN_MODELS133.find((model) => model.id === id)
}

export function genModelsFor133(surface: string): GenModel[] {
  return GEN_MODELS133.filter((model) => model.surface === surface)
}

/**
 * The order of the table matters here: the first model of a surface is its default.
 */
export function genDefaultModel133(surface: string): string {
  return genModelsFor133(surface)[0]?.id ?? ''
}

/**
 * The keys have to match the aspectFamily of the models, which describeGenModel133 uses as an
 * index.
 */
const families = {
  IMAGE_ASPECT: IMAGE_ASPECT133,
  VIDEO_ASPECT: VIDEO_ASPECT133,
  SOUL_ASPECT: SOUL_ASPECT133,
  SEEDANCE_ASPECT: SEEDANCE_ASPECT133,
}

/** "Image · 1024 × 1024 · 6 aspects" */
export function describeGenModel133(model?: GenModel | null): string {
  if (!model) return ''
  const { width, height } = model.submitSize
  const noun = model.surface === 'video' ? 'Video' : 'Image'
  return `${noun} · ${width} × ${height} · ${families[model.aspectFamily].length} aspects`
}

/** The families of models that have a mark of their own. */
export const GEN_MODEL_ICONS141: readonly string[] = [
  'flux',
  'kling',
  'wan',
  'ltx',
  'minimax',
  'pixverse',
  'grok',
  'happy-horse',
]

/**
 * Matches only the start of the id, in any case.
 */
export function genModelIconFile141(id: string): string | undefined {
  const family = GEN_MODEL_ICONS141.find((name) => id.toLowerCase().startsWith(name))
  return family && `${family}.svg`
}

/** Its own colour for each model without a mark, the same everywhere. */
export function genSwatchHue141(id: string): number {
  let hash = 0
  // The shift keeps the hash an unsigned 32-bit number, so the remainder is never negative. "ab"
  // gives 97, then 97 × 31 + 98 = 3105, and so hue 225.
  for (let place = 0; place < id.length; place += 1) hash = (Math.imul(hash, 31) + id.charCodeAt(place)) >>> 0
  return hash % 360
}

export type ModelMark = { kind: 'icon'; file: string } | { kind: 'swatch'; hue: number }

export function genModelMark141(id: string): ModelMark {
  const file = genModelIconFile141(id)
  return file ? { kind: 'icon', file } : { kind: 'swatch', hue: genSwatchHue141(id) }
}
