import { messageOf, safely } from '#rules/text'

/** The version of the saved state that this app writes. */
export const FORMAT_VERSION = 4

/** States saved before the version header existed are of this version. */
const LEGACY_VERSION = 3

export type BlobRecord = Record<string, unknown>

export type BlobClass =
  { state: 'malformed'; version: null } | { state: 'current' | 'migration-required' | 'unsupported'; version: number }

export interface MigrationStep {
  /** The version it reads; it answers the next one. */
  from: number
  migrate(blob: BlobRecord): BlobRecord
}

export type Migration = { ok: true; value: BlobRecord } | { ok: false; reason: string }

export type StoredRead<T> =
  | { state: 'present'; value: T }
  | { state: 'absent'; value: null }
  | { state: 'unavailable'; value: null; error: string }

/** Says from its header alone what a saved state is, so that a damaged and a newer one get different answers. */
export function classifyBlob(blob: unknown): BlobClass {
  const value = typeof blob === 'string' ? safely(() => JSON.parse(blob) as unknown, null) : blob
  if (!value || typeof value !== 'object') return { state: 'malformed', version: null }
  const version = (value as BlobRecord).formatVersion
  if (typeof version !== 'number') return { state: 'migration-required', version: LEGACY_VERSION }
  if (version === FORMAT_VERSION) return { state: 'current', version }
  if (version > 0 && version < FORMAT_VERSION) return { state: 'migration-required', version }
  return { state: 'unsupported', version }
}

/** Runs the steps up to the current version on a copy. What cannot be migrated is never passed off as current. */
export function migrateBlob(blob: unknown, steps: readonly MigrationStep[]): Migration {
  const { state, version } = classifyBlob(blob)
  if (state === 'current')
    return { ok: true, value: (typeof blob === 'string' ? JSON.parse(blob) : blob) as BlobRecord }
  if (state !== 'migration-required') return { ok: false, reason: `cannot migrate a ${state} blob` }
  try {
    let value: BlobRecord = JSON.parse(typeof blob === 'string' ? blob : JSON.stringify(blob))
    for (let reached = version; reached < FORMAT_VERSION; reached += 1) {
      const step = steps.find((candidate) => candidate.from === reached)
      if (!step?.migrate) return { ok: false, reason: `no migration from version ${reached}` }
      value = step.migrate(value)
      value.formatVersion = reached + 1
    }
    return { ok: true, value }
  } catch (error) {
    return { ok: false, reason: `migration failed: ${messageOf(error)}` }
  }
}

/** A read that failed is never taken for a key with nothing stored. */
export function triStateRead<T>(read: (key: string) => T | null | undefined, key: string): StoredRead<T> {
  try {
    const value = read(key)
    return value === null || value === undefined ? { state: 'absent', value: null } : { state: 'present', value }
  } catch (error) {
    return { state: 'unavailable', value: null, error: messageOf(error) }
  }
}
