import { buildRefresh } from '#builder/job/activity'
import type { BuildJob, ByPath } from '#builder/job/job-record'
import { isBuilding } from '#builder/job/lock'
import type { Chat } from '#core/records'
import { save } from '#core/storage'
import { isInFlightJobStatus1 } from '#rules/builds/job-states'
import { changedTo } from '#rules/builds/undo-records'

/** A whole project as it once was. */
export interface BuildVersion {
  /** What the user calls it by: it never becomes that of another one. */
  v: number
  at: number
  label: string
  files: ByPath<string>
}

export const MAX_VERSIONS = 10
const mostText = 2_000_000

const sizeOf = ({ files }: BuildVersion) => Object.values(files).reduce((sum, text) => sum + text.length, 0)

export type Kept =
  { ok: true; versions: BuildVersion[]; version: BuildVersion } | { ok: false; versions: BuildVersion[]; error: string }

/** The list with a further version of the files. The oldest ones make room for it. */
export function versionRecord116(job: BuildJob, files: ByPath<string>, label: string = ''): Kept {
  const versions = job.versions116 ?? []
  const v = Math.max(0, ...versions.map((version) => version.v)) + 1
  const version: BuildVersion = { v, at: Date.now(), label, files: { ...files } }
  let room = mostText - sizeOf(version)
  if (room < 0) return { ok: false, versions, error: 'This project is too large for its versions to be kept.' }
  const kept: BuildVersion[] = []
  for (const earlier of versions.toReversed()) {
    room -= sizeOf(earlier)
    if (room < 0) break
    kept.unshift(earlier)
  }
  return { ok: true, versions: pruneVersions116([...kept, version]), version }
}

export function pruneVersions116(versions: readonly BuildVersion[]): BuildVersion[] {
  return versions.slice(-MAX_VERSIONS)
}

/** Keeps the project as it is now, so that the user can come back to it. */
export function snapshotVersion116(chat: Chat, job: BuildJob, label: string): Kept {
  const kept = versionRecord116(job, job.files ?? {}, label)
  if (!kept.ok) return kept
  Object.assign(job, { versions116: kept.versions, currentVersion116: kept.version.v } satisfies BuildJob)
  save(chat)
  return kept
}

export type Switched =
  { ok: true; version: number; verification: 'not-tested'; note: string } | { ok: false; error: string }

/** Puts the whole project back to one of its versions. Undo leads back from there. */
export function switchBuildVersion116(chat: Chat, index: number): Switched {
  const { buildJob: job } = chat
  if (!job) return { ok: false, error: 'No build to switch.' }
  const target = job.versions116?.[index]
  if (!target) return { ok: false, error: 'No such version.' }
  if (isBuilding(chat) || isInFlightJobStatus1(job.status)) {
    return { ok: false, error: 'the build is still running — stop it first.' }
  }
  Object.assign(job, {
    ...changedTo(job, { ...target.files }),
    currentVersion116: target.v,
    ready75: null,
    verification20: null,
  } satisfies BuildJob)
  save(chat)
  buildRefresh(chat.id)
  const note = `Switched to version ${target.v} — the build is marked not-tested until the gate runs again.`
  return { ok: true, version: target.v, verification: 'not-tested', note }
}
