/*
 * Holds what is fixed about each media role, in tables keyed by role, and answers questions about
 * the roles of a given model. A model's own roles object says which roles it takes and how many
 * files each may hold. The functions that look up a text accept any string and fall back for
 * unknown roles, while those that take a model accept a missing one.
 */
import type { GenModel, MediaKind, MediaRole } from '#studio/types'

/** In the order in which they are sent. */
export const GEN_MEDIA_ROLES139: readonly MediaRole[] = ['start', 'end', 'reference', 'video', 'audio']

/**
 * Demands an entry for each role, so a role added to MediaRole won't compile until all these
 * tables have it.
 */
type OfRole<T> = Readonly<Record<MediaRole, T>>

export const GEN_ROLE_LABELS134: OfRole<string> = {
  start: 'Start frame',
  end: 'End frame',
  reference: 'Reference',
  video: 'Video',
  audio: 'Audio',
}
export const GEN_ROLE_TAGS134: OfRole<string> = {
  start: 'start',
  end: 'end',
  reference: 'ref',
  video: 'video',
  audio: 'audio',
}
/**
 * Several roles share a kind: start, end and reference all draw on images.
 */
export const GEN_ROLE_KINDS134: OfRole<MediaKind> = {
  start: 'image',
  end: 'image',
  reference: 'image',
  video: 'video',
  audio: 'audio',
}
export const GEN_ROLE_PLURALS134: OfRole<string> = {
  start: 'Start frames',
  end: 'End frames',
  reference: 'References',
  video: 'Videos',
  audio: 'Audio files',
}
const pictures = 'image/jpeg,image/png,image/webp,image/gif'
export const GEN_ROLE_ACCEPT134: OfRole<string> = {
  start: pictures,
  end: pictures,
  reference: pictures,
  video: 'video/mp4',
  audio: 'audio/wav,audio/x-wav',
}

type Roles = GenModel['roles']

/** For code that builds entries of the catalogue. */
export const GEN_ROLE_SETS135: Readonly<Record<string, Readonly<Roles>>> = {
  textOnly: {},
  klingTurbo: { start: 1 },
  klingStd: { start: 1, end: 1 },
  klingMotion: { start: 1, video: 1 },
  seedance: { start: 1, end: 1, reference: 9, video: 3, audio: 3 },
  seedance25: { start: 1, end: 1, reference: 30, video: 10, audio: 10 },
  seedance25Edit: { video: 1, reference: 30, audio: 10 },
}

/**
 * Gives a copy, so a catalogue entry can change its roles without touching the shared set. An
 * unknown family gets no roles, just like textOnly.
 */
export function rolesForFamily135(family: string): Roles {
  return Object.hasOwn(GEN_ROLE_SETS135, family) ? { ...GEN_ROLE_SETS135[family] } : {}
}

/**
 * The own-key check keeps a name such as "toString" from finding something inherited from Object.
 */
const inTable = <T>(table: OfRole<T>, role: string): T | undefined =>
  Object.hasOwn(table, role) ? table[role as MediaRole] : undefined

export function isMediaRole(role: unknown): role is MediaRole {
  return GEN_MEDIA_ROLES139.includes(role as MediaRole)
}

export function roleLabel134(role: string): string {
  return inTable(GEN_ROLE_LABELS134, role) ?? role
}

export function roleAccept134(role: string): string {
  return inTable(GEN_ROLE_ACCEPT134, role) ?? ''
}

/**
 * The order is that in which the model declares its roles, and callers use the first as a
 * fallback. For seedance25Edit that is video, then reference, then audio.
 */
export function rolesOf135(model?: GenModel | null): MediaRole[] {
  return Object.keys(model?.roles ?? {}) as MediaRole[]
}

export function hasMediaRoles135(model?: GenModel | null): boolean {
  return rolesOf135(model).length > 0
}

/** What a file is for when the user hasn't said. */
export function defaultRole134(model?: GenModel | null): MediaRole | '' {
  if (!model) return ''
  if (model.surface === 'image' && model.roles.reference) return 'reference'
  // Without a start frame the first declared role counts, so seedance25Edit gives "video". A model
  // with no roles gives an empty string.
  return model.roles.start ? 'start' : (rolesOf135(model)[0] ?? '')
}

export function roleCount134(
  model: GenModel | null | undefined,
  role: string,
  files: readonly unknown[] = [],
): number | undefined {
  // Undefined means that the model doesn't take this role; 0 means that it does and nothing is
  // attached.
  return model?.roles[role as MediaRole] ? files.length : undefined
}

/** "Add 1 reference", "Add 2 References" */
export function roleNoun135(role: string, count: number): string {
  const one = roleLabel134(role).toLowerCase()
  // Zero takes the plural too. A role outside the table gets an "s": "clip" becomes "clips".
  return count === 1 ? one : (inTable(GEN_ROLE_PLURALS134, role) ?? `${one}s`)
}
