import { offer, onFirstCall } from '#core/late'
import { state } from '#core/state'
import { ttsStop20 } from '#voice/read-aloud/reading'

const voice = {
  /** Turns long speech into text, piece by piece, on this device or through the relay. */
  Transcribe117: onFirstCall(() => import('#voice/transcribe/run'), 'preflightTranscribe117', 'transcribeChunked117'),
  ...onFirstCall(() => import('#voice/transcribe/relay'), 'transcribeAudioGroq65', 'transcribeAudioRelay65'),
  ...onFirstCall(() => import('#voice/speech/clip'), 'ttsServer20'),
  ...onFirstCall(() => import('#voice/read-aloud/engine'), 'ttsToggle20'),
  ttsStop20,
  /** The user's settings for it. */
  __vexoraTranscribeChunk117: () => state.transcribeChunk117,
  __vexoraSpeechLanguage117: () => state.speechLanguage117,
  __vexoraTranscribeRoute117: () => state.transcribeRoute117,
}
type Voice = typeof voice

declare module '#core/late' {
  interface Offers extends Voice {}

  interface Wishes {
    bindDictation105(): void
    wireMic20(): void
    /** Renders an episode anew, for a retry that is counted elsewhere. */
    __vexoraPodcastRender117(episodeId: string): Promise<{ ok: boolean }>
    /** How to speak in the call that is under way. */
    voiceCallStyle(): string
  }
}

offer(voice)
