import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { readyToSay } from '#core/says'
import { openChat, state } from '#core/state'
import { wholeChat } from '#core/whole-chats'
import { neverTwice } from '#rules/never-twice'
import { cut } from '#rules/text'
import { scheduleSays } from '#schedule/says'
import {
  RETRY_DELAYS117,
  retryDue117,
  retryFinish117,
  retryOutcomeLine117,
  type SpeechRetry,
  scheduleRetry117,
} from '#schedule/speech-retries'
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

/** Browsers keep quiet until the user has touched the page. */
function playClip(url: string): Promise<void> {
  return new Audio(url).play().catch(() => undefined)
}

/** Tries again what could not be spoken. The chat hears of it once: when it has worked, or won't be tried again. */
export const processTtsRetries117: () => Promise<void> = neverTwice(async () => {
  if (isLive43()) return
  for (const job of retryDue117()) await guard('Trying again to speak', () => retry(job), undefined)
})

async function retry(job: SpeechRetry): Promise<void> {
  const isDone = await attempt(job)
  const isLast = job.attempt + 1 >= RETRY_DELAYS117.length
  if (!isDone && !isLast) return void scheduleRetry117({ ...job, attempt: job.attempt + 1 })
  retryFinish117(job.id)
  const what = job.kind === 'podcast' ? 'The episode is ready.' : `“${cut(job.text, 120)}”`
  const chat: Chat | null = (await wholeChat(job.chatId)) ?? openChat()
  const heard = isDone && job.episodeId ? { episode117: job.episodeId } : {}
  const line = `${retryOutcomeLine117(job, isDone)}${isDone ? ` ${what}` : ''}`
  if (!chat) return
  await readyToSay(chat)
  await postAssistant20(chat, scheduleSays(chat).retell('aloud', line), heard)
}

async function attempt({ kind, episodeId, text, voice, language }: SpeechRetry): Promise<boolean> {
  if (kind === 'podcast') {
    const { podcastRenderEpisode117 } = await import('#voice/podcast/speak-episode')
    return (await podcastRenderEpisode117(episodeId, true)).ok
  }
  const url = await late.ttsServer20(text, voice, language)
  if (url) void playClip(url)
  return Boolean(url)
}
