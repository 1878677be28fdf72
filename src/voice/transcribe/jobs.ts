import { type DeviceList, deviceList } from '#core/device-list'
import { shape } from '#core/readers'
import { isTemporary } from '#core/temporary'
import { type Boundary, joinTranscripts117 } from '#voice/transcribe/chunks'

/** How a recording is written down. Another way begins anew. */
export interface JobParams {
  durationSec: number
  chunkSeconds: number
  language: string
  route: string
}

/** A recording that is being written down, piece by piece, or has been: what is done is never done twice. */
export interface TranscriptJob extends JobParams {
  /** Tells the file by its name, size and time. */
  id: string
  /** In their order. A piece in which nobody speaks has an empty text. */
  chunks: { index: number; text: string }[]
  /** Of the whole, once each piece is there. */
  text: string
  isComplete: boolean
  boundaries: Boundary[]
  updatedAt: number
  lock: { owner: string; at: number } | null
}

/** A page that has died can't give its lock back. */
const JOB_LOCK_STALE_MS117 = 300_000
const mostKept = 20

const readJob = shape(
  (): TranscriptJob => ({
    ...{ id: '', durationSec: 0, chunkSeconds: 0, language: '', route: '' },
    ...{ chunks: [], text: '', isComplete: false, boundaries: [], updatedAt: 0, lock: null },
  }),
  ['chunks', 'boundaries'],
)

const stored: DeviceList<TranscriptJob> = deviceList(
  'vexora-transcript:',
  (value) => readJob(value) ?? null,
  (one, other) => other.updatedAt - one.updatedAt,
)
/** Those of temporary chats, and those for which the device has no room. */
const inMemory = new Map<string, TranscriptJob>()

export type Named = Pick<File, 'name' | 'size' | 'lastModified'>

export function fileHash117({ name, size, lastModified }: Named): string {
  return `${name || 'unnamed'}|${size || 0}|${lastModified || 0}`
}

export function jobGet117(file: Named): TranscriptJob | null {
  const id = fileHash117(file)
  return inMemory.get(id) ?? stored.get(id)
}

export function jobCreate117(file: Named, params: JobParams): TranscriptJob {
  return put(freshJob(file, params))
}

/** For a recording that can't be brought again: `forgetJob` ends it. */
export function keepInMemory(file: Named, params: JobParams): void {
  inMemory.set(fileHash117(file), freshJob(file, params))
}

export function forgetJob(file: Named): void {
  inMemory.delete(fileHash117(file))
}

function freshJob(file: Named, { durationSec, chunkSeconds, language, route }: JobParams): TranscriptJob {
  const fresh = { chunks: [], text: '', isComplete: false, boundaries: [], lock: null, updatedAt: 0 }
  return { id: fileHash117(file), durationSec, chunkSeconds, language, route, ...fresh }
}

export function jobParamsChanged117(job: TranscriptJob, params: JobParams): boolean {
  return (['chunkSeconds', 'language', 'route'] as const).some((name) => job[name] !== params[name])
}

/** One page writes at a time. Whoever holds the lock renews it with each piece. */
export function jobLockAcquire117(file: Named, owner: string): boolean {
  const job = jobGet117(file)
  if (!job) return false
  const { lock } = job
  if (lock && lock.owner !== owner && Date.now() - lock.at < JOB_LOCK_STALE_MS117) return false
  put({ ...job, lock: { owner, at: Date.now() } })
  return true
}

export function jobLockRelease117(file: Named, owner: string): void {
  const job = jobGet117(file)
  if (job?.lock?.owner === owner) put({ ...job, lock: null })
}

export function jobCommitChunk117(file: Named, index: number, text: string, owner: string): void {
  const job = jobGet117(file)
  if (!job) return
  const chunks = [...job.chunks.filter((one) => one.index !== index), { index, text }]
  chunks.sort((one, other) => one.index - other.index)
  put({ ...job, chunks, lock: { owner, at: Date.now() } })
}

/** Null while a piece is missing. */
export function jobComplete117(file: Named, totalChunks: number): TranscriptJob | null {
  const job = jobGet117(file)
  const isThere = (_: unknown, index: number) => job?.chunks.some((one) => one.index === index)
  if (!job || !Array.from({ length: totalChunks }).every(isThere)) return null
  const { text, boundaries } = joinTranscripts117(job.chunks.map((chunk) => chunk.text))
  // The pieces would only say it all a second time.
  return put({ ...job, text, boundaries, isComplete: true, chunks: [], lock: null })
}

function put(job: TranscriptJob): TranscriptJob {
  const next = { ...job, updatedAt: Date.now() }
  const isKept = !isTemporary() && !inMemory.has(job.id) && stored.put(next)
  if (!isKept) inMemory.set(job.id, next)
  for (const { id } of stored.all().slice(mostKept)) stored.remove(id)
  return next
}
