import { newId } from '#core/ids'
import { base64Of } from '#rules/media/base64'
import { messageOf } from '#rules/text'
import {
  type Boundary,
  type Chunk,
  chunkLength,
  chunkSamples117,
  speechRate,
  speechWav,
} from '#voice/transcribe/chunks'
import {
  forgetJob,
  type JobParams,
  jobCommitChunk117,
  jobComplete117,
  jobCreate117,
  jobGet117,
  jobLockAcquire117,
  jobLockRelease117,
  jobParamsChanged117,
  keepInMemory,
  type Named,
} from '#voice/transcribe/jobs'

/** What somebody has heard in a piece. `isSilent`: they listened, and nobody speaks; otherwise no text is a failure. */
export interface Heard {
  text: string
  isSilent?: boolean
}

export interface Legs {
  /** On this device. It may throw. */
  local?(samples: Float32Array, chunkSeconds: number): Promise<Heard>
  /** Given one piece as a WAV file in Base64, never the whole recording. */
  remote?(wav: string, type: string, index: number, language: string): Promise<Heard>
}

export interface TranscribeOptions {
  /** Tells the recording apart, so that it is written down only once. Null for one that nobody brings again. */
  file: Named | null
  chunkSeconds: number
  language: string
  route: string
  legs: Legs
  signal?: AbortSignal | undefined
  /** How many pieces are done, and of how many. */
  tell?(done: number, total: number): void
}

export interface Transcription {
  /** Empty unless all of it is there. */
  text: string
  complete: boolean
  via: 'local' | 'remote' | 'reused' | 'none'
  boundaries: Boundary[]
  chunks: number
  /** "locked": another page is writing it down at this moment. */
  error?: 'no-audio' | 'locked' | 'incomplete'
}

const PREFLIGHT_BUDGET_BYTES117 = 512 * 1024 * 1024
/** As it was decoded, as one channel, and as the model takes it. */
const copies = 3

/** Whether speech of that many seconds fits into the memory. However small its file is, it has to be unpacked. */
export function preflightTranscribe117(seconds: number): { ok: true } | { ok: false; reason: string; error: string } {
  if (!(seconds > 0)) {
    const error = 'I could not tell how long that audio is, so I did not start transcribing it.'
    return { ok: false, reason: 'unknown-duration', error }
  }
  const bytes = Math.ceil(seconds * speechRate) * Float32Array.BYTES_PER_ELEMENT * copies
  if (bytes > PREFLIGHT_BUDGET_BYTES117) {
    const error = `That audio is about ${Math.round(seconds / 60)} minutes long — decoding it would need about ${Math.round(bytes / 1_048_576)} MB, past what this device can hold. Split it into shorter pieces and send them one at a time.`
    return { ok: false, reason: 'too-large', error }
  }
  if (typeof OfflineAudioContext === 'undefined') {
    const error = 'This device cannot decode audio, so I cannot transcribe it here.'
    return { ok: false, reason: 'no-audio-context', error }
  }
  return { ok: true }
}

const routes = ['auto', 'local', 'groq', 'gemini']

export function resolveRoute117(route: string): string {
  const lower = route.toLowerCase()
  return routes.includes(lower) ? lower : 'auto'
}

/** Empty where whoever listens finds out. */
export function transcribeLanguage117(setting: string): string {
  const language = setting.trim().toLowerCase()
  return language === 'auto' ? '' : language
}

/** Models that run out of memory take shorter pieces. */
const shortest = 15

/** Writes down what is said, piece by piece. A part of it never passes for the whole, and what is done is kept. */
export async function transcribeChunked117(
  samples: Float32Array,
  durationSec: number,
  options: TranscribeOptions,
): Promise<Transcription> {
  const file = options.file ?? { name: newId('now-'), size: 0, lastModified: 0 }
  const params: JobParams = {
    durationSec,
    chunkSeconds: chunkLength(options.chunkSeconds),
    language: transcribeLanguage117(options.language),
    route: resolveRoute117(options.route),
  }
  const chunks = chunkSamples117(samples, params.chunkSeconds)
  const nothing: Transcription = { text: '', complete: false, via: 'none', boundaries: [], chunks: chunks.length }
  if (chunks.length === 0) return { ...nothing, error: 'no-audio' }
  const former = jobGet117(file)
  const job = former && !jobParamsChanged117(former, params) ? former : null
  if (job?.isComplete) {
    return { text: job.text, complete: true, via: 'reused', boundaries: job.boundaries, chunks: chunks.length }
  }
  const owner = newId('t117-')
  if (former && !jobLockAcquire117(file, owner)) return { ...nothing, error: 'locked' }
  if (!options.file) keepInMemory(file, params)
  else if (!job) jobCreate117(file, params)
  jobLockAcquire117(file, owner)
  const release = () => (options.file ? jobLockRelease117(file, owner) : forgetJob(file))
  // Whoever loads the page anew goes on at once.
  addEventListener('pagehide', release)
  try {
    return await listen(samples, params, owner, { ...options, file })
  } finally {
    removeEventListener('pagehide', release)
    release()
  }
}

async function listen(
  samples: Float32Array,
  params: JobParams,
  owner: string,
  options: TranscribeOptions & { file: Named },
): Promise<Transcription> {
  const { file, signal, tell } = options
  const { chunkSeconds } = params
  const chunks = chunkSamples117(samples, chunkSeconds)
  const done = new Set(jobGet117(file)?.chunks.map(({ index }) => index))
  let via: Transcription['via'] = 'none'
  for (const chunk of chunks) {
    if (done.has(chunk.index)) continue
    signal?.throwIfAborted()
    tell?.(done.size, chunks.length)
    const heard = isQuiet(chunk) ? { text: '' } : await hear(chunk, params, options)
    signal?.throwIfAborted()
    if (heard === 'no memory') {
      const shorter = { ...params, chunkSeconds: shortest }
      jobCreate117(file, shorter)
      jobLockAcquire117(file, owner)
      return listen(samples, shorter, owner, options)
    }
    if (!heard) continue
    if ('via' in heard) via = heard.via
    jobCommitChunk117(file, chunk.index, heard.text, owner)
    done.add(chunk.index)
  }
  const whole = jobComplete117(file, chunks.length)
  if (!whole) return { text: '', complete: false, via, boundaries: [], chunks: chunks.length, error: 'incomplete' }
  return { text: whole.text, complete: true, via, boundaries: whole.boundaries, chunks: chunks.length }
}

/** Speech models make up a sentence where there is nothing at all. */
function isQuiet({ samples }: Chunk): boolean {
  return samples.every((sample) => Math.abs(sample) < 0.001)
}

/** Null when nobody could listen. */
async function hear(
  { samples, index }: Chunk,
  { route, chunkSeconds, language }: JobParams,
  { legs }: TranscribeOptions,
): Promise<{ text: string; via: 'local' | 'remote' } | 'no memory' | null> {
  const ways = {
    local: route !== 'groq' && route !== 'gemini' && legs.local && (() => legs.local!(samples, chunkSeconds)),
    remote:
      route !== 'local' &&
      legs.remote &&
      (() => legs.remote!(base64Of(speechWav(samples)), 'audio/wav', index, language)),
  }
  let isSilent = false
  for (const via of ['local', 'remote'] as const) {
    const ask = ways[via]
    if (!ask) continue
    try {
      const heard = await ask()
      const text = heard.text.trim()
      if (text) return { text, via }
      isSilent ||= heard.isSilent === true
    } catch (error) {
      const isMemory = /out of memory|\boom\b|allocation failed/i.test(messageOf(error))
      if (isMemory && chunkSeconds > shortest) return 'no memory'
    }
  }
  return isSilent ? { text: '', via: 'remote' } : null
}
