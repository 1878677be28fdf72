import { hasVoice, levelOf, SpeechMeter } from '#voice/call/meter'
import worklet from './microphone-worklet.ts?worker&url'

type MicFailure = 'no-api' | 'denied' | 'no-device' | 'busy' | 'failed'

/** The ears of a call, open from its beginning to its end. */
export const microphone = {
  stream: null as MediaStream | null,
  context: null as AudioContext | null,
  meter: new SpeechMeter(),
  micFailWhy72: '' as MicFailure | '',
  /** In the browser's own words. The user never sees them. */
  micFailDetail72: '',
  /** It can't be had at the moment, so a press on its button tries again. */
  micFailed72: false,
  /** Called ten times a second, with a tenth of a second each. */
  hears: (_piece: Float32Array<ArrayBuffer>, _isSpeech: boolean): void => {},
  lost: (): void => {},
}

/** Samples a second, of one channel: what speech recognition takes. */
export const rate = 16_000

const kinds: Readonly<Record<string, MicFailure>> = {
  NotAllowedError: 'denied',
  SecurityError: 'denied',
  NotFoundError: 'no-device',
  OverconstrainedError: 'no-device',
  NotReadableError: 'busy',
  AbortError: 'busy',
}

/** Ends with the call, also for a microphone that the user is still being asked for. */
let closing = new AbortController()

export async function openMicStream43(): Promise<MediaStream | null> {
  if (microphone.stream) return microphone.stream
  if (!navigator.mediaDevices?.getUserMedia) return micFails('no-api')
  const { signal } = closing
  let ears: Ears | null = null
  try {
    // It takes a moment, and whoever speaks at once is to be heard from the first word on.
    ears = await getReady(rate)
    signal.throwIfAborted()
    // What the call says itself is taken out of what is heard.
    const stream = await navigator.mediaDevices.getUserMedia({ audio: { echoCancellation: true } })
    // Whoever has asked twice is given two.
    if (signal.aborted || microphone.stream) {
      release(stream)
      void ears.context.close()
      return signal.aborted ? null : microphone.stream
    }
    microphone.stream = stream
    // The user may take the permission back, or pull the plug.
    for (const track of stream.getTracks()) track.addEventListener('ended', () => lose(stream))
    Object.assign(microphone, { micFailWhy72: '', micFailDetail72: '', micFailed72: false })
    await listenTo(stream, ears)
    return microphone.stream
  } catch (error) {
    void ears?.context.close().catch(() => undefined)
    if (signal.aborted) return null
    const { name = '', message = '' } = error as Partial<Error>
    closeMicStream43()
    return micFails(kinds[name] ?? 'failed', name ? `${name}: ${message}` : message)
  }
}

export function micFails(why: MicFailure, detail: string = ''): null {
  Object.assign(microphone, { micFailWhy72: why, micFailDetail72: detail, micFailed72: true })
  return null
}

interface Ears {
  context: AudioContext
  node: AudioWorkletNode
}

async function getReady(sampleRate?: number): Promise<Ears> {
  const context = new AudioContext({ ...(sampleRate && { sampleRate }) })
  await context.audioWorklet.addModule(worklet)
  const node = new AudioWorkletNode(context, 'microphone', { channelCount: 1, channelCountMode: 'explicit' })
  // Some browsers ask only those that lead somewhere. It adds no sound.
  node.connect(context.destination)
  void context.resume()
  return { context, node }
}

async function listenTo(stream: MediaStream, { context, node }: Ears): Promise<void> {
  microphone.context = context
  microphone.meter = new SpeechMeter()
  node.port.onmessage = ({ data }: MessageEvent<Float32Array<ArrayBuffer>>) => {
    if (microphone.stream !== stream) return
    const piece = atRate(data)
    microphone.hears(piece, microphone.meter.hear(levelOf(piece), hasVoice(piece)))
  }
  try {
    context.createMediaStreamSource(stream).connect(node)
  } catch (error) {
    // Firefox gives the sound of a microphone only in its own rate.
    if (context.sampleRate !== rate) throw error
    void context.close()
    const ears = await getReady()
    // It may have been closed meanwhile.
    if (microphone.stream === stream) await listenTo(stream, ears)
    else void ears.context.close()
  }
}

/** A tenth of a second, in whatever rate it was heard. */
function atRate(piece: Float32Array<ArrayBuffer>): Float32Array<ArrayBuffer> {
  const step = piece.length / (rate / 10)
  if (step === 1) return piece
  return Float32Array.from({ length: rate / 10 }, (_, place) => {
    const part = piece.subarray(Math.floor(place * step), Math.floor((place + 1) * step))
    return part.reduce((sum, sample) => sum + sample, 0) / part.length
  })
}

function lose(stream: MediaStream): void {
  if (microphone.stream !== stream) return
  closeMicStream43()
  micFails('busy', 'The track has ended')
  microphone.lost()
}

export function closeMicStream43(): void {
  const { stream, context } = microphone
  closing.abort()
  closing = new AbortController()
  microphone.stream = null
  microphone.context = null
  release(stream)
  void context?.close().catch(() => undefined)
}

function release(stream: MediaStream | null): void {
  for (const track of stream?.getTracks() ?? []) track.stop()
}

const lines: Readonly<Record<MicFailure, string>> = {
  denied: 'The microphone is blocked — allow it in the browser’s site settings and try again.',
  'no-device': 'No microphone was found on this device — type in the call box instead.',
  busy: 'The microphone is busy with another app — close it and tap the mic to try again.',
  'no-api': 'This browser cannot open the microphone — type in the call box instead.',
  failed: 'The microphone had a problem — type in the call box instead.',
}

/** The Android app has its page from an address of its own. */
export const isInApp = (): boolean => 'VexoraAndroid' in window

export function micFailText72(): string {
  const why = microphone.micFailWhy72 || 'failed'
  if (why === 'denied' && isInApp()) return 'The microphone is blocked — allow it in the app settings and try again.'
  if (why === 'no-api' && !isSecureContext) {
    return 'Browsers give the microphone only to addresses with https, and to localhost — open Vexora there, or type here.'
  }
  return lines[why]
}
