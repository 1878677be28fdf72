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
  /** It takes a server that is connected rightly. */
  needsServer?: true
  /** Of the service that was asked last, in its own word. */
  why?: string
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
export async function transcribeMediaAudio65(
  file: File,
  signal?: AbortSignal,
  tell?: (stage: string) => void,
): Promise<Transcript> {
  // Unpacked, three hours take more memory than a tab has, so the length is asked for first.
  const told = await lengthOf(file)
  const refused = told > 0 && (await refusal(told))
  return refused ? { ...none, error: refused } : transcribe(file, { file, tell }, signal)
}

/** The same for what was recorded here just now. Nobody brings it a second time, so nothing of it is kept. */
export function transcribeRecording(sound: Blob | DecodedSound, signal?: AbortSignal): Promise<Transcript> {
  return transcribe(sound, { file: null }, signal)
}

async function transcribe(
  sound: Blob | DecodedSound,
  { file, tell }: { file: File | null; tell?: ((stage: string) => void) | undefined },
  signal?: AbortSignal,
): Promise<Transcript> {
  const speech = late.Transcribe117
  const relay = new OverRelay(late.__vexoraTranscribeRoute117() || 'auto', signal, file ? sameAgain : keptMeanwhile)
  try {
    const { samples, duration } = sound instanceof Blob ? await audioFileToMono16k65(sound) : sound
    const error = await refusal(duration)
    if (error) return { ...none, error }
    signal?.throwIfAborted()
    const result = await speech.transcribeChunked117(samples, duration, {
      file,
      chunkSeconds: late.__vexoraTranscribeChunk117() || 30,
      language: late.__vexoraSpeechLanguage117(),
      route: relay.route,
      legs: {
        remote: (wav, type, _place, language) => relay.listen(wav, type, language),
        ...(late.hearsOnDevice(relay.route) && { local: late.transcribeSamplesLocal117 }),
      },
      signal: relay.signal,
      tell: (done, total) => total > 1 && tell?.(`Listening… ${Math.round((done / total) * 100)}%`),
    })
    const { complete, text, via } = result
    if (complete) return { text, failed: false, via }
    // Another tab goes on with it; of anything else the user has to know why.
    const isUnderWay = result.error === 'locked'
    return { ...none, incomplete117: true, via, ...(!isUnderWay && relay.failure()) }
  } catch {
    signal?.throwIfAborted()
    return relay.signal.aborted ? { ...none, incomplete117: true, ...relay.failure() } : none
  }
}

async function refusal(seconds: number): Promise<string> {
  const answer = await late.Transcribe117.preflightTranscribe117(seconds)
  return answer.ok ? '' : answer.error
}

const sameAgain = 'Attach the file again later: it goes on where it stopped.'
const keptMeanwhile = 'What you said is kept, and written down as soon as it does.'

/** What the user can do about it. */
const reasons: Readonly<Record<string, string>> = {
  'groq-no-key':
    "I can't listen to recordings yet: that takes a server that turns speech into text. Connect one under Settings → Voice.",
  'groq-bad-key':
    "The speech-to-text service doesn't accept its key. Connect it anew under Settings → Voice, then try again.",
  'groq-error':
    'The speech-to-text service refused this. Look under Settings → Voice whether its address and model are right.',
}
/** More pieces would only cost time. */
const isFinal = /no-key|bad-key|error|timeout/

/** The services that the relay knows. Who has failed twice isn't sent all the rest of a long recording. */
class OverRelay {
  readonly signal: AbortSignal
  private readonly enough = new AbortController()
  private why = ''
  private failures = 0

  constructor(
    readonly route: string,
    stop: AbortSignal | undefined,
    /** What becomes of a recording that nobody has answered for. */
    private readonly later: string,
  ) {
    this.signal = stop ? AbortSignal.any([stop, this.enough.signal]) : this.enough.signal
  }

  async listen(wav: string, type: string, language: string): Promise<{ text: string; isSilent: boolean }> {
    const { text, why } =
      this.route === 'groq'
        ? await late.transcribeAudioGroq65(wav, type, language, this.signal)
        : await late.transcribeAudioRelay65(wav, type, language, this.route === 'gemini', this.signal)
    const isSilent = !text && why === 'groq-empty'
    this.failures = text || isSilent ? 0 : this.failures + 1
    if (this.failures > 0) this.why = why
    if (this.failures > 1 || (this.failures > 0 && isFinal.test(why))) this.enough.abort()
    return { text, isSilent }
  }

  failure(): Pick<Transcript, 'why' | 'error' | 'needsServer'> {
    const error =
      this.route === 'local'
        ? "Recordings are to stay on this device, and it can't write them down by itself yet."
        : (reasons[this.why] ?? `The speech-to-text service doesn't answer. ${this.later}`)
    const needsServer = this.route !== 'local' && this.why in reasons
    return { why: this.why, error, ...(needsServer && { needsServer }) }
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
