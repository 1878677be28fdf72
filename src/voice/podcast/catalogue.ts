import type { PodcastSeries } from '#core/records'
import { textOf } from '#rules/text'

declare module '#core/records' {
  interface PodcastSeries {
    /** Also that of its feed on the relay. */
    series_id: string
    title: string
    topics: PodcastTopic[]
    cast: CastMember[]
    cover: string | null
    episodes: Episode[]
    createdAt: number
    move117?: FeedMove
  }
}

/** The podcast has a new address, and at the old one stands where it is. */
export interface FeedMove {
  /** Ids of the series, which are those of its feeds. */
  from: string
  to: string
  title: string
  /** "moving" until the relay has confirmed both feeds. */
  status: 'moving' | 'moved'
  at: number
  /** Those before `from`: what was planned for the series may know it by one of them. */
  earlier: string[]
}

/** By the id that it has now, or had before its feed moved. */
export function isSeries({ series_id, move117 }: PodcastSeries, id: unknown): boolean {
  return [series_id, move117?.from, ...(move117?.earlier ?? [])].includes(id as string)
}

export interface PodcastTopic {
  topic: string
  episode_id: string | null
  at: number
}

export interface CastMember {
  /** A preset of the voice library. */
  voice_id: string
  role: string
  at: number
}

export interface Episode {
  /** Also that of its sound on the relay. */
  episode_id: string
  title: string
  script: string
  /** "ready": its sound is there. "published": the relay has it, and the feed names it. */
  status: 'draft' | 'ready' | 'published'
  /** A path on the relay, so `RELAY65` belongs in front of it. */
  audioUrl: string | null
  audioBytes: number
  cover: string | null
  publishedAt: number | null
  feedId: string | null
  createdAt: number
  hostVoice117?: string
  verified117?: 'ok' | 'failed' | 'unavailable'
  /** The relay hasn't confirmed yet that its sound is gone. */
  removal117?: true
}

/** `episodeAddress` (sounds.ts) gives it to a player. */
export function hasSound({ audioUrl, audioBytes }: Episode): boolean {
  return Boolean(audioUrl) || audioBytes > 0
}

/** What went wrong, for whoever says it in another language than English. */
export type Cause =
  | ('title' | 'topic' | 'voice' | 'script' | 'language' | 'silent' | 'retries' | 'gone' | 'sound')
  | ('already' | 'long' | 'relay' | 'draft' | 'online' | 'other')

export interface Failed {
  ok: false
  error: string
  cause?: Cause
}

export type Verdict = { ok: true; error: '' } | Failed
export const good: Verdict = { ok: true, error: '' }
export const bad = (error: string, cause?: Cause): Failed => ({ ok: false, error, ...(cause && { cause }) })

export const MAX_SCRIPT_CHARS117 = 30_000

/** The first that holds. */
const faults: readonly [holds: (script: string) => boolean, error: (script: string) => string][] = [
  [(script) => !script.trim(), () => 'the script is empty — write what the episode should say first.'],
  [
    ({ length }) => length > MAX_SCRIPT_CHARS117,
    ({ length }) =>
      `the script is ${length} characters — the limit is ${MAX_SCRIPT_CHARS117}. Split it into two episodes.`,
  ],
  [
    (script) => /https?:\/\/\S/i.test(script),
    () => 'the script contains a link — links are not read aloud. Say where it points instead, or drop it.',
  ],
  [(script) => script.includes('```'), () => 'the script has an unclosed code block — close it or take the code out.'],
  [
    (script) => /<[a-z][^<>]*>/i.test(script),
    () => 'the script contains raw HTML — write it as plain spoken words instead.',
  ],
]

/** Whether a script can be spoken as it is. */
export function checkScript117(script: unknown): Verdict {
  const text = textOf(script)
  const fault = faults.find(([holds]) => holds(text))
  return fault ? bad(`script check: ${fault[1](text)}`, 'script') : good
}

/** Browsers make such ids themselves only at addresses with https. */
export function uuid117(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(16))
  bytes[6] = (bytes[6]! & 0x0f) | 0x40
  bytes[8] = (bytes[8]! & 0x3f) | 0x80
  const digits = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-')
}

export function seriesCreate117(catalog: { series: PodcastSeries[] }, title: string = ''): PodcastSeries {
  const series: PodcastSeries = {
    series_id: uuid117(),
    title: title || 'Untitled series',
    topics: [],
    cast: [],
    cover: null,
    episodes: [],
    createdAt: Date.now(),
  }
  catalog.series.push(series)
  return series
}

export function episodeCreate117(series: PodcastSeries, title: string = '', script: string = ''): Episode {
  const episode: Episode = {
    episode_id: uuid117(),
    title: title || 'Untitled episode',
    script,
    status: 'draft',
    audioUrl: null,
    audioBytes: 0,
    cover: null,
    publishedAt: null,
    feedId: null,
    createdAt: Date.now(),
  }
  series.episodes.push(episode)
  return episode
}

function contentWords(text: string): string[] {
  const words = text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  // In Chinese and Japanese, one sign can be a word.
  return Array.from(new Set(words.filter((word) => word.length >= 3 || /[^\p{Script=Latin}\d]/u.test(word))))
}

export interface TopicCheck {
  fresh: boolean
  tooCloseTo: PodcastTopic | null
  error?: string
}

/** Whether a topic is new. One that shares half of its words with an earlier one isn't. */
export function topicsCheck117(series: PodcastSeries | null, topic: string): TopicCheck {
  const words = contentWords(topic)
  if (words.length === 0) return { fresh: false, tooCloseTo: null, error: 'Give the episode a topic first.' }
  const isClose = (past: PodcastTopic) => {
    const known = new Set(contentWords(past.topic))
    return words.filter((word) => known.has(word)).length * 2 >= words.length
  }
  const tooCloseTo = series?.topics.find(isClose) ?? null
  return { fresh: !tooCloseTo, tooCloseTo }
}

export function topicRecord117(series: PodcastSeries, topic: string, episodeId: string | null = null): PodcastTopic {
  const record = { topic, episode_id: episodeId, at: Date.now() }
  series.topics.push(record)
  return record
}

/** Each voice is there once, with the time at which it first hosted. */
export function castRecord117(series: PodcastSeries, voiceId: string, role: string = ''): CastMember {
  const known = series.cast.find(({ voice_id }) => voice_id === voiceId)
  if (known) {
    known.role = role || known.role
    return known
  }
  const member = { voice_id: voiceId, role: role || 'host', at: Date.now() }
  series.cast.push(member)
  return member
}

export function hostVoiceAllowed117(voiceId: string = ''): Verdict {
  if (!voiceId) return bad('Pick a host voice first.')
  if (!/^(?:saved_|custom-)/.test(voiceId)) return good
  return bad('A custom designed voice cannot host an episode — pick one of the nine library voices.', 'voice')
}

export function coverPrompt117(
  prompt: string,
): { ok: true; prompt: string; square: true } | { ok: false; error: string } {
  const text = prompt.trim()
  if (!text) return bad('Give a cover prompt first — what should the square cover show?')
  return { ok: true, prompt: `${text} — square podcast cover art, 1:1`, square: true }
}

/** The first cover of any episode becomes that of the series. */
export function setSeriesCover117(
  series: PodcastSeries,
  cover: string,
): { ok: true; set: 'series' | 'episode-only'; cover: string; note?: string } {
  if (series.cover) {
    const note = 'The series already has a cover — this one stays on its episode.'
    return { ok: true, set: 'episode-only', cover, note }
  }
  series.cover = cover
  return { ok: true, set: 'series', cover }
}

export function updateCover117(episode: Episode | null, cover: string): Verdict {
  if (!episode) return bad('No episode.')
  if (episode.status === 'published') {
    return bad('That episode is published — its public art stays as it is. Unpublish it first to change the cover.')
  }
  episode.cover = cover
  return good
}

export function playEpisodeDuringCall117(
  episode: Episode | null,
  isCallLive: boolean,
): { ok: true; episodeId: string; title: string } | { ok: false; error: string } {
  if (!isCallLive) return bad('Start a call first — an episode can only play during one.')
  if (!episode || !hasSound(episode)) return bad('That episode has no audio to play yet.')
  return { ok: true, episodeId: episode.episode_id, title: episode.title }
}
