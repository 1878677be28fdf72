import { safely } from '#rules/text'

/** The one format at every border, so that no provider assumes its own. */
export const AUDIO_FORMAT = {
  stt: { sampleRate: 16000, channels: 1, encoding: 'webm/opus', maxSeconds: 30, maxBytes: 200_000 },
  tts: { sampleRate: 24000, channels: 1, encoding: 'pcm' },
} as const

export interface PcmFormat {
  sampleRate?: number
  /** 1 when absent. */
  channels?: number
  /** 16 when absent. */
  bitsPerSample?: number
}

/** 0 for anything that has no duration. */
export function pcmDurationMs(bytes: number, format: PcmFormat): number {
  const bytesPerSecond = ((format?.sampleRate || 0) * (format?.channels || 1) * (format?.bitsPerSample || 16)) / 8
  const duration = Math.round((bytes / bytesPerSecond) * 1000)
  return Number.isFinite(duration) ? duration : 0
}

export type WavInfo =
  | {
      ok: true
      sampleRate: number
      channels: number
      bitsPerSample: number
      /** The header's own code; 1 is PCM. */
      audioFormat: number
      durationMs: number | null
      /** The bytes end before the sound begins. */
      partial: boolean
    }
  | { ok: false; reason: 'not-wav' | 'no-fmt-chunk' | 'unreadable' }

/** Reads the header; the beginning of the file is enough. */
export function wavInfo(bytes: ArrayLike<number>): WavInfo {
  return safely(() => readWav(bytes), { ok: false, reason: 'unreadable' })
}

function readWav(bytes: ArrayLike<number>): WavInfo {
  const byte = (at: number) => bytes[at] ?? 0
  const name = (at: number) => String.fromCharCode(byte(at), byte(at + 1), byte(at + 2), byte(at + 3))
  const short = (at: number) => byte(at) + byte(at + 1) * 0x100
  const long = (at: number) => short(at) + short(at + 2) * 0x10000

  if (bytes.length < 12 || name(0) !== 'RIFF' || name(8) !== 'WAVE') return { ok: false, reason: 'not-wav' }
  let format: (Required<PcmFormat> & { audioFormat: number }) | undefined
  let dataSize: number | undefined
  for (let at = 12; at + 8 <= bytes.length; ) {
    const size = long(at + 4)
    if (size >= 2 ** 31) break
    if (name(at) === 'fmt ' && size >= 16) {
      format = {
        sampleRate: long(at + 12),
        channels: short(at + 10),
        bitsPerSample: short(at + 22),
        audioFormat: short(at + 8),
      }
    }
    if (name(at) === 'data') dataSize = size
    at += 8 + size + (size % 2)
  }
  if (!format) return { ok: false, reason: 'no-fmt-chunk' }
  const partial = dataSize === undefined
  return { ok: true, ...format, durationMs: partial ? null : pcmDurationMs(dataSize!, format), partial }
}

/** Keeps the language from jumping about: another one needs a sure detection on enough text. */
export function acceptLanguage(current: string, detected: string, confidence: number, textLength: number): string {
  if (!detected || typeof detected !== 'string') return current
  return !current || (confidence >= 0.65 && textLength >= 12) ? detected : current
}

export interface Voice {
  lang: string
  default: boolean
}

/** One for each page: scanning all voices at every sentence would be too slow. */
export interface VoiceMemory {
  last?: { wanted: string; count: number; voice: Voice; at: number }
}

const VOICE_MEMORY_MS = 5000

export function pickTtsVoice<V extends Voice>(
  voices: readonly V[],
  language: string,
  now: number,
  memory: VoiceMemory,
): V | null {
  return safely(() => {
    const wanted = languageCode(language)
    const last = memory.last
    const age = now - (last?.at ?? 0)
    if (last?.wanted === wanted && last.count === voices.length && age >= 0 && age < VOICE_MEMORY_MS)
      return last.voice as V
    const spoken = (voice: V) => languageCode(voice.lang)
    const voice =
      voices.find((candidate) => spoken(candidate) === wanted) ??
      (wanted ? voices.find((candidate) => primary(spoken(candidate)) === primary(wanted)) : undefined) ??
      voices.find((candidate) => candidate.default) ??
      voices[0]
    if (!voice) return null
    memory.last = { wanted, count: voices.length, voice, at: now }
    return voice
  }, null)
}

function languageCode(language?: string): string {
  return (language ?? '').toLowerCase().replaceAll('_', '-')
}

function primary(code: string): string | undefined {
  return code.split('-', 1)[0]
}

/** The loudness of raw samples. Measured after a gain stage, a silent microphone would look loud. */
export function micRms(samples: ArrayLike<number>): number {
  return safely(() => {
    let sum = 0
    for (let index = 0; index < samples.length; index += 1) sum += samples[index]! ** 2
    return Math.sqrt(sum / samples.length) || 0
  }, 0)
}
