/*
 * Holds the usual design values and resolves what a theme wants to put in their place. The tables
 * serve twice: in their own shape for the getters and the reference, and flattened by `named` into
 * `defaults`, whose keys are full CSS names. `resolveThemeTokenOverridesR16` starts from a copy of
 * `defaults` and lets through only names that pass `isTokenName` with values that pass
 * `tokenValue`. The tables are shared by the whole module, so callers are given copies.
 */
import { textFrom } from '#operations/kit/read'
import {
  imagesIn,
  isActive,
  isEmbeddedImage,
  isPlainValue,
  isTokenName,
  withoutQuoted,
} from '#operations/ui-r16/css-text'
import { clean } from '#operations/ui-r16/frame'
import { recordOf } from '#rules/record'

/** Sizes, shadows and times under names that a theme can set, `--vexora-space-2` and the like. */

const space = Object.fromEntries([0, 1, 2, 3, 4, 5, 6, 8, 10, 12, 16].map((step) => [step, `${4 * step}px`]))

/**
 * The keys become the ends of token names: 3 is found under `--vexora-elevation-3`. Renaming one
 * here renames the token that themes set.
 */
const elevation = {
  0: 'none',
  1: '0 1px 2px rgba(0,0,0,.08)',
  2: '0 3px 10px rgba(0,0,0,.12)',
  3: '0 8px 24px rgba(0,0,0,.16)',
  4: '0 16px 40px rgba(0,0,0,.22)',
}

const motion = {
  duration: { instant: '0ms', fast: '100ms', normal: '180ms', slow: '260ms', deliberate: '360ms', shimmer: '1200ms' },
  easing: {
    standard: 'cubic-bezier(.2,0,0,1)',
    enter: 'cubic-bezier(.16,1,.3,1)',
    exit: 'cubic-bezier(.4,0,1,1)',
    linear: 'linear',
  },
}

const density = {
  comfortable: { controlHeight: '40px', rowGap: '12px', cellPadding: '12px', sectionGap: '20px' },
  compact: { controlHeight: '32px', rowGap: '8px', cellPadding: '8px', sectionGap: '14px' },
}

const focusRing = { width: '2px', style: 'solid', colour: 'var(--vexora-focus-colour, var(--accent))', offset: '2px' }

export type Tokens = Record<string, string>

/**
 * The group brings its own dash, so `named('space-', { 2: '8px' })` gives `--vexora-space-2` with
 * "8px".
 */
const named = (group: string, values: object): Tokens =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [`--vexora-${group}${name}`, value]))

/**
 * `instant` is taken out here and so has no `--vexora-motion-` token, though `getMotionTokensR16`
 * still lists it. Of the easings only `standard` gets one.
 */
const { instant: _, ...durations } = motion.duration
const { controlHeight, rowGap, cellPadding, sectionGap } = density.comfortable

/**
 * Only the comfortable density is in here; the compact one is reached through
 * `getDensityTokensR16`. A name added here is part of each preview, whether or not a theme sets
 * it.
 */
const defaults: Readonly<Tokens> = {
  '--vexora-accent': '#0077cc',
  ...named('space-', space),
  ...named('elevation-', elevation),
  ...named('motion-', { ...durations, standard: motion.easing.standard }),
  ...named('density-', {
    'control-height': controlHeight,
    'row-gap': rowGap,
    'cell-padding': cellPadding,
    'section-gap': sectionGap,
  }),
  '--vexora-control-height': controlHeight,
  ...named('radius-', { 1: '4px', 2: '8px', 3: '12px', 4: '16px', pill: '999px' }),
  '--vexora-focus-ring': `${focusRing.width} ${focusRing.style} ${focusRing.colour}`,
}

// Each caller gets a copy, which is its own to change.
export const getSpacingTokensR16 = (): Tokens => structuredClone(space)
export const getElevationTokensR16 = (): typeof elevation => structuredClone(elevation)
export const getMotionTokensR16 = (): typeof motion => structuredClone(motion)
export const getFocusRingTokenR16 = (): typeof focusRing => structuredClone(focusRing)

export function getDensityTokensR16(given?: unknown): {
  mode: keyof typeof density
  tokens: typeof density.comfortable
} {
  // What isn't exactly "compact" gets the comfortable set, and `mode` tells the caller which one
  // it was.
  const mode = given === 'compact' ? given : 'comfortable'
  return { mode, tokens: structuredClone(density[mode]) }
}

/** The value as a token may have it, or nothing. */
function tokenValue(given: unknown): string {
  // Objects, lists and booleans become an empty text here, and an empty result means that the
  // token isn't taken.
  const value = ['string', 'number'].includes(typeof given) ? textFrom(given).trim() : ''
  // Braces and angle brackets could close the rule or the style element that a value is written
  // into, so a value with one is dropped whole and not trimmed.
  if (!isPlainValue(value) || /[@{}<>]|file\s*:/i.test(value) || isActive(value)) return ''
  // A backslash can write any word without its letters.
  if (/["'\\]/.test(withoutQuoted(value))) return ''
  // A value without images has an empty list and passes. An unreadable reference gives no list,
  // and the value is dropped.
  return imagesIn(value)?.every(isEmbeddedImage) ? value : ''
}

export interface TokenPreview {
  ok: true
  status: 'PREVIEW'
  tokens: Tokens
  persistent: false
}

/** All tokens, with those that are given in the place of the usual ones. What is no token is left out. */
export function resolveThemeTokenOverridesR16(base?: unknown, overrides?: unknown): TokenPreview {
  const tokens = { ...defaults }
  // The overrides come second and so win. With a base of "8px" and an override of "10px" for the
  // same name the result is "10px"; if the override is turned down, "8px" stays, and without a
  // base the default does.
  for (const given of [recordOf(clean(base)), recordOf(overrides)]) {
    for (const [name, value] of Object.entries(given)) {
      const token = isTokenName(name) && tokenValue(value)
      if (token) tokens[name] = token
    }
  }
  return { ok: true, status: 'PREVIEW', tokens, persistent: false }
}

interface TokenGroup {
  name: string
  tokens?: object
  note?: string
}

export function buildTokenReferenceDocumentationR16(): { title: string; groups: TokenGroup[] } {
  const note = 'Theme changes are token overrides and must be previewed before they are applied.'
  const groups = { Spacing: space, Elevation: elevation, Motion: motion, Density: density, 'Focus ring': focusRing }
  // The tables appear in their own shape, nested where they are nested, and not under their full
  // CSS names. The theme group, added last, has a note in the place of tokens.
  const tables = Object.entries(groups).map(([name, tokens]) => ({ name, tokens: structuredClone(tokens) }))
  return { title: 'Design tokens', groups: [...tables, { name: 'Theme', note }] }
}

export function buildComponentUsageRulesR16(): { title: string; rules: string[] } {
  return {
    title: 'Component usage',
    rules: [
      'Use shared components instead of building a second copy of the same control.',
      'Keep labels visible and use accessible names for controls.',
      'Use the shared spacing, elevation, motion, density and focus tokens.',
      'Use logical layout properties for left-to-right and right-to-left layouts.',
      'Preview visual changes at 360px before treating them as complete.',
      'Do not put secrets or private account details in labels, notices or component data.',
    ],
  }
}
