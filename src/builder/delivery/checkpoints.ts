/*
 * Keeps a snapshot of a build in the device's store, as an index entry that tells the number of
 * pieces and the pieces themselves. Loading reads the index first, then the pieces, and joins them
 * before parsing. A missing store or a failing one comes back as a result with `ok: false` and
 * doesn't throw. `layCheckpoint116` uses this to fill up a job that broke off.
 */
import type { BuildJob } from '#builder/job/job-record'
import { deviceStorage } from '#core/device-store'
import { isRecord } from '#rules/record'
import { messageOf } from '#rules/text'

/** What a build had when it was last looked over lies in the device's store, for a page that is killed meanwhile. */
export const CHECKPOINT_PREFIX = 'vexora_build_checkpoint116_v1:'

/** A long text goes in pieces, as some stores refuse it whole. */
const pieceLength = 65_536

type Store = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

const indexKey = (jobId: string) => `${CHECKPOINT_PREFIX}${jobId}`
/**
 * Pieces are numbered from 0, and saving, loading and clearing must build their keys here to find
 * the same entries.
 */
const pieceKey = (jobId: string, number: number) => `${indexKey(jobId)}:chunk:${number}`

export type CheckpointSaved = { ok: true; chunks: number } | { ok: false; error: string }

export function checkpointSave116(
  jobId: string,
  state: object | null,
  store: Store | null = deviceStorage(),
): CheckpointSaved {
  if (!store) return { ok: false, error: 'No device storage here — the checkpoint cannot be kept.' }
  try {
    const at = Date.now()
    const text = JSON.stringify({ at, jobId, state: state ?? {} })
    // A text of 70,000 characters makes 2 pieces, the second with the remaining 4,464.
    const chunks = Math.max(1, Math.ceil(text.length / pieceLength))
    store.setItem(indexKey(jobId), JSON.stringify({ at, jobId, chunks }))
    for (let number = 0; number < chunks; number += 1) {
      store.setItem(pieceKey(jobId, number), text.slice(number * pieceLength, (number + 1) * pieceLength))
    }
    // If the text before took 3 pieces and this one takes 2, piece 2 is left over and removed
    // here.
    dropPieces(store, jobId, chunks)
    return { ok: true, chunks }
  } catch (error) {
    return { ok: false, error: `The checkpoint could not be kept: ${messageOf(error)}` }
  }
}

/** Those of a longer text before. */
function dropPieces(store: Store, jobId: string, from: number): void {
  // It stops at the first number that isn't there, so it relies on the pieces being numbered
  // without gaps.
  for (let number = from; store.getItem(pieceKey(jobId, number)) !== null; number += 1) {
    store.removeItem(pieceKey(jobId, number))
  }
}

export interface Checkpoint {
  at?: number
  jobId?: string
  state?: unknown
}

export type CheckpointLoaded = { ok: true; checkpoint: Checkpoint; chunks: number } | { ok: false; error: string }

export function checkpointLoad116(jobId: string, store: Store | null = deviceStorage()): CheckpointLoaded {
  if (!store) return { ok: false, error: 'No device storage here.' }
  try {
    const index = store.getItem(indexKey(jobId))
    if (index === null) return { ok: false, error: 'No checkpoint for this build — it cannot be resumed.' }
    const read: unknown = JSON.parse(index)
    // An index without a numeric count gives 0 and goes on to the older form below, which holds
    // the state in the entry itself.
    const chunks = isRecord(read) && typeof read.chunks === 'number' ? read.chunks : 0
    if (chunks >= 1) {
      const pieces = Array.from({ length: chunks }, (_, number) => store.getItem(pieceKey(jobId, number)))
      const missing = pieces.indexOf(null)
      if (missing >= 0) {
        // Counted from 1 for the reader: if piece 0 of 3 is gone, chunk 1 of 3 is named.
        return { ok: false, error: `The checkpoint is incomplete (chunk ${missing + 1} of ${chunks} is missing).` }
      }
      return { ok: true, checkpoint: JSON.parse(pieces.join('')), chunks }
    }
    // As earlier versions kept it.
    if (isRecord(read) && 'state' in read) return { ok: true, checkpoint: read, chunks: 0 }
    return { ok: false, error: 'The checkpoint is unreadable.' }
  } catch (error) {
    return { ok: false, error: `The checkpoint is unreadable: ${messageOf(error)}` }
  }
}

export function checkpointClear116(jobId: string, store: Store | null = deviceStorage()): { ok: boolean } {
  if (!store) return { ok: false }
  try {
    store.removeItem(indexKey(jobId))
    // From 0, so that no piece is kept, whatever count the index had.
    dropPieces(store, jobId, 0)
    return { ok: true }
  } catch {
    return { ok: false }
  }
}

/** For a build that broke off: what its record holds is newer than what was kept beside it. */
export function layCheckpoint116(job: BuildJob): void {
  const loaded = checkpointLoad116(job.jobId20 ?? '')
  const state = loaded.ok ? loaded.checkpoint.state : null
  // Without a usable checkpoint the job stays exactly as it was.
  if (!isRecord(state) || !isRecord(state.files)) return
  // The later spread wins: with `a` and `b` in the checkpoint and a newer `a` in the job, the
  // job's `a` stays and `b` is added.
  job.files = { ...(state.files as BuildJob['files']), ...job.files }
  if (Array.isArray(state.manifest)) job.manifest = state.manifest
}
