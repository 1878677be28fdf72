import { late } from '#core/late'

/** Sound as speech recognition takes it: one channel with 16,000 samples a second. */
export interface DecodedSound {
  samples: Float32Array<ArrayBuffer>
  /** In seconds. */
  duration: number
}

export interface Transcript {
  /** Empty when there is none. */
  text: string
  failed: boolean
  via: 'local' | 'remote' | 'reused' | 'none'
  /** It could not be finished, so nothing of it is passed off as the whole. */
  incomplete117?: true
  /** For the user. */
  error?: string
}

const rate = 16_000

/** Mixes all channels into one. Rejects for what this browser can't play. */
export async function audioFileToMono16k65(file: Blob): Promise<DecodedSound> {
  // Browsers allow only a few players at once, and this one never plays.
  const decoder = new OfflineAudioContext(1, 1, rate)
  const decoded = await decoder.decodeAudioData(await file.arrayBuffer())
  const { duration } = decoded
  const mixer = new OfflineAudioContext(1, Math.max(1, Math.ceil(duration * rate)), rate)
  const source = new AudioBufferSourceNode(mixer, { buffer: decoded })
  source.connect(mixer.destination)
  source.start()
  return { samples: (await mixer.startRendering()).getChannelData(0), duration }
}

const none: Transcript = { text: '', failed: true, via: 'none' }

/** What is said in a file. It never fails, and only a finished transcript counts as one. */
export async function transcribeMediaAudio65(file: File, signal?: AbortSignal): Promise<Transcript> {
  const speech = late.Transcribe117
  if (!speech) return none
  try {
    // Unpacked, three hours take more memory than a tab has, so the length is asked for first.
    const told = await lengthOf(file)
    const refused = told > 0 && refusal(told)
    if (refused) return { ...none, error: refused }
    const { samples, duration } = await audioFileToMono16k65(file)
    const error = refusal(duration)
    if (error) return { ...none, error }
    signal?.throwIfAborted()
    const route = late.__vexoraTranscribeRoute117?.() || 'auto'
    const result = await speech.transcribeChunked117(samples, duration, {
      file,
      chunkSeconds: late.__vexoraTranscribeChunk117?.() || 30,
      language: late.__vexoraSpeechLanguage117?.() ?? '',
      route,
      legs: {
        local: speech.transcribeSamplesLocal117,
        remote: async (wav, type, _place, language) => ({ text: (await overRelay(route, wav, type, language)) ?? '' }),
      },
    })
    if (!result?.complete) return { ...none, incomplete117: true, via: result?.via ?? 'none' }
    return { text: result.text, failed: false, via: result.via ?? 'local' }
  } catch {
    signal?.throwIfAborted()
    return none
  }
}

function refusal(seconds: number): string {
  const answer = late.Transcribe117?.preflightTranscribe117?.(seconds)
  return answer && !answer.ok ? answer.error : ''
}

async function overRelay(route: string, wav: string, type: string, language: string): Promise<string | undefined> {
  const answer =
    route === 'groq'
      ? await late.transcribeAudioGroq65?.(wav, type, language)
      : await late.transcribeAudioRelay65?.(wav, type, language, route === 'gemini')
  return answer?.text
}

const shortClip = { chunkSeconds: 30, patienceMs: 120_000 }

/** What is said in a short clip, as far as this device can tell by itself. */
export async function transcribeAudioFile(file: File): Promise<string> {
  const listen = late.Transcribe117?.transcribeSamplesLocal117
  if (!listen) return ''
  try {
    const { samples } = await audioFileToMono16k65(file)
    const limit = new Promise<null>((enough) => setTimeout(enough, shortClip.patienceMs, null))
    return (await Promise.race([listen(samples, shortClip.chunkSeconds), limit]))?.text.trim() ?? ''
  } catch {
    return ''
  }
}

const lengthMs = 5000

/** In seconds; 0 when the file doesn't tell. */
function lengthOf(file: Blob): Promise<number> {
  const address = URL.createObjectURL(file)
  const player = new Audio()
  player.preload = 'metadata'
  return new Promise<number>((resolve) => {
    setTimeout(resolve, lengthMs, 0)
    player.onloadedmetadata = () => resolve(Number.isFinite(player.duration) ? player.duration : 0)
    player.onerror = () => resolve(0)
    player.src = address
  }).finally(() => {
    player.removeAttribute('src')
    URL.revokeObjectURL(address)
  })
}
