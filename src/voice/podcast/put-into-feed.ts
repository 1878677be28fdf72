import type { PodcastSeries } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { withTimeout } from '#relay/deadline'
import { RELAY65 } from '#relay/deployment'
import { connInstallHeaders64 } from '#relay/device-secret'
import { relayHeaders65 } from '#relay/headers'
import { bad, type Episode, good, isSeries, type Verdict } from '#voice/podcast/catalogue'
import {
  audioUrl117,
  buildRss117,
  feedUrl117,
  migrateFeed117,
  movedFeed117,
  publishCheck117,
  publishRecord117,
  unpublish117,
} from '#voice/podcast/feed'
import { soundOf } from '#voice/podcast/sounds'
import { type Done, gone, podcastFindEpisode117 } from '#voice/podcast/speak-episode'

/** Nine minutes of speech have 25 MB. */
const uploadMs = 120_000
const noAudio = 'Render the episode first — there is no audio to publish yet.'

/** Puts the sound on the relay, and the episode into the feed of its series. */
export async function podcastPublishEpisode117(id: string): Promise<Done> {
  const { episode, series } = podcastFindEpisode117(id) ?? {}
  if (!episode || !series) return bad(gone, 'gone')
  const check = publishCheck117(episode, episode.audioBytes)
  if (!check.ok) return check
  const sound = await soundOf(episode)
  if (!sound) return bad(noAudio, 'sound')
  if (!RELAY65) return bad('The relay is not reachable right now — try again.', 'relay')
  if (!isGood(await ask('PUT', audioUrl117(id), sound, 'audio/wav'))) {
    return bad('The publish did not go through — the audio upload failed. Try again.', 'relay')
  }
  // Another tab may have stored the catalogue anew meanwhile.
  const now = podcastFindEpisode117(id)
  if (!now) return bad(gone, 'gone')
  const { status, publishedAt, feedId, audioUrl } = now.episode
  publishRecord117(now.episode, now.series)
  if (!(await putFeed(now.series))) {
    Object.assign(now.episode, { status, publishedAt, feedId, audioUrl })
    return bad('The audio is up but the feed did not update — try publishing again.', 'relay')
  }
  save()
  return { ok: true, episode: now.episode, title: now.episode.title }
}

/** The episode is a draft again at once. What the relay hasn't confirmed is asked for at each start. */
export async function podcastUnpublishEpisode117(id: string): Promise<Done> {
  const { episode, series } = podcastFindEpisode117(id) ?? {}
  if (!episode || !series) return bad(gone, 'gone')
  // One that the relay hasn't taken off yet is asked for again.
  const verdict = episode.removal117 ? good : unpublish117(episode)
  if (!verdict.ok) return verdict
  episode.removal117 = true
  save()
  if (await remove(series, episode)) return { ok: true, episode, title: episode.title }
  return bad(
    'The episode is a draft again, but the relay has not confirmed its removal, so it may still be public. I will try again at the next start.',
    'online',
  )
}

/** Gives the podcast another address. Whoever comes to the old one is told where it is. */
export async function podcastMoveFeed117(id: string, title?: string): Promise<Verdict> {
  const series = state.podcastCatalog117.series.find((one) => isSeries(one, id))
  if (!series) return bad(gone, 'gone')
  migrateFeed117(series, title || undefined)
  save()
  if (await finishMove(series)) return good
  return bad('The feed move stopped halfway — I will go on with it at the next start.', 'online')
}

/** First the new feed, so that the old one never points to nothing. */
async function finishMove(series: PodcastSeries): Promise<boolean> {
  const { from } = series.move117!
  const pointer = () => ask('PUT', feedUrl117(from), movedFeed117(series, RELAY65), 'application/rss+xml')
  if (!(await putFeed(series)) || !isGood(await pointer())) return false
  // Another tab may have stored the catalogue anew meanwhile.
  const move = state.podcastCatalog117.series.find((one) => isSeries(one, from))?.move117
  if (move) move.status = 'moved'
  save()
  return true
}

/** What the relay hasn't confirmed yet. */
export async function finishHosting(): Promise<void> {
  for (const series of state.podcastCatalog117.series) {
    if (series.move117?.status === 'moving') await finishMove(series)
    for (const episode of series.episodes) if (episode.removal117) await remove(series, episode)
  }
}

async function remove(series: PodcastSeries, episode: Episode): Promise<boolean> {
  const status = await ask('DELETE', audioUrl117(episode.episode_id))
  const isGone = (isGood(status) || status === 404) && (await putFeed(series))
  if (isGone) {
    delete episode.removal117
    save()
  }
  return isGone
}

async function putFeed(series: PodcastSeries): Promise<boolean> {
  return isGood(await ask('PUT', feedUrl117(series.series_id), buildRss117(series, RELAY65), 'application/rss+xml'))
}

const isGood = (status: number) => status >= 200 && status < 300

/** The status of the answer, or 0 where none has come. */
async function ask(method: string, path: string, body?: BodyInit, type?: string): Promise<number> {
  const headers = relayHeaders65({ ...(type && { 'Content-Type': type }), ...connInstallHeaders64() })
  const asked = fetch(RELAY65 + path, { method, headers, ...(body !== undefined && { body }) })
  return withTimeout(asked, uploadMs).then(
    ({ status }) => status,
    () => 0,
  )
}
