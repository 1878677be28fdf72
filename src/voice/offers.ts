import { addPieces, addPresses } from '#chats/messages/row-parts'
import { DEVICE_HEARING } from '#core/config'
import { offer, onFirstCall } from '#core/late'
import { state } from '#core/state'
import { icon } from '#kit/icons'
import { html } from '#kit/markup'
import { state as fleet } from '#relay/nodes'
import { voiceCallStyle } from '#voice/call/state'
import { isDictatedTo } from '#voice/dictation/now'

const voice = {
  /** Turns long speech into text, piece by piece, on this device or through the relay. */
  Transcribe117: onFirstCall(
    () => import('#voice/transcribe/transcribe'),
    'preflightTranscribe117',
    'transcribeChunked117',
  ),
  ...onFirstCall(() => import('#voice/transcribe/relay'), 'transcribeAudioGroq65', 'transcribeAudioRelay65'),
  ...onFirstCall(() => import('#voice/transcribe/server-form'), 'openEarsForm'),
  ...onFirstCall(() => import('#voice/speech/clip'), 'ttsServer20'),
  ...onFirstCall(() => import('#voice/read-aloud/read-aloud'), 'ttsToggle20'),
  ...onFirstCall(() => import('#voice/podcast/speak-episode'), 'podcastRenderEpisode117'),
  ...onFirstCall(() => import('#voice/transcribe/local-model'), 'transcribeSamplesLocal117'),
  /** What the relay had not confirmed when an episode was to be taken off, or a podcast to move. */
  async finishHosting(): Promise<void> {
    const isLeft = state.podcastCatalog117.series.some(
      ({ episodes, move117 }) => move117?.status === 'moving' || episodes.some((one) => one.removal117),
    )
    if (isLeft) await (await import('#voice/podcast/put-into-feed')).finishHosting()
  },
  hearsOnDevice,
  isDictatedTo,
  voiceCallStyle,
  /** The user's settings for it. */
  __vexoraTranscribeChunk117: () => state.transcribeChunk117,
  __vexoraSpeechLanguage117: () => state.speechLanguage117,
  __vexoraTranscribeRoute117: () => state.transcribeRoute117,
}
type Voice = typeof voice

declare module '#core/late' {
  interface Offers extends Voice {}
}

declare module '#core/records' {
  interface Message {
    /** An episode of a podcast that can be heard here. */
    episode117?: string
    /** What stands on its button. */
    listen?: string
  }
}

offer(voice)
addPieces({
  episode: ({ episode117, listen = 'Listen' }) =>
    episode117 &&
    html`<div class="recording" data-own><button type="button" class="button" data-hear-episode="${episode117}">${icon('speak')} ${listen}</button></div>`,
})
addPresses({
  'data-hear-episode': async ({ value, element }) =>
    (await import('#voice/podcast/player')).hearEpisode(value, element),
})

/** Whether the small model is asked: where the user wants that, or no server listens. */
function hearsOnDevice(route: string): boolean {
  if (!DEVICE_HEARING) return false
  const services = Object.values(fleet.health).map(({ providers }) => providers)
  return route === 'local' || !services.some((known) => known?.transcribe || known?.gemini)
}
