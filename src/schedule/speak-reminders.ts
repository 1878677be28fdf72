import { late } from '#core/late'
import { state } from '#core/state'
import { playClip } from '#schedule/speech-retries'
import { isLive43 } from '#voice/call/state'
import { gateSpeechLanguage117, previewDisclosure117 } from '#voice/speech/languages'
import { serverVoiceFor76 } from '#voice/voices'

export type Spoken =
  { ok: true; url: string; preview: boolean; disclosure: string } | { ok: false; skipped?: true; error?: string }

/** Reads aloud what stands in a chat already, so a failure changes nothing there. */
export async function speakDeliveryText117(
  text: string,
  { speak, voice }: { speak?: boolean; voice?: string } = {},
): Promise<Spoken> {
  // Whoever talks with it has no eyes for the screen.
  if (isLive43()) {
    ;(await import('#voice/call/talk')).tellInCall(text)
    return { ok: true, url: '', preview: false, disclosure: '' }
  }
  if (!speak && !state.speakDeliveries117) return { ok: false, skipped: true }
  const { ok, error, code, preview } = gateSpeechLanguage117(state.speechLanguage117)
  if (!ok) return { ok, error }
  const url = await late.ttsServer20(text, serverVoiceFor76(voice || state.voice76), code)
  if (!url) return { ok: false, error: 'tts-unavailable' }
  void playClip(url)
  return { ok: true, url, preview, disclosure: previewDisclosure117(code) }
}
