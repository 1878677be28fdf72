import { state as fleet } from '#relay/nodes'
import { ttsBridge20, ttsGetVoices20 } from '#voice/read-aloud/device-voices'
import type { Engine } from '#voice/speech/speak'

/** Whether one speaks that the user has set up, and not the voice that comes along. */
export function hasSpeechServer(): boolean {
  return Object.values(fleet.health).some(({ providers }) => providers?.ownSpeech === true)
}

/** The voice that comes along speaks English well. For any other language, the device's own is the better one. */
export function enginesFor(language: string): Engine[] {
  if (ttsBridge20()) return ['app', 'clip', 'device']
  const hasOwn = ttsGetVoices20().length > 0 && languageSupported105(language)
  return hasOwn && !hasSpeechServer() && language !== 'en' ? ['device', 'clip'] : ['clip', 'device']
}

/** Whether this device can speak it. One that doesn't tell its voices gets the benefit of the doubt. */
export function languageSupported105(lang: string): boolean {
  const voices = ttsGetVoices20()
  const wanted = lang.slice(0, 2).toLowerCase()
  return voices.length === 0 || voices.some((voice) => voice.lang.slice(0, 2).toLowerCase() === wanted)
}
