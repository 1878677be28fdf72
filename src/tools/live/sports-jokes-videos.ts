/*
 * Answers requests for sports games, a joke, a fact, videos or a media download by asking outside
 * collections. Each list of places pairs a request with a reader that turns the reply, whose shape
 * isn't known beforehand, into text or videos. firstAnswer works through the list, and orDown
 * turns its result into an answer or an 'unavailable' message. Videos take a path of their own:
 * the collection, then a web search, then a plain search link.
 */
import type { Source } from '#chats/messages/message-fields'
import { listOf, recordOf } from '#rules/record'
import { cut, oneLine, textOf } from '#rules/text'
import { jsonText } from '#tools/live/json-text'
import type { ToolAnswer, ToolRun } from '#tools/look-ups'
import { firstAnswer, outside, type Source as Place } from '#tools/outside/sources'
import { isOwnAppUrl } from '#tools/search/read-page'
import { search } from '#tools/search/web'

/** What the collections of public services know. Whoever runs the server has to name them: nobody is asked otherwise. */
type Collection = 'ostrel' | 'curious' | 'prexzy' | 'broken'

const place = (
  name: Collection,
  path: string,
  read: (said: unknown) => string,
  query?: Record<string, string>,
): Place<string> => ({ name, ask: outside(name, path, { query }), read })

const sportsDown = 'Sports providers are unreachable right now. Try again in a minute.'
const downloadsDown = 'Download providers failed or rate-limited. Try again later or paste a different URL.'

const jokesDown = 'The joke provider is unreachable right now. Try again in a minute.'
const factsDown = 'The fact provider is unreachable right now. Try again in a minute.'

/**
 * Takes the limit first and the reply later, so each place in a list can carry its own length.
 */
const whole = (most: number) => (said: unknown) => jsonText(said, most)

/**
 * An empty string counts as no find here, so a reader can return '' to say that a reply held
 * nothing worth showing.
 */
async function orDown(places: readonly Place<string>[], down: string, signal?: AbortSignal): Promise<ToolAnswer> {
  const { found } = await firstAnswer(places, signal)
  return found ? { text: found } : { text: down, status: 'unavailable' }
}

/** Games of today. */
export function sports(signal?: AbortSignal): Promise<ToolAnswer> {
  const places = [
    place('ostrel', '/sports/live', liveGames),
    place('broken', '/api/sports/live', whole(1800)),
    place('broken', '/api/sports/football', whole(1800)),
    place('prexzy', '/sports/football', whole(1800)),
    place('ostrel', '/sports/soccer/scores', whole(1800)),
  ]
  return orDown(places, sportsDown, signal)
}

/**
 * Reads replies such as { nfl: { games: [...] } }. Two games there give "## NFL" and two lines
 * below it, while a league without games gets no heading. At most six games of each league are
 * listed.
 */
function liveGames(said: unknown): string {
  const leagues = ['nfl', 'nba', 'soccer'].flatMap((key) => {
    const games = listOf(recordOf(recordOf(said)[key]).games).slice(0, 6)
    const lines = games.map((game) => {
      const { name, title } = recordOf(game)
      return `- ${textOf(name || title) || cut(textOf(game), 80)}`
    })
    return lines.length > 0 ? [`## ${key.toUpperCase()}`, ...lines] : []
  })
  if (leagues.length > 0) return leagues.join('\n')
  // With none of the three leagues in the reply, its own text is shown, cut short. The text of an
  // empty record is turned into '', which orDown takes for no find.
  const text = cut(textOf(said), 1500)
  return text === '{}' ? '' : text
}

/** One that the model hasn't told a hundred times. */
export const joke = (signal?: AbortSignal): Promise<ToolAnswer> =>
  orDown([place('ostrel', '/api/games/joke', oneIn('joke'))], jokesDown, signal)

export const fact = (signal?: AbortSignal): Promise<ToolAnswer> =>
  orDown(
    [place('ostrel', '/fact', oneIn('fact')), place('broken', '/api/facts/random', oneIn('fact'))],
    factsDown,
    signal,
  )

/** The text itself, or a record that has it under a name. Some jokes come in two halves. */
const oneIn = (name: string) => (said: unknown) => {
  // The content may lie under result, under data or be the reply itself. Null and undefined pass
  // on to the next, but an empty string in result is kept and returned as ''.
  const found = recordOf(said).result ?? recordOf(said).data ?? said
  if (typeof found === 'string') return found.trim()
  const { [name]: own, text, setup, punchline, delivery } = recordOf(found)
  // A setup "A" with a punchline "B" becomes "A" and "B" on two lines; delivery is read where
  // punchline is missing. Without a setup there are no halves.
  const halves = setup ? [setup, punchline ?? delivery].map(textOf).filter(Boolean).join('\n') : ''
  return textOf(own ?? text) || halves || jsonText(said, 800)
}

interface Video {
  title: string
  by: string
  url: string
}

/**
 * Lets through pages that play something: watch, shorts, playlist and the short links. Channels
 * and search pages don't match, and the anchor at the start keeps out addresses that merely
 * contain such a link.
 */
const onYoutube = /^https:\/\/(?:www\.|m\.)?(?:youtube\.com\/(?:watch|shorts|playlist)|youtu\.be\/)/i

/** Videos to watch, or at least the way to look for them. */
export async function videos(query: string, { signal, chatId }: ToolRun): Promise<ToolAnswer> {
  const collection: Place<Video[]> = {
    name: 'curious',
    ask: outside('curious', '/youtube_search', { query: { q: query } }),
    read: (said) => listOf(recordOf(said).data ?? recordOf(said).results ?? said).map(videoOf),
  }
  const { found } = await firstAnswer([collection], signal)
  const videos = found ?? (await onTheWeb(query, signal, chatId))
  // With no video from either way, the user still gets a link that runs the same search, without
  // sources.
  if (videos.length === 0) {
    const link = `https://www.youtube.com/results?search_query=${encodeURIComponent(query)}`
    return { text: `Open YouTube search:\n${link}` }
  }
  const shown = videos.slice(0, 6)
  const text = shown.map(({ title, by, url }, at) => `${at + 1}. ${title}${by && ` — ${by}`}\n${url}`).join('\n\n')
  // The number comes from the place in the shown list. If the second of three videos has no url,
  // the sources are 1 and 3, which still match the numbers in the text.
  const sources = shown.flatMap(({ title, url }, at): Source[] => (url ? [{ n: at + 1, title, url }] : []))
  return { text, sources }
}

function videoOf(item: unknown): Video {
  const { title, name, channel, author, url, link, id } = recordOf(item)
  // A link made from the id is the last resort, for an item with neither url nor link.
  const watch = id ? `https://www.youtube.com/watch?v=${encodeURIComponent(textOf(id))}` : ''
  return { title: textOf(title || name) || 'Video', by: textOf(channel || author), url: textOf(url || link) || watch }
}

async function onTheWeb(query: string, signal?: AbortSignal, chatId?: string): Promise<Video[]> {
  // The site: term narrows the search, but results are still checked against onYoutube, as other
  // pages of that site may come up.
  const { results } = await search(`site:youtube.com ${query}`, { signal, chatId })
  return results
    .filter(({ url }) => onYoutube.test(url))
    .map(({ title, url }) => ({ title: oneLine(title), by: '', url }))
}

/** A file out of a page that shows a video or plays a song. */
export async function download(url: string, signal?: AbortSignal): Promise<ToolAnswer> {
  // Comes before the places are built, so a link to this app is not passed on to a collection.
  if (isOwnAppUrl(url)) {
    return { text: 'That link points at this app itself — I will not fetch or hand out the app’s own files.' }
  }
  const paths = ['/download/aio', '/download/ytmp3', '/download/ytmp4', '/download/tiktok']
  const places = [...paths, '/instagram', '/facebook', '/twitter'].map((path) => ({
    ...place('ostrel', path, mediaIn, { url }),
    ms: 25_000,
  }))
  return orDown(places, downloadsDown, signal)
}

function mediaIn(said: unknown): string {
  const answer = recordOf(said)
  // Just an explicit false is a failure; a reply without a success field is read on.
  if (answer.success === false) return ''
  const record = recordOf(answer.result ?? answer.data ?? answer)
  const { title, name, formats } = record
  // The order of the keys decides: a url wins over an audio link in the same record. The first of
  // the formats is used when none of these keys has text, and without any link the record itself
  // is shown as JSON.
  const link = ['url', 'download', 'link', 'video', 'audio', 'media'].map((key) => textOf(record[key])).find(Boolean)
  const media = link || textOf(recordOf(listOf(formats)[0]).url)
  return media ? `Title: ${textOf(title || name) || 'media'}\nDownload: ${media}` : jsonText(record, 900)
}
