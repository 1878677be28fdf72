import { choice, emptyText, type Fields, off, record } from '#core/fields'
import { oneOf, text } from '#core/readers'
import type { PodcastSeries } from '#core/records'

interface Saved {
  voice76: string
  /**
   * What the user speaks in calls and dictates in, and what episodes and reminders are spoken in. Empty: it is found out each
   * time. Answers are read aloud in their own language all the same.
   */
  speechLanguage117: string
  transcribeChunk117: 15 | 30 | 60
  transcribeRoute117: 'auto' | 'local' | 'groq' | 'gemini'
  speakDeliveries117: boolean
  podcastCatalog117: { series: PodcastSeries[] }
}

declare module '#core/state' {
  interface State extends Saved {}
}

export const fields: Fields<Saved> = {
  voice76: { first: () => 'vexo', read: text, reset: true },
  speechLanguage117: emptyText,
  transcribeChunk117: { first: () => 30, read: oneOf(15, 30, 60) },
  transcribeRoute117: choice('auto', 'local', 'groq', 'gemini'),
  speakDeliveries117: off,
  podcastCatalog117: record({ series: [] }, 'series'),
}
