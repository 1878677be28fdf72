/*
 * Turns the settings that a model declares into checked values, sizes, counts and texts.
 * parseSettings134 is the strict gate: it fills in defaults, drops unknown keys and throws on
 * values that the model doesn't allow. The functions for sizes, batches and labels are lenient
 * instead: they take unknown input and fall back to a square, to 1 or to an empty text. All of
 * them work from their arguments and share no state but the constant tables.
 */
import { isRecord } from '#rules/record'
import { begunLarge, textOf } from '#rules/text'
import { clockText } from '#rules/time/durations'
import type { GenModel, SettingField, SettingValue, SettingValues, Size } from '#studio/types'

export const GEN_SETTING_LABELS134: Readonly<Record<string, string>> = {
  aspectRatio: 'Aspect ratio',
  resolution: 'Resolution',
  outputFormat: 'Format',
  duration: 'Duration',
  generateAudio: 'Generate audio',
  batchSize: 'Batch size',
  numImages: 'Batch size',
  enhancePrompt: 'Enhance prompt',
  sound: 'Sound',
  cfgScale: 'CFG',
  multiShots: 'Multi-shot',
  keepOriginalSound: 'Keep original sound',
  characterOrientation: 'Orientation',
}
/**
 * Shorter names for the pills; settingPillLabel134 uses the full label for any key not listed
 * here.
 */
export const GEN_SETTING_PILL_LABELS134: Readonly<Record<string, string>> = { generateAudio: 'Audio' }

/** The longer side, in pixels. */
export const GEN_RESOLUTION_PX134: Readonly<Record<string, number>> = { '1k': 1024, '2k': 2048, '4k': 4096 }

/** The settings that say how many results a press brings; the first that a model declares counts. */
export const GEN_COUNT_KEYS134: readonly string[] = ['numImages', 'batchSize']

/**
 * A missing model is allowed throughout and counts as one that declares no settings.
 */
type Model = Pick<GenModel, 'settings'> | null | undefined

/**
 * Each setting that the model declares, with the chosen value or its default; all else is dropped. Throws "Invalid " and
 * the key of the first value that the model doesn't allow.
 */
export function parseSettings134(model: Model, raw: unknown): SettingValues {
  // Anything that isn't a record counts as nothing chosen, so each setting gets its default.
  const given = isRecord(raw) ? raw : {}
  const fields = Object.entries(model?.settings ?? {})
  return Object.fromEntries(fields.map(([key, field]) => [key, parseValue(key, field, given[key])]))
}

export const resolveGenSettings134: typeof parseSettings134 = parseSettings134

/** Whether a value may stand under this key. */
export function allows(model: Model, key: string, value: unknown): boolean {
  const field = model?.settings[key]
  if (!field) return false
  try {
    // Uses the same check as parsing, so the two can't disagree. It follows that a missing value
    // is allowed, and so is any value for a boolean setting, as parseValue falls back to the
    // default there.
    parseValue(key, field, value)
    return true
  } catch {
    return false
  }
}

function parseValue(key: string, field: SettingField, value: unknown): SettingValue {
  // Unlike the other types, a boolean never throws: the text "yes" simply gives the default.
  if (field.type === 'boolean') return typeof value === 'boolean' ? value : field.default
  if (value === undefined || value === null) return field.default
  if (field.type === 'enum') {
    // Compared without conversion, so the number 2 doesn't match the text "2".
    if (field.values.includes(value as string)) return value as string
    throw new Error(`Invalid ${key}`)
  }
  // Texts are converted, so "7" passes as 7. Both bounds are allowed, the result must be finite,
  // and the field's step isn't checked.
  const number = Number(value)
  if (Number.isFinite(number) && number >= field.min && number <= field.max) return number
  throw new Error(`Invalid ${key}`)
}

/** The size to ask for. A ratio that isn't two numbers gives a square. */
export function resolveGenSize134(_model: Model, values: unknown): Size {
  const given = isRecord(values) ? values : {}
  // A missing or unknown resolution gives 1024.
  const long = GEN_RESOLUTION_PX134[textOf(given.resolution) || '1k'] ?? 1024
  const [across = 0, down = 0] = ratioOf(given.aspectRatio) ?? []
  if (!(across > 0 && down > 0)) return { width: long, height: long }
  // The longer side keeps the full length and the other is scaled and rounded. At 1k, 16:9 gives
  // 1024 by 576 and 9:16 gives 576 by 1024.
  return across >= down
    ? { width: long, height: Math.round((long * down) / across) }
    : { width: Math.round((long * across) / down), height: long }
}

/** Of the ratios that a model knows, the one that comes nearest to a picture's. Empty where it knows none. */
export function ratioLike(model: Model, { width, height }: Size): string {
  const field = model?.settings.aspectRatio
  const distance = (ratio: string) => {
    // Safe to assert, because only ratios that ratioOf can read are ever compared.
    const [across, down] = ratioOf(ratio)!
    // The logarithm makes twice as wide and twice as tall equally far away. For a picture of 1920
    // by 1080, 16:9 is at 0, 4:3 at about 0.29 and 1:1 at about 0.58.
    return Math.abs(Math.log((across / down) * (height / width)))
  }
  const ratios = field?.type === 'enum' ? field.values.filter((value) => ratioOf(value)) : []
  // Sorts a copy, so the model's own list keeps its order. Of two equally near ratios, the one
  // declared first wins.
  return ratios.toSorted((one, other) => distance(one) - distance(other))[0] ?? ''
}

function ratioOf(value: unknown): [number, number] | undefined {
  // Only whole numbers match; "auto" or "1.5:1" give undefined.
  const [, across, down] = /^(\d+):(\d+)$/.exec(textOf(value)) ?? []
  return across && down ? [Number(across), Number(down)] : undefined
}

/** "16:9" gives "16 / 9", as styles have it. */
export function ratioBox134(value: unknown): string | undefined {
  return ratioOf(value) && textOf(value).replace(':', ' / ')
}

/**
 * The counts that a setting offers, in rising order, or undefined if it isn't a usable range or
 * enum.
 */
export function countSetting134(field: unknown): number[] | undefined {
  if (!isRecord(field)) return undefined
  const { type, min, max, values } = field
  if (type === 'range' && typeof min === 'number' && typeof max === 'number') {
    // Bounds are drawn inwards to whole numbers: 0.5 to 3.2 gives 1, 2 and 3.
    const first = Math.ceil(min)
    return Array.from({ length: Math.max(0, Math.floor(max) - first + 1) }, (_, step) => first + step)
  }
  if (type !== 'enum' || !Array.isArray(values)) return undefined
  // Entries that don't begin with a number are dropped. Mapping makes a new array, so sorting it
  // leaves the model's values as they are.
  return values
    .map((value) => Number.parseInt(String(value), 10))
    .filter((count) => !Number.isNaN(count))
    .sort((one, other) => one - other)
}

export function countOf134(model: Model, key: string): number[] | undefined {
  return GEN_COUNT_KEYS134.includes(key) ? countSetting134(model?.settings[key]) : undefined
}

/** The setting of this model that says how many results a press brings. */
export function countKeyOf(model: Model): string | undefined {
  return GEN_COUNT_KEYS134.find((key) => model?.settings[key])
}

/** How many results a press brings. */
export function genBatchFor134(model: Model, values: unknown): number {
  const key = countKeyOf(model)
  if (!key) return 1
  const count = Number.parseInt(textOf(isRecord(values) ? values[key] : ''), 10)
  // Written as a negation so that NaN, from a missing or unreadable value, ends here as well.
  if (!(count >= 1)) return 1
  const allowed = countOf134(model, key) ?? []
  // An empty list sets no limit. Otherwise a count that isn't offered becomes the smallest one:
  // with 1 and 4 on offer, "7" gives 1.
  return allowed.length === 0 || allowed.includes(count) ? count : allowed[0]!
}

/** "720p · 5s · Audio" */
export function metaOf134(model: (Model & Partial<GenModel>) | null | undefined, values: unknown): string {
  if (!model?.settings) return ''
  const given = isRecord(values) ? values : {}
  const isVideo = model.surface === 'video'
  const parts = ['resolution', isVideo ? 'duration' : 'outputFormat']
    .filter((key) => model.settings[key])
    .map((key) => settingValueLabel134(key, given[key]))
  if (isVideo && model.settings.generateAudio && given.generateAudio === true) parts.push('Audio')
  // A declared setting without a chosen value gives an empty text, which is left out so that no
  // stray dot appears.
  return parts.filter(Boolean).join(' · ')
}

export function settingLabel134(key: string): string {
  // A key without a label is split at its capitals: "cameraMotion" becomes "camera Motion" before
  // begunLarge gets it.
  return GEN_SETTING_LABELS134[key] ?? begunLarge(key.replace(/([a-z0-9])([A-Z])/g, '$1 $2'))
}

export function settingPillLabel134(key: string): string {
  return GEN_SETTING_PILL_LABELS134[key] ?? settingLabel134(key)
}

export function settingValueLabel134(key: string, value: unknown): string {
  if (typeof value === 'boolean') return value ? 'On' : 'Off'
  if (key === 'duration' && typeof value === 'number') return `${value}s`
  if (value === 'auto') return 'Auto'
  const text = textOf(value)
  // "1k" becomes "1K" and a format such as "png" becomes "PNG", while "720p" stays as it is.
  return /^\d+k$/.test(text) || key === 'outputFormat' ? text.toUpperCase() : text
}

export type Glyph = 'ratio' | 'ratio-auto' | 'gem' | 'clock' | 'format' | 'audio'

const glyphs: Record<string, Glyph> = {
  resolution: 'gem',
  duration: 'clock',
  outputFormat: 'format',
  generateAudio: 'audio',
  sound: 'audio',
  keepOriginalSound: 'audio',
}

export function genGlyphFor134(key: string, value: unknown): Glyph | undefined {
  // Any value that isn't a readable ratio, "auto" included, gets the automatic sign.
  if (key === 'aspectRatio') return ratioBox134(value) ? 'ratio' : 'ratio-auto'
  return glyphs[key]
}

/** "1:15" for 75 seconds. */
export function formatClock134(value: unknown): string {
  if (value === 'auto') return 'Auto'
  const number = Number(value)
  return Number.isFinite(number) ? clockText(number) : ''
}

export function durationBadge134(duration: unknown): string {
  // Only whole numbers get a badge; "auto", a fraction or the text "5" give an empty string.
  return Number.isInteger(duration) ? formatClock134(duration) : ''
}
