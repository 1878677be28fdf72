/*
 * Declares what the voice settings and the podcast catalogue keep in the state, with the first
 * value and the reader of each. A stored catalogue passes through readPodcasts, which reads the
 * series, then the parts within each, and drops the empty ones last.
 */
import { choice, emptyText, type Fields, off, record } from '#core/fields'
import { oneOf, rowsLike, shape, text } from '#core/readers'
import type { PodcastSeries } from '#core/records'
import type { Episode, FeedMove, PodcastTopic } from '#voice/podcast/catalogue'

interface Saved {
  voice76: string
  /**
   * What the user speaks in calls and dictates in, and what episodes and reminders are spoken in. Empty: it is found out each
   * time. Answers are read aloud in their own language all the same.
   */
  speechLanguage117: string
  /**
   * The same three numbers stand in `fields`, and have to change together with these.
   */
  transcribeChunk117: 15 | 30 | 60
  transcribeRoute117: 'auto' | 'local' | 'groq' | 'gemini'
  speakDeliveries117: boolean
  podcastCatalog117: { series: PodcastSeries[] }
}

declare module '#core/state' {
  interface State extends Saved {}
}

const podcasts = record<Saved['podcastCatalog117']>({ series: [] }, 'series')

/**
 * A function, so that each new series has lists of its own and none is shared.
 */
const emptySeries = (): PodcastSeries => ({
  ...{ series_id: '', title: '', cover: null, createdAt: 0 },
  ...{ topics: [], cast: [], episodes: [] },
})
const emptyEpisode = (): Episode => ({
  ...{ episode_id: '', title: '', script: '', status: 'draft', createdAt: 0 },
  ...{ audioUrl: null, audioBytes: 0, cover: null, publishedAt: null, feedId: null },
})
const emptyMove = (): FeedMove => ({ from: '', to: '', title: '', status: 'moved', at: 0, earlier: [] })

const readSeries = rowsLike(emptySeries, ['cast'])
const readTopics = rowsLike<PodcastTopic>(() => ({ topic: '', episode_id: null, at: 0 }))
const readEpisodes = rowsLike(emptyEpisode)
const readStatus = oneOf('draft', 'ready', 'published')
const readMove = shape(emptyMove)

function readPodcasts(value: unknown): Saved['podcastCatalog117'] | undefined {
  const stored = podcasts.read(value)
  return stored && { ...stored, series: readSeries(stored.series)!.map(withWholeParts).filter(isThere) }
}

/**
 * Only a series with neither an id nor episodes is dropped. It is asked after withWholeParts, when
 * the episodes have been read.
 */
const isThere = ({ series_id: id, episodes }: PodcastSeries) => id !== '' || episodes.length > 0

/**
 * `move117` is taken out first and put back only if it could be read; otherwise the key is absent.
 */
function withWholeParts({ move117, ...series }: PodcastSeries): PodcastSeries {
  const move = readMove(move117)
  // A status that readStatus doesn't know becomes 'draft', so that such an episode doesn't count
  // as published.
  const episodes = readEpisodes(series.episodes)!.map((one) => ({ ...one, status: readStatus(one.status) ?? 'draft' }))
  return { ...series, topics: readTopics(series.topics)!, episodes, ...(move && { move117: move }) }
}

/**
 * In `podcastCatalog117` the spread has to come first, or its plain `read` would replace
 * readPodcasts.
 */
export const fields: Fields<Saved> = {
  voice76: { first: () => 'vexo', read: text, reset: true },
  speechLanguage117: emptyText,
  transcribeChunk117: { first: () => 30, read: oneOf(15, 30, 60) },
  transcribeRoute117: choice('auto', 'local', 'groq', 'gemini'),
  speakDeliveries117: off,
  podcastCatalog117: { ...podcasts, read: readPodcasts },
}
