import { DEVICE_HEARING } from '#core/config'
import { offer, onFirstCall } from '#core/late'
import { state } from '#core/state'
import { state as fleet } from '#relay/nodes'
import { voiceCallStyle } from '#voice/call/state'
import { bindDictation105 } from '#voice/dictation/button'
import { isDictating, restOfDictation } from '#voice/dictation/now'

const voice = {
  /** Turns long speech into text, piece by piece, on this device or through the relay. */
  Transcribe117: onFirstCall(() => import('#voice/transcribe/run'), 'preflightTranscribe117', 'transcribeChunked117'),
  ...onFirstCall(() => import('#voice/transcribe/relay'), 'transcribeAudioGroq65', 'transcribeAudioRelay65'),
  ...onFirstCall(() => import('#voice/speech/clip'), 'ttsServer20'),
  ...onFirstCall(() => import('#voice/read-aloud/engine'), 'ttsToggle20'),
  bindDictation105,
  isDictating,
  restOfDictation,
  ...onFirstCall(() => import('#voice/transcribe/local-model'), 'transcribeSamplesLocal117'),
  hearsOnDevice,
  voiceCallStyle,
  /** The user's settings for it. */
  __vexoraTranscribeChunk117: () => state.transcribeChunk117,
  __vexoraSpeechLanguage117: () => state.speechLanguage117,
  __vexoraTranscribeRoute117: () => state.transcribeRoute117,
}
type Voice = typeof voice

declare module '#core/late' {
  interface Offers extends Voice {}

  interface Wishes {
    /** Renders an episode anew, for a retry that is counted elsewhere. */
    __vexoraPodcastRender117(episodeId: string): Promise<{ ok: boolean }>
  }
}

offer(voice)

/** Whether the small model is asked: where the user wants that, or no server listens. */
function hearsOnDevice(route: string): boolean {
  if (!DEVICE_HEARING) return false
  const services = Object.values(fleet.health).map(({ providers }) => providers)
  return route === 'local' || !services.some((known) => known?.transcribe || known?.gemini)
}
