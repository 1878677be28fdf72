import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { relayHeaders65 } from '#relay/headers'
import { bytesOf } from '#rules/media/base64'
import { recordOf } from '#rules/record'
import { cut, textOf } from '#rules/text'
import type { TextToSay } from '#rules/wire/model-routes'
import { PATIENCE } from '#rules/wire/patience'
import { gateSpeechLanguage117, ttsCacheKey117 } from '#voice/speech/languages'

const longest = 4000
const most = 21

/** Addresses of clips in this page, the oldest first. */
const ttsCache20 = new Map<string, string>()
/** What is asked for twice at the same time, as when it is fetched ahead, is made once. */
const underWay = new Map<string, Promise<string | null>>()

/**
 * A clip of the text in one of the relay's voices, by an address in this page that lasts until twenty others have come.
 * Null for any failure: the caller knows what to do instead.
 */
export async function ttsServer20(
  text: string,
  voice: string = 'Kore',
  language: string = '',
  patience: number = PATIENCE.page.speech,
): Promise<string | null> {
  const said = cut(textOf(text).trim(), longest)
  const gate = gateSpeechLanguage117(language)
  if (!said || !gate.ok) return null
  const key = ttsCacheKey117(voice, gate.code, said)
  const kept = ttsCache20.get(key)
  if (kept) return kept
  const making =
    underWay.get(key) ??
    fetchClip(said, voice || 'Kore', gate.code, patience)
      .then((clip) => (clip ? keep(key, clip) : null))
      .catch(() => null)
      .finally(() => underWay.delete(key))
  underWay.set(key, making)
  return making
}

async function fetchClip(text: string, voice: string, language: string, patience: number): Promise<Blob | null> {
  const body: TextToSay = { text, purpose: 'chat', voice, ...(language && { language }) }
  const asked = fetch(`${RELAY65}/tts`, {
    method: 'POST',
    headers: relayHeaders65({ 'Content-Type': 'application/json' }),
    body: JSON.stringify(body),
  })
  const answer = await withTimeout(asked, patience)
  if (!answer.ok) return null
  const { ok, audio, mime } = recordOf(await answer.json())
  return ok === true && audio ? new Blob([bytesOf(textOf(audio))], { type: textOf(mime) || 'audio/wav' }) : null
}

function keep(key: string, clip: Blob): string {
  const [oldest] = ttsCache20.keys()
  if (ttsCache20.size >= most && oldest !== undefined) forget(oldest)
  const address = URL.createObjectURL(clip)
  ttsCache20.set(key, address)
  return address
}

function forget(key: string): void {
  URL.revokeObjectURL(ttsCache20.get(key) ?? '')
  ttsCache20.delete(key)
}

/** For a clip that isn't what it should be: the next one who asks gets a new one. */
export function dropClip(address: string): void {
  for (const [key, kept] of ttsCache20) if (kept === address) forget(key)
}
