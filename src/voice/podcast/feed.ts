import type { PodcastSeries } from '#core/records'
import { escapeText } from '#kit/markup'
import { bad, checkScript117, type Episode, type FeedMove, good, uuid117, type Verdict } from '#voice/podcast/catalogue'

/** What the relay keeps of one episode. */
export const MAX_EPISODE_AUDIO_BYTES117 = 25 * 1024 * 1024
const megabyte = 1024 * 1024

export function feedUrl117(seriesId: string): string {
  return `/api/podcast/feed/${encodeURIComponent(seriesId)}`
}

export function audioUrl117(episodeId: string): string {
  return `/api/podcast/audio/${encodeURIComponent(episodeId)}`
}

const withoutSlash = (address: string) => address.replace(/\/$/, '')

/** One sign that XML doesn't know, as in a title that was pasted, and no player reads any of the feed. */
const plain = (text: string) =>
  escapeText(text.replace(/[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu, ''))

/** The feed as players read it. It names what is published, and nothing else. */
export function buildRss117(series: PodcastSeries, baseUrl: string): string {
  const base = withoutSlash(baseUrl)
  const items = series.episodes
    .filter(({ status, audioUrl }) => status === 'published' && audioUrl)
    .map(({ title, episode_id, publishedAt, createdAt, audioUrl, audioBytes }) => {
      const day = new Date(publishedAt || createdAt).toUTCString()
      return `<item><title>${plain(title)}</title><guid>${escapeText(episode_id)}</guid><pubDate>${day}</pubDate><enclosure url="${escapeText(base + audioUrl)}" length="${audioBytes}" type="audio/wav" /></item>`
    })
  return feedOf(series, base, 'A podcast series from Vexora.', items.join(''))
}

function feedOf({ title, series_id: id }: PodcastSeries, base: string, about: string, items: string = ''): string {
  const link = escapeText(base) + feedUrl117(id)
  return `<?xml version="1.0" encoding="UTF-8"?><rss version="2.0"><channel><title>${plain(title)}</title><link>${link}</link><description>${about}</description>${items}</channel></rss>`
}

/** From now on the series has another address, and perhaps another title. Nothing is sent yet. */
export function migrateFeed117(series: PodcastSeries, title: string = series.title): FeedMove {
  const { series_id: from, move117: before } = series
  const earlier = before ? [...before.earlier, before.from] : []
  const move: FeedMove = { from, to: uuid117(), title, status: 'moving', at: Date.now(), earlier }
  Object.assign(series, { series_id: move.to, title, move117: move })
  return move
}

/** What stands at the old address. */
export const movedFeed117 = (series: PodcastSeries, baseUrl: string): string =>
  feedOf(series, withoutSlash(baseUrl), 'This feed moved — subscribe at the new address.')

export function subscriptionCode117(series: PodcastSeries, baseUrl: string): { feedUrl: string; html: string } {
  const feedUrl = withoutSlash(baseUrl) + feedUrl117(series.series_id)
  return { feedUrl, html: `<a href="${feedUrl}">Subscribe to ${escapeText(series.title)}</a>` }
}

export function publishCheck117(episode: Episode | null, audioBytes: number = 0): Verdict {
  if (!episode) return bad('No episode.')
  if (episode.status === 'published') {
    return bad('That episode is already published — unpublish it first to publish it again.', 'already')
  }
  const script = checkScript117(episode.script)
  if (!script.ok) return bad(`The content review stopped the publish: ${script.error}`, 'script')
  if (audioBytes <= MAX_EPISODE_AUDIO_BYTES117) return good
  return bad(
    `That episode is too long to host — the audio is ${Math.round(audioBytes / megabyte)} MB and the limit is 25 MB. Split it into two episodes.`,
    'long',
  )
}

export function publishRecord117(episode: Episode, series: PodcastSeries): Episode {
  const audioUrl = audioUrl117(episode.episode_id)
  delete episode.removal117
  return Object.assign(episode, { status: 'published', publishedAt: Date.now(), feedId: series.series_id, audioUrl })
}

/** Also for one that was rendered anew since: the relay has the old sound still. */
export function unpublish117(episode: Episode | null): Verdict {
  if (!episode) return bad('No episode.')
  if (!episode.audioUrl) return bad('That episode is not published.', 'draft')
  Object.assign(episode, { status: 'draft', publishedAt: null, feedId: null, audioUrl: null })
  return good
}
