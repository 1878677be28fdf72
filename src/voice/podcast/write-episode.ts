import { isPrivateTalk } from '#chats/private-talk'
import { late } from '#core/late'
import type { Chat, PodcastSeries } from '#core/records'
import { state } from '#core/state'
import { save } from '#core/storage'
import { newestFiles } from '#files/attachment'
import { entriesOf, vxUserAttachmentBlock20 } from '#files/for-model'
import { roomBesideFiles, roomForFiles } from '#models/long-talks/room-for-talk'
import { askAboutChat, writeCall } from '#models/small-calls'
import { cut, lengthSaid } from '#rules/text'
import { retryFinish117 } from '#schedule/speech-retries'
import {
  bad,
  castRecord117,
  checkScript117,
  coverPrompt117,
  type Episode,
  episodeCreate117,
  type Failed,
  hostVoiceAllowed117,
  isSeries,
  seriesCreate117,
  setSeriesCover117,
  topicRecord117,
  topicsCheck117,
  updateCover117,
} from '#voice/podcast/catalogue'
import { gone, podcastFindEpisode117, retryOf } from '#voice/podcast/speak-episode'
import { type VoiceSays, voiceSays } from '#voice/says'
import { saysOnly } from '#wishes/answers'
import { says } from '#wishes/said'

/** The series that the screen shows, and in which an episode is written that names none. */
let podcastSelectedSeries117 = ''

export function podcastSelected117(): PodcastSeries | null {
  const { series } = state.podcastCatalog117
  return series.find((one) => isSeries(one, podcastSelectedSeries117)) ?? series[0] ?? null
}

export function selectSeries(id: string): void {
  podcastSelectedSeries117 = id
}

export function podcastCreateSeriesArgs117(title: string): { ok: true; series: PodcastSeries } | Failed {
  if (!title.trim()) return bad('Give the series a title first.', 'title')
  const series = seriesCreate117(state.podcastCatalog117, title.trim())
  selectSeries(series.series_id)
  save()
  return { ok: true, series }
}

export interface EpisodeWish {
  seriesTitle?: string | undefined
  title?: string | undefined
  topic?: string | undefined
  script?: string | undefined
  voice?: string | undefined
}

/** The one of that title, or else the one that is shown. */
export function seriesFor(title: string = ''): PodcastSeries | null {
  const named = title.trim().toLowerCase()
  const isNamed = (one: PodcastSeries) => one.title.trim().toLowerCase() === named
  return (named && state.podcastCatalog117.series.find(isNamed)) || podcastSelected117()
}

/** To be asked before a model writes on it for a minute. */
export function repeatsTopic(topic: string, series: PodcastSeries | null): Failed | null {
  const past = topic ? topicsCheck117(series, topic).tooCloseTo : null
  return past && bad(`That topic is too close to “${past.topic}” — pick a fresher angle.`, 'topic')
}

export function podcastCreateEpisodeArgs117(
  wish: EpisodeWish,
): { ok: true; episode: Episode; series: PodcastSeries } | Failed {
  const [title, topic, script] = [wish.title, wish.topic, wish.script].map((text = '') => text.trim()) as [
    string,
    string,
    string,
  ]
  const series = seriesFor(wish.seriesTitle)
  if (!series) return bad('Make a series first.')
  const host = wish.voice || 'vexo'
  const allowed = hostVoiceAllowed117(host)
  if (!allowed.ok) return allowed
  const repeats = repeatsTopic(topic, series)
  if (repeats) return repeats
  const check = checkScript117(script)
  if (!check.ok) return check
  const episode = episodeCreate117(series, title, script)
  episode.hostVoice117 = host
  if (topic) topicRecord117(series, topic, episode.episode_id)
  castRecord117(series, host, 'host')
  save()
  return { ok: true, episode, series }
}

/** Its topic is free again. One that is published has to be taken off first. The answer puts it back. */
export function removeEpisode(id: string): () => void {
  const { series, episode } = podcastFindEpisode117(id)!
  const place = series.episodes.indexOf(episode)
  const topics = series.topics.filter(({ episode_id }) => episode_id === id)
  series.episodes.splice(place, 1)
  series.topics = series.topics.filter((topic) => !topics.includes(topic))
  retryFinish117(retryOf(id))
  save()
  return () => {
    const now = state.podcastCatalog117.series.find(({ series_id }) => series_id === series.series_id)
    now?.episodes.splice(place, 0, episode)
    now?.topics.push(...topics)
    save()
  }
}

export function removeSeries(id: string): () => void {
  const catalog = state.podcastCatalog117
  const place = catalog.series.findIndex(({ series_id }) => series_id === id)
  const removed = catalog.series.splice(place, 1)
  save()
  return () => {
    state.podcastCatalog117.series.splice(place, 0, ...removed)
    save()
  }
}

export function podcastListText117(words: VoiceSays = voiceSays(null)): string {
  const { series } = state.podcastCatalog117
  if (series.length === 0) return words('podcast.noSeries')
  return series
    .flatMap(({ title, episodes }) => [
      `“${title || 'Untitled series'}”`,
      ...episodes.map((one) => `  • ${one.title || 'Untitled episode'} — ${words(`podcast.states.${one.status}`)}`),
      ...(episodes.length === 0 ? [`  (${words('podcast.noEpisodes')})`] : []),
    ])
    .join('\n')
}

export async function podcastCoverEpisode117(id: string, wish: string): Promise<{ ok: true; cover: string } | Failed> {
  const shaped = coverPrompt117(wish)
  if (!shaped.ok) return shaped
  const cover = await late.generateImage(shaped.prompt).catch(() => null)
  if (!cover) return bad('The cover could not be made just now — try again.')
  const { episode, series } = podcastFindEpisode117(id) ?? {}
  if (!episode || !series) return bad(gone)
  const verdict = updateCover117(episode, cover)
  if (!verdict.ok) return verdict
  setSeriesCover117(series, cover)
  save()
  return { ok: true, cover }
}

/** Five minutes of speech: few listen longer to one voice, and its sound stays well below what the relay hosts. */
const longestScript = 4500
const mostTalk = 24_000
const silenceMs = 60_000

const system = `You write what the host of a podcast says, word for word, to be read aloud by one voice. Reply with the title of the episode in the first line, then an empty line, then the spoken words alone: no headings, lists, links, stage directions or names of speakers. Write in the language of the order. Where the order names nothing else, the episode is about the conversation or the files in it, and says only what these bear out. An order that changes the episode made last keeps all else of it. Speak to listeners who don't know it: say what it is about, tell it in an order that one can follow by ear, and end with what to take away. ${longestScript / 6} words at most.`

/** The newest files of a chat, with all that they say or what matters of it. */
async function filesIn(chat: Chat, order: string): Promise<string> {
  return vxUserAttachmentBlock20((await entriesOf(newestFiles(chat), order, roomForFiles(''))).text)
}

/** The one that was made last in a chat: "the same, but shorter" is about that. */
function lastEpisode({ messages }: Chat): Episode | undefined {
  const id = messages.findLast(({ episode117 }) => episode117)?.episode117
  return id ? podcastFindEpisode117(id)?.episode : undefined
}

/**
 * What an episode is noted to be about, so that a series doesn't repeat itself. "This document" is another one each time, and
 * whoever wants an episode of the same chat shorter wants it on the same topic.
 */
export function newTopic(chat: Chat, topic: string, series: PodcastSeries | null): string {
  const past = topicsCheck117(series, topic).tooCloseTo?.episode_id
  const isSame = past && chat.messages.some(({ episode117 }) => episode117 === past)
  return isSame || pointsToText(topic) ? '' : topic
}

/** "My text", "this document": what is there says what the episode is about. "Recipes" are a topic. */
export const pointsToText = (topic: string): boolean =>
  saysOnly(topic, 'little', 'stored', 'drive', 'office', 'talk') ||
  (says(topic, 'own', 'these') && saysOnly(topic, 'little', 'own', 'these', 'writing'))

/** Makes an episode of what was talked about in a chat, and of its files. Null when no model has written one. */
export async function scriptFromTalk(
  chat: Chat,
  order: string,
  stop?: AbortSignal,
): Promise<{ title: string; script: string } | null> {
  // The order itself is no part of the talk.
  const said = chat.messages
    .slice(
      0,
      chat.messages.findLastIndex(({ role }) => role === 'user'),
    )
    .filter(({ content }) => content.trim())
    .map(({ role, content }) => `${role === 'user' ? 'Listener' : 'Host'}: ${content}`)
    .join('\n\n')
  const files = await filesIn(chat, order)
  const made = lastEpisode(chat)
  const prompt = [
    `The order: ${order}`,
    files,
    said && `The conversation before it:\n${said.slice(-(files ? roomBesideFiles('', files.length) : mostTalk))}`,
    made && `The episode made last:\n${made.title}\n\n${made.script}`,
  ]
    .filter(Boolean)
    .join('\n\n')
  const written = isPrivateTalk(chat)
    ? await askAboutChat(chat, prompt, system, 'podcast', stop)
    : await writeCall(prompt, system, { silenceMs, leastLength: 200, stop })
  return readScript(written)
}

/** Models like to wrap what they write, and to name its parts. */
export function readScript(written: string): { title: string; script: string } | null {
  const text = written
    .replace(/^```\w*\n([\s\S]*?)```[\s\S]*$/m, '$1')
    .replace(/https?:\/\/\S+/g, '')
    .replace(/^\s*[[(][^\])\n]*[\])]\s*$/gm, '')
    .replace(/^[*_#\s]*(?:host|moderator(?:in)?|sprecher(?:in)?|narrator)[*_]*\s*:[*_]*\s*/gim, '')
    .trim()
  const [first = '', ...rest] = text.split('\n')
  const title = first.replace(/^[#*_\s"“„]*(?:(?:title|titel|título|titre)\s*:)?[\s"“„*_]*|[*_"”“\s]+$/gi, '')
  const isTitled = title.length <= 120 && rest.join('').trim() !== ''
  const script = (isTitled ? rest.join('\n') : text).replace(/<[^<>]*>/g, '').trim()
  return lengthSaid(script) >= 100 ? { title: isTitled ? title : cut(title, 60), script } : null
}
