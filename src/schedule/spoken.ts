/*
 * Turns text into a clip through the speech server and plays it, at once for a caller or later for
 * queued jobs that have come due. The caller gets the outcome back as a value and nothing is
 * posted, while a retry either schedules the job again with its attempt raised or finishes it and
 * posts one line in a chat. Both ways stand back during a live call. The language gate and the
 * user's setting are asked only the first time, since a job brings its own voice and language.
 */
import { postAssistant20 } from '#chats/post'
import { guard } from '#core/guard'
import { late } from '#core/late'
import type { Chat } from '#core/records'
import { openChat, state } from '#core/state'
import { wholeChat } from '#core/whole-chats'
import { latestTongue } from '#rules/language/languages'
import { phraseBook } from '#rules/language/phrase-book'
import { neverTwice } from '#rules/never-twice'
import { cut } from '#rules/text'
import {
  RETRY_DELAYS117,
  retryDue117,
  retryFinish117,
  retryOutcomeLine117,
  type SpeechRetry,
  scheduleRetry117,
} from '#schedule/speech-retries'
import { isLive43 } from '#voice/call/state'
import { serverVoiceFor76 } from '#voice/library'
import { gateSpeechLanguage117, previewDisclosure117 } from '#voice/speech/languages'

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
    // The empty url tells the caller that there is no clip to show, though the text was handed to
    // the call.
    return { ok: true, url: '', preview: false, disclosure: '' }
  }
  // `speak: true` gets past a setting that is off, but `speak: false` doesn't silence one that is
  // on. `skipped` sets this apart from a failure, which carries an error.
  if (!speak && !state.speakDeliveries117) return { ok: false, skipped: true }
  const { ok, error, code, preview } = gateSpeechLanguage117(state.speechLanguage117)
  if (!ok) return { ok, error }
  const url = await late.ttsServer20(text, serverVoiceFor76(voice || state.voice76), code)
  if (!url) return { ok: false, error: 'tts-unavailable' }
  // Not awaited, so `ok` means that a clip was made, not that it was heard.
  void playClip(url)
  return { ok: true, url, preview, disclosure: previewDisclosure117(code) }
}

/** Browsers keep quiet until the user has touched the page. */
function playClip(url: string): Promise<void> {
  // Callers drop this promise, so a refused play has to be caught here or it would surface as an
  // unhandled rejection.
  return new Audio(url).play().catch(() => undefined)
}

/** Tries again what could not be spoken. The chat hears of it once: when it has worked, or won't be tried again. */
export const processTtsRetries117: () => Promise<void> = neverTwice(async () => {
  // Nothing is counted as an attempt here, so a call uses up none of a job's tries.
  if (isLive43()) return
  for (const job of retryDue117()) await guard('Trying again to speak', () => retry(job), undefined)
})

async function retry(job: SpeechRetry): Promise<void> {
  const isDone = await attempt(job)
  // `attempt` counts the retries already behind this one. With four delays, 2 gives 3 and leaves
  // another try, while 3 gives 4 and makes this the last.
  const isLast = job.attempt + 1 >= RETRY_DELAYS117.length
  if (!isDone && !isLast) return void scheduleRetry117({ ...job, attempt: job.attempt + 1 })
  // Finished before anything is posted, so a chat that can't be loaded or written to doesn't keep
  // the job open.
  retryFinish117(job.id)
  const what = job.kind === 'podcast' ? 'The episode is ready.' : `“${cut(job.text, 120)}”`
  // When the job's own chat can't be had, the open one hears of it. With neither, the job ends
  // without a word.
  const chat: Chat | null = (await wholeChat(job.chatId)) ?? openChat()
  const heard = isDone && job.episodeId ? { episode117: job.episodeId } : {}
  const line = `${retryOutcomeLine117(job, isDone)}${isDone ? ` ${what}` : ''}`
  if (chat) await postAssistant20(chat, lineIn(latestTongue(chat.messages) ?? '', line), heard)
}

/**
 * The first column has to match the line that `retry` puts together, down to the single space
 * before the episode sentence. `<1>` takes the quoted text.
 */
const lineIn = phraseBook(`
It worked on retry — the episode render came through. The episode is ready. | Beim neuen Versuch hat es geklappt: Die Folge ist fertig. | Al reintentarlo ha funcionado: el episodio está listo. | Le nouvel essai a réussi : l'épisode est prêt. | Riprovando ha funzionato: l’episodio è pronto. | Na nova tentativa funcionou: o episódio está pronto. | 重试成功：这一集已经完成。
It worked on retry — reading that aloud came through. <1> | Beim neuen Versuch ließ es sich vorlesen: <1> | Al reintentarlo se ha podido leer en voz alta: <1> | Le nouvel essai a pu être lu à voix haute : <1> | Riprovando è stato letto ad alta voce: <1> | Na nova tentativa foi lido em voz alta: <1> | 重试后已朗读：<1>
I tried the episode render four times over the hour and it still did not come through. It will not retry again on its own. | Die Folge ließ sich in einer Stunde viermal nicht aufnehmen. Von selbst versuche ich es nicht weiter. | El episodio no se ha podido grabar en cuatro intentos durante una hora. Ya no lo intentaré por mi cuenta. | L'épisode n'a pas pu être enregistré en quatre essais sur une heure. Je ne réessaierai plus de moi-même. | L’episodio non si è potuto registrare in quattro tentativi in un’ora. Non riproverò da solo. | O episódio não pôde ser gravado em quatro tentativas ao longo de uma hora. Não vou tentar de novo por conta própria. | 一小时内试了四次，这一集仍未录成。我不会再自动重试。
I tried reading that aloud four times over the hour and it still did not come through. It will not retry again on its own. | Das ließ sich in einer Stunde viermal nicht vorlesen. Von selbst versuche ich es nicht weiter. | No se ha podido leer en voz alta en cuatro intentos durante una hora. Ya no lo intentaré por mi cuenta. | La lecture à voix haute a échoué quatre fois en une heure. Je ne réessaierai plus de moi-même. | Non si è potuto leggere ad alta voce in quattro tentativi in un’ora. Non riproverò da solo. | Não foi possível ler em voz alta em quatro tentativas ao longo de uma hora. Não vou tentar de novo por conta própria. | 一小时内试了四次，仍未能朗读。我不会再自动重试。
`)

async function attempt({ kind, episodeId, text, voice, language }: SpeechRetry): Promise<boolean> {
  if (kind === 'podcast') {
    const { podcastRenderEpisode117 } = await import('#voice/podcast/render')
    return (await podcastRenderEpisode117(episodeId, true)).ok
  }
  const url = await late.ttsServer20(text, voice, language)
  if (url) void playClip(url)
  // A clip counts as success even when the browser won't play it.
  return Boolean(url)
}
