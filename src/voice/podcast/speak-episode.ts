/*
 * Turns the script of an episode into one sound: it is checked, cut into chunks, spoken chunk by
 * chunk, joined and kept. `podcastRenderEpisode117` is the way in and sees to it that an episode
 * is spoken once at a time, while `render` does the work and reports progress through `tell`. A
 * chunk that fails ends the whole rendering, and unless the caller is itself a retry or the chat
 * is temporary, a later attempt is planned.
 */
import { guard } from '#core/guard'
import type { PodcastSeries } from '#core/records'
import { repaint } from '#core/shows'
import { state } from '#core/state'
import { save } from '#core/storage'
import { isTemporary } from '#core/temporary'
import { PATIENCE } from '#rules/wire/patience'
import { isRetrying, scheduleRetry117 } from '#schedule/speech-retries'
import { concatWav117, splitEpisodeChunks117 } from '#voice/podcast/audio'
import { bad, checkScript117, type Episode, type Failed, isSeries } from '#voice/podcast/catalogue'
import { keepSound } from '#voice/podcast/sounds'
import { dropClip, ttsServer20 } from '#voice/speech/clip'
import { gateSpeechLanguage117 } from '#voice/speech/languages'
import { prepareSpokenText117 } from '#voice/speech/text'
import { verifyRendered117 } from '#voice/speech/verify'
import { serverVoiceFor76 } from '#voice/voices'

export type Done = { ok: true; episode: Episode; title: string } | Failed
type Found = { series: PodcastSeries; episode: Episode }

export const gone = 'That episode is gone.'

export function podcastFindEpisode117(id: string): Found | null {
  for (const series of state.podcastCatalog117.series) {
    const episode = series.episodes.find(({ episode_id }) => episode_id === id)
    if (episode) return { series, episode }
  }
  return null
}

/** The job that tries again to speak it. */
export const retryOf = (id: string): string => `r117-${id}`

/** How far an episode is that is being spoken, by its id: from 0 to 1. */
export const rendering = new Map<string, number>()
/**
 * The running renderings by episode. Whoever asks for the same one meanwhile gets the same
 * promise.
 */
const underWay = new Map<string, Promise<Done>>()

/** Has the script spoken, piece by piece. `isRetry`: whoever asks tries again by itself. */
export function podcastRenderEpisode117(id: string, isRetry: boolean = false): Promise<Done> {
  // `finally` runs only after this function has returned, so the entry is set below before it can
  // be deleted. `isRetry` counts only for the call that starts the rendering.
  const made = underWay.get(id) ?? render(id, isRetry).finally(() => tell(id, null))
  underWay.set(id, made)
  return made
}

/**
 * Notes the progress and repaints; `null` means that it is over, well or not.
 */
function tell(id: string, part: number | null): void {
  if (part === null) {
    underWay.delete(id)
    rendering.delete(id)
  } else rendering.set(id, part)
  repaint()
}

async function render(id: string, isRetry: boolean): Promise<Done> {
  const { episode } = podcastFindEpisode117(id) ?? {}
  if (!episode) return bad(gone, 'gone')
  const { script, hostVoice117 } = episode
  const check = checkScript117(script)
  if (!check.ok) return check
  const gate = gateSpeechLanguage117(state.speechLanguage117)
  if (!gate.ok) return bad(gate.error, 'language')
  const chunks = splitEpisodeChunks117(prepareSpokenText117(script, gate.code || undefined))
  const voice = serverVoiceFor76(hostVoice117)
  const clips: ArrayBuffer[] = []
  let verified: Episode['verified117']
  for (const [place, chunk] of chunks.entries()) {
    tell(id, place / chunks.length)
    const spoken = await speakChunk(chunk, voice, gate.code)
    verified = spoken.verified ?? verified
    if (!spoken.clip) {
      const retry = retryOf(id)
      // One waiting job is enough: a second failure by hand must not plan another, and a retry is
      // counted by whoever runs it.
      if (!isRetry && !isTemporary() && !isRetrying(retry)) {
        const chatId = state.currentChatId ?? ''
        scheduleRetry117({
          id: retry,
          kind: 'podcast',
          text: script,
          voice,
          language: gate.code,
          episodeId: id,
          chatId,
        })
      }
      // Also said when a job was already waiting, since that one will still run.
      const goesOn = isRetry || isTemporary() ? '' : ' It will retry on its own.'
      return bad(
        `The episode render stopped at chunk ${place + 1} of ${chunks.length} — the voice service did not answer, or the chunk did not come back sounding right.${goesOn}`,
        goesOn ? 'retries' : 'silent',
      )
    }
    clips.push(spoken.clip)
  }
  // Nothing is kept before all chunks are there, so a failure halfway leaves the record of the
  // episode as it was.
  const joined = concatWav117(clips)
  if (!joined.ok) return joined
  // It may have been deleted or changed in another tab meanwhile.
  const now = podcastFindEpisode117(id)?.episode
  if (!now) return bad(gone, 'gone')
  // The sound is stored before the record says `ready`, so the record never announces a sound that
  // could not be kept.
  await keepSound(now, new Blob([joined.buffer], { type: 'audio/wav' }))
  Object.assign(now, { audioBytes: joined.bytes, status: 'ready', ...(verified && { verified117: verified }) })
  save()
  return { ok: true, episode: now, title: now.title }
}

/**
 * A null clip without `verified` means that no sound came; with `failed`, both attempts came back
 * different from the text.
 */
interface SpokenChunk {
  clip: ArrayBuffer | null
  verified?: Episode['verified117']
}

/** Voices sometimes leave out half a sentence: then the piece is spoken once more. */
async function speakChunk(text: string, voice: string, language: string): Promise<SpokenChunk> {
  for (const _ of [1, 2]) {
    const address = await ttsServer20(text, voice, language, PATIENCE.page.recording)
    const sound = address && (await guard('Reading a clip', async () => (await fetch(address)).blob(), null))
    // Without a sound there is no second attempt here; only a clip that does not match leads to
    // one.
    if (!address || !sound) return { clip: null }
    const { match, error } = await verifyRendered117(sound, text)
    // When the check itself fails, the clip is taken all the same and marked `unavailable`, so
    // speaking does not depend on the check.
    if (match || error) return { clip: await sound.arrayBuffer(), verified: error ? 'unavailable' : 'ok' }
    // The clip that did not match is dropped before the same text is asked for again.
    dropClip(address)
  }
  return { clip: null, verified: 'failed' }
}

/** The first draft of a series, for whoever wants one at fixed times. Without any there is nothing to tell. */
export async function podcastRenderNext117(
  seriesId: unknown,
): Promise<{ ok: boolean; title?: string; error?: string }> {
  const series = state.podcastCatalog117.series.find((one) => isSeries(one, seriesId))
  if (!series) return bad('That series is gone.')
  // First in the order of the list. An episode taken off the feed is a draft again, so it counts
  // here too.
  const draft = series.episodes.find(({ status }) => status === 'draft')
  return draft ? podcastRenderEpisode117(draft.episode_id) : bad('')
}
