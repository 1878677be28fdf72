import { DEVICE_HEARING } from '#core/config'
import { transcribeRecording } from '#files/transcripts'
import { state as fleet } from '#relay/nodes'
import { joined } from '#rules/media/joined'
import { cleanTranscript } from '#rules/media/voice-text'
import { speechRate, speechWav } from '#voice/transcribe/chunks'

export interface CallHeard {
  text: string
  /** Why there is none, for the user. Empty where nobody has spoken. */
  line: string
}

/** In milliseconds. A computer at home may need longer for what was said than it took to say it. */
const patience = { least: 20_000, perSecond: 2000 }

/** Writes down what was said in a call. It fails only when it is stopped. */
export async function hearCallWords(pieces: readonly Float32Array[], stop: AbortSignal): Promise<CallHeard> {
  const samples = joined(Float32Array, pieces)
  const duration = samples.length / speechRate
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), patience.least + duration * patience.perSecond)
  const late = new Promise<null>((end) => limit.signal.addEventListener('abort', () => end(null)))
  try {
    const heard = await Promise.race([
      transcribeRecording({ samples, duration }, AbortSignal.any([stop, limit.signal])),
      late,
    ])
    stop.throwIfAborted()
    if (heard && !heard.failed) return { text: cleanTranscript(heard.text), line: '' }
    return { text: '', line: lineNow(heard?.why) }
  } catch {
    stop.throwIfAborted()
    return { text: '', line: lineNow() }
  } finally {
    clearTimeout(timer)
  }
}

/** A file that every service and player takes. */
export function fileOf(pieces: readonly Float32Array[]): Blob {
  return new Blob([speechWav(joined(Float32Array, pieces))], { type: 'audio/wav' })
}

const has = (service: string) => Object.values(fleet.health).some(({ providers }) => providers?.[service] === true)

/** Anybody at all can turn speech into text. */
export const canWriteDown = (): boolean => Boolean(DEVICE_HEARING) || has('transcribe') || has('gemini')

/** Somebody else than the browser's own service listens, whom the user has chosen. */
export const hasOwnEars = (): boolean => has('ownTranscribe')

const lineNow = (why?: string) =>
  navigator.onLine ? lineFor(why) : 'No connection. What you said is kept, and answered once you are back.'

const lines: Readonly<Record<string, string>> = {
  'groq-no-key':
    'I could not hear that — the usual speech service is out of budget and the backup has no key yet. Please type it instead.',
  'both-down': 'I could not hear that — both speech services are down just now. Please type it instead.',
  'groq-rate-limited':
    'I could not hear that — the backup speech service is rate-limited just now. Please type it instead.',
  'groq-bad-key': 'I could not hear that — the backup speech service rejected its key. Please type it instead.',
  'gemini-down': 'I could not hear that — the usual speech service is down just now. Please type it instead.',
}

const noEars = 'I can’t hear you yet: that takes a server that turns speech into text. Connect one, or type here.'

export function lineFor(why: string = ''): string {
  if (why === 'groq-no-key' && !has('gemini')) return noEars
  if (!why) return 'I could not hear that clearly — try again.'
  return (
    lines[why] ??
    'I could not hear that — neither speech service returned a transcription just now. Please type it instead.'
  )
}

/** By whom alone speech may be written down, as the setting names them. Who isn't there could only fail. */
export const isListener = (route: string): boolean =>
  ({ local: Boolean(DEVICE_HEARING), groq: has('transcribe') && !hasOwnEars(), gemini: has('gemini') })[route] ?? true
